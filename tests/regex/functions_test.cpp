// Occurrences, positions, replacing and the SQL functions, for subjects in memory.
#include <gtest/gtest.h>
#include <tesselcore/collation_names.h>
#include <tesselcore/locale_loader.h>

#include <cstring>

#include "support/exact_buffer.h"
#include "support/host_allocator.h"
#include "support/patterns.h"
#include "support/text_sets.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;

// Runs compiled patterns over subjects in memory and checks the counts, positions, substrings and
// replaced texts, along with the status left in the locale. Subjects are first encoded in the set
// of the handle, and expected offsets are in bytes while positions count characters from 1.
// Functions that return text take the address of a pointer: with a buffer they write there, and
// without one they point into the subject or allocate. The status belongs to the latest call, so
// it is read right after it.
ub4 count(const Locale& locale, const char* pattern, const std::string& subject,
          const char* letters = "", ub4 position = 1) {
  const ExactBuffer bytes(locale.encode(subject));
  // The temporary Pattern lives until the end of the full expression, so its record stays valid
  // during the call.
  return lxkRegexpCount(Pattern(locale, pattern, letters).get(), bytes.data(), bytes.size(),
                        position, locale.handle(), locale.glo());
}

TEST(Occurrences, StepOverEmptyMatchesButNotOverAFinalLineFeed) {
  const Locale locale;
  // Empty matches lie before "b", before "c" and at the end, which makes three. The second is
  // marked here, and a fourth does not exist.
  EXPECT_EQ(Pattern(locale, "a*").find("bc", 2), "b<>c");
  EXPECT_EQ(Pattern(locale, "a*").find("bc", 4), "none");
  EXPECT_EQ(count(locale, "x*", "ab"), 3);
  // The places before "a" and before the line feed count, but the one after the final line feed
  // does not.
  EXPECT_EQ(count(locale, "x*", "a\n"), 2);
  // Lines start at offsets 0, 1, 2 and 4.
  EXPECT_EQ(count(locale, "^", "\n\na\nb", "m"), 4);
  EXPECT_EQ(count(locale, "aa", "aaaaa", "", 2), 2);
  // A start beyond the last character finds nothing, although "x*" could match empty there. An
  // empty subject gives 0 in the same way.
  EXPECT_EQ(count(locale, "x*", "ab", "", 3), 0);
  EXPECT_EQ(count(locale, "x*", ""), 0);
}

TEST(Execute, ReportsOffsetsPositionsAndShiftStates) {
  const Locale locale(".IBM930");
  Pattern pattern(locale, "(x)?(字)(B)");
  // The bytes are A at 0, a shift-out at 1, the two double-byte characters at 2 and 4, a shift-in
  // at 6, then B at 7 and C at 8.
  const std::string subject = locale.encode("A漢字BC");
  const auto execute = [&](ub8 start, ub8 occurrence, ub2 mode, lxregsub* groups, ub2 entries) {
    ub8 ends[2] = {99, 99};
    EXPECT_EQ(lxregexec(pattern.get(), subject.data(), subject.size(), nullptr, start, occurrence,
                        &ends[0], &ends[1], mode, groups, entries, locale.handle(), locale.glo()),
              LXREG_MATCH);
    return std::pair(ends[0], ends[1]);
  };
  lxregsub groups[20];
  // Filling the entries with ones shows that those without a match are cleared, and not just left
  // alone.
  std::memset(groups, 0xFF, sizeof groups);
  // The start at offset 4 is inside the shifted run, so the search has to know the state there
  // without having passed the shift-out.
  EXPECT_EQ(execute(4, 1, LXREG_OFFSETS, groups, 20), std::pair(4UL, 8UL));
  EXPECT_EQ(execute(0, 1, LXREG_POSITIONS, nullptr, 0), std::pair(3UL, 5UL));
  // Occurrence 0 reports an empty match at the start position.
  EXPECT_EQ(execute(0, 0, LXREG_POSITIONS, nullptr, 0), std::pair(1UL, 1UL));
  const auto fields = [&](int number) {
    const lxregsub& group = groups[number];
    return std::vector<ub8>{group.set,          group.start,  group.end, group.start_position,
                            group.end_position, group.shifted};
  };
  // The group ends at 7 because the shift-in at 6 is counted with it, and the last field says that
  // it starts in the shifted state.
  EXPECT_EQ(fields(2), (std::vector<ub8>{1, 4, 7, 3, 4, 1}));
  EXPECT_EQ(fields(3), (std::vector<ub8>{1, 7, 8, 4, 5, 0}));
  // Group 1 took no part in the match and number 19 is not in the pattern, yet both entries are
  // zeroed.
  EXPECT_EQ(fields(1), std::vector<ub8>(6));
  EXPECT_EQ(fields(19), std::vector<ub8>(6));
}

TEST(Execute, TellsWhyItCannotSearch) {
  const Locale locale;
  Pattern pattern(locale, "a");
  const auto execute = [&](const char* subject, ub8 start, lxcollid collation) {
    return lxregexec2(pattern.get(), subject, 1, nullptr, start, 1, nullptr, nullptr, LXREG_OFFSETS,
                      nullptr, 0, locale.handle(), collation, locale.glo());
  };
  EXPECT_EQ(execute(nullptr, 0, LX_COLL_BINARY), LXREG_ERROR_UNUSABLE);
  EXPECT_EQ(execute("a", 2, LX_COLL_BINARY), LXREG_NO_MATCH);
  EXPECT_EQ(execute("a", 0, 16000), LXREG_ERROR_COLLATION);
  // A count of 0 can mean no match or a failure, and only the status tells them apart.
  EXPECT_EQ(lxkRegexpCount2(pattern.get(), "a", 1, 1, locale.handle(), 16000, locale.glo()), 0);
  EXPECT_EQ(locale.status(), LX_STATUS_UNKNOWN_COLLATION);
}

TEST(Functions, TakeACollationIdInPlaceOfTheHandles) {
  const Locale locale(".AL32UTF8");
  lxhnd* const handle = locale.handle();
  lxglo* const glo = locale.glo();
  const lxcollid id = lxGetCollationID("BINARY_AI", 9, glo);
  const std::string text = "un Été";
  lxregex regex;
  ASSERT_EQ(lxkRegexpComp2(&regex, "ete", 3, 0, "", 0, 0, nullptr, handle, id, glo), 0);
  // Without the id the collation of the handle applies, and there "ete" does not equal the
  // accented text.
  EXPECT_FALSE(lxkRegexpLike(&regex, text.data(), text.size(), handle, glo));
  EXPECT_TRUE(lxkRegexpLike2(&regex, text.data(), text.size(), handle, id, glo));
  EXPECT_EQ(lxkRegexpCount2(&regex, text.data(), text.size(), 1, handle, id, glo), 1);
  // The match covers characters 4 to 6, and the position after it is asked for, hence 7.
  EXPECT_EQ(lxkRegexpInstrNSub2(&regex, text.data(), text.size(), 1, 1, 0, 1, handle, id, glo), 7);
  // Five bytes hold either result exactly: the accented letters take two bytes each and "t" one,
  // and "un an" has five letters.
  const ExactBuffer result(5);
  ub1* out = result.data();
  EXPECT_EQ(result.text(lxkRegexpSubstrNSub2(&regex, &out, 5, text.data(), text.size(), 1, 1, 0,
                                             handle, id, glo)),
            "Été");
  EXPECT_EQ(result.text(lxkRegexpReplace2(&regex, &out, 5, text.data(), text.size(), "an", 2, 1, 0,
                                          nullptr, nullptr, handle, id, glo)),
            "un an");
  // This record is a plain local and not held by a Pattern, so it has to be released by hand.
  lxkRegexpFree(&regex);
}

TEST(SingleSearch, HonoursTheLineStartOnlyForAMultiLineCaret) {
  const Locale locale;
  const auto search = [&](const char* text, const char* letters, ub2 line_start) {
    return lxregmatch(Pattern(locale, text, letters).get(), "a\nb", 3, nullptr, 2, line_start,
                      nullptr, nullptr, nullptr, 0, locale.handle(), 0, locale.glo());
  };
  // The search starts at offset 2, right behind the line feed, but does not look back for it. The
  // caller has to say that a line starts there, and with 0 the same caret fails.
  EXPECT_EQ(search("^b", "m", 1), LXREG_MATCH);
  EXPECT_EQ(search("^b", "m", 0), LXREG_NO_MATCH);
  EXPECT_EQ(search("^b", "", 1), LXREG_NO_MATCH);
  EXPECT_EQ(search("\\Ab", "m", 1), LXREG_NO_MATCH);
}

TEST(Replace, ExpandsTheReplacement) {
  // Groups that matched nothing, and numbers above the last group, expand to nothing. In a pattern
  // without groups "\1" stays as it is, as do "\0" and a backslash at the end, while a doubled one
  // becomes single. For "x*" on "axb" the match of "x" is followed by another empty one before
  // "b". A position of 0 or past the end, or an occurrence that doesn't exist, returns the subject
  // unchanged.
  const struct {
    const char* pattern;
    const char* subject;
    const char* replacement;
    const char* expected;
    ub4 position = 1;
    ub4 occurrence = 0;
  } kCases[] = {{"(a)(b)|(c)", "ab c", "[\\2\\1\\3\\9]", "[ba] [c]"},
                {"a", "a", "\\1\\0\\\\1\\", "\\1\\0\\1\\"},
                {"x*", "axb", "-", "-a--b-"},
                {"^", "\na", "-", "-\na"},
                {"a", "aaaa", "-", "aa-a", 2, 2},
                {"a", "aa", "-", "aa", 1, 3},
                {"a", "aa", "-", "aa", 0},
                {"$", "aa", "-", "aa", 3}};
  const Locale locale;
  for (const auto& each : kCases) {
    EXPECT_EQ(Pattern(locale, each.pattern)
                  .replace(each.subject, each.replacement, each.position, each.occurrence),
              each.expected)
        << each.pattern;
  }
  // Two bytes are added at a time up to 1200, which makes 600 references and so 600 letters.
  std::string references;
  while (references.size() < 1200) references += "\\1";
  EXPECT_EQ(Pattern(locale, "(a)").replace("a", references), std::string(600, 'a'));
}

TEST(Functions, CountCharactersInEveryKindOfSet) {
  for (const SetKind& set : kSetKinds) {
    SCOPED_TRACE(set.name);
    const SetLocale locale(set.name);
    const std::string s = set.small;
    const std::string w = set.longest;
    // The search starts at the second character, where no pair fits. The match is the small
    // character with the long one after it, and the two characters in front are copied.
    EXPECT_EQ(Pattern(locale, "(.)(" + w + ")").replace(w + w + s + w + "ab", "\\2x\\1" + s, 2),
              w + w + w + "x" + s + s + "ab");
    // Empty matches fall between characters and never between the bytes of one.
    EXPECT_EQ(Pattern(locale, "").replace(w + s, "-"), "-" + w + "-" + s + "-");

    Pattern pattern(locale, "(" + w + "+)(x)?");
    const ExactBuffer subject(locale.encode(w + "a" + s + w + w + "b"));
    const auto instr = [&](ub4 position, ub4 occurrence, ub2 group, ub2 after) {
      return lxkRegexpInstrNSub(pattern.get(), subject.data(), subject.size(), position, occurrence,
                                group, after, locale.handle(), locale.glo());
    };
    // The six characters are the long one, "a", the small one, the long one twice and "b". From
    // position 1 the second match starts at 4, and from 5 just the rest of that run is left.
    EXPECT_EQ(instr(1, 2, 0, 0), 4);
    EXPECT_EQ(instr(5, 1, 1, 0), 5);
    // Any non-zero value asks for the position after the match, so 7 works like 1.
    EXPECT_EQ(instr(2, 1, 1, 7), 6);
    // Each of these is zero on its own: position 0, a start past the end, occurrence 0 and an
    // occurrence too many. The next line does the same for an unmatched and an unknown group.
    EXPECT_EQ(instr(0, 1, 0, 0) + instr(7, 1, 0, 0) + instr(1, 0, 0, 0) + instr(1, 3, 0, 0), 0);
    EXPECT_EQ(instr(1, 1, 2, 0) + instr(1, 1, 3, 0), 0);
  }
  const Locale units(".AL16UTF16");
  // Position 2 must not lead into the middle of the first surrogate pair.
  EXPECT_EQ(Pattern(units, "").replace("𠄌𠄌", "-", 2), "𠄌-𠄌-");
}

// In every size of buffer: the longest run of whole characters, and a status unless that is all.
TEST(Functions, CutTheirResultsBetweenCharacters) {
  for (const SetKind& set : kSetKinds) {
    const SetLocale locale(set.name);
    const std::string w = set.longest;
    const std::vector<std::string> characters = {"a", w, w, "b"};
    const std::string whole = locale.encode("a" + w + w + "b");
    const std::string with = locale.encode(w + w);
    const std::string short_subject = locale.encode("axb");
    for (size_t size = 1; size <= whole.size(); ++size) {
      SCOPED_TRACE(set.name + " in "s + std::to_string(size));
      std::string fitting;
      for (const std::string& next : characters) {
        // The whole prefix is encoded anew, because in a set with shift bytes the size is not the
        // sum of its characters. The closing shift byte has to fit as well.
        if (locale.encode(fitting + next).size() > size) break;
        fitting += next;
      }
      const ExactBuffer buffer(size);
      ub1* out = buffer.data();
      // The call under test is the argument, so it has finished before the status is read here.
      const auto expect_cut = [&](size_t length) {
        EXPECT_EQ(locale.status(), size < whole.size() ? LX_STATUS_OUTPUT_TOO_SMALL : 0);
        EXPECT_EQ(buffer.text(length), locale.encode(fitting));
      };
      const auto replace = [&](const std::string& subject, ub4 position) {
        return lxkRegexpReplace(Pattern(locale, "x").get(), &out, size, subject.data(),
                                subject.size(), with.data(), with.size(), position, 0, nullptr,
                                nullptr, locale.handle(), locale.glo());
      };
      // Three ways lead to the same text and must cut it alike: inserting the replacement, copying
      // the subject unchanged for position 0, and copying out a substring.
      expect_cut(replace(short_subject, 1));
      expect_cut(replace(whole, 0));
      expect_cut(lxkRegexpSubstrNSub(Pattern(locale, ".+").get(), &out, size, whole.data(),
                                     whole.size(), 1, 1, 0, locale.handle(), locale.glo()));
    }
  }
}

TEST(Replace, KeepsWhatTheSubjectsEndHasLeftOfACharacter) {
  for (const SetKind& set : kSetKinds) {
    const SetLocale locale(set.name);
    // A set whose longest character is a single byte has nothing that could be cut.
    if (!locale.shift_sensitive() && locale.encode(set.longest).size() == 1) continue;
    std::string cut = locale.encode(set.longest);
    // With shift bytes the last byte is the closing shift, so two go to leave half a character.
    // Elsewhere one is enough.
    cut.resize(cut.size() - (locale.shift_sensitive() ? 2 : 1));
    const std::string subject = locale.encode("a") + cut;
    const std::string with = locale.encode("b");
    const std::string expected = with + cut;
    // One byte too few, exactly enough, and one to spare. When the remainder doesn't fit, it is
    // left out as a whole.
    for (size_t size = expected.size() - 1; size <= expected.size() + 1; ++size) {
      SCOPED_TRACE(set.name + " in "s + std::to_string(size));
      const ExactBuffer buffer(size);
      ub1* out = buffer.data();
      const size_t length = lxkRegexpReplace(Pattern(locale, "a").get(), &out, size, subject.data(),
                                             subject.size(), with.data(), with.size(), 1, 0,
                                             nullptr, nullptr, locale.handle(), locale.glo());
      const bool fits = size >= expected.size();
      EXPECT_EQ(buffer.text(length), fits ? expected : with);
      EXPECT_EQ(locale.status(), fits ? LX_STATUS_OK : LX_STATUS_OUTPUT_TOO_SMALL);
    }
  }
}

TEST(Substr, PointsIntoTheSubjectOrEndsItsCopyWithZeros) {
  const Locale locale;
  Pattern pattern(locale, "a(b+)");
  const char subject[] = "ab abbc";
  const auto substr = [&](ub1*& out, size_t size) {
    return lxkRegexpSubstrNSub(pattern.get(), &out, size, subject, 7, 1, 2, 1, locale.handle(),
                               locale.glo());
  };
  ub1* out = nullptr;
  EXPECT_EQ(substr(out, 0), 2);
  // With size 0 nothing is copied. The second match starts at offset 3, and its group one byte
  // later.
  EXPECT_EQ(static_cast<void*>(out), subject + 4);
  const ExactBuffer buffer(5);
  out = buffer.data();
  EXPECT_EQ(substr(out, 5), 2);
  // Two zeros follow the copy, and the fifth byte keeps the 0xA5 that the buffer was filled with.
  EXPECT_EQ(buffer.text(), "bb\0\0\xA5"s);
}

TEST(Replace, AllocatesItsResultWhenGivenNoBuffer) {
  const Locale locale;
  Pattern pattern(locale, "a");
  // The block takes the size that was asked for and is filled with "?", so its final content shows
  // both the request and what was written.
  const auto allocate = [](void* block, size_t size) -> void* {
    return static_cast<std::string*>(block)->assign(size, '?').data();
  };
  const auto replace = [&](const std::string& subject, std::string_view with) {
    std::string block;
    ub1* out = nullptr;
    const size_t length =
        lxkRegexpReplace(pattern.get(), &out, 0, subject.data(), subject.size(), with.data(),
                         with.size(), 1, 0, allocate, &block, locale.handle(), locale.glo());
    EXPECT_EQ(static_cast<void*>(out), block.data());
    return std::pair(length, block);
  };
  EXPECT_EQ(replace("bab", "xy"), std::pair(4UL, "bxyb"s));
  // An empty result still asks for one byte, which then stays unwritten.
  EXPECT_EQ(replace("aa", ""), std::pair(0UL, "?"s));
  // The full result would be 40000 bytes. It is cut at the limit and the status says so.
  EXPECT_EQ(replace(std::string(20000, 'a'), "xy").first, LXREG_MAX_ALLOCATED_RESULT);
  EXPECT_EQ(locale.status(), LX_STATUS_OUTPUT_TOO_SMALL);
}

TEST(Memory, EveryFailedAllocationIsReportedAndNothingLeaks) {
  const Locale locale;
  // The loop in front makes the search need memory, and the forty counted branches do the same for
  // compiling.
  std::string text = "^(a|b)*c";
  for (int left = 40; left > 0; --left) text += "|x{2}";
  const std::string subject = std::string(1000, 'a') + "c";
  ASSERT_EQ(Pattern(locale, text).code(), 0);  // loads what the fixture needs
  // The callback returns false for a run in which an allocation failed and true once the whole
  // replacement came through.
  for_each_allocation_failure([&] {
    Pattern pattern(locale, text);
    if (pattern.code() != 0) {
      EXPECT_EQ(pattern.code(), LXREG_ERROR_TOO_COMPLEX);
      return false;
    }
    ub1* out = nullptr;
    // Here the start is an offset from 0. The match is the whole subject, and the group keeps its
    // last round, so the result is "<a>".
    const size_t length =
        lxregreplace(pattern.get(), &out, 0, subject.data(), subject.size(), nullptr, "<\\1>", 4, 0,
                     0, nullptr, 0, nullptr, nullptr, locale.handle(), locale.glo());
    EXPECT_EQ(std::string(out, out + length), locale.status() == 0 ? "<a>" : "");
    // No allocator was passed, so the library allocated the result and its own function has to
    // release it.
    lxldfre(nullptr, out);
    return length != 0;
  });
}

// Many small ones would cost more time than the search.
TEST(Memory, IsTakenInAFewBlocksHoweverDeepASearchGoes) {
  const Locale locale;
  Pattern pattern(locale, "(a|b)*$");
  size_t blocks = 0;
  // The hook is set after compiling, so only blocks for the search are counted.
  pattern.get()->memory.allocate_context = &blocks;
  pattern.get()->memory.allocate = [](void* count, size_t size) {
    ++*static_cast<size_t*>(count);
    return lxldalc(nullptr, size);
  };
  // Each character is one more round of a loop with a choice in it, so a block for each would come
  // to at least 100000.
  const std::string text(100'000, 'a');
  EXPECT_TRUE(pattern.find(text).starts_with("<" + text + ">"));
  EXPECT_LT(blocks, 50);
}

}  // namespace
}  // namespace tessel::test
