/*
 * Sets the library's sort against qsort and its byte search against memmem. add_comparisons
 * prepares the inputs, from a generator with a fixed seed and from sample texts, and hands compare
 * two closures for each case that do the same work on the same data, one for the library and one
 * for its rival.
 */
#include <tesselcore/byte_string.h>
#include <tesselcore/sort.h>

#include <algorithm>
#include <cstring>
#include <random>

#include "support/compare.h"
#include "support/real_text.h"

namespace tessel::bench {
namespace {

template <typename T>
void compare_sorts(const std::string& operation, const std::vector<T>& input, LsrCompare order) {
  const auto sorting_with = [=](auto sort) {
    // Each closure owns a copy of the input and refills it before it sorts; otherwise every run
    // after the first would get an array already in order.
    return [=, work = input]() mutable {
      work = input;
      sort(work.data(), work.size(), sizeof(T), order);
    };
  };
  compare(operation, "qsort", 1, sorting_with(lsrisrt), sorting_with(std::qsort));
}

int order_numbers(const void* a, const void* b) {
  const uint32_t first = *static_cast<const uint32_t*>(a);
  const uint32_t second = *static_cast<const uint32_t*>(b);
  // A plain subtraction of unsigned values would wrap: for 1 and 2 this gives 0 - 1 = -1.
  return (first > second) - (first < second);
}

int order_texts(const void* a, const void* b) {
  return std::strcmp(*static_cast<const char* const*>(a), *static_cast<const char* const*>(b));
}

}  // namespace

void add_comparisons() {
  std::mt19937 random(1);
  std::vector<uint32_t> numbers(100'000);
  std::generate(numbers.begin(), numbers.end(), random);
  compare_sorts("sort random integers", numbers, order_numbers);

  // The sorted array holds pointers into these strings, so they must outlive the closures.
  static const std::vector<std::string> phrases = test::real_phrases("fr");
  std::vector<const char*> texts;
  for (const std::string& phrase : phrases) texts.push_back(phrase.c_str());
  std::shuffle(texts.begin(), texts.end(), random);
  compare_sorts("sort phrases", texts, order_texts);

  static const std::string text = test::real_text("en", 64 * 1024);
  const std::string_view absent = "not in the text";
  for (const size_t length : {size_t{80}, text.size()}) {
    compare(
        "search " + std::to_string(length) + " bytes", "memmem", 1.5,
        [=] { return lstss(text.data(), length, absent.data(), absent.size()); },
        [=] { return memmem(text.data(), length, absent.data(), absent.size()); });
  }
}

}  // namespace tessel::bench
