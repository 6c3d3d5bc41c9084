// Finding and replacing patterns in byte strings.
#include <tesselcore/byte_string.h>

#include <algorithm>
#include <utility>

#include "base/byte_writer.h"
#include "base/owned_memory.h"
#include "util/byte_search.h"

namespace tessel::util {
namespace {

size_t find(ByteSpan text, ByteSpan pattern) {
  if (pattern.empty()) return 0;
  const uint8_t* found = find_bytes(text, pattern);
  return found == nullptr ? text.size() : found - text.data();
}

// shifts[i] is how far the pattern may move when its bytes from i on have matched and the one
// before has not. border[i] is where the longest proper border of that suffix begins.
void fill_good_suffix_shifts(ByteSpan pattern, ub4* border, ub4* shifts) {
  const size_t length = pattern.size();
  std::fill_n(shifts, length + 1, 0);
  size_t j = length + 1;
  border[length] = j;
  for (size_t i = length; i > 0; --i) {
    for (; j <= length && pattern[i - 1] != pattern[j - 1]; j = border[j]) {
      if (shifts[j] == 0) shifts[j] = j - i;
    }
    border[i - 1] = --j;
  }
  // A suffix that does not recur moves to the widest border of the whole pattern that it holds.
  j = border[0];
  for (size_t i = 0; i <= length; ++i) {
    if (shifts[i] == 0) shifts[i] = j;
    if (i == j) j = border[j];
  }
}

// By how much the replacements that fit into `capacity` bytes lengthen a text.
size_t room_to_grow(ByteSpan text, size_t capacity, ByteSpan pattern, size_t replacement_length) {
  if (replacement_length <= pattern.size()) return 0;
  const size_t step = replacement_length - pattern.size();
  size_t growth = 0;
  for (size_t at = 0; text.size() + growth + step <= capacity; growth += step) {
    at += find(text.subspan(at), pattern);
    if (at == text.size()) break;
    at += pattern.size();
  }
  return growth;
}

}  // namespace
}  // namespace tessel::util

using namespace tessel;
using namespace tessel::util;

size_t lstss(const void* text, size_t length, const void* pattern, size_t pattern_length) {
  return find(byte_span(text, length), byte_span(pattern, pattern_length));
}

void lstpmpbm(const void* pattern, ub4 pattern_length, ub4* bad_character, ub4* good_suffix) {
  const ByteSpan bytes = byte_span(pattern, pattern_length);
  std::fill_n(bad_character, LST_BYTE_VALUES, pattern_length);
  for (size_t i = 0; i + 1 < bytes.size(); ++i) bad_character[bytes[i]] = bytes.size() - 1 - i;

  if (const Owned<ub4> border = allocate_array<ub4>(bytes.size() + 1)) {
    fill_good_suffix_shifts(bytes, border.get(), good_suffix);
  } else {
    std::fill_n(good_suffix, bytes.size() + 1, 1);  // a step of one passes over nothing
  }
}

boolean lstpmbm(const void* text, ub4 length, const void* pattern, ub4 pattern_length, ub4* count,
                ub4* position, const ub4* bad_character, const ub4* good_suffix) {
  const ByteSpan bytes = byte_span(text, length);
  const ByteSpan sought = byte_span(pattern, pattern_length);
  const ub4 wanted = std::exchange(*count, 0);
  *position = 0;
  if (wanted == 0) return false;

  // Where the pattern repeats itself, an occurrence gives away the start of the next one, which is
  // not compared again: or else a text of one letter would take the product of the two lengths.
  const size_t period = good_suffix[0];
  size_t shared = period < sought.size() ? sought.size() - period : 0;
  ub4 found = 0;
  size_t known = 0;
  for (size_t at = 0; at + sought.size() <= bytes.size();) {
    size_t unmatched = sought.size();
    while (unmatched != known && sought[unmatched - 1] == bytes[at + unmatched - 1]) --unmatched;
    if (unmatched == known) {
      if (++found == wanted) {
        *position = at;
        return true;
      }
      // The tables of lstpmpbm() without memory do not hold the period.
      if (found == 1 && !same_bytes(sought.first(shared), sought.last(shared))) shared = 0;
      known = shared;
      at += period;
    } else {
      const int64_t matched = sought.size() - unmatched;
      at += std::max<int64_t>(good_suffix[unmatched],
                              bad_character[bytes[at + unmatched - 1]] - matched);
      known = 0;
    }
  }
  *count = found;
  return false;
}

size_t lstcpyr(void* target, size_t size, const void* source, size_t length, const void* pattern,
               size_t pattern_length, const void* replacement, size_t replacement_length,
               size_t* left) {
  ByteWriter output(target, size);
  ByteSpan rest = byte_span(source, length);
  const ByteSpan sought = byte_span(pattern, pattern_length);
  while (true) {
    // An occurrence beyond the room can wait, or else a copy in pieces would take quadratic time.
    const size_t room = std::min(rest.size(), output.room());
    const ByteSpan searched = rest.first(std::min(rest.size(), room + sought.size()));
    const size_t copied = sought.empty() ? room : std::min(room, find(searched, sought));
    output.append(rest.first(copied));
    rest = rest.subspan(copied);
    if (rest.empty() || output.room() == 0) break;
    if (!output.append(byte_span(replacement, replacement_length))) break;
    rest = rest.subspan(sought.size());
  }
  if (left != nullptr) *left = rest.size();
  return output.size();
}

size_t lstrep(void* text, size_t length, size_t capacity, const void* pattern,
              size_t pattern_length, const void* replacement, size_t replacement_length,
              ub1** stop) {
  *stop = nullptr;
  if (pattern_length == 0) return length;
  auto* bytes = static_cast<ub1*>(text);
  const ByteSpan sought = byte_span(pattern, pattern_length);

  // The text first moves on by as much as it will grow, so that each byte moves only once more.
  const size_t growth = room_to_grow(byte_span(text, length), capacity, sought, replacement_length);
  ByteSpan rest = byte_span(bytes + growth, length);
  if (growth != 0) copy_bytes(bytes + growth, byte_span(bytes, length));
  size_t written = 0;
  for (;;) {
    const size_t before = find(rest, sought);
    copy_bytes(bytes + written, rest.first(before));
    written += before;
    rest = rest.subspan(before);
    if (rest.empty()) return written;
    if (written + rest.size() - pattern_length + replacement_length > capacity) {
      *stop = bytes + written;
      copy_bytes(*stop, rest);
      return written + rest.size();
    }
    rest = rest.subspan(pattern_length);
    copy_bytes(bytes + written, byte_span(replacement, replacement_length));
    written += replacement_length;
  }
}
