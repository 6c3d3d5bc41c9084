/*
 * Checks the records of the error manager and the throws that go with them. Position 1 is the
 * newest record. take_errors lists the records newest first, with the code of an internal error
 * after a slash and a star for a mark, and empties the stack for the next step. Scripts drive the
 * trimming by marks and barriers. The Throwing tests set two setjmp frames, run one call and name
 * the frame that it comes back to, with the value it brings.
 */
#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/running.h"

namespace tessel::test {
namespace {

using Errors = Running;

TEST_F(Errors, KeepCopiesOfTheirNamesAndArguments) {
  lemfacility* orders = lemfaa(errors, nullptr, "A_LONG_PRODUCT", "ORDERS_AND_MORE", 600, 601);
  std::string item = "tea";
  // 17 becomes the first argument of a record with the number 600, so the text tea is the second.
  lemric(errors, orders, 17, LEM_SEVERITY_INTERNAL, LSFTXTP, item.c_str(), LSFEND);
  // Overwrites the characters that were passed, and the facility is freed next: a record that kept
  // only pointers would show it below.
  item = "xxx";
  lemfaf(errors, orders);
  const SlosPayload payload{7202, 2};
  lemprsc(errors, facility, &payload);

  EXPECT_EQ(lemget(errors, 1), LEM_KIND_EXCEPTION);
  EXPECT_EQ(lemgec(errors, 1), 7202u);
  EXPECT_EQ(lemgse(errors, 1)->os_error, 2);
  EXPECT_EQ(lemgsv(errors, 1), 0u);
  EXPECT_EQ(lemgep(errors, 1), nullptr);

  EXPECT_EQ(lemgsv(errors, 2), LEM_SEVERITY_INTERNAL);
  EXPECT_EQ(lemgia(errors, 2), 17u);
  void* value = nullptr;
  ASSERT_EQ(lemgnp(errors, 2, 2, &value), LSFTXTP);
  EXPECT_STREQ(*static_cast<char**>(value), "tea");
  // Four letters fill the four bytes, with no closing zero.
  const ExactBuffer name(4);
  EXPECT_EQ(lemgpd(errors, 2, name.chars(), 4), 4);
  EXPECT_EQ(name.text(), "A_LO");
  // The search goes past the exception at 1 and finds the record at 2. Names have to match in
  // full, so A_LONG_PRO finds nothing.
  EXPECT_EQ(lemchk(errors, "A_LONG_PRODUCT", "ORDERS_AND_MORE", 600, 1), 2);
  EXPECT_EQ(lemchk(errors, "A_LONG_PRO", "ORDERS_AND_MORE", 600, 1), -1);

  for (const int position : {0, 3, -1}) EXPECT_EQ(lemget(errors, position), LEM_KIND_NONE);
}

TEST_F(Errors, RefuseWhatCannotBeARecord) {
  // Refused are the number 0, the internal number 600 without a code of its own, the severity 0,
  // and a list where 18 stands in place of an argument type. lwemade may use 600 because it also
  // gives the code 9.
  EXPECT_EQ(lwemrec(environment, facility, 0, nullptr, 0, 3, LSFEND), -1);
  EXPECT_EQ(lwemrec(environment, facility, 600, nullptr, 0, 3, LSFTXTP, "no code", LSFEND), -1);
  EXPECT_EQ(lwemrec(environment, facility, 5, nullptr, 0, 0, LSFEND), -1);
  EXPECT_EQ(lwemrec(environment, facility, 5, nullptr, 0, 3, LSFTXTP, "a", 18, LSFEND), -1);
  EXPECT_EQ(lwemade(environment, facility, 600, nullptr, 9, 3, nullptr), 0);
  EXPECT_EQ(take_errors(), "T-600/9");
}

// In a script a digit records that message, [ and ] set and remove a barrier, m marks, c clears a
// mark, d drops to the mark, r resets, and n, x and X delete at the positions 1, 2 and -3.
TEST_F(Errors, AreTrimmedByMarksAndBarriers) {
  // Here visible is how many positions can be read, and depth is what lemged returns. In 123[45[
  // nothing lies above the last barrier, so the section below it is read: two of five records. In
  // 1m[23d the barrier stops the drop, and 1 keeps its mark.
  const struct {
    std::string_view script;
    const char* records;
    int visible;
    ub4 depth;
  } cases[] = {
      {"12m34d", "T-1", 1, 1},
      {"1m2m3c", "T-3 T-2 T-1*", 3, 3},
      {"1m[23d", "T-1*", 1, 1},
      {"123[r4r", "T-3 T-2 T-1", 3, 3},
      {"123[45[", "T-5 T-4 T-3 T-2 T-1", 2, 5},
      {"123[45[]", "T-5 T-4 T-3 T-2 T-1", 5, 5},
      {"1[2[3]r", "T-1", 1, 1},
      {"12[34]r", "", 0, 0},
      {"123x", "T-3 T-1", 2, 2},
      {"12[3x4r", "T-1", 1, 1},
      {"1[23[4x]r", "T-1", 1, 1},
      {"123X", "T-3 T-2", 2, 3},
      {"1[234[X", "T-4 T-3 T-1", 2, 4},
      {"][1]", "T-1", 1, 1},
      {"1[[]r", "T-1", 1, 1},
      {"1[[2]r", "T-1", 1, 1},
      {"12[n3[r", "T-3 T-1", 1, 2},
      {"1[2[n3]r", "T-1", 1, 1},
  };
  for (const auto& item : cases) {
    SCOPED_TRACE(item.script);
    for (const char step : item.script) {
      switch (step) {
        case '[': lempbas(errors); break;
        case ']': lempbar(errors); break;
        case 'm': lemmrk(errors); break;
        case 'c': lemcmk(errors); break;
        case 'd': lemdtm(errors); break;
        case 'r': lempres2(errors); break;
        case 'n': lemdec(errors, 1); break;
        case 'x': lemdec(errors, 2); break;
        // A negative position counts from the newest record across barriers: in 1[234[X it takes
        // away 2. The depth there stays 4, with three records left.
        case 'X': lemdec(errors, -3); break;
        default: record(step - '0');
      }
    }
    int visible = 0;
    while (lemget(errors, visible + 1) != LEM_KIND_NONE) ++visible;
    EXPECT_EQ(visible, item.visible);
    EXPECT_EQ(lemged(errors), item.depth);
    EXPECT_EQ(take_errors(), item.records);
  }
}

TEST_F(Errors, AnotherContextHasItsOwnRecordsAndLanguage) {
  lemctx french;
  const char* long_name = "CANADIAN FRENCH_UNITED ARAB EMIRATES        .WINDOWS-1252";
  ASSERT_EQ(lemini(&french, program, nullptr, nullptr, long_name), &french);
  lwsfdbinding binding;
  ASSERT_EQ(lempsll(&french, &binding, nullptr), 0);
  // The set at the end of the long name was understood if it has the same slot as in a locale
  // opened with that set alone.
  EXPECT_EQ(binding.language->charset_slot, Locale(".WINDOWS-1252").handle()->charset_slot);
  lemrec(&french, facility, 5, 3, LSFEND);
  EXPECT_EQ(lemged(&french), 1u);
  EXPECT_EQ(lemged(errors), 0u);
  lemfre(&french);

  lwemenv* german = lwemist("GERMAN DIN_GERMANY", nullptr, 0);
  ASSERT_EQ(lwemilx(german), 0);
  // The code is DIN, which two bytes cut to DI. A negative size gives 0.
  const ExactBuffer code(2);
  EXPECT_EQ(lwemgin(german, code.chars(), 2), 2);
  EXPECT_EQ(code.text(), "DI");
  EXPECT_EQ(lwemgin(german, code.chars(), -1), 0);
  lwemgfl(german, code.chars(), 2);
  EXPECT_EQ(code.text(), "GE");
  lwemdst(german);

  // The code comes out in ASCII letters even where the set is EBCDIC or UTF-16.
  for (const char* set : {"US7ASCII", "IBM037", "AL16UTF16"}) {
    lwemenv* other = lwemist(("GERMAN DIN_GERMANY." + std::string(set)).c_str(), nullptr, 0);
    ASSERT_EQ(lwemilx(other), 0);
    const ExactBuffer whole(LEM_LANGUAGE_CODE_SIZE);
    EXPECT_EQ(lwemgin(other, whole.chars(), LEM_LANGUAGE_CODE_SIZE), 3);
    EXPECT_EQ(whole.text(3), "DIN") << set;
    lwemdst(other);
  }
}

TEST_F(Errors, AContextLeavesTheCallersLanguageDataAlone) {
  ub4 status = 0;
  lxglo area;
  // The caller loads this data and lends it to the context through the area, so it must still be
  // there after lemfre, until lxlterm ends it.
  lxinitc(&area, lxlinit(nullptr, 1, &status), nullptr, 0);
  lemctx context;
  leminit(&context, program, nullptr, nullptr, nullptr, nullptr, &area);
  lemrec(&context, facility, 5, 3, LSFEND);
  lemfre(&context);
  EXPECT_TRUE(lxlsaved());
  lxlterm(&area);
}

class Throwing : public Running {
 protected:
  // Runs `work` under two frames. Says which caught what: "inner 5", "outer 601" or "returned".
  template <typename Work>
  std::string caught(Work work) {
    lemframe outer;
    lemframe inner;
    // setjmp comes before lempfrs, so that a frame on the stack can be jumped to. A throw to the
    // outer frame returns here without taking off either frame, and the tests check afterwards
    // that none is left.
    if (const int value = setjmp(outer.jump)) return "outer " + std::to_string(value);
    lempfrs(errors, &outer);
    const int value = setjmp(inner.jump);
    if (value == 0) {
      lempfrs(errors, &inner);
      work();
    }
    // Runs after a normal return and after a throw to the inner frame alike.
    lempfrr(errors, &inner);
    EXPECT_EQ(frames->top, &outer);
    lempfrr(errors, &outer);
    return value == 0 ? "returned" : "inner " + std::to_string(value);
  }

  // For the forms that take a va_list.
  template <typename Target>
  void call(void (*form)(Target*, lemfacility*, ub4, ub4, va_list), Target* target, ub4 number,
            ub4 severity, ...) {
    // For lemtav the argument called severity carries the kind of assertion.
    va_list arguments;
    va_start(arguments, severity);
    form(target, facility, number, severity, arguments);
    va_end(arguments);
  }

  // Initialised before SetUp runs, so the constructor of Running must already have set errors.
  lemframes* frames = errors->frames;
};

TEST_F(Throwing, RecordsAndReachesTheRightFrame) {
  const SlosPayload payload{52};
  const SlosPayload no_code{};
  const lemraise throwing{errors, facility, 1};
  // The number thrown becomes the value of setjmp, but the 0 of lempop arrives as 1, because
  // longjmp cannot bring 0. lemfec passes the inner frame, reaches the outer one with 601 and
  // records that above T-5. A refused call, such as lempftic with the severity 0, returns and
  // leaves a marked error.
  const struct {
    std::function<void()> work;
    const char* outcome;
    const char* records;
  } cases[] = {
      {[&] { lempop(errors, nullptr, 0); }, "inner 1", ""},
      {[&] { lempfsec()(errors, facility, 5, 3, LSFTXTP, "a", LSFEND); }, "inner 5", "T-5"},
      {[&] { lempfrec()(errors, facility, 5, 3, LSFEND); }, "returned", "T-5"},
      {[&] { lempftec()(frames, facility, 5, 3, 99); }, "returned", "T-31*"},
      {[&] { call(lemsev, errors, 5, 3, LSFEND); }, "inner 5", "T-5"},
      {[&] { call(lemtev, frames, 5, 3, LSFEND); }, "inner 5", "T-5"},
      {[&] { lempfric()(errors, facility, 8, 2, LSFEND); }, "returned", "T-600/8"},
      {[&] { lempfsic()(errors, facility, 8, 2, LSFEND); }, "inner 8", "T-600/8"},
      {[&] { lempftic()(frames, facility, 8, 0, LSFEND); }, "returned", "T-30*"},
      {[&] { call(lemsiv, errors, 8, 2, LSFEND); }, "inner 8", "T-600/8"},
      {[&] { lemmic(frames, facility, 0); }, "returned", "T-30*"},
      {[&] { lemfec(errors, facility, 5); }, "outer 601", "T-601 T-5"},
      {[&] { lemfic(errors, facility, 8); }, "outer 601", "T-601 T-600/8"},
      {[&] { lemmfe(frames, facility); }, "outer 601", ""},
      {[&] { record(6), lemprse(errors); }, "inner 6", "T-6"},
      {[&] { lemprse(errors); }, "inner 900", "LEM-900/900"},
      {[&] { lempfasi()(errors, facility, 8, LEM_ASSERT_FATAL); }, "outer 601", "T-601 T-600/8"},
      {[&] { lemasi(errors, facility, 8, LEM_ASSERT_THROW, LSFEND); }, "inner 8", "T-600/8"},
      {[&] { lempftas()(frames, facility, 8, LEM_ASSERT_RECORD, LSFEND); }, "returned", "T-600/8"},
      {[&] { call(lemtav, frames, 8, LEM_ASSERT_RECORD, LSFEND); }, "returned", "T-600/8"},
      {[&] { lemtas(frames, facility, 8, LEM_ASSERT_OFF); }, "returned", ""},
      {[&] { lemtas(frames, facility, 8, 9); }, "outer 901", "LEM-901 LEM-900/17091"},
      {[&] { lemcss(errors, facility, &payload); }, "inner 52", "T-52"},
      {[&] { lemtcs(frames, facility, &payload); }, "inner 52", "T-52"},
      {[&] { slemgps(errors, &payload, &throwing); }, "inner 52", "T-52"},
      {[&] { EXPECT_EQ(lemcrs(errors, facility, &payload), 0); }, "returned", "T-52"},
      {[&] { EXPECT_EQ(lemtcr(frames, facility, &no_code), -1); }, "returned", ""},
  };
  for (const auto& item : cases) {
    SCOPED_TRACE(&item - cases);
    EXPECT_EQ(caught(std::cref(item.work)), item.outcome);
    EXPECT_EQ(take_errors(), item.records);
    // However the call ended, no frame may be left for the next case.
    EXPECT_EQ(frames->count, 0u);
  }
}

TEST_F(Throwing, CallsTheFacilitysHookAndReturnsWithoutAFrame) {
  // The hook is a lambda without captures, so it could not reach an ordinary local.
  static std::string seen;
  lemhooks hooks{
      .on_throw = [](void*, ub4 count, ub4 value) { seen = std::to_string(100 * count + value); }};
  lemfacility* hooked = lemfaa(errors, &hooks, "SHOP", "H", 1, 2);
  EXPECT_EQ(caught([&] { lemmec(frames, hooked, 7); }), "inner 7");
  // 207 is 100 times 2 plus 7: the hook ran while both frames were still counted, and it got the
  // thrown value.
  EXPECT_EQ(seen, "207");
  // With no frame set, the throw returns here and leaves an internal error above the record.
  lemsec(errors, hooked, 9, 3, LSFEND);
  EXPECT_EQ(take_errors(), "LEM-900/4 H-9");
  lemfaf(errors, hooked);
}

}  // namespace
}  // namespace tessel::test
