// What the compiler, the writer and the reader of number format models share.
#pragma once

#include <tesselcore/number_text.h>

#include "base/bytes.h"
#include "text/utf16_adapter.h"

namespace tessel::number {

// NUMBER and the binary floats use the same models, and differ in a few corners.
enum class ValueType { kNumber, kBinaryFloat };

inline constexpr uint32_t kAnyCurrency =
    LNX_FORMAT_LEADING_CURRENCY | LNX_FORMAT_TRAILING_CURRENCY | LNX_FORMAT_DECIMAL_CURRENCY;

constexpr bool has(const lnxfmt& format, uint32_t any_of) { return (format.flags & any_of) != 0; }

inline text::TwinUse twin_use(const lnxfmt& format) {
  return has(format, kAnyCurrency) ? text::TwinUse::kAmounts : text::TwinUse::kTexts;
}

// The digit positions to the left of separator `index`; 0 after the last separator.
constexpr int group_position(const lnxfmt& format, size_t index) {
  return index < LNX_FORMAT_MAX_GROUPS ? format.groups[index] & ~LNX_FORMAT_LOCAL_GROUP : 0;
}

// The bytes of a terminated model.
size_t model_length(const void* model, const lxhnd* handle);

// The currency text that a model asks for, in the handle's character set; empty if it has none.
class Currency {
 public:
  Currency(const lnxfmt& format, const lxhnd& handle, lxglo& glo);

  ByteSpan text() const { return {bytes_, size_}; }
  bool failed() const { return failed_; }

 private:
  uint8_t bytes_[32];
  size_t size_ = 0;
  bool failed_ = false;
};

}  // namespace tessel::number
