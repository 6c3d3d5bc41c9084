// Where the value of each item lives. Reading an item, changing it, locking it, and filling it from
// a new territory or for a new character set all work from these tables.
#pragma once

#include <tesselcore/locale_items.h>

#include <array>
#include <string_view>

#include "base/bytes.h"
#include "locale/format/language.h"
#include "locale/format/territory.h"

namespace tessel::locale {

// One of the handle's byte arrays, whatever its size.
using HandleField = MutableByteSpan (*)(lxhnd&);

template <auto kMember>
MutableByteSpan field_of(lxhnd& handle) {
  return handle.*kMember;
}

inline ByteSpan read_field(HandleField field, const lxhnd& handle) {
  return field(const_cast<lxhnd&>(handle));
}

// A symbol or a format that the handle holds.
struct TextSetting {
  enum Kind { kCurrencySymbol, kSign, kFormat };

  ub4 item;
  Kind kind;
  HandleField field;
  ub1 lxhnd::*length;
  TerritoryItem standard;
  ub4 lock;
};

inline constexpr TextSetting kTextSettings[] = {
    {LX_ITEM_CURRENCY, TextSetting::kCurrencySymbol, field_of<&lxhnd::currency>,
     &lxhnd::currency_length, kLocalCurrencyItem, LX_HANDLE_LOCK_CURRENCY},
    {LX_ITEM_DUAL_CURRENCY, TextSetting::kCurrencySymbol, field_of<&lxhnd::dual_currency>,
     &lxhnd::dual_currency_length, kDualCurrencyItem, LX_HANDLE_LOCK_DUAL_CURRENCY},
    {LX_ITEM_DEBIT, TextSetting::kSign, field_of<&lxhnd::debit>, &lxhnd::debit_length, kDebitItem,
     LX_HANDLE_LOCK_DEBIT},
    {LX_ITEM_CREDIT, TextSetting::kSign, field_of<&lxhnd::credit>, &lxhnd::credit_length,
     kCreditItem, LX_HANDLE_LOCK_CREDIT},
    {LX_ITEM_DATE_FORMAT, TextSetting::kFormat, field_of<&lxhnd::date_format>,
     &lxhnd::date_format_length, kDateFormatItem, LX_HANDLE_LOCK_FORMATS},
    {LX_ITEM_TIME_FORMAT, TextSetting::kFormat, field_of<&lxhnd::time_format>,
     &lxhnd::time_format_length, kTimeFormatItem, LX_HANDLE_LOCK_FORMATS},
    {LX_ITEM_TIMESTAMP_FORMAT, TextSetting::kFormat, field_of<&lxhnd::timestamp_format>,
     &lxhnd::timestamp_format_length, kTimestampFormatItem, LX_HANDLE_LOCK_FORMATS},
    {LX_ITEM_TIME_TZ_FORMAT, TextSetting::kFormat, field_of<&lxhnd::time_tz_format>,
     &lxhnd::time_tz_format_length, kTimeZoneFormatItem, LX_HANDLE_LOCK_FORMATS},
    {LX_ITEM_TIMESTAMP_TZ_FORMAT, TextSetting::kFormat, field_of<&lxhnd::timestamp_tz_format>,
     &lxhnd::timestamp_tz_format_length, kTimestampZoneFormatItem, LX_HANDLE_LOCK_FORMATS},
};

// One or two characters that the handle holds, each one unit wide.
struct CharacterSetting {
  ub4 item;
  HandleField field;
  size_t count;
  TerritoryItem standard;  // of the first character; that of the second follows it
  ub4 lock;
};

inline constexpr CharacterSetting kCharacterSettings[] = {
    {LX_ITEM_NUMERIC_CHARACTERS, field_of<&lxhnd::numeric_characters>, 2, kDecimalCharacterItem,
     LX_HANDLE_LOCK_NUMERIC_CHARACTERS},
    {LX_ITEM_MONETARY_CHARACTERS, field_of<&lxhnd::monetary_characters>, 2, kMonetaryDecimalItem,
     LX_HANDLE_LOCK_MONETARY_CHARACTERS},
    {LX_ITEM_LIST_SEPARATOR, field_of<&lxhnd::list_separator>, 1, kListSeparatorItem,
     LX_HANDLE_LOCK_LIST_SEPARATOR},
};

// An object that the handle names.
struct NameItem {
  ub4 item;
  ub2 lxhnd::*slot;
  ub4 lock = 0;
};

inline constexpr NameItem kNameItems[] = {
    {LX_ITEM_LANGUAGE_NAME, &lxhnd::language_slot},
    {LX_ITEM_LANGUAGE, &lxhnd::language_slot},
    {LX_ITEM_DATE_LANGUAGE, &lxhnd::date_language_slot, LX_HANDLE_LOCK_DATE_LANGUAGE},
    {LX_ITEM_TERRITORY, &lxhnd::territory_slot},
    {LX_ITEM_ISO_CURRENCY, &lxhnd::iso_currency_slot, LX_HANDLE_LOCK_ISO_CURRENCY},
    {LX_ITEM_DEFAULT_TERRITORY, &lxhnd::default_territory_slot},
    {LX_ITEM_CHARSET, &lxhnd::charset_slot},
    {LX_ITEM_DEFAULT_CHARSET, &lxhnd::default_charset_slot},
    {LX_ITEM_DISPLAY_CHARSET, &lxhnd::display_charset_slot},
    {LX_ITEM_SORT, &lxhnd::sort_slot, LX_HANDLE_LOCK_SORT},
};

// One choice among keywords, kept in the option word.
struct Keyword {
  std::string_view text;  // empty: the setting has fewer choices
  ub4 number;             // as lxhninfo and lxhnmod have it
  ub4 bits = number;
};

struct KeywordSetting {
  ub4 item;
  ub4 mask;
  ub4 standard_bits;
  ub4 refusal;  // the status for an unknown keyword
  // The choice whose number is 0 comes after the others.
  std::array<Keyword, 3> keywords;
};

inline constexpr ub4 kLinguisticComparison = LX_OPTION_COMP_LINGUISTIC | LX_OPTION_COMP_ANSI;

// clang-format off
inline constexpr KeywordSetting kKeywordSettings[] = {
    {LX_ITEM_COMPARISON, kLinguisticComparison, 0, LX_STATUS_BAD_COMPARISON,
     {{{"LINGUISTIC", LX_OPTION_COMP_LINGUISTIC, kLinguisticComparison},
       {"ANSI", LX_OPTION_COMP_ANSI}, {"BINARY", 0}}}},
    {LX_ITEM_LENGTH_SEMANTICS, LX_OPTION_CHAR_SEMANTICS, 0, LX_STATUS_BAD_LENGTH_SEMANTICS,
     {{{"CHAR", LX_OPTION_CHAR_SEMANTICS}, {"BYTE", 0}}}},
    {LX_ITEM_NCHAR_CONV_EXCP, LX_OPTION_NCHAR_CONV_EXCP, LX_OPTION_NCHAR_CONV_EXCP,
     LX_STATUS_BAD_NCHAR_CONV_EXCP, {{{"TRUE", LX_OPTION_NCHAR_CONV_EXCP}, {"FALSE", 0}}}},
    {LX_ITEM_NCHAR_IMP_CONV, LX_OPTION_NCHAR_IMP_CONV, LX_OPTION_NCHAR_IMP_CONV,
     LX_STATUS_BAD_NCHAR_IMP_CONV, {{{"TRUE", LX_OPTION_NCHAR_IMP_CONV}, {"FALSE", 0}}}},
    {LX_ITEM_STORAGE_ORDER, LX_OPTION_VISUAL_ORDER, 0, LX_STATUS_BAD_STORAGE_ORDER,
     {{{"VISUAL", LX_OPTION_VISUAL_ORDER}, {"LOGICAL", 0}}}},
};
// clang-format on
inline constexpr const KeywordSetting& kComparisonSetting = kKeywordSettings[0];

// Null for a text or a number that is not one of the setting's.
const Keyword* find_keyword(const KeywordSetting& setting, std::string_view text);
const Keyword* find_keyword(const KeywordSetting& setting, ub4 number);

enum class ItemSource : uint8_t {
  kNone,
  // `index` is a LanguageItem.
  kLanguageText,
  kDateLanguageText,
  // `index` is a TerritoryItem.
  kTerritoryText,
  kTerritoryCharacter,
  kIsoCurrencyText,
  // `index` is a row of the table of that name.
  kTextSetting,
  kCharacterSetting,
  kFirstCharacter,  // these two: of a CharacterSetting
  kSecondCharacter,
  kNameItem,
  kKeywordSetting,
  // No index.
  kCalendarName,
  kDisplayLanguage,
  kDisplayDirection,
  kCharsetCharacter,
};

struct ItemEntry {
  ItemSource source = ItemSource::kNone;
  uint8_t index = 0;
};

// kNone for an item that has only a number, or no value.
ItemEntry find_item(ub4 item);

}  // namespace tessel::locale
