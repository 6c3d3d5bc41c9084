#include "runtime/format/conversions.h"

#include <tesselcore/text_string.h>

#include <algorithm>
#include <charconv>

#include "base/ascii.h"
#include "base/byte_order.h"
#include "runtime/arguments/entries.h"
#include "text/charset.h"
#include "text/reader.h"

namespace tessel::runtime {
namespace {

// Such a text has one column for each byte, and can be cut anywhere.
bool is_plain_ascii(const Output& out, ByteSpan text) {
  if (out.alphabet().switched_runs().occur()) return false;
  uint64_t all_bits = 0;
  if (text.size() < sizeof all_bits) {
    for (const uint8_t byte : text) all_bits |= byte;
  } else {
    // The last word may overlap the one before it.
    const size_t last = text.size() - sizeof all_bits;
    for (size_t at = 0; at < last; at += sizeof all_bits) all_bits |= load<uint64_t>(&text[at]);
    all_bits |= load<uint64_t>(&text[last]);
  }
  return (all_bits & 0x8080808080808080) == 0 && out.alphabet().is_ascii() &&
         !locale::text_traits(out.language()).is_shift_sensitive();
}

size_t columns_of(const Output& out, ByteSpan text) {
  return lxsCntDisp(text.data(), text.size(), LX_TEXT_RAW, &out.language(), out.area());
}

// The characters of a text that fit in `columns`. One that the text's end cuts takes a column.
ByteSpan first_columns(const Output& out, ByteSpan text, size_t columns) {
  if (columns == kNoLimit) return text;
  const text::SwitchedRuns& runs = out.alphabet().switched_runs();
  if (runs.occur()) return text.first(runs.whole_within(text, columns));  // a byte is a column
  const size_t length = lxsCntByte(text.data(), text.size(), columns, LX_COLUMNS | LX_TEXT_RAW,
                                   &out.language(), out.area());
  const size_t rest = text.size() - length;
  if (rest == 0 || rest >= LX_MAX_CHARACTER_BYTES) return text.first(length);
  const text::Charset charset(out.language(), *out.area());
  const bool rest_is_cut = text::measure(charset.encoding(), text).bytes == length;
  return rest_is_cut && columns_of(out, text.first(length)) < columns ? text : text.first(length);
}

}  // namespace

[[gnu::flatten]] int write_integer(Output& out, const Directive& directive, uint64_t magnitude,
                                   bool negative) {
  const int base = directive.base == 8 || directive.base == 16 ? directive.base : 10;
  const bool upper = directive.has(LSF_FLAG_UPPER_CASE);
  char buffer[22];  // the octal digits of 64 bits
  char* end = std::to_chars(buffer, std::end(buffer), magnitude, base).ptr;
  if (upper) std::transform(buffer, end, buffer, ascii::to_upper<char>);
  const std::string_view digits(buffer, end - buffer);

  char prefix[3];
  size_t prefix_size = directive.sign(negative).copy(prefix, 1);
  if (directive.has(LSF_FLAG_ALTERNATE) && base != 10) {
    prefix[prefix_size++] = '0';
    if (base == 16) prefix[prefix_size++] = upper ? 'X' : 'x';
  }
  const size_t columns = std::max(digits.size(), directive.precision_or(0));
  return write_field(out, directive, {prefix, prefix_size}, columns,
                     [&] { return out.repeat('0', columns - digits.size()) && out.put(digits); });
}

int write_pointer(Output& out, const Directive& directive, uintptr_t address) {
  Directive hexadecimal = directive.in_base(16);
  hexadecimal.flags |= LSF_FLAG_ALTERNATE;
  return write_integer(out, hexadecimal, address, false);
}

int write_memory(Output& out, const Directive& directive, const void* bytes, size_t count) {
  if (bytes == nullptr && count != 0) return LSF_NULL_DATA;
  std::string_view separator;
  for (const uint8_t byte : byte_span(bytes, count)) {
    if (!out.put(separator) || write_integer(out, directive.in_base(16), byte, false) != 0) {
      return LSF_OUTPUT_FULL;
    }
    separator = " ";
  }
  return 0;
}

int write_character(Output& out, const Directive& directive, uint8_t byte) {
  const Alphabet& alphabet = out.alphabet();
  const bool is_whole_unit = alphabet.unit_size() == 1;
  const int character = is_whole_unit ? alphabet.ascii_at(&byte) : byte;
  if (is_whole_unit && !ascii::is_lower(character))
    return out.put_unit(&byte) ? 0 : LSF_OUTPUT_FULL;
  const int shown = directive.has(LSF_FLAG_UPPER_CASE) ? ascii::to_upper(character) : character;
  return out.repeat(static_cast<char>(shown), 1) ? 0 : LSF_OUTPUT_FULL;
}

int write_text(Output& out, const Directive& directive, const void* text, size_t limit,
               size_t columns) {
  if (limit == 0 || columns == 0) return write_measured_text(out, directive, {}, 0);
  if (text == nullptr) return LSF_NULL_DATA;
  // A text that is given with its columns need not have a terminator.
  if (limit == kNoLimit && columns != kNoLimit)
    limit = fit_in_columns(text, columns, out.language(), out.area()).length;
  const size_t length = text_length(text, limit, has_wide_units(&out.language()));
  return write_measured_text(out, directive, byte_span(text, length), columns);
}

[[gnu::flatten]] int write_measured_text(Output& out, const Directive& directive, ByteSpan text,
                                         size_t columns) {
  columns = std::min(columns, directive.precision_or(kNoLimit));
  if (text.empty() || is_plain_ascii(out, text)) {
    columns = std::min(columns, text.size());
    text = text.first(columns);
  } else {
    text = first_columns(out, text, columns);
    if (directive.width() != 0) columns = columns_of(out, text);
  }
  const size_t padding = directive.padding_for(columns);
  const bool left = directive.has(LSF_FLAG_LEFT);
  const bool fits = out.repeat(' ', left ? 0 : padding) && out.put_text(text) &&
                    out.repeat(' ', left ? padding : 0);
  return fits ? 0 : LSF_OUTPUT_FULL;
}

}  // namespace tessel::runtime
