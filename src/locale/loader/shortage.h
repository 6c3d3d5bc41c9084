// Tells language data that is absent from data that could not be had just now, for want of a
// descriptor or of memory. A loader returns null for both, and only the first allows a default.
//
//   const ShortageWatch watch;
//   const void* object = load(...);
//   if (watch.status() != LX_STATUS_OK) return watch.status();
#pragma once

#include <tesselcore/locale_area.h>

#include "platform/system/descriptor.h"
#include "platform/system/shortage.h"

namespace tessel::locale {

// Kept by thread, since a loader's callbacks have no area to leave it in.
class ShortageWatch {
 public:
  // LX_STATUS_OK, or that of the last shortage since the watch began.
  ub4 status() const { return count_ == count_at_start_ ? ub4{LX_STATUS_OK} : last_status_; }

  // `status` is LX_STATUS_OUT_OF_MEMORY or LX_STATUS_LOAD_FAILED.
  static void note(ub4 status) {
    ++count_;
    last_status_ = status;
  }

 private:
  static inline constinit thread_local ub4 count_ = 0;
  static inline constinit thread_local ub4 last_status_ = LX_STATUS_OK;

  ub4 count_at_start_ = count_;
};

// The system looks for a descriptor before it looks for the file.
inline void note_failed_open(const char* path, int error_number) {
  if (platform::is_shortage(error_number) && platform::path_exists(path)) {
    ShortageWatch::note(LX_STATUS_LOAD_FAILED);
  }
}

}  // namespace tessel::locale
