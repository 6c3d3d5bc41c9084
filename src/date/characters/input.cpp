/*
 * Finds the width and class of characters that TextInput::advance() cannot settle from one byte,
 * and confirms signs before digits.
 */
#include "date/characters/input.h"

namespace tessel::date {

void TextInput::find_character() {
  rest_ = rest_.subspan(encoding_.pass_shifts(rest_));
  width_ = static_cast<uint16_t>(encoding_.width(rest_));
  class_ = width_ != 0 ? alphabet_->charset().class_of(peek()) : 0;
}

char TextInput::confirm_sign(char basic_code) const {
  constexpr uint32_t kMinus = 0x2212;
  // basic() gives 0 for U+2212, so only then is Unicode asked.
  const bool is_minus =
      basic_code == 0 && !peek().empty() && alphabet_->charset().to_unicode(peek()) == kMinus;
  const char sign = is_minus ? '-' : basic_code;
  return next().has_class(LX_CLASS_DIGIT) ? sign : '\0';
}

}  // namespace tessel::date
