// Bit vectors. On a little-endian machine a word vector is the byte vector of the same bits, so
// both forms share their loops.
#include <tesselcore/bit_vector.h>

#include <algorithm>
#include <bit>
#include <functional>

#include "base/byte_order.h"
#include "base/bytes.h"
#include "base/integers.h"
#include "platform/processor/dispatch_cell.h"

namespace tessel::util {
namespace {

constexpr ub8 kAllBits = ~ub8{0};
constexpr size_t kWordBits = 64;

constexpr size_t whole_bytes(ub8 count) { return count / 8 + (count % 8 != 0); }
constexpr size_t bytes_of_whole_words(ub8 count) {
  return round_up(whole_bytes(count), sizeof(ub8));
}

// Without a processor instruction for it: sums of pairs, of nibbles, of bytes, and their total.
constexpr ub4 count_bits(ub8 word) {
  word -= word >> 1 & 0x5555555555555555;
  word = (word & 0x3333333333333333) + (word >> 2 & 0x3333333333333333);
  word = (word + (word >> 4)) & 0x0F0F0F0F0F0F0F0F;
  return word * 0x0101010101010101 >> 56;
}

// Adds the set bits of `bytes` to `total`. A `cap` above 0 bounds the result.
ub8 count_bits(ByteSpan bytes, ub8 total, ub8 cap) {
  if (cap == 0) cap = kAllBits;
  size_t at = 0;
  for (; bytes.size() - at >= sizeof(ub8); at += sizeof(ub8)) {
    total += count_bits(load<ub8>(&bytes[at]));
    if (total >= cap) return cap;
  }
  for (; at < bytes.size(); ++at) total += count_bits(bytes[at]);
  return std::min(total, cap);
}

constexpr auto kNotBoth = [](auto a, auto b) { return ~(a & b); };

template <typename Operation>
void combine(void* target, const void* a, const void* b, size_t size, Operation operation) {
  using Block = ub8 __attribute__((vector_size(16)));
  auto* result = static_cast<ub1*>(target);
  const auto* left = static_cast<const ub1*>(a);
  const auto* right = static_cast<const ub1*>(b);
  size_t at = 0;
  for (; size - at >= sizeof(Block); at += sizeof(Block)) {
    store<Block>(result + at, operation(load<Block>(left + at), load<Block>(right + at)));
  }
  for (; at < size; ++at) result[at] = operation(left[at], right[at]);
}

// Replaces the lowest `count` bits of a byte, or all 8.
void set_low_bits(ub1& byte, unsigned bits, size_t count) {
  if (count >= 8) {
    byte = bits;
    return;
  }
  const unsigned replaced = (1u << count) - 1;
  byte = (bits & replaced) | (byte & ~replaced);
}

// `flip` is 0 to find a set bit and 0xFF to find a clear one.
ub4 find_first(const ub1* bits, ub4 start, ub4 end, ub1 flip) {
  for (size_t at = start; at < end; at += 8 - at % 8) {
    const unsigned rest = static_cast<unsigned>(bits[at / 8] ^ flip) >> at % 8;
    if (rest == 0) continue;
    const size_t position = at + std::countr_zero(rest);
    return position < end ? position : LBIV_NOT_FOUND;
  }
  return LBIV_NOT_FOUND;
}

// Reports a bit of the cursor's working word, unless it lies beyond the limit.
sb8 take_bit(SlbiwvCursor& cursor, int index) {
  cursor.index = index;
  const ub8 position = (cursor.current - cursor.first) * kWordBits + index;
  if (position >= cursor.limit) return -1;
  cursor.working ^= ub8{1} << index;
  return static_cast<sb8>(position);
}

// `flip` is 0 to find a set bit and all ones to find a clear one.
sb8 next_bit_upward(SlbiwvCursor& cursor, ub8 flip) {
  while (true) {
    const ub8 candidates = (cursor.working ^ flip) & kAllBits << cursor.index % kWordBits;
    if (candidates != 0) return take_bit(cursor, std::countr_zero(candidates));
    if (cursor.current == cursor.bound) return -1;
    cursor.working = *++cursor.current;
    cursor.index = 0;
  }
}

}  // namespace
}  // namespace tessel::util

using namespace tessel;
using namespace tessel::util;

void lbivncpy(ub1* target, const ub1* source, sb4 offset, sb4 count) {
  source += offset / 8;
  const int shift = offset % 8;
  for (; count > 0; count -= 8, ++source, ++target) {
    unsigned bits = source[0] >> shift;
    if (shift != 0 && count > 8 - shift) bits |= source[1] << (8 - shift);
    set_low_bits(*target, bits, count);
  }
}

void lbivpk(ub1* bits, const ub1* bytes, sb4 count, sb4 mask) {
  for (; count > 0; count -= 8) {
    unsigned packed = 0;
    for (int bit = 0; bit < std::min(count, 8); ++bit) packed |= ((*bytes++ & mask) != 0) << bit;
    set_low_bits(*bits++, packed, count);
  }
}

void lbivupk(ub1* bytes, const ub1* bits, sb4 count, ub1 mask) {
  for (sb4 at = 0; at < count; ++at) {
    bytes[at] = tessel::test_bit(bits, at) ? bytes[at] | mask : bytes[at] & ~mask;
  }
}

void lbivor(ub1* target, const ub1* a, const ub1* b, ub4 count) {
  combine(target, a, b, whole_bytes(count), std::bit_or());
}
void lbivxor(ub1* target, const ub1* a, const ub1* b, ub4 count) {
  combine(target, a, b, whole_bytes(count), std::bit_xor());
}
void lbivand(ub1* target, const ub1* a, const ub1* b, ub4 count) {
  combine(target, a, b, whole_bytes(count), std::bit_and());
}
void lbivandnot(ub1* target, const ub1* a, const ub1* b, ub4 count) {
  combine(target, a, b, whole_bytes(count), kNotBoth);
}
void lbivnot(ub1* target, const ub1* a, ub4 count) { lbivandnot(target, a, a, count); }

void slbiwvor(ub8* target, const ub8* a, const ub8* b, ub8 count) {
  combine(target, a, b, bytes_of_whole_words(count), std::bit_or());
}
void slbiwvxor(ub8* target, const ub8* a, const ub8* b, ub8 count) {
  combine(target, a, b, bytes_of_whole_words(count), std::bit_xor());
}
void slbiwvand(ub8* target, const ub8* a, const ub8* b, ub8 count) {
  combine(target, a, b, bytes_of_whole_words(count), std::bit_and());
}
void slbiwvandnot(ub8* target, const ub8* a, const ub8* b, ub8 count) {
  combine(target, a, b, bytes_of_whole_words(count), kNotBoth);
}
void slbiwvnot(ub8* target, const ub8* a, sb8 count) {
  if (count > 0) slbiwvandnot(target, a, a, count);
}

ub4 lbivffs(const ub1* bits, ub4 start, ub4 end) { return find_first(bits, start, end, 0); }
ub4 lbivffc(const ub1* bits, ub4 start, ub4 end) { return find_first(bits, start, end, 0xFF); }

size_t lbivctx_getsize() { return sizeof(lbivctx); }

lbivctx* lbivctx_init(void* buffer, size_t size) {
  if (buffer == nullptr || size < sizeof(lbivctx)) return nullptr;
  auto* context = static_cast<lbivctx*>(buffer);
  *context = {static_cast<ub1>(slbiv_osd_init(context)), LBIV_CONTEXT_LIVE};
  return context;
}

void lbivctx_term(lbivctx* context) { context->tag = LBIV_CONTEXT_ENDED; }

ub4 lbiv_popcount(const lbivctx*, const ub1* bits, ub4 start, ub4 end, ub4 cap) {
  if (start >= end) return 0;
  const ByteSpan bytes = byte_span(bits, whole_bytes(end)).subspan(start / 8);
  return count_bits(bytes.subspan(1), count_bits(bytes[0] >> start % 8), cap);
}

int slbiv_osd_init(lbivctx*) { return 0; }
ub4 slbiv_popcount(const lbivctx* context, const ub1* bits, ub4 start, ub4 end, ub4 cap) {
  return lbiv_popcount(context, bits, start, end, cap);
}
ub4 slbiv_popcount_ub4(ub4 word) { return count_bits(word); }
ub4 slbiv_popcount_ub8(ub8 word) { return count_bits(word); }

SlbiwvCounter slbipopcntdydi__larch_dydif = slbipopcntdydi__larch_dydiini;

ub8 slbiwvpopc(const ub8* words, ub8 count, ub8 cap) {
  return platform::variant_in(slbipopcntdydi__larch_dydif)(words, count, cap);
}

ub8 slbipopcntdydi__larch_dydiini(const ub8* words, ub8 count, ub8 cap) {
  platform::choose_variant(slbipopcntdydi__larch_dydif, slbipopcntdydi_gen);
  return slbipopcntdydi_gen(words, count, cap);
}

ub8 slbipopcntdydi_gen(const ub8* words, ub8 count, ub8 cap) {
  return count_bits(byte_span(words, bytes_of_whole_words(count)), 0, cap);
}

void slbiwvec2vec(const ub8* words, ub8 count, ub1* bytes) {
  copy_bytes(bytes, byte_span(words, whole_bytes(count)));
}

void slbivec2wvec(const ub1* bytes, ub4 count, ub8* words) {
  copy_bytes(words, byte_span(bytes, whole_bytes(count)));
}

sb8 slbiwvffs(SlbiwvCursor* cursor) { return next_bit_upward(*cursor, 0); }
sb8 slbiwvffc(SlbiwvCursor* cursor) { return next_bit_upward(*cursor, kAllBits); }

sb8 slbiwvfls(SlbiwvCursor* cursor) {
  constexpr int kTopBit = kWordBits - 1;
  if (cursor->bound != nullptr) {
    cursor->current = cursor->bound;
    cursor->working = *cursor->current;
    cursor->bound = nullptr;
  }
  while (true) {
    const ub8 top = cursor->index == 0 ? kTopBit : cursor->index % kWordBits;
    const ub8 candidates = cursor->working & kAllBits >> (kTopBit - top);
    if (candidates != 0) return take_bit(*cursor, kTopBit - std::countl_zero(candidates));
    if (cursor->current == cursor->first) return -1;
    cursor->working = *--cursor->current;
    cursor->index = kTopBit;
  }
}
