// The operations on timers. Whatever looks at a signal-driven pool holds the alarm's handler back
// meanwhile. The alarm is set for the head of the list or for earlier: a run that finds nothing due
// only sets it again.
#include <tesselcore/signals.h>

#include <algorithm>
#include <csignal>

#include "base/owned_memory.h"
#include "platform/system/clock.h"
#include "platform/threads/jump_watch.h"
#include "timer/pool.h"

namespace tessel::timer {
namespace {

constexpr ub4 kDefaultBlockSize = 10;
constexpr ub4 kLargest = INT32_MAX;  // of a block size, and of a delay

ub4 check(const ltmctx* context, bool has_arguments = true) {
  if (context == nullptr || !has_arguments) return LTM_ERROR_BAD_ARGUMENT;
  return context->manager == nullptr ? LTM_ERROR_NO_MANAGER : 0;
}

ub4 ensure_manager(ltmctx* context) { return ltmini(context, kDefaultBlockSize, 0); }

ltmpool& pool_or_first(const ltmctx* context, ltmpool* pool = nullptr) {
  return pool != nullptr ? *pool : *context->manager->pools.first();
}

ub4 read_own_clock(ub4& now) {
  SlosPayload report{};
  now = sltmgcs(&report);
  return report.code;
}

// One thread may start a timer and another run it.
ub4 read_clock(ub4& now) {
  const ub4 status = read_own_clock(now);
  now += platform::thread_clock_origin();
  return status;
}

ub4 set_alarm(const ltmpool& pool, ub4 delay) {
  SlosPayload report;
  return pool.binding == nullptr ? 0 : sltmarm(&report, nullptr, pool.binding, delay);
}

template <typename Work>
ub4 with_handler_held(const ltmpool& pool, Work work) {
  SlosPayload report;
  if (const ub4 refused = sltmti(&report, nullptr, pool.binding, 0)) return refused;
  const ub4 status = work();
  const ub4 released = sltmti(&report, nullptr, pool.binding, 1);
  return status != 0 ? status : released;
}

// No guard objects: it ends with the run of an alarm that rang meanwhile, whose callbacks may jump
// away. So may another handler, at any time.
template <typename Work>
ub4 with_alarm_held(ltmpool& pool, Work work) {
  if (pool.binding == nullptr) return work();
  if (!pool.turn.take()) return with_handler_held(pool, work);
  const ub4 status = platform::watch_for_jumps([&] { return with_handler_held(pool, work); },
                                               [&] { pool.turn.give_back(); });
  if (pool.turn.give_back()) sltmdf(SIGALRM, pool.context);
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

template <typename Selection>
ub4 start(ltmpool& pool, Selection for_each, ub4 requested_delay) {
  return with_alarm_held(pool, [&]() -> ub4 {
    ub4 now;
    if (const ub4 status = read_clock(now)) return status;
    const ub4 delay = std::clamp<ub4>(requested_delay, 1, kLargest);
    for_each([&](ltmtimer& timer) { pool.disarm(timer); });
    const ltmtimer* former_head = pool.armed.first();
    ltmtimer* place = pool.place_for(now, delay);
    for_each([&](ltmtimer& timer) { pool.arm(timer, now + delay, place); });
    return pool.armed.first() != former_head ? set_alarm(pool, delay) : 0;
  });
}

enum class Afterwards { kKeep, kFree };

template <typename Selection>
ub4 cancel(ltmpool& pool, Selection for_each, Afterwards afterwards) {
  return with_alarm_held(pool, [&] {
    ub4 status = 0;
    for_each([&](ltmtimer& timer) {
      if (status != 0) return;
      if (pool.disarm(timer) && pool.armed.empty()) status = set_alarm(pool, 0);
      if (status == 0 && afterwards == Afterwards::kFree) pool.free(timer);
    });
    return status;
  });
}

ub4 cancel_group(ltmctx* context, ltmpool* given_pool, ub4 group, Afterwards afterwards) {
  if (const ub4 status = check(context)) return status;
  ltmpool& pool = pool_or_first(context, given_pool);
  return cancel(pool, group_of(pool, group), afterwards);
}

ub4 find_time_left(const ltmtimer* timer, ub4& time_left) {
  time_left = 0;
  if (timer == nullptr || timer->state != State::kArmed) return 0;
  ub4 now;
  if (const ub4 status = read_clock(now)) return status;
  time_left = std::max(timer->ticks_from(now), 0);
  return 0;
}

// Calls the timers of a pool that are due. While it is busy with them the alarm's handler does
// nothing, so a callback is never entered inside itself; the run sets the alarm when it is over.
class Run {
 public:
  Run(ltmctx* context, ltmpool& pool) : context_(context), pool_(pool) {}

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
      const ub4 status = with_alarm_held(pool_, [&] { return take_turn(); });
      ltmtimer* timer = std::exchange(due_, nullptr);
      if (timer != nullptr) {
        const ub4 own_now = now_ - platform::thread_clock_origin();
        as_found_.callback(context_, as_found_.argument, timer, own_now, as_found_.group);
        if (count != nullptr) ++*count;
      }
      if (timer == nullptr || status != 0) {
        set_busy(false);
        return status;
      }
    }
  }

  // Takes the head off the list if it is due, and otherwise sets the alarm for it.
  ub4 take_turn() {
    if (ltmtimer* head = pool_.armed.first()) {
      if (const ub4 status = read_clock(now_)) return status;
      if (head->ticks_from(now_) <= 0) {
        pool_.disarm(*head);
        due_ = head;
        as_found_ = *head;
        set_busy(true);
        return 0;
      }
      next_delay_ = head->ticks_from(now_);
    }
    set_busy(false);
    return set_alarm(pool_, next_delay_);
  }

  // A callback is jumping out. The alarm will start another run for the timers that remain.
  void give_up() {
    if (!busy_ || context_->manager == nullptr) return;
    set_busy(false);
    // The jump may cut the signal's dispatch short, before it has started the system's timer again.
    // Setting our alarm does not do that when another handler's is due first.
    sslssarm(1);
    set_alarm(pool_, 1);
  }

  void set_busy(bool busy) {
    if (std::exchange(busy_, busy) == busy) return;
    busy ? ++pool_.busy_runs : --pool_.busy_runs;
  }

  ltmctx* context_;
  ltmpool& pool_;
  ltmtimer* due_ = nullptr;
  ltmtimer as_found_{};  // another thread may free it, and take it anew
  ub4 now_ = 0;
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
  if (context->manager != nullptr) return 0;
  Owned<ltmmanager> manager = make_owned<ltmmanager>();
  ltmpool* pool = manager ? add_pool(*manager, block_size) : nullptr;
  if (pool == nullptr) return LTM_ERROR_OUT_OF_MEMORY;
  context->manager = manager.release();
  if ((flags & LTM_POLLED) != 0) return 0;
  pool->context = context;
  SlosPayload report;
  const ub4 status = sltmini(&report, context, &pool->binding);
  if (status != 0) ltmdei(context);
  return status;
}

ub4 ltmdei(ltmctx* context) {
  if (const ub4 status = check(context)) return status;
  SlosPayload report;
  sltmdei(&report, context, pool_or_first(context).binding);
  for (ltmpool& pool : context->manager->pools) destroy(&pool);
  destroy(std::exchange(context->manager, nullptr));
  return 0;
}

ub4 ltmnpl(ltmctx* context, sb4 block_size, ltmpool** pool) {
  if (pool == nullptr || block_size <= 0) return LTM_ERROR_BAD_ARGUMENT;
  if (const ub4 status = ensure_manager(context)) return status;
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
  return with_alarm_held(*pool, [&]() -> ub4 {
    *timer = pool->allocate(callback, argument, group);
    return *timer == nullptr ? LTM_ERROR_OUT_OF_MEMORY : 0;
  });
}

ub4 ltmstm(ltmctx* context, ltmtimer* timer, ub4 delay) {
  if (const ub4 status = check(context, timer != nullptr)) return status;
  if (timer->state == State::kFree) return LTM_ERROR_TIMER_NOT_IN_USE;
  return start(timer->pool(), only(*timer), delay);
}

ub4 ltmstg(ltmctx* context, ltmpool* pool, ub4 group, ub4 delay) {
  if (const ub4 status = check(context)) return status;
  ltmpool& chosen = pool_or_first(context, pool);
  return start(chosen, group_of(chosen, group), delay);
}

ub4 ltmctm(ltmctx* context, ltmtimer* timer) {
  if (const ub4 status = check(context, timer != nullptr)) return status;
  if (timer->state != State::kArmed) return 0;
  return cancel(timer->pool(), only(*timer), Afterwards::kKeep);
}

ub4 ltmctg(ltmctx* context, ltmpool* pool, ub4 group) {
  return cancel_group(context, pool, group, Afterwards::kKeep);
}

ub4 ltmftm(ltmctx* context, ltmtimer* timer) {
  if (const ub4 status = check(context, timer != nullptr)) return status;
  if (timer->state == State::kFree) return 0;
  return cancel(timer->pool(), only(*timer), Afterwards::kFree);
}

ub4 ltmftg(ltmctx* context, ltmpool* pool, ub4 group) {
  return cancel_group(context, pool, group, Afterwards::kFree);
}

ub4 ltmnxp(ltmctx* context, ltmpool* pool, ub4* time_left, ltmtimer** timer) {
  if (const ub4 status = check(context, time_left != nullptr && timer != nullptr)) return status;
  ltmpool& chosen = pool_or_first(context, pool);
  return with_alarm_held(chosen, [&] {
    *timer = chosen.armed.first();
    return find_time_left(*timer, *time_left);
  });
}

ub4 ltmtxp(ltmctx* context, const ltmtimer* timer, ub4* time_left) {
  if (const ub4 status = check(context, timer != nullptr && time_left != nullptr)) return status;
  return find_time_left(timer, *time_left);
}

ub4 ltmngid(ltmctx* context, ub4* group) {
  if (const ub4 status = check(context, group != nullptr)) return status;
  *group = ++context->manager->last_group;
  return 0;
}

ub4 ltmdif(ub4* mark) {
  if (mark == nullptr) return LTM_ERROR_BAD_ARGUMENT;
  ub4 now;
  if (const ub4 status = read_own_clock(now)) return status;
  return now - std::exchange(*mark, now);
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
  if (check(context) == 0) {
    ltmpool& pool = pool_or_first(context);
    if (pool.busy_runs != 0 || pool.turn.leave_alarm_to_holder()) return 0;
  }
  return ltmdrv(context, nullptr, nullptr);
}
