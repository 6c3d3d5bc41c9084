// The keywords of a line of settings, such as nls_language='FRENCH' nls_sort='BINARY_CI'.
#pragma once

#include <tesselcore/locale_items.h>
#include <tesselcore/locale_settings.h>

#include <string_view>

namespace tessel::locale {

// Ties each keyword of a settings line to the item that it sets and to the bit by which a caller
// allows it. The reader goes through the table for a match among the allowed keywords, while the
// writer searches it by item and takes the first hit. The order of rows with the same item
// therefore matters: a dual currency is written as nls_union_currency, though both words are read.
inline constexpr char kQuote = '\'';

struct LineKeyword {
  std::string_view text;
  ub4 item;
  // Tested against the caller's selection; without its bit there, the keyword is treated as
  // unknown.
  ub4 selection;
};

// The first keyword of an item is the one that is written.
inline constexpr LineKeyword lxpart[] = {
    {"nls_sort", LX_ITEM_SORT, LX_KEYWORD_SORT},
    {"nls_currency", LX_ITEM_CURRENCY, LX_KEYWORD_CURRENCY},
    {"nls_iso_currency", LX_ITEM_ISO_CURRENCY, LX_KEYWORD_ISO_CURRENCY},
    {"nls_date_language", LX_ITEM_DATE_LANGUAGE, LX_KEYWORD_DATE_LANGUAGE},
    {"nls_numeric_characters", LX_ITEM_NUMERIC_CHARACTERS, LX_KEYWORD_NUMERIC_CHARACTERS},
    {"nls_language", LX_ITEM_LANGUAGE, LX_KEYWORD_LANGUAGE},
    {"nls_territory", LX_ITEM_TERRITORY, LX_KEYWORD_TERRITORY},
    {"nls_monetary_characters", LX_ITEM_MONETARY_CHARACTERS, LX_KEYWORD_MONETARY_CHARACTERS},
    {"nls_list_separator", LX_ITEM_LIST_SEPARATOR, LX_KEYWORD_LIST_SEPARATOR},
    {"nls_debit", LX_ITEM_DEBIT, LX_KEYWORD_DEBIT},
    {"nls_credit", LX_ITEM_CREDIT, LX_KEYWORD_CREDIT},
    {"nls_calendar", LX_ITEM_CALENDAR, LX_KEYWORD_CALENDAR},
    {"nls_storage_order", LX_ITEM_STORAGE_ORDER, LX_KEYWORD_STORAGE_ORDER},
    {"nls_comp", LX_ITEM_COMPARISON, LX_KEYWORD_COMP},
    {"nls_union_currency", LX_ITEM_DUAL_CURRENCY, LX_KEYWORD_DUAL_CURRENCY},
    {"nls_dual_currency", LX_ITEM_DUAL_CURRENCY, LX_KEYWORD_DUAL_CURRENCY},
};

}  // namespace tessel::locale
