#include "locale/format/language.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <map>
#include <tuple>

#include "locales/cldr.h"
#include "locales/locales.h"
#include "support/sources.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

using locale::LanguageObject;

constexpr size_t kLongestName = 49;  // bytes, in whichever character set
constexpr char16_t kSoftHyphen = 0xAD;

struct NameList {
  UDateFormatSymbolType type;
  int first_index;
  size_t count;
  locale::LanguageItem first_item;
  uint16_t LanguageObject::*longest;
};

// There is one list of each kind. A month's full name has the form that stands in a date, as the C
// library's %B has: in many languages a genitive. Weekdays have the form that stands alone.
constexpr NameList kNameLists[] = {
    {UDAT_STANDALONE_WEEKDAYS, 1, 7, locale::kDayNameItems, &LanguageObject::longest_day_name},
    {UDAT_STANDALONE_SHORT_WEEKDAYS, 1, 7, locale::kShortDayNameItems,
     &LanguageObject::longest_short_day_name},
    {UDAT_MONTHS, 0, 12, locale::kMonthNameItems, &LanguageObject::longest_month_name},
};

size_t columns_or_characters(std::u16string_view name) {
  size_t count = 0;
  for (const char16_t unit : name) {
    count += u_getIntPropertyValue(unit, UCHAR_EAST_ASIAN_WIDTH) == U_EA_WIDE ? 2 : 1;
  }
  return count;
}

std::u16string checked(const std::u16string& name) {
  if (name.empty() || widest_encoding(name) > kLongestName) {
    fail("the name \"" + to_utf8(name) + "\" is empty or too long");
  }
  return name;
}

std::u16string date_name(const CldrLocale& cldr, UDateFormatSymbolType type, int index) {
  std::u16string name = cldr.lower_case(cldr.date_symbol(type, index));
  // In a format model the name is followed by the model's own punctuation.
  if (name.find(u'.') == name.size() - 1) name.pop_back();
  return name;
}

void add_names(const CldrLocale& cldr, const NameList& list, LanguageObject& fixed,
               UnitItems& items) {
  std::vector<std::u16string> names;
  for (size_t i = 0; i < list.count; ++i) {
    const std::u16string name = date_name(cldr, list.type, list.first_index + i);
    if (std::count(names.begin(), names.end(), name) != 0) {
      fail("the name \"" + to_utf8(name) + "\" is there twice");
    }
    names.push_back(name);
    items.set_text(list.first_item + i, checked(name));
    fixed.*list.longest = std::max<size_t>(fixed.*list.longest, columns_or_characters(name));
  }
}

// Whether a text that has `name` for this month has a name that is not its own yet, and that
// neither begins another month or weekday nor begins with one, as "jui" begins the French "juil".
bool is_new_and_clear(const CldrLocale& cldr, const std::u16string& name, int month) {
  for (const auto& [type, first_index, count] : {std::tuple(UDAT_MONTHS, 0, 12),
                                                 {UDAT_SHORT_MONTHS, 0, 12},
                                                 {UDAT_STANDALONE_SHORT_MONTHS, 0, 12},
                                                 {UDAT_STANDALONE_WEEKDAYS, 1, 7},
                                                 {UDAT_STANDALONE_SHORT_WEEKDAYS, 1, 7}}) {
    for (int i = 0; i < count; ++i) {
      const std::u16string other = date_name(cldr, type, first_index + i);
      const bool is_own = count == 12 && i == month;
      if (is_own ? other == name : other.starts_with(name) || name.starts_with(other)) return false;
    }
  }
  return true;
}

// The abbreviations that most of the other regions have for each month, such as the British "sept".
std::vector<std::u16string> regional_month_abbreviations(const CldrLocale& cldr) {
  std::map<std::u16string, int> uses[12];
  for (const std::string& name : cldr.regions()) {
    const CldrLocale region(name);
    for (int month = 0; month < 12; ++month) {
      ++uses[month][date_name(region, UDAT_SHORT_MONTHS, month)];
    }
  }
  std::vector<std::u16string> abbreviations;
  for (int month = 0; month < 12; ++month) {
    std::pair<std::u16string, int> most_used;
    for (const auto& use : uses[month]) {
      if (use.second > most_used.second && is_new_and_clear(cldr, use.first, month)) {
        most_used = use;
      }
    }
    abbreviations.push_back(most_used.first);
  }
  return abbreviations;
}

// MON takes as much room as the longest abbreviation. So of those in a date and those that stand
// alone the narrower are printed, such as the Catalan "gen" for "de gen". The others are read too,
// or those of other regions where there is only one.
void add_month_abbreviations(const CldrLocale& cldr, LanguageObject& fixed, UnitItems& items,
                             Edition edition) {
  const auto width_of = [&](UDateFormatSymbolType type) {
    size_t widest = 0;
    for (int i = 0; i < 12; ++i) {
      widest = std::max(widest, columns_or_characters(date_name(cldr, type, i)));
    }
    return widest;
  };
  UDateFormatSymbolType printed = UDAT_SHORT_MONTHS;
  UDateFormatSymbolType other = UDAT_STANDALONE_SHORT_MONTHS;
  if (width_of(other) < width_of(printed)) std::swap(printed, other);
  add_names(
      cldr,
      {printed, 0, 12, locale::kShortMonthNameItems, &LanguageObject::longest_short_month_name},
      fixed, items);
  // The object that is compiled in has no room for more.
  const std::vector<std::u16string> regional =
      edition.is_builtin() ? std::vector<std::u16string>(12) : regional_month_abbreviations(cldr);
  for (int i = 0; i < 12; ++i) {
    std::u16string name = date_name(cldr, other, i);
    if (name == date_name(cldr, printed, i)) name = regional[i];
    if (!name.empty()) items.set_text(locale::kOtherShortMonthNameItems + i, checked(name));
  }
}

void add_words(const CldrLocale& cldr, UnitItems& items) {
  const auto set_word = [&](locale::LanguageItem item, const std::u16string& word) {
    items.set_text(item, checked(cldr.lower_case(word)));
  };
  set_word(locale::kYesItem, cldr.answer("yesstr"));
  set_word(locale::kNoItem, cldr.answer("nostr"));
  set_word(locale::kAmItem, cldr.date_symbol(UDAT_AM_PMS, 0));
  set_word(locale::kPmItem, cldr.date_symbol(UDAT_AM_PMS, 1));
  set_word(locale::kBcItem, cldr.date_symbol(UDAT_ERAS, 0));
  set_word(locale::kAdItem, cldr.date_symbol(UDAT_ERAS, 1));
}

// The units of these line-break classes, in the order of signed 16-bit numbers.
std::u16string units_of_classes(std::initializer_list<int> classes) {
  std::u16string units;
  for (int number = INT16_MIN; number <= INT16_MAX; ++number) {
    const auto unit = static_cast<char16_t>(number);
    const int line_break = u_getIntPropertyValue(unit, UCHAR_LINE_BREAK);
    if (std::count(classes.begin(), classes.end(), line_break) != 0) units += unit;
  }
  return units;
}

void add_line_breaks(UnitItems& items) {
  static const std::u16string no_start =
      units_of_classes({U_LB_CLOSE_PUNCTUATION, U_LB_CLOSE_PARENTHESIS, U_LB_EXCLAMATION,
                        U_LB_INFIX_NUMERIC, U_LB_NONSTARTER, U_LB_CONDITIONAL_JAPANESE_STARTER});
  static const std::u16string no_end = units_of_classes({U_LB_OPEN_PUNCTUATION});
  items.set_text(locale::kNoLineStartItem, no_start);
  items.set_text(locale::kNoLineEndItem, no_end);
  items.set_text(locale::kMarkedBreakItem, {&kSoftHyphen, 1});
}

// The binary sort, which has no entry, is 0.
std::vector<uint16_t> sort_ids(const Catalogue& catalogue, const LanguageEntry& entry) {
  std::vector<uint16_t> ids;
  for (const std::string& name : entry.sorts) {
    ids.push_back(name == "BINARY" ? 0 : find_entry(catalogue.sorts, name).id);
  }
  return ids;
}

void add_lists(const Catalogue& catalogue, const LanguageEntry& entry, UnitItems& items) {
  std::vector<uint16_t> territories = {find_entry(catalogue.territories, entry.territory).id};
  for (const TerritoryEntry& territory : catalogue.territories) {
    const auto& spoken = territory.languages;
    if (territory.name != entry.territory && std::count(spoken.begin(), spoken.end(), entry.name)) {
      territories.push_back(territory.id);
    }
  }
  items.set_ids(locale::kCommonTerritoriesItem, territories);
  items.set_ids(locale::kCommonCharsetsItem, ids_of(catalogue.charsets, entry.charsets));
  items.set_ids(locale::kWindowsCharsetsItem, ids_of(catalogue.charsets, entry.windows_charsets));

  std::vector<uint16_t> sorts = sort_ids(catalogue, entry);
  std::erase(sorts, 0);
  sorts.push_back(0);
  items.set_ids(locale::kCommonSortsItem, sorts);
}

}  // namespace

Object build_language(const Catalogue& catalogue, const LanguageEntry& entry, Edition edition) {
  const CldrLocale cldr(entry.cldr_locale);
  LanguageObject fixed{
      .id = entry.id,
      .default_territory_id = find_entry(catalogue.territories, entry.territory).id,
      .default_charset_id = find_entry(catalogue.charsets, entry.charsets.front()).id,
      .info_numbers = {1, 1}};
  if (cldr.is_right_to_left()) {
    fixed.flags = locale::kLanguageBidirectional | locale::kLanguageRightToLeft;
  }

  UnitItems items(locale::kLanguageItems);
  items.set_text(locale::kLanguageAbbreviationItem, to_utf16(ascii_upper(entry.abbreviation)));
  for (const NameList& list : kNameLists) add_names(cldr, list, fixed, items);
  add_month_abbreviations(cldr, fixed, items, edition);
  add_words(cldr, items);
  if (edition.is_builtin()) {
    for (const auto list :
         {locale::kNoLineStartItem, locale::kNoLineEndItem, locale::kMarkedBreakItem}) {
      items.set_text(list, u"");
    }
  } else {
    add_line_breaks(items);
    add_lists(catalogue, entry, items);
    if (!entry.sorts.empty()) fixed.default_sort_id = sort_ids(catalogue, entry).front();
  }

  const Image variable =
      join_items(fixed, fixed.offsets, items.finish(edition), entry.name, edition.size_unit());
  fixed.header = make_header(LX_OBJECT_LANGUAGE, sizeof fixed, variable,
                             cldr_version() + ", " + unicode_version());
  Object object{LX_OBJECT_LANGUAGE, entry.id, entry.name};
  object.image.add_record(fixed, &LanguageObject::header, &LanguageObject::flags);
  constexpr size_t kHalfWords = offsetof(LanguageObject, id);
  object.image.mark_numbers(kHalfWords, sizeof fixed - kHalfWords, sizeof(uint16_t));
  object.image.add_image(variable);
  return object;
}

}  // namespace tessel::datagen
