/*
 * Times parts of the runtime beside a counterpart: its heaps beside malloc, its hash tables beside
 * unordered_map, its formatter beside snprintf, its timers beside a multimap, and work in several
 * threads beside the same work in one. Each group called from add_comparisons prepares its data
 * first, then hands over two closures that repeat one step, ours and the peer's. The closures hold
 * copies of pointers or use static locals, so they stay usable after the group has returned.
 * Random data comes from generators with fixed seeds, so that runs can be set beside each other.
 */
#include <tesselcore/datetime.h>
#include <tesselcore/formatter.h>
#include <tesselcore/hash_table.h>
#include <tesselcore/locale.h>
#include <tesselcore/timers.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <map>
#include <mutex>
#include <random>
#include <thread>
#include <unordered_map>
#include <vector>

#include "support/compare.h"
#include "support/threads.h"

namespace tessel::bench {
namespace {

// Mostly small, as programs ask for them.
std::vector<size_t> block_sizes() {
  // The seed is fixed, so every call returns the same list, and both sides of a comparison ask for
  // the same sizes.
  std::mt19937 random(1);
  std::vector<size_t> sizes(4099);
  // About one size in eight is drawn from 1 to 4000, the others from 1 to 200. Adding 1 keeps out
  // requests for zero bytes.
  for (size_t& size : sizes) size = 1 + random() % (random() % 8 == 0 ? 4000 : 200);
  return sizes;
}

// Replaces one of 1024 live blocks in each step.
template <typename Allocate, typename Release>
auto churn(Allocate allocate, Release release) {
  std::vector<void*> live(1024);
  for (void*& block : live) block = allocate(64);
  // The closure takes its own copy of the pointers in live. Run only one copy of it: two would
  // release the same blocks.
  return [=, sizes = block_sizes(), step = size_t{0}]() mutable {
    // 389 and 1024 have no common factor, so 1024 steps in a row visit each slot once, in
    // scattered order: steps 1, 2 and 3 take slots 389, 778 and 143.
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
  // Used by both sides. Each fills it and releases every block within one step, so no pointer
  // passes from one side to the other.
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
  // The look-ups take the keys in another order than the inserts did, and in the same order on
  // both sides. Each key sought is in the map, which is why the peer may read the result of find
  // without a test for end().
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
  // Starts only when the vector is complete: while it grows, strings may move, and the characters
  // of short ones with them. The vector is static, so the pointers given to the table stay good
  // later.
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
  // Volatile makes the compiler read the pointer at each call, so it cannot work with a text known
  // in advance.
  static const char* volatile name = "customer_orders";
  compare(
      "format a prefix", "snprintf", 1,
      [=] {
        // Each argument follows a tag for its type, numbers go by address, and LSFEND closes the
        // list. The tags must keep the order of the format.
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
  static const std::string long_name(300, 'x');
  compare(
      "format what does not fit", "snprintf", 3,
      [=] { return lsfp(formatter, text, sizeof text, "%s", LSFTXTP, long_name.c_str(), LSFEND); },
      [] { return std::snprintf(text, sizeof text, "%s", long_name.c_str()); });
}

// The time that each of `threads` threads adds to the whole work, when all take the step at once.
template <typename Step>
Loop in_threads(size_t threads, Step step) {
  return [=](benchmark::State& state) {
    constexpr size_t kSteps = 20'000;
    double best = 1e18;
    for (auto iteration : state) {
      const auto begun = std::chrono::steady_clock::now();
      test::in_threads(threads, [=] {
        for (size_t count = 0; count < kSteps; ++count) step();
      });
      const std::chrono::duration<double, std::nano> time =
          std::chrono::steady_clock::now() - begun;
      // Divides the elapsed time by the steps of all threads. If eight threads finish as soon as
      // one does alone, the result is an eighth of that for one thread; if they only take turns,
      // it is about the same. The target of 0.33 lies between. The fastest iteration counts.
      best = std::min(best, time.count() / static_cast<double>(kSteps * threads));
    }
    state.counters[kOwnTime] = best;
  };
}

template <typename Step>
void compare_threads(const std::string& operation, size_t threads, double target, Step step) {
  compare_loops(operation + ", " + std::to_string(threads) + " threads", "one thread", target,
                in_threads(threads, step), in_threads(1, step));
}

void compare_threads() {
  static lpmctx* program = lpminit();
  compare_threads("start work", 8, 0.33, [] {
    ub4 status = 0;
    lxglo area;
    lxhnd handle;
    lxinitc(&area, lxlinit(nullptr, 1, &status), nullptr, 0);
    lxhLangEnv(&handle, LX_ENVIRONMENT_LENIENT, &area);
    LdiDate now;
    sLdiGetDate(&now, LDI_TIMESTAMP, nullptr, nullptr);
    lpmloadpkg(program, "lsf");
    lxlterm(&area);
  });
  compare_threads("work with blocks of a shared heap", 4, 1, [] {
    lmmctx* memory = program->memory->context;
    lmmhp* heap = lmmtophp(memory);
    void* block = lmmmalloc(memory, heap, 50, 0, "", 0);
    // Keeps the block for a while, so that the threads also spend time outside the heap.
    // DoNotOptimize prevents the loop from being removed.
    for (int turn = 0; turn < 200; ++turn) benchmark::DoNotOptimize(turn);
    lmmfree(memory, heap, block, 0);
  });
}

void compare_timers() {
  constexpr size_t kTimers = 20'000;
  static ltmctx context = {};
  static std::vector<ltmtimer*> timers(kTimers);
  static std::multimap<ub4, size_t> map;
  static std::vector<std::multimap<ub4, size_t>::iterator> places;
  static std::mt19937 random(4);
  const auto delay = [] { return static_cast<ub4>(1000 + random() % 1'000'000); };
  ltmini(&context, 1000, LTM_POLLED);
  for (ltmtimer*& timer : timers) {
    ltmntm(
        &context, [](ltmctx*, void*, ltmtimer*, ub4, ub4) {}, nullptr, 0, &timer);
    ltmstm(&context, timer, delay());
    places.push_back(map.emplace(delay(), places.size()));
  }
  compare(
      "start one of 20,000 timers again", "multimap", 5,
      [=] { return ltmstm(&context, timers[random() % kTimers], delay()); },
      [=] {
        const size_t timer = random() % kTimers;
        map.erase(places[timer]);
        // The erased place is no longer valid, so the new one must be stored. The other places are
        // not affected, as a multimap keeps its iterators valid when other elements come and go.
        places[timer] = map.emplace(delay(), timer);
      });
}

}  // namespace

void add_comparisons() {
  // Once a process has had a second thread, the C library's locks are real ones, on both sides.
  std::thread([] {}).join();
  compare_heaps();
  compare_tables();
  compare_formatter();
  compare_threads();
  compare_timers();
}

}  // namespace tessel::bench
