// Classes and case of ASCII characters, whatever the C library's locale is.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace tessel::ascii {

constexpr bool is_digit(uint32_t c) { return c - '0' < 10; }
constexpr bool is_upper(uint32_t c) { return c - 'A' < 26; }
constexpr bool is_lower(uint32_t c) { return c - 'a' < 26; }
constexpr bool is_letter(uint32_t c) { return is_upper(c) || is_lower(c); }
constexpr bool is_letter_or_digit(uint32_t c) { return is_letter(c) || is_digit(c); }
// The blank, and tab to carriage return.
constexpr bool is_space(uint32_t c) { return c == ' ' || c - '\t' < 5; }

template <typename Char>
constexpr Char to_upper(Char c) {
  return is_lower(c) ? static_cast<Char>(c - 'a' + 'A') : c;
}

template <typename Char>
constexpr Char to_lower(Char c) {
  return is_upper(c) ? static_cast<Char>(c - 'A' + 'a') : c;
}

// The value of a hexadecimal digit of either case, or -1.
constexpr int hex_value(uint32_t c) {
  if (is_digit(c)) return static_cast<int>(c - '0');
  const uint32_t letter = to_lower(c) - 'a';
  return letter < 6 ? static_cast<int>(letter) + 10 : -1;
}

inline constexpr std::string_view kUpperHexDigits = "0123456789ABCDEF";
inline constexpr std::string_view kLowerHexDigits = "0123456789abcdef";

// Fills a field with the last hexadecimal digits of `value`, with leading zeros if need be.
constexpr void fill_hex(std::span<char> field, uint64_t value,
                        std::string_view digits = kUpperHexDigits) {
  for (size_t at = field.size(); at-- > 0; value /= 16) field[at] = digits[value % 16];
}

constexpr bool equal_ignoring_case(std::string_view a, std::string_view b) {
  if (a.size() != b.size()) return false;
  for (size_t i = 0; i < a.size(); ++i) {
    if (to_lower(a[i]) != to_lower(b[i])) return false;
  }
  return true;
}

constexpr bool starts_ignoring_case(std::string_view text, std::string_view prefix) {
  return equal_ignoring_case(text.substr(0, prefix.size()), prefix);
}

}  // namespace tessel::ascii
