// Hears of it when a callback leaves by longjmp(), or ends its thread.
//
//   busy = true;
//   const int result = watch_for_jumps([&] { return callback(); }, [&] { busy = false; });
//   busy = false;
//
// The C library keeps a list of such watches for each thread, and its longjmp() runs those that it
// passes before it cuts the stack. Nothing else takes a watch off that list: the callback must not
// throw, or switch stacks.
#pragma once

#include "platform/system/c_library.h"

namespace tessel::platform {

// Returns what `work` does. The record must lie on the real stack, where a jump's target is
// compared with it, and not in the frames that the address sanitizer keeps elsewhere.
template <typename Work, typename OnJump>
[[gnu::no_sanitize_address, gnu::noinline]] auto watch_for_jumps(Work work, OnJump on_jump) {
  _pthread_cleanup_buffer record;
  const auto call = [](void* function) { (*static_cast<OnJump*>(function))(); };
  _pthread_cleanup_push(&record, call, &on_jump);
  const auto result = work();
  _pthread_cleanup_pop(&record, /*execute=*/0);
  return result;
}

}  // namespace tessel::platform
