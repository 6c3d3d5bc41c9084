// A text so short that a set of places in it is one integer: bit n stands for the offset n, and the
// bit after the last byte's for the end. Its set is single-byte or UTF-8.
//
//   const ShortText<uint64_t> text(charset, bytes);
//   const uint64_t letters = text.between('a', 'z');
//   const uint64_t ends = text.after_any_number(text.after_one(starts, letters), letters);
#pragma once

#include <emmintrin.h>

#include <bit>
#include <functional>

#include "base/padded_block.h"
#include "regex/characters.h"
#include "text/utf8_runs.h"

namespace tessel::regex {

template <typename Places>
class ShortText {
 public:
  static constexpr size_t kBits = 8 * sizeof(Places);

  // The text has fewer than kBits bytes.
  ShortText(const Charset& charset, ByteSpan text)
      : charset_(charset), text_(text), end_(Places{1} << text.size()) {
    Block* next = blocks_;
    for (; text.size() >= sizeof(Block); text = text.subspan(sizeof(Block))) {
      *next++ = load<Block>(text.data());
    }
    *next = Block(padded_block(text));
    if (charset.is_single_byte()) return;
    multibyte_ = where([](Block block) { return block; });
    if (multibyte_ != 0) continuations_ = between(0x80, 0xBF);
  }

  ByteSpan bytes() const { return text_; }
  bool has_multibyte() const { return multibyte_ != 0; }
  // The rest holds only for such a text.
  bool is_well_shaped() const {
    return multibyte_ == 0 || text::well_shaped_run(charset_, text_).bytes == text_.size();
  }

  Places end() const { return end_; }
  Places characters() const { return (end_ - 1) & ~continuations_; }
  Places boundaries() const { return characters() | end_; }

  // Where such bytes stand.
  Places equal(uint8_t byte) const {
    return where([&](Block block) { return block == byte; });
  }
  Places between(uint8_t low, uint8_t high) const {
    if (low > high) return 0;
    const uint8_t spread = high - low;
    return where([&](Block block) { return block - low <= spread; });
  }

  // Both ends are ASCII letters of one case, or the range has none.
  Places between_in_either_case(uint8_t low, uint8_t high) const {
    constexpr uint8_t kCaseBit = 'a' - 'A';
    return between(low, high) |
           (ascii::is_letter(low) ? between(low ^ kCaseBit, high ^ kCaseBit) : 0);
  }

  // Where the characters from one to another in binary order stand, and those of a class. Shorter
  // characters come first.
  Places in_range(ByteSpan low, ByteSpan high) const {
    const uint8_t last_byte = high.size() == 1 ? high[0] : UINT8_MAX;
    const Places single = low.size() == 1 ? between(low[0], last_byte) & ~multibyte_ : 0;
    if (multibyte_ == 0 || high.size() == 1) return single;
    const Places from_low = low.size() == 1 ? multibyte_ : in_order(low, std::greater_equal());
    return single | (characters() & from_low & in_order(high, std::less_equal()));
  }
  Places in_class(ClassMasks masks) const {
    const uint16_t* classes = charset_.tables().class_table();
    Places found = 0;
    for (size_t at = text_.size(); at-- > 0;) found = 2 * found + masks.admit(classes[text_[at]]);
    found &= ~multibyte_;
    for_each_multibyte([&](size_t at, ByteSpan character) {
      if (masks.admit(charset_.class_of(character))) found |= Places{1} << at;
    });
    return found;
  }

  // Calls `visit` with the offset and the bytes of each such character.
  template <typename Visit>
  void for_each_multibyte(Visit visit) const {
    for (Places leads = multibyte_ & ~continuations_; leads != 0; leads &= leads - 1) {
      const size_t at = first_of(leads);
      visit(at, text_.subspan(at, 1 + first_of(~continuations_ >> (at + 1))));
    }
  }

  // The boundaries that one of the characters at `members` leads to, and that a row of them does.
  // An addition's carry runs through the continuation bytes, and through the whole row.
  Places after_one(Places from, Places members) const {
    return (((from & members) << 1) + continuations_) & ~continuations_;
  }
  Places after_any_number(Places from, Places members) const {
    const Places rows = members | continuations_;
    return (from | (((from & members) + rows) ^ rows)) & ~continuations_;
  }

  static size_t first_of(Places places) {
    const auto low = static_cast<uint64_t>(places);
    if constexpr (kBits > 64) {
      if (low == 0) return 64 + std::countr_zero(static_cast<uint64_t>(places >> 64));
    }
    return std::countr_zero(low);
  }

 private:
  using Block = uint8_t __attribute__((vector_size(16)));

  // The bytes whose lane `test` gives the top bit.
  template <typename Test>
  Places where(Test test) const {
    Places found = 0;
#pragma GCC unroll 8
    for (size_t at = 0; at < kBits; at += sizeof(Block)) {
      const unsigned lanes = _mm_movemask_epi8(__m128i(test(blocks_[at / sizeof(Block)])));
      found |= Places{lanes} << at;
    }
    return found & (end_ - 1);
  }

  // Where the bytes from there on and those of `character` are in the order `order`, which allows
  // equality. The first byte that differs decides.
  template <typename Order>
  Places in_order(ByteSpan character, Order order) const {
    Places found = where([&](Block block) { return order(block, character.back()); });
    for (size_t at = character.size() - 1; at-- > 0;) {
      const Places ties_lost = equal(character[at]) & ~(found >> 1);
      found = where([&](Block block) { return order(block, character[at]); }) & ~ties_lost;
    }
    return found;
  }

  Block blocks_[kBits / sizeof(Block)] = {};
  const Charset& charset_;
  const ByteSpan text_;
  const Places end_;
  Places multibyte_ = 0;  // every byte of the characters that have several
  Places continuations_ = 0;
};

}  // namespace tessel::regex
