// Damaged text. A cut or malformed character keeps its bytes, and takes no neighbour along: to a
// function that rewrites characters, "caf\xE9,42" in AL32UTF8 is "caf", a damaged byte and ",42".
#pragma once

#include "sql/conventions.h"
#include "sql/units.h"
#include "text/damage.h"

namespace tessel::sql {

// Takes all before the next damage off a text. That is nearly always the whole text.
ByteSpan take_sound(const Charset& charset, ByteSpan& text);
// Takes the damaged bytes that come next; none at the end of the text.
ByteSpan take_damaged(const Charset& charset, ByteSpan& text);

// What a reader stands on, where that has no value, as far as a conversion takes it for one
// character. Empty at the end, and if it is cut.
template <typename Reader>
ByteSpan malformed_character(const Charset& charset, const Reader& reader) {
  const ByteSpan rest = reader.rest();
  if (rest.empty() || charset.in_units()) return reader.peek();
  const size_t announced = charset.encoding(reader.shifted()).announced_width(rest);
  const size_t width = text::damaged_width(charset.object(), announced, rest);
  return rest.first(width <= rest.size() ? width : 0);
}

// Rewrites the sound parts of a text by `rewrite(out, part)`, which returns the bytes written and
// leaves its status in the area. Any but LX_STATUS_OK ends the work.
template <typename Rewrite>
size_t rewrite_sound_parts(const Charset& charset, MutableByteSpan out, ByteSpan text, lxglo& glo,
                           Rewrite rewrite) {
  size_t part_size = rewrite(out, take_sound(charset, text));
  size_t written = part_size;
  while (!text.empty() && locale::status(glo) == LX_STATUS_OK) {
    // The part has ended in single-byte mode. Two damaged characters stay apart.
    const text::ShiftBytes shifts = charset.shift_bytes();
    const bool reopens = shifts.used && part_size != 0 && out[written - 1] == shifts.in;
    if (reopens) --written;
    text::TextWriter writer(out.data() + written, out.size() - written, shifts, reopens);
    writer.keep_room_to_close();
    const bool fits = put_cut_bytes(writer, {take_damaged(charset, text), shifts.used});
    writer.close();
    written += writer.size();
    if (!fits) report_cut(glo);
    if (!fits || text.empty()) break;
    part_size = rewrite(out.subspan(written), take_sound(charset, text));
    written += part_size;
  }
  return written;
}

}  // namespace tessel::sql
