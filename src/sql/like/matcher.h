// The one LIKE matcher, over units (units.h) and an equality (equality.h).
//
// Percent signs cut a pattern into a prefix, pieces and a suffix. The prefix is matched at the
// start of the text and, where bytes can be compared backwards, the suffix at its end. Each piece
// is then put at its leftmost place after the one before. That leaves the most room for the others,
// so no piece is ever moved again, and the time is at worst the product of the two lengths.
// Elsewhere the suffix is one more piece, which has to end with the text: weights are read only
// forwards, if possible from a little before the end. In binary, a suffix without wildcards is
// still looked for only there.
#pragma once

#include <utility>

#include "sql/equality.h"
#include "sql/like/pattern.h"

namespace tessel::sql {

struct MatcherOptions {
  bool escaped_by_bytes = false;    // also under a collation
  const sb4* skip_table = nullptr;  // for the only piece, which is then taken literally
};

// Quick search: the byte just after the window tells how far the window can move.
inline bool occurs_by_skipping(ByteSpan text, ByteSpan piece, const sb4* skip_table) {
  for (size_t at = 0; at + piece.size() <= text.size();) {
    const size_t end = at + piece.size();
    if (same_unit(text.subspan(at, piece.size()), piece)) return true;
    if (end == text.size()) break;
    at += std::max(skip_table[text[end]], 1);
  }
  return false;
}

template <typename Equality>
class Matcher {
 public:
  Matcher(const PatternSyntax& syntax, const Equality& equality, MatcherOptions options)
      : syntax_(syntax), units_(syntax.units()), equality_(equality), options_(options) {}

  bool matches(Slice text, Slice pattern) const {
    from_character(text);
    const Outcome prefix = match_piece(text, pattern, Element::kUnderscore);
    if (prefix != Outcome::kAtPercent) return prefix == Outcome::kAtEnd;
    if constexpr (kMatchesEnds) {
      if (units_.steps_back()) {
        if (!match_suffix(text, pattern)) return false;
        if (options_.skip_table != nullptr && pattern.size() > 1) {
          return occurs_by_skipping(text.bytes(), pattern.first(pattern.size() - 1).bytes(),
                                    options_.skip_table);
        }
      }
    }
    while (!pattern.empty()) {
      if (!place_piece(text, pattern)) return false;
    }
    return true;
  }

 private:
  static constexpr bool kMatchesEnds = requires(const Equality& equality, Slice text) {
    equality.match_end(text, text);
  };

  static constexpr bool kFindsTails = requires(const Equality& equality, Slice text) {
    equality.tail_for(text, text.size());
  };

  // A search that began inside a character would be out of step with all that follow.
  Slice from_character(Slice text) const {
    if constexpr (kFindsTails) return equality_.from_character(text);
    return text;
  }

  // In a run, a collation could pass over an escaped character as ignorable.
  static constexpr Escaped kEscaped = Equality::kExact ? Escaped::kBeginsRun : Escaped::kAlone;

  enum class Outcome : uint8_t { kMismatch, kAtPercent, kAtEnd };

  // The first run for which a try of a piece passed ignorable characters, and where that led. The
  // tries from all of a stretch of blanks lead to one place, and would fail alike from there on.
  struct Lead {
    const uint8_t* run = nullptr;
    const uint8_t* place = nullptr;

    bool operator==(const Lead&) const = default;
  };

  Lead lead_of(Slice text, const Element& element) const {
    if constexpr (!Equality::kExact) {
      if (element.kind != Element::kRun) return {};
      const uint8_t* place = equality_.lead_of(text, element.literal);
      if (place != nullptr) return {element.literal.bytes().data(), place};
    }
    return {};
  }

  bool equals_escaped(Slice unit, Slice escaped) const {
    if (unit.empty()) return false;
    return options_.escaped_by_bytes ? same_unit(unit.bytes(), escaped.bytes())
                                     : equality_.equal(unit, escaped);
  }

  // Takes what matches an element other than a percent sign off the start of the text.
  bool match_element(Slice& text, const Element& element) const {
    if (element.kind == Element::kRun) {
      const std::optional<size_t> length = equality_.match_start(text, element.literal);
      if (length) text = units_.after(text, *length);
      return length.has_value();
    }
    const Slice unit = text.first(units_.width(text));
    units_.take(text);
    return element.kind == Element::kUnderscore ? !unit.empty()
                                                : equals_escaped(unit, element.literal);
  }

  // Whether nothing is left of the text but what the pattern's `last` element may end with.
  bool is_used_up(Slice text, Element::Kind last) const {
    if constexpr (!Equality::kExact) {
      if (!text.empty() && last != Element::kUnderscore) return equality_.is_ignorable(text);
    }
    return text.empty();
  }

  // Moves both on in step from the element `last`, over the next percent sign or to their ends.
  // `tried` is the lead of an earlier try, and becomes that of this one.
  Outcome match_piece(Slice& text, Slice& pattern, Element::Kind last,
                      Lead* tried = nullptr) const {
    for (Lead lead; !pattern.empty();) {
      const Element element = syntax_.take_first(pattern, kEscaped);
      if (element.kind == Element::kPercent) return Outcome::kAtPercent;
      if (tried != nullptr && lead == Lead() && (lead = lead_of(text, element)) != Lead() &&
          std::exchange(*tried, lead) == lead) {
        return Outcome::kMismatch;
      }
      if (!match_element(text, element)) return Outcome::kMismatch;
      last = element.kind;
    }
    return is_used_up(text, last) ? Outcome::kAtEnd : Outcome::kMismatch;
  }

  // Takes the suffix off the end of both. What is left of the pattern is empty or ends in "%".
  bool match_suffix(Slice& text, Slice& pattern) const {
    for (Slice before = pattern; !before.empty(); pattern = before) {
      const Element element = syntax_.take_last(before);
      if (element.kind == Element::kPercent) break;
      if (text.empty()) return false;
      const std::optional<size_t> length = element.kind == Element::kRun
                                               ? equality_.match_end(text, element.literal)
                                               : units_.last_width(text.bytes());
      if (!length) return false;
      text = text.first(text.size() - *length);
    }
    return true;
  }

  bool has_percent(Slice pattern) const {
    while (!pattern.empty()) {
      if (syntax_.take_first(pattern, kEscaped).kind == Element::kPercent) return true;
    }
    return false;
  }

  // What follows the first run of a piece: so many underscores, and a run if that is not empty.
  struct Sequel {
    size_t gap = 0;
    Slice run;
  };

  Sequel sequel_in(Slice pattern) const {
    Sequel sequel;
    while (!pattern.empty() && sequel.run.empty()) {
      const Element element = syntax_.take_first(pattern, kEscaped);
      if (element.kind == Element::kPercent) break;
      if (element.kind == Element::kUnderscore) ++sequel.gap;
      sequel.run = element.literal;
    }
    return sequel;
  }

  bool begins_with(Slice text, const Sequel& sequel) const {
    for (size_t left = sequel.gap; left > 0; --left) {
      if (units_.take(text).empty()) return false;
    }
    return sequel.run.empty() || equality_.match_start(text, sequel.run);
  }

  // Whether a text has all the runs of the pattern's first piece, wherever they stand.
  bool has_runs(Slice text, Slice pattern) const {
    while (!pattern.empty()) {
      const Element element = syntax_.take_first(pattern, kEscaped);
      if (element.kind == Element::kPercent) break;
      if (element.kind == Element::kRun && !equality_.find(text, element.literal)) return false;
    }
    return true;
  }

  // Moves both past the leftmost match of the pattern's first piece.
  bool place_piece(Slice& text, Slice& pattern) const {
    const Element first = syntax_.take_first(pattern, kEscaped);
    if (first.kind == Element::kPercent) return true;
    // "%_" is "_%", which lets the run after it be searched for.
    if (first.kind == Element::kUnderscore) return match_element(text, first);
    if constexpr (kMatchesEnds) {
      if (pattern.empty()) return equality_.match_end(text, first.literal).has_value();
    }
    if constexpr (kFindsTails) {
      if (!has_percent(pattern)) {
        text = equality_.tail_for(text, first.literal.size() + pattern.size());
      }
    }

    Lead tried;
    std::optional<Sequel> sequel;  // read once the first try has failed, and then tried first
    for (Slice start = text; !start.empty(); units_.take_even_if_cut(start)) {
      text = start;
      if (first.kind == Element::kRun) {
        text = from_character(text);
        const std::optional<Match> found = equality_.find(text, first.literal);
        if (!found) return false;
        start = units_.after(text, found->start);
        text = units_.after(start, found->end - std::min(found->end, text.distance_to(start)));
      } else if (!match_element(text, first)) {
        continue;
      }
      if (sequel && !begins_with(text, *sequel)) continue;
      Slice rest = pattern;
      if (match_piece(text, rest, first.kind, &tried) != Outcome::kMismatch) {
        pattern = rest;
        return true;
      }
      if constexpr (Equality::kExact) {
        if (sequel) continue;
        if (!has_runs(start, pattern)) return false;
        sequel = sequel_in(pattern);
      }
    }
    return false;
  }

  const PatternSyntax& syntax_;
  const Units& units_;
  const Equality& equality_;
  MatcherOptions options_;
};

}  // namespace tessel::sql
