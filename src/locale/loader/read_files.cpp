// Reading the boot file and object files. Nothing that a file says is used before it is checked.
#include <tesselcore/byte_string.h>
#include <tesselcore/calendar.h>

#include <algorithm>

#include "base/byte_order.h"
#include "base/integers.h"
#include "locale/format/calendar_file.h"
#include "locale/format/charset.h"
#include "locale/format/named_object.h"
#include "locale/list/callbacks.h"
#include "locale/list/object_list.h"
#include "locale/loader/byte_swap.h"
#include "locale/loader/data_file.h"
#include "locale/loader/file_names.h"
#include "locale/loader/layout.h"
#include "locale/loader/shortage.h"

namespace tessel::locale {
namespace {

constexpr size_t kLongestCalendarCode = 2;

size_t padded(size_t size) { return round_up(size, kObjectSizeUnit); }

void* allocate_or_note(const lxlfn& table, size_t size) {
  void* memory = allocate(table, size);
  if (memory == nullptr) ShortageWatch::note(LX_STATUS_OUT_OF_MEMORY);
  return memory;
}

bool read_boot_header(const DataFile& file, lxbooth& header) {
  if (!file.read(mutable_byte_span(&header, sizeof header))) return false;
  if (is_foreign_order(header.platform)) {
    swap_fields(header.version, header.release, header.size, header.reserved_word, header.flags,
                header.starts, header.reserved_half);
  }
  const size_t entry_bytes = BootView(&header).entry_count() * sizeof(BootEntry);
  return header.marker == kBootMarker && header.version >= kMinimumFormatVersion &&
         header.size >= sizeof header + entry_bytes && std::ranges::is_sorted(header.starts) &&
         file.holds(header.size - sizeof header);
}

bool adapt_entry(BootEntry& entry, uint8_t platform) {
  if (is_foreign_order(platform)) swap_fields(entry.size, entry.type, entry.id_field);
  const size_t length = bounded_text(entry.name_text, sizeof entry.name_text).size();
  if (length == sizeof entry.name_text || entry.name_size > sizeof entry.name_text) return false;
  if ((platform & kPlatformAscii) == 0) slste2a(entry.name_text, entry.name_text, length);
  return true;
}

void* load_boot(const lxlfn& table, const char* name, ub4 choice, Directory standard) {
  const DataFile file(
      open_data_file(choice == LX_PROFILE_DIRECTORY ? Directory::kProfile : standard, name));
  lxbooth header;
  if (!read_boot_header(file, header)) return nullptr;
  auto* boot = static_cast<lxbooth*>(allocate_or_note(table, header.size));
  if (boot == nullptr) return nullptr;
  *boot = header;
  const std::span entries(reinterpret_cast<BootEntry*>(boot + 1), BootView(boot).entry_count());
  if (file.read(mutable_byte_span(boot + 1, header.size - sizeof header)) &&
      std::ranges::all_of(entries,
                          [&](BootEntry& entry) { return adapt_entry(entry, header.platform); })) {
    return boot;
  }
  release(table, boot);
  return nullptr;
}

// Readers ask for these objects by id, and rely on what only they hold.
bool is_expected(const lxdoh& object, ub2 id) {
  if (object.lxdohotp == LX_OBJECT_CHARSET) {
    return id != LX_CHARSET_AL16UTF16 || record_at<lxdcs>(&object, 0)->lxdcsid == id;
  }
  const bool folds = id == kBaseLettersId || id == kCaseFoldingId;
  return object.lxdohotp != LX_OBJECT_NAMED || !folds || NamedObjectView(&object)->id == id;
}

// It may have been replaced since its size was asked for.
bool read_calendar(const DataFile& file, MutableByteSpan buffer) {
  return buffer.size() >= sizeof(CalendarFileHead) && file.read(buffer) &&
         load<CalendarFileHead>(buffer.data()).file_size() <= buffer.size();
}

bool read_object(const DataFile& file, lxdoh& object, size_t size, BootView boot, ub2 slot) {
  if (size <= sizeof object || !file.read(mutable_byte_span(&object, sizeof object))) return false;
  if (is_foreign_order(object.lxdohplt)) {
    swap_fields(object.lxdohver, object.lxdohrver, object.lxdohsiz, object.lxdohvar,
                object.lxdoh4pd, object.lxdohotp, object.lxdohub2pad);
  }
  if (object.lxdohsea != kObjectSeal || object.lxdohver < kMinimumFormatVersion) return false;
  if (object.lxdohsiz < sizeof object || padded(object.lxdohsiz) != padded(size)) return false;
  if (!is_slot_of_type(boot, slot, object.lxdohotp)) return false;
  const size_t rest = object.lxdohsiz - sizeof object;
  return file.holds(rest) && file.read(mutable_byte_span(&object + 1, rest)) &&
         lxladjobj(&object) && lxlchkobj(&object) && has_sound_contents(object) &&
         is_expected(object, boot.entry(slot).id());
}

void* load_object(lxlfn& table, const char* name, lxlobl* list, ub2 slot, bool old_format) {
  const size_t size = lxlgsz(&table, name, list);
  if (size == 0) return nullptr;
  const bool is_calendar = slot >= boot_of(list).entry_count();
  slxcf* file = lxlfOpen(&table, name, false, old_format);
  // An object may be this much shorter than its entry says.
  const size_t slack = std::min(size, kObjectSizeUnit - 1);
  void* object = holds(file, size - slack)
                     ? allocate_or_note(table, is_calendar ? size : padded(size))
                     : nullptr;
  if (object == nullptr) {
    slxcfct(file);
    return nullptr;
  }
  if (!lxlfrd(&table, file, object, list, slot, size)) {
    release(table, object);
    return nullptr;
  }
  // A callback may have asked for the same object, and others may use it already.
  if (void* loaded = peek_slot(list, slot)) {
    release(table, object);
    return loaded;
  }
  fill_slot(list, slot, object);
  return object;
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

void* lxldlbb(void* table, const char* name, ub4 directory) {
  return load_boot(*static_cast<lxlfn*>(table), name, directory, Directory::kStandard);
}

void* lxldlbb9i(void* table, const char* name, ub4 directory) {
  return load_boot(*static_cast<lxlfn*>(table), name, directory, Directory::kOldFormat);
}

void* lxldlod(void* table, const char* name, lxlobl* list, ub2 slot) {
  return load_object(*static_cast<lxlfn*>(table), name, list, slot, false);
}

void* lxldlod9i(void* table, const char* name, lxlobl* list, ub2 slot) {
  return load_object(*static_cast<lxlfn*>(table), name, list, slot, true);
}

size_t lxlgsz(lxlfn* /*table*/, const char* name, const lxlobl* list) {
  const std::optional<ObjectFileName> file = parse_object_file_name(name);
  if (!file) return lxelgsz(name);
  const std::span entries = boot_of(list).entries(file->type);
  const size_t first = std::ranges::find(entries, file->id, &BootEntry::id) - entries.begin();
  if (first + file->variant >= entries.size()) return 0;
  const BootEntry& entry = entries[first + file->variant];
  return file->variant == 0 || entry.variant_number() == file->variant ? entry.size : 0;
}

slxcf* lxlfOpen(lxlfn* /*table*/, const char* name, boolean profile, boolean old_format) {
  if (std::strlen(name) <= kLongestCalendarCode) return slxefop(name, "r", kDataFileExtension);
  if (profile) return open_data_file(Directory::kProfile, name);
  return open_data_file(old_format ? Directory::kOldFormat : Directory::kStandard, name);
}

slxcf* lxlfopn(lxlfn* table, const char* name, boolean profile) {
  return lxlfOpen(table, name, profile, false);
}

boolean lxlfrd(lxlfn* /*table*/, slxcf* file, void* buffer, const lxlobl* list, ub2 slot,
               size_t size) {
  const DataFile owned(file);
  const BootView boot = boot_of(list);
  if (slot >= boot.entry_count()) return read_calendar(owned, mutable_byte_span(buffer, size));
  return read_object(owned, *static_cast<lxdoh*>(buffer), size, boot, slot);
}

size_t lxlbhs() { return sizeof(lxbooth); }

size_t lxlbsz(const void* boot) { return BootView(boot).header().size; }
