// Which case each character of a text is to have: one throughout, or initial capitals.
#pragma once

#include <algorithm>

#include "text/charset.h"

namespace tessel::text {

inline constexpr uint16_t kCasedClasses = LX_CLASS_UPPER | LX_CLASS_LOWER;

// Of those that stand on letters with a case.
constexpr bool is_combining_mark(uint32_t value) {
  constexpr uint32_t kRanges[][2] = {{0x0300, 0x036F}, {0x0483, 0x0489}, {0x1AB0, 0x1AFF},
                                     {0x1DC0, 0x1DFF}, {0x20D0, 0x20FF}, {0x2DE0, 0x2DFF},
                                     {0xFE20, 0xFE2F}};
  return std::any_of(std::begin(kRanges), std::end(kRanges),
                     [value](const auto& range) { return value >= range[0] && value <= range[1]; });
}

// A word is a run of letters, with the marks on them, and digits, so "1st" stays as it is.
class WordCase {
 public:
  // `letters` are the classes that count as a letter.
  explicit WordCase(uint16_t letters) : letters_(letters) {}

  LetterCase current() const { return in_word_ ? LetterCase::kLower : LetterCase::kUpper; }

  // Takes in the class of the next character; `unicode` gives its value. Returns whether it is a
  // letter, to be given the case that was current before.
  template <typename Unicode>
  bool pass(uint16_t character_class, Unicode unicode) {
    const bool continues = (character_class & (letters_ | LX_CLASS_DIGIT)) != 0;
    const bool may_be_mark = in_word_ && (character_class & LX_CLASS_LETTER) != 0;
    in_word_ = continues || (may_be_mark && is_combining_mark(unicode()));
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
