// A place in a compiled format model. DATE and the date-time types lay their models out alike and
// differ in their elements: `kTable` describes those by code, `kLiteral` is the first code that is
// none, and `kDigits` tells how many digits an element has at most, which is 0 for a name.
#pragma once

#include <tesselcore/date_format.h>

#include "base/byte_writer.h"

namespace tessel::date {

inline constexpr size_t kItemHeadSize = 2;

// Adds an element with its modifier, or a literal with its kind; nothing unless all of it fits.
inline bool append_item(ByteWriter& model, size_t head, uint8_t modifier, ByteSpan text) {
  if (model.room() < kItemHeadSize + text.size()) return false;
  model.put(static_cast<uint8_t>(head));
  model.put(modifier);
  return model.append(text);
}

template <const auto& kTable, int kLiteral, auto kDigits>
class ModelItem {
 public:
  explicit ModelItem(const uint8_t* position) : position_(position), head_(position[0]) {}

  const uint8_t* position() const { return position_; }
  bool is_end() const { return head_ == 0; }
  bool is_literal() const { return head_ >= kLiteral; }
  // Not for the end.
  ModelItem next() const {
    return ModelItem(position_ + kItemHeadSize + (is_literal() ? text().size() : 0));
  }

  // The next that text is read for, which it is not for FX.
  ModelItem next_read() const {
    ModelItem item = next();
    while (item.code() == LDX_ELEMENT_FX) item = item.next();
    return item;
  }

  // `kLiteral` for every literal.
  int code() const { return is_literal() ? kLiteral : head_; }

  // Of an element.
  const auto& element() const { return kTable[head_]; }
  size_t digits() const { return kDigits(element()); }
  uint8_t modifier() const { return position_[1]; }
  bool has(uint8_t any_modifier) const { return (modifier() & any_modifier) != 0; }

  // Of a literal.
  ByteSpan text() const { return {position_ + kItemHeadSize, size_t{head_} - kLiteral}; }
  int kind() const { return position_[1]; }

 private:
  const uint8_t* position_;
  uint8_t head_;
};

}  // namespace tessel::date
