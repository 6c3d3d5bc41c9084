// The state of the packed-file layer. Registration holds the start-up lock; all else reads without
// it, which is safe because a record is complete before it is linked, and never changes after.
#pragma once

#include <tesselcore/locks.h>
#include <tesselcore/packed_file.h>

#include <atomic>

namespace tessel::platform {

struct PackedLayer {
  std::atomic<bool> switched_off = false;
  std::atomic<bool> home_is_set = false;
  char home[LFV_NAME_SIZE] = {};

  std::atomic<LfvRecord*> components = nullptr;
  std::atomic<LfvRecord*> packages = nullptr;
  // The latest component to be made the default, in either way.
  std::atomic<const LfvRecord*> default_component = nullptr;
  std::atomic<bool> has_default = false;
  bool has_caller_default = false;

  bool is_registering = false;
  sltsctx* thread_context = nullptr;
};

// The process's or, in run mode SLTS_RUN_PER_THREAD, the calling thread's.
PackedLayer& packed_layer();

// Has the records of a thread's own layer freed when the thread ends.
void release_with_its_thread(PackedLayer& layer);

inline const LfvRecord* find_record(LfvRecord* list, const char* name) {
  LfvRecord* record = nullptr;
  lfvtlsearch(list, name, &record);
  return record;
}

}  // namespace tessel::platform
