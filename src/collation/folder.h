// Folds one character at a time, for the sorts that have no levels to ignore: binary and
// monolingual ones.
#pragma once

#include "collation/collator.h"

namespace tessel::collation {

class Folder {
 public:
  enum class Kind : uint8_t { kNone, kCase, kBaseLetters, kLowerCaseTable };

  static constexpr size_t kRoom = 20;  // for the bytes, or the units, of one folded character
  using Bytes = uint8_t[kRoom];

  static constexpr Kind kind_for(ub4 comparison_flags) {
    if ((comparison_flags & LX_COMPARE_IGNORE_ACCENTS) != 0) return Kind::kBaseLetters;
    return (comparison_flags & LX_COMPARE_IGNORE_CASE) != 0 ? Kind::kCase : Kind::kNone;
  }

  Folder(const Collator& collator, Kind kind) : collator_(collator), kind_(kind) {
    if (kind == Kind::kCase || kind == Kind::kBaseLetters) find_data();
  }

  bool folds() const { return kind_ != Kind::kNone; }
  // If so, every fold gives nothing, and LX_STATUS_NOT_FOUND.
  bool lacks_data() const { return lacks_data_; }
  // The named object that it folds by; null for the letters of the sort.
  const void* object() const { return object_; }

  // The folded form of a character of the collator's set, which may be empty.
  ByteSpan fold(ByteSpan character, Bytes& room) const;

  // Writes the units of the character that `source` stands on, folded unless that gives nothing,
  // and returns their number: 1 to kRoom.
  size_t units_of(const Source& source, Decoded character, uint16_t* out) const;

 private:
  void find_data();
  bool uses_letters_of_sort() const;
  uint16_t folded_ascii(uint8_t code) const;
  const lxspecial* row_of_unit(ByteSpan character) const;
  size_t fold_to_units(ByteSpan character, uint16_t* out) const;
  size_t fold_wide(lxwchar character, uint16_t* out) const;

  const Collator& collator_;
  Kind kind_;
  const void* object_ = nullptr;
  bool lacks_data_ = false;
  bool folds_ascii_ = false;  // by itself, which is many times faster than the case converter
};

}  // namespace tessel::collation
