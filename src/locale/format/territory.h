// The territory object. Its texts are UTF-16 in the machine's order.
#pragma once

#include "locale/format/unit_items.h"

namespace tessel::locale {

// A number in a comment is the handle item that reports the text.
enum TerritoryItem : size_t {
  kDualCurrencyItem = 0,
  kTerritoryAbbreviationItem = 1,
  kDecimalCharacterItem = 2,
  kGroupSeparatorItem = 3,
  kGroupingItem = 4,
  kIsoCurrencyItem = 5,
  kLocalCurrencyItem = 6,
  kMonetaryDecimalItem = 7,
  kMonetaryGroupSeparatorItem = 8,
  kMonetaryGroupingItem = 9,
  kListSeparatorItem = 10,
  kDebitItem = 11,
  kCreditItem = 12,
  kIsoCurrencySeparatorItem = 13,  // 55
  // Patterns of percent directives.
  kDateTimePatternItem = 14,
  kDatePatternItem = 15,  // 56
  kTimePatternItem = 16,  // 57
  // Format models.
  kDateFormatItem = 17,
  kPlainTimeFormatItem = 18,  // 59
  kTimeFormatItem = 19,       // 122
  kTimestampFormatItem = 20,
  kTimeZoneFormatItem = 21,
  kTimestampZoneFormatItem = 22,
  kOtherShortTimeFormatItem = 23,  // 140
  kOtherShortDateFormatItem = 24,  // 139
  kOtherLongTimeFormatItem = 25,   // 142
  kOtherLongDateFormatItem = 26,   // 141
  kShortTimeFormatItem = 27,       // 144, the element TS
  kLongDateFormatItem = 28,        // 143, the element DL
  kShortDateFormatItem = 31,       // 151, the element DS
  // Lists.
  kCommonLanguagesItem = 29,  // a count and that many ids
  kTimeZonesItem = 30,        // a count, that many lengths in bytes, then the names
  // Bytes.
  kTerritoryNameItem = 46,
  kTerritoryItems = 47,
};

// The `info` fields are reported as the handle items that they are named for, and not interpreted.
struct TerritoryObject {
  lxdoh header;
  uint32_t info_102;
  uint16_t id;
  uint16_t info_88;
  uint16_t first_day_of_week;  // 0 Sunday to 6 Saturday
  uint16_t info_98_to_101[4];
  uint16_t info_86;
  uint16_t info_87;
  uint16_t info_89;
  uint16_t info_90;
  uint16_t reserved[7];
  uint16_t offsets[kTerritoryItems + 1];
};
static_assert(sizeof(TerritoryObject) == 228 && offsetof(TerritoryObject, offsets) == 132);
static_assert(offsetof(TerritoryObject, info_86) == 110);

class TerritoryView {
 public:
  explicit TerritoryView(const void* object)
      : fixed_(static_cast<const TerritoryObject*>(object)) {}

  const TerritoryObject* operator->() const { return fixed_; }

  // Without its terminator. `index` is a TerritoryItem.
  UnitSpan text(size_t index) const { return without_terminator(item(index)); }
  UnitSpan language_ids() const { return counted_elements(item(kCommonLanguagesItem)); }
  size_t time_zone_count() const { return counted_elements(item(kTimeZonesItem)).size(); }

  // Empty when there is no zone with this number (from 0).
  UnitSpan time_zone(size_t number) const {
    const UnitSpan list = item(kTimeZonesItem);
    const UnitSpan lengths = counted_elements(list);
    if (number >= lengths.size()) return {};
    size_t start = 1 + lengths.size();
    for (const uint16_t bytes : lengths.first(number)) start += bytes / 2U;
    const size_t units = lengths[number] / 2U;
    return start + units <= list.size() ? list.subspan(start, units) : UnitSpan();
  }

  UnitSpan item(size_t index) const {
    return item_records<uint16_t>(fixed_, fixed_->offsets, index);
  }

 private:
  const TerritoryObject* fixed_;
};

}  // namespace tessel::locale
