// Comparison, sort keys and matching under a monolingual sort.
#pragma once

#include <optional>

#include "collation/monolingual/stream.h"

namespace tessel::collation::monolingual {

// In the order of the sort keys. A difference of weights is the result itself.
Comparison compare(const Weights& weights, const Folder& folder, const Source& text1,
                   const Source& text2);

// `out` has two bytes at least.
WrittenKey write_key(MutableByteSpan out, const Stream& text);

// The keys of a pattern that was weighed beforehand, read as a Stream is.
class KeyList {
 public:
  explicit KeyList(std::span<const Key> keys) : keys_(keys) {}

  bool next(Key& key) {
    if (keys_.empty()) return false;
    key = keys_.front();
    keys_ = keys_.subspan(1);
    return true;
  }

 private:
  std::span<const Key> keys_;
};

// Fills `room` as far as it goes, and returns what is filled.
std::span<const Key> list_keys(Stream& text, std::span<Key> room);

// Where the characters end that the text begins with and that have just the pattern's keys.
template <typename Pattern>
std::optional<size_t> match_start(Stream text, Pattern pattern) {
  for (Key wanted, found; pattern.next(wanted);) {
    if (!text.next(found) || !same_key(found, wanted)) return std::nullopt;
  }
  return text.at_boundary() ? std::optional(text.offset()) : std::nullopt;
}

}  // namespace tessel::collation::monolingual
