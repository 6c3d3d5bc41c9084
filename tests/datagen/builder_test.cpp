// The builder as a program.
#include <gmock/gmock.h>
#include <tesselcore/timezone.h>

#include <fstream>

#include "shipped.h"
#include "support/install_root.h"
#include "support/temporary_folder.h"
#include "support/zones.h"

namespace tessel::test {
namespace {

using testing::HasSubstr;

// How a territory's line ends.
#define ENGLISH_FORMATS " | ENGLISH | DD/MM/RRRR | HH24:MI:SS | fmDay, dd Month yyyy"

// Each test works on its own copy of the catalogues and builds into its own root, so added lines
// never reach the source tree.
class BuilderTest : public testing::Test {
 protected:
  // The target must not exist yet, or cp would put the copy one level deeper, in data/data.
  BuilderTest() { run_command("cp -r " + source_root() + "/data " + folder_.path("data")); }

  // The stream is a temporary that closes at the end of the statement, so the line is on disk
  // before a build starts.
  void add_line(const std::string& catalogue, const std::string& line) {
    std::ofstream(folder_.path("data/" + catalogue), std::ios::app) << line << '\n';
  }
  // The environment stands before the program in the shell command, so its settings hold for that
  // single run.
  Outcome build(const std::string& environment = "", const std::string& command = "nls") {
    return run_command(environment + " " DATAGEN_PROGRAM " " + command + " " +
                       folder_.path("data") + " " + folder_.path("root"));
  }

  TemporaryFolder folder_;
};

TEST_F(BuilderTest, GivesTheSameFilesWhereverItRuns) {
  // Of a sort that an earlier build still had. Whatever lies there is installed and packed.
  const std::string stale_file = folder_.path("root/nls/data/lx3ffff.nlb");
  // The -D option also creates the missing folders. The comparison below starts from the files in
  // the new root, so a leftover would have no partner in the install root and make cmp fail.
  run_command("install -D /dev/null " + stale_file);
  ASSERT_EQ(build("LC_ALL=tr_TR.UTF-8 TZ=Asia/Tokyo").status, 0);
  const Outcome difference =
      run_command("cd " + folder_.path("root") + " && find . -type f | xargs -I{} cmp {} " +
                  install_root() + "/{}");
  EXPECT_EQ(difference.status, 0) << difference.output;
}

// File names end in the id in hexadecimal: 300 is 12c, giving lx2012c.nlb, and 500 is 1f4, giving
// lx101f4.nlb. A new territory must show up in the boot file as well.
TEST_F(BuilderTest, OneLineAddsACharacterSetOrATerritory) {
  add_line("charsets.txt", "300 | VISCII | charmap:VISCII | - | -");
  add_line("territories.txt", "500 | JAMAICA | en_JM | JMD" ENGLISH_FORMATS);
  const Outcome outcome = build();
  ASSERT_EQ(outcome.status, 0) << outcome.output;
  EXPECT_THAT(read_file(folder_.path("root/nls/data/lx2012c.nlb")), HasSubstr("VISCII"));
  EXPECT_THAT(read_file(folder_.path("root/nls/data/lx101f4.nlb")), HasSubstr("JAMAICA"));
  EXPECT_THAT(read_file(folder_.path("root/nls/data/lx1boot.nlb")), HasSubstr("JAMAICA"));
}

// Copies the array before handing it back to the library that allocated it. A zone without one
// gives "none".
std::string transitions_of(const ltzfile* zones, ub2 id) {
  ub1* array = nullptr;
  ub4 size = 0;
  if (ltzGetTransArray(zones, id, &array, &size) != 0) return "none";
  std::string bytes(reinterpret_cast<char*>(array), size);
  ltzFreeTransArray(&array);
  return bytes;
}

// Stored values hold its id.
TEST_F(BuilderTest, AZoneThatTheDatabaseDroppedFollowsAnotherOrStopsTheBuild) {
  // The third field names the zone to follow. The second line below has none, so that build has to
  // stop.
  add_line("zones.txt", "5000 | Mars/Olympus | Europe/Paris");
  ASSERT_EQ(build("", "zones").status, 0);
  // The zone pointer looks straight into this string, which therefore has to outlive it.
  const std::string image =
      run_command("cat " + folder_.path("root/zazevuv/zoneinfo/timezlrg_*")).output;
  const auto* zones = reinterpret_cast<const ltzfile*>(image.data());
  EXPECT_EQ(transitions_of(zones, 5000), transitions_of(zones, region_id("Europe/Paris")));

  add_line("zones.txt", "5001 | Mars/Utopia");
  const Outcome outcome = build("", "zones");
  EXPECT_NE(outcome.status, 0);
  EXPECT_THAT(outcome.output, HasSubstr("Mars/Utopia: the time-zone database lacks it"));
}

struct BadLine {
  const char* catalogue;
  const char* line;
  const char* message;
};

// The parameter comes through the interface class because BuilderTest already derives from
// testing::Test, and TestWithParam would bring in a second copy.
class BadLineTest : public BuilderTest, public testing::WithParamInterface<BadLine> {};

TEST_P(BadLineTest, StopsTheBuildAndNamesTheObject) {
  add_line(GetParam().catalogue, GetParam().line);
  const Outcome outcome = build();
  EXPECT_NE(outcome.status, 0);
  EXPECT_THAT(outcome.output, HasSubstr(GetParam().message));
}

// WIDE and NO-LEADS read the same charmap: id 300 stops at the rule on ids, while 900 gets past it
// and stops at the lacking option. Likewise the IRISH rows differ in territory and set, so one
// fails on the euro sign and the other on a day's name.
INSTANTIATE_TEST_SUITE_P(
    Catalogues, BadLineTest,
    testing::ValuesIn<BadLine>({
        {"charsets.txt", "300 | LOST | charmap:LOST | - | -", "LOST: cannot open"},
        {"charsets.txt", "31 | AGAIN | charmap:VISCII | - | -",
         "AGAIN: its id is that of ISO-8859-1"},
        {"charsets.txt", "300 | WIDE | charmap:GBK | - | leads=81-FE:2", "WIDE: the ids below 799"},
        {"charsets.txt", "900 | NO-LEADS | charmap:GBK | - | -", "NO-LEADS: its option \"leads\""},
        {"charsets.txt", "9000 | FIFTH | escape | - | -", "FIFTH: the library has no code"},
        {"charsets.txt", "70000 | BIG | charmap:VISCII | - | -", "BIG: an id cannot hold 70000"},
        {"territories.txt",
         "500 | THE ISLAND WITH THE VERY LONG NAME | en_JM | JMD" ENGLISH_FORMATS,
         "THE ISLAND WITH THE VERY LONG NAME: "},
        {"territories.txt", "500 | ATLANTIS | qq_QQ | USD" ENGLISH_FORMATS,
         "ATLANTIS: CLDR has no locale"},
        {"languages.txt", "99 | WELSH | cy | cy_GB | AMERICA | AL32UTF8 | - | - | -",
         "WELSH: ids must"},
        {"languages.txt", "47 | IRISH | ga | ga_IE | IRELAND | ISO-8859-1 | - | - | -",
         "IRISH: its default set ISO-8859-1 cannot hold \"€\""},
        {"languages.txt", "47 | IRISH | ga | ga_IE | AMERICA | US7ASCII | - | - | -",
         "IRISH: its default set US7ASCII cannot hold \"máirt\""},
    }));

}  // namespace
}  // namespace tessel::test
