// The two scan engines, which must agree on any format and text.
#include <tesselcore/scan.h>

#include <algorithm>
#include <utility>
#include <vector>

#include "support/fuzz_input.h"
#include "support/scanning.h"

namespace tessel::test {
namespace {

// Takes a format and a text from the input and gives them to scan_stream, through an in-memory
// stream, and to slstscanf. The outcome of each engine pairs its result with the bytes of six
// targets, so a difference in either one fails the check.
constexpr size_t kTargets = 6;

// The result, and all that was stored. A target holds the whole text, or any number.
template <typename Engine>
std::pair<int, std::string> outcome(size_t text_size, Engine engine) {
  std::vector<ExactBuffer> targets;
  while (targets.size() < kTargets) targets.emplace_back(std::max(text_size, sizeof(long double)));
  const int result = engine(targets[0].data(), targets[1].data(), targets[2].data(),
                            targets[3].data(), targets[4].data(), targets[5].data());
  std::string stored;
  for (const ExactBuffer& target : targets) stored += target.text();
  return {result, stored};
}

// With no NUL, find gives npos and the whole text stays; with one, "a\0b" becomes "a".
ExactBuffer terminated(std::string_view text) {
  return ExactBuffer::terminated(text.substr(0, text.find('\0')));
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace tessel::test;
  FuzzInput input(data, size);
  const ExactBuffer format = terminated(input.counted());
  const ExactBuffer text = terminated(input.rest());
  // Counts "%%" as two, so this is an upper bound on the conversions.
  const size_t conversions = std::count(format.data(), format.data() + format.size(), '%');
  if (format.size() == 1 || text.size() == 1 || conversions > kTargets) return 0;

  // The terminator is left out, so the stream ends where slstscanf meets the NUL.
  FILE* stream = fmemopen(text.data(), text.size() - 1, "r");
  const auto from_stream = outcome(text.size(), [&](auto... targets) {
    return scan_stream(stream, format.chars(), targets...);
  });
  std::fclose(stream);
  const auto from_text = outcome(text.size(), [&](auto... targets) {
    return slstscanf(text.chars(), format.chars(), targets...);
  });
  FUZZ_CHECK(from_stream == from_text);
  // A format with two "%" may return -1 to 2.
  FUZZ_CHECK(from_text.first >= -1 && from_text.first <= static_cast<int>(conversions));
  return 0;
}
