#include "text/numeral/roman.h"

#include <tesselcore/text_numeral.h>

#include "base/roman.h"
#include "text/outcome.h"
#include "text/reader.h"

namespace tessel::text {
namespace {

constexpr int kMonths = 12;

// The values of the numeral characters and of the letters.
constexpr uint32_t kNumeralsInRow = 16;
constexpr int kRowValues[kNumeralsInRow] = {1, 2,  3,  4,  5,  6,   7,   8,
                                            9, 10, 11, 12, 50, 100, 500, 1000};
constexpr int kOldValues[] = {1000, 5000, 10000};
constexpr std::string_view kLetters = "ivxlcdm";
constexpr int kLetterValues[] = {1, 5, 10, 50, 100, 500, 1000};

// One character of a numeral being read.
struct Symbol {
  enum Script { kLetter, kCapital, kSmall, kOld };

  int value = 0;  // 0: no part of a numeral
  Script script = kLetter;
};

Symbol symbol_of(const Charset& charset, ByteSpan character) {
  if (character.empty()) return {};
  const uint32_t value = charset.to_unicode(character);
  if (value < 0x80) {
    const size_t letter = kLetters.find(ascii::to_lower(static_cast<char>(value)));
    return {letter == std::string_view::npos ? 0 : kLetterValues[letter]};
  }
  if (!charset.is_unicode()) return {};
  if (value - roman::kCapitalOne < 2 * kNumeralsInRow) {
    return {kRowValues[value % kNumeralsInRow],
            value < roman::kSmallOne ? Symbol::kCapital : Symbol::kSmall};
  }
  if (value - roman::kOldThousand >= std::size(kOldValues)) return {};
  return {kOldValues[value - roman::kOldThousand], Symbol::kOld};
}

// The symbols that are read as one decimal digit, such as "viii" or "cm".
class DigitReader {
 public:
  DigitReader(const Charset& charset, AnyReader& reader) : charset_(charset), reader_(reader) {}

  // The digit's value at its position, or 0. It is made of at most `most_alike` equal symbols.
  int read(int most_alike) {
    const Symbol first = symbol_of(charset_, reader_.peek());
    if (first.value == 0) return 0;
    reader_.next();
    script_ = first.script;
    const int value = first.value;
    if (script_ == Symbol::kOld && value == 1000) return value;
    if (value == 5 || value == 50 || value == 500 || value == 5000)
      return value + repeats(value / 5, 3);
    if (value != 1 && value != 10 && value != 100 && value % 1000 != 0) return value;
    if (const int more = repeats(value, most_alike - 1); more != 0) return value + more;
    if (take(5 * value)) return 4 * value;
    return take(10 * value) ? 9 * value : value;
  }

 private:
  int repeats(int value, int most) {
    int count = 0;
    while (count < most && take(value)) ++count;
    return count * value;
  }

  // Scripts do not mix within a digit, except that 5000 and 10000 have only the old form.
  bool take(int value) {
    const Symbol next = symbol_of(charset_, reader_.peek());
    if (next.value != value) return false;
    if (value <= 1000) {
      if (script_ == Symbol::kOld) script_ = next.script;
      if (next.script != script_) return false;
    }
    reader_.next();
    return true;
  }

  const Charset& charset_;
  AnyReader& reader_;
  Symbol::Script script_ = Symbol::kLetter;
};

// A month is one digit, or "x" and a second. Of "xiii" only twelve is taken.
int64_t read_month(const Charset& charset, AnyReader& reader, lxglo& glo) {
  DigitReader digits(charset, reader);
  int month = digits.read(3);
  if (month == 0) return locale::fail(glo, LX_NUMERAL_STATUS_NO_MONTH);
  if (month == 10) {
    const bool three_ones = symbol_of(charset, reader.peek()).value == 1;
    month += digits.read(three_ones ? 2 : 3);
    if (month == kMonths + 1) month = kMonths;
  }
  note_bytes_read(glo, reader.offset());
  return month;
}

}  // namespace

size_t write_roman(const Charset& charset, int64_t value, bool as_numeral_characters,
                   TextWriter& writer, lxglo& glo) {
  if (value < 1 || value > roman::kLargest)
    return locale::fail(glo, LX_NUMERAL_STATUS_OUT_OF_RANGE);
  // The ISO 2022 sets have no tables to find a letter in.
  if (charset.from_unicode('i').empty()) return locale::fail(glo, LX_STATUS_BAD_CHARSET);
  locale::clear_warning(glo);
  size_t count = 0;
  bool fitted = true;
  const auto put = [&](uint32_t unicode) {
    fitted = fitted && writer.put(charset.from_unicode(unicode, LX_REPLACE_SINGLE_BYTE, glo));
    ++count;
  };

  // With numeral characters, the units are one character, and so are all of 11 and 12.
  int64_t single = 0;
  if (as_numeral_characters) single = value == 11 || value == 12 ? value : value % 10;
  roman::spell(value, as_numeral_characters ? roman::kSmallNumerals : roman::kSmallLetters, single,
               put);
  return fitted ? count : locale::fail(glo, LX_STATUS_OUTPUT_TOO_SMALL);
}

int64_t read_roman(const Charset& charset, ByteSpan text, bool as_month, lxglo& glo) {
  AnyReader reader(charset.encoding(), text, Ending::kNul);
  if (as_month) return read_month(charset, reader, glo);
  DigitReader digits(charset, reader);
  const bool nul_ended = ending_of(text) == Ending::kNul;
  int64_t total = 0;
  do {
    const int value = digits.read(3);
    if (value == 0) return locale::fail(glo, LX_NUMERAL_STATUS_NO_DIGIT);
    total += value;
  } while (!reader.at_end() && !(nul_ended && reader.at_nul()));
  note_bytes_read(glo, reader.offset());
  return total;
}

}  // namespace tessel::text
