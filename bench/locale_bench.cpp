// Start-up happens once in a process, so each run is in a child of this one, which itself never
// touches either library.
#include <sys/mman.h>
#include <sys/wait.h>
#include <tesselcore/locale.h>
#include <unicode/ucnv.h>
#include <unicode/ucol.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>

#include "support/compare.h"

namespace tessel::bench {
namespace {

// Used only for the printed row: 2048 KB still meets it, and anything above adds ", missed".
constexpr long kMemoryTarget = 2048;  // kilobytes

// Plain numbers with no pointers, because the child writes this into shared memory and the parent
// reads it after the child is gone.
struct Cost {
  double nanoseconds;
  long kilobytes;
};

bool start_ours() {
  lxglo glo;
  lxhnd handle;
  lxinitsc(&glo, nullptr, nullptr);
  // 25 is the length of the name in bytes, and must change with it.
  return lxhLaToId("AMERICAN_AMERICA.AL32UTF8", 25, &handle, LX_LOCALE_STRICT, &glo) != nullptr;
}

bool start_icu() {
  UErrorCode error = U_ZERO_ERROR;
  // Both calls share one error code. ICU functions return at once when it already holds a failure,
  // so the one test at the end covers both.
  ucol_open("en_US", &error);
  ucnv_open("UTF-8", &error);
  return U_SUCCESS(error);
}

// Without the pages of code that the process shares with others.
long private_kilobytes() {
  long mapped = 0;
  long resident = 0;
  long shared = 0;
  // The counts are in pages, and the first is read only to get to the next two. With 4096-byte
  // pages, 300 private pages give 1200 KB.
  std::ifstream("/proc/self/statm") >> mapped >> resident >> shared;
  return (resident - shared) * sysconf(_SC_PAGESIZE) / 1024;
}

Cost cost_in_child(bool (*start)()) {
  // Mapped once and shared, since a child's write to ordinary memory would stay in its own copy.
  static auto* cost = static_cast<Cost*>(
      mmap(nullptr, sizeof(Cost), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  const pid_t child = fork();
  if (child == 0) {
    // Memory is read before the clock starts and again after it stops, so neither reading is
    // timed.
    const long before = private_kilobytes();
    const auto begun = std::chrono::steady_clock::now();
    const bool started = start();
    const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - begun;
    *cost = {time.count(), private_kilobytes() - before};
    // Leaves without flushing the output buffers inherited from the parent, which would otherwise
    // print their text twice.
    _exit(started ? 0 : 1);
  }
  int status = 0;
  // Waiting comes before reading the cost, so the child has finished writing. A nonzero status
  // covers both a failed start and death by a signal.
  if (waitpid(child, &status, 0) != child || status != 0) std::abort();
  return *cost;
}

Loop best_start(bool (*start)()) {
  return [start](benchmark::State& state) {
    double best = 1e18;
    // The child's own time is kept, since the time of the iteration also includes the fork and the
    // wait. The minimum drops runs that were disturbed.
    for (auto iteration : state) best = std::min(best, cost_in_child(start).nanoseconds);
    state.counters[kOwnTime] = best;
  };
}

}  // namespace

void add_comparisons() {
  compare_loops("start-up to a first AL32UTF8 handle", "ucol_open and ucnv_open", 1.0,
                best_start(start_ours), best_start(start_icu));
  const long kilobytes = cost_in_child(start_ours).kilobytes;
  std::printf("| private memory for a first AL32UTF8 handle | %ld KB | | | | %ld KB%s |\n",
              kilobytes, kMemoryTarget, kilobytes > kMemoryTarget ? ", missed" : "");
}

}  // namespace tessel::bench
