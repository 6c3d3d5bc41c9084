/*
 * Counts the display columns that the start of a text takes, and stops before the first character
 * that would go over a limit. The loop in measure() alternates between two ways: easy_run() passes
 * stretches whose widths are quickly found, and whatever stops it is taken singly through the
 * reader, which knows about terminators and shift bytes. The entry point for a span first decides
 * how the text ends and charges for leading shift bytes.
 */
#include "text/string/columns.h"

#include "text/unit_columns.h"

namespace tessel::text {
namespace {

// These measure what a text begins with, up to a NUL, which may end it, and whatever needs a closer
// look. By their place in Unicode most characters of most texts take one column: no wide one comes
// before U+1100, and no combining mark before U+0300.

template <std::endian kOrder>
Extent easy_run(const Charset& charset, Utf16Encoding<kOrder>, ByteSpan text, size_t most) {
  const locale::UnicodeDatabase database(charset.tables().object());
  const bool has_wide_ones = charset.has_wide_ambiguous_characters();
  const bool has_database = charset.tables().has(locale::kCharsetUnits);
  const uint16_t end_of_narrow = has_wide_ones ? 0x80 : 0x300;
  const size_t count = text.size() / 2;
  const auto unit_at = [&](size_t at) { return Utf16Encoding<kOrder>::unit_at(&text[2 * at]); };
  size_t end = 0;
  size_t used = 0;
  while (true) {
    const size_t start = end;
    // A spent budget makes this stretch empty, but the next unit is still looked at, so a mark of
    // no columns is taken along after the last character that fits.
    const size_t limit = start + std::min(count - start, most - used);
    while (end < limit && unit_at(end) != 0 && unit_at(end) < end_of_narrow) ++end;
    used += end - start;
    if (end == count) break;
    const uint16_t unit = unit_at(end);
    if (unit == 0 || is_surrogate(unit)) break;
    size_t columns = has_database ? columns_of_property(database.unit_property(unit)) : 1;
    if (columns == LX_WIDTH_AMBIGUOUS) columns = has_wide_ones ? 2 : 1;
    if (columns > most - used) break;
    used += columns;
    ++end;
  }
  return {2 * end, used};
}

Extent easy_run(const Charset&, const Utf8Encoding&, ByteSpan text, size_t most) {
  Extent run;
  for (; run.characters < most && run.bytes < text.size(); ++run.characters) {
    const uint8_t lead = text[run.bytes];
    // The run is not told whether a NUL ends the text, so it stops at one in either place and
    // leaves the decision to Reader::peek() in measure().
    if (lead != 0 && lead < 0x80) {
      ++run.bytes;
    } else if (lead >= 0xC2 && lead < 0xE0 && text.size() - run.bytes >= 2 &&
               text[run.bytes + 1] != 0) {
      run.bytes += 2;
    } else {
      break;
    }
  }
  return run;
}

// Single bytes take one column in every set.
template <typename E>
Extent easy_run(const Charset&, const E& encoding, ByteSpan text, size_t most) {
  // Other encodings, among them the AnyEncoding of an AnyReader, get an empty run, so measure()
  // takes their characters one by one.
  if constexpr (!std::same_as<E, TableEncoding> && !std::same_as<E, Gb18030Encoding>) return {};
  const size_t limit = std::min(text.size(), most);
  size_t end = 0;
  while (end < limit && text[end] != 0 && encoding.announced_width(text.subspan(end)) == 1) ++end;
  return {end, end};
}

template <Encoding E>
Extent measure(const Charset& charset, const E& encoding, Reader<E> reader, ub4 flags, size_t most,
               NulColumns nul_columns) {
  const bool shifts_charged =
      (flags & LX_COLUMNS_FOR_SHIFTS) != 0 && nul_if_flagged(flags, reader.rest()) == Ending::kNul;
  size_t used = 0;
  while (true) {
    const Extent run = easy_run(charset, encoding, reader.rest(), most - used);
    if (run.bytes != 0) reader.advance(run.bytes);
    used += run.characters;
    const ByteSpan character = reader.peek();
    if (character.empty()) break;
    const bool free = nul_columns == NulColumns::kNone && reader.at_nul();
    size_t columns = free ? 0 : charset.columns(character);
    const ByteSpan after = reader.rest().subspan(character.size());
    // The shift byte is charged to the character before it, ahead of the limit test: a character
    // of two columns followed by one needs 3 columns, or neither is taken.
    if (shifts_charged && !after.empty() && charset.shift_bytes().contains(after[0])) ++columns;
    if (columns > most - used) break;
    used += columns;
    reader.advance(character);
  }
  reader.pass_terminator();
  return {reader.offset(), used};
}

}  // namespace

// The reader is a copy, so the caller's stays where it was. The bytes returned count from the
// start of its text and include what it had already passed.
Extent measure_columns(const Charset& charset, AnyReader reader, ub4 flags, size_t most,
                       NulColumns nul_columns) {
  return measure(charset, charset.encoding(), reader, flags, most, nul_columns);
}

Extent measure_columns(const Charset& charset, ByteSpan text, ub4 flags, size_t most,
                       NulColumns nul_columns) {
  const Ending ending =
      charset.is_shift_sensitive() ? nul_if_flagged(flags, text) : nul_unless_raw(flags, text);
  if (charset.is_single_byte() && nul_columns == NulColumns::kAsAnyCharacter &&
      most >= text.size()) {
    if (ending == Ending::kLength) return {text.size(), text.size()};
    const size_t length = before_nul(text, 1).size();
    // The NUL adds a byte but no column: with a NUL at offset 5 of 10 bytes, the result is 6 bytes
    // and 5 columns.
    return {std::min(length + 1, text.size()), length};
  }
  return with_encoding(charset.encoding(), [&](auto encoding) -> Extent {
    const Reader reader(encoding, text, ending);
    // The reader's constructor has already passed the leading shift bytes, so its offset is their
    // number. The final byte count includes them by itself; only their columns have to be added.
    const size_t leading = (flags & LX_COLUMNS_FOR_SHIFTS) != 0 ? reader.offset() : 0;
    if (leading > most) return {};
    const Extent rest = measure(charset, encoding, reader, flags, most - leading, nul_columns);
    return {rest.bytes, leading + rest.characters};
  });
}

}  // namespace tessel::text
