#include "collation/coded/keys.h"

#include <tesselcore/convert.h>

#include "collation/binary.h"
#include "locale/format/sort.h"
#include "text/cursor.h"
#include "text/outcome.h"

namespace tessel::collation::coded {
namespace {

// False when memory runs out. A key maker that fails otherwise leaves an empty key.
bool make_key(const KeyedSort& sort, const lxmcur& cursor, ByteSpan text, bool ignore_case,
              Scratch& key, lxglo& glo) {
  // A key maker starts in single-byte mode, so the text is written anew from there.
  const text::Charset charset(*cursor.handle, glo);
  Scratch copy;
  if (ignore_case || cursor.shifted != 0) {
    if (!copy.resize(2 * text.size() + 2)) return false;
    text::TextWriter writer(copy.data(), copy.size(), charset.shift_bytes());
    text::AnyReader reader(charset.encoding(cursor.shifted != 0), text);
    for (ByteSpan character; !(character = reader.next()).empty();) {
      writer.put(ignore_case ? charset.change_case(text::LetterCase::kLower, character)
                             : text::Character(character));
    }
    text = writer.written();
  }
  if (!key.resize(sort.key_bytes_per_byte * text.size() + sort.further_key_bytes)) return false;
  key.truncate(
      sort.make_key(key.data(), key.size(), text.data(), text.size(), cursor.handle, &glo));
  return locale::status(glo) != LX_STATUS_OUT_OF_MEMORY;
}

bool has_weight(ByteSpan key) {
  return std::ranges::any_of(key, [](uint8_t byte) { return byte != 0; });
}

}  // namespace

bool convert(ByteSpan& text, ub2 id, size_t growth, Scratch& room, const lxhnd& handle,
             lxglo& glo) {
  const lxdcs* own = locale::charset_of(handle, glo);
  ub4 status = LX_STATUS_OK;
  if (!text.empty() && (own == nullptr || own->lxdcsid != id)) {
    const lxdcs* wanted = lxhci2h(id, &glo);
    if (own == nullptr || wanted == nullptr) {
      status = LX_STATUS_BAD_CHARSET;
    } else if (!room.resize(growth * text.size())) {
      status = LX_STATUS_OUT_OF_MEMORY;
    } else {
      text = {room.data(),
              lxgcnv(room.data(), wanted, room.size(), text.data(), own, text.size(), &glo)};
    }
  }
  text::give_up(glo, status);
  return status == LX_STATUS_OK;
}

ByteSpan text_at(const lxmcur& cursor, size_t length, bool nul_ended, lxglo& glo) {
  const ByteSpan text = text::input_span(cursor.position, length);
  return nul_ended ? text::before_nul(text, text::Charset(*cursor.handle, glo).nul_width()) : text;
}

sb4 compare_by_keys(const KeyedSort& sort, const lxmcur& cursor1, ByteSpan text1,
                    const lxmcur& cursor2, ByteSpan text2, bool ignore_case, lxglo& glo) {
  Scratch room1;
  Scratch room2;
  if (!make_key(sort, cursor1, text1, ignore_case, room1, glo) ||
      !make_key(sort, cursor2, text2, ignore_case, room2, glo)) {
    locale::set_status(glo, LX_STATUS_OUT_OF_MEMORY);
    return compare_bytes(text1, text2);
  }
  text::clear_status(glo);
  const ByteSpan key1(room1.data(), room1.size());
  const ByteSpan key2(room2.data(), room2.size());
  const size_t common = std::min(key1.size(), key2.size());
  if (const sb4 order = compare_bytes(key1.first(common), key2.first(common))) return order;
  if (sort.tie == KeyedSort::Tie::kRestOfKey)
    return has_weight(key1.subspan(common)) - has_weight(key2.subspan(common));
  return (text1.size() > text2.size()) - (text1.size() < text2.size());
}

}  // namespace tessel::collation::coded

const lxsfunction lxsftb[] = {
    {nullptr},
    {.key_maker = lxsmdth},
    {.comparer = lxscdth},
    {.key_maker = lxsmtth},
    {.comparer = lxsctth},
    {.key_maker = lxsmdja},
    {.comparer = lxscdja},
    {.key_maker = lxsmdcf},
    {.comparer = lxscdcf},
    {.key_maker = lxsmasc},
    {.comparer = lxscasc},
};
const ub4 lxsftb_size = std::size(lxsftb);
static_assert(std::size(lxsftb) == tessel::locale::kSortFunctionCount);
