/*
 * Joins two texts in one buffer, unit by unit, and reports a cut if they do not fit.
 */
#include <tesselcore/sql_string.h>

#include "sql/conventions.h"
#include "sql/units.h"

using namespace tessel;
using namespace tessel::sql;

size_t lxkConcat(void* out, size_t capacity, const void* text1, size_t length1, const void* text2,
                 size_t length2, lxkstatus* status, const lxhnd* handle, lxglo* glo) {
  // This leaves before *status is written.
  if (length1 == 0 && length2 == 0) return 0;
  report(status, LXK_STATUS_OK);
  const Charset charset(*handle, *glo);
  const Units units(charset, whole_unit(charset), *glo);
  text::TextWriter writer(out, capacity, charset.shift_bytes());
  writer.keep_room_to_close();
  const auto append = [&](ByteSpan text) { return put_text(writer, units, units.open(text)); };
  ByteSpan first = byte_span(text1, length1);
  // In 16-bit units, a first text of 5 bytes is joined as 4. With no second text, the odd byte
  // goes on to put_text().
  if (charset.in_units() && first.size() % 2 != 0 && length2 != 0) {
    // An odd byte would put all that follows out of step.
    first = first.first(first.size() - 1);
    locale::set_status(*glo, LX_STATUS_CUT_CHARACTER);
  }
  // Once the first text is cut, the second is not tried, so nothing follows a gap.
  if (!append(first) || !append(byte_span(text2, length2))) report_cut(*glo, status);
  writer.close();
  return writer.size();
}
