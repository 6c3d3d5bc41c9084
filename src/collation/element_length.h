// Where the collation elements of a text end, in the text's own character set.
#pragma once

#include <tesselcore/collation_match.h>

#include "text/charset.h"

namespace tessel::collation {

// Writes the one or two UTF-16 units of a character, and returns how many.
inline size_t store_units(const text::Charset& charset, ByteSpan character, lxuchar* units) {
  const uint32_t value = charset.to_unicode(character);
  size_t count = 0;
  if (is_packed_pair(value)) units[count++] = value >> 16;
  units[count++] = static_cast<lxuchar>(value);
  return count;
}

// The bytes of the first element of a text without shift bytes: one character, or those of a
// contraction. 0 if it has no whole character. A null `sort` is the binary one.
size_t length_of_element(const text::Charset& charset, const lxhnd& handle, const lxsortobj* sort,
                         ByteSpan text, lxglo& glo);

}  // namespace tessel::collation
