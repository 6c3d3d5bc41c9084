// Ends a thread by SIGTERM. The library's handler for it is registered for as long as some thread
// has been asked to end and has not. Its state is the process's, since a thread may take longer to
// end than the thread context lasts.
#include "platform/threads/kill.h"

#include <unistd.h>

#include <cerrno>

#include "platform/signals/operations.h"
#include "platform/signals/system_action.h"
#include "platform/signals/table.h"
#include "platform/signals/timers.h"

namespace tessel::platform {
namespace {

constinit pthread_mutex_t kill_mutex = PTHREAD_MUTEX_INITIALIZER;
constinit uint32_t pending_kills = 0;  // under the mutex, as is the id
constinit int handler_id = 0;
// A SIGTERM that was meant for the process has come in, and the host has yet to hear it, or to end
// by it.
constinit std::atomic<bool> termination_is_owed = false;

// A thread takes the mutex as it ends, so SIGTERM must not end one that holds it. Nor may a handler
// fork there.
struct KillLock {
  BlockedSignals blocked{deferrable_signals()};
  LockGuard<pthread_mutex_t> lock{kill_mutex};
};

void on_termination(int signal, void* argument, void* info, void* context);
const auto termination_handler = reinterpret_cast<SslssHandler>(on_termination);

// Null when it is not registered.
const Handler* find_termination_handler() {
  return process_slot(SIGTERM).handlers.find<Handler>(
      [](Handler& handler) { return handler.call.function == termination_handler; });
}

void on_termination(int, void*, void* info, void*) {
  if (!own_thread_is_condemned()) return;
  if (is_for_process(info)) termination_is_owed = true;
  end_own_thread();
}

bool announce_kill() {
  if (pending_kills == 0) {
    handler_id = register_process_wide(SIGTERM, termination_handler);
    if (handler_id < 0) return false;
  }
  ++pending_kills;
  return true;
}

void settle_kill() {
  if (--pending_kills == 0) unregister_process_wide(SIGTERM, handler_id);
  if (termination_is_owed.exchange(false)) kill(getpid(), SIGTERM);
}

void settle_own_kill() {
  // The thread may have ended while it heard an alarm, before it set the timer for the others.
  restart_silenced_timer();
  const KillLock lock;
  settle_kill();
}

}  // namespace

void repeat_unheard_termination() {
  const LayerLock lock;  // the last thread may be going, and its handler with it
  if (find_termination_handler() != nullptr) {
    if (count_handlers(SIGTERM) == 1) termination_is_owed = true;
  } else if (!is_taken_over(SIGTERM) && sslsigprobe(SIGTERM) == SIG_DFL) {
    kill(getpid(), SIGTERM);
  }
}

void forget_kills() {
  kill_mutex = PTHREAD_MUTEX_INITIALIZER;
  pending_kills = 0;
  termination_is_owed = false;
  // Another thread may just have registered the handler, and not have come to note its id.
  const Handler* handler = find_termination_handler();
  if (handler != nullptr) unregister_process_wide(SIGTERM, static_cast<int>(handler->id));
}

}  // namespace tessel::platform

using namespace tessel::platform;

int sltstkill(sltsctx* context, const sltstid* id) {
  prepare_early_ends();
  guard_layer_mutex_over_forks();
  const KillLock lock;
  // Without the handler, the signal would end the whole process.
  if (context == nullptr || !announce_kill()) return SLTS_FAILED;
  const int failure = condemn_thread(thread_of(id), settle_own_kill);
  if (failure != 0) settle_kill();
  return failure == EALREADY ? 0 : -failure;
}
