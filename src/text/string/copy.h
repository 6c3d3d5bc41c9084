// The copying loop that cannot be a block move: that of shift-sensitive text.
#pragma once

#include "text/reader.h"
#include "text/writer.h"

namespace tessel::text {

// Copies characters until the reader or the writer stops, and returns how many.
template <Encoding E>
size_t copy_characters(Reader<E>& reader, TextWriter& writer) {
  size_t count = 0;
  for (ByteSpan character; !(character = reader.peek()).empty() && writer.put(character); ++count) {
    reader.advance(character);
  }
  return count;
}

// Copies the terminator if the reader stands on it and it fits.
template <Encoding E>
bool copy_terminator(Reader<E>& reader, TextWriter& writer, size_t nul_width) {
  return reader.at_terminator() && writer.terminate(nul_width) && reader.pass_terminator() != 0;
}

}  // namespace tessel::text
