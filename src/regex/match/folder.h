// Folds the case, or the case and the accents, of one character at a time.
#pragma once

#include <optional>

#include "base/ascii.h"
#include "base/owned_memory.h"
#include "collation/folder.h"
#include "locale/format/folding.h"
#include "regex/characters.h"

namespace tessel::regex {

using FoldedText = SmallVector<uint8_t, 128>;

class Folder {
 public:
  // `operation` is LX_CASE_FOLD or LX_CASE_BASE_LETTERS. Without the data for it, characters are
  // put in lower case by the set's own tables. That removes no accent, so base letters that fail to
  // load are a shortfall.
  Folder(ub4 operation, const Charset& charset, const lxhnd& handle, lxcollid collation,
         lxglo& glo);

  using Buffer = collation::Folder::Bytes;

  // The result, which may be empty or several characters, is `character` or lies in `buffer`.
  ByteSpan fold(ByteSpan character, Buffer& buffer) const {
    if (!lowers_ascii_ || character[0] >= 0x80) return look_up(character, buffer);
    buffer[0] = ascii::to_lower(character[0]);
    return {buffer, 1};
  }

  // False when memory runs out.
  bool append_folded(ByteSpan text, FoldedText& out) const;

  // Whether a byte below 0x80 is a character that folds to its ASCII lower case.
  bool lowers_ascii() const { return lowers_ascii_; }

 private:
  ByteSpan look_up(ByteSpan character, Buffer& buffer) const;

  const Charset& charset_;
  std::optional<locale::FoldingView> folding_;
  std::optional<collation::Collator> collator_;  // these two if the sort has its own base letters
  std::optional<collation::Folder> letters_of_sort_;
  bool lowers_ascii_ = false;
};

}  // namespace tessel::regex
