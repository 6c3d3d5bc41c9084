// Recording through an error context, and the operations that it passes on to its environment.
#include "runtime/error/manager.h"

#include "locale/loader/shortage.h"

namespace tessel::runtime {
namespace {

// Null, which every operation refuses, for a position that is not positive.
lwemenv* environment_for(const lemctx* context, int32_t position) {
  // lwemgne gives a negative position a meaning of its own, a lookup that skips the barrier check.
  // A null environment keeps that lookup out of reach of a context's callers.
  return position > 0 ? environment_of(context) : nullptr;
}

}  // namespace

void report_manager_error(lemctx& context, ub4* marked, uint32_t number, const char* first,
                          const char* second, lemfacility* facility) {
  lemprc(&context, facility != nullptr ? facility : context.shared->facility, number, 0, nullptr,
         marked, LSFTXTP, first, LSFTXTP, second, LSFEND);
}

Recorded record_in_context(lemctx& context, const ErrorReport& report, va_list arguments) {
  lwsfdbinding binding;
  // The depth is noted before lempsll runs, so that a drop takes away what that call recorded and
  // nothing older.
  const ErrorWatch watch(context.state->environment);
  const locale::ShortageWatch shortage;
  if (lempsll(&context, &binding, nullptr) != 0) {
    if (shortage.status() != LX_STATUS_LOAD_FAILED) return Recorded::kUnusableArguments;
    // That may be the very error to record. Its texts are taken as bytes.
    watch.drop();
    // A null binding needs no global area, hence no locks on this path. It also flags the record,
    // so that ASCII texts can be converted when the record is written out.
    return record_error(context.state->environment, report, nullptr, arguments);
  }
  // The locks are for the language and the global area of the binding.
  const OwnerLock shared_lock(context.shared->mutex);
  // ManagerOperation takes the two mutexes in this same order, shared first; the reverse order
  // here could deadlock two threads.
  const OwnerLock own_lock(context.state->mutex);
  return record_error(context.state->environment, report, &binding, arguments);
}

}  // namespace tessel::runtime

using namespace tessel::runtime;

lemfacility* lemfaa(lemctx* context, void* owner, const char* product, const char* name,
                    ub4 internal_number, ub4 fatal_number) {
  return lwemfaa(environment_of(context), owner, product, name, internal_number, fatal_number);
}

sb8 lemfaf(lemctx* context, lemfacility* facility) {
  return context == nullptr || facility == nullptr ? 1 : lwemfaf(environment_of(context), facility);
}

void lemprc(lemctx* context, lemfacility* facility, ub4 number, ub4 internal_code,
            const SlosPayload* payload, ub4* marked, ...) {
  // A handle that is not active records nothing here. lemrev and lemriv have no such test, so a
  // caller's errors are recorded regardless.
  if (!is_started(context) || context->state->handle->active == 0) return;
  va_list arguments;
  va_start(arguments, marked);
  record_failure(environment_of(context), {facility, number, internal_code, payload}, marked,
                 arguments);
  va_end(arguments);
}

// Passes 0 as the internal code, so a facility's internal number is refused: with internal_number
// 99, number 99 records nothing here and has to go through lemriv.
void lemrev(lemctx* context, lemfacility* facility, ub4 number, ub4 severity, va_list arguments) {
  if (!is_started(context) || facility == nullptr) return;
  record_in_context(*context, {facility, number, 0, nullptr, severity}, arguments);
}

void lemrec(lemctx* context, lemfacility* facility, ub4 number, ub4 severity, ...) {
  va_list arguments;
  va_start(arguments, severity);
  lemrev(context, facility, number, severity, arguments);
  va_end(arguments);
}

void lemriv(lemctx* context, lemfacility* facility, ub4 code, ub4 severity, va_list arguments) {
  if (!is_started(context) || facility == nullptr) return;
  // The facility's internal number becomes the record's number, and `code` its first argument.
  // With internal_number 99 and code 17 the record has number 99 and argument 17; code 0 records
  // nothing.
  const ErrorReport report{facility, facility->internal_number, code, nullptr, severity};
  record_in_context(*context, report, arguments);
}

void lemric(lemctx* context, lemfacility* facility, ub4 code, ub4 severity, ...) {
  va_list arguments;
  va_start(arguments, severity);
  lemriv(context, facility, code, severity, arguments);
  va_end(arguments);
}

void lemprsc(lemctx* context, lemfacility* facility, const SlosPayload* payload) {
  // Number 0 is accepted because of the payload, whose code becomes the record's number. With a
  // null payload nothing is recorded.
  lwemade(environment_of(context), facility, 0, payload, 0, LEM_SEVERITY_ERROR, nullptr);
}

// Returns the position, counted from 1, of the first match at or after `from`, or -1. The walk
// does not stop at a barrier, so it can find a record that lemgec refuses. For records numbered 5,
// 7, 5 of one facility, number 5 from position 2 gives 3.
sb4 lemchk(lemctx* context, const char* product, const char* facility, ub4 number, sb4 from) {
  if (!is_started(context)) return -1;
  if (product == nullptr || facility == nullptr || number == 0) {
    const char* argument = product == nullptr ? "prod" : facility == nullptr ? "fac" : "ec";
    ub4 marked = 0;
    report_manager_error(*context, &marked, LEM_ERROR_BAD_ARGUMENT, argument, "lemchk");
    return -1;
  }
  int32_t found = -1;
  with_own_records(environment_of(context), [&](const auto& records) {
    int32_t position = 0;
    for (const lwemrecord& record : records) {
      ++position;
      if (position < from || record.number != number) continue;
      if (!record.names.are(product, facility)) continue;
      found = position;
      break;
    }
  });
  // With `from` at zero or below, the walk compares from position 1 on, but its result is
  // discarded.
  return from > 0 ? found : -1;
}

ub4 lemged(lemctx* context) { return lwemged(environment_of(context)); }

// A position of zero or below meets a null environment, so the answer is that for a missing
// record, here LEM_NO_NUMBER.
ub4 lemgec(lemctx* context, sb4 position) {
  return lwemgec(environment_for(context, position), position);
}

ub4 lemget(lemctx* context, sb4 position) {
  return lwemget(environment_for(context, position), position);
}

ub4 lemgsv(lemctx* context, sb4 position) {
  return lwemgsv(environment_for(context, position), position);
}

SlosPayload* lemgse(lemctx* context, sb4 position) {
  return lwemgse(environment_for(context, position), position);
}

lwsfdlist* lemgep(lemctx* context, sb4 position) {
  return lwemgep(environment_for(context, position), position);
}

ub4 lemgia(lemctx* context, sb4 position) {
  return lwemgia(environment_for(context, position), position);
}

ub4 lemgnp(lemctx* context, sb4 position, ub4 number, void** value) {
  return lwemgnp(environment_for(context, position), position, number, value);
}

sb4 lemgef(lemctx* context, sb4 position, char* buffer, sb4 size) {
  // A negative result becomes 0, so that a caller can use the result as a length without testing
  // it.
  return std::max(lwemgef(environment_for(context, position), position, buffer, size), 0);
}

sb4 lemgpd(lemctx* context, sb4 position, char* buffer, sb4 size) {
  return std::max(lwemgpd(environment_for(context, position), position, buffer, size), 0);
}

void lemdec(lemctx* context, sb4 position) { lwemdec(environment_of(context), position); }
void lemces(lemctx* context) { lwemces(environment_of(context)); }
void lemmrk(lemctx* context) { lwemmrk(environment_of(context)); }
void lemcmk(lemctx* context) { lwemcmk(environment_of(context)); }
void lemdtm(lemctx* context) { lwemdtm(environment_of(context)); }
void lempbas(lemctx* context) { lwembas(environment_of(context)); }
void lempbar(lemctx* context) { lwembar(environment_of(context)); }
void lempres2(lemctx* context) { lwemres(environment_of(context)); }

void lempres(lemctx* context) {
  lempbar(context);
  lempres2(context);
}

// lemrec and lemric share this call type, yet the third argument is an error number for one and an
// internal code for the other.
lemcontextcall lempfrec() { return lemrec; }
lemcontextcall lempfric() { return lemric; }
lemcontextcall lempfsec() { return lemsec; }
lemcontextcall lempfsic() { return lemsic; }
lemcontextcall lempfasi() { return lemasi; }
lemframescall lempftas() { return lemtas; }
lemframescall lempftec() { return lemtec; }
lemframescall lempftic() { return lemtic; }

sword lemanic() {
  return slemdsp(nullptr, "lemanic: Function lemanic has not yet been implemented.\n");
}
