// Small services that belong to no family.
#include <tesselcore/text_string.h>

#include "base/ascii.h"

using namespace tessel;

sb4 lxpmclo(const void* a, const void* b, size_t count) {
  const auto* first = static_cast<const uint8_t*>(a);
  const auto* second = static_cast<const uint8_t*>(b);
  for (size_t at = 0; at < count; ++at) {
    const int difference = ascii::to_lower(first[at]) - ascii::to_lower(second[at]);
    if (difference != 0) return difference;
  }
  return 0;
}
