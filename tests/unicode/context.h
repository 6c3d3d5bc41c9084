// A Unicode context for one test, and UTF-16 literals as the interface takes them.
#pragma once

#include <gmock/gmock.h>
#include <tesselcore/unicode_text.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "support/locale.h"
#include "support/texts.h"

namespace tessel::test {

class Context : public Locale {
 public:
  explicit Context(std::string_view locale = "AMERICAN_AMERICA.AL32UTF8") : Locale(locale) {
    EXPECT_NE(lxuCvtToCtx(handle(), glo()), nullptr);
  }
  operator lxuctx*() const { return handle(); }
};

// Exactly `size` units, for the functions that write or change a text.
class UnitBuffer {
 public:
  explicit UnitBuffer(size_t size) : units_(size, u'?') {}
  // A terminated text, which may grow by `spare` units.
  explicit UnitBuffer(std::u16string_view content, size_t spare = 0)
      : units_(content.size() + 1 + spare) {
    std::ranges::copy(content, units_.begin());
  }
  operator lxuchar*() { return reinterpret_cast<lxuchar*>(units_.data()); }
  std::u16string terminated() const { return units_.data(); }
  std::u16string first(size_t count) const { return {units_.data(), count}; }

 private:
  std::vector<char16_t> units_;
};

}  // namespace tessel::test
