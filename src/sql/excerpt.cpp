/*
 * Hands back a part of a text in one of two ways: without an output buffer, as a pointer and
 * length into the text itself; with one, as a copy that ends between two units. Sets with shift
 * bytes take their own path in both.
 */
#include "sql/excerpt.h"

namespace tessel::sql {
namespace {

// Where it can be had without copying, the part begins and ends in single-byte mode.
ByteSpan with_own_shift_bytes(ByteSpan text, Slice part, const Units& units) {
  const text::ShiftBytes shifts = units.shift_bytes();
  if (part.empty()) return part.bytes();
  size_t start = Slice{text}.distance_to(part);
  size_t end = start + part.size();
  // A part that starts in shifted mode needs the byte that switched to it, and can have it only if
  // that stands right before. A switch as its last byte would open an empty run, so that is
  // dropped.
  if (part.shifted() && text[start - 1] == shifts.out) --start;
  if (text[end - 1] == shifts.out) --end;
  return text.subspan(start, end - start);
}

}  // namespace

Excerpt excerpt_of(ByteSpan text, const Slice& part, const Units& units, MutableByteSpan out) {
  if (out.data() == nullptr) {
    const ByteSpan bytes =
        units.has_shifts() ? with_own_shift_bytes(text, part, units) : part.bytes();
    return {bytes.data(), bytes.size()};
  }
  if (!units.has_shifts()) {
    const bool fits = part.size() <= out.size();
    const ByteSpan kept =
        fits ? part.bytes() : part.bytes().first(units.whole_within(part.bytes(), out.size()));
    copy_bytes(out.data(), kept);
    return {out.data(), kept.size(), !fits};
  }
  text::TextWriter writer(out.data(), out.size(), units.shift_bytes());
  writer.keep_room_to_close();
  const bool fits = put_text(writer, units, part);
  writer.close();
  return {out.data(), writer.size(), !fits};
}

}  // namespace tessel::sql
