// One character by value.
//
//   const Character yen = Character::from_code(0xA1EF);   // A1 EF
//   writer.put(yen);
//   code_of(yen);                                         // 0xA1EF
#pragma once

#include <tesselcore/text_character.h>

#include "base/byte_order.h"
#include "base/character_code.h"
#include "base/utf16.h"

namespace tessel::text {

// Copies 1 to 8 bytes, which may overlap their target, without a call or a loop.
inline size_t copy_character(uint8_t* target, ByteSpan character) {
  const size_t size = character.size();
  if (size >= 4) {
    const auto head = load<uint32_t>(character.data());
    const auto tail = load<uint32_t>(&character[size - 4]);
    store<uint32_t>(target, head);
    store<uint32_t>(target + size - 4, tail);
  } else {
    const uint8_t first = character[0];
    const uint8_t middle = character[size / 2];
    const uint8_t last = character[size - 1];
    target[0] = first;
    target[size / 2] = middle;
    target[size - 1] = last;
  }
  return size;
}

class Character {
 public:
  Character() = default;
  explicit Character(uint8_t byte) : bytes_{byte}, size_(1) {}
  explicit Character(ByteSpan bytes) : size_(bytes.empty() ? 0 : copy_character(bytes_, bytes)) {}

  static Character from_code(uint32_t code, bool in_units = false) {
    Character character;
    character.size_ = code_width(code, in_units);
    // All bytes at once, as they will be read.
    store<uint64_t>(character.bytes_, byte_swapped(uint64_t{code} << 8 * (8 - character.size_)));
    return character;
  }
  // `write` is given room for any character and returns the length.
  template <typename Write>
  static Character written_by(Write&& write) {
    Character character;
    character.size_ = write(character.bytes_);
    return character;
  }

  // With these a Character converts to a ByteSpan, which must not outlive it.
  const uint8_t* begin() const { return bytes_; }
  const uint8_t* end() const { return bytes_ + size_; }
  const uint8_t* data() const { return bytes_; }
  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }

 private:
  uint8_t bytes_[LX_MAX_CHARACTER_BYTES] = {};
  size_t size_ = 0;
};

// A number other than 0 that tells a character of up to four bytes from every other.
inline uint64_t exact_key(ByteSpan character) {
  return uint64_t{character.size()} << 32 | code_of(character);
}

// A character of a text by its Unicode value.
struct Decoded {
  uint32_t value = 0;  // a UTF-16 unit, or a packed surrogate pair
  uint32_t width = 0;  // 0: there is none; the text has ended, or cuts it
};

// What a high surrogate is when no whole character follows it.
enum class LastHalf : bool { kCut, kLone };

// A high surrogate and the character after it: one pair, or else the surrogate by itself.
constexpr Decoded join_halves(Decoded high, Decoded next, LastHalf last_half) {
  if (next.width == 0) return last_half == LastHalf::kLone ? high : Decoded{};
  if (!is_low_surrogate(next.value)) return high;
  return {pack_surrogates(high.value, next.value), high.width + next.width};
}

}  // namespace tessel::text
