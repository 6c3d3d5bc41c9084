// Comparison, sort keys and matching under a UCA sort.
#pragma once

#include "collation/collator.h"

namespace tessel::collation::uca {

struct Rules {
  // LX_COMPARE_IGNORE_CASE lowers the collation's strength; the LX_MATCH_* flags are kept.
  Rules(const Collator& collator, ub4 comparison_flags)
      : sort(collator.sort),
        glo(collator.glo),
        parameters(collator.collation & ~LX_COLL_SORT_MASK),
        flags(comparison_flags) {
    if ((flags & LX_COMPARE_IGNORE_CASE) != 0 && flags_of_strength(parameters) == 0) {
      set_strength(LX_COLL_CASE_INSENSITIVE);
    }
  }

  void set_strength(ub4 strength) { parameters = (parameters & ~LX_COLL_STRENGTH_MASK) | strength; }

  // The same rules, but that punctuation has the weight of a letter.
  Rules with_punctuation() const {
    Rules rules = *this;
    rules.parameters &= ~LX_COLL_VARIABLE_MASK;
    rules.parameters |= LX_COLL_VARIABLE_NON_IGNORABLE;
    return rules;
  }

  const lxsortobj* sort;
  lxglo& glo;
  ub4 parameters;
  ub4 flags;
};

// Level by level.
Comparison compare(const Rules& rules, const Source& text1, const Source& text2);

// At all levels at once: whether the text begins with the pattern.
Comparison match_start(const Rules& rules, const Source& text, const Source& pattern);

WrittenKey write_key(MutableByteSpan out, const Rules& rules, const Source& text);

// The bytes of a text between the characters at its ends that have no weight.
struct Stretch {
  size_t start;
  size_t end;
};
Stretch weighty_part(const Rules& rules, const Source& text, bool trim_end);

// The bytes of the runs (starters with their marks) at the start of a text that have no weight, and
// take none from what follows. It stops at the first that gets to `enough`.
size_t ignorable_runs(const Rules& rules, const Source& text, size_t enough);

// Where the runs end that follow `start` and have no weight, since the punctuation before it takes
// those of its marks.
size_t shadow_end(const Rules& rules, const Source& text, size_t start);

}  // namespace tessel::collation::uca
