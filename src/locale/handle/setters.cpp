/*
 * Changes the language, territory, sort, calendar and character sets of a handle, and keeps the
 * flags, widths, table offsets and texts that follow from them in step. A setter is given a slot,
 * has the object loaded through the area `glo`, and returns false if it cannot be had. Defaults
 * flow from a language to its sort and date language, and from a territory to its formats and
 * characters, except where a lock flag of the handle holds a setting. A new character set is
 * prepared in a copy, into which texts are converted from the old handle. Flags have to be set
 * before the table offsets, which are chosen by them.
 */
#include "locale/handle/setters.h"

#include <tesselcore/calendar.h>
#include <tesselcore/locale.h>
#include <tesselcore/text_cursor.h>

#include <algorithm>

#include "base/ascii.h"
#include "locale/format/escape_charset.h"
#include "locale/format/sort.h"
#include "locale/handle/calendar_formats.h"
#include "locale/handle/texts.h"
#include "locale/names/boot_lookup.h"

namespace tessel::locale {
namespace {

// Reserved: never the character set of a handle.
constexpr ub2 kRefusedCharsetSlot = 797;

// The name is cut at its terminator first, since the item may be longer than the name in it.
bool is_american(LanguageView language) {
  const ByteSpan name = byte_span(language.name_item().data(), language.name_item().size());
  return ascii::equal_ignoring_case(as_text(name.first(find_terminator(name, 1))), "american");
}

// The handle may have had a multibyte set before, so the flags of such sets are cleared as well as
// the single-byte ones set.
void describe_single_byte_charset(lxhnd& handle, CharsetView charset) {
  handle.max_width = 1;
  handle.shift_in = handle.shift_out = 0;
  handle.flags |= LX_HANDLE_SINGLE_BYTE | LX_HANDLE_FIXED_WIDTH | LX_HANDLE_PLAIN_BYTES;
  handle.flags &= ~(LX_HANDLE_SHIFT_SENSITIVE | LX_HANDLE_16BIT_UNITS | LX_HANDLE_AL16UTF16 |
                    LX_HANDLE_UTF8_FAMILY | LX_HANDLE_GB18030);
  // The same rule as in lxpsset(), so the flag comes out alike whether the sort or the character
  // set is set first.
  set_bits(handle.flags, LX_HANDLE_BYTEWISE_COMPARE, !has_flag(handle, LX_HANDLE_SPECIAL_SORT));
  set_bits(handle.flags, LX_HANDLE_BIDIRECTIONAL, charset.has(kCharsetDisplay));
}

// Sets or clears each flag explicitly, so nothing of an earlier set remains.
void describe_multibyte_charset(lxhnd& handle, CharsetView charset) {
  const bool escapes = charset.has(kCharsetEscapeSwitched);
  // A set switched by escape sequences has an object of another layout, so its width is read
  // through that layout. It gets no shift bytes.
  handle.max_width = escapes ? as_escape_charset(charset.object()).max_width : charset->lxdcsmx;
  handle.shift_in = escapes ? 0 : charset.shift_in();
  handle.shift_out = escapes ? 0 : charset.shift_out();
  // Comparison byte by byte is kept for single-byte sets, whatever the sort.
  handle.flags &= ~(LX_HANDLE_SINGLE_BYTE | LX_HANDLE_BIDIRECTIONAL | LX_HANDLE_BYTEWISE_COMPARE);
  set_bits(handle.flags, LX_HANDLE_SHIFT_SENSITIVE, charset.has(kCharsetShiftSensitive));
  set_bits(handle.flags, LX_HANDLE_PLAIN_BYTES, charset.has(kCharsetByteUnique));
  set_bits(handle.flags, LX_HANDLE_FIXED_WIDTH, charset.has(kCharsetFixedWidth));
  set_bits(handle.flags, LX_HANDLE_16BIT_UNITS, charset.has(kCharsetUnits));
  set_bits(handle.flags, LX_HANDLE_UTF8_FAMILY, charset.has(kCharsetUtf8Family));
  set_bits(handle.flags, LX_HANDLE_AL16UTF16, charset.id() == LX_CHARSET_AL16UTF16);
  set_bits(handle.flags, LX_HANDLE_GB18030, charset.id() == LX_CHARSET_GB18030);
}

// Leaves `unit`, character `index` of a setting, alone unless `character` is one unit of the
// handle's set, and the same character. One from another set was checked by the handle that had it.
void import_character(const CharacterSetting& setting, size_t index, MutableByteSpan unit,
                      ByteSpan character, const lxdcs* from, const lxhnd& handle, lxglo& glo) {
  constexpr size_t kRoom = 16;  // for a character with the sequences that switch to it and back
  const lxdcs* to = charset_of(handle, glo);
  uint8_t there[kRoom];
  uint8_t back[kRoom];
  // If both sets are the same, the character is used as it stands and no conversion takes place.
  ByteSpan converted = character;
  if (from != to) {
    converted = {there, convert_bytes(there, to, character, from, glo)};
    // Converting there and back must give the same bytes. A character that the new set lacks does
    // not survive this, and the default already in `unit` stays.
    if (!same_bytes(character, {back, convert_bytes(back, from, converted, to, glo)})) return;
  } else if (is_ambiguous(setting, index, character, handle, glo)) {
    return;
  }
  // Each character has a place of fixed width, so one that needs two bytes cannot go into a place
  // of one. The default stays then, too.
  if (converted.size() == unit.size() && is_one_character(converted, handle, glo)) {
    copy_bytes(unit.data(), converted);
  }
}

// All of these are below 0x80, so in a set with ASCII's characters each is one byte of the same
// value.
constexpr bool is_common_mark(uint8_t ascii) {
  return ascii == '.' || ascii == ',' || ascii == ';' || ascii == '\'' || ascii == ' ';
}

// The marks of nearly every territory are one byte, and the same, in all sets with ASCII's, so they
// need no conversion into such a set from another. Returns false for any others.
bool import_common_marks(lxhnd& handle, const CharacterSetting& setting, ByteSpan characters,
                         CharsetView from) {
  const bool from_units = from.id() == LX_CHARSET_AL16UTF16;
  // The marks are written one byte each, so the target must not be in 16-bit units. The source may
  // be, as the high byte can be dropped.
  if (has_flag(handle, LX_HANDLE_AL16UTF16) || !has_flag(handle, LX_HANDLE_ASCII_BASED) ||
      !(from_units || from.has(kCharsetAsciiBased))) {
    return false;
  }
  uint8_t marks[2] = {};
  for (size_t i = 0; i < setting.count; ++i) {
    // In 16-bit units the high byte comes first: a comma is 00 2C, and the mark is taken from the
    // second byte. A nonzero high byte means some other character.
    if (from_units && characters[2 * i] != 0) return false;
    marks[i] = characters[from_units ? 2 * i + 1 : i];
    if (!is_common_mark(marks[i])) return false;
  }
  // Two equal marks are left to the longer way in import_characters(), which tells them apart.
  // With a single mark the second stays 0, which is no common mark, so the test does not apply.
  if (marks[0] == marks[1]) return false;
  const MutableByteSpan field = setting.field(handle);
  // Clears the whole field, as the old characters may have been in wider units.
  std::ranges::fill(field, 0);
  copy_bytes(field.data(), {marks, setting.count});
  return true;
}

// Fills those settings of `handle`, whose set is `to`, from the handle as it was before. False if
// the set that they were in cannot be had.
bool convert_settings(lxhnd& handle, const lxdcs* to, const lxhnd& before,
                      const HeldSettings& settings, lxglo& glo) {
  // Everything is read from `before`. The new handle already names the new set, so its own fields
  // could not be interpreted correctly.
  const lxdcs* from = charset_of(before, glo);
  if (from == nullptr) return false;
  for (const TextSetting& setting : settings.texts) {
    const ByteSpan text = read_field(setting.field, before).first(before.*setting.length);
    // clear_text() holds back room for the terminator, convert_bytes() returns the length written,
    // and finish_text() records it.
    finish_text(handle, setting, convert_bytes(clear_text(handle, setting), to, text, from, glo));
  }
  for (const CharacterSetting& setting : settings.characters) {
    import_characters(handle, setting, read_field(setting.field, before), from, glo);
  }
  handle.flags |= LX_HANDLE_FORMATS_CHANGED;
  // The conversions may leave a status behind that is not the outcome of this call. Whether
  // something fell short is asked of the watch in copy_in_charset().
  set_status(glo, LX_STATUS_OK);
  return true;
}

// Fits the formats to the handle's calendar, where they are still those of the territory for the
// calendar that it had before.
void adapt_timestamp_formats(lxhnd& handle, const lxhnd& before, lxglo& glo) {
  // Relies on the caller having put the new calendar into `handle` while `before` still has the
  // old one.
  if (handle.calendar == before.calendar || has_built_in_charset(handle)) return;
  // A scratch handle with the old calendar. Resetting a format in it shows what the territory
  // would have given, without touching either of the real ones.
  lxhnd standard = before;
  for (const ub4 item : {LX_ITEM_TIMESTAMP_FORMAT, LX_ITEM_TIMESTAMP_TZ_FORMAT}) {
    const TextSetting& setting = kTextSettings[find_item(item).index];
    const bool is_standard =
        reset_setting(standard, setting, glo) &&
        same_bytes(read_field(setting.field, standard), read_field(setting.field, before));
    // Only a format equal to the territory's old one is made anew. One that differs was chosen
    // separately and stays.
    if (is_standard) reset_setting(handle, setting, glo);
  }
}

// The sort's options in the option word, whose other bits stay.
void set_sort_options(lxhnd& handle, const lxsortobj* sort, ub4 options) {
  // No sort at all, a null `sort`, is treated like one that is not UCA.
  const bool is_uca = sort != nullptr && (sort->kind & kSortKindUca) != 0;
  set_bits(handle.flags, LX_HANDLE_UCA_SORT, is_uca);
  // Clears what the previous sort left, so modifiers do not add up from one sort to the next.
  handle.options &= ~(LX_COLL_PARAMETER_MASK | LX_OPTION_SORT_MODIFIERS);
  if (!is_uca) {
    // For other sorts the caller's options go in unchanged.
    handle.options |= options;
    return;
  }
  // Combines the caller's options with the parameters that the sort itself carries. The strength
  // below is taken from the result, so it may come from either.
  const ub4 parameters = lxucaMergeCollationParameters(options, sort->uca_parameters);
  handle.options = (handle.options & LX_COLL_SORT_MASK) | parameters;
  // The strength is also expressed in the general modifiers, for code that looks only at those.
  // Accent-insensitive includes case-insensitive: it sets all three bits, while case-insensitive
  // sets one.
  const ub4 strength = parameters & LX_COLL_STRENGTH_MASK;
  if (strength == LX_COLL_CASE_INSENSITIVE) handle.options |= LX_OPTION_CASE_INSENSITIVE;
  if (strength == LX_COLL_ACCENT_INSENSITIVE) {
    handle.options |=
        LX_OPTION_CASE_INSENSITIVE | LX_OPTION_BASE_LETTER | LX_OPTION_ACCENT_INSENSITIVE;
  }
}

}  // namespace

// Shared by lxplset() and direct callers. If the language cannot be loaded, the handle is
// unchanged.
bool set_date_language(lxhnd& handle, ub2 slot, lxglo& glo) {
  const void* language = object_in_slot(slot, LX_OBJECT_LANGUAGE, glo);
  if (language == nullptr) return false;
  handle.date_language_slot = slot;
  // Kept as a flag, so the name need not be compared again whenever a date is handled.
  set_bits(handle.flags, LX_HANDLE_AMERICAN_DATES, is_american(LanguageView(language)));
  return true;
}

bool set_iso_currency(lxhnd& handle, ub2 slot, lxglo& glo) {
  if (object_in_slot(slot, LX_OBJECT_TERRITORY, glo) == nullptr) return false;
  handle.iso_currency_slot = slot;
  return true;
}

bool set_calendar(lxhnd& handle, ub2 calendar, lxglo& glo) {
  // Must come before the calendar is used as an index into lxetbn.
  if (calendar >= LX_CALENDAR_COUNT) return fail<bool>(glo, LX_STATUS_UNKNOWN_CALENDAR);
  const ub2 charset_id = lxetbn[calendar]->charset_id;
  const ub2 slot = lxpe2i(charset_id, object_list(glo), LX_OBJECT_CHARSET, nullptr, 0);
  // The calendar's own character set has to be available before anything in the handle changes.
  if (charset_in_slot(slot, glo) == nullptr) return false;
  // Taken before the change, since adapt_timestamp_formats() compares the old calendar and formats
  // with the new.
  const lxhnd before = handle;
  handle.calendar = calendar;
  handle.calendar_charset_slot = slot;
  if (!has_flag(handle, LX_HANDLE_LOCK_FORMATS)) adapt_timestamp_formats(handle, before, glo);
  return true;
}

// Returns the field less one unit. A text that fills the returned span is still followed by the
// zeros written here, so it needs no terminator of its own. With two-byte units the last two bytes
// are held back.
MutableByteSpan clear_text(lxhnd& handle, const TextSetting& setting) {
  const MutableByteSpan field = setting.field(handle);
  std::ranges::fill(field, 0);
  return field.first(field.size() - unit_width(handle));
}

// Has to follow every write through clear_text(), which does not change the recorded length. Only
// formats raise the flag; a changed currency, for instance, does not.
void finish_text(lxhnd& handle, const TextSetting& setting, size_t length) {
  handle.*setting.length = static_cast<ub1>(length);
  if (setting.kind == TextSetting::kFormat) handle.flags |= LX_HANDLE_FORMATS_CHANGED;
}

bool takes_texts(const lxhnd& handle, lxglo& glo) {
  // A handle with a built-in set is turned down with a status, because no object describes how to
  // convert into its texts.
  return !has_built_in_charset(handle) || fail<bool>(glo, LX_STATUS_NOT_FOR_UTF16);
}

bool reset_setting(lxhnd& handle, const TextSetting& setting, lxglo& glo) {
  if (!takes_texts(handle, glo)) return false;
  // Looked up before the field is cleared, so a failure leaves the old text and length in place.
  const void* territory = object_in_slot(handle.territory_slot, LX_OBJECT_TERRITORY, glo);
  if (territory == nullptr) return false;
  const UnitSpan text = TerritoryView(territory).text(setting.standard);
  const MutableByteSpan field = clear_text(handle, setting);
  // The territory's texts are in 16-bit units. A format is not merely converted but adapted by way
  // of the handle, which is why adapt_timestamp_formats() can get another result after a change of
  // calendar.
  const size_t length = setting.kind == TextSetting::kFormat
                            ? convert_format(field, text, EraForm::kAbbreviated, handle, glo)
                            : convert_units(field, charset_of(handle, glo), text, glo);
  finish_text(handle, setting, length);
  return true;
}

bool reset_setting(lxhnd& handle, const CharacterSetting& setting, lxglo& glo) {
  if (!takes_texts(handle, glo)) return false;
  const void* territory = object_in_slot(handle.territory_slot, LX_OBJECT_TERRITORY, glo);
  if (territory == nullptr) return false;
  // An item that is empty in the territory leaves a zero unit here.
  uint16_t units[2] = {};
  for (size_t i = 0; i < setting.count; ++i) {
    // The characters of a pair are consecutive items of the territory, so the second is found at
    // standard + 1. Only the first unit of each is used.
    const UnitSpan text = TerritoryView(territory).item(setting.standard + i);
    if (!text.empty()) units[i] = text.front();
  }
  const MutableByteSpan field = setting.field(handle);
  std::ranges::fill(field, 0);
  // Both are converted in one call and so end up one after the other at the start of the field.
  convert_units(field, charset_of(handle, glo), {units, setting.count}, glo);
  return true;
}

// Such a character cannot serve as a separator, because a number could not be told from the mark
// beside it.
bool begins_like_number(ByteSpan text, const lxhnd& handle, lxglo& glo) {
  constexpr std::string_view kSigns = "+-<>";
  lxmcur cursor;
  lxmcpen(text.data(), text.size(), &cursor, &handle, &glo);
  // The sets with escape sequences do not know their digits.
  const char ascii = leading_ascii(text, handle, glo);
  // Digits are found in two ways: by the cursor, which knows the digits of the handle's set, and
  // by the ASCII value, for sets where the cursor does not.
  return lxmdigx(&cursor, &glo) != 0 || ascii::is_digit(static_cast<uint8_t>(ascii)) ||
         kSigns.find(ascii) != std::string_view::npos;
}

// Assumes that `character` is in the handle's own set. Every setting refuses digits and signs; the
// switch adds what only some of them must refuse.
bool is_ambiguous(const CharacterSetting& setting, size_t index, ByteSpan character,
                  const lxhnd& handle, lxglo& glo) {
  if (begins_like_number(character, handle, glo)) return true;
  const char ascii = leading_ascii(character, handle, glo);
  switch (setting.item) {
    case LX_ITEM_NUMERIC_CHARACTERS:
      // An exponent, and for the decimal character the blanks before a number.
      return ascii::to_lower(ascii) == 'e' ||
             (index == 0 && ascii::is_space(static_cast<uint8_t>(ascii)));
    // A period between two numbers could also be read as part of one of them.
    case LX_ITEM_LIST_SEPARATOR: return ascii == '.';
    default: return false;
  }
}

// The strict test, which wants one whole character as well as an unambiguous one.
// has_sound_characters() asks only for the second, because defaults from a territory may fail the
// first.
bool takes_character(const CharacterSetting& setting, size_t index, ByteSpan unit,
                     const lxhnd& handle, lxglo& glo) {
  if (!is_one_character(unit, handle, glo) || is_ambiguous(setting, index, unit, handle, glo)) {
    return false;
  }
  // A quote that comes first was put around the characters.
  const char ascii = leading_ascii(unit, handle, glo);
  // In a pair, a quote is refused as the first character but allowed as the second, so a period
  // followed by an apostrophe passes. A setting of a single character may be a quote.
  return setting.count == 1 || index != 0 || (ascii != '"' && ascii != '\'');
}

// Never fails: a character that cannot be carried over is replaced by the territory's default.
void import_characters(lxhnd& handle, const CharacterSetting& setting, ByteSpan characters,
                       const lxdcs* from, lxglo& glo) {
  if (from != charset_of(handle, glo) &&
      import_common_marks(handle, setting, characters, CharsetView(from))) {
    return;
  }
  // A character that does not convert is no error here, so the status from before is put back at
  // the end.
  const ub4 status_before = status(glo);
  const size_t width = terminator_width(handle);
  // The distance between characters in the source. It follows the old set and can differ from
  // `width`: going from 16-bit units to a single-byte set, it is 2 against 1.
  const size_t from_width = from == charset_of(handle, glo)        ? width
                            : CharsetView(from).has(kCharsetUnits) ? 2
                                                                   : 1;
  const MutableByteSpan field = setting.field(handle);
  std::ranges::fill(field, 0);
  // The defaults are put in first, and import_character() then overwrites only the places whose
  // character passes. If there are no defaults to be had, the places stay zero from the fill
  // above.
  reset_setting(handle, setting, glo);
  // A copy of the defaults, needed below because the loop overwrites the field.
  uint8_t standard[sizeof handle.numeric_characters] = {};
  copy_bytes(standard, field);

  for (size_t i = 0; i < setting.count; ++i) {
    import_character(setting, i, field.subspan(i * width, width),
                     characters.subspan(i * from_width, from_width), from, handle, glo);
  }
  // The separator gives way to the decimal character.
  const ByteSpan decimal = field.first(width);
  // Arises if one character was imported and the other stayed a default. With defaults of period
  // and comma, an imported decimal comma next to the default comma makes a clash. The decimal is
  // not the default one, so the separator becomes the period. If the decimal were the period, the
  // separator would take the comma.
  if (setting.count == 2 && same_bytes(decimal, field.subspan(width, width))) {
    const bool takes_second = same_bytes(decimal, {standard, width});
    copy_bytes(&field[width], {takes_second ? standard + width : standard, width});
  }
  set_status(glo, status_before);
}

// The tables are held as offsets from the start of the lxdcs, not as pointers, so they stay right
// when a handle is copied. The flags must be set already, since they pick the tables.
void describe_tables(lxhnd& handle) {
  const bool units = has_flag(handle, LX_HANDLE_16BIT_UNITS);
  handle.class_table = offsetof(lxdcs, lxdcssc);
  handle.upper_table = units ? offsetof(lxdcs, lxdcsuup) : offsetof(lxdcs, lxdcsbyte.lxdcsusu);
  handle.lower_table = units ? offsetof(lxdcs, lxdcsulw) : offsetof(lxdcs, lxdcsbyte.lxdcsusl);
  if (has_flag(handle, LX_HANDLE_SINGLE_BYTE)) handle.wide_lower_table = offsetof(lxdcs, lxdcsusb);
}

// Called by both copy_in_charset() and the reading of a stored handle, so everything that follows
// from a set must be derived here to be the same in both.
void describe_charset(lxhnd& handle, const lxdcs* object) {
  const CharsetView charset(object);
  if (charset.is_single_byte()) {
    describe_single_byte_charset(handle, charset);
  } else {
    describe_multibyte_charset(handle, charset);
  }
  if (charset.has(kCharsetEscapeSwitched)) {
    // The offsets refer to the layout of a plain lxdcs, which an escape-switched set does not
    // have, so they are zero.
    handle.class_table = handle.upper_table = handle.lower_table = 0;
  } else {
    describe_tables(handle);
  }
  set_bits(handle.flags, LX_HANDLE_ASCII_BASED, charset.has(kCharsetAsciiBased));
}

// Builds the changed handle in `copy` and leaves `handle` as it was. After false, `copy` may be
// unfilled or half converted and must not be used.
bool copy_in_charset(const lxhnd& handle, ub2 slot, const HeldSettings& settings, lxhnd& copy,
                     lxglo& glo) {
  // Its texts are still in the set that it had before, and nothing tells which that was.
  if (has_built_in_charset(handle)) return fail(glo, LX_STATUS_NOT_FOUND);
  // The reserved slot takes the same way as a set that cannot be loaded.
  const lxdcs* charset = slot == kRefusedCharsetSlot ? nullptr : charset_in_slot(slot, glo);
  if (charset == nullptr) return false;
  // Has to exist before the first conversion to notice what falls short in it.
  const ShortfallWatch watch(glo);
  // An assignment becomes a string instruction, which takes twice as long for this many bytes.
  copy_bytes(&copy, byte_span(&handle, sizeof handle));
  copy.charset_slot = slot;
  describe_charset(copy, charset);
  // Slot 0 means that the handle had no set yet, so there are no texts to convert. With the same
  // slot the bytes are right already.
  const bool has_texts = handle.charset_slot != 0 && handle.charset_slot != slot;
  // The watch is asked last, after all conversions are done, and turns a shortfall into a failure.
  return (!has_texts || convert_settings(copy, charset, handle, settings, glo)) && !watch.report();
}

void describe_display_charset(lxhnd& handle, const lxdcs* charset) {
  // This table lies in the variable part behind the fixed structure, so the item's own offset is
  // counted from the end of the lxdcs.
  handle.display_table = sizeof(lxdcs) + charset->lxdcsmap[kShapingClassItem];
  handle.display_case_table = offsetof(lxdcs, lxdcsusw);
}

// The last step for a new handle. It stores the address of the area, so the area must outlive the
// handle.
void finish_handle(lxhnd& handle, lxglo& glo) {
  lxhti2h(LX_NAMED_CASE_FOLDING, &glo);
  // The names in the boot data are in the first character set of the list. read_handle() compares
  // its id with the writer's.
  handle.boot_name_charset_slot = boot_of(glo).first_slot(LX_OBJECT_CHARSET);
  // The one reference is the caller's. A count that came with copied or stored bytes is discarded.
  handle.references = 1;
  handle.glo = &glo;
}

}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

boolean lxplset(ub2 slot, lxhnd* handle, lxglo* glo) {
  const lxlobl* list = object_list(*glo);
  // Slot 0 stands for the first language of the list.
  if (slot == 0) slot = boot_of(list).first_slot(LX_OBJECT_LANGUAGE);
  const void* object = object_in_slot(slot, LX_OBJECT_LANGUAGE, *glo);
  if (object == nullptr) return false;
  const LanguageView language(object);

  // The sort goes first, so if it cannot be had the function returns before any of the language's
  // own fields change.
  if (!has_flag(*handle, LX_HANDLE_LOCK_SORT)) {
    const ub2 id = language->default_sort_id;
    // A language without a default sort gets slot 0, which lxpsset() accepts as no sort.
    const ub2 sort_slot = id == 0 ? 0 : lxpe2i(id, list, LX_OBJECT_SORT, nullptr, 0);
    if (!lxpsset(sort_slot, 0, handle, glo)) return false;
    handle->default_sort_slot = sort_slot;
  }
  handle->language_slot = slot;
  // The language's own id is passed as the variant, so a territory that differs by language is
  // found in the version for this one.
  handle->default_territory_slot = lxpe2i(language->default_territory_id, list, LX_OBJECT_TERRITORY,
                                          nullptr, id_in_slot(boot_of(list), slot));
  handle->default_charset_slot =
      lxpe2i(language->default_charset_id, list, LX_OBJECT_CHARSET, nullptr, 0);
  // The result needs no check, as the same slot was loaded above.
  if (!has_flag(*handle, LX_HANDLE_LOCK_DATE_LANGUAGE)) set_date_language(*handle, slot, *glo);
  // Follows the language, whereas LX_HANDLE_AMERICAN_DATES follows the date language. The two
  // differ if the date language is locked to another.
  set_bits(handle->flags, LX_HANDLE_AMERICAN, is_american(language));
  set_bits(handle->flags, LX_HANDLE_LANGUAGE_TRAIT, language->flags & kLanguageBidirectional);
  set_bits(handle->flags, LX_HANDLE_RIGHT_TO_LEFT, language->flags & kLanguageRightToLeft);
  return true;
}

boolean lxptset(ub2 slot, lxhnd* handle, lxglo* glo) {
  if (!takes_texts(*handle, *glo)) return false;
  // Both tests come before change_whole(), so a territory that cannot be loaded changes nothing.
  if (object_in_slot(slot, LX_OBJECT_TERRITORY, *glo) == nullptr) return false;
  return change_whole(*handle, *glo, [&](const lxhnd& /*before*/) {
    // Must be set before the resets below, which read the territory from the handle.
    handle->territory_slot = slot;
    if (!has_flag(*handle, LX_HANDLE_LOCK_ISO_CURRENCY)) handle->iso_currency_slot = slot;
    // Each setting has its own lock, so one can be held while the others take the new territory's
    // values.
    for (const CharacterSetting& setting : kCharacterSettings) {
      if (!has_flag(*handle, setting.lock)) reset_setting(*handle, setting, *glo);
    }
    for (const TextSetting& setting : kTextSettings) {
      if (!has_flag(*handle, setting.lock)) reset_setting(*handle, setting, *glo);
    }
    return true;
  });
}

boolean lxpsset(ub2 slot, ub4 options, lxhnd* handle, lxglo* glo) {
  const lxsortobj* sort = sort_in_slot(slot, *glo);
  // Slot 0 is valid and means no sort; any other slot must yield an object.
  if (slot != 0 && sort == nullptr) return false;
  const ub2 flags = sort == nullptr ? 0 : sort->flags;
  // Only a sort with functions of its own replaces them. Otherwise those of the handle stay as
  // they were.
  if ((flags & kSortFunctions) != 0) {
    handle->sort_key_maker = sort->first_function;
    handle->sort_comparer = sort->second_function;
  }
  handle->sort_slot = slot;
  set_sort_options(*handle, sort, options);

  // Bytewise comparison needs both a sort without special handling and a single-byte set.
  // describe_single_byte_charset() applies the same rule when the set changes later.
  const bool special = (flags & kSortSpecialHandling) != 0;
  set_bits(handle->flags, LX_HANDLE_SPECIAL_SORT, special);
  set_bits(handle->flags, LX_HANDLE_BYTEWISE_COMPARE,
           !special && has_flag(*handle, LX_HANDLE_SINGLE_BYTE));
  return true;
}

// The handle is overwritten only once the copy is complete, so a failed change leaves it whole.
boolean lxpcset(ub2 slot, lxhnd* handle, lxglo* glo) {
  lxhnd copy;
  if (!copy_in_charset(*handle, slot, {}, copy, *glo)) return false;
  *handle = copy;
  return true;
}

boolean lxpdcset(ub2 slot, lxhnd* handle, lxglo* glo) {
  const lxdcs* charset = charset_in_slot(slot, *glo);
  if (charset == nullptr) return false;
  handle->display_charset_slot = slot;
  // Takes the place of the value that the text's set gave, so a later change of that set decides
  // the flag again.
  set_bits(handle->flags, LX_HANDLE_BIDIRECTIONAL, CharsetView(charset).has(kCharsetDisplay));
  describe_display_charset(*handle, charset);
  return true;
}

// Fetches the objects without changing the handle, and stops at the first that is missing. The
// language, date language, territory, currency territory and character set are required; the sort
// and the sets for calendar and display may be slot 0. A calendar set equal to the default one is
// not fetched, so a caller that needs it must ask for it, as load_objects() does.
boolean lxpdload(const lxhnd* handle, lxglo* glo) {
  const auto load = [&](ub2 slot, ub4 type) { return object_in_slot(slot, type, *glo) != nullptr; };
  const auto load_if_set = [&](ub2 slot, ub4 type) { return slot == 0 || load(slot, type); };
  return load(handle->language_slot, LX_OBJECT_LANGUAGE) &&
         load(handle->date_language_slot, LX_OBJECT_LANGUAGE) &&
         load(handle->territory_slot, LX_OBJECT_TERRITORY) &&
         load(handle->iso_currency_slot, LX_OBJECT_TERRITORY) &&
         load(handle->charset_slot, LX_OBJECT_CHARSET) &&
         load_if_set(handle->sort_slot, LX_OBJECT_SORT) &&
         (handle->calendar_charset_slot == handle->default_charset_slot ||
          load_if_set(handle->calendar_charset_slot, LX_OBJECT_CHARSET)) &&
         load_if_set(handle->display_charset_slot, LX_OBJECT_CHARSET);
}
