// One character of a handle's own set to its code point, and back.
#include "text/charset.h"
#include "text/damage.h"
#include "text/outcome.h"
#include "text/reader.h"
#include "text/writer.h"
#include "unicode/character_data.h"

using namespace tessel;

// Turns the first character of a NUL-terminated text into a code point, and writes a code point in
// the handle's set. Reading must settle the character's width as well as its value, because the
// bytes used are noted in the global state.
ub4 lxu4GUb1AbstChar(const lxhnd* handle, const void* text) {
  const text::Charset charset(*handle, *handle->glo);
  const text::AnyReader reader(charset.encoding(), text::input_span(text, text::kUnbounded),
                               text::Ending::kNul);
  ByteSpan character = reader.peek();
  if (character.empty())
    character = reader.rest().first(charset.nul_width());  // a NUL, or cut by one
  uint32_t value = charset.to_unicode(character);
  // A replacement character can stand for damaged bytes, so their width is worked out again from
  // the announced one.
  if (value == kReplacementCharacter && !charset.in_units()) {
    const size_t announced = charset.encoding(reader.shifted()).announced_width(reader.rest());
    character =
        reader.rest().first(text::damaged_width(charset.object(), announced, reader.rest()));
  }
  if (is_packed_pair(value) && !is_surrogate_pair(value)) {
    // Only the first unit is used up: 0xD8410041 becomes 0xD841, and 0x0041 stays for the next
    // read.
    character = character.first(2);
    value >>= 16;  // a lone high surrogate
  }
  if (charset.id() != LX_CHARSET_AL16UTF16) {
    text::note_bytes_read(*handle->glo, reader.offset() + character.size());
  }
  return unpack_code_point(value);
}

ub4 lxu4PUb1AbstChar(const lxhnd* handle, void* out, ub4 code_point) {
  const text::Charset charset(*handle, *handle->glo);
  text::TextWriter writer(out, text::kUnbounded, charset.shift_bytes());
  writer.put(charset.from_unicode(unicode::key_of(code_point), LX_REPLACE_BY_VALUE, *handle->glo));
  // Counts any shift bytes the writer added, not just the character.
  return static_cast<ub4>(writer.size());
}
