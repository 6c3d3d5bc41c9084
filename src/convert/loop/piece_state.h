// The bytes that a conversion in pieces keeps in the caller's area from one call to the next.
#pragma once

#include <tesselcore/locale_area.h>

#include <algorithm>

#include "base/bytes.h"

namespace tessel::convert {

// A few bytes by value, with room to append what completes them.
class HeldBytes {
 public:
  static constexpr size_t kCapacity = 16;

  ByteSpan bytes() const { return {bytes_, size_}; }
  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }

  // Takes as much of `more` as fits.
  void append(ByteSpan more) {
    more = more.first(std::min(more.size(), kCapacity - size_));
    copy_bytes(bytes_ + size_, more);
    size_ += more.size();
  }
  void remove_prefix(size_t count) {
    copy_bytes(bytes_, bytes().subspan(count));
    size_ -= count;
  }

 private:
  uint8_t bytes_[kCapacity];
  size_t size_ = 0;
};

// Each of the two stores is a field of six bytes and its continuation.
inline HeldBytes load_held(size_t count, ByteSpan field, ByteSpan continuation) {
  HeldBytes held;
  for (const ByteSpan part : {field, continuation}) {
    held.append(part.first(std::min(part.size(), count - held.size())));
  }
  return held;
}

inline ub1 store_held(ByteSpan bytes, MutableByteSpan field, MutableByteSpan continuation) {
  size_t count = 0;
  for (const MutableByteSpan part : {field, continuation}) {
    const size_t size = std::min(part.size(), bytes.size() - count);
    copy_bytes(part.data(), bytes.subspan(count, size));
    count += size;
  }
  return count;
}

// The start of a source character that the end of a piece cut off: at most 7 bytes.
inline HeldBytes cut_source(const lxgst& state) {
  return load_held(state.lxgstslen, state.lxgstsrc, state.lxgstsrx);
}
inline void keep_cut_source(lxgst& state, ByteSpan bytes) {
  state.lxgstslen = store_held(bytes, state.lxgstsrc, state.lxgstsrx);
}

// Converted bytes that did not fit.
inline constexpr size_t kMostPendingBytes = sizeof(lxgst::lxgstdst) + sizeof(lxgst::lxgstdsx);

inline HeldBytes pending_output(const lxgst& state) {
  return load_held(state.lxgstdlen, state.lxgstdst, state.lxgstdsx);
}
inline void keep_pending_output(lxgst& state, ByteSpan bytes) {
  state.lxgstdlen = store_held(bytes, state.lxgstdst, state.lxgstdsx);
}

}  // namespace tessel::convert
