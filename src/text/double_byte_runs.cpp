// A byte that may lead a character does so unless it is the second byte of the one before. So in a
// row of such bytes every other one leads. An addition that carries through the rows in a mask of
// 64 bits finds out which.
#include "text/double_byte_runs.h"

#include <emmintrin.h>

#include <array>

namespace tessel::text {
namespace {

// Signed, as SSE2 compares them. A comparison gives -1 in the lanes where it holds.
using Bytes = int8_t __attribute__((vector_size(16)));

constexpr size_t kLanes = sizeof(Bytes);
constexpr size_t kBlock = 64;
constexpr size_t kShortText = 32;

uint64_t mask_of(Bytes lanes) { return _mm_movemask_epi8(__m128i(lanes)); }

// How many bytes follow each of 16 lead bytes.
Bytes trail_counts(const uint16_t* classes) {
  const __m128i counts = _mm_set1_epi16(LX_CLASS_TRAIL_BYTES);
  return Bytes(_mm_packs_epi16(_mm_and_si128(load<__m128i>(classes), counts),
                               _mm_and_si128(load<__m128i>(classes + kLanes / 2), counts)));
}

// One bit a byte.
struct Roles {
  uint64_t may_lead = 0;  // a character of two bytes
  uint64_t unusual = 0;   // may lead a longer one, or be the digit in one
};

// The roles that the bytes of a set have, read off its class table.
class ByteRoles {
 public:
  explicit ByteRoles(const AnyEncoding& encoding) {
    if (encoding.kind() == EncodingKind::kGb18030) unusual_ = {'0', '9'};
    const uint16_t* const classes = encoding.classes();
    uint64_t last = 0;
    for (size_t first = 0x80; first < locale::kByteValues; first += kLanes) {
      const Bytes counts = trail_counts(&classes[first]);
      for (uint64_t longer = mask_of(counts > 1); longer != 0; longer &= longer - 1) {
        const auto byte = static_cast<int8_t>(first + std::countr_zero(longer));
        unusual_ = {std::min(unusual_.lowest, byte), std::max(unusual_.highest, byte)};
      }
      const uint64_t leads = mask_of(counts == 1);
      add_edges(first, leads ^ (leads << 1 | last));
      last = leads >> (kLanes - 1);
    }
  }

  // Whether the lead bytes fill few enough stretches, none of them up to the last byte.
  bool are_simple() const { return edge_count_ <= edges_.size() && edge_count_ % 2 == 0; }

  Roles of(const uint8_t* block) const {
    Roles roles;
    for (size_t at = 0; at < kBlock; at += kLanes) {
      const auto bytes = load<Bytes>(block + at);
      const Bytes leads =
          (bytes < edges_[0]) ^ (bytes < edges_[1]) ^ (bytes < edges_[2]) ^ (bytes < edges_[3]);
      roles.may_lead |= mask_of(leads) << at;
      roles.unusual |= mask_of((bytes >= unusual_.lowest) & (bytes <= unusual_.highest)) << at;
    }
    return roles;
  }

 private:
  struct Range {
    int8_t lowest = INT8_MAX;
    int8_t highest = INT8_MIN;
  };

  void add_edges(size_t first, uint64_t edges) {
    for (edges &= 0xFFFF; edges != 0; edges &= edges - 1) {
      if (edge_count_ < edges_.size()) {
        edges_[edge_count_] = static_cast<int8_t>(first + std::countr_zero(edges));
      }
      ++edge_count_;
    }
  }

  // Where those stretches begin and end. A byte in one lies below an odd number of these, and none
  // lies below an unused one.
  std::array<int8_t, 4> edges_{INT8_MIN, INT8_MIN, INT8_MIN, INT8_MIN};
  size_t edge_count_ = 0;
  Range unusual_;
};

// `carry` is 1 if the first byte is a second one.
uint64_t second_bytes(uint64_t may_lead, uint64_t carry) {
  constexpr uint64_t kEven = 0x5555555555555555;
  may_lead &= ~carry;
  const uint64_t after_one = may_lead << 1 | carry;
  const uint64_t odd_starts = may_lead & ~(kEven | after_one);
  const uint64_t in_even_rows = may_lead + odd_starts;
  return after_one & (kEven ^ in_even_rows << 1);
}

// Steps of a known size let the processor run ahead.
Extent short_run(const uint16_t* classes, ByteSpan text, size_t most) {
  Extent run;
  while (run.characters < most && run.bytes < text.size()) {
    const size_t width = locale::lead_length(classes, text[run.bytes]);
    if (width == 1) {
      ++run.bytes;
      ++run.characters;
      continue;
    }
    if (width != 2 || text.size() - run.bytes < 2 || ascii::is_digit(text[run.bytes + 1])) break;
    run.bytes += 2;
    ++run.characters;
  }
  return run;
}

}  // namespace

Extent double_byte_run(const Charset& charset, ByteSpan text, size_t most) {
  if (std::min(text.size(), most) < kShortText) {
    return short_run(charset.tables().class_table(), text, most);
  }
  if (!charset.tables().has(locale::kCharsetAsciiCompatible)) return {};
  text = prefix(text, most);
  const ByteRoles roles(charset.encoding());
  if (!roles.are_simple()) return {};

  const bool is_gb18030 = charset.kind() == EncodingKind::kGb18030;
  size_t end = 0;
  size_t seconds = 0;
  uint64_t carry = 0;
  while (end < text.size()) {
    const size_t size = std::min(text.size() - end, kBlock);
    uint8_t last_block[kBlock];
    const uint8_t* block = &text[end];
    if (size < kBlock) {
      std::memset(last_block, 0, kBlock);
      std::memcpy(last_block, block, size);
      block = last_block;
    }
    const Roles found = roles.of(block);
    const uint64_t second = second_bytes(found.may_lead, carry);
    if ((found.unusual & (is_gb18030 ? second : ~second)) != 0) break;
    const uint64_t in_text = UINT64_MAX >> (kBlock - size);
    seconds += std::popcount(second & in_text);
    carry = (found.may_lead & ~second) >> (size - 1) & 1;
    end += size;
  }
  // A character that reaches beyond the run is given back.
  end -= carry;
  return {end, end - seconds};
}

size_t row_of_leads(const AnyEncoding& encoding, ByteSpan text) {
  if (text.size() < 2 * kBlock) return 0;
  const auto block_before = [&](size_t row) { return &text[text.size() - row - kBlock]; };
  Bytes all = load<Bytes>(block_before(0));
  for (size_t at = kLanes; at < kBlock; at += kLanes) all &= load<Bytes>(block_before(0) + at);
  if (mask_of(all) != 0xFFFF) return 0;

  const ByteRoles roles(encoding);
  size_t row = 0;
  while (text.size() - row >= kBlock && ~roles.of(block_before(row)).may_lead == 0) row += kBlock;
  return row - std::min(row, kBlock);
}

}  // namespace tessel::text
