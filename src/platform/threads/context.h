// The process's thread context.
#pragma once

#include <tesselcore/locks.h>

#include "platform/checked/registry.h"

struct sltsctx {
  uint32_t references;  // under the global lock
  tessel::platform::CheckedRegistry registry;
  sltsmx process_lock;  // a checked mutex, whose plain face serves sltspla()
  sltsmx kill_mutex;
  uint32_t pending_kills;  // under kill_mutex, as is the id
  uint32_t kill_handler_id;
};
