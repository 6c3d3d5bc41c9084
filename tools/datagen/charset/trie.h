// Builds a ByteTrie (locale/format/charset_tables.h).
//
// Equal levels and leaves are stored once. Each can be indexed by any byte, but the empty ends of
// neighbours overlap, which keeps the levels within the 64 KB that their head size can state.
#pragma once

#include <array>
#include <cstdint>
#include <deque>

#include "support/image.h"

namespace tessel::datagen {

struct TrieOptions {
  // What a leaf holds from `first_filled` to `last_filled` where no value was set; 0 elsewhere.
  uint32_t filler = 0;
  uint8_t first_filled = 0;
  uint8_t last_filled = 0xFF;
  // A leaf may hold 32-bit values. The loader then swaps leaf by leaf, so none may be shared.
  bool wide_values = false;
  // The keys are UTF-16. There are too many levels for the third byte to keep them apart, so they
  // are packed closely and are right only for the four bytes that begin a low surrogate.
  bool utf16_keys = false;
};

struct Trie {
  Image image;
  size_t head_size;  // bytes of the levels, which the leaves follow
};

class TrieBuilder {
 public:
  using Row = std::array<uint32_t, 256>;

  // A level, whose entries are the indexes of further nodes (0: none), or a leaf of values.
  struct Node {
    Row entries{};
    size_t height;  // 0 for a leaf, else the bytes to read before the last
  };

  explicit TrieBuilder(const TrieOptions& options = {}) : options_(options), nodes_(1) {}

  // The key is the `length` (2 to 4) bytes of `code`. Keys with one first byte have one length.
  void set(uint32_t code, size_t length, uint32_t value);

  Trie finish() const;

 private:
  size_t child(size_t parent, uint8_t byte, size_t height);

  TrieOptions options_;
  std::deque<Node> nodes_;  // the root first; children follow their parents
};

}  // namespace tessel::datagen
