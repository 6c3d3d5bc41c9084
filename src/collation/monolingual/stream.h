// The keys of a text under a monolingual sort, one by one. Comparison, sort keys and matching all
// read this stream. It is a value: copy it to read a part of the text twice.
#pragma once

#include <tesselcore/locale_tables.h>

#include "collation/folder.h"

namespace tessel::collation::monolingual {

using Key = lxmonokey;

constexpr bool same_key(Key a, Key b) { return a.major == b.major && a.minor == b.minor; }

class Weights {
 public:
  enum class Rows : bool { kIgnored, kUsed };  // the expansions and contractions

  explicit Weights(const lxsortobj* sort, Rows rows = Rows::kUsed) : sort_(sort) {
    const std::span hints = locale::sort_item<uint8_t>(sort, locale::kSortHintsItem);
    hints_ = hints.size() >= locale::kSortPageSize ? hints.data() : nullptr;
    static_assert(uint16_t{locale::kHintMayExpand} == locale::kSortExpansions &&
                  uint16_t{locale::kHintMayContract} == locale::kSortContractions);
    constexpr uint16_t kBoth = locale::kSortExpansions | locale::kSortContractions;
    rows_ = rows == Rows::kUsed ? sort->flags & kBoth : 0;
  }

  const lxsortobj* sort() const { return sort_; }
  bool has_rows() const { return rows_ != 0; }
  bool has_contractions() const { return (rows_ & locale::kHintMayContract) != 0; }
  bool has_minor_level() const { return sort_->counts[locale::kSortMinorPagesItem] != 0; }

  // RowHint bits: the lists that are worth searching for a unit.
  unsigned hints_of(uint16_t unit) const {
    const unsigned rows = hints_ != nullptr ? hints_[unit & 0xFF] & rows_ : rows_;
    return (rows & locale::kHintMayExpand) != 0 && precedes_expansions(unit)
               ? rows - locale::kHintMayExpand
               : rows;
  }
  // The same, but kHintMayExpand only for a unit that does expand.
  unsigned rows_of(uint16_t unit) const {
    const unsigned rows = hints_of(unit);
    return (rows & locale::kHintMayExpand) != 0 && expansion_of(unit) == nullptr
               ? rows - locale::kHintMayExpand
               : rows;
  }
  // Null if there is no such row.
  const lxexpansion* expansion_of(uint16_t unit) const;

  uint8_t major_of(uint16_t unit) const { return weight_of(locale::kSortMajorPagesItem, unit); }
  Key key_of(uint16_t unit) const {
    const uint8_t major = major_of(unit);
    return {major, major != 0 ? uint16_t{weight_of(locale::kSortMinorPagesItem, unit)} : unit};
  }

  // Whether `test` holds for a unit that has a major weight, which it is given too.
  template <typename Test>
  bool any_letter(Test test) const {
    const auto* table =
        locale::record_at<uint8_t>(sort_ + 1, sort_->offsets[locale::kSortMajorPagesItem]);
    const std::span pages(locale::record_at<locale::SortPage>(table, 0),
                          sort_->counts[locale::kSortMajorPagesItem]);
    return std::ranges::any_of(pages, [&](const locale::SortPage& page) {
      for (unsigned low = 0; low < locale::kSortPageSize; ++low) {
        const uint8_t major = table[page.offset + low];
        if (major != 0 && test(static_cast<uint16_t>(page.high_byte << 8 | low), major))
          return true;
      }
      return false;
    });
  }

 private:
  // By their codes. Data without hints may have them in any order.
  bool has_ordered_rows() const { return hints_ != nullptr; }
  // Most sorts expand no ASCII letter, but many others with the low byte of one.
  bool precedes_expansions(uint16_t unit) const {
    const std::span rows = locale::sort_item<lxexpansion>(sort_, locale::kSortExpansionsItem);
    return has_ordered_rows() && (rows.empty() || unit < rows.front().code);
  }

  uint8_t weight_of(locale::SortItem item, uint16_t unit) const {
    const auto* pages = locale::record_at<locale::SortPage>(sort_ + 1, sort_->offsets[item]);
    return locale::value_in<uint8_t>({pages, sort_->counts[item]}, unit);
  }

  const lxsortobj* sort_;
  const uint8_t* hints_;
  unsigned rows_;
};

class Stream {
 public:
  Stream(const Weights& weights, const Folder& folder, const Source& source)
      : weights_(&weights), folder_(&folder), source_(source) {}

  // False at the end of the text.
  bool next(Key& key) {
    if (at_boundary()) {
      const Decoded character = source_.peek();
      if (character.width == 0) return false;
      if (!folder_->folds() && !is_packed_pair(character.value) &&
          weights_->rows_of(character.value) == 0) {
        key = weights_->key_of(character.value);
        source_.advance(character);
        return true;
      }
      read(character);
    }
    key = next_of_character();
    return true;
  }

  // Whether the keys so far are those of whole characters; and where those end.
  bool at_boundary() const { return unit_ == unit_count_ && !inside_expansion_; }
  size_t offset() const { return source_.offset(); }
  bool inside_expansion() const { return inside_expansion_; }

 private:
  void read(Decoded character);
  Key next_of_character();
  const lxcontraction* take_contraction(uint16_t first);

  const Weights* weights_;
  const Folder* folder_;
  Source source_;
  // The units of the last character read, of which those from `unit_` on have not been weighed.
  uint16_t units_[Folder::kRoom];
  uint8_t unit_ = 0;
  uint8_t unit_count_ = 0;
  bool inside_expansion_ = false;
  lxweights second_{};
};

}  // namespace tessel::collation::monolingual
