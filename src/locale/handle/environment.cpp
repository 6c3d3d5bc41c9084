// A handle from NLS_LANG and the other settings of the environment. They are read once, and what
// they gave is kept for later callers.
#include <tesselcore/locale.h>
#include <tesselcore/locale_settings.h>

#include <array>

#include "base/snapshot.h"
#include "locale/handle/item_table.h"
#include "locale/handle/texts.h"
#include "locale/list/large_state.h"
#include "locale/list/lock.h"
#include "locale/list/object_list.h"
#include "locale/loader/data_file.h"
#include "locale/loader/shortage.h"
#include "locale/objects.h"
#include "platform/environment/setting.h"

namespace tessel::locale {
namespace {

constexpr size_t kLongestValue = 255;
constexpr size_t kLongestCheckedLocale = 4096;
constexpr size_t kLongestNationalCharset = 58;

// In the order in which they are applied: a date format overrides that of the calendar, and the
// dual currency its older name.
constexpr struct {
  std::string_view name;
  ub4 item;
} kVariables[] = {
    {"NLS_CURRENCY", LX_ITEM_CURRENCY},
    {"NLS_ISO_CURRENCY", LX_ITEM_ISO_CURRENCY},
    {"NLS_CALENDAR", LX_ITEM_CALENDAR},
    {"NLS_DATE_FORMAT", LX_ITEM_DATE_FORMAT},
    {"NLS_DATE_LANGUAGE", LX_ITEM_DATE_LANGUAGE},
    {"NLS_NUMERIC_CHARACTERS", LX_ITEM_NUMERIC_CHARACTERS},
    {"NLS_MONETARY_CHARACTERS", LX_ITEM_MONETARY_CHARACTERS},
    {"NLS_LIST_SEPARATOR", LX_ITEM_LIST_SEPARATOR},
    {"NLS_DEBIT", LX_ITEM_DEBIT},
    {"NLS_CREDIT", LX_ITEM_CREDIT},
    {"NLS_SORT", LX_ITEM_SORT},
    {"NLS_STORAGE_ORDER", LX_ITEM_STORAGE_ORDER},
    {"NLS_COMP", LX_ITEM_COMPARISON},
    {"NLS_LENGTH_SEMANTICS", LX_ITEM_LENGTH_SEMANTICS},
    {"NCHAR_CONV_EXCP", LX_ITEM_NCHAR_CONV_EXCP},
    {"NCHAR_IMP_CONV", LX_ITEM_NCHAR_IMP_CONV},
    {"NLS_UNION_CURRENCY", LX_ITEM_DUAL_CURRENCY},
    {"NLS_TIME_FORMAT", LX_ITEM_TIME_FORMAT},
    {"NLS_TIMESTAMP_FORMAT", LX_ITEM_TIMESTAMP_FORMAT},
    {"NLS_TIME_TZ_FORMAT", LX_ITEM_TIME_TZ_FORMAT},
    {"NLS_TIMESTAMP_TZ_FORMAT", LX_ITEM_TIMESTAMP_TZ_FORMAT},
    {"NLS_DUAL_CURRENCY", LX_ITEM_DUAL_CURRENCY},
};

// A handle by its ids, which hold for any list.
using HandleForm = std::array<ub1, LX_SERIAL_HANDLE_SIZE>;

HandleForm form_of(const lxhnd& handle) {
  HandleForm form;
  lxSerLxhnd(form.data(), &handle);
  return form;
}

// A file of settings may hand over the quotes around a value too. They are no part of it.
std::string_view without_quotes(std::string_view value) {
  const bool is_quoted =
      value.size() > 2 && value.front() == '"' && value.find('"', 1) == value.size() - 1;
  return is_quoted ? value.substr(1, value.size() - 2) : value;
}

struct SavedHandle {
  lxhnd handle;
  HandleForm form;
  const lxlobl* list;  // for which it was built
  ub4 list_changes;
  ub4 refusal;  // the status of a setting that the handle lacks
  ub4 modes;    // a bit for each LX_ENVIRONMENT_* that has given the handle, and so will again

  bool serves(ub4 mode) const { return mode < 32 && (modes >> mode & 1) != 0; }
};

struct SavedEnvironment {
  bool locale_was_read = false;
  char locale_text[kLongestCheckedLocale] = {};
  size_t locale_length = 0;  // 0: NLS_LANG is not set

  bool locale_was_checked = false;
  bool locale_is_valid = false;
  ub4 check_status = LX_STATUS_OK;

  Snapshot<SavedHandle> handle;

  // NLS_LANG, read now, if need be, into at most `longest` bytes.
  std::string_view locale(size_t longest) {
    if (!locale_was_read) locale_length = read_variable("NLS_LANG", {locale_text, longest}).size();
    locale_was_read = true;
    return without_quotes({locale_text, locale_length});
  }
};

// Each entry point asks this first, since a thread's copy takes memory.
bool can_save() { return large_state_of_run_mode<SavedEnvironment>() != nullptr; }

SavedEnvironment& saved_environment() { return *large_state_of_run_mode<SavedEnvironment>(); }

// The environment cannot hold UTF-16, so for a handle of 16-bit units a text comes from UTF-8.
// Names and keywords are bytes for every handle.
ByteSpan setting_text(MutableByteSpan room, std::string_view value, ub4 item, const lxhnd& handle,
                      lxglo& glo) {
  const ItemSource source = find_item(item).source;
  const bool is_text =
      source == ItemSource::kTextSetting || source == ItemSource::kCharacterSetting;
  if (!is_text || !has_flag(handle, LX_HANDLE_16BIT_UNITS)) return byte_span(value);
  const lxdcs* utf8 = lxhci2h(LX_CHARSET_AL32UTF8, &glo);
  if (utf8 == nullptr) return {};
  return room.first(convert_bytes(room, charset_of(handle, glo), byte_span(value), utf8, glo));
}

// Returns the status of the last value that is refused or cut.
ub4 apply_variables(lxhnd& handle, lxglo& glo) {
  char buffer[kLongestValue];
  uint8_t units[2 * kLongestValue];
  ub4 refusal = LX_STATUS_OK;
  for (const auto& [name, item] : kVariables) {
    const int length = platform::read_setting(name, buffer);
    if (length == SLZ_FAILED) refusal = LX_STATUS_UNREADABLE_ENVIRONMENT;
    if (length < 1) continue;
    const std::string_view value = without_quotes({buffer, static_cast<size_t>(length)});
    set_status(glo, LX_STATUS_OK);
    const ByteSpan text = setting_text(units, value, item, handle, glo);
    const bool is_set = lxhlmod(&handle, text.data(), text.size(), item, false, false, &glo) != 0;
    if (status(glo) != LX_STATUS_OK) {
      refusal = status(glo);
    } else if (!is_set) {
      refusal = LX_STATUS_INVALID_ARGUMENT;
    }
  }
  const std::string_view display = without_quotes(read_variable("NLS_DISPLAY", buffer));
  if (!display.empty() && !lxhdisp(display.data(), display.size(), &handle, &glo)) {
    refusal = LX_STATUS_BAD_CHARSET;
  }
  return refusal;
}

void report_refusal(ub4 refusal, lxglo& glo) {
  if (refusal != LX_STATUS_OK) set_status(glo, refusal);
}

// Null if the handle was saved with other data than the area has.
lxhnd* copy_saved_handle(const SavedHandle& saved, lxhnd& handle, lxglo& glo) {
  if (!has_object_list(glo)) return nullptr;
  handle = saved.handle;
  handle.glo = &glo;
  const ub4 status_before = status(glo);
  const BootView boot = boot_of(glo);
  const lxlobl* list = object_list(glo);
  const bool is_same_list = list == saved.list && changes_at(list) == saved.list_changes;
  // The default list can stand in for any data.
  const bool fits = is_same_list || (boot.header().flags & kBootDefaultList) != 0 ||
                    form_of(handle) == saved.form;
  if (fits && lxpdload(&handle, &glo)) {
    report_refusal(saved.refusal, glo);
    return &handle;
  }
  // The built-in list is not even asked to load anything.
  set_status(glo, boot.is_builtin() ? status_before : ub4{LX_STATUS_LOAD_FAILED});
  return nullptr;
}

lxhnd* strict_handle(lxhnd& handle, lxglo& glo) {
  SavedEnvironment& saved = saved_environment();
  set_status(glo, LX_STATUS_OK);
  const std::string_view locale = saved.locale(kLongestCheckedLocale);
  if (locale.empty()) return nullptr;
  // Without a saved handle, the one that passed an earlier check is gone.
  SavedHandle known;
  const bool has_handle = saved.handle.read(known);
  if (!saved.locale_was_checked || (saved.locale_is_valid && !has_handle)) {
    const ShortageWatch watch;
    saved.locale_is_valid =
        lxhLaToId(locale.data(), locale.size(), &handle, LX_LOCALE_STRICT, &glo) != nullptr;
    saved.check_status = status(glo);
    saved.locale_was_checked = watch.status() == LX_STATUS_OK;
  }
  if (!saved.locale_is_valid) return fail<lxhnd*>(glo, saved.check_status);
  if (has_handle) return copy_saved_handle(known, handle, glo);
  return lxhenvquery(&handle, LX_QUERY_SETTINGS_ONLY, &glo);
}

lxhnd* handle_of_environment(lxhnd& handle, ub4 mode, lxglo& glo) {
  SavedEnvironment& saved = saved_environment();
  SavedHandle known;
  const bool has_handle = saved.handle.read(known);
  switch (mode) {
    case LX_ENVIRONMENT_LENIENT:
      if (has_handle && copy_saved_handle(known, handle, glo) != nullptr) return &handle;
      return lxhenvquery(&handle, LX_QUERY_LENIENT, &glo);
    case LX_ENVIRONMENT_REQUIRED:
      if (saved.locale(kLongestValue).empty()) return nullptr;
      if (has_handle) return copy_saved_handle(known, handle, glo);
      return lxhenvquery(&handle, LX_QUERY_REQUIRED, &glo);
    case LX_ENVIRONMENT_STRICT: return strict_handle(handle, glo);
    default: return fail<lxhnd*>(glo, LX_STATUS_INVALID_ARGUMENT);
  }
}

// What this mode gave an earlier caller, which takes no lock; or null.
lxhnd* handle_given_before(lxhnd& handle, ub4 mode, lxglo& glo) {
  SavedHandle known;
  if (!saved_environment().handle.read(known) || !known.serves(mode)) return nullptr;
  if (mode == LX_ENVIRONMENT_STRICT) set_status(glo, LX_STATUS_OK);
  return copy_saved_handle(known, handle, glo);
}

void note_given(ub4 mode) {
  SavedHandle known;
  if (!saved_environment().handle.read(known) || known.serves(mode)) return;
  known.modes |= 1U << mode;
  saved_environment().handle.publish(known);
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel::locale;

lxhnd* lxhenvquery(lxhnd* handle, ub4 mode, lxglo* glo) {
  if (!can_save()) return fail<lxhnd*>(*glo, LX_STATUS_OUT_OF_MEMORY);
  const GlobalLock lock;
  SavedEnvironment& saved = saved_environment();
  const ShortageWatch watch;
  ub4 refusal = LX_STATUS_OK;
  if (mode != LX_QUERY_SETTINGS_ONLY) {
    const std::string_view locale = saved.locale(kLongestValue);
    if (locale.empty() && mode == LX_QUERY_REQUIRED) return nullptr;
    // The strict form tells which name is unknown.
    if (!lxhLaToId(locale.data(), locale.size(), handle, LX_LOCALE_STRICT, glo)) {
      refusal = status(*glo);
      if (!lxhLaToId(locale.data(), locale.size(), handle, LX_LOCALE_LENIENT, glo)) return nullptr;
    }
  }
  const ub4 status_before = status(*glo);
  if (const ub4 later = apply_variables(*handle, *glo)) refusal = later;
  set_status(*glo, status_before);
  // A setting that could not be loaded now must not be saved as if it were unknown.
  if (watch.status() != LX_STATUS_OK) return fail<lxhnd*>(*glo, LX_STATUS_LOAD_FAILED);
  handle->glo = glo;
  const lxlobl* list = object_list(*glo);
  saved.handle.publish({*handle, form_of(*handle), list, changes_at(list), refusal, 0});
  report_refusal(refusal, *glo);
  return handle;
}

lxhnd* lxhLangEnv(lxhnd* handle, ub4 mode, lxglo* glo) {
  if (!can_save()) return fail<lxhnd*>(*glo, LX_STATUS_OUT_OF_MEMORY);
  lxhnd* result = handle_given_before(*handle, mode, *glo);
  if (result == nullptr) {
    const GlobalLock lock;
    result = handle_of_environment(*handle, mode, *glo);
    if (result != nullptr) note_given(mode);
  }
  handle->references = 1;
  return result;
}

void lxhclrsave() {
  if (!can_save()) return;
  const GlobalLock lock;
  SavedEnvironment& saved = saved_environment();
  saved.locale_was_read = false;
  saved.locale_was_checked = false;
  saved.handle.withdraw();
}

lxhnd* lxhnlangid(lxhnd* handle, boolean lenient, lxglo* glo) {
  if (lxhLangEnv(handle, LX_ENVIRONMENT_LENIENT, glo) == nullptr) return nullptr;
  char name[kLongestNationalCharset + 1] = {};
  const std::string_view value =
      without_quotes(read_variable("NLS_NCHAR", {name, kLongestNationalCharset}));
  name[value.data() + value.size() - name] = '\0';
  const ub2 id = value.empty() ? 0 : lxhname2id(LX_ITEM_CHARSET, value.data(), glo);
  if (id == 0 && lenient) return handle;
  if (id == 0 || is_built_in_charset(id)) {
    return fail<lxhnd*>(*glo, LX_STATUS_BAD_CHARSET);
  }
  return lxhnmod(handle, id, LX_ITEM_CHARSET, lenient, glo) ? handle : nullptr;
}
