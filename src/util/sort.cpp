// Heap sort, and introspective sort: quicksort around a median of three, which hands a range to the
// heap sort once it has been split log2(n) times. Both take O(n log n) comparisons on any input,
// and stay inside the array even when the comparison contradicts itself.
#include <tesselcore/sort.h>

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

// Moves a pivot to its final place, with nothing greater before it and nothing smaller after it,
// and returns that place. There are at least two elements.
template <typename Array>
size_t partition(Array elements, size_t count) {
  const size_t pivot = count - 1;
  elements.swap(median_of_three(elements, 0, pivot / 2 + 1, pivot), pivot);
  size_t left = 0;
  size_t right = pivot;  // nothing from here on is smaller than the pivot
  for (; left < right; ++left) {
    if (elements.compare(left, pivot) <= 0) continue;
    do {
      --right;
    } while (left < right && elements.compare(right, pivot) >= 0);
    elements.swap(left, right);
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
