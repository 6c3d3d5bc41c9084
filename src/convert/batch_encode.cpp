/*
 * Encodes UTF-16 units in the machine's order into the bytes of a target form. encode_batch()
 * picks a loop by the form, and a loop ends early at a unit that it cannot encode or that no
 * longer fits. The Progress that comes back counts bytes written and units used up, so the caller
 * sees from it where to go on. A form without a loop here gives zero progress.
 */
#include "convert/batch.h"
#include "convert/utf8_blocks.h"
#include "text/codec.h"

namespace tessel::convert {
namespace {

constexpr size_t kBlock = 16;

Progress encode_units(Units units, bool swapped, MutableByteSpan out) {
  // Rounds down to whole units: 7 bytes of room take 3 units, and the last byte stays unwritten.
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
  const uint16_t own_value = set.unicode_of_byte(replacement);
  const bool ascii = set.has(locale::kCharsetAsciiCompatible);
  const size_t count = std::min(units.size(), out.size());
  for (size_t at = 0; at < count;) {
    // A block with a unit above 0x7F stores nothing here. The loop below then takes the same
    // sixteen units one by one before the next block is tried.
    if (ascii && at + kBlock <= count && store_if_ascii(&out[at], units, at)) {
      at += kBlock;
      continue;
    }
    for (const size_t end = std::min(count, at + kBlock); at < end; ++at) {
      const uint8_t byte = table.single_byte(units[at]);
      // The replacement byte is a true answer only for the unit that it stands for itself. If it
      // is '?', U+003F is stored, while another unit that yields '?' ends the batch before it.
      if (byte == replacement && units[at] != own_value) return {at, at};
      out[at] = byte;
    }
  }
  return {count, count};
}

// Goes on from `done`. With `ascii`, the units below 0x80 are their own bytes.
template <typename Codec>
Progress encode_characters(Codec codec, bool ascii, Units units, MutableByteSpan out,
                           Progress done = {}) {
  while (done.units < units.size()) {
    const size_t end = std::min(units.size(), done.units + kBlock);
    if (ascii && end == done.units + kBlock && out.size() - done.bytes >= kBlock &&
        store_if_ascii(&out[done.bytes], units, done.units)) {
      done = {done.bytes + kBlock, end};
      continue;
    }
    for (; done.units < end; ++done.units) {
      const uint16_t unit = units[done.units];
      const size_t room = out.size() - done.bytes;
      // The width is known only after the codec has written, so it writes straight to `out` only
      // if the widest character fits. Otherwise it writes aside: with 2 bytes left, a width of 3
      // ends the batch and stores nothing.
      if (room >= LX_MAX_CHARACTER_BYTES) {
        const size_t width = codec.encode(unit, &out[done.bytes]);
        if (width == 0) return done;
        done.bytes += width;
      } else {
        uint8_t bytes[LX_MAX_CHARACTER_BYTES];
        const size_t width = codec.encode(unit, bytes);
        if (width == 0 || width > room) return done;
        done.bytes += text::copy_character(&out[done.bytes], {bytes, width});
      }
    }
  }
  return done;
}

}  // namespace

Progress encode_batch(Side to, Units units, MutableByteSpan out) {
  const CharsetView set = to.set();
  const bool ascii = set.has(locale::kCharsetAsciiCompatible);
  switch (to.form()) {
    case Form::kSingleByte: return encode_bytes(set, units, out);
    case Form::kLittleUtf16: return encode_units(units, false, out);
    case Form::kBigUtf16: return encode_units(units, true, out);
    case Form::kUtf8:
    case Form::kUtf8Halves:
      return encode_characters(text::Cesu8Codec(), true, units, out,
                               encode_utf8_blocks(units, out));
    case Form::kUtfe: return encode_characters(text::UtfeCodec(), false, units, out);
    case Form::kTable: return encode_characters(text::TableCodec(set), ascii, units, out);
    case Form::kGb18030: return encode_characters(text::Gb18030Codec(set), ascii, units, out);
    default: return {};
  }
}

}  // namespace tessel::convert
