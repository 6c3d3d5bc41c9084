// Text to wide characters, which are character codes, and back.
#include <tesselcore/text_string.h>

#include "text/cursor.h"
#include "text/outcome.h"

using namespace tessel;
using namespace tessel::text;

namespace {

Character character_of(const Charset& charset, lxwchar code) {
  if (charset.is_single_byte()) code &= 0xFF;
  // A big-endian pair begins with D8 to DB; a little-endian one may begin with any byte.
  if (charset.kind() == EncodingKind::kBigUtf16 && code >> 24 == 0) code &= 0xFFFF;
  return Character::from_code(code, charset.in_units());
}

// Writes wide characters up to and with the first zero, and returns how many.
size_t narrow(const Charset& charset, std::span<const lxwchar> wide, TextWriter& writer) {
  size_t taken = 0;
  while (taken < wide.size()) {
    const Character character = character_of(charset, wide[taken]);
    if (character.size() == 1) writer.close();  // even when the character then has no room
    if (!writer.put(character)) break;
    if (wide[taken++] == 0) break;
  }
  return taken;
}

}  // namespace

size_t lxsCpToWide(lxwchar* out, size_t size, const void* text, size_t length, ub4,
                   const lxhnd* handle, lxglo* glo) {
  if (length == 0) return give_up(*glo, LX_STATUS_OK);
  const Charset charset(*handle, *glo);
  const bool measuring = size == 0;
  const size_t most = measuring ? SIZE_MAX : size / sizeof(lxwchar);
  AnyReader reader(charset.encoding(), input_span(text, length), Ending::kNul);
  size_t count = 0;
  for (ByteSpan character; count < most && !(character = reader.next()).empty(); ++count) {
    if (!measuring) out[count] = code_of(character);
  }

  if (!measuring && count < most) {
    out[count] = 0;
    // The zero is not counted after a surrogate pair that the length has cut.
    const size_t left = reader.rest().size();
    const bool cut_pair = charset.in_units() && left >= 2 && left < 4 && !reader.at_nul();
    if (!cut_pair) ++count;
  }
  if (!charset.in_units()) reader.pass_terminator();
  clear_status(*glo);
  note_bytes_read(*glo, reader.offset());
  return count * sizeof(lxwchar);
}

size_t lxsCpFrWide(void* out, size_t size, const lxwchar* wide, size_t length, ub4,
                   const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  const std::span<const lxwchar> input(wide, std::min(length, kUnbounded) / sizeof(lxwchar));
  clear_status(*glo);
  if (size == 0 && charset.is_single_byte()) return note_bytes_read(*glo, input.size_bytes());

  const ShiftBytes shifts = charset.shift_bytes();
  TextWriter writer = size == 0 ? TextWriter::measuring(shifts) : TextWriter(out, size, shifts);
  const size_t taken = narrow(charset, input, writer);
  note_bytes_read(*glo, taken * sizeof(lxwchar));

  const bool fixed_width = charset.is_single_byte() || charset.in_units();
  const bool terminated = taken != 0 && input[taken - 1] == 0 && !fixed_width;
  if (size != 0 && taken == input.size() && !terminated) {
    if (writer.room() >= 2) writer.close();
    writer.repeat(Character(uint8_t{0}), std::min(writer.room(), charset.nul_width()));
  }
  return writer.size();
}
