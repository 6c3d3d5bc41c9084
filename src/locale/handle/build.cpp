// A handle from a locale text, the text of a handle, and the handle's count.
#include <tesselcore/calendar.h>
#include <tesselcore/locale.h>

#include <cstring>
#include <initializer_list>

#include "base/ascii.h"
#include "locale/format/charset.h"
#include "locale/handle/bare_handle.h"
#include "locale/handle/setters.h"
#include "locale/names/boot_lookup.h"

namespace tessel::locale {
namespace {

std::string_view part_of(std::string_view text, ub4 item) {
  size_t length = 0;
  const char* part = lxpname(text.data(), text.size(), item, &length);
  return text_of(part, length);
}

// The order matters: the charset and territory lookups take default slots, and the territory
// lookup also the language slot, from the handle as the earlier steps left it. A false return can
// leave the handle half set, which is why lxhLaToId zeroes it again.
bool build_handle(std::string_view text, bool strict, lxhnd& handle, lxglo& glo) {
  if (!has_object_list(glo)) return fail<bool>(glo, LX_STATUS_LOAD_FAILED);
  const lxlobl* list = object_list(glo);
  ub4 unknown = 0;
  // It captures `unknown` by reference, so each call judges the lookup just before it. An empty
  // name is not refused even in strict mode, and in lenient mode the slot that the lookup returned
  // is used whatever it reported.
  const auto refused = [&](std::string_view name) { return strict && unknown && !name.empty(); };

  std::string_view name = part_of(text, LX_ITEM_LANGUAGE);
  ub2 slot = lxplget(name.data(), name.size(), list, &unknown);
  if (refused(name)) return fail<bool>(glo, LX_STATUS_UNKNOWN_LANGUAGE);
  if (!lxplset(slot, &handle, &glo)) return false;

  // The set comes before the territory, whose texts are converted into it.
  name = part_of(text, LX_ITEM_CHARSET);
  slot = lxpcget(name.data(), name.size(), list, handle.default_charset_slot, &unknown);
  if (refused(name)) return fail<bool>(glo, LX_STATUS_BAD_CHARSET);
  if (!lxpcset(slot, &handle, &glo)) return false;

  name = part_of(text, LX_ITEM_TERRITORY);
  slot = lxptget(name.data(), name.size(), list, handle.default_territory_slot,
                 handle.language_slot, &unknown);
  if (refused(name)) return fail<bool>(glo, LX_STATUS_UNKNOWN_TERRITORY);
  if (!lxptset(slot, &handle, &glo)) return false;

  handle.calendar_charset_slot = handle.charset_slot;
  handle.options = LX_OPTION_NCHAR_CONV_EXCP | LX_OPTION_NCHAR_IMP_CONV;
  finish_handle(handle, glo);
  return true;
}

// As much of the pieces as fits with a NUL.
char* join(std::span<char> out, std::initializer_list<std::string_view> pieces) {
  // Without room for even the NUL there is no text to return, so the caller gets null.
  if (out.empty()) return nullptr;
  out[0] = '\0';
  size_t length = 0;
  // Each piece starts on the NUL of the one before and overwrites it. With eight bytes of room,
  // the pieces ABC, _ and DEFGH give ABC_DEF and a NUL.
  for (const std::string_view piece : pieces) length += copy_terminated(out.subspan(length), piece);
  return out.data();
}

}  // namespace

// Loads nothing that a whole handle has not loaded.
bool make_bare_handle(const HandleObjects& objects, lxhnd& handle, lxglo& glo) {
  handle = {};
  handle.flags = LX_HANDLE_LOCK_ALL;  // against what the language would bring along
  // The slot is stored directly, where build_handle goes through lxptset, because that call would
  // apply the territory's settings too.
  handle.territory_slot = objects.territory_slot;
  handle.calendar_charset_slot = objects.charset_slot;
  finish_handle(handle, glo);
  const bool is_gregorian = objects.calendar == LX_CALENDAR_GREGORIAN;
  // The chain stops at the first setter that fails, so the handle is complete only when the result
  // is true.
  return lxpcset(objects.charset_slot, &handle, &glo) &&
         lxplset(objects.language_slot, &handle, &glo) &&
         set_date_language(handle, objects.date_language_slot, glo) &&
         (is_gregorian || set_calendar(handle, objects.calendar, glo)) &&
         lxpsset(objects.collation & LX_COLL_SORT_MASK, objects.collation & LX_COLL_PARAMETER_MASK,
                 &handle, &glo);
}

}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

lxhnd* lxhLaToId(const void* text, size_t length, lxhnd* handle, ub4 mode, lxglo* glo) {
  // Only the low 16 bits select the mode; a caller's higher bits do not disturb the comparisons
  // below.
  mode &= 0xFFFF;
  // In this mode the length passed in is ignored and measured up to the NUL instead.
  if (mode == LX_LOCALE_TERMINATED && text != nullptr) {
    length = std::strlen(static_cast<const char*>(text));
  }
  set_status(*glo, LX_STATUS_OK);
  *handle = {};
  // Every mode but the strict one builds leniently.
  if (build_handle(text_of(text, length), mode == LX_LOCALE_STRICT, *handle, *glo)) return handle;
  *handle = {};
  return nullptr;
}

// There is no return value, so a failed load shows only in the status. A null handle is ignored.
void lxlSyncObl(const lxhnd* handle, lxglo* glo) {
  if (handle != nullptr && !lxpdload(handle, glo)) set_status(*glo, LX_STATUS_LOAD_FAILED);
}

char* lxhidtolang(const lxhnd* handle, char* out, size_t size, lxglo* glo) {
  if (handle == nullptr) return join({out, size}, {});
  const BootView boot = boot_of(*glo);
  return join({out, size}, {name_in_slot(boot, handle->language_slot), "_",
                            name_in_slot(boot, handle->territory_slot), ".",
                            name_in_slot(boot, handle->charset_slot)});
}

// The language and direction are stored before the charset is checked, so they stay changed even
// when the result is false.
boolean lxhdisp(const void* text, size_t length, lxhnd* handle, lxglo* glo) {
  if (handle == nullptr) return false;
  const std::string_view locale = text_of(text, length);
  copy_terminated(handle->display_language, part_of(locale, LX_ITEM_DISPLAY_LANGUAGE));
  if (ascii::starts_ignoring_case(part_of(locale, LX_ITEM_DISPLAY_DIRECTION), "RTL")) {
    handle->flags |= LX_HANDLE_RIGHT_TO_LEFT;
  }
  const std::string_view name = part_of(locale, LX_ITEM_DISPLAY_CHARSET);
  const ub2 slot =
      lxpcget(name.data(), name.size(), object_list(*glo), handle->default_charset_slot, nullptr);
  const lxdcs* charset = charset_in_slot(slot, *glo);
  // Cleared before the checks, so a set that cannot be loaded or is not meant for display leaves
  // slot 0 and not an earlier choice.
  handle->display_charset_slot = 0;
  return charset != nullptr && CharsetView(charset).has(kCharsetDisplay) &&
         lxpdcset(slot, handle, glo);
}

char* lxhid2disp(const lxhnd* handle, char* out, size_t size, lxglo* glo) {
  if (handle == nullptr) return join({out, size}, {});
  const BootView boot = boot_of(*glo);
  const ub2 slot = handle->display_charset_slot;
  const std::string_view charset = name_in_slot(boot, slot);
  // A slot other than 0 that has no name or no id gives an empty text, not one with its last part
  // missing. Slot 0 is exempt from this test.
  if (slot != 0 && (charset.empty() || id_in_slot(boot, slot) == 0)) return join({out, size}, {});
  // The separators are part of the direction, so the text has the form language_LTR.charset.
  const char* direction = has_flag(*handle, LX_HANDLE_RIGHT_TO_LEFT) ? "_RTL." : "_LTR.";
  return join({out, size}, {handle->display_language, direction, charset});
}

ub2 lxhrefincr(lxhnd* handle) { return ++handle->references; }

// A count of 0 stays 0, since decrementing it would wrap to 65535. Nothing is released here; the
// caller acts on the count returned.
ub2 lxhrefdecr(lxhnd* handle) { return handle->references == 0 ? 0 : --handle->references; }

ub2 lxhrefget(const lxhnd* handle) { return handle->references; }

void lxhrefset(lxhnd* handle, ub2 count) { handle->references = count; }
