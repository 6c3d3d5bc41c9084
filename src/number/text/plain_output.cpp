// NUMBER to text without a model. The text is drafted as ASCII in the caller's field, which is then
// translated in place, so a field may have any size.
#include <tesselcore/number_text.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "base/array_form.h"
#include "number/decimal.h"
#include "number/packed_results.h"
#include "number/text/characters.h"
#include "number/text/padded.h"

namespace tessel::number {
namespace {

// Positional notation may hold on to a small value for as long as it would show as many digits.
constexpr int64_t kSmallestPositionalPoint = -4;
// Two digits, the decimal character, the E, a sign and two exponent digits. The mantissa is not
// cut below two digits, and a three-digit exponent adds one character.
constexpr int64_t kShortestScientific = 7;  // 1.0E+00

// memcpy for up to 48 bytes, without the call: two moves that overlap cover any count of a size
// class.
void copy_short(uint8_t* target, const char* source, size_t count) {
  // For a count of 5 and a size of 4 the moves cover bytes 0 to 3 and 1 to 4. The count must lie
  // between `size` and twice `size`, or bytes are missed or overrun.
  const auto move_ends = [&](size_t size) {
    std::memcpy(target, source, size);
    std::memcpy(target + count - size, source + count - size, size);
  };
  if (count >= 8) {
    // Above 32 the two end moves leave a gap in the middle, which this closes; at 48 the three
    // moves just meet.
    if (count > 32) std::memcpy(target + 16, source + 16, 16);
    count >= 16 ? move_ends(16) : move_ends(8);
  } else if (count >= 2) {
    count >= 4 ? move_ends(4) : move_ends(2);
  } else if (count == 1) {
    move_ends(1);
  }
}

struct Outcome {
  int64_t length = 0;  // characters written
  int64_t needed = 0;  // not 0: the text did not fit
};

// A field of `size` characters.
class Field {
 public:
  Field(uint8_t* start, int64_t size, bool pad, uint8_t decimal)
      : start_(start), next_(start), size_(size), pad_(pad), decimal_(decimal) {}

  Outcome write(View number, bool scientific) {
    if (number.is_infinite()) return write_word(number.negative() ? "-~" : "~");
    Decimal value = Decimal::of(number);
    if (!scientific) return write_shortest(value);
    // A zero has no digits for write_scientific to take a mantissa from, so its text is fixed.
    return value.is_zero() ? write_word("0E+00") : write_scientific(value);
  }

  // All that a caller without a status or a length can tell a failure by.
  Outcome refuse() { return overflow(0); }

 private:
  int64_t length() const { return next_ - start_; }

  // Must agree with what write_positional puts out, since the padding is computed from it. No 0
  // precedes the decimal character: -0.05 counts a sign, the character and two places, 4 in all
  // for "-.05".
  static int64_t positional_length(const Decimal& value) {
    const int64_t places = value.scale() > 0 ? value.scale() + 1 : 0;
    return (value.negative ? 1 : 0) + std::max<int64_t>(value.point, 0) + places;
  }

  int64_t room_for(const Decimal& value) const { return size_ - (value.negative ? 1 : 0); }

  Outcome write_shortest(Decimal& value) {
    const int64_t room = room_for(value);
    bool rounded = true;
    while (rounded) {
      // Rounding can leave nothing: -0.4 in two characters has no room for a place, becomes zero
      // on the second pass and is written as "0", without its sign.
      if (value.is_zero()) return write_word("0");
      if (value.point > room) return write_large(value);
      // The digits that fit beside the decimal character and the zeros after it.
      const int64_t fit =
          value.point == room && room > 0 ? room : room - 1 + std::min<int64_t>(value.point, 0);
      // Scientific form is taken only if digits would be lost and it shows more of them. In 10
      // characters 0.00000123456, with point -5, fits 4 digits in positional form but 5 as
      // 1.2346E-06. At point -4 both forms would show 5, so the value stays positional.
      if (value.count > fit && room >= kShortestScientific &&
          value.point < kSmallestPositionalPoint) {
        return write_scientific(value);
      }
      // A carry can move the point and so change what fits, hence another pass: 99.96 in four
      // characters is cut to three digits, becomes 100 and is measured again with point 3.
      rounded = value.round_to(fit);
    }
    return write_positional(value);
  }

  // The integer part is longer than the field.
  Outcome write_large(Decimal& value) {
    // Rounded apart, since write_scientific changes `value`. If scientific form does not fit
    // either, the shorter need is reported: 123456 in five characters asks for 6, not for the 7 of
    // 1.2E+05. On success `needed` is 0 and the minimum keeps it.
    Decimal whole = value;
    whole.round_to_places(0);
    Outcome outcome = write_scientific(value);
    outcome.needed = std::min(outcome.needed, whole.point + (value.negative ? 1 : 0));
    return outcome;
  }

  Outcome write_positional(const Decimal& value) {
    // The digits before the point, of which there may be fewer than the point says: 1200 holds
    // "12" with point 4, so two digits are copied and two zeros filled in. For 0.05 the point is
    // -1, no digit is copied here, and one zero follows the decimal character.
    const int64_t whole = std::clamp<int64_t>(value.point, 0, value.count);
    begin(positional_length(value));
    if (value.negative) put('-');
    append(value.digits(), whole);
    fill('0', value.point - whole);
    if (value.scale() > 0) {
      put(decimal_);
      fill('0', -value.point);
      append(value.digits() + whole, value.count - whole);
    }
    return {length(), 0};
  }

  static int64_t shortest_scientific(const Decimal& value) {
    return kShortestScientific + (std::abs(value.point - 1) >= 100 ? 1 : 0);
  }

  Outcome write_scientific(Decimal& value) {
    int64_t digits = 0;
    do {
      const int64_t shortest = shortest_scientific(value);
      if (room_for(value) < shortest) {
        value.round_to(2);  // which may take 9.96E+99 to 1.0E+100
        // Takes the larger need of before and after rounding, so that a field of the reported size
        // is enough even when the carry lengthens the exponent.
        const int64_t needed = std::max(shortest, shortest_scientific(value));
        return overflow(needed + (value.negative ? 1 : 0));
      }
      // The mantissa takes up the space that is left, so the text fills the field exactly and
      // needs no padding: 1000 in 10 characters becomes 1.0000E+03. The loop repeats because a
      // carry may lengthen the exponent.
      digits = 2 + room_for(value) - shortest;
    } while (value.round_to(digits));

    const int64_t exponent = std::abs(value.point - 1);
    if (value.negative) put('-');
    append(value.digits(), 1);
    put(decimal_);
    append(value.digits() + 1, value.count - 1);
    fill('0', digits - value.count);
    put('E');
    put(value.point > 0 ? '+' : '-');
    // The hundreds digit is fixed, which relies on exponents staying below 200.
    if (exponent >= 100) put('1');
    put(static_cast<uint8_t>('0' + exponent / 10 % 10));
    put(static_cast<uint8_t>('0' + exponent % 10));
    return {size_, 0};
  }

  Outcome write_word(std::string_view word) {
    const auto count = static_cast<int64_t>(word.size());
    if (count > size_) return overflow(count);
    begin(count);
    append(word.data(), count);
    return {length(), 0};
  }

  Outcome overflow(int64_t needed) {
    // Filling starts at `next_`, so an overflow must be found before anything is written, padding
    // included; otherwise this would run past the field.
    fill('#', size_);
    return {size_, needed};
  }

  void begin(int64_t length) {
    if (pad_) fill(' ', size_ - length);
  }
  void put(uint8_t byte) { *next_++ = byte; }
  void append(const char* text, int64_t count) {
    copy_short(next_, text, static_cast<size_t>(count));
    next_ += count;
  }
  void fill(char ascii, int64_t count) {
    if (count <= 0) return;
    std::memset(next_, ascii, static_cast<size_t>(count));
    next_ += count;
  }

  uint8_t* start_;
  uint8_t* next_;
  int64_t size_;
  bool pad_;
  uint8_t decimal_;
};

[[gnu::noinline]] int write_any(const lnxnum* num, size_t length, void* out, int32_t size,
                                const lxhnd* handle, uint32_t* written, int32_t pad,
                                bool has_area) {
  if (size == 0) return LNX_FAILED;
  auto* const field = static_cast<uint8_t*>(out);
  const std::optional<View> value = checked_value(num, length);
  const uint8_t decimal = decimal_character(handle);
  if (written != nullptr) *written = 0;
  if (!value) {
    field[0] = 0;
    return LNX_FAILED;
  }

  const Characters code = Characters::of(handle);
  const int unit_shift = has_al16utf16_settings(handle) ? 1 : 0;
  // A negative size asks for scientific form, and its magnitude is the field in bytes. Widening to
  // 64 bits first keeps the lowest int32_t from overflowing in abs.
  const int64_t room = std::abs(int64_t{size}) >> unit_shift;
  int status = LNX_OK;
  if (decimal == 0) status = LNX_CONVERSION_FAILED;
  if (handle != nullptr && !has_area) status = LNX_NO_GLOBAL_AREA;
  // An EBCDIC draft uses "." as a placeholder, which the translation below swaps for the handle's
  // own decimal character. That one is already in the handle's character set and must not be
  // translated again.
  Field draft(field, room, pad != 0, code.ebcdic() ? '.' : decimal);
  const Outcome outcome = status == LNX_OK ? draft.write(*value, size < 0) : draft.refuse();
  const auto characters = static_cast<size_t>(outcome.length);
  if (code.ebcdic()) {
    std::transform(field, field + characters, field, [&](uint8_t ascii) {
      return ascii == '.' ? decimal : code(static_cast<char>(ascii));
    });
  }
  if (has_al16utf16_settings(handle)) widen_in_place(field, characters, true);
  if (written != nullptr) *written = static_cast<uint32_t>(characters << unit_shift);
  // A text that did not fit returns the characters it needs, not bytes, while `written` counts
  // bytes.
  return status == LNX_OK ? static_cast<int>(outcome.needed) : status;
}

// The usual value needs no search for a form that fits: it has digits before the point, and room.
// This writes it in ASCII and unpadded, from a NUMBER of 2 to `kLongest` bytes.
template <size_t kLongest>
[[gnu::flatten, gnu::noinline]] int write_amount(const lnxnum* num, size_t length, void* out,
                                                 int32_t size, const lxhnd* handle,
                                                 uint32_t* written) {
  if (length < 2 || length > kLongest) __builtin_unreachable();
  constexpr bool kIsShort = kLongest <= 1 + kLanes;
  const auto write_unusual = [&] {
    return write_any(num, length, out, size, handle, written, 0, true);
  };
  const View number(num, length);
  const Mantissa mantissa = Mantissa::of(number);
  if (!is_well_formed(number, mantissa)) return write_unusual();

  char digits[3 * kVectorSize];
  // Bit i of `non_zero` tells whether digit i is other than 0, so the ends of the number are found
  // without a loop over the digits.
  uint64_t non_zero = spell_lanes(mantissa.high, digits);
  if constexpr (!kIsShort) {
    non_zero |= spell_lanes(mantissa.middle, digits + kVectorSize) << kVectorSize;
    non_zero |= spell_lanes(mantissa.low, digits + 2 * kVectorSize) << 2 * kVectorSize;
  }
  const int64_t point = 2 * (int64_t{number.exponent()} + 1);
  // Values below 1, and those whose point lies beyond the digits spelled out here, go the general
  // way.
  if (point <= 0 || point > (kIsShort ? kVectorSize : std::ssize(digits))) return write_unusual();
  const int64_t leading_zero = ~non_zero & 1;
  // The highest set bit marks the last digit that counts. For 123.45 the digits are "012345" and
  // the point is 4: one leading zero goes, 3 digits stand before the point, 2 places remain, and 6
  // characters are needed. For 1200 the result is negative and no places are written.
  const int64_t places = static_cast<int64_t>(std::bit_width(non_zero | 1)) - point;
  const int64_t sign = number.negative() ? 1 : 0;
  const int64_t whole = point - leading_zero;
  const int64_t characters = sign + whole + (places > 0 ? 1 + places : 0);
  // This also catches a size of 0 and a negative one, which asks for scientific form, since at
  // least one character is needed.
  if (characters > size) return write_unusual();

  // The minus is stored without a test. For a positive value `next` does not advance, and the
  // first digit overwrites it.
  auto* next = static_cast<uint8_t*>(out);
  *next = '-';
  next += sign;
  copy_short(next, digits + leading_zero, static_cast<size_t>(whole));
  if (places > 0) {
    next[whole] = handle != nullptr ? handle->numeric_characters[0] : '.';
    copy_short(next + whole + 1, digits + point, static_cast<size_t>(places));
  }
  if (written != nullptr) *written = static_cast<uint32_t>(characters);
  return LNX_OK;
}

[[gnu::always_inline]] inline int write_text(const lnxnum* num, size_t length, void* out,
                                             int32_t size, const lxhnd* handle, uint32_t* written,
                                             int32_t pad, const lxglo* glo) {
  // A handle without a global area must not take the fast path, because write_any is what reports
  // LNX_NO_GLOBAL_AREA.
  const bool is_ascii = handle == nullptr || (glo != nullptr && has_ascii_bytes(*handle));
  if (is_ascii && pad == 0 && num != nullptr) {
    // A length of 0 means that the first byte holds the length, so the pointer moves past it to
    // the number itself.
    if (length == 0 && *num != 0) length = *num++;
    if (length >= 2 && length <= 1 + kLanes)
      return write_amount<1 + kLanes>(num, length, out, size, handle, written);
    if (length >= 2 && length <= LNX_MAX_SIZE)
      return write_amount<LNX_MAX_SIZE>(num, length, out, size, handle, written);
  }
  return write_any(num, length, out, size, handle, written, pad, glo != nullptr);
}

// `pad_of(i)` is the padding option of an element; `written` may be null.
template <typename PadOf>
void write_column(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
                  const uint8_t* nulls, void* buffer, uint8_t** results, const uint8_t* sizes,
                  PadOf pad_of, uint32_t* written, const lxhnd* handle, lxglo* glo) {
  auto* next = static_cast<uint8_t*>(buffer);
  for (uint32_t i = 0; i < count; ++i) {
    // A null element takes no space in the buffer, and its entries in `results` and `written` are
    // left as they were.
    if (NullBitmap(nulls).is_null(i)) continue;
    uint32_t length = 0;
    lnxn2coptg(values[i], lengths[i], next, sizes[i], handle, &length, pad_of(i), glo);
    results[i] = next;
    next[length] = 0;
    if (written != nullptr) written[i] = length;
    // With lengths to report, the texts are packed one after another; without them each takes its
    // full size. Both leave a byte for the terminator, so the buffer must hold the sum of the
    // sizes plus one for each value.
    next += written != nullptr ? length : sizes[i];
    *next++ = 0;
  }
}

}  // namespace
}  // namespace tessel::number

using namespace tessel;
using namespace tessel::number;

int lnxn2coptg(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
               uint32_t* written, int32_t pad, lxglo* glo) {
  return write_text(num, length, out, size, handle, written, pad, glo);
}

int lnxn2copt(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
              uint32_t* written, int32_t pad) {
  return write_text(num, length, out, size, handle, written, pad, area_of(handle));
}

int lnxn2cg(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
            lxglo* glo) {
  return lnxn2coptg(num, length, out, size, handle, nullptr, 1, glo);
}

int lnxn2c(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle) {
  return lnxn2cg(num, length, out, size, handle, area_of(handle));
}

// The void forms drop the status, so a caller can tell a failure only by the field or by
// `written`.
void lnxnucoptg_int(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
                    uint32_t* written, int32_t pad, lxglo* glo) {
  lnxn2coptg(num, length, out, size, handle, written, pad, glo);
}

void lnxnucoptg(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
                uint32_t* written, int32_t pad, lxglo* glo) {
  lnxn2coptg(num, length, out, size, handle, written, pad, glo);
}

void lnxnucopt(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
               uint32_t* written, int32_t pad) {
  lnxn2copt(num, length, out, size, handle, written, pad);
}

void lnxnucg(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
             lxglo* glo) {
  lnxn2cg(num, length, out, size, handle, glo);
}

void lnxnuc(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle) {
  lnxn2c(num, length, out, size, handle);
}

int lnxnucgarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
               const uint8_t* nulls, void* buffer, uint8_t** results, const uint8_t* sizes,
               const lxhnd* handle, lxglo* glo) {
  if (any_null(values, lengths, nulls, buffer, results, sizes)) return LNX_FAILED;
  // Padding makes each text fill its field, which suits the fixed steps that write_column takes
  // when no lengths are asked for.
  const auto always = [](uint32_t) { return 1; };
  write_column(values, lengths, count, nulls, buffer, results, sizes, always, nullptr, handle, glo);
  return LNX_OK;
}

int lnxnucoptgarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
                  const uint8_t* nulls, void* buffer, uint8_t** results, const uint8_t* sizes,
                  const int32_t* pads, uint32_t* written, const lxhnd* handle, lxglo* glo) {
  if (any_null(values, lengths, nulls, buffer, results, sizes, pads, written)) return LNX_FAILED;
  const auto pad_of = [&](uint32_t i) { return pads[i]; };
  write_column(values, lengths, count, nulls, buffer, results, sizes, pad_of, written, handle, glo);
  return LNX_OK;
}
