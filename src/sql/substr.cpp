#include <tesselcore/sql_string.h>

#include "sql/conventions.h"
#include "sql/excerpt.h"

using namespace tessel;
using namespace tessel::sql;

namespace {

// The units before `position`; nothing when it lies before the text.
std::optional<size_t> units_before(const Units& units, Slice text, sb4 position) {
  if (position >= 0) return position == 0 ? 0 : position - 1;
  const size_t from_end = -sb8{position};
  const size_t total = units.count(text);
  return from_end <= total ? std::optional(total - from_end) : std::nullopt;
}

// The part that is asked for; null if there is none.
Slice select(const Units& units, Slice text, sb4 position, size_t count) {
  const std::optional<size_t> before = units_before(units, text, position);
  if (!before) return {};
  // Only where a supplementary character counts as two can the position fall inside a unit.
  if (*before != 0 && units.pass(text, *before) < *before) {
    if (units.take(text).empty()) return {};
    --count;
  }
  if (text.empty()) return {};
  if (count >= text.size() && !units.has_shifts()) return text;
  Slice rest = text;
  const bool has_all = units.pass(rest, count) == count;
  // The bytes of a cut last character follow as one more.
  return has_all || units.width(rest) != 0 ? text.first(text.distance_to(rest)) : text;
}

// The whole characters among some bytes of a text, and the bytes of split ones on either side.
struct ByteRange {
  size_t split_before = 0;
  ByteSpan whole;
  size_t split_after = 0;
};

ByteRange split_at_characters(const Units& characters, ByteSpan text, ByteSpan bytes) {
  const size_t start = bytes.data() - text.data();
  const size_t before = std::min(characters.boundary_from(text, 0, start) - start, bytes.size());
  const ByteSpan rest = bytes.subspan(before);
  // What the text itself cuts is not split here.
  if (rest.data() + rest.size() == text.data() + text.size()) return {before, rest, 0};
  const size_t whole = characters.whole_within(text.subspan(start + before), rest.size());
  return {before, rest.first(whole), rest.size() - whole};
}

Excerpt copy_with_blanks(const Charset& charset, const Units& characters, ByteRange range,
                         MutableByteSpan out) {
  const text::Character blank = charset.pad_character();
  text::TextWriter writer(out.data(), out.size());
  const auto put_blanks = [&](size_t count) {
    const bool fits = count <= writer.room();
    writer.repeat(blank, std::min(count, writer.room()));
    return fits;
  };
  const bool fits = put_blanks(range.split_before) && put_text(writer, characters, {range.whole}) &&
                    put_blanks(range.split_after);
  // UTF-8 also has blanks for the character that the end of the output splits.
  if (!fits && charset.kind() == EncodingKind::kUtf8) put_blanks(writer.room());
  return {out.data(), writer.size(), !fits};
}

Excerpt excerpt_of_bytes(const Charset& charset, ByteSpan text, ByteSpan bytes, ub4 flags,
                         MutableByteSpan out, lxglo& glo) {
  if (charset.is_shift_sensitive() || (flags & LXK_RAW_BYTES) != 0) {
    return excerpt_of(text, {bytes}, Units::bytes(), out);
  }
  const Units characters(charset, whole_unit(charset), glo);
  const ByteRange range = split_at_characters(characters, text, bytes);
  if (out.data() == nullptr || charset.in_units() || (flags & LXK_SUBSTR_NO_BLANKS) != 0) {
    return excerpt_of(text, {range.whole}, characters, out);
  }
  return copy_with_blanks(charset, characters, range, out);
}

}  // namespace

ub1* lxkSubstr(size_t* result_length, void* out, size_t capacity, const void* text, size_t length,
               sb4 position, sb4 count, ub4 flags, lxkstatus* status, const lxhnd* handle,
               lxglo* glo) {
  report(status, LXK_STATUS_OK);
  *result_length = 0;
  auto* const nothing = static_cast<ub1*>(out);
  if (text == nullptr || count < 1 || (out != nullptr && capacity == 0)) return nothing;

  const Charset charset(*handle, *glo);
  const bool in_bytes = (flags & LXK_BYTES) != 0 || has_switched_runs(charset);
  const locale::ShortfallWatch watch(*glo);
  const Units units(charset, in_bytes ? Unit::kByte : unit_of_flags(charset, flags), *glo);
  if (watch.report()) {
    report(status, LXK_STATUS_BAD_CHARSET);
    return nothing;
  }
  const ByteSpan whole = byte_span(text, length);
  const Slice part = select(units, units.open(whole), position, count);
  if (part.bytes().data() == nullptr) return nothing;

  const MutableByteSpan buffer = text::output_span(out, capacity);
  const auto excerpt = [&] {
    if (in_bytes) return excerpt_of_bytes(charset, whole, part.bytes(), flags, buffer, *glo);
    if (units.unit() != Unit::kComplete) return excerpt_of(whole, part, units, buffer);
    // A cut keeps as many code points of a complete character as fit.
    return excerpt_of(whole, part, Units(charset, Unit::kCodePoint, *glo), buffer);
  };
  const Excerpt result = excerpt();
  if (result.cut) report_cut(*glo, status);
  *result_length = result.length;
  return const_cast<ub1*>(result.start);
}
