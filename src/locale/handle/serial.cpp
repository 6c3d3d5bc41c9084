// The byte forms of an area, a handle and a record of settings. A form comes from outside, so all
// of it that later indexes a table or bounds a copy is checked against the reader's own data.
#include <tesselcore/byte_string.h>
#include <tesselcore/calendar.h>
#include <tesselcore/locale.h>
#include <tesselcore/locale_loader.h>
#include <tesselcore/locale_settings.h>

#include <algorithm>

#include "base/byte_order.h"
#include "locale/format/sort.h"
#include "locale/handle/setters.h"
#include "locale/handle/texts.h"
#include "locale/list/lock.h"
#include "locale/names/boot_lookup.h"

namespace tessel::locale {
namespace {

// has_our_version() asks for exactly this number. Its bytes read differently backwards (0x00010001
// becomes 0x01000100), so a form with a wrong byte order mark fails the version test too. The
// revision is written and reported, but nothing here compares it.
constexpr ub4 kFormVersion = 0x00010001;
constexpr ub4 kFormRevision = 1;
// Compared with the boot_version of an area's form. Equality makes lxDesLxglo ask for a list of
// its own, and for the old format's loader table if the caller names none.
constexpr ub4 kOldFormatBootVersion = 0x02900000;

#pragma pack(push, 1)

// Begins every form. The byte order is a single byte, so it can be read before the order of the
// numbers after it is known. The defaults describe the writer, who stores numbers in its own order
// and leaves the swapping to the reader. Packed, the head takes 1 + 4 + 4 + 4 = 13 bytes.
struct FormHead {
  ub1 byte_order = kNativeByteOrder;
  ub4 version = kFormVersion;
  ub4 revision = kFormRevision;
  ub4 boot_version = 0;  // in the form of an area
};

// A territory is named by two numbers, because a list may hold one id in several variants. Both
// must match when it is read back.
struct TerritoryId {
  ub2 id;
  ub2 variant;
};

// From lxhnd.references to the end of the last text, as the handle holds them.
constexpr size_t kHeldBytes = offsetof(lxhnd, reserved) - offsetof(lxhnd, references);

// Objects are named by id instead of slot, since a slot has meaning only within one list. The
// flags and numbers are the writer's claims: read_handle() checks or derives again those on which
// its own steps depend.
struct HandleForm {
  FormHead head;
  ub4 flags;
  ub4 options;
  ub2 charset;
  TerritoryId territory;
  TerritoryId iso_currency;
  ub2 language;
  ub2 date_language;
  ub2 sort;
  ub2 calendar;
  ub2 sort_key_maker;
  ub2 sort_comparer;
  ub2 unicode_charset;
  ub2 calendar_charset;
  ub2 boot_name_charset;
  ub2 display_charset;
  ub2 default_charset;
  TerritoryId default_territory;
  ub2 default_sort;
  // Copied byte for byte, without a change of byte order. It starts with the writer's reference
  // count, which finish_handle() replaces.
  ub1 held[kHeldBytes];
};

// Text lengths, marks and characters are single bytes here, so only the ub2 and ub4 fields ever
// need swapping. The whole form is 58 + 11 + 10 + 10 + 11 = 100 bytes.
struct SettingsForm {
  FormHead head;
  // One bit for each pair in kPresenceBits, whose highest, 0x8000, is the last that fits a ub2.
  ub2 present;
  ub2 date_language;
  TerritoryId iso_currency;
  ub2 sort;
  ub2 language;
  TerritoryId territory;
  ub2 text_charset;
  ub2 calendar;
  ub2 first_extra_charset;
  ub2 second_extra_charset;
  ub4 sort_options;
  ub1 currency_length;
  ub1 debit_length;
  ub1 credit_length;
  ub1 has_comparison;
  ub1 comparison;
  ub1 has_dual_currency;
  ub1 dual_currency_length;
  ub1 numeric_characters[4];
  ub1 monetary_characters[4];
  ub1 list_separator[2];
  ub1 currency[11];
  ub1 debit[10];
  ub1 credit[10];
  ub1 dual_currency[11];
};

#pragma pack(pop)

static_assert(sizeof(FormHead) == LX_SERIAL_AREA_SIZE);
// The head's 13 bytes, two ub4, three territories of 4 bytes and thirteen ub2 make 13 + 8 + 12 +
// 26 = 59. A field that is added, widened or left unpacked stops the build here instead of
// shifting every later field for other readers.
static_assert(sizeof(HandleForm) == LX_SERIAL_HANDLE_SIZE && offsetof(HandleForm, held) == 59);
static_assert(sizeof(SettingsForm) == LX_SERIAL_SETTINGS_SIZE &&
              offsetof(SettingsForm, currency) == 58);

// Serves both directions, so a mark cannot be written to one bit and read from another. The marks
// for the comparison and the dual currency are not here: they travel as bytes of their own through
// copy_texts().
constexpr std::pair<ub4 lxitm::*, ub4> kPresenceBits[] = {
    {&lxitm::valid, 0x8000},
    {&lxitm::has_date_language, LX_KEYWORD_DATE_LANGUAGE},
    {&lxitm::has_iso_currency, LX_KEYWORD_ISO_CURRENCY},
    {&lxitm::has_sort, LX_KEYWORD_SORT},
    {&lxitm::has_numeric_characters, LX_KEYWORD_NUMERIC_CHARACTERS},
    {&lxitm::has_monetary_characters, LX_KEYWORD_MONETARY_CHARACTERS},
    {&lxitm::has_list_separator, LX_KEYWORD_LIST_SEPARATOR},
    {&lxitm::has_currency, LX_KEYWORD_CURRENCY},
    {&lxitm::has_debit, LX_KEYWORD_DEBIT},
    {&lxitm::has_credit, LX_KEYWORD_CREDIT},
    {&lxitm::has_calendar, LX_KEYWORD_CALENDAR},
    {&lxitm::has_language, LX_KEYWORD_LANGUAGE},
    {&lxitm::has_territory, LX_KEYWORD_TERRITORY},
};

// What describe_charset() derives, and on which the stepping through a text depends.
constexpr ub4 kCharsetFlags = LX_HANDLE_SINGLE_BYTE | LX_HANDLE_PLAIN_BYTES |
                              LX_HANDLE_SHIFT_SENSITIVE | LX_HANDLE_FIXED_WIDTH |
                              LX_HANDLE_ASCII_BASED | LX_HANDLE_16BIT_UNITS | LX_HANDLE_AL16UTF16 |
                              LX_HANDLE_UTF8_FAMILY | LX_HANDLE_GB18030;

// The fields that an lxitm and its form hold alike.
template <typename To, typename From>
void copy_texts(To& to, const From& from) {
  // The lengths are copied as they come. When a form is read, read_settings() compares them with
  // the fields afterwards, and its status decides whether the settings may be used.
  to.currency_length = from.currency_length;
  to.debit_length = from.debit_length;
  to.credit_length = from.credit_length;
  to.has_comparison = from.has_comparison;
  to.comparison = from.comparison;
  to.has_dual_currency = from.has_dual_currency;
  to.dual_currency_length = from.dual_currency_length;
  copy_bytes(to.numeric_characters, from.numeric_characters);
  copy_bytes(to.monetary_characters, from.monetary_characters);
  copy_bytes(to.list_separator, from.list_separator);
  copy_bytes(to.currency, from.currency);
  copy_bytes(to.debit, from.debit);
  copy_bytes(to.credit, from.credit);
  copy_bytes(to.dual_currency, from.dual_currency);
}

// A slot that holds no territory gives id 0 and variant 0, which FormReader::slot() turns back
// into slot 0 without calling the id unknown.
TerritoryId territory_id(BootView boot, ub2 slot) {
  if (!is_slot_of_type(boot, slot, LX_OBJECT_TERRITORY)) return {};
  return {boot.entry(slot).id(), boot.entry(slot).variant};
}

// Takes the numbers of a form into the machine's order, and its ids to the slots of a list.
class FormReader {
 public:
  // The list may be left out if only the head is to be read, as in lxDesLxglo. The slot functions
  // need it.
  explicit FormReader(FormHead head, const lxlobl* list = nullptr) : head_(head), list_(list) {}

  // The version goes through number() like any other field, so a form from a machine of the other
  // byte order is accepted.
  bool has_our_version() const { return number(head_.version) == kFormVersion; }
  // Gathers the outcome of all lookups so far, so a caller can translate every id first and ask
  // once at the end.
  bool knows_all_ids() const { return knows_all_ids_; }

  // Any mark other than the native one counts as the opposite order. With that, a stored ub2 of
  // 0x0102 is read as 0x0201.
  template <typename Number>
  Number number(Number stored) const {
    return head_.byte_order == kNativeByteOrder ? stored : byte_swapped(stored);
  }

  // Takes the id as stored, but the variant already in the machine's order. Id 0 means that
  // nothing was set, reads the same in both orders, and yields slot 0 without a lookup.
  ub2 slot(ub4 type, ub2 stored_id, ub2 variant = 0) {
    if (stored_id == 0) return 0;
    ub4 unknown = 0;
    const ub2 found = lxpe2i(number(stored_id), list_, type, &unknown, variant);
    // Once false it stays false, so a later id that is known cannot hide an earlier one that is
    // not.
    knows_all_ids_ &= unknown == 0;
    return found;
  }

  // The set of texts, which may be a built-in one.
  ub2 text_charset_slot(ub2 stored_id) {
    // The id of a built-in set serves as its slot and is not looked up. For other sets the stored
    // form is passed on, since slot() swaps it itself and a second swap would undo the first.
    const ub2 id = number(stored_id);
    return is_built_in_charset(id) ? id : slot(LX_OBJECT_CHARSET, stored_id);
  }

  ub2 slot(TerritoryId stored) {
    const ub2 variant = number(stored.variant);
    const ub2 found = slot(LX_OBJECT_TERRITORY, stored.id, variant);
    // The entry found must have the very variant that was asked for, not only the id. Slot 0 has
    // no entry to compare.
    knows_all_ids_ &= found == 0 || boot_of(list_).entry(found).variant == variant;
    return found;
  }

 private:
  FormHead head_;
  const lxlobl* list_;
  bool knows_all_ids_ = true;
};

// Failures are not reported here but collected in the reader. Only the set of the texts may be a
// built-in one; the others must be in the list. The set of the boot names is left out, because
// finish_handle() takes it from the reader's own data.
void read_slots(lxhnd& handle, const HandleForm& form, FormReader& reader) {
  handle.charset_slot = reader.text_charset_slot(form.charset);
  handle.territory_slot = reader.slot(form.territory);
  handle.iso_currency_slot = reader.slot(form.iso_currency);
  handle.language_slot = reader.slot(LX_OBJECT_LANGUAGE, form.language);
  handle.date_language_slot = reader.slot(LX_OBJECT_LANGUAGE, form.date_language);
  handle.sort_slot = reader.slot(LX_OBJECT_SORT, form.sort);
  handle.unicode_charset_slot = reader.slot(LX_OBJECT_CHARSET, form.unicode_charset);
  handle.calendar_charset_slot = reader.slot(LX_OBJECT_CHARSET, form.calendar_charset);
  handle.display_charset_slot = reader.slot(LX_OBJECT_CHARSET, form.display_charset);
  handle.default_charset_slot = reader.slot(LX_OBJECT_CHARSET, form.default_charset);
  handle.default_territory_slot = reader.slot(form.default_territory);
  handle.default_sort_slot = reader.slot(LX_OBJECT_SORT, form.default_sort);
}

// Must succeed before describe_objects(), which reads these objects. lxpdload() passes over the
// calendar's set if it equals the default one, and does not look at the Unicode set, so both are
// asked for here.
bool load_objects(const lxhnd& handle, lxglo& glo) {
  const auto load = [&](ub2 slot) { return slot == 0 || charset_in_slot(slot, glo) != nullptr; };
  return lxpdload(&handle, &glo) && load(handle.calendar_charset_slot) &&
         load(handle.unicode_charset_slot);
}

// A handle with a built-in set has the traits of an earlier one, which its form does not name.
bool describe_earlier_charset(lxhnd& handle) {
  // The flags that describe_single_byte_charset() clears. No single-byte set may carry them.
  constexpr ub4 kMultibyteFlags = LX_HANDLE_SHIFT_SENSITIVE | LX_HANDLE_16BIT_UNITS |
                                  LX_HANDLE_AL16UTF16 | LX_HANDLE_UTF8_FAMILY | LX_HANDLE_GB18030;
  // The offsets of the tables are worked out from the flags, so whatever the form held for them is
  // overwritten.
  describe_tables(handle);
  // With no object to compare with, width and flags must at least agree with each other. A width
  // of 1 without the single-byte flag is refused, and so is the single-byte flag together with the
  // UTF-8 one.
  if (!has_flag(handle, LX_HANDLE_SINGLE_BYTE)) return handle.max_width > 1;
  return handle.max_width == 1 && !has_flag(handle, kMultibyteFlags);
}

// Derives what follows from the loaded objects. False if the form described another kind of set.
bool describe_objects(lxhnd& handle, lxglo& glo) {
  // Kept because the calls below overwrite the width, the flags and the options that are compared
  // or restored at the end.
  const lxhnd stored = handle;
  if (has_built_in_charset(handle)) {
    if (!describe_earlier_charset(handle)) return false;
  } else {
    describe_charset(handle, charset_of(handle, glo));
  }
  // Comes after the character set, because the flag for bytewise comparison depends on whether the
  // set is single-byte. If the sort names functions of its own, they replace those of the form.
  lxpsset(handle.sort_slot, 0, &handle, &glo);
  // lxpsset() was given no options and has rewritten the option word, so the form's word is put
  // back.
  handle.options = stored.options;
  // The text's set is not the only source of this flag: lxpdcset() takes it from the display set.
  // The stored value is therefore kept over the one just derived.
  set_bits(handle.flags, LX_HANDLE_BIDIRECTIONAL, has_flag(stored, LX_HANDLE_BIDIRECTIONAL));
  if (handle.display_charset_slot != 0) {
    describe_display_charset(handle, charset_in_slot(handle.display_charset_slot, glo));
  }
  // The exclusive or leaves the bits in which both sides differ, and the mask keeps those that
  // describe the set. If the form says width 1 and the reader's set of that id has width 3, the
  // texts were laid out for another set and the handle is refused.
  return handle.max_width == stored.max_width &&
         ((handle.flags ^ stored.flags) & kCharsetFlags) == 0;
}

// Also sees to it that each text is terminated.
bool has_sound_texts(lxhnd& handle) {
  // Depends on the described character set, so it has to run after describe_objects().
  const size_t terminator = has_built_in_charset(handle) ? 1 : unit_width(handle);
  for (const TextSetting& setting : kTextSettings) {
    const MutableByteSpan field = setting.field(handle);
    const size_t length = handle.*setting.length;
    // A field of 20 bytes in a set of two-byte units can hold at most 18 bytes of text. This also
    // keeps the start of the subspan below within the field.
    if (length + terminator > field.size()) return false;
    std::ranges::fill(field.subspan(length), 0);
  }
  return true;
}

// They need not be whole characters: a territory's may be longer than the field has room for.
bool has_sound_characters(lxhnd& handle, lxglo& glo) {
  if (has_built_in_charset(handle)) return true;  // nothing tells what they are
  // Each character has a place of this width, the second following directly on the first.
  const size_t width = terminator_width(handle);
  for (const CharacterSetting& setting : kCharacterSettings) {
    for (size_t i = 0; i < setting.count; ++i) {
      const ByteSpan unit = setting.field(handle).subspan(i * width, width);
      if (is_ambiguous(setting, i, unit, handle, glo)) return false;
    }
  }
  return true;
}

// With a wrong version the handle is left as it was. Past that test it is cleared and filled step
// by step, so after LX_SERIAL_UNUSABLE its contents mean nothing.
ub4 read_handle(lxhnd& handle, const HandleForm& form, lxglo& glo) {
  FormReader reader(form.head, object_list(glo));
  if (!reader.has_our_version()) return LX_SERIAL_WRONG_VERSION;
  handle = {};
  // Goes before the named fields and the derived ones, which then have the last word.
  copy_bytes(&handle.references, form.held);
  handle.flags = reader.number(form.flags);
  handle.options = reader.number(form.options);
  handle.calendar = reader.number(form.calendar);
  handle.sort_key_maker = reader.number(form.sort_key_maker);
  handle.sort_comparer = reader.number(form.sort_comparer);
  read_slots(handle, form, reader);
  // The order counts, as each step relies on those before it: ids and ranges are checked before
  // objects are loaded, objects are loaded before they are described, and the width of a unit is
  // known before texts are measured with it.
  const bool sound = reader.knows_all_ids() && handle.calendar < LX_CALENDAR_COUNT &&
                     handle.sort_key_maker < kSortFunctionCount &&
                     handle.sort_comparer < kSortFunctionCount && load_objects(handle, glo) &&
                     describe_objects(handle, glo) && has_sound_texts(handle) &&
                     has_sound_characters(handle, glo);
  if (!sound) return LX_SERIAL_UNUSABLE;

  // Sets boot_name_charset_slot, which the comparison below needs.
  finish_handle(handle, glo);
  char* display = handle.display_language;
  // Ends the name within its field, whatever the form held, so that strlen() below stops there.
  display[sizeof handle.display_language - 1] = '\0';
  // A writer whose names are in another set is one whose alphabet is EBCDIC.
  if (reader.number(form.boot_name_charset) !=
      id_in_slot(boot_of(glo), handle.boot_name_charset_slot)) {
    slste2a(display, display, std::strlen(display));
  }
  return LX_SERIAL_OK;
}

// Like read_handle(), leaves the settings alone on a wrong version, and filled but not to be used
// if the status is LX_SERIAL_UNUSABLE.
ub4 read_settings(lxitm& settings, const SettingsForm& form, const lxlobl* list) {
  FormReader reader(form.head, list);
  if (!reader.has_our_version()) return LX_SERIAL_WRONG_VERSION;
  settings = {};
  // Each mark becomes 0 or 1, whatever nonzero value the writer had.
  for (const auto& [mark, bit] : kPresenceBits)
    settings.*mark = (reader.number(form.present) & bit) != 0;
  settings.date_language_slot = reader.slot(LX_OBJECT_LANGUAGE, form.date_language);
  settings.iso_currency_slot = reader.slot(form.iso_currency);
  settings.sort_slot = reader.slot(LX_OBJECT_SORT, form.sort);
  settings.language_slot = reader.slot(LX_OBJECT_LANGUAGE, form.language);
  settings.territory_slot = reader.slot(form.territory);
  settings.text_charset_slot = reader.text_charset_slot(form.text_charset);
  settings.extra_charset_slots[0] = reader.slot(LX_OBJECT_CHARSET, form.first_extra_charset);
  settings.extra_charset_slots[1] = reader.slot(LX_OBJECT_CHARSET, form.second_extra_charset);
  settings.calendar = reader.number(form.calendar);
  settings.sort_options = reader.number(form.sort_options);
  copy_texts(settings, form);
  // A length must be less than its field, so a currency in 11 bytes has at most 10 and one byte is
  // left after it.
  const bool sound = reader.knows_all_ids() && settings.calendar < LX_CALENDAR_COUNT &&
                     form.currency_length < sizeof form.currency &&
                     form.debit_length < sizeof form.debit &&
                     form.credit_length < sizeof form.credit &&
                     form.dual_currency_length < sizeof form.dual_currency;
  return sound ? LX_SERIAL_OK : LX_SERIAL_UNUSABLE;
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

void lxSerGetVersion(ub4* major, ub4* minor) {
  *major = kFormVersion;
  *minor = kFormRevision;
}

// A null target only asks for the size. All the form tells of the area is the version of its boot
// data.
size_t lxSerLxglo(void* out, const lxglo* glo) {
  if (out != nullptr) store<FormHead>(out, {.boot_version = boot_of(*glo).header().version});
  return sizeof(FormHead);
}

// Returns the number of bytes read, or 0 with the reason in the status. The area is not touched
// before a list has been obtained.
size_t lxDesLxglo(lxglo* glo, const void* form, lxlfn* table, ub4* status) {
  const auto head = load<FormHead>(form);
  // Has no list, so it may only judge the version and swap numbers.
  const FormReader reader(head);
  *status = LX_SERIAL_WRONG_VERSION;
  if (!reader.has_our_version()) return 0;

  // Data of the old format is never the shared list.
  const bool old_format = reader.number(head.boot_version) == kOldFormatBootVersion;
  {
    const GlobalLock lock;
    // A table from the caller takes precedence; the one for the old format stands in only if there
    // is none. The lock covers this call alone and is released before the list is opened.
    table = lxldini(table == nullptr && old_format ? &lxldcbk9i : table);
  }
  lxlobl* list = lxlinit(table, !old_format, status);
  *status = list == nullptr ? LX_SERIAL_UNUSABLE : LX_SERIAL_OK;
  if (list == nullptr) return 0;
  *glo = {};
  lxinitc(glo, list, table, false);
  return sizeof head;
}

void lxClnLxglo(lxglo* glo) {
  lxlobl* shared = nullptr;
  lxlfn* table = nullptr;
  // The area does not record how its list was obtained, so the pointer is compared with the shared
  // list to choose the way of ending it. The area must still hold its list at this point.
  if (lxlGetObl(&shared, &table) && shared == object_list(*glo)) {
    lxlterm(glo);
  } else {
    lxlfterm(glo);
  }
}

size_t lxSerLxhnd(void* out, const lxhnd* handle) {
  // With a null target the handle is not read, so the size can be asked for before there is a
  // handle.
  return lxSerLxhnd2(out, handle, out == nullptr ? nullptr : handle->glo);
}

size_t lxSerLxhnd2(void* out, const lxhnd* handle, lxglo* glo) {
  if (out == nullptr) return sizeof(HandleForm);
  const BootView boot = boot_of(*glo);
  // The head is not named and so keeps its defaults: native byte order, our version, and a boot
  // version of 0, which only the form of an area fills in.
  HandleForm form = {
      .flags = handle->flags,
      .options = handle->options,
      .charset = id_in_slot(boot, handle->charset_slot),
      .territory = territory_id(boot, handle->territory_slot),
      .iso_currency = territory_id(boot, handle->iso_currency_slot),
      .language = id_in_slot(boot, handle->language_slot),
      .date_language = id_in_slot(boot, handle->date_language_slot),
      .sort = id_in_slot(boot, handle->sort_slot),
      .calendar = handle->calendar,
      .sort_key_maker = handle->sort_key_maker,
      .sort_comparer = handle->sort_comparer,
      .unicode_charset = id_in_slot(boot, handle->unicode_charset_slot),
      .calendar_charset = id_in_slot(boot, handle->calendar_charset_slot),
      .boot_name_charset = id_in_slot(boot, handle->boot_name_charset_slot),
      .display_charset = id_in_slot(boot, handle->display_charset_slot),
      .default_charset = id_in_slot(boot, handle->default_charset_slot),
      .default_territory = territory_id(boot, handle->default_territory_slot),
      .default_sort = id_in_slot(boot, handle->default_sort_slot),
  };
  copy_bytes(form.held, byte_span(&handle->references, kHeldBytes));
  store<HandleForm>(out, form);
  return sizeof form;
}

// Returns the size of the form, or 0 if the status is not LX_SERIAL_OK. The handle may be used
// only in the first case.
size_t lxDesLxhnd(lxhnd* handle, const void* form, lxglo* glo, ub4* status) {
  *status = read_handle(*handle, load<HandleForm>(form), *glo);
  return *status == LX_SERIAL_OK ? sizeof(HandleForm) : 0;
}

size_t lxSerLxitm(void* out, const lxitm* settings, const lxhnd* handle) {
  if (out == nullptr) return sizeof(SettingsForm);
  const BootView boot = boot_of(*handle->glo);
  // A slot whose mark is not set may be left over from anything, so 0 goes in its place. Otherwise
  // the reader could refuse the whole record over an id that nobody set. The text and extra sets
  // have no mark and are written as they are.
  const auto if_present = [](ub4 present, ub2 slot) -> ub2 { return present != 0 ? slot : 0; };
  SettingsForm form = {
      .date_language =
          id_in_slot(boot, if_present(settings->has_date_language, settings->date_language_slot)),
      .iso_currency =
          territory_id(boot, if_present(settings->has_iso_currency, settings->iso_currency_slot)),
      .sort = id_in_slot(boot, if_present(settings->has_sort, settings->sort_slot)),
      .language = id_in_slot(boot, if_present(settings->has_language, settings->language_slot)),
      .territory =
          territory_id(boot, if_present(settings->has_territory, settings->territory_slot)),
      .text_charset = id_in_slot(boot, settings->text_charset_slot),
      .calendar = settings->calendar,
      .first_extra_charset = id_in_slot(boot, settings->extra_charset_slots[0]),
      .second_extra_charset = id_in_slot(boot, settings->extra_charset_slots[1]),
      .sort_options = settings->sort_options,
  };
  // The form's bits start at zero, and any nonzero mark sets its bit.
  for (const auto& [mark, bit] : kPresenceBits) form.present |= settings->*mark != 0 ? bit : 0;
  copy_texts(form, *settings);
  store<SettingsForm>(out, form);
  return sizeof form;
}

// The handle only supplies the list in which the ids are looked up; it is not changed.
size_t lxDesLxitm(lxitm* settings, const void* form, const lxhnd* handle, ub4* status) {
  *status = read_settings(*settings, load<SettingsForm>(form), object_list(*handle->glo));
  return *status == LX_SERIAL_OK ? sizeof(SettingsForm) : 0;
}
