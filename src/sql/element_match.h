// Matching by the sort keys of one collation element after another, which is how long composed
// texts are matched. A mismatch ends the work at once, and nothing is allocated.
//
// Unlike lxpLinMatch, this passes over whatever has no weight, on both sides and wherever it
// stands.
#pragma once

#include <optional>

#include "collation/collator.h"
#include "sql/units.h"

namespace tessel::sql {

// If the text begins with the elements of the piece, its bytes up to the next element that has a
// weight. A piece without any such element begins every text. Not for text with shift bytes, nor
// for a sort in code. `lead` gets the bytes of the text before its first element with a weight.
std::optional<size_t> match_elements(const collation::Collator& collator, const Units& units,
                                     ByteSpan text, ByteSpan piece, size_t& lead);

}  // namespace tessel::sql
