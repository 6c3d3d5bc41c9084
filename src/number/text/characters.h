// The characters that numeric texts are made of, in ASCII or in EBCDIC.
//
//   const Characters code = Characters::of(handle);
//   *out++ = code('-');
#pragma once

#include <tesselcore/number_text.h>

#include <cstdint>
#include <string_view>

#include "base/ebcdic.h"
#include "locale/objects.h"

namespace tessel::number {

inline constexpr std::string_view kFormatCharacters = LNX_FORMAT_CHARACTERS;

// Numbers go by the set of the handle's settings, even when its texts are in another one.
using locale::has_al16utf16_settings;

// Whether digits and signs are single ASCII bytes.
inline bool has_ascii_bytes(const lxhnd& handle) {
  return locale::setting_traits(handle).is_ascii_based();
}

// The area of the forms that take none.
inline lxglo* area_of(const lxhnd* handle) { return handle != nullptr ? handle->glo : nullptr; }

class Characters {
 public:
  constexpr explicit Characters(bool ebcdic) : ebcdic_(ebcdic) {}

  // A UTF-16 handle counts as ASCII: its texts are narrowed for the work.
  static Characters of(const lxhnd* handle) {
    return Characters(handle != nullptr && !has_ascii_bytes(*handle) &&
                      !has_al16utf16_settings(handle));
  }

  constexpr bool ebcdic() const { return ebcdic_; }

  // The code of one of kFormatCharacters.
  constexpr uint8_t operator()(char ascii) const {
    return ebcdic_ ? ebcdic::from_ascii(ascii) : static_cast<uint8_t>(ascii);
  }

  // The reverse; any other EBCDIC byte gives 0.
  constexpr char ascii(uint8_t byte) const {
    return static_cast<char>(ebcdic_ ? kAscii[byte] : byte);
  }

  constexpr uint8_t zero() const { return ebcdic_ ? ebcdic::from_ascii('0') : '0'; }
  constexpr bool is_digit(uint8_t byte) const { return static_cast<uint8_t>(byte - zero()) < 10; }

 private:
  static constexpr ebcdic::Table kAscii = ebcdic::inverse_of(ebcdic::table_of(kFormatCharacters));

  bool ebcdic_;
};

// The handle's decimal character; for UTF-16, as ASCII, or 0 when it is not. A handle that went on
// from AL16UTF16 to a built-in set has none: its own texts are still big-endian.
inline uint8_t decimal_character(const lxhnd* handle) {
  if (handle == nullptr) return '.';
  const ub1* const bytes = handle->numeric_characters;
  if (!has_al16utf16_settings(handle)) return bytes[0];
  const bool is_ascii = bytes[0] == 0 && bytes[1] < 0x80;
  return is_ascii && !locale::has_built_in_charset(*handle) ? bytes[1] : 0;
}

// Its group separator, on the same terms.
inline uint8_t group_separator(const lxhnd& handle) {
  const ub1* const bytes = handle.numeric_characters;
  if (!has_al16utf16_settings(&handle)) return bytes[1];
  return bytes[2] == 0 && bytes[3] < 0x80 ? bytes[3] : 0;
}

// Turns `count` ASCII characters at the start of `field` into UTF-16, in place.
inline void widen_in_place(uint8_t* field, size_t count, bool big_endian) {
  for (size_t i = count; i-- > 0;) {
    const uint8_t ascii = field[i];
    field[2 * i] = big_endian ? 0 : ascii;
    field[2 * i + 1] = big_endian ? ascii : 0;
  }
}

}  // namespace tessel::number
