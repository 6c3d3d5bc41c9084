// Tells language data that is absent from data that could not be had just now, for want of a
// descriptor or of memory. A loader returns null for both, and only the first allows a default.
//
//   const ShortageWatch watch;
//   const void* object = load(...);
//   if (watch.status() != LX_STATUS_OK) return watch.status();
#pragma once

#include <tesselcore/locale_area.h>

#include <atomic>

#include "platform/system/descriptor.h"
#include "platform/system/shortage.h"

namespace tessel::locale {

// Kept by thread, since a loader's callbacks have no area to leave it in. The numbers count the
// process's shortages, so that a watch needs no look at the thread's own storage until one occurs.
class ShortageWatch {
 public:
  // LX_STATUS_OK, or that of the thread's last shortage since the watch began.
  ub4 status() const {
    if (count_.load(std::memory_order_relaxed) == count_at_start_) [[likely]]
      return LX_STATUS_OK;
    return last_.number > count_at_start_ ? last_.status : ub4{LX_STATUS_OK};
  }

  // `status` is LX_STATUS_OUT_OF_MEMORY or LX_STATUS_LOAD_FAILED.
  static void note(ub4 status) {
    last_ = {count_.fetch_add(1, std::memory_order_relaxed) + 1, status};
  }

  // No watch sees what `load` notes: for data with a default that is as good.
  template <typename Load>
  static auto unseen(Load load) {
    const Shortage before = last_;
    const auto* object = load();
    last_ = before;
    return object;
  }

 private:
  struct Shortage {
    uint64_t number;
    ub4 status;
  };

  static inline constinit std::atomic<uint64_t> count_ = 0;
  static inline constinit thread_local Shortage last_ = {};

  uint64_t count_at_start_ = count_.load(std::memory_order_relaxed);
};

// The system looks for a descriptor before it looks for the file.
inline void note_failed_open(const char* path, int error_number) {
  if (platform::is_shortage(error_number) && platform::path_exists(path)) {
    ShortageWatch::note(LX_STATUS_LOAD_FAILED);
  }
}

}  // namespace tessel::locale
