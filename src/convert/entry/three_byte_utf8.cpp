// Units to and from UTF-8 of one to three bytes: a transform of bits that checks nothing.
#include <tesselcore/convert.h>

#include "base/utf8.h"

using namespace tessel;

size_t lxgutf2ucs(lxuchar* destination, size_t capacity, const void* source, size_t length,
                  size_t* remaining) {
  const auto* in = static_cast<const ub1*>(source);
  size_t written = 0;
  while (length != 0 && written < capacity) {
    // The lead byte alone decides: 0x41 takes one byte, 0xC3 two and 0xE2 three, while a stray
    // 0x80 also counts as two and 0xF0 as three.
    const size_t width = in[0] < 0x80 ? 1 : in[0] < 0xE0 ? 2 : 3;
    // A character cut off by the end stays unread, so its bytes are counted in remaining.
    if (width > length) break;
    if (width == 1) {
      destination[written++] = in[0];
    } else {
      destination[written++] = width == 2 ? utf8::bits_of_two(in) : utf8::bits_of_three(in);
    }
    in += width;
    length -= width;
  }
  if (remaining != nullptr) *remaining = length;
  return written;
}

size_t lxgucs2utf(void* destination, size_t capacity, const lxuchar* source, size_t units,
                  size_t* remaining) {
  auto* out = static_cast<ub1*>(destination);
  size_t written = 0;
  for (; units != 0; --units, ++source) {
    // Testing the width before storing keeps a character whole. What is left is counted in units
    // here, not in bytes.
    if (utf8::width_of_unit(*source) > capacity - written) break;
    written += utf8::store_unit(*source, out + written);
  }
  if (remaining != nullptr) *remaining = units;
  return written;
}
