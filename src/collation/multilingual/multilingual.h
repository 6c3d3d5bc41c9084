// Comparison, sort keys and matching under a multilingual sort.
#pragma once

#include <optional>

#include "collation/collator.h"
#include "collation/multilingual/stream.h"

namespace tessel::collation::multilingual {

enum class Levels : uint8_t { kPrimary = 1, kSecondary = 2, kAll = 4 };

// What a level argument and the comparison flags leave.
constexpr Levels levels_of(ub4 level, ub4 flags = 0) {
  if (level == 1 || (flags & LX_COMPARE_IGNORE_ACCENTS) != 0) return Levels::kPrimary;
  return level == 2 || (flags & LX_COMPARE_IGNORE_CASE) != 0 ? Levels::kSecondary : Levels::kAll;
}

struct Rules {
  // For texts of the collator's set. Of the flags, the LX_MATCH_* ones are kept.
  Rules(const Collator& collator, ub4 comparison_flags, ub4 level = 4)
      : sort(collator.sort),
        glo(collator.glo),
        flags(comparison_flags),
        levels(levels_of(level, flags)),
        composes(sort.composes()) {}

  MultilingualView sort;
  lxglo& glo;
  ub4 flags;
  Levels levels;
  bool composes;
  bool punctuation_always_counts = false;
};

// A difference of secondary weights is a multiple of 256; a tertiary one is that of the values.
Comparison compare(const Rules& rules, const Source& text1, const Source& text2);

// For two texts with the same letters: the order of their keys.
sb4 compare_lesser_levels(const Rules& rules, const Source& text1, const Source& text2);

// Where the characters end that the text begins with and that equal the pattern.
std::optional<size_t> match_start(const Rules& rules, const Source& text, ValueList pattern);

// Where in the output the secondary and the tertiary section start.
struct Sections {
  size_t secondary;
  size_t tertiary;
};

// What most texts need of an output. The starts wrap around for one that is too small, which
// write_key() refuses.
Sections usual_sections(size_t size, Levels levels);

// The length is 0 if the sections do not lie in order within the output.
WrittenKey write_key(MutableByteSpan out, Sections sections, Levels levels,
                     const Collator& collator, const Source& text);

// For an output without a size, of which no more than the key is written.
WrittenKey write_unbounded_key(uint8_t* out, Levels levels, const Collator& collator,
                               const Source& text);

}  // namespace tessel::collation::multilingual
