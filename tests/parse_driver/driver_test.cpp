/*
 * Runs a small parser of sums through the older and the newer callback interface and checks
 * results, sums, error reports, traces and clean-up. The typed tests run once for each interface.
 * A test builds a parser on a text, changes its context or callbacks, and then calls
 * run_without_leaks, or calls parse and end itself to look at the parser in between. Counters in
 * the parser show afterwards whether blocks or tokens are left. The last tests build messages by
 * hand and read them back.
 */
#include <gmock/gmock.h>

#include "support/locale.h"
#include "support/sum_grammar.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;
using testing::IsSupersetOf;
using Newer = SumParser<pzctx7>;
using Older = SumParser<pzctx>;

template <typename Parser>
int run_without_leaks(Parser& parser) {
  const int result = parser.run();
  EXPECT_EQ(parser.live_blocks, 0);
  EXPECT_EQ(parser.live_tokens, 0);
  return result;
}

template <typename Parser>
class BothInterfaces : public testing::Test {};
using Interfaces = testing::Types<Newer, Older>;
TYPED_TEST_SUITE(BothInterfaces, Interfaces);

TYPED_TEST(BothInterfaces, RunsTheRulesInOrder) {
  TypeParam parser("a=1+2+3;k;a=9;");
  EXPECT_EQ(run_without_leaks(parser), PZ_RESULT_ACCEPTED);
  EXPECT_THAT(parser.sums, ElementsAre(6, 9));
  EXPECT_EQ(parser.errors, "");
}

TYPED_TEST(BothInterfaces, StopsAfterOneTokenOrForAnotherVersion) {
  TypeParam stepping("a=1;");
  // With single_step the result is the same as for a whole parse, so mode and top have to show the
  // state. The context still holds its stack, and end must run before the tokens are counted.
  EXPECT_EQ(stepping.parse(/*single_step=*/true), PZ_RESULT_ACCEPTED);
  EXPECT_EQ(stepping.context().mode, PZ_MODE_FINISHED);
  EXPECT_EQ(stepping.context().core.top, 2);
  stepping.end();
  EXPECT_EQ(stepping.live_tokens, 0);

  TypeParam other("a=1;");
  other.context().core.version ^= 3;
  EXPECT_EQ(run_without_leaks(other), PZ_RESULT_WRONG_VERSION);
}

TYPED_TEST(BothInterfaces, RepairsOneSymbolAndRunsNoMoreRules) {
  // In each text a=1; is sound and the error comes later. The single sum 1 shows that a repair
  // lets the parser look on for more errors, while a=3 behind it is no longer added up.
  const struct {
    const char* text;
    const char* errors;
  } cases[] = {
      {"a=1;a2;a=3;", "101 0=|102 =0|"},
      {"a=1;a==2;a=3;", "101 =0|103 =|"},
      {"a=1;a+2;a=3;", "101 +=|104 =+|"},
      {"a=1;a=2", "101 $;+|102 ;$|"},  // acceptance ends the lookahead
      {"a=1;a=2+;k;a=;k;", "101 ;0|102 0;|101 ;0|102 0;|"},
      {"a=1;a=2a=3;", "101 a;+|102 ;a|"},
      {"a=1;a====", "101 =0|109 =|"},
  };
  for (const auto& [text, errors] : cases) {
    TypeParam parser(text);
    parser.context().recovery = 1;
    EXPECT_EQ(run_without_leaks(parser), PZ_RESULT_SYNTAX_ERROR) << text;
    EXPECT_EQ(parser.errors, errors) << text;
    EXPECT_THAT(parser.sums, ElementsAre(1)) << text;
  }
}

TYPED_TEST(BothInterfaces, RepairsSilentlyByANonterminalOrByDroppingAnEntry) {
  const std::pair<const char*, const char*> cases[] = {{"aa=1;", "14 "}, {"k=2;k;", "21 "}};
  for (const auto& [text, event] : cases) {
    TypeParam parser(text);
    parser.context().recovery = parser.context().tracing = 1;
    EXPECT_EQ(run_without_leaks(parser), PZ_RESULT_SYNTAX_ERROR);
    EXPECT_THAT(parser.trace, IsSupersetOf({event, "2 "})) << text;
    EXPECT_THAT(parser.errors, testing::Not(testing::ContainsRegex("10[2-9]"))) << text;
  }
}

TYPED_TEST(BothInterfaces, TriesAKeywordAgainAsTheSubstitute) {
  // A sum has no place for k. is_keyword lets the parser try the substitute 0 instead, which adds
  // nothing: 0 + 2 gives 2.
  TypeParam parser("a=k+2;");
  parser.context().substitute = '0';
  parser.callbacks.common.is_keyword = [](void*, sb2 code) -> ub1 { return code == 'k'; };
  EXPECT_EQ(run_without_leaks(parser), PZ_RESULT_ACCEPTED);
  EXPECT_THAT(parser.sums, ElementsAre(2));
}

TYPED_TEST(BothInterfaces, RefusesCallbacksThatAreMissing) {
  TypeParam no_source("");
  no_source.callbacks.common.source = nullptr;
  EXPECT_EQ(run_without_leaks(no_source), TypeParam::kThrown);
  EXPECT_EQ(no_source.errors, "105 |");

  for (int missing = 0; missing < 3; ++missing) {
    TypeParam parser("");
    pzcallbacks& callbacks = parser.callbacks.common;
    parser.context().tracing = 1;
    if (missing == 0) callbacks.on_error = nullptr;
    if (missing == 1) callbacks.reallocate = nullptr;
    if (missing == 2) callbacks.trace = nullptr;
    EXPECT_EQ(parser.parse(), TypeParam::kThrown);
    EXPECT_EQ(parser.context().status, -1);
    EXPECT_EQ(parser.errors, "");
    parser.end();
  }
}

TYPED_TEST(BothInterfaces, AnyAllocationMayFailAndAnyCallbackThrow) {
  for (const char* text :
       {"a=1+2;k;", "a=1;a2;", "a==2;k;", "a+2;", "aa=1;", "k=2;k;", "k;a===="}) {
    // Setting 0 has no recovery, 1 turns it on, and 2 adds the error token and the stack patch for
    // the newer interface; for the older one 2 repeats 1.
    for (const int settings : {0, 1, 2}) {
      for (const auto countdown : {&TypeParam::allocations_left, &TypeParam::calls_left}) {
        // Each round lets nth allocations or calls pass before one fails. If a text needs five,
        // rounds 0 to 4 must end in kThrown, and round 5 leaves the countdown at 0, which ends the
        // loop.
        for (long nth = 0;; ++nth) {
          TypeParam parser(text);
          parser.context().tracing = 1;
          parser.context().recovery = settings != 0;
          if (TypeParam::kIsNewer && settings == 2) {
            parser.context().core.version = 3;
            parser.callbacks.use_error_token = &parser;
            parser.callbacks.patch = keyword_as_name;
          }
          parser.*countdown = nth;
          const int result = parser.run();
          // The leak check stands before the break so that the last round, in which nothing fails,
          // is checked as well.
          ASSERT_EQ(parser.live_blocks + parser.live_tokens, 0) << text << ' ' << nth;
          if (parser.*countdown >= 0) break;
          ASSERT_EQ(result, TypeParam::kThrown) << text << ' ' << nth;
        }
      }
    }
  }
}

TEST(Recovery, TheInterfacesReportDifferently) {
  Newer newer("a=1;;");
  EXPECT_EQ(run_without_leaks(newer), PZ_RESULT_SYNTAX_ERROR);
  EXPECT_EQ(newer.errors, "101 ;ak|109 ;|");
  EXPECT_EQ(newer.first_severity, PZ_SEVERITY_FINAL);

  Older older("a=1;;");
  run_without_leaks(older);
  EXPECT_EQ(older.errors, "109 ;|");

  Older recovering("a=1;;");
  recovering.context().recovery = 1;
  run_without_leaks(recovering);
  EXPECT_EQ(recovering.errors, "101 ;!ak|102 !;|");
}

TEST(Recovery, SkipsToWhatFollowsTheErrorToken) {
  const std::pair<const char*, const char*> cases[] = {
      {"k;a==+=1;k;a=1;a;;", "101 =0|101 ;=|"},  // the errors between them are not reported
      {"k;a==", "101 =0|109 $|"},
      {"k;a=1", "101 $;+|102 ;$|"},  // the end is never skipped
      {"=a=1;", "101 =ak|103 =|"},   // no state on the stack takes the error token
  };
  for (const auto& [text, errors] : cases) {
    Newer parser(text);
    parser.context().recovery = 1;
    parser.context().core.version = 3;
    parser.callbacks.use_error_token = &parser;
    EXPECT_EQ(run_without_leaks(parser), PZ_RESULT_SYNTAX_ERROR);
    EXPECT_EQ(parser.errors, errors) << text;
  }
}

TEST(StackPatch, TakesBackAKeyword) {
  // k is taken for a name when the tokens behind it call for one: k=2 adds 2, while k; stays a
  // keyword. In the second text the unfinished a=4+ is thrown away and k=2 starts a new statement,
  // so 4 is never added.
  const struct {
    const char* text;
    std::vector<long> sums;
    const char* errors;
  } cases[] = {
      {"a=1;k=2;k;k=3;", {1, 2, 3}, ""},
      {"a=1;a=4+k=2;", {1, 2}, ""},  // the stack is cut
      {"a=1;k+", {1}, "101 +;|109 +|"},
      {"k=2;", {}, "101 =;|109 =|"},  // it needs two tokens behind it
  };
  for (const auto& [text, sums, errors] : cases) {
    Newer parser(text);
    parser.context().core.version = 3;
    parser.callbacks.patch = keyword_as_name;
    run_without_leaks(parser);
    EXPECT_EQ(parser.sums, sums) << text;
    EXPECT_EQ(parser.errors, errors) << text;
  }
}

TEST(StackPatch, FallsBackWhenNoStateTakesTheProbe) {
  // The probe + is taken nowhere, so the fallback 0 replaces k. In a=k+2; it fits and the sum is 0
  // + 2; behind the bare a of ak it does not fit, and the error about k stays.
  for (const bool expected : {true, false}) {
    Newer parser(expected ? "a=1;a=k+2;" : "a=1;ak");
    parser.context().core.version = 3;
    parser.callbacks.patch = [](void*, ub4, sb2* probe, sb2* replacement, sb2* trigger,
                                sb2* excluded, sb2* fallback) {
      *probe = *excluded = '+';
      *replacement = *fallback = '0';
      *trigger = 'k';
    };
    run_without_leaks(parser);
    EXPECT_EQ(parser.sums.back(), expected ? 2 : 1);
    EXPECT_EQ(parser.errors, expected ? "" : "101 k=|109 k|");
  }
}

TEST(StackPatch, LooksTwoTokensBackOnlyWhenDeep) {
  // In k;= the k stands two tokens before the error. Only the deep patch reaches it and turns it
  // into a name, after which the parser wants = and stumbles over the ; instead.
  for (const bool deep : {false, true}) {
    Newer parser("k;=");
    parser.context().core.version = 3;
    parser.context().deep_patch = deep;
    parser.callbacks.patch = keyword_as_name;
    EXPECT_EQ(parser.parse(), PZ_RESULT_SYNTAX_ERROR);
    EXPECT_EQ(parser.context().patched, deep);
    EXPECT_EQ(parser.errors, deep ? "101 ;=|109 ;|" : "101 =ak|109 =|");
    parser.end();
    EXPECT_EQ(parser.live_tokens, 0);
  }
}

TEST(Trace, FollowsEachStep) {
  Newer newer("k");
  newer.context().tracing = 1;
  run_without_leaks(newer);
  // The pairs match what happens: the reduction of the empty list comes first, and the shift then
  // puts state 11 on the stack. The same line is traced again once k has been shifted.
  const char* actions = "33  [3, REDU] [11, SHFT]";
  EXPECT_THAT(newer.trace, ElementsAre("5 k", "0 list:", actions, "34  [0] [1]", "1 k", actions,
                                       "34  [0] [1] [11]", "5 $", "3 ", "33  [0, ERR ]",
                                       "34  [0] [1] [11]", "10 "));
  EXPECT_EQ(newer.errors, "101 $;|101 $;|109 $|");

  Older older("k;");
  older.context().tracing = 1;
  run_without_leaks(older);
  EXPECT_THAT(older.trace, ElementsAre("5 k", "0 list:", "1 k", "5 ;", "1 ;", "0 item: k ;",
                                       "0 list: list item", "5 $", "1 $", "2 "));
}

TEST(Messages, MayOutliveTheParseAndTheRelease) {
  Newer parser(";");
  parser.keeps_messages = true;
  parser.parse();
  ASSERT_EQ(parser.kept.size(), 2);
  // One message is released before end and one after it. The second keeps the context alive, so
  // releasing that message must free both blocks.
  pz7arlfr(parser.kept[0]);
  parser.end();
  EXPECT_EQ(parser.live_blocks, 2);  // the context and one message
  pz7arlfr(parser.kept[1]);
  EXPECT_EQ(parser.live_blocks, 0);
}

// A message header with its arguments right behind it, where the library's functions look for
// them. The room holds 31 arguments, so callers must not pass more, and the returned pointer is
// valid only as long as this object.
struct Message {
  alignas(pzmessage) char room[sizeof(pzmessage) + 31 * sizeof(pzargument)] = {};

  pzmessage* with(const std::vector<pzargument>& arguments) {
    auto* message = new (room) pzmessage{nullptr, 0, static_cast<ub2>(arguments.size())};
    std::memcpy(room + sizeof(pzmessage), arguments.data(), arguments.size() * sizeof(pzargument));
    return message;
  }
};

TEST(Messages, GiveOnlyArgumentsThatFit) {
  Message storage;
  const pzmessage* message = storage.with({{PZ_ARGUMENT_TEXT, {.text = "hello"}}});
  ub4 kind = 0;
  size_t length = 0;
  char text[6] = "";
  // Index 1 is past the only argument. Then hello needs 6 bytes with its terminator, so 5 are
  // refused and text stays untouched. The length given back is 5, without the terminator.
  EXPECT_EQ(pz5arlge(message, 1, &kind, &length, text, 6), 1);
  EXPECT_EQ(pz5arlge(message, 0, &kind, &length, text, 5), 1);
  EXPECT_STREQ(text, "");
  EXPECT_EQ(pz5arlge(message, 0, &kind, &length, text, 6), 0);
  EXPECT_EQ(std::string(text, length), "hello");
}

TEST(Messages, BecomeListsForTheFormatter) {
  const Locale locale;
  lsfctx* formatter = lsfini(lpmloadpkg(lpminit(), "lsf"), locale.handle());
  lmshnd texts;
  ub8 cache_size = 0;
  lmsaicmt(&texts, nullptr, "ZAZEVUV", "VAV", nullptr, locale.handle(), locale.glo(), &cache_size,
           nullptr, nullptr, 0, nullptr);
  std::vector<pzargument> arguments(30, {PZ_ARGUMENT_TEXT, {.text = "x"}});
  arguments[0] = {PZ_ARGUMENT_INTEGER, {7}};
  arguments[1] = {PZ_ARGUMENT_MESSAGE, {114}};
  // The list takes 30 arguments at most. The first round passes 30 and the last is x; push_back
  // makes it 31 for the second, and the 30th place then holds the dots.
  for (const std::string last : {"x", "..."}) {
    Message storage;
    lsfdlist* list = pz5arlcl(storage.with(arguments), &texts, formatter);
    char text[100];
    lsfpd(formatter, text, sizeof text, "%d %.12s %(30)s", list);
    EXPECT_EQ(text, "7 error in the " + last);
    lsfdrm(formatter, list);
    arguments.push_back(arguments.back());
  }
  lmsatrm(&texts);
  lsfcln(formatter);
  lpmdelete(lpminit(), "lsf");
}

}  // namespace
}  // namespace tessel::test
