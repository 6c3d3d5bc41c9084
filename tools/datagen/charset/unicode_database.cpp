// The character properties that the Unicode sets carry.
#include "locale/format/unicode_database.h"

#include <unicode/uchar.h>

#include <cmath>

#include "charset/draft.h"

namespace tessel::datagen {
namespace {

using locale::CodePair;
using locale::WidthClass;

// Readers of numbers know these as digits and multipliers, and take any character that has a
// numeric value for a plain digit.
constexpr std::u32string_view kCjkNumerals =
    U"\u96F6\u4E00\u4E8C\u4E09\u56DB\u4E94\u516D\u4E03\u516B\u4E5D\u5341\u767E\u5343\u4E07\u5104"
    U"\u4EBF\u58F9\u58F1\u5F0C\u8CAE\u8D30\u5F10\u5F0D\u53C3\u53C2\u53C1\u5F0E\u8086\u4F0D\u9678"
    U"\u9646\u67D2\u634C\u7396\u62FE\u4F70\u964C\u4EDF\u842C";

// The position of `name` among names of two letters that are separated by blanks.
size_t position_among(std::string_view names, std::string_view name) {
  // Each name takes three characters with its blank, so "Lu", found at 42, has position 14. The
  // size check keeps a single letter from matching inside a name.
  const size_t found = name.size() == 2 ? names.find(name) : std::string_view::npos;
  return found == std::string_view::npos ? found : found / 3;
}

std::string_view value_name(char32_t c, UProperty property) {
  return u_getPropertyValueName(property, u_getIntPropertyValue(c, property),
                                U_SHORT_PROPERTY_NAME);
}

// Marks are tested before the East Asian width because some have a width of their own: U+3099 is
// wide, yet as a non-spacing mark it gets `kDefault`. Spacing marks are not caught here and go by
// their width. Halfwidth and neutral characters count as narrow.
WidthClass width_class(char32_t c) {
  // A mark that is drawn on its base takes no column of its own.
  if ((U_GET_GC_MASK(c) & (U_GC_MN_MASK | U_GC_ME_MASK)) != 0) return WidthClass::kDefault;
  switch (u_getIntPropertyValue(c, UCHAR_EAST_ASIAN_WIDTH)) {
    case U_EA_WIDE:
    case U_EA_FULLWIDTH: return WidthClass::kWide;
    case U_EA_AMBIGUOUS: return WidthClass::kAmbiguous;
    default: return WidthClass::kNarrow;
  }
}

// The category's position fills the low bits and the width class lies above them. The 30 positions
// need five bits, so the shift must leave at least that many.
uint16_t property_word(char32_t c) {
  // In the order of GeneralCategory.
  constexpr std::string_view kCategories =
      "Cn Mn Mc Me Nd Nl No Zs Zl Zp Cc Cf Cs Co Lu Ll Lt Lm Lo Pc Pd Ps Pe Po Sm Sc Sk So Pi Pf";
  return position_among(kCategories, value_name(c, UCHAR_GENERAL_CATEGORY)) |
         static_cast<unsigned>(width_class(c)) << locale::kWidthClassShift;
}

void add_numeric_value(Image& item, const Mapping& mapping) {
  const double value = u_getNumericValue(mapping.code_point);
  // The value that stands for "none" is itself a whole number, so it needs its own test. Fractions
  // such as U+00BD, one half, are left out, while U+216B is stored as 12.
  if (value == U_NO_NUMERIC_VALUE || value != std::floor(value)) return;
  if (kCjkNumerals.find(mapping.code_point) != std::u32string_view::npos) return;
  // The three parts must follow the layout of `NumericValue`: the code, the reserved bytes as
  // zeros, then the 64-bit value.
  item.add<uint32_t>(mapping.code);
  item.add_zeros(sizeof(locale::NumericValue::reserved));
  item.add<int64_t>(static_cast<int64_t>(value));
}

}  // namespace

void add_character_values(CharsetDraft& draft) {
  std::vector<CodePair> combining_classes;
  std::vector<CodePair> digits;
  for (const Mapping& mapping : draft.page.by_code) {
    const uint32_t combining_class = u_getCombiningClass(mapping.code_point);
    // Class 0 is what most characters have, so a code missing from the list has to be read as
    // class 0.
    if (combining_class != 0) combining_classes.push_back({mapping.code, combining_class});
    const int32_t digit = u_charDigitValue(mapping.code_point);
    // Zero is a digit like the others; characters that are no decimal digit give -1.
    if (digit >= 0) digits.push_back({mapping.code, static_cast<uint32_t>(digit)});
    add_numeric_value(draft.items[locale::kNumericValuesItem], mapping);
  }
  draft.set_pairs(locale::kCombiningClassItem, combining_classes);
  draft.set_pairs(locale::kDigitValuesItem, digits);
}

void add_unicode_database(CharsetDraft& draft) {
  TrieBuilder properties({.utf16_keys = true});
  std::vector<CodePair> title_case;
  for (const Mapping& mapping : draft.page.by_code) {
    const uint16_t word = property_word(mapping.code_point);
    // Codes of one byte are also kept in a table that needs no walk through the trie.
    if (mapping.code < locale::kByteValues) draft.fixed.lxdcsupr[mapping.code] = word;
    // Neighbouring blocks often have equal words, as U+4E00 to U+4EFF and U+4F00 to U+4FFF do, and
    // then share one leaf. Codes without a mapping keep the filler 0, whose category bits mean
    // "Cn".
    properties.set(mapping.code, draft.length_of(mapping.code), word);
    const char32_t title = u_totitle(mapping.code_point);
    // Only characters that change are listed, such as U+01C6, whose title case is U+01C5. A code
    // that is not found stands for itself.
    if (title != mapping.code_point) title_case.push_back({mapping.code, pack_code_point(title)});
  }
  draft.set_trie(locale::kPropertyTrieItem, properties);
  draft.set_pairs(locale::kTitleCaseItem, title_case);
  add_break_classes(draft);
  draft.items[locale::kNormalisationItem] = build_normalisation_item();
}

}  // namespace tessel::datagen
