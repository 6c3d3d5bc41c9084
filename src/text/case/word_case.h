// Which case each character of a text is to have: one throughout, or initial capitals.
#pragma once

#include "text/charset.h"

namespace tessel::text {

inline constexpr uint16_t kCasedClasses = LX_CLASS_UPPER | LX_CLASS_LOWER;

// A word is a run of letters and digits, so "1st" stays as it is.
class WordCase {
 public:
  // `letters` are the classes that count as a letter.
  explicit WordCase(uint16_t letters) : letters_(letters) {}

  LetterCase current() const { return in_word_ ? LetterCase::kLower : LetterCase::kUpper; }

  // Takes in the class of the next character. Returns whether it is a letter, to be given the case
  // that was current before.
  bool pass(uint16_t character_class) {
    in_word_ = (character_class & (letters_ | LX_CLASS_DIGIT)) != 0;
    return (character_class & letters_) != 0;
  }

 private:
  uint16_t letters_;
  bool in_word_ = false;
};

// The one of LX_CASE_UPPER, LX_CASE_LOWER and LX_CASE_INITIAL_CAPITALS to go by, given in order of
// precedence. Lower case is the default.
constexpr ub4 first_set(ub4 flags, std::initializer_list<ub4> operations) {
  for (const ub4 operation : operations) {
    if ((flags & operation) != 0) return operation;
  }
  return LX_CASE_LOWER;
}

constexpr LetterCase letter_case(ub4 operation) {
  return operation == LX_CASE_UPPER ? LetterCase::kUpper : LetterCase::kLower;
}

}  // namespace tessel::text
