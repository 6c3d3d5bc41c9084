/*
 * Builds twins of a locale handle in another character set, and converts the settings and texts
 * that pass between the two. copy_as_utf8() copies the chosen settings and then empties those that
 * the copy has cut, while rebuild_in_charset() composes a locale name and has a new handle made
 * from it. Both read the original's settings through item_in_set(), which relies on the same
 * convert_text() that callers use for their own texts.
 */
#include "text/utf16_adapter.h"

#include <tesselcore/calendar.h>
#include <tesselcore/convert.h>
#include <tesselcore/locale.h>

#include "base/byte_writer.h"
#include "locale/handle/item_table.h"
#include "locale/handle/setters.h"
#include "locale/handle/texts.h"
#include "locale/names/boot_lookup.h"
#include "text/item_text.h"
#include "text/reader.h"

namespace tessel::text {
namespace {

// The result lies in `converted`, so it lasts only as long as the caller's buffer; `own` serves
// just until the conversion is done. Nothing is returned when either set is not loaded.
std::optional<ByteSpan> item_in_set(const lxhnd& handle, ub4 item, const lxdcs* set,
                                    SettingText& converted, lxglo& glo) {
  uint8_t own[128];
  const ByteSpan text = item_text(handle, item, own, glo);
  const auto result = convert_text(locale::charset_of(handle, glo), text, set, converted, glo);
  if (!result) return std::nullopt;
  return ByteSpan(converted, result->length);
}

bool append_name(ByteWriter& locale_text, const lxhnd& handle, ub4 item, lxglo& glo) {
  SettingText buffer;
  const auto name = item_in_set(handle, item, locale::ascii_charset(glo), buffer, glo);
  return name && locale_text.append(*name);
}

// One unit of the field is kept back, so a text may fill all but that.
size_t room_of(const locale::TextSetting& setting, const lxhnd& handle) {
  return locale::read_field(setting.field, handle).size() - locale::unit_width(handle);
}

void drop_cut_settings(const lxhnd& handle, std::span<const locale::TextSetting> settings,
                       lxhnd& twin, lxglo& glo) {
  // A text is cut at a character, so one that leaves room for a surrogate pair is whole.
  constexpr size_t kLongestCharacter = 6;
  for (const locale::TextSetting& setting : settings) {
    const size_t length = twin.*setting.length;
    const bool may_be_cut = length + kLongestCharacter > room_of(setting, twin);
    SettingText buffer;
    // Only a text that ends near the limit is converted again and compared by length. With a room
    // of 40, a length of 34 is taken as whole (34 + 6 is not above 40), but 35 is checked.
    if (may_be_cut && setting_for_twin(handle, twin, setting.item, buffer, glo).size() != length) {
      locale::clear_text(twin, setting);
      // A currency symbol keeps its length, to differ from one that is empty.
      if (setting.kind != locale::TextSetting::kCurrencySymbol)
        locale::finish_text(twin, setting, 0);
    }
  }
}

constexpr std::span kCharacters(locale::kCharacterSettings);
constexpr std::span kTexts(locale::kTextSettings);
// The table below picks settings by position, so a new order in the locale tables must stop the
// build here.
static_assert(kCharacters[0].item == LX_ITEM_NUMERIC_CHARACTERS);
static_assert(kTexts[0].item == LX_ITEM_CURRENCY && kTexts[1].item == LX_ITEM_DUAL_CURRENCY);

// By TwinUse.
constexpr locale::HeldSettings kSettingsFor[] = {
    {}, {kCharacters.first(1), kTexts.first(0)}, {kCharacters.first(1), kTexts.first(2)}};

}  // namespace

// `use` is the index into kSettingsFor, so the enumerators and the rows must keep the same order.
lxhnd* copy_as_utf8(const lxhnd& handle, lxhnd& storage, lxglo& glo, TwinUse use) {
  const locale::HeldSettings& settings = kSettingsFor[static_cast<size_t>(use)];
  const ub2 slot = locale::find_charset(LX_CHARSET_UTF8, glo);
  if (slot == 0 || !locale::copy_in_charset(handle, slot, settings, storage, glo)) return nullptr;
  // This must follow the copy, since it compares the lengths that the copy has stored in the twin.
  drop_cut_settings(handle, settings.texts, storage, glo);
  return &storage;
}

lxhnd* rebuild_in_charset(const lxhnd& handle, ub4 language, std::string_view charset,
                          lxhnd& storage, lxglo& glo) {
  if (locale::has_built_in_charset(handle)) return nullptr;  // its names cannot be read
  char buffer[128];
  ByteWriter name(buffer, sizeof buffer);
  // Composes language_territory.charset, such as a name that ends in ".utf8". The chain stops at
  // the first part that cannot be read or does not fit in the buffer.
  const bool named = append_name(name, handle, language, glo) && name.put('_') &&
                     append_name(name, handle, LX_ITEM_TERRITORY, glo) && name.put('.') &&
                     name.append(charset);
  // The calendar number is checked before it indexes the table of names.
  if (!named || handle.calendar >= LX_CALENDAR_COUNT) return nullptr;
  const std::string_view calendar = lxetbn[handle.calendar]->name;
  // Strictly: in another set than the one asked for, the twin would garble the caller's text.
  if (lxhLaToId(buffer, name.size(), &storage, LX_LOCALE_STRICT, &glo) == nullptr) return nullptr;
  // Without a calendar name, the twin keeps the calendar that its locale name gave it.
  if (calendar.empty()) return &storage;
  return lxhlmod(&storage, calendar.data(), calendar.size(), LX_ITEM_CALENDAR, 0, 0, &glo)
             ? &storage
             : nullptr;
}

ByteSpan setting_for_twin(const lxhnd& handle, const lxhnd& twin, ub4 item, SettingText& buffer,
                          lxglo& glo) {
  // With the same slot on both sides the bytes already suit the twin, so no conversion is needed.
  if (handle.charset_slot == twin.charset_slot) return item_text(handle, item, buffer, glo);
  return item_in_set(handle, item, locale::charset_of(twin, glo), buffer, glo).value_or(ByteSpan{});
}

bool copy_text_setting(const lxhnd& handle, lxhnd& twin, ub4 item, lxglo& glo) {
  SettingText buffer;
  const ByteSpan text = setting_for_twin(handle, twin, item, buffer, glo);
  // The size is tested first, so a text that is too long never reaches the call that changes the
  // twin. `item` must be one of kTextSettings, whose index finds the field.
  return text.size() <= room_of(locale::kTextSettings[locale::find_item(item).index], twin) &&
         lxhlmod(&twin, text.data(), text.size(), item, 0, 1, &glo);
}

Converted units_to_utf8(std::span<const lxuchar> units, MutableByteSpan target) {
  size_t left;
  const size_t length = lxgucs2utf(target.data(), target.size(), units.data(), units.size(), &left);
  return {length, left == 0};
}

Converted utf8_to_units(ByteSpan utf8, std::span<lxuchar> target) {
  size_t left;
  const size_t length = lxgutf2ucs(target.data(), target.size(), utf8.data(), utf8.size(), &left);
  return {length, left == 0};
}

std::optional<Converted> convert_text(const lxdcs* source_set, ByteSpan source,
                                      const lxdcs* target_set, MutableByteSpan target, lxglo& glo) {
  if (source_set == nullptr || target_set == nullptr) return std::nullopt;
  // An empty target is answered without a conversion: five source bytes give length 0 and
  // incomplete, no source bytes give length 0 and complete. The area's status is then not touched.
  if (target.empty()) return Converted{0, source.empty()};
  const size_t length = locale::convert_bytes(target, target_set, source, source_set, glo);
  // Only a lack of room makes the result incomplete; any other status stays in the area for the
  // caller to read.
  return Converted{length, locale::status(glo) != LX_STATUS_OUTPUT_TOO_SMALL};
}

std::optional<Converted> convert_text(const lxhnd& source_handle, ByteSpan source,
                                      const lxhnd& target_handle, MutableByteSpan target,
                                      lxglo& glo) {
  return convert_text(locale::charset_of(source_handle, glo), source,
                      locale::charset_of(target_handle, glo), target, glo);
}

}  // namespace tessel::text
