#pragma once

#include <tesselcore/number.h>

#include <optional>

#include "number/view.h"

namespace tessel::number {

// The value in an argument that zero bytes may pad, if it is valid. All text output starts here.
inline std::optional<View> checked_value(const lnxnum* num, size_t length) {
  if (lnxqchk(num, length, LNX_CHECK_PADDED) == 0) return std::nullopt;
  const View padded(num, length);
  size_t size = padded.size();
  while (size > 1 && padded.data()[size - 1] == 0) --size;
  return View(padded.data(), size);
}

}  // namespace tessel::number
