// The Unicode data, against the text files of the Unicode Character Database. The builder reads
// ICU's compiled form, never these.
#include <gtest/gtest.h>

#include <map>
#include <set>

#include "locale/format/folding.h"
#include "locale/format/unicode_database.h"
#include "shipped.h"
#include "support/install_root.h"
#include "support/temporary_folder.h"
#include "support/unicode_versions.h"

namespace tessel::test {
namespace {

using Fields = std::vector<std::string>;
using locale::LetterCase;

// Positions in a row of UnicodeData.txt, counted from 0. Names without a number follow the one
// before, so kCombining is 3, kDigit 6 and kLower 13.
enum Field {
  kCategory = 2,
  kCombining,
  kDecomposition = 5,
  kDigit,
  kNumber = 8,
  kUpper = 12,
  kLower
};

std::vector<Fields> read_ucd(const std::string& name) {
  return read_table("/usr/share/unicode/" + name, ';');
}

std::string read_object(const std::string& name) {
  return read_file(install_root() + "/nls/data/" + name + ".nlb");
}

// A high surrogate also takes the next unit, so the units must be well-formed UTF-16.
std::u32string joined(std::span<const uint16_t> units) {
  std::u32string text;
  for (size_t i = 0; i < units.size(); ++i) {
    const uint16_t unit = units[i];
    text += is_high_surrogate(unit) ? combine_surrogates(unit, units[++i]) : unit;
  }
  return text;
}

// Holds the expected rows by code point beside the shipped database, both loaded anew for each
// test. Where the text file gives a range by its first and last character, only those two are in
// the map.
class UnicodeDataTest : public testing::Test {
 protected:
  UnicodeDataTest() {
    for (Fields& row : read_ucd("UnicodeData.txt")) {
      // read_table yields no field after a final separator, so a row whose last field is empty
      // comes one short. Padding makes each index in Field valid.
      row.resize(15);
      characters_[parse_code_points(row[0])[0]] = row;
    }
    // The file has rows for the ends of the surrogate ranges, but these are not characters and the
    // database is expected to know nothing of them.
    std::erase_if(characters_, [](const auto& entry) { return is_surrogate(entry.first); });
  }

  // Without canonical ordering, which no single character's mapping needs.
  std::u32string decompose(char32_t c, bool compatibility) const {
    const auto found = characters_.find(c);
    const std::string mapping = found == characters_.end() ? "" : found->second[kDecomposition];
    // A tag in "<...>" marks a compatibility mapping, so in canonical mode such a character stands
    // for itself, like one with no mapping.
    if (mapping.empty() || (mapping[0] == '<' && !compatibility)) return {c};
    std::u32string full;
    // Mappings are given one step at a time, hence the recursion: U+1EA4 gives 00C2 0301, and 00C2
    // gives 0041 0302, so the result is 0041 0302 0301. Without a tag, npos + 1 is 0 and the whole
    // text is read.
    for (const char32_t part : parse_code_points(mapping.substr(mapping.find('>') + 1))) {
      full += decompose(part, compatibility);
    }
    return full;
  }

  std::map<char32_t, Fields> characters_;
  // Must be declared before database_, which is built from a pointer into it.
  const std::string image_ = read_object("lx207d0");
  const locale::UnicodeDatabase database_{locale::record_at<lxdcs>(image_.data(), 0)};
};

TEST_F(UnicodeDataTest, PropertiesAndCase) {
  // Two letters for each category in the order of the database's numbers. "Lu" begins at character
  // 28, so its number must be 14. A new category has to be inserted at its own number.
  const std::string categories = "CnMnMcMeNdNlNoZsZlZpCcCfCsCoLuLlLtLmLoPcPdPsPePoSmScSkSoPiPf";
  const locale::CharsetView set = database_.charset();
  for (const auto& [c, row] : characters_) {
    if (!both_versions_know(c)) continue;
    const uint32_t value = pack_code_point(c);
    const uint16_t word = database_.property(value);
    ASSERT_EQ(categories.substr(2 * static_cast<size_t>(locale::category_of(word)), 2),
              row[kCategory])
        << row[0];
    // Among these characters the default width belongs to nonspacing and enclosing marks alone.
    // Spacing marks, "Mc", must have another class.
    ASSERT_EQ(locale::width_class_of(word) == locale::WidthClass::kDefault,
              row[kCategory] == "Mn" || row[kCategory] == "Me")
        << row[0];
    ASSERT_EQ(database_.combining_class(value), std::stoi(row[kCombining])) << row[0];
    const locale::CodePair* digit = database_.digit_value(value);
    ASSERT_EQ(digit == nullptr ? "" : std::to_string(digit->value), row[kDigit]) << row[0];
    // Only whole numbers are compared. A fraction such as 1/2 has no counterpart in to_string, and
    // an empty field is not checked.
    if (!row[kNumber].empty() && row[kNumber].find('/') == std::string::npos) {
      const locale::NumericValue* number = database_.numeric_value(value);
      ASSERT_EQ(number == nullptr ? "" : std::to_string(number->value), row[kNumber]) << row[0];
    }

    const uint16_t char_class = set.class_trie().find_unicode(value);
    for (const auto& [to, field] :
         {std::pair{LetterCase::kUpper, kUpper}, {LetterCase::kLower, kLower}}) {
      // An empty field means that the character has no partner, and change_case must then return
      // the character itself.
      const char32_t partner = row[field].empty() ? c : parse_code_points(row[field])[0];
      ASSERT_EQ(set.change_case(to, value, char_class), pack_code_point(partner)) << row[0];
    }
  }
  // An unassigned character, two lone surrogates, a noncharacter, the pair for the unassigned
  // U+40000, and a high surrogate followed by "A", which is no pair. Each must give 0 and not the
  // properties of a neighbour.
  for (const uint32_t none : {0x0378U, 0xD800U, 0xDFFFU, 0xFFFFU, 0xD8C0DC00U, 0xD8000041U}) {
    EXPECT_EQ(database_.property(none), 0) << none;
  }
}

TEST_F(UnicodeDataTest, Decompositions) {
  const locale::DecompositionTable table = database_.decompositions();
  for (const auto& [c, row] : characters_) {
    // The table returns nothing for a character without a decomposition, where decompose returns
    // the character.
    const auto or_itself = [c = c](std::span<const uint16_t> units) {
      return units.empty() ? std::u32string{c} : joined(units);
    };
    ASSERT_EQ(or_itself(table.canonical(pack_code_point(c))), decompose(c, false)) << row[0];
    ASSERT_EQ(or_itself(table.compatibility(pack_code_point(c))), decompose(c, true)) << row[0];
  }
}

TEST_F(UnicodeDataTest, ExactlyThePrimaryCompositesCompose) {
  std::set<char32_t> excluded;
  for (const Fields& row : read_ucd("DerivedNormalizationProps.txt")) {
    if (row[1] != "Full_Composition_Exclusion") continue;
    // For "0340..0341" the last number follows the final dot, and parsing the whole field yields
    // the first. Without dots rfind gives npos, the text is read from 0, and both ends are the
    // same.
    const char32_t last = parse_code_points(row[0].substr(row[0].rfind('.') + 1))[0];
    for (char32_t c = parse_code_points(row[0])[0]; c <= last; ++c) excluded.insert(c);
  }
  std::map<std::u32string, char32_t> composites;
  std::set<char32_t> firsts;
  std::set<char32_t> seconds;
  for (const auto& [c, row] : characters_) {
    // A compatibility mapping starts with a tag and parses to nothing, and a mapping to one
    // character has size 1, so only canonical pairs remain.
    const std::u32string pair = parse_code_points(row[kDecomposition]);
    if (pair.size() != 2) continue;
    // Excluded pairs add their parts too, so that they are tried below and must give no composite.
    firsts.insert(pair[0]);
    seconds.insert(pair[1]);
    if (!excluded.contains(c)) composites[pair] = c;
  }
  const locale::CompositionTable table = database_.compositions();
  // Trying each first with each second also proves that pairs without a composite give 0, which a
  // walk over the composites alone would miss.
  for (const char32_t first : firsts) {
    for (const char32_t second : seconds) {
      const auto composite =
          table.combine(table.state_of(pack_code_point(first)), pack_code_point(second));
      const auto expected = composites.find({first, second});
      ASSERT_EQ(composite.value,
                expected == composites.end() ? 0 : pack_code_point(expected->second));
      // The returned state must equal that of the composite, so that composing can go on from it:
      // A with 0302 gives U+00C2, and that with 0301 gives U+1EA4.
      ASSERT_EQ(composite.state, table.state_of(composite.value));
    }
  }
}

TEST_F(UnicodeDataTest, WidthsAndLineBreakClasses) {
  using locale::LineBreakClass;
  using locale::WidthClass;
  // The last two units, one unassigned and one a lone surrogate, must get the defaults.
  const struct {
    uint16_t unit;
    WidthClass width;
    LineBreakClass line_break;
  } cases[] = {
      {u' ', WidthClass::kNarrow, LineBreakClass::kSP},
      {u')', WidthClass::kNarrow, LineBreakClass::kCP},
      {u'\u2014', WidthClass::kAmbiguous, LineBreakClass::kB2},
      {u'א', WidthClass::kNarrow, LineBreakClass::kHL},
      {u'ぁ', WidthClass::kWide, LineBreakClass::kCJ},
      {u'가', WidthClass::kWide, LineBreakClass::kH2},
      {0x0378, WidthClass::kDefault, LineBreakClass::kXX},
      {0xD83D, WidthClass::kDefault, LineBreakClass::kXX},
  };
  for (const auto& one : cases) {
    EXPECT_EQ(locale::width_class_of(database_.property(one.unit)), one.width) << one.unit;
    EXPECT_EQ(database_.line_break_class(one.unit), one.line_break) << one.unit;
  }
}

// A character that the object leaves alone is only flagged, so the flag is asked before the
// sequence is read. A folding can be longer than its character.
std::u32string fold(const std::string& object, char32_t c) {
  const locale::Folded folded = locale::FoldingView(object.data()).fold(pack_code_point(c));
  if (folded.unchanged()) return {c};
  std::u32string text;
  for (size_t i = 0; i < folded.size(); ++i) text += unpack_code_point(folded[i]);
  return text;
}

TEST(FoldingDataTest, CaseFoldingIsTheFullOne) {
  std::map<char32_t, std::u32string> foldings;
  for (const Fields& row : read_ucd("CaseFolding.txt")) {
    // "C" and "F" together make the full folding, in which U+00DF becomes "ss". The simple ("S")
    // and Turkic ("T") rows would overwrite some of these entries.
    if (row[1] == "C" || row[1] == "F") {
      foldings[parse_code_points(row[0])[0]] = parse_code_points(row[2]);
    }
  }
  const std::string object = read_object("lx40011");
  for (char32_t c = 0; c < 0x20000; ++c) {
    if (!both_versions_know(c)) continue;
    ASSERT_EQ(fold(object, c), foldings.contains(c) ? foldings[c] : std::u32string{c}) << +c;
  }
}

// More than accents and case is covered: ß and Æ become two letters, and Ł and ø lose strokes that
// no decomposition separates. On the other side ≠, µ, the Hangul syllable and the Tamil text must
// stay as they are, even where Unicode can decompose them.
TEST(FoldingDataTest, BaseLettersHaveNeitherAccentsNorCase) {
  const std::string object = read_object("lx40010");
  std::u32string folded;
  for (const char32_t c : std::u32string_view(U"AÉñỆİßÆŁøΆςЁ\U00010400 ≠µ가கொ")) {
    folded += fold(object, c);
  }
  EXPECT_EQ(folded, U"aeneissaeloασе\U00010428 ≠µ가கொ");
}

}  // namespace
}  // namespace tessel::test
