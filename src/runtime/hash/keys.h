// The three kinds of key. Each has a digest for the start of a probe, and says how far it steps,
// and which keys are equal. Callers see the order of the slots, so the built-in hashes are part of
// the interface.
#pragma once

#include <tesselcore/hash_table.h>

#include <array>
#include <cstring>

namespace tessel::runtime {

// The fraction of key / φ.
inline double golden_fraction(uint32_t key) {
  const double product = key * 0.6180339887498949;
  return product - static_cast<double>(static_cast<int64_t>(product));
}

// From 1 to slots - 1, and so coprime to the prime `slots`: a probe visits every slot.
inline uint32_t probe_step(uint32_t key, uint32_t slots) { return (key + 777) % (slots - 1) + 1; }

// For keys that only the caller can tell apart: equal ones must step alike. 14 is coprime to every
// size from 11 on.
inline uint32_t fixed_step(uint32_t slots) { return 14 % slots; }

// The part of a built-in hash that does not depend on the table's size, and so needs no lock. Keys
// with different tags are unequal, which spares comparing them.
struct Digest {
  double fraction = 0;
  uint8_t tag = 0;

  uint32_t position(uint32_t slots) const { return static_cast<uint32_t>(fraction * slots); }
};

// Reads a string as a number in base kBase, reduced once a further digit could overflow: the base
// is then less by INT32_MAX / hash.
template <uint32_t kBase, uint32_t kReduceAbove>
class StringFold {
 public:
  static uint32_t of(const char* text) {
    uint32_t hash = 0;
    for (; *text != '\0' && hash <= kReduceAbove; ++text) {
      hash = hash * kBase + static_cast<uint8_t>(*text);
    }
    for (; *text != '\0'; ++text) {
      uint32_t base = kBases[hash >> kRangeBits];
      if (base == 0) [[unlikely]]
        base = base_for(hash);
      hash = hash * base + static_cast<uint8_t>(*text);
    }
    return hash;
  }

 private:
  static constexpr unsigned kRangeBits = 20;

  static constexpr uint32_t base_for(uint32_t hash) {
    return hash > kReduceAbove ? kBase - INT32_MAX / hash : kBase;
  }

  // Each byte would wait for a division. But in 98 of 100 ranges all hashes have the same base; the
  // others have 0 here.
  static constexpr auto kBases = [] {
    std::array<uint8_t, 1U << (32 - kRangeBits)> bases{};
    for (uint32_t range = 0; range < bases.size(); ++range) {
      const uint32_t first = base_for(range << kRangeBits);
      bases[range] = first == base_for(((range + 1) << kRangeBits) - 1) ? first : 0;
    }
    return bases;
  }();
};

struct StringKeys {
  using Key = const char*;
  static constexpr const char* kResizeName = "lhtstqr()";
  static constexpr uint8_t kFirstMemoryArgument = 6;

  LhtStrHash hash;
  void* hash_context;
  LhtStrCompare compare;
  void* compare_context;

  static uint8_t missing_argument() { return 0; }
  Digest digest(Key key) const {
    if (hash != nullptr) return {};
    const uint32_t folded = StringFold<128, 0xFFFFFF>::of(key);
    // A caller's comparison may hold different strings equal.
    return {golden_fraction(folded), static_cast<uint8_t>(compare == nullptr ? folded : 0)};
  }
  uint32_t step(Key key, uint32_t slots) const {
    if (compare != nullptr) return fixed_step(slots);
    return probe_step(StringFold<131, 16393004>::of(key), slots);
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
  static Digest digest(Key key) { return {golden_fraction(key), static_cast<uint8_t>(key)}; }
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
  static Digest digest(Key) { return {}; }
  static uint32_t step(Key, uint32_t slots) { return fixed_step(slots); }
  bool equal(Key stored, Key sought) const { return compare(compare_context, stored, sought) == 0; }
};

}  // namespace tessel::runtime
