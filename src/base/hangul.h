// Hangul syllables and their conjoining jamo, which compose and decompose by arithmetic (The
// Unicode Standard, section 3.12).
#pragma once

#include <cstddef>
#include <cstdint>

namespace tessel::hangul {

inline constexpr uint32_t kFirstSyllable = 0xAC00;
inline constexpr uint32_t kFirstLeading = 0x1100;
inline constexpr uint32_t kFirstVowel = 0x1161;
inline constexpr uint32_t kNoTrailing = 0x11A7;  // one below the first trailing consonant
inline constexpr uint32_t kLeadingCount = 19;
inline constexpr uint32_t kVowelCount = 21;
inline constexpr uint32_t kTrailingCount = 28;  // "none" among them

constexpr bool is_syllable(uint32_t value) {
  return value - kFirstSyllable < kLeadingCount * kVowelCount * kTrailingCount;
}

// The jamo that stay together as one character, the archaic ones that never compose included.
constexpr bool is_leading(uint32_t value) { return value >= 0x1100 && value <= 0x115F; }
constexpr bool is_vowel(uint32_t value) { return value >= 0x1160 && value <= 0x11A2; }
constexpr bool is_trailing(uint32_t value) { return value >= 0x11A8 && value <= 0x11F9; }

// Writes the two or three jamo of a syllable and returns their number.
constexpr size_t decompose(uint32_t syllable, uint16_t (&jamo)[3]) {
  const uint32_t index = syllable - kFirstSyllable;
  jamo[0] = static_cast<uint16_t>(kFirstLeading + index / (kVowelCount * kTrailingCount));
  jamo[1] = static_cast<uint16_t>(kFirstVowel + index / kTrailingCount % kVowelCount);
  jamo[2] = static_cast<uint16_t>(kNoTrailing + index % kTrailingCount);
  return jamo[2] == kNoTrailing ? 2 : 3;
}

// The syllable of a leading consonant and a vowel, or of such a syllable and a trailing consonant;
// 0 for any other pair.
constexpr uint32_t compose(uint32_t first, uint32_t second) {
  const uint32_t leading = first - kFirstLeading;
  const uint32_t vowel = second - kFirstVowel;
  if (leading < kLeadingCount && vowel < kVowelCount) {
    return kFirstSyllable + (leading * kVowelCount + vowel) * kTrailingCount;
  }
  const uint32_t trailing = second - kNoTrailing;
  const bool open = is_syllable(first) && (first - kFirstSyllable) % kTrailingCount == 0;
  return open && trailing != 0 && trailing < kTrailingCount ? first + trailing : 0;
}

}  // namespace tessel::hangul
