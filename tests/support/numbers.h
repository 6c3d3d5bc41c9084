// NUMBERs for tests, made and read without the library.
//
//   const std::string bytes = number("-12.5");       // 3E 59 33 66; also "1E-7", "inf", "-inf"
//   lnxneg(bytes_of(bytes), bytes.size(), result.data(), &result.length);
//   EXPECT_EQ(result.text(), "12.5");
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "support/exact_buffer.h"

namespace tessel::test {

// The bytes of a decimal text, rounded half away from zero and range-checked as arithmetic is.
std::string number(std::string_view decimal);

// The value in positional notation ("0.05", "1200"), or as digits and the exponent of the last one
// ("15E99") when that would take more than 20 zeros. Invalid bytes come out in hexadecimal.
std::string number_text(std::string_view bytes);

// "C1 02" to bytes, and back.
std::string from_hex(std::string_view hex);
std::string to_hex(std::string_view bytes);

inline const uint8_t* bytes_of(std::string_view bytes) {
  return reinterpret_cast<const uint8_t*>(bytes.data());
}

// An output argument of exactly the size that the interface asks for.
struct NumberResult {
  ExactBuffer buffer{21};
  size_t length = 0;

  uint8_t* data() const { return buffer.data(); }
  std::string bytes() const { return buffer.text(length); }
  std::string text() const { return number_text(bytes()); }
};

}  // namespace tessel::test
