// Character classes and case, derived from the Unicode properties of each character of a set.
#include <unicode/uchar.h>

#include <algorithm>
#include <map>

#include "charset/draft.h"
#include "locale/format/gb18030_ranges.h"

namespace tessel::datagen {
namespace {

using locale::CodePair;
using locale::LetterCase;

constexpr char32_t kIdeographicSpace = 0x3000;
constexpr char32_t kFullWidthOffset = 0xFEE0;

bool is_wide(char32_t c) {
  const int width = u_getIntPropertyValue(c, UCHAR_EAST_ASIAN_WIDTH);
  return width == U_EA_WIDE || width == U_EA_FULLWIDTH;
}

uint16_t class_with_unicode_width(char32_t c) {
  return class_of(c) | (is_wide(c) ? LX_CLASS_WIDE : 0);
}

// On the terminals that the older East Asian sets were made for, every multibyte character takes
// two columns, unless it is one of the half-width forms.
uint16_t multibyte_class(const CharsetDraft& draft, char32_t c) {
  if (draft.is_unicode()) return class_with_unicode_width(c);
  const bool half = u_getIntPropertyValue(c, UCHAR_EAST_ASIAN_WIDTH) == U_EA_HALFWIDTH;
  return class_of(c) | (half ? 0 : LX_CLASS_WIDE);
}

char32_t other_case(LetterCase to, char32_t c) {
  return to == LetterCase::kUpper ? u_toupper(c) : u_tolower(c);
}

// The characters of GB18030 that take four bytes, with their linear indexes as codes.
std::vector<Mapping> four_byte_characters() {
  std::vector<Mapping> characters;
  for (const locale::Gb18030Range& range : locale::lxcgbMaping) {
    for (char32_t c = range.first_code_point; c <= range.last_code_point; ++c) {
      characters.push_back({range.first_index + (c - range.first_code_point), c});
    }
  }
  for (const char32_t c : assigned_code_points()) {
    if (c < kFirstSupplementary) continue;
    characters.push_back({locale::kGb18030SupplementaryIndex + (c - kFirstSupplementary), c});
  }
  return characters;
}

void add_four_byte_classes(CharsetDraft& draft, const std::vector<Mapping>& characters) {
  std::vector<locale::ClassRange> ranges;
  for (const Mapping& character : characters) {
    const uint32_t char_class = class_with_unicode_width(character.code_point);
    if (!ranges.empty() && ranges.back().last + 1 == character.code &&
        ranges.back().char_class == char_class) {
      ranges.back().last = character.code;
    } else {
      ranges.push_back({character.code, character.code, char_class});
    }
  }
  draft.set_count(locale::kFourByteRangesItem, fit<int16_t>(ranges.size(), "the range count"));
  for (const locale::ClassRange& range : ranges) {
    draft.items[locale::kFourByteRangesItem].add_all(
        std::array{range.first, range.last, range.char_class});
  }
}

// The page, with the four-byte letters of GB18030 that have a case.
CodePage with_four_byte_letters(CodePage page, const std::vector<Mapping>& characters) {
  for (const Mapping& character : characters) {
    if ((class_of(character.code_point) & (LX_CLASS_UPPER | LX_CLASS_LOWER)) == 0) continue;
    const Mapping letter{locale::gb18030_code_of_index(character.code), character.code_point};
    page.by_code.push_back(letter);
    page.by_code_point.push_back(letter);
  }
  std::sort(page.by_code_point.begin(), page.by_code_point.end(),
            [](const Mapping& a, const Mapping& b) { return a.code_point < b.code_point; });
  return page;
}

// Fills the table that is indexed by byte, and returns the pairs for the longer characters.
std::vector<CodePair> map_case(CharsetDraft& draft, const CodePage& page, LetterCase to) {
  const bool upper = to == LetterCase::kUpper;
  const bool units = draft.has(locale::kCharsetUnits);
  uint8_t* bytes = upper ? draft.fixed.lxdcsbyte.lxdcsusu : draft.fixed.lxdcsbyte.lxdcsusl;
  uint16_t* first_units = upper ? draft.fixed.lxdcsuup : draft.fixed.lxdcsulw;
  for (unsigned code = 0; code < locale::kByteValues; ++code) {
    if (units) {
      first_units[code] = other_case(to, code);
    } else {
      bytes[code] = code;
    }
  }

  std::vector<CodePair> pairs;
  for (const Mapping& mapping : page.by_code) {
    const char32_t partner = other_case(to, mapping.code_point);
    const uint32_t code = partner == mapping.code_point ? CodePage::kNoCode : page.code_of(partner);
    if (code == CodePage::kNoCode) continue;
    const bool single = draft.length_of(code) == 1;
    if (draft.length_of(mapping.code) == 1) {
      if (single) bytes[mapping.code] = code;
    } else if (!single || !draft.has(locale::kCharsetShiftSensitive)) {
      pairs.push_back({mapping.code, code});
    }
  }
  return pairs;
}

// The compact form of the case tables, for a set whose pairs lie at a few fixed distances: the two
// low bits of a character's class choose one of four differences, of which the first is 0.
class CaseDifferences {
 public:
  // False when the pairs do not fit this form.
  bool take(const CodePage& page, const std::vector<CodePair>& pairs, uint16_t case_bit) {
    uint32_t* const choices = &differences_[case_bit];
    size_t used = 1;
    for (const CodePair& pair : pairs) {
      if ((class_of(page.code_point_of(pair.key)) & locale::kClassCaseDifference) != case_bit) {
        return false;
      }
      const size_t choice = std::find(choices, choices + used, pair.value - pair.key) - choices;
      if (choice == kChoices) return false;
      choices[choice] = pair.value - pair.key;
      used = std::max(used, choice + 1);
      choice_of_[pair.key] = choice;
    }
    return true;
  }

  uint16_t choice_of(uint32_t code) const {
    const auto found = choice_of_.find(code);
    return found == choice_of_.end() ? 0 : found->second;
  }

  // The classes that select differences for the two directions are distinct, so one table serves.
  const std::array<uint32_t, locale::kCaseDifferences>& table() const { return differences_; }

 private:
  static constexpr size_t kChoices = 4;

  std::array<uint32_t, locale::kCaseDifferences> differences_{};
  std::map<uint32_t, uint16_t> choice_of_;
};

CaseDifferences add_case_tables(CharsetDraft& draft, const CodePage& page) {
  const std::vector<CodePair> to_upper = map_case(draft, page, LetterCase::kUpper);
  const std::vector<CodePair> to_lower = map_case(draft, page, LetterCase::kLower);
  CaseDifferences differences;
  if (to_upper.empty() || !differences.take(page, to_upper, LX_CLASS_LOWER) ||
      !differences.take(page, to_lower, LX_CLASS_UPPER)) {
    draft.set_pairs(locale::kUpperCaseItem, to_upper);
    draft.set_pairs(locale::kLowerCaseItem, to_lower);
    return {};
  }
  draft.fixed.lxdcsfl |= locale::kCharsetCaseDifferences;
  draft.items[locale::kUpperCaseItem].add_all(differences.table());
  draft.items[locale::kLowerCaseItem].add_all(differences.table());
  return differences;
}

void add_classes(CharsetDraft& draft, const CaseDifferences& differences) {
  const bool units = draft.has(locale::kCharsetUnits);
  TrieBuilder trie({.utf16_keys = units});
  for (const Mapping& mapping : draft.page.by_code) {
    const size_t length = draft.length_of(mapping.code);
    if (mapping.code < locale::kByteValues) {
      draft.fixed.lxdcssc[mapping.code] = class_of(mapping.code_point);
    }
    if (length == 1) continue;
    trie.set(mapping.code, length,
             multibyte_class(draft, mapping.code_point) | differences.choice_of(mapping.code));
  }
  for (unsigned lead = 0; lead < locale::kByteValues; ++lead) {
    const unsigned unit_trails = begins_high_surrogate(lead) ? 3 : 1;
    draft.fixed.lxdcssc[lead] |= units ? unit_trails : draft.page.trail_bytes[lead];
  }
  if (draft.page.max_width() > 1) draft.set_trie(locale::kClassTrieItem, trie);
}

// A byte within the basic range that has no full-width form stands for itself.
void add_basic_codes(CharsetDraft& draft) {
  std::vector<uint32_t> codes;
  draft.fixed.lxdcs2l = 1;  // an empty range
  for (uint32_t byte = 0; byte < locale::kByteValues && !draft.has(locale::kCharsetUnits); ++byte) {
    const char32_t c = draft.page.code_point_of(byte);
    if (c < ' ' || c > '~') continue;
    const uint32_t code = draft.page.code_of(c == ' ' ? kIdeographicSpace : c + kFullWidthOffset);
    if (code == CodePage::kNoCode || code_width(code) == 1) continue;
    if (codes.empty()) {
      draft.fixed.lxdcs2l = byte;
      codes.resize(byte);
    }
    while (codes.size() < byte) codes.push_back(codes.size());
    codes.push_back(code);
    draft.fixed.lxdcs2u = byte;
  }
  draft.set_count(locale::kBasicCodesItem, codes.size());
  codes.resize(draft.fixed.lxdcs2u + 1);  // readers index it by any code up to the last
  draft.items[locale::kBasicCodesItem].add_all(codes);
}

uint16_t kind_of(char32_t c) {
  const uint32_t category = U_GET_GC_MASK(c);
  if ((category & U_GC_CN_MASK) != 0) return 0;
  if ((category & (U_GC_CC_MASK | U_GC_CF_MASK)) != 0) return LX_CLASS_CONTROL;
  if ((category & U_GC_ZS_MASK) != 0) return LX_CLASS_PRINTING_BLANK;
  if ((category & U_GC_Z_MASK) != 0) return LX_CLASS_SPACE;
  if ((category & U_GC_ND_MASK) != 0) return LX_CLASS_DIGIT;
  // A combining mark is part of its word.
  if ((category & U_GC_M_MASK) != 0 || u_isUAlphabetic(c)) return LX_CLASS_LETTER;
  return LX_CLASS_PUNCTUATION;
}

}  // namespace

uint16_t class_of(char32_t code_point) {
  const auto c = static_cast<UChar32>(code_point);
  uint16_t value = kind_of(code_point);
  const bool no_break = u_getIntPropertyValue(c, UCHAR_DECOMPOSITION_TYPE) == U_DT_NOBREAK;
  if (u_isUWhiteSpace(c) && !no_break) value |= LX_CLASS_SPACE;
  if (u_hasBinaryProperty(c, UCHAR_HEX_DIGIT)) value |= LX_CLASS_HEX_DIGIT;
  if (u_isupper(c) || u_tolower(c) != c) value |= LX_CLASS_UPPER;
  if (u_islower(c) || u_toupper(c) != c) value |= LX_CLASS_LOWER;
  return value;
}

void add_classes_and_case(CharsetDraft& draft) {
  if (draft.entry.id == LX_CHARSET_GB18030) {
    const std::vector<Mapping> four_byte = four_byte_characters();
    add_four_byte_classes(draft, four_byte);
    add_classes(draft, add_case_tables(draft, with_four_byte_letters(draft.page, four_byte)));
  } else {
    add_classes(draft, add_case_tables(draft, draft.page));
  }
  add_basic_codes(draft);
}

}  // namespace tessel::datagen
