// The sort in code by Unicode code point.
#include "base/byte_writer.h"
#include "base/integers.h"
#include "collation/coded/keys.h"
#include "collation/source.h"
#include "text/outcome.h"

using namespace tessel;
using namespace tessel::collation;

// Each text byte is allowed two key bytes. Dividing the room instead of doubling the length cannot
// overflow, and the test for a size under 2 comes first so that size - 1 cannot wrap. A room of 9
// bytes thus admits texts of up to 4 bytes.
size_t lxsmasc(void* out, size_t size, const void* text, size_t length, const lxhnd* handle,
               lxglo* glo) {
  if (size < 2 || (size - 1) / 2 < length) return text::give_up(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  if (locale::charset_of(*handle, *glo) == nullptr)
    return text::give_up(*glo, LX_STATUS_BAD_CHARSET);
  if (!text::is_unbounded(size)) std::memset(out, 0, size);
  const text::Charset charset(*handle, *glo);
  Source source(charset, byte_span(text, length));
  ByteWriter writer(text::output_span(out, size));
  for (Decoded character; (character = source.peek()).width != 0; source.advance(character)) {
    // A supplementary character follows U+FFFF: it is that, and then its code point.
    const uint32_t value = character.value;
    // U+0041 is written as 00 41 and U+1F600 as FF FF 00 01 F6 00. High bytes go first, so that
    // comparing keys as bytes compares the numbers.
    uint8_t bytes[6];
    store_big<uint16_t>(bytes, is_packed_pair(value) ? 0xFFFF : value);
    store_big<uint32_t>(bytes + 2, unpack_code_point(value));
    // A character goes in whole or not at all. Leaving before advance() keeps the source's offset
    // at the first character without a place in the key, which is what is reported as read.
    if (!writer.append(ByteSpan(bytes, is_packed_pair(value) ? 6 : 2))) break;
  }
  locale::set_status(*glo, writer.overflowed() ? LX_STATUS_OUTPUT_TOO_SMALL : LX_STATUS_OK);
  text::note_bytes_read(*glo, source.offset());
  return writer.size();
}

sb4 lxscasc(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 ignore_case,
            ub4 nul_ended, lxglo* glo) {
  const text::Charset charset(*cursor1->handle, *glo);
  const auto source_at = [&](const lxmcur& cursor, size_t length) {
    return Source(charset, coded::text_at(cursor, length, nul_ended != 0, *glo),
                  cursor.shifted != 0);
  };
  // A packed pair is greater than every unit.
  const auto value_of = [&](const Source& source, Decoded character) {
    if (ignore_case == 0 || is_packed_pair(character.value)) return character.value;
    const ByteSpan bytes = source.rest().first(character.width);
    // The lowered character is decoded again to get its value. More than one byte means a
    // double-byte character, so the source then has to start shifted.
    const text::Character lower = charset.change_case(text::LetterCase::kLower, bytes);
    return Source(charset, lower, lower.size() > 1).peek().value;
  };
  Source text1 = source_at(*cursor1, length1);
  Source text2 = source_at(*cursor2, length2);
  while (true) {
    const Decoded a = text1.peek();
    const Decoded b = text2.peek();
    // A text that ends first is the lesser; two that end together are equal.
    if (a.width == 0 || b.width == 0) return (a.width != 0) - (b.width != 0);
    if (const sb4 order = order_of(value_of(text1, a), value_of(text2, b))) return order;
    // Each text moves on by the width of its own character as written, not of its lowered form.
    text1.advance(a);
    text2.advance(b);
  }
}
