// Rows of any short unit in every kind of set: an operation on 32,000 bytes may take no more than a
// few times 32 times what it takes on 1,000. Only a fuzzing run judges that; a replay just runs.
#include <time.h>

#include <deque>

#include "support/fuzz_input.h"
#include "support/long_rows.h"

namespace tessel::test {
namespace {

#ifdef TESSEL_FUZZING
constexpr bool kJudges = true;
#else
constexpr bool kJudges = false;
#endif

constexpr size_t kShort = 1'000;
constexpr size_t kLong = 32'000;
constexpr double kMostGrowth = 8.0 * kLong / kShort;
constexpr double kLeastTime = 20e-6;  // for less, the clock is too coarse

const std::deque<SetLocale>& locales() {
  static const auto* const all = [] {
    auto* made = new std::deque<SetLocale>;
    for (const SetKind& kind : kSetKinds) made->emplace_back(kind.name);
    for (const char* name : {"EUC-TW", "HZ-GB-2312", "ISO-2022-JP", "ISO-2022-KR", "ISO-2022-CN"}) {
      made->emplace_back(name);
    }
    return made;
  }();
  return *all;
}

double processor_time() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

double time_of(const RowFamily& family, const LongRow& row) {
  const double start = processor_time();
  family.run(row);
  return processor_time() - start;
}

void check_growth(const RowFamily& family, const LongRow& short_row, const LongRow& long_row) {
  constexpr int kTries = 5;  // the machine may be busy
  for (int tries = 0; tries < kTries; ++tries) {
    const double least = std::max(time_of(family, short_row), kLeastTime);
    if (time_of(family, long_row) < kMostGrowth * least || !kJudges) return;
  }
  std::fprintf(stderr, "%s grows faster than the text\n", family.name);
  FUZZ_CHECK(false);
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  using namespace tessel::test;
  FuzzInput input(data, size);
  const RowFamily& family = input.pick(row_families());
  const SetLocale& set = input.pick(locales());
  static const std::vector<ub4> collations = row_collations(locales()[0]);
  const ub4 collation = input.pick(collations);
  const std::string_view unit = input.bytes(8);
  check_growth(family, {set, collation, unit, kShort}, {set, collation, unit, kLong});
  return 0;
}
