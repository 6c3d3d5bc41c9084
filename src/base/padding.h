// Padding a text with copies of another, byte by byte.
#pragma once

#include <algorithm>
#include <cstring>

#include "base/bytes.h"

namespace tessel {

// Fills `target` with copies of a word, of which the last may be cut.
inline void fill_with_words(MutableByteSpan target, uint64_t word) {
  size_t filled = 0;
  for (; target.size() - filled >= sizeof word; filled += sizeof word) {
    std::memcpy(&target[filled], &word, sizeof word);
  }
  for (; filled < target.size(); ++filled, word >>= 8) target[filled] = static_cast<uint8_t>(word);
}

// Fills `target` with copies of `pad`, which is not empty.
inline void fill_with_copies(MutableByteSpan target, ByteSpan pad) {
  if (sizeof(uint64_t) % pad.size() == 0) {
    uint64_t word = 0;
    for (size_t at = pad.size(); at > 0; --at) word = word << 8 | pad[at - 1];
    for (size_t bits = 8 * pad.size(); bits < 64; bits *= 2) word |= word << bits;
    return fill_with_words(target, word);
  }
  // By doubling what is already there.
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
