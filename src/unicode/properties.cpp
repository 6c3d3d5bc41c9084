// Classes, widths and numeric values of code points.
#include <algorithm>
#include <initializer_list>
#include <string_view>

#include "base/ascii.h"
#include "text/charset.h"
#include "unicode/character_data.h"

namespace tessel::unicode {
namespace {

// Classifies code points from two sources: fixed range tables, and sets of general categories held
// as bit masks. CharacterData::is sends a class to a table, to an XML predicate or, by default, to
// categories_of_class, whose mask is tested against the category looked up for the code point. The
// XML predicates build on each other: letters feed name starts, and name starts feed names. The
// exported functions mostly wrap a temporary CharacterData around the caller's context, while
// lxu4Property goes straight to the database for plain units.
struct Range {
  uint32_t first;
  uint32_t last;
};

// Scans from front to back, so a table need not be sorted. Both ends of a range belong to it.
bool in_any(std::span<const Range> ranges, uint32_t value) {
  return std::any_of(ranges.begin(), ranges.end(),
                     [&](Range range) { return value >= range.first && value <= range.last; });
}

// With inclusive ends 0x9FCC is an ideograph and 0x9FCD is not. The values are scalars, so a
// surrogate pair must be converted before the test.
constexpr Range kIdeographs[] = {{0x3400, 0x4DB5},   {0x4E00, 0x9FCC},   {0xF900, 0xFA6D},
                                 {0xFA70, 0xFAD9},   {0x20000, 0x2A6D6}, {0x2A700, 0x2B734},
                                 {0x2B740, 0x2B81D}, {0x2F800, 0x2FA1D}};
// The second row repeats the three ASCII ranges in their full-width forms, so 0xFF21 passes just
// as 'A' does.
constexpr Range kHexDigits[] = {{'0', '9'},       {'A', 'F'},       {'a', 'f'},
                                {0xFF10, 0xFF19}, {0xFF21, 0xFF26}, {0xFF41, 0xFF46}};
// The gaps matter: 0x0B and 0x0C fall between the first two ranges, 0xFFFE and 0xFFFF between the
// last two.
constexpr Range kXmlCharacters[] = {{'\t', '\n'}, {'\r', '\r'}, {' ', 0xFFFD}, {0x10000, 0x10FFFF}};
constexpr Range kXmlSpaces[] = {{'\t', '\n'}, {'\r', '\r'}, {' ', ' '}};
// is_xml_letter accepts these before it asks for the category, because the categories it allows
// leave out LXU_CATEGORY_LM.
constexpr Range kXmlModifierLetters[] = {{0x02BB, 0x02C1}, {0x0559, 0x0559}, {0x06E5, 0x06E6}};
constexpr Range kXmlExtenders[] = {{0x00B7, 0x00B7}, {0x02D0, 0x02D1}, {0x02EE, 0x02EE},
                                   {0x0387, 0x0387}, {0x0640, 0x0640}, {0x0E46, 0x0E46},
                                   {0x0EC6, 0x0EC6}, {0x1843, 0x1843}, {0x3005, 0x3005},
                                   {0x3031, 0x3035}, {0x309D, 0x309E}, {0x30FC, 0x30FE}};
// XML keeps this area out of names.
constexpr Range kCompatibilityArea[] = {{0xF900, 0xFFFE}};

// A set of general categories, one bit each.
using Categories = uint64_t;

// A category's number is its bit position and must be below 64. Members 1 and 3 give binary 1010,
// which is 10; a repeated member changes nothing.
constexpr Categories categories(std::initializer_list<unsigned> members) {
  Categories set = 0;
  for (const unsigned category : members) set |= Categories{1} << category;
  return set;
}

// Category 3 in the set 10 shifts the set down to 1, whose lowest bit says yes; category 2 leaves
// 2, whose lowest bit says no.
constexpr bool has(Categories set, unsigned category) { return ((set >> category) & 1) != 0; }

// LXU_CATEGORY_LM is left out here and added in kLetters, which keeps the two letter classes
// apart.
constexpr Categories kBaseLetters =
    categories({LXU_CATEGORY_LU, LXU_CATEGORY_LL, LXU_CATEGORY_LT, LXU_CATEGORY_LO});
constexpr Categories kLetters = kBaseLetters | categories({LXU_CATEGORY_LM});
constexpr Categories kDigits = categories({LXU_CATEGORY_ND});
constexpr Categories kNumbers = categories({LXU_CATEGORY_ND, LXU_CATEGORY_NL, LXU_CATEGORY_NO});
constexpr Categories kMarks = categories({LXU_CATEGORY_MN, LXU_CATEGORY_MC, LXU_CATEGORY_ME});
constexpr Categories kPunctuation =
    categories({LXU_CATEGORY_PC, LXU_CATEGORY_PD, LXU_CATEGORY_PS, LXU_CATEGORY_PE, LXU_CATEGORY_PO,
                LXU_CATEGORY_PI, LXU_CATEGORY_PF});
constexpr Categories kOthers = categories(
    {LXU_CATEGORY_CN, LXU_CATEGORY_CC, LXU_CATEGORY_CF, LXU_CATEGORY_CS, LXU_CATEGORY_CO});

// The classes that the category alone decides.
constexpr Categories categories_of_class(ub4 character_class) {
  switch (character_class) {
    case LXU_CLASS_LETTER: return kLetters;
    case LXU_CLASS_BASE_LETTER: return kBaseLetters;
    case LXU_CLASS_LOWER: return categories({LXU_CATEGORY_LL});
    case LXU_CLASS_UPPER: return categories({LXU_CATEGORY_LU});
    case LXU_CLASS_TITLE: return categories({LXU_CATEGORY_LT});
    case LXU_CLASS_LETTER_OR_NUMBER: return kLetters | kNumbers;
    case LXU_CLASS_DIGIT: return kDigits;
    // Classes may overlap: LXU_CATEGORY_ZL and LXU_CATEGORY_ZP count as control, as separator and,
    // through the complement below, as printable.
    case LXU_CLASS_CONTROL:
      return categories({LXU_CATEGORY_ZL, LXU_CATEGORY_ZP, LXU_CATEGORY_CC, LXU_CATEGORY_CF});
    case LXU_CLASS_PUNCTUATION: return kPunctuation;
    case LXU_CLASS_SPACE: return categories({LXU_CATEGORY_ZS});
    case LXU_CLASS_SEPARATOR:
      return categories({LXU_CATEGORY_ZS, LXU_CATEGORY_ZL, LXU_CATEGORY_ZP});
    case LXU_CLASS_IDENTIFIER: return kMarks | kDigits | kLetters;
    case LXU_CLASS_GRAPHIC: return kNumbers | kLetters | kPunctuation;
    // The complement also sets bits that belong to no category, but has() looks only at the bit of
    // the category asked for.
    case LXU_CLASS_PRINTABLE: return ~kOthers;
    // An unknown class gets the empty set, so CharacterData::is answers false for it whatever the
    // code point.
    default: return 0;
  }
}

bool is_public_id_character(uint32_t code_point) {
  constexpr std::string_view kSigns = "\n\r -'()+,./:=?;!*#@$_%";
  // The bound must come before the narrowing cast: 0x12D would otherwise become 0x2D and pass for
  // '-'. Zero fails, since the view does not include the literal's terminator.
  return ascii::is_letter_or_digit(code_point) ||
         (code_point < 0x80 && kSigns.find(static_cast<char>(code_point)) != kSigns.npos);
}

// Takes what the short path of lxu4Property cannot. Inlining it there would bring the work of
// CharacterData back into that function's frame.
[[gnu::noinline]] uint16_t any_property(const lxuctx* context, uint32_t code_point) {
  return CharacterData(context).property(code_point);
}

}  // namespace

bool is_ideograph(uint32_t scalar) { return in_any(kIdeographs, scalar); }

bool CharacterData::is(uint32_t code_point, ub4 character_class) const {
  switch (character_class) {
    case LXU_CLASS_HEX_DIGIT: return in_any(kHexDigits, code_point);
    // The one table used in this switch that reaches past 0xFFFF, hence the conversion to a
    // scalar. The others hold basic-plane values only.
    case LXU_CLASS_XML_CHARACTER: return in_any(kXmlCharacters, scalar_of(code_point));
    case LXU_CLASS_XML_LETTER: return is_xml_letter(code_point);
    case LXU_CLASS_XML_SPACE: return in_any(kXmlSpaces, code_point);
    case LXU_CLASS_XML_DIGIT:
      // The category alone is too wide: the full-width digit 0xFF11 is a decimal digit in Unicode,
      // yet it lies in the excluded area.
      return has(kDigits, category(code_point)) && !in_any(kCompatibilityArea, code_point);
    case LXU_CLASS_XML_COMBINING:
      return has(kMarks, category(code_point)) && !in_any(kCompatibilityArea, code_point);
    case LXU_CLASS_XML_EXTENDER: return in_any(kXmlExtenders, code_point);
    case LXU_CLASS_XML_NAME: return is_xml_name_character(code_point);
    case LXU_CLASS_XML_NAME_START:
      return code_point == ':' || code_point == '_' || is_xml_letter(code_point);
    case LXU_CLASS_XML_PUBLIC_ID: return is_public_id_character(code_point);
    default: return has(categories_of_class(character_class), category(code_point));
  }
}

// Without a database the answer is false, and is_xml_letter then rejects nothing on this ground.
bool CharacterData::is_compatibility_character(uint32_t code_point) const {
  return has_database() && database().decompositions().is_compatibility_character(code_point);
}

bool CharacterData::is_xml_letter(uint32_t code_point) const {
  if (in_any(kXmlModifierLetters, code_point)) return true;
  return has(kBaseLetters | categories({LXU_CATEGORY_NL}), category(code_point)) &&
         !in_any(kCompatibilityArea, code_point) && !is_compatibility_character(code_point);
}

// Calls back into is(), but only with classes that do not lead here again, so the recursion ends.
bool CharacterData::is_xml_name_character(uint32_t code_point) const {
  return code_point == '.' || code_point == '-' || is(code_point, LXU_CLASS_XML_NAME_START) ||
         is(code_point, LXU_CLASS_XML_DIGIT) || is(code_point, LXU_CLASS_XML_COMBINING) ||
         is(code_point, LXU_CLASS_XML_EXTENDER);
}

unsigned CharacterData::columns(uint32_t code_point) const {
  // Half of a pair takes no column, and is answered before its property is looked up.
  if (is_surrogate(code_point)) return 0;
  switch (LXU_WIDTH_CLASS(property(code_point))) {
    case LXU_WIDTH_NARROW: return 1;
    case LXU_WIDTH_WIDE: return 2;
    case LXU_WIDTH_AMBIGUOUS: return text::is_east_asian(context_->language_slot) ? 2 : 1;
    // With no width class recorded, ideographs still get two columns. Their table holds scalars,
    // hence the conversion.
    default: return is_ideograph(scalar_of(code_point)) ? 2 : 1;
  }
}

}  // namespace tessel::unicode

using tessel::unicode::CharacterData;

// The usual case calls nothing, and so needs no stack frame.
ub2 lxu4Property(const lxuctx* context, ub4 code_point) {
  const lxdcs* database = CharacterData::loaded_database(context);
  const bool is_plain_unit =
      code_point < tessel::kFirstSupplementary && !tessel::is_surrogate(code_point);
  // Without a database, or for a surrogate or supplementary value, the lookup goes through
  // CharacterData, because unit_property is meant here for single, unpaired units.
  if (database == nullptr || !is_plain_unit) [[unlikely]] {
    return tessel::unicode::any_property(context, code_point);
  }
  return tessel::locale::UnicodeDatabase(database).unit_property(code_point);
}

boolean lxu4TstClass(const lxuctx* context, ub4 code_point, ub4 character_class) {
  return CharacterData(context).is(code_point, character_class);
}

boolean lxu4TstClsIsCompatibleChar(const lxuctx* context, ub4 code_point) {
  return CharacterData(context).is_compatibility_character(code_point);
}

boolean lxu4TstClsXMLPubidChar0(ub4 code_point) {
  return tessel::unicode::is_public_id_character(code_point);
}

ub4 lxu4GCombiningClass(const lxuctx* context, ub4 code_point) {
  return CharacterData(context).combining_class(code_point);
}

sb8 lxu4GNumValue2(const lxuctx* context, ub4 code_point) {
  const CharacterData data(context);
  if (!data.has_database()) return -1;
  const auto* entry = data.database().numeric_value(tessel::unicode::key_of(code_point));
  // An entry in the database wins; cjk_numeral is asked only when there is none.
  return entry == nullptr ? tessel::unicode::cjk_numeral(code_point) : entry->value;
}

sb4 lxu4GNumValue(const lxuctx* context, ub4 code_point) {
  const sb8 value = lxu4GNumValue2(context, code_point);
  // Values that do not fit become -1 instead of losing their upper bits, as 10^12 would. The lower
  // bound is -INT32_MAX, so INT32_MIN is refused too. A caller cannot tell this -1 from the one
  // given without a database.
  return value < -INT32_MAX || value > INT32_MAX ? -1 : static_cast<sb4>(value);
}

// Keeps the low eight bits only: 0x0141 gives 0x41.
ub4 lxu4CvCplrChar(const lxuctx*, ub4 character) { return character & 0xFF; }
