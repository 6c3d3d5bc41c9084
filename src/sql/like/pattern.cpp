/*
 * Splits a LIKE pattern into elements from either end, shortening the caller's slice past each
 * one, so that repeated calls walk the whole pattern. Going forwards, an escape is met before what
 * it escapes; going backwards, the escapes before a unit have to be counted first.
 */
#include "sql/like/pattern.h"

namespace tessel::sql {

// An escape that ends the pattern fails too, as the unit after it is empty and so not special.
bool PatternSyntax::has_valid_escapes(Slice pattern) const {
  while (!escape_.empty() && !pattern.empty()) {
    if (is_escape(units_.take_even_if_cut(pattern)) && !is_special(units_.take(pattern))) {
      return false;
    }
  }
  return true;
}

Element PatternSyntax::take_first(Slice& pattern, Escaped escaped) const {
  Slice start = pattern;
  ByteSpan last = units_.take_even_if_cut(pattern);
  if (!is_escape(last)) {
    const Element::Kind kind = wildcard_kind(last);
    // An escape that ends the pattern skips both branches and starts the run itself.
    if (kind != Element::kRun) return {kind, {}};
  } else if (!pattern.empty()) {
    start = pattern;
    last = units_.take_even_if_cut(pattern);
    if (escaped == Escaped::kAlone) return {Element::kEscaped, start.first(last.size())};
  }
  for (Slice ahead = pattern; !ahead.empty(); pattern = ahead) {
    const ByteSpan next = units_.take_even_if_cut(ahead);
    // The special unit stays in the pattern for the next call: with escape "\", "a\%b" gives "a",
    // then "%b".
    if (is_special(next)) break;
    last = next;
  }
  return {Element::kRun, start.first(start.distance_to({last}) + last.size())};
}

// Whether an odd number of escapes ends the pattern, so that the unit after it is escaped.
bool PatternSyntax::ends_in_escaping(ByteSpan pattern) const {
  // Escapes pair up from the left, so "a\\" escapes nothing after it, but "a\\\" does.
  bool odd = false;
  while (!escape_.empty() && is_escape(pattern.last(units_.last_width(pattern)))) {
    pattern = pattern.first(pattern.size() - escape_.size());
    odd = !odd;
  }
  return odd;
}

Element PatternSyntax::take_last(Slice& pattern) const {
  const ByteSpan whole = pattern.bytes();
  while (!pattern.empty()) {
    const bool is_last = pattern.size() == whole.size();
    const ByteSpan unit = pattern.bytes().last(units_.last_width(pattern.bytes()));
    const Slice before = pattern.first(pattern.size() - unit.size());
    if (ends_in_escaping(before.bytes())) {
      pattern = before.first(before.size() - escape_.size());
      return {Element::kRun, {whole.subspan(before.size())}};
    }
    // Testing for the escape first keeps a wildcard character that serves as the escape from
    // counting as a wildcard.
    const Element::Kind kind = is_escape(unit) ? Element::kRun : wildcard_kind(unit);
    // A wildcard met after ordinary units ends the run and is left for the next call.
    if (kind != Element::kRun && !is_last) break;
    pattern = before;
    if (kind != Element::kRun) return {kind, {}};
  }
  return {Element::kRun, {whole.subspan(pattern.size())}};
}

}  // namespace tessel::sql
