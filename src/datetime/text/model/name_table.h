// Looking the start of a text up in a table of names.
#pragma once

#include <tesselcore/datetime_model.h>

#include "date/characters/input.h"

namespace tessel::datetime {

// A table in its two encodings, with its letter index.
struct NameTable {
  const LdiName* ascii;
  const LdiName* ebcdic;
  const sb4* index;
};

inline constexpr NameTable kElementNames = {Ldifda, Ldifde, Ldifdi};
inline constexpr NameTable kSuffixNames = {Ldifdx, Ldifdy, Ldifdxi};
inline constexpr NameTable kFractionNames = {Ldifseca, Ldifsece, Ldifseci};

// The row with the longest name that the input begins with, in either case, or null.
const LdiName* find_name(const NameTable& table, const date::TextInput& input);

}  // namespace tessel::datetime
