// The stack patch, which pzpatch describes, and the copies of the last two tokens that it needs.
#pragma once

#include "parse_driver/automaton.h"

namespace tessel::parse_driver {

class StackPatch {
 public:
  static constexpr ub4 kFirstVersion = 3;

  explicit StackPatch(pzctx7& context) : automaton_(context), context_(context) {}

  void remember(pztoken& token);

  // After a failed trial of the current token. With true, the action list leads to the shift of
  // what is now the current token; with false, tokens and stack are as they were.
  bool attempt();

 private:
  struct Codes {
    sb2 probe;
    sb2 replacement;
    sb2 trigger;
    sb2 excluded;
    sb2 fallback;
  };

  bool apply();
  bool knows_codes();
  int number(sb2 code) const { return context_.tables.token_map[code]; }
  bool is(const pztoken* token, sb2 code) const { return number(token->code) == number(code); }
  std::optional<int> tokens_to_take_back() const;
  int highest_entry_for_probe() const;
  bool fall_back();
  void take_back(int count);

  Automaton<pzctx7> automaton_;
  pzctx7& context_;
  Codes codes_{};
};

// The older interface has none.
struct NoStackPatch {
  explicit NoStackPatch(pzctx&) {}
  void remember(pztoken&) {}
  bool attempt() { return false; }
};

}  // namespace tessel::parse_driver
