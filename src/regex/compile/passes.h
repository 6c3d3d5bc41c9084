// The passes of the compiler, in their order. Those that can fail return 0 or an LXREG_ERROR_*.
#pragma once

#include "base/byte_writer.h"
#include "regex/compile/expressions.h"
#include "regex/compile/lexer.h"

namespace tessel::regex {

// Builds the pattern's expression, and counts its groups and intervals in `regex`.
sb4 parse(Lexer& lexer, ExpressionStore& store, lxregex& regex, Expression& whole);

// The expressions that are states of the automaton, in the order of their numbers.
class States {
 public:
  States() { numbers_.fill(kNone); }

  // False when there are too many.
  bool add(Expression expression) {
    if (numbers_[expression] != kNone) return true;
    if (count_ == LXREG_MAX_STATES) return false;
    numbers_[expression] = count_;
    expressions_[count_++] = expression;
    return true;
  }

  size_t count() const { return count_; }
  Expression operator[](size_t number) const { return expressions_[number]; }
  uint16_t number_of(Expression expression) const { return numbers_[expression]; }

 private:
  static constexpr uint16_t kNone = UINT16_MAX;

  std::array<Expression, LXREG_MAX_STATES> expressions_;
  std::array<uint16_t, kMaxExpressions> numbers_;
  size_t count_ = 0;
};

// Rewrites until every state is a choice among: nothing, an atom, and an atom followed by a state.
sb4 reduce(ExpressionStore& store, Expression whole, bool prefers_short, States& states);

// Gives `regex` its state table and its program, with one arc for each choice.
sb4 generate(const Lexer& lexer, const ExpressionStore& store, const States& states,
             lxregex& regex);

// For generate(): the entries for the members of a bracket expression, without its ^.
sb4 write_list_entries(const Lexer& lexer, Symbols members, size_t bracket_bytes, ByteWriter& out);

// LXREG_ANCHORED, LXREG_LEADING_LOOP or 0, for a generated program.
ub4 start_up_flags(const lxregex& regex);

}  // namespace tessel::regex
