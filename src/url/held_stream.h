// A stream serves one connection at a time: from the start of the open until the close.
#pragma once

#include <tesselcore/stream.h>

namespace tessel::url {

// Takes a valid stream and gives it its sid. False when it is held already.
bool hold(VlmStream& stream, void* sid);

// Leaves the stream free, closed and without a sid, however its close callback ends.
void release(VlmStream& stream);

// Whether `stream` is neither null nor ended.
bool is_valid(const VlmStream* stream);

}  // namespace tessel::url
