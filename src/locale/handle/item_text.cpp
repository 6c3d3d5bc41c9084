// lxhlinfo and lxlinfo: an item's text into a buffer, or into a cursor.
#include "locale/handle/item_text.h"

#include <tesselcore/locale.h>
#include <tesselcore/text_cursor.h>
#include <tesselcore/text_string.h>

#include <algorithm>

#include "base/character_code.h"
#include "locale/format/charset.h"
#include "locale/handle/calendar_formats.h"
#include "locale/handle/item_table.h"
#include "locale/handle/setters.h"
#include "locale/handle/texts.h"
#include "locale/names/boot_lookup.h"
#include "locale/shortfall.h"

namespace tessel::locale {
namespace {

// Holds any item in any character set.
constexpr size_t kLongestItem = 500;

// Units from an object, or else bytes in the set of `charset_slot`.
struct ItemText {
  // When this is empty, convert_item uses the bytes and their character set instead.
  UnitSpan units;
  ByteSpan bytes;
  ub2 charset_slot = 0;
};

// A language that cannot be found reads like an empty text.
UnitSpan language_text(ub2 slot, size_t index, lxglo& glo) {
  const void* language = object_in_slot(slot, LX_OBJECT_LANGUAGE, glo);
  return language == nullptr ? UnitSpan() : LanguageView(language).text(index);
}

// The slot is a parameter because the ISO currency can come from another territory than the
// handle's other texts.
UnitSpan territory_text(ub2 slot, size_t index, lxglo& glo) {
  const void* territory = object_in_slot(slot, LX_OBJECT_TERRITORY, glo);
  return territory == nullptr ? UnitSpan() : TerritoryView(territory).text(index);
}

// Takes the first choice whose number has all its bits set in the options. A number of 0 fits any
// options, so it has to come after the others. With both comparison bits set the answer is
// LINGUISTIC, with only the ANSI bit ANSI, and with neither BINARY.
std::string_view chosen_keyword(const KeywordSetting& setting, ub4 options) {
  for (const Keyword& keyword : setting.keywords) {
    if ((options & keyword.number) == keyword.number) return keyword.text;
  }
  return {};
}

// Each character takes one terminator width in the field. With a width of 2, a pair fills four
// bytes: the first character is bytes 0 and 1, the second bytes 2 and 3.
ByteSpan characters_of(const lxhnd& handle, ItemEntry entry) {
  const CharacterSetting& setting = kCharacterSettings[entry.index];
  const size_t width = terminator_width(handle);
  const ByteSpan all = read_field(setting.field, handle).first(setting.count * width);
  if (entry.source == ItemSource::kCharacterSetting) return all;
  return entry.source == ItemSource::kFirstCharacter ? all.first(width) : all.last(width);
}

// Finds the text without converting it. The result owns nothing, so it must be used while the
// handle and the objects behind it last. Bytes held by the handle are in its own character set,
// while names and keywords are in the boot names' set. The wrong slot here would make convert_item
// misread them.
ItemText item_text(const lxhnd& handle, ub4 item, ItemEntry entry, lxglo& glo) {
  const auto own = [&](ByteSpan bytes) { return ItemText{{}, bytes, handle.charset_slot}; };
  const auto name = [&](std::string_view text) {
    return ItemText{{}, byte_span(text), handle.boot_name_charset_slot};
  };
  switch (entry.source) {
    case ItemSource::kLanguageText: return {language_text(handle.language_slot, entry.index, glo)};
    case ItemSource::kDateLanguageText:
      return {language_text(handle.date_language_slot, entry.index, glo)};
    case ItemSource::kTerritoryText:
      return {territory_text(handle.territory_slot, entry.index, glo)};
    case ItemSource::kTerritoryCharacter: {
      const UnitSpan text = territory_text(handle.territory_slot, entry.index, glo);
      // Taking one unit of an empty span is undefined, hence the test.
      return {text.empty() ? text : text.first(1)};
    }
    case ItemSource::kIsoCurrencyText:
      return {territory_text(handle.iso_currency_slot, entry.index, glo)};
    case ItemSource::kTextSetting: {
      const TextSetting& setting = kTextSettings[entry.index];
      return own(read_field(setting.field, handle).first(handle.*setting.length));
    }
    case ItemSource::kCharacterSetting:
    case ItemSource::kFirstCharacter:
    case ItemSource::kSecondCharacter: return own(characters_of(handle, entry));
    case ItemSource::kNameItem:
      if (item == LX_ITEM_SORT) return name(sort_name(boot_of(glo), handle.sort_slot));
      return name(name_in_slot(boot_of(glo), handle.*kNameItems[entry.index].slot));
    case ItemSource::kKeywordSetting:
      // The storage order has no text here, though lxhninfo gives its number.
      if (item == LX_ITEM_STORAGE_ORDER) return {};
      return name(chosen_keyword(kKeywordSettings[entry.index], handle.options));
    case ItemSource::kCalendarName: return name(calendar_name(handle.calendar));
    case ItemSource::kDisplayLanguage: return name(handle.display_language);
    case ItemSource::kDisplayDirection:
      return name(has_flag(handle, LX_HANDLE_RIGHT_TO_LEFT) ? "RTL" : "LTR");
    default: return {};
  }
}

// Whether the handle itself holds the text, and not an object.
bool is_held(ItemSource source) {
  // lxlinfo asks this because only these texts depend on takes_texts before they go to a cursor.
  return source == ItemSource::kTextSetting || source == ItemSource::kCharacterSetting ||
         source == ItemSource::kFirstCharacter || source == ItemSource::kSecondCharacter;
}

// Returns the length in bytes. Only the short and long date formats of an object pass through
// convert_format, each with its own form of the era. Other units are converted as they stand.
size_t convert_item(MutableByteSpan out, ub4 item, const ItemText& text, const lxhnd& handle,
                    lxglo& glo) {
  if (text.units.empty()) return import_text(out, text.bytes, text.charset_slot, handle, glo);
  if (item == LX_ITEM_SHORT_DATE_FORMAT)
    return convert_format(out, text.units, EraForm::kAbbreviated, handle, glo);
  if (item == LX_ITEM_LONG_DATE_FORMAT)
    return convert_format(out, text.units, EraForm::kFull, handle, glo);
  return convert_units(out, charset_of(handle, glo), text.units, glo);
}

// The blank, the underscore or the percent sign, with its width.
std::pair<ub4, size_t> charset_character(const lxhnd& handle, ub4 item, lxglo& glo) {
  // Without a character set the width is 0, which write_charset_character takes as nothing to
  // write.
  const lxdcs* charset = charset_of(handle, glo);
  if (charset == nullptr) return {0, 0};
  // The literal and the array of codes below share one order, blank, underscore, percent sign, so
  // LX_ITEM_BLANK + 1 picks the underscore in both. The three items must stay consecutive.
  if (CharsetView(charset).has(kCharsetEscapeSwitched)) return {" _%"[item - LX_ITEM_BLANK], 1};
  const ub4 codes[] = {charset->lxdcspad, charset->lxdcsuns, charset->lxdcsper};
  const ub4 code = codes[item - LX_ITEM_BLANK];
  return {code, code_width(code, has_16bit_units(handle))};
}

// A suffix is written whole or not at all.
size_t write_sort_suffix(MutableByteSpan out, const lxhnd& handle, lxglo& glo) {
  // The suffix of a UCA sort is a view into this buffer, so the buffer has to live until the
  // conversion is done.
  char parameters[LX_UCA_SUFFIX_SIZE];
  const std::string_view suffix = is_uca_name(sort_name(boot_of(glo), handle.sort_slot))
                                      ? parameter_suffix(parameters, handle.options)
                                      : insensitivity_suffix(handle.options);
  if (suffix.empty()) return 0;
  // Leaves four bytes for each character of the longest suffix. Converting here first gives the
  // full length before `out` is touched, which is what allows the choice of all or nothing.
  uint8_t converted[4 * LX_UCA_SUFFIX_SIZE];
  const size_t length =
      import_text(converted, byte_span(suffix), handle.boot_name_charset_slot, handle, glo);
  if (length > out.size()) return fail<size_t>(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  copy_bytes(out.data(), {converted, length});
  return length;
}

size_t write_item(MutableByteSpan out, const lxhnd& handle, ub4 item, lxglo& glo) {
  const ItemEntry entry = find_item(item);
  if (entry.source == ItemSource::kCharsetCharacter) {
    const auto [code, width] = charset_character(handle, item, glo);
    return width <= out.size() ? store_code(out.data(), code, width) : 0;
  }
  const size_t length = convert_item(out, item, item_text(handle, item, entry, glo), handle, glo);
  // Only a sort gets a suffix, and only if its name left the status OK. The suffix goes directly
  // behind the name, into the room that is left.
  if (item != LX_ITEM_SORT || status(glo) != LX_STATUS_OK) return length;
  return length + write_sort_suffix(out.subspan(length), handle, glo);
}

void write_charset_character(lxmcur& out, size_t limit, ub4 item, lxglo& glo) {
  const auto [code, width] = charset_character(*out.handle, item, glo);
  // A shift is needed when the cursor's state does not suit the character: shifted before a single
  // byte, or unshifted before a wider one. A two-byte character on an unshifted cursor thus needs
  // a limit of 3.
  const bool shifts = out.shift_sensitive != 0 && (out.shifted != 0) != (width > 1);
  const bool fits = width + (shifts ? 1 : 0) <= limit;
  if (!fits) set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  // The cursor is told not to check for room, so the test above is the only guard for the limit.
  // Nothing is written for a character that does not fit or has no width.
  const size_t written =
      !fits || width == 0 ? 0 : lxoWriWChar(&out, code, LX_TEXT_NO_ROOM_CHECK, &glo);
  results(glo).lxlocbrd = written;
  results(glo).lxlocbwr = written;
}

// Converts the whole text first, to learn its full length, and only then applies the limit.
void write_to_cursor(lxmcur& out, size_t limit, ub4 item, const ItemText& text, lxglo& glo) {
  uint8_t converted[kLongestItem];
  const size_t length = convert_item(converted, item, text, *out.handle, glo);
  // The cursor would cut between the halves of a pair, or inside an escape sequence.
  const size_t fitting = length > limit && out.shift_sensitive == 0
                             ? convert_item({converted, limit}, item, text, *out.handle, glo)
                             : length;
  const size_t written = lxoCpToOp(&out, limit, converted, fitting, LX_TEXT_RAW, &glo);
  // Compares with the full length and not with `fitting`, so a text that the second conversion
  // shortened is reported too.
  if (results(glo).lxlocbrd < length) set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  results(glo).lxlocbwr = written;
}

}  // namespace

// The item must be one whose source is kDateLanguageText. The source is not checked, and any other
// item's index would pick an unrelated text of the language.
UnitSpan date_word(const lxhnd& handle, ub4 item, lxglo& glo) {
  return language_text(handle.date_language_slot, find_item(item).index, glo);
}

// `month` is an offset into the group, so 0 gives its first entry. These names have no run in the
// item table, which is why the index is formed here.
UnitSpan other_month_abbreviation(const lxhnd& handle, size_t month, lxglo& glo) {
  return language_text(handle.date_language_slot, kOtherShortMonthNameItems + month, glo);
}

UnitSpan territory_text(const lxhnd& handle, size_t index, lxglo& glo) {
  return territory_text(handle.territory_slot, index, glo);
}

// True only if there is room for one terminator width of text and a terminator. Otherwise the
// buffer is zeroed so that it reads as empty: one byte for a null handle, at most two for the
// built-in character set, and all of it when it is too small. At width 2, a buffer of 3 bytes is
// below the needed 4 and gets three zeros. An empty buffer or a null handle leaves the status
// alone.
bool can_take_text(MutableByteSpan out, const lxhnd* handle, lxglo& glo) {
  if (out.empty()) return false;
  size_t zeros = out.size();
  if (handle == nullptr) {
    zeros = 1;
  } else if (has_built_in_charset(*handle)) {
    zeros = std::min<size_t>(out.size(), 2);
    set_status(glo, LX_STATUS_NOT_FOR_UTF16);
  } else if (out.size() >= 2 * terminator_width(*handle)) {
    return true;
  } else {
    set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  }
  std::ranges::fill(out.first(zeros), 0);
  return false;
}

// Accent insensitivity is tested first, so options with both bits give "_AI" alone.
std::string_view insensitivity_suffix(ub4 options) {
  if ((options & LX_OPTION_ACCENT_INSENSITIVE) != 0) return "_AI";
  return (options & LX_OPTION_CASE_INSENSITIVE) != 0 ? "_CI" : "";
}

// The returned view lies in `out`, which the caller must keep for as long as the view is used.
std::string_view parameter_suffix(std::span<char> out, ub4 options) {
  ub4 ignored = 0;
  return {out.data(), lxucaToParameterString(out.data(), out.size(), options, 0, true, &ignored)};
}

}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

ub1* lxhlinfo(const lxhnd* handle, ub4 item, void* out, size_t size, lxglo* glo) {
  const MutableByteSpan buffer = mutable_byte_span(out, size);
  set_status(*glo, LX_STATUS_OK);
  if (can_take_text(buffer, handle, *glo)) {
    const size_t terminator = terminator_width(*handle);
    // can_take_text has made sure of at least two terminator widths, so the subtraction cannot
    // wrap. Holding back one width leaves room for the terminator after the longest text.
    const size_t length = write_item(buffer.first(size - terminator), *handle, item, *glo);
    // Clears the first and the last byte of the terminator. At width 1 they are the same byte, and
    // at width 2 a text of 6 bytes is closed by bytes 6 and 7.
    buffer[length] = buffer[length + terminator - 1] = 0;
  }
  return buffer.data();
}

void lxlinfo(lxmcur* out, size_t limit, ub4 item, lxglo* glo) {
  set_status(*glo, LX_STATUS_OK);
  // Nothing is written in these cases and the status stays OK.
  if (limit == 0 || out->handle == nullptr) return;
  const ItemEntry entry = find_item(item);
  // Keyword settings and LX_ITEM_LANGUAGE are refused here although lxhlinfo accepts them.
  // LX_ITEM_LANGUAGE_NAME reads the same slot and does work with a cursor.
  if (entry.source == ItemSource::kNone || entry.source == ItemSource::kKeywordSetting ||
      item == LX_ITEM_LANGUAGE) {
    set_status(*glo, LX_STATUS_UNKNOWN_ITEM);
  } else if (entry.source == ItemSource::kCharsetCharacter) {
    write_charset_character(*out, limit, item, *glo);
  } else if (!is_held(entry.source) || takes_texts(*out->handle, *glo)) {
    // Set up before the text is looked up and asked after it is written, so that it spans both
    // steps.
    const ShortfallWatch watch(*glo);
    write_to_cursor(*out, limit, item, item_text(*out->handle, item, entry, *glo), *glo);
    watch.report();
  }
}
