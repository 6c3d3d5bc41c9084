/*
 * Keeps one flag for each code point, built at the first question: all true if the title of
 * DerivedAge.txt carries ICU's version, and otherwise true for what that file lists, less the
 * ranges in kChanged.
 */
#include "support/unicode_versions.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <fstream>

#include "support/unicode_files.h"

namespace tessel::test {
namespace {

constexpr size_t kCodePoints = 0x110000;

// In 16.0 two letters gained capitals, a mark became spacing, and the rest became wide.
constexpr std::pair<char32_t, char32_t> kChanged[] = {
    {0x019B, 0x019B}, {0x0264, 0x0264}, {0x1171E, 0x1171E}, {0x2630, 0x2637},
    {0x268A, 0x268F}, {0x4DC0, 0x4DFF}, {0x1D300, 0x1D356}, {0x1D360, 0x1D376}};

std::vector<bool> shared_code_points() {
  std::string title;
  std::getline(std::ifstream("/usr/share/unicode/DerivedAge.txt"), title);
  // The literals join, so version 16.0 looks for "# DerivedAge-16.0.".
  const bool same_version = title.starts_with("# DerivedAge-" U_UNICODE_VERSION ".");
  std::vector<bool> shared(kCodePoints, same_version);
  if (same_version) return shared;
  const auto mark = [&](std::pair<char32_t, char32_t> range, bool value) {
    std::fill(shared.begin() + range.first, shared.begin() + range.second + 1, value);
  };
  for (const auto& fields : unicode_records("DerivedAge.txt"))
    mark(code_point_range(fields[0]), true);
  // This has to come after the listing, which would mark these ranges as shared again.
  for (const auto& range : kChanged) mark(range, false);
  return shared;
}

}  // namespace

bool both_versions_know(char32_t code_point) {
  static const std::vector<bool> shared = shared_code_points();
  return shared[code_point];
}

}  // namespace tessel::test
