// An installation that has the data libraries and no data files.
#include <gtest/gtest.h>

#include <filesystem>

#include "shipped.h"
#include "support/install_root.h"
#include "support/temporary_folder.h"

namespace tessel::test {
namespace {

// What packed/client.c prints where the core library has these neighbours.
std::string run_client_beside(
    const std::string& data_libraries, bool with_client_library = true,
    const std::string& arguments = "AMERICAN_AMERICA.AL32UTF8 GERMAN_GERMANY.AL32UTF8") {
  // The folder lives as long as the call, so no library copied for one test can be found by
  // another.
  const TemporaryFolder home;
  // The cd makes bare library names mean the installed ones, while an absolute path such as the
  // shortened copy's still works. The && chain stops at a failed copy, and the error text then
  // fails the comparison, because run_command also collects the error stream.
  std::string set_up = "cd " + install_root() + "/lib && mkdir " + home.path("bin") + " " +
                       home.path("lib") + " && cp " PACKED_CLIENT " " + home.path("bin") +
                       " && cp libtesselcore.so.19.1 " + data_libraries + " " + home.path("lib");
  if (with_client_library) {
    set_up += " && cp " EMPTY_CLIENT_LIBRARY " " + home.path("lib/libtessel.so.19.1");
  }
  // The variable is unset so that a home set in the surrounding environment cannot reach the
  // client.
  return run_command(set_up + " && env -u VELMAR_HOME " + home.path("bin/packed_client") + " " +
                     arguments)
      .output;
}

TEST(PackedDataTest, TheFullLibraryServesEverything) {
  EXPECT_EQ(run_client_beside("libkxtfull.so libkxtlang.so"),
            "[kxtfull] 0 march märz 144 '%s failed: %s' zones");
}

TEST(PackedDataTest, TheSmallLibraryServesEnglish) {
  // The German month becomes "-" and the calendar size 0, while the message and the time zones are
  // still served.
  EXPECT_EQ(run_client_beside("libkxtlang.so"), "[kxtlang] 0 march - 0 '%s failed: %s' zones");
}

TEST(PackedDataTest, TheFirstCallFindsThePackedTimeZones) {
  // This path of the client calls neither lxinitc nor lfvinit first, so the zone call has to find
  // the library by itself. The two libraries are told apart by the file kind, 2 or 1.
  EXPECT_EQ(run_client_beside("libkxtfull.so", true, "zones"), "2");
  EXPECT_EQ(run_client_beside("libkxtlang.so", true, "zones"), "1");
}

TEST(PackedDataTest, ALibraryThatWasCutShortIsNotUsed) {
  const TemporaryFolder folder;
  const std::string cut = folder.path("libkxtfull.so");
  std::filesystem::copy_file(install_root() + "/lib/libkxtfull.so", cut);
  // The copy keeps its name and its first half, so it is still found. The expected output is the
  // one of the small library alone.
  std::filesystem::resize_file(cut, std::filesystem::file_size(cut) / 2);
  EXPECT_EQ(run_client_beside(cut + " libkxtlang.so"),
            "[kxtlang] 0 march - 0 '%s failed: %s' zones");
}

TEST(PackedDataTest, NeitherIsUsedWithoutTheClientLibrary) {
  // Here the package name is empty and the error is 22, although both data libraries are present.
  EXPECT_EQ(run_client_beside("libkxtfull.so libkxtlang.so", false), "[] 22 - - 0 '-' -");
}

}  // namespace
}  // namespace tessel::test
