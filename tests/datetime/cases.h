// What the tests of date-time values share. In New York the clocks went from 02:00 to 03:00 on
// 2024-03-10 (07:00 UTC), and from 02:00 back to 01:00 on 2024-11-03 (06:00 UTC).
#pragma once

#include <gtest/gtest.h>
#include <tesselcore/datetime.h>
#include <tesselcore/datetime_storage.h>
#include <tesselcore/interval.h>

#include "support/zones.h"

#define NEW_YORK "America/New_York"
#define EST "-05:00 " NEW_YORK
#define EDT "-04:00 " NEW_YORK

namespace tessel::test {

// A value, zone or interval from its text, to be passed by pointer. A null text is a null pointer.
template <typename Value, Value (*kRead)(std::string_view)>
class Operand {
 public:
  Operand(const char* text) : text_(text), value_(text != nullptr ? kRead(text) : Value{}) {}
  operator const Value*() const { return text_ != nullptr ? &value_ : nullptr; }

  const Value& operator*() const { return value_; }
  friend std::ostream& operator<<(std::ostream& out, const Operand& operand) {
    return out << (operand.text_ != nullptr ? operand.text_ : "null") << "; ";
  }

 private:
  const char* text_;
  Value value_;
};

using Value = Operand<LdiDate, datetime_of>;
using Zone = Operand<LdiTZInter, zone_of>;
using Interval = Operand<LdiInter, interval_of>;

// The outcome of `operation(&input, &out)`, which must be the same when it works in place.
template <typename T, typename Operation>
std::string outcome_of(const T& input, Operation operation) {
  T out{};
  const std::string separate = outcome(operation(&input, &out), out);
  out = input;
  EXPECT_EQ(outcome(operation(&out, &out), out), separate) << "in place";
  return separate;
}

}  // namespace tessel::test
