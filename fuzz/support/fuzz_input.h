// Cuts a fuzzer's input into choices and texts, from the front.
//
//   FuzzInput input(data, size);
//   const char* set = input.pick(kSets);
//   ExactBuffer output(input.byte());
//   ExactBuffer text(input.rest());
#pragma once

#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "support/exact_buffer.h"

// A property that must hold for every input.
#define FUZZ_CHECK(condition)                                                      \
  do {                                                                             \
    if (!(condition)) {                                                            \
      std::fprintf(stderr, "%s:%d: failed: %s\n", __FILE__, __LINE__, #condition); \
      std::abort();                                                                \
    }                                                                              \
  } while (false)

namespace tessel::test {

// Past the end of the input, numbers are zero and texts empty.
class FuzzInput {
 public:
  FuzzInput(const uint8_t* data, size_t size) : rest_(reinterpret_cast<const char*>(data), size) {}

  bool empty() const { return rest_.empty(); }
  uint8_t byte() { return value<uint8_t>(); }
  bool flag() { return (byte() & 1) != 0; }

  template <typename T>
  T value() {
    T result{};
    bytes(sizeof(T)).copy(reinterpret_cast<char*>(&result), sizeof(T));
    return result;
  }

  template <typename Choices>
  const auto& pick(const Choices& choices) {
    return std::begin(choices)[byte() % std::size(choices)];
  }

  std::string_view bytes(size_t count) {
    const std::string_view taken = rest_.substr(0, count);
    rest_.remove_prefix(taken.size());
    return taken;
  }
  // A length byte and that many bytes.
  std::string_view counted() { return bytes(byte()); }
  std::string_view rest() { return bytes(rest_.size()); }

 private:
  std::string_view rest_;
};

}  // namespace tessel::test
