// Reading a file of real text line by line, from the open to the close, against getline.
#include <tesselcore/file.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <vector>

#include "support/compare.h"
#include "support/locale.h"
#include "support/real_text.h"
#include "support/temporary_folder.h"

namespace tessel::bench {
namespace {

using namespace test;

// Makes the name, opens, reads to the end, closes and frees the name in one call, so a timed run
// pays for the whole path. A failed open aborts, so it cannot pass for a fast run.
size_t read_with_lfird(const std::string& path, const Locale& locale) {
  lfictx* files = lpminit()->files->context;
  lfisni(files, locale.handle(), locale.glo());
  lfiname* name = lfimknam(files, nullptr, path.c_str(), 0, LFI_NAME_DEFAULT_EXTENSION);
  lfifile* file = lfifini(files, LFIOPTY_INPUT, 0, LFIRF_TEXT, 0, 0, nullptr);
  if (lfiopn(files, file, name) != 0) std::abort();
  char line[LFI_DEFAULT_BLOCK_SIZE];
  size_t total = 0;
  sb8 length = 0;
  while ((length = lfird(files, file, line, sizeof line)) >= 0) total += length;
  // The loop stops on a negative length, which may be the end of the file or an error. Only the
  // end code is accepted, so a read cut short cannot count as a quick one.
  if (length != LFI_END_OF_FILE) std::abort();
  lficls(files, file);
  lfifno(files, name);
  return total;
}

size_t read_with_getline(const std::string& path) {
  FILE* file = std::fopen(path.c_str(), "r");
  // A null pointer and zero room make getline allocate the buffer itself. It then reuses and grows
  // that one buffer, so a single free after the loop is enough.
  char* line = nullptr;
  size_t room = 0;
  size_t total = 0;
  for (ssize_t length; (length = getline(&line, &room, file)) >= 0;) total += length;
  std::free(line);
  std::fclose(file);
  return total;
}

void compare_reading(const std::string& language, const std::string& set) {
  // Static, so the folder outlives this call and the paths held by the closures below stay valid.
  static const TemporaryFolder folder;
  const auto locale = std::make_shared<Locale>("." + set);
  std::string text;
  size_t line_start = 0;
  for (const std::string& phrase : real_phrases(language)) {
    // The size is taken before the phrase is added. With 49 bytes on the line, the phrase is
    // followed by a space and the line goes on; with 50 or more, the phrase ends it.
    text += phrase + (text.size() - line_start < 50 ? ' ' : '\n');
    if (text.back() == '\n') line_start = text.size();
  }
  const std::string path = folder.write(language + set, locale->encode(text));
  compare(
      "read lines, " + language + " in " + set, "getline", /*target=*/1.5,
      [=] { return read_with_lfird(path, *locale); }, [=] { return read_with_getline(path); });
}

// Frees one of the names that are held, and makes another in its place.
auto replacing_a_name(size_t held) {
  lfictx* files = lpminit()->files->context;
  const auto make = [=] {
    return lfimknam(files, nullptr, "name.dat", LFI_EXTENSION_OF_TEXT, LFI_NAME_DEFAULT_EXTENSION);
  };
  std::vector<lfiname*> names(held);
  std::ranges::generate(names, make);
  return [=, at = size_t{0}]() mutable {
    // The step shares no factor with 100 or 40,000, so each slot is reached once before one
    // repeats, in scattered order: with 100 names, 19, 38, 57.
    at = (at + 7919) % names.size();
    lfifno(files, names[at]);
    return names[at] = make();
  };
}

}  // namespace

void add_comparisons() {
  compare_reading("en", "ISO-8859-1");
  compare_reading("en", "AL32UTF8");
  compare_reading("ja", "AL32UTF8");
  compare_reading("ja", "SHIFT-JIS");
  // The first side holds 400 times as many names, so a cost that followed their number would go
  // far past 3.
  compare("replace one of 40,000 names", "one of 100", 3, replacing_a_name(40'000),
          replacing_a_name(100));
}

}  // namespace tessel::bench
