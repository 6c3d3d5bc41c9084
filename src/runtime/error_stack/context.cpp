// A stand-alone stack's life, facilities and language.
#include "runtime/error_stack/stack.h"

using namespace tessel;
using namespace tessel::runtime;

namespace {

// The context is cleared before anything can fail, so a failed start leaves it empty, and the
// unfinished state is freed by its owner on each early return.
lekctx* start(lekctx* context, void* owner, const char* locale, bool shared) {
  if (context == nullptr) return nullptr;
  *context = {};
  Owned<lekstate> state = make_owned<lekstate>(owner, shared);
  if (!state || !state->locale.assign(locale)) return nullptr;
  if (shared && lxzinit() != 0) return nullptr;  // its threads share the language data
  // The frames are a part of the state and not a separate object, so this pointer is good only as
  // long as the state. Ownership passes to the context once nothing more can fail.
  context->frames = &state->frames;
  context->state = state.release();
  return context;
}

}  // namespace

lekctx* lektini(lekctx* context, void*, void* owner, const char* locale) {
  return start(context, owner, locale, /*shared=*/true);
}

lekctx* leksini(lekctx* context, void*, void* owner, const char* locale) {
  return start(context, owner, locale, /*shared=*/false);
}

// Clearing the context after the state is destroyed keeps both of its pointers from outliving what
// they pointed to.
void lektterm(lekctx* context) {
  if (context == nullptr) return;
  destroy(context->state);
  *context = {};
}

// Makes a facility with its own copies of all four texts. If one copy fails, the half-made
// facility is freed and the default stays unchanged.
lekfacility* lektfaa(lekctx* context, void* owner, const char* product, const char* name,
                     const char* internal_code, const char* fatal_code) {
  lekstate* state = state_of(context);
  if (state == nullptr || product == nullptr || name == nullptr) return nullptr;
  if (internal_code == nullptr || fatal_code == nullptr) return nullptr;
  Owned<lekfacility> facility = make_owned<lekfacility>(owner);
  if (!facility || !facility->names.assign(product, name) ||
      !facility->internal_code.assign(internal_code) || !facility->fatal_code.assign(fatal_code)) {
    return nullptr;
  }
  // The lock is taken only after the allocations and copies. The newest facility becomes the
  // default, under which lektilx() reports.
  const OwnerLock lock = state->lock();
  state->frames.default_facility = facility.get();
  return facility.release();
}

void lektfaf(lekctx* context, lekfacility* facility) {
  lekstate* state = state_of(context);
  if (state == nullptr) return;
  const OwnerLock lock = state->lock();
  // Only a default that is this very facility is cleared; an earlier one is not put back. Until
  // another facility is added, lektilx() has none to report under.
  if (state->frames.default_facility == facility) state->frames.default_facility = nullptr;
  destroy(facility);
}

// Builds the language at the first call that needs it. A failure is not remembered, so the next
// call tries again. lektsli() calls this with the lock held, so the mutex must let its own thread
// in twice.
sword lektilx(lekctx* context, ub4* marked) {
  lekstate* state = state_of(context);
  if (state == nullptr) return -1;
  const OwnerLock lock = state->lock();
  if (!state->has_language && (state->data.area() != nullptr || state->data.take_shared())) {
    state->has_language =
        build_language(state->locale.c_str(), state->language, state->data.area());
  }
  if (state->has_language) return 0;
  // Without a default facility nothing is recorded, and the caller learns of the failure only from
  // the -1.
  if (lekfacility* facility = state->frames.default_facility) {
    lekprc(context, facility, facility->internal_code.c_str(), "1", nullptr, marked,  //
           LEK_TEXT, "Error encountered in lekilx()",                                 //
           LEK_TEXT, "Null metacontext returned from lxlinit()",                      //
           LEK_TEXT, "", LEK_TEXT, "", LEK_TEXT, "", LEK_END);
  }
  return -1;
}

void lektsli(lekctx* context, const lxhnd* language) {
  lekstate* state = state_of(context);
  if (state == nullptr) return;
  const OwnerLock lock = state->lock();
  ub4 marked = 0;
  // The language must be built before it can be replaced; otherwise a later lektilx() would build
  // it anew over the one that is set here.
  if (lektilx(context, &marked) != 0) {
    report_stack_error(context, &marked, kNoLanguageCode, "leksli", "lekpilx");
  } else if (language != nullptr) {
    state->language = *language;
  } else {
    // A null language asks for the one that a null locale gives, not the one of the locale that
    // the stack was started with.
    build_language(nullptr, state->language, state->data.area());
  }
}

TESSEL_SINGLE_THREAD_TWIN(leksterm, lektterm);
TESSEL_SINGLE_THREAD_TWIN(leksfaa, lektfaa);
TESSEL_SINGLE_THREAD_TWIN(leksfaf, lektfaf);
TESSEL_SINGLE_THREAD_TWIN(leksilx, lektilx);
TESSEL_SINGLE_THREAD_TWIN(lekssli, lektsli);
