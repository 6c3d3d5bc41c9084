// Reading and writing the texts that are the same in every language: literals, intervals and zones.
// They are made of basic characters, which the code names in ASCII whatever the handle's set is.
//
//   return read_fixed_text(handle, glo, text, [&](FixedReader& reader) {
//     const int sign = reader.take_sign();
//     const Digits hours = reader.digits();
//     ...
//   });
#pragma once

#include "base/byte_writer.h"
#include "base/decimal.h"
#include "date/characters/alphabet.h"
#include "datetime/text/twin.h"

namespace tessel::datetime {

// Stands for any character that is not a basic one. No zone's name holds it.
inline constexpr char kOtherCharacter = 0x7F;

inline char ascii_of(const date::Alphabet& alphabet, uint8_t byte) {
  const char character = alphabet.to_ascii(byte);
  return character != 0 || byte == 0 ? character : kOtherCharacter;
}

struct Digits {
  uint32_t value;  // stays at UINT32_MAX once it has reached that
  size_t count;    // 0: there was no digit

  // Leading zeros count, unless there is nothing else.
  bool is_too_long() const { return count > LDI_MAX_PRECISION && value != 0; }
  // As the digits after a decimal point.
  uint32_t nanoseconds() const { return value * fraction_unit(static_cast<unsigned>(count)); }
};

class FixedReader {
 public:
  // The text is ASCII unless an alphabet is given.
  explicit FixedReader(ByteSpan text, const date::Alphabet* ebcdic = nullptr)
      : rest_(text), ebcdic_(ebcdic) {}

  bool at_end() const { return rest_.empty(); }
  // 0 at the end.
  char peek() const {
    if (at_end()) return 0;
    return ebcdic_ == nullptr ? static_cast<char>(rest_[0]) : ascii_of(*ebcdic_, rest_[0]);
  }
  bool at_digit() const { return ascii::is_digit(peek()); }
  bool at_sign() const { return peek() == '-' || peek() == '+'; }
  ByteSpan rest() const { return rest_; }

  void advance(size_t bytes = 1) { rest_ = rest_.subspan(bytes); }
  // Passes `expected` if it comes next.
  bool take(char expected) {
    if (at_end() || peek() != expected) return false;
    advance();
    return true;
  }
  // -1 after a minus sign; else 1, with or without a plus sign.
  int take_sign() {
    if (take('-')) return -1;
    take('+');
    return 1;
  }
  void skip_blanks() {
    while (peek() == ' ') advance();
  }
  // The same as take(), with any blanks before and after.
  bool take_separator(char expected) {
    skip_blanks();
    if (!take(expected)) return false;
    skip_blanks();
    return true;
  }
  bool only_blanks_remain() {
    skip_blanks();
    return at_end();
  }

  Digits digits(size_t most = SIZE_MAX) {
    const uint8_t zero = ebcdic_ == nullptr ? '0' : date::to_ebcdic('0');
    const DigitRun run = leading_digits(text::prefix(rest_, most), zero);
    advance(run.count);
    return {static_cast<uint32_t>(std::min<uint64_t>(run.value, UINT32_MAX)), run.count};
  }

  // Copies what precedes the next blank, up to `most` bytes, and a terminator.
  void word(char* target, size_t most) {
    const ByteSpan text = text::prefix(rest_, most);
    const uint8_t blank = ebcdic_ == nullptr ? ' ' : date::to_ebcdic(' ');
    const size_t length = std::min(as_text(text).find(static_cast<char>(blank)), text.size());
    copy_bytes(target, text.first(length));
    for (size_t at = 0; ebcdic_ != nullptr && at < length; ++at)
      target[at] = ascii_of(*ebcdic_, text[at]);
    target[length] = 0;
    advance(length);
  }

 private:
  ByteSpan rest_;
  const date::Alphabet* ebcdic_;
};

// Calls `read(reader)` on a text in the handle's set.
template <typename Read>
Status read_fixed_text(const lxhnd& handle, lxglo& glo, ByteSpan text, Read read) {
  TextArea area;
  if (const Status status = narrow_text(handle, glo, text, area)) return status;
  const date::Alphabet alphabet(handle, glo);
  FixedReader reader(text, alphabet.is_ebcdic() ? &alphabet : nullptr);
  return read(reader);
}

// Builds a text in ASCII, and hands it over whole or not at all.
class FixedWriter : public ByteWriter {
 public:
  FixedWriter() : ByteWriter(area_, sizeof area_) {}
  FixedWriter(const FixedWriter&) = delete;
  FixedWriter& operator=(const FixedWriter&) = delete;

  // The last `count` (1 to 9) digits of the magnitude.
  void append_digits(int64_t value, unsigned count) {
    append_decimal(std::abs(value) % power_of_ten(count), count);
  }
  // A point and the fraction, cut to `precision` digits; nothing for a precision of 0.
  void append_fraction(int64_t nanoseconds, unsigned precision);
  // "+05:30".
  void append_offset(int hours, int minutes);

  // Writes the text in the handle's set, and a terminator.
  Status deliver(const lxhnd& handle, lxglo& glo, MutableByteSpan target, ub4& length) const;

 private:
  uint8_t area_[kTextAreaSize];
};

}  // namespace tessel::datetime
