// Keys, their abbreviations, and the requests for help and the version.
#include <gmock/gmock.h>
#include <unistd.h>

#include "support/fresh_process.h"
#include "support/host_locale.h"
#include "support/parameters.h"

namespace tessel::test {
namespace {

class Keys : public testing::TestWithParam<std::string_view> {
 protected:
  Keys() {
    parameters_.clear_table();
    for (const char* name : {"logfile", "count", "log", "Column", "color", "hidden"}) {
      parameters_.define(name, LRM_STRING);
    }
    parameters_.definition("hidden").flags = LRM_HIDDEN;
    parameters_.definition("count").help = parameters_.defined("how many");
    parameters_.definition("count").default_text = parameters_.defined("1");
    // This writes to the descriptor and not through stdio. The capture redirects the descriptor
    // itself, so v1 is caught as well.
    parameters_.descriptor.version = [](void*) {
      return write(STDOUT_FILENO, "v1", 2) == 2 ? 0 : 1;
    };
  }

  // The result, the store, and what was printed.
  std::string read(ub4 flags, std::string_view text) {
    // Values of an earlier read would otherwise show up in the result, since a test calls this
    // several times on one handle.
    lrmsps(parameters_.handle);
    parameters_.descriptor.flags = flags;
    testing::internal::CaptureStdout();
    const int status = parameters_.read_text(text);
    const std::string printed = testing::internal::GetCapturedStdout();
    EXPECT_EQ(lrmhorv(parameters_.handle) != 0, !printed.empty()) << text;
    return std::to_string(status) + " " + parameters_.store() + printed;
  }

  Parameters parameters_{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Help, Keys, testing::Values(".US7ASCII", ".AL32UTF8", Parameters::kUtf16));

TEST_P(Keys, MayBeAbbreviated) {
  // LOG is a whole key and so is not taken for the start of logfile, while lo fits both and gives
  // 107. In the same way h fits hidden and the built-in help, until LRM_NO_HELP leaves hidden
  // alone. Where count is not given, a successful read adds its default 1.
  EXPECT_EQ(read(LRM_ABBREVIATIONS, "LOG=a logf=b colu=c cou=d"),
            "0 log=a|logfile=b|Column=c|count=d|");
  EXPECT_EQ(read(LRM_ABBREVIATIONS, "lo=a"), "107 ");
  EXPECT_EQ(read(LRM_ABBREVIATIONS, "h=a"), "107 ");
  EXPECT_EQ(read(LRM_ABBREVIATIONS, "counts=a"), "101 ");
  EXPECT_EQ(read(LRM_ABBREVIATIONS | LRM_NO_HELP, "h=a"), "0 hidden=a|count=1|");
  EXPECT_EQ(read(LRM_ABBREVIATIONS | LRM_WITH_CASE, "col=a"), "0 color=a|count=1|");
  EXPECT_EQ(read(0, "cou=a"), "101 ");
}

TEST_P(Keys, RequestsAreAnsweredInPlaceOfCompletion) {
  const std::string plain = "logfile\ncount\t\thow many\nlog\nColumn\ncolor\n";
  // The read stops at the request: color=b is not stored, and count gets no default.
  EXPECT_EQ(read(0, "log=a -Usage color=b"), "0 log=a|" + plain);
  EXPECT_EQ(read(0, "?=y"), "0 " + plain);
  // The slash ends the shortest form that fits one key. color and Column share col, so both need
  // four letters, and log stays whole beside logf/ile. The request itself needs -he, as h would
  // also fit hidden, which the list leaves out.
  EXPECT_EQ(read(LRM_ABBREVIATIONS, "-he"),
            "0 colo/r\nColu/mn\ncou/nt\t\thow many\nlog\nlogf/ile\n");
  EXPECT_EQ(read(0, "-VERSION"), "0 v1");
  EXPECT_EQ(read(LRM_ABBREVIATIONS, "v=1"), "0 v1");
  EXPECT_EQ(read(LRM_NO_HELP, "-help"), "101 ");
  EXPECT_EQ(read(LRM_NO_VERSION, "-version"), "101 ");
}

TEST(Help, AbbreviatesEnoughWhereTheSortPassesOverPunctuation) {
  Parameters parameters("GERMAN_GERMANY.AL32UTF8");
  parameters.clear_table();
  for (const char* name : {"log_file", "logfmt", "log_level"}) parameters.define(name, LRM_STRING);
  parameters.descriptor.flags = LRM_ABBREVIATIONS;
  testing::internal::CaptureStdout();
  EXPECT_EQ(lrmprh(parameters.handle, parameters.table(), &parameters.descriptor), 0);
  // Passing over punctuation, the sort puts logfmt between log_file and log_level. A comparison of
  // neighbours alone would give log_/file, which fits log_level too, so the letter after the
  // underscore is needed.
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "log_f/ile\nlogf/mt\nlog_l/evel\n");
}

TEST(Case, MattersAlsoUnderASortThatIgnoresIt) {
  for (const char* set : {".US7ASCII", ".AL32UTF8"}) {
    Locale language(set);
    Parameters parameters(set);
    parameters.clear_table();
    parameters.define("d", LRM_STRING);
    parameters.define("D", LRM_STRING);
    parameters.descriptor.flags = LRM_WITH_CASE;
    lrmsli(parameters.handle, language.set(LX_ITEM_SORT, "BINARY_CI").handle());
    EXPECT_EQ(parameters.read_text("d=1 D=2 p.d=3 P.d=4"), 0);
    // d and D stay two keys, and p and P two qualifiers, although BINARY_CI sorts them alike.
    // Values of one key stand together, so D=2 comes last.
    EXPECT_EQ(parameters.store(), "d=1|p.d=3|P.d=4|D=2|");
  }
}

TEST(Names, AreTheSameInEveryLocaleOfTheHost) {
  const HostLocale turkish("tr_TR");  // "I" is not the capital of "i" there
  Parameters parameters;
  EXPECT_EQ(parameters.read_text("INT=1 Big=2"), 0);
  EXPECT_EQ(parameters.store(), "int=1|big=2|");
}

TEST(Names, AreNotTakenForOthersThatSortAlike) {
  for (const char* sort : {"MULTILINGUAL", "CODED_JAPANESE", "BINARY_AI"}) {
    Locale language(".AL32UTF8");
    Parameters parameters(".AL32UTF8");
    parameters.clear_table();
    for (const char* name : {"logdir", "log_dir", "lögdir"}) parameters.define(name, LRM_STRING);
    lrmsli(parameters.handle, language.set(LX_ITEM_SORT, sort).handle());
    // Case is folded, also for Ö, but an underscore or an umlaut still makes another key, and p1
    // and p_1 are different qualifiers.
    EXPECT_EQ(parameters.read_text("LOG_DIR=1 LÖGDIR=2 logdir=3 p1.logdir=4 p_1.logdir=5"), 0);
    EXPECT_EQ(parameters.store(), "log_dir=1|lögdir=2|logdir=3|p1.logdir=4|p_1.logdir=5|") << sort;
  }
}

TEST(Help, DoesNotCutACharacter) {
  Parameters parameters(".AL32UTF8");
  parameters.clear_table();
  parameters.define("été", LRM_STRING);
  parameters.descriptor.flags = LRM_ABBREVIATIONS;
  lrmhcb(
      parameters.handle, [](void*) { ASSERT_EQ(write(STDOUT_FILENO, "use: ", 5), 5); }, nullptr);
  testing::internal::CaptureStdout();
  EXPECT_EQ(lrmprh(parameters.handle, parameters.table(), &parameters.descriptor), 0);
  // é is two bytes in UTF-8, so the shortest abbreviation has to be measured in characters: a
  // slash after one byte would split it.
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "use: é/té\n");
}

TEST_IN_FRESH_PROCESS(Help, AFailedWriteCountsInBothForms) {
  Parameters parameters;
  // Writes to /dev/full fail. The redirection of stdout lasts as long as the process, hence one of
  // its own.
  ASSERT_NE(std::freopen("/dev/full", "w", stdout), nullptr);
  for (const ub4 flags : {0, +LRM_ABBREVIATIONS}) {
    parameters.descriptor.flags = flags;
    EXPECT_EQ(parameters.read_text("-help"), LRM_FAILED);
  }
}

}  // namespace
}  // namespace tessel::test
