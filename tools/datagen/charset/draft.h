// A character-set object in the making, and the steps that fill it in.
#pragma once

#include "charset/code_page.h"
#include "charset/trie.h"
#include "locale/format/charset.h"
#include "support/object.h"

namespace tessel::datagen {

struct CharsetDraft {
  CharsetDraft(const CharsetEntry& catalogue_entry, const CodePage& code_page)
      : entry(catalogue_entry), page(code_page) {}

  bool has(uint32_t flag) const { return (fixed.lxdcsfl & flag) != 0; }
  bool is_unicode() const { return entry.source_kind == "unicode"; }
  // In UTF-16 a code below 256 is two bytes long too.
  size_t length_of(uint32_t code) const {
    return has(locale::kCharsetUnits) ? (code > 0xFFFF ? 4 : 2) : code_width(code);
  }

  void set_count(locale::CharsetItem item, size_t count) {
    fixed.lxdcsnm[item] = fit<uint16_t>(count, "the count or head size of an item");
  }
  void set_pairs(locale::CharsetItem item, std::vector<locale::CodePair> pairs);
  void set_trie(locale::CharsetItem item, const TrieBuilder& builder);

  const CharsetEntry& entry;
  const CodePage& page;
  lxdcs fixed{};
  Items items = Items(locale::kCharsetItems);
};

// classes.cpp: LX_CLASS_* of a character, without its width.
uint16_t class_of(char32_t code_point);
// The class table and trie, the case tables, and the multibyte forms of the basic characters.
void add_classes_and_case(CharsetDraft& draft);

// conversion.cpp: the tables to and from Unicode.
void add_conversion_tables(CharsetDraft& draft);
// The mappings that the Japanese seven-bit sets try first.
void add_preferred_codes(CharsetDraft& draft);

// substitutes.cpp: what conversion writes for some of the characters that the set lacks.
void add_substitutes(CharsetDraft& draft, const Catalogue& catalogue);

// shaping.cpp
void add_shaping(CharsetDraft& draft);

// unicode_database.cpp: combining classes and numeric values, keyed by the set's own codes.
void add_character_values(CharsetDraft& draft);
// All that only AL16UTF16 has.
void add_unicode_database(CharsetDraft& draft);

// break_classes.cpp
void add_break_classes(CharsetDraft& draft);

// normalisation.cpp
Image build_normalisation_item();

}  // namespace tessel::datagen
