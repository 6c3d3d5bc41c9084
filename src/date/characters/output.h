// The caller's buffer for a text that is produced in a set of bytes. For a UTF-16 caller that set
// is UTF8, and each piece is converted as it arrives, so no work buffer limits the length.
#pragma once

#include "base/decimal.h"
#include "date/characters/alphabet.h"
#include "text/writer.h"

namespace tessel::date {

enum class OutputForm {
  kBytes,        // the alphabet's own set
  kUtf16,        // big-endian, for a UTF-16 handle
  kMachineUnits  // for the ...u entry points
};

class TextOutput {
 public:
  // `buffer` is measured in bytes, whatever the form.
  TextOutput(const Alphabet& alphabet, MutableByteSpan buffer, OutputForm form)
      : alphabet_(alphabet),
        writer_(buffer.data(), buffer.size(), alphabet.charset().shift_bytes()),
        form_(form),
        is_plain_(form == OutputForm::kBytes && buffer.data() != nullptr &&
                  !alphabet.charset().is_shift_sensitive()),
        stores_units_(form != OutputForm::kBytes && buffer.data() != nullptr) {
    writer_.keep_room_to_close();
  }

  const Alphabet& alphabet() const { return alphabet_; }
  OutputForm form() const { return form_; }
  size_t size() const { return writer_.size(); }
  // Whether anything has been left out for want of room.
  bool overflowed() const { return overflowed_; }

  // These write as many whole characters as fit, and return whether that was all. A text is in the
  // alphabet's set and starts in single-byte mode; basic characters are given in ASCII.
  bool append(ByteSpan text) {
    if (!is_plain_ || text.size() > writer_.room()) return append_characters(text);
    if (text.size() != 1) return writer_.append(text);
    *writer_.position() = text[0];
    writer_.advance(1);
    return true;
  }
  // The last `count` (at most 10) digits of `value`.
  bool append_digits(uint32_t value, size_t count) {
    if (!is_plain_ || count > writer_.room()) return append_digit_characters(value, count);
    uint8_t* const place = writer_.position();
    const uint8_t zero = alphabet_.native('0');
    writer_.advance(count);
    // With the usual width as a constant, the compiler unrolls the loop.
    count == 2 ? store_decimal(place, value, 2, zero) : store_decimal(place, value, count, zero);
    return true;
  }
  bool append_basic(std::string_view characters);
  bool repeat_basic(char character, size_t count);

  // How many basic characters would still fit.
  size_t room_for_basic() const;

  // Closes the shift state, which always has room, and returns the length.
  size_t close() {
    writer_.close();
    return writer_.size();
  }
  // Writes a terminator after the closed text, if it fits, without counting it.
  void terminate() const;

 private:
  size_t append_units(ByteSpan text);
  bool append_characters(ByteSpan text);
  bool append_digit_characters(uint32_t value, size_t count);
  bool put(ByteSpan character);

  const Alphabet& alphabet_;
  text::TextWriter writer_;
  OutputForm form_;
  bool is_plain_;      // bytes are written as they come
  bool stores_units_;  // UTF-16, and not only to be measured
  bool overflowed_ = false;
};

}  // namespace tessel::date
