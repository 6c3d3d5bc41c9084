/*
 * Works out the three spellings of each name in a group and keeps them as one block in the object
 * list. Each name is read once through a bare handle made from the origin, then converted to
 * capitals and to initial capitals. The texts are packed one behind another, and a table of places
 * tells where each begins and how long it is. A bad status or a shortage on the way gives null
 * rather than a partial block.
 */
#include "date/characters/written_names.h"

#include <tesselcore/text.h>
#include <tesselcore/text_case.h>

#include "locale/loader/shortage.h"
#include "text/item_text.h"

namespace tessel::date {

const WrittenNames* WrittenNames::make(const NamesOrigin& origin, lxglo& glo) {
  if (!locale::keeps_more(glo, locale::KeptKind::kWrittenNames)) return nullptr;
  lxhnd handle;
  if (!locale::make_bare_handle(origin.objects, handle, glo)) return nullptr;
  const NameGroup group = origin.group;
  WrittenNames names{};
  size_t used = 0;
  // At most 12 * 3 * 256 = 9216 bytes are used, so every start fits the 16 bits of a Place.
  const auto add = [&](Place& place, ByteSpan text) {
    if (locale::status(glo) != LX_STATUS_OK) return false;
    place = {static_cast<uint16_t>(used), static_cast<uint16_t>(text.size())};
    copy_bytes(names.texts_ + used, text);
    used += text.size();
    return true;
  };
  const locale::ShortageWatch watch;
  for (int index = 0; index < group.size; ++index) {
    uint8_t buffer[kMostBytes];
    const ByteSpan given = text::item_text(handle, group.first + index, buffer, glo);
    if (!add(names.places_[index][0], given)) return nullptr;
    names.columns_[index] =
        static_cast<uint16_t>(lxsCntDisp(given.data(), given.size(), LX_TEXT_RAW, &handle, &glo));
    for (const uint8_t style : {LDX_MODIFIER_CAPITALS, LDX_MODIFIER_INITIAL_CAPITAL}) {
      const ub4 operation =
          style == LDX_MODIFIER_CAPITALS ? LX_CASE_UPPER : LX_CASE_INITIAL_CAPITALS;
      uint8_t converted[sizeof buffer];
      // add() judges the conversion by this status, so one left by the column count must not
      // remain.
      locale::set_status(glo, LX_STATUS_OK);
      const size_t length = lxsCnvCase(converted, sizeof converted, given.data(), given.size(),
                                       operation | LX_TEXT_RAW, &handle, &glo);
      if (!add(names.places_[index][spelling_for(style)], {converted, length})) return nullptr;
    }
  }
  if (watch.status() != LX_STATUS_OK) return nullptr;
  // The block is cut off behind the last text, so only bytes that a Place covers may be read from
  // it.
  return static_cast<const WrittenNames*>(
      locale::keep(glo, origin.key(), byte_span(&names, offsetof(WrittenNames, texts_) + used)));
}

}  // namespace tessel::date
