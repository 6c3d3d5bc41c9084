/*
 * Tells whether the tables of a multilingual or UCA sort can be followed without reading past
 * their items. has_sound_weights settles word alignment first, because the later checks read the
 * items as uint32_t words, and then runs the check for each kind bit that is set. Both checks
 * first make sure that the mapping's pages lie among its values, then take the values one by one
 * and test, by tag, the index that each carries. Nothing is changed or stored, and the first
 * failure ends the work.
 */
#include "locale/loader/weights_check.h"

#include <algorithm>

#include "base/utf16.h"
#include "locale/format/multilingual_sort.h"
#include "locale/format/uca_sort.h"

namespace tessel::locale {
namespace {

using Words = std::span<const uint32_t>;

// An item runs from its own offset to the next one's, so equal neighbours mean an empty item,
// whose alignment does not matter. With 4-byte alignment an offset of 8 passes and 6 fails.
bool has_aligned_words(const lxsortobj& sort) {
  for (size_t item = kMultilingualMappingItem; item <= kUcaContextsItem; ++item) {
    const bool empty = sort.offsets[item] == sort.offsets[item + 1];
    if (!empty && sort.offsets[item] % alignof(uint32_t) != 0) return false;
  }
  return true;
}

// The values of a mapping; empty unless all its pages lie among them.
Words mapped_values(const lxsortobj& sort, size_t item) {
  constexpr size_t kHeadWords = sizeof(UnitMapping) / sizeof(uint32_t);
  const Words words = sort_item<uint32_t>(&sort, item);
  if (words.size() < kHeadWords) return {};
  const Words values = words.subspan(kHeadWords);
  // The greatest page start speaks for all: if the page there fits, so do the lower ones. The size
  // test above must come first, since it ensures that record 0 exists to be read.
  const size_t last_page = std::ranges::max(sort_item<UnitMapping>(&sort, item)[0].page_starts);
  return last_page + kSortPageSize <= values.size() ? values : Words();
}

// The index part of the word at `index` is the distance to the expansion's last word. In a list of
// 10 words, index 7 with distance 2 ends at 9 and passes; distance 3 fails.
bool holds_expansion(Words expansions, size_t index) {
  return index < expansions.size() && index + index_of(expansions[index]) < expansions.size();
}

// A walk from any entry of the list stops within it.
template <typename Entry>
bool is_closed(std::span<const Entry> entries) {
  // Only the last entry needs a look: a walk that goes on while `more` is set stops there at the
  // latest.
  return entries.empty() || entries.back().more == 0;
}

class MultilingualCheck {
 public:
  explicit MultilingualCheck(const lxsortobj& sort) : sort_(sort), view_(&sort) {}

  bool passes() const {
    const Words values = mapped_values(sort_, kMultilingualMappingItem);
    // The order counts: the mapping's pages are known to fit before has_sound_pairs looks units up
    // through view_.
    if (values.empty() || !are_sound(values) || !has_sound_pairs()) return false;
    // A unit without an entry in its run is weighed as a primary of its own, and U+FFC2 then looks
    // like the first expansion.
    if (view_.has(kMultilingualExpansions) && !is_sound(tagged(kTagExpansion, 0))) return false;
    const size_t direct_values = words(kMultilingualDirectItem).size();
    if (view_.has(kMultilingualDirect) && direct_values < 2 * kSortPageSize) return false;
    for (const MultilingualContraction& entry : view_.contractions()) {
      // The length is compared with sizeof, so it counts bytes and must be even to make whole
      // 2-byte units: 4 is two units, while 3 and 0 are refused.
      const bool whole = entry.length != 0 && entry.length % 2 == 0;
      if (!whole || entry.length > sizeof entry.units || !is_sound(entry.value)) return false;
    }
    return is_closed(view_.contractions()) &&
           std::ranges::all_of(view_.contexts(),
                               [&](const auto& entry) { return is_sound(entry.value); });
  }

 private:
  Words words(size_t item) const { return sort_item<uint32_t>(&sort_, item); }

  bool is_sound(uint32_t value) const {
    const size_t index = index_of(value);
    switch (tag_of(value)) {
      case kTagContraction: return index < view_.contractions().size();
      case kTagExpansion:
        // holds_expansion has to come first, so that view_.expansion is asked only about words
        // within the item.
        return holds_expansion(words(kMultilingualExpansionsItem), index) &&
               view_.expansion(value).size() <= kLongestMultilingualExpansion;
      case kTagContext:
        // The first test guards the read of run_length. With 10 contexts, index 8 and a run of 2
        // just fits; a run of 3 does not.
        return index < view_.contexts().size() &&
               index + view_.contexts()[index].run_length <= view_.contexts().size();
      // A supplementary value passes here; has_sound_pairs follows those of the high surrogates.
      default: return true;
    }
  }
  bool are_sound(Words values) const {
    return std::ranges::all_of(values, [&](uint32_t value) { return is_sound(value); });
  }

  bool has_sound_pairs() const {
    constexpr size_t kLowSurrogates = 1024;
    const Words table = words(kMultilingualSupplementaryItem);
    for (uint16_t high = 0xD800; is_high_surrogate(high); ++high) {
      if (tag_of(view_.value_of(high)) != kTagSupplementary) continue;
      if (table.size() < kSupplementaryPlanes) return false;
      const size_t first = view_.first_pair_index(high);
      // Each high surrogate needs a full row of 1024 values, one for each low surrogate. A row
      // that starts at 2048 needs a table of at least 3072 words.
      if (first + kLowSurrogates > table.size()) return false;
      if (!are_sound(table.subspan(first, kLowSurrogates))) return false;
    }
    return true;
  }

  const lxsortobj& sort_;
  MultilingualView view_;
};

bool is_sound_uca_value(UcaView view, uint32_t value) {
  const size_t index = index_of(value);
  switch (tag_of(value)) {
    // Long primaries are numbered by record and pairs by their first element, both three elements
    // long: index 4 needs 15 elements here but only 7 for a pair.
    case kTagLongPrimary: return 3 * index + 3 <= view.item<uint16_t>(kUcaLongPrimariesItem).size();
    case kTagPair: return index + 3 <= view.item<uint16_t>(kUcaPairsItem).size();
    case kTagExpansion: return holds_expansion(view.item<uint32_t>(kUcaExpansionsItem), index);
    case kTagContraction: return index < view.item<UcaContraction>(kUcaContractionsItem).size();
    case kTagContext: return index < view.item<UcaContext>(kUcaContextsItem).size();
    default: return true;
  }
}

bool is_sound_uca(const lxsortobj& sort) {
  const UcaView view(&sort);
  const Words values = mapped_values(sort, kUcaMappingItem);
  const Words pairs = view.item<uint32_t>(kUcaSupplementaryItem);
  if (values.empty() || pairs.size() < kUcaSupplementaryStarts) return false;
  const size_t hints = sort_item<uint8_t>(&sort, kSortHintsItem).size();
  // The hints may be missing, but if there are any they must cover every value of the mapping.
  if (hints != 0 && hints < values.size()) return false;
  const Words pair_values = pairs.subspan(kUcaSupplementaryStarts);
  // The starts count from the word after the last start, so they are held against pair_values and
  // not the whole item.
  if (std::ranges::max(pairs.first(kUcaSupplementaryStarts)) > pair_values.size()) return false;

  const auto is_sound = [&](uint32_t value) { return is_sound_uca_value(view, value); };
  const auto has_sound_count = [](const auto& entry) {
    return entry.element_count <= std::size(entry.elements);
  };
  // Unlike in the multilingual sort, this length counts units, not bytes, so an odd one is fine.
  const auto has_sound_length = [](const UcaContraction& entry) {
    return entry.length != 0 && entry.length <= std::size(entry.units);
  };
  const std::span contractions = view.item<UcaContraction>(kUcaContractionsItem);
  const std::span contexts = view.item<UcaContext>(kUcaContextsItem);
  return std::ranges::all_of(values, is_sound) && std::ranges::all_of(pair_values, is_sound) &&
         is_closed(contractions) && std::ranges::all_of(contractions, has_sound_count) &&
         std::ranges::all_of(contractions, has_sound_length) && is_closed(contexts) &&
         std::ranges::all_of(contexts, has_sound_count);
}

}  // namespace

bool has_sound_weights(const lxsortobj& sort) {
  if ((sort.kind & (kSortKindMultilingual | kSortKindUca)) == 0) return true;
  if (!has_aligned_words(sort)) return false;
  // A sort with both kind bits has to pass both checks.
  if ((sort.kind & kSortKindMultilingual) != 0 && !MultilingualCheck(sort).passes()) return false;
  return (sort.kind & kSortKindUca) == 0 || is_sound_uca(sort);
}

}  // namespace tessel::locale
