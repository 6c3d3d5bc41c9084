// Padding, joining and splitting byte strings, and their tabs.
#include <tesselcore/byte_string.h>
#include <tesselcore/obsolete.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>

#include "base/bytes.h"
#include "util/swap.h"

using namespace tessel;

namespace {

constexpr size_t kTabWidth = 8;

}  // namespace

char* lstpad(char* target, const char* source, size_t width, int pad) {
  const size_t length = std::strlen(source);
  std::memmove(target, source, length);
  if (length < width) std::memset(target + length, pad, width - length);
  target[std::max(length, width)] = '\0';
  return target;
}

char* lstrj(char* target, const char* source, size_t width, int pad) {
  const size_t length = strnlen(source, width);
  std::memmove(target + width - length, source, length);
  std::memset(target, pad, width - length);
  target[width] = '\0';
  return target;
}

size_t lstcprs(const void* source, void* target, size_t length) {
  std::string_view text = as_text(byte_span(source, length));
  text = text.substr(0, text.find_last_not_of(' ') + 1);
  auto* output = static_cast<char*>(target);
  size_t written = 0;
  size_t column = 0;  // since the last tab stop
  size_t blanks = 0;  // at the end of the output, since that stop
  for (const char c : text) {
    if (column == kTabWidth) {
      if (blanks >= 2) {
        written -= blanks;
        output[written++] = '\t';
      }
      column = 0;
      blanks = 0;
    }
    column = c == '\t' || c == '\n' || c == '\r' ? 0 : column + 1;
    blanks = c == ' ' ? blanks + 1 : 0;
    output[written++] = c;
  }
  return written;
}

size_t lstrtb(void* target, const void* source, size_t length) {
  auto* output = static_cast<ub1*>(target);
  size_t written = 0;
  for (const ub1 byte : byte_span(source, length)) {
    const size_t count = byte == '\t' ? kTabWidth - written % kTabWidth : 1;
    std::fill_n(output + written, count, byte == '\t' ? ' ' : byte);
    written += count;
  }
  return written;
}

char* lstcpn(char* target, ...) {
  va_list texts;
  va_start(texts, target);
  *target = '\0';
  while (const char* text = va_arg(texts, const char*)) target = stpcpy(target, text);
  va_end(texts);
  return target;
}

void lstap(char** cursor, const char* end, ...) {
  if (*cursor >= end) return;
  va_list texts;
  va_start(texts, end);
  **cursor = '\0';
  while (const char* text = va_arg(texts, const char*)) {
    *cursor += copy_terminated({*cursor, static_cast<size_t>(end - *cursor)}, text);
  }
  va_end(texts);
}

// The obsolete names of the two, as aliases, since variable arguments cannot be passed on.
[[gnu::alias("lstcpn")]] char* lcscpn(char* target, ...);
[[gnu::alias("lstap")]] void lcsap(char** cursor, const char* end, ...);

int lstprintf(char* target, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int length = std::vsprintf(target, format, arguments);
  va_end(arguments);
  return length;
}

char* lsttokr(char* text, const char* delimiters, char** save) {
  char* token = text != nullptr ? text : *save;
  if (token == nullptr) return nullptr;
  token += std::strspn(token, delimiters);
  if (*token == '\0') return nullptr;
  char* end = token + std::strcspn(token, delimiters);
  if (*end != '\0') *end++ = '\0';
  *save = end;
  return token;
}

void* slmeswap(void* a, void* b, size_t length) {
  util::swap_bytes(static_cast<ub1*>(a), static_cast<ub1*>(b), length);
  return a;
}

void* slmeset_s(void* target, int byte, size_t length) {
  return length == 0 ? target : std::memset(target, byte, length);
}
