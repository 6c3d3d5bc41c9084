// The ways in which a run of characters can equal part of a text. INSTR and LIKE are written once,
// over any of these policies. A run is never empty, and lengths and offsets are in bytes.
//
//   match_start(text, run)   the length of the text's start that equals the run
//   find(text, run)          the leftmost part that does
//   match_end(text, run)     the length of its end that does; only of SameBytes
//   equal(a, b)              whether two single units are equal
//   tail_for(text, size)     an end of it that holds any suffix of a pattern so long; only of
//                            Collator
//   from_character(text)     the text from its first whole character on; only of Collator
//
// and if not kExact:
//
//   is_ignorable(text)       whether it equals the empty text
//   lead_of(text, run)       where match_start() gets to past ignorable characters, if that place
//                            alone decides the match; else null
//
// kExact says that a match has as many units as the run.
#pragma once

#include <tesselcore/collation_match.h>

#include <optional>

#include "collation/match/search.h"
#include "sql/byte_search.h"
#include "sql/composition.h"
#include "sql/members.h"
#include "sql/units.h"

namespace tessel::sql {

// find() for a policy that can only try one place after another.
template <typename MatchStart>
std::optional<Match> find_by_trying(const Units& units, Slice text, MatchStart match_start) {
  for (Slice rest = text; !rest.empty(); units.take_even_if_cut(rest)) {
    if (const std::optional<size_t> length = match_start(rest)) {
      return Match{text.distance_to(rest), text.distance_to(rest) + *length};
    }
  }
  return std::nullopt;
}

// The same bytes, from the start of a unit. Not for text with shift bytes or complete characters.
class SameBytes {
 public:
  static constexpr bool kExact = true;

  // With `ends_whole`, a run that ends in part of a unit, such as a high surrogate, does not match
  // part of one.
  explicit SameBytes(const Units& units, bool ends_whole = false)
      : units_(units), ends_whole_(ends_whole) {}

  std::optional<size_t> match_start(Slice text, Slice run) const {
    if (text.empty() || text.bytes()[0] != run.bytes()[0]) return std::nullopt;  // as most do
    if (!same_bytes(text::prefix(text.bytes(), run.size()), run.bytes())) return std::nullopt;
    return ends_well(text.bytes(), run.size()) ? std::optional(run.size()) : std::nullopt;
  }
  std::optional<Match> find(Slice text, Slice run) const;
  std::optional<size_t> match_end(Slice text, Slice run) const;
  static bool equal(Slice a, Slice b) { return same_unit(a.bytes(), b.bytes()); }

 private:
  bool ends_well(ByteSpan text, size_t end) const {
    return !ends_whole_ || units_.boundary_from(text, 0, end) == end;
  }

  const Units& units_;
  bool ends_whole_;
};

// The same units, wherever the shift bytes stand; complete characters, however they are composed.
class SameUnits {
 public:
  static constexpr bool kExact = true;

  SameUnits(const Charset& charset, const Units& units, lxglo& glo)
      : charset_(charset), units_(units), glo_(glo) {}

  static bool is_needed_for(const Units& units) {
    return units.has_shifts() || units.unit() == Unit::kComplete;
  }

  std::optional<size_t> match_start(Slice text, Slice run) const;
  std::optional<Match> find(Slice text, Slice run) const {
    return find_by_trying(units_, text, [&](Slice rest) { return match_start(rest, run); });
  }
  bool equal(Slice a, Slice b) const;

 private:
  const Charset& charset_;
  const Units& units_;
  lxglo& glo_;
};

// Equal under a linguistic collation. Ignorable characters may come before a run that is matched at
// the start of a text.
class Collator {
 public:
  static constexpr bool kExact = false;

  // Clears the area's status.
  Collator(const Units& units, const lxhnd& handle, lxcollid collation, lxglo& glo)
      : units_(units), rules_(handle, collation, glo) {
    locale::set_status(glo, LX_STATUS_OK);
  }
  // The same, for another text.
  Collator twin() const { return {units_, rules_.handle, rules_.collation, rules_.glo}; }

  // As lxpLinMatch, with its flags; and the two directions of lxpLinDirMatch.
  std::optional<Match> search(Slice text, Slice run, ub4 flags) const;
  std::optional<Match> prefix(Slice text, Slice run) const;
  std::optional<Match> suffix(Slice text, Slice run) const;
  collation::EdgeInitials initials_at_start(Slice text) const;
  collation::EdgeInitials initials_at_end(Slice text) const;
  collation::Initial initial_of(Slice character) const;

  std::optional<size_t> match_start(Slice text, Slice run) const;
  std::optional<Match> find(Slice text, Slice run) const { return search(text, run, 0); }
  bool equal(Slice a, Slice b) const;
  bool is_ignorable(Slice text) const { return past_ignorables(text).empty(); }
  const uint8_t* lead_of(Slice text, Slice run) const {
    return passes_first_unit(text, run) ? past_ignorables(text).bytes().data() : nullptr;
  }
  Slice tail_for(Slice text, size_t pattern_size) const;
  // Where bytes are counted, a text may begin inside a character. This is asked of a whole text,
  // and then of ever shorter ends of it.
  Slice from_character(Slice text) const {
    return counts_raw_bytes() ? from_counted_character(text) : text;
  }

  bool is_weightless(Slice part) const;
  // Whether match_start() ends where it would from the text's second unit.
  bool passes_first_unit(Slice text, Slice run) const;

  // match_start() as match_elements() does it, where the sort allows that.
  std::optional<size_t> match_start_by_elements(Slice text, Slice run) const;

 private:
  collation::Source source_of(Slice text) const {
    return {rules_.charset, text.bytes(), text.shifted()};
  }
  Slice past_ignorables(Slice text) const;
  Slice from_counted_character(Slice text) const;
  bool counts_raw_bytes() const {
    return units_.unit() == Unit::kByte && !rules_.charset.is_single_byte();
  }

  const Units& units_;
  collation::Collator rules_;
  // The last run of ignorable characters that was passed, and the rest of its text. LIKE may come
  // back to each character of such a run, and must not walk to its end each time.
  mutable const uint8_t* ignorables_ = nullptr;
  mutable Slice after_ignorables_;
  // The last run that match_start_by_elements() did not find, and where its text went on until it
  // had a weight. It need not be sought from any of those places again.
  struct Miss {
    ByteSpan run;
    const uint8_t* from = nullptr;
    const uint8_t* to = nullptr;
  };
  mutable Miss miss_;
  // Where from_character() has got to.
  mutable std::optional<collation::Source> characters_;
};

// Finds the characters of a set at the ends of a text. All that a collation ignores is equal to it,
// so a character that weighs nothing is sought by its bytes.
class CharacterFinder {
 public:
  struct Found {
    const Member& member;
    Match match;
  };

  CharacterFinder(const Units& units, const lxhnd& handle, lxcollid collation, lxglo& glo,
                  Members& members);

  // By the first member that is there.
  std::optional<Found> prefix(Slice text) const;
  std::optional<Found> suffix(Slice text) const;

 private:
  using Initials = collation::EdgeInitials (Collator::*)(Slice text) const;
  using Edge = std::optional<Match> (Collator::*)(Slice text, Slice run) const;

  const Collator& collator_for(const Member& member) const {
    return member.has_weight ? by_weight_ : by_bytes_;
  }
  std::optional<Found> find(Slice text, Initials initials, Edge edge) const;

  Collator by_weight_;
  Collator by_bytes_;
  const Members& members_;
  // Whether the last search found the first member. Another is then likely to follow, as in a row
  // of blanks, and is worth a test at once. So is the only one.
  mutable bool in_row_of_first_ = false;
};

// Equal under a collation as they stand or, failing that, once both are composed. It is given parts
// of one text and of one pattern, which are composed once, when that is first needed. Composed
// parts that are long are compared by their collation elements (element_match.h).
class ComposingCollator {
 public:
  static constexpr bool kExact = false;

  ComposingCollator(const Charset& charset, const Units& units, const Collator& collator,
                    ByteSpan text, ByteSpan pattern, lxglo& glo)
      : charset_(charset),
        units_(units),
        collator_(collator),
        of_composed_(collator.twin()),
        text_(text),
        pattern_(pattern),
        glo_(glo) {}

  std::optional<size_t> match_start(Slice text, Slice run) const;
  std::optional<size_t> match_composed(Slice text, Slice run) const;
  std::optional<Match> find(Slice text, Slice run) const {
    return find_by_trying(units_, text, [&](Slice rest) {
      return collator_.passes_first_unit(rest, run) ? std::nullopt : match_start(rest, run);
    });
  }
  bool equal(Slice a, Slice b) const;
  bool is_ignorable(Slice text) const { return collator_.is_ignorable(text); }
  const uint8_t* lead_of(Slice text, Slice run) const { return collator_.lead_of(text, run); }

 private:
  enum class State : uint8_t { kNotComposed, kUnchanged, kChanged, kOutOfMemory };

  State composed() const;

  const Charset& charset_;
  const Units& units_;
  const Collator& collator_;
  Collator of_composed_;
  ByteSpan text_;
  ByteSpan pattern_;
  lxglo& glo_;
  mutable State state_ = State::kNotComposed;
  mutable ComposedText composed_text_;
  mutable ComposedText composed_pattern_;
};

}  // namespace tessel::sql
