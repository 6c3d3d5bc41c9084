/*
 * Decides whether the bytes at the start of a text spell one well-formed character, and gives its
 * width and code point, or a width of 0. Four-byte UTF-8 is decoded directly, while shorter
 * sequences become one unit that must be in its shortest form. The other forms share
 * check_units(), which is given a reader for a single unit and joins a high surrogate to the low
 * one after it. The callers must keep the width within the text, since most of the checks slice by
 * it untested.
 */
#include "text/validation/unicode_forms.h"

#include <tesselcore/text_validation.h>

namespace tessel::text {
namespace {

// Lies above 0xFFFE, so checked_unit() refuses it without a test of its own.
constexpr uint32_t kIllFormed = UINT32_MAX;

CheckedCharacter checked_unit(uint32_t unit, size_t width) {
  if (unit >= 0xFFFE || is_surrogate(unit)) return {};
  return {width, unit};
}

// The unit that one to three bytes of UTF-8 spell in the shortest form, or kIllFormed.
uint32_t utf8_unit(ByteSpan bytes) {
  if (bytes.empty() || bytes.size() > 3) return kIllFormed;
  const uint32_t unit = Cesu8Codec::decode(bytes);
  uint8_t shortest[3];
  // Encoding the unit again shows up overlong forms: C1 81 spells 0x41, whose shortest form is the
  // single byte 41, so the bytes differ.
  return same_bytes(bytes, {shortest, Cesu8Codec::store_unit(unit, shortest)}) ? unit : kIllFormed;
}

// For the forms that spell each surrogate by itself, with `unit_of` reading one unit.
template <typename UnitOf>
CheckedCharacter check_units(ByteSpan text, size_t width, UnitOf unit_of) {
  const uint32_t first = unit_of(text.first(width));
  if (!is_high_surrogate(first)) return checked_unit(first, width);
  // A high surrogate at the end of the text is ill formed here, not cut; a caller that cares must
  // tell the two apart.
  if (text.size() < 2 * width) return {};
  const uint32_t second = unit_of(text.subspan(width, width));
  if (!is_low_surrogate(second)) return {};
  return {2 * width, combine_surrogates(first, second)};
}

template <std::endian kOrder>
CheckedCharacter check_utf16(ByteSpan text, size_t width) {
  if (width != 2 && width != 4) return {};
  const CheckedCharacter checked = check_units(text.first(width), 2, [](ByteSpan unit) -> uint32_t {
    return Utf16Encoding<kOrder>::unit_at(unit.data());
  });
  // For 00 41 00 42 with a width of 4, only the first unit is a character, so 2 is not 4 and the
  // claim is refused.
  return checked.width == width ? checked : CheckedCharacter();
}

}  // namespace

CheckedCharacter check_utf8(ByteSpan text, size_t width) {
  if (width != 4) return checked_unit(utf8_unit(text.first(width)), width);
  // Four bytes must decode to a value beyond the first plane, which has the form of a packed pair.
  const uint32_t value = Utf8Codec::decode_four(text.data());
  return is_packed_pair(value) ? CheckedCharacter{4, unpack_code_point(value)} : CheckedCharacter();
}

CheckedCharacter check_cesu8(ByteSpan text, size_t width) {
  return check_units(text, width, utf8_unit);
}

CheckedCharacter check_utfe(ByteSpan text, size_t width) {
  return check_units(text, width, UtfeCodec::unit_or_error);
}

CheckedCharacter check_big_utf16(ByteSpan text, size_t width) {
  return check_utf16<std::endian::big>(text, width);
}

CheckedCharacter check_little_utf16(ByteSpan text, size_t width) {
  return check_utf16<std::endian::little>(text, width);
}

}  // namespace tessel::text

using namespace tessel;
using namespace tessel::text;

boolean lxcsVldAL16UTF16(const void* character, size_t width) {
  return check_big_utf16(input_span(character, width), width).width != 0;
}

boolean lxcsVldAL32UTF8(const void* character, size_t width) {
  return width <= 4 && check_utf8(byte_span(character, width), width).width != 0;
}

// The whole remainder is handed over, not just `width` bytes, because a surrogate pair takes two
// sequences: the result is then 6 for a width of 3.
size_t lxcsVldUTF8(const void* character, size_t width, size_t remaining) {
  return width > 3 || width > remaining
             ? 0
             : check_cesu8(input_span(character, remaining), width).width;
}

size_t lxcsVldUTFE(const void* character, size_t width, size_t remaining) {
  return width > 4 || width > remaining ? 0
                                        : check_utfe(input_span(character, remaining), width).width;
}
