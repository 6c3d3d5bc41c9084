// The square root by long hand in base 100. The binary square root gives the first three digits,
// and each further digit costs one native division by twice that seed; what the further digits
// contribute to the square is taken off the digits of the operand that are still to come. Root
// digits may leave 0 to 99 on the way and are carried at the end.
#include <tesselcore/number.h>

#include <algorithm>
#include <cmath>

#include "number/view.h"
#include "number/writer.h"

namespace tessel::number {
namespace {

constexpr int kWindow = kMaxDigits + 3;
constexpr int kSeedDigits = 3;

// Fills `root`, most significant first, and returns how many digits it has.
int extract_root(View value, int64_t* root) {
  int64_t window[kWindow];
  for (int i = 0; i < kWindow; ++i) window[i] = value.digit_or_zero(i);

  int next = 0;
  int64_t remainder = 0;
  const auto bring_down = [&] { remainder = remainder * kBase + window[next++]; };
  while (next < (value.exponent() % 2 != 0 ? 4 : 3)) bring_down();
  const double leading = std::max(static_cast<double>(remainder), 1.0);
  const auto seed = static_cast<int64_t>(std::sqrt(leading) * kBase);
  root[0] = seed / kBase / kBase;
  root[1] = seed / kBase % kBase;
  root[2] = seed % kBase;
  bring_down();
  bring_down();
  remainder -= seed * seed;

  int count = kSeedDigits;
  while (next < kWindow) {
    bring_down();
    const int64_t digit = remainder / (2 * seed);
    remainder -= 2 * seed * digit;
    root[count] = digit;
    for (int i = kSeedDigits, place = next; i <= count && place < kWindow; ++i, ++place) {
      window[place] -= (i == count ? 1 : 2) * digit * root[i];
    }
    ++count;
    const auto is_zero = [](int64_t rest) { return rest == 0; };
    if (digit == 0 && remainder == 0 && std::all_of(window + next, window + kWindow, is_zero))
      break;
  }
  return count;
}

void square_root(View value, Output out) {
  if (value.negative()) return write_infinity(out, true);
  if (!value.is_ordinary()) return write_copy(out, value);

  int64_t root[kWindow];
  const int count = extract_root(value, root);
  uint8_t digits[1 + kWindow];
  int64_t carry = 0;
  for (int i = count - 1; i >= 0; --i) {
    const int64_t total = root[i] + carry;
    const int64_t digit = (total % kBase + kBase) % kBase;
    digits[1 + i] = static_cast<uint8_t>(digit);
    carry = (total - digit) / kBase;
  }
  digits[0] = static_cast<uint8_t>(carry);
  write_digits(out, false, (value.exponent() >> 1) + 1, digits, count + 1);
}

}  // namespace
}  // namespace tessel::number

void lnxsqr_int(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length) {
  tessel::number::square_root({num, length}, {out, out_length});
}

void lnxsqr(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length) {
  lnxsqr_int(num, length, out, out_length);
}
