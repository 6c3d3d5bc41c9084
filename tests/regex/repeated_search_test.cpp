// After a few searches an expression keeps what it has found out. That must change no result, and
// be of use only under the same settings and the same language data.
#include <gtest/gtest.h>
#include <malloc.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <memory>
#include <random>
#include <tuple>
#include <utility>
#include <vector>

#include "locale/format/sort.h"
#include "regex/match/kept_plan.h"
#include "support/exact_buffer.h"
#include "support/patterns.h"
#include "support/private_data.h"
#include "support/threads.h"

namespace tessel::test {
namespace {

// More than it takes until an expression keeps anything.
constexpr int kManySearches = 50;

// The result, and where the match is.
using Finding = std::tuple<sb4, ub8, ub8>;

// The offsets count bytes from 0, and the end lies behind the last byte. They are set to 0
// beforehand, so that two searches without a match compare equal if the call leaves them alone.
Finding search(const lxregex& regex, const std::string& value, const Locale& locale) {
  const ExactBuffer exact(value);
  ub8 start = 0;
  ub8 end = 0;
  const sb4 result = lxregexec(&regex, exact.data(), exact.size(), nullptr, 0, 1, &start, &end,
                               LXREG_OFFSETS, nullptr, 0, locale.handle(), locale.glo());
  return {result, start, end};
}

// The empty value is enough, since the number of searches matters here and not what they find.
void search_often(const lxregex& regex, const Locale& locale) {
  for (int count = 0; count < kManySearches; ++count) search(regex, "", locale);
}

class RepeatedSearchIn : public testing::TestWithParam<const char*> {};

// Compares an expression that has been searched with many times against a new one of the same
// text. The new one serves as the standard, so no expected results have to be written down for the
// random patterns.
TEST_P(RepeatedSearchIn, FindsWhatTheFirstSearchDoes) {
  constexpr const char* kSorts[] = {"BINARY",
                                    "GERMAN",
                                    "FRENCH",
                                    "CZECH",
                                    "DANISH",
                                    "RUSSIAN",
                                    "TURKISH",
                                    "GERMAN_CI",
                                    "FRENCH_AI",
                                    "BINARY_CI",
                                    "MULTILINGUAL",
                                    "UCA1500_DUCET",
                                    "HUNGARIAN",
                                    "CODED_THAI",
                                    "GENERIC_BASELETTER",
                                    "UCA1400_DANISH",
                                    "MULTILINGUAL_SPANISH"};
  constexpr const char* kTokens[] = {
      "a",   "on",  "s",   "ß",     "ss",    "é",           "Я",     "ch",      "n ",
      "漢",  "-",   "@",   "a-b",   "[0-9]", "[a-z]",       "[^ch]", "[[=e=]]", "[а-я]",
      "\\w", "\\D", ".",   "^",     "$",     "(",           ")",     "|",       "*",
      "+",   "?",   "{2}", "{1,3}", "\\1",   "[[:alpha:]]", "[ß漢]", "[s-z]"};
  // The order matters: a value draws on the first 3, 6 and so on up to all 27, so the early values
  // consist of a few plain letters and match more often.
  constexpr const char* kCharacters[] = {
      "a", "o", "n", "s", "c",      "h",      "C", "3",      "-",  " ",  "@", "b", "ß", "é",
      "É", "я", "Я", "ﬁ", "\u0100", "\u0300", "ŉ", "\u2000", "漢", "\n", "z", "y", "д"};
  const std::string set = GetParam();
  // The seed comes from the name of the set, so each set has its own patterns and a failure can be
  // repeated.
  std::seed_seq seed(set.begin(), set.end());
  std::mt19937 random(seed);
  for (const char* sort : kSorts) {
    Locale locale(set.c_str());
    locale.set(LX_ITEM_SORT, sort);
    for (int round = 0; round < 60; ++round) {
      std::string text;
      for (size_t left = 1 + random() % 5; left > 0; --left) {
        text += kTokens[random() % std::size(kTokens)];
      }
      const char* letters = random() % 3 == 0 ? "i" : "";
      Pattern used(locale, text, letters);
      // Tokens put together at random often make no valid pattern, such as a lone parenthesis.
      if (used.code() != 0) continue;
      search_often(*used.get(), locale);
      for (size_t variety = 3; variety <= std::size(kCharacters); variety += 3) {
        std::string value;
        for (size_t left = random() % 9; left > 0; --left) {
          value += kCharacters[random() % variety];
        }
        if (random() % 16 == 0) {
          // Seven doublings make the value 128 times as long, up to 1024 characters, so that long
          // texts are covered too.
          for (int doublings = 0; doublings < 7; ++doublings) value += value;
        }
        const std::string encoded = locale.encode(value);
        // Compiled anew for each value. If it were kept, it would gather findings of its own and
        // no longer be a standard.
        Pattern fresh(locale, text, letters);
        SCOPED_TRACE(text + " (" + letters + ") on " + value + " under " + sort + set);
        const Finding expected = search(*fresh.get(), encoded, locale);
        ASSERT_EQ(search(*used.get(), encoded, locale), expected);
        // This call only says whether there is a match, and it must agree with the search that
        // also gives the place.
        ASSERT_EQ(lxkRegexpLike(used.get(), encoded.data(), encoded.size(), locale.handle(),
                                locale.glo()),
                  std::get<0>(expected) == LXREG_MATCH);
      }
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Sets, RepeatedSearchIn,
                         testing::Values(".AL32UTF8", ".ISO-8859-15", ".AL16UTF16", ".KOI8-R",
                                         ".SHIFT-JIS", ".IBM930"));

// The bytes begin a character but do not complete it properly. The test does not say what such a
// character should match, only that the answer of the first search stays the same in the later
// ones.
TEST(RepeatedSearch, TakesAMalformedCharacterForWhatItWas) {
  for (const auto& [sort, text] : {std::pair("CODED_JAPANESE", "[A-Z]"),  // takes the second byte
                                   {"BINARY", "[a-ÿ]"},                   // which ends at C3 BF
                                   {"BINARY", "[^é-я]"}}) {
    Locale locale(".AL32UTF8");
    locale.set(LX_ITEM_SORT, sort);
    for (const char* value : {"\xC2\x41", "\xC3\x41", "\xC3\xFF", "\xD1\xFF"}) {
      // A new pattern for each value, so that the first search is really made before anything is
      // kept.
      Pattern pattern(locale, text);
      const Finding first = search(*pattern.get(), value, locale);
      for (int count = 0; count < kManySearches; ++count) {
        ASSERT_EQ(search(*pattern.get(), value, locale), first) << text;
      }
    }
  }
}

TEST(RepeatedSearch, TakesAContractionWhole) {
  for (const char* sort : {"CZECH", "MULTILINGUAL_SPANISH", "UCA1400_TSPANISH"}) {
    Locale locale(".AL32UTF8");
    locale.set(LX_ITEM_SORT, sort);
    const Pattern pattern(locale, "[^x]");
    // Both subjects take turns, so each is searched before and after something is kept. What is
    // kept about "c" must not hide that an "h" behind it makes one element.
    for (int count = 0; count < kManySearches; ++count) {
      ASSERT_EQ(pattern.find("cha"), "<ch>a") << sort;
      ASSERT_EQ(pattern.find("cah"), "<c>ah") << sort;
    }
  }
}

TEST(RepeatedSearch, TakesBothHalvesOfACharacterInCesu8) {
  Locale locale(".UTF8");
  locale.set(LX_ITEM_SORT, "MULTILINGUAL");
  Pattern pattern(locale, "[^x]");
  // In this set 𠄌 is written as two surrogates of three bytes each. The match must end at 6, not
  // at 3 between the halves.
  EXPECT_EQ(search(*pattern.get(), locale.encode("𠄌a"), locale), Finding(LXREG_MATCH, 0, 6));
}

// Between shift bytes, nothing is kept of a list with such an entry.
TEST(RepeatedSearch, FindsANulThatAListWithAContractionLacks) {
  Locale locale(".IBM930");
  locale.set(LX_ITEM_SORT, "CZECH");
  Pattern pattern(locale, "^[^[.ch.]]");
  search_often(*pattern.get(), locale);
  // The subject is the one byte that ends the literal, a NUL given by the length 1.
  EXPECT_TRUE(lxkRegexpLike(pattern.get(), "", 1, locale.handle(), locale.glo()));
}

// Such a text takes millions of steps, unless it is seen that there is no hyphen.
TEST(RepeatedSearch, LooksAgainWhenTheFirstSearchTakesLong) {
  // Without a hyphen, each choice of a start, of a division between the two loops and of an end
  // fails. For 640 letters that is about 640³ / 6, or 44 million.
  const Locale locale("GERMAN_GERMANY.AL32UTF8");
  Pattern pattern(locale, ".+\\D+-");
  int checks = 0;
  pattern.get()->interrupt_context = &checks;
  // The count is never 0 after the increment, so the first call would already end the search.
  pattern.get()->interrupt = [](void* context) -> sword { return ++*static_cast<int*>(context); };
  EXPECT_EQ(pattern.find(std::string(640, 'a')), "none");
  EXPECT_EQ(checks, 0);
}

// Many are compiled and searched with once.
TEST(RepeatedSearch, TakesLittleMemoryBeforeItIsOfUse) {
  const Locale locale("GERMAN_GERMANY.AL32UTF8");
  size_t bytes = 0;
  // The context adds up the sizes requested and takes nothing off when a block is freed, so it is
  // the sum of all requests and not what is in use.
  const lxregmem memory{.allocate =
                            [](void* context, size_t size) {
                              *static_cast<size_t*>(context) += size;
                              return std::malloc(size);
                            },
                        .allocate_context = &bytes,
                        .free = [](void*, void* block) -> sword {
                          std::free(block);
                          return 1;
                        }};
  const std::string text = "^[A-Z]{2}[0-9]{6}$";
  lxregex regex{};
  ASSERT_EQ(
      lxregcomp(&regex, text.data(), text.size(), 0, 0, &memory, locale.handle(), locale.glo()), 0);
  search(regex, "AB123456", locale);
  // Allows for the program, two bytes for each state and a small rest. A plan kept after a single
  // search would go beyond that.
  EXPECT_LT(bytes, regex.program_length + regex.state_count * sizeof(ub2) + 200);
  lxregfree(&regex);
}

TEST(RepeatedSearch, HeedsSettingsThatChange) {
  Locale locale("GERMAN_GERMANY.ISO-8859-15");
  Pattern pattern(locale, "^[a-z]$");
  search_often(*pattern.get(), locale);
  // Whether "ä" lies between a and z depends on the sort: it is a kind of a in German and French,
  // comes after z in Swedish, and has a code above that of z in binary order.
  const auto expect_letter = [&](bool expected) {
    EXPECT_EQ(pattern.find("ä") != "none", expected) << locale.item(LX_ITEM_SORT);
  };
  expect_letter(true);
  for (const auto& [sort, has_letter] :
       {std::pair("SWEDISH", false), {"GERMAN", true}, {"BINARY", false}, {"FRENCH", true}}) {
    locale.set(LX_ITEM_SORT, sort);
    // Checked twice: first while just the plans of earlier settings can exist, then after enough
    // searches for one under the new setting.
    expect_letter(has_letter);
    search_often(*pattern.get(), locale);
    expect_letter(has_letter);
  }
}

// Gives out the same addresses again after clear().
struct Arena {
  // The table gets the address of this object, so an arena must stay where it is once it has been
  // made.
  Arena() {
    table.lxlfnalc = [](void* context, size_t bytes) -> void* {
      auto& self = *static_cast<Arena*>(context);
      const size_t start = self.used;
      // Rounds up to a multiple of 16, so 20 bytes take 32. The position advances even if the room
      // is used up, and later requests then fail too.
      self.used += (bytes + 15) / 16 * 16;
      return self.used <= self.room.size() ? &self.room[start] : nullptr;
    };
    // Freeing does nothing. The room comes back only as a whole, through clear().
    table.lxlfnfre = [](void*, void*) -> sword { return 1; };
    table.lxlfnacx = this;
    lxldini(&table);
  }
  // The bytes stay as they are, but the next blocks will overwrite them, so whatever lives in the
  // arena must be gone before.
  void clear() { used = 0; }

  std::vector<uint8_t> room = std::vector<uint8_t>(size_t{1} << 24);
  size_t used = 0;
  lxlfn table{};
};

// The data changes while its address stays the same. A plan that was recognized by the address
// alone would be taken for current and give the old answer.
TEST(RepeatedSearch, HeedsDataThatIsLoadedAgain) {
  const DataFolder folder;
  Arena arena;
  const std::string text = "^[a-z]$";
  const std::string value = "\xE9";  // é
  auto area = std::make_unique<PrivateArea>(&arena.table);
  const auto matches = [&](const lxregex& regex) {
    const lxhnd* handle = area->build("FRENCH_FRANCE.ISO-8859-15");
    boolean found = 0;
    // The answer of the last search counts, when a plan can be in use.
    for (int count = 0; count < kManySearches; ++count) {
      found = lxkRegexpLike(&regex, value.data(), value.size(), handle, area->glo());
    }
    return found != 0;
  };
  lxregex regex{};
  ASSERT_EQ(lxregcomp(&regex, text.data(), text.size(), 0, 0, nullptr,
                      area->build("FRENCH_FRANCE.ISO-8859-15"), area->glo()),
            0);
  EXPECT_TRUE(matches(regex));

  folder.edit<lxsortobj>("lx30003", [](lxsortobj& sort) {
    auto* weights =
        reinterpret_cast<uint8_t*>(&sort + 1) + sort.offsets[locale::kSortMajorPagesItem];
    const auto& latin = *reinterpret_cast<locale::SortPage*>(weights);
    // Gives é a weight just above that of z, which moves it out of the range.
    weights[latin.offset + 0xE9] = weights[latin.offset + 'z'] + 1;
  });
  const lxlobl* old_list = area->list();
  // The area lies in the arena, so it has to be destroyed before the room is given out again.
  area.reset();
  arena.clear();
  area = std::make_unique<PrivateArea>(&arena.table);
  // The pointer is only compared. With another address the test would not show what it is meant
  // to, so it stops here.
  ASSERT_EQ(area->list(), old_list);
  EXPECT_FALSE(matches(regex));
  lxregfree(&regex);
}

std::string repeat(std::string_view text, size_t times) {
  std::string repeated;
  while (times-- > 0) repeated += text;
  return repeated;
}

TEST(RepeatedSearch, IsSharedByThreads) {
  const Locale locale("GERMAN_GERMANY.AL32UTF8");
  Pattern pattern(locale, "[а-я]+ [[:alpha:]]+ö");
  const std::string found = "12 где schön";
  // Letters that are new to a plan replace it.
  const std::string long_texts[] = {repeat("wo ", 800), repeat("é ", 800), repeat("ω ", 800)};
  // Only the expression is shared, while each thread has a locale of its own.
  in_threads(4, [&] {
    const Locale own("GERMAN_GERMANY.AL32UTF8");
    for (int count = 0; count < 1000; ++count) {
      // "12 " takes 3 bytes, "где" 6, the space 1 and "schö" 5, which makes 15.
      ASSERT_EQ(search(*pattern.get(), found, own), Finding(LXREG_MATCH, 3, 15));
      // The text changes after every ten rounds, so plans are replaced while other threads search.
      // Each is 2400 bytes long and has no match of its own, so the match begins at 2403.
      const std::string& text = long_texts[count / 10 % 3];
      ASSERT_EQ(search(*pattern.get(), text + found, own),
                Finding(LXREG_MATCH, text.size() + 3, text.size() + 15));
    }
  });
}

// One that has begun to count may be overtaken by the thread that keeps the plan. To start again
// would replace what others are reading.
TEST(RepeatedSearch, KeepsWhatItHasWhenASearchIsCountedLate) {
  const Locale locale("GERMAN_GERMANY.AL32UTF8");
  Pattern pattern(locale, "[0-9]+");
  search_often(*pattern.get(), locale);
  regex::PlanKeeper::Entry& entry = regex::PlanKeeper::of(*pattern.get())->entries()[0];
  EXPECT_TRUE(entry.has_plan());
  // Asking the entry directly takes the place of the thread that comes late, so no race has to be
  // brought about.
  EXPECT_FALSE(entry.is_due(39, 1));
}

// Looks into the expression itself, since the results of a search do not show whether a plan was
// used.
size_t plans_of(const lxregex& regex) {
  return std::ranges::count_if(regex::PlanKeeper::of(regex)->entries(),
                               [](const auto& entry) { return entry.has_plan(); });
}

// It is made for each of them anyway. That of the first knows the letters of only one text.
TEST(RepeatedSearch, KeepsThePlanOfTheSecondLongText) {
  const Locale locale(".AL32UTF8");
  Pattern pattern(locale, "[0-9]+");
  for (const size_t plans : {0, 1, 1}) {
    search(*pattern.get(), std::string(2001, 'a'), locale);
    EXPECT_EQ(plans_of(*pattern.get()), plans);
  }
}

// Sessions in different languages may share an expression.
TEST(RepeatedSearch, KeepsAPlanForEachOfAFewSessions) {
  Locale locale("GERMAN_GERMANY.AL32UTF8");
  Pattern pattern(locale, "[[=o=]]+");
  size_t plans = 0;
  for (const char* sort : {"GERMAN", "BINARY", "CZECH", "FRENCH", "SWEDISH"}) {
    locale.set(LX_ITEM_SORT, sort);
    search_often(*pattern.get(), locale);
    // The number grows to four and stays there for the fifth sort, whose search must still give
    // the right result.
    EXPECT_EQ(plans_of(*pattern.get()), std::min<size_t>(++plans, 4)) << sort;
    EXPECT_EQ(search(*pattern.get(), "No 12", locale), Finding(LXREG_MATCH, 1, 2)) << sort;
  }
}

// A host may compile into memory that its processes share.
TEST(RepeatedSearch, WorksInAnotherProcessThanThatWhichKeepsAPlan) {
  // The expression lies in memory that both processes see, while blocks from malloc() belong to
  // one of them. An address kept by the child may therefore mean nothing in the parent.
  const Locale locale("GERMAN_GERMANY.AL32UTF8");
  constexpr size_t kRoom = 1 << 16;
  void* shared = mmap(nullptr, kRoom, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  ASSERT_NE(shared, MAP_FAILED);
  auto* next = static_cast<uint8_t*>(shared);
  const lxregmem memory{.allocate = [](void* context, size_t size) -> void* {
                          // Returns the current position and moves it on by the size. The blocks
                          // follow one another and are never given back.
                          return std::exchange(*static_cast<uint8_t**>(context),
                                               *static_cast<uint8_t**>(context) + size);
                        },
                        .allocate_context = &next,
                        .free = [](void*, void*) -> sword { return 1; }};
  lxregex regex{};
  // Compiled before the fork, so that both processes have the expression at the same address.
  ASSERT_EQ(lxregcomp(&regex, "[0-9]+", 6, 0, 0, &memory, locale.handle(), locale.glo()), 0);
  const pid_t child = fork();
  if (child == 0) {
    // Once the heap is used up, each block has an address of its own, which is not mapped here.
    mallopt(M_MMAP_THRESHOLD, 0);
    // The blocks are kept on purpose, so that those of the plan come to lie outside the heap that
    // the parent has as well.
    for (int block = 0; block < 10'000; ++block) static_cast<void>(!std::malloc(1000));
    search_often(regex, locale);
    // Leaves at once, without running the exit handlers that the child has inherited from the test
    // program.
    _exit(0);
  }
  // The child has to be done before its plan is counted.
  waitpid(child, nullptr, 0);
  EXPECT_EQ(plans_of(regex), 1U);
  search_often(regex, locale);
  // The parent sees the child's plan but does not rely on it. It keeps a second one for itself.
  EXPECT_EQ(plans_of(regex), 2U);
  EXPECT_EQ(search(regex, "No 12", locale), Finding(LXREG_MATCH, 3, 5));
  lxregfree(&regex);
  munmap(shared, kRoom);
}

// The program means the same wherever its bytes lie.
TEST(RepeatedSearch, WorksWithACopyOfTheProgram) {
  const Locale locale("GERMAN_GERMANY.AL32UTF8");
  Pattern pattern(locale, "[0-9]+");
  search_often(*pattern.get(), locale);
  // A shallow copy, which still shares all but the program with the pattern. It is not freed,
  // since the pattern does that.
  lxregex copy = *pattern.get();
  const ExactBuffer program(
      std::string(reinterpret_cast<char*>(copy.program), copy.program_length));
  copy.program = const_cast<ub1*>(reinterpret_cast<const ub1*>(program.data()));
  EXPECT_TRUE(lxkRegexpLike(&copy, "No 12", 5, locale.handle(), locale.glo()));
}

// A host may keep expressions as bytes, and put each back into the room that it had.
TEST(RepeatedSearch, WorksWithAProgramThatIsPutBack) {
  const Locale locale("GERMAN_GERMANY.AL32UTF8");
  const std::string text = "[0-9]+";
  Arena arena;
  // Freeing does nothing in the arena, so the program's bytes outlast lxregfree() as if they had
  // been put back.
  const lxregmem memory{arena.table.lxlfnalc, &arena, arena.table.lxlfnfre, &arena};
  lxregex regex{};
  ASSERT_EQ(
      lxregcomp(&regex, text.data(), text.size(), 0, 0, &memory, locale.handle(), locale.glo()), 0);
  search_often(regex, locale);
  // Taken before the expression is freed, so that its pointers and lengths are still at hand.
  const lxregex kept = regex;
  lxregfree(&regex);

  // What lies behind the program is another's by now.
  std::fill(kept.program + kept.program_length, &arena.room.back(), 1);
  const std::vector<uint8_t> room = arena.room;
  search_often(kept, locale);
  EXPECT_EQ(search(kept, "No 12", locale), Finding(LXREG_MATCH, 3, 5));
  // The searches may not write anywhere in the room either, as it now belongs to others.
  EXPECT_EQ(arena.room, room);
}

}  // namespace
}  // namespace tessel::test
