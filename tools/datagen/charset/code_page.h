// Which bytes stand for which character in a character set, read from the source that its line in
// the catalogue names.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "base/character_code.h"
#include "catalogue.h"

namespace tessel::datagen {

// A character's code is its bytes read as a big-endian number.
struct Mapping {
  uint32_t code;
  char32_t code_point;
};

constexpr uint8_t first_byte(uint32_t code) { return code >> (8 * (code_width(code) - 1)); }

struct CodePage {
  static constexpr uint32_t kNoCode = 0xFFFFFFFF;

  uint32_t code_of(char32_t code_point) const;  // or kNoCode
  char32_t code_point_of(uint32_t code) const;  // or U+FFFD
  size_t max_width() const { return code_width(by_code.back().code); }
  std::string encode(std::u32string_view text) const;

  std::vector<Mapping> by_code;            // how codes are read
  std::vector<Mapping> by_code_point;      // how characters are written
  std::array<uint8_t, 256> trail_bytes{};  // by lead byte
  std::string source;                      // with its version
};

// Read once. A set whose conversion is arithmetic lists its assigned characters, as far as they
// take four bytes at most. The four-byte characters of GB18030 are not listed.
const CodePage& code_page_of(const CharsetEntry& entry);

// The same list for UTF-16, whose codes are units and packed surrogate pairs.
const CodePage& utf16_code_page();

// The assigned code points, without the surrogates.
const std::vector<char32_t>& assigned_code_points();

}  // namespace tessel::datagen
