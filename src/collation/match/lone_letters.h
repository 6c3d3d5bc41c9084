// Letters that nothing else equals under a monolingual sort. Most are such at full strength, so a
// text with a pattern of them is one that has its bytes. The letters of a sort are worked out once.
#pragma once

#include "collation/collator.h"

namespace tessel::collation {

// Whether at full strength a pattern matches the same characters and nothing else. False also where
// that is not known: for letters that a sort weighs beyond Latin, Greek, Cyrillic and Hebrew.
bool matches_only_itself(const Collator& collator, Source pattern);

// The same of a pattern for any sort: whether what matches it has just its bytes, and starts where
// a character does. Not for text with shift bytes.
bool is_sought_by_bytes(ByteSpan pattern, const lxhnd& handle, lxcollid collation, lxglo& glo);

}  // namespace tessel::collation
