// What holds for the UTF-16 utilities on any units, for the tests and the fuzzer alike. Every
// buffer is exact. A breach throws, naming the operation.
#pragma once

#include <tesselcore/unicode_text.h>

#include <string_view>

namespace tessel::test {

// Decomposing through `capacity` units gives the units that one call does, and in the same order
// unless a piece ends among marks; or a status tells of the loss. Every call moves on or says why
// not.
void check_decomposition_in_pieces(const lxuctx* context, std::u16string_view text, ub1 mode,
                                   ub4 capacity);

// A length, a zero unit, and a zero unit before the length give the same results; and an output
// without a capacity need only hold the result.
void check_unit_bounds(const lxuctx* context, std::u16string_view text, std::u16string_view other,
                       ub4 flags, ub4 count);

// Both directions, a text cut at any boundary, single steps and one call all find the same
// boundaries; and the characters between them are counted.
void check_boundaries(const lxuctx* context, std::u16string_view text, ub4 kind);

// A search finds the occurrence that comparing at each unit in turn finds.
void check_pattern_search(const lxuctx* context, std::u16string_view text,
                          std::u16string_view pattern, ub4 occurrence, ub4 flags);

}  // namespace tessel::test
