// Whether an expression matches a short text at all, found without backtracking.
#pragma once

#include <tesselcore/regex.h>

#include <optional>

#include "base/bytes.h"

namespace tessel::regex {

// What a search of the whole text would say. Nothing for the texts, sets, collations and
// expressions that are left to the Matcher. May change the area's status.
std::optional<bool> sweep(const lxregex& regex, ByteSpan text, const lxhnd& handle,
                          lxcollid collation, lxglo& glo);

}  // namespace tessel::regex
