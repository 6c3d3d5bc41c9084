/*
 * Takes the error stack of a lekctx through recording, reading back and trimming, once on a
 * context from lektini and once on one from leksini. Each test has its own stack and one facility,
 * whose codes are texts. Records are read by position, where 1 is the newest, and the checks of
 * depth also show which calls recorded nothing.
 */
#include <gtest/gtest.h>
#include <tesselcore/error_stacks.h>

#include <string>

namespace {

// The parameter says whether the context is one that threads may share.
class ErrorStacks : public testing::TestWithParam<bool> {
 protected:
  ~ErrorStacks() override {
    // The facility was made on this stack, so it goes first.
    lektfaf(stack, facility);
    lektterm(stack);
  }

  // The codes within reach, newest first; a star is a mark.
  std::string reachable() const {
    std::string text;
    for (ub4 position = 1; lektges(stack, position) != nullptr; ++position) {
      text += lektges(stack, position);
      if (lektimk(stack, position) == 1) text += '*';
    }
    return text;
  }

  // Members are initialised in this order, and each one needs the one before it.
  lekctx storage;
  lekctx* stack = (GetParam() ? lektini : leksini)(&storage, nullptr, nullptr, "GERMAN");
  lekfacility* facility = lektfaa(stack, nullptr, "SHOP", "NET", "internal", "fatal");
};

INSTANTIATE_TEST_SUITE_P(BothFamilies, ErrorStacks, testing::Bool());

TEST_P(ErrorStacks, KeepMessagesAndExceptions) {
  const SlosError os_error{.code = SLOS_BAD_HANDLE, .call = "read failed", .os_error = 9};
  lekrec(stack, facility, "old", 3, LEK_END);
  EXPECT_EQ(lektcrs(stack, facility, &os_error), 0);
  lektric(stack, facility, "42", 2, LEK_INTEGER, -7, LEK_TEXT, "host", LEK_END);
  // This call and the next two have the code 0 or the severity 0 and record nothing, which is why
  // the depth below is 3.
  lekrec(stack, facility, "0", 3, LEK_END);
  lekrec(stack, facility, "severity", 0, LEK_END);
  lektric(stack, facility, "0", 2, LEK_END);
  ASSERT_EQ(lektged(stack), 3u);

  void* value = nullptr;
  // An internal error keeps its own code as the first argument, so 42, -7 and host make three, and
  // there is no fourth.
  EXPECT_EQ(lektgpc(stack, 1), 3u);
  EXPECT_EQ(lektgnp(stack, 1, 1, &value), LEK_TEXT);
  EXPECT_STREQ(static_cast<char*>(value), "42");
  EXPECT_EQ(lektgnp(stack, 1, 2, &value), LEK_INTEGER);
  EXPECT_EQ(*static_cast<int*>(value), -7);
  EXPECT_EQ(lektgnp(stack, 1, 4, &value), 0u);
  char name[8];
  // The length counts the closing zero: NET gives 4.
  EXPECT_EQ(leksgef(stack, 1, name, sizeof name), 4);
  EXPECT_STREQ(name, "NET");
  EXPECT_EQ(lektgpd(stack, 1, name, sizeof name), 5);
  EXPECT_STREQ(name, "SHOP");
  EXPECT_EQ(lektgsv(stack, 1), 2u);

  EXPECT_STREQ(lektgse(stack, 2)->call, "read failed");
  EXPECT_EQ(lektgpc(stack, 2), 0u);
  EXPECT_EQ(lektget(stack, 2), LEM_KIND_EXCEPTION);
  EXPECT_EQ(lektchk(stack, "SHOP", "NET", "internal", 1), 1);
  EXPECT_EQ(lektchk(stack, "SHOP", "NET", "old", 1), -1);  // behind the exception
  EXPECT_EQ(lektchk(stack, "SHOP", "NET", "old", 3), 3);

  const lekraise how{stack, facility};
  lekrsc(stack, facility, &os_error, LEK_END);
  EXPECT_EQ(slekgps(stack, &os_error, &how, LEK_END), 0);
  for (const int position : {1, 2}) EXPECT_STREQ(lektgse(stack, position)->call, "read failed");
}

TEST_P(ErrorStacks, RecordTheirOwnErrorsWhileThereIsADefaultFacility) {
  EXPECT_EQ(lektchk(stack, nullptr, "NET", "x", 1), -1);
  EXPECT_EQ(reachable(), "30*");
  // Once this newer facility has come and gone, the failing lektcrs adds no error of its own, and
  // the depth stays 1.
  lektfaf(stack, lektfaa(stack, nullptr, "SHOP", "NEW", "internal", "fatal"));
  EXPECT_EQ(lektcrs(stack, facility, nullptr), -1);
  EXPECT_EQ(lektged(stack), 1u);
}

// In a script a digit records that code, [ and ] set and remove a barrier, m marks, c clears a
// mark, d drops to the mark, r resets, and x deletes at the position 2.
TEST_P(ErrorStacks, AreTrimmedByMarksAndBarriers) {
  // The depth counts the records above the newest barrier, while one record below it stays within
  // reach. So 12[34x deletes 3, the second newest, and leaves 4 and 2 within reach at a depth of
  // 1.
  const struct {
    std::string_view script;
    const char* reachable;
    ub4 depth;
  } cases[] = {
      {"123[", "3", 0},       {"123[45", "543", 2},    {"123[45d", "3", 0}, {"12m34d", "1", 1},
      {"1m2[3c]", "321*", 3}, {"12m[3c]", "321", 3},   {"12[34r", "1", 1},  {"12r", "", 0},
      {"12[3[4]", "432", 2},  {"12[3[4]]", "4321", 4}, {"12[3[4r", "2", 0}, {"12[34x", "42", 1},
      {"12[[3r", "2", 0},
  };
  for (const auto& item : cases) {
    for (const char step : item.script) {
      switch (step) {
        case '[': lekptbas(stack); break;
        case ']': lekptbar(stack); break;
        case 'm': lekmrk(stack); break;
        case 'c': lektcmk(stack); break;
        case 'd': lektdtm(stack); break;
        case 'r': lektres(stack); break;
        case 'x': lektdec(stack, 2); break;
        default: lekrec(stack, facility, std::string(1, step).c_str(), 3, LEK_END);
      }
    }
    EXPECT_EQ(reachable(), item.reachable) << item.script;
    EXPECT_EQ(lektged(stack), item.depth) << item.script;
    // All scripts run on one stack, so it is emptied for the next.
    lektces(stack);
  }
}

}  // namespace
