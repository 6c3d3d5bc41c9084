// The process's thread context. It is one block of system memory, so that a host's allocator may
// ask for it.
#pragma once

#include <tesselcore/locks.h>

#include "platform/checked/mutex.h"

struct sltsctx {
  uint32_t references;  // under the global lock
  tessel::platform::CheckedRegistry registry;
  tessel::platform::CheckedMutex process_mutex;
  sltsmx process_lock;  // its handle, whose plain face serves sltspla()
};
