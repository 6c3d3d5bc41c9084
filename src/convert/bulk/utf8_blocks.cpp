// Both directions compute a result for every lane as if it were needed, and then squeeze out the
// lanes that are not with one table-driven shuffle. Nothing branches on a single character.
#include "convert/bulk/utf8_blocks.h"

#include <tmmintrin.h>

#include "convert/bulk/processor.h"
#include "convert/bulk/squeeze.h"

namespace tessel::convert {
namespace {

constexpr size_t kBlock = 16;

// Eight units: a bit for each that is kept.
constexpr Squeezes kKeepUnits =
    make_squeezes([](unsigned mask, unsigned byte) { return (mask >> (byte / 2) & 1) != 0; });

__m128i bytes_of(unsigned byte) { return _mm_set1_epi8(static_cast<char>(byte)); }
__m128i units_of(unsigned unit) { return _mm_set1_epi16(static_cast<int16_t>(unit)); }
__m128i masked(__m128i bytes, unsigned mask) { return bytes & bytes_of(mask); }
__m128i equal(__m128i bytes, unsigned byte) { return _mm_cmpeq_epi8(bytes, bytes_of(byte)); }
__m128i choose(__m128i where, __m128i these, __m128i others) {
  return (where & these) | _mm_andnot_si128(where, others);
}
unsigned bits(__m128i lanes) { return _mm_movemask_epi8(lanes); }

// As signed bytes, 80 to BF are the lowest.
__m128i continuations(__m128i bytes) { return _mm_cmplt_epi8(bytes, bytes_of(0xC0)); }

// How far each byte is above `floor`, or 0.
__m128i excess(__m128i bytes, unsigned floor) { return _mm_subs_epu8(bytes, bytes_of(floor)); }

// Only the high bit of each lane tells.
__m128i at_least(__m128i bytes, unsigned least) { return excess(bytes, least - 0x80); }

// A character belongs to the block in which it ends, and its value is computed in the lane of its
// last byte.
[[gnu::target("ssse3")]] Progress decode_blocks(ByteSpan in, uint8_t* buffer, size_t limit) {
  constexpr unsigned kLanes = 0xFFFF;
  size_t at = 0;
  size_t filled = 0;  // bytes of the buffer
  __m128i previous = _mm_setzero_si128();
  uint16_t was_unfinished = 0;  // a bit for each of its bytes that is not a character's last
  for (; at + kBlock <= in.size() && filled / kUnitSize + kBlock <= limit; at += kBlock) {
    const auto bytes = load<__m128i>(&in[at]);
    const unsigned carried = was_unfinished >> (kBlock - 1);
    if ((bits(bytes) | carried) == 0) {
      store_widened(buffer + filled, bytes);
      filled += kBlock * kUnitSize;
      previous = bytes;
      continue;
    }
    const __m128i one_back = _mm_alignr_epi8(bytes, previous, kBlock - 1);
    const __m128i two_back = _mm_alignr_epi8(bytes, previous, kBlock - 2);
    const __m128i continuing = continuations(bytes);
    const unsigned unfinished = bits(at_least(bytes, 0xC0) | at_least(one_back, 0xE0));

    // The low and the high byte of each value. Shifts cross the bytes, hence the masks.
    const __m128i middle = continuing & one_back;
    const __m128i low = masked(_mm_slli_epi16(middle, 6), 0xC0) | masked(bytes, 0x7F);
    const __m128i top =
        _mm_slli_epi16(excess(two_back, 0xE0), 4) | masked(_mm_srli_epi16(middle, 2), 0x0F);

    // Long and overlong forms, surrogates and U+FFFD; then missing and stray continuations.
    const __m128i top_five = masked(top, 0xF8);
    const __m128i unusual = at_least(bytes, 0xF0) | equal(masked(bytes, 0xFE), 0xC0) |
                            (at_least(two_back, 0xE0) & equal(top_five, 0)) |
                            equal(top_five, 0xD8) | (equal(top, 0xFF) & equal(low, 0xFD));
    const unsigned expected = (unfinished << 1 | carried) & kLanes;
    if (bits(unusual) != 0 || bits(continuing) != expected) break;

    const unsigned kept = unfinished ^ kLanes;
    filled += store_squeezed(buffer + filled, _mm_unpacklo_epi8(low, top), kKeepUnits, kept & 0xFF);
    filled += store_squeezed(buffer + filled, _mm_unpackhi_epi8(low, top), kKeepUnits, kept >> 8);
    previous = bytes;
    was_unfinished = unfinished;
  }
  return {at - std::countl_one(was_unfinished), filled / kUnitSize};
}

[[gnu::target("ssse3")]] size_t encode_eight(uint8_t* out, __m128i units) {
  const __m128i zero = _mm_setzero_si128();
  const __m128i has_one = _mm_cmpeq_epi16(units & units_of(0xFF80), zero);
  const __m128i under_three = _mm_cmpeq_epi16(units & units_of(0xF800), zero);

  // The three bytes of the longest form. The middle one leads the two-byte form.
  const __m128i lead = _mm_srli_epi16(units, 12) | units_of(0xE0);
  const __m128i middle = (_mm_slli_epi16(units, 2) & units_of(0x3F00)) | units_of(0x8000) |
                         (under_three & units_of(0x4000));
  const __m128i last = choose(has_one, units, (units & units_of(0x3F)) | units_of(0x80));
  const __m128i front = lead | middle;

  const unsigned widths = ~bits((has_one & units_of(0x00FF)) | (under_three & units_of(0xFF00)));
  const size_t size =
      store_squeezed(out, _mm_unpacklo_epi16(front, last), kKeepBytes, widths & 0xFF);
  return size + store_squeezed(out + size, _mm_unpackhi_epi16(front, last), kKeepBytes,
                               widths >> 8 & 0xFF);
}

[[gnu::target("ssse3")]] Progress encode_blocks(Units units, MutableByteSpan out) {
  // After a block there must be sixteen more units, and room for sixteen bytes of them even if the
  // last one that fits leaves two bytes unused.
  constexpr size_t kRoomNeeded = 3 * kBlock + kBlock + 2;
  size_t at = 0;
  size_t written = 0;
  for (; at + 2 * kBlock <= units.size() && written + kRoomNeeded <= out.size(); at += kBlock) {
    if (store_if_ascii(&out[written], units, at)) {
      written += kBlock;
    } else {
      written += encode_eight(&out[written], units.block(at));
      written += encode_eight(&out[written], units.block(at + 8));
    }
  }
  return {written, at};
}

}  // namespace

Progress decode_utf8_blocks(ByteSpan in, uint8_t* buffer, size_t limit) {
  return in.size() > kBlock && has_shuffle_and_popcount() ? decode_blocks(in, buffer, limit)
                                                          : Progress{};
}

Progress encode_utf8_blocks(Units units, MutableByteSpan out) {
  return units.size() > kBlock && has_shuffle_and_popcount() ? encode_blocks(units, out)
                                                             : Progress{};
}

}  // namespace tessel::convert
