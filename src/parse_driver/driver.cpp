// The life of a parse: its callbacks, the loop over the tokens, and its release.
#include "parse_driver/recovery.h"
#include "parse_driver/stack_patch.h"

namespace tessel::parse_driver {
namespace {

// The one value of `core.version` that marks a context of the older kind.
constexpr ub4 kOlderVersion = 1;

// Takes over the caller's callbacks, then refuses an unusable set by fail(), which does not
// return. The copying comes first, so the checks, the message and the failure already work with
// the new callbacks.
template <typename Context>
void adopt_callbacks(Context& context, const pzcallbacks* callbacks) {
  const Parse parse(context);
  if (callbacks == nullptr) parse.fail();
  context.source = callbacks->source;
  context.allocate = callbacks->allocate;
  context.reallocate = callbacks->reallocate;
  context.release = callbacks->release;
  context.trace = callbacks->trace;
  context.on_error = callbacks->on_error;
  context.is_keyword = callbacks->is_keyword;

  // This check comes before that of the source, because a missing source is reported with a
  // message before the failure.
  if (context.on_error == nullptr) parse.fail();
  if (context.source == nullptr) {
    Reporter(context).report(PZ_MESSAGE_NO_TOKEN_SOURCE, nullptr, {});
    parse.fail();
  }
  // The three memory callbacks come together or not at all. Parse looks at `allocate` alone to
  // choose between callbacks and heap, and then calls `reallocate` without a check.
  const bool allocates = context.allocate != nullptr;
  if ((context.reallocate != nullptr) != allocates || (context.release != nullptr) != allocates) {
    parse.fail();
  }
  if (context.tracing != 0 && context.trace == nullptr) parse.fail();
}

template <typename Context>
class Driver {
 public:
  explicit Driver(Context& context) : automaton_(context), patch_(context), context_(context) {}

  // Runs until step() says to stop. The result is `had_error`, so a parse that recovered and went
  // on to the end still returns PZ_RESULT_SYNTAX_ERROR.
  sb1 run(bool single_step, void* value) {
    // Refuses a context whose version does not fit its type: a pzctx7 with version 1 (true ==
    // true), or a pzctx with any other version (false == false).
    if ((context_.core.version == kOlderVersion) == kIsNewer<Context>) {
      context_.had_error = PZ_RESULT_WRONG_VERSION;
      return PZ_RESULT_WRONG_VERSION;
    }
    start();
    while (step(single_step, value)) {
    }
    context_.mode = PZ_MODE_FINISHED;
    return static_cast<sb1>(context_.had_error);
  }

 private:
  const Parse<Context>& parse() const { return automaton_.parse; }

  // Clears the fields before the first allocation, which may leave by a jump. With `top` at -1 and
  // no capacity, the first push makes the arrays grow from null and puts state 0 in entry 0.
  void start() {
    pzcore& core = context_.core;
    core.stack = core.save_area = core.actions = nullptr;
    core.capacity = core.save_count = core.action_count = 0;
    core.top = -1;
    context_.had_error = context_.in_trial = 0;
    if constexpr (kIsNewer<Context>) {
      context_.recovery_phase = PZ_PHASE_UNDECIDED;
      context_.quiet_pushes = 0;
    }
    parse().push(0, 0);
    parse().allocate_values();
  }

  // Moves the next token, and returns whether to go on.
  bool step(bool single_step, void* value) {
    // The token is kept in the context from the start, so that release() finds it if a later
    // callback jumps.
    context_.current_token = parse().read_token();
    if (automaton_.plan(*context_.current_token, [this] { return patch_.attempt(); })) {
      pztoken& token = *context_.current_token;
      // This must come before commit(), whose rules may release the token.
      patch_.remember(token);
      automaton_.commit(token, PZ_VALUE(&token));
    }
    // Either no action fitted the token, or a rule or reduction stopped the parse during commit().
    if (context_.mode == PZ_MODE_STOPPED) return recover();

    // The token's reference has passed to the stack, unless that no longer holds tokens.
    pztoken* token = std::exchange(context_.current_token, nullptr);
    // After an error, push() stores null in place of the token, so the reference is still the
    // driver's to give up.
    if (context_.had_error != 0) parse().drop(token);
    if (context_.mode != PZ_MODE_ACCEPTED) return !single_step;
    context_.copy_value(value, PZ_VALUE(&parse().entry(context_.core.top)));
    return false;
  }

  // Takes over the offending token and tries to get past it. From the first error on, `had_error`
  // makes reductions move states only and keeps tokens off the stack.
  bool recover() {
    pztoken*& held = parse().held().offending;
    // This must come before the stack's tokens are dropped. If the token is on the stack, it gains
    // a second reference here and so outlives the drop.
    held = parse().take_current_token();
    if (context_.had_error == 0) parse().drop_stack_tokens();
    context_.had_error = PZ_RESULT_SYNTAX_ERROR;
    // A rule that stops the parse may have released the token before; the next stands in for it.
    if (held == nullptr) held = parse().read_token();
    // A repair may push the token back and clear `held`, so the pointer is kept apart.
    pztoken* offending = held;

    Recovery recovery(context_);
    // An acceptance within the recovery also ends the loop, and no value is copied out for it.
    const bool goes_on = recovery.run() && context_.mode != PZ_MODE_ACCEPTED;
    if (goes_on) patch_.remember(*offending);
    parse().drop_held();
    return goes_on;
  }

  Automaton<Context> automaton_;
  std::conditional_t<kIsNewer<Context>, StackPatch, NoStackPatch> patch_;
  Context& context_;
};

// A parse that has only ended still has its stack.
template <typename Context>
void free_if_released(Context& context) {
  const bool is_released = context.mode == PZ_MODE_FINISHED && context.core.stack == nullptr;
  // Each message points to its context, so the context stays until the last message is freed.
  if (!is_released || context.outstanding_messages != 0) return;
  if (context.core.facility != nullptr) lemfaf(context.core.errors, context.core.facility);
  Parse(context).deallocate(&context);
}

// Gives back all that the context owns, also after a jump out of a callback. Tokens go first,
// since they are reached through the stack and the block of the pushed value. Each pointer is
// cleared before its block is freed, so a repeated release does not free it twice.
template <typename Context>
void release(Context& context) {
  const Parse parse(context);
  pzcore& core = context.core;
  // Without a stack there are no entries to walk, whatever `top` says.
  if (core.stack == nullptr) core.top = -1;
  // A throw may have cut trials short, with entries that hold tokens popped or overwritten.
  if (context.in_trial != 0) parse.end_trial({.top = static_cast<int16_t>(core.trial_base)});
  // The current token is taken while the stack is whole, since its reference count depends on
  // whether an entry still holds it.
  pztoken* current = parse.take_current_token();
  parse.drop_stack_tokens();
  parse.drop(current);
  parse.drop_history();
  parse.drop_held();
  core.top = -1;
  context.mode = PZ_MODE_FINISHED;
  parse.deallocate(std::exchange(core.stack, nullptr));
  parse.deallocate(std::exchange(core.save_area, nullptr));
  parse.deallocate(std::exchange(core.actions, nullptr));
  parse.deallocate(std::exchange(core.expected_mask, nullptr));
  parse.deallocate(std::exchange(context.pushed_value, nullptr));
  parse.deallocate(std::exchange(context.result_value, nullptr));
  free_if_released(context);
}

// If the context was released earlier, freeing its last message frees the context too. The context
// is read out of the message before that block goes.
template <typename Context>
void free_message(pzmessage* message) {
  Context& context = *static_cast<Context*>(message->context);
  Parse(context).deallocate(message);
  --context.outstanding_messages;
  free_if_released(context);
}

}  // namespace
}  // namespace tessel::parse_driver

using namespace tessel::parse_driver;

// A null `callbacks` makes adopt_callbacks() fail without returning, so the lines after it see a
// valid pointer.
void pz5ckcallb7(pzctx7* context, const pzcallbacks7* callbacks) {
  adopt_callbacks(*context, callbacks != nullptr ? &callbacks->common : nullptr);
  context->use_error_token = callbacks->use_error_token;
  if (context->core.version >= StackPatch::kFirstVersion) context->patch = callbacks->patch;
}

void pz5ckcallb(pzctx* context, const pzcallbacks* callbacks) {
  adopt_callbacks(*context, callbacks);
}

// The result is set before the run, so it has a defined value even if a callback leaves by a jump.
void pz5strt7(pzctx7* context, void*, sb1* result, sb1 single_step, void* value) {
  *result = PZ_RESULT_ACCEPTED;
  *result = Driver(*context).run(single_step != 0, value);
}

void pz5strt(pzctx* context, void*, sb1* result, sb1 single_step, void* value) {
  *result = PZ_RESULT_ACCEPTED;
  *result = Driver(*context).run(single_step != 0, value);
}

// Called for a rule to push its result. The reference of `token` passes to the stack.
void pz5spus7(pzctx7* context, ub2 state, ub2 symbol, const void* value, pztoken* token) {
  Parse(*context).push_result(state, symbol, value, token);
}

void pz5spus(pzctx* context, ub2 state, ub2 symbol, const void* value, pztoken* token) {
  Parse(*context).push_result(state, symbol, value, token);
}

sb2 pz5goto7(const pzctx7* context, ub2 state, ub2 nonterminal) {
  return goto_state(*context, state, nonterminal);
}

sb2 pz5goto(const pzctx* context, ub2 state, ub2 nonterminal) {
  return goto_state(*context, state, nonterminal);
}

void pz5ctxfr7(pzctx7* context) { release(*context); }
void pz5ctxfr(pzctx* context) { release(*context); }

// The name must match the kind of context that made the message, because its context pointer is
// cast without a check.
void pz7arlfr(pzmessage* message) { free_message<pzctx7>(message); }
void pz5arlfr(pzmessage* message) { free_message<pzctx>(message); }
