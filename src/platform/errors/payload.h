#pragma once

#include <tesselcore/os_error.h>

namespace tessel::platform {

// Replaces all that a payload holds. A null payload is ignored.
inline void fill_payload(SlosPayload* payload, const SlosPayload& report) {
  if (payload != nullptr) *payload = report;
}

}  // namespace tessel::platform
