// The operations on timers. The alarm is set for the first timer that is due, or for earlier: a run
// that finds nothing due only sets it again.
#include <tesselcore/signals.h>
#include <tesselcore/threads.h>

#include <algorithm>

#include "base/owned_memory.h"
#include "platform/signals/system_action.h"
#include "platform/signals/table.h"
#include "platform/signals/timers.h"
#include "platform/system/clock.h"
#include "platform/threads/deferral.h"
#include "platform/threads/fork_gate.h"
#include "platform/threads/guards.h"
#include "platform/threads/jump_watch.h"
#include "timer/pool.h"

namespace tessel::timer {
namespace {

constexpr ub4 kDefaultBlockSize = 10;
constexpr ub4 kLargest = INT32_MAX;  // of a block size, and of a delay

constinit IntrusiveList<ltmmanager, &ltmmanager::links> managers;
// Of that list, and of those of a manager's pools.
constinit pthread_mutex_t making = PTHREAD_MUTEX_INITIALIZER;
constinit platform::ForkGate fork_gate;

// Holds a mutex. An alarm that rings in the thread which has it sees the mark that this leaves, and
// comes again later, as its callbacks may want it too. Another thread's fork passes first, so that
// the child finds all lists whole.
class [[nodiscard]] Turn {
 public:
  explicit Turn(pthread_mutex_t& mutex) : lock_(mutex) {
    fork_gate.let_fork_pass([&] { platform::release(mutex); }, [&] { platform::acquire(mutex); });
  }

 private:
  platform::DeferredSignals deferred_;
  platform::LockGuard<pthread_mutex_t> lock_;
};

// Another thread may just be making it.
std::atomic_ref<ltmmanager*> manager_of(const ltmctx* context) {
  return std::atomic_ref(const_cast<ltmctx*>(context)->manager);
}

ub4 check(const ltmctx* context, bool has_arguments = true) {
  if (context == nullptr || !has_arguments) return LTM_ERROR_BAD_ARGUMENT;
  return manager_of(context) == nullptr ? LTM_ERROR_NO_MANAGER : 0;
}

ub4 ensure_manager(ltmctx* context) { return ltmini(context, kDefaultBlockSize, 0); }

ltmpool& pool_or_first(const ltmctx* context, ltmpool* pool = nullptr) {
  return pool != nullptr ? *pool : *context->manager->pools.first();
}

// One thread may start a timer and another run it, so expiries are on the clock that all share.
ub4 read_clock(int64_t& now) {
  return platform::read_centiseconds(now) ? 0 : ub4{LTM_ERROR_NO_CLOCK};
}

// Threads take turns at a pool's lists. `work` may not take memory, set the alarm or call a
// callback.
template <typename Work>
auto with_lists(const ltmpool& pool, Work work) {
  const Turn turn(pool.mutex);
  return work();
}

template <typename Visit>
void for_each_pool(Visit visit) {
  for (ltmmanager& manager : managers) {
    for (ltmpool& pool : manager.pools) visit(pool);
  }
}

// Waits for the threads that are at work on a list, but not for this one, if a signal handler forks
// that has interrupted it there.
void begin_fork() {
  if (sslss_async_call_cnt_ != 0) return;
  const Turn turn(making);
  fork_gate.close();
  for_each_pool([](const ltmpool& pool) { with_lists(pool, [] {}); });
}

void end_fork_in_child() {
  fork_gate.open_in_child();
  making = PTHREAD_MUTEX_INITIALIZER;
  for_each_pool([](ltmpool& pool) { pool.mutex = PTHREAD_MUTEX_INITIALIZER; });
}

// The signal layer's mutex is guarded first, since it is taken while a manager is made.
void guard_over_forks() {
  static constinit pthread_once_t once = PTHREAD_ONCE_INIT;
  platform::guard_layer_mutex_over_forks();
  pthread_once(&once, [] {
    pthread_atfork(
        begin_fork, [] { fork_gate.open(); }, end_fork_in_child);
  });
}

// Sets the alarm for the first armed timer, and again if another thread has meanwhile changed that:
// it may have set the alarm first.
ub4 follow_first(ltmpool& pool) {
  for (;;) {
    int64_t now;
    if (const ub4 status = read_clock(now)) return status;
    const ub4 changes = pool.alarm_changes;
    const ub4 delay = with_lists(pool, [&]() -> ub4 {
      const ltmtimer* first = pool.armed.first();
      return first == nullptr ? 0 : std::clamp<int64_t>(first->expiry - now, 1, kLargest);
    });
    SlosPayload report;
    if (const ub4 status = sltmarm(&report, nullptr, pool.binding, delay)) return status;
    pool.alarm_process = platform::own_process_id();
    if (changes == pool.alarm_changes) return 0;
  }
}

// Applies `change` to the lists. When that returns true, the alarm follows, unless a run is busy,
// which sees to that in the end. Until it has, signals wait, as a handler that jumped away would
// lose it. Setting it lets SIGALRM in at the end, whose callbacks may jump too, so there is no
// guard object; and a callback that starts its timer again would have others run inside it.
template <typename Change>
ub4 change_lists(ltmpool& pool, Change change) {
  if (pool.binding == nullptr) {
    with_lists(pool, change);
    return 0;
  }
  const sigset_t signals = platform::deferrable_signals();
  sigset_t callers_mask;
  ssltssigmask(nullptr, SIG_BLOCK, &signals, &callers_mask);
  const bool alarm_follows = with_lists(pool, [&] { return change() && !pool.busy_runs.any(); });
  if (alarm_follows) ++pool.alarm_changes;
  const ub4 status = alarm_follows ? follow_first(pool) : 0;
  ssltssigmask(nullptr, SIG_SETMASK, &callers_mask, nullptr);
  return status;
}

// Selections of the timers in use: each is a function that calls a visitor for them.
auto only(ltmtimer& timer) {
  return [&timer](auto visit) {
    if (timer.state != State::kFree) visit(timer);
  };
}

auto group_of(ltmpool& pool, ub4 group) {
  return [&pool, group](auto visit) {
    for (Block& block : pool.blocks) {
      for (ltmtimer& timer : block.timers()) {
        if (timer.state != State::kFree && timer.group == group) visit(timer);
      }
    }
  };
}

// Returns `status_if_none` for an empty selection.
template <typename Selection>
ub4 start(ltmpool& pool, Selection for_each, ub4 requested_delay, ub4 status_if_none) {
  int64_t now;
  if (const ub4 status = read_clock(now)) return status;
  const int64_t expiry = now + std::clamp<ub4>(requested_delay, 1, kLargest);
  ub4 count = 0;
  const ub4 status = change_lists(pool, [&] {
    for_each([&](ltmtimer& timer) {
      pool.disarm(timer);
      ++count;
    });
    const ltmtimer* former_first = pool.armed.first();
    // They go before those that were started earlier and expire then too.
    ub8 place = pool.first_place -= count;
    for_each([&](ltmtimer& timer) { pool.arm(timer, expiry, place++); });
    if (pool.binding == nullptr) return false;
    return pool.armed.first() != former_first || pool.alarm_process != platform::own_process_id();
  });
  return count != 0 ? status : status_if_none;
}

template <typename Selection>
ub4 cancel(ltmpool& pool, Selection for_each) {
  return change_lists(pool, [&] {
    bool was_armed = false;
    for_each([&](ltmtimer& timer) { was_armed |= pool.disarm(timer); });
    return was_armed && pool.armed.empty();
  });
}

template <typename Selection>
ub4 cancel_and_free(ltmpool& pool, Selection for_each) {
  if (const ub4 status = cancel(pool, for_each)) return status;
  with_lists(pool, [&] { for_each([&](ltmtimer& timer) { pool.free(timer); }); });
  return 0;
}

ub4 time_left_of(const ltmtimer* timer, int64_t now) {
  const bool is_armed = timer != nullptr && timer->state == State::kArmed;
  return is_armed ? std::max<int64_t>(timer->expiry - now, 0) : 0;
}

// Calls the timers of a pool that are due. While it is busy with them the alarm's handler does
// nothing, so a callback is never entered inside itself; the run sets the alarm when it is over.
class Run {
 public:
  Run(ltmctx* context, ltmpool& pool, bool by_alarm = false)
      : context_(context), pool_(pool), leaves_pool_to_others_(by_alarm) {}

  ub4 perform(ub4* next_delay, ub4* count) {
    if (count != nullptr) *count = 0;
    const auto work = [&] { return call_due_timers(count); };
    // A polled pool has nothing to put right, so its callbacks may leave in any way at all.
    const ub4 status =
        pool_.binding == nullptr ? work() : platform::watch_for_jumps(work, [&] { give_up(); });
    if (next_delay != nullptr) *next_delay = next_delay_;
    return status;
  }

 private:
  ub4 call_due_timers(ub4* count) {
    for (;;) {
      int64_t now;
      if (const ub4 status = read_clock(now)) {
        with_lists(pool_, [&] { stop(); });
        return status;
      }
      ltmtimer* timer = nullptr;
      const ub4 status = change_lists(pool_, [&] {
        timer = take_due(now);
        return timer == nullptr;
      });
      if (timer == nullptr) return status;
      const ub4 own_now = platform::on_thread_clock(now);
      as_found_.callback(context_, as_found_.argument, timer, own_now, as_found_.group);
      if (count != nullptr) ++*count;
    }
  }

  // Disarms the first timer if it is due.
  ltmtimer* take_due(int64_t now) {
    leaves_pool_to_others_ = leaves_pool_to_others_ && pool_.busy_runs.any();
    const bool may_call = !leaves_pool_to_others_ && !pool_.is_ending;
    ltmtimer* first = may_call ? pool_.armed.first() : nullptr;
    if (first == nullptr) return stop();
    if (first->expiry > now) {
      next_delay_ = first->expiry - now;
      return stop();
    }
    pool_.disarm(*first);
    as_found_ = *first;
    if (!std::exchange(busy_, true)) pool_.busy_runs.begin();
    return first;
  }

  ltmtimer* stop() {
    if (std::exchange(busy_, false)) pool_.busy_runs.end();
    return nullptr;
  }

  // A callback is jumping out. The alarm will start another run for the timers that remain.
  void give_up() {
    if (!busy_ || context_->manager == nullptr) return;
    with_lists(pool_, [&] { stop(); });
    // The jump may cut the signal's dispatch short, before it has started the system's timer again.
    // Setting our alarm does not do that when another handler's is due first. Nor may that timer
    // run when no alarm is left: the manager may be ending, and its handler be gone.
    platform::restart_silenced_timer();
    SlosPayload report;
    sltmarm(&report, context_, pool_.binding, 1);
  }

  ltmctx* context_;
  ltmpool& pool_;
  bool leaves_pool_to_others_;  // if another run is busy with it
  ltmtimer as_found_{};         // another thread may free it, and take it anew
  ub4 next_delay_ = 0;
  bool busy_ = false;
};

ltmpool* add_pool(ltmmanager& manager, ub4 block_size) {
  ltmpool* pool = create<ltmpool>(block_size);
  if (pool != nullptr) manager.pools.push_back(*pool);
  return pool;
}

}  // namespace
}  // namespace tessel::timer

using namespace tessel;
using namespace tessel::timer;

ub4 ltmini(ltmctx* context, ub4 block_size, ub4 flags) {
  if (context == nullptr || block_size == 0 || block_size > kLargest) return LTM_ERROR_BAD_ARGUMENT;
  if (manager_of(context) != nullptr) return 0;
  guard_over_forks();
  const Turn turn(making);
  if (manager_of(context) != nullptr) return 0;
  Owned<ltmmanager> manager = make_owned<ltmmanager>();
  ltmpool* pool = manager ? add_pool(*manager, block_size) : nullptr;
  if (pool == nullptr) return LTM_ERROR_OUT_OF_MEMORY;
  SlosPayload report;
  const ub4 status = (flags & LTM_POLLED) != 0 ? 0 : sltmini(&report, context, &pool->binding);
  if (status == 0) {
    managers.push_back(*manager);
    manager_of(context) = manager.release();
  } else {
    sltmdei(&report, context, pool->binding);
    destroy(pool);
  }
  return status;
}

ub4 ltmdei(ltmctx* context) {
  if (const ub4 status = check(context)) return status;
  ltmpool& first = pool_or_first(context);
  // A run in another thread, which is waited for, might otherwise never come to its end.
  with_lists(first, [&] { first.is_ending = true; });
  SlosPayload report;
  sltmdei(&report, context, first.binding);
  {
    const Turn turn(making);
    managers.remove(*context->manager);
  }
  for (ltmpool& pool : context->manager->pools) destroy(&pool);
  destroy(std::exchange(context->manager, nullptr));
  return 0;
}

ub4 ltmnpl(ltmctx* context, sb4 block_size, ltmpool** pool) {
  if (pool == nullptr || block_size <= 0) return LTM_ERROR_BAD_ARGUMENT;
  if (const ub4 status = ensure_manager(context)) return status;
  const Turn turn(making);
  *pool = add_pool(*context->manager, block_size);
  return *pool == nullptr ? LTM_ERROR_OUT_OF_MEMORY : 0;
}

ub4 ltmntm(ltmctx* context, ltmcallback callback, void* argument, ub4 group, ltmtimer** timer) {
  if (const ub4 status = ensure_manager(context)) return status;
  return ltmntp(context, &pool_or_first(context), callback, argument, group, timer);
}

ub4 ltmntp(ltmctx* context, ltmpool* pool, ltmcallback callback, void* argument, ub4 group,
           ltmtimer** timer) {
  const bool has_arguments = pool != nullptr && callback != nullptr && timer != nullptr;
  if (const ub4 status = check(context, has_arguments)) return status;
  const auto take = [&] { return pool->take(callback, argument, group); };
  while ((*timer = with_lists(*pool, take)) == nullptr) {
    Block* block = pool->make_block();
    if (block == nullptr) return LTM_ERROR_OUT_OF_MEMORY;
    with_lists(*pool, [&] { pool->add(*block); });
  }
  return 0;
}

ub4 ltmstm(ltmctx* context, ltmtimer* timer, ub4 delay) {
  if (const ub4 status = check(context, timer != nullptr)) return status;
  return start(timer->pool(), only(*timer), delay, LTM_ERROR_TIMER_NOT_IN_USE);
}

ub4 ltmstg(ltmctx* context, ltmpool* pool, ub4 group, ub4 delay) {
  if (const ub4 status = check(context)) return status;
  ltmpool& chosen = pool_or_first(context, pool);
  return start(chosen, group_of(chosen, group), delay, 0);
}

ub4 ltmctm(ltmctx* context, ltmtimer* timer) {
  if (const ub4 status = check(context, timer != nullptr)) return status;
  return cancel(timer->pool(), only(*timer));
}

ub4 ltmctg(ltmctx* context, ltmpool* pool, ub4 group) {
  if (const ub4 status = check(context)) return status;
  ltmpool& chosen = pool_or_first(context, pool);
  return cancel(chosen, group_of(chosen, group));
}

ub4 ltmftm(ltmctx* context, ltmtimer* timer) {
  if (const ub4 status = check(context, timer != nullptr)) return status;
  return cancel_and_free(timer->pool(), only(*timer));
}

ub4 ltmftg(ltmctx* context, ltmpool* pool, ub4 group) {
  if (const ub4 status = check(context)) return status;
  ltmpool& chosen = pool_or_first(context, pool);
  return cancel_and_free(chosen, group_of(chosen, group));
}

ub4 ltmnxp(ltmctx* context, ltmpool* pool, ub4* time_left, ltmtimer** timer) {
  if (const ub4 status = check(context, time_left != nullptr && timer != nullptr)) return status;
  const ltmpool& chosen = pool_or_first(context, pool);
  int64_t now;
  if (const ub4 status = read_clock(now)) return status;
  with_lists(chosen, [&] {
    *timer = chosen.armed.first();
    *time_left = time_left_of(*timer, now);
  });
  return 0;
}

ub4 ltmtxp(ltmctx* context, const ltmtimer* timer, ub4* time_left) {
  if (const ub4 status = check(context, timer != nullptr && time_left != nullptr)) return status;
  int64_t now;
  if (const ub4 status = read_clock(now)) return status;
  *time_left = with_lists(timer->pool(), [&] { return time_left_of(timer, now); });
  return 0;
}

ub4 ltmngid(ltmctx* context, ub4* group) {
  if (const ub4 status = check(context, group != nullptr)) return status;
  *group = ++context->manager->last_group;
  return 0;
}

ub4 ltmdif(ub4* mark) {
  if (mark == nullptr) return LTM_ERROR_BAD_ARGUMENT;
  SlosPayload report;
  const ub4 now = sltmgcs(&report);
  return report.code != 0 ? report.code : now - std::exchange(*mark, now);
}

ub4 ltmdrv(ltmctx* context, ub4* next_delay, ub4* count) {
  if (const ub4 status = ensure_manager(context)) return status;
  return Run(context, pool_or_first(context)).perform(next_delay, count);
}

ub4 ltmdvp(ltmctx* context, ltmpool* pool, ub4* next_delay, ub4* count) {
  if (const ub4 status = check(context, pool != nullptr)) return status;
  return Run(context, *pool).perform(next_delay, count);
}

ub4 sltmdf(int, ltmctx* context) {
  if (const ub4 status = ensure_manager(context)) return status;
  return Run(context, pool_or_first(context), /*by_alarm=*/true).perform(nullptr, nullptr);
}
