// A heap block of exactly the size asked for, so that the sanitizers see one byte too many.
//
//   ExactBuffer input("abc");
//   ExactBuffer output(2);
//   size_t length = copy(output.data(), output.size(), input.data(), input.size());
//   EXPECT_EQ(output.text(length), "ab");
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace tessel::test {

class ExactBuffer {
 public:
  // What a new buffer is filled with: bytes that were not written can be told.
  static constexpr uint8_t kUnwritten = 0xA5;

  explicit ExactBuffer(size_t size) : bytes_(new uint8_t[size]), size_(size) {
    std::fill_n(data(), size, kUnwritten);
  }
  // A copy of `content`, without a terminator.
  explicit ExactBuffer(std::string_view content) : ExactBuffer(content.size()) {
    std::copy(content.begin(), content.end(), chars());
  }

  // The same with a zero byte after it.
  static ExactBuffer terminated(std::string_view content) {
    return ExactBuffer(std::string(content) + '\0');
  }

  uint8_t* data() const { return bytes_.get(); }
  char* chars() const { return as<char>(); }
  template <typename T>
  T* as() const {
    return reinterpret_cast<T*>(bytes_.get());
  }
  size_t size() const { return size_; }

  // The first `length` bytes, or all of them.
  std::string text(size_t length = SIZE_MAX) const { return {chars(), std::min(length, size_)}; }

 private:
  std::unique_ptr<uint8_t[]> bytes_;
  size_t size_;
};

}  // namespace tessel::test
