#pragma once

#include "platform/checked/registry.h"

namespace tessel::platform {

// Held when it has an owner.
struct CheckedMutex : CheckedObject {
  pthread_cond_t released = PTHREAD_COND_INITIALIZER;
};

inline CheckedMutex* checked_mutex_of(const sltsmx& handle) {
  return reinterpret_cast<CheckedMutex*>(handle.mutex);
}

}  // namespace tessel::platform
