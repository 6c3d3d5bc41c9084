// The ways in which a run of characters can equal part of a text. INSTR and LIKE are written once,
// over any of these policies. A run is never empty, and lengths and offsets are in bytes.
//
//   match_start(text, run)   the length of the text's start that equals the run
//   find(text, run)          the leftmost part that does
//   match_end(text, run)     the length of its end that does; only where the units step back
//   equal(a, b)              whether two single units are equal
//
// kExact says that a match has as many units as the run.
#pragma once

#include <tesselcore/collation_match.h>

#include <optional>

#include "sql/byte_search.h"
#include "sql/composition.h"
#include "sql/units.h"

namespace tessel::sql {

// find() for a policy that can only try one place after another.
template <typename MatchStart>
std::optional<Match> find_by_trying(const Units& units, Stretch text, MatchStart match_start) {
  for (Stretch rest = text; !rest.empty(); units.take_even_if_cut(rest)) {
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

  // With `whole_pairs`, a run that ends in a high surrogate does not match half of a code point.
  explicit SameBytes(const Units& units, bool whole_pairs = false)
      : units_(units), whole_pairs_(whole_pairs) {}

  std::optional<size_t> match_start(Stretch text, Stretch run) const {
    if (!same_bytes(text::prefix(text.bytes, run.size()), run.bytes)) return std::nullopt;
    return ends_well(text.bytes, run.size()) ? std::optional(run.size()) : std::nullopt;
  }
  std::optional<Match> find(Stretch text, Stretch run) const;
  std::optional<size_t> match_end(Stretch text, Stretch run) const;
  static bool equal(Stretch a, Stretch b) { return same_unit(a.bytes, b.bytes); }

 private:
  bool ends_well(ByteSpan text, size_t end) const {
    return !whole_pairs_ || units_.boundary_from(text, 0, end) == end;
  }

  const Units& units_;
  bool whole_pairs_;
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

  std::optional<size_t> match_start(Stretch text, Stretch run) const;
  std::optional<Match> find(Stretch text, Stretch run) const {
    return find_by_trying(units_, text, [&](Stretch rest) { return match_start(rest, run); });
  }
  bool equal(Stretch a, Stretch b) const;

 private:
  const Charset& charset_;
  const Units& units_;
  lxglo& glo_;
};

// Equal under a linguistic collation. Every call clears the area's status.
class Collator {
 public:
  static constexpr bool kExact = false;

  Collator(const Units& units, const lxhnd& handle, lxcollid collation, lxglo& glo)
      : handle_(handle), glo_(glo), collation_(collation), by_cursors_(units.has_shifts()) {}

  // As lxpLinMatch and lxpLinDirMatch, with their flags. A match lies within the text.
  std::optional<Match> search(Stretch text, Stretch run, ub4 flags) const;
  std::optional<Match> at_edge(Stretch text, Stretch run, ub4 direction) const;

  std::optional<size_t> match_start(Stretch text, Stretch run) const {
    const std::optional<Match> match = search(text, run, kRunFlags | LX_MATCH_ANCHORED);
    return match ? std::optional(match->end) : std::nullopt;
  }
  std::optional<Match> find(Stretch text, Stretch run) const {
    return search(text, run, kRunFlags);
  }
  std::optional<size_t> match_end(Stretch text, Stretch run) const {
    const std::optional<Match> match = at_edge(text, run, LX_MATCH_SUFFIX);
    return match ? std::optional(text.size() - match->start) : std::nullopt;
  }
  bool equal(Stretch a, Stretch b) const;

  // match_start() as match_elements() does it.
  std::optional<size_t> match_start_by_elements(const Units& units, Stretch text,
                                                Stretch run) const;

 private:
  static constexpr ub4 kRunFlags = LX_MATCH_PIECE | LX_MATCH_MAY_START_IGNORABLE;

  template <auto kOnTexts, auto kOnCursors>
  std::optional<Match> match_with(Stretch text, Stretch run, ub4 flags) const;
  lxmcur cursor_on(Stretch text) const;

  const lxhnd& handle_;
  lxglo& glo_;
  lxcollid collation_;
  bool by_cursors_;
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
        text_(text),
        pattern_(pattern),
        glo_(glo) {}

  std::optional<size_t> match_start(Stretch text, Stretch run) const;
  std::optional<size_t> match_composed(Stretch text, Stretch run) const;
  std::optional<Match> find(Stretch text, Stretch run) const {
    return find_by_trying(units_, text, [&](Stretch rest) { return match_start(rest, run); });
  }
  bool equal(Stretch a, Stretch b) const;

 private:
  enum class State : uint8_t { kNotComposed, kUnchanged, kChanged, kOutOfMemory };

  State composed() const;

  const Charset& charset_;
  const Units& units_;
  const Collator& collator_;
  ByteSpan text_;
  ByteSpan pattern_;
  lxglo& glo_;
  mutable State state_ = State::kNotComposed;
  mutable ComposedText composed_text_;
  mutable ComposedText composed_pattern_;
};

}  // namespace tessel::sql
