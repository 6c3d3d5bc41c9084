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
  // The system keeps the texts that it has translated, in the set of the first who asked. So they
  // are asked for in the process's set, or in that of the locale if the process has chosen none.
  explicit MessageLocale(const char* name) {
    const bool has_chosen = std::strcmp(nl_langinfo(CODESET), "ANSI_X3.4-1968") != 0;
    const locale_t characters = has_chosen ? duplocale(uselocale(nullptr)) : nullptr;
    locale_ = newlocale(LC_MESSAGES_MASK | (has_chosen ? 0 : LC_CTYPE_MASK), name, characters);
    if (locale_ == nullptr && characters != nullptr) freelocale(characters);
  }
  ~MessageLocale() {
    if (locale_ != nullptr) freelocale(locale_);
  }
  MessageLocale(const MessageLocale&) = delete;
  MessageLocale& operator=(const MessageLocale&) = delete;

  static bool is_that_of_environment(std::string_view name) {
    const locale_t asked = newlocale(LC_MESSAGES_MASK, "", nullptr);
    if (asked == nullptr) return false;
    const bool is_same = name == nl_langinfo_l(_NL_LOCALE_NAME(LC_MESSAGES), asked);
    freelocale(asked);
    return is_same;
  }

  // The system's name for the set of the texts; empty in a locale that the system lacks.
  const char* charset_name() const {
    return locale_ != nullptr ? nl_langinfo_l(CODESET, locale_) : "";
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
