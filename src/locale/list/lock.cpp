#include "locale/list/lock.h"

#include <pthread.h>
#include <tesselcore/locale_area.h>

#include <atomic>

#include "platform/signals/table.h"
#include "platform/threads/guards.h"

namespace tessel::locale {
namespace {

constinit sltsmx slx_global_lock = {};
// Null until the mutex exists.
constinit std::atomic<sltsctx*> slx_sltscontext = nullptr;
// How often this thread holds the lock. Kept by thread, it also says who the owner is.
constinit thread_local unsigned slx_lock_count = 0;

constinit SltsFirstUseMutex making_lock = {};

struct StartUp {
  std::atomic<bool> done = false;
};

void hold() {
  if (slx_lock_count++ == 0) sltsmna(slx_sltscontext, &slx_global_lock);
}

void let_go() {
  if (--slx_lock_count == 0) sltsmnr(slx_sltscontext, &slx_global_lock);
}

// A fork waits for a thread that is loading, which would leave the child with the lock held. The
// signal layer's mutex is guarded first, since a loader's callback may take it under this lock.
void guard_over_forks() {
  platform::guard_layer_mutex_over_forks();
  pthread_atfork(hold, let_go, let_go);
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
