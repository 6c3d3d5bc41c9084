// XML's numeric character references, "&#x1f600;", in any character set.
#pragma once

#include <tesselcore/convert_xml.h>

#include "base/bytes.h"
#include "convert/form.h"
#include "text/numeral/digits.h"

namespace tessel::convert {

inline constexpr size_t kLongestReference = LXG_REFERENCE_SIZE_UTF16;

// The digits of a number in a set: big-endian units in AL16UTF16, else ASCII or EBCDIC bytes.
class Digits {
 public:
  Digits(CharsetView set, unsigned base, bool upper_case = false);

  size_t unit_size() const { return unit_size_; }
  // The bytes that `number` needs.
  size_t size_of(uint32_t number) const;
  // Fills `out`, which is whole units and enough of them, with leading zeros and `number`.
  void write(uint32_t number, MutableByteSpan out) const;

 private:
  text::Digits symbols_;
  bool upper_case_;
  unsigned base_;
  size_t unit_size_;
};

// Writes the reference to a Unicode value with the set's own markers, and returns its length.
size_t write_reference(CharsetView set, lxu4char value, uint8_t* out);

}  // namespace tessel::convert
