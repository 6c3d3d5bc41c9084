#pragma once

#include <tesselcore/processor.h>

namespace tessel::platform {

// Whether the feature of a query code is there and may be used.
inline bool has_feature(ub4 code) {
  LarchAnswer answer;
  return larch_query(code, &answer) == 0 && answer.kind == LARCH_KIND_FEATURE && answer.value == 1;
}

}  // namespace tessel::platform
