// What always holds for UTF-16 text, over every sequence of a few characters of all kinds.
#include <sys/mman.h>

#include <functional>

#include "base/scope_guard.h"
#include "support/unicode_laws.h"
#include "unicode/context.h"

namespace tessel::test {
namespace {

using Pieces = std::vector<std::u16string_view>;

// Checks `start` and then, depth first, each way to extend it by up to `longest` pieces. The empty
// text is included, so 8 pieces and a length of 3 make 1 + 8 + 64 + 512 = 585 texts.
void for_each_text(const Pieces& pieces, size_t longest,
                   const std::function<void(const std::u16string&)>& check,
                   const std::u16string& start = u"") {
  ASSERT_NO_THROW(check(start)) << testing::PrintToString(start);
  for (size_t index = 0; longest > 0 && index < pieces.size(); ++index) {
    // A fatal failure returns only from the function it occurs in. This check makes the outer
    // levels stop as well, while ordinary failures let the walk go on.
    if (testing::Test::HasFatalFailure()) return;
    for_each_text(pieces, longest - 1, check, start + std::u16string(pieces[index]));
  }
}

TEST(UnicodeLaws, DecomposingInPiecesMovesOnAndLosesNothingInSilence) {
  const Context context;
  const Pieces pieces = {u"a",  u"ệ",      u"\u0301",     u"\u0316",
                         u"각", u"\uFDFA", u"\U0001D160", u"\xD800"};
  for_each_text(pieces, 3, [&](const std::u16string& text) {
    // A capacity of 0 has no room for even one unit, and the small ones are less than some pieces
    // need when decomposed.
    for (const ub4 capacity : {0, 1, 2, 3, 5, 10, 20}) {
      for (const ub1 mode :
           {LX_DECOMPOSE_NONE, LX_DECOMPOSE_CANONICAL, LX_DECOMPOSE_COMPATIBILITY}) {
        check_decomposition_in_pieces(context, text, mode, capacity);
      }
    }
  });
}

TEST(UnicodeLaws, BoundsAreExact) {
  const Context context;
  constexpr ub4 kFlags[] = {LXU_CODE_POINTS | LXU_CASE_UPPER, LXU_CHARACTERS | LXU_CASE_FOLD,
                            LXU_WORDS | LXU_IGNORE_CASE | LXU_AT_END, LXU_SENTENCES | LXU_COLUMNS,
                            LXU_WORDS | LXU_BACKWARDS};
  const Pieces pieces = {u"a", u"ß", u" ", u".", u"\u0301", u"\u1100", u"𐐀", u"\xD801"};
  for_each_text(pieces, 3, [&](const std::u16string& text) {
    for (const ub4 flags : kFlags) {
      // The pattern has a surrogate pair between two letters, so its length in units differs from
      // that in characters.
      for (const ub4 count : {1, 2, 7}) check_unit_bounds(context, text, u"a𐐀", flags, count);
    }
  });
}

TEST(UnicodeLaws, BoundariesAreTheSameHoweverTheyAreSought) {
  const Context context;
  // 36 pieces make 1 + 36 + 1296 + 46656 = 47989 texts, each checked for five kinds. The number
  // grows with the cube of the pieces, so a new one is not cheap.
  const Pieces pieces = {u"a",  u"A",      u"1",      u"-",      u"'",      u"\"",     u"$",  u"%",
                         u",",  u".",      u"!",      u" ",      u"(",      u")",      u"/",  u"—",
                         u"\r", u"\n",     u"\u200B", u"\u200D", u"か",     u"一",     u"「", u"א",
                         u"क",  u"\u094D", u"\u093F", u"\u0301", u"\u1100", u"\u1161", u"ก",  u"🇩",
                         u"❤",  u"👍",      u"🏽",   u"\xD800"};
  for_each_text(pieces, 3, [&](const std::u16string& text) {
    for (const ub4 kind :
         {LXU_CODE_POINTS, LXU_CHARACTERS, LXU_WORDS, LXU_SENTENCES, LXU_LINE_BREAKS}) {
      check_boundaries(context, text, kind);
    }
  });
}

TEST(UnicodeLaws, SearchingAgreesWithComparingAtEachPlace) {
  const Context context;
  // The literal is divided after \xDC00 because the "a" that follows would be read as another
  // digit of the escape. DC00 is also the second half of 𐐀, so a pattern of it alone meets both a
  // lone unit and the inside of pairs.
  const std::u16string text =
      u"aabaaAbabaBabbaabaabaaaaaAbbbab𐐀a𐐨\xDC00"
      u"a𐐀𐐀";
  for_each_text({u"a", u"b", u"𐐀", u"\xDC00"}, 5, [&](const std::u16string& pattern) {
    for (const ub4 flags : {0U, LXU_BACKWARDS, LXU_IGNORE_CASE, LXU_IGNORE_CASE | LXU_BACKWARDS}) {
      for (const ub4 occurrence : {1, 2, 4}) {
        check_pattern_search(context, text, pattern, occurrence, flags);
      }
    }
  });
}

// On a page that cannot be written, so that no thread is needed to see a store.
TEST(UnicodeLaws, AConstContextIsOnlyRead) {
  // The handle and its area lie together, so that protecting one mapping covers both.
  struct Shared {
    lxhnd handle;
    lxglo area;
  };
  for (const char* locale : {"GERMAN_GERMANY.AL32UTF8", "JAPANESE_JAPAN.IBM930", ".AL16UTF16"}) {
    const Context original(locale);
    void* page =
        mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    ASSERT_NE(page, MAP_FAILED);
    // Set up before the next assertion, which would otherwise leave the page mapped when it fails.
    const ScopeGuard unmap([&] { munmap(page, sizeof(Shared)); });
    auto* shared = new (page) Shared{*original.handle(), *original.glo()};
    // The context is made while the page can still be written. After mprotect, a store into either
    // copy faults and ends the process, so the calls below need no comparison of the bytes.
    const lxuctx* context = lxuCvtToCtx(&shared->handle, &shared->area);
    ASSERT_EQ(mprotect(page, sizeof(Shared), PROT_READ), 0);

    lxuchar out[60];
    const ub4 month = lxuGetTxtHnd(context, out, 60, LX_ITEM_MONTH + 2);
    // Matching the name just written must lead back to the same month, in each locale's own
    // language.
    EXPECT_EQ(lxuMatItemHnd(context, out, month, LX_ITEM_MONTH, LX_ITEM_MONTH + 11),
              LX_ITEM_MONTH + 2U);
    constexpr ub4 kGrouped = LXU_NUMBER_DECIMAL | LXU_NUMBER_GROUPED;
    sb8 value = 0;
    // Four digits and one group separator make 5 units, which the next call reads back.
    EXPECT_EQ(lxuCnvLongToNumStr(context, out, 60, 1234, 0, kGrouped), 5U);
    EXPECT_EQ(lxuCnvNumStrToLong(context, &value, out, 5, kGrouped), LXU_NUMBER_OK);
    for (const ub4 flags :
         {LXU_CASE_CASELESS, LXU_CASE_FOLD, LXU_CASE_LINGUISTIC | LXU_CASE_UPPER}) {
      check_unit_bounds(context, u"Maß é", u"ß", flags, 7);
    }
    sb4 position = 0;
    EXPECT_EQ(lxuDecomposition(context, out, 60, units_of(u"é"), 1, &position, 8), 2);
  }
}

}  // namespace
}  // namespace tessel::test
