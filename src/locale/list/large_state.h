// state_of_run_mode() for state that is too large for thread-local storage, which every thread of
// the host would pay for out of its stack. A thread's copy is made when it is first asked for, from
// system memory as that storage is, and goes with the thread.
#pragma once

#include <pthread.h>
#include <tesselcore/threads.h>

#include <cstdlib>
#include <new>
#include <type_traits>

namespace tessel::locale {

// Null without memory.
template <typename State>
State* large_state_of_run_mode() {
  static_assert(std::is_trivially_destructible_v<State>);
  static constinit State of_process{};
  if (slts_runmode != SLTS_RUN_PER_THREAD) return &of_process;

  static constinit pthread_key_t key = {};
  static const bool has_key = pthread_key_create(&key, std::free) == 0;
  if (!has_key) return nullptr;
  if (void* known = pthread_getspecific(key)) return static_cast<State*>(known);
  void* memory = std::malloc(sizeof(State));
  if (memory != nullptr && pthread_setspecific(key, memory) == 0) return new (memory) State{};
  std::free(memory);
  return nullptr;
}

}  // namespace tessel::locale
