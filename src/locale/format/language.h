// The language object. Its texts are UTF-16 in the machine's order; names are in lower case.
#pragma once

#include "locale/format/unit_items.h"

namespace tessel::locale {

enum LanguageFlag : uint32_t {
  kLanguageBidirectional = 0x4,
  kLanguageRightToLeft = 0x8,
};

enum LanguageItem : size_t {
  // Units sorted as signed 16-bit numbers.
  kNoLineStartItem = 0,
  kNoLineEndItem = 1,
  kMarkedBreakItem = 2,
  // Texts.
  kLanguageAbbreviationItem = 3,
  kShortDayNameItems = 4,  // 7, from Sunday
  kDayNameItems = 11,
  kShortMonthNameItems = 18,  // 12, from January
  kMonthNameItems = 30,
  kYesItem = 42,
  kNoItem = 43,
  kAmItem = 44,
  kPmItem = 45,
  kAdItem = 46,
  kBcItem = 47,
  // A count and that many ids.
  kCommonTerritoriesItem = 48,
  kCommonCharsetsItem = 49,
  kWindowsCharsetsItem = 50,
  kCommonSortsItem = 51,  // 0, the binary sort, comes last
  // Texts.
  kOtherShortMonthNameItems = 52,  // 12 that are read but not printed; empty where there is none
  // Bytes.
  kLanguageNameItem = 94,
  kLanguageItems = 95,
};

struct LanguageObject {
  lxdoh header;
  uint32_t flags;  // LanguageFlag
  uint16_t id;
  uint16_t default_territory_id;
  uint16_t default_charset_id;
  uint16_t reserved1;
  uint16_t default_sort_id;  // 0: binary
  uint16_t offsets[kLanguageItems + 1];
  uint16_t reserved2;
  uint16_t info_numbers[2];  // reported as handle items 91 and 92, and not interpreted
  // The larger of columns and characters.
  uint16_t longest_month_name;
  uint16_t longest_day_name;
  uint16_t longest_short_month_name;
  uint16_t longest_short_day_name;
  uint16_t reserved3[6];
};
static_assert(sizeof(LanguageObject) == 324 && offsetof(LanguageObject, offsets) == 106);
static_assert(offsetof(LanguageObject, longest_month_name) == 304);

class LanguageView {
 public:
  explicit LanguageView(const void* object) : fixed_(static_cast<const LanguageObject*>(object)) {}

  const LanguageObject* operator->() const { return fixed_; }

  // A text or a line-break list, without its terminator. `index` is a LanguageItem.
  UnitSpan text(size_t index) const { return without_terminator(item(index)); }
  UnitSpan ids(LanguageItem index) const { return counted_elements(item(index)); }
  UnitSpan item(size_t index) const {
    return item_records<uint16_t>(fixed_, fixed_->offsets, index);
  }
  // With its NUL and the padding after it.
  std::span<const char> name_item() const {
    return item_records<char>(fixed_, fixed_->offsets, kLanguageNameItem);
  }

 private:
  const LanguageObject* fixed_;
};

}  // namespace tessel::locale
