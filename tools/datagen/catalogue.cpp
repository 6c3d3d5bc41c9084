/*
 * Loads the catalogue files of the data folder into lists of typed entries. read_rows cuts a file
 * into rows and columns, parse_entry takes the id and name that all kinds share, and the parse
 * function of a kind checks and names its further columns. The Catalogue constructor drives this
 * file by file; a bad line ends in fail, with the file and the entry's name put in front by
 * concerning. Lookups by name rely on the names in a list being unique, which is why territory
 * variants go into a list of their own.
 */
#include "catalogue.h"

#include <algorithm>

#include "support/files.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

// The pieces are views into the text that was split, and rows must outlive the file content that
// read_rows holds, so they are copied.
std::vector<std::string> owned(const std::vector<std::string_view>& pieces) {
  return {pieces.begin(), pieces.end()};
}

void check_unique(const Entry& entry, const Entry& earlier) {
  if (entry.id == earlier.id) fail("its id is that of " + earlier.name);
  if (entry.name == earlier.name) fail("its name is there twice");
}

Entry parse_entry(const Row& row) {
  return {fit<uint16_t>(parse_number(row.text(0)), "an id"), row.text(1), row};
}

template <typename Kind>
void add_unique(std::vector<Kind>& entries, const Kind& entry) {
  for (const Entry& earlier : entries) check_unique(entry, earlier);
  entries.push_back(entry);
}

template <typename Add>
void read_entries(const Catalogue& catalogue, const std::string& file, Add add) {
  for (const Row& row : catalogue.rows(file)) {
    concerning(file + ": " + row.text(1), [&] { add(parse_entry(row)); });
  }
}

// These characters separate the parts of a locale text.
void check_locale_name(const Entry& entry) {
  if (entry.name.find_first_of("_.") != std::string::npos) fail("its name holds '_' or '.'");
}

CharsetEntry parse_charset(const Entry& entry) {
  check_locale_name(entry);
  const std::string& source = entry.row.text(2);
  // "icu:name" gives the kind "icu" and the source "name". Without a colon, substr(0, npos) takes
  // the whole text as the kind and the source stays empty.
  const size_t colon = source.find(':');
  CharsetEntry charset{entry, source.substr(0, colon), "", entry.row.list(3), entry.row.list(4)};
  if (colon != std::string::npos) charset.source = source.substr(colon + 1);
  if (charset.outside_names.empty()) charset.outside_names = {entry.name};
  return charset;
}

LanguageEntry parse_language(const Entry& entry) {
  check_locale_name(entry);
  const Row& row = entry.row;
  if (row.list(5).empty()) fail("it has no character set");
  const std::vector<std::string> codes = row.list(3);
  if (codes.empty()) fail("it has no CLDR locale");
  // The codes "nb_NO,no" give the CLDR locale nb_NO, from which iso_code() derives "nb", and leave
  // "no" in other_codes.
  return {entry,       row.text(2), codes.front(), {codes.begin() + 1, codes.end()},
          row.text(4), row.list(5), row.list(6),   row.list(7),
          row.list(8)};
}

TerritoryEntry parse_territory(const Entry& entry) {
  check_locale_name(entry);
  const Row& row = entry.row;
  const std::vector<std::string> currency = owned(split(row.text(3), ' '));
  if (currency.empty()) fail("it has no currency");
  return {entry,       row.text(2), currency[0], currency.size() > 1 ? currency[1] : "",
          row.list(4), row.text(5), row.text(6), row.text(7)};
}

// A line that repeats both the id and the name of an earlier territory is a variant of it; if only
// one of the two matches, add_unique fails. The one language that the variant lists moves to
// variant_for, and the list is replaced by that of the territory. The territory must therefore
// stand before its variants in the file, as the first line with an id is taken for the territory
// itself.
void add_territory(Catalogue& catalogue, TerritoryEntry territory) {
  const auto same = std::ranges::find(catalogue.territories, territory.id, &Entry::id);
  if (same == catalogue.territories.end() || same->name != territory.name) {
    return add_unique(catalogue.territories, territory);
  }
  if (territory.languages.size() != 1) fail("a variant is for one language");
  territory.variant_for = territory.languages.front();
  territory.languages = same->languages;
  catalogue.territory_variants.push_back(territory);
}

}  // namespace

const std::string& Row::text(size_t column) const {
  if (column >= columns.size()) fail("a line has too few columns: " + columns.front());
  return columns[column];
}

std::vector<std::string> Row::list(size_t column) const { return owned(split(text(column), ',')); }

std::vector<Row> read_rows(const std::string& path) {
  const std::string content = read_file(path);
  std::vector<Row> rows;
  for (const std::string_view line : split(content, '\n')) {
    Row row{owned(split(line, '|'))};
    if (line.starts_with('#') || row.columns.empty()) continue;
    for (std::string& column : row.columns) {
      if (column == "-") column.clear();
    }
    rows.push_back(std::move(row));
  }
  return rows;
}

// The first match wins. For "related=X" the result is "X", for a bare "shift" it is an empty
// string, and only a missing option gives nullopt, so callers can test for presence alone.
std::optional<std::string> find_option(const std::vector<std::string>& options,
                                       std::string_view name) {
  for (const std::string& option : options) {
    const size_t equals = option.find('=');
    if (option.substr(0, equals) != name) continue;
    return equals == std::string::npos ? "" : option.substr(equals + 1);
  }
  return std::nullopt;
}

Catalogue::Catalogue(std::string data_folder) : folder(std::move(data_folder)) {
  read_entries(*this, "charsets.txt",
               [&](const Entry& entry) { add_unique(charsets, parse_charset(entry)); });
  read_entries(*this, "languages.txt",
               [&](const Entry& entry) { add_unique(languages, parse_language(entry)); });
  read_entries(*this, "territories.txt",
               [&](const Entry& entry) { add_territory(*this, parse_territory(entry)); });
  read_entries(*this, "sorts.txt", [&](const Entry& entry) { add_unique(sorts, entry); });
  // This makes the language with id n the element n - 1. Ids 1, 2, 4 fail at index 2, where 3 is
  // due, and so do ids that are complete but out of order.
  for (size_t index = 0; index < languages.size(); ++index) {
    if (languages[index].id != index + 1) {
      fail("languages.txt: " + languages[index].name + ": ids must count up from 1 without a gap");
    }
  }
}

// Variants are searched first, since a variant has the same name as its territory. The result
// refers into the catalogue's own lists.
const TerritoryEntry& Catalogue::default_territory(const LanguageEntry& language) const {
  for (const TerritoryEntry& variant : territory_variants) {
    if (variant.name == language.territory && variant.variant_for == language.name) return variant;
  }
  return find_entry(territories, language.territory);
}

}  // namespace tessel::datagen
