#include "locale/loader/layout.h"

#include <tesselcore/locale_loader.h>

#include "locale/format/charset.h"
#include "locale/format/language.h"
#include "locale/format/named_object.h"
#include "locale/format/profile.h"
#include "locale/format/sort.h"
#include "locale/format/territory.h"

namespace tessel::locale {
namespace {

bool has_sound_heads(CharsetView charset) {
  for (const CharsetItem item : {kClassTrieItem, kPropertyTrieItem, kBreakTrieItem}) {
    if (charset.has_item(item) && charset.item<uint8_t>(item).size() < charset->lxdcsnm[item]) {
      return false;
    }
  }
  return true;
}

bool has_sound_heads(const lxsortobj& sort, const ItemTable& items) {
  if ((sort.flags & kSortFunctions) != 0) {
    if (!is_key_maker(sort.first_function) || !is_comparer(sort.second_function)) return false;
  }
  const size_t page_bytes = items.item(kSortBaseLetterPagesItem).size();
  return page_bytes == 0 ||
         page_bytes >= sort.counts[kSortBaseLetterPagesItem] * kSortBaseLetterPageBytes;
}

// Only the two folding objects may count their offsets from the start of the object.
bool has_sound_size(const NamedObject& object, const ItemTable& items) {
  return items.name() == kBaseLettersName || items.name() == kCaseFoldingName ||
         object.header.lxdohsiz >= sizeof(NamedObject) + object.header.lxdohvar;
}

}  // namespace

size_t fixed_part_size(unsigned type) {
  switch (type) {
    case LX_OBJECT_LANGUAGE: return sizeof(LanguageObject);
    case LX_OBJECT_TERRITORY: return sizeof(TerritoryObject);
    case LX_OBJECT_CHARSET: return sizeof(lxdcs);
    case LX_OBJECT_SORT: return sizeof(lxsortobj);
    case LX_OBJECT_NAMED: return sizeof(NamedObject);
    case LX_OBJECT_PROFILE: return sizeof(ProfileObject);
    default: return 0;
  }
}

ItemTable::ItemTable(const lxdoh& object)
    : object_(&object), base_(fixed_part_size(object.lxdohotp)) {
  switch (object.lxdohotp) {
    case LX_OBJECT_LANGUAGE:
      narrow_ = LanguageView(&object)->offsets;
      count_ = kLanguageItems;
      break;
    case LX_OBJECT_TERRITORY:
      narrow_ = TerritoryView(&object)->offsets;
      count_ = kTerritoryItems;
      break;
    case LX_OBJECT_CHARSET:
      wide_ = record_at<lxdcs>(&object, 0)->lxdcsmap;
      count_ = kCharsetItems;
      break;
    case LX_OBJECT_SORT:
      wide_ = record_at<lxsortobj>(&object, 0)->offsets;
      count_ = kSortItems;
      break;
    case LX_OBJECT_NAMED:
      wide_ = NamedObjectView(&object)->offsets;
      count_ = kNamedObjectItems;
      base_ = NamedObjectView(&object)->offset_base();
      break;
    default: wide_ = record_at<ProfileObject>(&object, 0)->offsets; count_ = kProfileItems;
  }
}

bool ItemTable::is_sound() const {
  // An item of 16-bit units has at least its terminator.
  const size_t least_item = narrow_ != nullptr ? 1 : 0;
  for (size_t index = 0; index < count_; ++index) {
    if (offset(index + 1) < offset(index) + least_item) return false;
    // No item may share its bytes with the table that locates it.
    if (offset(index + 1) != offset(index) &&
        base_ + offset(index) < fixed_part_size(object_->lxdohotp)) {
      return false;
    }
  }
  return offset(count_) == object_->lxdohvar && base_ + object_->lxdohvar <= object_->lxdohsiz;
}

MutableByteSpan ItemTable::item(size_t index) const {
  const auto* start = record_at<uint8_t>(object_, base_ + offset(index));
  return {const_cast<uint8_t*>(start), offset(index + 1) - offset(index)};
}

std::string_view ItemTable::name() const {
  const std::string_view text = as_text(name_item());
  return text.substr(0, text.find('\0'));
}

std::optional<MutableByteSpan> counted_records(MutableByteSpan item, size_t count,
                                               size_t record_size) {
  if (item.size() < sizeof(TableHead) + count * record_size) return std::nullopt;
  return item.subspan(sizeof(TableHead), count * record_size);
}

}  // namespace tessel::locale

using namespace tessel::locale;

boolean lxlchkobj(const void* object) {
  const lxdoh& header = *static_cast<const lxdoh*>(object);
  const size_t fixed_size = fixed_part_size(header.lxdohotp);
  if (fixed_size == 0) return true;
  if (header.lxdohsiz < fixed_size) return false;
  const ItemTable items(header);
  if (!items.is_sound()) return false;
  switch (header.lxdohotp) {
    case LX_OBJECT_CHARSET: return has_sound_heads(static_cast<const lxdcs*>(object));
    case LX_OBJECT_SORT: return has_sound_heads(*static_cast<const lxsortobj*>(object), items);
    case LX_OBJECT_NAMED: return has_sound_size(*static_cast<const NamedObject*>(object), items);
    default: return true;
  }
}
