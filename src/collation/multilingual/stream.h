// The collation values of a text under a multilingual sort. Comparison, sort keys and matching all
// read this stream.
//
//   for (Stream stream(sort, source, composes, glo); stream.head() != 0; stream.pop()) ...
#pragma once

#include <algorithm>

#include "collation/canonical.h"
#include "collation/multilingual/values.h"
#include "collation/source.h"

namespace tessel::collation::multilingual {

class Stream {
 public:
  // With `composes`, a letter is composed with the accents after it before it is weighed.
  Stream(MultilingualView sort, const Source& source, bool composes, lxglo& glo);
  Stream(const Stream&) = delete;

  // 0 at the end of the text.
  ub4 head() const { return values_[value_]; }
  void pop() {
    if (values_[++value_] == 0) fetch();
  }

  // Where the last character ends whose values have all been popped; and whether no others have.
  size_t offset() const { return offset_; }
  bool at_boundary() const { return value_ == 0 && !inside_; }
  // Where the character ends with which the element of head() does.
  size_t element_end() const {
    return element_end_ != kInside ? element_end_ : *std::ranges::find_if(ends_, is_character_end);
  }

 private:
  static constexpr size_t kInside = SIZE_MAX;
  static constexpr size_t kLongestCluster = 21;
  static constexpr size_t kWindowUnits = 32;  // a cluster after the start of any contraction

  static constexpr bool is_character_end(size_t end) { return end != kInside; }

  void fetch();
  void pass_element();
  bool read_cluster();
  void drop_units(size_t count);

  MultilingualView sort_;
  Source source_;
  Canonical canonical_;
  bool composes_;
  lxuclookahead state_;
  uint16_t window_[kWindowUnits];
  size_t ends_[kWindowUnits];  // the offset after each unit, or kInside
  ub4 values_[LXUC_MOST_VALUES];
  size_t value_ = 0;
  size_t element_end_;
  size_t offset_ = 0;
  bool inside_ = false;
};

// The values of a pattern that was weighed beforehand, read as a Stream is.
class ValueList {
 public:
  explicit ValueList(std::span<const ub4> values) : values_(values) {}

  ub4 head() const { return values_.empty() ? 0 : values_.front(); }
  void pop() { values_ = values_.subspan(1); }
  size_t offset() const { return 0; }

 private:
  std::span<const ub4> values_;
};

}  // namespace tessel::collation::multilingual
