// NUMBER to and from big-endian unsigned integers of any length, and 16-byte signed ones.
#include <tesselcore/number.h>

#include <algorithm>
#include <cstring>

#include "base/integers.h"
#include "number/big_unsigned.h"
#include "number/number.h"

using namespace tessel;
using namespace tessel::number;

namespace {

// Carries integers wider than a machine word, either through BigUnsigned, fed from the most
// significant piece down, or through a 128-bit integer. The byte-string pair reports failure by
// returning 0, the 16-byte pair returns a status. Signed values are split into sign and magnitude,
// and kSignBit is the magnitude of the lowest one.
constexpr Uint128 kSignBit = Uint128{1} << 127;

}  // namespace

size_t lnxn2r(const lnxnum* num, size_t length, uint8_t* out, size_t out_size) {
  const View value(num, length);
  if (value.negative() || lnxint(num, length) != LNX_INTEGER) return 0;
  const BigUnsigned integer(value);
  // At least one byte, so zero comes out as a single 0 byte; 256 needs 9 bits and takes two.
  const size_t size = std::max<size_t>(units_for(integer.bit_width(), 8), 1);
  if (size > out_size) return 0;
  for (size_t i = 0; i < size; ++i) out[i] = integer.digit<8>(size - 1 - i);
  return size;
}

ptrdiff_t lnxr2n(const uint8_t* bytes, size_t size, lnxnum* out, size_t* out_length) {
  BigUnsigned integer;
  for (size_t i = 0; i < size; ++i) integer.multiply_add(0x100, bytes[i]);
  Number result;
  integer.write(result.output(), false);
  // Checked on a local result, so `out` stays untouched when the integer has more than kMaxDigits
  // base-100 digits.
  if (result.view().exponent() >= kMaxDigits) return 0;
  write_copy({out, out_length}, result);
  return static_cast<ptrdiff_t>(result.view().size());
}

int lnxban(const void* value, lnxnum* out, size_t* out_length) {
  Uint128 bits = 0;
  std::memcpy(&bits, value, sizeof bits);
  const bool negative = bits >= kSignBit;
  // The lowest value, -2^127, negates to itself, which read as unsigned is the right magnitude.
  const Uint128 magnitude = negative ? 0 - bits : bits;
  BigUnsigned integer;
  for (int shift = 112; shift >= 0; shift -= 16) {
    integer.multiply_add(0x10000, static_cast<uint16_t>(magnitude >> shift));
  }
  integer.write({out, out_length}, negative);
  return LNX_OK;
}

int lnxnba_int(const lnxnum* num, size_t length, void* out) {
  const View value(num, length);
  if (value.exponent() >= kMaxDigits) return LNX_INT_OVERFLOW;
  const Uint128 limit = value.negative() ? kSignBit : kSignBit - 1;
  Uint128 magnitude = 0;
  for (int i = 0; i <= value.exponent(); ++i) {
    // Tested before multiplying: a magnitude of at most 2^127 / 100 grows to at most 2^127 + 99,
    // which still fits. The exact limit is checked after the loop.
    if (magnitude > kSignBit / kBase) return LNX_INT_OVERFLOW;
    magnitude = magnitude * kBase + static_cast<uint8_t>(value.digit_or_zero(i));
  }
  if (magnitude > limit) return LNX_INT_OVERFLOW;
  const Uint128 bits = value.negative() ? 0 - magnitude : magnitude;
  std::memcpy(out, &bits, sizeof bits);
  return LNX_OK;
}

int lnxnba(const lnxnum* num, size_t length, void* out) { return lnxnba_int(num, length, out); }
