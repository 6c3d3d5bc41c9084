// The guarded list, and the stack of program calls that is kept in one.
#include "runtime/link_list.h"
#include "runtime/package/manager.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

sword bad_argument(lpmctx* handle, ub1* marked, const char* text) {
  return Step{handle, marked}.fail(LPM_ERROR_BAD_ARGUMENT, text);
}

sword start_list(const Step& step, lpmlist& list, const char* mutex_failure) {
  link_list::clear(list);
  return sltsmxi(nullptr, &list.mutex) == 0 ? 0 : step.fail(LPM_ERROR_THREAD_OBJECT, mutex_failure);
}

// The calling thread's newest call, or null.
lpmcallrecord* find_call(lpmlist& stack, bool remove) {
  const platform::LockGuard lock(stack.mutex);
  for (lpmlink* link = stack.tail.previous; link != &stack.head; link = link->previous) {
    auto* call = reinterpret_cast<lpmcallrecord*>(link);
    if (sltstcu(&call->thread) == 0) continue;
    if (remove) link_list::remove(stack, *link);
    return call;
  }
  return nullptr;
}

}  // namespace

sword lpmllil(lpmctx* handle, lpmlist* list, ub1* marked) {
  if (list == nullptr) return bad_argument(handle, marked, "lpmllil().");
  return start_list({handle, marked}, *list, "lpmllil(): failure to initialize mutex");
}

sword lpmllae(lpmctx* handle, lpmlist* list, lpmlink* element, ub1* marked) {
  if (list == nullptr || element == nullptr) return bad_argument(handle, marked, "lpmllae().");
  link_list::insert_before(list->tail, *element);
  return 0;
}

sword lpmllre(lpmctx* handle, lpmlist* list, lpmlink* element, ub1* marked) {
  if (list == nullptr || element == nullptr) return bad_argument(handle, marked, "lpmllre().");
  if (link_list::remove(*list, *element)) return 0;
  return Step{handle, marked}.fail_internal(160, "List element not found.");
}

sword lpmllne(lpmctx* handle, lpmlist* list, lpmlink* element, lpmlink** next, ub1* marked) {
  if (list == nullptr || next == nullptr) return bad_argument(handle, marked, "lpmllne().");
  *next = link_list::next(*list, element);
  return 0;
}

sword lpmllmem(lpmctx* handle, lpmlist* list, lpmlink* element, ub1* marked) {
  if (list == nullptr || element == nullptr) return bad_argument(handle, marked, "lpmllmem().");
  return link_list::contains(*list, *element) ? LPM_FOUND : LPM_NOT_FOUND;
}

sword lpmcsin(lpmctx* handle, lpmlist* stack, ub1* marked) {
  if (stack == nullptr) return bad_argument(handle, marked, "lpmcsin().");
  return start_list({handle, marked}, *stack, "lpmcsin(): failure to initialize mutex");
}

sword lpmcste(lpmctx* handle, lpmlist* stack, ub1* marked) {
  if (stack == nullptr) return bad_argument(handle, marked, "lpmcste().");
  if (stack->head.next != &stack->tail) {
    return bad_argument(handle, marked, "lpmcste().the stack is not empty");
  }
  if (sltsmxd(nullptr, &stack->mutex) == 0) return 0;
  return Step{handle, marked}.fail(LPM_ERROR_THREAD_OBJECT,
                                   "lpmcste(): failure to terminate mutex");
}

sword lpmcspu(lpmctx* handle, lpmlist* stack, lpmcallrecord* call, ub1* marked) {
  if (stack == nullptr || call == nullptr) return bad_argument(handle, marked, "lpmcspu().");
  sltstgi(nullptr, &call->thread);
  const platform::LockGuard lock(stack->mutex);
  link_list::insert_before(stack->tail, call->link);
  return 0;
}

sword lpmcspo(lpmctx* handle, lpmlist* stack, lpmcallrecord** call, ub1 remove, ub1* marked) {
  if (stack == nullptr || call == nullptr) return bad_argument(handle, marked, "lpmcspo().");
  *call = find_call(*stack, remove == 1);
  return *call != nullptr ? 0 : Step{handle, marked}.fail_internal(170, "Stack element not found.");
}

sword lpmcsmem(lpmctx* handle, lpmlist* stack, lpmcallrecord** call, ub1* marked) {
  if (stack == nullptr || call == nullptr) return bad_argument(handle, marked, "lpmcsmem().");
  *call = find_call(*stack, /*remove=*/false);
  return *call != nullptr ? LPM_FOUND : LPM_NOT_FOUND;
}
