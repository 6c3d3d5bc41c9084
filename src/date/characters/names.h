// Where a language keeps the names that dates are written with.
#pragma once

#include <tesselcore/locale_items.h>

#include <string_view>

namespace tessel::date {

enum class NameForm { kFull, kAbbreviated };

constexpr ub4 first_month_item(NameForm form) {
  return form == NameForm::kFull ? LX_ITEM_MONTH : LX_ITEM_MONTH_ABBREVIATION;
}

constexpr ub4 first_weekday_item(NameForm form) {
  return form == NameForm::kFull ? LX_ITEM_DAY : LX_ITEM_DAY_ABBREVIATION;
}

// The dotted forms of LX_ITEM_AM, LX_ITEM_PM, LX_ITEM_AD and LX_ITEM_BC, which only AMERICAN has.
inline constexpr std::string_view kDottedNames[] = {"a.m.", "p.m.", "a.d.", "b.c."};

constexpr std::string_view dotted_name(ub4 item) { return kDottedNames[item - LX_ITEM_AM]; }

inline bool has_dotted_names(const lxhnd& handle) {
  return (handle.flags & LX_HANDLE_AMERICAN_DATES) != 0;
}

// Whether the date language is the one whose month abbreviations are tried before its full names.
inline bool prefers_abbreviations(const lxhnd& handle) {
  constexpr ub2 kItsSlot = 25;
  return handle.date_language_slot == kItsSlot;
}

// What the size of a model's longest text allows, in bytes and columns alike.
inline constexpr size_t kOrdinalSuffixWidth = 2;
inline constexpr size_t kLongestEraName = 30;

}  // namespace tessel::date
