#include "platform/signals/table.h"

#include <sys/syscall.h>
#include <unistd.h>

#include <cstdlib>

#include "base/owned_memory.h"
#include "platform/signals/signal_thread.h"
#include "platform/signals/system_action.h"
#include "platform/signals/timers.h"
#include "platform/threads/fork_gate.h"
#include "platform/threads/kill.h"

namespace tessel::platform {
namespace {

constinit std::atomic<bool> threaded = false;
constinit Slot process_slots[NSIG];
constinit std::atomic<int> handler_counts[NSIG] = {};  // over all tables
constinit SslssRecursiveMutex mutex = {.mutex = PTHREAD_MUTEX_INITIALIZER};

// A key rather than a thread-local variable, whose first use in a thread may allocate.
constinit pthread_key_t table_key = {};
constinit std::atomic<bool> has_table_key = false;
constinit IntrusiveList<ThreadTable, &ThreadTable::links> thread_tables;  // under the lock

constinit std::atomic<int> readings = 0;
constinit Link* retired = nullptr;  // under the lock; joined by their backward links

constinit ForkGate fork_gate;
constinit thread_local sigset_t forking_threads_mask = {};

void begin_fork() {
  const sigset_t signals = deferrable_signals();
  pthread_sigmask(SIG_BLOCK, &signals, &forking_threads_mask);
  acquire_layer_mutex();
  fork_gate.close();
  sslssrecursivemx_release(&mutex);
}

void end_fork() {
  fork_gate.open();
  pthread_sigmask(SIG_SETMASK, &forking_threads_mask, nullptr);
}

int count_in(const Slot& slot) {
  int count = 0;
  slot.handlers.find<Handler>([&](Handler&) { return ++count == 0; });
  return count;
}

// For the child of a fork, which does not have the threads that the other tables are for.
void forget_other_tables() {
  ThreadTable* own = thread_table();
  thread_tables = {};
  if (own != nullptr) {
    own->system_number = gettid();
    own->links = {};
    thread_tables.push_front(*own);
  }
  for (int signal = 1; signal <= kHighestSignal; ++signal) {
    const int own_count = own == nullptr ? 0 : count_in(own->slots[signal]);
    handler_counts[signal] = count_in(process_slots[signal]) + own_count;
  }
}

void end_fork_in_child() {
  mutex = {.mutex = PTHREAD_MUTEX_INITIALIZER};
  fork_gate.open_in_child();
  forget_other_tables();
  forget_kills();
  forget_timers();
  forget_mode_change();
  end_fork();
}

void free_thread_table(void* value) {
  if (static_cast<ThreadTable*>(value)->owner != current_thread()) return;  // as in thread_table()
  const Owned<ThreadTable> table(static_cast<ThreadTable*>(value));
  {
    const LayerLock lock;
    thread_tables.remove(*table);
  }
  for (Slot& slot : table->slots) {
    for (Link* link = slot.handlers.first(); link != nullptr;) {
      auto* handler = static_cast<Handler*>(std::exchange(link, link->next));
      --handler_counts[handler->signal];
      free_handler(handler);
    }
  }
  if (!threaded) give_back_unused_signals();
}

// Whether a thread would not hear a signal for it alone, though it has handlers. The signal thread
// keeps them out; one that is ending may not find its table any more, though this is still listed,
// and would send the signal on to itself for ever.
bool is_deaf(const ThreadTable& table) {
  const bool is_ending = table.system_number == gettid() || has_ended(table.owner);
  return is_ending || (threaded && is_signal_thread(table.owner));
}

}  // namespace

bool HandlerCall::is_disposition() const {
  const auto handler = reinterpret_cast<SslssSystemHandler>(function);
  return handler == SIG_DFL || handler == SIG_IGN;
}

bool HandlerCall::operator()(int signal, void* info, void* context) const {
  if (is_disposition()) return true;
  int pass_on = 0;
  if (!sslssIsSynchSignal(signal)) {
    extended ? reinterpret_cast<SslssExtendedHandler>(function)(signal, argument, info, context)
             : reinterpret_cast<SslssPlainHandler>(function)(signal, argument);
  } else if (extended) {
    reinterpret_cast<SslssExtendedFaultHandler>(function)(signal, argument, info, context,
                                                          &pass_on);
  } else {
    reinterpret_cast<SslssPlainFaultHandler>(function)(signal, argument, &pass_on);
  }
  return pass_on != 0;
}

bool Handler::accepts_delivery() {
  const HandlerState now = state;
  if (now != HandlerState::kHeld) return now == HandlerState::kActive;
  pending = true;
  // Another thread may have released it just before that, and found nothing pending.
  return state == HandlerState::kActive && pending.exchange(false);
}

bool is_threaded() { return threaded; }
void set_threaded(bool value) { threaded = value; }

// In the child of a fork, a new thread can find what belonged to a thread of the parent: the C
// library clears the values of those that it does not have, but not of one that was ending.
ThreadTable* thread_table() {
  if (!has_table_key) return nullptr;
  auto* table = static_cast<ThreadTable*>(pthread_getspecific(table_key));
  return table != nullptr && table->owner == current_thread() ? table : nullptr;
}

ThreadTable* make_thread_table() {
  if (ThreadTable* table = thread_table()) return table;
  if (!has_table_key) {
    LayerLock lock;
    if (!has_table_key) has_table_key = pthread_key_create(&table_key, free_thread_table) == 0;
  }
  Owned<ThreadTable> table = make_owned<ThreadTable>(current_thread(), gettid());
  const bool kept = table && has_table_key && pthread_setspecific(table_key, table.get()) == 0;
  if (!kept) return nullptr;
  const LayerLock lock;
  thread_tables.push_front(*table);
  return table.release();
}

bool send_to_listener(int signal, const siginfo_t& info) {
  siginfo_t copy = info;
  if (copy.si_code >= 0) copy.si_code = SI_QUEUE;  // those codes are for the system to say
  const LayerLock lock;
  for (const ThreadTable& table : thread_tables) {
    if (table.slots[signal].handlers.empty() || is_deaf(table)) continue;
    if (syscall(SYS_rt_tgsigqueueinfo, getpid(), table.system_number, signal, &copy) == 0) {
      return true;
    }
  }
  return false;
}

Slot& process_slot(int signal) { return process_slots[signal]; }

Slot* own_slot(int signal) {
  ThreadTable* table = thread_table();
  return table == nullptr ? nullptr : &table->slots[signal];
}

Slot* slot_with(int signal, ub4 id) {
  for (Slot* slot : {&process_slots[signal], own_slot(signal)}) {
    if (slot != nullptr && slot->find(id) != nullptr) return slot;
  }
  return nullptr;
}

Handler* make_handler(int signal, bool in_process_table) {
  // A host's allocator may keep memory by thread, which the process's records must outlive.
  void* memory = in_process_table ? std::malloc(sizeof(Handler)) : ssMemMalloc(sizeof(Handler));
  if (memory == nullptr) return nullptr;
  auto* handler = new (memory) Handler;
  handler->signal = signal;
  handler->in_process_table = in_process_table;
  handler->owner = current_thread();
  if (signal != SIGALRM) return handler;
  handler->timer = create<Timer>();
  if (handler->timer == nullptr) {
    free_handler(handler);
    return nullptr;
  }
  handler->timer->handler = handler;
  return handler;
}

void free_handler(Handler* handler) {
  if (handler == nullptr) return;
  destroy(handler->timer);
  handler->in_process_table ? std::free(handler) : ssMemFree(handler);
}

void enlist_handler(Slot& slot, Handler& handler) {
  ++handler_counts[handler.signal];
  slot.handlers.insert_before(slot.handlers.first(), handler);
}

int count_handlers(int signal) { return handler_counts[signal]; }

void give_back_unused_signals() {
  const LayerLock lock;
  for (int signal = 1; signal <= kHighestSignal; ++signal) {
    if (!is_taken_over(signal) || count_handlers(signal) != 0) continue;
    if (signal == SIGALRM) discard_unheard_signal();
    give_back_signal(signal);
  }
}

void retire_handler(Slot& slot, Handler& handler) {
  --handler_counts[handler.signal];
  if (handler.timer != nullptr) {
    Progress progress;
    set_timer(handler.id, 0, kNoThread, progress);
  }
  if (slot.dispositions != 0) --slot.dispositions;
  if (slot.dispositions == 0) slot.exclusive = false;
  if (slot.run_last_id == handler.id) slot.run_last_id = 0;
  slot.handlers.remove(handler);
  handler.previous = std::exchange(retired, &handler);
}

void free_retired_handlers() {
  Link* unreachable = nullptr;
  {
    const LayerLock lock;
    // A reading that begins from here on cannot reach a retired record.
    if (readings == 0) unreachable = std::exchange(retired, nullptr);
  }
  while (unreachable != nullptr) {
    free_handler(static_cast<Handler*>(std::exchange(unreachable, unreachable->previous)));
  }
}

SslssRecursiveMutex& layer_mutex() { return mutex; }

void acquire_layer_mutex() {
  sslssrecursivemx_acquire(&mutex);
  if (mutex.depth != 1) return;
  fork_gate.let_fork_pass([] { sslssrecursivemx_release(&mutex); },
                          [] { sslssrecursivemx_acquire(&mutex); });
}

void guard_layer_mutex_over_forks() {
  static constinit pthread_once_t once = PTHREAD_ONCE_INIT;
  current_thread();  // the table of threads is guarded first, as a child needs it to mend these
  pthread_once(&once, [] { pthread_atfork(begin_fork, end_fork, end_fork_in_child); });
}

LayerLock::LayerLock() : blocked_(deferrable_signals()) { acquire_layer_mutex(); }
LayerLock::~LayerLock() { release_own(mutex); }

TableReading::TableReading() { ++readings; }
TableReading::~TableReading() { --readings; }

}  // namespace tessel::platform
