// Reporting a syntax error and getting past it: through the grammar's error token, or by a repair
// of one symbol. A repair counts only if the parse then takes that symbol and two more tokens, so
// every recovery makes progress. No rule runs here, and the stack holds no tokens.
#pragma once

#include "parse_driver/automaton.h"

namespace tessel::parse_driver {

// Works on the offending token that the driver has put among the held ones. The newer context may
// first pop to a state that takes the error token; otherwise, or if that is ruled out, repair()
// tries changes of one symbol. Each is tried in a trial that is undone, and only the winning
// symbol is then moved for good; the driver reads the tokens after it again.
template <typename Context>
class Recovery {
 public:
  // The offending token is among the held ones, until it is pushed back.
  explicit Recovery(Context& context)
      : automaton_(context), context_(context), offending_(parse().held().offending) {}

  // Whether the parse can go on, or has been accepted. If not, that has been reported.
  bool run() {
    if (recover()) return true;
    reporter().report(PZ_MESSAGE_GAVE_UP, offending_, {offending_number()});
    return false;
  }

 private:
  // push() counts this down, so an error within three pushes of the last use of the error token
  // brings no new list of expected tokens.
  static constexpr sb1 kQuietPushes = 3;

  const Parse<Context>& parse() const { return automaton_.parse; }
  const Reporter<Context>& reporter() const { return automaton_.reporter; }
  int offending_number() const { return parse().number_of(*offending_); }
  void report_expected() { automaton_.report_expected(offending_, offending_number()); }

  bool recover() {
    if constexpr (kIsNewer<Context>) {
      reporter().trace(PZ_TRACE_RECOVERY);
      if (context_.quiet_pushes <= 0 || !uses_error_token()) report_expected();
      if (context_.recovery == 0) return false;
      if (uses_error_token()) {
        if (shift_error_token()) return true;
        reporter().trace(PZ_TRACE_RECOVERY_FAILED);
        // Once the error token has worked in this parse, its failure is final. Before that,
        // control goes on to the repairs.
        if (context_.recovery_phase == PZ_PHASE_ERROR_TOKEN) return false;
      }
    } else {
      // Unlike the newer interface, this one reports no expected tokens when recovery is off.
      if (context_.recovery == 0) return false;
      report_expected();
      reporter().trace(PZ_TRACE_RECOVERY);
    }
    // The final move can still stop the parse in the reductions that follow its shift.
    return repair() && context_.mode != PZ_MODE_STOPPED;
  }

  // The recovery's own tokens have no value, so all are moved with zeros, out of the buffer that
  // rules no longer need.
  void move(pztoken& token) {
    // The failure left the mode at stopped, and commit() would give up after its first action if
    // it stayed so.
    context_.mode = PZ_MODE_RUNNING;
    std::memset(context_.result_value, 0, parse().core.value_size);
    if (automaton_.plan(token, [] { return false; })) {
      automaton_.commit(token, context_.result_value);
    }
  }

  // The error token.

  bool uses_error_token() const {
    return context_.use_error_token != nullptr && context_.recovery_phase != PZ_PHASE_SINGLE_TOKENS;
  }

  // The offending token is not tried again.
  bool shift_error_token() {
    // The error token takes the place of the offending one, and the end of the input must not be
    // discarded.
    if (offending_number() == PZ_TOKEN_END) return false;
    pztoken model = parse().own_token(PZ_TOKEN_ERROR);
    pztoken*& token = parse().held().candidate;
    token = parse().copy_token(&model);
    // The source may return null for a copy, or a token with another code; neither is used.
    const bool shifted = token != nullptr && token->code == model.code && resume_with(*token);
    parse().drop(std::exchange(token, nullptr));
    return shifted;
  }

  bool resume_with(pztoken& error_token) {
    // A count still at its full value means that nothing was pushed since the last recovery, so
    // this token is being skipped.
    if (context_.quiet_pushes == kQuietPushes) {
      reporter().trace_token(PZ_TRACE_DISCARDED, offending_number());
    }
    context_.quiet_pushes = kQuietPushes;
    if (!pop_to_error_state()) return false;
    reporter().trace_token(PZ_TRACE_ERROR_STATE, PZ_TOKEN_ERROR, parse().top_state());
    context_.recovery_phase = PZ_PHASE_ERROR_TOKEN;
    move(error_token);
    // The move has counted down itself, for instance from 3 to 2 with a single shift, so the count
    // starts afresh.
    context_.quiet_pushes = kQuietPushes;
    if (context_.mode == PZ_MODE_STOPPED) {
      reporter().trace(PZ_TRACE_REPAIR_FAILED);
      return false;
    }
    reporter().trace_token(PZ_TRACE_ERROR_SHIFTED, PZ_TOKEN_ERROR, parse().top_state());
    reporter().trace(context_.mode == PZ_MODE_ACCEPTED ? PZ_TRACE_ACCEPT : PZ_TRACE_RECOVERED);
    return true;
  }

  // Searches from the top down and cuts the stack only once a state is found, so that after a
  // failure the repairs have the whole stack. Only an entry packed for the error token counts, not
  // a default reduction.
  bool pop_to_error_state() {
    for (int index = parse().core.top; index >= 0; --index) {
      const int state = parse().entry(index).state;
      if (parse().packed_action(state, PZ_TOKEN_ERROR).value_or(0) != 0) {
        parse().core.top = static_cast<sb2>(index);
        return true;
      }
      reporter().trace(PZ_TRACE_POPPED, nullptr, state);
    }
    // If the error token has not worked before, it is given up for the rest of the parse.
    if (context_.recovery_phase == PZ_PHASE_UNDECIDED) {
      context_.recovery_phase = PZ_PHASE_SINGLE_TOKENS;
    }
    return false;
  }

  // Repairs of one symbol.

  bool repair() {
    // The order matters, as each repair relies on where the one before left the offending token:
    // pushed back by the first, read again by the second, held through deletion and replacement,
    // and pushed back by the last.
    reporter().trace(PZ_TRACE_OTHER);
    if (insert_token() || insert_nonterminal() || delete_token() || replace_token() ||
        drop_and_insert()) {
      return true;
    }
    reporter().trace(PZ_TRACE_RECOVERY_FAILED);
    return false;
  }

  // The slot is cleared before the call, so that a jump out of it does not leave a token to be
  // dropped twice.
  void give_back(pztoken*& held) { parse().push_back(std::exchange(held, nullptr)); }

  bool insert_token() {
    // The offending token goes back so that the lookahead begins with it. With b offending and c
    // next, inserting x tries x, b, c.
    give_back(parse().held().offending);
    const int number = move_first_viable(PZ_TRACE_INSERTED, PZ_TRACE_REPAIR_FAILED);
    if (number == 0) return false;
    reporter().report(PZ_MESSAGE_INSERTED, offending_, {number, offending_number()});
    return true;
  }

  bool insert_nonterminal() {
    reporter().trace(PZ_TRACE_NONTERMINALS);
    // The source may hand out a different object this time, so both pointers are set anew.
    parse().held().offending = offending_ = parse().read_token();
    for (int nonterminal = 0; nonterminal < parse().core.nonterminal_count; ++nonterminal) {
      const int state = goto_state(context_, parse().top_state(), nonterminal);
      if (state < 0) continue;
      // The nonterminal is pushed outside any trial and stays if the offending token and two more
      // then fit. Otherwise move_if_viable() has restored `top` to this entry, and the decrement
      // below removes it.
      parse().push(state, nonterminal);
      if (move_if_viable(*offending_)) {
        reporter().trace(PZ_TRACE_REPAIRED);
        return true;
      }
      --parse().core.top;
      reporter().trace(PZ_TRACE_NONTERMINAL_FAILED);
    }
    return false;
  }

  bool delete_token() {
    reporter().trace_token(PZ_TRACE_TOKEN, offending_number());
    pztoken*& next = parse().held().candidate;
    next = parse().read_token();
    if (!move_if_viable(*next)) {
      // Only the next token goes back. The offending one stays held, so a replacement also reads
      // on from behind it.
      give_back(next);
      reporter().trace(PZ_TRACE_DELETION_FAILED);
      return false;
    }
    parse().drop(std::exchange(next, nullptr));
    reporter().trace(PZ_TRACE_REPAIRED);
    reporter().report(PZ_MESSAGE_DELETED, offending_, {offending_number()});
    return true;
  }

  bool replace_token() {
    reporter().trace(PZ_TRACE_REPLACEMENTS);
    const int number = move_first_viable(PZ_TRACE_REPLACED, PZ_TRACE_REPLACEMENT_FAILED);
    if (number == 0) return false;
    reporter().report(PZ_MESSAGE_REPLACED, offending_, {number, offending_number()});
    return true;
  }

  bool drop_and_insert() {
    reporter().trace(PZ_TRACE_DROP);
    give_back(parse().held().offending);
    // This pop is not undone, which is why the repair comes last. With only the bottom entry left
    // there is no state to go on from.
    if (--parse().core.top < 0) return false;
    return automaton_.find_expected() &&
           move_first_viable(PZ_TRACE_INSERTED, PZ_TRACE_DROP_FAILED) != 0;
  }

  // Returns the number of the token, or 0. It does not go by the mask, which a traced lookahead
  // overwrites.
  int move_first_viable(int success_event, int failure_event) {
    for (int number = PZ_TOKEN_ERROR; number <= parse().core.highest_token; ++number) {
      // A cheap test on the states sorts out most numbers before the full trial, which reads
      // tokens.
      if (!automaton_.would_shift(number)) continue;
      // A local token will do, since the stack stores no tokens after an error.
      pztoken candidate = parse().own_token(number);
      if (move_if_viable(candidate)) {
        reporter().trace_token(success_event, number);
        return number;
      }
      reporter().trace(failure_event);
    }
    return 0;
  }

  // Tries the candidate and two tokens after it inside an outer trial, in which the trials of
  // try_token() nest. Stack and mode are then restored and the tokens pushed back, last read
  // first, so the source gives them again in order.
  bool move_if_viable(pztoken& candidate) {
    const Checkpoint checkpoint = parse().begin_trial();
    auto& read = parse().held().lookahead;
    int count = 0;
    bool viable = move_if_it_fits(candidate);
    // After an acceptance no further token is needed, and the candidate counts as viable.
    while (viable && count < HeldTokens::kLookahead && context_.mode != PZ_MODE_ACCEPTED) {
      read[count] = parse().read_token();
      viable = move_if_it_fits(*read[count++]);
    }
    parse().end_trial(checkpoint);
    while (count > 0) give_back(read[--count]);
    // The move is repeated after the trial has ended, so this time it lasts.
    if (viable) move(candidate);
    return viable;
  }

  bool move_if_it_fits(pztoken& token) {
    // A token that would fit only as the keyword's substitute is refused here, before plan() could
    // exchange it.
    if (!automaton_.try_token(parse().number_of(token))) return false;
    move(token);
    return context_.mode != PZ_MODE_STOPPED;
  }

  Automaton<Context> automaton_;
  Context& context_;
  pztoken* offending_;
};

}  // namespace tessel::parse_driver
