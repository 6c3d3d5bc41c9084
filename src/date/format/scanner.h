// Turns the text of a format model into items, one at a time.
#pragma once

#include "base/byte_writer.h"
#include "date/characters/input.h"
#include "date/format/model.h"

namespace tessel::date {

class ModelScanner {
 public:
  // The text is in the set of the context's handle. The context keeps the fill state.
  ModelScanner(ldxctx& context, ByteSpan text, MutableByteSpan model, ldxexpansion& expansion);
  ModelScanner(const ModelScanner&) = delete;
  ModelScanner& operator=(const ModelScanner&) = delete;

  // The set to which the literals of a UTF-16 text are converted, if not UTF8.
  void store_literals_in(const lxdcs* set) { literal_set_ = set; }

  // Writes the next item (two for a literal that starts with blanks) and gives its code.
  Error next(ub4& code);

  // Fails on the first character outside quotes that is longer than a byte. UTF-16 is not examined.
  Error refuse_unquoted_multibyte() const;

  // Where another scanner can go on.
  ByteSpan unread() const;
  size_t written() const { return model_.size(); }

 private:
  bool is_utf16() const { return alphabet_.charset().kind() == text::EncodingKind::kBigUtf16; }
  Error scan_literal(bool& found);
  Error store_literals(ByteSpan blanks, ByteSpan rest, uint8_t kind);
  Error scan_element(ub4& code);
  Error start_expansion(ub4 item);
  Error store(size_t first, uint8_t second, ByteSpan text = {});

  ldxctx& context_;
  ldxexpansion& expansion_;
  Alphabet alphabet_;
  TextInput input_;
  ByteWriter model_;
  const lxdcs* literal_set_ = nullptr;
};

}  // namespace tessel::date
