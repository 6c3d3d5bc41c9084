// The loaded objects that a handle names. Nothing else should index an object list.
//
//   const lxdcs* charset = locale::charset_of(*handle, *glo);
//   if (charset == nullptr) return 0;   // the status is LX_STATUS_LOAD_FAILED
//
// Building a handle loads its objects, so these fail only for a handle that was not built against
// the area's list.
#pragma once

#include <tesselcore/charset.h>

#include "locale/area.h"
#include "locale/format/boot.h"

namespace tessel::locale {

inline BootView boot_of(const lxlobl* list) { return BootView(list[0]); }

// The list to look up names and ids in. An area that was only zeroed knows none, and so is never
// asked for an object.
inline const lxlobl* searched_list(const lxglo& glo) {
  static constexpr lxbooth kEmptyBoot = {};
  static constexpr const void* kEmptyList = &kEmptyBoot;
  return has_object_list(glo) ? object_list(glo) : const_cast<lxlobl*>(&kEmptyList);
}
inline BootView boot_of(const lxglo& glo) { return boot_of(searched_list(glo)); }

// What a slot holds so far. A slot is filled once, under the lock, and read without it.
inline void* peek_slot(const lxlobl* list, size_t slot) {
  return __atomic_load_n(&list[slot], __ATOMIC_ACQUIRE);
}

inline bool is_slot_of_type(BootView boot, size_t slot, ub4 type) {
  return type < kBootObjectTypes && slot >= boot.first_slot(type) && slot < boot.end_slot(type);
}

[[gnu::cold]] const void* load_object_in_slot(ub2 slot, ub4 type, lxglo& glo);

// Null when the slot is not one of `type`, or its object is not loaded yet.
inline const void* loaded_object(ub2 slot, ub4 type, const lxglo& glo) {
  const lxlobl* list = object_list(glo);
  return is_slot_of_type(boot_of(list), slot, type) ? peek_slot(list, slot) : nullptr;
}

// Character-set slots 1000 and 2002 are the built-in UTF16 and AL16UTF16LE objects. Any other slot
// that is not one of `type` is a failure to load.
inline const void* object_in_slot(ub2 slot, ub4 type, lxglo& glo) {
  const void* object = loaded_object(slot, type, glo);
  return object != nullptr ? object : load_object_in_slot(slot, type, glo);
}

inline const lxdcs* charset_in_slot(ub2 slot, lxglo& glo) {
  return static_cast<const lxdcs*>(object_in_slot(slot, LX_OBJECT_CHARSET, glo));
}

// Null, without a status, for slot 0: the binary sort.
inline const lxsortobj* sort_in_slot(ub2 slot, lxglo& glo) {
  if (slot == 0) return nullptr;
  return static_cast<const lxsortobj*>(object_in_slot(slot, LX_OBJECT_SORT, glo));
}

// US7ASCII, in which the library's own texts are written. Never null: it is built in too.
const lxdcs* ascii_charset(lxglo& glo);

inline const lxdcs* charset_of(const lxhnd& handle, lxglo& glo) {
  return charset_in_slot(handle.charset_slot, glo);
}

inline const lxsortobj* sort_of(const lxhnd& handle, lxglo& glo) {
  return sort_in_slot(handle.sort_slot, glo);
}

inline bool has_flag(const lxhnd& handle, ub4 flag) { return (handle.flags & flag) != 0; }

inline void set_bits(ub4& word, ub4 bits, bool on) { word = on ? word | bits : word & ~bits; }

// Those who keep the default formats compiled. The first to read a change clears the mark, and
// leaves the other one of its own.
enum class FormatReader : ub1 { kDate = 1, kDateTime = 2 };

inline bool has_changed_formats(const lxhnd& handle, FormatReader reader) {
  return has_flag(handle, LX_HANDLE_FORMATS_CHANGED) ||
         handle.late_format_reader == static_cast<ub1>(reader);
}

inline void note_read_formats(lxhnd& handle, FormatReader reader) {
  const auto other = reader == FormatReader::kDate ? FormatReader::kDateTime : FormatReader::kDate;
  if (has_flag(handle, LX_HANDLE_FORMATS_CHANGED)) {
    handle.late_format_reader = static_cast<ub1>(other);
  } else if (handle.late_format_reader == static_cast<ub1>(reader)) {
    handle.late_format_reader = 0;
  }
  handle.flags &= ~LX_HANDLE_FORMATS_CHANGED;
}

// For a handle whose formats say nothing new to anyone, such as a fresh twin.
inline void forget_changed_formats(lxhnd& handle) {
  handle.flags &= ~LX_HANDLE_FORMATS_CHANGED;
  handle.late_format_reader = 0;
}

// What a handle's flags say of a character set.
class CharsetTraits {
 public:
  explicit constexpr CharsetTraits(ub4 flags) : flags_(flags) {}

  constexpr bool is_single_byte() const { return has(LX_HANDLE_SINGLE_BYTE); }
  constexpr bool is_fixed_width() const { return has(LX_HANDLE_FIXED_WIDTH); }
  constexpr bool is_shift_sensitive() const { return has(LX_HANDLE_SHIFT_SENSITIVE); }
  constexpr bool is_in_utf8_family() const { return has(LX_HANDLE_UTF8_FAMILY); }
  constexpr bool is_gb18030() const { return has(LX_HANDLE_GB18030); }
  constexpr bool is_al16utf16() const { return has(LX_HANDLE_AL16UTF16); }
  constexpr bool has_16bit_units() const { return has(LX_HANDLE_16BIT_UNITS); }
  // ASCII characters are single bytes, with their own codes.
  constexpr bool is_ascii_based() const {
    return (flags_ & (LX_HANDLE_ASCII_BASED | LX_HANDLE_16BIT_UNITS)) == LX_HANDLE_ASCII_BASED;
  }
  // A single-byte set, under a sort that needs no more than single bytes.
  constexpr bool compares_bytes() const { return has(LX_HANDLE_BYTEWISE_COMPARE); }

 private:
  constexpr bool has(ub4 flag) const { return (flags_ & flag) != 0; }

  ub4 flags_;
};

// The two sets that have no slot. A handle has their ids in place of one.
constexpr bool is_built_in_charset(ub2 id) {
  return id == LX_CHARSET_UTF16 || id == LX_CHARSET_AL16UTF16LE;
}

// Whether lxhnmod has given the handle one of those. Its flags, and the symbols and formats that it
// holds, are then still those of the set before. So whoever asks for the traits of "the" character
// set must choose between the next two; `make lint` refuses to read the flags themselves.
inline bool has_built_in_charset(const lxhnd& handle) {
  return is_built_in_charset(handle.charset_slot);
}

// Of the set of the texts that go in and out.
inline CharsetTraits text_traits(const lxhnd& handle) {
  constexpr ub4 kBuiltIn = LX_HANDLE_16BIT_UNITS | LX_HANDLE_FIXED_WIDTH;
  return CharsetTraits(has_built_in_charset(handle) ? kBuiltIn : handle.flags);
}

// Of the set of the handle's own symbols and formats.
inline CharsetTraits setting_traits(const lxhnd& handle) { return CharsetTraits(handle.flags); }

// Whether such texts, or settings, are AL16UTF16, which the operations on bytes serve through a
// twin of the handle. A null handle has none.
inline bool has_al16utf16_texts(const lxhnd* handle) {
  return handle != nullptr && text_traits(*handle).is_al16utf16();
}
inline bool has_al16utf16_settings(const lxhnd* handle) {
  return handle != nullptr && setting_traits(*handle).is_al16utf16();
}

// Whether texts are UTF-16 in either byte order.
inline bool has_16bit_units(const lxhnd& handle) { return text_traits(handle).has_16bit_units(); }

// The zero bytes that end such a text.
inline size_t terminator_width(const lxhnd& handle) { return has_16bit_units(handle) ? 2 : 1; }

}  // namespace tessel::locale
