/*
 * Gives the version of each data source as a text for people to read. Some versions are fixed when
 * the builder is compiled, some are asked of the library at run time, and the rest are parsed from
 * the data files themselves, which fails if the expected wording is absent.
 */
#include "support/sources.h"

#include <gnu/libc-version.h>
#include <unicode/uchar.h>
#include <unicode/ulocdata.h>

#include "support/files.h"
#include "support/icu.h"
#include "support/strings.h"

namespace tessel::datagen {

std::string unicode_version() { return "Unicode " U_UNICODE_VERSION; }

std::string cldr_version() {
  UVersionInfo version;
  IcuStatus status;
  // The ICU function returns nothing, so icu_call, which keeps a result, cannot wrap it.
  ulocdata_getCLDRVersion(version, status);
  status.check();
  return "CLDR " + std::to_string(version[0]);
}

std::string cldr_files_version() {
  constexpr std::string_view kStart = "cldrVersion CDATA #FIXED \"";
  const std::string definition = read_file(std::string(kCldrFolder) + "dtd/ldml.dtd");
  const size_t start = definition.find(kStart);
  if (start == std::string::npos) fail("ldml.dtd does not state its version");
  const size_t number = start + kStart.size();
  return "CLDR " + definition.substr(number, definition.find('"', number) - number);
}

std::string icu_version() { return "ICU " U_ICU_VERSION; }

// The charmaps carry no version; they are released with the C library.
std::string charmap_version() { return std::string("glibc charmaps ") + gnu_get_libc_version(); }

std::string tzdata_version() {
  // The file is read on the first call only. Its first line, such as "# version 2025b", must have
  // exactly three words.
  static const std::string version = [] {
    const std::string zones = read_file(std::string(kZoneFolder) + "tzdata.zi");
    const auto words = split(std::string_view(zones).substr(0, zones.find('\n')), ' ');
    if (words.size() != 3 || words[1] != "version") fail("tzdata.zi does not state its version");
    return "tzdata " + std::string(words[2]);
  }();
  return version;
}

}  // namespace tessel::datagen
