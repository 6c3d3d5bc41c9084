// Comparison in binary order, with or without case and accents.
#pragma once

#include <tesselcore/collation.h>

#include "collation/collator.h"

namespace tessel::collation {

// A difference of lengths as a result. The largest value is kept for an unusable collation.
constexpr sb4 length_order(size_t length1, size_t length2) {
  constexpr size_t kMost = 0x7FFFFFFE;
  const size_t distance = length1 > length2 ? length1 - length2 : length2 - length1;
  const auto clamped = static_cast<sb4>(distance < kMost ? distance : kMost);
  return length1 < length2 ? -clamped : clamped;
}

// Over the common part; when that agrees, by length.
sb4 compare_bytes(ByteSpan text1, ByteSpan text2);

// Whether the order of a set's characters is that of their bytes; or in little-endian UTF-16, of
// their units. Its plain texts are then compared, and keyed, with all their bytes: also those of a
// character that the end of a text cuts.
bool has_bytes_in_order(const Collator& collator);

// Plain texts of a tabled set (tabled.h) that differ after `common` bytes, with the result that
// compare_binary() has.
sb4 compare_tabled(ByteSpan text1, ByteSpan text2, size_t common, locale::CharsetView set);

// The texts at two cursors, by the flags alone; `collation` only picks the base-letter rules.
sb4 compare_binary(lxmcur& cursor1, size_t length1, lxmcur& cursor2, size_t length2, ub4 flags,
                   lxcollid collation, lxglo& glo);

// Two texts of a single-byte set, each up to its first zero byte.
sb4 compare_byte_strings(ByteSpan text1, ByteSpan text2, bool ignore_case, const lxhnd& handle,
                         lxglo& glo);

}  // namespace tessel::collation
