// Whether a call is still under way, or has been left by a long jump.
#pragma once

#include <unwind.h>

#include <cstdint>

namespace tessel::platform {

// One call of a function: where it returns to, and its caller's stack pointer.
struct CallMark {
  uintptr_t return_address;
  uintptr_t stack;
};

// Notes this call in `mark`, and runs `work` inside it. The caller must have more to do afterwards:
// a tail call would bear the mark of the caller's own call.
template <typename Work>
[[gnu::noinline]] auto run_marked(CallMark& mark, Work work) {
  mark = {reinterpret_cast<uintptr_t>(__builtin_return_address(0)),
          reinterpret_cast<uintptr_t>(__builtin_dwarf_cfa())};
  return work();
}

// Whether this thread's chain of calls passes the place of the marked one, and it is not there. A
// chain that cannot be followed so far, through code without unwind tables, gives false.
inline bool has_been_left(const CallMark& mark) {
  struct Search {
    CallMark mark;
    bool is_left;
  } search = {mark, false};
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
