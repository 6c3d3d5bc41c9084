// Sixteen places at a time are tested for three bytes of the string, and only those that pass are
// compared. Once that has cost more than the text passed so far could justify, the rest goes to
// memmem, whose time is linear whatever the input.
#include "util/byte_search.h"

#include <emmintrin.h>

#include <algorithm>
#include <bit>

#include "base/byte_order.h"

namespace tessel::util {
namespace {

constexpr size_t kBlock = sizeof(__m128i);
constexpr size_t kFreeComparedBytes = 256;

class Sieve {
 public:
  explicit Sieve(ByteSpan wanted)
      : middle_(wanted.size() / 2),
        last_(wanted.size() - 1),
        first_bytes_(_mm_set1_epi8(static_cast<char>(wanted[0]))),
        middle_bytes_(_mm_set1_epi8(static_cast<char>(wanted[middle_]))),
        last_bytes_(_mm_set1_epi8(static_cast<char>(wanted[last_]))) {}

  // A bit for each place of the block that passes. The string must fit at all of them.
  unsigned candidates(const uint8_t* block) const {
    const __m128i first = _mm_cmpeq_epi8(load<__m128i>(block), first_bytes_);
    const __m128i middle = _mm_cmpeq_epi8(load<__m128i>(block + middle_), middle_bytes_);
    const __m128i last = _mm_cmpeq_epi8(load<__m128i>(block + last_), last_bytes_);
    return _mm_movemask_epi8(_mm_and_si128(first, _mm_and_si128(middle, last)));
  }

 private:
  size_t middle_;
  size_t last_;
  __m128i first_bytes_;
  __m128i middle_bytes_;
  __m128i last_bytes_;
};

// Whether a string stands at a place where three of its bytes do.
bool is_at(const uint8_t* place, ByteSpan wanted) {
  return wanted.size() <= 3 || same_bytes({place, wanted.size()}, wanted);
}

const uint8_t* find_among_few(const uint8_t* text, size_t places, ByteSpan wanted) {
  const size_t middle = wanted.size() / 2;
  for (const uint8_t* place = text; place < text + places; ++place) {
    if (place[wanted.size() - 1] == wanted.back() && place[0] == wanted[0] &&
        place[middle] == wanted[middle] && is_at(place, wanted)) {
      return place;
    }
  }
  return nullptr;
}

}  // namespace

const uint8_t* find_bytes(ByteSpan text, ByteSpan wanted) {
  if (wanted.size() > text.size()) return nullptr;
  const size_t places = text.size() - wanted.size() + 1;
  if (places < kBlock) return find_among_few(text.data(), places, wanted);

  const Sieve sieve(wanted);
  const size_t last_block = places - kBlock;
  size_t compared = 0;
  for (size_t at = 0; at < places; at += kBlock) {
    while (at < last_block && sieve.candidates(&text[at]) == 0) at += kBlock;
    at = std::min(at, last_block);  // which then overlaps the block before it
    for (unsigned passed = sieve.candidates(&text[at]); passed != 0; passed &= passed - 1) {
      const ByteSpan rest = text.subspan(at + std::countr_zero(passed));
      if (is_at(rest.data(), wanted)) return rest.data();
      compared += wanted.size();
      if (compared > kFreeComparedBytes + at) {
        return static_cast<const uint8_t*>(
            memmem(rest.data(), rest.size(), wanted.data(), wanted.size()));
      }
    }
  }
  return nullptr;
}

}  // namespace tessel::util
