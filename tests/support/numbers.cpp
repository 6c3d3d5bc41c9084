/*
 * Turns decimal text into NUMBER bytes and back with its own arithmetic, so that the library's
 * results can be checked against something independent. number() finds the digits and the place of
 * the point, and encode() rounds and writes the bytes. number_text() goes the other way through
 * spell(), then encodes its own answer again to decide whether the bytes were valid.
 */
#include "support/numbers.h"

#include <algorithm>

namespace tessel::test {
namespace {

const std::string kZero = "\x80";
const std::string kInfinity = "\xFF\x65";
const std::string kMinusInfinity(1, '\0');
constexpr char kTerminator = 102;

// `digits` come in pairs, and `exponent` is the power of 100 of the first pair, which is not "00".
std::string encode(bool negative, long exponent, std::string digits) {
  // Too small a value is settled before rounding, but too large a one after it, since a carry can
  // raise the exponent from 62 to 63.
  if (exponent < -65) return kZero;
  const bool round_up = digits.size() > 40 && digits[40] >= '5';
  digits.resize(40, '0');
  if (round_up) {
    // Trailing nines turn to zeros and the digit before them goes up: 12 followed by 38 nines
    // becomes 13 and 38 zeros. If all 40 are nines, the value is 1 in the next higher pair.
    digits.erase(digits.find_last_not_of('9') + 1);
    if (digits.empty()) return encode(negative, exponent + 1, "01");
    ++digits.back();
    digits.resize(40, '0');
  }
  if (exponent > 62) return negative ? kMinusInfinity : kInfinity;
  while (digits.ends_with("00")) digits.resize(digits.size() - 2);

  // Negative numbers run downwards so that bytes sort as values do: 12.5 is C1 0D 33 and -12.5 is
  // 3E 59 33 66.
  std::string bytes(1, static_cast<char>(negative ? 62 - exponent : 193 + exponent));
  for (size_t i = 0; i < digits.size(); i += 2) {
    const int pair = (digits[i] - '0') * 10 + (digits[i + 1] - '0');
    bytes += static_cast<char>(negative ? 101 - pair : pair + 1);
  }
  // The terminator is above any digit byte, so -12 (3E 59 66) sorts after -12.5 (3E 59 33 66).
  // Twenty pairs fill all 21 bytes and leave no room for it.
  if (negative && bytes.size() < 21) bytes += kTerminator;
  return bytes;
}

std::string spell(std::string digits, long last_exponent) {
  digits.erase(0, digits.find_first_not_of('0'));
  for (; digits.ends_with('0'); ++last_exponent) digits.pop_back();
  // The number of digits before the point: "1250" with -2 is cut to "125" with -1, so the point is
  // 2 and the result "12.5".
  const long point = static_cast<long>(digits.size()) + last_exponent;
  if (last_exponent > 20 || point < -20) return digits + "E" + std::to_string(last_exponent);
  if (last_exponent >= 0) return digits + std::string(last_exponent, '0');
  if (point <= 0) return "0." + std::string(-point, '0') + digits;
  return digits.insert(point, ".");
}

}  // namespace

std::string number(std::string_view decimal) {
  const bool negative = decimal.starts_with('-');
  if (decimal.ends_with("inf")) return negative ? kMinusInfinity : kInfinity;
  const size_t letter = std::min(decimal.find_first_of("Ee"), decimal.size());
  std::string digits(decimal.substr(0, letter).substr(negative ? 1 : 0));
  const size_t dot = std::min(digits.find('.'), digits.size());
  digits.erase(dot, 1);
  const size_t zeros = digits.find_first_not_of('0');
  if (zeros == std::string::npos) return kZero;
  digits.erase(0, zeros);

  // Counted from the first digit that isn't zero. "0.05" has its dot at 1 and two leading zeros,
  // so the point is -1; the odd place adds a "0", and "05" becomes the pair at exponent -1.
  long point = static_cast<long>(dot) - static_cast<long>(zeros);
  if (letter < decimal.size()) point += std::stol(std::string(decimal.substr(letter + 1)));
  if (point % 2 != 0) {
    digits.insert(0, "0");
    ++point;
  }
  return encode(negative, point / 2 - 1, digits);
}

std::string number_text(std::string_view bytes) {
  if (bytes == kZero) return "0";
  if (bytes == kInfinity) return "inf";
  if (bytes == kMinusInfinity) return "-inf";
  const std::string invalid = "invalid: " + to_hex(bytes);
  if (bytes.empty()) return invalid;
  const int first = bytes_of(bytes)[0];
  const bool negative = first < 0x80;
  std::string digits;
  for (const char byte : bytes.substr(1)) {
    if (byte == kTerminator) break;
    const int pair = negative ? 101 - byte : byte - 1;
    if (pair < 0 || pair > 99) return invalid;
    // Adding 100 and dropping the first digit keeps the leading zero: 5 gives "105", then "05".
    digits += std::to_string(100 + pair).substr(1);
  }
  const long exponent = negative ? 62 - first : first - 193;
  const std::string text =
      (negative ? "-" : "") + spell(digits, 2 * (exponent + 1) - static_cast<long>(digits.size()));
  // Bytes count as valid only if number() would write the same ones. C1 02 01 reads as 1, but 1 is
  // C1 02, so the extra zero pair makes it invalid.
  return number(text) == bytes ? text : invalid;
}

std::string from_hex(std::string_view hex) {
  std::string bytes;
  for (size_t i = 0; i < hex.size(); i += 3) {
    // A step of three passes over the blank between two pairs.
    bytes += static_cast<char>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
  }
  return bytes;
}

std::string to_hex(std::string_view bytes) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::string hex;
  for (const uint8_t byte : bytes) {
    if (!hex.empty()) hex += ' ';
    hex += {kDigits[byte / 16], kDigits[byte % 16]};
  }
  return hex;
}

}  // namespace tessel::test
