// How a code point takes part in dividing text into characters, words, sentences and lines: the
// break classes of the Unicode standard (UAX #14 and #29).
//
// Where one function needs two properties, a class joins them: a consonant and a virama that form
// conjuncts, or a letter that is a pictograph.
#pragma once

#include <cstddef>
#include <cstdint>

namespace tessel::locale {

enum class CharacterClass : uint8_t {
  kOther,
  kCarriageReturn,
  kLineFeed,
  kControl,
  kMark,
  kSpacingMark,
  kJoiner,
  kPrepended,
  kRegionalIndicator,
  kLeadingJamo,
  kVowelJamo,
  kTrailingJamo,
  kOpenSyllable,    // of Hangul, without a trailing consonant
  kClosedSyllable,  // ...and with one
  kConjunctMark,    // a mark that may stand within a conjunct
  kVirama,          // of a script whose conjuncts are one character
  kConsonant,       // of such a script
  kPictograph,
};
inline constexpr size_t kCharacterClasses = 18;

enum class WordClass : uint8_t {
  kOther,
  kCarriageReturn,
  kLineFeed,
  kNewline,
  kMark,  // or a format character
  kJoiner,
  kLetter,
  kHebrewLetter,
  kNumber,
  kKatakana,
  kConnector,
  kApostrophe,
  kQuotationMark,
  kFullStop,      // joins letters, and digits
  kLetterJoiner,  // joins letters
  kNumberJoiner,
  kRegionalIndicator,
  kBlank,
  kHiragana,
  kIdeograph,
  kPictograph,
  kPictographicLetter,
};
inline constexpr size_t kWordClasses = 22;

enum class SentenceClass : uint8_t {
  kOther,
  kCarriageReturn,
  kLineFeed,
  kMark,  // or a format character
  kSeparator,
  kSpace,
  kLower,
  kUpper,
  kLetter,  // without case
  kNumber,
  kFullStop,
  kContinuer,
  kTerminator,
  kClosing,
};
inline constexpr size_t kSentenceClasses = 14;

// clang-format off
enum class LineBreakClass : uint8_t {
  kBK, kCR, kLF, kCM, kSG, kZW, kIN, kGL, kCB, kSP, kBA, kBB, kB2, kHY, kNS,
  kOP, kCL, kQU, kEX, kID, kNU, kIS, kSY, kAL, kPR, kPO, kSA, kAI, kXX,
  kNL, kWJ, kH2, kH3, kJL, kJV, kJT, kCP, kCJ, kHL, kRI, kEB, kEM, kZWJ,
  kWideOP,  // opening punctuation of East Asian width
};
// clang-format on
inline constexpr size_t kLineBreakClasses = 44;

// The data of a character: its LineBreakClass and, above it, the index of its TextBreakClasses.
inline constexpr uint16_t kLineBreakClassMask = 0x3F;
inline constexpr unsigned kTextBreakIndexShift = 6;

struct TextBreakClasses {
  CharacterClass character;
  WordClass word;
  SentenceClass sentence;
};
static_assert(sizeof(TextBreakClasses) == 3);

}  // namespace tessel::locale
