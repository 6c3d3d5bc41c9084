// The connect-string parser's view of a character set. A text is taken apart into characters once,
// so that the grammar never sees a byte: not the second byte of a character, nor a shift byte.
#pragma once

#include <tesselcore/types.h>

#include <string_view>

#include "base/bytes.h"
#include "base/owned_memory.h"

struct lxglo;
struct lxhnd;

namespace tessel::util {

struct Character {
  lxwchar code;
  char ascii;  // 0 for a character that means nothing to the grammar
  bool is_space;
  bool is_inserted = false;  // by the parser, and not to be written
};

using Characters = std::span<const Character>;
using CharacterList = SmallVector<Character, 128>;

class CharacterSet {
 public:
  CharacterSet(const lxhnd& handle, lxglo& glo);

  bool is_single_byte() const;

  // The bytes of a text before its NUL (0 for a null text), and the bytes of that NUL.
  size_t length_of(const void* text) const;
  size_t nul_width() const { return nul_width_; }

  // One of the characters that the grammar knows.
  Character from_ascii(char ascii) const;

  // Leaves out a last character that is cut. False without memory.
  [[nodiscard]] bool decode(ByteSpan text, CharacterList& characters) const;

  // Writes as many characters as fit with a closed shift state and a NUL.
  void encode(Characters characters, MutableByteSpan output) const;

 private:
  // "?" comes first: it is what a set without one of the others has in its place.
  static constexpr std::string_view kAlphabet =
      "? \t/@=()[]\"'\\abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";

  const lxhnd& handle_;
  lxglo& glo_;
  size_t nul_width_;
  lxwchar codes_[kAlphabet.size()] = {};
};

}  // namespace tessel::util
