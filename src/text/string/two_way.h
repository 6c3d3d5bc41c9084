// Finding one sequence of symbols in another, in time linear in both and without memory: Crochemore
// and Perrin's two-way algorithm, on places that only move forwards, since characters of varying
// width cannot be indexed.
//
// The pattern is cut in two at a critical place. The right part is compared first, and a mismatch
// there moves the pattern past all that was compared. Only when it matches is the left part
// compared, and the pattern then moves by its period.
#pragma once

#include <algorithm>
#include <concepts>
#include <cstdint>
#include <functional>

namespace tessel::text {

// Equal for what matches. The order of symbols is of no consequence.
using Symbol = uint64_t;
inline constexpr Symbol kNoSymbol = 0;

// A place in a sequence. At the end, next() keeps giving kNoSymbol.
template <typename S>
concept Symbols = std::copyable<S> && requires(S place) {
  { place.next() } -> std::same_as<Symbol>;
};

template <Symbols S>
class TwoWaySearch {
 public:
  // The pattern is not empty.
  explicit TwoWaySearch(const S& pattern)
      : pattern_(pattern), at_cut_(pattern), at_overlap_(pattern) {
    for (S rest = pattern; rest.next() != kNoSymbol;) ++length_;
    const Suffix greatest = last_suffix(std::less());
    const Suffix least = last_suffix(std::greater());
    const Suffix right = greatest.start > least.start ? greatest : least;
    cut_ = right.start;
    period_ = right.period;
    skip(at_cut_, cut_);
    S repeated = pattern;
    skip(repeated, period_);
    if (begins_with_left_part(repeated)) {
      overlap_ = length_ - period_;
    } else {
      period_ = std::max(cut_, length_ - cut_) + 1;  // no nearer place can match
    }
    skip(at_overlap_, overlap_);
  }

  // Offers each occurrence in turn, overlapping ones too, as the places of its start and its end,
  // until `accept` takes one. The text is read no further than that end.
  template <std::predicate<const S&, const S&> Accept>
  bool find(S start, Accept accept) const {
    S ahead = start;
    skip(ahead, cut_);
    size_t lag = 0;    // by which `start` is behind the place that is being tried
    size_t known = 0;  // symbols that match there already: none, or at least the left part
    while (true) {
      S wanted = known != 0 ? at_overlap_ : at_cut_;
      size_t matched = std::max(known, cut_);
      for (; matched < length_; ++matched) {
        const Symbol symbol = ahead.next();
        if (symbol == kNoSymbol) return false;
        if (symbol != wanted.next()) break;
      }
      if (matched < length_) {
        lag += matched - cut_ + 1;
        known = 0;
        continue;
      }
      skip(start, lag);
      if ((known != 0 || begins_with_left_part(start)) && accept(start, ahead)) return true;
      lag = period_;
      known = overlap_;
      if (known == 0) skip(ahead, period_ + cut_ - length_);
    }
  }

 private:
  struct Suffix {
    size_t start = 0;
    size_t period = 1;
  };

  static void skip(S& place, size_t count) {
    while (count > 0 && place.next() != kNoSymbol) --count;
  }

  bool begins_with_left_part(S text) const {
    S wanted = pattern_;
    for (size_t count = 0; count < cut_; ++count) {
      if (text.next() != wanted.next()) return false;
    }
    return true;
  }

  // The suffix of the pattern that sorts last. The best so far is compared with a later rival.
  template <typename Order>
  Suffix last_suffix(Order precedes) const {
    Suffix best;
    size_t rival = 1;
    size_t matched = 0;
    S at_best = pattern_;
    S at_rival = pattern_;
    at_rival.next();
    S in_best = at_best;
    S in_rival = at_rival;
    for (Symbol of_rival; (of_rival = in_rival.next()) != kNoSymbol;) {
      const Symbol of_best = in_best.next();
      ++matched;
      if (of_best == of_rival && matched < best.period) continue;
      if (precedes(of_best, of_rival)) {
        best = {rival++, 1};
        at_best = at_rival;
        at_rival.next();
      } else {
        rival += matched;
        at_rival = in_rival;
        if (of_best != of_rival) best.period = rival - best.start;
      }
      matched = 0;
      in_best = at_best;
      in_rival = at_rival;
    }
    return best;
  }

  S pattern_;
  S at_cut_;
  S at_overlap_;
  size_t length_ = 0;
  size_t cut_ = 0;
  size_t period_ = 0;
  size_t overlap_ = 0;  // of the pattern with itself one period on; 0 unless it is periodic
};

}  // namespace tessel::text
