// Starting, joining and steering threads.
#include <pthread.h>
#include <sched.h>
#include <tesselcore/threads.h>

#include <csignal>

#include "platform/threads/native_thread.h"

using namespace tessel::platform;

namespace {

struct PriorityClass {
  ub4 name;
  int least;   // the lowest priority that reads as this class
  int chosen;  // the priority that setting it gives
};

// Ordered by rising `least`, because sltstgetp() keeps the last class whose bound is reached. Each
// `chosen` lies within its own class, so a class that is set reads back the same:
// SLTS_PRIORITY_HIGH stores 96, which is at least 80 and below 111.
constexpr PriorityClass kPriorityClasses[] = {{SLTS_PRIORITY_LOWEST, 0, 1},
                                              {SLTS_PRIORITY_LOW, 16, 32},
                                              {SLTS_PRIORITY_NORMAL, 48, 64},
                                              {SLTS_PRIORITY_HIGH, 80, 96},
                                              {SLTS_PRIORITY_HIGHEST, 111, 127}};

int zero_or_failed(int error_number) { return error_number == 0 ? 0 : SLTS_FAILED; }

// Writes into an existing record only; a null pointer or an id without a record is passed over, so
// a caller may leave either out.
void set_id(sltstid* id, ThreadNumber number) {
  if (id != nullptr && *id != nullptr) **id = {number, true};
}

}  // namespace

int sltstspawn(sltsctx* context, SltsStart start, void* argument, sltstid* id, sltsthnd* handle,
               ub4 stack_size, sb8 flags) {
  const ThreadOptions options = {stack_size, (flags & SLTS_SPAWN_DETACHED) != 0};
  ThreadNumber number;
  // Done before the thread exists, so that an early pthread_exit() in it has nothing left to load.
  prepare_early_ends();
  if (start_thread(start, argument, options, number) != 0) {
    // The id becomes the null thread, which thread_of() turns into kNoThread in later calls.
    sltstan(context, id);
    return SLTS_FAILED;
  }
  // The new thread may be running by now, so it can't rely on finding its id filled in by its
  // starter; sltstgi() gives it its own number at once.
  set_id(id, number);
  set_id(handle, number);
  return 0;
}

int sltstspawn2(sltsctx* context, SltsStart start, uintptr_t argument, sltstid* id,
                sltsthnd* handle, ub4 stack_size, sb8 flags) {
  return sltstspawn(context, start, reinterpret_cast<void*>(argument), id, handle, stack_size,
                    flags);
}

int sltstcr(sltsctx* context, SltsStart start, void* argument, sltstid* id, sltsthnd* handle) {
  return sltstspawn(context, start, argument, id, handle, 0, 0);
}

// A null id is looked up as kNoThread. The error number is not passed on: each failure comes back
// as SLTS_FAILED.
int sltstjn(sltsctx*, const sltstid* id) { return zero_or_failed(join_thread(thread_of(id))); }

void sltsttr(sltsctx*) { pthread_exit(nullptr); }

int sltstyield(sltsctx*) {
  sched_yield();
  return 0;
}

int sltstcl() { return 0; }

int sltstgetp(sltsctx*, const sltstid* id, ub4* priority_class) {
  if (id == nullptr || priority_class == nullptr) return SLTS_NULL_ARGUMENT;
  int priority;
  // Here the error number does reach the caller, negated, so an unknown thread gives -ESRCH.
  if (const int failure = get_thread_priority(thread_of(id), priority)) return -failure;
  // A priority of 70 reaches the bounds 0, 16 and 48 but not 80, so the last name written is
  // SLTS_PRIORITY_NORMAL. The first bound is 0, so a priority in range always finds a class.
  for (const PriorityClass& candidate : kPriorityClasses) {
    if (priority >= candidate.least) *priority_class = candidate.name;
  }
  return 0;
}

int sltstsetp(sltsctx*, const sltstid* id, ub4 priority_class) {
  if (id == nullptr) return SLTS_NULL_ARGUMENT;
  for (const PriorityClass& candidate : kPriorityClasses) {
    if (candidate.name == priority_class) {
      return -set_thread_priority(thread_of(id), candidate.chosen);
    }
  }
  // A class that is not in the table leaves the thread's priority as it was.
  return SLTS_FAILED;
}

int sltstgetsp(sltsctx* context, const sltstid* id, SltsSchedule* schedule) {
  if (schedule == nullptr) return SLTS_NULL_ARGUMENT;
  const int result = sltstgetp(context, id, &schedule->priority_class);
  if (result == 0) schedule->policy = SLTS_POLICY_DEFAULT;
  return result;
}

int sltstsetsp(sltsctx* context, const sltstid* id, const SltsSchedule* schedule) {
  if (schedule == nullptr) return SLTS_NULL_ARGUMENT;
  // Only the class is taken from the schedule; its policy is not looked at.
  return sltstsetp(context, id, schedule->priority_class);
}

int ssltssigmask(sltsctx*, int how, const sigset_t* signals, sigset_t* previous) {
  return zero_or_failed(pthread_sigmask(how, signals, previous));
}

int ssltstraise(sltsctx*, const sltstid* id, ub4 signal) {
  return zero_or_failed(signal_thread(thread_of(id), static_cast<int>(signal)));
}
