/*
 * Checks how contexts are created, bound and freed, and what they report about single code points:
 * category, combining class, case, width, class, block and numeric value. The expected values come
 * from the Unicode data files, compared where `both_versions_know` accepts the code point, and
 * from small tables. Some tests change the environment or the locale data first, so there the
 * order of set-up, use and restoring matters.
 */
#include <tesselcore/locale.h>

#include <map>

#include "base/utf16.h"
#include "locale/format/charset.h"
#include "support/install_root.h"
#include "support/private_data.h"
#include "support/unicode_files.h"
#include "support/unicode_versions.h"
#include "unicode/context.h"

namespace tessel::test {
namespace {

TEST(Context, OwnedOnesAreFreedAndBoundOnesAreNot) {
  for (const char* locale : {".UTF8", "american_american.al16utf16", ""}) {
    lxuctx* owned = lxuGetCtx(nullptr, nullptr, locale);
    ASSERT_NE(owned, nullptr) << locale;
    EXPECT_EQ(lxu4CnvCase(owned, 0x416, LXU_CASE_LOWER), 0x436U);
    EXPECT_EQ(lxuFreCtx(nullptr, owned), 1);
    EXPECT_FALSE(lxlsaved());
  }
  const Context bound;
  // A bound context belongs to its handle, so the free call refuses it with 0 and it stays usable
  // for the next check.
  EXPECT_EQ(lxuFreCtx(nullptr, bound), 0);
  EXPECT_EQ(lxuCvtToCtx(bound, nullptr), nullptr);
}

TEST(Context, NeedsTheDatabaseAndLeavesNothingWithoutIt) {
  setenv("VELMAR_HOME", "/nonexistent", 1);
  setenv("VLM_NLS10", "/nonexistent", 1);
  // EXPECT rather than ASSERT: an early return would skip `use_install_root()` and leave the
  // broken environment to later tests in the same process.
  EXPECT_EQ(lxuGetCtx(nullptr, nullptr, ""), nullptr);
  EXPECT_FALSE(lxlsaved());
  use_install_root();
}

TEST(Context, AnUnboundHandleKnowsNothing) {
  const Locale plain;
  UnitBuffer out(5);
  sb4 position = 0;
  EXPECT_EQ(lxu4Property(plain.handle(), 'A'), 0);
  EXPECT_EQ(lxu4Decomposition(plain.handle(), out, 5, 0xE9, 8), LXU_DECOMPOSITION_NO_DATABASE);
  // The call fails with -1, yet the text still arrives in `out`, copied without being decomposed.
  EXPECT_EQ(lxuDecomposition(plain.handle(), out, 5, units_of(u"é"), 1, &position, 8), -1);
  EXPECT_EQ(out.first(1), u"é");
}

TEST(Context, ReadsChangesAndMatchesItemsInUtf16) {
  for (const char* set : {".AL32UTF8", ".AL16UTF16", ".IBM037"}) {
    const Context context(std::string("GERMAN_GERMANY") + set);
    UnitBuffer out(4);
    EXPECT_EQ(out.first(lxuGetTxtHnd(context, out, 4, LX_ITEM_MONTH + 2)), u"märz") << set;
    EXPECT_EQ(context.status(), LX_STATUS_OK);
    // One unit short: the name is cut to what fits and the status tells.
    EXPECT_EQ(out.first(lxuGetTxtHnd(context, out, 3, LX_ITEM_MONTH + 2)), u"mär");
    EXPECT_EQ(context.status(), LX_STATUS_OUTPUT_TOO_SMALL);
    EXPECT_EQ(lxuMatItemHnd(context, units_of(u"MÄRZ"), 4, LX_ITEM_MONTH, LX_ITEM_MONTH + 11),
              LX_ITEM_MONTH + 2U);
    EXPECT_TRUE(lxuModTxtHnd(context, units_of(u"¥"), 1, LX_ITEM_CURRENCY, 0));
    EXPECT_EQ(out.first(lxuGetTxtHnd(context, out, 4, LX_ITEM_CURRENCY)), u"¥");
    // An unknown name would bring the default language, and succeed.
    EXPECT_TRUE(
        lxuModTxtHnd(context, units_of(u"FRENCH"), 6, LX_ITEM_DATE_LANGUAGE, LXU_MODIFY_RESET));
    EXPECT_EQ(out.first(lxuGetTxtHnd(context, out, 4, LX_ITEM_MONTH + 2)), u"mars") << set;
    EXPECT_TRUE(lxuModTxtHnd(context, units_of(u"CHAR"), 4, LX_ITEM_LENGTH_SEMANTICS, 0)) << set;
  }
}

TEST(Properties, AgreeWithUnicodeDataForEveryCodePoint) {
  // Two letters for each category, in the order of the numeric category values, so the offset
  // divided by 2 is the value: "Lu" stands at 28 and gives 14. Code points that no record covers
  // keep 0, which is "Cn".
  constexpr std::string_view kCategories =
      "CnMnMcMeNdNlNoZsZlZpCcCfCsCoLuLlLtLmLoPcPdPsPePoSmScSkSoPiPf";
  const Context context;
  std::vector<uint8_t> categories(kLastCodePoint + 1);
  char32_t previous = 0;
  for (const auto& fields : unicode_records("UnicodeData.txt")) {
    const char32_t value = code_points(fields[0])[0];
    // A large range has two records, named "First>" and "Last>". On the second, the loop starts at
    // `previous`, the value of the first, and fills everything between. Surrogates stay 0, as the
    // library reports them.
    for (char32_t each = fields[1].ends_with("Last>") ? previous : value; each <= value; ++each) {
      if (!is_surrogate(each)) categories[each] = kCategories.find(fields[2]) / 2;
    }
    // Has to be set before the `continue` below, or a skipped "First>" record would leave a wrong
    // start for its range.
    previous = value;
    if (!both_versions_know(value)) continue;
    ASSERT_EQ(lxu4GCombiningClass(context, value), std::stoul(fields[3])) << fields[0];
    // An empty field means that the character maps to itself: the appended `value` is then the
    // first code point.
    const auto mapped = [&](int field) { return (code_points(fields[field]) + value)[0]; };
    if (fields[2] == "Ll") {
      ASSERT_EQ(lxu4CnvCase(context, value, LXU_CASE_UPPER), mapped(12));
      ASSERT_EQ(lxu4CnvCase(context, value, LXU_CASE_TITLE), mapped(14));
    } else if (fields[2] == "Lu") {
      ASSERT_EQ(lxu4CnvCase(context, value, LXU_CASE_LOWER), mapped(13));
    } else if (fields[2] == "Nd") {
      ASSERT_EQ(lxu4GNumValue(context, value), std::stoi(fields[6]));
    }
  }
  for (ub4 value = 0; value <= kLastCodePoint; ++value) {
    const ub2 property = lxu4Property(context, value);
    // The category is compared only where both versions know the code point, but the packed form
    // must agree with the plain one for every value.
    if ((both_versions_know(value) && LXU_CATEGORY(property) != categories[value]) ||
        lxu4Property(context, pack_code_point(value)) != property) {
      FAIL() << std::hex << value;
    }
  }
  for (const ub4 beyond : {0x110000U, 0xD8000041U, 0xFFFFFFFFU}) {
    EXPECT_EQ(lxu4Property(context, beyond), 0);
    EXPECT_EQ(lxu4CnvCase(context, beyond, LXU_CASE_FOLD), beyond);
  }
}

TEST(Properties, ColumnsFollowEastAsianWidth) {
  const Context western;
  const Context japanese("JAPANESE_JAPAN.AL32UTF8");
  for (const auto& fields : unicode_records("EastAsianWidth.txt")) {
    const auto [first, last] = code_point_range(fields[0]);
    // Starts at 1 because U+0000 would read as the terminator of an empty text. The length of 2
    // passed below leaves space for a pair; a single unit ends at its terminator.
    for (char32_t value = std::max(first, U'\1'); value <= last; ++value) {
      if (!both_versions_know(value)) continue;
      const unsigned category = LXU_CATEGORY(lxu4Property(western, value));
      if (category == LXU_CATEGORY_CN) continue;
      const bool mark = category == LXU_CATEGORY_MN || category == LXU_CATEGORY_ME;
      // Nonspacing and enclosing marks count as one column, whatever the file says. Ambiguous
      // width, "A", takes two columns only in the Japanese context.
      const std::string width = mark ? "N" : fields[1];
      const bool wide = width == "W" || width == "F";
      const std::u16string text = to_utf16({&value, 1});
      if (lxuCntElementGivenCodepoint(western, units_of(text), 2, LXU_COLUMNS) != 1U + wide ||
          lxuCntElementGivenCodepoint(japanese, units_of(text), 2, LXU_COLUMNS) !=
              1U + (wide || width == "A")) {
        FAIL() << std::hex << static_cast<ub4>(value);
      }
    }
  }
}

TEST(Properties, ClassesHoldTheirMembersOnly) {
  // Each of `members` must test as 1 and each of `others` as 0. The last row uses an id past the
  // final class, to which nothing may belong.
  const struct {
    ub4 character_class;
    std::u32string_view members, others;
  } kCases[] = {
      {LXU_CLASS_LETTER, U"aЖ\u02B0中", U"1_"},
      {LXU_CLASS_BASE_LETTER, U"aǅ", U"\u02B0"},
      {LXU_CLASS_LOWER, U"aж", U"Aǅ"},
      {LXU_CLASS_UPPER, U"A\U00010400", U"aǅ"},
      {LXU_CLASS_TITLE, U"ǅ", U"A"},
      {LXU_CLASS_PUNCTUATION, U"_-«", U"+$"},
      {LXU_CLASS_HEX_DIGIT, U"f\uFF46", U"g\uFF47"},
      {LXU_CLASS_CONTROL, U"\t\u2028\u200D", U" "},
      {LXU_CLASS_SEPARATOR, U" \u3000\u2029", U"\t"},
      {LXU_CLASS_GRAPHIC, U"a½«", U"+ "},
      {LXU_CLASS_PRINTABLE, U"+ \u0301", U"\n\uE000\u0378"},
      {LXU_CLASS_XML_CHARACTER, U"\t\uFFFD\U0010FFFF", U"\b\uFFFE"},
      {LXU_CLASS_XML_LETTER, U"é\u02BB\u3007", U"ª\uFB01\uFF21_"},
      {LXU_CLASS_XML_NAME_START, U":_a", U"-1"},
      {LXU_CLASS_XML_NAME, U".-1\u0301\u00B7", U" \uFF11"},
      {LXU_CLASS_XML_PUBLIC_ID, U"%z\n", U"\"&é\t"},
      {LXU_CLASS_XML_PUBLIC_ID + 1, U"", U"a"},
  };
  const Context context;
  for (const auto& each : kCases) {
    SCOPED_TRACE(each.character_class);
    for (const ub4 c : each.members)
      EXPECT_EQ(lxu4TstClass(context, c, each.character_class), 1) << c;
    for (const ub4 c : each.others)
      EXPECT_EQ(lxu4TstClass(context, c, each.character_class), 0) << c;
  }
}

TEST(Properties, ALeafMayStandForAllThePairsThatBeginAlike) {
  const DataFolder folder;
  folder.edit<lxdcs>("lx207d0", [](lxdcs& set) {
    auto* root = static_cast<locale::TrieNode*>(
        const_cast<void*>(locale::CharsetView(&set).item_start(locale::kPropertyTrieItem)));
    // The root is indexed by the first byte of a unit. U+90123 is the pair DA00 DD23, so it now
    // ends at the private use leaf without a look at its other bytes, while DA00 alone must still
    // give 0. The area has to be built after this edit to load it.
    root[0xDA] = root[0xE0];  // a page of private use
  });
  PrivateArea area;
  lxhnd* context = area.build(".AL32UTF8");
  ASSERT_NE(lxuCvtToCtx(context, area.glo()), nullptr);
  EXPECT_EQ(LXU_CATEGORY(lxu4Property(context, 0x90123)), LXU_CATEGORY_CO);
  EXPECT_EQ(lxu4Property(context, 0xDA00), 0);
}

TEST(Properties, BlocksAndNumerals) {
  const std::map<ub4, ub4> kBlocks = {{0, 1},     {0x4E00, 114},   {0xFAFF, 143},
                                      {0x860, 0}, {0x10FFFF, 209}, {0x110000, LXU_BLOCK_INVALID}};
  for (const auto& [value, block] : kBlocks) EXPECT_EQ(lxu4GBlock(nullptr, value), block);
  const Context context;
  const std::map<ub4, sb8> kNumerals = {{U'零', 0},           {U'一', 1},
                                        {U'拾', 10},          {U'萬', 10'000},
                                        {U'億', 100'000'000}, {0x16B61, 1'000'000'000'000},
                                        {U'年', -1},          {0xD8004E00, -1}};
  // -1 stands for no value, as for a character that is no numeral or a broken pair. The narrower
  // call also gives -1 for values above INT32_MAX, such as the 10^12 of U+16B61.
  for (const auto& [numeral, value] : kNumerals) {
    EXPECT_EQ(lxu4GNumValue2(context, numeral), value) << numeral;
    EXPECT_EQ(lxu4GNumValue(context, numeral), value > INT32_MAX ? -1 : value) << numeral;
  }
}

TEST(SingleCharacter, GoesToAndFromEveryKindOfSet) {
  const struct {
    const char* set;
    ub4 value;
    std::string_view bytes;
  } kCases[] = {{".AL16UTF16", 0x1F600, {"\xD8\x3D\xDE\0", 4}},
                {".AL32UTF8", 0x20AC, "€"},
                {".IBM037", 'A', "\xC1"},
                {".GB18030", 0x10000, "\x90\x30\x81\x30"},
                {".IBM930", 0x3000, "\x0E\x40\x40"}};
  for (const auto& each : kCases) {
    const Locale locale(each.set);
    char out[10] = {};
    // A null buffer asks for the length only. The next call writes the bytes, and the last one
    // reads the character back from them, so the order matters.
    EXPECT_EQ(lxu4PUb1AbstChar(locale.handle(), nullptr, each.value), each.bytes.size());
    EXPECT_EQ(std::string_view(out, lxu4PUb1AbstChar(locale.handle(), out, each.value)),
              each.bytes);
    EXPECT_EQ(lxu4GUb1AbstChar(locale.handle(), out), each.value) << each.set;
  }
}

}  // namespace
}  // namespace tessel::test
