/*
 * Small text helpers for parsing source files and for converting between UTF-8, UTF-16 and code
 * points. Trimming and splitting return views into the caller's text, which must outlive them,
 * while the other conversions return strings of their own. Malformed numbers and ill-formed
 * Unicode given to ICU end in a failure instead of a partial result.
 */
#include "support/strings.h"

#include <unicode/ustring.h>

#include <charconv>
#include <cstdio>

#include "base/ascii.h"
#include "base/utf16.h"
#include "support/icu.h"

namespace tessel::datagen {

std::string_view trim(std::string_view text) {
  while (!text.empty() && ascii::is_space(text.front())) text.remove_prefix(1);
  while (!text.empty() && ascii::is_space(text.back())) text.remove_suffix(1);
  return text;
}

std::vector<std::string_view> split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  while (!text.empty()) {
    const size_t end = text.find(separator);
    const std::string_view piece = trim(text.substr(0, end));
    if (!piece.empty()) pieces.push_back(piece);
    // Without a further separator the whole rest was the piece, and clearing it ends the loop.
    // Splitting "a,, b" at commas gives "a" and "b".
    text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
  }
  return pieces;
}

uint32_t parse_number(std::string_view text, int base) {
  uint32_t value = 0;
  const char* end = text.data() + text.size();
  const auto result = std::from_chars(text.data(), end, value, base);
  // from_chars stops at the first character that does not fit, so "12x" is caught by the pointer.
  // Empty text, a sign, a leading space and overflow fail as well.
  if (result.ec != std::errc() || result.ptr != end) fail("not a number: " + std::string(text));
  return value;
}

std::string hex(uint32_t value, int digits) {
  char text[16];
  // The count of digits is a minimum: 0x1f with 4 gives "001f", but 0x12345 with 4 keeps all five.
  std::snprintf(text, sizeof text, "%0*x", digits, value);
  return text;
}

std::string ascii_lower(std::string_view text) {
  std::string result(text);
  for (char& c : result) c = ascii::to_lower(c);
  return result;
}

std::string ascii_upper(std::string_view text) {
  std::string result(text);
  for (char& c : result) c = ascii::to_upper(c);
  return result;
}

std::u16string to_utf16(std::string_view utf8) {
  // UTF-16 never takes more units than UTF-8 takes bytes. A text that fills the buffer leaves no
  // room for a NUL, which ICU reports as a warning and not as a failure.
  std::u16string units(utf8.size(), 0);
  int32_t length = 0;
  icu_call(u_strFromUTF8, units.data(), fit<int32_t>(units.size(), "a length"), &length,
           utf8.data(), static_cast<int32_t>(utf8.size()));
  units.resize(length);
  return units;
}

std::u16string to_utf16(char32_t code_point) {
  if (code_point < kFirstSupplementary) return {static_cast<char16_t>(code_point)};
  return {high_surrogate(code_point), low_surrogate(code_point)};
}

std::u32string code_points(std::u16string_view text) {
  std::u32string result;
  for (const char16_t unit : text) {
    // A high surrogate waits as the last element until its partner arrives: D83D DE00 becomes
    // 1F600. One without a partner stays as it is.
    if (is_low_surrogate(unit) && !result.empty() && is_high_surrogate(result.back())) {
      result.back() = combine_surrogates(result.back(), unit);
    } else {
      result.push_back(unit);
    }
  }
  return result;
}

std::string to_utf8(std::u16string_view text) {
  // A unit needs at most 3 bytes, and a surrogate pair needs 4 for its two units.
  std::string result(text.size() * 3, '\0');
  int32_t length = 0;
  IcuStatus status;
  u_strToUTF8(result.data(), static_cast<int32_t>(result.size()), &length, text.data(),
              static_cast<int32_t>(text.size()), status);
  status.check();
  result.resize(length);
  return result;
}

}  // namespace tessel::datagen
