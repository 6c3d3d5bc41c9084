// An error context's life and language, and the error manager as a service of the runtime.
#include "runtime/error/manager.h"
#include "runtime/package/manager.h"

namespace tessel::runtime {
namespace {

constexpr const char* kFormatterPackage = "lsf";

// The runtime's first context, with the slot that leads to it.
struct ErrorService {
  // Has to stay the first member: process.errors points at this slot, and stop_service() casts
  // that pointer back to the whole service.
  lemslot slot;
  lemctx context;
};

// Takes over the language that the runtime was started with. Each context works in a global area
// of its own, because every call writes its status there.
bool adopt_language(lemstate& state, const lxglo* global_area) {
  // The area comes from the caller, or from the shared data if the handle has a language of its
  // own. With neither, area and language may stay null, which counts as success: find_language()
  // fills them in on first use.
  const lpmctx& handle = *state.handle;
  state.language = handle.language;
  if (global_area != nullptr) {
    state.data.bind_like(*global_area);
  } else if (handle.own_language != 0 && !state.data.take_shared()) {
    return false;
  }
  if (state.language != nullptr || handle.own_language == 0) return true;
  state.language = &state.own_language;
  return build_language(nullptr, state.own_language, state.data.area());
}

bool find_language(lemstate& state) {
  lwemenv& environment = *state.environment;
  if (state.data.area() == nullptr) {
    if (lwemilx(&environment) != 0) return false;
    state.data.bind_like(*environment.data.area());
  }
  if (state.language != nullptr) return true;
  if (!build_language(environment.locale.c_str(), state.own_language, state.data.area())) {
    return false;
  }
  // Set after the language is built, so a failed attempt leaves the pointer null and the next call
  // tries again.
  state.language = &state.own_language;
  return true;
}

sword stop_service(lpmctx& process) {
  auto* service = reinterpret_cast<ErrorService*>(process.errors);
  // The facility goes first because lemfaf() is given the context, which lemfre() then clears. The
  // service holds that context, so it is destroyed after both.
  lemfaf(&service->context, std::exchange(service->context.shared->facility, nullptr));
  lemfre(&service->context);
  destroy(service);
  process.errors = nullptr;
  return 0;
}

sword start_service(lpmctx& process) {
  Owned<ErrorService> service = make_owned<ErrorService>();
  if (!service) return -1;
  // Until release() below, a failure is cleaned up by the Owned service. From then on
  // process.errors holds it, and a failure has to go through stop_service().
  lemctx* context = &service->context;
  if (!lempint(context, &process, nullptr, nullptr, nullptr, process.error_environment, nullptr)) {
    return -1;
  }
  service->slot.context = context;
  process.errors = &service.release()->slot;
  // lempint() copied handle->errors into this field before the slot was in place, so it is set
  // again now.
  context->service = process.errors;
  context->shared->facility =
      lemfaa(context, nullptr, LEM_CORE_PRODUCT, "LEM", LEM_ERROR_INTERNAL, LEM_ERROR_FATAL);
  if (context->shared->facility != nullptr) return 0;
  stop_service(process);
  return -1;
}

}  // namespace

bool ManagerOperation::ensure_language(const char* caller) const {
  if (find_language(state())) return true;
  lemprc(&context_, context_.shared->facility, LEM_ERROR_INTERNAL, 1, nullptr, marked_,  //
         LSFTXTP, "Error encountered in lempilx()",                                      //
         LSFTXTP, "Null metacontext returned from lxlinit()",                            //
         LSFTXTP, "", LSFTXTP, "", LSFTXTP, "", LSFEND);
  // With a caller named, a second error tells which entry point needed the language.
  if (caller != nullptr) report(LEM_ERROR_CALL_FAILED, caller, "lempilx");
  return false;
}

bool ManagerOperation::ensure_formatter() const {
  if (state().formatter != nullptr) return true;
  lemshared& shared = *context_.shared;
  // The package is kept in the shared record, so contexts that share it load it once. The
  // formatter made from it belongs to a single context and uses that context's language and area,
  // so ensure_language() must have succeeded first.
  if (shared.formatter_package == nullptr) {
    const ErrorWatch watch(state().environment);
    shared.formatter_package = load_or_leave(shared.process, kFormatterPackage);
    watch.adopt(marked_);
  }
  if (shared.formatter_package == nullptr) {
    report(LEM_ERROR_CALL_FAILED, "lempllp", "lpmloadpkg");
    return false;
  }
  state().formatter = lsfiniu(shared.formatter_package, state().language, state().data.area(), 0);
  if (state().formatter == nullptr) report(LEM_ERROR_UNAVAILABLE, "LSF context", "lempllp");
  return state().formatter != nullptr;
}

}  // namespace tessel::runtime

using namespace tessel;
using namespace tessel::runtime;

size_t lemctxsz() { return sizeof(lemctx); }

lemctx* lempint(lemctx* context, lpmctx* handle, lemhooks* hooks, void* user, const char* locale,
                lwemenv* environment, lxglo* global_area) {
  if (context == nullptr || handle == nullptr) return nullptr;
  *context = {};
  if (global_area == nullptr) global_area = handle->global_area;
  Owned<lemstate> state = make_owned<lemstate>(handle, user, environment, environment == nullptr);
  if (!state || !adopt_language(*state, global_area)) return nullptr;
  // With no error service on the handle, the context makes and owns the shared record. Otherwise
  // it borrows the record of the service's context, which must therefore outlive it.
  if (handle->errors == nullptr) {
    state->own_shared = make_owned<lemshared>(handle);
    if (!state->own_shared) return nullptr;
  }
  // Making the environment is the last step that can fail. lemfre() ends an owned environment by
  // an explicit call, so a later failure would need one here too.
  if (state->owns_environment) {
    state->environment = lwemist(locale, global_area, handle->own_language);
    if (state->environment == nullptr) return nullptr;
  }
  state->frames.context = context;
  context->frames = &state->frames;
  context->hooks = hooks != nullptr ? hooks : &state->own_hooks;
  context->shared = state->own_shared ? state->own_shared.get() : handle->errors->context->shared;
  context->service = handle->errors;
  // The context was zeroed at the start and is filled in after the last failure point, so a failed
  // call leaves it all zero instead of half built.
  context->state = state.release();
  return context;
}

// This start and leminit() pass no environment, so their contexts create one and end it in
// lemfre(). start_service() instead hands over the one of the process, if there is one.
lemctx* lemini(lemctx* context, lpmctx* handle, lemhooks* hooks, void* user, const char* locale) {
  return lempint(context, handle, hooks, user, locale, nullptr, nullptr);
}

lemctx* leminit(lemctx* context, lpmctx* handle, lemhooks* hooks, void* user, const char* locale,
                void*, lxglo* global_area) {
  return lempint(context, handle, hooks, user, locale, nullptr, global_area);
}

void lemfre(lemctx* context) {
  if (!is_started(context)) return;
  lemstate* state = context->state;
  lemshared& shared = *context->shared;
  // The formatter was made from the package that may be deleted below, so it has to be ended
  // before that.
  if (state->formatter != nullptr) {
    lemces(context);
    lsfcln(state->formatter);
  }
  {
    // The files are found by their state, so they are closed while it still exists. The block ends
    // the lock early because destroying the state may also destroy the shared record with this
    // mutex.
    const OwnerLock lock(shared.mutex);
    shared.message_files.close_those_of(*state);
  }
  // Contexts that borrow the shared record leave the package loaded for the others; its owner
  // unloads it, before destroy(state) takes the record away.
  if (state->own_shared && shared.formatter_package != nullptr) {
    lpmdelete(shared.process, kFormatterPackage);
  }
  if (state->owns_environment) lwemdst(state->environment);
  destroy(state);
  *context = {};
}

sword lemrist(lpmctx* process, void*, ub4 mode) {
  if (process == nullptr) return -1;
  if (mode == LPM_SERVICE_START) return start_service(*process);
  return mode == LPM_SERVICE_STOP && process->errors != nullptr ? stop_service(*process) : -1;
}

sword lemcis(lpmctx* process, lemctx** context, lpmctx* handle) {
  if (process == nullptr || context == nullptr || handle == nullptr) return -1;
  // The new slot leads to the existing context of the process, so the error service must be
  // running. A later lempint() on the handle finds the slot and borrows that context's shared
  // record. lemcit() deletes the slot and leaves the context alone.
  lemslot* slot = create<lemslot>(process->errors->context);
  if (slot == nullptr) return -1;
  handle->errors = slot;
  *context = slot->context;
  return 0;
}

sword lemcit(lpmctx* process, lemctx* context, lpmctx* handle) {
  if (process == nullptr || context == nullptr || handle == nullptr) return -1;
  destroy(std::exchange(handle->errors, nullptr));
  return 0;
}

void lemsli(lemctx* context, const lxhnd* language) {
  if (!is_started(context)) return;
  const ManagerOperation operation(*context);
  if (!operation.ensure_language("lemsli")) return;
  // state.language may point at the language of the handle instead of the state's own, and then
  // the change below reaches the handle too. ensure_language() has made sure that it is not null.
  lemstate& state = operation.state();
  if (language != nullptr) {
    *state.language = *language;
  } else if (!build_language(nullptr, *state.language, state.data.area())) {
    return;
  }
  // The environment keeps its own language code and the formatter was given the language earlier,
  // so both have to be told of the change.
  lwemcln(state.environment, language_code(*state.language, state.data.area()).data());
  lsfsli(state.formatter, state.language);
}

void lemsmc(lemctx* context, size_t size, boolean prime) {
  if (!is_started(context)) return;
  const OwnerLock lock(context->state->mutex);
  context->state->message_cache_size = size;
  context->state->prime_message_cache = prime != 0;
}

sword lempilx(lemctx* context, ub4* marked) {
  return is_started(context) && ManagerOperation(*context, marked).ensure_language() ? 0 : -1;
}

sword lempsll(lemctx* context, lwsfdbinding* binding, ub4* marked) {
  if (binding == nullptr || lempilx(context, marked) != 0) return -1;
  // The binding points into the context and its environment without owning anything, so it must
  // not be used after lemfre().
  const lemstate& state = *context->state;
  *binding = {state.environment->threads, state.language, state.data.area()};
  return 0;
}

void lempllp(lemctx* context, ub4* marked) {
  if (!is_started(context)) return;
  const ManagerOperation operation(*context, marked);
  if (operation.ensure_language("lempllp")) operation.ensure_formatter();
}
