/*
 * Keeps a read-write lock as a created object that pairs a pthread mutex with a ReadWriteState.
 * The mutex is held only while the state is changed or waited on, not while the caller reads or
 * writes, so who has the turn is known by the state's counts alone. Readers and writers leave
 * through the same unlock, which goes by those counts and not by the calling thread.
 */
#include <tesselcore/locks.h>
#include <tesselcore/os_calls.h>

#include "base/owned_memory.h"
#include "platform/threads/read_write_state.h"

struct SltsReadWriteLock {
  pthread_mutex_t mutex = tessel::platform::kLocksMutex;
  tessel::platform::ReadWriteState state;
};

int SltsPrInit(sltsctx*, SltsPr* lock) {
  *lock = tessel::create<SltsReadWriteLock>();
  return *lock == nullptr ? SLTS_FAILED : 0;
}

int SltsPrRead(sltsctx*, SltsPr* lock) {
  auto& [mutex, state] = **lock;
  ssOswPthread_mutex_lock(&mutex);
  state.begin_reading(mutex, [] {});
  ssOswPthread_mutex_unlock(&mutex);
  return 0;
}

int SltsPrWrite(sltsctx*, SltsPr* lock) {
  auto& [mutex, state] = **lock;
  ssOswPthread_mutex_lock(&mutex);
  state.begin_writing(mutex, [] {});
  ssOswPthread_mutex_unlock(&mutex);
  return 0;
}

int SltsPrUnlock(sltsctx*, SltsPr* lock) {
  auto& [mutex, state] = **lock;
  ssOswPthread_mutex_lock(&mutex);
  const bool was_held = state.end();
  ssOswPthread_mutex_unlock(&mutex);
  return was_held ? 0 : SLTS_NOT_OWNER;
}

int SltsPrDestroy(sltsctx*, SltsPr* lock) {
  // A null lock counts as destroyed, and the exchange below leaves null behind.
  if (*lock == nullptr) return 0;
  pthread_mutex_destroy(&(*lock)->mutex);
  tessel::destroy(std::exchange(*lock, nullptr));
  return 0;
}
