/*
 * Builds a territory's object: separators, grouping and week start from CLDR, formats from the
 * catalogue, currency from both, and time zones from zone.tab. build_territory passes one
 * UnitItems through the add_ functions, each of which sets its own items. It then joins these into
 * the variable part, which follows the fixed record in the image. The compiled-in edition leaves
 * out the dual currency, the long and short formats, the languages and the time zones. Input that
 * does not fit its place fails, except a long currency symbol, which is replaced.
 */
#include "locale/format/territory.h"

#include "locales/cldr.h"
#include "locales/format_models.h"
#include "locales/locales.h"
#include "support/files.h"
#include "support/sources.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

using locale::TerritoryObject;

constexpr size_t kCurrencyRoom = 10;  // bytes in a handle

// Ties an item to the member of Formats that supplies its text. Where builtin is false, the
// compiled-in edition leaves the item unset.
struct FormatItem {
  locale::TerritoryItem item;
  std::u16string Formats::*text;
  size_t room;  // bytes, with a terminator, in a handle or in the buffer of whoever expands it
  bool builtin;
};

// Several items share one text. The catalogue has a single time format, so the long time takes the
// short one too.
constexpr FormatItem kFormatItems[] = {
    {locale::kDateFormatItem, &Formats::date, 60, true},
    {locale::kPlainTimeFormatItem, &Formats::plain_time, 48, true},
    {locale::kTimeFormatItem, &Formats::time, 48, true},
    {locale::kTimestampFormatItem, &Formats::timestamp, 80, true},
    {locale::kTimeZoneFormatItem, &Formats::time_with_zone, 68, true},
    {locale::kTimestampZoneFormatItem, &Formats::timestamp_with_zone, 100, true},
    {locale::kDateTimePatternItem, &Formats::date_time_pattern, 100, true},
    {locale::kDatePatternItem, &Formats::date_pattern, 100, true},
    {locale::kTimePatternItem, &Formats::time_pattern, 100, true},
    {locale::kLongDateFormatItem, &Formats::long_date, 100, false},
    {locale::kShortDateFormatItem, &Formats::short_date, 100, false},
    {locale::kShortTimeFormatItem, &Formats::short_time, 100, false},
    {locale::kOtherLongDateFormatItem, &Formats::long_date, 100, false},
    {locale::kOtherShortDateFormatItem, &Formats::short_date, 100, false},
    {locale::kOtherLongTimeFormatItem, &Formats::short_time, 100, false},
    {locale::kOtherShortTimeFormatItem, &Formats::short_time, 100, false},
};

void add_formats(const Formats& formats, Edition edition, UnitItems& items) {
  for (const FormatItem& format : kFormatItems) {
    const std::u16string& text = formats.*format.text;
    // The length is that in the widest character set, plus two bytes for a terminator: with a room
    // of 60, a text of 58 bytes passes and one of 59 fails. This is tested before the edition is
    // looked at, so an overlong format fails in both.
    if (widest_encoding(text) + sizeof(char16_t) > format.room) {
      fail("the format " + to_utf8(text) + " is too long");
    }
    if (format.builtin || !edition.is_builtin()) items.set_text(format.item, text);
  }
}

// A handle has one byte for it in most character sets.
std::u16string separator(const CldrLocale& cldr, UNumberFormatSymbol symbol) {
  std::u16string text = cldr.number_symbol(symbol);
  // A blank passes, which is what CldrLocale makes of the special blanks that many locales group
  // with.
  if (text.size() != 1 || text[0] >= 0x80) fail("the separator " + to_utf8(text) + " is not ASCII");
  return text;
}

// Writes the size of the group next to the decimal character and, if the others differ, theirs
// after a semicolon: "3" for 1,234,567 but "3;2" for the Indian 12,34,567. A second size of zero
// or less means that there is none.
std::u16string grouping(const CldrLocale& cldr) {
  const int first = cldr.number_attribute(UNUM_GROUPING_SIZE);
  const int further = cldr.number_attribute(UNUM_SECONDARY_GROUPING_SIZE);
  const bool uniform = further <= 0 || further == first;
  return to_utf16(std::to_string(first) + (uniform ? "" : ";" + std::to_string(further)));
}

void add_numbers(const CldrLocale& cldr, UnitItems& items) {
  const std::u16string decimal = separator(cldr, UNUM_DECIMAL_SEPARATOR_SYMBOL);
  items.set_text(locale::kDecimalCharacterItem, decimal);
  items.set_text(locale::kGroupSeparatorItem, separator(cldr, UNUM_GROUPING_SEPARATOR_SYMBOL));
  items.set_text(locale::kGroupingItem, grouping(cldr));
  items.set_text(locale::kMonetaryDecimalItem, separator(cldr, UNUM_MONETARY_SEPARATOR_SYMBOL));
  items.set_text(locale::kMonetaryGroupSeparatorItem,
                 separator(cldr, UNUM_MONETARY_GROUPING_SEPARATOR_SYMBOL));
  items.set_text(locale::kMonetaryGroupingItem, grouping(cldr));
  // A list of numbers stays readable only if its separator is not the decimal character, as in
  // "1,5;2,5".
  items.set_text(locale::kListSeparatorItem, decimal == u"," ? u";" : u",");
  items.set_text(locale::kDebitItem, u"-");
  items.set_text(locale::kCreditItem, u"+");
}

void add_currency(const CldrLocale& cldr, const TerritoryEntry& entry, Edition edition,
                  UnitItems& items) {
  const std::string& iso_code = entry.currency;
  if (iso_code.size() != 3) fail("a currency code has three letters");
  std::u16string symbol = to_utf16(entry.currency_symbol);
  // The catalogue's symbol goes before that of CLDR. Whichever is taken, if it could need more
  // than kCurrencyRoom bytes, the three-letter code replaces it.
  if (symbol.empty()) symbol = cldr.currency_symbol(iso_code);
  if (widest_encoding(symbol) > kCurrencyRoom) symbol = to_utf16(iso_code);
  items.set_text(locale::kIsoCurrencyItem, to_utf16(iso_code));
  items.set_text(locale::kIsoCurrencySeparatorItem, u" ");
  items.set_text(locale::kLocalCurrencyItem, symbol);
  if (!edition.is_builtin()) items.set_text(locale::kDualCurrencyItem, symbol);
}

// The item holds the number of zones, then the length of each name in bytes, then the names with
// nothing between them. With "Asia/Tokyo" alone that is 1, 20 and the ten units of the name. A
// country without zones gets a count of 0.
void add_time_zones(const std::string& country, UnitItems& items) {
  // Read once and kept, as all territories search the same table.
  static const std::string table = read_file(std::string(kZoneFolder) + "zone.tab");
  std::u16string lengths;
  std::u16string names;
  for (const std::string_view line : split(table, '\n')) {
    // The tab makes the code match as a whole first column. The zone's name is in the third.
    if (!line.starts_with(country + '\t')) continue;
    const std::u16string name = to_utf16(split(line, '\t').at(2));
    lengths += static_cast<char16_t>(name.size() * sizeof(char16_t));
    names += name;
  }
  items.set_text(locale::kTimeZonesItem, static_cast<char16_t>(lengths.size()) + lengths + names);
}

// Numbers the variants that share this id from 1, in catalogue order. The second of three gets
// number 2 and last_number 3. An entry that is not itself a variant gets only last_number.
void number_variant(const Catalogue& catalogue, const TerritoryEntry& entry, Object& object) {
  constexpr unsigned kMostVariants = 15;  // one hexadecimal digit
  for (const TerritoryEntry& variant : catalogue.territory_variants) {
    if (variant.id != entry.id) continue;
    if (++object.variant.last_number > kMostVariants) fail("it has too many variants");
    // Compared by address, so the entry must be the catalogue's own element and not a copy. The
    // loop goes on after the match, as last_number must count the later variants too.
    if (&variant != &entry) continue;
    object.variant.number = object.variant.last_number;
    object.variant.language_id =
        fit<uint8_t>(find_entry(catalogue.languages, entry.variant_for).id, "a variant's language");
  }
}

}  // namespace

Object build_territory(const Catalogue& catalogue, const TerritoryEntry& entry, Edition edition) {
  const CldrLocale cldr(entry.cldr_locale);
  TerritoryObject fixed{.id = entry.id,
                        .info_88 = 1,
                        .first_day_of_week = fit<uint16_t>(cldr.first_day_of_week(), "a weekday"),
                        .info_98_to_101 = {0, 0, 5, 1},
                        .info_86 = 2,
                        .info_87 = 2};

  UnitItems items(locale::kTerritoryItems);
  items.set_text(locale::kTerritoryAbbreviationItem, to_utf16(entry.iso_code()));
  add_numbers(cldr, items);
  add_currency(cldr, entry, edition, items);
  add_formats(formats_of(entry), edition, items);
  if (!edition.is_builtin()) {
    items.set_ids(locale::kCommonLanguagesItem, ids_of(catalogue.languages, entry.languages));
    add_time_zones(entry.iso_code(), items);
  }

  // All items must be set by now. The header comes after this step because it is made from the
  // joined part.
  const Image variable =
      join_items(fixed, fixed.offsets, items.finish(edition), entry.name, edition.size_unit());
  fixed.header =
      make_header(LX_OBJECT_TERRITORY, sizeof fixed, variable,
                  edition.is_builtin() ? cldr_version() : cldr_version() + ", " + tzdata_version());
  Object object{LX_OBJECT_TERRITORY, entry.id, entry.name};
  number_variant(catalogue, entry, object);
  object.image.add_record(fixed, &TerritoryObject::header, &TerritoryObject::info_102);
  // Everything from the id to the end of the record is marked as 16-bit numbers, so a field of
  // another width must not be added there. The offset is one within the record and holds for the
  // image because the record comes first.
  constexpr size_t kHalfWords = offsetof(TerritoryObject, id);
  object.image.mark_numbers(kHalfWords, sizeof fixed - kHalfWords, sizeof(uint16_t));
  object.image.add_image(variable);
  return object;
}

}  // namespace tessel::datagen
