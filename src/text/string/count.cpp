// Counting and skipping characters.
#include <tesselcore/text_string.h>

#include <optional>

#include "locale/shortfall.h"
#include "text/cursor.h"
#include "text/outcome.h"
#include "text/string/columns.h"
#include "text/string/units.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// With none of these flags, lxoSkip() takes its count as a budget in bytes rather than as a number
// of units.
constexpr ub4 kUnitFlags =
    LX_UNIT_CHARACTER | LX_UNIT_CODE_POINT | LX_UNIT_COMPLETE | LX_UNIT_UTF16;

// kFixedWidth stands for units that all take nul_width() bytes, so a length is found by division
// and no character is read.
enum class Unit { kCharacter, kFixedWidth, kCodePoint, kComplete, kUtf16 };

// Which unit wins when several are asked for, and what each comes to in this set.
Unit unit_for(const Charset& charset, ub4 flags) {
  if (charset.is_single_byte()) return Unit::kFixedWidth;
  if (charset.in_units()) {
    // Plain 16-bit units win even over LX_UNIT_COMPLETE, so kCharacter is left for
    // LX_UNIT_CODE_POINT alone or no unit flag at all.
    if ((flags & (LX_UNIT_CHARACTER | LX_UNIT_UTF16)) != 0) return Unit::kFixedWidth;
    return (flags & LX_UNIT_COMPLETE) != 0 ? Unit::kComplete : Unit::kCharacter;
  }
  if (charset.is_unicode_in_bytes()) {
    if ((flags & LX_UNIT_COMPLETE) != 0) return Unit::kComplete;
    if ((flags & LX_UNIT_CODE_POINT) != 0) return Unit::kCodePoint;
  }
  // In a byte set that is not Unicode, a request for complete characters or code points also ends
  // here and comes to plain characters, unless UTF-16 units are asked for too and the set counts
  // them.
  const bool in_utf16_units = (flags & LX_UNIT_UTF16) != 0 && charset.counts_utf16_units();
  return in_utf16_units ? Unit::kUtf16 : Unit::kCharacter;
}

// Bytes, or 16-bit units.
Extent measure_fixed(const Charset& charset, ByteSpan text, Ending ending, size_t most) {
  const size_t width = charset.nul_width();
  // Dividing first drops an odd byte at the end and cannot overflow when `most` is SIZE_MAX: 7
  // bytes at width 2 with a limit of 5 give min(3, 5) * 2 = 6 bytes. The cut also keeps the search
  // for a NUL within `most` units.
  text = text.first(std::min(text.size() / width, most) * width);
  if (ending == Ending::kNul) text = before_nul(text, width);
  return {text.size(), text.size() / width};
}

// Up to `most` units of any kind but kComplete.
Extent measure_units(const Charset& charset, bool shifted, ByteSpan text, Ending ending, Unit unit,
                     size_t most = SIZE_MAX) {
  if (unit == Unit::kFixedWidth) return measure_fixed(charset, text, ending, most);
  if (unit == Unit::kCharacter) return measure_characters(charset, text, ending, most, shifted);
  if (unit == Unit::kUtf16 && charset.kind() == EncodingKind::kUtf8) {
    return measure_utf8(charset, text, ending, /*utf16_units=*/true, most);
  }
  AnyReader reader(charset.encoding(shifted), text, ending);
  const size_t count = unit == Unit::kCodePoint ? pass_code_points(charset, reader, most)
                                                : pass_utf16_units(charset, reader, most);
  return {reader.offset(), count};
}

// Complete characters are counted for a length, and skipped to cut a text, by slightly different
// rules. Nothing, with a status, when the combining classes cannot be had.
enum class Purpose { kCount, kSkip };

std::optional<Extent> measure_complete(const Charset& charset, ByteSpan text, Ending ending,
                                       Purpose purpose, size_t most, lxglo& glo) {
  const lxdcs* unicode = lxhci2h(LX_CHARSET_AL16UTF16, &glo);
  if (unicode == nullptr) return locale::fail<std::optional<Extent>>(glo, LX_STATUS_BAD_CHARSET);
  const bool repeated_jamo = purpose == Purpose::kSkip && !charset.in_units();
  const CompleteCharacters complete(charset, unicode, repeated_jamo);
  AnyReader reader(charset.encoding(), text, ending);
  // For a length, the marks passed here add to the bytes but not to the count, as the result of
  // this call is dropped. A skip starts counting at once.
  if (purpose == Purpose::kCount) complete.pass_marks(reader);
  const size_t count = complete.pass(reader, most);
  return Extent{reader.offset(), count};
}

// Moves the cursor over the whole characters that fit in `budget` bytes and returns the bytes
// moved. With three-byte characters and a budget of 5, the first ends at 3 and the second would
// end at 6, so the cursor moves by 3.
size_t skip_bytes(lxmcur& cursor, const Charset& charset, size_t budget, Ending ending) {
  AnyReader reader = reader_at(cursor, charset, kUnbounded, ending);
  if (charset.is_single_byte()) {
    reader.advance(measure_fixed(charset, reader.rest(), ending, budget).bytes);
    return catch_up(cursor, reader);
  }
  for (ByteSpan next; !(next = reader.peek()).empty() && reader.offset() + next.size() <= budget;) {
    reader.advance(next);
  }
  return catch_up(cursor, reader);
}

// `count` units from a cursor; nothing, with a status, when there are not that many.
std::optional<size_t> bytes_to_skip(const lxmcur& cursor, const Charset& charset, size_t count,
                                    ub4 flags, lxglo& glo) {
  const Ending ending = nul_if_flagged(flags, rest_of(cursor));
  Unit unit = unit_for(charset, flags);
  // A skip takes UTF-16 units as characters, though lxsCntChar() does count them for the same
  // flag, so a count from there need not suit a skip.
  if (unit == Unit::kUtf16 || (unit == Unit::kCodePoint && charset.id() == LX_CHARSET_UTFE)) {
    unit = Unit::kCharacter;
  }
  const std::optional<Extent> passed =
      unit == Unit::kComplete
          ? measure_complete(charset, rest_of(cursor), ending, Purpose::kSkip, count, glo)
          : measure_units(charset, cursor.shifted != 0, rest_of(cursor), ending, unit, count);
  if (!passed) return std::nullopt;
  // All or nothing: with 3 units left and a count of 5, the caller gets no byte length and leaves
  // the cursor where it is.
  if (passed->characters == count) return passed->bytes;
  return locale::fail<std::optional<size_t>>(glo, LX_STATUS_EXHAUSTED);
}

// The status is cleared first, so a caller that has a shortfall to report must do so after this
// call. The same goes for report_characters().
size_t report_bytes(lxglo& glo, Extent extent) {
  clear_status(glo);
  results(glo).lxloccwr = extent.characters;
  return note_bytes_read(glo, extent.bytes);
}

ub4 report_characters(lxglo& glo, Extent extent) {
  clear_status(glo);
  note_bytes_read(glo, extent.bytes);
  return static_cast<ub4>(extent.characters);
}

}  // namespace

size_t lxoSkip(lxmcur* cursor, size_t count, ub4 flags, lxglo* glo) {
  const Charset charset(*cursor->handle, *glo);
  give_up(*glo, LX_STATUS_OK);
  if ((flags & kUnitFlags) == 0) {
    const Ending ending = nul_if_flagged(flags, rest_of(*cursor));
    return note_bytes_read(*glo, skip_bytes(*cursor, charset, count, ending));
  }
  const std::optional<size_t> bytes = bytes_to_skip(*cursor, charset, count, flags, *glo);
  if (!bytes) return 0;
  // The byte length does not tell the mode at the new place, so the same characters are read
  // again. This has to happen before the position moves, as the reader starts from the cursor.
  if (charset.is_shift_sensitive()) {
    AnyReader reader = reader_at(*cursor, charset, *bytes);
    reader.pass(count);
    cursor->shifted = reader.shifted();
  }
  cursor->position += *bytes;
  return note_bytes_read(*glo, *bytes);
}

ub4 lxsCntChar(const void* text, size_t length, ub4 flags, const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  const ByteSpan input = input_span(text, length);
  // In GB18030 a NUL ends the text unless the flags say raw; in other sets it does so only if a
  // flag asks for it.
  const Ending ending = charset.kind() == EncodingKind::kGb18030 ? nul_unless_raw(flags, input)
                                                                 : nul_if_flagged(flags, input);
  const Unit unit = unit_for(charset, flags);
  if (unit != Unit::kComplete) {
    return report_characters(*glo, measure_units(charset, false, input, ending, unit));
  }
  const auto counted = measure_complete(charset, input, ending, Purpose::kCount, SIZE_MAX, *glo);
  return counted ? report_characters(*glo, *counted) : 0;
}

ub4 lxoCntChar(const lxmcur* cursor, size_t limit, ub4 flags, lxglo* glo) {
  const ByteSpan text = rest_of(*cursor, limit);
  if (cursor->shift_sensitive == 0) {
    return lxsCntChar(text.data(), text.size(), flags, cursor->handle, glo);
  }
  // The cursor may stand inside a shifted stretch, so its mode is handed on. Unit flags have no
  // effect on this path; the flags matter only for the NUL.
  const ShiftEncoding encoding(shift_bytes_of(*cursor->handle), cursor->shifted != 0);
  return report_characters(*glo, measure(encoding, text, nul_if_flagged(flags, text)));
}

size_t lxsCntByte(const void* text, size_t length, size_t count, ub4 flags, const lxhnd* handle,
                  lxglo* glo) {
  const locale::ShortfallWatch watch(*glo);
  const Charset charset(*handle, *glo);
  const ByteSpan input = input_span(text, length);
  if ((flags & LX_COLUMNS) != 0) {
    report_bytes(*glo, measure_columns(charset, input, flags, count, NulColumns::kNone));
    watch.report();
    return results(*glo).lxlocbrd;
  }
  // Of the caller's unit flags only LX_UNIT_UTF16 is kept, so complete characters and code points
  // cannot be asked for here. The added LX_UNIT_CHARACTER makes a UTF-16 set count 16-bit units.
  const Unit unit = unit_for(charset, (flags & LX_UNIT_UTF16) | LX_UNIT_CHARACTER);
  const bool needs_flag = unit == Unit::kUtf16 || charset.is_shift_sensitive();
  const Ending ending = needs_flag ? nul_if_flagged(flags, input) : nul_unless_raw(flags, input);
  // A text with fewer than `count` units is no error here, unlike in lxoSkip(): the result is then
  // the bytes it does have.
  return report_bytes(*glo, measure_units(charset, false, input, ending, unit, count));
}

size_t lxoCntByte(const lxmcur* cursor, size_t limit, size_t count, ub4 flags, lxglo* glo) {
  const locale::ShortfallWatch watch(*glo);
  const Charset charset(*cursor->handle, *glo);
  const ByteSpan text = rest_of(*cursor, limit);
  if ((flags & LX_COLUMNS) != 0) {
    const AnyReader reader = reader_at(*cursor, charset, limit, nul_if_flagged(flags, text));
    report_bytes(*glo, measure_columns(charset, reader, flags, count, NulColumns::kNone));
    watch.report();
    return results(*glo).lxlocbrd;
  }
  // A single-byte text ends at a NUL here only if flagged, while lxsCntByte() ends it there unless
  // it is raw.
  const Ending ending =
      charset.in_units() ? nul_unless_raw(flags, text) : nul_if_flagged(flags, text);
  return report_bytes(*glo, measure_units(charset, cursor->shifted != 0, text, ending,
                                          unit_for(charset, LX_UNIT_CHARACTER), count));
}

ub4 lxsCntDisp(const void* text, size_t length, ub4 flags, const lxhnd* handle, lxglo* glo) {
  const locale::ShortfallWatch watch(*glo);
  const Charset charset(*handle, *glo);
  // The `characters` of this extent are columns, with no limit set on them. A NUL is treated as
  // any character, where the two byte counts pass kNone.
  const Extent extent = measure_columns(charset, input_span(text, length), flags, SIZE_MAX,
                                        NulColumns::kAsAnyCharacter);
  const ub4 columns = report_characters(*glo, extent);
  watch.report();
  return columns;
}
