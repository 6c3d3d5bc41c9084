// The two named objects that replace characters: BINARY_AI (id 16) by their base letters in lower
// case, and CASE_FOLDING (id 17) by their case foldings.
//
//   const Folded folded = FoldingView(object).fold(value);
//   if (folded.unchanged()) copy(value);
//   for (size_t i = 0; i < folded.size(); ++i) write(folded[i]);
//
// The first level, indexed by a unit's high byte, holds 0 or the byte offset of a page of 256
// entries within the page area.
#pragma once

#include "base/utf16.h"
#include "locale/format/named_object.h"

namespace tessel::locale {

enum FoldingItem : size_t {
  kFoldingHeadItem = 0,      // kFoldingHeadWords words, directly before the first level
  kFoldingIndexItem = 3,     // the first level, then the pages
  kFoldingSequenceItem = 4,  // words: a count and that many units
  kFoldingPairItem = 5,      // Unicode values, 1024 for each high surrogate; 0: unchanged
};

inline constexpr size_t kFoldingHeadWords = 3;
// Bytes from the first level to the pages.
inline constexpr size_t kBaseLettersPageArea = 1280;
inline constexpr size_t kCaseFoldingPageArea = 1024;

// An entry is 0 (unchanged), a unit, or one of these marks with an index in its lower half.
inline constexpr uint32_t kFoldMarkMask = 0xFFFF0000;
inline constexpr uint32_t kFoldToSequence = 0xFFC20000;
inline constexpr uint32_t kFoldByPair = 0xFFC50000;

// Callers of the conversions of UTF-16 have room for so many units, which all our data keeps to.
inline constexpr size_t kLongestFolding = 3;

// The Unicode values that replace one character. Only single results lie outside the basic plane.
class Folded {
 public:
  Folded() = default;
  explicit Folded(uint32_t value) : value_(value), size_(value == 0 ? 0 : 1) {}
  Folded(const uint32_t* sequence, size_t size) : sequence_(sequence), size_(size) {}

  bool unchanged() const { return sequence_ == nullptr && size_ == 0; }
  bool is_sequence() const { return sequence_ != nullptr; }  // which may be empty
  size_t size() const { return size_; }
  uint32_t operator[](size_t index) const {
    return sequence_ == nullptr ? value_ : sequence_[index] & 0xFFFFU;
  }

 private:
  const uint32_t* sequence_ = nullptr;
  uint32_t value_ = 0;
  size_t size_ = 0;
};

class FoldingView {
 public:
  explicit FoldingView(const void* object)
      : fixed_(static_cast<const NamedObject*>(object)),
        first_level_(words(kFoldingIndexItem)),
        pages_(record_at<uint32_t>(first_level_, fixed_->id == kBaseLettersId
                                                     ? kBaseLettersPageArea
                                                     : kCaseFoldingPageArea)) {}

  uint32_t entry(uint16_t unit) const {
    const uint32_t page = first_level_[unit >> 8U];
    return page == 0 ? 0 : pages_[page / 4 + (unit & 0xFFU)];
  }

  // `value` is a unit or a packed surrogate pair. A lone surrogate is unchanged.
  Folded fold(uint32_t value) const {
    if (is_packed_pair(value)) return fold_pair(value);
    const uint32_t found = entry(static_cast<uint16_t>(value));
    if ((found & kFoldMarkMask) == kFoldByPair) return {};
    if ((found & kFoldMarkMask) != kFoldToSequence) return Folded(found & 0xFFFFU);
    const uint32_t* sequence = words(kFoldingSequenceItem) + (found & 0xFFFFU);
    return {sequence + 1, sequence[0] & 0xFFFFU};
  }

 private:
  Folded fold_pair(uint32_t pair) const {
    const uint32_t found = entry(static_cast<uint16_t>(pair >> 16U));
    if ((found & kFoldMarkMask) != kFoldByPair || !is_low_surrogate(pair & 0xFFFFU)) return {};
    return Folded(words(kFoldingPairItem)[(found & 0xFFFFU) + (pair & 0x3FFU)]);
  }
  const uint32_t* words(FoldingItem item) const {
    return record_at<uint32_t>(fixed_, fixed_->offsets[item]);
  }

  const NamedObject* fixed_;
  const uint32_t* first_level_;
  const uint32_t* pages_;
};

}  // namespace tessel::locale
