// Integers of 64 to 192 bits as text.
#include <tesselcore/convert.h>
#include <tesselcore/text.h>
#include <tesselcore/unicode_text.h>

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "base/ascii.h"
#include "base/byte_order.h"
#include "base/bytes.h"
#include "locale/objects.h"
#include "text/utf16_adapter.h"
#include "wide_int/division.h"
#include "wide_int/records.h"

namespace tessel::wide_int {
namespace {

// The text of one integer, made from its last digit on.
class IntegerText {
 public:
  // Any format other than the hexadecimal and octal letters gives decimal.
  template <size_t N>
  static IntegerText of_unsigned(WideInt<N> value, unsigned format) {
    IntegerText text;
    if (format == 'x' || format == 'X') {
      // The chunk base must fit in 64 bits: 16^15 is 2^60, but 16^16 would be 2^64 and wrap to 0.
      text.put_digits<16, 15>(value,
                              format == 'x' ? ascii::kLowerHexDigits : ascii::kUpperHexDigits);
    } else if (format == 'o' || format == 'O') {
      // 8^21 is 2^63, the largest power of 8 that one word holds.
      text.put_digits<8, 21>(value, ascii::kLowerHexDigits);
    } else {
      // 10^19 is still below 2^64, while 10^20 is not.
      text.put_digits<10, 19>(value, ascii::kLowerHexDigits);
    }
    return text;
  }

  // Negative numbers get a minus sign in the other bases as well: -255 in hexadecimal is -ff, not
  // its two's complement. The magnitude is read as unsigned, so the minimum needs no special case.
  template <size_t N>
  static IntegerText of_signed(const WideInt<N>& value, unsigned format) {
    IntegerText text = of_unsigned(value.magnitude(), format);
    if (value.negative()) text.characters_[--text.start_] = '-';
    return text;
  }

  // The view includes the zero byte at the end of the buffer, so its size is one more than the
  // number of characters.
  std::string_view with_terminator() const {
    return {characters_ + start_, sizeof characters_ - start_};
  }
  void write(char* out) const { copy_bytes(out, byte_span(with_terminator())); }

 private:
  // Takes off as many digits at a time as one word holds.
  template <unsigned kBase, size_t kChunkDigits, size_t N>
  void put_digits(WideInt<N> value, std::string_view symbols) {
    uint64_t chunk_base = 1;
    for (size_t i = 0; i < kChunkDigits; ++i) chunk_base *= kBase;
    // Each round divides the value by the chunk base in place and writes the remainder's digits
    // from right to left. Whether more follows must be known before writing, since it decides on
    // the padding.
    for (bool more = true; more;) {
      uint64_t chunk = divide_by_word(value, chunk_base);
      more = value != WideInt<N>(0);
      // A chunk with others above it is padded to full width, while the topmost one stops at its
      // last nonzero digit. So 10^19 + 5 yields eighteen zeros and a 5, then a 1. The minimum of
      // one digit makes the value zero print as 0.
      for (size_t i = 0; chunk != 0 || i < (more ? kChunkDigits : 1); ++i, chunk /= kBase) {
        characters_[--start_] = symbols[chunk % kBase];
      }
    }
  }

  // Filled from the end without bounds checks, so it must hold the longest text: 192 bits in octal
  // take 64 digits, plus a sign and the terminator.
  char characters_[SLS24_TEXT_SIZE] = {};
  // Starts at the last byte, which is never written and so stays the terminating zero.
  size_t start_ = sizeof characters_ - 1;
};

// Base 0 is accepted and means that the prefix of the text decides.
constexpr bool is_base(unsigned base) { return base != 1 && base <= 16; }

const char* skip_spaces(const char* text) {
  while (ascii::is_space(*text)) ++text;
  return text;
}

// The digits of a text, after its white space, plus sign and prefix, and their base.
struct Digits {
  // With base 0, 0x1F is read as hexadecimal and 017 as octal. A base given explicitly leaves any
  // prefix in the text.
  Digits(const char* whole, unsigned given_base) : text(skip_spaces(whole)), base(given_base) {
    if (*text == '+') ++text;
    if (base != 0) return;
    // The leading 0 of an octal text is not skipped, so a lone 0 still counts as a digit and not
    // as an empty text.
    base = text[0] == '0' ? 8 : 10;
    if (text[0] == '0' && ascii::to_lower(text[1]) == 'x') {
      base = 16;
      text += 2;
    }
  }

  const char* text;
  unsigned base;
};

// Multiplies and adds in place; false if the unsigned value overflows.
template <size_t N>
bool append_digit(WideInt<N>& value, unsigned base, uint64_t digit) {
  // The digit doubles as the carry from word to word. The product of a word and the base plus the
  // carry fits in 128 bits, and a carry left after the top word means overflow.
  for (uint64_t& word : value.words) {
    const auto sum = typename WideInt<N>::DoubleWord{word} * base + digit;
    word = static_cast<uint64_t>(sum);
    digit = static_cast<uint64_t>(sum >> 64);
  }
  return digit == 0;
}

// The error stays 1 until the whole text has been read. A bad character returns what came before
// it, so 12 followed by a bad character gives 12 and an error. Overflow gives all bits set, the
// unsigned maximum.
template <size_t N>
WideInt<N> read_unsigned(const char* text, unsigned base, ub4& error) {
  WideInt<N> value(0);
  error = 1;
  if (!is_base(base)) return value;
  const Digits digits(text, base);
  for (const char* next = digits.text; *next != '\0'; ++next) {
    const auto digit = static_cast<unsigned>(ascii::hex_value(*next));
    if (digit >= digits.base) return value;
    if (!append_digit(value, digits.base, digit)) return WideInt<N>(-1);
  }
  // A text without any digits, such as an empty one or a bare prefix, yields 0 but remains an
  // error.
  error = *digits.text == '\0';
  return value;
}

template <size_t N>
WideInt<N> read_signed(const char* text, unsigned base, ub4& error) {
  text = skip_spaces(text);
  const bool negative = *text == '-';
  const WideInt<N> magnitude = read_unsigned<N>(text + (negative ? 1 : 0), base, error);
  // A magnitude with a clear top bit fits either sign, and the error from read_unsigned stands.
  if (!magnitude.negative()) return negative ? -magnitude : magnitude;
  // A magnitude of exactly 2^(bits - 1) is valid after a minus sign, so it adds no error. Anything
  // else here is out of range and is clamped to the nearest limit.
  if (!negative || magnitude != WideInt<N>::min()) error = 1;
  return negative ? WideInt<N>::min() : WideInt<N>::max();
}

// The format is one character in the handle's character set. In AL16UTF16 it takes two bytes, high
// byte first, so its letter is in the second.
unsigned format_of(const lxhnd* handle, const void* format) {
  return static_cast<const ub1*>(format)[locale::has_al16utf16_texts(handle) ? 1 : 0];
}

// The built-in sets get ASCII, like all others but AL16UTF16.
void write_for(const lxhnd* handle, const IntegerText& text, void* out) {
  if (!locale::has_al16utf16_texts(handle)) return text.write(static_cast<char*>(out));
  auto* unit = static_cast<ub1*>(out);
  // The terminator is part of the view, so it too is written as a full unit.
  for (const char character : text.with_terminator()) {
    store_big<lxuchar>(unit, character);
    unit += sizeof(lxuchar);
  }
}

ub4 write_units(const IntegerText& text, lxuchar* out, ub4* length) {
  const std::string_view characters = text.with_terminator();
  *std::copy(characters.begin(), characters.end(), out) = 0;
  return *length = static_cast<ub4>(characters.size());
}

// Returns the length without the terminator, or 0 if the conversion fails, is incomplete or leaves
// no room for two zero bytes. An empty text gives 0 as well.
size_t convert_terminated(const lxdcs* from, ByteSpan text, const lxdcs* to, MutableByteSpan out,
                          lxglo* glo) {
  constexpr size_t kTerminator = 2;
  if (out.size() < kTerminator) return 0;
  const auto result = text::convert_text(from, text, to, out, *glo);
  const bool fits =
      result && result->complete && text::terminate_if_room(out, result->length, kTerminator);
  return fits ? result->length : 0;
}

// `read` is strtoll or strtoull.
template <typename Integer>
Integer read_for(const lxhnd* handle, const void* text, unsigned base, lxglo* glo,
                 Integer (*read)(const char*, char**, int)) {
  // Room for 64 binary digits, a sign and the two terminator bytes, 67 in all. A converted text
  // that does not fit is read as 0.
  char narrow[72];
  if (locale::has_al16utf16_texts(handle)) {
    if (convert_terminated(locale::charset_of(*handle, *glo), byte_span(text, lxsulen(text)),
                           lxhci2h(LX_CHARSET_UTF8, glo), mutable_byte_span(narrow, sizeof narrow),
                           glo) == 0) {
      return 0;
    }
    text = narrow;
  }
  // The C functions would take bases up to 36, so the base is checked here first. Base 0 is passed
  // on, and they detect the prefix themselves.
  return is_base(base) ? read(static_cast<const char*>(text), nullptr, static_cast<int>(base)) : 0;
}

template <typename Integer>
Integer read_units(const lxuctx* context, const lxuchar* text, unsigned base,
                   Integer (*read)(const char*, char**, int)) {
  if (context == nullptr || !is_base(base)) return 0;
  text::Utf8Text<78> narrow;
  narrow.assign({text, lxuStrLen(context, text)});  // a longer text is read as far as it fits
  return read(narrow.chars(), nullptr, static_cast<int>(base));
}

}  // namespace
}  // namespace tessel::wide_int

using namespace tessel;
using namespace tessel::wide_int;

void Sls16ToText(const Sls16* value, char format, char* out) {
  IntegerText::of_signed(value_of(value), format).write(out);
}
void Slu16ToText(const Slu16* value, char format, char* out) {
  IntegerText::of_unsigned(value_of(value), format).write(out);
}
void Sls24ToText(const Sls24* value, char format, char* out) {
  IntegerText::of_signed(value_of(value), format).write(out);
}
void Slu24ToText(const Slu24* value, char format, char* out) {
  IntegerText::of_unsigned(value_of(value), format).write(out);
}

// A value is stored even when the error is set: the part read so far, or the nearest limit after
// an overflow.
Sls16* Sls16FrTextErr(Sls16* result, const char* text, ub1 base, ub4* error) {
  return put(result, read_signed<2>(text, base, *error));
}
Slu16* Slu16FrTextErr(Slu16* result, const char* text, ub1 base, ub4* error) {
  return put(result, read_unsigned<2>(text, base, *error));
}
Sls24* Sls24FrTextErr(Sls24* result, const char* text, ub1 base, ub4* error) {
  return put(result, read_signed<3>(text, base, *error));
}
Slu24* Slu24FrTextErr(Slu24* result, const char* text, ub1 base, ub4* error) {
  return put(result, read_unsigned<3>(text, base, *error));
}

// Reports an error for a bad base or a value out of range. Reading stops quietly at the first
// character that is no digit.
sb8 Sls8FrTextErr(const char* text, ub1 base, ub4* error) {
  *error = !is_base(base);
  if (*error != 0) return 0;
  text = skip_spaces(text);
  const bool negative = *text == '-';
  // The negative side reaches one further, to 2^63. On overflow strtoull returns 2^64 - 1, which
  // exceeds both limits and is therefore reported as well.
  const ub8 limit = ub8{INT64_MAX} + (negative ? 1 : 0);
  const ub8 written = std::strtoull(text + (negative ? 1 : 0), nullptr, base);
  *error = written > limit;
  const ub8 magnitude = std::min(written, limit);
  // Negating in unsigned arithmetic keeps the lowest value defined: 0 - 2^63 wraps to 2^63, which
  // converts to INT64_MIN.
  return static_cast<sb8>(negative ? 0 - magnitude : magnitude);
}

// Reads into 128 bits, so that a value just past 64 bits is seen and not cut: 2^64 gives
// UINT64_MAX and an error.
ub8 Slu8FrTextErr(const char* text, ub1 base, ub4* error) {
  const Int128 value = read_unsigned<2>(text, base, *error);
  // Unlike in the wider readers, a text without digits is a plain 0 here. A bad base keeps its
  // error.
  if (is_base(base) && *Digits(text, base).text == '\0') *error = 0;
  if (value.fits<ub8>()) return static_cast<ub8>(value);
  *error = 1;
  return UINT64_MAX;
}

// Widening to 128 bits lets all 64-bit values share the same formatting code, and the unsigned
// ones above INT64_MAX stay positive.
void Sls8ToTextl(const lxhnd* handle, lxglo*, sb8 value, const void* format, void* out) {
  write_for(handle, IntegerText::of_signed(Int128(value), format_of(handle, format)), out);
}
void Slu8ToTextl(const lxhnd* handle, lxglo*, ub8 value, const void* format, void* out) {
  write_for(handle, IntegerText::of_unsigned(Int128(value), format_of(handle, format)), out);
}
// No error is reported: strtoll clamps a value out of range, and unreadable text gives 0.
sb8 Sls8FrTextl(const lxhnd* handle, const void* text, ub1 base, lxglo* glo) {
  return read_for(handle, text, base, glo, std::strtoll);
}
ub8 Slu8FrTextl(const lxhnd* handle, const void* text, ub1 base, lxglo* glo) {
  return read_for(handle, text, base, glo, std::strtoull);
}

ub4 Sls8ToTextu(const lxuctx*, sb8 value, const lxuchar* format, lxuchar* out, ub4* length) {
  return write_units(IntegerText::of_signed(Int128(value), format[0]), out, length);
}
ub4 Slu8ToTextu(const lxuctx*, ub8 value, const lxuchar* format, lxuchar* out, ub4* length) {
  return write_units(IntegerText::of_unsigned(Int128(value), format[0]), out, length);
}
sb8 Sls8FrTextu(const lxuctx* context, const lxuchar* text, ub1 base) {
  return read_units(context, text, base, std::strtoll);
}
ub8 Slu8FrTextu(const lxuctx* context, const lxuchar* text, ub1 base) {
  return read_units(context, text, base, std::strtoull);
}

// The output size must include two bytes for the terminator, though the returned length leaves
// them out.
size_t Sls8UtfConv(const lxhnd* from, const void* text, size_t length, const lxhnd* to, void* out,
                   size_t size) {
  lxglo* glo = lxGetGloPtr(from, nullptr);
  return convert_terminated(locale::charset_of(*from, *glo), byte_span(text, length),
                            locale::charset_of(*to, *glo), mutable_byte_span(out, size), glo);
}
