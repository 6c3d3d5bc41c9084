// The break classes of every code point.
#include "locale/format/break_classes.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <tuple>

#include "charset/draft.h"

namespace tessel::datagen {
namespace {

using locale::CharacterClass;
using locale::LineBreakClass;
using locale::SentenceClass;
using locale::TextBreakClasses;
using locale::WordClass;

// `names` lists the standard's short names in the order of `Class`.
template <typename Class, size_t kNames>
Class class_among(const std::string_view (&names)[kNames], char32_t c, UProperty property,
                  Class unlisted = Class::kOther) {
  // The position of the property's short name in `names` is cast to the class, so a name moved or
  // left out shifts the classes after it. With "XX", "CR", "LF" at the front, a line feed gets the
  // value 2. A name that is not in the list gives `unlisted`.
  const std::string_view name =
      u_getPropertyValueName(property, u_getIntPropertyValue(c, property), U_SHORT_PROPERTY_NAME);
  const auto* const found = std::find(std::begin(names), std::end(names), name);
  return found == std::end(names) ? unlisted : static_cast<Class>(found - std::begin(names));
}

bool is_pictograph(char32_t c) { return u_hasBinaryProperty(c, UCHAR_EXTENDED_PICTOGRAPHIC) != 0; }

bool has_script(char32_t c, UScriptCode script) {
  UErrorCode error = U_ZERO_ERROR;
  return uscript_getScript(static_cast<UChar32>(c), &error) == script;
}

bool forms_conjuncts(char32_t c) {
  constexpr UScriptCode kScripts[] = {USCRIPT_DEVANAGARI, USCRIPT_BENGALI, USCRIPT_GUJARATI,
                                      USCRIPT_ORIYA,      USCRIPT_TELUGU,  USCRIPT_MALAYALAM};
  return std::any_of(std::begin(kScripts), std::end(kScripts),
                     [c](UScriptCode script) { return has_script(c, script); });
}

// The order of the tests matters. Viramas, consonants and pictographs have classes that the
// grapheme property does not tell apart, so they must be picked out before the lookup by name.
// Outside the scripts of forms_conjuncts, viramas and consonants go on to the later tests.
CharacterClass character_class(char32_t c) {
  constexpr std::string_view kNames[] = {"XX", "CR", "LF", "CN", "EX", "SM", "ZWJ",
                                         "PP", "RI", "L",  "V",  "T",  "LV", "LVT"};
  const int syllabic = u_getIntPropertyValue(c, UCHAR_INDIC_SYLLABIC_CATEGORY);
  if (syllabic == U_INSC_VIRAMA && forms_conjuncts(c)) return CharacterClass::kVirama;
  if (syllabic == U_INSC_CONSONANT && forms_conjuncts(c)) return CharacterClass::kConsonant;
  if (is_pictograph(c)) return CharacterClass::kPictograph;
  const auto by_name = class_among<CharacterClass>(kNames, c, UCHAR_GRAPHEME_CLUSTER_BREAK);
  // U+0301, with combining class 230, becomes a kConjunctMark; a mark with combining class 0 stays
  // a kMark.
  const bool is_plain_mark = by_name == CharacterClass::kMark && u_getCombiningClass(c) != 0;
  return is_plain_mark ? CharacterClass::kConjunctMark : by_name;
}

WordClass word_class(char32_t c) {
  constexpr std::string_view kNames[] = {"XX", "CR", "LF", "NL", "Extend", "ZWJ",
                                         "LE", "HL", "NU", "KA", "EX",     "SQ",
                                         "DQ", "MB", "ML", "MN", "RI",     "WSegSpace"};
  const int standard = u_getIntPropertyValue(c, UCHAR_WORD_BREAK);
  // kNames has no entry for Format, so the lookup below would turn these characters into kOther.
  if (standard == U_WB_FORMAT) return WordClass::kMark;
  // U+2139 is such a character: a letter to the word rules and a pictograph as well. It needs a
  // class that keeps both facts.
  if (standard == U_WB_ALETTER && is_pictograph(c)) return WordClass::kPictographicLetter;
  if (standard != U_WB_OTHER) return class_among<WordClass>(kNames, c, UCHAR_WORD_BREAK);
  if (is_pictograph(c)) return WordClass::kPictograph;
  // The standard leaves the words of these scripts to a dictionary. Without one, a run is a word.
  if (has_script(c, USCRIPT_HIRAGANA)) return WordClass::kHiragana;
  if (has_script(c, USCRIPT_HAN)) return WordClass::kIdeograph;
  // Thai letters, for example, have no word class in the standard but the line break class for
  // complex context, so they count as letters here.
  return u_getIntPropertyValue(c, UCHAR_LINE_BREAK) == U_LB_COMPLEX_CONTEXT ? WordClass::kLetter
                                                                            : WordClass::kOther;
}

SentenceClass sentence_class(char32_t c) {
  constexpr std::string_view kNames[] = {"XX", "CR", "LF", "EX", "SE", "SP", "LO",
                                         "UP", "LE", "NU", "AT", "SC", "ST", "CL"};
  // Format is missing from kNames here too and is treated as a mark.
  if (u_getIntPropertyValue(c, UCHAR_SENTENCE_BREAK) == U_SB_FORMAT) return SentenceClass::kMark;
  return class_among<SentenceClass>(kNames, c, UCHAR_SENTENCE_BREAK);
}

LineBreakClass line_break_class(char32_t c) {
  constexpr std::string_view kNames[] = {
      "BK", "CR", "LF", "CM", "SG", "ZW", "IN", "GL", "CB", "SP", "BA", "BB", "B2", "HY", "NS",
      "OP", "CL", "QU", "EX", "ID", "NU", "IS", "SY", "AL", "PR", "PO", "SA", "AI", "XX", "NL",
      "WJ", "H2", "H3", "JL", "JV", "JT", "CP", "CJ", "HL", "RI", "EB", "EM", "ZWJ"};
  // Later editions than the rules have classes for the parts of Brahmic syllables.
  const auto by_name = class_among(kNames, c, UCHAR_LINE_BREAK, LineBreakClass::kSA);
  // Of the characters that need a dictionary, and of those with an unlisted class, the marks
  // attach to what precedes them. The Thai vowel sign U+0E31 becomes kCM, while the letter U+0E01
  // stays kSA.
  const bool is_mark = (U_GET_GC_MASK(c) & (U_GC_MN_MASK | U_GC_MC_MASK)) != 0;
  if (by_name == LineBreakClass::kSA && is_mark) return LineBreakClass::kCM;
  // An unassigned pictograph may become one that takes a skin tone.
  if (is_pictograph(c) && u_charType(c) == U_UNASSIGNED) return LineBreakClass::kEB;
  const int width = u_getIntPropertyValue(c, UCHAR_EAST_ASIAN_WIDTH);
  // Half-width forms count as wide here, so the bracket U+FF62 becomes kWideOP just as U+3008
  // does, while "(" stays kOP.
  const bool is_wide = width == U_EA_FULLWIDTH || width == U_EA_WIDE || width == U_EA_HALFWIDTH;
  return by_name == LineBreakClass::kOP && is_wide ? LineBreakClass::kWideOP : by_name;
}

}  // namespace

// Stores the classes in two parts. The trie gives each code point its line break class in the low
// bits and, above them, an index into a table of the distinct combinations of character, word and
// sentence class. Line break classes must stay below 1 << kTextBreakIndexShift, or they would run
// into the index.
void add_break_classes(CharsetDraft& draft) {
  constexpr char32_t kCodePoints = 0x110000;
  TrieBuilder trie({.utf16_keys = true});
  std::vector<TextBreakClasses> kinds;
  for (char32_t c = 0; c < kCodePoints; ++c) {
    if (is_surrogate(c)) continue;
    const TextBreakClasses classes = {character_class(c), word_class(c), sentence_class(c)};
    const auto known = std::find_if(kinds.begin(), kinds.end(), [&](const TextBreakClasses& kind) {
      return std::tie(kind.character, kind.word, kind.sentence) ==
             std::tie(classes.character, classes.word, classes.sentence);
    });
    // The index is taken before push_back, which may invalidate `known`. If none of 5 kinds
    // matches, `known` is the end, the index is 5, and the new kind lands at kinds[5].
    const size_t index = known - kinds.begin();
    if (known == kinds.end()) kinds.push_back(classes);
    const uint32_t code = pack_code_point(c);
    trie.set(code, draft.length_of(code),
             static_cast<uint32_t>(index << locale::kTextBreakIndexShift) |
                 static_cast<uint32_t>(line_break_class(c)));
  }
  draft.set_trie(locale::kBreakTrieItem, trie);
  Image& item = draft.items[locale::kTextBreakClassesItem];
  // The structs are copied as they lie in memory, so their order and layout are part of the
  // object's format.
  item.add_bytes(kinds.data(), kinds.size() * sizeof(TextBreakClasses));
  item.align(4);
}

}  // namespace tessel::datagen
