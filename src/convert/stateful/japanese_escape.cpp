/*
 * Reads and writes Japanese seven-bit text in which escape sequences select one of four sub-sets.
 * decode takes either a sequence, which only yields a new state, or one character of the active
 * sub-set. encode looks in the preferred mappings before the set's own table and lets select write
 * a sequence where one is needed, and closing leads back to ASCII. The state holds nothing but the
 * active sub-set and has to be carried from call to call.
 */
#include "convert/stateful/japanese_escape.h"

#include <algorithm>

#include "convert/stateful/seven_bit.h"
#include "text/codec.h"

namespace tessel::convert::japanese_escape {
namespace {

struct Sequence {
  SubSet sub_set;
  std::string_view bytes;
};

// The first four, in the order of the sub-sets, are the ones that are written.
constexpr Sequence kSequences[] = {{kAscii, "\x1B(B"},     {kJisX0208, "\x1B$B"},
                                   {kJisX0212, "\x1B$(D"}, {kKatakana, "\x1B(I"},
                                   {kAscii, "\x1B(J"},     {kJisX0208, "\x1B$@"}};
constexpr size_t kShortestSequence = 3;

constexpr uint8_t kFirstKatakana = 0x21;
constexpr uint8_t kLastKatakana = 0x5F;
// Added to the code itself: 0x21 gives U+FF61 and 0x5F gives U+FF9F.
constexpr lxuchar kKatakanaOffset = 0xFF40;

// The set's table keeps JIS X 0212 apart by this bit of the first byte.
constexpr uint8_t kJisX0212Bit = 0x80;

SubSet sub_set_of(ShiftState state) {
  // A state left by another kind of set may hold a value outside the range, which counts as ASCII.
  return state.active >= kAscii && state.active <= kKatakana ? SubSet{state.active} : kAscii;
}

// A text that has ended leaves nothing in the area, which may serve one in another set next.
ShiftState state_in(SubSet sub_set) {
  return {.active = sub_set == kAscii ? uint8_t{0} : uint8_t{sub_set}};
}

Element decode_sequence(ByteSpan text) {
  // No sequence is complete in fewer than three bytes, so the verdict waits, even for 1B 41, which
  // can match none.
  if (text.size() < kShortestSequence) return {Element::kCut};
  for (const Sequence& sequence : kSequences) {
    // The sequence is shortened to the text at hand, so that 1B 24 28 is found to be the start of
    // a four-byte sequence and reported as cut, not as bad.
    const std::string_view start = as_text(text).substr(0, sequence.bytes.size());
    if (!sequence.bytes.starts_with(start)) continue;
    if (start != sequence.bytes) return {Element::kCut};
    return {Element::kShift, static_cast<uint8_t>(start.size()), state_in(sequence.sub_set)};
  }
  return {Element::kBadEscape};
}

Element decode_pair(CharsetView set, ShiftState state, ByteSpan text) {
  if (text.size() < 2) return {Element::kCut};
  const bool supplement = state.active == kJisX0212;
  // Only the first byte is marked: 30 21 of JIS X 0212 is looked up as B0 21.
  const uint8_t code[] = {static_cast<uint8_t>(text[0] | (supplement ? kJisX0212Bit : 0)), text[1]};
  lxu4char value = set.decode(code, sizeof code);
  // A result of 0 means that the table has no mapping. The two sub-sets report that by different
  // characters.
  if (value == 0) value = supplement ? kReplacementCharacter : kUnmapped;
  return {Element::kCharacter, 2, state, value};
}

void select(SubSet sub_set, Encoded& out) {
  // Katakana is selected anew for every character.
  if (sub_set != sub_set_of(out.state) || sub_set == kKatakana) {
    out.append(byte_span(kSequences[sub_set - kAscii].bytes));
  }
  out.state = state_in(sub_set);
}

void put_code(uint16_t code, Encoded& out) {
  select(code > 0xFF ? kJisX0208 : kAscii, out);
  if (code > 0xFF) out.put(code >> 8);
  out.put(code & 0xFF);
}

// The mask rejects a high bit in either byte as well as any code longer than two bytes.
bool is_seven_bit(uint32_t code) { return (code & ~0x7F7FU) == 0; }

}  // namespace

Element decode(CharsetView set, ShiftState state, ByteSpan text) {
  const uint8_t byte = text[0];
  if (byte == kEscape) return decode_sequence(text);
  const SubSet sub_set = sub_set_of(state);
  // ASCII has two values, 1 and 0, and the state that is returned uses only 0.
  state = state_in(sub_set);
  if (sub_set == kAscii) return {Element::kCharacter, 1, state, byte};
  const size_t width = sub_set == kKatakana ? 1 : 2;
  if (const auto misfit = decode_misfit(state, text, 0, width)) return *misfit;
  if (sub_set != kKatakana) return decode_pair(set, state, text);
  // The check above has let through graphic bytes only, so what remains unmapped is 0x60 to 0x7E.
  const bool mapped = byte >= kFirstKatakana && byte <= kLastKatakana;
  return {Element::kCharacter, 1, state, mapped ? lxu4char{kKatakanaOffset} + byte : kUnmapped};
}

Encoded encode(CharsetView set, ShiftState state, lxu4char value) {
  Encoded out(state);
  // Written as it is, such a character would be read back as a switch.
  if (is_switch(value)) value = kReplacementCharacter;
  if (value < 0x80) {
    put_code(value, out);
    return out;
  }
  const auto preferred = set.item<locale::CodePair>(locale::kPreferredCodesItem);
  if (const locale::CodePair* pair = locale::find_by_key(preferred, value)) {
    // In this set a mapping from above U+00FF leads to the katakana sub-set, and only the low byte
    // of its code is written.
    if (set.id() == LX_CHARSET_JAPANESE_ESCAPED_2 && value > 0xFF) {
      select(kKatakana, out);
      out.put(pair->value & 0xFF);
    } else {
      put_code(pair->value & 0xFFFF, out);  // the upper half is reserved
    }
    return out;
  }
  constexpr uint8_t kWide = 2;
  text::Spelling spelling = text::encode_character(set.object(), value, kWide);
  // JIS X 0212 is read but never written.
  if (!is_seven_bit(code_of(spelling.bytes))) {
    spelling = text::encode_character(set.object(), kReplacementCharacter, kWide);
  }
  put_code(code_of(spelling.bytes), out);
  out.replaced = spelling.replaced;
  out.substituted = spelling.substituted;
  return out;
}

Encoded closing(ShiftState state) {
  Encoded out(state);
  // If ASCII is already active, this adds no bytes.
  select(kAscii, out);
  return out;
}

}  // namespace tessel::convert::japanese_escape
