// From an expression to the states of an automaton, by rewriting in place. Concatenations are
// turned to the right and quantifiers unrolled once, until each choice begins with an atom; what
// follows that atom is a state, and is treated likewise. The order of an alternation's operands is
// the order of preference, which is all that tells a greedy quantifier from a lazy one.
#include <tesselcore/regex_program.h>

#include "regex/compile/passes.h"
#include "regex/compile/work_stack.h"

namespace tessel::regex {
namespace {

class Reduction {
 public:
  Reduction(ExpressionStore& store, bool prefers_short, States& states)
      : store_(store), states_(states), prefers_short_(prefers_short) {}

  bool reduce(Expression state) {
    for (work_.push(state); work_.size() != 0;) {
      const Expression expression = work_.top();
      if (reduced_[expression]) {
        work_.pop();
      } else if (!examine(expression) || store_.full() || work_.overflowed()) {
        return false;
      }
    }
    return true;
  }

 private:
  // Far more than a store's expressions can need, unless some stand for nothing but each other.
  static constexpr size_t kMaxRewrites = 64 * kMaxExpressions;

  bool examine(Expression expression) {
    const Term term = store_.term(expression);
    const bool is_concatenation = term.kind == Kind::kConcatenation;
    if (term.is_atom() || (is_concatenation && store_.term(term.left()).is_atom())) {
      reduced_[expression] = true;
      return states_.add(is_concatenation ? term.right() : kEmpty);
    }
    if (term.kind == Kind::kNothing || term.kind == Kind::kAlternation) {
      reduced_[expression] = true;
      if (term.kind == Kind::kAlternation) {
        work_.push(term.left());
        work_.push(term.right());
      }
      return true;
    }
    store_.rewrite(expression, is_concatenation ? unrolled_before(store_.term(term.left()),
                                                                  term.right(), expression)
                                                : unrolled_alone(term));
    return ++rewrites_ < kMaxRewrites;
  }

  // A quantifier with nothing after it.
  Term unrolled_alone(Term quantifier) {
    const Expression body = quantifier.left();
    const auto same_body = [&](Kind kind) { return store_.make({kind, quantifier.flags, {body}}); };
    switch (quantifier.kind) {
      case Kind::kStar: return choice(quantifier, same_body(Kind::kPlus), kEmpty);
      case Kind::kCountedStar: return choice(quantifier, same_body(Kind::kCountedPlus), kEmpty);
      case Kind::kPlus: return concatenation(body, same_body(Kind::kStar));
      case Kind::kCountedPlus: return concatenation(body, same_body(Kind::kCountedStar));
      default: return choice(quantifier, body, kEmpty);
    }
  }

  // `whole` is `head` followed by `rest`.
  Term unrolled_before(Term head, Expression rest, Expression whole) {
    const Expression body = head.left();
    switch (head.kind) {
      case Kind::kAlternation:
        return {Kind::kAlternation, 0, {store_.then(body, rest), store_.then(head.right(), rest)}};
      case Kind::kConcatenation: return concatenation(body, store_.then(head.right(), rest));
      case Kind::kStar:
      case Kind::kCountedStar: return choice(head, store_.then(body, whole), rest);
      case Kind::kPlus:
      case Kind::kCountedPlus: return concatenation(body, store_.make(choice(head, whole, rest)));
      case Kind::kQuestion: return choice(head, store_.then(body, rest), rest);
      default: return store_.term(rest);
    }
  }

  static Term concatenation(Expression first, Expression second) {
    return {Kind::kConcatenation, 0, {first, second}};
  }

  Term choice(Term quantifier, Expression once_more, Expression enough) const {
    const bool counted =
        quantifier.kind == Kind::kCountedStar || quantifier.kind == Kind::kCountedPlus;
    if (!counted && (prefers_short_ || (quantifier.flags & LXREG_INTERVAL_LAZY))) {
      std::swap(once_more, enough);
    }
    return {Kind::kAlternation, 0, {once_more, enough}};
  }

  ExpressionStore& store_;
  States& states_;
  const bool prefers_short_;
  WorkStack work_;
  std::bitset<kMaxExpressions> reduced_;
  size_t rewrites_ = 0;
};

}  // namespace

sb4 reduce(ExpressionStore& store, Expression whole, bool prefers_short, States& states) {
  Reduction reduction(store, prefers_short, states);
  states.add(whole);
  for (size_t number = 0; number < states.count(); ++number) {
    if (!reduction.reduce(states[number])) return LXREG_ERROR_TOO_COMPLEX;
  }
  return 0;
}

}  // namespace tessel::regex
