// A zero-terminated copy of a text in system memory, or none.
#pragma once

#include "base/bytes.h"
#include "base/owned_memory.h"

namespace tessel {

// Empty when memory runs out.
inline Owned<char> allocate_text(std::string_view text) {
  Owned<char> copy = allocate_array<char>(text.size() + 1);
  if (copy) copy_terminated({copy.get(), text.size() + 1}, text);
  return copy;
}

class OwnedText {
 public:
  // These return false, and keep the old text, when memory runs out. Null makes it none.
  [[nodiscard]] bool assign(std::string_view text) {
    Owned<char> copy = allocate_text(text);
    if (!copy) return false;
    size_ = text.size();
    text_ = std::move(copy);
    return true;
  }
  [[nodiscard]] bool assign(const char* text) {
    if (text != nullptr) return assign(std::string_view(text));
    *this = {};
    return true;
  }

  explicit operator bool() const { return static_cast<bool>(text_); }
  char* c_str() const { return text_.get(); }
  std::string_view view() const { return {text_.get(), size_}; }

  // Copies the text and its terminator as far as `size` bytes allow. Returns the bytes copied.
  size_t copy_to(char* buffer, size_t size) const {
    const size_t count = !text_ ? 0 : size_ < size ? size_ + 1 : size;
    copy_bytes(buffer, byte_span(text_.get(), count));
    return count;
  }

 private:
  Owned<char> text_;
  size_t size_ = 0;
};

}  // namespace tessel
