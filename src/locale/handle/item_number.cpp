// lxhninfo: the items that are numbers.
#include <tesselcore/calendar.h>
#include <tesselcore/locale.h>

#include <optional>

#include "locale/format/charset.h"
#include "locale/format/sort.h"
#include "locale/handle/item_table.h"
#include "locale/objects.h"

namespace tessel::locale {
namespace {

// What lxhninfo returns when an item has no number. A caller should look at the status to tell a
// failure from a value.
constexpr ub4 kNoNumber = 0xFFFFFFFF;

// Japanese, Korean and the two forms of Chinese.
constexpr bool is_east_asian(ub2 language_id) { return language_id >= 33 && language_id <= 36; }

// The last stop of item_number, so an item that no earlier branch took ends here too. An empty
// result makes lxhninfo report LX_STATUS_UNKNOWN_ITEM, unless a status was already set.
std::optional<ub4> territory_number(TerritoryView territory, ub4 item) {
  switch (item) {
    case LX_ITEM_MONEY_RULE: return territory->info_86;
    case LX_ITEM_MONEY_RULE + 1: return territory->info_87;
    case LX_ITEM_MONEY_RULE + 2: return territory->info_88;
    case LX_ITEM_MONEY_RULE + 3: return territory->info_89;
    case LX_ITEM_MONEY_RULE + 4: return territory->info_90;
    case LX_ITEM_FIRST_DAY_OF_WEEK: return territory->first_day_of_week;
    case LX_ITEM_WEEK_RULE:
    case LX_ITEM_WEEK_RULE + 1:
    case LX_ITEM_WEEK_RULE + 2:
    // The case labels keep this index between 0 and 3, so a new label needs a longer array.
    case LX_ITEM_WEEK_RULE + 3: return territory->info_98_to_101[item - LX_ITEM_WEEK_RULE];
    case LX_ITEM_TERRITORY_FLAGS: return territory->info_102;
    case LX_ITEM_TERRITORY_ID: return territory->id;
    default: return std::nullopt;
  }
}

// Without a sort object, or without the flag that belongs to the item, the answer is 1 and the
// object's field is not read. A missing sort is therefore not an error for these items.
ub4 sort_number(const lxsortobj* sort, ub4 item) {
  const auto if_flagged = [&](ub2 flag, ub2 lxsortobj::*number) -> ub4 {
    return sort != nullptr && (sort->flags & flag) != 0 ? sort->*number : 1;
  };
  switch (item) {
    case LX_ITEM_UPPER_EXPANSION: return if_flagged(kSortSpecialUpperCase, &lxsortobj::info_104);
    case LX_ITEM_LOWER_EXPANSION: return if_flagged(kSortSpecialLowerCase, &lxsortobj::info_105);
    case LX_ITEM_KEY_EXPANSION: return if_flagged(kSortExpansions, &lxsortobj::info_106);
    default: return if_flagged(kSortSpecialBaseLetters, &lxsortobj::info_107);
  }
}

// Only month names depend on the calendar: the Gregorian ones are measured in the language object,
// the others in the calendar's own table. Day names come from the language in either case. The
// default takes whatever is left, so callers must pass one of the four longest-name items.
ub4 longest_name(const lxhnd& handle, LanguageView language, ub4 item) {
  const bool gregorian = handle.calendar == LX_CALENDAR_GREGORIAN;
  switch (item) {
    case LX_ITEM_LONGEST_MONTH:
      return gregorian ? language->longest_month_name : lxetbn[handle.calendar]->longest_month;
    case LX_ITEM_LONGEST_MONTH_ABBREVIATION:
      return gregorian ? language->longest_short_month_name
                       : lxetbn[handle.calendar]->longest_month_abbreviation;
    case LX_ITEM_LONGEST_DAY: return language->longest_day_name;
    default: return language->longest_short_day_name;
  }
}

// An estimate. The language data counts a double-width character as two.
ub4 longest_name_in_bytes(const lxhnd& handle, LanguageView language, ub4 item, lxglo& glo) {
  // Maps a byte item to the character item at the same distance from the start of its group, so
  // both groups must keep the same order.
  const ub4 characters =
      longest_name(handle, language, item - LX_ITEM_LONGEST_MONTH_BYTES + LX_ITEM_LONGEST_MONTH);
  const bool in_units = has_16bit_units(handle);
  const ub4 width = in_units ? 2 : handle.max_width;
  // Half the count is the number of double-width characters, and each gets its width plus two
  // bytes for shifting. A count of 10 at width 2 gives 10 * 4 / 2 = 20. Multiplying first keeps an
  // odd count from losing a half too early.
  if (!in_units && has_flag(handle, LX_HANDLE_SHIFT_SENSITIVE)) return characters * (width + 2) / 2;
  if (width < 2) return characters;
  if (width == 2) {
    const bool full_name = item == LX_ITEM_LONGEST_MONTH_BYTES || item == LX_ITEM_LONGEST_DAY_BYTES;
    // Sets with 16-bit units come here as well, as their width was set to 2 above. A full name of
    // 9 gives 13, rounded down, and an abbreviation of 3 gives 6.
    return full_name ? characters * 3 / 2 : characters * 2;
  }
  if ((results(glo).lxlocflg & LX_AREA_NARROW_NAMES) != 0) return characters;
  const lxdcs* charset = charset_of(handle, glo);
  const bool unicode =
      charset != nullptr && (CharsetView(charset).has(kCharsetUtf8Family | kCharsetTabledUtf8) ||
                             charset->lxdcsid == LX_CHARSET_UTFE);
  // At width 3, a count of 10 gives 30 bytes for a Unicode set and a language that is not East
  // Asian. Otherwise it gives 15, because two counts make one wide character. A missing character
  // set also takes the halved form.
  return unicode && !is_east_asian(language->id) ? characters * width : characters * width / 2;
}

// Sorts the item into one of three ranges by its upper bounds alone. item_number must have checked
// the range first: an item below LX_ITEM_LANGUAGE_RULE would wrap around in the subtraction and
// index far outside info_numbers.
std::optional<ub4> date_language_number(const lxhnd& handle, ub4 item, lxglo& glo) {
  const void* object = object_in_slot(handle.date_language_slot, LX_OBJECT_LANGUAGE, glo);
  if (object == nullptr) return std::nullopt;
  const LanguageView language(object);
  if (item < LX_ITEM_LONGEST_MONTH) return language->info_numbers[item - LX_ITEM_LANGUAGE_RULE];
  if (item < LX_ITEM_LONGEST_MONTH_BYTES) return longest_name(handle, language, item);
  return longest_name_in_bytes(handle, language, item, glo);
}

// Compares all the masked bits for equality, not just the bits of one choice. For the comparison
// setting, both bits set give the number of LINGUISTIC, the ANSI bit alone gives that of ANSI, and
// no bits give 0.
ub4 keyword_number(const KeywordSetting& setting, ub4 options) {
  for (const Keyword& keyword : setting.keywords) {
    if ((options & setting.mask) == keyword.bits) return keyword.number;
  }
  return 0;
}

std::optional<ub4> item_number(const lxhnd& handle, ub4 item, lxglo& glo) {
  const auto between = [&](ub4 first, ub4 last) { return item >= first && item <= last; };
  const ItemEntry entry = find_item(item);
  if (entry.source == ItemSource::kKeywordSetting) {
    return keyword_number(kKeywordSettings[entry.index], handle.options);
  }
  if (between(LX_ITEM_LANGUAGE_RULE, LX_ITEM_LONGEST_DAY_ABBREVIATION) ||
      between(LX_ITEM_LONGEST_MONTH_BYTES, LX_ITEM_LONGEST_DAY_ABBREVIATION_BYTES)) {
    return date_language_number(handle, item, glo);
  }
  if (between(LX_ITEM_UPPER_EXPANSION, LX_ITEM_BASE_LETTER_EXPANSION)) {
    return sort_number(sort_of(handle, glo), item);
  }
  if (item == LX_ITEM_MONTHS_IN_YEAR) return lxetbn[handle.calendar]->month_count;
  if (item == LX_ITEM_RELATED_CHARSET) {
    const lxdcs* charset = charset_of(handle, glo);
    // The explicit optional is needed because the two arms of the conditional must have a common
    // type, which nullopt and a plain number lack.
    return charset == nullptr ? std::nullopt : std::optional<ub4>(charset->lxdcsis);
  }
  if (item == LX_ITEM_LANGUAGE_ID) {
    const void* language = object_in_slot(handle.language_slot, LX_OBJECT_LANGUAGE, glo);
    return language == nullptr ? std::nullopt : std::optional<ub4>(LanguageView(language)->id);
  }
  const void* territory = object_in_slot(handle.territory_slot, LX_OBJECT_TERRITORY, glo);
  return territory == nullptr ? std::nullopt : territory_number(TerritoryView(territory), item);
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel::locale;

// The handle may be null, which counts as an unknown item, but `glo` is dereferenced at once and
// must not be.
ub4 lxhninfo(const lxhnd* handle, ub4 item, lxglo* glo) {
  set_status(*glo, LX_STATUS_OK);
  const std::optional<ub4> number =
      handle == nullptr ? std::nullopt : item_number(*handle, item, *glo);
  // Only an OK status is replaced, so a more exact one set during the lookup reaches the caller.
  if (!number && status(*glo) == LX_STATUS_OK) set_status(*glo, LX_STATUS_UNKNOWN_ITEM);
  return number.value_or(kNoNumber);
}
