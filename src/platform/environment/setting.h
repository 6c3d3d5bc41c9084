// Settings by name: the environment first, then the env file.
//
//   const Setting<kPathSize> home(kHomeVariable);
//   if (home.is_set()) open_in(home.text());
#pragma once

#include <tesselcore/environment.h>

#include <span>
#include <string_view>

namespace tessel::platform {

inline constexpr std::string_view kHomeVariable = "VELMAR_HOME";  // the install root
inline constexpr size_t kLongestVariable = 4096;

// The length of the value, which gets no terminator; or SLZ_NOT_FOUND, or SLZ_FAILED as for a value
// that does not fit.
inline int read_setting(std::string_view name, std::span<char> value) {
  ub4 error = 0;
  return slzgetevar(&error, name.data(), name.size(), value.data(), value.size(), 0);
}

// As getenv(), for a variable that names folders, files or libraries. In a process with more rights
// than whoever started it, only what the process has set itself counts.
const char* place_variable(const char* name);

// As read_setting(), for a setting of any name whose value is used as such a name.
int read_place(std::string_view name, std::span<char> value);

// A copy of a value of at most `kLongest` bytes.
template <size_t kLongest = kLongestVariable>
class Setting {
 public:
  explicit Setting(std::string_view name) : length_(read_setting(name, {value_, kLongest})) {
    value_[is_set() ? length_ : 0] = '\0';
  }

  bool is_set() const { return length_ > 0; }
  bool is_unreadable() const { return length_ == SLZ_FAILED; }

  // Empty unless it is set.
  std::string_view text() const { return {value_, is_set() ? static_cast<size_t>(length_) : 0}; }
  const char* c_str() const { return value_; }

 private:
  char value_[kLongest + 1];
  int length_;
};

}  // namespace tessel::platform
