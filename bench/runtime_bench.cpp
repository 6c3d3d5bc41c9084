#include <tesselcore/formatter.h>
#include <tesselcore/hash_table.h>

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <random>
#include <thread>
#include <unordered_map>
#include <vector>

#include "support/compare.h"

namespace tessel::bench {
namespace {

// Mostly small, as programs ask for them.
std::vector<size_t> block_sizes() {
  std::mt19937 random(1);
  std::vector<size_t> sizes(4099);
  for (size_t& size : sizes) size = 1 + random() % (random() % 8 == 0 ? 4000 : 200);
  return sizes;
}

// Replaces one of 1024 live blocks in each step.
template <typename Allocate, typename Release>
auto churn(Allocate allocate, Release release) {
  std::vector<void*> live(1024);
  for (void*& block : live) block = allocate(64);
  return [=, sizes = block_sizes(), step = size_t{0}]() mutable {
    void*& block = live[++step * 389 % live.size()];
    release(block);
    return block = allocate(sizes[step % 4099]);
  };
}

void compare_heaps() {
  lmmctx* memory = lpminit()->memory->context;
  lmmhp* top = lmmtophp(memory);
  compare("standard heap: free and allocate", "malloc", 2,
          churn([=](size_t size) { return lmmmalloc(memory, top, size, 0, "", 0); },
                [=](void* block) { lmmfree(memory, top, block, 0); }),
          churn(std::malloc, std::free));

  static const std::vector<size_t> sizes = block_sizes();
  static std::vector<void*> blocks(sizes.size());
  compare(
      "fast heap: allocate 4099 blocks and free them", "malloc", 1,
      [=] {
        lmmhp* heap = nullptr;
        lmmhpinit(memory, &heap, top, 0, 0, "", 0, lmmgetfsmfp());
        std::transform(sizes.begin(), sizes.end(), blocks.begin(),
                       [&](size_t size) { return lmmmalloc(memory, heap, size, 0, "", 0); });
        for (void* block : blocks) lmmfree(memory, heap, block, 0);
        lmmhpfree(memory, heap, 0);
      },
      [] {
        std::transform(sizes.begin(), sizes.end(), blocks.begin(), std::malloc);
        for (void* block : blocks) std::free(block);
      });
}

template <typename Key, typename Search>
void compare_search(const std::string& name, const std::vector<Key>& keys, Search search) {
  static std::unordered_map<Key, void*> map;
  static std::mutex mutex;
  for (const Key& key : keys) map[key] = nullptr;
  std::vector<Key> sought = keys;
  std::shuffle(sought.begin(), sought.end(), std::mt19937(3));
  compare(
      name, "unordered_map", 1,
      [sought, search] {
        for (const Key& key : sought) benchmark::DoNotOptimize(search(key));
      },
      [sought] {
        for (const Key& key : sought) {
          const std::lock_guard lock(mutex);
          benchmark::DoNotOptimize(map.find(key)->second);
        }
      });
}

void compare_tables() {
  constexpr ub4 kSlots = 65537;
  std::mt19937 random(2);
  std::vector<ub4> integers(kSlots / 2);
  std::generate(integers.begin(), integers.end(), random);
  LhtInt* by_integer =
      LhtIntCreate(nullptr, nullptr, kSlots, nullptr, nullptr, nullptr, nullptr, nullptr);
  for (const ub4 key : integers) LhtIntInsert(by_integer, key, nullptr);
  compare_search("search 32768 integers", integers, [=](ub4 key) {
    void* value = nullptr;
    return LhtIntSearch(by_integer, key, &value);
  });

  static std::vector<std::string> names;
  for (const ub4 key : integers) names.push_back("col_" + std::to_string(key % 100'000'000));
  LhtStr* by_name = LhtStrCreate(nullptr, nullptr, kSlots, nullptr, nullptr, nullptr, nullptr,
                                 nullptr, nullptr, nullptr);
  for (const std::string& name : names) LhtStrInsert(by_name, name.c_str(), nullptr);
  compare_search("search 32768 names", names, [=](const std::string& name) {
    void* value = nullptr;
    return LhtStrSearch(by_name, name.c_str(), &value);
  });
}

void compare_formatter() {
  lsfctx* formatter = lsfini(lpmloadpkg(lpminit(), "lsf"), nullptr);
  static char text[200];
  static ub4 number = 1403;
  static sb8 offset = -1234567890123;
  static const char* volatile name = "customer_orders";
  compare(
      "format a prefix", "snprintf", 1,
      [=] {
        return lsfp(formatter, text, sizeof text, "%s-%05d: ", LSFTXTP, name, LSFUB4, &number,
                    LSFEND);
      },
      [] { return std::snprintf(text, sizeof text, "%s-%05d: ", name, number); });
  static constexpr char kSentence[] =
      "cannot read block %u of table %-20s at offset %ld (flags %#x)";
  compare(
      "format a sentence", "snprintf", 1,
      [=] {
        return lsfp(formatter, text, sizeof text, kSentence, LSFUB4, &number, LSFTXTP, name, LSFSB8,
                    &offset, LSFUB4, &number, LSFEND);
      },
      [] { return std::snprintf(text, sizeof text, kSentence, number, name, offset, number); });
}

}  // namespace

void add_comparisons() {
  // Once a process has had a second thread, the C library's locks are real ones, on both sides.
  std::thread([] {}).join();
  compare_heaps();
  compare_tables();
  compare_formatter();
}

}  // namespace tessel::bench
