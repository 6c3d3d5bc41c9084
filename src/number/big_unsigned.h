// A binary integer large enough for any NUMBER, for changing between base 100 and bytes or
// hexadecimal digits.
#pragma once

#include <bit>
#include <cstdint>

#include "number/view.h"
#include "number/writer.h"

namespace tessel::number {

class BigUnsigned {
 public:
  BigUnsigned() = default;

  explicit BigUnsigned(uint64_t value) {
    for (; value != 0; value >>= 32) limbs_[count_++] = static_cast<uint32_t>(value);
  }

  // The integer part of the magnitude of a finite value.
  explicit BigUnsigned(View value) {
    if (value.is_zero()) return;
    for (int i = 0; i <= value.exponent(); ++i) {
      multiply_add(kBase, static_cast<uint32_t>(value.digit_or_zero(i)));
    }
  }

  // Appends a digit of base `factor`. Past its capacity the value only stays too large for a
  // NUMBER.
  void multiply_add(uint32_t factor, uint32_t addend) {
    if (count_ == kCapacity) return;
    uint64_t carry = addend;
    for (int i = 0; i < count_; ++i) {
      carry += uint64_t{limbs_[i]} * factor;
      limbs_[i] = static_cast<uint32_t>(carry);
      carry >>= 32;
    }
    if (carry != 0) limbs_[count_++] = static_cast<uint32_t>(carry);
  }

  size_t bit_width() const {
    if (count_ == 0) return 0;
    return static_cast<size_t>(32 * count_ - std::countl_zero(limbs_[count_ - 1]));
  }

  // Digit `index`, from the least significant, in base 2^Bits.
  template <size_t Bits>
  uint8_t digit(size_t index) const {
    const size_t bit = index * Bits;
    if (bit >= bit_width()) return 0;
    return static_cast<uint8_t>((limbs_[bit / 32] >> (bit % 32)) & ((1U << Bits) - 1));
  }

  void write(Output out, bool negative) const {
    BigUnsigned rest = *this;
    uint8_t digits[kDigitCapacity];
    int first = kDigitCapacity;
    while (rest.count_ != 0) {
      first -= 4;
      store_lanes(digits + first, lanes_of_integer(rest.take_four_digits()) << 32, 4);
    }
    const int count = kDigitCapacity - first;
    write_digits(out, negative, count - 1, digits + first, count);
  }

 private:
  static constexpr int kCapacity = 15;       // 10^126 needs 14 limbs
  static constexpr int kDigitCapacity = 76;  // 2^480 has 73 base-100 digits

  // Divides by 100^4 and returns the remainder.
  uint64_t take_four_digits() {
    constexpr uint64_t kDivisor = 100'000'000;
    uint64_t remainder = 0;
    for (int i = count_ - 1; i >= 0; --i) {
      const uint64_t part = remainder << 32 | limbs_[i];
      limbs_[i] = static_cast<uint32_t>(part / kDivisor);
      remainder = part % kDivisor;
    }
    if (limbs_[count_ - 1] == 0) --count_;
    return remainder;
  }

  uint32_t limbs_[kCapacity] = {};  // least significant first; the last one in use is not 0
  int count_ = 0;
};

}  // namespace tessel::number
