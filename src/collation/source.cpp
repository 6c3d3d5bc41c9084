/*
 * Decodes the characters that Source::peek() does not settle inline, and finds the boundaries that
 * Source::boundary_at() asks for. The form of the text picks the decoder. A width of zero means
 * that no whole character is left, and callers take it as the end of the text.
 */
#include "collation/source.h"

#include "unicode/wide_character.h"

namespace tessel::collation {
namespace {

// A lone surrogate is a character.
template <typename Units>
Decoded decode_units(ByteSpan text) {
  if (text.size() < 2) return {};
  const uint16_t unit = Units::unit_at(text.data());
  // D83D followed by DE00 becomes one packed value of width 4; D83D before anything else stays
  // itself, with width 2.
  if (is_high_surrogate(unit) && text.size() >= 4 && is_low_surrogate(Units::unit_at(&text[2]))) {
    return {pack_surrogates(unit, Units::unit_at(&text[2])), 4};
  }
  return {unit, 2};
}

Decoded decode_character(const text::Charset& charset, bool shifted, ByteSpan text) {
  return charset.decode(text.first(charset.encoding(shifted).width(text)));
}

Decoded decode_wide(const text::Charset& charset, ByteSpan text) {
  if (text.empty()) return {};
  const auto character = load<lxwchar>(text.data());
  // For these sets the value is the low byte itself, not its Unicode value.
  const bool is_byte = charset.object().has(locale::kCharsetEscapeSwitched);
  return {is_byte ? character & 0xFF : unicode::unicode_of(charset, character), sizeof(lxwchar)};
}

// A boundary after a lone high surrogate is passed over, which is only cautious.
template <typename Units>
size_t unit_boundary(ByteSpan before) {
  // An odd last byte is dropped, then high surrogates are stepped over: 7 bytes give 6, or 4 if
  // the unit at 4 is a high surrogate.
  size_t offset = before.size() & ~size_t{1};
  while (offset != 0 && is_high_surrogate(Units::unit_at(&before[offset - 2]))) offset -= 2;
  return offset;
}

}  // namespace

Decoded Source::decode(Form form, const text::Charset* charset, bool shifted, ByteSpan text) {
  switch (form) {
    case Form::kBigUnits: return decode_units<text::BigUtf16Encoding>(text);
    case Form::kMachineUnits: return decode_units<text::LittleUtf16Encoding>(text);
    default: break;
  }
  const auto decode_first = [&](ByteSpan rest) {
    return form == Form::kWide ? decode_wide(*charset, rest)
                               : decode_character(*charset, shifted, rest);
  };
  const Decoded first = decode_first(text);
  // Only a high surrogate makes a second read worthwhile; everything else returns after one.
  if (!is_high_surrogate(first.value)) return first;
  // UTF8 and UTFE spell the two halves of a pair as two characters.
  return join_halves(first, decode_first(text.subspan(first.width)), text::LastHalf::kLone);
}

size_t Source::find_boundary(Form form, ByteSpan before) {
  if (form == Form::kUtf8) return utf8_boundary(before);
  if (form == Form::kBigUnits) return unit_boundary<text::BigUtf16Encoding>(before);
  // Only machine units should get here, as boundary_at() answers single-byte texts itself and the
  // remaining forms cannot step back.
  return unit_boundary<text::LittleUtf16Encoding>(before);
}

}  // namespace tessel::collation
