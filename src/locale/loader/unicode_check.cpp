// The checks of contents_check.cpp for the tables that only the Unicode data has.
#include <algorithm>

#include "locale/format/profile.h"
#include "locale/format/unicode_database.h"
#include "locale/format/unit_items.h"
#include "locale/loader/layout.h"

namespace tessel::locale {
namespace {

class DecompositionCheck {
 public:
  // `body` is what follows the head: the nodes, then the mappings.
  DecompositionCheck(const NormalisationHead& head, UnitSpan body)
      : head_(head),
        nodes_(body.first(head.node_count)),
        mappings_(body.subspan(head.node_count)) {}

  bool passes() const {
    for (unsigned byte = 0; byte < kByteValues; ++byte) {
      if (!is_sound(head_.first_level[byte], begins_high_surrogate(byte) ? 3 : 1)) return false;
    }
    return true;
  }

 private:
  // Follows every key that has `bytes_left` more bytes.
  bool is_sound(int position, unsigned bytes_left) const {
    if (bytes_left == 0) return is_entry(position);
    if (position < 0) return true;
    // The third byte of a pair is the first of a low surrogate.
    const unsigned first = bytes_left == 2 ? 0xDC : 0;
    const unsigned last = bytes_left == 2 ? 0xDF : 0xFF;
    if (position + last >= nodes_.size()) return false;
    for (unsigned byte = first; byte <= last; ++byte) {
      if (!is_sound(static_cast<int16_t>(nodes_[position + byte]), bytes_left - 1)) return false;
    }
    return true;
  }

  bool is_entry(int entry) const {
    if (entry == DecompositionTable::kNone) return true;
    return entry >= 0 ? is_mapping(entry)
                      : is_mapping(-entry) && is_mapping(head_.compatibility_limit - entry);
  }

  bool is_mapping(size_t index) const {
    return index < mappings_.size() && mappings_[index] <= DecompositionTable::kLongestMapping &&
           index + mappings_[index] < mappings_.size();
  }

  const NormalisationHead& head_;
  UnitSpan nodes_;
  UnitSpan mappings_;
};

// `table` is the limit and then the cells.
bool has_sound_compositions(UnitSpan table) {
  if (table.empty()) return false;
  const size_t limit = table[0];
  const std::span cells(record_at<CompositionCell>(table.data(), sizeof table[0]),
                        (table.size() - 1) / 2);
  if (limit == 0 || limit + kByteValues - 1 > cells.size()) return false;
  for (size_t index = 0; index < cells.size(); ++index) {
    const CompositionCell& cell = cells[index];
    const bool is_transition = cell.check < limit && index - cell.check < kByteValues;
    if (!is_transition || cell.value < limit) continue;
    if (cell.value >= cells.size()) return false;
    const CompositionCell& result = cells[cell.value];
    const size_t second_unit =
        (result.check == CompositionTable::kNoState ? cell.value : result.check) + size_t{1};
    if (is_high_surrogate(result.value) && second_unit >= cells.size()) return false;
  }
  return true;
}

}  // namespace

bool has_sound_normalisation(const lxdcs& charset) {
  constexpr size_t kHeadUnits = sizeof(NormalisationHead) / sizeof(uint16_t);
  const UnitSpan item = CharsetView(&charset).item<uint16_t>(kNormalisationItem);
  if (item.size() < kHeadUnits) return false;
  const auto& head = *record_at<NormalisationHead>(item.data(), 0);
  const UnitSpan body = item.subspan(kHeadUnits);
  if (head.node_count < 0 || static_cast<size_t>(head.node_count) > body.size()) return false;
  return head.composition_position <= item.size() && DecompositionCheck(head, body).passes() &&
         has_sound_compositions(item.subspan(head.composition_position));
}

bool has_sound_mappings(const lxdoh& profile) {
  constexpr size_t kWord = sizeof(uint32_t);
  const std::span section = ProfileView(&profile).values(kMappingSection);
  if (section.empty()) return true;
  if (section.size_bytes() < sizeof(ProfileMappingHead)) return false;
  const auto& head = *record_at<ProfileMappingHead>(section.data(), 0);
  if (head.mapped_offset % kWord != 0 || head.replacements_offset % kWord != 0) return false;
  if (head.mapped_offset > head.replacements_offset ||
      head.replacements_offset > section.size_bytes())
    return false;
  const size_t count = (head.replacements_offset - head.mapped_offset) / kWord;
  const std::span after_head = section.subspan(sizeof head / kWord);
  if (count >= after_head.size()) return false;
  const std::span starts = after_head.first(count + 1);
  return std::ranges::is_sorted(starts) &&
         starts.back() <= section.size() - head.replacements_offset / kWord;
}

}  // namespace tessel::locale
