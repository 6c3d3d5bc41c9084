#include "locale/list/lock.h"

#include <pthread.h>
#include <tesselcore/locale_area.h>

#include <atomic>

#include "platform/signals/table.h"
#include "platform/threads/fork_gate.h"
#include "platform/threads/guards.h"

namespace tessel::locale {
namespace {

constinit sltsmx slx_global_lock = {};
// Null until the mutex exists.
constinit std::atomic<sltsctx*> slx_sltscontext = nullptr;
// How often this thread holds the lock. Kept by thread, it also says who the owner is.
constinit thread_local unsigned slx_lock_count = 0;
// From before it took the lock. A thread that was cancelled as it read a file would leave that
// held.
constinit thread_local int slx_cancel_state = PTHREAD_CANCEL_ENABLE;

constinit SltsFirstUseMutex making_lock = {};

struct StartUp {
  std::atomic<bool> done = false;
};

constinit platform::ForkGate fork_gate;

void hold() {
  if (slx_lock_count++ != 0) return;
  pthread_setcancelstate(PTHREAD_CANCEL_DISABLE, &slx_cancel_state);
  platform::acquire(slx_global_lock);
  fork_gate.let_fork_pass([] { platform::release(slx_global_lock); },
                          [] { platform::acquire(slx_global_lock); });
}

void let_go() {
  if (--slx_lock_count != 0) return;
  platform::release(slx_global_lock);
  pthread_setcancelstate(slx_cancel_state, nullptr);
}

// Waits for a thread that is loading, which would leave the child with half of its work.
void begin_fork() {
  hold();
  fork_gate.close();
  let_go();
}

void end_fork_in_child() {
  fork_gate.open_in_child();
  *slx_global_lock.mutex = PTHREAD_MUTEX_INITIALIZER;
  if (slx_lock_count != 0) platform::acquire(slx_global_lock);  // a callback under it has forked
}

// The signal layer's mutex is guarded first, since a loader's callback may take it under this lock.
void guard_over_forks() {
  platform::guard_layer_mutex_over_forks();
  pthread_atfork(
      begin_fork, [] { fork_gate.open(); }, end_fork_in_child);
}

}  // namespace

GlobalLock::GlobalLock()
    : held_(slts_runmode != SLTS_RUN_PER_THREAD && slx_sltscontext.load() != nullptr) {
  if (held_) hold();
}

GlobalLock::~GlobalLock() {
  if (held_) let_go();
}

}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

sword slxmxinit() {
  if (slts_runmode == SLTS_RUN_PER_THREAD) return 0;
  const platform::LockGuard guard(making_lock);
  if (slx_sltscontext != nullptr) return 0;
  sltsctx* context = sltsini();
  if (context == nullptr) return 0;
  const sword result = sltsmxi(context, &slx_global_lock);
  if (result == 0) {
    slx_sltscontext = context;
    guard_over_forks();
  } else {
    sltster(context);
  }
  return result;
}

sword lxzinit() {
  std::atomic<bool>& done = state_of_run_mode<StartUp>().done;
  if (done) return 0;
  sltspin();
  const sword result = slxmxinit();
  done = true;
  return result;
}
