#include <tesselcore/environment.h>
#include <tesselcore/locks.h>

#include <string>
#include <thread>

#include "support/compare.h"

namespace {

// Expands 256 KB of "${" in so many pieces.
void expand_unclosed_references(size_t pieces) {
  static const std::string text = [] {
    std::string all;
    while (all.size() < 256 * 1024) all += "${";
    return all;
  }();
  static std::string out(text.size() + 1, '\0');
  SlosPayload report;
  for (size_t piece = 0; piece < pieces; ++piece) {
    slztln(&report, text.data(), text.size() / pieces, out.data(), out.size(), nullptr);
  }
}

}  // namespace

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

  compare(
      "expand 256 KB of unclosed references", "the same in 64 pieces", 1.5,
      [] { expand_unclosed_references(1); }, [] { expand_unclosed_references(64); });
}
