// Finding boot entries by name, by id and by slot.
#pragma once

#include <optional>
#include <string_view>

#include "locale/objects.h"

namespace tessel::locale {

inline constexpr std::string_view kBinarySortName = "BINARY";
inline constexpr std::string_view kGregorianName = "GREGORIAN";
inline constexpr std::string_view kUtf16LittleEndianName = "AL16UTF16LE";

inline std::string_view text_of(const void* text, size_t length) {
  return text == nullptr ? std::string_view()
                         : std::string_view(static_cast<const char*>(text), length);
}

// The first slot of `type` whose entry has the whole of `name`, in any letter case.
std::optional<ub2> find_by_name(BootView boot, ub4 type, std::string_view name);

// A slot of `type` whose entry has the id: for a territory, any of its variants.
std::optional<ub2> find_by_id(BootView boot, ub4 type, ub2 id);

// The slot of a character set, which the area remembers for the next call; 0 if there is none.
ub2 find_charset(ub2 id, lxglo& glo);

// The name and the id of the entry in `slot`, or of the built-in set that the slot stands for.
// Empty and 0 for slot 0 and beyond the entries. A NUL follows the name.
std::string_view name_in_slot(BootView boot, ub2 slot);
ub2 id_in_slot(BootView boot, ub2 slot);

inline std::string_view sort_name(BootView boot, ub2 slot) {
  return slot == 0 ? kBinarySortName : name_in_slot(boot, slot);
}

std::string_view calendar_name(ub2 calendar);

// The entry's variant byte, group byte and flag bits in one word, as callers are given them.
inline ub4 attributes_of(const BootEntry& entry) {
  return ub4{entry.variant} << 24 | ub4{entry.group} << 16 | entry.id_flags();
}

// What follows the version in a name such as "UCA1400_ROOT".
inline constexpr size_t kUcaTailoringStart = 8;

// Whether a sort's name is that of a Unicode Collation Algorithm sort, and so takes parameters.
bool is_uca_name(std::string_view name);

// The named object, loaded if need be. Null, without a status, if the boot file lists none such.
const void* named_object(std::string_view name, lxglo& glo);

}  // namespace tessel::locale
