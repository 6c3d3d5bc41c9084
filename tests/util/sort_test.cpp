/*
 * Holds three sort functions to std::sort over many sizes and orders, then holds lsrisrt to a
 * plain sort written out here, record by record, so that even the order of equal keys is fixed.
 * That model, textbook_sort, is a median-of-three quicksort that hands over to textbook_heap_sort
 * once its depth is used up. Its choices on ties decide the outcome, so changing one comparison
 * there can break the match. The last tests cover binary search and table lookups.
 */
#include <gmock/gmock.h>
#include <tesselcore/sort.h>

#include <array>
#include <bit>
#include <numeric>
#include <random>
#include <span>

namespace tessel::test {
namespace {

template <typename T>
int compare(const void* a, const void* b) {
  const T& first = *static_cast<const T*>(a);
  const T& second = *static_cast<const T*>(b);
  return first < second ? -1 : second < first;
}

template <typename T>
int compare_counting(void* count, const void* a, const void* b) {
  ++*static_cast<size_t*>(count);
  return compare<T>(a, b);
}

template <size_t kSize>
void expect_sorted(const std::vector<int>& keys) {
  using Element = std::array<uint8_t, kSize>;
  std::vector<Element> input(keys.size());
  for (size_t at = 0; at < keys.size(); ++at) {
    // Bytes wrap at 256, so key 300 gives 44, 88 and so on. Elements that compare equal are equal
    // in every byte, which leaves just one correct result.
    for (size_t byte = 0; byte < kSize; ++byte) input[at][byte] = keys[at] * (byte + 1);
  }
  std::vector<Element> expected = input;
  std::sort(expected.begin(), expected.end());
  for (const auto sort : {lsrsrt, lsrisrt}) {
    std::vector<Element> elements = input;
    sort(elements.data(), elements.size(), kSize, compare<Element>);
    ASSERT_EQ(elements, expected);
  }
  size_t count = 0;
  lsrsrx(input.data(), input.size(), kSize, compare_counting<Element>, &count);
  ASSERT_EQ(input, expected);
}

TEST(Sort, SortsEveryShapeAndSizeOfElement) {
  std::mt19937 random(1);
  for (const int count : {0, 1, 2, 3, 4, 5, 8, 17, 64, 255, 700}) {
    for (int shape = 0; shape < 6; ++shape) {
      std::vector<int> keys(count);
      for (int at = 0; at < count; ++at) {
        const int any = random() % 256;
        keys[at] = std::array{at, count - at, 7, any, any % 3, std::min(at, count - at)}[shape];
      }
      expect_sorted<1>(keys);
      expect_sorted<4>(keys);
      expect_sorted<8>(keys);
      expect_sorted<13>(keys);
    }
  }
}

// A key, and where it stood.
using Record = std::pair<int, int>;

// The keys used here stay below 640, so the difference cannot overflow.
int by_key(const void* a, const void* b) {
  return static_cast<const Record*>(a)->first - static_cast<const Record*>(b)->first;
}

void textbook_heap_sort(std::span<Record> heap) {
  for (size_t added = 1; added < heap.size(); ++added) {
    for (size_t at = added; at != 0 && heap[at].first > heap[(at - 1) / 2].first; at = (at - 1) / 2)
      std::swap(heap[at], heap[(at - 1) / 2]);
  }
  for (size_t count = heap.size(); count-- > 1;) {
    std::swap(heap[0], heap[count]);
    for (size_t parent = 0, child = 1; child < count; parent = child, child = 2 * child + 1) {
      // Of two equal children the right one is taken, which helps settle the order of equal keys.
      if (child + 1 < count && heap[child].first <= heap[child + 1].first) ++child;
      if (heap[child].first <= heap[parent].first) break;
      std::swap(heap[child], heap[parent]);
    }
  }
}

void textbook_sort(std::span<Record> records, int depth) {
  if (depth <= 0 || records.size() < 2) return textbook_heap_sort(records);
  Record& a = records.front();
  Record& b = records[(records.size() - 1) / 2 + 1];
  Record& c = records.back();
  // The median of first, middle and last goes to the back as the pivot: for 1, 5 and 9 the 5 is
  // swapped with the 9. With two records the middle one is already the last.
  if (a.first < c.first) {
    std::swap(c.first <= b.first ? c : a.first >= b.first ? a : b, c);
  } else {
    std::swap(a.first < b.first ? a : c.first >= b.first ? c : b, c);
  }
  size_t right = records.size() - 1;
  // left stops at a key above the pivot, right at one below it. With the pivot 5 at the back, 3 9
  // 1 5 becomes 3 1 9 5, the indices meet at the 9, and the swap after the loop gives 3 1 5 9.
  for (size_t left = 0; left < right; ++left) {
    if (records[left].first <= c.first) continue;
    while (--right > left && records[right].first >= c.first) continue;
    std::swap(records[left], records[right]);
  }
  std::swap(records[right], c);
  textbook_sort(records.first(right), depth - 1);
  textbook_sort(records.subspan(right + 1), depth - 1);
}

TEST(Sort, LeavesEqualKeysInTheTextbookOrder) {
  std::mt19937 random(1);
  for (unsigned count = 0; count < 600; ++count) {
    std::vector<Record> records(count);
    // Even counts draw from at most 8 keys, so ties abound. Count 0 lands there too, which keeps
    // the modulus from being zero.
    const unsigned keys = 1 + random() % (count % 2 == 0 ? 8 : count);
    for (unsigned at = 0; at < count; ++at) {
      records[at] = {random() % keys + (count % 3 == 0 ? at / 16 : 0), at};
    }
    std::vector<Record> expected = records;
    // The depth limit is log2 rounded down, 9 for 599 records. Another limit would switch to heap
    // sort elsewhere and could reorder ties.
    textbook_sort(expected, static_cast<int>(std::bit_width(count)) - 1);
    lsrisrt(records.data(), count, sizeof(Record), by_key);
    ASSERT_EQ(records, expected);
  }
}

TEST(Sort, SurvivesEqualKeysAndAFickleComparison) {
  static size_t comparisons;
  std::vector<int> values(1 << 14);
  std::iota(values.begin(), values.end(), 0);
  const std::vector<int> original = values;
  lsrisrt(values.data(), values.size(), sizeof(int), [](const void*, const void*) {
    ++comparisons;
    return 0;
  });
  EXPECT_LT(comparisons, 2 * 14 * values.size());
  // These answers contradict each other, so no order is expected, only that each value is still
  // there once.
  lsrisrt(values.data(), values.size(), sizeof(int),
          [](const void*, const void*) { return std::rand() % 3 - 1; });
  std::sort(values.begin(), values.end());
  EXPECT_EQ(values, original);
}

TEST(Search, FindsEachElementAndNoOther) {
  const std::vector<int> even = {0, 2, 4, 6, 8, 10, 12};
  for (int count = 0; count <= 7; ++count) {
    for (int key = -1; key < 15; ++key) {
      size_t steps = 0;
      const void* found =
          lsrbsx(&key, even.data(), count, sizeof(int), compare_counting<int>, &steps);
      // For count 3, key 4 is found at index 2, while key 6 is in the array but past the count and
      // gives null. Seven elements take at most three comparisons.
      EXPECT_EQ(found, key % 2 == 0 && key < 2 * count ? &even[key / 2] : nullptr);
      EXPECT_LE(steps, 3u);
    }
  }
}

TEST(Search, LooksUpNamesAndValues) {
  const LctbEntry table[] = {{"ant", 1}, {"Bee", 2}, {"cat", 3}, {"dog", 2}};
  EXPECT_STREQ(lctbnam(table, 4, 2), "Bee");
  EXPECT_EQ(lctbnam(table, 2, 3), nullptr);
  for (const LctbEntry& entry : table) EXPECT_EQ(lctbval(table, 4, entry.name, true), entry.value);
  // The flag makes the lookup ignore case; without it CAT does not match cat and the answer is 0.
  EXPECT_EQ(lctbval(table, 4, "CAT", true), 3u);
  EXPECT_EQ(lctbval(table + 2, 2, "CAT", false), 0u);
  EXPECT_EQ(lctbval(nullptr, 0, "cat", false), 0u);
}

}  // namespace
}  // namespace tessel::test
