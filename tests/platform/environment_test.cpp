/*
 * Checks how settings are looked up, in the environment first and for some keys in a file of the
 * home directory, and how base directories and names in paths are worked out from them. The
 * helpers setting and directory turn the outcome of a call into one string, with the codes in it
 * after a failure, so that tests compare text. ExactBuffer gives the calls memory of just the
 * stated size. Some answers are kept for the whole process, so tests that depend on a first look
 * run in a fresh one.
 */
#include <dlfcn.h>
#include <sys/auxv.h>
#include <tesselcore/environment.h>

#include <cstring>

#include "fixtures.h"
#include "support/exact_buffer.h"
#include "support/fresh_process.h"
#include "support/temporary_folder.h"

namespace {

bool has_more_rights = false;

}  // namespace

// Takes the place of the C library's function for the whole program, so that a test can play a
// process started with more rights. Other questions go on to the real function, found with
// RTLD_NEXT because a plain call would come back here.
unsigned long getauxval(unsigned long type) noexcept {
  static const auto system = reinterpret_cast<decltype(&getauxval)>(dlsym(RTLD_NEXT, "getauxval"));
  return type == AT_SECURE && has_more_rights ? 1 : system(type);
}

namespace tessel::test {
namespace {

// The value, or "result error".
std::string setting(std::string_view name, size_t size = 2000, ub4 flags = 0) {
  const ExactBuffer key(name);
  const ExactBuffer value(size);
  ub4 error;
  const int result = slzgetevar(&error, key.chars(), key.size(), value.chars(), size, flags);
  return result >= 0 ? value.text(result) : std::to_string(result) + " " + std::to_string(error);
}

// The directory, or "result code@place". An empty home stands for VELMAR_HOME.
std::string directory(decltype(slzgetohvlmbase) find, std::string_view home, size_t size = 3000) {
  const ExactBuffer output(size);
  SlosPayload payload;
  const int result =
      find(&payload, home.empty() ? nullptr : home.data(), home.size(), output.chars(), size);
  if (result >= 0 && payload.code == 0) return output.chars();
  return std::to_string(result) + " " + std::to_string(payload.code) + "@" +
         std::to_string(payload.values[1]);
}

TEST(Environment, WhoeverStartsAProcessWithMoreRightsChoosesNoFolder) {
  // The new process comes past here too, and keeps what it was given. The tests' main() has by then
  // removed the settings of its surroundings, so one travels inside another variable.
  setenv("FOLDER", "theirs", /*overwrite=*/0);
  setenv("TRAVELLER", "VELMAR_HOME=theirs", /*overwrite=*/0);
  expect_success_in_fresh_process([] {
    const auto expand = [](std::string_view text) -> std::string {
      char output[100] = "";
      SlosPayload payload;
      const char* result = slztln(&payload, text.data(), text.size(), output, 100, nullptr);
      return result != nullptr ? result : "nothing";
    };
    // putenv puts the given string itself into the environment, so VELMAR_HOME now lies among the
    // bytes the process was started with, like a setting from its parent. The setenv further down
    // makes a new string, which is accepted even with more rights.
    putenv(getenv("TRAVELLER"));
    EXPECT_EQ(setting("VELMAR_HOME") + expand("?$FOLDER"), "theirstheirstheirs");
    has_more_rights = true;
    EXPECT_EQ(setting("VELMAR_HOME"), "-1 21104");
    EXPECT_EQ(expand("?") + expand("$FOLDER"), "nothingnothing");
    EXPECT_EQ(setting("FOLDER"), "theirs");
    setenv("VELMAR_HOME", "ours", 1);
    EXPECT_EQ(setting("VELMAR_HOME") + expand("?"), "oursours");
  });
}

TEST(Environment, ReadsVariablesThatFit) {
  const std::string longest(31, 'N');
  ub4 error;
  ASSERT_TRUE(slzsetevar(&error, longest.data(), 31, "LINK_1 and more", 6));
  static char buffer[sizeof "LINK_1=end"];
  // LINK_1, the equals sign, end and the terminator take 6 + 1 + 3 + 1 = 11 bytes; with 10 the
  // call refuses.
  EXPECT_FALSE(slzubsetevar(&error, "LINK_1", 6, "end", 3, buffer, sizeof buffer - 1));
  ASSERT_TRUE(slzubsetevar(&error, "LINK_1", 6, "end", 3, buffer, sizeof buffer));
  setenv("CIRCLE", "CIRCLE", 1);
  setenv("EMPTY", "", 1);
  setenv("HUGE", std::string(4097, 'x').c_str(), 1);

  EXPECT_EQ(setting(longest, 6), "LINK_1");
  EXPECT_EQ(setting(longest, 5), "-2 21101");
  EXPECT_EQ(setting(longest + "N"), "-2 21101");
  EXPECT_EQ(setting("HUGE", 5000), "-2 21101");
  // SLZ_CHAIN takes a value as the next name: the long name gives LINK_1, and that gives end.
  // CIRCLE leads to itself and ends in an error.
  EXPECT_EQ(setting(longest, 9, SLZ_CHAIN), "end");
  EXPECT_EQ(setting("CIRCLE", 9, SLZ_CHAIN), "-2 21100");
  EXPECT_EQ(setting("EMPTY"), "-1 21104");
  EXPECT_EQ(setting(""), "-2 21100");
}

TEST(EnvFile, OnlyWellFormedLinesOfKnownKeysCount) {
  const std::string longest(1024, 'v');
  // The first usable line of a key wins. In the third text the empty value does not count, so a =
  // b is taken, with its inner blanks but without the carriage return. A value of 1024 characters
  // is accepted, and one more makes the line void.
  const std::pair<std::string, std::string> cases[] = {
      {"  PXR_ADMIN = /net/admin  # where", "/net/admin"},
      {"\xEF\xBB\xBFPXR_ADMIN=marked\nPXR_ADMIN=x\n", "marked"},
      {"PXR_ADMIN=\nPXR_ADMIN=a = b\r\nPXR_ADMIN=third\n", "a = b"},
      {"PXR_ADMIN=" + longest + "\n", longest},
      {"PXR_ADMIN=" + longest + "v\n", ""},
      {"pxr_admin=x\n#PXR_ADMIN=x\nPXR_ADMINS=x\nPXR_ADMIN x\n=x", ""}};
  const TemporaryFolder home;
  for (const auto& [content, expected] : cases) {
    home.write("env.vlm", content);
    const ExactBuffer value(1024);
    ub4 error;
    const int length = slzgetevarf_ohome(home.path().data(), home.path().size(), &error,
                                         "PXR_ADMIN", 9, value.chars(), value.size());
    EXPECT_EQ(length == SLZ_NOT_FOUND ? "" : value.text(length), expected);
  }
}

TEST_IN_FRESH_PROCESS(EnvFile, IsReadOnceAndYieldsToTheEnvironment) {
  const TemporaryFolder home;
  home.write("env.vlm", "PXR_ADMIN=first\nOTHER=x\nPXR_ADMIN=second\n");
  unsetenv("VELMAR_HOME");
  // Without a home there is no file to read, and this miss must not count as the one reading.
  EXPECT_EQ(setting("PXR_ADMIN"), "-1 21104");
  setenv("VELMAR_HOME", home.path().c_str(), 1);
  EXPECT_EQ(setting("OTHER"), "-1 21104");
  home.write("env.vlm", "PXR_ADMIN=changed\n");
  EXPECT_EQ(setting("PXR_ADMIN"), "first");
  EXPECT_EQ(setting("PXR_ADMIN", 4), "-2 21100");
  setenv("PXR_ADMIN", "variable", 1);
  EXPECT_EQ(setting("PXR_ADMIN"), "variable");
}

TEST(BaseTable, GivesAHomeItsThreeDirectories) {
  const TemporaryFolder parent;
  const std::string home = parent.path("a");
  const std::string given = home + "/";
  // The last matching line wins, and slashes at the end of its home are ignored. The name counts
  // only with Y; without it the home itself serves for the other two directories. If the base is
  // the home, homes and config go into its parent.
  const struct {
    std::string table, base, base_home, config;
  } cases[] = {
      {home + ":/base:name:Y\n", "/base", "/base/homes/name", "/base"},
      {"\xEF\xBB\xBF" + home + ":/marked", "/marked", given, given},
      {home + ":" + home + ":name:Y", home, parent.path("homes/name"), parent.path("config")},
      {home + ":/old\n " + home + "//:/new:name:N: # note\n", "/new", given, given},
      {home + ":/base:name:\n", "/base:name", given, given},
      {home + "b:/other:name:Y\n" + home + ":/base::Y\n" + home + ":\n", "-1 8275@4", given, given},
      {home + ":/" + std::string(1023, 'b'), "-2 7204@0", "-2 7204@0", "-2 7204@0"}};
  for (const auto& c : cases) {
    parent.write("a/install/vlmbasetab", c.table);
    EXPECT_EQ(directory(slzgetohvlmbase, given), c.base);
    EXPECT_EQ(directory(slzgetohvlmbasehome, given), c.base_home);
    EXPECT_EQ(directory(slzgetohvlmbaseconfig, given), c.config);
  }
  parent.write("a/install/vlmbasetab", cases[0].table);
  // Each size is the length of the answer without its terminator: /base has 5 characters,
  // /base/homes/name has 16.
  EXPECT_EQ(directory(slzgetohvlmbase, home, 5), "-2 7204@7");
  EXPECT_EQ(directory(slzgetohvlmbasehome, home, 16), "-2 7204@16");
  EXPECT_EQ(directory(slzgetohvlmbaseconfig, home, 5), "-2 7204@14");
  EXPECT_EQ(directory(slzgetohvlmbasehome, std::string(1024, 'h')), "-1 7204@11");
  EXPECT_EQ(directory(slzgetohvlmbase, "/"), "-2 7202@0");
}

TEST_IN_FRESH_PROCESS(BaseTable, TheOwnEntryIsKeptAndNotHiddenByAnotherHome) {
  const TemporaryFolder home;
  setenv("VELMAR_HOME", home.path().c_str(), 1);
  home.write("install/vlmbasetab", home.path() + ":/base:name:Y\n");
  // This failed lookup comes first to show that it leaves no answer behind for the process's own
  // home.
  EXPECT_EQ(directory(slzgetohvlmbase, "/no/such/home"), "-1 7204@6");
  EXPECT_EQ(directory(slzgetohvlmbasehome, ""), "/base/homes/name");
  home.write("install/vlmbasetab", "");
  EXPECT_EQ(directory(slzgetohvlmbase, ""), "/base");
  EXPECT_EQ(directory(slzgetohvlmbaseconfig, ""), "/base");
  EXPECT_EQ(directory(slzgetohvlmbasehome, "", 16), "-1 7204@9");
}

TEST_IN_FRESH_PROCESS(BaseTable, WithoutOneTheVariablesAnswer) {
  setenv("VELMAR_HOME", "/no/such/home", 1);
  EXPECT_EQ(directory(slzgetohvlmbase, ""), "-1 8275@0");
  setenv("VELMAR_BASE", "/base", 1);
  EXPECT_EQ(directory(slzgetohvlmbase, "", 6), "/base");
  EXPECT_EQ(directory(slzgetohvlmbase, "", 5), "-2 7202@0");
  EXPECT_EQ(directory(slzgetohvlmbaseconfig, ""), "/no/such/home");
}

TEST_IN_FRESH_PROCESS(LogicalNames, AreExpandedAsFarAsTheyCanBe) {
  using namespace std::literals;
  setenv("VELMAR_HOME", "/h", 1);
  setenv("VELMAR_SID", "sid", 1);
  setenv("X", "ex", 1);
  setenv("Y_1", "$X", 1);
  // A value that is put in is not expanded again, so $Y_1 gives $X. A backslash protects the next
  // sign, and an unclosed brace stays as it is. After an unknown name the rest is copied, so the
  // last ? of ?/$UNSET.? stays. A null may end the input but not stand inside it.
  const struct {
    std::string_view input;
    size_t size;
    ub4 code;
    std::string_view output;
  } cases[] = {{"?/data/${X}_$Y_1.@", 99, 0, "/h/data/ex_$X.sid"},
               {"\\$X\\?}${X", 99, 0, "$X?}${X"},
               {"$Y_1$X", 99, 0, "$Y_1ex"},
               {"a$X\0"sv, 4, 0, "aex"},
               {"a$X", 3, SLZ_CODE_TOO_LONG, "ae"},
               {"abc", 3, SLZ_CODE_TOO_LONG, "ab"},
               {"?/$UNSET.?", 99, SLZ_CODE_UNTRANSLATED, "/h/$UNSET.?"},
               {"${}tail", 5, SLZ_CODE_UNTRANSLATED, "${}t"},
               {"a\0b"sv, 99, SLZ_CODE_BAD_ARGUMENT, ""}};
  for (const auto& c : cases) {
    const ExactBuffer input(c.input);
    const ExactBuffer output(c.size);
    SlosPayload payload;
    size_t length;
    slztln(&payload, input.chars(), input.size(), output.chars(), c.size, &length);
    EXPECT_EQ(output.chars(), c.output);
    EXPECT_EQ(payload.code, c.code) << c.input;
    EXPECT_EQ(length, c.code == 0 ? c.output.size() : 0);
  }
}

}  // namespace
}  // namespace tessel::test
