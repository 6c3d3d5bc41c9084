// Argument lists on a formatter context: in its language, with its error reports.
#include "base/owned_memory.h"
#include "runtime/format/context.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

lwsfdlist* wide_list(const lsfdlist* holder) { return holder == nullptr ? nullptr : holder->list; }

// Calls operation(binding, status) and records the status that it leaves.
template <typename Operation>
auto call_wide(lsfctx& context, int32_t reported_argument, Operation operation) {
  // Held until lsfohwf() has recorded the status, so that the call and its report stay together.
  const OwnerLock lock = context.lock();
  const lwsfdbinding binding = context.binding();
  ub4 status = LWSFD_OK;
  const auto result = operation(&binding, &status);
  lsfohwf(&context, status, reported_argument);
  return result;
}

}  // namespace

lsfdlist* lsfdlv(lsfctx* context, va_list arguments) {
  if (context == nullptr) return nullptr;
  // Allocated before the list is made, so that running out of memory here leaves no list to undo.
  Owned<lsfdlist> holder = make_owned<lsfdlist>();
  if (!holder) {
    context->report(LSF_ERROR_OUT_OF_MEMORY, LSFTXTP, "lsfdlv() failed to allocate memory");
    return nullptr;
  }
  holder->list = call_wide(*context, 0, [&](const lwsfdbinding* binding, ub4* status) {
    return lwsfdlv(context->package, binding, status, arguments);
  });
  // Without a list the holder is freed on return, since only release() hands it to the caller.
  return holder->list == nullptr ? nullptr : holder.release();
}

lsfdlist* lsfdl(lsfctx* context, ...) {
  va_list arguments;
  va_start(arguments, context);
  lsfdlist* list = lsfdlv(context, arguments);
  va_end(arguments);
  return list;
}

sword lsfdrm(lsfctx* context, lsfdlist* list) {
  if (context == nullptr) return LSF_NO_LIST;
  // Frees the holder on return, even if lwsfdrm() fails, so the caller must not use it again. The
  // list inside is read first, while the holder still lives.
  const Owned<lsfdlist> holder(list);
  return call_wide(*context, 0, [&](const lwsfdbinding* binding, ub4* status) {
    return lwsfdrm(context->package, binding, wide_list(list), status);
  });
}

lsfdlist* lsfdiv(lsfctx* context, lsfdlist* list, sb4 position, va_list arguments) {
  if (context == nullptr) return nullptr;
  // The entries serve only as a sign of success; the caller gets back the handle that it gave.
  const lsfarg* entries =
      call_wide(*context, position, [&](const lwsfdbinding* binding, ub4* status) {
        return lwsfdiv(context->package, binding, wide_list(list), position, status, arguments);
      });
  return entries == nullptr ? nullptr : list;
}

lsfdlist* lsfdi(lsfctx* context, lsfdlist* list, sb4 position, ...) {
  va_list arguments;
  va_start(arguments, position);
  lsfdlist* result = lsfdiv(context, list, position, arguments);
  va_end(arguments);
  return result;
}

sb4 lsfdcnt(lsfctx* context, const lsfdlist* list) {
  // A null holder and a holder without a list both end as -1, with LWSFD_NULL_LIST recorded.
  if (wide_list(list) != nullptr) return static_cast<sb4>(lwsfdcnt(list->list, nullptr));
  lsfohwf(context, LWSFD_NULL_LIST, 0);
  return -1;
}

sb8 lsfdval(lsfctx* context, const lsfarg* entries, ub4 number) {
  ub4 status = LWSFD_OK;
  // The value is returned even when status holds a failure, so a caller learns of one from the
  // context's record.
  const sb8 value = lwsfdval(entries, number, &status);
  lsfohwf(context, status, static_cast<sb4>(number));
  return value;
}

void lsfdal(lsfctx*, lsfdlist* list) { lwsfdal(nullptr, wide_list(list), nullptr); }
void lsfdrl(lsfctx*, lsfdlist* list) { lwsfdrl(nullptr, wide_list(list), nullptr); }
