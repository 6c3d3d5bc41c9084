// The sort in code by Unicode code point.
#include "base/byte_writer.h"
#include "collation/coded/keys.h"
#include "text/cursor.h"
#include "text/outcome.h"

using namespace tessel;

size_t lxsmasc(void* out, size_t size, const void* text, size_t length, const lxhnd* handle,
               lxglo* glo) {
  if (size < 2 || (size - 1) / 2 < length) return text::give_up(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  if (locale::charset_of(*handle, *glo) == nullptr)
    return text::give_up(*glo, LX_STATUS_BAD_CHARSET);
  if (text::is_unbounded(size)) size = 2 * length + 1;
  std::memset(out, 0, size);
  const text::Charset charset(*handle, *glo);
  text::AnyReader reader(charset.encoding(), byte_span(text, length));
  ByteWriter writer(out, size);
  for (ByteSpan character; !(character = reader.peek()).empty(); reader.advance(character)) {
    // A supplementary character follows U+FFFF: it is that, and then its code point.
    const uint32_t value = charset.to_unicode(character);
    uint8_t bytes[6];
    store_big<uint16_t>(bytes, is_packed_pair(value) ? 0xFFFF : value);
    store_big<uint32_t>(bytes + 2, unpack_code_point(value));
    if (!writer.append(ByteSpan(bytes, is_packed_pair(value) ? 6 : 2))) break;
  }
  locale::set_status(*glo, writer.overflowed() ? LX_STATUS_OUTPUT_TOO_SMALL : LX_STATUS_OK);
  text::note_bytes_read(*glo, reader.offset());
  return writer.size();
}

sb4 lxscasc(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 ignore_case,
            ub4 nul_ended, lxglo* glo) {
  const text::Charset charset(*cursor1->handle, *glo);
  const auto reader_of = [&](const lxmcur& cursor, size_t length) {
    return text::AnyReader(charset.encoding(cursor.shifted != 0),
                           collation::coded::text_at(cursor, length, nul_ended != 0, *glo));
  };
  const auto value_of = [&](ByteSpan character) {
    if (ignore_case == 0 || character.size() == 4) return charset.to_unicode(character);
    return charset.to_unicode(charset.change_case(text::LetterCase::kLower, character));
  };
  text::AnyReader reader1 = reader_of(*cursor1, length1);
  text::AnyReader reader2 = reader_of(*cursor2, length2);
  while (true) {
    const ByteSpan a = reader1.next();
    const ByteSpan b = reader2.next();
    if (a.empty() || b.empty()) return b.empty() - a.empty();
    if (const uint32_t first = value_of(a), second = value_of(b); first != second)
      return first > second ? 1 : -1;
  }
}
