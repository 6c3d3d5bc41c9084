// A pattern as a graph. An expression is a number that stands for a term, whose operands are other
// expressions. Asking twice for one term gives one expression, even after that has been rewritten
// to another term: this is how unrolling a loop comes to an end.
//
//   const Expression star = store.make({Kind::kStar, 0, {a}});
//   store.rewrite(star, {Kind::kAlternation, 0, {plus, kEmpty}});
//   store.make({Kind::kStar, 0, {a}});                                    // star again
#pragma once

#include <array>

#include "base/owned_memory.h"

namespace tessel::regex {

using Expression = uint16_t;

inline constexpr size_t kMaxExpressions = 1280;
inline constexpr Expression kEmpty = 0;  // as a state, the accepting one

enum class Kind : uint8_t {
  // The atoms, which become arcs, and their operands.
  kLiteral,  // these two: the start and the length of a text
  kList,
  kAny,
  kStartAnchor,
  kEndAnchor,
  kBackReference,
  kInterval,  // counter, lower bound, upper bound
  kGroup,     // number

  kNothing,
  kAlternation,
  kConcatenation,
  kStar,
  kPlus,
  kQuestion,
  kCountedStar,  // these two: the loop of an interval, whose check arc decides about laziness
  kCountedPlus
};

struct Term {
  Kind kind;
  uint8_t flags = 0;  // those of an atom's arc; LXREG_INTERVAL_LAZY for a quantifier
  std::array<uint16_t, 3> operands = {};

  bool is_atom() const { return kind < Kind::kNothing; }
  Expression left() const { return operands[0]; }
  Expression right() const { return operands[1]; }
  bool operator==(const Term&) const = default;
};

class ExpressionStore {
 public:
  ExpressionStore();

  // When the store or memory runs out these do nothing, make() gives kEmpty, and full() says so.
  Expression make(Term term);
  void rewrite(Expression expression, Term term);
  bool full() const { return full_; }

  Expression either(Expression first, Expression second) {
    return make({Kind::kAlternation, 0, {first, second}});
  }
  Expression then(Expression first, Expression second) {
    return make({Kind::kConcatenation, 0, {first, second}});
  }

  Term term(Expression expression) const { return entries_[entry_of_[expression]].term; }

 private:
  static constexpr size_t kBuckets = 512;
  static constexpr uint16_t kNoEntry = UINT16_MAX;

  struct Entry {
    Term term;
    Expression first_made_for;
    uint16_t next_in_bucket;
  };

  uint16_t find_or_add(Term term, Expression made_for);

  SmallVector<Entry, 256> entries_;
  std::array<uint16_t, kBuckets> buckets_;
  std::array<uint16_t, kMaxExpressions> entry_of_;
  size_t count_ = 0;
  bool full_ = false;
};

}  // namespace tessel::regex
