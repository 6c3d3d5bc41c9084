// Ends a thread by SIGTERM. The library's handler for it is registered for as long as some thread
// has been asked to end and has not.
#include "platform/signals/table.h"
#include "platform/threads/context.h"

namespace tessel::platform {
namespace {

// SIGTERM's handler takes the mutex, so it must not run in a thread that holds it.
struct KillLock {
  explicit KillLock(sltsctx& context) : lock(context.kill_mutex) {}

  BlockedSignals blocked{only_signal(SIGTERM)};
  LockGuard<sltsmx> lock;
};

void settle_kill(sltsctx& context) {
  KillLock lock(context);
  if (context.pending_kills == 0 || --context.pending_kills != 0) return;
  SlosPayload report;
  sslssunreghdlr(&report, SIGTERM, context.kill_handler_id);
}

void end_this_thread(int, void* context) {
  settle_kill(*static_cast<sltsctx*>(context));
  pthread_exit(nullptr);
}

bool announce_kill(sltsctx& context) {
  KillLock lock(context);
  if (context.pending_kills == 0) {
    SlosPayload report;
    const auto handler = reinterpret_cast<SslssHandler>(end_this_thread);
    const int id = sslssreghdlr(&report, SIGTERM, handler, &context, kProcessWide);
    if (id < 0) return false;
    context.kill_handler_id = id;
  }
  ++context.pending_kills;
  return true;
}

}  // namespace
}  // namespace tessel::platform

using namespace tessel::platform;

int sltstkill(sltsctx* context, const sltstid* id) {
  // Without the handler, the signal would end the whole process.
  if (context == nullptr || !announce_kill(*context)) return SLTS_FAILED;
  const int failure = signal_thread(thread_of(id), SIGTERM);
  if (failure != 0) settle_kill(*context);
  return -failure;
}
