// The calls of readers that are under way on a handle, the innermost first. A callback may leave
// any number of them by a jump, unseen. So all that a call holds is in a record on the heap, which
// the next call ends once it finds the call gone, and at the latest the end of the handle.
#pragma once

#include "params/context.h"
#include "platform/system/call_chain.h"

struct lrmcall {
  static constexpr size_t kFileNameSize = 1024;

  lrmcall* outer;
  tessel::platform::CallMark mark;
  boolean was_loading;  // the context's, to be put back
  ub4 nested_files;
  lrmread read;  // with its heap, its file and its parse; zeros if there is none
  char translated_name[kFileNameSize];
};

namespace tessel::params {

// Null when memory runs out.
lrmcall* begin_call(lrmctx& context);

// Ends the calls that began after `outer`; for null, all.
void end_calls_inside(lrmctx& context, const lrmcall* outer);

// Returns work(the call's record).
template <typename Work>
sword run_call(lrmctx& context, Work work) {
  lrmcall* call = begin_call(context);
  if (call == nullptr) return report(context, LRM_ERROR_OUT_OF_MEMORY);
  const sword status = platform::run_marked(call->mark, [&] { return work(*call); });
  end_calls_inside(context, call->outer);
  return status;
}

// The same for work that completes the parameters, or will: what it or a callback reads meanwhile
// leaves that to it.
template <typename Work>
sword run_completing(lrmctx& context, Work work) {
  return run_call(context, [&](lrmcall&) -> sword {
    context.loading = 1;
    return work();
  });
}

}  // namespace tessel::params
