/*
 * Weighs a character's units: one may give two keys, share a key with the next, or have its own.
 * read() fills the units and next_of_character() uses them up. Units or a second key left over
 * between calls keep the stream off a boundary.
 */
#include "collation/monolingual/stream.h"

namespace tessel::collation::monolingual {

const lxexpansion* Weights::expansion_of(uint16_t unit) const {
  if (!has_ordered_rows()) return lxligss(sort_, unit);
  const std::span rows = locale::rows_of<lxexpansion>(sort_, locale::kSortExpansionsItem);
  const auto row = std::ranges::lower_bound(rows, unit, {}, &lxexpansion::code);
  // The search stops at the first code not below the unit: with rows for 5 and 9, unit 7 lands on
  // 9 and has none.
  return row != rows.end() && row->code == unit ? &*row : nullptr;
}

void Stream::read(Decoded character) {
  unit_ = 0;
  unit_count_ = folder_->units_of(source_, character, units_);
  source_.advance(character);
}

// Reads the next character only if the contraction takes it.
const lxcontraction* Stream::take_contraction(uint16_t first) {
  // Tried on a copy, so that without a row the second unit stays unread.
  Stream ahead = *this;
  if (ahead.unit_ == ahead.unit_count_) {
    const Decoded character = source_.peek();
    if (character.width == 0) return nullptr;
    ahead.read(character);
  }
  const lxcontraction* row = lxligcs(weights_->sort(), first, ahead.units_[ahead.unit_++]);
  if (row != nullptr) *this = ahead;
  return row;
}

Key Stream::next_of_character() {
  if (inside_expansion_) {
    inside_expansion_ = false;
    return {second_.major, second_.minor};
  }
  const uint16_t unit = units_[unit_++];
  const unsigned rows = weights_->hints_of(unit);
  // Expansions go first, so a unit with rows of both kinds never contracts.
  if ((rows & locale::kHintMayExpand) != 0) {
    if (const lxexpansion* row = weights_->expansion_of(unit)) {
      inside_expansion_ = true;
      second_ = row->second;
      return {row->first.major, row->first.minor};
    }
  }
  if ((rows & locale::kHintMayContract) != 0) {
    if (const lxcontraction* row = take_contraction(unit)) {
      return {row->weights.major, row->weights.minor};
    }
  }
  return weights_->key_of(unit);
}

}  // namespace tessel::collation::monolingual
