// Whether a call is still under way, or has been left by a long jump.
//
// A new call cannot tell this from its own depth: after a jump it may lie deeper than the one that
// was left, just as a callback's call does. Only the chain of callers knows.
#pragma once

#include <pthread.h>
#include <unwind.h>

#include <cstdint>

namespace tessel::platform {

// One call of a function: its thread, where it returns to, and its caller's stack pointer.
struct CallMark {
  pthread_t thread;
  uintptr_t return_address;
  uintptr_t stack;
};

// Notes this call in `mark`, and runs `work` inside it. The caller must have more to do afterwards:
// a tail call would bear the mark of the caller's own call.
template <typename Work>
[[gnu::noinline]] auto run_marked(CallMark& mark, Work work) {
  mark = {pthread_self(), reinterpret_cast<uintptr_t>(__builtin_return_address(0)),
          reinterpret_cast<uintptr_t>(__builtin_dwarf_cfa())};
  return work();
}

// Whether the marked call is not among the callers of this one. A chain that ends before the call's
// place, as at code without unwind tables, leaves only the thread to go by.
inline bool has_been_left(const CallMark& mark) {
  struct Search {
    CallMark mark;
    bool is_left;
  } search = {mark, pthread_equal(mark.thread, pthread_self()) == 0};
  const auto visit = [](_Unwind_Context* frame, void* argument) {
    auto& [sought, is_left] = *static_cast<Search*>(argument);
    const uintptr_t stack = _Unwind_GetCFA(frame);
    if (stack < sought.stack) return _URC_NO_REASON;
    is_left = stack != sought.stack || _Unwind_GetIP(frame) != sought.return_address;
    return _URC_END_OF_STACK;
  };
  _Unwind_Backtrace(visit, &search);
  return search.is_left;
}

}  // namespace tessel::platform
