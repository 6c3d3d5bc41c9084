// CHR and ASCII: between a character and its bytes read as a number.
#include <tesselcore/sql_string.h>

#include "text/charset.h"
#include "text/reader.h"
#include "text/writer.h"

using namespace tessel;
using namespace tessel::text;

namespace {

Character character_of_code(const Charset& charset, const lxhnd& handle, lxwchar code) {
  if (charset.is_single_byte()) return Character(static_cast<uint8_t>(code));
  if (locale::text_traits(handle).is_fixed_width()) {
    return Character::from_code(code & 0xFFFF, /*in_units=*/true);
  }
  const Character character = Character::from_code(code, charset.in_units());
  if (character.size() <= charset.tables().max_width()) return character;
  return Character::from_code(charset.object().replacement_code(), charset.in_units());
}

}  // namespace

size_t lxkChr(void* out, size_t capacity, lxwchar code, const lxhnd* handle, lxglo* glo) {
  if (out == nullptr) return 0;
  const Charset charset(*handle, *glo);
  TextWriter writer(out, capacity, charset.shift_bytes());
  writer.keep_room_to_close();
  writer.put(character_of_code(charset, *handle, code));
  writer.close();
  return writer.size();
}

ub8 lxkAscii(const void* text, size_t length, const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  return code_of(Reader(charset.encoding(), byte_span(text, length)).peek());
}
