// Operations that load an object when they first need it, in an installation that lacks its file.
#include <gtest/gtest.h>
#include <tesselcore/collation.h>
#include <tesselcore/sort_key.h>
#include <tesselcore/sql_like.h>
#include <tesselcore/sql_regexp.h>
#include <tesselcore/sql_string.h>
#include <tesselcore/text.h>
#include <tesselcore/xml.h>

#include "support/locale.h"
#include "support/private_data.h"
#include "support/sort_versions.h"

namespace tessel::test {
namespace {

// The names under which a case removes an object's file from the data folder and later writes it
// back.
constexpr const char* kUnicode = "lx207d0";
constexpr const char* kThaiSet = "lx20029";
constexpr const char* kEntities = "lx40006";
constexpr const char* kBaseLetters = "lx40010";
constexpr const char* kCaseFolding = "lx40011";

// Each operation returns the status that its caller would read. The marks are out of order.
struct Operations {
  static constexpr std::string_view kText = "e\u0301\u0323 É &lt; x";
  // The letter and marks that begin kText, in canonical order: U+0323 has combining class 220 and
  // goes before U+0301 with 230. The bytes therefore differ from kText's, and instr finds them at
  // 1 only if the comparison looks past the order of marks.
  static constexpr std::string_view kSought = "e\u0323\u0301";

  // The underscore has to take e with both of its marks as one complete character, and X has to
  // match the final x regardless of case. This family of calls reports through word, not through
  // glo.
  ub4 like() {
    result = lxkLike(kText.data(), kText.size(), "_ %X", 4, nullptr, 0, 0, 0, 0, 0, nullptr,
                     LX_UNIT_COMPLETE, &word, handle, glo);
    return word;
  }
  ub4 like_by_matcher() {
    result = lxkLikeUTF8C(kText.data(), kText.size(), "_ %", 3, nullptr, 0, 0, &word, handle, glo);
    return word;
  }
  ub4 instr() {
    return with(lxkInstr(kText.data(), kText.size(), kSought.data(), kSought.size(), -1, 1, 0,
                         handle, glo));
  }
  // The first complete character is e with two marks, 1 + 2 + 2 bytes, hence the right result of
  // 5.
  ub4 substr() {
    lxkSubstr(&result, out, sizeof out, kText.data(), kText.size(), 1, 1, LX_UNIT_COMPLETE, &word,
              handle, glo);
    return word;
  }
  // Both A and a are trimmed when the sort ignores case, which leaves the one byte of b.
  ub4 trim() {
    lxkTrim(&result, out, sizeof out, "Aab", 3, "a", 1, LXK_TRIM_LEADING, &word, handle, glo);
    return word;
  }
  ub4 replace() {
    result = lxkReplace(out, sizeof out, "Aab", 3, "a", 1, "", 0, 0, &word, handle, glo);
    return word;
  }
  ub4 translate() {
    return with(lxkTranslate(out, sizeof out, "Aab", 3, "a", 1, "", 0, handle, glo));
  }
  // The key's size is not kept, so result is 0 with or without the object and only the status
  // tells the runs apart.
  ub4 sort_key() {
    lxsStrCol(out, sizeof out, kText.data(), kText.size(), LX_KEY_FULL, handle, glo);
    return with(0);
  }
  // With the entities the output is "<A", 2 bytes. Without them "&lt;" stays as it is while the
  // numeric reference is still resolved: 4 + 1 = 5 bytes, the one case with a result_without.
  ub4 unescape() {
    const auto* in = reinterpret_cast<const ub1*>("&lt;&#65;");
    size_t length = 9;
    return with(lxXmlGEntUnEsc(out, sizeof out, &in, &length, 0, handle, glo));
  }
  ub4 equivalents() { return count_matches("[[=e=]]", "eÉx"); }
  ub4 range() { return count_matches("[ก-ค]", "ขx"); }

  // Compiling has to succeed even when the object is missing; the failure may show only in the
  // count. The status is read before lxregfree, so freeing cannot change what is returned.
  ub4 count_matches(std::string_view pattern, std::string_view text) {
    lxregex regex;
    EXPECT_EQ(lxregcomp(&regex, pattern.data(), pattern.size(), 0, 0, nullptr, handle, glo), 0);
    const ub4 status = with(lxkRegexpCount(&regex, text.data(), text.size(), 1, handle, glo));
    lxregfree(&regex);
    return status;
  }
  // The argument is evaluated before the body runs, so a call written inside the parentheses has
  // already left its status in glo.
  ub4 with(size_t value) {
    result = value;
    return glo->lxgloloc.lxlocerr;
  }

  // The tests initialise handle and glo by position, so these two must stay first and in this
  // order.
  const lxhnd* handle;
  lxglo* glo;
  size_t result = 0;
  lxkstatus word = LXK_STATUS_OK;
  char out[256] = {};
};

TEST(MissingObject, IsReportedAndLoadedOnceItIsThere) {
  const struct {
    const char* file;
    std::string_view sort;
    ub4 (Operations::*run)();
    ub4 status;
    size_t right_result;
    // What the operation returns while the file is missing; 0 unless a case says otherwise.
    size_t result_without = 0;
  } cases[] = {
      {kUnicode, "BINARY_CI", &Operations::like, LX_STATUS_BAD_CHARSET, 1},
      {kUnicode, "BINARY", &Operations::like_by_matcher, LX_STATUS_BAD_CHARSET, 1},
      {kUnicode, "BINARY", &Operations::substr, LXK_STATUS_BAD_CHARSET, 5},
      {kUnicode, "UCA1400_ROOT", &Operations::instr, LX_STATUS_LOAD_FAILED, 1},
      {kCaseFolding, "BINARY_CI", &Operations::translate, LX_STATUS_NOT_FOUND, 1},
      {kUnicode, "UCA1400_ROOT", &Operations::sort_key, LX_STATUS_LOAD_FAILED, 0},
      {kCaseFolding, "GERMAN_CI", &Operations::trim, LXK_STATUS_BAD_COLLATION, 1},
      {kBaseLetters, "BINARY_AI", &Operations::replace, LXK_STATUS_BAD_COLLATION, 1},
      {kBaseLetters, "BINARY", &Operations::equivalents, LX_STATUS_MATCH_FAILED, 2},
      {kThaiSet, "CODED_THAI", &Operations::range, LX_STATUS_MATCH_FAILED, 1},
      {kEntities, "BINARY", &Operations::unescape, LX_STATUS_LOAD_FAILED, 2, 5},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << "case " << &test - cases);
    const DataFolder folder;
    // The bytes are kept before the file is removed, because the second half of the case puts them
    // back.
    const std::string object = folder.read(test.file);
    folder.remove(test.file);
    // The area is built after the removal, so that building it cannot load the object early.
    // Choosing the sort and the comparison must still succeed; only the operation itself reports
    // the loss.
    PrivateArea area;
    lxhnd* handle = area.build(".AL32UTF8");
    const std::string sort = with_built_versions(test.sort);
    ASSERT_TRUE(lxhlmod(handle, sort.data(), sort.size(), LX_ITEM_SORT, 0, 0, area.glo()));
    ASSERT_TRUE(lxhlmod(handle, "LINGUISTIC", 10, LX_ITEM_COMPARISON, 0, 0, area.glo()));

    Operations without{handle, area.glo()};
    EXPECT_EQ((without.*test.run)(), test.status);
    EXPECT_EQ(without.result, test.result_without);

    // The handle and the area stay the same from here on, so a failed load must not be remembered.
    // Only Operations is new, which resets result, word and out.
    folder.write(test.file, object);
    Operations again{handle, area.glo()};
    EXPECT_EQ((again.*test.run)(), LX_STATUS_OK);
    EXPECT_EQ(again.result, test.right_result);
  }
}

// It has the tables of AL16UTF16.
TEST(MissingObject, IsReportedForLittleEndianText) {
  const DataFolder folder;
  folder.remove(kUnicode);
  PrivateArea area;
  lxhnd* handle = area.build(".AL32UTF8");
  ASSERT_TRUE(lxhnmod(handle, LX_CHARSET_UTF16, LX_ITEM_CHARSET, 0, area.glo()));
  lxuchar text[] = {'a'};
  lxmcur in;
  lxmcur out;
  // Both cursors are opened again over the single two-byte unit before each operation, so none
  // starts where another one stopped. Operation 3 takes the default branch.
  const auto run = [&](int operation) {
    lxmcpen(text, 2, &in, handle, area.glo());
    lxmopen(text, 2, &out, handle, area.glo(), 1);
    switch (operation) {
      case 0: lxsCntDisp(text, 2, 0, handle, area.glo()); break;
      case 1: lxsCntByte(text, 2, 9, LX_COLUMNS, handle, area.glo()); break;
      case 2: lxoCpDisp(&out, 2, &in, 2, 9, 0, area.glo()); break;
      default: lxoCvChar(&out, 2, &in, 2, LX_CASE_UPPER, area.glo());
    }
    return area.status();
  };
  for (int operation = 0; operation < 4; ++operation) {
    EXPECT_EQ(run(operation), LX_STATUS_LOAD_FAILED) << operation;
  }
}

TEST(MissingObject, IsNoLossWhenItIsAscii) {
  // Encoded before the file is removed, so the expected bytes do not depend on what the test takes
  // away.
  const std::string expected = Locale(".IBM037").encode("six");
  const DataFolder folder;
  folder.remove("lx20001");
  PrivateArea area;
  const lxhnd* handle = area.build(".IBM037");
  // Filled with zeros, so the three bytes of the word end in a terminator and compare as a string.
  char out[8] = {};
  lxspln(handle, 6, out, sizeof out, 0, area.glo());
  EXPECT_EQ(out, expected);
}

}  // namespace
}  // namespace tessel::test
