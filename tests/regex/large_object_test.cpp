// Subjects that are read, and results that are written, through callbacks.
#include <gtest/gtest.h>

#include <cstdlib>

#include "support/patterns.h"
#include "support/text_sets.h"

namespace tessel::test {
namespace {

// The caller's handle is UTF-8 and the object UTF-16, as the pattern was told when it was compiled.
void expect_same_results_through_any_window(const char* set, ub2 charset_id) {
  const Locale locale(".AL32UTF8");
  const SetLocale units(set);
  lxhnd* handle = locale.handle();
  lxglo* glo = locale.glo();
  // The pattern is written in UTF-8 but compiled for the set of the object, so the replacement has
  // to be encoded in that set as well.
  Pattern pattern(locale, "(Grüße+) \\1|^$", "m", 0, charset_id);
  const std::string with = units.encode("<\\1>");
  // Small sizes make one match run across many reads, and a limit of 3 for each call adds reads
  // that return less than was asked. With 1000 the text comes in one piece.
  for (const size_t transfer_size : {1, 2, 7, 16, 1000}) {
    for (const size_t most_per_call : {3, 1000}) {
      SCOPED_TRACE(transfer_size);
      LargeObject object(units.encode("Grüße, Grüßeee Grüßeee!\n\nGrüße Grüße."), 2, transfer_size);
      object.most_per_call = most_per_call;
      const lxreglob* lob = &object.lob;
      const auto take_written = [&](ub8 length) {
        EXPECT_EQ(length, object.written.size());
        // Taking the text out also empties it, so the next call starts with a clean target.
        return units.decode(std::exchange(object.written, ""));
      };
      const auto replace = [&](ub8 position) {
        return take_written(lxkRegexpReplaceLob(pattern.get(), lob, with.data(), with.size(),
                                                position, 0, handle, glo));
      };
      EXPECT_TRUE(lxkRegexpLikeLob(pattern.get(), lob, handle, glo));
      // The matches are the doubled word in the first line, the empty line, and the pair in the
      // last line. The first word has a comma after it and does not count.
      EXPECT_EQ(lxkRegexpCountLob(pattern.get(), lob, 0, handle, glo), 3);
      // From position 9 the first match is the empty line at 25. The second starts at 26, its
      // group covers 26 to 30, and the position after that is 31.
      EXPECT_EQ(lxkRegexpInstrLobNSub(pattern.get(), lob, 9, 2, 1, 1, handle, glo), 31);
      EXPECT_EQ(take_written(lxkRegexpSubstrLobNSub(pattern.get(), lob, 1, 1, 0, handle, glo)),
                "Grüßeee Grüßeee");
      EXPECT_EQ(replace(1), "Grüße, <Grüßeee>!\n<>\n<Grüße>.");
      // A start past the end still copies the whole object to the target.
      EXPECT_EQ(replace(99), units.decode(object.content));
    }
  }
}

TEST(LargeObject, GivesTheSameResultsThroughAnyWindow) {
  expect_same_results_through_any_window("AL16UTF16", LX_CHARSET_AL16UTF16);
  expect_same_results_through_any_window("AL16UTF16LE", LX_CHARSET_AL16UTF16LE);
}

TEST(LargeObject, IsFollowedBeyondItsWindowAndBack) {
  const Locale locale;
  const std::string half(40000, 'a');
  LargeObject object("x" + half + "-" + half + "needle", 1, 5000);
  const auto end_of = [&](const char* text) {
    return lxkRegexpInstrLobNSub(Pattern(locale, text).get(), &object.lob, 1, 1, 0, 1,
                                 locale.handle(), locale.glo());
  };
  // The result is the position after the match, so a match at the very end gives the length plus
  // 1.
  EXPECT_EQ(end_of("needle"), object.content.size() + 1);
  // One pass over 80008 bytes takes 17 reads of 5000, and one more is allowed.
  EXPECT_LE(object.reads, object.content.size() / 5000 + 2);
  // The back reference compares two runs of 40000 bytes, which lie too far apart for one window.
  // The match is 1 + 40000 + 1 + 40000 + 1 characters long.
  EXPECT_EQ(end_of("^x(a+)-\\1n"), 80004);
  // The loop first runs to the end and then gives back nearly everything, as "xa" stands just at
  // the start.
  EXPECT_EQ(end_of("^.*xa"), 3);
  object.reads = 0;
  EXPECT_EQ(end_of("^(.)*xa"), 3);
  // About three passes are allowed, which holds only if going back also moves by windows and not
  // by single characters.
  EXPECT_LE(object.reads, 3 * object.content.size() / 5000);
  // The second run starts at offset 40002, so this changes a byte within it. The caret and the
  // hyphen fix the length of the group, so no shorter one can match instead.
  object.content[50000] = 'b';
  EXPECT_EQ(end_of("^x(a+)-\\1"), 0);
}

// The double-byte characters hold the bytes of "J" and "8", and some go on past the window's end.
TEST(LargeObject, AWindowCutsNothingThatEscapeSequencesSwitch) {
  const Locale locale(".ISO-2022-JP");
  // A word takes 87 bytes: the letter, 80 bytes of double-byte text, and a three-byte sequence on
  // either side of it. As 5000 is no multiple of 87, reads end inside a word, some of them inside
  // a character.
  std::string word = "a";
  for (int count = 0; count < 40; ++count) word += "文";
  std::string words;
  for (int count = 0; count < 1000; ++count) words += word;
  LargeObject object(locale.encode(words), 1, 5000);
  for (const char* text : {"J", "J8", "[J8]", "a[8]"}) {
    EXPECT_FALSE(
        lxkRegexpLikeLob(Pattern(locale, text).get(), &object.lob, locale.handle(), locale.glo()))
        << text;
  }
}

TEST(LargeObject, FailedCallbacksAreNotTakenForTheEnd) {
  const Locale locale;
  lxhnd* handle = locale.handle();
  lxglo* glo = locale.glo();
  Pattern pattern(locale, "b+");
  // Reading fails from offset 200 on, or delivers nothing, or has no transfer size to work with.
  const std::function<void(LargeObject&)> kFaults[] = {
      [](LargeObject& object) { object.unreadable_from = 200; },
      [](LargeObject& object) { object.most_per_call = 0; },
      [](LargeObject& object) { object.lob.transfer_size = 0; }};
  for (const auto& spoil : kFaults) {
    const auto expect_failure = [&](const std::function<ub8(const lxreglob*)>& call) {
      // The match lies behind the place where reading fails. Taking the failure for the end would
      // look like an honest search without a match.
      LargeObject object(std::string(300, 'a') + "bb", 1, 16);
      spoil(object);
      EXPECT_EQ(call(&object.lob), 0);
      EXPECT_EQ(locale.status(), LX_STATUS_MATCH_FAILED);
    };
    const lxregex* regex = pattern.get();
    expect_failure([&](auto lob) { return lxkRegexpLikeLob(regex, lob, handle, glo); });
    expect_failure([&](auto lob) { return lxkRegexpCountLob(regex, lob, 1, handle, glo); });
    expect_failure(
        [&](auto lob) { return lxkRegexpSubstrLobNSub(regex, lob, 1, 1, 0, handle, glo); });
    expect_failure(
        [&](auto lob) { return lxkRegexpReplaceLob(regex, lob, "", 0, 1, 0, handle, glo); });
  }

  // Removing "b" leaves five bytes to write where three fit. The replacement then returns 0, but
  // the plain copy for a start past the end returns the 3 bytes that were written.
  const auto with_full_target = [&](ub8 position) {
    LargeObject object("aaaaab", 1, 16);
    object.writable_bytes = 3;
    return lxkRegexpReplaceLob(pattern.get(), &object.lob, "", 0, position, 0, handle, glo);
  };
  EXPECT_EQ(with_full_target(1), 0);
  EXPECT_EQ(with_full_target(99), 3);
  EXPECT_EQ(locale.status(), LX_STATUS_MATCH_FAILED);
}

TEST(LargeObject, WritesOneEmptyPieceForNoSubstring) {
  const Locale locale;
  LargeObject object("abc", 1, 16);
  EXPECT_EQ(lxkRegexpSubstrLobNSub(Pattern(locale, "x").get(), &object.lob, 1, 1, 0,
                                   locale.handle(), locale.glo()),
            0);
  // The target is called once even for an empty result, and so a target that refuses is noticed
  // below although there is nothing to store.
  EXPECT_EQ(object.writes, 1);
  EXPECT_EQ(locale.status(), LX_STATUS_OK);

  object.writable_bytes = 0;
  lxkRegexpSubstrLobNSub(Pattern(locale, "x").get(), &object.lob, 1, 1, 0, locale.handle(),
                         locale.glo());
  EXPECT_EQ(locale.status(), LX_STATUS_MATCH_FAILED);
}

TEST(Callbacks, ThatUseTheLibraryLeaveTheStatusOfTheCall) {
  Locale locale;
  Pattern pattern(locale, "a");
  // It captures nothing and takes the locale through the context pointer, so the callbacks that
  // use it can be plain functions.
  static constexpr auto kCallBackIn = [](void* context) {
    // This inner search succeeds on the same handles, and its good status must not replace the
    // failure of the outer call.
    EXPECT_EQ(Pattern(*static_cast<Locale*>(context), "b").find("b"), "<b>");
  };

  LargeObject object("abc", 1, 16);
  object.unreadable_from = 0;
  object.lob.write_context = &locale;
  object.lob.write = [](ub8, ub8*, void*, ub8, void* context, ub4) -> ub2 {
    kCallBackIn(context);
    return 0;
  };
  lxkRegexpSubstrLobNSub(pattern.get(), &object.lob, 1, 1, 0, locale.handle(), locale.glo());
  EXPECT_EQ(locale.status(), LX_STATUS_MATCH_FAILED);

  const auto allocate = [](void* context, size_t size) {
    kCallBackIn(context);
    return std::malloc(size);
  };
  // One byte over the limit and without a match, so the cut comes from copying alone. The
  // allocator runs library code in between, and the status must still report the cut.
  const std::string too_long(LXREG_MAX_ALLOCATED_RESULT + 1, 'x');
  ub1* out = nullptr;
  lxkRegexpReplace(pattern.get(), &out, 0, too_long.data(), too_long.size(), "", 0, 1, 0, allocate,
                   &locale, locale.handle(), locale.glo());
  // The block came from std::malloc in the callback, so std::free has to release it.
  std::free(out);
  EXPECT_EQ(locale.status(), LX_STATUS_OUTPUT_TOO_SMALL);
}

TEST(LargeObject, WithShiftBytesIsSearchedButNotRewritten) {
  const Locale locale(".IBM930");
  LargeObject object(locale.encode("漢字"), 1, 16);
  Pattern pattern(locale, "漢");
  EXPECT_TRUE(lxkRegexpLikeLob(pattern.get(), &object.lob, locale.handle(), locale.glo()));
  lxregreplace(pattern.get(), nullptr, 0, nullptr, 0, &object.lob, "", 0, 0, 0, nullptr, 0, nullptr,
               nullptr, locale.handle(), locale.glo());
  EXPECT_EQ(locale.status(), LX_STATUS_MATCH_FAILED);
  // The replacement is refused before the first piece is written, so the target stays empty.
  EXPECT_EQ(object.written, "");
}

TEST(LargeObject, WithoutALengthIsSearchedAsEmptyButCopiedWhole) {
  const Locale locale;
  LargeObject object("abcde", 1, 2);
  // Without the callback the search sees no text and finds no "b". The copy reads on until the
  // object ends, and so all five bytes arrive.
  object.lob.length = nullptr;
  EXPECT_EQ(lxkRegexpReplaceLob(Pattern(locale, "b").get(), &object.lob, "-", 1, 1, 0,
                                locale.handle(), locale.glo()),
            5);
  EXPECT_EQ(object.written, "abcde");
}

TEST(LargeObject, OfVaryingWidthHasMatchesButNoPositions) {
  const Locale locale(".AL32UTF8");
  LargeObject object("añb", 1, 2);
  Pattern pattern(locale, "ñ.");
  EXPECT_TRUE(lxkRegexpLikeLob(pattern.get(), &object.lob, locale.handle(), locale.glo()));
  // A count would need character positions, which this object can't give. The plain yes or no
  // above does not.
  EXPECT_EQ(lxkRegexpCountLob(pattern.get(), &object.lob, 1, locale.handle(), locale.glo()), 0);
  // Asking for the place of the match is enough to make the search unusable, even where it would
  // succeed without that.
  lxregsub whole;
  EXPECT_EQ(lxregmatch(pattern.get(), nullptr, 0, &object.lob, 0, 0, nullptr, nullptr, &whole, 1,
                       locale.handle(), 0, locale.glo()),
            LXREG_ERROR_UNUSABLE);

  // An empty match is found, but not passed.
  Pattern empty(locale, "x*");
  EXPECT_TRUE(lxkRegexpLikeLob(empty.get(), &object.lob, locale.handle(), locale.glo()));
  const auto replace = [&](ub8 occurrence) {
    object.written.clear();
    lxregreplace(empty.get(), nullptr, 0, nullptr, 0, &object.lob, "-", 1, 0, occurrence, nullptr,
                 0, nullptr, nullptr, locale.handle(), locale.glo());
    return object.written;
  };
  // One replacement at the start needs no step over a character. Replacing all of them does, and
  // it fails before anything is written.
  EXPECT_EQ(replace(1), "-añb");
  EXPECT_EQ(replace(0), "");
  EXPECT_EQ(locale.status(), LX_STATUS_MATCH_FAILED);
}

TEST(Window, IsReadAgainUnlessThePositionIsWellInside) {
  LargeObject object("0123456789", 1, 4);
  ub1 buffer[4];
  ub8 start = 0;
  ub8 end = 0;
  const auto place = [&](ub8 position, ub8 need, const lxreglob* lob) -> ptrdiff_t {
    const ub1* found = lxregmatgpt(buffer, 4, position, &start, &end, 12, need, lob);
    return found == nullptr ? -1 : found - buffer;
  };
  // Without an object the position itself is the index, and it is checked against the total of 12
  // and not against the buffer.
  EXPECT_EQ(place(4, 0, nullptr), 4);
  EXPECT_EQ(place(13, 0, nullptr), -1);
  EXPECT_EQ(place(2, 0, &object.lob), 0);
  // The window holds 2 to 5. Position 3 with 2 more reaches 5, which is before the end at 6, so
  // nothing is read.
  EXPECT_EQ(place(3, 2, &object.lob), 1);
  EXPECT_EQ(object.reads, 1);
  // A position right at the start of the window is read again, and so is 3 with 3 more, which
  // reaches the end at 6. That makes three reads.
  EXPECT_EQ(place(2, 0, &object.lob), 0);
  EXPECT_EQ(place(3, 3, &object.lob), 0);
  EXPECT_EQ(object.reads, 3);
  EXPECT_EQ(place(8, 0, &object.lob), 0);
  // The object ends at 10, earlier than the total of 12 claims. The end itself is still a valid
  // place, but 11 and 12 are not.
  EXPECT_EQ(place(10, 0, &object.lob), 2);
  EXPECT_EQ(place(11, 0, &object.lob), -1);
  EXPECT_EQ(place(12, 0, &object.lob), -1);
  // The failed requests leave the last good window in place.
  EXPECT_EQ(std::pair(start, end), std::pair(8UL, 10UL));

  // The result is the number of bytes in the line feed, 2 in a wide set, and 0 when too few bytes
  // are left to hold it.
  EXPECT_EQ(lxregmatchknl("\n", 1, 0), 1);
  EXPECT_EQ(lxregmatchknl("\0\n", 2, 1), 2);
  EXPECT_EQ(lxregmatchknl("\n", 0, 0) + lxregmatchknl("\0\n", 1, 1), 0);
}

}  // namespace
}  // namespace tessel::test
