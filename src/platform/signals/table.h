// The tables of handlers. docs/signals-and-timers.md has the states that they and their alarms go
// through.
//
// Whoever changes a table, or looks at the alarms, holds the layer's lock. To find handlers the
// dispatcher needs none: it reads inside a TableReading, and a record that has been taken out is
// freed only when no reading is under way. Handlers are called outside both, from a copy of their
// record, so they may jump away or unregister themselves.
#pragma once

#include <tesselcore/signals.h>

#include <csignal>
#include <optional>

#include "base/intrusive_list.h"
#include "platform/errors/payload.h"
#include "platform/signals/chain.h"
#include "platform/threads/guards.h"
#include "platform/threads/native_thread.h"

namespace tessel::platform {

inline constexpr int kHighestSignal = NSIG - 1;

// A registration flag of the library's own: in threaded mode too, the handler runs in whichever
// thread receives the signal. The same bit marks its id.
inline constexpr ub4 kProcessWide = 0x40000000;

// Another: the handler's alarm serves more than the thread that set it, which may keep the signal
// out, or end. So it rings in any.
inline constexpr ub4 kSharedAlarm = 0x20000000;

enum class HandlerState : ub1 { kActive, kDisabled, kHeld };

// What it takes to call a handler.
struct HandlerCall {
  SslssHandler function;
  void* argument;
  bool extended;

  bool is_disposition() const;  // SIG_DFL or SIG_IGN, which are never called
  // Returns whether a synchronous signal's handler passed it on.
  bool operator()(int signal, void* info, void* context) const;
};

struct Handler;

using Moment = sb8;  // hundredths of a second on the layer's clock

struct Timer : Link {
  Handler* handler = nullptr;
  Moment expiry = 0;
  ThreadNumber owner = kNoThread;  // where it rings in threaded mode; kNoThread: anywhere
};

struct Handler : Link {
  HandlerCall call = {};
  int signal = 0;
  ub4 id = 0;
  ThreadNumber owner = kNoThread;
  bool in_process_table = false;
  bool has_shared_alarm = false;
  Timer* timer = nullptr;   // SIGALRM only
  bool is_ringing = false;  // the signal thread has rung its timer, whose owner has not yet heard
  std::atomic<HandlerState> state = HandlerState::kActive;
  std::atomic<bool> pending = false;

  ub4 age_rank() const { return id & ~kProcessWide; }  // lower is older
  // Whether a delivery should call it now. A held handler remembers the delivery.
  bool accepts_delivery();
};

struct Slot {
  Chain handlers;  // newest first
  std::atomic<ub4> run_last_id = 0;
  std::atomic<bool> disabled = false;
  ub4 latest_id = 0;     // in the process's table, for all
  ub4 dispositions = 0;  // registrations with SSLSS_DISPOSITION
  bool exclusive = false;

  Handler* find(ub4 id) const {
    return handlers.find<Handler>([id](Handler& handler) { return handler.id == id; });
  }
};

// What a thread has of its own in threaded mode.
struct ThreadTable {
  ThreadNumber owner;
  pid_t system_number;
  Slot slots[NSIG] = {};
  ListLinks<ThreadTable> links = {};
};

bool is_threaded();
void set_threaded(bool threaded);

// The calling thread's table, or null. The first is safe in a signal handler; the second makes the
// table when there is none, and it then lives until the thread ends.
ThreadTable* thread_table();
ThreadTable* make_thread_table();

// Sends on a signal that has reached a thread without handlers for it, to one that has some. False
// when there is none.
bool send_to_listener(int signal, const siginfo_t& info);

Slot& process_slot(int signal);
// The slot in the calling thread's own table, whatever the mode; null when it has no table.
Slot* own_slot(int signal);
// The one that holds a handler, in the process's table or the calling thread's; or null.
Slot* slot_with(int signal, ub4 id);

// A record, with a timer for SIGALRM; null without memory.
Handler* make_handler(int signal, bool in_process_table);
void free_handler(Handler* handler);

// Makes a record the newest of its slot.
void enlist_handler(Slot& slot, Handler& handler);
// Over the process's table and those of all threads.
int count_handlers(int signal);

// Unthreaded, the dispatcher would swallow a signal that has no handler.
void give_back_unused_signals();

// Takes a record out of its slot, with its timer, and leaves it to be freed.
void retire_handler(Slot& slot, Handler& handler);
// Not for a handler, which may have interrupted the allocator.
void free_retired_handlers();

SslssRecursiveMutex& layer_mutex();
// Lets another thread's fork pass first, so that the child gets whole tables; but not for long.
void acquire_layer_mutex();
// Releases a mutex that the caller is known to hold, and so asks the system nothing.
void release_own(SslssRecursiveMutex& mutex);

// From the first call on, no child of a fork finds the mutex held by a thread that it does not
// have. A host could not see to that: any thread may be in a handler.
void guard_layer_mutex_over_forks();

// The layer's lock. All signals but faults are blocked meanwhile, so that their handlers may take
// it too. No memory is taken or freed under it: a handler that waits for the lock may have
// interrupted the allocator.
class [[nodiscard]] LayerLock {
 public:
  LayerLock();
  LayerLock(const LayerLock&) = delete;
  LayerLock& operator=(const LayerLock&) = delete;
  ~LayerLock();

 private:
  BlockedSignals blocked_;
};

class [[nodiscard]] TableReading {
 public:
  TableReading();
  TableReading(const TableReading&) = delete;
  TableReading& operator=(const TableReading&) = delete;
  ~TableReading();
};

// Fills the payload and returns -1.
inline int refuse(SlosPayload* payload, ub4 code, ub8 first = 0, ub8 second = 0) {
  fill_payload(payload, {.code = code, .values = {first, second}});
  return -1;
}

inline void clear_code(SlosPayload* payload) {
  if (payload != nullptr) payload->code = 0;
}

// Clears the payload's code, or reports a number that is no signal.
inline bool accept_signal(SlosPayload* payload, int signal) {
  clear_code(payload);
  const bool valid = signal >= 1 && signal <= kHighestSignal;
  if (!valid) refuse(payload, SSLSS_BAD_SIGNAL, signal, kHighestSignal);
  return valid;
}

}  // namespace tessel::platform
