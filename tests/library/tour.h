// One client's work, through most of the library's modules.
#pragma once

#include <tesselcore/runtime.h>
#include <tesselcore/timezone.h>

#include <string>

namespace tessel::test {

// Returns the name of the first step that did not give its expected result, or an empty text.
std::string take_tour(lpmctx* program, const ltzfile* zones);

}  // namespace tessel::test
