// A full descriptor table may make a call fail, but gives no wrong answer and leaves no trace.
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <tesselcore/calendar.h>
#include <tesselcore/environment.h>
#include <tesselcore/locale_names.h>
#include <tesselcore/sql_regexp.h>

#include "support/dates.h"
#include "support/fresh_process.h"
#include "support/locale.h"
#include "support/message_files.h"
#include "support/running.h"
#include "support/temporary_folder.h"

namespace tessel::test {
namespace {

// Nothing but the library may run in `work`: the sanitizers need descriptors too.
template <typename Work>
auto with_descriptors(rlim_t count, Work work) {
  // open() returns the lowest free number, so every number below it is in use. A limit of
  // first_free + count then leaves at most count descriptors: with 5 free and a count of 1, the
  // limit is 6 and only 5 can be opened.
  const int first_free = open("/", O_PATH);
  close(first_free);
  rlimit former;
  getrlimit(RLIMIT_NOFILE, &former);
  // Only the soft limit drops. Lowering the hard one could not be undone by an unprivileged
  // process.
  const rlimit few = {first_free + count, former.rlim_max};
  setrlimit(RLIMIT_NOFILE, &few);
  // The result is held until the limit is back, so `work` must return a value; a void one does not
  // compile.
  const auto result = work();
  setrlimit(RLIMIT_NOFILE, &former);
  return result;
}

template <typename Work>
auto without_descriptors(Work work) {
  return with_descriptors(0, work);
}

TEST_IN_FRESH_PROCESS(NoDescriptor, TheFirstUseOfLanguageDataFailsAndTheNextSucceeds) {
  ub4 status = 0;
  EXPECT_EQ(without_descriptors([&] { return lxlinit(nullptr, 1, &status); }), nullptr);
  EXPECT_EQ(status, LX_STATUS_LOAD_FAILED);
  // The failure must not stick: the same process can load the data once descriptors are available.
  EXPECT_EQ(Locale("GERMAN").item(LX_ITEM_LANGUAGE), "GERMAN");
}

TEST_IN_FRESH_PROCESS(NoDescriptor, BuiltInDataIsNotTakenBeforeDataLibrariesAreSought) {
  unsetenv("VELMAR_HOME");
  ub4 status = 0;
  // Without descriptors the library cannot tell whether data libraries exist, so it has to fail.
  // Falling back to the built-in data is right only for the next call, which can look.
  EXPECT_EQ(without_descriptors([&] { return lxlinit(nullptr, 1, &status); }), nullptr);
  EXPECT_EQ(status, LX_STATUS_LOAD_FAILED);
  EXPECT_NE(lxlinit(nullptr, 1, &status), nullptr);
  EXPECT_EQ(status, LX_STATUS_BUILT_IN_DATA);
}

TEST_IN_FRESH_PROCESS(NoDescriptor, TheEnvironmentsLocaleIsNotRememberedAsUnknown) {
  const Locale locale;
  setenv("NLS_LANG", "GERMAN_GERMANY.AL32UTF8", 1);
  for (const ub4 mode : {LX_ENVIRONMENT_STRICT, LX_ENVIRONMENT_LENIENT}) {
    // The failing calls get a handle of their own, so the one in `locale` is first set by the call
    // that succeeds.
    lxhnd handle;
    EXPECT_EQ(without_descriptors([&] { return lxhLangEnv(&handle, mode, locale.glo()); }),
              nullptr);
  }
  EXPECT_NE(lxhLangEnv(locale.handle(), LX_ENVIRONMENT_STRICT, locale.glo()), nullptr);
  EXPECT_EQ(locale.item(LX_ITEM_LANGUAGE), "GERMAN");
}

TEST_IN_FRESH_PROCESS(NoDescriptor, TheFirstErrorsAreRecorded) {
  lpmctx* program = lpminit();
  lemctx* errors = program->errors->context;
  lemfacility* facility = lemfaa(errors, nullptr, "SHOP", "T", 600, 601);
  without_descriptors([&] {
    // The three errors enter by three different calls and must all reach the same stack, which is
    // described newest first.
    const SlosPayload payload = {.code = 1, .os_error = EMFILE};
    lemprsc(errors, facility, &payload);
    lemrec(errors, facility, 2, LEM_SEVERITY_ERROR, LSFTXTP, "a", LSFEND);
    return lwemrec(program->error_environment, facility, 3, nullptr, 0, LEM_SEVERITY_ERROR, LSFEND);
  });
  EXPECT_EQ(describe_records(program->error_environment), "T-3 T-2 T-1");
  lemfaf(errors, facility);
}

TEST_IN_FRESH_PROCESS(NoDescriptor, TheEnvFileIsReadLater) {
  const TemporaryFolder home;
  home.write("env.vlm", "PXR_ADMIN=here\n");
  setenv("VELMAR_HOME", home.path().c_str(), 1);
  const auto look_up = [] {
    ub4 error;
    char value[10];
    return slzgetevar(&error, "PXR_ADMIN", 9, value, sizeof value, 0);
  };
  // A negative result means failure here. The file that could not be opened must not be remembered
  // as lacking the variable, so the same lookup then returns 4, the length of "here".
  EXPECT_LT(without_descriptors(look_up), 0);
  EXPECT_EQ(look_up(), 4);
}

TEST_IN_FRESH_PROCESS(NoDescriptor, AHomeIsNotTakenForUnlisted) {
  const TemporaryFolder home;
  home.write("install/vlmbasetab", home.path() + ":/base:name:Y\n");
  setenv("VELMAR_HOME", home.path().c_str(), 1);
  // This differs from the base in the table, so an answer taken from the variable instead of the
  // file would show.
  setenv("VELMAR_BASE", "/other", 1);
  SlosPayload report;
  char directory[200];
  for (const auto find : {slzgetohvlmbase, slzgetohvlmbasehome, slzgetohvlmbaseconfig}) {
    const auto look_up = [&] { return find(&report, nullptr, 0, directory, sizeof directory); };
    // A table that cannot be opened must give an error that carries EMFILE, not an answer as if
    // the home had no line in it.
    EXPECT_EQ(without_descriptors(look_up), SLZ_FAILED);
    EXPECT_EQ(report.os_error, EMFILE);
  }
  slzgetohvlmbasehome(&report, nullptr, 0, directory, sizeof directory);
  // Built from the second and third fields of the home's line, /base and name.
  EXPECT_STREQ(directory, "/base/homes/name");
}

TEST_IN_FRESH_PROCESS(NoDescriptor, AMessageHandleGetsAllItsFilesOrNone) {
  const Locale german("GERMAN");
  const MessageFolder folder;
  const std::string directory = folder.path();
  const auto status_of_opening = [&] {
    lmshnd handle;
    lmsaicmt(&handle, directory.c_str(), "shop", "abc", nullptr, german.handle(), german.glo(),
             nullptr, nullptr, nullptr, 0, nullptr);
    // The status is read before lmsatrm, which is called even if opening failed.
    const ub4 status = handle.status;
    lmsatrm(&handle);
    return status;
  };
  folder.compile(message_line(1, "eins"), german);
  // With only the German file present, one descriptor is enough. Once the second file exists, one
  // is too few, and the handle must report no file rather than go on with half of its messages.
  EXPECT_NE(with_descriptors(1, status_of_opening), LMS_STATUS_NO_FILE);
  folder.compile(message_line(2, "two"), Locale());
  EXPECT_EQ(with_descriptors(1, status_of_opening), LMS_STATUS_NO_FILE);
  EXPECT_NE(status_of_opening(), LMS_STATUS_NO_FILE);
}

TEST_IN_FRESH_PROCESS(NoDescriptor, AnExpressionIsNotMatchedWithoutTheCaseFoldings) {
  const Locale locale(".AL32UTF8");
  // Building a handle loads them if it can.
  lxlobl* list = *locale.glo()->lxgloshr.lxshrobl;
  lxlobl& slot = list[lxpe2i(LX_NAMED_CASE_FOLDING, list, LX_OBJECT_NAMED, nullptr, 0)];
  lxregex regex = {};
  // Compiled while the foldings are still loaded, so that only the match below has to do without
  // them.
  ASSERT_EQ(lxregcomp(&regex, "σ", 2, 0, LXREG_IGNORE_CASE, nullptr, locale.handle(), locale.glo()),
            0);
  const auto matches = [&] { return lxkRegexpLike(&regex, "ς", 2, locale.handle(), locale.glo()); };
  // Emptying the slot makes the library load the foldings anew. The old object is kept and put
  // back afterwards.
  const lxlobl foldings = std::exchange(slot, nullptr);
  EXPECT_FALSE(without_descriptors(matches));
  // The status tells this failure from an honest mismatch, which would also give false.
  EXPECT_NE(locale.status(), LX_STATUS_OK);
  slot = foldings;
  EXPECT_TRUE(matches());
  lxregfree(&regex);
}

TEST_IN_FRESH_PROCESS(NoDescriptor, ACalendarFailsOnlyIfItHasAFile) {
  // The years all stand for May 2024: 2024 - 2018 = 6 in the current Japanese era, 2024 + 543 =
  // 2567 in the Thai count, and 1445 in the Hijri calendar.
  const struct {
    const char* name;
    int year;
    bool has_file;
  } calendars[] = {{"Japanese Imperial", 6, true},
                   {"Thai Buddha", 2567, false},
                   {"English Hijrah", 1445, false}};
  for (const auto& calendar : calendars) {
    Locale locale(".AL32UTF8");
    locale.set(LX_ITEM_CALENDAR, calendar.name);
    const auto year_of_2024 = [&] {
      const ldxdate may_day = {2024, 5, 1};
      ldxdate local;
      sb4 era;
      // Zero marks failure, as no calendar in the table expects that year.
      return lxeg2u(locale.handle(), &local, &may_day, &era, locale.glo()) ? local.year : 0;
    };
    EXPECT_EQ(without_descriptors(year_of_2024), calendar.has_file ? 0 : calendar.year);
    EXPECT_EQ(locale.status(), calendar.has_file ? LX_STATUS_LOAD_FAILED : LX_STATUS_OK);
    // Also after a failed load, the next use must succeed.
    EXPECT_EQ(year_of_2024(), calendar.year);
  }
}

TEST_IN_FRESH_PROCESS(NoDescriptor, DatesAreSpelledByTheBuiltInASCIISet) {
  DateContext dates("AMERICAN_AMERICA.AL32UTF8");
  const ldxdate may_day = {2024, 5, 1};
  // The model is prepared before the limit drops, so only the printing runs without descriptors.
  const Model model = dates.for_printing("Ddspth");
  char text[20] = {};
  const auto print = [&] { ldxdts(dates.context(), text, sizeof text, &may_day, model.data()); };
  EXPECT_EQ(without_descriptors([&] { return dates.error_of(print); }), 0);
  EXPECT_STREQ(text, "First");
}

}  // namespace
}  // namespace tessel::test
