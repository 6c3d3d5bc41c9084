/*
 * Follows a date context through its life: how it takes and releases references to shared data,
 * what it does when memory runs out, how it switches locale handles and how its default format
 * keeps up with the handle. Errors leave a call by a jump to the recovery point given to the
 * context, and error_of turns them into a number. Several tests refuse one allocation request
 * after another until a run gets through without a refusal. The format tests print one fixed date
 * without a model, which reveals the default format in force.
 */
#include <gtest/gtest.h>
#include <tesselcore/calendar.h>
#include <tesselcore/datetime_text.h>

#include "support/dates.h"
#include "support/host_allocator.h"
#include "support/locale.h"

namespace tessel::test {
namespace {

// A null model makes ldxdts use the context's default format. Its return value is the length of
// the text.
std::string print_by_default(ldxctx& context) {
  const ldxdate date = date_of("2024-03-01");
  char text[40];
  return {text, ldxdts(&context, text, sizeof text, &date, nullptr)};
}

TEST(Context, HoldsItsReferenceUntilTheEndOrTheFirstError) {
  DateContext dates;
  const size_t before = shared_references();
  ldxctx context;
  ldxbegin(&context, nullptr, lxecerr, dates.recovery());
  EXPECT_EQ(shared_references(), before + 1);
  ldxend(&context);
  EXPECT_EQ(shared_references(), before);

  // The error gives the reference back at once. The context can still print after that, and
  // neither the printing nor ldxend upsets the count.
  ldxbegin(&context, dates.handle(), lxecerr, dates.recovery());
  EXPECT_EQ(dates.error_of([&] { ldxgtz(&context, "utc", 3); }), 1857);
  EXPECT_EQ(shared_references(), before);
  EXPECT_FALSE(print_by_default(context).empty());
  ldxend(&context);
  EXPECT_EQ(shared_references(), before);
}

TEST(Context, NoErrorLeaksAReferenceTakenForTheCall) {
  DateContext dates;
  const size_t before = shared_references();
  ldxctx own;
  ldxini(&own, dates.handle(), lxecerr, dates.recovery());
  lxglo area;
  ldxctx borrowed;
  ldxnbeg(&borrowed, dates.handle(), lxecerr, dates.recovery(), nullptr, &area);
  // One context was begun without a global area and the other with one; each has to give back
  // whatever its three failing parses took.
  for (ldxctx* context : {&own, &borrowed}) {
    ldxx_parse_context* names = ldxx_parse_context_init(context);
    ldxdate date;
    ub1 path;
    const lxuchar unit = '?';
    EXPECT_EQ(dates.error_of([&] { ldxstd(context, &date, &dates.reference, "?", 1, nullptr); }),
              1858);
    EXPECT_EQ(dates.error_of([&] { ldxstdu(context, &date, &dates.reference, &unit, 1, nullptr); }),
              1858);
    EXPECT_EQ(dates.error_of([&] {
      ldxstd1(context, names, &date, &dates.reference, "?", 1, nullptr, &path);
    }),
              1858);
    ldxx_parse_context_term(&names);
    EXPECT_EQ(names, nullptr);
    ldxend(context);
    EXPECT_EQ(shared_references(), before);
  }
}

TEST(Context, RaisesWhenMemoryRunsOut) {
  DateContext dates;
  for_each_allocation_failure([&] {
    ldxx_parse_context* names = nullptr;
    // names is assigned only if the call returns, so an error and a null pointer go together. The
    // release below therefore also has to cope with null.
    const int error = dates.error_of([&] { names = ldxx_parse_context_init(dates.context()); });
    EXPECT_EQ(error, names == nullptr ? int{LDX_ERROR_OUT_OF_MEMORY} : 0);
    ldxx_parse_context_term(&names);
    return error == 0;
  });
}

TEST(Context, TakesNoModelForALiteralWhenMemoryRunsOut) {
  // The handle is copied because the Locale is a temporary that is gone after this statement.
  lxhnd handle = *Locale("FRENCH_FRANCE.SHIFT-JIS").handle();
  std::jmp_buf recovery;
  ldxctx context;  // each call has to load the language data
  ldxini(&context, &handle, lxecerr, &recovery);
  ldxfmt model[20];
  const auto compile = [&] {
    if (const int error = setjmp(recovery)) return error;
    ldxsto(&context, "DD", 2, model, sizeof model);
    return 0;
  };
  bool was_refused = true;
  // Refuses request 0, then 1, and so on. The loop ends with the first run that makes too few
  // requests to reach the refused one.
  for (size_t request = 0; was_refused; ++request) {
    HostAllocator allocator;
    allocator.refuse_request(request);
    const int error = compile();
    was_refused = allocator.has_refused();
    // Without the language data the model cannot be checked, so a refusal has to surface as an
    // error and not as a model that takes the text for a literal.
    EXPECT_EQ(error, was_refused ? int{LDX_ERROR_INTERNAL} : 0);
  }
}

TEST(Context, GivesAllNamesOrNoneWhenMemoryRunsOut) {
  lxhnd handle = *Locale("AMERICAN_AMERICA.US7ASCII").handle();
  bool was_refused = true;
  for (size_t request = 0; was_refused; ++request) {
    DateContext dates("GERMAN_GERMANY.ISO-8859-1");  // whose data lacks the other language
    ldxctx context;
    ldxini(&context, &handle, lxecerr, dates.recovery());
    ldxfmt model[20];
    // Compiled before the allocator is in place, so the requests made here are not among those
    // counted.
    ldxsti(&context, "DAY", 3, model, std::size(model));
    ldxx_parse_context* names = nullptr;
    {
      HostAllocator allocator;
      allocator.refuse_request(request);
      dates.error_of([&] { names = ldxx_parse_context_init(&context); });
      was_refused = allocator.has_refused();
    }
    // Having no names is a proper outcome of a refusal. If there are names, they have to be
    // complete enough to read "sunday".
    if (names == nullptr) continue;
    const int error = dates.error_of([&] {
      ldxdate date;
      ub1 path;
      ldxstd1(&context, names, &date, &dates.reference, "sunday", 6, model, &path);
    });
    EXPECT_EQ(error, 0) << request;
    ldxx_parse_context_term(&names);
  }
}

TEST(Context, ASwitchOfHandlesThatFailsForLackOfMemoryCanBeRepeated) {
  lxhnd handle;
  std::string expected;
  {
    DateContext dates("AMERICAN_AMERICA.AL16UTF16");
    handle = *dates.handle();
    ldxsen(dates.context(), &handle);  // from here on its formats are no news
    expected = print_by_default(*dates.context());
  }
  bool was_refused = true;
  for (size_t request = 0; was_refused; ++request) {
    DateContext dates("GERMAN_GERMANY.AL32UTF8");
    // A fresh copy for each round, so that no round sees what an earlier switch did to the handle.
    lxhnd copy = handle;
    {
      HostAllocator allocator;
      allocator.refuse_request(request);
      dates.error_of([&] { ldxsen(dates.context(), &copy); });
      was_refused = allocator.has_refused();
    }
    // The same switch with memory available. Had the failed attempt already marked the new
    // handle's format as read, this one could leave the old format in place.
    ldxsen(dates.context(), &copy);
    EXPECT_EQ(print_by_default(*dates.context()), expected) << request;
  }
}

TEST(Context, SharesAChangeOfFormatsWithTheDefaultsOfDateTimes) {
  DateContext dates;
  LdiDefFmts defaults;
  ASSERT_EQ(LdiInitDef(dates.handle(), dates.glo(), &defaults), 0U);
  // Gives what LdiDefaultCheck reports for the default date format: 1 for MI, which contains no
  // part of the date, and 0 for YYYY/MM.
  const auto needs_reference = [&] {
    ub4 depends = 0;
    EXPECT_EQ(
        LdiDefaultCheck(dates.handle(), dates.glo(), nullptr, LDI_DATE, 0, &defaults, &depends),
        0U);
    return depends;
  };
  for (const bool date_first : {true, false}) {
    // The two formats alternate, so each call of set is a real change. Both reading orders are
    // tried, because the first reader must not use up the news of the change for the second.
    for (const auto& [format, text, needed] :
         {std::tuple("MI", "00", 1U), {"YYYY/MM", "2024/03", 0U}}) {
      dates.set(LX_ITEM_DATE_FORMAT, format);
      if (date_first) print_by_default(*dates.context());
      EXPECT_EQ(needs_reference(), needed);
      EXPECT_EQ(print_by_default(*dates.context()), text);
    }
  }
}

TEST(Context, LearnsOfAChangeThatDateTimesReadFirstWhenItSwitchesHandles) {
  // Declared before the contexts, which are destroyed first and still refer to this handle at the
  // end.
  lxhnd equal;
  LdiDefFmts defaults;
  DateContext dates;
  DateContext other;
  dates.set(LX_ITEM_DATE_FORMAT, "YYYY/MM");
  equal = *dates.handle();
  ldxsen(other.context(), &equal);
  // The datetime defaults read the change first, on both handles. The switch below still has to
  // notice that the context's own format is out of date.
  ASSERT_EQ(Ldirdf(&equal, dates.glo(), &defaults), 0U);
  ASSERT_EQ(Ldirdf(dates.handle(), dates.glo(), &defaults), 0U);
  ldxsen(dates.context(), &equal);
  EXPECT_EQ(print_by_default(*dates.context()), "2024/03");
}

TEST(Context, KeepsACachedFormatWithATwinOfDateTimes) {
  DateContext dates("AMERICAN_AMERICA.AL16UTF16");
  DateContext source;
  source.set(LX_ITEM_DATE_FORMAT, "YYYY/MM");
  // Reads the new format into the source's default_format, which the new context below receives as
  // its cached format. The twin was not given this format, so printing 2024/03 shows that the
  // cached one is used.
  ldxrdf(source.context(), source.glo());
  lxhnd twin;
  ASSERT_NE(LdiLidConv(dates.handle(), &twin, dates.glo()), nullptr);
  ldxctx context;
  ldxcbeg(&context, &twin, lxecerr, dates.recovery(), source.context()->default_format, nullptr,
          dates.glo());
  EXPECT_EQ(print_by_default(context), "2024/03");
}

TEST(Context, FollowsTheHandlesDateFormat) {
  DateContext dates;
  dates.set(LX_ITEM_DATE_FORMAT, "YYYY/MM");
  EXPECT_EQ(print_by_default(*dates.context()), "2024/03");
  // Printing has read the new format, and that cleared the flag.
  EXPECT_FALSE(dates.handle()->flags & LX_HANDLE_FORMATS_CHANGED);

  // A cached format is believed until the handle says otherwise; locks are not a change.
  Model cached = dates.for_parsing("DD");
  // ldxcbeg is given a whole default format, so the shorter model is extended to the full size.
  cached.resize(LDX_DEFAULT_FORMAT_SIZE);
  ldxctx context;
  ldxcbeg(&context, dates.handle(), lxecerr, dates.recovery(), cached.data(),
          dates.context()->language_data, dates.glo());
  lxhnd copy = *dates.handle();
  lxhlck(&copy, LX_ITEM_ALL, 1);
  lxhnd* previous = nullptr;
  ldxmdctx(&context, &copy, &previous, 0x100 | LDX_CONTEXT_HANDLE);
  EXPECT_EQ(previous, dates.handle());
  EXPECT_EQ(print_by_default(context), "01");
  lxhnd other = copy;
  // A setting that has nothing to do with dates counts as a change too, so this switch drops the
  // cached DD and reads YYYY/MM from the handle.
  lxhlmod(&other, "CHAR", 4, LX_ITEM_LENGTH_SEMANTICS, 0, 0, dates.glo());
  ldxsen(&context, &other);
  EXPECT_EQ(print_by_default(context), "2024/03");
  EXPECT_EQ(dates.error_of([&] { ldxmdctx(&context, &copy, &previous, 3); }), 600);

  dates.set(LX_ITEM_DATE_FORMAT, "DD DD");
  // Asked twice because a format that failed to compile must not count as read: the second attempt
  // has to raise the same error.
  EXPECT_EQ(dates.print({}, ""), "error 1810");
  EXPECT_EQ(dates.print({}, ""), "error 1810");
}

TEST(Context, InAnIso2022SetComputesButRefusesTexts) {
  for (const char* locale : {".ISO-2022-JP", ".ISO-2022-KR"}) {
    DateContext dates(locale);
    char text[20];
    const ldxdate date = date_of("2024-01-31");
    // Written out by hand, because ldxsto refuses to compile a text in these character sets.
    const ldxfmt model[] = {LDX_ELEMENT_MON, LDX_MODIFIER_FILL, LDX_ELEMENT_END, 0};
    ldxfmt compiled[20];
    EXPECT_EQ(dates.error_of([&] { ldxsto(dates.context(), "MON", 3, compiled, 20); }),
              LDX_ERROR_CONVERSION);
    // Tries an explicit model and the default format; the cast gives both elements of the list the
    // same type.
    for (const ldxfmt* each : {model, static_cast<const ldxfmt*>(nullptr)}) {
      EXPECT_EQ(dates.error_of([&] { ldxdts(dates.context(), text, 20, &date, each); }),
                LDX_ERROR_CONVERSION);
    }
    EXPECT_EQ(dates.date_from([&](ldxdate* out) { ldxadm(dates.context(), out, &date, 1); }),
              "2024-02-29");
    lxuchar units[20];
    // Output in lxuchar units works even here, and the abbreviated month takes three of them.
    EXPECT_EQ(ldxdtsu(dates.context(), units, 20, &date, model), 3U);
  }
}

}  // namespace
}  // namespace tessel::test
