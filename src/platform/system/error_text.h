// The system's texts for errno values, in a locale that is not the process's.
#pragma once

#include <langinfo.h>

#include <clocale>
#include <cstring>
#include <string_view>

namespace tessel::platform {

// In English.
inline const char* describe_error(int error) {
  const char* text = strerrordesc_np(error);
  return text != nullptr ? text : "unknown error";
}

class MessageLocale {
 public:
  // An empty name is the locale that the environment asks for.
  explicit MessageLocale(const char* name, int categories = LC_MESSAGES_MASK | LC_CTYPE_MASK)
      : locale_(newlocale(categories, name, nullptr)) {}
  ~MessageLocale() {
    if (locale_ != nullptr) freelocale(locale_);
  }
  MessageLocale(const MessageLocale&) = delete;
  MessageLocale& operator=(const MessageLocale&) = delete;

  static bool is_that_of_environment(std::string_view name) {
    const MessageLocale asked("", LC_MESSAGES_MASK);
    return asked.locale_ != nullptr &&
           name == nl_langinfo_l(_NL_LOCALE_NAME(LC_MESSAGES), asked.locale_);
  }

  // Empty for a number that is no error, and in a locale that the system lacks.
  std::string_view error_text(int error) const {
    if (locale_ == nullptr || strerrordesc_np(error) == nullptr) return {};
    return strerror_l(error, locale_);
  }

 private:
  locale_t locale_;
};

}  // namespace tessel::platform
