// The scan engine: one algorithm over two sources, a stream and a text. It never looks more than
// one character ahead, since a stream can take back no more.
#include <tesselcore/scan.h>

#include <algorithm>
#include <bitset>
#include <cctype>
#include <clocale>
#include <cstdlib>
#include <cstring>
#include <optional>

#include "base/ascii.h"
#include "base/decimal.h"
#include "platform/system/descriptor.h"

namespace tessel::util {
namespace {

constexpr uint32_t kLongestNumber = 512;
constexpr uint32_t kDefaultTextWidth = 65535;

struct StreamSource {
  FILE* stream;
  int get() { return platform::read_stream_byte(stream); }
  void unget(int c) { std::ungetc(c, stream); }
};

struct TextSource {
  const char* next;
  int get() { return *next == '\0' ? EOF : static_cast<unsigned char>(*next++); }
  void unget(int) { --next; }
};

struct Conversion {
  bool stores = true;
  std::optional<uint32_t> width;
  char size = '\0';
  char letter = '\0';
};

// Reads what follows a "%", and stops at the end of the format.
Conversion parse_conversion(const char*& format) {
  Conversion conversion;
  conversion.stores = *format != '*';
  if (!conversion.stores) ++format;
  if (ascii::is_digit(*format)) {
    const DigitRun width = leading_digits(format);
    conversion.width = std::min<uint64_t>(width.value, UINT32_MAX);
    format += width.count;
  }
  if (*format == 'L' || *format == 'h' || *format == 'l') conversion.size = *format++;
  conversion.letter = *format;
  if (*format != '\0') ++format;
  return conversion;
}

using ScanSet = std::bitset<256>;

// Reads what follows a "["; nothing when the format ends before the "]".
std::optional<ScanSet> parse_set(const char*& format) {
  const bool negated = *format == '^';
  if (negated) ++format;
  const auto* first = reinterpret_cast<const unsigned char*>(format);
  const unsigned char* at = first;
  ScanSet members;
  for (; *at != ']' || at == first; ++at) {
    if (*at == '\0') return std::nullopt;
    const bool is_range = *at == '-' && at != first && at[1] != ']' && at[1] >= at[-1];
    if (is_range) {
      for (unsigned c = at[-1]; c <= at[1]; ++c) members[c] = true;
      ++at;
    } else {
      members[*at] = true;
    }
  }
  format += at + 1 - first;
  return negated ? ~members : members;
}

// The radix of an integer conversion (0: by its prefix); nothing for any other letter.
std::optional<int> radix_of(char letter) {
  switch (letter) {
    case 'i': return 0;
    case 'b': return 2;
    case 'o': return 8;
    case 'd':
    case 'u': return 10;
    case 'p':
    case 'x':
    case 'X': return 16;
    default: return std::nullopt;
  }
}

void store_integer(void* target, char size, uint64_t value) {
  switch (size) {
    case 'l': *static_cast<uint64_t*>(target) = value; break;
    case 'h': *static_cast<uint16_t*>(target) = value; break;
    default: *static_cast<uint32_t*>(target) = value;
  }
}

// A number has a period, whatever the decimal point of the host's locale.
double to_double(const char* number) {
  const locale_t c_locale = newlocale(LC_ALL_MASK, "C", nullptr);  // it exists already
  const double value = strtod_l(number, nullptr, c_locale);
  freelocale(c_locale);
  return value;
}

void store_real(void* target, char size, double value) {
  switch (size) {
    case 'L': *static_cast<long double*>(target) = value; break;
    case 'l': *static_cast<double*>(target) = value; break;
    default: *static_cast<float*>(target) = static_cast<float>(value);
  }
}

// A source that counts what is read from it.
template <typename Source>
class Input {
 public:
  explicit Input(Source source) : source_(source) {}

  int get() {
    const int c = source_.get();
    ended_ = c == EOF;
    count_ += !ended_;
    return c;
  }

  // The next character if it passes the test; otherwise EOF, and the character stays unread.
  template <typename Test>
  int get_if(Test test) {
    const int c = get();
    if (c == EOF || test(c)) return c;
    source_.unget(c);
    --count_;
    return EOF;
  }

  void skip_white_space() {
    while (get_if([](int c) { return std::isspace(c); }) != EOF) continue;
  }

  bool ended() const { return ended_; }  // at the last read
  int32_t count() const { return static_cast<int32_t>(count_); }

 private:
  Source source_;
  uint32_t count_ = 0;
  bool ended_ = false;
};

// Collects the characters of one number, no more than its width.
template <typename Source>
class NumberText {
 public:
  NumberText(Input<Source>& input, const Conversion& conversion)
      : input_(input),
        width_(std::min(conversion.width.value_or(kLongestNumber), kLongestNumber)) {}

  // These return whether the characters make a number.
  bool take_integer(int radix) {
    take_one_of("+-");
    const bool has_zero = (radix == 0 || radix == 16) && take_one_of("0");
    if (has_zero && take_one_of("xX")) radix = 16;
    if (radix == 0) radix = has_zero ? 8 : 10;
    return take_digits(radix) || has_zero;
  }

  bool take_real() {
    take_one_of("+-");
    bool has_digits = take_digits(10);
    if (take_one_of(".")) has_digits |= take_digits(10);
    if (!has_digits || !take_one_of("eE")) return has_digits;
    take_one_of("+-");
    return take_digits(10);
  }

  const char* c_str() {
    text_[length_] = '\0';
    return text_;
  }

 private:
  template <typename Test>
  bool take(Test test) {
    const int c = length_ < width_ ? input_.get_if(test) : EOF;
    if (c != EOF) text_[length_++] = static_cast<char>(c);
    return c != EOF;
  }

  bool take_one_of(const char* choices) {
    return take([choices](int c) { return c != 0 && std::strchr(choices, c) != nullptr; });
  }

  bool take_digits(unsigned radix) {
    const uint32_t before = length_;
    const auto is_digit = [=](int c) { return static_cast<unsigned>(ascii::hex_value(c)) < radix; };
    while (take(is_digit)) continue;
    return length_ != before;
  }

  Input<Source>& input_;
  uint32_t width_;
  uint32_t length_ = 0;
  char text_[kLongestNumber + 1];
};

template <typename Source>
class Scanner {
 public:
  Scanner(Source source, va_list arguments) : input_(source) { va_copy(arguments_, arguments); }
  Scanner(const Scanner&) = delete;
  Scanner& operator=(const Scanner&) = delete;
  ~Scanner() { va_end(arguments_); }

  int scan(const char* format) {
    Outcome outcome = Outcome::kDone;
    while (outcome == Outcome::kDone && *format != '\0') outcome = next_directive(format);
    const bool found_nothing = outcome != Outcome::kRefused && !converted_ && input_.ended();
    return found_nothing ? -1 : stored_;
  }

 private:
  enum class Outcome {
    kDone,
    kStopped,
    kRefused,  // a conversion had characters to read and could not use them
  };

  Outcome next_directive(const char*& format) {
    const auto c = static_cast<unsigned char>(*format++);
    if (std::isspace(c)) {
      input_.skip_white_space();
      return Outcome::kDone;
    }
    if (c == '%' && *format != '%') return convert(format);
    if (c == '%') ++format;
    return input_.get() == c ? Outcome::kDone : Outcome::kStopped;
  }

  Outcome convert(const char*& format) {
    const Conversion conversion = parse_conversion(format);
    int first = EOF;
    if (conversion.letter == 'c' || conversion.letter == '[') {
      first = input_.get();
    } else if (conversion.letter != 'n') {
      input_.skip_white_space();
    }
    if (conversion.letter != 'n' && input_.ended()) return Outcome::kStopped;
    if (conversion.width == 0u || !read_value(conversion, first, format)) return Outcome::kRefused;
    converted_ = true;
    if (conversion.stores && conversion.letter != 'n') ++stored_;
    return Outcome::kDone;
  }

  bool read_value(const Conversion& conversion, int first, const char*& format) {
    switch (conversion.letter) {
      case 'n':
        if (conversion.stores) store_integer(next_target(), conversion.size, input_.count());
        return true;
      case 'c': return read_text(conversion, first, [](int) { return true; });
      case 's': return read_text(conversion, input_.get(), [](int c) { return !std::isspace(c); });
      case '[': {
        const std::optional<ScanSet> set = parse_set(format);
        return set && read_text(conversion, first, [&set](int c) { return (*set)[c]; });
      }
      case 'e':
      case 'E':
      case 'f':
      case 'g':
      case 'G': return read_real(conversion);
      default: return read_integer(conversion);
    }
  }

  template <typename Test>
  bool read_text(const Conversion& conversion, int c, Test belongs) {
    if (!belongs(c)) return false;
    const bool is_terminated = conversion.letter != 'c';
    uint32_t width = conversion.width.value_or(is_terminated ? kDefaultTextWidth : 1);
    auto* target = static_cast<char*>(conversion.stores ? next_target() : nullptr);
    for (; c != EOF; c = --width == 0 ? EOF : input_.get_if(belongs)) {
      if (target != nullptr) *target++ = static_cast<char>(c);
    }
    if (target != nullptr && is_terminated) *target = '\0';
    return true;
  }

  bool read_integer(const Conversion& conversion) {
    const std::optional<int> radix = radix_of(conversion.letter);
    NumberText number(input_, conversion);
    if (!radix || !number.take_integer(*radix)) return false;
    if (!conversion.stores) return true;
    const bool is_signed = conversion.letter == 'd' || conversion.letter == 'i';
    const uint64_t value = is_signed ? std::strtol(number.c_str(), nullptr, *radix)
                                     : std::strtoul(number.c_str(), nullptr, *radix);
    store_integer(next_target(), conversion.letter == 'p' ? 'l' : conversion.size, value);
    return true;
  }

  bool read_real(const Conversion& conversion) {
    NumberText number(input_, conversion);
    if (!number.take_real()) return false;
    if (conversion.stores) {
      store_real(next_target(), conversion.size, to_double(number.c_str()));
    }
    return true;
  }

  void* next_target() { return va_arg(arguments_, void*); }

  Input<Source> input_;
  va_list arguments_;
  int stored_ = 0;
  bool converted_ = false;
};

}  // namespace
}  // namespace tessel::util

using namespace tessel::util;

int slmxdoscan(FILE* stream, const char* format, va_list arguments) {
  return Scanner<StreamSource>({stream}, arguments).scan(format);
}

int slstscanf(const char* text, const char* format, ...) {
  if (*format == '\0') return -1;
  va_list arguments;
  va_start(arguments, format);
  const int result = Scanner<TextSource>({text}, arguments).scan(format);
  va_end(arguments);
  return result;
}
