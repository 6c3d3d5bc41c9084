/*
 * Checks the small containers and helpers at their limits: a full buffer, a number too large, a
 * failed growth, a removal during a walk.
 */
#include <gmock/gmock.h>

#include <vector>

#include "base/byte_writer.h"
#include "base/decimal.h"
#include "base/intrusive_list.h"
#include "base/owned_memory.h"
#include "support/exact_buffer.h"

namespace tessel {
namespace {

TEST(ByteWriter, LeavesOutWhatDoesNotFitAndAllAfterIt) {
  test::ExactBuffer buffer(8);
  ByteWriter writer(buffer.data(), buffer.size());
  EXPECT_TRUE(writer.append("ab"));
  EXPECT_TRUE(writer.append_decimal(42, 4));
  // Six of the eight bytes are used, so three do not fit. The single byte after them would, but is
  // refused as well, since the text would otherwise have a gap.
  EXPECT_FALSE(writer.append("xyz"));
  EXPECT_FALSE(writer.put('!'));
  EXPECT_EQ(writer.text(), "ab0042");
}

TEST(LeadingDigits, StopsAtTheFirstOtherByteAndNeverWrapsAround) {
  EXPECT_EQ(leading_digits("2024-01").value, 2024U);
  EXPECT_EQ(leading_digits("-1").count, 0U);
  // With 0xF0 as the zero, F4 F2 reads as 42 and the ASCII 7 ends the run. The literal is split
  // because a 7 directly after \xF2 would belong to the escape.
  EXPECT_EQ(leading_digits(byte_span("\xF4\xF2"
                                     "7"),
                           0xF0)
                .value,
            42U);
  EXPECT_EQ(leading_digits("000000000000000000000007").value, 7U);
  const DigitRun huge = leading_digits("18446744073709551621");  // 2^64 + 5
  EXPECT_EQ(huge.value, DigitRun::kLargest);
  EXPECT_EQ(huge.count, 20U);
}

TEST(SmallVector, KeepsItsValuesWhenItGrowsAndWhenItCannot) {
  SmallVector<int, 2> values;
  for (int i = 0; i < 5; ++i) ASSERT_TRUE(values.push_back(i));
  EXPECT_FALSE(values.resize(SIZE_MAX / 2));
  EXPECT_THAT(std::vector(values.begin(), values.end()), testing::ElementsAre(0, 1, 2, 3, 4));
}

TEST(IntrusiveList, AllowsRemovalDuringAWalk) {
  struct Item {
    int value;
    ListLinks<Item> links;
  };
  Item items[] = {{1}, {2}, {3}, {4}};
  IntrusiveList<Item, &Item::links> list;
  list.push_back(items[1]);
  list.push_back(items[3]);
  list.push_front(items[0]);
  list.insert_before(&items[3], items[2]);

  std::vector<int> seen;
  for (Item& item : list) {
    seen.push_back(item.value);
    // Takes out the first, the third and the last item while the walk stands on them; the one left
    // must then be both ends of the list.
    if (item.value != 2) list.remove(item);
  }
  EXPECT_THAT(seen, testing::ElementsAre(1, 2, 3, 4));
  EXPECT_EQ(list.first(), &items[1]);
  EXPECT_EQ(list.last(), &items[1]);
}

}  // namespace
}  // namespace tessel
