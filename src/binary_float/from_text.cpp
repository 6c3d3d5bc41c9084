// Text to floats and doubles. White space, the sign and the words are read here; std::from_chars
// reads and rounds the digits, where they stand unless the decimal character must be changed first.
#include <tesselcore/binary_float_text.h>

#include <charconv>
#include <cstring>

#include "base/ascii.h"
#include "binary_float/traits.h"
#include "number/text/literal.h"
#include "text/charset.h"

namespace tessel::binary_float {
namespace {

// The outcome of a reading. The defaults are the answer for a text without a number, which is what
// `return {}` means in the functions below. The end is an offset in the text that the function was
// given, so callers that skipped or converted something must adjust it.
struct Reading {
  double value = kNan<double>;
  size_t end = 0;  // 0: there is no number
  int status = LFP_OK;
};

size_t skip_space(std::string_view text, size_t position) {
  while (position < text.size() && ascii::is_space(static_cast<uint8_t>(text[position])))
    ++position;
  return position;
}

[[gnu::noinline]] Reading read_word(std::string_view text) {
  // The first match wins, so "infinity" has to come before "inf", or its last five letters would
  // be left unread.
  for (const std::string_view word : {"infinity", "inf", "nan"}) {
    if (!ascii::starts_ignoring_case(text, word)) continue;
    return {word == "nan" ? kNan<double> : kInfinity, word.size()};
  }
  return {};
}

Reading read_with_period(std::string_view text) {
  Reading reading;
  // The caller has removed the sign and seen a digit or the decimal character. A lone period is
  // still no number: std::from_chars then stops at the start, which gives an end of 0.
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), reading.value);
  reading.end = static_cast<size_t>(end - text.data());
  if (error != std::errc::result_out_of_range) return reading;
  // std::from_chars reports too large and too small alike and leaves the value unset. The literal
  // is scanned again for its magnitude: 1e400 gives a positive sum and so infinity, 1e-400 a
  // negative one and so zero.
  const number::Literal literal = number::scan_literal({byte_span(text)});
  if (literal.point + literal.exponent > 0) return {kInfinity, reading.end, LFP_OVERFLOW};
  return {0, reading.end, LFP_UNDERFLOW};
}

// Copies what may belong to a number, with a period for the decimal character, since
// std::from_chars knows no other. Characters are replaced one for one, so an end in the copy holds
// for the text too. With a comma as decimal, "12,5;" is copied as "12.5" and ends at 4, whereas
// "1.5" stops at the period and reads as 1.
[[gnu::noinline]] Reading read_with_decimal(std::string_view text, char decimal) {
  const auto may_belong = [&](char c) {
    return ascii::is_digit(static_cast<uint8_t>(c)) || c == decimal || c == '+' || c == '-' ||
           ascii::to_lower(c) == 'e';
  };
  SmallVector<char, LFP_MAX_TEXT> copy;  // only slfpstrtod takes a longer text
  for (size_t i = 0; i < text.size() && may_belong(text[i]); ++i) {
    // A copy that cannot grow is reported like a text without a number.
    if (!copy.push_back(text[i] == decimal ? '.' : text[i])) return {};
  }
  return read_with_period({copy.data(), copy.size()});
}

// An ASCII text, up to the end of its number.
Reading read_double(std::string_view text, char decimal) {
  size_t start = skip_space(text, 0);
  const char sign = start < text.size() ? text[start] : '\0';
  if (sign == '+' || sign == '-') ++start;
  // Nothing may follow the space and sign; text[0] below needs at least one character.
  if (start == text.size()) return {};
  text.remove_prefix(start);

  Reading reading;
  // A second sign, as in "--5", goes to read_word and fails there. std::from_chars would have
  // accepted a minus.
  if (!ascii::is_digit(static_cast<uint8_t>(text[0])) && text[0] != decimal) {
    reading = read_word(text);
  } else {
    reading = decimal == '.' ? read_with_period(text) : read_with_decimal(text, decimal);
  }
  // This test must come before the start is added, because an end of 0 is what marks a missing
  // number.
  if (reading.end == 0) return {};
  // Counts from the start of the given text again: in "  -1.5" the number begins at 3 and is 3
  // long, so it ends at 6.
  reading.end += start;
  if (sign == '-' && !std::isnan(reading.value)) reading.value = -reading.value;
  return reading;
}

Reading read_with_space(ByteSpan ascii_text, uint8_t decimal) {
  Reading reading = read_double(as_text(ascii_text), static_cast<char>(decimal));
  // White space after a number counts as consumed. Without a number the end must stay 0, even if
  // the text is all spaces.
  if (reading.end != 0) reading.end = skip_space(as_text(ascii_text), reading.end);
  return reading;
}

// As for a NUMBER, the text ends where its single bytes do, and the decimal character is known by
// its byte. The set is asked about the others, since the words and white space vary between sets.
[[gnu::noinline]] Reading read_ebcdic(ByteSpan given, const lxhnd& handle, lxglo& glo) {
  // The converted characters are below 0x80, so this byte stands for the decimal character without
  // being confused with one of them.
  constexpr uint8_t kOtherDecimal = 0x80;
  const text::Charset charset(handle, glo);
  const uint8_t decimal = number::decimal_character(&handle);
  uint8_t bytes[LFP_MAX_TEXT];
  size_t length = 0;
  for (; length < given.size(); ++length) {
    const ByteSpan byte = given.subspan(length, 1);
    if (charset.shift_bytes().contains(byte[0]) || charset.encoding().width(byte) != 1) break;
    const uint32_t value = charset.to_unicode(byte);
    if (byte[0] != decimal && value >= 0x80) break;
    // Each byte gives one byte, so offsets in `bytes` are also offsets in the given text. The
    // array is large enough because read_text has refused longer texts.
    bytes[length] = byte[0] == decimal ? kOtherDecimal : static_cast<uint8_t>(value);
  }
  return read_with_space({bytes, length}, kOtherDecimal);
}

Reading read_text(ByteSpan text, const lxhnd* handle, lxglo* glo) {
  if (text.size() > LFP_MAX_TEXT) return {.status = LFP_TEXT_TOO_LONG};
  // A handle is of use only together with its globals; without them the text counts as having no
  // number.
  if (handle != nullptr && glo == nullptr) return {};
  if (number::Characters::of(handle).ebcdic()) return read_ebcdic(text, *handle, *glo);
  return number::with_plain_text(text, handle, [](const number::PlainText& plain) {
    Reading reading = read_with_space(plain.characters, plain.decimal);
    // The plain text is counted in characters, but callers are told bytes of their own text.
    reading.end = plain.bytes(reading.end);
    return reading;
  });
}

// Reports a reading as a `Real`, which goes to `store` unless the text was too long.
template <typename Real, typename Store>
void report(Reading reading, int* status, size_t* consumed, Store store) {
  if (reading.status != LFP_TEXT_TOO_LONG) {
    if constexpr (std::is_same_v<Real, float>) {
      // Narrowing may replace only LFP_OK. A text such as 1e400 is already infinite with
      // LFP_OVERFLOW, and narrowing an infinity would report LFP_OK. The result lands in
      // reading.status, which is handed out below.
      store(slfpd2fe(nullptr, reading.status == LFP_OK ? &reading.status : nullptr, reading.value));
    } else {
      store(reading.value);
    }
  }
  if (status != nullptr) *status = reading.status;
  if (consumed != nullptr) *consumed = reading.end;
}

// Where a literal lies in a text, in bytes, and what its suffix makes of it.
struct Suffixed {
  // The defaults describe a text without a suffix, which is then read as a NUMBER.
  int type = LFP_TYPE_NUMBER;
  size_t start = 0;
  size_t suffix = 0;
  size_t end = 0;
};

Suffixed find_suffix(const number::PlainText& text) {
  const number::Literal literal = scan_literal(text);
  if (!literal.found() || literal.measured_end == text.characters.size()) return {};
  // The letter must follow the number directly. In single-byte characters "1.5f" gives start 0,
  // suffix 3 and end 4, the last being just past the letter.
  const char suffix = ascii::to_lower(text.code.ascii(text.characters[literal.measured_end]));
  if (suffix != 'f' && suffix != 'd') return {};
  return {suffix == 'f' ? LFP_TYPE_FLOAT : LFP_TYPE_DOUBLE, text.bytes(literal.start),
          text.bytes(literal.measured_end), text.bytes(literal.measured_end + 1)};
}

}  // namespace
}  // namespace tessel::binary_float

using namespace tessel;
using namespace tessel::binary_float;

int slfpmatch(lfpctx*, char** position, const char* word) {
  char* next = *position + 1;
  for (; *word != '\0'; ++word, ++next) {
    if (ascii::to_lower(*next) != *word) return 0;
  }
  *position = next;
  return 1;
}

// The text must end in a null character and may be longer than LFP_MAX_TEXT. Without a number *end
// is the start of the text. Unlike the functions below, this one does not count trailing white
// space.
double slfpstrtod(lfpctx*, char* text, char** end, int decimal, int* status) {
  const Reading reading = read_double(text, static_cast<char>(decimal));
  if (end != nullptr) *end = text + reading.end;
  if (status != nullptr) *status = reading.status;
  return reading.value;
}

[[gnu::flatten]] void slfps2de(lfpctx*, int* status, double* out, size_t* consumed,
                               const void* text, size_t length, const lxhnd* handle, lxglo* glo) {
  report<double>(read_text(byte_span(text, length), handle, glo), status, consumed,
                 [&](double value) { *out = value; });
}

void slfps2fe(lfpctx*, int* status, float* out, size_t* consumed, const void* text, size_t length,
              const lxhnd* handle, lxglo* glo) {
  report<float>(read_text(byte_span(text, length), handle, glo), status, consumed,
                [&](float value) { *out = value; });
}

void lfps2cde(lfpctx*, int* status, lfpcd* out, size_t* consumed, const void* text, size_t length,
              const lxhnd* handle, lxglo* glo) {
  report<double>(read_text(byte_span(text, length), handle, glo), status, consumed,
                 [&](double value) { encode(out, value); });
}

void lfps2cfe(lfpctx*, int* status, lfpcf* out, size_t* consumed, const void* text, size_t length,
              const lxhnd* handle, lxglo* glo) {
  report<float>(read_text(byte_span(text, length), handle, glo), status, consumed,
                [&](float value) { encode(out, value); });
}

void lfps2cfdlnxe(lfpctx* context, const void* text, size_t length, int* status, int* type,
                  lnxnum* out, size_t* out_length, uint8_t* canonical, uint8_t has_precision,
                  int32_t precision, uint8_t has_scale, int32_t scale, size_t* consumed,
                  const lxhnd* handle, lxglo* glo) {
  *type = LFP_TYPE_NUMBER;
  if (consumed != nullptr) *consumed = 0;
  // The caller gets the type NUMBER and nothing consumed; the status and both outputs are left as
  // they were.
  if (handle != nullptr && glo == nullptr) return;
  const ByteSpan given = number::counted_text(text, length);
  const Suffixed literal = number::with_plain_text(given, handle, find_suffix);
  *type = literal.type;
  if (*type == LFP_TYPE_NUMBER) {
    return lnxcpng(text, length, out, out_length, has_precision, precision, has_scale, scale,
                   consumed, handle, glo);
  }

  // The token is cut free of whatever precedes the number and of the suffix, which the converter
  // would not accept as part of it.
  const ByteSpan token = given.first(literal.suffix).subspan(literal.start);
  size_t converted = 0;
  const auto convert = *type == LFP_TYPE_FLOAT ? lfps2cfe : lfps2cde;
  convert(context, status, canonical, &converted, token.data(), token.size(), handle, glo);
  // The suffix counts as consumed only if all of the token was read. Otherwise *consumed remains 0
  // and a NUMBER zero is written.
  if (converted == token.size()) {
    if (consumed != nullptr) *consumed = literal.end;
    return;
  }
  lnxnum unwanted[LNX_PREFIXED_SIZE];
  number::write_zero({out != nullptr ? out : unwanted, out_length});
}
