#include "text/string/columns.h"

namespace tessel::text {
namespace {

template <Encoding E>
Extent measure(const Charset& charset, Reader<E> reader, ub4 flags, size_t most,
               NulColumns nul_columns) {
  const bool shifts_charged =
      (flags & LX_COLUMNS_FOR_SHIFTS) != 0 && nul_if_flagged(flags, reader.rest()) == Ending::kNul;
  size_t used = 0;
  for (ByteSpan character; !(character = reader.peek()).empty(); reader.advance(character)) {
    const bool free = nul_columns == NulColumns::kNone && reader.at_nul();
    size_t columns = free ? 0 : charset.columns(character);
    const ByteSpan after = reader.rest().subspan(character.size());
    if (shifts_charged && !after.empty() && charset.shift_bytes().contains(after[0])) ++columns;
    if (columns > most - used) break;
    used += columns;
  }
  reader.pass_terminator();
  return {reader.offset(), used};
}

}  // namespace

Extent measure_columns(const Charset& charset, AnyReader reader, ub4 flags, size_t most,
                       NulColumns nul_columns) {
  return measure(charset, reader, flags, most, nul_columns);
}

Extent measure_columns(const Charset& charset, ByteSpan text, ub4 flags, size_t most,
                       NulColumns nul_columns) {
  const Ending ending =
      charset.is_shift_sensitive() ? nul_if_flagged(flags, text) : nul_unless_raw(flags, text);
  if (charset.is_single_byte() && nul_columns == NulColumns::kAsAnyCharacter &&
      most >= text.size()) {
    if (ending == Ending::kLength) return {text.size(), text.size()};
    const size_t length = before_nul(text, 1).size();
    return {std::min(length + 1, text.size()), length};
  }
  return with_encoding(charset.encoding(), [&](auto encoding) -> Extent {
    const Reader reader(encoding, text, ending);
    const size_t leading = (flags & LX_COLUMNS_FOR_SHIFTS) != 0 ? reader.offset() : 0;
    if (leading > most) return {};
    const Extent rest = measure(charset, reader, flags, most - leading, nul_columns);
    return {rest.bytes, leading + rest.characters};
  });
}

}  // namespace tessel::text
