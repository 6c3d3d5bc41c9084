// Units to and from UTF-8 of one to three bytes: a transform of bits that checks nothing.
#include <tesselcore/convert.h>

// Returns the units written, and in `remaining` the bytes not read. It stops when the destination
// is full or the last character is cut.
size_t lxgutf2ucs(lxuchar* destination, size_t capacity, const void* source, size_t length,
                  size_t* remaining) {
  const auto* in = static_cast<const ub1*>(source);
  size_t written = 0;
  while (length != 0 && written < capacity) {
    // The lead byte alone decides: a stray trail byte counts as the start of two bytes, and a lead
    // of 0xF0 or more as one of three.
    const size_t width = in[0] < 0x80 ? 1 : in[0] < 0xE0 ? 2 : 3;
    if (width > length) break;
    if (width == 1) {
      destination[written++] = in[0];
    } else if (width == 2) {
      destination[written++] = (in[0] & 0x1F) << 6 | (in[1] & 0x3F);
    } else {
      // E3 81 82 gives 0x3000 | 0x40 | 0x02 = 0x3042.
      destination[written++] = (in[0] & 0x0F) << 12 | (in[1] & 0x3F) << 6 | (in[2] & 0x3F);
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
    const lxuchar unit = *source;
    // Surrogates get no special care and take three bytes each: D83D becomes ED A0 BD.
    const size_t width = unit < 0x80 ? 1 : unit < 0x800 ? 2 : 3;
    // `written` never exceeds `capacity`, so the subtraction cannot wrap.
    if (width > capacity - written) break;
    if (width == 1) {
      out[written++] = unit;
      continue;
    }
    if (width == 2) {
      out[written++] = 0xC0 | unit >> 6;
    } else {
      out[written++] = 0xE0 | unit >> 12;
      out[written++] = 0x80 | (unit >> 6 & 0x3F);
    }
    out[written++] = 0x80 | (unit & 0x3F);
  }
  if (remaining != nullptr) *remaining = units;
  return written;
}
