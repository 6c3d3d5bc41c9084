/*
 * Walks a format once, copying its literal text and turning directives into calls to the write_*
 * conversions. Flags, width and precision gather in one Directive, which is cleared when a new
 * directive is read, while the count of arguments runs on through the whole format. An argument's
 * type code becomes a Kind, which must suit the letter before anything is converted. A step that
 * fails leaves its status and fault behind and returns false, which ends the loop in run().
 */
#include "runtime/format/engine.h"

#include <tesselcore/number.h>

#include "base/ascii.h"
#include "runtime/format/conversions.h"
#include "runtime/format/format_reader.h"

namespace tessel::runtime {
namespace {

// What a directive can make of an argument, whatever its type code.
enum class Kind {
  kUnusable,
  kSigned,
  kUnsigned,
  kCharacter,
  kReal,
  kPointer,
  kText,
  kCountedText,
  kBuffer
};

Kind kind_of(uint32_t type) {
  switch (type) {
    case LSFIVALUE:
    case LSFSB1:
    case LSFSB2:
    case LSFSB4:
    case LSFSWORD:
    case LSFSBIG_VLM:
    case LSFSB8: return Kind::kSigned;
    case LSFUB1:
    case LSFUB2:
    case LSFUB4:
    case LSFEB1:
    case LSFEB2:
    case LSFEB4:
    case LSFUWORD:
    case LSFEWORD:
    case LSFSIZET:
    case LSFUBIG_VLM:
    case LSFUB8: return Kind::kUnsigned;
    case LSFTXT: return Kind::kCharacter;
    case LSFFVALUE:
    case LSFFLT:
    case LSFDBL:
    case LSFVLMNUM: return Kind::kReal;
    case LSFDVOID:
    case LSFFUNCP: return Kind::kPointer;
    case LSFTXTP:
    case LSFTXTDP: return Kind::kText;
    case LSFTXTLN: return Kind::kCountedText;
    case LSFBUFLN: return Kind::kBuffer;
    default: return Kind::kUnusable;
  }
}

// The letter that 's' stands for; itself for a text.
int natural_letter(Kind kind) {
  switch (kind) {
    case Kind::kSigned:
    case Kind::kUnsigned: return 'd';
    case Kind::kCharacter: return 'c';
    case Kind::kReal: return 'g';
    case Kind::kPointer: return 'p';
    case Kind::kBuffer: return 'm';
    default: return 's';
  }
}

// A set of kinds, with one bit for each.
template <typename... Kinds>
constexpr uint32_t set_of(Kinds... kinds) {
  // The bit is the enumerator's place: kSigned is 1 and kUnsigned 2, so the two together give 2 |
  // 4 = 6.
  return ((1U << static_cast<int>(kinds)) | ...);
}

// None for an unknown letter.
uint32_t kinds_accepted_by(int letter) {
  switch (letter) {
    case 'd':
    case 'i':
    case 'u':
    case 'o':
    case 'x':
    case 'c': return set_of(Kind::kSigned, Kind::kUnsigned, Kind::kCharacter);
    case 'f':
    case 'e':
    case 'g': return set_of(Kind::kReal);
    case 'm': return set_of(Kind::kBuffer);
    case 'p': return set_of(Kind::kPointer, Kind::kText, Kind::kBuffer);
    case 's': return ~set_of(Kind::kUnusable);
    default: return 0;
  }
}

uint16_t flag_of(int character) {
  switch (character) {
    case '-': return LSF_FLAG_LEFT;
    case '+': return LSF_FLAG_PLUS;
    case ' ': return LSF_FLAG_BLANK;
    case '0': return LSF_FLAG_ZEROS;
    case '#': return LSF_FLAG_ALTERNATE;
    default: return 0;
  }
}

// Every step returns false once it has set the status to a failure.
class Engine {
 public:
  Engine(const lsfctx& context, Output& out, const void* format, Arguments arguments, Fault& fault)
      : context_(context), out_(out), format_(format, out), arguments_(arguments), fault_(fault) {}

  [[gnu::flatten]] int run() {
    // At the end of the format skip('%') fails while status_ is still 0, so a plain end and a
    // failure leave the loop the same way, and status_ tells them apart.
    while (write_literal() && format_.skip('%') && write_directive()) {
    }
    // The shift is closed after a failure too, since a terminator may still follow; an earlier
    // failure keeps its status.
    if (!out_.close_shift() && status_ == 0) fail(LSF_OUTPUT_FULL);
    return status_;
  }

 private:
  static constexpr uint32_t kOverflow = UINT32_MAX;

  // Returns false, so that a step can record the failure and end in one expression. The status
  // must not be 0, which run() takes for success.
  bool fail(int status, uint32_t detail = 0, Conversion conversion = Conversion::kNone) {
    status_ = status;
    fault_ = {detail, conversion};
    return false;
  }
  bool converted(Conversion conversion, int status) {
    return status == 0 || fail(status, 0, conversion);
  }

  bool write_literal() { return format_.copy_literal(out_) || fail(LSF_OUTPUT_FULL); }

  bool write_directive() {
    if (format_.skip('%')) return out_.put("%") || fail(LSF_OUTPUT_FULL);
    directive_ = {};
    position_ = 0;
    if (!ascii::is_letter(format_.peek()) && !read_modifiers()) return false;
    if (!format_.skip('h')) format_.skip('l');
    const int letter = format_.peek();
    if (ascii::is_upper(letter)) directive_.flags |= LSF_FLAG_UPPER_CASE;
    const lsfarg* argument = take_argument();
    if (argument == nullptr || !convert(ascii::to_lower(letter), *argument)) return false;
    // The letter is passed only now, because convert() reports an unknown one through
    // format_.byte(). A format that ends inside a directive gives the letter 0 there, which is not
    // accepted, so the terminator is never stepped over.
    format_.advance();
    return true;
  }

  bool read_modifiers() {
    return read_position() && read_flags() && read_width() && read_precision();
  }

  // The value of a run of digits, which may be empty; or kOverflow.
  uint32_t read_number() {
    uint64_t value = 0;
    for (int digit = format_.peek(); ascii::is_digit(digit); digit = format_.peek()) {
      // The value was at most INT32_MAX before this step, so the 64-bit product cannot overflow:
      // 2147483647 is accepted, and 2147483648 returns kOverflow.
      value = value * 10 + (digit - '0');
      if (value > INT32_MAX) return kOverflow;
      format_.advance();
    }
    return value;
  }

  bool read_position() {
    if (!format_.skip('(')) return true;
    if (!ascii::is_digit(format_.peek()))
      return fail(LSF_BAD_ARGUMENT_NUMBER, LX_STATUS_UNKNOWN_ITEM);
    const uint32_t number = read_number();
    if (number == kOverflow) return fail(LSF_BAD_ARGUMENT_NUMBER, LX_STATUS_NUMBER_OUT_OF_RANGE);
    if (number == 0) return fail(LSF_BAD_ARGUMENT_NUMBER, LX_STATUS_OK);
    // Later arguments of the directive follow from this one: %(2)*.*d takes its width from
    // argument 2, its precision from 3 and its value from 4, and next_argument_ does not move.
    position_ = number;
    return format_.skip(')') || fail(LSF_UNCLOSED_NUMBER);
  }

  bool read_flags() {
    while (const uint16_t flag = flag_of(format_.peek())) {
      if (directive_.has(flag)) return fail(LSF_REPEATED_FLAG, flag);
      directive_.flags |= flag;
      format_.advance();
    }
    // Zeros win over left, so -0 and 0- both come out as 0.
    if (directive_.has(LSF_FLAG_ZEROS)) directive_.flags &= ~LSF_FLAG_LEFT;
    return true;
  }

  bool read_width() {
    if (format_.skip('*')) {
      const lsfarg* argument = take_argument();
      if (argument == nullptr) return false;
      // The entry is read as number 1 of a list that starts at it. A width of -8 sets the left
      // flag and stores 9.
      const int64_t width = lwsfdval(argument, 1, nullptr);
      if (width < 0) directive_.flags |= LSF_FLAG_LEFT;
      directive_.width_plus_one = magnitude_of(width) + 1;
      return true;
    }
    const uint32_t width = read_number();
    // No digits give 0, stored as 1, which is a width of 0. For kOverflow the sum wraps to 0, but
    // the line below then fails.
    directive_.width_plus_one = width + 1;
    return width != kOverflow || fail(LSF_BAD_WIDTH);
  }

  bool read_precision() {
    if (!format_.skip('.')) return true;
    if (format_.skip('*')) {
      const lsfarg* argument = take_argument();
      if (argument == nullptr) return false;
      const int64_t precision = lwsfdval(argument, 1, nullptr);
      // A stored 0 means that no precision was given, and a negative one counts as that: -1 stores
      // 0, 0 stores 1 and 3 stores 4.
      directive_.precision_plus_one = precision < 0 ? 0 : magnitude_of(precision) + 1;
      return true;
    }
    if (!ascii::is_digit(format_.peek())) return fail(LSF_BAD_PRECISION);
    const uint32_t precision = read_number();
    directive_.precision_plus_one = precision + 1;
    return precision != kOverflow || fail(LSF_BAD_PRECISION);
  }

  const lsfarg* take_argument() {
    const uint32_t number = position_ != 0 ? position_++ : next_argument_++;
    if (number <= arguments_.count) return &arguments_.entries[number - 1];
    fail(arguments_.entries == nullptr ? LSF_NO_LIST : int{LSF_MISSING_ARGUMENT}, number);
    return nullptr;
  }

  bool convert(int letter, const lsfarg& argument) {
    const Kind kind = kind_of(argument.type);
    if (kind == Kind::kUnusable) return fail(LSF_UNUSABLE_TYPE, argument.type);
    const uint32_t accepted = kinds_accepted_by(letter);
    if (accepted == 0) return fail(LSF_UNKNOWN_LETTER, format_.byte());
    if ((accepted & set_of(kind)) == 0) return fail(LSF_WRONG_TYPE, argument.type);
    // This comes after the check against the letter s itself, and picks a letter that suits the
    // kind: a double goes on as g, an unsigned integer as d.
    if (letter == 's') letter = natural_letter(kind);
    switch (letter) {
      case 's': return convert_text(argument);
      case 'c':
        return converted(Conversion::kNone, write_character(out_, directive_, argument.value.bits));
      case 'p':
        return converted(Conversion::kInteger,
                         write_pointer(out_, directive_, argument.value.bits));
      case 'm':
        return converted(Conversion::kMemory,
                         write_memory(out_, directive_, argument.value.pointer, argument.length));
      case 'f':
      case 'e':
      case 'g': return convert_real(static_cast<char>(letter), argument);
      default: return convert_integer(letter, argument, kind == Kind::kSigned);
    }
  }

  bool convert_integer(int letter, const lsfarg& argument, bool is_signed) {
    const uint64_t bits = is_signed ? lwsfdval(&argument, 1, nullptr) : argument.value.bits;
    // Only d and i show a sign; x, o and u write the two's complement bits as they are. For -5
    // with d, bits lies above INT64_MAX and 0 - bits gives 5. The subtraction is unsigned, so the
    // lowest 64-bit value works as well.
    const bool negative = is_signed && (letter == 'd' || letter == 'i') && bits > INT64_MAX;
    directive_.base = letter == 'x' ? 16 : letter == 'o' ? 8 : 10;
    return converted(Conversion::kInteger,
                     write_integer(out_, directive_, negative ? 0 - bits : bits, negative));
  }

  bool convert_text(const lsfarg& argument) {
    // A measured text counts its terminator: abc has length 4, and 3 bytes are passed on. Length 0
    // means that it was not measured, so write_text() gets it without a limit.
    if (argument.type == LSFTXTP && argument.length != 0) {
      const ByteSpan text = byte_span(argument.value.pointer, argument.length - 1);
      return converted(Conversion::kText, write_measured_text(out_, directive_, text, kNoLimit));
    }
    const size_t limit = argument.type == LSFTXTLN ? argument.length : kNoLimit;
    const size_t columns = argument.type == LSFTXTDP ? argument.length : kNoLimit;
    return converted(Conversion::kText,
                     write_text(out_, directive_, argument.value.pointer, limit, columns));
  }

  bool convert_real(char letter, const lsfarg& argument) {
    uint8_t buffer[LNX_MAX_SIZE];
    const auto* number = static_cast<const uint8_t*>(argument.value.pointer);
    size_t length = argument.length;
    // LSFVLMNUM is already a NUMBER and is used in place. A float or double is turned into one in
    // buffer, which has to live until write_number() returns.
    if (argument.type != LSFVLMNUM) {
      const double real = argument.type == LSFFLT ? argument.value.single : argument.value.real;
      lnxren(&real, sizeof real, buffer, &length);
      number = buffer;
    }
    return converted(Conversion::kNumber,
                     write_number(out_, directive_, letter, number, length, context_.ascii));
  }

  const lsfctx& context_;
  Output& out_;
  FormatReader format_;
  Arguments arguments_;
  Fault& fault_;
  int status_ = 0;
  // Counts for directives without a position; those with one leave it alone, so a format can mix
  // the two.
  uint32_t next_argument_ = 1;

  // Of the directive that is being read.
  Directive directive_{};
  uint32_t position_ = 0;  // the argument that it takes next; 0 if it names none
};

}  // namespace

int format_into(const lsfctx& context, Output& out, const void* format, Arguments arguments,
                Fault& fault) {
  return out.alphabet().is_usable() ? Engine(context, out, format, arguments, fault).run()
                                    : LSF_FAILED;
}

}  // namespace tessel::runtime
