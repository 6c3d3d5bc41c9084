#include <tesselcore/locks.h>

#include <thread>

#include "support/compare.h"

void tessel::bench::add_comparisons() {
  // Until a process has had a second thread, the C library's mutex takes a short cut.
  std::thread([] {}).join();

  static sltsmx ours;
  static pthread_mutex_t theirs = PTHREAD_MUTEX_INITIALIZER;
  sltsmxi(nullptr, &ours);
  compare(
      "lock and unlock a free mutex", "pthread_mutex", 1.5,
      [] { return sltsmna(nullptr, &ours) + sltsmnr(nullptr, &ours); },
      [] { return pthread_mutex_lock(&theirs) + pthread_mutex_unlock(&theirs); });
}
