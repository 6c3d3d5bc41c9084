// Operations on one value that need no arithmetic: checking, comparing, signs, unpacking.
#include <tesselcore/number.h>

#include <algorithm>
#include <cstring>

#include "number/constants.h"
#include "number/view.h"
#include "number/writer.h"

namespace tessel::number {
namespace {

// Needs at least one byte. When padded is set, zero bytes after the value are allowed and cut off
// before the check, so C1 02 00 00 is checked as C1 02, the value 1.
bool is_valid(const uint8_t* bytes, size_t size, bool padded) {
  if (padded) {
    const bool negative = bytes[0] < kZeroByte;
    if (negative && (size == 2 || size > LNX_MAX_SIZE)) return false;
    const size_t given = size;
    while (size > 1 && bytes[size - 1] == 0) --size;
    // Of the values that are not negative, only ordinary ones may have padding: 80 00 and FF 65 00
    // are refused, though 80 and FF 65 alone are valid.
    if (!negative && size != given && !View(bytes, size).is_ordinary()) return false;
  }
  // This must come before the View, which cuts longer values to the maximum and would hide the
  // extra bytes.
  if (size > LNX_MAX_SIZE) return false;
  if (size == 1) return bytes[0] == kZeroByte || bytes[0] == 0;
  const View value(bytes, size);
  return value.is_positive_infinity() || is_well_formed(value, Mantissa::of(value));
}

// Each constant gets its own static pointer, so the returned address stays valid for the whole
// run. Callers dereference twice to reach the bytes.
template <const auto& Bytes>
const lnxnum* const* constant_cell() {
  static constexpr const lnxnum* kCell = Bytes.data();
  return &kCell;
}

}  // namespace
}  // namespace tessel::number

using namespace tessel::number;

int lnxqchk(const lnxnum* num, size_t length, uint32_t options) {
  if (num == nullptr) return 0;
  // A length of 0 means that the first byte holds it: 02 C1 02 is the two bytes C1 02. A length
  // byte of 0 leaves nothing to check and is invalid.
  if (length == 0) length = *num++;
  if (length == 0) return 0;
  return is_valid(num, length, (options & LNX_CHECK_PADDED) != 0) ? 1 : 0;
}

int lnxchk(const lnxnum* num, size_t length) { return lnxqchk(num, length, 0); }

// Only the sign of the result has a meaning. 1 is C1 02 and 5 is C1 06, which gives -4.
int lnxcmp(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length) {
  return compare({a, a_length}, {b, b_length});
}

void lnxcopy(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length) {
  write_copy({out, out_length}, {num, length});
}

int lnxsgn(const lnxnum* num, size_t length) {
  const View value(num, length);
  if (value.negative()) return -1;
  return value.is_zero() ? 0 : 1;
}

int lnxint(const lnxnum* num, size_t length) {
  const View value(num, length);
  // Infinities and zero are sorted out first because is_integer counts digits, which only ordinary
  // values have. 1.5 has two base-100 digits at exponent 0, so it is fractional.
  if (value.is_infinite()) return value.negative() ? LNX_NEGATIVE_INFINITY : LNX_POSITIVE_INFINITY;
  return value.is_zero() || value.is_integer() ? LNX_INTEGER : LNX_FRACTIONAL;
}

void lnxneg(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length) {
  const View value(num, length);
  write_with_sign({out, out_length}, value, !value.negative());
}

void lnxabs(const lnxnum* num, size_t length, lnxnum* out, size_t* out_length) {
  write_with_sign({out, out_length}, {num, length}, false);
}

const lnxnum* const* lnxqgtzero() { return constant_cell<kZeroBytes>(); }
const lnxnum* const* lnxqgtone() { return constant_cell<kOneBytes>(); }
const lnxnum* const* lnxqgtten() { return constant_cell<kTenBytes>(); }
const lnxnum* const* lnxqgtneg1() { return constant_cell<kMinusOneBytes>(); }
const lnxnum* const* lnxqgtpi() { return constant_cell<kPiBytes>(); }
const lnxnum* const* lnxqgte() { return constant_cell<kEBytes>(); }
const lnxnum* const* lnxqgtln10() { return constant_cell<kLn10Bytes>(); }

// Digits are stored from index 1 and digits[0] is not written, so the array needs one element more
// than there are digits. Zero and the infinities give an empty range.
int lnxqosb(const lnxnum* num, size_t length, int32_t* digits, int32_t* exponent, int32_t** start,
            int32_t** end) {
  const View value(num, length);
  const int count = value.is_ordinary() ? value.digit_count() : 0;
  for (int i = 0; i < count; ++i) digits[1 + i] = value.digit(i);
  *exponent = value.exponent();
  *start = digits + 1;
  *end = *start + count;
  // Each leading zero dropped lowers the exponent by one, so the digits 0 5 at exponent 0 become 5
  // at exponent -1. Trailing zeros go without changing it.
  for (; *start != *end && **start == 0; ++*start) --*exponent;
  while (*start != *end && (*end)[-1] == 0) --*end;
  return value.negative() ? 0 : 1;
}

void lnxqsbo(lnxnum* out, size_t* out_length, int non_negative, int32_t exponent,
             const int32_t* start, const int32_t* end) {
  const int32_t* first = std::find_if(start, end, [](int32_t digit) { return digit != 0; });
  uint8_t digits[kMaxDigits + 1];
  // At most 21 digits are passed on, one more than a NUMBER holds, and the rest are ignored.
  const auto count = static_cast<int>(std::min<ptrdiff_t>(end - first, kMaxDigits + 1));
  for (int i = 0; i < count; ++i) digits[i] = static_cast<uint8_t>(first[i]);
  write_digits({out, out_length}, non_negative == 0, exponent - (first - start), digits, count);
}

int lnxqgnm(uint8_t* record, size_t record_size, const lnxnum* num, size_t length) {
  const View value(num, length);
  uint8_t unpacked[LNX_PREFIXED_SIZE] = {};
  // The exponent is stored from 0 for zero to 127 for an infinity. The value 1 unpacks to a count
  // of 1, then 65, then the digit 1.
  unpacked[1] = static_cast<uint8_t>(value.exponent() - kMinExponent);
  if (value.is_infinite()) {
    unpacked[0] = 1;
    unpacked[2] = kBase;
  } else if (!value.is_zero()) {
    unpacked[0] = static_cast<uint8_t>(value.digit_count());
    for (int i = 0; i < unpacked[0]; ++i) unpacked[2 + i] = static_cast<uint8_t>(value.digit(i));
  }
  // Read before the record is cleared, because the View still points at the caller's bytes and the
  // record may overlap them.
  const bool negative = value.negative();
  std::memset(record, 0, record_size);
  // A short record loses its last digits, but its first byte still gives the full count.
  std::memcpy(record, unpacked, std::min(record_size, sizeof unpacked));
  return negative ? 1 : 0;
}

// Carries leftwards from a digit that has reached ten and returns the new end of the text. With
// '0' as zero, "19" followed by a ten becomes "2", and the places after it are left as tens to be
// cut off. Null means that the carry ran past the first digit, which itself still holds ten.
uint8_t* LnxqdCarry(uint8_t* digit, const uint8_t* first, uint8_t zero) {
  while (*digit == zero + 10) {
    if (digit == first) return nullptr;
    --digit;
    ++*digit;
  }
  return digit + 1;
}
