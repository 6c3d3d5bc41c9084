/*
 * Keeps each distinct term once in a chained hash table, and maps expression numbers to its
 * entries. make() and rewrite() share find_or_add(), which records the expression that a new term
 * was made for.
 */
#include "regex/compile/expressions.h"

namespace tessel::regex {

ExpressionStore::ExpressionStore() {
  buckets_.fill(kNoEntry);
  // Must come first: it thereby gets number 0, which is kEmpty.
  make({Kind::kNothing});
}

Expression ExpressionStore::make(Term term) {
  const uint16_t entry = find_or_add(term, count_);
  if (entry == kNoEntry) return kEmpty;
  const Expression expression = entries_[entry].first_made_for;
  if (expression == count_) entry_of_[count_++] = entry;
  return expression;
}

void ExpressionStore::rewrite(Expression expression, Term term) {
  const uint16_t entry = find_or_add(term, expression);
  if (entry != kNoEntry) entry_of_[expression] = entry;
}

uint16_t ExpressionStore::find_or_add(Term term, Expression made_for) {
  size_t hash = static_cast<size_t>(term.kind);
  for (const uint16_t operand : term.operands) hash = hash * 37 + operand;
  uint16_t& bucket = buckets_[hash % kBuckets];
  for (uint16_t entry = bucket; entry != kNoEntry; entry = entries_[entry].next_in_bucket) {
    if (entries_[entry].term == term) return entry;
  }

  // Once full, the store still finds old terms but adds none.
  full_ = full_ || made_for == kMaxExpressions || entries_.size() == kNoEntry ||
          !entries_.push_back({term, made_for, bucket});
  if (full_) return kNoEntry;
  bucket = entries_.size() - 1;
  return bucket;
}

}  // namespace tessel::regex
