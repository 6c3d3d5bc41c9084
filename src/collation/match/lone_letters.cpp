/*
 * Decides whether a pattern can be sought by its bytes alone under a monolingual sort. The answer
 * rests on a table of traits, worked out from the sort and, for a single-byte set, from its
 * characters, then kept under a key made of both slots. The pattern is read once against that
 * table, and two neighbours are compared with the expansions of the sort only where their traits
 * allow it. Whatever cannot be settled counts as a no, so the caller has to weigh the text
 * instead.
 */
#include "collation/match/lone_letters.h"

#include <bitset>

#include "collation/identity.h"
#include "collation/monolingual/stream.h"
#include "locale/list/kept.h"

namespace tessel::collation {
namespace {

using monolingual::Key;
using monolingual::same_key;
using monolingual::Weights;

constexpr uint32_t kKnownUnits = 0x600;  // up to the letters of Hebrew

// Of a unit.
enum Trait : uint8_t {
  kLone = 0x1,     // weighs by itself, and unlike any other unit or contraction
  kBegins = 0x2,   // weighs like the first half of an expansion
  kFollows = 0x4,  // weighs like the second
};

struct Traits {
  // Indexed by unit. A 0 makes matches_only_itself() refuse the pattern, so it is also the value
  // for doubt.
  uint8_t of_unit[kKnownUnits];
};

// All that they follow from.
struct Origin {
  explicit Origin(const Collator& collator)
      : sort_slot(collator.collation & LX_COLL_SORT_MASK),
        byte_set_slot(collator.charset.is_single_byte() ? collator.handle.charset_slot : 0) {}

  // The sort takes the low 16 bits and the byte set those above: sort 5 with set 3 gives 0x30005.
  // Multibyte sets all have 0 there and share one table for each sort.
  locale::KeptKey key() const {
    return {locale::KeptKind::kLoneLetters, uint64_t{byte_set_slot} << 16 | sort_slot};
  }

  ub2 sort_slot;
  ub2 byte_set_slot;  // 0 for a multibyte set
};

// By their two weights.
using KeySet = std::bitset<0x10000>;

// The major weight goes above the minor: 0x14 and 0x02 give 0x1402. Both overloads must agree,
// since work_out() adds contractions by one and units by the other.
size_t index_of(lxweights weights) { return weights.major << 8 | weights.minor; }
size_t index_of(Key key) { return (key.major << 8 | key.minor) & 0xFFFF; }

bool is_half(std::span<const lxexpansion> rows, lxweights lxexpansion::*half, Key key) {
  return std::ranges::any_of(rows, [&](const lxexpansion& row) {
    return same_key({(row.*half).major, (row.*half).minor}, key);
  });
}

// Some bytes of a single-byte set may be the same character.
void leave_out_twins(locale::CharsetView charset, Traits& traits) {
  const uint16_t* units = charset.unicode_table();
  for (unsigned byte = 0; byte < 256; ++byte) {
    const uint16_t unit = units[byte];
    // A search by bytes would find just one of the twins, so the unit loses all its traits.
    if (unit < kKnownUnits && std::count(units, units + 256, unit) > 1) traits.of_unit[unit] = 0;
  }
}

[[gnu::noinline]] Traits work_out(Origin origin, lxglo& glo) {
  const lxsortobj* const sort = locale::sort_in_slot(origin.sort_slot, glo);
  const Weights weights(sort);
  KeySet all;
  KeySet shared;
  const auto add = [&](size_t index) {
    // An index that comes a second time is set in `shared` too. Setting `all` first would make
    // every index look shared.
    shared[index] = shared[index] || all[index];
    all[index] = true;
    return false;  // and go on
  };
  weights.any_letter([&](uint16_t unit, uint8_t) { return add(index_of(weights.key_of(unit))); });
  const std::span contractions = contractions_of(sort);
  for (const lxcontraction& row : contractions) add(index_of(row.weights));

  const std::span expansions = expansions_of(sort);
  Traits traits{};
  for (uint32_t unit = 0; unit < kKnownUnits; ++unit) {
    const Key key = weights.key_of(unit);
    const auto is_of_unit = [&](const auto& row) { return row.code == unit; };
    const bool has_row = std::ranges::any_of(expansions, is_of_unit) ||
                         std::ranges::any_of(contractions, is_of_unit);
    // With a major weight of 0 the unit counts by its code, so a shared index does not matter. A
    // unit with a row of its own is not lone, whatever its key.
    if (!has_row && (key.major == 0 || !shared[index_of(key)])) traits.of_unit[unit] |= kLone;
    if (is_half(expansions, &lxexpansion::first, key)) traits.of_unit[unit] |= kBegins;
    if (is_half(expansions, &lxexpansion::second, key)) traits.of_unit[unit] |= kFollows;
  }
  if (origin.byte_set_slot != 0) {
    leave_out_twins(locale::CharsetView(locale::charset_in_slot(origin.byte_set_slot, glo)),
                    traits);
  }
  return traits;
}

const Traits* traits_of(const Collator& collator) {
  const Origin origin(collator);
  const locale::KeptKey key = origin.key();
  const void* known = locale::find_kept(collator.glo, key);
  // If no more tables of this kind are kept, none is worked out, and null tells the caller that
  // nothing is known.
  if (known == nullptr && locale::keeps_more(collator.glo, key.kind())) {
    const Traits traits = work_out(origin, collator.glo);
    known = locale::keep(collator.glo, key, byte_span(&traits, sizeof traits));
  }
  return static_cast<const Traits*>(known);
}

// Such a character counts by its code.
bool is_unweighed(const Collator& collator, uint32_t value) {
  if (value >= kReplacementCharacter || is_surrogate(value)) return false;
  const Weights weights(collator.sort);
  return weights.major_of(value) == 0 && weights.rows_of(value) == 0;
}

// Whether one letter weighs like the two.
bool equal_expansion(const lxsortobj* sort, uint32_t first, uint32_t second) {
  const Weights weights(sort);
  const auto weighs_like = [&](lxweights half, uint32_t unit) {
    return same_key({half.major, half.minor}, weights.key_of(unit));
  };
  return std::ranges::any_of(expansions_of(sort), [&](const lxexpansion& row) {
    return weighs_like(row.first, first) && weighs_like(row.second, second);
  });
}

}  // namespace

bool matches_only_itself(const Collator& collator, Source pattern) {
  const Traits* traits = traits_of(collator);
  if (traits == nullptr || pattern.at_end()) return false;
  uint32_t last = 0;
  bool may_expand = false;
  for (Decoded next; (next = pattern.peek()).width != 0; pattern.advance(next)) {
    const uint32_t unit = next.value;
    const uint8_t known = unit < kKnownUnits             ? traits->of_unit[unit]
                          : is_unweighed(collator, unit) ? kLone
                                                         : 0;
    if ((known & kLone) == 0) return false;
    // Two lone letters may together equal a third: if a sort expands one letter to the weights of
    // `a` and `e`, the pattern `ae` matches that letter as well. The traits are only a filter, for
    // they may come from different rows; the rows decide.
    if (may_expand && (known & kFollows) != 0 && equal_expansion(collator.sort, last, unit))
      return false;
    may_expand = (known & kBegins) != 0;
    last = unit;
  }
  // Bytes that do not decode end the loop too, and then the answer is no.
  return pattern.rest().empty();
}

bool is_sought_by_bytes(ByteSpan pattern, const lxhnd& handle, lxcollid collation, lxglo& glo) {
  if (collation == 0) return true;
  // The traits hold at full strength only. This and the kind are tested before a collator is
  // built.
  if (flags_of_strength(collation) != 0 ||
      kind_of(sort_of(collation, glo)) != SortKind::kMonolingual)
    return false;
  const Collator collator(handle, collation, glo);
  return collator.has_monolingual_weights() &&
         matches_only_itself(collator, {collator.charset, pattern});
}

}  // namespace tessel::collation
