// Vectors from and to NUMBERs. Both are in base 100, so digits move without arithmetic on NUMBERs.
#include "number/writer.h"
#include "vector_decimal/vector.h"
#include "wide_int/division.h"
#include "wide_int/records.h"

namespace tessel::vector_decimal {
namespace {

constexpr int kWordDigits = 9;  // of base 100, in a signed word
// Length byte plus the longest NUMBER. ldsbvget_pons asks for this much free room before each
// value, because the real length is known only after writing.
constexpr size_t kLongestWithLength = LNX_MAX_SIZE + 1;

// There is no bounds check, so the exponent must be a valid index of the table. to_integer asks
// only for 9 and 18.
Int192 power_of_100(int exponent) { return wide_int::value_of(&ldsbcpow100tab[exponent].value); }

// The NUMBERs of one call.
struct Numbers {
  size_t count;
  const ub1* const* values;
  // Null, or a zero entry, means that the length is in the first byte of the value itself.
  const ub2* lengths;
  const ub1* skip;

  // Zero for a skipped or an empty one.
  number::View operator[](size_t index) const {
    constexpr number::View kZero(&number::kZeroByte, 1);
    // Tested before values[index] is touched, so the pointer of a skipped entry is not read.
    if (is_skipped(skip, index)) return kZero;
    const number::View value(values[index], lengths == nullptr ? 0 : lengths[index]);
    return value.size() == 0 ? kZero : value;
  }

  // Of an ordinary one, with those that a view leaves out because no NUMBER has so many.
  int digit_count(size_t index) const {
    const bool has_length = lengths != nullptr && lengths[index] != 0;
    const int length = has_length ? lengths[index] : values[index][0];
    const number::View value = (*this)[index];
    if (length <= LNX_MAX_SIZE) return value.digit_count();
    // One byte is the exponent, and a negative NUMBER may also end in a terminator. A length of 30
    // thus gives 29 digits, or 28 with the terminator.
    return length - (value.negative() && value.data()[length - 1] == number::kTerminator ? 2 : 1);
  }
};

// A run of base-100 places: those from `scale` on.
struct Places {
  // The exponent of the lowest place, in powers of 100. The highest place is scale + digits - 1.
  sb4 scale = LDSB_SCALE_ANY;
  size_t digits = 0;
};

// Extends `places` to hold the NUMBERs.
sb4 scan(const Numbers& numbers, Places& places) {
  int64_t lowest = INT64_MAX;
  int64_t end = INT64_MIN;
  for (size_t i = 0; i < numbers.count; ++i) {
    const number::View value = numbers[i];
    // Returns before `places` is touched, so an infinite value leaves the caller's range as it
    // was.
    if (value.is_infinite()) return LDSB_ERROR_OVERFLOW;
    if (value.is_zero()) continue;
    // The exponent belongs to the first digit. 12345.67 has the digits 1, 23, 45, 67 and exponent
    // 2, so its lowest place is 2 + 1 - 4 = -1 and its end, which is exclusive, is 3.
    lowest = std::min<int64_t>(lowest, value.exponent() + 1 - numbers.digit_count(i));
    end = std::max<int64_t>(end, value.exponent() + 1);
  }
  const bool given = places.scale != LDSB_SCALE_ANY;
  // Only zeros, or nothing at all: the range gets no new places, and an unset scale becomes 0.
  if (lowest == INT64_MAX) lowest = end = given ? places.scale : 0;
  if (places.scale > lowest) {
    // Moving the scale down must not move the top. Scale 0 with 2 digits, extended to -1, becomes
    // 3 digits; an end of 3 then raises that to 4 on the line after this block. An unset scale has
    // no top to keep.
    if (given) places.digits += places.scale - lowest;
    places.scale = static_cast<sb4>(lowest);
  }
  if (end > places.scale) places.digits = std::max<size_t>(places.digits, end - places.scale);
  // The limit is on the joint range, so NUMBERs that are fine alone can fail together: exponents
  // 20 and -20 span 41 places.
  return places.digits > number::kMaxDigits ? LDSB_ERROR_OVERFLOW : LDSB_OK;
}

// Settles the scale and the class for a write, whether they are given or to be chosen.
sb4 choose_shape(const ldsbv& vector, size_t start, const Numbers& numbers, sb4& scale, sb4& prec) {
  Places places;
  if (const sb4 error = scan(numbers, places)) return error;
  if (scale == LDSB_SCALE_ANY) scale = places.scale;
  // A scale above the lowest place in use would cut off digits. A lower one is allowed and paid
  // for in digits: 4 places from -1, written at scale -3, need 4 + 2 = 6.
  if (scale > places.scale) return LDSB_ERROR_SCALE;
  ub4 needed = 0;
  if (const sb4 error =
          ldsbget_prec_ondigs(nullptr, places.digits + (int64_t{places.scale} - scale), &needed)) {
    return error;
  }
  if (prec == LDSB_PREC_ANY) {
    prec = class_for_append(vector, start, needed);
    // class_for_append returns either a class or a negative error in one value. The minimum turns
    // a class into LDSB_OK and passes an error on.
    return std::min<sb4>(prec, LDSB_OK);
  }
  if (!is_class(prec)) return LDSB_ERROR_CLASS;
  return static_cast<ub4>(prec) < needed ? LDSB_ERROR_OVERFLOW : LDSB_OK;
}

// The digits are summed in three words of nine places each. Those outside them, which only NUMBERs
// that were not scanned can have, are left out.
template <typename T>
T to_integer(number::View value, sb4 scale) {
  // Zero and the infinities have no digits to sum and become 0.
  if (!value.is_ordinary()) return T{};
  uint64_t words[3] = {};
  for (int i = 0; i < value.digit_count(); ++i) {
    // Digits below the scale give a negative place, which the cast turns into a huge one, so the
    // single comparison below drops digits on both sides. 12345.67 at scale -1 has places 3, 2, 1,
    // 0 and becomes 1234567.
    const auto place = static_cast<uint64_t>(int64_t{value.exponent()} - i - scale);
    if (place >= std::size(words) * kWordDigits) continue;
    words[place / kWordDigits] +=
        value.digit(i) * ldsbcpow100tab[place % kWordDigits].value.words[0];
  }
  Int192 magnitude(words[0]);
  // Nine places stay below 10^18, within a signed 64-bit word, while ten can exceed it. So the
  // narrow classes use the first word only, and wide ones skip the multiplications when the upper
  // words are zero.
  if (sizeof(T) > sizeof(uint64_t) && (words[1] | words[2]) != 0) {
    magnitude = magnitude + Int192(words[1]) * power_of_100(kWordDigits) +
                Int192(words[2]) * power_of_100(2 * kWordDigits);
  }
  return static_cast<T>(value.negative() ? -magnitude : magnitude);
}

sb4 set_numbers(const ldsbctx* context, ldsbv& vector, sb4 scale, sb4 prec, size_t start,
                const Numbers& numbers, const ldsbvopt* options) {
  // Elements of a vector share one scale, so an append takes the existing one and accepts no
  // other.
  if (start != 0) {
    if (scale != LDSB_SCALE_ANY && scale != vector.scale) return LDSB_ERROR_SCALE;
    scale = vector.scale;
  }
  // Without a scan nothing can be chosen, so the caller must give both scale and class, and
  // answers for the values fitting them.
  if (has_option(options, LDSBVOPT_NOSCAN)) {
    if (scale == LDSB_SCALE_ANY) return LDSB_ERROR_SCALE;
    if (!is_class(prec)) return LDSB_ERROR_CLASS;
  } else if (const sb4 error = choose_shape(vector, start, numbers, scale, prec)) {
    return error;
  }
  // Settles width, count and scale in the header, which the loop below relies on. Up to here, an
  // error leaves the vector unchanged.
  if (const sb4 error = begin_write(*context, vector, scale, prec, start, numbers.count))
    return error;

  // The class is resolved to a C++ type once, outside the loop, so each element is converted and
  // stored at its final width.
  with_class(vector.prec, [&]<typename T>(T) {
    Bounds<T> bounds;
    for (size_t i = 0; i < numbers.count; ++i) {
      const T integer = to_integer<T>(numbers[i], scale);
      store_element(vector.data, start + i, integer);
      bounds.include(integer);
    }
    store<Bounds<T>>(vector.minmax, bounds);
  });
  // The pair passed is the header's own, so it is not copied. For an append, the bounds of the
  // elements before `start` are folded in.
  return ldsbvset_updminmax(context, &vector, start, numbers.count, vector.minmax, vector.width,
                            options);
}

// Writes integer * 100^scale by peeling off eight base-100 digits at a time, lowest first, one
// byte lane per digit.
sb4 write_number(number::Output out, const Int192& integer, sb4 scale) {
  constexpr uint64_t kEightDigits = 10'000'000'000'000'000;
  Int192 rest = integer.magnitude();
  // Compared unsigned because the magnitude of the most negative integer still has its top bit set
  // and would look negative.
  if (unsigned_less(wide_int::value_of(&ldsbcmaxmantissa), rest)) return LDSB_ERROR_OVERFLOW;

  number::Mantissa digits = {};
  int64_t exponent = int64_t{scale} - 1;  // of the first digit
  for (uint64_t* lanes : {&digits.low, &digits.middle, &digits.high}) {
    if (rest == Int192(0)) break;
    *lanes = number::lanes_of_integer(wide_int::divide_by_word(rest, kEightDigits));
    // The last group counts only its occupied bytes, the others count in full. 1234567 at scale -1
    // fills four lanes, so the exponent goes from -2 to 2.
    exponent += rest == Int192(0) ? (std::bit_width(*lanes) + 7) / 8 : number::kLanes;
  }
  // Zero has no first digit, so its scale may be outside the range of exponents.
  if (integer != Int192(0) &&
      (exponent < number::kMinExponent || exponent > number::kMaxExponent)) {
    return LDSB_ERROR_OVERFLOW;
  }
  // This is the exponent of the topmost lane of all three words, occupied or not. `exponent` above
  // served only for the range check.
  number::write_mantissa(out, integer.negative(), int64_t{scale} + 3 * number::kLanes - 1, digits);
  return LDSB_OK;
}

// Writes one NUMBER without its length byte.
sb4 write_element(ub1* out, size_t& length, const ldsbv& vector, size_t index, bool skipped,
                  const ldsbvopt* options) {
  length = 0;
  // With LDSBVOPT_SKIPNULL a skipped element is an empty NUMBER of length 0; without it, it is
  // written as zero.
  if (skipped && has_option(options, LDSBVOPT_SKIPNULL)) return LDSB_OK;
  if (!skipped && !is_class(vector.prec)) return LDSB_ERROR_WIDTH;
  const Int192 integer = skipped ? Int192(0) : load_widened(element_at(vector, index), vector.prec);
  return write_number({out, &length}, integer, vector.scale);
}

}  // namespace
}  // namespace tessel::vector_decimal

using namespace tessel;
using namespace tessel::vector_decimal;

sb4 ldsbvscan_ons(const ldsbctx*, size_t count, const ub1* const* numbers, const ub2* lengths,
                  sb4* scale, size_t* digits, const ldsbvopt* options) {
  // The range passed in is extended, so a caller can scan several batches in turn and get one
  // range for all. It is written back on failure too.
  Places places = {*scale, *digits};
  const sb4 status = scan({count, numbers, lengths, skip_bitmap(options)}, places);
  *scale = places.scale;
  *digits = places.digits;
  return status;
}

sb4 ldsbvset_ons(const ldsbctx* context, ldsbv* vector, sb4 scale, sb4 prec, size_t start,
                 size_t count, const ub1* const* numbers, const ub2* lengths,
                 const ldsbvopt* options) {
  if (!is_writable(vector)) return LDSB_ERROR_VECTOR;
  return set_numbers(context, *vector, scale, prec, start,
                     {count, numbers, lengths, skip_bitmap(options)}, options);
}

sb4 ldsbvinit_son(const ldsbctx* context, ldsbv* vector, sb4 scale, ub4 prec, const ub1* number,
                  ub2 length) {
  constexpr size_t kConstantCapacity = 64;
  // Places the data in the header itself, so the constant needs no buffer.
  begin_constant(*context, *vector);
  vector->capacity = kConstantCapacity;
  const Numbers numbers = {1, &number, &length, nullptr};
  auto chosen = static_cast<sb4>(prec);
  if (const sb4 error = choose_shape(*vector, 0, numbers, scale, chosen)) return error;
  // Converted at the widest class, then narrowed to the chosen one, which the scan has shown to be
  // wide enough.
  set_single(*vector, chosen, scale, to_integer<Int192>(numbers[0], scale));
  return LDSB_OK;
}

sb4 ldsbvget_pons(const ldsbctx*, const ldsbv* vector, size_t start, size_t count, ub1* buffer,
                  size_t size, ub1** numbers, ub2* lengths, const ldsbvopt* options) {
  if (!is_valid(vector)) return LDSB_ERROR_VECTOR;
  if (!can_read(*vector, start, count)) return LDSB_ERROR_READ_RANGE;
  // Without an array of lengths, each NUMBER is preceded by its length byte.
  const size_t prefix = lengths == nullptr ? 1 : 0;
  size_t packed = 0;
  for (size_t i = 0; i < count; ++i) {
    if (buffer != nullptr) {
      // Each value takes at most this much, so `packed` cannot pass `size` and the subtraction
      // cannot wrap. Even a short last value needs the full room.
      if (size - packed < kLongestWithLength) return LDSB_ERROR_CAPACITY;
      numbers[i] = buffer + packed;
    }
    size_t length = 0;
    // A constant gives its one element for every index. The skip bitmap counts from the start of
    // this call, not from the start of the vector.
    if (const sb4 error =
            write_element(numbers[i] + prefix, length, *vector, is_single(*vector) ? 0 : start + i,
                          is_skipped(skip_bitmap(options), i), options)) {
      return error;
    }
    if (lengths == nullptr) {
      numbers[i][0] = static_cast<ub1>(length);
    } else {
      lengths[i] = static_cast<ub2>(length);
    }
    packed += prefix + length;
  }
  return LDSB_OK;
}

sb4 ldsbvget_ons(const ldsbctx* context, const ldsbv* vector, size_t start, size_t count,
                 ub1** numbers, ub2* lengths, const ldsbvopt* options) {
  // With no buffer, the NUMBERs go to the places that the caller has put in `numbers`.
  return ldsbvget_pons(context, vector, start, count, nullptr, 0, numbers, lengths, options);
}
