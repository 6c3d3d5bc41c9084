/*
 * Checks decomposition, canonical ordering and composition of Unicode text, through byte calls
 * that work in a locale's character set and through calls on UTF-16 units. Decomposition is
 * resumable: `decomposed` repeats the call until `position` reports the end or stops moving. The
 * conformance tests feed the decomposed text into composition, so the second step depends on the
 * first. The other tests cover the edges: tight buffers, long runs of marks, malformed input and
 * texts too long for a signed position.
 */
#include <sys/mman.h>
#include <tesselcore/locale.h>

#include "base/scope_guard.h"
#include "support/exact_buffer.h"
#include "support/unicode_files.h"
#include "unicode/context.h"

namespace tessel::test {
namespace {

// Decomposes through a buffer of `room` bytes.
std::string decomposed(const Locale& locale, std::string_view text, ub1 mode, size_t room = 512) {
  const ExactBuffer in(text);
  const ExactBuffer out(room);
  std::string result;
  // `before` starts at -1 so that the first call is made. A call that leaves `position` unchanged
  // also ends the loop, which would otherwise spin on a run larger than `room`; the caller's
  // comparison then fails on the incomplete text.
  for (sb4 position = 0, before = -1; position != LX_DECOMPOSE_DONE && position != before;) {
    before = position;
    result +=
        out.text(lxcsdcp(locale.handle(), out.data(), room, in.data(), in.size(), &position, mode));
  }
  return result;
}

std::string composed(const Locale& locale, std::string_view text) {
  const ExactBuffer in(text);
  const ExactBuffer out(text.size());
  return out.text(lxcscom(locale.handle(), out.data(), in.data(), in.size()));
}

// Calls `check(source, mode, decomposition, composition)` for all that the conformance file asks.
template <typename Check>
void for_each_conformance_case(Check check) {
  const auto records = unicode_records("NormalizationTest.txt.bz2");
  // Keeps a truncated file from passing as a run without failures.
  ASSERT_GT(records.size(), 19000U);
  for (const auto& fields : records) {
    std::u32string forms[5];
    for (size_t i = 0; i < 5; ++i) forms[i] = code_points(fields[i]);
    for (size_t i = 0; i < 5; ++i) {
      // Counted from 0, columns 0 to 2 share the canonical decomposition in column 2 and the
      // composition in column 1; columns 3 and 4 use 4 and 3. In compatibility mode all five lead
      // to 4 and 3.
      if (!check(forms[i], LX_DECOMPOSE_CANONICAL, forms[i < 3 ? 2 : 4], forms[i < 3 ? 1 : 3]) ||
          !check(forms[i], LX_DECOMPOSE_COMPATIBILITY, forms[4], forms[3])) {
        FAIL() << fields[0] << ", column " << i + 1;
      }
    }
  }
}

class Conformance : public testing::TestWithParam<std::string> {};

TEST_P(Conformance, AllFourForms) {
  const Locale locale("." + GetParam());
  const auto encode = [&](const std::u32string& text) {
    if (GetParam() == "AL16UTF16") return to_big_endian(to_utf16(text));
    return GetParam() == "AL32UTF8" ? to_utf8(text) : locale.encode(to_utf8(text));
  };
  for_each_conformance_case([&](auto& source, ub1 mode, auto& decomposition, auto& composition) {
    const std::string result = decomposed(locale, encode(source), mode, 128);
    return result == encode(decomposition) && composed(locale, result) == encode(composition);
  });
}

INSTANTIATE_TEST_SUITE_P(Sets, Conformance,
                         testing::Values("AL16UTF16", "AL32UTF8", "UTF8", "UTFE"),
                         [](const auto& each) { return each.param; });

TEST(Utf16Normalization, Conforms) {
  const Context context;
  for_each_conformance_case([&](auto& source, ub1 mode, auto& decomposition, auto& composition) {
    const std::u16string text = to_utf16(source);
    const size_t room = to_utf16(decomposition).size();
    UnitBuffer first(room);
    UnitBuffer second(to_utf16(composition).size());
    sb4 position = 0;
    const sb4 length =
        lxuDecomposition(context, first, room, units_of(text), text.size(), &position, mode);
    return position == LX_DECOMPOSE_DONE && first.first(length) == to_utf16(decomposition) &&
           second.first(lxuComposition(context, second, first, length)) == to_utf16(composition);
  });
}

// UTF-16 has a loop of its own for long texts, which the short cases hardly enter.
TEST(Decomposition, OfALongTextIsTheSameInUtf16AsInUtf8) {
  std::u32string text;
  for (const auto& fields : unicode_records("NormalizationTest.txt.bz2")) {
    // The added characters are starters, so marks that end one source never join those that begin
    // the next.
    text += U"да 漢" + code_points(fields[0]);
  }
  const Locale utf8(".AL32UTF8");
  const Locale utf16(".AL16UTF16");
  for (const ub1 mode : {LX_DECOMPOSE_CANONICAL, LX_DECOMPOSE_COMPATIBILITY}) {
    const std::string expected = utf16.encode(decomposed(utf8, to_utf8(text), mode));
    for (const size_t room : {42, 101, 4096}) {
      EXPECT_TRUE(decomposed(utf16, to_big_endian(to_utf16(text)), mode, room) == expected) << room;
    }
  }
}

TEST(Decomposition, GivesTheSameTextThroughAnyBufferThatHoldsARun) {
  const Locale utf8(".AL32UTF8");
  const std::string text =
      "\u0301\u0316plain ASCII for more than sixteen bytes ệ\u0316 각\u0301ﬁ\u0F73𝅘𝅥𝅮 й";
  // Marks are sorted by class and equal classes keep their order. "ệ" gives e, U+0323 and U+0302;
  // the U+0316 after it has class 220 like U+0323, so it lands between that and U+0302 of class
  // 230.
  const std::string expected =
      "\u0316\u0301plain ASCII for more than sixteen bytes e\u0323\u0316\u0302 "
      "\u1100\u1161\u11A8\u0301fi\u0F71\u0F72\U0001D158\U0001D165\U0001D16E и\u0306";
  // The longest run is the musical note, whose three parts take 4 bytes each in UTF-8, hence the
  // least room of 12. The Hangul syllable with its accent needs 3 * 3 + 2 = 11.
  for (size_t room = 12; room < 90; ++room) {
    ASSERT_EQ(decomposed(utf8, text, LX_DECOMPOSE_COMPATIBILITY, room), expected) << room;
  }
}

TEST(Decomposition, StaysPutWhenTheNextRunCannotFit) {
  const Locale utf8(".AL32UTF8");
  char out[3];
  sb4 position = 1;
  // From position 1 two marks of 2 bytes each remain, and 4 bytes don't fit in 3. A result of 0
  // with an unchanged position is what stops the loop in `decomposed`.
  EXPECT_EQ(lxcsdcp(utf8.handle(), out, 3, "a\u0301\u0302", 5, &position, 8), 0U);
  EXPECT_EQ(position, 1);
  position = 6;
  EXPECT_EQ(lxcsdcp(utf8.handle(), out, 3, "abcde", 5, &position, 8), LX_DECOMPOSE_BAD_POSITION);
}

TEST(Decomposition, LosesNothingBeyondTheLastPosition) {
  // Only 10 positions after kStart fit in a signed 32-bit number, but the text goes on for 50.
  constexpr sb4 kStart = INT32_MAX - 10;
  constexpr ub4 kLength = kStart + 50U;
  // Anonymous pages read as zeros, and MAP_NORESERVE lets the huge range exist without setting
  // memory aside. The ASSERT has to come before the guard, which must not unmap MAP_FAILED.
  void* text = mmap(nullptr, kLength * sizeof(lxuchar), PROT_READ,
                    MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  ASSERT_NE(text, MAP_FAILED);
  const ScopeGuard unmap([&] { munmap(text, kLength * sizeof(lxuchar)); });
  const Context context;
  for (const ub1 mode : {LX_DECOMPOSE_NONE, LX_DECOMPOSE_CANONICAL}) {
    for (const ub4 room : {20, 50}) {
      // After 20 elements the position would be INT32_MAX + 10, which can't be expressed, so the
      // call must write nothing and stay. With room for 50 the text is finished and no further
      // position is needed.
      const sb4 next = room == 20 ? kStart : sb4{LX_DECOMPOSE_DONE};
      lxuchar out[50];
      sb4 position = kStart;
      EXPECT_EQ(lxcsdcp(context, out, room, text, kLength, &position, mode), room == 20 ? 0U : 50U);
      EXPECT_EQ(position, next);
      position = kStart;
      EXPECT_EQ(lxuDecomposition(context, out, room, static_cast<lxuchar*>(text), kLength,
                                 &position, mode),
                room == 20 ? 0 : 50);
      EXPECT_EQ(position, next);
    }
  }
}

TEST(Decomposition, CopesWithLongRunsBadBytesAndOtherSets) {
  const Locale utf8(".AL32UTF8");
  std::string mixed, below, above;
  for (int i = 0; i < 40000; ++i) {
    mixed += "\u0301\u0316";
    below += "\u0316";
    above += "\u0301";
  }
  for (const ub1 mode : {LX_DECOMPOSE_CANONICAL, LX_DECOMPOSE_NONE}) {
    EXPECT_TRUE(decomposed(utf8, "a" + mixed, mode, 200000) == "a" + below + above);
  }
  // The stray 0xFF becomes U+FFFD and the sequence cut off at the end leaves nothing. The literal
  // is split because "b" would otherwise extend the hex escape.
  EXPECT_EQ(decomposed(utf8,
                       "a\xFF"
                       "b\xE2\x82",
                       LX_DECOMPOSE_CANONICAL),
            "a\uFFFDb");
  const std::string latin(65536, '\xE9');
  EXPECT_TRUE(decomposed(Locale(".ISO-8859-1"), latin, LX_DECOMPOSE_CANONICAL, 65536) == latin);
}

TEST(CanonicalOrder, MovesMarksAndDecomposesNothing) {
  // Classes 230 and 220. A supplementary mark, here of class 216, is taken for a starter.
  const char* text = "é\u0301\u0316\u0300b\u0301\U0001D165\u0316";
  const char* ordered = "é\u0316\u0301\u0300b\u0301\U0001D165\u0316";
  for (const std::string set : {".AL16UTF16", ".AL32UTF8", ".UTF8", ".UTFE", ".GB18030"}) {
    const Locale locale(set);
    const ExactBuffer in(locale.encode(text));
    // U+0301 and U+0300 share a class and keep their order. For GB18030 the text is expected back
    // unsorted.
    const std::string expected = locale.encode(set == ".GB18030" ? text : ordered);
    const ExactBuffer out(in.size());
    const ExactBuffer again(in.size());
    EXPECT_EQ(out.text(lxcscan(locale.handle(), out.data(), in.data(), in.size())), expected)
        << set;
    EXPECT_EQ(
        again.text(lxcsCanSort(locale.charset(), again.data(), in.data(), in.size(), locale.glo())),
        expected)
        << set;
  }
  const Locale utf16(".AL16UTF16");
  EXPECT_EQ(lxcscan(utf16.handle(), ExactBuffer(2).data(), "\0a\0", 3), 2U);
}

TEST(Composition, StopsAtWholePiecesAndGivesUpAfterManyMarks) {
  const Locale utf8(".AL32UTF8");
  const std::string text = "a\u1100\u1161\u11A8";
  const ExactBuffer out(3);
  // "a" takes 1 byte and the three jamo compose to a syllable of 3, so 4 bytes would be needed.
  // The syllable is left out whole.
  EXPECT_EQ(lxcscom2(utf8.handle(), out.data(), 3, text.data(), text.size()), 1U);
  EXPECT_EQ(utf8.status(), LX_STATUS_OUTPUT_TOO_SMALL);

  std::string marks;
  for (int i = 0; i < 48; ++i) marks += "\u0316";
  // Marks of class 220 don't block an accent of class 230, so U+0301 reaches the "e" across 48 of
  // them. With 49 in between the text stays as it was.
  EXPECT_EQ(composed(utf8, "e" + marks + "\u0301"), "é" + marks);
  EXPECT_EQ(composed(utf8, "e\u0316" + marks + "\u0301"), "e\u0316" + marks + "\u0301");
}

TEST(Utf16Normalization, OrdersMarksWithAndWithoutPairs) {
  const Context context;
  const std::u16string text = u"a\u0301\u0316\U0001D165";
  UnitBuffer out(5);
  EXPECT_EQ(out.first(lxuCanonicalize(context, out, units_of(text), 5)),
            u"a\u0316\u0301\U0001D165");
  EXPECT_EQ(lxuCanonicalize(context, out, units_of(text), 0), 0U);
  // Sorts `out` in place, so it needs the result of the first call, which the empty call in
  // between must not disturb. Here the pair counts as a mark of class 216 and moves ahead of 220
  // and 230.
  lxcsco(context, out, 5, 3);
  EXPECT_EQ(out.first(5), u"a\U0001D165\u0316\u0301");
}

TEST(Utf16Normalization, AlwaysAdvancesThroughALongRunAndCanKeepHangul) {
  const Context context;
  const std::u16string text = u"각\u0301\u0301\u0301\xD800";
  UnitBuffer out(2);
  std::u16string result;
  // This call may split a run that doesn't fit: a syllable and three accents pass through two
  // units of room. The limit of 9 calls ends the loop if the position gets stuck.
  for (sb4 position = 0, calls = 0; position >= 0 && calls < 9; ++calls) {
    result += out.first(lxuDecomposition(context, out, 2, units_of(text), 5, &position,
                                         LX_DECOMPOSE_CANONICAL | LXU_KEEP_HANGUL));
  }
  EXPECT_EQ(result, text);
}

TEST(Utf16Normalization, CopiesWhatFitsOfADecompositionThatIsTooLong) {
  const Context context;
  UnitBuffer out(10);
  sb4 position = 0;
  // U+FDFA decomposes to 18 units, of which 10 fit. The position still moves past it, so the other
  // 8 are lost and the status is the only sign.
  EXPECT_EQ(out.first(lxuDecomposition(context, out, 10, units_of(u"\uFDFAa"), 2, &position,
                                       LX_DECOMPOSE_COMPATIBILITY)),
            u"\u0635\u0644\u0649 \u0627\u0644\u0644\u0647 \u0639");
  EXPECT_EQ(position, 1);
  EXPECT_EQ(context.status(), LX_STATUS_OUTPUT_TOO_SMALL);
}

TEST(Utf16Normalization, DecomposesOneCodePoint) {
  const Context context;
  UnitBuffer out(2);
  EXPECT_EQ(out.first(lxu4Decomposition(context, out, 2, 0x1E9B, 8)), u"ſ\u0307");
  EXPECT_EQ(out.first(lxu4Decomposition(context, out, 2, 0x1E9B, 9)), u"s\u0307");
  EXPECT_EQ(out.first(lxu4Decomposition(context, out, 2, 0x1F600, 8)), u"😀");
  // With too little room the result is the length needed, here for e, U+0323 and U+0302. A Hangul
  // syllable gives 0 and a surrogate has a code of its own.
  EXPECT_EQ(lxu4Decomposition(context, out, 1, 0x1EC7, 8), 3U);
  EXPECT_EQ(lxu4Decomposition(context, out, 2, 0xAC01, 8), 0U);
  EXPECT_EQ(lxu4Decomposition(context, out, 2, 0xD800, 8), LXU_DECOMPOSITION_OF_SURROGATE);
}

TEST(BaseLetters, DropAccentsInEveryKindOfSetAndNeverOverrun) {
  for (const char* set : {".ISO-8859-1", ".IBM037", ".AL32UTF8", ".AL16UTF16", ".GB18030"}) {
    const Locale locale(set);
    const void* letters = lxhti2h(LX_NAMED_BINARY_AI, locale.glo());
    const ExactBuffer text(locale.encode("Crème brûlée"));
    const std::string expected = locale.encode("creme brulee");
    // Whatever is written must be a prefix of the full result, and the status may be LX_STATUS_OK
    // only when the room holds all of it.
    for (size_t room = 0; room <= expected.size(); ++room) {
      const ExactBuffer buffer(room);
      lxmcur in, out;
      lxmcpen(text.data(), text.size(), &in, locale.handle(), locale.glo());
      lxmopen(buffer.data(), room, &out, locale.handle(), locale.glo(), 1);
      // An error from the previous, smaller room would otherwise be taken for one of this call.
      locale.glo()->lxgloloc.lxlocerr = LX_STATUS_OK;
      const size_t written = lxlibbletter(letters, &out, room, &in, text.size(), 0, locale.glo());
      EXPECT_EQ(buffer.text(written), expected.substr(0, written)) << set;
      EXPECT_EQ(locale.status() == LX_STATUS_OK, room == expected.size()) << set << room;
    }
  }
}

}  // namespace
}  // namespace tessel::test
