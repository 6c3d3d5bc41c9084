// The catalogues under data/: which objects are shipped, under which ids and names. Each file
// explains its own columns.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "support/failure.h"

namespace tessel::datagen {

// A line of a catalogue. Columns are separated by "|"; a "-" stands for an empty one.
struct Row {
  std::vector<std::string> columns;

  const std::string& text(size_t column) const;
  std::vector<std::string> list(size_t column) const;  // separated by commas
};

std::vector<Row> read_rows(const std::string& path);

// The value of "name=value"; empty for a bare "name".
std::optional<std::string> find_option(const std::vector<std::string>& options,
                                       std::string_view name);

// The first two columns of every catalogue of objects.
struct Entry {
  uint16_t id;
  std::string name;
  Row row;
};

struct CharsetEntry : Entry {
  std::string source_kind;  // "charmap", "icu", "unicode", "jis" or "escape"
  std::string source;
  std::vector<std::string> outside_names;  // the preferred one first
  std::vector<std::string> options;

  std::optional<std::string> option(std::string_view name) const {
    return find_option(options, name);
  }
};

struct LanguageEntry : Entry {
  std::string abbreviation;
  std::string cldr_locale;
  std::vector<std::string> other_codes;  // beside iso_code()
  std::string territory;
  std::vector<std::string> charsets;  // the default first
  std::vector<std::string> windows_charsets;
  std::vector<std::string> email_charsets;
  std::vector<std::string> sorts;  // the default first

  std::string iso_code() const { return cldr_locale.substr(0, cldr_locale.find('_')); }
};

struct TerritoryEntry : Entry {
  std::string cldr_locale;
  std::string currency;
  std::string currency_symbol;  // empty: CLDR's
  std::vector<std::string> languages;
  std::string short_date;
  std::string short_time;
  std::string long_date;
  std::string variant_for;  // of a variant: the language that gets it in place of the territory

  std::string iso_code() const { return cldr_locale.substr(cldr_locale.rfind('_') + 1); }
};

struct Catalogue {
  explicit Catalogue(std::string data_folder);

  // The lines of a further file of the folder.
  std::vector<Row> rows(const std::string& file) const { return read_rows(folder + "/" + file); }

  // The language's default territory, in its variant for the language if it has one.
  const TerritoryEntry& default_territory(const LanguageEntry& language) const;

  std::string folder;
  std::vector<CharsetEntry> charsets;
  std::vector<LanguageEntry> languages;
  std::vector<TerritoryEntry> territories;
  std::vector<TerritoryEntry> territory_variants;
  std::vector<Entry> sorts;
};

template <typename Kind>
const Kind& find_entry(const std::vector<Kind>& entries, std::string_view name) {
  for (const Kind& entry : entries) {
    if (entry.name == name) return entry;
  }
  fail(std::string(name) + " is in no catalogue");
}

template <typename Kind>
std::vector<uint16_t> ids_of(const std::vector<Kind>& entries,
                             const std::vector<std::string>& names) {
  std::vector<uint16_t> ids;
  for (const std::string& name : names) ids.push_back(find_entry(entries, name).id);
  return ids;
}

}  // namespace tessel::datagen
