// Adapters for ICU's C interface, through which the builder reads the Unicode Character Database
// and CLDR.
#pragma once

#include <unicode/utypes.h>

#include <string>

#include "support/failure.h"

namespace tessel::datagen {

class IcuStatus {
 public:
  operator UErrorCode*() { return &code_; }
  void check() const {
    if (U_FAILURE(code_)) fail(std::string("ICU reports ") + u_errorName(code_));
  }

 private:
  UErrorCode code_ = U_ZERO_ERROR;
};

// The result of `function(arguments..., status)`, which must succeed.
template <typename Function, typename... Arguments>
auto icu_call(Function function, Arguments... arguments) {
  IcuStatus status;
  const auto result = function(arguments..., status);
  status.check();
  return result;
}

// The text that `function(arguments..., buffer, room, status)` writes; a negative length is none.
template <typename Function, typename... Arguments>
std::u16string icu_text(Function function, Arguments... arguments) {
  constexpr int32_t kRoom = 256;
  UChar buffer[kRoom];
  const int32_t length = icu_call(function, arguments..., buffer, kRoom);
  return {buffer, static_cast<size_t>(length < 0 ? 0 : length)};
}

}  // namespace tessel::datagen
