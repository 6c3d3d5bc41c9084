// Time grows with the text and with nothing else, whatever stands in it. Each row is an operation
// on 32,000 bytes of damaged, shifted and combining characters; its peer is the same on 32 times
// 1,000 bytes.
#include <deque>

#include "support/compare.h"
#include "support/long_rows.h"

namespace tessel::bench {
namespace {

constexpr size_t kShort = 1'000;
constexpr size_t kLong = 32'000;

struct Unit {
  const char* set;
  std::string bytes;
};

const std::vector<Unit>& units() {
  static const std::vector<Unit> all = {
      {"AL32UTF8", "a"},       {"AL32UTF8", "\xE3\x81"},   {"AL32UTF8", " \xCC\x81"},
      {"AL32UTF8", "\x01"},    {"UTF8", "\xED\xA0\x80"},   {"SHIFT-JIS", "\x81\x20"},
      {"GB18030", "\x81\x30"}, {"IBM930", "\x0E\x41\x0F"}, {"ISO-2022-JP", "\x1B$B"}};
  return all;
}

// The rows under one of row_collations().
std::deque<test::LongRow> rows(size_t size, size_t collation) {
  static std::deque<test::SetLocale> sets;
  std::deque<test::LongRow> all;
  for (const Unit& unit : units()) {
    const test::SetLocale& set = sets.emplace_back(unit.set);
    all.emplace_back(set, test::row_collations(set)[collation], unit.bytes, size);
  }
  return all;
}

void compare_families(size_t collation, const std::string& name) {
  static std::deque<std::deque<test::LongRow>> kept;
  const auto& short_rows = kept.emplace_back(rows(kShort, collation));
  const auto& long_rows = kept.emplace_back(rows(kLong, collation));
  const auto repeat = [](const test::RowFamily& family, const auto& all, size_t times) {
    return [&family, &all, times] {
      for (size_t time = 0; time < times; ++time) {
        for (const test::LongRow& row : all) family.run(row);
      }
    };
  };
  for (const test::RowFamily& family : test::row_families()) {
    if (collation != 0 && !family.has_collation) continue;
    compare(std::string(family.name) + name, "32 short rows", 2, repeat(family, long_rows, 1),
            repeat(family, short_rows, kLong / kShort));
  }
}

}  // namespace

void add_comparisons() {
  compare_families(0, "");
  compare_families(3, ", MULTILINGUAL_CI");
}

}  // namespace tessel::bench
