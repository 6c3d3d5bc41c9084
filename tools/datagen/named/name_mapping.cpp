// ISO_VELMAR_NAME_MAPPING: between our names and those of the standards. Where several of our
// objects have one outside name, the one that comes first in its catalogue stands for it.
#include <tesselcore/charset.h>
#include <unicode/uloc.h>

#include <algorithm>
#include <map>

#include "named/named.h"
#include "support/sources.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

using locale::CodeToId;
using locale::DefaultTerritory;
using locale::LanguageAbbreviation;
using locale::ShortCode;

constexpr size_t kOutsideNameSize = 42;  // IANA's names have at most 40 characters
constexpr size_t kLocaleNameSize = 60;

struct NamedId {
  std::string name;
  uint16_t id;
};

// The first of each name, sorted as readers search: in lower case.
std::vector<NamedId> sorted_by_name(const std::vector<NamedId>& all, const Dialect& dialect = {}) {
  std::map<std::string, NamedId> by_name;
  // try_emplace keeps the first of equal keys, so the order of `all` decides. The record itself
  // keeps its own spelling: of UTF-8 with id 1 and utf-8 with id 2, only UTF-8 with id 1 remains.
  for (const NamedId& one : all) by_name.try_emplace(dialect.spell(ascii_lower(one.name)), one);
  std::vector<NamedId> sorted;
  for (const auto& named : by_name) sorted.push_back(named.second);
  return sorted;
}

Image charset_table(const std::vector<NamedId>& records) {
  Image table;
  add_table_head(table, records.size(), sizeof(uint16_t), kOutsideNameSize);
  for (const NamedId& record : records) {
    table.add<uint16_t>(record.id);
    table.add_name(record.name, kOutsideNameSize);
  }
  return table;
}

void add_charsets(const NamedRequest& request, Items& items) {
  // Being first in the list, this entry wins over a catalogue charset with the same outside name.
  std::vector<NamedId> all = {{"UTF-16LE", LX_CHARSET_AL16UTF16LE}};
  std::vector<NamedId> preferred = all;
  for (const CharsetEntry& charset : request.catalogue.charsets) {
    // Each charset needs at least one outside name here. The first is the preferred one, and all
    // of them lead back to the id.
    preferred.push_back({charset.outside_names.front(), charset.id});
    for (const std::string& name : charset.outside_names) all.push_back({name, charset.id});
  }
  std::sort(preferred.begin(), preferred.end(),
            [](const NamedId& a, const NamedId& b) { return a.id < b.id; });
  items[locale::kCharsetByOutsideNameTable] = charset_table(sorted_by_name(all, request.dialect));
  items[locale::kOutsideNameByCharsetTable] = charset_table(preferred);
}

// Writes the two directions. by_code has a head and is sorted by code, with one record for each.
// by_id has no head: a code's place in it is the id, so it can be indexed directly.
void add_code_tables(const std::vector<NamedId>& codes, Image& by_code, Image& by_id) {
  const std::vector<NamedId> sorted = sorted_by_name(codes);
  add_table_head(by_code, sorted.size(), sizeof(CodeToId::code), sizeof(CodeToId::id));
  for (const NamedId& code : sorted) {
    CodeToId record{.id = code.id};
    set_text(record.code, code.name);
    by_code.add_record(record, &CodeToId::code, &CodeToId::id);
  }

  std::vector<ShortCode> indexed;
  for (const NamedId& code : codes) {
    // Ids without a code leave entries marked kNone. With ids 1 and 3 the array has four entries,
    // of which 0 and 2 stay marked.
    if (indexed.size() <= code.id) indexed.resize(code.id + 1, {{ShortCode::kNone}});
    ShortCode& first = indexed[code.id];
    // The loop follows `codes` in the given order, not the sorted one, so a caller must put an
    // id's main code before its others, as add_languages() does.
    if (first.code[0] == ShortCode::kNone) set_text(first.code, code.name);
  }
  for (const ShortCode& code : indexed) by_id.add_record(code, &ShortCode::code);
}

// The locales whose language is not the one that the language code stands for by itself are the
// reason for this table; it lists all the same.
Image locale_table(const Catalogue& catalogue) {
  std::map<std::string, std::string> names;
  for (const TerritoryEntry& territory : catalogue.territories) {
    for (const std::string& language : territory.languages) {
      const std::string code = find_entry(catalogue.languages, language).iso_code();
      // When a territory has two languages with one ISO code, they share a key, and the language
      // listed first gives the name. The map sorts the table by these keys as they are spelt,
      // without lower-casing.
      names.try_emplace(code + '_' + territory.iso_code(), language + '_' + territory.name);
    }
  }
  Image table;
  add_table_head(table, names.size(), locale::kLocaleCodeSize, kLocaleNameSize);
  for (const auto& name : names) {
    table.add_name(name.first, locale::kLocaleCodeSize);
    table.add_name(name.second, kLocaleNameSize);
  }
  return table;
}

Image default_territory_table(const Catalogue& catalogue, const std::vector<NamedId>& languages) {
  const std::vector<NamedId> sorted = sorted_by_name(languages);
  Image table;
  add_table_head(table, sorted.size(), sizeof(DefaultTerritory::language_code),
                 sizeof(DefaultTerritory::territory_code));
  for (const NamedId& language : sorted) {
    // Ids are taken to run from 1 in the catalogue's order, so that id 3 is languages[2]. A
    // language with several codes has a record for each, all with the same territory.
    const std::string& territory = catalogue.languages[language.id - 1].territory;
    table.add_name(language.name, sizeof(DefaultTerritory::language_code));
    table.add_name(find_entry(catalogue.territories, territory).iso_code(),
                   sizeof(DefaultTerritory::territory_code));
  }
  return table;
}

// The loader does not translate these texts, so they are in ASCII in every dialect.
Image abbreviation_table(const Catalogue& catalogue, const std::vector<NamedId>& keys) {
  Image table;
  // The keys only choose and order the records, each of which has both the abbreviation and the
  // name. Where two languages share a key, only the first gets a record.
  for (const NamedId& key : sorted_by_name(keys)) {
    const LanguageEntry& language = catalogue.languages[key.id - 1];
    LanguageAbbreviation record{};
    set_text(record.abbreviation, language.abbreviation);
    set_text(record.name, language.name);
    table.add_record(record);
  }
  return table;
}

void add_languages(const Catalogue& catalogue, Items& items) {
  std::vector<NamedId> codes;
  std::vector<NamedId> abbreviations;
  std::vector<NamedId> names;
  for (const LanguageEntry& language : catalogue.languages) {
    codes.push_back({language.iso_code(), language.id});
    for (const std::string& code : language.other_codes) codes.push_back({code, language.id});
    abbreviations.push_back({language.abbreviation, language.id});
    names.push_back({language.name, language.id});
  }
  add_code_tables(codes, items[locale::kLanguageByCodeTable], items[locale::kCodeByLanguageTable]);
  items[locale::kDefaultTerritoryTable] = default_territory_table(catalogue, codes);
  items[locale::kLanguageByAbbreviationTable] = abbreviation_table(catalogue, abbreviations);
  items[locale::kAbbreviationByLanguageTable] = abbreviation_table(catalogue, names);
}

void add_territories(const Catalogue& catalogue, Items& items) {
  std::vector<NamedId> two_letters;
  std::vector<NamedId> three_letters;
  for (const TerritoryEntry& territory : catalogue.territories) {
    two_letters.push_back({territory.iso_code(), territory.id});
    three_letters.push_back({uloc_getISO3Country(territory.cldr_locale.c_str()), territory.id});
  }
  add_code_tables(two_letters, items[locale::kTerritoryByCodeTable],
                  items[locale::kCodeByTerritoryTable]);
  add_code_tables(three_letters, items[locale::kTerritoryBySecondCodeTable],
                  items[locale::kSecondCodeByTerritoryTable]);
}

}  // namespace

NamedContent name_mapping(const NamedRequest& request) {
  NamedContent content{.sources = "the catalogues, " + icu_version()};
  // Only the table sorted by outside charset name follows the request's dialect; the others have
  // the same order in every dialect.
  add_charsets(request, content.items);
  add_languages(request.catalogue, content.items);
  add_territories(request.catalogue, content.items);
  content.items[locale::kLocaleNameByCodeTable] = locale_table(request.catalogue);
  return content;
}

}  // namespace tessel::datagen
