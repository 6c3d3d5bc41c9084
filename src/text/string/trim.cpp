// Shortening a text: without its trailing blanks, and to a length in place.
#include <tesselcore/text_string.h>

#include "text/cursor.h"
#include "text/outcome.h"
#include "text/string/boundary.h"
#include "text/string/units.h"

using namespace tessel;
using namespace tessel::text;

namespace {

bool is_blank(const Charset& charset, ByteSpan character, ub4 flags) {
  if ((flags & LX_BLANK_PAD_ONLY) != 0) return same_bytes(character, charset.pad_character());
  if (character.size() > 1 && (flags & LX_BLANK_MULTIBYTE_TOO) == 0) return false;
  return (charset.class_of(character) & LX_CLASS_SPACE) != 0;
}

// The first `most` characters, or the units of 16-bit text.
Extent first_characters(const Charset& charset, ByteSpan text, size_t most, Ending ending) {
  if (!charset.is_single_byte() && !charset.in_units())
    return measure_characters(charset, text, ending, most);
  const size_t width = charset.nul_width();
  const size_t count = std::min(before_end(text, width, ending).size() / width, most);
  return {count * width, count};
}

// Whether a blank can be told from the end of a text: there are no shift bytes, and it is one byte,
// or one unit of 16-bit text.
bool has_plain_blanks(const Charset& charset, ub4 flags) {
  if (charset.is_single_byte() || charset.in_units()) return true;
  if (charset.is_shift_sensitive()) return false;
  return (flags & LX_BLANK_PAD_ONLY) != 0 ? charset.pad_character().size() == 1
                                          : (flags & LX_BLANK_MULTIBYTE_TOO) == 0;
}

// Where the row of equal units begins that some text ends with.
size_t start_of_last_row(ByteSpan text, size_t width) {
  uint8_t row[sizeof(uint64_t)];
  for (size_t at = 0; at < sizeof row; at += width) copy_bytes(row + at, text.last(width));
  size_t start = text.size() - width;
  while (start >= sizeof row && same_bytes(text.subspan(start - sizeof row, sizeof row), row))
    start -= sizeof row;
  while (start != 0 && same_bytes(text.subspan(start - width, width), text.last(width)))
    start -= width;
  return start;
}

Extent without_plain_blanks(const Charset& charset, ByteSpan text, Extent whole, ub4 flags) {
  const size_t width = charset.nul_width();
  size_t end = whole.bytes;
  while (end != 0 && is_blank(charset, text.subspan(end - width, width), flags))
    end = start_of_last_row(text.first(end), width);
  // What looks like the first of them may be the last byte of a longer character.
  if (width == 1) end = boundary_from(charset.encoding(), text, 0, end);
  return {end, whole.characters - (whole.bytes - end) / width};
}

Extent without_blanks(const Charset& charset, ByteSpan text, size_t most, ub4 flags, lxglo& glo) {
  const Ending ending = nul_unless_raw(flags, text);
  const auto note_end = [&](size_t end) {
    const bool at_nul = charset.encoding().at_nul(text.subspan(end));
    note_bytes_read(glo, end + (at_nul ? charset.nul_width() : 0));
  };
  // Without a length, the text may end with the last character that is wanted.
  if (has_plain_blanks(charset, flags) && (most == SIZE_MAX || !is_unbounded(text.size()))) {
    const Extent whole = first_characters(charset, text, most, ending);
    note_end(whole.bytes);
    return without_plain_blanks(charset, text, whole, flags);
  }
  Reader reader(charset.unitwise(), text, ending);
  Extent kept;
  size_t count = 0;
  for (ByteSpan character; count < most && !(character = reader.next()).empty();) {
    ++count;
    if (!is_blank(charset, character, flags)) kept = {reader.offset(), count};
  }
  note_end(reader.offset());
  return kept;
}

// UTF16 has a rule of its own, which knows no NUL within a length.
Extent without_blank_units(ByteSpan text, size_t most, ub4 flags, lxglo& glo) {
  const bool pad_only = (flags & LX_BLANK_PAD_ONLY) != 0;
  size_t count = std::min(before_end(text, 2, ending_of(text)).size() / 2, most);
  for (; count > 0; --count) {
    const auto unit = load<uint16_t>(&text[2 * (count - 1)]);
    const bool other_space = unit == '\t' || unit == '\n' || unit == '\r';
    if (unit != ' ' && (pad_only || !other_space)) break;
  }
  return {note_bytes_read(glo, 2 * count), count};
}

// Keeps the characters that leave room for the closing shift-in byte. A text that has a NUL, which
// is then its last byte, keeps that as well.
size_t truncate_shifted(const Charset& charset, MutableByteSpan text, Ending ending, lxglo& glo) {
  AnyReader reader(charset.encoding(), text, ending);
  const size_t closing = ending == Ending::kNul && !text.empty() && text.back() == 0 ? 2 : 1;
  size_t end = 0;  // of the last character kept, without the shift bytes after it
  bool shifted = false;
  for (ByteSpan character; !(character = reader.peek()).empty(); reader.advance(character)) {
    if (reader.shifted() && character.size() + closing > reader.rest().size()) break;
    end = reader.offset() + character.size();
    shifted = reader.shifted();
  }
  const bool terminated = !reader.shifted() && reader.pass_terminator() != 0;
  note_bytes_read(glo, reader.offset());
  if (terminated) return reader.offset();
  TextWriter writer(text.data() + end, text.size() - end, charset.shift_bytes(), shifted);
  writer.close();
  if (ending == Ending::kNul) writer.terminate(1);
  return end + writer.size();
}

}  // namespace

size_t lxsCntXExc(const void* text, size_t* length, size_t* count, ub4 flags, const lxhnd* handle,
                  lxglo* glo) {
  const ByteSpan input = input_span(text, *length);
  const size_t most = count != nullptr ? *count : SIZE_MAX;
  Extent kept;
  if (handle->charset_slot == LX_CHARSET_UTF16) {
    locale::clear_warning(*glo);
    const bool misaligned = !input.empty() && reinterpret_cast<uintptr_t>(text) % 2 != 0;
    if (misaligned) return give_up(*glo, LX_STATUS_MISALIGNED);
    clear_status(*glo);
    kept = without_blank_units(input, most, flags, *glo);
  } else {
    kept = without_blanks(Charset(*handle, *glo), input, most, flags, *glo);
  }
  if (count != nullptr) *count = kept.characters;
  *length = kept.bytes;
  return kept.bytes;
}

size_t lxsCntExc(const void* text, size_t length, ub4 flags, const lxhnd* handle, lxglo* glo) {
  size_t count = SIZE_MAX;
  const size_t bytes = lxsCntXExc(text, &length, &count, flags, handle, glo);
  results(*glo).lxloccwr = bytes != 0 ? count : 0;
  return bytes;
}

size_t lxsTrnStr(void* text, size_t length, ub4 flags, const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  const ByteSpan input = input_span(text, length);
  const Ending ending = nul_unless_raw(flags, input);
  // The buffer is known to reach only as far as the terminator.
  if (ending == Ending::kNul) length = through_nul(input, charset.nul_width()).size();
  const MutableByteSpan buffer = output_span(text, length);
  if (charset.is_shift_sensitive()) return truncate_shifted(charset, buffer, ending, *glo);
  if (charset.in_units() && ending == Ending::kNul) {
    return note_bytes_read(*glo, through_nul(buffer, 2).size());
  }
  const size_t kept = whole_characters(charset, buffer, ending).bytes;
  if (ending == Ending::kLength || charset.is_single_byte() || kept == buffer.size()) {
    return note_bytes_read(*glo, kept);
  }
  if (buffer[kept] == 0) return note_bytes_read(*glo, kept + 1);
  buffer[kept] = 0;
  return note_bytes_read(*glo, kept) + 1;
}
