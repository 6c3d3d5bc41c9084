// Builds the library's data from the catalogues under data/ and the system's copies of Unicode,
// CLDR, the code pages and the time-zone database. The output depends on nothing else.
#include <cstdio>

#include "builtin.h"
#include "language_data.h"
#include "sorts/sorts.h"
#include "support/files.h"
#include "zones/zone_files.h"

namespace tessel::datagen {
namespace {

// Also serves as the error message for wrong arguments, which main prints after "datagen: ".
constexpr char kUsage[] =
    "usage: datagen COMMAND CATALOGUES TARGET [--big-endian] [--ebcdic]\n"
    "  nls      writes the language data below the install root TARGET\n"
    "  zones    writes the time-zone files below the install root TARGET\n"
    "  builtin  writes the compiled-in objects as the C++ source TARGET";

// Leaving out a sort is not an error: the names go to standard output and the run continues.
void report_left_out(const std::vector<std::string>& sorts) {
  if (sorts.empty()) return;
  std::string names;
  for (const std::string& name : sorts) names += ' ' + name;
  std::printf("datagen: left out, as the sources have another version:%s\n", names.c_str());
}

// The first three arguments have fixed places and options may only follow them. A wrong option
// fails before the catalogues are read, a wrong command only afterwards.
void run(const std::vector<std::string>& arguments) {
  if (arguments.size() < 3) fail(kUsage);
  Dialect dialect;
  for (size_t i = 3; i < arguments.size(); ++i) {
    if (arguments[i] == "--big-endian") {
      dialect.big_endian = true;
    } else if (arguments[i] == "--ebcdic") {
      dialect.ebcdic = true;
    } else {
      fail(kUsage);
    }
  }
  const std::string& command = arguments[0];
  Catalogue catalogue(arguments[1]);
  const std::string& target = arguments[2];
  if (command == "nls") {
    // This must precede the writing, which works from the catalogue that is left.
    report_left_out(leave_out_other_versions(catalogue));
    write_language_data(catalogue, dialect, target);
  } else if (command == "zones") {
    write_zone_files(catalogue, target);
  } else if (command == "builtin") {
    write_file(target, builtin_source(catalogue));
  } else {
    fail(kUsage);
  }
}

}  // namespace
}  // namespace tessel::datagen

int main(int count, char** arguments) {
  try {
    // The two pointers are the bounds of a range, from which the vector of strings is made. It
    // starts after the program's name.
    tessel::datagen::run({arguments + 1, arguments + count});
    return 0;
  } catch (const std::exception& error) {
    // Whatever is thrown as a std::exception below run ends here, as one message and exit status
    // 1, so that a build stops.
    std::fprintf(stderr, "datagen: %s\n", error.what());
    return 1;
  }
}
