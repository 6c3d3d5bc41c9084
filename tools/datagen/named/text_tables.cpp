// TIMEZONES, CURRENCIES and CHAR_ENTITIES.
#include <libxml/HTMLparser.h>
#include <unicode/ucurr.h>
#include <unicode/uenum.h>

#include <algorithm>
#include <set>

#include "base/byte_order.h"
#include "base/integers.h"
#include "base/scope_guard.h"
#include "named/named.h"
#include "support/files.h"
#include "support/icu.h"
#include "support/sources.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

struct KeyedText {
  std::string key;
  std::u16string text;
};

// Sorted by the keys as `dialect` spells them.
Image text_keyed_table(std::vector<KeyedText> records, size_t key_size, const Dialect& dialect) {
  std::sort(records.begin(), records.end(), [&](const KeyedText& a, const KeyedText& b) {
    return dialect.spell(a.key) < dialect.spell(b.key);
  });
  size_t value_size = 0;
  for (const KeyedText& record : records) {
    // The longest text sets the width of all values, in bytes with a final zero unit: Euro needs
    // (4 + 1) * 2 = 10, rounded up to 12. The head keeps this width in 8 bits, so no text may
    // exceed 125 units.
    value_size = std::max(value_size, round_up((record.text.size() + 1) * sizeof(char16_t), 4));
  }
  Image table;
  add_table_head(table, records.size(), key_size, value_size);
  for (const KeyedText& record : records) {
    table.add_name(record.key, key_size);
    // The zeros end the text and pad it to the common width; the units go in big-endian, whatever
    // the host.
    std::string value(value_size, '\0');
    for (size_t i = 0; i < record.text.size(); ++i)
      store_big<uint16_t>(&value[2 * i], record.text[i]);
    table.add_bytes(value.data(), value.size());
  }
  return table;
}

// Joins the territories' own currencies, deprecated or not, with those that ICU lists as common
// and not deprecated. The set drops duplicates and sorts the codes.
std::set<std::string> currency_codes(const Catalogue& catalogue) {
  std::set<std::string> codes;
  for (const TerritoryEntry& territory : catalogue.territories) codes.insert(territory.currency);
  UEnumeration* current = icu_call(ucurr_openISOCurrencies, UCURR_COMMON | UCURR_NON_DEPRECATED);
  // Closes the list on every way out. The set copies each code, since ICU may reuse the text at
  // the next uenum_next().
  ScopeGuard close_list([&] { uenum_close(current); });
  while (const char* code = icu_call(uenum_next, current, nullptr)) codes.insert(code);
  return codes;
}

}  // namespace

NamedContent time_zone_names(const NamedRequest& /*request*/) {
  const std::string source = read_file(std::string(kZoneFolder) + "tzdata.zi");
  // The names are views into `source`, which must live until the table is written. The set sorts
  // them and drops repeats.
  std::set<std::string_view> names;
  for (const std::string_view line : split(source, '\n')) {
    if (line.starts_with("Z ")) names.insert(split(line, ' ').at(1));  // a zone
    if (line.starts_with("L ")) names.insert(split(line, ' ').at(2));  // another name for one
  }
  names.erase("Factory");  // a placeholder

  size_t name_size = 0;
  for (const std::string_view name : names) {
    name_size = std::max(name_size, round_up(name.size() + 1, 4));
  }
  NamedContent content{.sources = tzdata_version()};
  Image& table = content.items[locale::kMainTable];
  // A value size of 0 makes this a list of keys alone.
  add_table_head(table, names.size(), name_size, 0);
  for (const std::string_view name : names) table.add_name(name, name_size);
  return content;
}

// The English name of each currency, by its ISO 4217 code.
NamedContent currency_names(const NamedRequest& request) {
  std::vector<KeyedText> names;
  for (const std::string& code : currency_codes(request.catalogue)) {
    const std::u16string key = to_utf16(code);
    int32_t length = 0;
    const UChar* name =
        icu_call(ucurr_getName, key.c_str(), "en", UCURR_LONG_NAME, nullptr, &length);
    names.push_back({code, {name, static_cast<size_t>(length)}});
  }
  NamedContent content{.sources = cldr_version()};
  // Unlike the entities, the currencies ignore the request's dialect and are sorted by the default
  // one.
  content.items[locale::kMainTable] = text_keyed_table(names, locale::kCurrencyKeySize, {});
  return content;
}

// Those of HTML 4, among which are the five of XML.
NamedContent character_entities(const NamedRequest& request) {
  std::vector<KeyedText> entities;
  // Runs through every unit but 0: after 0xFFFF the increment wraps to 0 and ends the loop.
  for (char16_t unit = 1; unit != 0; ++unit) {
    const htmlEntityDesc* entity = htmlEntityValueLookup(unit);
    if (entity != nullptr) entities.push_back({entity->name, {unit}});
  }
  NamedContent content{.sources = "HTML 4.01, from libxml2 " LIBXML_DOTTED_VERSION};
  content.items[locale::kMainTable] =
      text_keyed_table(entities, locale::kEntityKeySize, request.dialect);
  return content;
}

}  // namespace tessel::datagen
