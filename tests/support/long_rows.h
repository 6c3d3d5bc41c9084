// Rows of one short unit, such as a lead byte, a shift byte or an accent, and an operation of each
// family on them. Whoever walks a text again at each step is found out by such a row.
//
//   const LongRow row(set, collation, "\xF5\xA3", 32'000);
//   for (const RowFamily& family : row_families()) family.run(row);
#pragma once

#include <span>
#include <string>
#include <vector>

#include "support/text_sets.h"

namespace tessel::test {

struct LongRow {
  LongRow(const SetLocale& row_set, ub4 collation_id, std::string_view row_unit, size_t size);

  const SetLocale& set;
  ub4 collation;     // an id
  std::string unit;  // never empty
  std::string text;
  std::string letter;            // "a"
  mutable std::vector<ub1> out;  // large enough for every result
};

struct RowFamily {
  const char* name;
  void (*run)(const LongRow& row);
  bool has_collation;
};

std::span<const RowFamily> row_families();

// The sorts that weigh in different ways, as ids.
std::vector<ub4> row_collations(const SetLocale& set);

}  // namespace tessel::test
