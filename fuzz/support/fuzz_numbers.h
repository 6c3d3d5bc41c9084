// NUMBER operands and results for fuzzers.
#pragma once

#include <tesselcore/number.h>

#include <string>

#include "support/fuzz_input.h"
#include "support/numbers.h"

namespace tessel::test {

// A valid value: the next bytes if lnxchk, which is held against the fixture, accepts them, and
// otherwise one whose digits they give.
inline std::string take_number(FuzzInput& input) {
  const ExactBuffer bytes(input.bytes(1 + input.byte() % 23));
  if (bytes.size() == 0) return number("0");
  const bool valid = !number_text(bytes.text()).starts_with("invalid");
  FUZZ_CHECK(lnxchk(bytes.data(), bytes.size()) == valid);
  if (valid) return bytes.text();
  std::string text = bytes.data()[0] < 0x80 ? "-0." : "0.";
  for (const uint8_t byte : bytes.text().substr(1))
    text += std::to_string(100 + byte % 100).substr(1);
  return number(text + "E" + std::to_string(2 * (bytes.data()[0] % 0x80 - 64)));
}

// What `write(out, out_length)` writes, which must be valid; empty if it writes nothing.
template <typename Write>
std::string valid_result(Write write) {
  NumberResult result;
  write(result.data(), &result.length);
  FUZZ_CHECK(result.length == 0 || lnxchk(result.data(), result.length) == 1);
  return result.bytes();
}

}  // namespace tessel::test
