#pragma once

#include <gtest/gtest.h>
#include <tesselcore/text.h>

#include <string>
#include <vector>

#include "support/exact_buffer.h"
#include "support/text_sets.h"

namespace tessel::test {

using namespace std::string_literals;

inline constexpr ub4 kRaw = LX_TEXT_RAW;
inline constexpr ub4 kNulEnded = LX_TEXT_NUL_ENDED;

// "41 0E" as bytes, and back: failures then read as the cases do.
inline std::string bytes(std::string_view hex) {
  std::string result;
  for (size_t at = 0; at < hex.size(); at += 3) {
    result += static_cast<char>(std::stoi(std::string(hex.substr(at, 2)), nullptr, 16));
  }
  return result;
}

inline std::string hex(std::string_view text) {
  std::string result;
  for (const unsigned char byte : text) {
    if (!result.empty()) result += ' ';
    result += {"0123456789ABCDEF"[byte / 16], "0123456789ABCDEF"[byte % 16]};
  }
  return result;
}

// A cursor with its own exact buffer: over a text to read, or over `size` bytes to write.
struct Cursor : lxmcur {
  Cursor(const Locale& locale, std::string_view text) : buffer(text) {
    skipped = lxmcpen(buffer.data(), buffer.size(), this, locale.handle(), locale.glo());
  }
  Cursor(const Locale& locale, size_t size) : buffer(size) {
    lxmopen(buffer.data(), size, this, locale.handle(), locale.glo(), 1);
  }

  size_t offset() const { return LXMCUR_OFFSET(this); }
  std::string passed() const { return buffer.text(offset()); }

  ExactBuffer buffer;
  size_t skipped = 0;
};

// What an operation of the form (out, size, text, length, flags, handle, glo) writes.
template <typename Operation>
std::string output_of(Operation operation, const Locale& locale, std::string_view text, ub4 flags,
                      size_t size = 200) {
  const ExactBuffer in(text);
  const ExactBuffer out(size);
  const size_t written =
      operation(out.data(), size, in.data(), in.size(), flags, locale.handle(), locale.glo());
  EXPECT_LE(written, size);
  return out.text(written);
}

// The result of an operation of the form (text, length, flags, handle, glo).
template <typename Operation>
auto result_of(Operation operation, const Locale& locale, std::string_view text, ub4 flags) {
  const ExactBuffer in(text);
  return operation(in.data(), in.size(), flags, locale.handle(), locale.glo());
}

inline size_t bytes_read(const Locale& locale) { return locale.results().lxlocbrd; }

// Runs a test in one set of each kind. In its texts "@" stands for the set's small letter, "&" for
// that letter's capital, "*" for its longest character and "~" for NUL.
class EveryKind : public testing::TestWithParam<SetKind> {
 protected:
  std::string text(std::string_view pattern) const {
    std::string utf8;
    for (const char each : pattern) {
      switch (each) {
        case '@': utf8 += GetParam().small; break;
        case '&': utf8 += GetParam().capital; break;
        case '*': utf8 += GetParam().longest; break;
        case '~': utf8 += '\0'; break;
        default: utf8 += each;
      }
    }
    return set.encode(utf8);
  }

  // The longest prefix of `pattern` whose text fits in `size` bytes.
  std::string_view fitting(std::string_view pattern, size_t size) const {
    while (text(pattern).size() > size) pattern.remove_suffix(1);
    return pattern;
  }

  SetLocale set{GetParam().name};
};

#define TEST_IN_EVERY_KIND(suite)                                                            \
  class suite : public EveryKind {};                                                         \
  INSTANTIATE_TEST_SUITE_P(Text, suite, testing::ValuesIn(kSetKinds), [](const auto& each) { \
    std::string name = each.param.name;                                                      \
    std::erase(name, '-');                                                                   \
    return name;                                                                             \
  })

}  // namespace tessel::test
