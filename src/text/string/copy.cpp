// Copying and appending within one character set.
#include "text/string/copy.h"

#include <tesselcore/text_string.h>

#include "locale/shortfall.h"
#include "text/cursor.h"
#include "text/outcome.h"
#include "text/string/boundary.h"

using namespace tessel;
using namespace tessel::text;

namespace {

// The longest prefix of shift-sensitive text that fits in `room` bytes together with the shift-in
// byte that it then needs. The text's own shift bytes are kept as they stand.
struct ShiftedPrefix {
  size_t length = 0;
  bool shifted = false;
};

// While `shifted` is set, at least one byte of room stays free for the shift-in byte. Take a
// shift-out byte and two characters of two bytes. With room for 5, the shift-out byte and the
// first character are taken; 2 bytes are left, and another character would need 3 with its
// shift-in byte. With room for 6, both characters fit.
ShiftedPrefix shifted_prefix(ShiftBytes shifts, ByteSpan text, size_t room) {
  ShiftedPrefix taken;
  const size_t run = shifts.width + 1;  // a character and one of the shift bytes around it
  while (taken.length < std::min(text.size(), room)) {
    const ByteSpan rest = text.subspan(taken.length);
    const size_t left = room - taken.length;
    size_t width = 1;
    if (rest[0] == shifts.out) {
      if (rest.size() < run || left < run) break;
      // A shift-out byte, a character of two bytes and the shift-in byte take four, so with three
      // left only a shift-in byte may come next.
      if (left == run && (rest[1] != shifts.in || rest[2] == shifts.out)) break;
      taken.shifted = true;
    } else if (rest[0] == shifts.in) {
      taken.shifted = false;
    } else if (taken.shifted) {
      width = shifts.width;
      if (rest.size() < width || left < run) break;
    }
    taken.length += width;
  }
  return taken;
}

// Copies what fits, closed, and returns the bytes read.
size_t copy_closed(const Charset& charset, ByteSpan text, Ending ending, TextWriter& writer) {
  if (!charset.is_shift_sensitive()) {
    const size_t length = whole_characters(charset, prefix(text, writer.room()), ending).bytes;
    writer.append(text.first(length));
    return length;
  }
  const ShiftBytes shifts = charset.shift_bytes();
  // This keeps the search for the NUL within what can be copied. The one byte beyond the room
  // stays in view so that a shift-out byte there is noticed below.
  if (ending == Ending::kNul) text = before_nul(prefix(text, writer.room() + 1), 1);
  const ShiftedPrefix taken = shifted_prefix(shifts, text, writer.room());
  const bool shift_out_follows = taken.length < text.size() && text[taken.length] == shifts.out;
  writer.append(text.first(taken.length));
  if (taken.shifted) writer.append({&shifts.in, 1});
  // A shift-out byte at which the copy stopped counts as read although it is not written, and the
  // shift-in byte added above is not counted, so bytes read and written can differ.
  return taken.length + (shift_out_follows ? 1 : 0);
}

// Copies what fits from a reader that has not moved yet. Returns the characters copied, which may
// be 0 for "not counted" when the text is raw. With `eager_shift`, a character that does not fit
// still gets its shift byte.
size_t copy_open(const Charset& charset, AnyReader& reader, Ending ending, TextWriter& writer,
                 bool eager_shift) {
  if (charset.is_shift_sensitive()) {
    const size_t count = copy_characters(reader, writer);
    if (eager_shift && !reader.peek().empty()) writer.shift_to(reader.shifted());
    return count;
  }
  const Extent whole = whole_characters(charset, prefix(reader.rest(), writer.room()), ending);
  writer.append(reader.rest().first(whole.bytes));
  reader.advance(whole.bytes);
  return whole.characters;
}

size_t finish_output(lxmcur& out, const TextWriter& writer, size_t characters) {
  // No characters but some bytes means that they were not counted. The cursor's total would then
  // be wrong, so it goes back to 0, even from 10. In shift-sensitive text a count of 0 is real, as
  // when only a shift byte was written.
  const bool counted = characters != 0 || writer.size() == 0 || out.shift_sensitive != 0;
  out.written = counted ? out.written + characters : 0;
  return catch_up(out, writer);
}

// The bytes of a text whose length is given in characters, or those up to and with its NUL. Since
// the true size is not known, nothing is read after the last character but the one byte that has to
// follow a double-byte one, and that is taken if it is a shift byte.
size_t bytes_of_characters(const Charset& charset, const void* text, size_t count, Ending ending) {
  Reader reader(charset.unitwise(), input_span(text, kUnbounded), ending);
  // `count` must be at least 1, or this wraps to SIZE_MAX. The last character is only peeked at,
  // because advance() would go on to examine the bytes after it.
  reader.pass(count - 1);
  const ByteSpan last = reader.peek();
  // The text ended early. Its NUL is included so that the reader made from this length can still
  // find it.
  if (last.empty()) return reader.offset() + through_nul(reader.rest(), charset.nul_width()).size();
  const bool closed =
      reader.shifted() && charset.shift_bytes().contains(reader.rest()[last.size()]);
  return reader.offset() + last.size() + (closed ? 1 : 0);
}

// Only a walk tells the mode: the text may have been left in double-byte mode, or have a shift-in
// byte that closes nothing.
bool ends_shifted(const Charset& charset, ByteSpan text) {
  AnyReader reader(charset.encoding(), text);
  reader.pass();
  return reader.shifted();
}

size_t nul_ended_size(const Charset& charset, const void* text) {
  return through_nul(input_span(text, kUnbounded), charset.nul_width()).size();
}

}  // namespace

// Gives bytes, not units, and leaves out the terminator: three units give 6. The text must have a
// 16-bit NUL, as nothing else bounds the search.
size_t lxsulen(const void* text) { return before_nul(input_span(text, kUnbounded), 2).size(); }

size_t lxsCpStr(void* out, size_t size, const void* text, size_t length, ub4 flags,
                const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  const size_t nul_width = charset.nul_width();
  const ByteSpan input = input_span(text, length);
  const Ending ending = nul_if_flagged(flags, input);
  TextWriter writer(out, size);
  if (size == 0) return give_up(*glo, LX_STATUS_OK);

  size_t read = copy_closed(charset, input, ending, writer);
  if (ending == Ending::kNul) {
    // The copy may also have stopped for lack of room, so the terminator counts as read only if it
    // really comes next.
    if (charset.encoding().at_nul(input.subspan(read))) read += nul_width;
    writer.terminate(length == 0 ? std::min(nul_width, size) : nul_width);
  }
  clear_status(*glo);
  note_bytes_read(*glo, read);
  return writer.size();
}

size_t lxoCpStr(lxmcur* out, size_t room, lxmcur* in, size_t length, ub4 flags, lxglo* glo) {
  note_characters(*glo, 0, 0);
  if (length == 0 || room == 0) return give_up(*glo, LX_STATUS_OK);
  const Charset charset(*in->handle, *glo);
  const bool fixed_width = charset.is_single_byte() || charset.in_units();
  const ByteSpan input = rest_of(*in, length);
  const Ending ending = fixed_width ? nul_if_flagged(flags, input) : nul_unless_raw(flags, input);
  AnyReader reader = reader_at(*in, charset, length, ending);
  TextWriter writer = writer_at(*out, room);

  size_t characters = copy_open(charset, reader, ending, writer, /*eager_shift=*/true);
  // The terminator is written and counted here, unlike in lxoCpToOp(), which only passes it in the
  // input and counts it as read.
  if (copy_terminator(reader, writer, charset.nul_width())) ++characters;
  clear_status(*glo);
  note_bytes_read(*glo, catch_up(*in, reader));
  note_characters(*glo, characters, characters);
  return finish_output(*out, writer, characters);
}

size_t lxoCpToOp(lxmcur* out, size_t room, const void* text, size_t length, ub4 flags, lxglo* glo) {
  note_characters(*glo, 0, 0);
  if (length == 0 || room == 0) return give_up(*glo, LX_STATUS_OK);
  const Charset charset(*out->handle, *glo);
  const Ending ending = nul_unless_raw(flags, input_span(text, length));
  // Shift-sensitive sets take `length` as bytes unless the flag says characters; the others take
  // it as characters unless the text is raw or flagged as ending at its NUL.
  const bool counts_characters = charset.is_shift_sensitive()
                                     ? (flags & LX_TEXT_LENGTH_IN_CHARACTERS) != 0
                                     : (flags & (LX_TEXT_RAW | LX_TEXT_NUL_ENDED)) == 0;
  TextWriter writer = writer_at(*out, room);
  if (counts_characters) {
    // Each character takes at least a byte, so one more than the room is enough to fill the output
    // and meet what follows. The limit also keeps a large count from reading far past what can be
    // copied.
    length = bytes_of_characters(charset, text, std::min(length, writer.room() + 1), ending);
  }
  AnyReader reader(charset.encoding(), input_span(text, length), ending);

  const size_t characters = copy_open(charset, reader, ending, writer, ending == Ending::kLength);
  const bool terminated = reader.pass_terminator() != 0;
  clear_status(*glo);
  note_bytes_read(*glo, reader.offset());
  note_characters(*glo, characters + (terminated ? 1 : 0), characters);
  return finish_output(*out, writer, characters);
}

size_t lxoCpDisp(lxmcur* out, size_t room, lxmcur* in, size_t length, size_t columns, ub4 flags,
                 lxglo* glo) {
  if (length == 0 || room == 0) return give_up(*glo, LX_STATUS_OK);
  const locale::ShortfallWatch watch(*glo);
  const Charset charset(*in->handle, *glo);
  const bool shifts_take_columns = (flags & LX_COLUMNS_FOR_SHIFTS) != 0;
  AnyReader reader = reader_at(*in, charset, length, nul_unless_raw(flags, rest_of(*in, length)));
  TextWriter writer = writer_at(*out, room);

  const auto pay_for_shifts = [&](size_t count) {
    // Stops at 0, since `columns` is unsigned: a shift byte after the last character that fits is
    // passed even if no column is left for it.
    if (shifts_take_columns) columns -= std::min(columns, count);
  };
  pay_for_shifts(reader.offset());
  for (ByteSpan character; !(character = reader.peek()).empty();) {
    const size_t width = charset.columns(character);
    // The column test must come first, because put() already writes the character.
    if (width > columns || !writer.put(character)) break;
    columns -= width;
    // Taken before advance(), which also passes the shift bytes that follow; the distance from
    // here to the new offset is their number.
    const size_t end = reader.offset() + character.size();
    reader.advance(character);
    pay_for_shifts(reader.offset() - end);
  }
  if (!(writer.shifted() && shifts_take_columns)) {
    copy_terminator(reader, writer, charset.nul_width());
  }
  clear_status(*glo);
  // This follows clear_status(), which would wipe out any status set by it.
  watch.report();
  note_bytes_read(*glo, catch_up(*in, reader));
  return catch_up(*out, writer);
}

size_t lxsCatStr(void* buffer, size_t size, const void* text, size_t length, ub4,
                 const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  const size_t nul_width = charset.nul_width();
  note_bytes_written(*glo, 0);
  if (length == 0) return give_up(*glo, LX_STATUS_OK);
  const size_t end = before_nul(input_span(buffer, size), nul_width).size();
  // Also the way out for a buffer without a NUL: `end` then covers all its whole units and leaves
  // no room for a terminator.
  if (size - end < nul_width) return give_up(*glo, LX_STATUS_OK);

  lxmcur out;
  lxmopen(buffer, size, &out, handle, glo, 1);
  out.position += end;
  take_back_shift(out);
  if (charset.is_shift_sensitive()) {
    // A newly opened cursor cannot know the mode at the place where the addition begins, so the
    // bytes before it are walked.
    out.shifted = ends_shifted(charset, {out.start, LXMCUR_OFFSET(&out)});
  }
  AnyReader reader(charset.encoding(), input_span(text, length), Ending::kNul);
  TextWriter writer = writer_at(out);
  copy_open(charset, reader, Ending::kNul, writer, /*eager_shift=*/false);
  if (!copy_terminator(reader, writer, nul_width) && writer.size() == 0)
    writer.terminate(nul_width);
  clear_status(*glo);
  note_bytes_read(*glo, reader.offset());
  // `out` has not followed the writer, so its offset is still where the addition began. With 5
  // bytes kept and 4 added, 9 are noted but 4 returned.
  note_bytes_written(*glo, LXMCUR_OFFSET(&out) + writer.size());
  return writer.size();
}

// No size is checked: `text` must have a NUL, and `out` room for the text with it. The two may
// overlap.
size_t lxscop(void* out, const void* text, const lxhnd* handle, lxglo* glo) {
  const size_t size = nul_ended_size(Charset(*handle, *glo), text);
  std::memmove(out, text, size);
  return note_bytes_read(*glo, size);
}

// Where the first text closes a double-byte run and the second opens one, both shift bytes at the
// seam are dropped to join the runs. Say each text is a shift-out byte, a two-byte character, a
// shift-in byte and a NUL. Then `end` is 4, and 4 bytes are copied to offset 3 from the addition's
// second byte on. That notes 5 bytes read and 7 written, and returns 4. Both texts need a NUL, and
// `out` the room.
size_t lxscat(void* out, const void* text, const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  const ShiftBytes shifts = charset.shift_bytes();
  auto* joined = static_cast<uint8_t*>(out);
  const auto* addition = static_cast<const uint8_t*>(text);
  const size_t end = nul_ended_size(charset, out) - charset.nul_width();
  const bool pair_at_seam = shifts.used && end != 0 && joined[end - 1] == shifts.in &&
                            addition[0] == shifts.out && ends_shifted(charset, {joined, end - 1});
  const size_t dropped = pair_at_seam ? 1 : 0;

  const size_t copied = lxscop(joined + end - dropped, addition + dropped, handle, glo);
  note_bytes_read(*glo, copied + dropped);
  note_bytes_written(*glo, end - dropped + copied);
  return copied;
}

size_t lxsCnvEqui(void* out, size_t size, const void* text, size_t length, ub4 flags,
                  const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  if (size < charset.nul_width()) return give_up(*glo, LX_STATUS_OK);
  if (charset.in_units()) flags = 0;
  const bool to_multibyte = (flags & LX_FORM_MULTIBYTE) != 0;
  const bool to_single_byte = (flags & LX_FORM_SINGLE_BYTE) != 0;
  Reader reader(charset.unitwise(), input_span(text, length), Ending::kNul);
  TextWriter writer(out, size, charset.shift_bytes());
  writer.keep_room_to_close();

  for (ByteSpan character; !(character = reader.peek()).empty(); reader.advance(character)) {
    // The room is tested with the changed character, whose length may differ from that of the one
    // read. The reader moves only after a successful put(), so a character that does not fit is
    // not counted as read.
    if (!writer.put(charset.change_form(character, to_multibyte, to_single_byte))) break;
  }
  // Closing must come before the terminator, or the shift-in byte would follow the NUL.
  writer.close();
  writer.terminate(charset.nul_width());
  reader.pass_terminator();
  clear_status(*glo);
  note_bytes_read(*glo, reader.offset());
  return writer.size();
}
