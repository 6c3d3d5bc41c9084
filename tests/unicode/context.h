// A Unicode context for one test, and UTF-16 literals as the interface takes them.
#pragma once

#include <gmock/gmock.h>
#include <tesselcore/unicode_text.h>

#include <string>
#include <string_view>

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

// Room for the functions that write or change a text.
class UnitBuffer {
 public:
  explicit UnitBuffer(std::u16string_view content = u"?") : text_(content) {
    text_ += u'\0';
    text_.resize(text_.size() + 200, u'?');
  }
  operator lxuchar*() { return reinterpret_cast<lxuchar*>(text_.data()); }
  std::u16string terminated() const { return text_.c_str(); }
  std::u16string first(size_t count) const { return text_.substr(0, count); }

 private:
  std::u16string text_;
};

}  // namespace tessel::test
