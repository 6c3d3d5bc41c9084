// Integers to digits.
#include <tesselcore/text_numeral.h>

#include "base/integers.h"
#include "text/cursor.h"
#include "text/numeral/digits.h"
#include "text/numeral/roman.h"
#include "text/outcome.h"

using namespace tessel;
using namespace tessel::text;

namespace {

constexpr ub4 kUnsignedFlags = LX_NUMERAL_UNSIGNED | LX_NUMERAL_UNSIGNED_UPPER;
constexpr ub4 kDigitFlags = LX_NUMERAL_DECIMAL | LX_NUMERAL_HEX;
constexpr size_t kGroupSize = 3;

// Unsigned notation must keep a 32-bit value at 32 bits: -1 becomes 4294967295 here. Extended with
// its sign, it would reach DigitValues as 18446744073709551615 and give 16 hexadecimal digits
// instead of 8.
sb8 widen(sb4 value, ub4 flags) {
  return (flags & kUnsignedFlags) != 0 ? sb8{static_cast<ub4>(value)} : sb8{value};
}

// Fills a field from its end with bytes, or with 16-bit units.
class Field {
 public:
  Field(const Charset& charset, uint8_t* start, size_t places)
      : kind_(charset.kind()), start_(start), free_(places) {}

  size_t free() const { return free_; }
  // Needs free() > 0, as the count would wrap below zero; the loop in write_digits() checks it.
  // Places are characters, so 16-bit sets double the index to get a byte offset.
  void prepend(uint16_t code) {
    --free_;
    if (kind_ == EncodingKind::kBigUtf16) return store_big<uint16_t>(start_ + 2 * free_, code);
    if (kind_ == EncodingKind::kLittleUtf16) return store<uint16_t>(start_ + 2 * free_, code);
    start_[free_] = static_cast<uint8_t>(code);
  }

 private:
  EncodingKind kind_;
  uint8_t* start_;
  size_t free_;
};

// The digits of a magnitude, the least significant first.
struct DigitValues {
  DigitValues(uint64_t magnitude, bool decimal) {
    // Testing after the first pass gives zero its one digit.
    do {
      values[count++] = decimal ? magnitude % 10 : magnitude % 16;
      magnitude = decimal ? magnitude / 10 : magnitude / 16;
    } while (magnitude != 0);
  }

  // The largest 64-bit magnitude, 18446744073709551615, has 20 decimal digits.
  uint8_t values[20];
  size_t count = 0;
};

// `width` counts the `lead` bytes that come before the number, a shift byte or none. Returns the
// characters written after them, or 0 with a status.
size_t write_digits(const Charset& charset, const lxhnd& handle, sb8 value, size_t width,
                    size_t lead, ub4 flags, TextWriter& writer, lxglo& glo) {
  const size_t sign = value < 0 && (flags & kUnsignedFlags) == 0 ? 1 : 0;
  const uint64_t magnitude = sign != 0 ? magnitude_of(value) : value;
  const DigitValues number(magnitude, (flags & LX_NUMERAL_DECIMAL) != 0);
  const bool grouped = (flags & LX_NUMERAL_GROUPED) != 0;
  // A separator stands only where more digits come before it: 1234567 has (7 - 1) / 3 = 2 and
  // takes 9 places, while 123 has none.
  const size_t needed = sign + number.count + (grouped ? (number.count - 1) / kGroupSize : 0);

  const size_t unit_shift = charset.in_units() ? 1 : 0;
  const size_t wanted = width >> unit_shift;
  // `width` is in bytes, hence the shift for 16-bit text, and 0 asks for just the places needed.
  // The subtraction cannot wrap: `wanted` is at least 1 here and `lead` at most 1.
  const size_t places = wanted == 0 ? needed : wanted - lead;
  if (places < needed || places > writer.room() >> unit_shift) {
    return locale::fail(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  }

  const Digits digits(charset);
  const bool upper_case = (flags & LX_NUMERAL_UNSIGNED_UPPER) != 0;
  Field field(charset, writer.position(), places);
  // Works from the last place to the first and pads with zeros, which are grouped like digits:
  // with commas, 1234 in six places becomes 01,234. A separator needs two free places besides the
  // sign, so 5 becomes 0005 in four places and 0,005 in five.
  for (size_t i = 0; field.free() > sign; ++i) {
    // The field never begins with a separator.
    if (grouped && i != 0 && i % kGroupSize == 0 && field.free() > sign + 1) {
      field.prepend(numeric_character(handle, 1));
    }
    field.prepend(digits.byte_of(i < number.count ? number.values[i] : 0, upper_case));
  }
  if (sign != 0) field.prepend(digits.minus());
  writer.advance(places << unit_shift);
  return places;
}

// Returns the bytes written, those `lead` bytes included, which the caller fills.
size_t write_integer(MutableByteSpan out, size_t lead, sb8 value, size_t width, ub4 flags,
                     const lxhnd& handle, lxglo& glo) {
  const Charset charset(handle, glo);
  clear_status(glo);
  note_characters(glo, 0, 0);
  if (out.size() < lead) return locale::fail(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  TextWriter writer(out.data() + lead, out.size() - lead);
  size_t characters = 0;
  if ((flags & kDigitFlags) != 0) {
    characters = write_digits(charset, handle, value, width, lead, flags, writer, glo);
  } else if ((flags & (LX_NUMERAL_ROMAN | LX_NUMERAL_ROMAN_UNICODE)) != 0) {
    // The numeral characters need a Unicode set and a flag word with no other flag in it.
    const bool numeral_characters = flags == LX_NUMERAL_ROMAN_UNICODE && charset.is_unicode();
    characters = write_roman(charset, value, numeral_characters, writer, glo);
  } else {
    set_status(glo, LX_NUMERAL_STATUS_NO_NOTATION);
  }
  if (characters == 0) return 0;
  // The lead byte counts as a character before digits but not before a Roman numeral.
  note_characters(glo, 0, characters + ((flags & kDigitFlags) != 0 ? lead : 0));
  return lead + writer.size();
}

}  // namespace

size_t lxsCnvLongToNumStr(void* out, size_t size, sb8 value, size_t width, ub4 flags,
                          const lxhnd* handle, lxglo* glo) {
  // The byte before the number is skipped and left as it was, yet it is part of `width` and of the
  // result: with a width of 5, the digits get 4 places.
  const bool after_shift = (flags & LX_NUMERAL_AFTER_SHIFT) != 0 && (flags & kDigitFlags) != 0 &&
                           !is_in_units(encoding_kind(*handle));
  return write_integer(output_span(out, size), after_shift ? 1 : 0, value, width, flags, *handle,
                       *glo);
}

size_t lxsCnvIntToNumStr(void* out, size_t size, sb4 value, size_t width, ub4 flags,
                         const lxhnd* handle, lxglo* glo) {
  return lxsCnvLongToNumStr(out, size, widen(value, flags), width, flags, handle, glo);
}

size_t lxoCnvLongToNumStr(lxmcur* out, size_t size, sb8 value, size_t width, ub4 flags,
                          lxglo* glo) {
  const size_t lead = out->shift_sensitive != 0 && out->shifted != 0 ? 1 : 0;
  const MutableByteSpan room(out->position, rest_of(*out, size).size());
  const size_t written = write_integer(room, lead, value, width, flags, *out->handle, *glo);
  // Only a successful call changes the mode, so after a failure the cursor still stands where it
  // did, still shifted.
  if (written != 0 && lead != 0) {
    room[0] = out->handle->shift_in;
    out->shifted = 0;
  }
  out->position += written;
  out->written += results(*glo).lxloccwr;
  return written;
}

size_t lxoCnvIntToNumStr(lxmcur* out, size_t size, sb4 value, size_t width, ub4 flags, lxglo* glo) {
  return lxoCnvLongToNumStr(out, size, widen(value, flags), width, flags, glo);
}
