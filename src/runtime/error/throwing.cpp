// Error frames and throwing. A throw leaves by a long jump, so no function here holds a lock or an
// object with a destructor; va_end(), which a throw skips, does nothing on this platform.
#include "runtime/error/manager.h"

using namespace tessel::runtime;

namespace {

// The internal-error codes of LEM.
constexpr uint32_t kNoFrame = 4;
constexpr uint32_t kNothingToRethrow = 900;
constexpr uint32_t kUnknownAssertionKind = 17091;

// A null context becomes null frames, which the functions below take as "nothing to do", so the
// variants that take a context need no check of their own.
lemframes* frames_of(const lemctx* context) {
  return context == nullptr ? nullptr : context->frames;
}

// The frames are tested first because the context is read through them. Every function that
// records and then throws asks this before it records, so a call without a facility leaves no
// record behind.
bool can_throw(const lemframes* frames, const lemfacility* facility) {
  return frames != nullptr && is_started(frames->context) && facility != nullptr;
}

// Reports an argument that is not given, under LEM unless there is a facility.
bool require(bool given, lemctx* context, lemfacility* facility, const char* argument,
             const char* operation) {
  // The result is `given` itself, so a caller can return at once when it is false. The report is
  // made only if the context is started; otherwise the caller just gets false.
  if (given) return true;
  ub4 marked = 0;
  if (is_started(context)) {
    report_manager_error(*context, &marked, LEM_ERROR_BAD_ARGUMENT, argument, operation, facility);
  }
  return false;
}

// The list is linked through the callers' own frames and allocates nothing. With A on top and a
// count of 1, pushing B sets B's `outer` to A, the top to B and the count to 2. A pushed frame
// must stay alive until it is popped or thrown to.
void push_frame(lemframes* frames, lemframe* frame, const char* operation) {
  if (frames == nullptr || !require(frame != nullptr, frames->context, nullptr, "fr", operation))
    return;
  frame->outer = std::exchange(frames->top, frame);
  ++frames->count;
}

void pop_frame(lemframes* frames, lemframe* frame, const char* operation) {
  if (frames == nullptr || !require(frame != nullptr, frames->context, nullptr, "fr", operation))
    return;
  // Only the innermost frame can be popped. Any other one is left alone, so that the chain and the
  // count stay in step.
  if (frames->top != frame) return;
  frames->top = frame->outer;
  --frames->count;
}

// Records the message first and throws afterwards, so that the code that catches it finds the
// record in place. It can return to its caller: when it cannot throw, when the arguments are
// unusable, or when lemptpo() finds no frame.
void throw_message(lemframes* frames, lemfacility* facility, uint32_t number, uint32_t severity,
                   va_list arguments, const char* operation) {
  if (!can_throw(frames, facility)) return;
  const ErrorReport report{facility, number, 0, nullptr, severity};
  ub4 marked = 0;
  // Arguments that cannot be used stop the throw. A failed call is reported in the name of
  // `operation`, and control goes back to the caller without a jump.
  if (record_in_context(*frames->context, report, arguments) == Recorded::kUnusableArguments) {
    report_manager_error(*frames->context, &marked, LEM_ERROR_CALL_FAILED, operation, "lwsfdlv",
                         facility);
    return;
  }
  lemptpo(frames, facility, number, &marked);
}

// Works as throw_message() does, but for internal codes, and refuses a code or severity of 0. Each
// refusal is reported under the caller's facility and returns without a throw.
void throw_internal(lemframes* frames, lemfacility* facility, uint32_t code, uint32_t severity,
                    va_list arguments, const char* operation) {
  if (!can_throw(frames, facility)) return;
  if (!require(code != 0, frames->context, facility, "ec", operation)) return;
  if (!require(severity != 0, frames->context, facility, "sv", operation)) return;
  lemriv(frames->context, facility, code, severity, arguments);
  lemptpo(frames, facility, code, nullptr);
}

// Turns an assertion's kind into an action. The code is checked before the kind, so a code of 0 is
// reported even for the kinds that otherwise do nothing.
void fail_assertion(lemframes* frames, lemfacility* facility, uint32_t code, uint32_t kind,
                    va_list arguments, const char* operation) {
  if (!can_throw(frames, facility)) return;
  if (!require(code != 0, frames->context, facility, "ec", operation)) return;
  switch (kind) {
    // The fatal way goes to the outermost frame and does not take the arguments along; the next
    // one throws to the innermost frame and records them.
    case LEM_ASSERT_FATAL: return lemtfi(frames, facility, code);
    case LEM_ASSERT_THROW: return lemtiv(frames, facility, code, LEM_SEVERITY_INTERNAL, arguments);
    case LEM_ASSERT_RECORD:
      return lemriv(frames->context, facility, code, LEM_SEVERITY_ERROR, arguments);
    case LEM_ASSERT_IGNORE:
    case LEM_ASSERT_OFF: return;
    // An unknown kind is treated as fatal. It is recorded as 17091 under the context's shared
    // facility, and the caller's own code does not appear in that record.
    default: return lemtfi(frames, frames->context->shared->facility, kUnknownAssertionKind);
  }
}

// Returns 0 once the payload has been handed to slemtgp(), and -1 if a check before that fails.
// With `and_throw` set and a frame on the list it does not return at all.
sword raise_exception(lemframes* frames, lemfacility* facility, const SlosPayload* payload,
                      bool and_throw, const char* operation) {
  if (!can_throw(frames, facility)) return -1;
  lemctx* context = frames->context;
  if (!require(payload != nullptr, context, facility, "se", operation)) return -1;
  ub4 marked = 0;
  // This step must succeed before the payload is recorded. If it fails, the failure is reported in
  // place of the exception.
  if (lempilx(context, &marked) != 0) {
    report_manager_error(*context, &marked, LEM_ERROR_CALL_FAILED, operation, "lempilx", facility);
    return -1;
  }
  // A payload with code 0 carries no error: nothing is recorded or thrown, yet the result is -1.
  if (payload->code == 0) return -1;
  const lemraise how{context, facility, and_throw};
  slemtgp(frames, payload, &how);
  return 0;
}

}  // namespace

// Binds the frames to their context and empties the list. Calling it while frames are pushed
// forgets them, so it belongs before the first push.
void lemfri(lemctx* context, lemframes* frames) {
  if (context == nullptr || !require(frames != nullptr, context, nullptr, "frdptr", "lemfri"))
    return;
  *frames = {nullptr, 0, context};
}

// The first pair works on a list of frames that the caller names, the second on the context's own.
// The frame's jump buffer must have been filled by setjmp() before anything throws to it, and the
// frame must be popped before the function that called setjmp() returns, since a long jump into a
// finished function is undefined.
void lemptfs(lemframes* frames, lemframe* frame) { push_frame(frames, frame, "lemptfs"); }
void lemptfr(lemframes* frames, lemframe* frame) { pop_frame(frames, frame, "lemptfr"); }
void lempfrs(lemctx* context, lemframe* frame) { push_frame(frames_of(context), frame, "lempfrs"); }
void lempfrr(lemctx* context, lemframe* frame) { pop_frame(frames_of(context), frame, "lempfrr"); }

// All throws end here. It records nothing about the error itself; that is done by the callers
// beforehand. With a frame on the list it does not return.
void lemptpo(lemframes* frames, lemfacility* facility, ub4 value, ub4*) {
  if (frames == nullptr || !is_started(frames->context)) return;
  lemctx* context = frames->context;
  // With nowhere to jump to, the missing frame is recorded as internal error 4 and the thrower
  // carries on after its call. Code that follows a throw must therefore allow for being reached.
  if (frames->top == nullptr) {
    lemric(context, context->shared->facility, kNoFrame, LEM_SEVERITY_INTERNAL, LSFEND);
    return;
  }
  // The facility may be null here, as lemptrs() passes none. Both the hooks and the single hook
  // are optional.
  const auto* hooks = static_cast<const lemhooks*>(lwemgsf(environment_of(context), facility));
  if (hooks != nullptr && hooks->on_throw != nullptr) {
    // The hook runs before the frame is popped, so the count still includes the frame that is
    // about to catch: with three frames pushed it is given 3.
    hooks->on_throw(context->state->user, frames->count, value);
  }
  // The frame is kept in a local because popping moves the top. It is popped before the jump, so
  // that a throw from the catching code goes to the next outer frame and not back to the same one.
  lemframe* frame = frames->top;
  lemptfr(frames, frame);
  // A value of 0 would arrive at setjmp() as 1, because longjmp() never lets it return 0 a second
  // time.
  longjmp(frame->jump, static_cast<int>(value));
}

void lempop(lemctx* context, lemfacility* facility, ub4 value) {
  lemptpo(frames_of(context), facility, value, nullptr);
}

// Throws without recording anything, for a message that the caller has dealt with already.
// lemmic() does the same for an internal code, which must not be 0.
void lemmec(lemframes* frames, lemfacility* facility, ub4 number) {
  if (facility != nullptr) lemptpo(frames, facility, number, nullptr);
}

void lemmic(lemframes* frames, lemfacility* facility, ub4 code) {
  if (can_throw(frames, facility) &&
      require(code != 0, frames->context, facility, "ec", "lemmic")) {
    lemptpo(frames, facility, code, nullptr);
  }
}

// The variants from here on differ in two ways: whether they take frames or a context, and whether
// the arguments come as a va_list or directly. The last text is the operation that a report names.
void lemtev(lemframes* frames, lemfacility* facility, ub4 number, ub4 severity, va_list arguments) {
  throw_message(frames, facility, number, severity, arguments, "lemtev");
}

void lemtec(lemframes* frames, lemfacility* facility, ub4 number, ub4 severity, ...) {
  va_list arguments;
  va_start(arguments, severity);
  throw_message(frames, facility, number, severity, arguments, "lemtec");
  va_end(arguments);
}

void lemsev(lemctx* context, lemfacility* facility, ub4 number, ub4 severity, va_list arguments) {
  throw_message(frames_of(context), facility, number, severity, arguments, "lemtev");
}

void lemsec(lemctx* context, lemfacility* facility, ub4 number, ub4 severity, ...) {
  va_list arguments;
  va_start(arguments, severity);
  throw_message(frames_of(context), facility, number, severity, arguments, "lemtev");
  va_end(arguments);
}

void lemtiv(lemframes* frames, lemfacility* facility, ub4 code, ub4 severity, va_list arguments) {
  throw_internal(frames, facility, code, severity, arguments, "lemtiv");
}

void lemtic(lemframes* frames, lemfacility* facility, ub4 code, ub4 severity, ...) {
  va_list arguments;
  va_start(arguments, severity);
  throw_internal(frames, facility, code, severity, arguments, "lemtic");
  va_end(arguments);
}

void lemsiv(lemctx* context, lemfacility* facility, ub4 code, ub4 severity, va_list arguments) {
  throw_internal(frames_of(context), facility, code, severity, arguments, "lemsiv");
}

void lemsic(lemctx* context, lemfacility* facility, ub4 code, ub4 severity, ...) {
  va_list arguments;
  va_start(arguments, severity);
  throw_internal(frames_of(context), facility, code, severity, arguments, "lemsic");
  va_end(arguments);
}

void lemtav(lemframes* frames, lemfacility* facility, ub4 code, ub4 kind, va_list arguments) {
  fail_assertion(frames, facility, code, kind, arguments, "lemtav");
}

void lemtas(lemframes* frames, lemfacility* facility, ub4 code, ub4 kind, ...) {
  va_list arguments;
  va_start(arguments, kind);
  fail_assertion(frames, facility, code, kind, arguments, "lemtas");
  va_end(arguments);
}

void lemasi(lemctx* context, lemfacility* facility, ub4 code, ub4 kind, ...) {
  va_list arguments;
  va_start(arguments, kind);
  fail_assertion(frames_of(context), facility, code, kind, arguments, "lemasi");
  va_end(arguments);
}

// Pops all frames but the outermost and throws to that one. With A, B and C pushed in this order,
// C and B are dropped and A catches the facility's fatal number. The hook then sees a count of 1.
void lemmfe(lemframes* frames, lemfacility* facility) {
  if (!can_throw(frames, facility)) return;
  while (frames->top != nullptr && frames->top->outer != nullptr) lemptfr(frames, frames->top);
  lemptpo(frames, facility, facility->fatal_number, nullptr);
}

void lemtfe(lemframes* frames, lemfacility* facility, ub4 number) {
  if (!can_throw(frames, facility)) return;
  // The specific error is recorded before the fatal one, so the fatal number is the newest record
  // and its cause lies beneath it. A number of 0 means that the cause is recorded already or that
  // there is none.
  if (number != 0) lemrec(frames->context, facility, number, LEM_SEVERITY_FATAL, LSFEND);
  lemrec(frames->context, facility, facility->fatal_number, LEM_SEVERITY_FATAL, LSFEND);
  lemmfe(frames, facility);
}

void lemtfi(lemframes* frames, lemfacility* facility, ub4 code) {
  if (!can_throw(frames, facility)) return;
  // The internal code takes the place of the message number, which is why lemtfe() is then called
  // with 0. The records end up as the code, then the fatal number.
  if (code != 0) lemric(frames->context, facility, code, LEM_SEVERITY_ERROR, LSFEND);
  lemtfe(frames, facility, 0);
}

void lemfec(lemctx* context, lemfacility* facility, ub4 number) {
  lemtfe(frames_of(context), facility, number);
}

void lemfic(lemctx* context, lemfacility* facility, ub4 code) {
  lemtfi(frames_of(context), facility, code);
}

// Throws again with the number at position 1 of the error records and adds no record of its own,
// so the stack stays as it was.
void lemptrs(lemframes* frames) {
  if (frames == nullptr || !is_started(frames->context)) return;
  const uint32_t number = lemgec(frames->context, 1);
  if (number != LEM_NO_NUMBER) return lemptpo(frames, nullptr, number, nullptr);
  // If there is no number to throw, that is an error in itself: 900 is recorded under the shared
  // facility and thrown instead.
  lemtic(frames, frames->context->shared->facility, kNothingToRethrow, LEM_SEVERITY_INTERNAL,
         LSFEND);
}

void lemprse(lemctx* context) { lemptrs(frames_of(context)); }

sword lemtcr(lemframes* frames, lemfacility* facility, const SlosPayload* payload) {
  return raise_exception(frames, facility, payload, /*and_throw=*/false, "lemtcr");
}

sword lemcrs(lemctx* context, lemfacility* facility, const SlosPayload* payload) {
  return raise_exception(frames_of(context), facility, payload, /*and_throw=*/false, "lemcrs");
}

// The result is dropped because a successful throw never gets here. If the call does return, the
// caller cannot tell why except from the records.
void lemtcs(lemframes* frames, lemfacility* facility, const SlosPayload* payload) {
  raise_exception(frames, facility, payload, /*and_throw=*/true, "lemtcs");
}

void lemcss(lemctx* context, lemfacility* facility, const SlosPayload* payload) {
  raise_exception(frames_of(context), facility, payload, /*and_throw=*/true, "lemcss");
}

// Records the payload and, if `how` asks for it, throws with the payload's code. Unlike
// raise_exception(), it does not look at the code or prepare the language first.
void slemtgp(lemframes* frames, const SlosPayload* payload, const lemraise* how) {
  if (frames == nullptr || payload == nullptr || how == nullptr) return;
  lemprsc(frames->context, how->facility, payload);
  if (how->and_throw != 0) lemptpo(frames, how->facility, payload->code, nullptr);
}

void slemgps(lemctx* context, const SlosPayload* payload, const lemraise* how) {
  slemtgp(frames_of(context), payload, how);
}
