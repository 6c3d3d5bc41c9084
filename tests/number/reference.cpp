/*
 * Works out expected NUMBER results with GMP and builds random operands. `exact` decodes bytes
 * into a rational and `nearest` turns a rational back into bytes through decimal text, so a test
 * can compute without rounding and round once at the end. `near` uses both to derive one operand
 * from another.
 */
#include "reference.h"

#include <algorithm>

namespace tessel::test {

mpq_class power_of_ten(long exponent) {
  mpz_class power;
  mpz_ui_pow_ui(power.get_mpz_t(), 10, std::abs(exponent));
  return exponent < 0 ? mpq_class(1, power) : mpq_class(power);
}

mpq_class exact(const std::string& bytes) {
  const int first = bytes_of(bytes)[0];
  const bool negative = first < 0x80;
  // The exponent starts one too high and falls with each digit: 1234.5, with the base-100 digits
  // 12, 34 and 50, goes through 2, 1, 0 and -1 and gives 123450 * 100^-1.
  long exponent = negative ? 63 - first : first - 192;
  mpz_class digits;
  for (size_t i = 1; i < bytes.size() && bytes[i] != 102; ++i, --exponent) {
    digits = digits * 100 + (negative ? bytes[i] - 101 : bytes[i] - 1);
  }
  return digits * power_of_ten(2 * exponent);
}

std::string nearest(const mpq_class& value) {
  // Digits past the 41st cannot change a rounding of ties away from zero, so they may be cut off.
  const auto places = static_cast<long>(mpz_sizeinbase(value.get_den_mpz_t(), 10)) + 45;
  const mpz_class scaled(value * power_of_ten(places));
  return number(scaled.get_str() + "E-" + std::to_string(places));
}

int RandomNumbers::between(int lowest, int highest) {
  return lowest + static_cast<int>(random_() % static_cast<unsigned>(highest - lowest + 1));
}

std::string RandomNumbers::next(int lowest, int highest) {
  constexpr int kTelling[] = {0, 0, 99, 99, 49, 50, 1, 5, 10};
  const int count = between(0, 3) == 0 ? 20 : between(1, 20);
  const int style = between(0, 2);
  std::string text = between(0, 1) == 0 ? "-0." : "0.";
  int digit = kTelling[between(0, 8)];
  for (int i = 0; i < count; ++i) {
    if (style == 0) digit = between(0, 99);
    if (style == 1 || (style == 2 && between(0, 9) == 0)) digit = kTelling[between(0, 8)];
    // First and last digits of at least 1 keep the length and the exponent as chosen.
    const bool end = i == 0 || i == count - 1;
    text += std::to_string(100 + (end ? std::max(digit, 1) : digit)).substr(1);
  }
  return number(text + "E" + std::to_string(2 * between(lowest, highest) + 2));
}

std::string RandomNumbers::near(const std::string& other) {
  const int first = bytes_of(other)[0];
  const int exponent = first < 0x80 ? 62 - first : first - 193;
  const int reach = between(0, 1) == 0 ? 1 : 23;
  const std::string value = next(std::max(exponent - reach, -65), std::min(exponent + reach, 62));
  if (between(0, 3) != 0) return value;
  // Adding `other` to this difference gives back about `value`, so leading digits can cancel. A
  // difference too large for a NUMBER is replaced by `value`.
  const std::string opposite = nearest(exact(value) - exact(other));
  return number_text(opposite).ends_with("inf") ? value : opposite;
}

}  // namespace tessel::test
