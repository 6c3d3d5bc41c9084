// Checks the flags by which one entry of an array serves all elements of an array form.
//
//   expect_each_flag_alone([&](ub4 flags, const ub1* units, const ub1* checks) { return ...; },
//                          Shared<ub1>{2, LDI_ELEMENT_SS, LDI_ELEMENT_MI}, Shared<ub1>{4, 1, 0});
//
// The call works on two elements and returns the outcome of the second. The flags are written as
// numbers, since compiled callers rely on those.
#pragma once

#include <gtest/gtest.h>
#include <tesselcore/datetime_value.h>

#include <string>
#include <vector>

namespace tessel::test {

// An operand of two elements, whose entries must lead to different outcomes.
template <typename T>
struct Shared {
  ub4 flag;
  T first;
  T second;

  // The array as a caller gives it under `flags`, and as it then counts.
  std::vector<T> given(ub4 flags) const {
    return (flags & flag) != 0 ? std::vector<T>{first} : std::vector<T>{first, second};
  }
  std::vector<T> meant(ub4 flags) const { return {first, (flags & flag) != 0 ? first : second}; }
};

template <typename Call, typename... T>
void expect_each_flag_alone(Call call, const Shared<T>&... operands) {
  const std::string unshared = call(LDI_ARRAY_CONTINUE, operands.given(0).data()...);
  for (const ub4 flag : {operands.flag...}) {
    const std::string shared = call(LDI_ARRAY_CONTINUE | flag, operands.given(flag).data()...);
    EXPECT_EQ(shared, call(LDI_ARRAY_CONTINUE, operands.meant(flag).data()...)) << "flag " << flag;
    EXPECT_NE(shared, unshared) << "flag " << flag;
  }
}

}  // namespace tessel::test
