// NUMBER to and from the machine's integers.
#include <tesselcore/number.h>

#include <cstring>
#include <limits>

#include "number/view.h"
#include "number/writer.h"

namespace tessel::number {
namespace {

// Reads a native integer of 1, 2, 4 or 8 bytes into a NUMBER and writes a NUMBER's integer part
// back to one. Both directions keep sign and magnitude apart: the magnitude travels as 64 unsigned
// bits, and two's complement negation joins or splits the two at the edge. The entry points run
// is_supported first, because the helpers take the size as given.
constexpr uint32_t kKindMask = 0x7F;

bool is_supported(size_t size, uint32_t kind) {
  if (kind > LNX_SIGNED) return false;
  return size == 1 || size == 2 || size == 4 || (size == 8 && kind != LNX_NON_NEGATIVE);
}

// Calls `use` with a zero of the unsigned type that has `size` bytes.
template <typename Use>
void with_unsigned_type(size_t size, Use use) {
  switch (size) {
    case 1: return use(uint8_t{});
    case 2: return use(uint16_t{});
    case 4: return use(uint32_t{});
    default: return use(uint64_t{});
  }
}

// One byte shifts by 56 and gives 255. A size of 0 would shift by 64, which is undefined.
uint64_t all_bits(size_t size) { return std::numeric_limits<uint64_t>::max() >> (64 - 8 * size); }

struct IntegerPart {
  uint64_t low_bits = 0;
  bool overflowed = false;
};

IntegerPart integer_part(View value) {
  IntegerPart part;
  for (int i = 0; i <= value.exponent(); ++i) {
    const auto digit = static_cast<uint64_t>(value.digit_or_zero(i));
    // The flag is sticky while low_bits carries on modulo 2^64, so wrapping still has the right
    // low bits after an overflow.
    part.overflowed |= __builtin_mul_overflow(part.low_bits, uint64_t{kBase}, &part.low_bits);
    part.overflowed |= __builtin_add_overflow(part.low_bits, digit, &part.low_bits);
  }
  return part;
}

struct Conversion {
  uint64_t magnitude;
  int status;
};

Conversion to_magnitude(View value, size_t size, uint32_t kind, bool wrap) {
  if (value.is_zero()) return {0, LNX_OK};
  // For one byte this is 255 when unsigned, otherwise 127; a negative value may reach 128 when
  // signed and 0 in the other kinds.
  const uint64_t largest = kind == LNX_UNSIGNED ? all_bits(size) : all_bits(size) >> 1;
  const uint64_t negative_limit = kind == LNX_SIGNED ? largest + 1 : 0;
  const uint64_t limit = value.negative() ? negative_limit : largest;
  if (value.is_infinite()) return {limit, LNX_INT_OVERFLOW};
  // A pure fraction has its own status, whereas 2.5 gives 2 with LNX_OK.
  if (value.exponent() < 0) return {0, LNX_INT_UNDERFLOW};

  const IntegerPart part = integer_part(value);
  if (!part.overflowed && part.low_bits <= limit) return {part.low_bits, LNX_OK};
  // 300 into a signed byte clamps to 127, or wraps to 300 & 127 = 44.
  return {wrap ? part.low_bits & largest : limit, LNX_INT_OVERFLOW};
}

}  // namespace
}  // namespace tessel::number

using namespace tessel::number;

int lnxmin_int(const void* value, size_t size, uint32_t kind, lnxnum* out, size_t* out_length) {
  if (!is_supported(size, kind)) return LNX_INT_BAD_TYPE;
  uint64_t bits = 0;
  with_unsigned_type(size, [&](auto integer) {
    std::memcpy(&integer, value, sizeof integer);
    bits = integer;
  });
  const bool negative = kind != LNX_UNSIGNED && bits > all_bits(size) >> 1;
  // The byte 0xFE is 254, and (0 - 254) & 255 gives magnitude 2.
  write_integer({out, out_length}, negative, negative ? (0 - bits) & all_bits(size) : bits);
  return LNX_OK;
}

int lnxmin(const void* value, size_t size, uint32_t kind, lnxnum* out, size_t* out_length) {
  return lnxmin_int(value, size, kind, out, out_length);
}

int lnxsni_int(const lnxnum* num, size_t length, void* out, size_t size, uint32_t kind) {
  const bool wrap = (kind & LNX_WRAP) != 0;
  kind &= kKindMask;
  if (!is_supported(size, kind)) return LNX_INT_BAD_TYPE;
  const View value(num, length);
  const Conversion result = to_magnitude(value, size, kind, wrap);
  const bool negate = value.negative() && kind == LNX_SIGNED;
  with_unsigned_type(size, [&](auto integer) {
    integer = static_cast<decltype(integer)>(negate ? 0 - result.magnitude : result.magnitude);
    // Stored whatever the status, so after an overflow the caller finds the clamped or wrapped
    // value.
    std::memcpy(out, &integer, sizeof integer);
  });
  return result.status;
}

int lnxsni(const lnxnum* num, size_t length, void* out, size_t size, uint32_t kind) {
  return lnxsni_int(num, length, out, size, kind);
}
