// From the C cursor to a Reader or a TextWriter, and back.
//
//   const Charset charset(*in->handle, *glo);
//   AnyReader reader = reader_at(*in, charset, length);
//   TextWriter writer = writer_at(*out, room);
//   ...
//   catch_up(*in, reader);
//   return catch_up(*out, writer);
#pragma once

#include <tesselcore/text_cursor.h>

#include "text/charset.h"
#include "text/reader.h"
#include "text/writer.h"

namespace tessel::text {

// What lies ahead of a cursor, up to `limit` bytes.
inline ByteSpan rest_of(const lxmcur& cursor, size_t limit = kUnbounded) {
  return input_span(cursor.position, std::min(LXMCUR_REMAINING(&cursor), limit));
}

inline AnyEncoding encoding_at(const lxmcur& cursor, const uint16_t* classes) {
  const lxhnd& handle = *cursor.handle;
  return {encoding_kind(handle), classes, shift_bytes_of(handle), cursor.shifted != 0};
}

// The character that `text` begins with; empty at its end and when it is cut. A text without a
// length may end at any NUL, so there a character that would take one in is cut too.
template <Encoding E>
ByteSpan first_character(const E& encoding, ByteSpan text) {
  const size_t width = encoding.width(text);
  if (ending_of(text) == Ending::kNul) {
    if (encoding.at_nul(text)) return text.first(encoding.nul_width());
    for (size_t at = encoding.nul_width(); at < width; at += encoding.nul_width()) {
      if (encoding.at_nul(text.subspan(at))) return {};
    }
  }
  return text.first(width);
}

inline ByteSpan character_at(const lxmcur& cursor, const Charset& charset) {
  return first_character(charset.encoding(cursor.shifted != 0), rest_of(cursor));
}

// Moves over the current character and the shift bytes after it, and returns the bytes passed. At
// the end or on a cut character, moves one byte and returns 0.
inline size_t step(lxmcur& cursor, AnyEncoding encoding) {
  const ByteSpan text = rest_of(cursor);
  const bool nul_ended = ending_of(text) == Ending::kNul;
  size_t passed = first_character(encoding, text).size();
  if (passed == 0) {
    // 16-bit text without a length has to stay in step, or its terminator would be missed.
    cursor.position += nul_ended ? encoding.nul_width() : 1;
    return 0;
  }
  if (encoding.kind() == EncodingKind::kShift && (text[0] != 0 || !nul_ended)) {
    passed += encoding.pass_shifts(text.subspan(passed));
    cursor.shifted = encoding.shifted();
  }
  cursor.position += passed;
  return passed;
}

// A reading cursor on part of a text that begins in the mode `shifted`.
inline lxmcur cursor_on(ByteSpan text, bool shifted, const lxhnd& handle, lxglo& glo) {
  lxmcur cursor;
  lxmvopen(text.data(), text.size(), &cursor, &handle, &glo, /*no_skip=*/1, shifted);
  cursor.writing = 0;
  return cursor;
}

// Steps back over a shift byte just before the position, undoing it. Returns whether there was one.
bool take_back_shift(lxmcur& cursor);

inline AnyReader reader_at(const lxmcur& cursor, const Charset& charset, size_t limit = kUnbounded,
                           Ending ending = Ending::kLength) {
  return {charset.encoding(cursor.shifted != 0), rest_of(cursor, limit), ending};
}

// Bounded by `room` alone; and by the cursor's buffer as well.
inline TextWriter unchecked_writer_at(const lxmcur& cursor, size_t room = kUnbounded) {
  return {cursor.position, room, shift_bytes_of(*cursor.handle), cursor.shifted != 0};
}
inline TextWriter writer_at(const lxmcur& cursor, size_t room = kUnbounded) {
  return unchecked_writer_at(cursor, rest_of(cursor, room).size());
}

// These move a cursor to where the reader or writer made from it has got, and return the distance.
template <Encoding E>
size_t catch_up(lxmcur& cursor, const Reader<E>& reader) {
  cursor.position += reader.offset();
  cursor.shifted = reader.shifted();
  return reader.offset();
}
inline size_t catch_up(lxmcur& cursor, const TextWriter& writer) {
  cursor.position += writer.size();
  cursor.shifted = writer.shifted();
  return writer.size();
}

}  // namespace tessel::text
