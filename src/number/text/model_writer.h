// The layout engine of number format models, for NUMBER and for the binary floats.
//
//   ModelWriter writer(format, out, handle, glo);
//   if (!writer.ready()) return writer.fail();
//   return writer.decimal(value, ValueType::kNumber);
//
// Each way of writing returns the bytes written, and fills the field with "#" when it fails.
#pragma once

#include <tesselcore/number_text.h>

#include "base/bytes.h"
#include "number/big_unsigned.h"
#include "number/decimal.h"
#include "number/text/characters.h"
#include "number/text/model.h"

namespace tessel::number {

class ModelWriter {
 public:
  ModelWriter(const lnxfmt& format, void* out, const lxhnd* handle, lxglo* glo);
  ModelWriter(const ModelWriter&) = delete;
  ModelWriter& operator=(const ModelWriter&) = delete;

  // Whether the model is valid and there is a locale to write it in.
  bool ready() const { return work_ != nullptr && has(format_, LNX_FORMAT_VALID); }

  // The bytes of one character of the field.
  int unit() const { return has_al16utf16_settings(given_) ? 2 : 1; }

  int fail() const { return fail(format_.width); }
  int fail(size_t characters) const;

  int decimal(Decimal value, ValueType type) const;
  int roman(int32_t value) const;
  int hex(const BigUnsigned& value) const;
  int date(View day_number) const;

 private:
  // Justifies `text` (in the working character set) in the field.
  int deliver(ByteSpan text) const;

  const lnxfmt& format_;
  uint8_t* out_;
  const lxhnd* given_;
  lxglo* glo_;
  const lxhnd* work_ = nullptr;  // the given handle, its UTF-8 twin or the default handle
  lxhnd storage_;
};

}  // namespace tessel::number
