// A full descriptor table may make a call fail, but gives no wrong answer and leaves no trace.
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <tesselcore/calendar.h>
#include <tesselcore/environment.h>

#include "support/fresh_process.h"
#include "support/locale.h"
#include "support/running.h"
#include "support/temporary_folder.h"

namespace tessel::test {
namespace {

// Nothing but the library may run in `work`: the sanitizers need descriptors too.
template <typename Work>
auto without_descriptors(Work work) {
  rlimit former;
  getrlimit(RLIMIT_NOFILE, &former);
  const rlimit none = {0, former.rlim_max};
  setrlimit(RLIMIT_NOFILE, &none);
  const auto result = work();
  setrlimit(RLIMIT_NOFILE, &former);
  return result;
}

TEST_IN_FRESH_PROCESS(NoDescriptor, TheFirstUseOfLanguageDataFailsAndTheNextSucceeds) {
  ub4 status = 0;
  EXPECT_EQ(without_descriptors([&] { return lxlinit(nullptr, 1, &status); }), nullptr);
  EXPECT_EQ(status, LX_STATUS_LOAD_FAILED);
  EXPECT_EQ(Locale("GERMAN").item(LX_ITEM_LANGUAGE), "GERMAN");
}

TEST_IN_FRESH_PROCESS(NoDescriptor, TheEnvironmentsLocaleIsNotRememberedAsUnknown) {
  const Locale locale;
  setenv("NLS_LANG", "GERMAN_GERMANY.AL32UTF8", 1);
  for (const ub4 mode : {LX_ENVIRONMENT_STRICT, LX_ENVIRONMENT_LENIENT}) {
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
  EXPECT_LT(without_descriptors(look_up), 0);
  EXPECT_EQ(look_up(), 4);
}

TEST_IN_FRESH_PROCESS(NoDescriptor, ACalendarFailsOnlyIfItHasAFile) {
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
      return lxeg2u(locale.handle(), &local, &may_day, &era, locale.glo()) ? local.year : 0;
    };
    EXPECT_EQ(without_descriptors(year_of_2024), calendar.has_file ? 0 : calendar.year);
    EXPECT_EQ(locale.status(), calendar.has_file ? LX_STATUS_LOAD_FAILED : LX_STATUS_OK);
    EXPECT_EQ(year_of_2024(), calendar.year);
  }
}

}  // namespace
}  // namespace tessel::test
