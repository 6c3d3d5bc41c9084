// Which case each character of a text is to have: one throughout, or initial capitals.
#pragma once

#include <algorithm>

#include "text/charset.h"

namespace tessel::text {

inline constexpr uint16_t kCasedClasses = LX_CLASS_UPPER | LX_CLASS_LOWER;

// Of marks and letters without a case: whether they stand among those with one, as in "oʻzbek". So
// do the soft hyphen and the invisible joiners. The last range is Adlam's, as surrogate pairs.
constexpr bool is_within_word(uint32_t value) {
  constexpr uint32_t kRanges[][2] = {{0x00AA, 0x058F},        {0x10FC, 0x10FC}, {0x1AB0, 0x1AFF},
                                     {0x1D00, 0x1DFF},        {0x200C, 0x200D}, {0x2071, 0x20FF},
                                     {0x2C60, 0x2C7F},        {0x2DE0, 0x2DFF}, {0xA640, 0xA69F},
                                     {0xA700, 0xA7FF},        {0xAB30, 0xAB6F}, {0xFE20, 0xFE2F},
                                     {0xD83ADD44, 0xD83ADD4B}};
  return std::any_of(std::begin(kRanges), std::end(kRanges),
                     [value](const auto& range) { return value >= range[0] && value <= range[1]; });
}

// What a word begins with in place of a letter, where that is not its upper case; else 0. Georgian
// capitals are a style for whole words, and of a digraph such as "ǆ" only one half is a capital.
constexpr uint32_t title_case_unless_upper(uint32_t letter) {
  if (letter >= 0x10D0 && letter <= 0x10FF) return letter;
  if (letter >= 0x01C4 && letter <= 0x01CC) return 0x01C5 + (letter - 0x01C4) / 3 * 3;
  return letter >= 0x01F1 && letter <= 0x01F3 ? 0x01F2 : 0;
}

// The same for a character of a set. No single byte is such a letter.
inline Character title_case_unless_upper(const Charset& charset, ByteSpan character) {
  if (character.size() == 1) return {};
  const uint32_t letter = title_case_unless_upper(charset.to_unicode(character));
  return letter == 0 ? Character() : charset.from_unicode(letter);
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
    const bool may_continue =
        in_word_ && (character_class & (LX_CLASS_LETTER | LX_CLASS_CONTROL)) != 0;
    in_word_ = continues || (may_continue && is_within_word(unicode()));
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
