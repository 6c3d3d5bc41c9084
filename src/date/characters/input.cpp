#include "date/characters/input.h"

namespace tessel::date {

void TextInput::find_character() {
  rest_ = rest_.subspan(encoding_.pass_shifts(rest_));
  width_ = static_cast<uint16_t>(encoding_.width(rest_));
  class_ = width_ != 0 ? alphabet_->charset().class_of(peek()) : 0;
}

}  // namespace tessel::date
