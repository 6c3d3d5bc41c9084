// Digits to integers.
#include <tesselcore/text_numeral.h>

#include "base/digit_groups.h"
#include "locale/format/unicode_database.h"
#include "text/cursor.h"
#include "text/numeral/digits.h"
#include "text/numeral/roman.h"
#include "text/outcome.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// Turns the text of a number, in decimal or hexadecimal digits or as a Roman numeral, into an
// integer. The exported functions differ in result width and in whether they take a plain buffer
// or a cursor, and all of them end in read_integer, which picks the notation from the flags.
// Digits go through read_digits, which pulls characters from a NumberScanner and checks the range
// as it goes. The count of bytes read travels in the lxglo rather than in the return value, and
// read_at_cursor fetches it from there to move the cursor.
enum class ResultType { kInt, kLong };

// The first range flag that matches wins, in the order of the tests, and without one the signed
// range of the result type applies. The limit is on the magnitude before the sign is applied, so
// it is the same for both signs.
uint64_t largest_magnitude(ub4 flags, ResultType type) {
  const bool is_long = type == ResultType::kLong;
  const uint64_t full_signed = is_long ? INT64_MAX : INT32_MAX;
  if ((flags & LX_NUMERAL_RANGE_UB4) != 0) return UINT32_MAX;
  if ((flags & LX_NUMERAL_RANGE_FULL_UNSIGNED) != 0) return is_long ? UINT64_MAX : UINT32_MAX;
  if ((flags & LX_NUMERAL_RANGE_SB4) != 0) return INT32_MAX;
  if ((flags & LX_NUMERAL_RANGE_FULL_SIGNED) != 0) return full_signed;
  if ((flags & LX_NUMERAL_RANGE_SWORD) != 0) return INT32_MAX;
  return (flags & LX_NUMERAL_RANGE_UWORD) != 0 ? UINT32_MAX : full_signed;
}

// Hands out the characters of a number as bytes or, in 16-bit text, as Unicode values.
class NumberScanner {
 public:
  NumberScanner(const Charset& charset, ByteSpan text)
      : charset_(charset), digits_(charset), reader_(charset.encoding(), text, Ending::kNul) {
    // Loads the first character, so that code_ and width_ describe the character at the reader's
    // position from the start. Each later move has to go through advance() to keep that true.
    look();
  }

  const Digits& digits() const { return digits_; }
  size_t offset() const { return reader_.offset(); }

  void advance() {
    reader_.advance(width_);
    look();
  }
  bool take(uint32_t code) {
    if (code_ != code) return false;
    advance();
    return true;
  }

  // Takes a separator that can only be a group separator, as in "1,234", "12,34,567" and "12,". In
  // "2,5" it may have been meant as the decimal character, and in "1250,500" too: `group` digits
  // come before it.
  bool take_group_separator(uint16_t separator, uint64_t base, size_t group) {
    constexpr int kMostPairs = 10;  // of any number in range
    if (!at_separator(separator)) return false;
    // The look-ahead runs on a copy, so this scanner stays on the separator unless the answer is
    // yes. In "12,34,567" the first comma is followed by two digits, which decides nothing yet;
    // the second is followed by three, so the first separates. In "12,34" no second comma comes
    // and the answer is no.
    NumberScanner ahead = *this;
    for (int pairs = 0; pairs <= kMostPairs && ahead.at_separator(separator); ++pairs) {
      ahead.advance();
      int digits = 0;
      // Counts up to four digits, one more than a group has, so that "1,2345" is told from
      // "1,234".
      for (; digits <= 3 && ahead.digit() < base; ++digits) ahead.advance();
      if (digits == 2) continue;
      // With no digits and no pairs before them, the separator ends the number, as in "12,". After
      // a pair, as in "12,34,", that does not count.
      const bool separates = digits == 3 ? is_first_digit_group(group) : digits + pairs == 0;
      if (separates) advance();
      return separates;
    }
    return false;
  }

  // Digits::kNone or more for no digit. In 16-bit text those of every script count.
  uint64_t digit() const {
    if (code_ < 0x80 || !charset_.in_units()) return digits_.value_of(code_);
    const auto* digit = locale::UnicodeDatabase(charset_.tables().object()).digit_value(code_);
    return digit != nullptr ? digit->value : Digits::kNone;
  }

 private:
  // Stands for the end of the text and for a multi-byte character of a byte set. No byte and no
  // 16-bit separator equals it, so take() and the first test of at_separator() fail on it.
  static constexpr uint32_t kOther = UINT32_MAX;

  bool at_separator(uint16_t separator) const {
    if (code_ == separator) return true;
    const bool has_other_forms =
        separator == digits_.native(' ') || separator == digits_.native('\'');
    // The width test keeps an empty character at the end of the text from being converted, and a
    // digit is never taken for a separator.
    if (!has_other_forms || width_ == 0 || digit() != Digits::kNone) return false;
    return separator == digits_.native(plain_separator(charset_.to_unicode(reader_.peek())));
  }

  void look() {
    const ByteSpan character = reader_.peek();
    width_ = character.size();
    code_ = width_ == 1 ? character[0] : kOther;
    if (width_ > 1 && charset_.in_units()) code_ = charset_.to_unicode(character);
  }

  const Charset& charset_;
  Digits digits_;
  AnyReader reader_;
  size_t width_ = 0;
  uint32_t code_ = kOther;
};

int64_t read_digits(const Charset& charset, const lxhnd& handle, ByteSpan text, ub4 flags,
                    uint64_t largest, lxglo& glo) {
  if (text.size() < charset.nul_width()) return 0;
  const bool decimal = (flags & LX_NUMERAL_DECIMAL) != 0;
  const uint64_t base = decimal ? 10 : 16;
  const bool grouped = (flags & LX_NUMERAL_GROUPED) != 0;
  const uint16_t separator = numeric_character(handle, 1);
  NumberScanner scanner(charset, text);
  // Only decimal numbers have a sign, and only one: in "-+5" the plus is left standing and the
  // read fails for want of a digit.
  const bool negative = decimal && scanner.take(scanner.digits().minus());
  if (decimal && !negative) scanner.take(scanner.digits().plus());
  if (scanner.digit() >= base) return locale::fail(glo, LX_NUMERAL_STATUS_NO_DIGIT);

  uint64_t magnitude = 0;
  // The digits since the last separator. Before the first, a zero may pad the number: "0001,234".
  size_t group = scanner.digit() == 0 ? 0 : 1;
  for (uint64_t digit; (digit = scanner.digit()) < base;) {
    // The overflow tests guard the 64-bit arithmetic itself, the last one the requested range. The
    // scanner has not yet moved past the digit, so with a limit of 4294967295 the single-byte text
    // "4294967296" notes 9 bytes.
    if (__builtin_mul_overflow(magnitude, base, &magnitude) ||
        __builtin_add_overflow(magnitude, digit, &magnitude) || magnitude > largest) {
      note_bytes_read(glo, scanner.offset());
      return locale::fail(glo, LX_NUMERAL_STATUS_OUT_OF_RANGE);
    }
    scanner.advance();
    // Runs after a digit has been passed, when `group` already counts that digit. In "1,234" it is
    // 1 at the comma, and the reset followed by the increment makes it 1 again for the "2".
    if (grouped && scanner.take_group_separator(separator, base, group)) group = 0;
    ++group;
  }
  note_bytes_read(glo, scanner.offset());
  // Negating as unsigned wraps instead of overflowing. A magnitude above INT64_MAX comes back as a
  // negative number with the same bits.
  return static_cast<int64_t>(negative ? 0 - magnitude : magnitude);
}

int64_t read_integer(ByteSpan text, ub4 flags, ResultType type, const lxhnd& handle, lxglo& glo) {
  const Charset charset(handle, glo);
  give_up(glo, LX_STATUS_OK);
  // Digits take precedence over Roman numerals if both are asked for, and decimal over
  // hexadecimal. The range flags and the result type bound digits only.
  if ((flags & (LX_NUMERAL_DECIMAL | LX_NUMERAL_HEX)) != 0) {
    return read_digits(charset, handle, text, flags, largest_magnitude(flags, type), glo);
  }
  if ((flags & LX_NUMERAL_ROMAN) == 0) return 0;
  return read_roman(charset, text, (flags & LX_NUMERAL_MONTH) != 0, glo);
}

int64_t read_at_cursor(lxmcur& in, size_t length, ub4 flags, ResultType type, lxglo& glo) {
  // Set first, so that the early return for a cursor in the shifted state reports nothing read.
  note_bytes_read(glo, 0);
  if (in.shift_sensitive != 0 && in.shifted != 0) return 0;
  const int64_t value = read_integer(rest_of(in, length), flags, type, *in.handle, glo);
  const size_t read = results(glo).lxlocbrd;
  in.position += read;
  // With nothing read, position[-1] would be a byte from before this number, so the shift state is
  // left as it was.
  if (in.shift_sensitive != 0 && read != 0) {
    // The shift bytes after the number may lie within `length`, beyond it, or both.
    in.shifted = in.position[-1] == in.handle->shift_out;
    note_bytes_read(glo, read + lxmskps(&in, &glo));
  }
  return value;
}

}  // namespace

sb8 lxsCnvNumStrToLong(const void* text, size_t length, ub4 flags, const lxhnd* handle,
                       lxglo* glo) {
  return read_integer(input_span(text, length), flags, ResultType::kLong, *handle, *glo);
}

sb4 lxsCnvNumStrToInt(const void* text, size_t length, ub4 flags, const lxhnd* handle, lxglo* glo) {
  // For digits the limit is at most UINT32_MAX here, so an unsigned result keeps its 32 bits:
  // 4294967295 is returned as -1.
  return static_cast<sb4>(
      read_integer(input_span(text, length), flags, ResultType::kInt, *handle, *glo));
}

sb8 lxoCnvNumStrToLong(lxmcur* in, size_t length, ub4 flags, lxglo* glo) {
  return read_at_cursor(*in, length, flags, ResultType::kLong, *glo);
}

sb4 lxoCnvNumStrToInt(lxmcur* in, size_t length, ub4 flags, lxglo* glo) {
  return static_cast<sb4>(read_at_cursor(*in, length, flags, ResultType::kInt, *glo));
}
