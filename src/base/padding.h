// Padding a text with copies of another, byte by byte.
#pragma once

#include <algorithm>

#include "base/bytes.h"

namespace tessel {

// Fills `target` with copies of `pad`, which is not empty, doubling what is already there.
inline void fill_with_copies(MutableByteSpan target, ByteSpan pad) {
  size_t filled = std::min(pad.size(), target.size());
  copy_bytes(target.data(), pad.first(filled));
  while (filled < target.size()) {
    const size_t more = std::min(filled, target.size() - filled);
    copy_bytes(&target[filled], target.first(more));
    filled += more;
  }
}

// Fills `out` with as much of `text` as fits and with padding on one side. Returns the padding.
inline MutableByteSpan pad_bytes(MutableByteSpan out, ByteSpan text, ByteSpan pad, bool on_left) {
  const size_t kept = std::min(text.size(), out.size());
  const size_t missing = out.size() - kept;
  copy_bytes(out.data() + (on_left ? missing : 0), text.first(kept));
  const MutableByteSpan padding = on_left ? out.first(missing) : out.last(missing);
  fill_with_copies(padding, pad);
  return padding;
}

}  // namespace tessel
