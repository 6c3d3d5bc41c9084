// The order of a range's ends and members where there is no sort, and case or accents are ignored.
// The collations themselves go byte by byte in places, which would mix characters of different
// lengths, and makes no sense of little-endian units.
#pragma once

#include "regex/match/folder.h"

namespace tessel::regex {

// Whether `low` is at or before `high` in binary order, character by character, once both are
// reduced by `base_letters` or, if that is null, put in lower case. For sets without shift bytes.
bool are_in_folded_order(const Charset& charset, const Folder* base_letters, ByteSpan low,
                         ByteSpan high);

}  // namespace tessel::regex
