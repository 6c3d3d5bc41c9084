// Spans of bytes: what workers take in place of a pointer and a length.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>

namespace tessel {

using ByteSpan = std::span<const uint8_t>;
using MutableByteSpan = std::span<uint8_t>;

inline ByteSpan byte_span(const void* data, size_t size) {
  return {static_cast<const uint8_t*>(data), size};
}

inline ByteSpan byte_span(std::string_view text) { return byte_span(text.data(), text.size()); }

inline MutableByteSpan mutable_byte_span(void* data, size_t size) {
  return {static_cast<uint8_t*>(data), size};
}

inline std::string_view as_text(ByteSpan bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// A text that ends at a zero byte, or else after `longest` bytes.
inline std::string_view bounded_text(const char* text, size_t longest) {
  return {text, strnlen(text, longest)};
}

// As memmove and memcmp, but an empty span may be a null pointer, as callers often pass it.
inline void copy_bytes(void* target, ByteSpan source) {
  if (!source.empty()) std::memmove(target, source.data(), source.size());
}

inline bool same_bytes(ByteSpan a, ByteSpan b) {
  return a.size() == b.size() && (a.empty() || std::memcmp(a.data(), b.data(), a.size()) == 0);
}

// Copies as much of `text` as leaves room for a zero byte, and that byte. Returns the length
// copied. An empty target is left alone.
inline size_t copy_terminated(std::span<char> target, std::string_view text) {
  if (target.empty()) return 0;
  const std::string_view kept = text.substr(0, target.size() - 1);
  copy_bytes(target.data(), byte_span(kept));
  target[kept.size()] = '\0';
  return kept.size();
}

}  // namespace tessel
