/*
 * Builds, at compile time, one array that leads from an item's number straight to the place of its
 * value, and answers lookups in it. Runs of consecutive items are entered first, then the rows of
 * the header's setting tables with their row number as index, so a later entry for the same item
 * would replace an earlier one. The source that find_item returns tells the caller how to read the
 * index beside it. The find_keyword overloads do not use the array: they search the short list of
 * one setting and return a pointer into that setting.
 */
#include "locale/handle/item_table.h"

#include "base/ascii.h"

namespace tessel::locale {
namespace {

using enum ItemSource;

// `count` items in a row, whose texts are also in a row.
struct ItemRun {
  ub4 item;
  ItemSource source;
  // Belongs to the first item of the run, and the following items count up from it.
  size_t index = 0;
  size_t count = 1;
};

// The day run, for example, gives LX_ITEM_DAY + 2 the index kDayNameItems + 2. For kFirstCharacter
// and kSecondCharacter the index is a row of kCharacterSettings, 0 for numeric and 1 for monetary,
// so reordering that table means changing these rows too.
constexpr ItemRun kRuns[] = {
    {LX_ITEM_DAY, kDateLanguageText, kDayNameItems, 7},
    {LX_ITEM_DAY_ABBREVIATION, kDateLanguageText, kShortDayNameItems, 7},
    {LX_ITEM_MONTH, kDateLanguageText, kMonthNameItems, 12},
    {LX_ITEM_MONTH_ABBREVIATION, kDateLanguageText, kShortMonthNameItems, 12},
    {LX_ITEM_YES, kLanguageText, kYesItem, 2},
    {LX_ITEM_AM, kDateLanguageText, kAmItem, 4},
    {LX_ITEM_LANGUAGE_ABBREVIATION, kLanguageText, kLanguageAbbreviationItem},

    {LX_ITEM_TERRITORY_DECIMAL, kTerritoryCharacter, kDecimalCharacterItem, 2},
    {LX_ITEM_GROUPING, kTerritoryText, kGroupingItem},
    {LX_ITEM_TERRITORY_MONETARY_DECIMAL, kTerritoryCharacter, kMonetaryDecimalItem, 2},
    {LX_ITEM_MONETARY_GROUPING, kTerritoryText, kMonetaryGroupingItem},
    {LX_ITEM_TERRITORY_LIST_SEPARATOR, kTerritoryCharacter, kListSeparatorItem},
    {LX_ITEM_TERRITORY_DEBIT, kTerritoryText, kDebitItem, 2},
    {LX_ITEM_ISO_CURRENCY_SYMBOL, kIsoCurrencyText, kIsoCurrencyItem},
    {LX_ITEM_TERRITORY_CURRENCY, kTerritoryText, kLocalCurrencyItem},
    {LX_ITEM_ISO_CURRENCY_SEPARATOR, kIsoCurrencyText, kIsoCurrencySeparatorItem},
    {LX_ITEM_DATE_PATTERN, kTerritoryText, kDatePatternItem, 4},
    {LX_ITEM_TERRITORY_ABBREVIATION, kTerritoryText, kTerritoryAbbreviationItem},
    {LX_ITEM_TERRITORY_DUAL_CURRENCY, kTerritoryText, kDualCurrencyItem},
    {LX_ITEM_TERRITORY_TIME_FORMAT, kTerritoryText, kTimeFormatItem, 4},
    {LX_ITEM_EXTRA_FORMAT, kTerritoryText, kOtherShortDateFormatItem},
    {LX_ITEM_EXTRA_FORMAT + 1, kTerritoryText, kOtherShortTimeFormatItem},
    {LX_ITEM_EXTRA_FORMAT + 2, kTerritoryText, kOtherLongDateFormatItem},
    {LX_ITEM_EXTRA_FORMAT + 3, kTerritoryText, kOtherLongTimeFormatItem},
    {LX_ITEM_LONG_DATE_FORMAT, kTerritoryText, kLongDateFormatItem},
    {LX_ITEM_SHORT_TIME_FORMAT, kTerritoryText, kShortTimeFormatItem},
    {LX_ITEM_SHORT_DATE_FORMAT, kTerritoryText, kShortDateFormatItem},

    {LX_ITEM_DECIMAL, kFirstCharacter, 0},
    {LX_ITEM_GROUP, kSecondCharacter, 0},
    {LX_ITEM_MONETARY_DECIMAL, kFirstCharacter, 1},
    {LX_ITEM_MONETARY_GROUP, kSecondCharacter, 1},

    {LX_ITEM_CALENDAR, kCalendarName},
    {LX_ITEM_DISPLAY_LANGUAGE, kDisplayLanguage},
    {LX_ITEM_DISPLAY_DIRECTION, kDisplayDirection},
    {LX_ITEM_BLANK, kCharsetCharacter, 0, 3},
};

// Items that no table mentions keep the default kNone. LX_ITEM_SHORT_DATE_FORMAT must stay the
// highest item in the tables: a higher one would index past the array, which constant evaluation
// rejects.
constexpr auto kItems = [] {
  std::array<ItemEntry, LX_ITEM_SHORT_DATE_FORMAT + 1> items;
  for (const ItemRun& run : kRuns) {
    for (size_t i = 0; i < run.count; ++i) {
      // The cast would silently cut an index above 255.
      items[run.item + i] = {run.source, static_cast<uint8_t>(run.index + i)};
    }
  }
  const auto add_rows = [&](const auto& table, ItemSource source) {
    uint8_t index = 0;
    for (const auto& row : table) items[row.item] = {source, index++};
  };
  add_rows(kTextSettings, kTextSetting);
  add_rows(kCharacterSettings, kCharacterSetting);
  add_rows(kNameItems, kNameItem);
  add_rows(kKeywordSettings, kKeywordSetting);
  return items;
}();

}  // namespace

// An item past the end of the array gets the same kNone as a gap within it.
ItemEntry find_item(ub4 item) { return item < kItems.size() ? kItems[item] : ItemEntry{}; }

// Empty text never matches. Otherwise it would find the blank third entry of a setting with only
// two choices.
const Keyword* find_keyword(const KeywordSetting& setting, std::string_view text) {
  for (const Keyword& keyword : setting.keywords) {
    if (!text.empty() && ascii::equal_ignoring_case(keyword.text, text)) return &keyword;
  }
  return nullptr;
}

// The first match wins, so 0 finds BYTE for the length semantics and not the blank entry behind
// it, whose number is 0 too.
const Keyword* find_keyword(const KeywordSetting& setting, ub4 number) {
  for (const Keyword& keyword : setting.keywords) {
    if (keyword.number == number) return &keyword;
  }
  return nullptr;
}

}  // namespace tessel::locale
