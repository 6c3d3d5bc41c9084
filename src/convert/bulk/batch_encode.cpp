/*
 * Encodes UTF-16 units into the bytes of a target form and returns how far it came on both sides.
 * Most forms of varying width share encode_characters(), where a lane takes the units that surely
 * fit and the form's codec then tries the one at which the lane stopped. Table forms use the
 * caller's TableLane, which is prepared only once the text goes beyond its opening ASCII. A unit
 * that cannot be encoded or does not fit ends the batch before it.
 */
#include "convert/bulk/batch.h"
#include "convert/bulk/processor.h"
#include "convert/bulk/table_lane.h"
#include "convert/bulk/utf8_blocks.h"
#include "text/codec.h"

namespace tessel::convert {
namespace {

constexpr size_t kBlock = 16;

Progress encode_units(Units units, bool swapped, MutableByteSpan out) {
  // Half a unit is never written: 9 bytes of room take 4 units.
  const size_t count = std::min(units.size(), out.size() / kUnitSize);
  if (!swapped) {
    copy_bytes(out.data(), {units.at(0), count * kUnitSize});
    return {count * kUnitSize, count};
  }
  size_t at = 0;
  for (; at + 8 <= count; at += 8) {
    store<__m128i>(&out[at * kUnitSize], swap_bytes(units.block(at)));
  }
  for (; at < count; ++at) store_big<uint16_t>(&out[at * kUnitSize], units[at]);
  return {count * kUnitSize, count};
}

Progress encode_bytes(CharsetView set, Units units, MutableByteSpan out) {
  const locale::EncodeTable table = set.encode_table();
  const uint8_t replacement = set.replacement_byte();
  // Lets the character that the replacement byte really stands for through; any other unit that
  // yields this byte counts as not encodable.
  const uint16_t own_value = set.unicode_of_byte(replacement);
  const bool ascii = set.has(locale::kCharsetAsciiCompatible);
  const size_t count = std::min(units.size(), out.size());
  for (size_t at = 0; at < count;) {
    if (ascii && at + kBlock <= count && store_if_ascii(&out[at], units, at)) {
      at += kBlock;
      continue;
    }
    for (const size_t end = std::min(count, at + kBlock); at < end; ++at) {
      const uint8_t byte = table.single_byte(units[at]);
      if (byte == replacement && units[at] != own_value) return {at, at};
      out[at] = byte;
    }
  }
  return {count, count};
}

// Each form has a lane: a tight loop that goes on from `done` as far as it can. What stops it is
// tried once with the form's codec.
template <typename Codec, typename Lane>
Progress encode_characters(Codec codec, Units units, MutableByteSpan out, Lane lane,
                           Progress done = {}) {
  // A lane may return `done` unchanged. The codec must then take a unit or end the loop, or the
  // same place would be tried for ever.
  for (done = lane(done); done.units < units.size(); done = lane(done)) {
    uint8_t bytes[LX_MAX_CHARACTER_BYTES];
    const size_t width = codec.encode(units[done.units], bytes);
    // The character was encoded aside, as its width is known only now. With 2 bytes left, a width
    // of 3 stops here and `out` has no part of it.
    if (width == 0 || width > out.size() - done.bytes) break;
    done.bytes += text::copy_character(&out[done.bytes], {bytes, width});
    ++done.units;
  }
  return done;
}

// Leaves every unit to the codec.
constexpr auto kNoLane = [](Progress done) { return done; };

Progress ascii_blocks(Units units, MutableByteSpan out, Progress done) {
  while (done.units + kBlock <= units.size() && done.bytes + kBlock <= out.size() &&
         store_if_ascii(&out[done.bytes], units, done.units)) {
    done = {done.bytes + kBlock, done.units + kBlock};
  }
  return done;
}

// The ASCII that the text begins with. Behind the last whole block it may go on to the end.
Progress ascii_units(Units units, MutableByteSpan out) {
  Progress done = ascii_blocks(units, out, {});
  // With sixteen or more units left, the blocks stopped at another character or a full `out`, and
  // the caller's lane goes on. Of 20 ASCII units one block leaves 4, which the loop below
  // finishes.
  if (units.size() - done.units >= kBlock) return done;
  while (done.units < units.size() && done.bytes < out.size() && units[done.units] < 0x80) {
    out[done.bytes++] = static_cast<uint8_t>(units[done.units++]);
  }
  return done;
}

// How many units, up to `most`, surely fit.
size_t sure_count(Units units, MutableByteSpan out, Progress done, size_t most) {
  // Takes each unit at its widest: 10 bytes of room give 2 units, even if both are ASCII. The rest
  // of the room is filled through the codec, whose true widths encode_characters() checks.
  return std::min(
      {units.size() - done.units, (out.size() - done.bytes) / kWidestOrdinaryCharacter, most});
}

Progress utf8_lane(Units units, MutableByteSpan out, Progress done) {
  done = ascii_blocks(units, out, done);
  // The loop below does not check the room, so `end` must come from sure_count(). After at most 32
  // units encode_characters() calls again, which measures the room afresh and gives whole ASCII
  // blocks another chance.
  const size_t end = done.units + sure_count(units, out, done, 2 * kBlock);
  for (; done.units < end; ++done.units) {
    done.bytes += text::Cesu8Codec::store_unit(units[done.units], &out[done.bytes]);
  }
  return done;
}

// A table with the signs that may stand for those that it lacks.
class CodecWithSigns : public text::TableCodec {
 public:
  explicit CodecWithSigns(CharsetView set) : TableCodec(set), set_(set) {}

  // The table's own character goes first, and a sign is looked for only if there is none. With
  // neither, 0 ends the batch.
  size_t encode(uint32_t value, uint8_t* out) const {
    if (const size_t width = TableCodec::encode(value, out); width != 0) return width;
    const text::Character sign = text::substitute_for(set_, value, 0);
    return sign.empty() ? 0 : text::copy_character(out, sign);
  }

 private:
  CharsetView set_;
};

template <typename Codec>
Progress encode_by_table(CharsetView set, Units units, MutableByteSpan out, TableLane& table_lane) {
  const bool ascii = set.has(locale::kCharsetAsciiCompatible);
  // The processor must be asked before the lane is used. Fewer than sixteen units, or a set with
  // these flags, go through the codec alone and leave `table_lane` untouched.
  if (units.size() < kBlock || !has_shuffle_and_popcount() ||
      set.has(locale::kCharsetWideTables | locale::kCharsetTabledUtf8)) {
    return encode_characters(Codec(set), units, out, kNoLane);
  }
  const Progress start = ascii ? ascii_units(units, out) : Progress();
  // Text that is all ASCII ends here, before the lane is prepared.
  if (start.units == units.size()) return start;
  table_lane.prepare(set.encode_table());
  const auto lane = [&](Progress done) {
    if (ascii) done = ascii_blocks(units, out, done);
    // The lane gets a bare pointer for its output, so the length of `next` is what keeps it inside
    // `out`.
    const Units next(units.at(done.units), sure_count(units, out, done, TableLane::kStretch));
    const Progress encoded = table_lane.encode(next, out.data() + done.bytes);
    // `encoded` counts from the start of `next`, not of the batch.
    return Progress{done.bytes + encoded.bytes, done.units + encoded.units};
  };
  return encode_characters(Codec(set), units, out, lane, start);
}

Progress encode_utf8(Units units, MutableByteSpan out) {
  const auto lane = [&](Progress done) { return utf8_lane(units, out, done); };
  return encode_characters(text::Cesu8Codec(), units, out, lane, encode_utf8_blocks(units, out));
}

}  // namespace

Progress encode_batch(Side to, Units units, MutableByteSpan out, bool exact,
                      TableLane& table_lane) {
  const CharsetView set = to.set();
  switch (to.form()) {
    case Form::kSingleByte: return encode_bytes(set, units, out);
    case Form::kLittleUtf16: return encode_units(units, false, out);
    case Form::kBigUtf16: return encode_units(units, true, out);
    case Form::kUtf8:
    case Form::kUtf8Halves: return encode_utf8(units, out);
    case Form::kUtfe: return encode_characters(text::UtfeCodec(), units, out, kNoLane);
    case Form::kTable:
      // Only a run that need not be exact may write a sign in place of a character that the table
      // lacks.
      return exact ? encode_by_table<text::TableCodec>(set, units, out, table_lane)
                   : encode_by_table<CodecWithSigns>(set, units, out, table_lane);
    case Form::kGb18030: return encode_by_table<text::Gb18030Codec>(set, units, out, table_lane);
    default: return {};
  }
}

}  // namespace tessel::convert
