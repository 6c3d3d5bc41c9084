/*
 * Recovers from a failed trial by turning a recent trigger token into a replacement, if need be
 * after cutting the stack back. remember keeps copies of the last two tokens, and attempt gives up
 * unless both are there. apply first settles how many tokens to take back and where to cut, then
 * tries the replacement, and changes the tokens only once that trial has succeeded.
 */
#include "parse_driver/stack_patch.h"

namespace tessel::parse_driver {

void StackPatch::remember(pztoken& token) {
  if (context_.core.version < kFirstVersion) return;
  automaton_.parse.drop(std::exchange(context_.earlier_token, nullptr));
  context_.earlier_token = std::exchange(context_.previous_token, nullptr);
  pztoken* copy = automaton_.parse.copy_token(&token);
  // A failed copy leaves null here, which apply later sees as missing history.
  context_.previous_token = copy;
  if (copy != nullptr) context_.copy_value(PZ_VALUE(copy), PZ_VALUE(&token));
}

bool StackPatch::attempt() {
  if (context_.patch == nullptr) return false;
  if (!apply()) {
    automaton_.reporter.trace_dumps();
    return false;
  }
  context_.patched = 1;
  return true;
}

bool StackPatch::apply() {
  const bool has_history = context_.previous_token != nullptr && context_.earlier_token != nullptr;
  if (context_.had_error != 0 || !has_history || !knows_codes()) return false;
  const std::optional<int> count = tokens_to_take_back();
  if (!count) return false;
  const int cut = highest_entry_for_probe();
  if (cut == 0) return fall_back();

  // Nothing is given up before the trial on the cut stack has succeeded.
  const Parse<pzctx7>& parse = automaton_.parse;
  const Checkpoint checkpoint = parse.begin_trial();
  parse.core.top = static_cast<sb2>(cut);
  const bool shifts = automaton_.try_token(number(codes_.replacement));
  parse.end_trial(checkpoint);
  if (!shifts) return false;
  parse.drop_stack_tokens(cut + 1);
  // The same cut as in the trial, now made for good.
  parse.core.top = static_cast<sb2>(cut);
  take_back(*count);
  return true;
}

// A probe code of 0 stands for codes not yet known, so the callback is asked again on each attempt
// until it supplies one.
bool StackPatch::knows_codes() {
  if (codes_.probe == 0) {
    context_.patch(context_.core.user, 0, &codes_.probe, &codes_.replacement, &codes_.trigger,
                   &codes_.excluded, &codes_.fallback);
  }
  return codes_.probe != 0;
}

// How far the trigger lies behind the current token.
std::optional<int> StackPatch::tokens_to_take_back() const {
  const pztoken* current = context_.current_token;
  if (is(current, codes_.replacement) || is(current, codes_.excluded)) return std::nullopt;
  // The order decides: if both the previous and the current token are triggers, the result is 1,
  // not 0.
  if (is(context_.previous_token, codes_.trigger)) return 1;
  if (is(current, codes_.trigger)) return 0;
  if (context_.deep_patch != 0 && is(context_.earlier_token, codes_.trigger)) return 2;
  return std::nullopt;
}

// 0 for none: the bottom entry does not count.
int StackPatch::highest_entry_for_probe() const {
  const Parse<pzctx7>& parse = automaton_.parse;
  int index = parse.core.top;
  while (index > 0 && !parse.packed_action(parse.entry(index).state, number(codes_.probe))) --index;
  return index;
}

bool StackPatch::fall_back() {
  // is_expected reads the mask, so it has to be brought up to date first.
  automaton_.find_expected();
  if (!is_expected(context_.core, number(codes_.fallback))) return false;
  if (!is(context_.current_token, codes_.trigger)) return false;
  if (!automaton_.try_token(number(codes_.replacement))) return false;
  context_.current_token->code = codes_.probe;
  return true;
}

// With a count of 2, the current and then the previous token are pushed back, and the earlier one
// becomes current. A copy that becomes current leaves the history, so drop_history does not touch
// it.
void StackPatch::take_back(int count) {
  for (; count > 0; --count) {
    pztoken* token = context_.current_token;
    context_.current_token = context_.previous_token;
    context_.previous_token = std::exchange(context_.earlier_token, nullptr);
    automaton_.parse.push_back(token);
  }
  context_.current_token->code = codes_.replacement;
  automaton_.parse.drop_history();
}

}  // namespace tessel::parse_driver
