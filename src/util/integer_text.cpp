#include <tesselcore/integer_text.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "base/ascii.h"
#include "base/bytes.h"

namespace tessel::util {
namespace {

constexpr ub4 kHighestRadixRead = 16;
constexpr size_t kMostSignificantDigits = 15;

template <typename Signed>
size_t write_integer(void* buffer, Signed value, sb4 radix) {
  if (radix == LCV_SIGNED_DECIMAL) radix = -10;
  if (radix < -36 || radix > 36 || std::abs(radix) < 2) return 0;
  char text[LCV_LONGEST_64];
  const auto as_unsigned = static_cast<std::make_unsigned_t<Signed>>(value);
  const char* end = radix < 0 ? std::to_chars(text, std::end(text), value, -radix).ptr
                              : std::to_chars(text, std::end(text), as_unsigned, radix).ptr;
  std::memcpy(buffer, text, end - text);
  return end - text;
}

struct Reading {
  sb8 value = 0;
  size_t length = 0;  // bytes read
  bool has_digits = false;
  bool overflowed = false;
};

// Reads as far as the text is a number. The radix is at most kHighestRadixRead.
Reading read_integer(ByteSpan text, ub4 radix, sb8 largest) {
  if (radix == 0) radix = 10;
  size_t at = 0;
  while (at < text.size() && ascii::is_space(text[at])) ++at;
  const bool negative = at < text.size() && text[at] == '-';
  if (negative || (at < text.size() && text[at] == '+')) ++at;
  if (radix == 16 && ascii::starts_ignoring_case(as_text(text.subspan(at)), "0x")) at += 2;

  const size_t first_digit = at;
  sb8 magnitude = 0;
  for (; at < text.size(); ++at) {
    const auto digit = static_cast<ub4>(ascii::hex_value(text[at]));
    if (digit >= radix) break;
    if (__builtin_mul_overflow(magnitude, radix, &magnitude) ||
        __builtin_add_overflow(magnitude, digit, &magnitude) || magnitude > largest) {
      return {.overflowed = true};
    }
  }
  return {negative ? -magnitude : magnitude, at, at != first_digit};
}

template <typename Signed>
size_t read_leading_integer(ByteSpan text, Signed& value, sb4 radix) {
  if (static_cast<ub4>(radix) > kHighestRadixRead) return 0;
  const Reading reading = read_integer(text, radix, std::numeric_limits<Signed>::max());
  if (reading.overflowed) return 0;
  value = static_cast<Signed>(reading.value);
  return reading.has_digits ? reading.length : 0;
}

}  // namespace
}  // namespace tessel::util

using namespace tessel;
using namespace tessel::util;

size_t lcv42b(void* buffer, sb4 value, sb4 radix) { return write_integer(buffer, value, radix); }
size_t lcvw2b(void* buffer, sword value, sb4 radix) { return lcv42b(buffer, value, radix); }
size_t lcvbg2b(void* buffer, sb8 value, sb4 radix) { return write_integer(buffer, value, radix); }

size_t lcv42h(void* buffer, ub4 value, size_t width) {
  ascii::fill_hex({static_cast<char*>(buffer), width}, value);
  return width;
}

size_t lcvb24(const void* text, size_t length, sb4* value, sb4 radix) {
  return read_leading_integer(byte_span(text, length), *value, radix);
}

size_t lcvb2w(const void* text, size_t length, sword* value, sb4 radix) {
  return lcvb24(text, length, value, radix);
}

size_t lcvb2bg(const void* text, size_t length, sb8* value, sb4 radix) {
  return read_leading_integer(byte_span(text, length), *value, radix);
}

sb8 lcvb2werr(const void* text, size_t length, sb4* value, ub4 radix) {
  if (radix > kHighestRadixRead) return LCV_BAD_RADIX;
  const Reading reading = read_integer(byte_span(text, length), radix, INT32_MAX);
  if (reading.overflowed) return LCV_OVERFLOW;
  if (reading.length != length) return LCV_NOT_A_DIGIT;
  *value = static_cast<sb4>(reading.value);
  return static_cast<sb8>(length);
}

ub4 slcvd2e(void* buffer, size_t digits, size_t more_digits, double value) {
  const auto limited = [](size_t count) { return std::min(count, kMostSignificantDigits); };
  const int count = static_cast<int>(limited(limited(digits) + limited(more_digits)));
  if (count == 0 || !std::isfinite(value)) return LCV_EXPONENT_FAILED;

  char room[32];
  const char* end = std::to_chars(room, std::end(room), std::fabs(value),
                                  std::chars_format::scientific, count - 1)
                        .ptr;
  std::string_view rest(room + 1, end);  // after the first digit
  if (rest.starts_with('.')) rest.remove_prefix(1);
  if (rest.size() - rest.find('e') != std::size("e+00") - 1) return LCV_EXPONENT_FAILED;

  auto* output = static_cast<char*>(buffer);
  size_t length = 0;
  if (value < 0) output[length++] = '-';
  output[length++] = room[0];
  output[length++] = '.';
  return length + rest.copy(output + length, rest.size());
}

boolean slcvs2ptr(const char* text, ub8* value) {
  char* end;
  errno = 0;
  const ub8 number = std::strtoul(text, &end, 0);
  if (errno != 0 || end == text || *end != '\0') return false;
  *value = number;
  return true;
}
