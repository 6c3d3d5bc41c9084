// Finding a string of bytes, without the set-up that memmem spends on each call.
#pragma once

#include "base/bytes.h"

namespace tessel::util {

// The first occurrence of a non-empty string, or null. The time is linear in the two lengths.
const uint8_t* find_bytes(ByteSpan text, ByteSpan wanted);

}  // namespace tessel::util
