// The life of an object list: it is made for a boot object, its slots are filled as their objects
// are first asked for, and it is freed as a whole.
#include "locale/list/object_list.h"

#include <tesselcore/calendar.h>

#include <algorithm>
#include <cstring>

#include "base/bytes.h"
#include "locale/format/builtin.h"
#include "locale/format/calendar_file.h"
#include "locale/list/callbacks.h"
#include "locale/list/lock.h"
#include "locale/loader/file_names.h"
#include "locale/loader/shortage.h"
#include "locale/names/boot_lookup.h"
#include "locale/shortfall.h"

namespace tessel::locale {
namespace {

// Slots are 16-bit numbers, the spare ones too.
constexpr size_t kMostSlots = UINT16_MAX;

bool is_built_in_escape_set(const void* object) {
  return std::ranges::any_of(lxd2022arr, [&](const auto& set) { return set.object() == object; });
}

bool is_static_list(const lxlobl* list) {
  return boot_of(list).is_builtin() && (list == lxdoblx() || is_default_list(list));
}

size_t all_slots(const void* boot) { return slot_count(BootView(boot)) + kKeptSlots; }
size_t list_size(const void* boot) { return all_slots(boot) * sizeof(lxlobl); }

// A list with only its boot object, in `memory`, which may be null.
lxlobl* start_list(void* memory, void* boot) {
  if (memory == nullptr) return nullptr;
  auto* list = static_cast<lxlobl*>(memory);
  changes_at(list).fetch_add(1, std::memory_order_relaxed);
  std::fill_n(list, all_slots(boot), nullptr);
  list[0] = boot;
  return list;
}

void* copy_into(void* memory, const void* object, size_t size) {
  return memory == nullptr ? nullptr : std::memcpy(memory, object, size);
}

void* load_boot(lxlfn& table, ub4& error) {
  if (table.lxlfnlbb == nullptr) return nullptr;
  point_at_table(table.lxlfnbcx, table);
  const auto load = [&](ub4 number, ub4 directory) {
    char name[LX_FILE_NAME_SIZE];
    lxfgnb(number, name, sizeof name);
    return table.lxlfnlbb(table.lxlfnbcx, name, directory);
  };
  const ShortageWatch watch;
  void* boot = load(2, LX_PROFILE_DIRECTORY);
  if (boot == nullptr && watch.status() == LX_STATUS_OK) boot = load(1, LX_STANDARD_DIRECTORY);
  if (boot == nullptr) error = watch.status();
  return boot;
}

// Every default, and the set that names are written in, is the first of its type and has id 1.
bool is_usable(BootView boot) {
  if (boot.header().marker != kBootMarker || boot.header().version < kMinimumFormatVersion) {
    return false;
  }
  if (slot_count(boot) > kMostSlots || boot.first_slot(LX_OBJECT_LANGUAGE) == 0) return false;
  for (const unsigned type : {LX_OBJECT_LANGUAGE, LX_OBJECT_TERRITORY, LX_OBJECT_CHARSET}) {
    if (boot.first_slot(type) >= boot.end_slot(type)) return false;
    if (boot.entry(boot.first_slot(type)).id() != 1) return false;
  }
  return true;
}

bool name_object(std::span<char, LX_FILE_NAME_SIZE> name, BootView boot, ub2 slot, ub4 type) {
  if (type < LX_OBJECT_CALENDAR) {
    if (slot == 0 || slot >= boot.entry_count()) return false;
    const BootEntry& entry = boot.entry(slot);
    const unsigned variant = type == LX_OBJECT_TERRITORY ? entry.variant_number() : 0;
    write_object_file_name(name, {type, entry.id(), variant});
    return true;
  }
  if (slot < boot.entry_count() || slot >= slot_count(boot)) return false;
  copy_terminated(name, lxetbn[slot - boot.entry_count() + 1]->code);
  return true;
}

size_t object_size(BootView boot, size_t slot, const void* object) {
  if (slot >= boot.entry_count()) return static_cast<const CalendarFileHead*>(object)->file_size();
  return static_cast<const lxdoh*>(object)->lxdohsiz;
}

// Like its built-in original, the copy of a short set has zeros up to the end of the fixed part.
const void* copy_object(BootView boot, size_t slot, const void* object, const lxlmem& memory) {
  const size_t size = object_size(boot, slot, object);
  const bool is_charset = is_slot_of_type(boot, slot, LX_OBJECT_CHARSET);
  const size_t room = is_charset ? std::max(size, sizeof(lxdcs)) : size;
  void* copy = copy_into(memory.allocate(memory.allocate_context, room), object, size);
  if (copy != nullptr) std::memset(static_cast<uint8_t*>(copy) + size, 0, room - size);
  return copy;
}

bool copy_objects(lxlobl* target, const lxlobl* source, const lxlmem& memory) {
  const BootView boot = boot_of(source);
  for (size_t slot = slot_count(boot) - 1; slot != 0; --slot) {
    if (source[slot] == nullptr || target[slot] != nullptr) continue;
    const void* copy = copy_object(boot, slot, source[slot], memory);
    if (copy == nullptr) return false;
    fill_slot(target, slot, copy);
  }
  return true;
}

lxlobl* copy_list(const lxlobl* source, const lxlmem& memory) {
  const size_t boot_size = lxlbsz(source[0]);
  void* boot = copy_into(memory.allocate(memory.allocate_context, boot_size), source[0], boot_size);
  if (boot == nullptr) return nullptr;
  lxlobl* list = start_list(memory.allocate(memory.allocate_context, list_size(boot)), boot);
  if (list != nullptr && copy_objects(list, source, memory)) return list;
  if (memory.free == nullptr) return list;

  if (list != nullptr) {
    for (size_t slot = 1; slot < slot_count(BootView(boot)); ++slot) {
      if (list[slot] != nullptr) memory.free(memory.free_context, list[slot]);
    }
    memory.free(memory.free_context, list);
  }
  memory.free(memory.free_context, boot);
  return nullptr;
}

// A new area has no character counts yet. Whoever sets those sets others too.
bool was_used_since(const lxloc& now, const lxloc& before) {
  constexpr size_t kBehindCounts = offsetof(lxloc, lxlocerr);
  return now.lxlocbrd != before.lxlocbrd || now.lxlocbwr != before.lxlocbwr ||
         std::memcmp(&now.lxlocerr, &before.lxlocerr, sizeof now - kBehindCounts) != 0;
}

}  // namespace

lxlobl* make_file_list(lxlfn& table, ub4& error) {
  void* boot = load_boot(table, error);
  if (boot == nullptr) return nullptr;
  const bool usable = is_usable(BootView(boot));
  lxlobl* list = usable ? start_list(allocate(table, list_size(boot)), boot) : nullptr;
  if (list == nullptr) {
    if (usable) error = LX_STATUS_OUT_OF_MEMORY;
    release_boot(table, boot);
    return nullptr;
  }
  list[slot_count(BootView(boot))] = list;  // it keeps what is worked out from its objects
  // The sets that escape sequences switch have entries but no files.
  for (const auto& set : lxd2022arr) {
    const auto slot = find_by_id(BootView(boot), LX_OBJECT_CHARSET, set.object()->lxdcsid);
    if (slot) fill_slot(list, *slot, set.object());
  }
  return list;
}

lxlobl* make_built_in_list(lxlfn& table) {
  const lxlmem memory = {table.lxlfnalc, table.lxlfnacx, table.lxlfnfre, table.lxlfnfcx};
  lxlobl* list = memory.allocate == nullptr ? nullptr : copy_list(lxdoblx(), memory);
  // Without a free member, a copy that ran out of memory comes back without its first object.
  return list != nullptr && list[1] != nullptr ? list : nullptr;
}

std::atomic<ub4>& changes_at(const lxlobl* list) {
  static constinit std::atomic<ub4> changes[64] = {};
  return changes[reinterpret_cast<uintptr_t>(list) / 64 % std::size(changes)];
}

const void* load_object_in_slot(ub2 slot, ub4 type, lxglo& glo) {
  const BootView boot = boot_of(glo);
  const bool beyond_entries = slot >= boot.entry_count();
  const bool may_lie_beyond =
      type == LX_OBJECT_CHARSET ? slot >= slot_count(boot) : type >= LX_OBJECT_CALENDAR;
  if (is_slot_of_type(boot, slot, type) || (beyond_entries && may_lie_beyond)) {
    return lxdgetobj(slot, type, &glo);
  }
  return fall_short<const void*>(glo, LX_STATUS_LOAD_FAILED);
}

}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

void* lxdgetobj(ub2 slot, ub4 type, lxglo* glo) {
  const lxlobl* list = object_list(*glo);
  if (slot >= slot_count(boot_of(list))) {
    if (slot == LX_CHARSET_UTF16) return const_cast<lxdcs*>(lxdlucs.object());
    if (slot == LX_CHARSET_AL16UTF16LE) return const_cast<lxdcs*>(lxdlutf16le.object());
    return fall_short<void*>(*glo, LX_STATUS_LOAD_FAILED);
  }
  if (void* object = peek_slot(list, slot)) return object;

  const GlobalLock lock;
  if (peek_slot(list, slot) == nullptr) lxdlobj(slot, type, glo);
  return peek_slot(list, slot);
}

boolean lxdlobj(ub2 slot, ub4 type, lxglo* glo) {
  lxlobl* list = object_list(*glo);
  // A static list outlives the areas on it and their tables, and keeps what it is given.
  lxlfn& table = is_static_list(list) ? lxldcbk : loader_of(*glo);
  char name[LX_FILE_NAME_SIZE];
  if (table.lxlfnlod == nullptr || !name_object(name, boot_of(list), slot, type)) {
    return fall_short(*glo, LX_STATUS_LOAD_FAILED);
  }
  point_at_table(table.lxlfnlcx, table);
  point_at_table(table.lxlfnucx, table);
  // The callbacks may use the area, in the middle of the call that needs the object. If they don't,
  // it is not written, since threads may share it.
  lxloc& left = results(*glo);
  const lxloc before = left;
  const void* object = table.lxlfnlod(table.lxlfnlcx, name, list, slot);
  if (was_used_since(left, before)) left = before;
  if (object == nullptr) return fall_short(*glo, LX_STATUS_LOAD_FAILED);
  if (peek_slot(list, slot) == nullptr) fill_slot(list, slot, object);
  return true;
}

ub4 lxdunld(lxlfn* table, lxlobl* list) {
  if (list == nullptr || is_static_list(list)) return LX_STATUS_OK;
  bool all_freed = release_kept(*table, list);
  void* boot = list[0];
  // Copies of built-in objects were allocated, not loaded, so they are freed, not unloaded.
  const bool built_in = BootView(boot).is_builtin();
  for (size_t slot = slot_count(BootView(boot)) - 1; slot != 0; --slot) {
    if (list[slot] == nullptr || is_built_in_escape_set(list[slot])) continue;
    if (built_in) {
      all_freed &= release(*table, list[slot]);
    } else if (table->lxlfnunl != nullptr) {
      all_freed &= table->lxlfnunl(table->lxlfnucx, &list[slot]) != 0;
    }
  }
  all_freed &= release(*table, list);
  all_freed &= built_in ? release(*table, boot) : release_boot(*table, boot);
  return all_freed ? LX_STATUS_OK : LX_STATUS_UNLOAD_FAILED;
}

lxlobl* lxlcpol2(lxlobl* target, const lxlobl* source, const lxlmem* memory) {
  const GlobalLock lock;
  if (target == source) return target;
  if (target == nullptr) return copy_list(source, *memory);
  const bool same_boot =
      same_bytes(byte_span(target[0], lxlbsz(target[0])), byte_span(source[0], lxlbsz(source[0])));
  return same_boot && copy_objects(target, source, *memory) ? target : nullptr;
}

lxlobl* lxlcpol(const lxlobl* source, const lxlmem* memory) {
  return lxlcpol2(nullptr, source, memory);
}
