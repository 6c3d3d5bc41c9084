// The bounded writer: everything that writes text goes through it, so that no character is cut, no
// byte lands outside the buffer and every shift byte is where it belongs.
//
//   TextWriter writer(out, size, charset.shift_bytes());
//   writer.keep_room_to_close();
//   while (... && writer.put(character)) ...;
//   writer.close();
//   writer.terminate(charset.nul_width());
//   return writer.size();
//
// A write that does not fit writes nothing and returns false; a later, shorter one may succeed.
#pragma once

#include "text/character.h"
#include "text/encoding.h"

namespace tessel::text {

class TextWriter {
 public:
  // A null buffer measures: everything is counted and nothing stored.
  TextWriter(void* buffer, size_t size, ShiftBytes shifts = {}, bool shifted = false)
      : data_(static_cast<uint8_t*>(buffer)),
        capacity_(std::min(size, kUnbounded)),
        shifts_(shifts),
        shifted_(shifted && shifts.used) {}

  static TextWriter measuring(ShiftBytes shifts = {}) { return {nullptr, kUnbounded, shifts}; }

  // From now on a double-byte character fits only if the shift-in byte after it would too.
  void keep_room_to_close() { closing_room_ = 1; }

  size_t size() const { return size_; }
  size_t room() const { return capacity_ - size_; }
  bool shifted() const { return shifted_; }
  ByteSpan written() const { return {data_, size_}; }

  // A writer in the same state that stores nothing, to learn whether several writes would all fit.
  TextWriter rehearsal() const {
    TextWriter copy = *this;
    copy.data_ = nullptr;
    return copy;
  }

  // Whether a character of `width` bytes fits, with the shift byte that its length calls for.
  bool fits(size_t width) const {
    if (!shifts_.used) return width <= room();
    const bool wide = width > 1;
    return width + (wide != shifted_ ? 1 : 0) + (wide ? closing_room_ : 0) <= room();
  }

  // One character of 1 to 8 bytes, after that shift byte.
  bool put(ByteSpan character) {
    if (!fits(character.size())) return false;
    shift_to(character.size() > 1);
    if (data_ != nullptr) copy_character(data_ + size_, character);
    size_ += character.size();
    return true;
  }
  bool put(uint8_t byte) { return put(ByteSpan(&byte, 1)); }

  // Bytes as they are: whole characters of the current mode, with no shift byte among them.
  bool append(ByteSpan bytes) {
    if (bytes.size() > room()) return false;
    if (data_ != nullptr) copy_bytes(data_ + size_, bytes);
    size_ += bytes.size();
    return true;
  }

  // `count` copies of a character of the current mode.
  bool repeat(ByteSpan character, size_t count) {
    if (count > room() / character.size()) return false;
    const size_t bytes = count * character.size();
    if (data_ != nullptr && character.size() == 1) {
      std::memset(position(), character[0], count);
    } else if (data_ != nullptr) {
      for (size_t at = 0; at < bytes;) at += copy_character(position() + at, character);
    }
    size_ += bytes;
    return true;
  }

  // Writes a shift byte unless the mode is that already, or the set has none.
  bool shift_to(bool shifted) {
    if (!shifts_.used || shifted == shifted_) return true;
    if (room() == 0) return false;
    if (data_ != nullptr) data_[size_] = shifted ? shifts_.out : shifts_.in;
    ++size_;
    shifted_ = shifted;
    return true;
  }
  bool close() { return shift_to(false); }

  // A NUL of 1 or 2 bytes, counted in the size, after the shift-in byte if one is due.
  bool terminate(size_t nul_width) {
    static constexpr uint8_t kZeros[LX_MAX_CHARACTER_BYTES] = {};
    return put(ByteSpan(kZeros, nul_width));
  }

  // For a block loop that stores by itself: it may use room() bytes here, and then says how many.
  uint8_t* position() const { return data_ + size_; }
  void advance(size_t bytes) { size_ += bytes; }

 private:
  uint8_t* data_;
  size_t capacity_;
  size_t size_ = 0;
  ShiftBytes shifts_;
  bool shifted_;
  uint8_t closing_room_ = 0;
};

}  // namespace tessel::text
