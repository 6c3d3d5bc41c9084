// Comparisons of byte strings.
#include <tesselcore/byte_string.h>

#include <algorithm>
#include <bit>
#include <cctype>

#include "base/byte_order.h"
#include "base/common_prefix.h"

namespace tessel::util {
namespace {

// Compares as if both went on for ever with `pad`; the result is a signed position.
int compare_padded(ByteSpan a, ByteSpan b, int pad) {
  const size_t length = std::max(a.size(), b.size());
  for (size_t at = common_prefix(a, b); at < length; ++at) {
    const int from_a = at < a.size() ? a[at] : pad;
    const int from_b = at < b.size() ? b[at] : pad;
    const int position = static_cast<int>(std::min<size_t>(at + 1, INT32_MAX));
    if (from_a != from_b) return from_a > from_b ? position : -position;
  }
  return 0;
}

int folded_difference(uint8_t a, uint8_t b) {
  return a == b ? 0 : std::tolower(a) - std::tolower(b);
}

}  // namespace
}  // namespace tessel::util

using namespace tessel;
using namespace tessel::util;

int lstcppad(const void* a, size_t a_length, const void* b, size_t b_length, int pad) {
  return compare_padded(byte_span(a, a_length), byte_span(b, b_length), static_cast<uint8_t>(pad));
}

int lstcpad(const void* a, size_t a_length, const void* b, size_t b_length) {
  return lstcppad(a, a_length, b, b_length, ' ');
}

int lstczpad(const void* a, size_t a_length, const void* b, size_t b_length) {
  return lstcppad(a, a_length, b, b_length, 0);
}

int lmebucp(const void* a, size_t a_length, const void* b, size_t b_length) {
  return signed_parting(byte_span(a, a_length), byte_span(b, b_length));
}

int lmebco(const void* a, size_t a_length, const void* b, size_t b_length) {
  const ByteSpan first = byte_span(a, a_length);
  const ByteSpan second = byte_span(b, b_length);
  const size_t at = common_prefix(first, second);
  if (at < a_length && at < b_length) return first[at] - second[at];
  const auto excess = static_cast<sb8>(a_length - b_length);
  return static_cast<int>(std::clamp<sb8>(excess, -INT32_MAX, INT32_MAX));
}

int lstclo(const char* a, const char* b) {
  for (;; ++a, ++b) {
    const int difference = folded_difference(*a, *b);
    if (difference != 0 || *a == '\0') return difference;
  }
}

int lstmclo(const void* a, const void* b, size_t length) {
  const ByteSpan first = byte_span(a, length);
  const ByteSpan second = byte_span(b, length);
  for (size_t at = 0; at < length; ++at) {
    if (const int difference = folded_difference(first[at], second[at])) return difference;
  }
  return 0;
}
