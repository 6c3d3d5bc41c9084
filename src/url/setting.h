#pragma once

#include <tesselcore/environment.h>

#include <string_view>

namespace tessel::url {

// The value of a variable of the environment, read when the object is made.
class Setting {
 public:
  explicit Setting(std::string_view name) {
    ub4 error = 0;
    length_ = slzgetevar(&error, name.data(), name.size(), value_, sizeof value_ - 1, 0);
    if (length_ > 0) value_[length_] = '\0';
  }

  bool is_unreadable() const { return length_ == SLZ_FAILED; }
  // Null when the variable is missing or empty.
  const char* text() const { return length_ > 0 ? value_ : nullptr; }

 private:
  char value_[4097];
  int length_;
};

}  // namespace tessel::url
