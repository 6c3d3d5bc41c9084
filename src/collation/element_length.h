// Where the collation elements of a text end, in the text's own character set.
#pragma once

#include <tesselcore/collation_match.h>

#include "text/charset.h"

namespace tessel::collation {

// The bytes of the first element of a text without shift bytes: one character, or those of a
// contraction. 0 if it has no whole character. A null `sort` is the binary one.
size_t length_of_element(const text::Charset& charset, const lxhnd& handle, const lxsortobj* sort,
                         ByteSpan text, lxglo& glo);

}  // namespace tessel::collation
