// One pass over both texts, a group at a time: a letter with the accents after it. A difference of
// letters decides at once; of the others it only notes that there is one, and levels.cpp orders
// them.
#include "collation/multilingual/multilingual.h"

namespace tessel::collation::multilingual {
namespace {

// Ordering has to read past a lesser difference, because a later letter can still overrule it.
// Matching can stop at the first one that counts.
enum class Aim : bool { kOrder, kMatch };

template <typename Second>
class Walk {
 public:
  Walk(const Rules& rules, Stream& first, Second& second, Aim aim)
      : rules_(rules), first_(first), second_(second), aim_(aim) {
    mark_end();
  }

  Comparison run() {
    if (is_piece() && (rules_.flags & LX_MATCH_MAY_START_IGNORABLE) == 0 && first_.offset() == 0 &&
        is_punctuation(first_.head()) && rules_.levels != Levels::kAll) {
      if (const std::optional<Comparison> result = start_on_punctuation()) return *result;
    }
    while (aim_ == Aim::kOrder || !differs_) {
      const ub4 a = first_.head();
      const ub4 b = second_.head();
      // Punctuation is dealt with before letters, so that a letter waits while the other side
      // passes its marks. If "-" is punctuation, "a-b" and "ab" pop the "-" alone, and then b
      // meets b.
      if (is_punctuation(a) || is_punctuation(b)) {
        if (b == 0 && aim_ == Aim::kMatch && ends_on_boundary_ && stops_before_punctuation()) {
          return {1, Comparison::kLeading, end_, second_.offset()};
        }
        pass_punctuation(a, b);
      } else if (is_accent(a) || is_accent(b)) {
        pass_accents();
      } else if (a == 0 || b == 0) {
        return finish(a != 0, b != 0);
      } else if (primary_of(a) != primary_of(b)) {
        return found(a > b ? 1 : -1, Comparison::kPrimary);
      } else {
        compare_group(a, b);
      }
    }
    return found(1, Comparison::kLesser);
  }

 private:
  bool is_piece() const { return (rules_.flags & LX_MATCH_PIECE) != 0; }
  bool punctuation_counts() const {
    return rules_.levels == Levels::kAll || rules_.punctuation_always_counts;
  }
  bool stops_before_punctuation() const { return punctuation_counts() || is_piece(); }

  Comparison found(sb4 order, Comparison::Cause cause) const {
    return {order, cause, first_.offset(), second_.offset()};
  }
  void mark_end() {
    end_ = first_.offset();
    ends_on_boundary_ = first_.at_boundary();
    past_end_ = false;
  }

  // A piece does not start on punctuation that the pattern lacks; but a pattern of nothing else
  // matches any one such character.
  std::optional<Comparison> start_on_punctuation() {
    // `wanted` stays fixed, so a pattern that opens with the text's own mark loses nothing, and
    // another one loses all its leading punctuation. Text "-a" against "!" then ends after the
    // "-"; against "!a" a difference is noted, which stops a match before its first step.
    const ub4 wanted = second_.head();
    while (is_punctuation(second_.head()) && wanted != first_.head()) second_.pop();
    if (second_.head() == 0) {
      return Comparison{1, Comparison::kLeading, first_.element_end(), second_.offset()};
    }
    differs_ |= wanted != first_.head();
    return std::nullopt;
  }

  void pass_punctuation(ub4 a, ub4 b) {
    // Punctuation after the end of the second text is not noted as a difference here. trails_
    // keeps it, and finish() decides whether the second text is then equal or only leads.
    differs_ |= a != b && b != 0 && punctuation_counts();
    if (is_punctuation(a)) first_.pop();
    if (is_punctuation(b)) second_.pop();
    // Equal marks extend the answered end only while nothing unanswered lies before them. Once
    // past_end_ is set, it takes a later letter or accent to mark an end again.
    if (a == b && !past_end_) return mark_end();
    past_end_ = true;
    trails_ |= b == 0;
  }

  void compare_group(ub4 a, ub4 b) {
    differs_ |= rules_.levels == Levels::kAll && a != b;
    first_.pop();
    second_.pop();
    pass_accents(secondary_of(a) != secondary_of(b));
  }

  // Accents are paired in order, and one left over on either side is a difference. They are all
  // read even once a difference is known, so that the end marked afterwards lies behind them.
  void pass_accents(bool differ = false) {
    for (; is_accent(first_.head()) && is_accent(second_.head()); first_.pop(), second_.pop()) {
      differ |= secondary_of(first_.head()) != secondary_of(second_.head());
    }
    for (; is_accent(first_.head()); first_.pop()) differ = true;
    for (; is_accent(second_.head()); second_.pop()) differ = true;
    differs_ |= differ && rules_.levels != Levels::kPrimary;
    mark_end();
  }

  Comparison finish(bool first_has_letter, bool second_has_letter) const {
    if (second_has_letter) return found(-1, Comparison::kLength);
    if (differs_ && !first_has_letter) return found(1, Comparison::kLesser);
    if (!first_has_letter && !(trails_ && punctuation_counts())) {
      // Punctuation that did not count has been read by now, and a piece leaves it out: its end is
      // that of the last answered value, not the place the stream has reached.
      const size_t end = is_piece() && ends_on_boundary_ ? end_ : first_.offset();
      return {0, Comparison::kEqual, end, second_.offset()};
    }
    if (differs_ || !ends_on_boundary_) return found(1, Comparison::kLength);
    return {1, Comparison::kLeading, end_, second_.offset()};
  }

  const Rules& rules_;
  Stream& first_;
  Second& second_;
  Aim aim_;
  bool differs_ = false;  // at a lesser level that counts
  // Where, in the first text, the last value ends that the second has answered.
  size_t end_;
  bool ends_on_boundary_;
  bool past_end_;        // punctuation has been passed since
  bool trails_ = false;  // the first text has punctuation after the end of the second
};

// A place in the common start at which both texts begin a group, whatever came before.
size_t safe_start(MultilingualView sort, const Source& text1, const Source& text2) {
  if (sort.has(locale::kMultilingualContractions | locale::kMultilingualJamo)) return 0;
  const auto has_letter = [&](const Source& text, size_t offset) {
    return is_letter(first_value(sort, text.at(offset).peek().value));
  };
  size_t offset = common_characters(text1, text2);
  while (offset != 0) {
    // Steps back a character at a time until letters stand on both sides of the place, so that it
    // parts no letter from its accents. With "ab" and "ab" plus a combining accent, two characters
    // are common, but the accent rules out that place and the start falls back to b.
    const size_t before = text1.boundary_at(offset - 1);
    const bool adjacent = before + text1.at(before).peek().width == offset;
    if (adjacent && has_letter(text1, before) && has_letter(text1, offset) &&
        has_letter(text2, offset))
      break;
    offset = before;
  }
  return offset;
}

}  // namespace

Comparison compare(const Rules& rules, const Source& text1, const Source& text2) {
  if (are_identical(text1, text2)) return {0, Comparison::kEqual, text1.size(), text2.size()};
  const size_t start = safe_start(rules.sort, text1, text2);
  const Source rest1 = start != 0 ? text1.at(start) : text1;
  const Source rest2 = start != 0 ? text2.at(start) : text2;
  Stream first(rules.sort, rest1, rules.composes, rules.glo);
  Stream second(rules.sort, rest2, rules.composes, rules.glo);
  Comparison result = Walk(rules, first, second, Aim::kOrder).run();
  if (result.cause != Comparison::kLesser) return result;
  // The walk gives order 1 to a lesser difference, and the weights now supply the real one. If
  // they agree the texts are equal, except for a piece, which keeps the 1.
  if (const sb4 order = compare_lesser_levels(rules, rest1, rest2)) {
    result.order = order;
  } else if ((rules.flags & LX_MATCH_PIECE) == 0) {
    result = {0, Comparison::kEqual, result.consumed1, result.consumed2};
  }
  return result;
}

std::optional<size_t> match_start(const Rules& rules, const Source& text, ValueList pattern) {
  Stream stream(rules.sort, text, rules.composes, rules.glo);
  const Comparison result = Walk(rules, stream, pattern, Aim::kMatch).run();
  // A pattern that is answered by no character at all is not a match.
  return result.is_match() && result.consumed1 != 0 ? std::optional(result.consumed1)
                                                    : std::nullopt;
}

}  // namespace tessel::collation::multilingual

using namespace tessel::collation;

sb4 lxoUcCmp(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 flags, ub1 level,
             size_t* consumed1, size_t* consumed2, lxcollid collation, lxglo* glo) {
  const Collator collator(*cursor1->handle, collation, *glo);
  return multilingual::compare({collator, flags, level}, collator.source(*cursor1, length1, flags),
                               collator.source(*cursor2, length2, flags))
      .report(consumed1, consumed2);
}
