// Between the names and the ids of a group, and listing a group.
#include <tesselcore/calendar.h>
#include <tesselcore/locale.h>

#include "base/ascii.h"
#include "locale/format/named_object.h"
#include "locale/names/boot_lookup.h"

namespace tessel::locale {
namespace {

// Also sets the status that a lookup starts with.
std::optional<ub4> type_of_group(ub4 group, lxglo& glo) {
  // Clears what an earlier call left, so a status seen after the lookup belongs to this one.
  set_status(glo, LX_STATUS_OK);
  switch (group) {
    case LX_ITEM_LANGUAGE_NAME: return LX_OBJECT_LANGUAGE;
    case LX_ITEM_TERRITORY: return LX_OBJECT_TERRITORY;
    case LX_ITEM_CHARSET: return LX_OBJECT_CHARSET;
    case LX_ITEM_SORT: return LX_OBJECT_SORT;
    default: return fail<std::optional<ub4>>(glo, LX_STATUS_INVALID_ARGUMENT);
  }
}

// A territory is listed once, and the sets that no handle should use are left out.
bool is_listed(const BootEntry& entry, ub4 type) {
  // Only variant 0 stands for the territory; the others would repeat it in the list.
  if (type == LX_OBJECT_TERRITORY) return entry.variant_number() == 0;
  // The ids from LX_CHARSET_JAPANESE_ESCAPED_1 to LX_CHARSET_ISO_2022_JP, both included, are left
  // out.
  return type != LX_OBJECT_CHARSET || entry.id() < LX_CHARSET_JAPANESE_ESCAPED_1 ||
         entry.id() > LX_CHARSET_ISO_2022_JP;
}

const char* next_entry(BootView boot, ub4 type, ub4& cursor) {
  // A cursor of 0 starts the list. The binary sort has no slot, so it is given here, with the
  // cursor already on the first real entry.
  if (cursor == 0) {
    cursor = boot.first_slot(type);
    if (type == LX_OBJECT_SORT) return kBinarySortName.data();
  }
  while (is_slot_of_type(boot, cursor, type)) {
    // The cursor moves on before the entry is tested, so one that is left out is not seen again.
    // At the end it stays past the last slot, and further calls give null until the caller sets it
    // to 0.
    const BootEntry& entry = boot.entry(cursor++);
    if (is_listed(entry, type)) return entry.name_text;
  }
  return nullptr;
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

const char* lxphid2name(ub4 group, ub2 id, ub4* attributes, lxglo* glo) {
  const std::optional<ub4> type = type_of_group(group, *glo);
  if (!type) return nullptr;
  // The built-in sets are answered without a search of the boot list, and `attributes` keeps the
  // caller's value for them.
  if (group == LX_ITEM_CHARSET && id == LX_CHARSET_UTF16) return "UTF16";
  if (group == LX_ITEM_CHARSET && id == LX_CHARSET_AL16UTF16LE)
    return kUtf16LittleEndianName.data();
  const BootView boot = boot_of(*glo);
  const std::optional<ub2> slot = find_by_id(boot, *type, id);
  if (!slot) return fail<const char*>(*glo, LX_STATUS_NOT_FOUND);
  *attributes = attributes_of(boot.entry(*slot));
  return boot.entry(*slot).name_text;
}

const char* lxhid2name(ub4 group, ub2 id, lxglo* glo) {
  ub4 attributes = 0;
  return lxphid2name(group, id, &attributes, glo);
}

ub2 lxhname2id(ub4 group, const char* name, lxglo* glo) {
  const std::string_view text = name == nullptr ? "" : name;
  // Set here because the prefixes below are tested before type_of_group runs. They win whatever
  // the group is, and only the start of the name has to match.
  set_status(*glo, LX_STATUS_OK);
  if (ascii::starts_ignoring_case(text, kUtf16LittleEndianName)) return LX_CHARSET_AL16UTF16LE;
  if (ascii::starts_ignoring_case(text, "utf16") || ascii::starts_ignoring_case(text, "ucs2")) {
    return LX_CHARSET_UTF16;
  }
  const std::optional<ub4> type = type_of_group(group, *glo);
  if (!type) return 0;
  const std::optional<ub2> slot = find_by_name(boot_of(*glo), *type, text);
  // A null name has become an empty one, which find_by_name refuses, so it also ends in this
  // failure.
  return slot ? boot_of(*glo).entry(*slot).id() : fail<ub2>(*glo, LX_STATUS_EXHAUSTED);
}

const char* lxhdata(ub4 group, ub4* cursor, lxglo* glo) {
  // Calendars are not in the boot list; here the cursor is the calendar's number, counted from 0.
  if (group == LX_ITEM_CALENDAR) {
    set_status(*glo, LX_STATUS_OK);
    return *cursor < LX_CALENDAR_COUNT ? calendar_name((*cursor)++).data() : nullptr;
  }
  const std::optional<ub4> type = type_of_group(group, *glo);
  return type ? next_entry(boot_of(*glo), *type, *cursor) : nullptr;
}

ub4 lxhdStatus(ub4 group, const char* name, ub2 slot, lxglo* glo) {
  const std::optional<ub4> type = type_of_group(group, *glo);
  if (!type) return 0;
  // Exactly one of name and slot must be given: both sides are true if neither is, and both are
  // false if both are.
  if ((name == nullptr) == (slot == 0)) return fail(*glo, LX_STATUS_NOT_FOUND);
  const BootView boot = boot_of(*glo);
  if (name != nullptr) {
    // The binary sort has no slot and would fail the test below.
    if (group == LX_ITEM_SORT && ascii::equal_ignoring_case(name, kBinarySortName)) return 0;
    // An unknown name becomes slot 0, which the next test turns into a failure.
    slot = find_by_name(boot, *type, name).value_or(0);
  }
  if (!is_slot_of_type(boot, slot, *type)) return fail(*glo, LX_STATUS_NOT_FOUND);

  const void* levels = named_object(kSupportLevelName, *glo);
  if (levels == nullptr) return 0;
  for (const SupportRecord& record : NamedObjectView(levels).support_levels(*type)) {
    // Records go by id and not by slot. An entry without a record gets level 0, as does every
    // entry if there is no table of levels.
    if (record.id == boot.entry(slot).id()) return record.level;
  }
  return 0;
}

const void* lxhti2h(ub2 id, lxglo* glo) {
  // lxpe2i refuses id 0 for named objects, and it accepts a null flag because `report` tests for
  // it.
  const ub2 slot = lxpe2i(id, searched_list(*glo), LX_OBJECT_NAMED, nullptr, 0);
  return slot == 0 ? nullptr : object_in_slot(slot, LX_OBJECT_NAMED, *glo);
}

const void* lxhtn2h(const void* name, size_t length, lxglo* glo) {
  return named_object(text_of(name, length), *glo);
}
