/*
 * Converts batches for sets in which a mode decides what the bytes mean. Decoding alternates
 * between ModeReader, which reads a stretch in one mode, and decode(), which takes the single
 * element at which the stretch stopped. Encoding passes each unit to a writer that puts the shift
 * byte or sequence it needs before the character. The caller's ShiftState moves on together with
 * the bytes read or written, so the next batch can start from it. The encoders are compiled for
 * POPCNT, so has_modal_batches() must have said yes before they run.
 */
#include "convert/bulk/modal_batch.h"

#include "convert/bulk/processor.h"
#include "convert/loop/decoder.h"
#include "convert/stateful/iso2022.h"

namespace tessel::convert {
namespace {

// The member set that a mode reads or writes, looked up when that changes.
class MemberSet {
 public:
  // Keeps only references, so `sets` and `glo` must outlive this.
  MemberSet(const Iso2022& sets, lxglo& glo) : sets_(sets), glo_(glo) {}

  // Returns whether it serves: its tables must say all.
  bool select(Iso2022::Index member) {
    const uint16_t id = sets_.set_id_of(member);
    // Members that share a set keep the lookup. Before the first lookup an id of 0 matches too;
    // the set then stays null and the answer is false.
    if (id != id_) {
      id_ = id;
      set_ = lxhci2h(id, &glo_);
      double_byte_member_ = sets_.double_byte_member(id);
    }
    // Tested on each call, since the set that is kept may be null or of another form. The result
    // of set() is fit for use only after a true answer.
    return set_ != nullptr && Side(set_).is(Form::kTable) &&
           !CharsetView(set_).has(locale::kCharsetWideTables | locale::kCharsetTabledUtf8);
  }
  CharsetView set() const { return set_; }
  Iso2022::Index double_byte_member() const { return double_byte_member_; }

 private:
  const Iso2022& sets_;
  lxglo& glo_;
  uint16_t id_ = 0;
  const lxdcs* set_ = nullptr;
  Iso2022::Index double_byte_member_ = 0;
};

// The top bits of a two-byte code. A set's 0xB0A1 is 0x3021 in a seven-bit text.
constexpr uint16_t kHighBits = 0x8080;

constexpr bool is_graphic(uint8_t byte) { return byte > ' ' && byte < 0x7F; }

// Whether it may begin a sequence, or stands for something else in some set.
constexpr bool is_special(uint16_t unit) { return is_switch(unit) || unit == '~'; }

// Reads ordinary characters that share a mode: single bytes, or pairs of bytes that look graphic.
class ModeReader {
 public:
  ModeReader(Side from, lxglo& glo) : from_(from), sets_(from.set()), member_(sets_, glo) {}

  void select(uint8_t mode) {
    // `mode_` starts at -1, which equals no mode, so the first call sets up the fields even for
    // mode 0.
    if (mode == mode_) return;
    mode_ = mode;
    set_ = from_.set();
    width_ = mode == 0 ? 1 : set_.max_width();
    if (from_.is(Form::kShift)) return;
    high_bit_ = 0x80;
    // With width 0 read() returns an empty batch, and decode_modal_batch() takes such a mode one
    // element at a time. `set_` may then be null, but is not used.
    width_ = !member_.select(mode)        ? 0
             : sets_.is_plain(mode)       ? 1
             : sets_.is_double_byte(mode) ? 2
                                          : 0;
    set_ = member_.set();
  }

  Batch read(ByteSpan in, uint8_t* buffer, size_t limit) const {
    if (width_ == 1) return read_single(in, buffer, limit);
    return width_ == 2 ? read_double(in, buffer, limit) : Batch{{buffer, 0}, 0};
  }

 private:
  Batch read_single(ByteSpan in, uint8_t* buffer, size_t limit) const {
    const uint16_t* table = set_.unicode_table();
    limit = std::min(limit, in.size());
    size_t at = 0;
    for (; at < limit; ++at) {
      const uint16_t unit = table[in[at]];
      // A special byte ends the stretch even if the table has a character for it, as it may begin
      // a sequence; decode() settles what it is.
      if (is_special(in[at]) || !is_ordinary(unit)) break;
      store<uint16_t>(buffer + at * kUnitSize, unit);
    }
    return {{buffer, at}, at};
  }

  Batch read_double(ByteSpan in, uint8_t* buffer, size_t limit) const {
    limit = std::min(limit, in.size() / 2);
    size_t count = 0;
    for (; count < limit; ++count) {
      const uint8_t* bytes = &in[2 * count];
      // In a shift form `high_bit_` is 0 and the second byte may be anything. In ISO 2022 both
      // must be graphic, and 0x30 0x21 is looked up as 0xB0 0xA1.
      if (!is_graphic(bytes[0]) || !(high_bit_ == 0 || is_graphic(bytes[1]))) break;
      const uint8_t code[] = {static_cast<uint8_t>(bytes[0] | high_bit_),
                              static_cast<uint8_t>(bytes[1] | high_bit_)};
      const uint32_t value = set_.decode(code, sizeof code);
      if (!is_ordinary(value)) break;
      store<uint16_t>(buffer + count * kUnitSize, value);
    }
    return {{buffer, count}, 2 * count};
  }

  Side from_;
  Iso2022 sets_;
  // Refers to `sets_` of this very object, so a copy of the reader would still depend on the
  // original.
  MemberSet member_;
  int mode_ = -1;
  CharsetView set_ = nullptr;
  uint8_t width_ = 0;
  uint8_t high_bit_ = 0;
};

// What a shift byte did. In the same mode it does so again.
struct KnownShift {
  // No byte equals -1, so an entry not yet filled never matches.
  int byte = -1;
  ShiftState before;
  ShiftState after;
};

// `write` stores a unit's character, with what must come before it, and returns the size of both;
// 0 if it does not know the character or would not surely fit.
template <typename Write>
Progress write_units(Write write, Units units, MutableByteSpan out) {
  Progress done;
  for (; done.units < units.size(); ++done.units) {
    const size_t size = write(units[done.units], out.subspan(done.bytes));
    if (size == 0) break;
    done.bytes += size;
  }
  return done;
}

// `flatten` draws the called functions in, so that they too are compiled with popcnt.
[[gnu::target("popcnt"), gnu::flatten]] Progress encode_shifted(CharsetView set, ShiftState& state,
                                                                Units units, MutableByteSpan out) {
  const locale::EncodeTable table = set.encode_table();
  const auto write = [&, table](uint16_t unit, MutableByteSpan room) -> size_t {
    constexpr size_t kMost = 4;  // two bytes between shift bytes
    const uint32_t code = table.short_code(unit);
    // Four bytes are asked for even if one would do: a shift byte and a pair take 3 and leave 1
    // for the shift that closes the text. Code 0 counts as unknown. All this is settled before
    // `state` changes.
    if (code == 0 || code > 0xFFFF || room.size() < kMost) return 0;
    const bool wide = code > 0xFF;
    uint8_t* end = room.data();
    // A shift byte is due only where the width changes: one single byte and then two pairs give a
    // single shift, before the first pair.
    if (wide != (state.active != 0)) {
      *end++ = wide ? set.shift_out() : set.shift_in();
      state.active = wide;
    }
    if (wide) *end++ = code >> 8;
    *end++ = code;
    return end - room.data();
  };
  return write_units(write, units, out);
}

// Writes units as write_units() wants it, in the set that was used last as long as that has them.
class MemberWriter {
 public:
  MemberWriter(const Iso2022& sets, ShiftState& state, bool redesignates, lxglo& glo)
      : sets_(sets), state_(state), redesignates_(redesignates), glo_(glo), member_(sets, glo) {}

  [[gnu::always_inline]] size_t operator()(uint16_t unit, MutableByteSpan out) {
    constexpr size_t kMost = 32;  // an Encoded and the longest sequence that closes the text
    // Tested once for all the paths below, which write through bare pointers or without a further
    // check.
    if (out.size() < kMost) return 0;
    if (!is_selected_) select();
    // Line ends go to write_any() with the special characters, because in ISO 2022 texts a line
    // end can affect the state as well.
    if (unit < end_of_ascii_ && !is_special(unit) && unit != '\n' && unit != '\r') {
      const size_t start = state_.active == 0 ? 0 : close(out.data());
      out[start] = unit;
      return start + 1;
    }
    const uint32_t code = has_table_ ? member_.set().encode_table().short_code(unit) : 0;
    if (!is_double_byte(code)) return write_any(unit, out.data());
    const size_t start = state_.active == member_.double_byte_member() ? 0 : invoke(out.data());
    // Without the top bits 0xB0A1 is written as 30 21.
    store_big<uint16_t>(&out[start], code & ~kHighBits);
    return start + 2;
  }

 private:
  void select() {
    // With no member active the designated one is used, so text that goes back and forth between
    // ASCII and one set keeps its table.
    has_table_ = member_.select(state_.active != 0 ? state_.active : state_.designated);
    const bool ascii = has_table_ && member_.set().has(locale::kCharsetAsciiCompatible);
    end_of_ascii_ = ascii ? 0x80 : 0;
    is_selected_ = true;
  }

  bool is_double_byte(uint32_t code) const {
    // Only two-byte codes with both top bits set pass the mask. 0xB0A1 is taken, as 0x30 and 0x21
    // are graphic; 0x8EB1 is not, as 0x8E without its top bit is 0x0E, and write_any() gets the
    // unit.
    return (code & ~0x7F7FU) == kHighBits && is_graphic(code >> 8 & 0x7F) &&
           is_graphic(code & 0x7F) && member_.double_byte_member() != 0;
  }

  size_t put(const Encoded& encoded, uint8_t* out) {
    state_ = encoded.state;
    copy_bytes(out, encoded.bytes());
    return encoded.size();
  }

  size_t close(uint8_t* out) {
    // Must come before put() replaces `state_`. Once no member is active, select() would take the
    // designated one, so the choice holds only if that is the one active now.
    is_selected_ = state_.designated == state_.active;
    return put(sets_.closing(state_), out);
  }

  size_t invoke(uint8_t* out) {
    Encoded sequence(state_);
    sets_.invoke(member_.double_byte_member(), redesignates_, sequence);
    return put(sequence, out);
  }

  size_t write_any(uint16_t unit, uint8_t* out) {
    const Encoded encoded = sets_.encode(state_, unit, 0, redesignates_, glo_);
    // Refused before put(), so `state_` and `out` are unchanged when the batch ends here.
    if (encoded.replaced || encoded.missing_set) return 0;
    // The new state may have another member active or designated, so the next unit selects afresh.
    is_selected_ = false;
    return put(encoded, out);
  }

  const Iso2022& sets_;
  ShiftState& state_;
  bool redesignates_;
  lxglo& glo_;
  MemberSet member_;
  bool is_selected_ = false;
  bool has_table_ = false;
  unsigned end_of_ascii_ = 0;
};

[[gnu::target("popcnt"), gnu::flatten]] Progress encode_members(const Iso2022& sets,
                                                                ShiftState& state, Units units,
                                                                MutableByteSpan out,
                                                                bool redesignates, lxglo& glo) {
  return write_units(MemberWriter(sets, state, redesignates, glo), units, out);
}

}  // namespace

Batch decode_modal_batch(Side from, ShiftState& state, ByteSpan in, uint8_t* buffer, size_t limit,
                         lxglo& glo) {
  ModeReader reader(from, glo);
  KnownShift known_shifts[2];  // SO and SI, by parity
  // `mode` and `at` run ahead over shifts; `state` and `end` follow only when a character has been
  // read. In a shift form, 'A', SO, a pair and SI give 2 units and 4 bytes read, with `state`
  // still that of the pair.
  ShiftState mode = state;
  size_t count = 0;
  size_t end = 0;
  for (size_t at = 0;;) {
    reader.select(mode.active);
    const Batch stretch = reader.read(in.subspan(at), buffer + count * kUnitSize, limit - count);
    if (!stretch.units.empty()) {
      count += stretch.units.size();
      end = at += stretch.read;
      state = mode;
    }
    if (count == limit || at == in.size()) break;

    // 0x0E uses entry 0 and 0x0F entry 1. Other bytes fall on the same entries, so the byte is
    // compared, and the mode too, since a shift may act differently in another one.
    KnownShift& known = known_shifts[in[at] % 2];
    if (known.byte == in[at] && known.before == mode) {
      mode = known.after;
      ++at;
      continue;
    }
    const Element next = decode(from, mode, in.subspan(at), Pairs::kSplit, glo);
    // Only shifts of one byte are remembered, because a match above moves on by just one.
    if (next.kind == Element::kShift && next.width == 1) known = {in[at], mode, next.state};
    const bool is_character = next.kind == Element::kCharacter;
    // A character that is not ordinary, or an element that is neither character nor shift, ends
    // the batch. Shifts just before it stay unread as well.
    if (is_character ? !is_ordinary(next.value) : next.kind != Element::kShift) break;
    mode = next.state;
    at += next.width;
    if (!is_character) continue;
    store<uint16_t>(buffer + count++ * kUnitSize, next.value);
    end = at;
    state = mode;
  }
  return {{buffer, count}, end};
}

Progress encode_modal_batch(Side to, ShiftState& state, Units units, MutableByteSpan out,
                            bool redesignates, lxglo& glo) {
  // `redesignates` has no effect on a shift form.
  if (to.is(Form::kShift)) return encode_shifted(to.set(), state, units, out);
  return encode_members(Iso2022(to.set()), state, units, out, redesignates, glo);
}

bool has_modal_batches(Side side) {
  return (side.is(Form::kShift) || side.is(Form::kIso2022)) && has_shuffle_and_popcount();
}

}  // namespace tessel::convert
