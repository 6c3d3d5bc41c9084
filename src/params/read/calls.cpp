/*
 * Keeps the chain of calls on a context. Beginning one first ends those that a jump has left, then
 * links a zeroed record that saves the loading state and the nested file count. Ending goes
 * innermost first, so that each record puts back what it found.
 */
#include "params/read/calls.h"

#include "params/read/read.h"

namespace tessel::params {
namespace {

void end_innermost_call(lrmctx& context) {
  lrmcall& call = *context.calls;
  context.calls = call.outer;
  context.loading = call.was_loading;
  context.nested_files = call.nested_files;
  lrmread& read = call.read;
  if (read.parse != nullptr) lrmpzpz(read.parse);
  if (read.file != nullptr) close_file(read.file);
  if (read.heap != nullptr) lmmhpfree(read.memory, read.heap, 0);
  // Comes last, since read lies inside the record.
  deallocate(context, &call);
}

}  // namespace

lrmcall* begin_call(lrmctx& context) {
  while (context.calls != nullptr && platform::has_been_left(context.calls->mark)) {
    end_innermost_call(context);
  }
  if (context.calls == nullptr) context.named_files = 0;
  auto* call = allocate_zeroed<lrmcall>(context);
  if (call == nullptr) return nullptr;
  call->outer = std::exchange(context.calls, call);
  call->was_loading = context.loading;
  call->nested_files = context.nested_files;
  return call;
}

void end_calls_inside(lrmctx& context, const lrmcall* outer) {
  while (context.calls != outer) end_innermost_call(context);
}

}  // namespace tessel::params
