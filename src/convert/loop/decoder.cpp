/*
 * Finds the character, shift or cut end that a text begins with, and its Unicode value. decode()
 * hands sets with escapes to their own decoders, recognizes shift bytes itself, and leaves the
 * rest to decode_whole(), which character_width() shares. There a width is announced, the bytes
 * are looked up, damage may change the width, and surrogate halves may be joined. No state is kept
 * between calls: the mode comes in as an argument and goes out in the element.
 */
#include "convert/loop/decoder.h"

#include "convert/stateful/iso2022.h"
#include "convert/stateful/japanese_escape.h"
#include "text/codec.h"
#include "text/damage.h"

namespace tessel::convert {
namespace {

// The result may exceed the text; decode_single() checks that. In a shift set the mode alone
// decides, not the bytes.
size_t announced_width(Side from, ShiftState state, ByteSpan text) {
  const CharsetView set = from.set();
  switch (from.form()) {
    case Form::kSingleByte: return 1;
    case Form::kBigUtf16:
    case Form::kLittleUtf16:
    case Form::kCommonCode: return 2;
    case Form::kGb18030: return text::Gb18030Encoding(set.class_table()).announced_width(text);
    case Form::kShift: return state.active != 0 ? set.max_width() : 1;
    default: return text::TableEncoding(set.class_table()).announced_width(text);
  }
}

lxu4char value_of(Side from, ByteSpan character) {
  const lxdcs* set = from.set().object();
  if (!from.is(Form::kCommonCode)) return text::decode_character(set, character);
  return locale::as_common_code(set).unicode_of(code_of(character));
}

// The character or surrogate that a non-empty text begins with.
Element decode_single(Side from, ShiftState state, ByteSpan text) {
  size_t width = announced_width(from, state, text);
  lxu4char value = kReplacementCharacter;
  if (width <= text.size()) value = value_of(from, text.first(width));
  // Too short a text also gets here with U+FFFD, so that damage can be told from a mere cut. What
  // is still wider than the text after this is cut, and has width 0.
  if (value == kReplacementCharacter && !from.is_in_units() && !from.is(Form::kCommonCode)) {
    width = text::damaged_width(from.set(), width, text);
  }
  if (width > text.size()) return {Element::kCut};
  return {Element::kCharacter, static_cast<uint8_t>(width), state, value};
}

// Whether the bytes of a cut character are the start of a low surrogate, as far as one can tell.
bool may_begin_low_half(Side from, ByteSpan cut) {
  if (!from.is(Form::kUtf8Halves)) return true;
  return cut.size() < 2 ? cut[0] == 0xED : utf8::begins_low_surrogate(cut.data());
}

// Returns `high` alone, the joined pair, or the cut `low`, which makes the whole pair cut. After
// ED A0 80, a cut ED B0 is certain and gives kCut even for kJoin, while a lone ED does so only for
// kAwait.
Element join_low_half(Side from, Element high, ByteSpan after, Pairs pairs) {
  const Element low = after.empty() ? Element{Element::kCut} : decode_single(from, {}, after);
  if (low.kind == Element::kCut) {
    if (!after.empty() && !may_begin_low_half(from, after)) return high;
    // Two bytes of a three-byte low half leave no doubt.
    const bool certain = from.is(Form::kUtf8Halves) && after.size() == 2;
    return certain || pairs == Pairs::kAwait ? low : high;
  }
  if (is_low_surrogate(low.value)) {
    // The pair becomes one element: two UTF-16 units give a width of 2 + 2 = 4, and two three-byte
    // halves give 6.
    high.width += low.width;
    high.value = pack_surrogates(high.value, low.value);
  }
  return high;
}

bool joins_halves(Side from, Pairs pairs) {
  return pairs != Pairs::kSplit && (from.counts_halves() || from.is(Form::kUtfe));
}

Element decode_whole(Side from, ShiftState state, ByteSpan text, Pairs pairs) {
  const Element element = decode_single(from, state, text);
  // A cut element has the value 0, so it is returned here and no low half is looked for.
  if (!joins_halves(from, pairs) || !is_high_surrogate(element.value)) return element;
  return join_low_half(from, element, text.subspan(element.width), pairs);
}

}  // namespace

Element decode(Side from, ShiftState state, ByteSpan text, Pairs pairs, lxglo& glo) {
  const CharsetView set = from.set();
  if (from.is(Form::kIso2022)) return Iso2022(set).decode(state, text, glo);
  if (from.is(Form::kJapaneseEscape)) return japanese_escape::decode(set, state, text);
  // Shift bytes must be caught before decode_whole(), which would take them for characters of the
  // current mode. Reading text[0] is why the text must not be empty.
  if (from.is(Form::kShift) && (text[0] == set.shift_in() || text[0] == set.shift_out())) {
    return {Element::kShift, 1, {.active = text[0] == set.shift_out()}};
  }
  return decode_whole(from, state, text, pairs);
}

size_t character_width(Side from, ShiftState state, ByteSpan text, Pairs pairs) {
  return decode_whole(from, state, text, pairs).width;
}

bool spells_replacement_character(Side from, ByteSpan character) {
  // Longer characters do not fit in the code; 0 matches none of the cases.
  const uint32_t code = character.size() <= 4 ? code_of(character) : 0;
  switch (from.form()) {
    case Form::kUtf8:
    case Form::kUtf8Halves: return code == 0xEFBFBD;
    case Form::kUtfe: return code == 0xDD737371;
    case Form::kBigUtf16: return code == 0xFFFD;
    default: return false;
  }
}

}  // namespace tessel::convert
