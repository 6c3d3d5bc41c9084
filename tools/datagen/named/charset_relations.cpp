// CHAR_SUPERSET_MAPPING, SUPPORT_LEVEL and EMAIL_CHARSET_MAPPING.
#include <tesselcore/charset.h>

#include <algorithm>
#include <map>

#include "charset/code_page.h"
#include "named/named.h"
#include "support/sources.h"

namespace tessel::datagen {
namespace {

using IdLists = std::map<uint16_t, std::vector<uint16_t>>;

// Whether the set can be compared code by code, as includes does. superset_mapping asks this of
// both sets first.
bool has_plain_codes(const CharsetEntry& charset) {
  return charset.source_kind != "escape" && charset.source_kind != "jis" &&
         charset.id != LX_CHARSET_AL16UTF16 && !charset.option("shaping");
}

// Whether every text of `subset` means the same in `superset`. The C1 controls, which no text
// holds and whose bytes the Windows pages put to use, do not count.
bool includes(const CharsetEntry& superset, const CharsetEntry& subset) {
  // These have characters beyond their lists, which no other set spells as they do.
  if (subset.source_kind == "unicode" || subset.id == LX_CHARSET_GB18030) return false;
  // It is not enough that the wider set has the same characters: each must have the same code, or
  // bytes would change their meaning when they are taken over unconverted.
  const CodePage& wider = code_page_of(superset);
  const std::vector<Mapping>& characters = code_page_of(subset).by_code;
  return std::all_of(characters.begin(), characters.end(), [&](const Mapping& character) {
    // This lets Windows-1252 include ISO 8859-1, though its byte 0x80 is the euro sign and not
    // U+0080. The reverse fails, as the euro sign lies outside the exempt range and ISO 8859-1 has
    // another character at that code.
    return (character.code_point >= 0x80 && character.code_point <= 0x9F) ||
           wider.code_point_of(character.code) == character.code_point;
  });
}

// The table is a 32-bit count and then one record per entry, in catalogue order.
template <typename Kind, typename Level>
Image support_table(const std::vector<Kind>& entries, Level level_of) {
  Image table;
  table.add<uint32_t>(entries.size());
  for (const Kind& entry : entries) {
    table.add_record(locale::SupportRecord{entry.id, level_of(entry)}, &locale::SupportRecord::id,
                     &locale::SupportRecord::level);
  }
  return table;
}

// Writes records of equal size, in ascending order of their keys, as the map yields them: key,
// number of ids, the ids, and zeros up to the longest list. If that has three ids, room is made
// for four, so a record takes 2 + 2 + 8 = 12 bytes and one with a single id ends in six zero
// bytes. The count tells the ids from the padding.
Image id_keyed_table(const IdLists& lists) {
  size_t longest = 0;
  for (const auto& list : lists) longest = std::max(longest, list.second.size());
  longest += longest % 2;  // records are whole words
  Image table;
  add_table_head(table, lists.size(), 1, longest);
  for (const auto& [key, ids] : lists) {
    table.add<uint16_t>(key);
    table.add<uint16_t>(ids.size());
    table.add_all(ids);
    table.add_zeros((longest - ids.size()) * sizeof(uint16_t));
  }
  return table;
}

// A set takes the list of the first language that uses it. For the Unicode sets there is none, and
// readers then answer AL32UTF8.
void add_email_tables(const Catalogue& catalogue, std::vector<std::string> LanguageEntry::*column,
                      Image& by_charset_table, Image& by_language_table) {
  IdLists by_charset;
  IdLists by_language;
  for (const LanguageEntry& language : catalogue.languages) {
    const std::vector<uint16_t> ids = ids_of(catalogue.charsets, language.*column);
    // A language without such sets gets no record, and its character sets are left to a later
    // language that has some.
    if (ids.empty()) continue;
    by_language[language.id] = ids;
    for (const auto* names : {&language.charsets, &language.windows_charsets}) {
      for (const std::string& name : *names) {
        const CharsetEntry& charset = find_entry(catalogue.charsets, name);
        // try_emplace keeps an existing list, so the order of languages in the catalogue decides
        // which one a shared set such as ISO 8859-1 takes.
        if (charset.source_kind != "unicode") by_charset.try_emplace(charset.id, ids);
      }
    }
  }
  by_charset_table = id_keyed_table(by_charset);
  by_language_table = id_keyed_table(by_language);
}

}  // namespace

// Tests all ordered pairs of different sets, so two sets that include each other appear in both
// directions.
NamedContent superset_mapping(const NamedRequest& request) {
  Image pairs;
  for (const CharsetEntry& superset : request.catalogue.charsets) {
    for (const CharsetEntry& subset : request.catalogue.charsets) {
      if (superset.id != subset.id && has_plain_codes(superset) && has_plain_codes(subset) &&
          includes(superset, subset)) {
        pairs.add_all(std::array{superset.id, subset.id});
      }
    }
  }
  NamedContent content{.sources = charmap_version() + ", " + icu_version()};
  // The head states the number of pairs, so these are collected in an image of their own and
  // appended after it. Its size is in bytes, hence the division.
  Image& table = content.items[locale::kMainTable];
  add_table_head(table, pairs.size() / sizeof(locale::SupersetPair), 2, 2);
  table.add_image(pairs);
  return content;
}

NamedContent support_levels(const NamedRequest& request) {
  const Catalogue& catalogue = request.catalogue;
  // Takes the common base Entry, so that one function serves languages, territories and sorts.
  const auto unrestricted = [](const Entry&) { return uint32_t{0}; };
  NamedContent content{.sources = "the catalogues"};
  // A table's place is the number of its object type plus one, so item 0 is not set here.
  content.items[1 + LX_OBJECT_LANGUAGE] = support_table(catalogue.languages, unrestricted);
  content.items[1 + LX_OBJECT_TERRITORY] = support_table(catalogue.territories, unrestricted);
  content.items[1 + LX_OBJECT_SORT] = support_table(catalogue.sorts, unrestricted);
  content.items[1 + LX_OBJECT_CHARSET] =
      support_table(catalogue.charsets, [](const CharsetEntry& charset) {
        return charset.option("client-only") ? locale::kSupportClientOnly : 0;
      });
  return content;
}

NamedContent email_charsets(const NamedRequest& request) {
  NamedContent content{.sources = "the catalogues"};
  Items& items = content.items;
  add_email_tables(request.catalogue, &LanguageEntry::email_charsets,
                   items[locale::kEmailByCharsetTable], items[locale::kEmailByLanguageTable]);
  // The second pair of tables differs only in the lists it gives. Its keys still come from both
  // charsets and windows_charsets of each language.
  add_email_tables(request.catalogue, &LanguageEntry::windows_charsets,
                   items[locale::kWindowsEmailByCharsetTable],
                   items[locale::kWindowsEmailByLanguageTable]);
  return content;
}

}  // namespace tessel::datagen
