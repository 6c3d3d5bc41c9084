// The decimal digits of a double.
#pragma once

#include <cstdint>

#include "number/decimal.h"

namespace tessel::binary_float {

// A finite value, correctly rounded to some significant digits, as 0.d1d2... * 10^point. Trailing
// zeros are dropped, so zero has no digits.
class Digits {
 public:
  // `significant` is taken as at least 1.
  Digits(double x, int significant);

  char* text() { return buffer_ + 1; }
  size_t count = 0;
  int64_t point = 0;

  // As many of them as decide a NUMBER. Negative zero is not negative.
  number::Decimal decimal() const;

 private:
  static constexpr int kMostDigits = 767;  // of any double's exact expansion

  bool negative_;
  char buffer_[kMostDigits + sizeof ".e-308"];
};

}  // namespace tessel::binary_float
