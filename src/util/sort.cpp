// Heap sort, and introspective sort: quicksort around a median of three, which hands a range to the
// heap sort once it has been split log2(n) times. Both take O(n log n) comparisons on any input,
// and stay inside the array even when the comparison contradicts itself.
//
// The outcome of a comparison cannot be predicted, so a partition gathers a block of them before it
// acts on any. The elements still end where the textbook loop puts them, equal ones included.
#include <tesselcore/sort.h>

#include <algorithm>
#include <bit>

#include "util/swap.h"

namespace tessel::util {
namespace {

// `kSize` is the size of an element where that is known when compiling, and otherwise 0.
template <size_t kSize, typename Compare>
class Elements {
 public:
  Elements(void* base, size_t size, Compare compare)
      : base_(static_cast<uint8_t*>(base)), size_(size), compare_(compare) {}

  int compare(size_t a, size_t b) const { return compare_(at(a), at(b)); }
  void swap(size_t a, size_t b) const { swap_bytes(at(a), at(b), size()); }
  // The elements from `first` on.
  Elements from(size_t first) const { return {at(first), size_, compare_}; }

 private:
  size_t size() const { return kSize != 0 ? kSize : size_; }
  uint8_t* at(size_t index) const { return base_ + index * size(); }

  uint8_t* base_;
  size_t size_;
  Compare compare_;
};

template <typename Array>
void sift_up(const Array& heap, size_t child) {
  while (child != 0) {
    const size_t parent = (child - 1) / 2;
    if (heap.compare(child, parent) <= 0) return;
    heap.swap(child, parent);
    child = parent;
  }
}

template <typename Array>
void sift_down(const Array& heap, size_t count) {
  for (size_t parent = 0, child = 1; child < count; child = 2 * parent + 1) {
    if (child + 1 < count) child += heap.compare(child, child + 1) <= 0;
    if (heap.compare(child, parent) <= 0) return;
    heap.swap(child, parent);
    parent = child;
  }
}

template <typename Array>
void heap_sort(Array elements, size_t count) {
  for (size_t added = 1; added < count; ++added) sift_up(elements, added);
  while (count > 1) {
    elements.swap(0, --count);
    sift_down(elements, count);
  }
}

template <typename Array>
size_t median_of_three(const Array& elements, size_t a, size_t b, size_t c) {
  if (elements.compare(a, c) < 0) {
    if (elements.compare(c, b) <= 0) return c;
    return elements.compare(a, b) >= 0 ? a : b;
  }
  if (elements.compare(a, b) < 0) return a;
  return elements.compare(c, b) >= 0 ? c : b;
}

// How a run of elements compares with the pivot: a bit for each, the first lowest.
struct Block {
  static constexpr size_t kSize = 64;

  size_t first;
  uint64_t greater = 0;
  uint64_t smaller = 0;
};

template <typename Array>
Block compare_block(Array elements, size_t first, size_t pivot) {
  Block block = {first};
  for (size_t at = std::min(first + Block::kSize, pivot); at-- > first;) {
    const int order = elements.compare(at, pivot);
    block.greater = 2 * block.greater + (order > 0);
    block.smaller = 2 * block.smaller + (order < 0);
  }
  return block;
}

// Moves a pivot to its final place, with nothing greater before it and nothing smaller after it,
// and returns that place: the first greater element changes places with the last smaller one until
// they have passed each other. There are at least two elements.
template <typename Array>
size_t partition(Array elements, size_t count) {
  const size_t pivot = count - 1;
  elements.swap(median_of_three(elements, 0, pivot / 2 + 1, pivot), pivot);
  // Each block is compared once, by the side that reaches it first.
  const auto block_at = [&](size_t first, const Block& other) {
    return first == other.first ? other : compare_block(elements, first, pivot);
  };
  Block low = compare_block(elements, 0, pivot);
  Block high = block_at((pivot - 1) / Block::kSize * Block::kSize, low);
  size_t right = pivot;  // nothing from here on is smaller than the pivot
  for (;;) {
    while (low.greater == 0 && low.first < high.first) {
      low = block_at(low.first + Block::kSize, high);
    }
    if (low.greater == 0) break;
    while (high.smaller == 0 && low.first < high.first) {
      high = block_at(high.first - Block::kSize, low);
    }
    const size_t left = low.first + std::countr_zero(low.greater);
    const size_t after_smaller = high.first + std::bit_width(high.smaller);
    if (after_smaller <= left) {
      right = std::min(left, right);
      break;
    }
    right = after_smaller - 1;
    elements.swap(left, right);
    low.greater &= low.greater - 1;
    high.smaller ^= std::bit_floor(high.smaller);
  }
  elements.swap(right, pivot);
  return right;
}

template <typename Array>
void introspective_sort(Array elements, size_t count, int depth) {
  while (count > 1 && depth > 0) {
    --depth;
    const size_t place = partition(elements, count);
    introspective_sort(elements, place, depth);
    elements = elements.from(place + 1);
    count -= place + 1;
  }
  heap_sort(elements, count);
}

// Calls sort(elements), with the size built in for the usual integers and pointers.
template <typename Compare, typename Sort>
void with_elements(void* base, size_t size, Compare compare, Sort sort) {
  switch (size) {
    case 4: return sort(Elements<4, Compare>(base, size, compare));
    case 8: return sort(Elements<8, Compare>(base, size, compare));
    default: return sort(Elements<0, Compare>(base, size, compare));
  }
}

}  // namespace
}  // namespace tessel::util

using namespace tessel::util;

void lsrsrt(void* base, size_t count, size_t size, LsrCompare compare) {
  with_elements(base, size, compare, [count](auto elements) { heap_sort(elements, count); });
}

void lsrsrx(void* base, size_t count, size_t size, LsrCompareInContext compare, void* context) {
  const auto in_context = [=](const void* a, const void* b) { return compare(context, a, b); };
  with_elements(base, size, in_context, [count](auto elements) { heap_sort(elements, count); });
}

void lsrisrt(void* base, size_t count, size_t size, LsrCompare compare) {
  const int depth = static_cast<int>(std::bit_width(count)) - 1;
  with_elements(base, size, compare,
                [=](auto elements) { introspective_sort(elements, count, depth); });
}
