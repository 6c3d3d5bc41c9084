/*
 * Rounds decimal characters in place, judging by the first dropped digit alone.
 */
#include "number/decimal.h"

namespace tessel::number {

size_t round_digits(char* digits, int64_t kept, int64_t& point) {
  if (kept < 0) return 0;
  auto count = static_cast<size_t>(kept);
  const bool up = digits[count] >= '5';
  // Rounding up, trailing 9s go with the carry: 1997 kept to three becomes 2.
  const char vanishing = up ? '9' : '0';
  while (count > 0 && digits[count - 1] == vanishing) --count;
  if (!up) return count;
  if (count > 0) {
    ++digits[count - 1];
    return count;
  }
  digits[0] = '1';
  ++point;
  return 1;
}

}  // namespace tessel::number
