// Whether an expression matches a text at all. For a short one that is found without backtracking.
#pragma once

#include <tesselcore/regex.h>

#include "base/bytes.h"

namespace tessel::regex {

// Leaves the status that a search leaves.
bool matches(const lxregex& regex, ByteSpan text, const lxhnd& handle, lxcollid collation,
             lxglo& glo);

}  // namespace tessel::regex
