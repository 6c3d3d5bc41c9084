// Moving one token through the automaton. A trial runs ahead on the states alone, records its
// actions and is undone; only if it ends in a shift are the actions replayed with their rules. So
// no rule runs on account of a token that turns out to be an error, and a token costs at most twice
// its actions.
#pragma once

#include "parse_driver/reporter.h"

namespace tessel::parse_driver {

template <typename Context>
class Automaton {
 public:
  explicit Automaton(Context& context) : parse(context), reporter(context), context_(context) {}

  const Parse<Context> parse;
  const Reporter<Context> reporter;

  // Whether the token `number` would be shifted. The action list then leads to that shift.
  bool try_token(int number) {
    parse.core.action_count = 0;
    return run_trial(number);
  }

  // The same, but silent, and the action list stays as it is.
  bool would_shift(int number) {
    const ub1 tracing = std::exchange(context_.tracing, 0);
    const bool shifts = probe(number);
    context_.tracing = tracing;
    return shifts;
  }

  // Fills the mask with the tokens that would be shifted, and returns whether there is any.
  bool find_expected() {
    std::fill_n(parse.core.expected_mask, context_.mask_words, 0);
    bool any = false;
    for (int number = PZ_TOKEN_ERROR; number <= parse.core.highest_token; ++number) {
      if (!(kIsNewer<Context> ? would_shift(number) : probe(number))) continue;
      parse.core.expected_mask[number / 32] |= ub4{1} << (number % 32);
      any = true;
    }
    return any;
  }

  void report_expected(pztoken* token, int offending) {
    if (find_expected()) reporter.report_expected(token, offending);
  }

  // Finds the actions for a token, if need be as the substitute, or stops the parse. When a trial
  // fails, `patch()` may supply them instead.
  template <typename Patch>
  bool plan(pztoken& token, Patch patch) {
    reporter.trace_token(PZ_TRACE_READ, parse.number_of(token));
    if (try_token(parse.number_of(token)) || patch()) return true;
    if (context_.is_keyword != nullptr && context_.is_keyword(parse.core.user, token.code) != 0) {
      token.code = context_.substitute;
      reporter.trace(PZ_TRACE_KEYWORD, nullptr, parse.top_state());
      reporter.trace_token(PZ_TRACE_TOKEN, parse.number_of(token));
      if (try_token(parse.number_of(token)) || patch()) return true;
    }
    context_.mode = PZ_MODE_STOPPED;
    return false;
  }

  // Takes the planned actions, and then the reductions that need no further token. A rule may
  // release `token` once it is shifted.
  void commit(pztoken& token, const void* value) {
    const bool dumps = token.code != 0;
    const int number = parse.number_of(token);
    for (int index = 0; index < parse.core.action_count; ++index) {
      const pzaction action = parse.core.actions[index];
      if constexpr (kIsNewer<Context>) reporter.trace_action(action, number);
      if (action.kind == PZ_ACTION_SHIFT) {
        const bool has_symbol = !kIsNewer<Context> || context_.current_token != nullptr;
        parse.push(action.value, has_symbol ? token.code : 0, value, &token);
      } else {
        reduce(action.value);
      }
      if (dumps) reporter.trace_dumps();
      if (context_.mode == PZ_MODE_STOPPED) return;
    }
    reduce_without_lookahead(dumps);
  }

 private:
  bool probe(int number) {
    const sb2 action_count = parse.core.action_count;
    const bool shifts = run_trial(number);
    parse.core.action_count = action_count;
    return shifts;
  }

  bool run_trial(int number) {
    const Checkpoint checkpoint = parse.begin_trial();
    const bool traced = number != 0 && reporter.is_tracing();
    pzaction action;
    do {
      action = parse.action_for(number);
      parse.record(action);
      if (traced) trace_trial(action, number);
    } while (action.kind == PZ_ACTION_REDUCE && parse.simulate_reduction(action.value));
    parse.end_trial(checkpoint);
    return action.kind == PZ_ACTION_SHIFT;
  }

  // The older interface traces actions as it finds them, the newer as it takes them.
  void trace_trial(pzaction action, int number) {
    if (!kIsNewer<Context>) return reporter.trace_action(action, number);
    if (action.kind != PZ_ACTION_ERROR) return;
    report_expected(context_.current_token, number);
    reporter.trace(PZ_TRACE_ERROR);
    reporter.trace_dumps();
  }

  void reduce(int rule) {
    if (context_.had_error == 0) {
      context_.reduce(&context_, rule, context_.current_token);
    } else if (!parse.simulate_reduction(rule)) {
      context_.mode = PZ_MODE_STOPPED;
    }
  }

  void reduce_without_lookahead(bool dumps) {
    const pztables& tables = parse.tables;
    while (context_.mode != PZ_MODE_STOPPED) {
      const int rule = tables.default_actions[parse.top_state()];
      if (tables.action_bases[parse.top_state()] != PZ_NO_BASE || rule <= 0) return;
      if (tables.left_sides[rule] == parse.core.accept_nonterminal) {
        context_.mode = PZ_MODE_ACCEPTED;
        return reporter.trace(PZ_TRACE_ACCEPT);
      }
      reporter.trace_action({PZ_ACTION_REDUCE, static_cast<ub2>(rule)}, 0);
      reduce(rule);
      if (dumps) reporter.trace_dumps();
    }
  }

  Context& context_;
};

}  // namespace tessel::parse_driver
