// Most comparisons end at the first letters that differ. In UTF-8 and in the single-byte sets those
// can be found and weighed in less time than it takes to set an engine up.
#pragma once

#include <tesselcore/collation.h>

#include "base/bytes.h"

namespace tessel::collation {

// What the comparer of a monolingual or UCA sort would return, if the primary weights of ordinary
// letters decide it; otherwise 0. `flags` include those of the collation's strength.
sb4 order_of_first_letters(ByteSpan text1, ByteSpan text2, ub4 flags, const lxhnd& handle,
                           lxcollid collation, lxglo& glo);

}  // namespace tessel::collation
