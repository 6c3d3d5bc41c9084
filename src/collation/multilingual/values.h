// From UTF-16 units to the collation values of a multilingual sort, one element at a time.
#pragma once

#include <tesselcore/collation_multilingual.h>

#include "locale/format/multilingual_sort.h"

namespace tessel::collation::multilingual {

using locale::MultilingualView;

constexpr uint16_t primary_of(ub4 value) { return value >> 16; }
constexpr uint8_t secondary_of(ub4 value) { return (value >> 8) & 0xFF; }
constexpr uint8_t tertiary_of(ub4 value) { return value & 0xFF; }

constexpr bool is_letter(ub4 value) { return primary_of(value) != 0; }
constexpr bool is_accent(ub4 value) { return !is_letter(value) && secondary_of(value) != 0; }
constexpr bool is_punctuation(ub4 value) { return value != 0 && value <= 0xFF; }

// Such a letter has no lesser weights in a key: it is one half of an unmapped character.
constexpr bool is_primary_only(ub4 value) {
  return primary_of(value) >= locale::kFirstSpecialPrimary || (value & 0xFFFF) == 0;
}

// A letter's secondary weight, below that of every accent; and its greatest tertiary weight, below
// that of all punctuation.
inline constexpr uint8_t kLetterSecondary = 2;
inline constexpr uint8_t kLastLetterTertiary = 31;

constexpr bool is_prevowel(uint16_t unit) { return unit - 0x0E40U < 5 || unit - 0x0EC0U < 5; }
constexpr bool is_thai_or_lao(uint16_t unit) { return unit >> 8 == 0x0E; }

struct Element {
  ub4 kind = LXUC_CLASS_EMPTY;  // LXUC_CLASS_*
  size_t values = 0;            // written, without the final 0
  size_t units = 0;             // of the window
  size_t units_needed = 0;      // if not 0, nothing was done: the window must hold this many
};

// By itself. Writes values only for LXUC_CLASS_VALUES.
Element classify(MultilingualView sort, uint16_t unit, ub4* values);

// The value that a unit's weighing begins with, if no other unit has a say in it; else 0.
ub4 first_value(MultilingualView sort, uint32_t unit);

// The element that a window begins with. Of `state` it reads `exhausted`, and with `records` it
// keeps the record.
Element resolve(MultilingualView sort, std::span<uint16_t> window, lxuclookahead& state,
                bool records, ub4* values);

}  // namespace tessel::collation::multilingual
