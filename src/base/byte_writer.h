// Appends to a fixed buffer and never passes its end. A piece that does not fit is left out whole,
// as is everything after it, so a caller can write all it has and ask once whether it fitted.
// (Text in a character set has a writer of its own, in text/, that knows shift states.)
//
//   ByteWriter path(buffer);
//   path.append(folder);
//   path.put('/');
//   path.append(name);
//   if (!path.terminate()) return kNameTooLong;
#pragma once

#include "base/ascii.h"
#include "base/bytes.h"
#include "base/decimal.h"

namespace tessel {

class ByteWriter {
 public:
  ByteWriter(void* buffer, size_t size) : buffer_(mutable_byte_span(buffer, size)) {}
  explicit ByteWriter(MutableByteSpan buffer) : buffer_(buffer) {}
  explicit ByteWriter(std::span<char> buffer) : ByteWriter(buffer.data(), buffer.size()) {}

  size_t size() const { return size_; }
  size_t room() const { return buffer_.size() - size_; }
  bool overflowed() const { return overflowed_; }
  ByteSpan written() const { return buffer_.first(size_); }
  std::string_view text() const { return as_text(written()); }

  // Each of these returns whether all so far has fitted.
  bool put(uint8_t byte) {
    if (!has_room(1)) return false;
    buffer_[size_++] = byte;
    return true;
  }
  bool append(ByteSpan bytes) {
    if (!has_room(bytes.size())) return false;
    copy_bytes(buffer_.data() + size_, bytes);
    size_ += bytes.size();
    return true;
  }
  bool append(std::string_view text) { return append(byte_span(text)); }
  bool fill(uint8_t byte, size_t count) {
    if (!has_room(count)) return false;
    if (count != 0) std::memset(buffer_.data() + size_, byte, count);
    size_ += count;
    return true;
  }
  // Digits from `zero` on, with leading zeros up to `least_digits`.
  bool append_decimal(uint64_t value, size_t least_digits = 1, uint8_t zero = '0') {
    const size_t own_digits = decimal_digit_count(value);
    const size_t digits = own_digits < least_digits ? least_digits : own_digits;
    if (!has_room(digits)) return false;
    store_decimal(buffer_.data() + size_, value, digits, zero);
    size_ += digits;
    return true;
  }
  // Just so many of them, in hexadecimal.
  bool append_hex(uint64_t value, size_t count, std::string_view digits = ascii::kUpperHexDigits) {
    if (!has_room(count)) return false;
    ascii::fill_hex({reinterpret_cast<char*>(buffer_.data() + size_), count}, value, digits);
    size_ += count;
    return true;
  }

  // Writes a zero byte after the text without counting it.
  bool terminate() {
    if (!has_room(1)) return false;
    buffer_[size_] = 0;
    return true;
  }

 private:
  bool has_room(size_t count) {
    overflowed_ |= count > room();
    return !overflowed_;
  }

  MutableByteSpan buffer_;
  size_t size_ = 0;
  bool overflowed_ = false;
};

}  // namespace tessel
