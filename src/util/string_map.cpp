// Byte-for-byte translations: case, and EBCDIC.
#include <tesselcore/byte_string.h>

#include <array>
#include <cctype>
#include <cstring>
#include <utility>

#include "base/ebcdic.h"

namespace tessel::util {
namespace {

// Stored data relies on these four control characters having traded places.
constexpr ebcdic::Table with_traded_controls() {
  ebcdic::Table table = ebcdic::kCodePage1047;
  table[0x81] = 0x36;
  table[0x8D] = 0x38;
  table[0x96] = 0x09;
  table[0x98] = 0x21;
  return table;
}

constexpr ebcdic::Table kToEbcdic = [] {
  ebcdic::Table table = with_traded_controls();
  table['\n'] = ebcdic::kNewLine;
  return table;
}();

constexpr ebcdic::Table kFromEbcdic = [] {
  ebcdic::Table table = ebcdic::inverse_of(with_traded_controls());
  table[ebcdic::kNewLine] = '\n';
  return table;
}();

template <typename Map>
void* translate(void* target, const void* source, size_t length, Map map) {
  // Going forward would overwrite the rest of a source that the target begins inside.
  const uintptr_t lead = reinterpret_cast<uintptr_t>(target) - reinterpret_cast<uintptr_t>(source);
  if (lead != 0 && lead < length) source = std::memmove(target, source, length);
  const auto* from = static_cast<const ub1*>(source);
  auto* to = static_cast<ub1*>(target);
  for (size_t at = 0; at < length; ++at) to[at] = map(from[at]);
  return target;
}

}  // namespace
}  // namespace tessel::util

using namespace tessel::util;

void* lstmlo(void* target, const void* source, size_t length) {
  return translate(target, source, length, [](ub1 byte) { return std::tolower(byte); });
}

void* lstmup(void* target, const void* source, size_t length) {
  return translate(target, source, length, [](ub1 byte) { return std::toupper(byte); });
}

char* lstlo(char* target, const char* source) {
  return static_cast<char*>(lstmlo(target, source, std::strlen(source) + 1));
}

char* lstup(char* target, const char* source) {
  return static_cast<char*>(lstmup(target, source, std::strlen(source) + 1));
}

char* lstcap(char* target, const char* source) {
  bool in_word = false;
  translate(target, source, std::strlen(source) + 1, [&in_word](ub1 byte) {
    const bool was_in_word = std::exchange(in_word, std::isalpha(byte) != 0);
    return was_in_word ? byte : std::toupper(byte);
  });
  return target;
}

void* slsta2e(void* target, const void* source, size_t length) {
  return translate(target, source, length, [](ub1 byte) { return kToEbcdic[byte]; });
}

void* slste2a(void* target, const void* source, size_t length) {
  return translate(target, source, length, [](ub1 byte) { return kFromEbcdic[byte]; });
}

const ub1* slstgaetbl() { return kToEbcdic.data(); }
const ub1* slstgeatbl() { return kFromEbcdic.data(); }
