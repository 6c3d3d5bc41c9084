// Changing one setting of a handle: by its text, by its number, or from a record of settings.
#include <tesselcore/calendar.h>
#include <tesselcore/locale.h>
#include <tesselcore/locale_settings.h>
#include <tesselcore/text_cursor.h>

#include <algorithm>

#include "base/ascii.h"
#include "locale/handle/setters.h"
#include "locale/handle/texts.h"
#include "locale/names/boot_lookup.h"

namespace tessel::locale {
namespace {

// Changes settings of a handle, one at a time or all those of a record. A value given as text is
// packed into a Change, and apply_change chooses the way by the kind of item: text, characters,
// keyword, or the name of an object to look up. An empty value is refused there unless the caller
// asks for a reset. A value given as a number goes directly to a keyword or a character set. For a
// record, lxhlod sets the objects first and then the texts, which are written in the handle's set.
constexpr size_t kLongestTranslatedValue = 99;

struct Change {
  ub4 item;
  // What is stored. Its data is null if the caller gave no value.
  ByteSpan value;
  // What names and keywords are read from: the same bytes, or their ASCII.
  std::string_view words;
  // The words are a locale text, from which name_of() takes the part that the item needs.
  bool from_locale_text;
  // Lets an empty value through, and lets an unknown name stand for whatever slot or number its
  // lookup gives.
  bool reset;
};

bool change_characters(lxhnd& handle, const CharacterSetting& setting, const Change& change,
                       lxglo& glo) {
  // An empty value gets this far only as a reset, since apply_change refuses it otherwise.
  if (change.value.empty()) return reset_setting(handle, setting, glo);
  const size_t width = unit_width(handle);
  const bool is_list_separator = setting.count == 1;
  // A separator must be exactly one unit. A pair needs two, and anything after them is ignored.
  // This counts on setting.count being 1 or 2.
  if (is_list_separator ? change.value.size() != width : change.value.size() < 2 * width)
    return false;

  const ByteSpan characters = change.value.first(setting.count * width);
  for (size_t i = 0; i < setting.count; ++i) {
    if (!takes_character(setting, i, characters.subspan(i * width, width), handle, glo))
      return false;
  }
  const auto same_as_first = [&](const uint8_t* other) {
    return same_bytes(characters.first(width), {other, width});
  };
  // A separator is compared with the first numeric and the first monetary character that the
  // handle has now, a pair only within itself. If the first numeric character is a comma, a comma
  // is refused as separator.
  if (is_list_separator) {
    if (same_as_first(handle.numeric_characters) || same_as_first(handle.monetary_characters)) {
      return false;
    }
  } else if (same_as_first(&characters[width])) {
    return false;
  }
  // Written after all tests have passed, so a refused value leaves the field as it was.
  copy_bytes(setting.field(handle).data(), characters);
  return true;
}

bool change_text(lxhnd& handle, const TextSetting& setting, const Change& change, lxglo& glo) {
  if (change.value.empty()) return reset_setting(handle, setting, glo);
  if (setting.kind == TextSetting::kCurrencySymbol &&
      begins_like_number(change.value, handle, glo)) {
    return false;
  }
  // By way of a copy, for the value may lie in the handle itself.
  uint8_t kept[sizeof handle.timestamp_tz_format];
  // One unit of the field is left free behind the text, and a longer value is cut, not refused.
  // `kept` has the size of the timestamp_tz_format field, so no text setting may have a larger
  // one.
  const size_t room = setting.field(handle).size() - unit_width(handle);
  const size_t copied = copy_characters({kept, room}, change.value, handle, glo);
  const size_t length = find_terminator({kept, copied}, terminator_width(handle));
  // clear_text must not run before the copy is made: a value that lies in this very field would be
  // gone before it was read.
  copy_bytes(clear_text(handle, setting).data(), {kept, length});
  finish_text(handle, setting, length);
  return true;
}

// Null is a value that the setting does not have.
bool choose_keyword(lxhnd& handle, const KeywordSetting& setting, const Keyword* keyword,
                    bool fall_back, lxglo& glo) {
  if (keyword == nullptr && !fall_back) {
    set_status(glo, setting.refusal);
    // An unknown storage order is only a warning.
    if (setting.item != LX_ITEM_STORAGE_ORDER) return false;
  }
  // The bits of the setting are cleared as a group, so that none of the former keyword stays
  // beside the new ones. Without a keyword the standard bits go in; for a refused storage order
  // that happens with the refusal still in the status.
  handle.options &= ~setting.mask;
  handle.options |= keyword == nullptr ? setting.standard_bits : keyword->bits;
  return true;
}

bool change_calendar(lxhnd& handle, ub2 calendar, lxglo& glo) {
  // With the formats locked the calendar changes alone; otherwise the date format is replaced
  // along with it.
  const bool keeps_format = has_flag(handle, LX_HANDLE_LOCK_FORMATS);
  // Asked before set_calendar, so that a handle that cannot take the new format does not get the
  // new calendar either.
  if (!keeps_format && !takes_texts(handle, glo)) return false;
  if (!set_calendar(handle, calendar, glo)) return false;
  if (keeps_format) return true;
  const TextSetting& format = kTextSettings[find_item(LX_ITEM_DATE_FORMAT).index];
  if (calendar == LX_CALENDAR_GREGORIAN) return reset_setting(handle, format, glo);
  // Calendars other than the Gregorian bring a date format of their own, which lies in the
  // calendar's set and has to be converted to the handle's.
  const size_t length = convert_bytes(clear_text(handle, format), charset_of(handle, glo),
                                      byte_span(lxetbn[calendar]->date_format),
                                      charset_in_slot(handle.calendar_charset_slot, glo), glo);
  finish_text(handle, format, length);
  return true;
}

std::string_view name_of(const Change& change) {
  ub4 part = change.item;
  // The date language is read from the language part of a locale text, and the ISO currency from
  // its territory part.
  if (part == LX_ITEM_DATE_LANGUAGE) part = LX_ITEM_LANGUAGE;
  if (part == LX_ITEM_ISO_CURRENCY) part = LX_ITEM_TERRITORY;
  // Sorts and calendars are not looked for in a locale text; their words are taken whole.
  if (!change.from_locale_text || part == LX_ITEM_SORT || part == LX_ITEM_CALENDAR) {
    return change.words;
  }
  size_t length = 0;
  const char* name = lxpname(change.words.data(), change.words.size(), part, &length);
  return {name, length};
}

bool change_name(lxhnd& handle, const Change& change, lxglo& glo) {
  // No value at all is refused even on a reset, while an empty one goes on to the lookup.
  if (change.value.data() == nullptr) return false;
  const std::string_view name = name_of(change);
  const lxlobl* list = object_list(glo);
  ub4 unknown = 0;
  // The lookups return a slot or number even when they report the name as unknown. It is used only
  // if the caller asked for a reset.
  const auto usable = [&] { return unknown == 0 || change.reset; };
  switch (change.item) {
    case LX_ITEM_LANGUAGE:
    case LX_ITEM_DATE_LANGUAGE: {
      const ub2 slot = lxplget(name.data(), name.size(), list, &unknown);
      if (change.item == LX_ITEM_LANGUAGE) return usable() && lxplset(slot, &handle, &glo);
      return usable() && set_date_language(handle, slot, glo);
    }
    case LX_ITEM_TERRITORY:
    case LX_ITEM_ISO_CURRENCY: {
      // The lookup depends on the handle's present language, so the same name can give another
      // slot after a change of language.
      const ub2 slot = lxptget(name.data(), name.size(), list, handle.default_territory_slot,
                               handle.language_slot, &unknown);
      if (change.item == LX_ITEM_TERRITORY) return usable() && lxptset(slot, &handle, &glo);
      return usable() && set_iso_currency(handle, slot, glo);
    }
    case LX_ITEM_CHARSET: {
      const ub2 slot =
          lxpcget(name.data(), name.size(), list, handle.default_charset_slot, &unknown);
      return usable() && lxpcset(slot, &handle, &glo);
    }
    case LX_ITEM_SORT: {
      ub4 options = 0;
      const ub2 slot =
          lxpsget(name.data(), name.size(), list, handle.default_sort_slot, &options, &unknown);
      // The parameters of an unknown UCA name mean nothing to the default sort.
      if (unknown != 0 && is_uca_name(name)) options = 0;
      return usable() && lxpsset(slot, options, &handle, &glo);
    }
    case LX_ITEM_CALENDAR: {
      const ub2 calendar = lxedget(name.data(), name.size(), &unknown);
      return usable() && change_calendar(handle, calendar, glo);
    }
    default: return false;
  }
}

bool apply_change(lxhnd& handle, const Change& change, lxglo& glo) {
  // Keeps an empty value from being taken for a reset by the functions below, which do not all
  // look at `reset` themselves.
  if (change.value.empty() && !change.reset) return false;
  const ItemEntry entry = find_item(change.item);
  switch (entry.source) {
    case ItemSource::kTextSetting:
      return takes_texts(handle, glo) &&
             change_text(handle, kTextSettings[entry.index], change, glo);
    case ItemSource::kCharacterSetting:
      return takes_texts(handle, glo) &&
             change_characters(handle, kCharacterSettings[entry.index], change, glo);
    case ItemSource::kKeywordSetting: {
      const KeywordSetting& setting = kKeywordSettings[entry.index];
      const Keyword* keyword = find_keyword(setting, change.words);
      // The fallback hangs on the value being empty, not on `reset`: an unknown keyword is refused
      // even on a reset, unlike an unknown name.
      return choose_keyword(handle, setting, keyword, change.value.empty(), glo);
    }
    default: return change_name(handle, change, glo);
  }
}

bool apply_whole(lxhnd& handle, const Change& change, lxglo& glo) {
  return change_whole(handle, glo,
                      [&](const lxhnd& /*before*/) { return apply_change(handle, change, glo); });
}

bool change_charset_by_id(lxhnd& handle, ub2 id, bool lenient, lxglo& glo) {
  // The id of a built-in set is its slot as well, so it needs neither the boot data nor lxpcset.
  if (is_built_in_charset(id)) {
    handle.charset_slot = id;
    return true;
  }
  const std::optional<ub2> slot = find_by_id(boot_of(glo), LX_OBJECT_CHARSET, id);
  // An id that is not found is refused, or leniently replaced by the handle's default set.
  return (slot || lenient) && lxpcset(slot.value_or(handle.default_charset_slot), &handle, &glo);
}

ub4 lock_of(ub4 item) {
  if (item == LX_ITEM_ALL) return LX_HANDLE_LOCK_ALL;
  // The date format's lock is that of the four later formats too; they have none of their own.
  if (item >= LX_ITEM_TIME_FORMAT) return 0;
  const ItemEntry entry = find_item(item);
  if (entry.source == ItemSource::kTextSetting) return kTextSettings[entry.index].lock;
  if (entry.source == ItemSource::kCharacterSetting) return kCharacterSettings[entry.index].lock;
  // Keyword settings have no lock. The 0 returned for them is an empty mask, with which lxhlck
  // changes nothing.
  return entry.source == ItemSource::kNameItem ? kNameItems[entry.index].lock : 0;
}

bool apply_objects(lxhnd& handle, const lxitm& settings, lxglo& glo) {
  if (settings.has_language && !lxplset(settings.language_slot, &handle, &glo)) return false;
  if (settings.has_territory && !lxptset(settings.territory_slot, &handle, &glo)) return false;
  // The date language and the ISO currency come after the language and the territory, so that the
  // record's own choice has the last word whatever the first two setters do to them.
  if (settings.has_date_language && !set_date_language(handle, settings.date_language_slot, glo)) {
    return false;
  }
  if (settings.has_iso_currency && !set_iso_currency(handle, settings.iso_currency_slot, glo)) {
    return false;
  }
  return !settings.has_sort || lxpsset(settings.sort_slot, settings.sort_options, &handle, &glo);
}

void apply_texts(lxhnd& handle, const lxitm& settings, lxglo& glo) {
  const auto apply_characters = [&](ub4 item, ub4 present, ByteSpan characters) {
    const CharacterSetting& setting = kCharacterSettings[find_item(item).index];
    if (present != 0) import_characters(handle, setting, characters, charset_of(handle, glo), glo);
  };
  const auto apply_text = [&](ub4 item, ub4 present, ByteSpan field, size_t length) {
    if (present == 0) return;
    const TextSetting& setting = kTextSettings[find_item(item).index];
    // The length in the record is held to the size of the field, so that no byte beyond it is
    // read.
    const ByteSpan text = field.first(std::min(length, field.size()));
    // Works from the inside out: the field is cleared, then filled, then finished with the length
    // copied. The text comes from the record and not from the handle, so it needs no copy in
    // between as in change_text.
    finish_text(handle, setting, copy_characters(clear_text(handle, setting), text, handle, glo));
  };
  apply_characters(LX_ITEM_NUMERIC_CHARACTERS, settings.has_numeric_characters,
                   settings.numeric_characters);
  apply_characters(LX_ITEM_MONETARY_CHARACTERS, settings.has_monetary_characters,
                   settings.monetary_characters);
  apply_characters(LX_ITEM_LIST_SEPARATOR, settings.has_list_separator, settings.list_separator);
  apply_text(LX_ITEM_CURRENCY, settings.has_currency, settings.currency, settings.currency_length);
  apply_text(LX_ITEM_DUAL_CURRENCY, settings.has_dual_currency, settings.dual_currency,
             settings.dual_currency_length);
  apply_text(LX_ITEM_DEBIT, settings.has_debit, settings.debit, settings.debit_length);
  apply_text(LX_ITEM_CREDIT, settings.has_credit, settings.credit, settings.credit_length);
}

Change plain_change(const void* value, size_t length, ub4 item, boolean from_locale_text,
                    boolean reset) {
  const std::string_view words = text_of(value, length);
  // `value` and `words` are views of the caller's bytes, which must stay in place until the change
  // is done.
  return {item, byte_span(words), words, from_locale_text != 0, reset != 0};
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

// Reads names and keywords from the bytes as they come; lxhlcmod first translates them where the
// handle's set calls for it.
boolean lxhlmod(lxhnd* handle, const void* value, size_t length, ub4 item, boolean from_locale_text,
                boolean reset, lxglo* glo) {
  return handle != nullptr &&
         apply_whole(*handle, plain_change(value, length, item, from_locale_text, reset), *glo);
}

boolean lxhlcmod(lxhnd* handle, const void* value, size_t length, ub4 item,
                 boolean from_locale_text, boolean reset, lxglo* glo) {
  if (handle == nullptr) return false;
  Change change = plain_change(value, length, item, from_locale_text, reset);
  // change.words may point into this array, so it has to last until apply_whole returns.
  char words[kLongestTranslatedValue];
  if (!change.value.empty() && !has_flag(*handle, LX_HANDLE_ASCII_BASED) &&
      unit_width(*handle) == 1) {
    // Just the words are translated. `value` keeps the bytes of the handle's set, for texts and
    // characters are stored in that set.
    change.words = to_ascii(words, change.value, *handle, *glo);
  }
  return apply_whole(*handle, change, *glo);
}

boolean lxhnmod(lxhnd* handle, ub2 value, ub4 item, boolean lenient, lxglo* glo) {
  if (handle == nullptr) return false;
  // Handled before find_item, because what follows accepts keyword settings alone and a character
  // set is chosen by its id.
  if (item == LX_ITEM_CHARSET) return change_charset_by_id(*handle, value, lenient != 0, *glo);
  const ItemEntry entry = find_item(item);
  if (entry.source != ItemSource::kKeywordSetting) return false;
  const KeywordSetting& setting = kKeywordSettings[entry.index];
  // Leniently, the storage order always takes its default.
  const bool ignored = lenient && item == LX_ITEM_STORAGE_ORDER;
  const Keyword* keyword = ignored ? nullptr : find_keyword(setting, ub4{value});
  // With `lenient`, a number that the setting does not have selects the standard bits; without it,
  // the number is refused.
  return choose_keyword(*handle, setting, keyword, lenient != 0, *glo);
}

boolean lxhlck(lxhnd* handle, ub4 item, boolean lock) {
  // An item that has no lock gives an empty mask, and the flags stay as they are. The answer is
  // the state asked for, not the former one.
  if (handle != nullptr) set_bits(handle->flags, lock_of(item), lock != 0);
  return lock;
}

boolean lxhlod(lxhnd* handle, const lxitm* settings, lxglo* glo) {
  set_status(*glo, LX_STATUS_OK);
  // No record means nothing to change, which counts as success.
  if (settings == nullptr) return true;
  if (!settings->valid) return fail(*glo, LX_STATUS_INVALID_ARGUMENT);
  const bool has_characters = settings->has_numeric_characters != 0 ||
                              settings->has_monetary_characters != 0 ||
                              settings->has_list_separator != 0;
  // Asked before the first setter runs, so that this refusal comes while the handle is still
  // unchanged.
  if (has_characters && !takes_texts(*handle, *glo)) return false;
  // The character set is needed by apply_texts, which passes it on for the characters.
  if (!apply_objects(*handle, *settings, *glo) || charset_of(*handle, *glo) == nullptr)
    return false;
  // Drops what the setters of the objects may have left, so that it is not taken for a result of
  // the texts.
  set_status(*glo, LX_STATUS_OK);
  apply_texts(*handle, *settings, *glo);
  // The date format is not replaced at this point as change_calendar does it; the record has just
  // the calendar's number.
  if (settings->has_calendar && !set_calendar(*handle, settings->calendar, *glo)) return false;
  if (settings->has_comparison) {
    const Keyword* keyword = find_keyword(kComparisonSetting, ub4{settings->comparison});
    handle->options &= ~kComparisonSetting.mask;
    handle->options |=
        keyword != nullptr ? keyword->bits : settings->comparison & kComparisonSetting.mask;
  }
  return true;
}
