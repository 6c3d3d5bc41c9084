// The three kinds of key. Each says where a probe starts, how far it steps, and which keys are
// equal. Callers see the order of the slots, so the built-in hashes are part of the interface.
#pragma once

#include <tesselcore/hash_table.h>

#include <cstring>

namespace tessel::runtime {

// The fraction of key / φ, scaled to the table.
inline uint32_t golden_position(uint32_t key, uint32_t slots) {
  const double product = key * 0.6180339887498949;
  const double fraction = product - static_cast<double>(static_cast<int64_t>(product));
  return static_cast<uint32_t>(fraction * slots);
}

// From 1 to slots - 1, and so coprime to the prime `slots`: a probe visits every slot.
inline uint32_t probe_step(uint32_t key, uint32_t slots) { return (key + 777) % (slots - 1) + 1; }

// Where a probe starts. Keys with different tags are unequal, which spares comparing them.
struct ProbeStart {
  uint32_t position;
  uint16_t tag = 0;
};

// Reads a string as a number in base kBase, reduced once a further digit could overflow: the base
// is then less by INT32_MAX / hash. Written with the remainder, nothing waits for a second
// multiply.
template <uint32_t kBase, uint32_t kReduceAbove>
uint32_t fold_string(const char* text) {
  constexpr uint32_t kLargest = INT32_MAX;
  uint32_t hash = 0;
  for (; *text != '\0'; ++text) {
    const uint32_t appended = hash * kBase + static_cast<uint8_t>(*text);
    hash = hash > kReduceAbove ? appended - kLargest + kLargest % hash : appended;
  }
  return hash;
}

struct StringKeys {
  using Key = const char*;
  static constexpr const char* kResizeName = "lhtstqr()";
  static constexpr uint8_t kFirstMemoryArgument = 6;

  LhtStrHash hash;
  void* hash_context;
  LhtStrCompare compare;
  void* compare_context;

  static uint8_t missing_argument() { return 0; }
  ProbeStart start(Key key, uint32_t slots) const {
    if (hash != nullptr) return {hash(hash_context, key, slots) % slots};
    const uint32_t folded = fold_string<128, 0xFFFFFF>(key);
    // A caller's comparison may hold different strings equal.
    return {golden_position(folded, slots), static_cast<uint16_t>(compare == nullptr ? folded : 0)};
  }
  static uint32_t step(Key key, uint32_t slots) {
    return probe_step(fold_string<131, 16393004>(key), slots);
  }
  bool equal(Key stored, Key sought) const {
    if (compare != nullptr) return compare(compare_context, stored, sought) == 0;
    return std::strcmp(stored, sought) == 0;
  }
};

struct IntegerKeys {
  using Key = uint32_t;
  static constexpr const char* kResizeName = "LhtInqResize()";
  static constexpr uint8_t kFirstMemoryArgument = 4;

  LhtIntHash hash;
  void* hash_context;

  static uint8_t missing_argument() { return 0; }
  ProbeStart start(Key key, uint32_t slots) const {
    return {hash != nullptr ? hash(hash_context, key, slots) % slots : golden_position(key, slots)};
  }
  static uint32_t step(Key key, uint32_t slots) { return probe_step(key, slots); }
  static bool equal(Key stored, Key sought) { return stored == sought; }
};

struct ArbitraryKeys {
  using Key = void*;
  static constexpr const char* kResizeName = "lhtarqr()";
  static constexpr uint8_t kFirstMemoryArgument = 6;

  LhtArbHash hash;
  void* hash_context;
  LhtArbCompare compare;
  void* compare_context;

  // The number that the error report gives to a function that is needed and missing, or 0.
  uint8_t missing_argument() const { return compare == nullptr ? 3 : hash == nullptr ? 1 : 0; }
  ProbeStart start(Key key, uint32_t slots) const {
    return {hash(hash_context, key, slots) % slots};
  }
  static uint32_t step(Key, uint32_t slots) { return 14 % slots; }
  bool equal(Key stored, Key sought) const { return compare(compare_context, stored, sought) == 0; }
};

}  // namespace tessel::runtime
