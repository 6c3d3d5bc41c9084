/*
 * Finds slots of the boot list by name or id, and gives the name or id for a slot. The lookups
 * that callers use turn raw text into a view, run one of the finders, and pass the optional slot
 * to report, which puts in a fallback and sets the not-found flag. Names are found by walking a
 * type's slots and ids by halving them, so the entries of a type must be in order of id. A
 * territory takes a further step that picks the variant for a language, and a sort's name first
 * gives up its suffix or parameters, which become options.
 */
#include "locale/names/boot_lookup.h"

#include <tesselcore/calendar.h>
#include <tesselcore/locale.h>

#include <algorithm>

#include "base/ascii.h"

namespace tessel::locale {

std::optional<ub2> find_by_name(BootView boot, ub4 type, std::string_view name) {
  // An empty name is turned away here, so it cannot match an entry that has no name.
  if (name.empty()) return std::nullopt;
  for (ub2 slot = boot.first_slot(type); slot < boot.end_slot(type); ++slot) {
    if (ascii::equal_ignoring_case(boot.entry(slot).name(), name)) return slot;
  }
  return std::nullopt;
}

std::optional<ub2> find_by_id(BootView boot, ub4 type, ub2 id) {
  if (type >= kBootObjectTypes) return std::nullopt;
  // Signed bounds let `high` drop below `low`, even to -1, when the type has no entries. For slots
  // 10 to 14 the search looks at 12 first; if that id is too large, `high` becomes 11 and slot 10
  // is next.
  int low = boot.first_slot(type);
  int high = boot.end_slot(type) - 1;
  while (low <= high) {
    const int middle = (low + high) / 2;
    const ub2 found = boot.entry(middle).id();
    if (found == id) return middle;
    if (id < found) {
      high = middle - 1;
    } else {
      low = middle + 1;
    }
  }
  return std::nullopt;
}

std::string_view name_in_slot(BootView boot, ub2 slot) {
  // An entry of the list wins. Only for slot 0 and slots past the last entry is the number itself
  // read as the id of a built-in set.
  if (slot != 0 && slot < boot.entry_count()) return boot.entry(slot).name();
  if (slot == LX_CHARSET_UTF16) return "UTF16";
  return slot == LX_CHARSET_AL16UTF16LE ? kUtf16LittleEndianName : "";
}

ub2 id_in_slot(BootView boot, ub2 slot) {
  if (slot != 0 && slot < boot.entry_count()) return boot.entry(slot).id();
  return is_built_in_charset(slot) ? slot : 0;
}

std::string_view calendar_name(ub2 calendar) {
  if (calendar == LX_CALENDAR_GREGORIAN) return kGregorianName;
  return calendar < LX_CALENDAR_COUNT ? lxetbn[calendar]->name : "";
}

bool is_uca_name(std::string_view name) {
  // The digits are not looked at, only the prefix and the length: "UCA1400_" has 8 characters and
  // is refused, as at least one must follow the underscore.
  return name.size() > kUcaTailoringStart && ascii::starts_ignoring_case(name, "UCA");
}

const void* named_object(std::string_view name, lxglo& glo) {
  const std::optional<ub2> slot = find_by_name(boot_of(glo), LX_OBJECT_NAMED, name);
  return slot ? object_in_slot(*slot, LX_OBJECT_NAMED, glo) : nullptr;
}

namespace {

// A set that converts nothing. Old boot files list it, but no handle may use it.
constexpr std::string_view kNoConversionCharset = "us8noop";

constexpr ub4 kCaseInsensitiveOptions = LX_COLL_CASE_INSENSITIVE | LX_OPTION_CASE_INSENSITIVE;
// Ignoring accents includes ignoring case, hence the case option here too.
constexpr ub4 kAccentInsensitiveOptions = LX_COLL_ACCENT_INSENSITIVE | LX_OPTION_CASE_INSENSITIVE |
                                          LX_OPTION_BASE_LETTER | LX_OPTION_ACCENT_INSENSITIVE;

ub2 report(std::optional<ub2> slot, ub2 fallback, ub4* not_found) {
  // Callers may pass null if they do not care whether the fallback was used.
  if (not_found != nullptr) *not_found = !slot.has_value();
  return slot.value_or(fallback);
}

// Among the variants of the territory in `slot`, that of the language; else the first.
ub2 pick_variant(BootView boot, ub2 slot, ub2 language_id) {
  const BootEntry& entry = boot.entry(slot);
  // An entry of group 0 has no variants to choose from.
  if (entry.group == 0 || entry.variant == language_id) return slot;
  // The entry's own number leads back to the first variant: slot 57 with number 2 and last number
  // 3 gives the range from 55 up to, but not including, 59. Both ends are clamped to the slots of
  // territories, so that the numbers cannot lead to entries of another type.
  const int first = std::max<int>(slot - static_cast<int>(entry.variant_number()),
                                  boot.first_slot(LX_OBJECT_TERRITORY));
  const int end = std::min<int>(first + static_cast<int>(entry.last_variant_number()) + 1,
                                boot.end_slot(LX_OBJECT_TERRITORY));
  for (int candidate = first; candidate < end; ++candidate) {
    if (boot.entry(candidate).variant == language_id) return candidate;
  }
  return first;
}

std::optional<ub2> find_uca_sort(BootView boot, std::string_view name, ub4& options) {
  size_t length = name.size();
  const char* version = nullptr;
  const char* tailoring = nullptr;
  size_t tailoring_length = 0;
  char type[LX_UCA_TYPE_SIZE];
  size_t type_length = 0;
  boolean is_root = false;
  // `length` goes in as the size of the whole name and then bounds the part that is looked up, so
  // the parameters do not take part in the search. The parser also fills `options`; its other
  // results are not used.
  if (!lxucaParseCollationName(name.data(), &length, &version, &tailoring, &tailoring_length, type,
                               &type_length, &options, &is_root)) {
    return std::nullopt;
  }
  return find_by_name(boot, LX_OBJECT_SORT, name.substr(0, length));
}

std::optional<ub2> find_sort(BootView boot, std::string_view name, ub4& options) {
  // This test comes before the suffixes are cut, because the parser deals with everything that
  // follows a UCA name.
  if (is_uca_name(name)) return find_uca_sort(boot, name, options);
  constexpr size_t kSuffixLength = 3;
  if (name.size() >= kSuffixLength) {
    const std::string_view suffix = name.substr(name.size() - kSuffixLength);
    options = 0;
    if (ascii::equal_ignoring_case(suffix, "_CI")) options = kCaseInsensitiveOptions;
    if (ascii::equal_ignoring_case(suffix, "_AI")) options = kAccentInsensitiveOptions;
    // The suffix goes only if it was recognised. "BINARY_CI" becomes "BINARY" with the
    // case-insensitive options and so ends up as slot 0.
    if (options != 0) name.remove_suffix(kSuffixLength);
  }
  // Slot 0 is a find, not a failure: the binary sort has no entry in the list.
  if (ascii::equal_ignoring_case(name, kBinarySortName)) return 0;
  return find_by_name(boot, LX_OBJECT_SORT, name);
}

std::string_view after_first(std::string_view text, char separator) {
  const size_t at = text.find(separator);
  return at == std::string_view::npos ? std::string_view() : text.substr(at + 1);
}

// "AMERICAN_AMERICA.AL32UTF8" gives "AMERICAN", "AMERICA" and "AL32UTF8". A missing separator
// makes `find` return npos, so `substr` runs to the end of the text, while after_first gives
// nothing.
std::string_view locale_part(std::string_view text, ub4 item) {
  switch (item) {
    case LX_ITEM_LANGUAGE:
    case LX_ITEM_DISPLAY_LANGUAGE: return text.substr(0, text.find_first_of("_."));
    case LX_ITEM_TERRITORY:
    case LX_ITEM_DISPLAY_DIRECTION:
      text = after_first(text, '_');
      return text.substr(0, text.find('.'));
    case LX_ITEM_CHARSET:
    case LX_ITEM_DISPLAY_CHARSET: return after_first(text, '.');
    default: return {};
  }
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

ub2 lxplget(const void* name, size_t length, const lxlobl* list, ub4* not_found) {
  // An unknown language falls back to slot 1, so only `not_found` tells it from a real find.
  return report(find_by_name(boot_of(list), LX_OBJECT_LANGUAGE, text_of(name, length)), 1,
                not_found);
}

ub2 lxptget(const void* name, size_t length, const lxlobl* list, ub2 fallback, ub2 language_slot,
            ub4* not_found) {
  const BootView boot = boot_of(list);
  std::optional<ub2> slot = find_by_name(boot, LX_OBJECT_TERRITORY, text_of(name, length));
  // Variants are marked with language ids, so the language's slot has to be turned into its id
  // first.
  if (slot) slot = pick_variant(boot, *slot, id_in_slot(boot, language_slot));
  return report(slot, fallback, not_found);
}

ub2 lxpcget(const void* name, size_t length, const lxlobl* list, ub2 fallback, ub4* not_found) {
  const std::string_view text = text_of(name, length);
  if (ascii::equal_ignoring_case(text, kNoConversionCharset))
    return report({}, fallback, not_found);
  return report(find_by_name(boot_of(list), LX_OBJECT_CHARSET, text), fallback, not_found);
}

ub2 lxpbget(const void* name, size_t length, const lxlobl* list, ub4* not_found) {
  return report(find_by_name(boot_of(list), LX_OBJECT_NAMED, text_of(name, length)), 0, not_found);
}

ub2 lxpsget(const void* name, size_t length, const lxlobl* list, ub2 fallback, ub4* options,
            ub4* not_found) {
  // The options may be set even when the name is then not found, as the suffix is read before the
  // search.
  return report(find_sort(boot_of(list), text_of(name, length), *options), fallback, not_found);
}

ub2 lxpsget0(const void* name, size_t length, const lxlobl* list, ub2 fallback, ub4* options,
             ub2* id, ub4* attributes, ub4* not_found) {
  const BootView boot = boot_of(list);
  const std::optional<ub2> slot = find_sort(boot, text_of(name, length), *options);
  // `id` and `attributes` keep the caller's values if nothing is found. Slot 0 has no entry to
  // read, so the binary sort gets its values by hand.
  if (slot) {
    *id = *slot == 0 ? ub2{LX_COLL_BINARY} : boot.entry(*slot).id();
    *attributes = *slot == 0 ? 0 : attributes_of(boot.entry(*slot));
  }
  return report(slot, fallback, not_found);
}

ub2 lxpe2i(ub2 id, const lxlobl* list, ub4 type, ub4* not_found, ub2 variant) {
  // The answer for the binary sort is slot 0 with `not_found` cleared, so a 0 alone does not mean
  // failure.
  if (type == LX_OBJECT_SORT && id == LX_COLL_BINARY) return report(0, 0, not_found);
  if (type == LX_OBJECT_NAMED && id == 0) return report({}, 0, not_found);
  const BootView boot = boot_of(list);
  std::optional<ub2> slot = find_by_id(boot, type, id);
  // Here `variant` is already a language id, unlike the slot that lxptget takes.
  if (slot && type == LX_OBJECT_TERRITORY) slot = pick_variant(boot, *slot, variant);
  return report(slot, type <= LX_OBJECT_CHARSET ? boot.first_slot(type) : 0, not_found);
}

const char* lxpname(const void* text, size_t length, ub4 item, size_t* part_length) {
  std::string_view part = locale_part(text_of(text, length), item);
  while (!part.empty() && ascii::is_space(part.front())) part.remove_prefix(1);
  while (!part.empty() && ascii::is_space(part.back())) part.remove_suffix(1);
  *part_length = part.size();
  // The result points into `text` and has no NUL at its end, so `part_length` must be used. For an
  // empty part it is `text` itself with a length of 0.
  return part.empty() ? static_cast<const char*>(text) : part.data();
}
