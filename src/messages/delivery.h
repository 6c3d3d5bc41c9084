// Handing a text to the caller, in the handle's character set or in UTF-16.
#pragma once

#include "messages/handle.h"

namespace tessel::messages {

enum class Face : bool { kBytes, kUtf16 };

// Where a text goes.
struct Output {
  Face face;
  void* data;  // may be null
  size_t size;
};

// The text is in the set with the id `charset`. Returns as lmsapts().
void* deliver_text(lmshnd& handle, ByteSpan text, uint16_t charset, const Output& output);

void deliver_class(lmshnd& handle, ByteSpan names, uint16_t charset, const Output& output);

}  // namespace tessel::messages
