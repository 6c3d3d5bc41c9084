// The order of accents, and of case and punctuation, between texts whose letters agree. It is that
// of their keys: each level is a row of weights in which an unmapped character, such as an
// ideograph, takes no place, so that "一,丁" and "一丁!" are ordered by "," and "!".
#include "base/integers.h"
#include "collation/multilingual/multilingual.h"

namespace tessel::collation::multilingual {
namespace {

bool has_secondary(ub4 value) { return !is_punctuation(value) && !is_primary_only(value); }
bool has_tertiary(ub4 value) { return !is_accent(value) && !is_primary_only(value); }

// The values of a text that have a weight at one level.
template <bool (*kHasWeight)(ub4)>
class Row {
 public:
  Row(const Rules& rules, const Source& text)
      : stream_(rules.sort, text, rules.composes, rules.glo) {
    pass_others();
  }

  // 0 at the end of the text.
  ub4 head() const { return stream_.head(); }
  void pop() {
    if (head() != 0) stream_.pop();
    pass_others();
  }

 private:
  void pass_others() {
    while (head() != 0 && !kHasWeight(head())) stream_.pop();
  }

  Stream stream_;
};

// Passes the accents of one letter in both texts. Their first difference counts.
sb4 compare_accents(Row<has_secondary>& first, Row<has_secondary>& second) {
  sb4 order = 0;
  for (; is_accent(first.head()) && is_accent(second.head()); first.pop(), second.pop()) {
    if (order == 0) order = (secondary_of(first.head()) - secondary_of(second.head())) * 256;
  }
  if (order == 0) order = is_accent(first.head()) - is_accent(second.head());
  while (is_accent(first.head())) first.pop();
  while (is_accent(second.head())) second.pop();
  return order;
}

sb4 compare_secondaries(const Rules& rules, const Source& text1, const Source& text2) {
  const bool last_letter_decides = rules.sort.has(locale::kMultilingualReverseSecondary);
  Row<has_secondary> first(rules, text1);
  Row<has_secondary> second(rules, text2);
  sb4 order = 0;
  for (; first.head() != 0 || second.head() != 0; first.pop(), second.pop()) {
    if (const sb4 of_letter = compare_accents(first, second)) order = of_letter;
    if (order != 0 && !last_letter_decides) break;
  }
  return order;
}

// Below the full strength only punctuation counts, and its place among the letters.
sb4 compare_tertiaries(const Rules& rules, const Source& text1, const Source& text2) {
  const auto weight_of = [&](ub4 value) {
    return rules.levels == Levels::kAll || is_punctuation(value) ? tertiary_of(value) : 0;
  };
  Row<has_tertiary> first(rules, text1);
  Row<has_tertiary> second(rules, text2);
  for (;; first.pop(), second.pop()) {
    const ub4 a = first.head();
    const ub4 b = second.head();
    if (a == 0 || b == 0) return order_of(a, b);
    if (const sb4 difference = weight_of(a) - weight_of(b)) {
      return is_punctuation(a) == is_punctuation(b) ? difference : order_of(difference, 0);
    }
  }
}

}  // namespace

sb4 compare_lesser_levels(const Rules& rules, const Source& text1, const Source& text2) {
  const sb4 order = rules.levels != Levels::kPrimary ? compare_secondaries(rules, text1, text2) : 0;
  if (order != 0 || (rules.levels != Levels::kAll && !rules.punctuation_always_counts))
    return order;
  return compare_tertiaries(rules, text1, text2);
}

}  // namespace tessel::collation::multilingual
