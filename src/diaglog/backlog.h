// The lengths of the messages in a write buffer, oldest first, so that some can be taken from its
// front. They are kept for stretches of several messages, which bounds the list.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace tessel::diaglog {

class Backlog {
 public:
  static constexpr size_t kMostStretches = 64;

  size_t stretches() const { return count_; }

  // Adds a message. A stretch has at most `limit` bytes, or a single message, unless there is no
  // room for another.
  void add(uint32_t bytes, uint64_t limit) {
    const bool fits = count_ != 0 && uint64_t{stretches_[count_ - 1].bytes} + bytes <= limit;
    if (!fits && count_ < kMostStretches) stretches_[count_++] = {};
    Stretch& last = stretches_[count_ - 1];
    last.bytes += bytes;
    ++last.messages;
  }

  // The bytes of the oldest stretch, and of those after it that fit the limit as well.
  uint32_t oldest_within(uint64_t limit) const {
    uint64_t bytes = stretches_[0].bytes;
    for (size_t at = 1; at < count_ && bytes + stretches_[at].bytes <= limit; ++at) {
      bytes += stretches_[at].bytes;
    }
    return bytes;
  }

  // Removes the oldest stretches, which have so many bytes, and returns the number of messages.
  uint32_t remove(uint32_t bytes) {
    uint32_t messages = 0;
    size_t removed = 0;
    for (; bytes != 0; ++removed) {
      bytes -= stretches_[removed].bytes;
      messages += stretches_[removed].messages;
    }
    std::copy(stretches_ + removed, stretches_ + count_, stretches_);
    count_ -= removed;
    return messages;
  }

 private:
  struct Stretch {
    uint32_t bytes;
    uint32_t messages;
  };

  Stretch stretches_[kMostStretches] = {};
  size_t count_ = 0;
};

}  // namespace tessel::diaglog
