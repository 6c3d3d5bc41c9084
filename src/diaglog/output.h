// Where the pieces of a message go: a buffer, and a policy for a piece that does not fit it.
#pragma once

#include "base/bytes.h"

namespace tessel::diaglog {

struct Buffer {
  uint8_t* bytes = nullptr;
  uint32_t size = 0;
  uint32_t fill = 0;
};

class Output {
 public:
  void put(ByteSpan piece) {
    if (piece.size() > buffer_.size - buffer_.fill) [[unlikely]]
      return overflow(piece);
    copy_bytes(buffer_.bytes + buffer_.fill, piece);
    buffer_.fill += piece.size();
  }

 protected:
  explicit Output(Buffer& buffer) : buffer_(buffer) {}
  ~Output() = default;

  virtual void overflow(ByteSpan piece) = 0;

  Buffer& buffer_;
};

}  // namespace tessel::diaglog
