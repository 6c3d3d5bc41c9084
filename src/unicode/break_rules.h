// The rules by which text is divided: those of UAX #14 and #29 in the edition of Unicode 15.0,
// as state machines.
//
// A machine reads the class of one code point after another. It goes on to the next state as long
// as nothing divides them, and stops with kBoundary where the text must be divided. Some states
// look ahead ("3." before a digit or not): what they have read may yet belong to the next part,
// which then begins where the last state that does not look ahead was reached.
#pragma once

#include <iterator>
#include <string_view>

#include "locale/format/break_classes.h"

namespace tessel::unicode {

inline constexpr uint8_t kBoundary = 0xFF;

// A state has a letter as its name, a capital if it looks ahead, and for each class the name of the
// next state, or '.' for a boundary. Blanks only group the classes. The first state is the start.
struct BreakState {
  char name;
  std::string_view next;
};

template <typename Class, size_t kClasses, const auto& kRows>
struct TabledRules {
  using ClassType = Class;
  static constexpr size_t kClassCount = kClasses;
  static constexpr size_t kStates = std::size(kRows);
  static constexpr uint8_t kStart = 0;

  static constexpr bool looks_ahead(uint8_t state) {
    return kRows[state].name >= 'A' && kRows[state].name <= 'Z';
  }
  static constexpr uint8_t next(uint8_t state, Class read) {
    size_t place = 0;
    for (size_t names = static_cast<size_t>(read) + 1; names > 0; ++place) {
      if (kRows[state].next[place] != ' ') --names;
    }
    for (uint8_t row = 0; row < kStates; ++row) {
      if (kRows[row].name == kRows[state].next[place - 1]) return row;
    }
    return kBoundary;
  }
};

// Characters

// By class: other, carriage return, line feed, control; mark, spacing mark, joiner; prepended,
// regional indicator; leading, vowel and trailing jamo, open and closed syllable; conjunct mark,
// virama, consonant; pictograph.
// clang-format off
inline constexpr BreakState kCharacterStates[] = {
    {'0', "orcc ooo pf lvtvt ook e"},
    {'o', ".... ooo .. ..... oo. ."},  // takes marks only
    {'r', "..c. ... .. ..... ... ."},  // a carriage return
    {'c', ".... ... .. ..... ... ."},  // takes nothing
    {'p', "o... ooo pf lvtvt ook e"},  // a prepended mark
    {'f', ".... ooo .o ..... oo. ."},  // the first half of a flag
    {'l', ".... ooo .. lv.vt oo. ."},  // jamo: leading,
    {'v', ".... ooo .. .vt.. oo. ."},  // vowel
    {'t', ".... ooo .. ..t.. oo. ."},  // and trailing
    {'k', ".... ook .. ..... kh. ."},  // a consonant
    {'h', ".... ooh .. ..... hhk ."},  // ...whose virama waits for another
    {'e', ".... eoj .. ..... ee. ."},  // a pictograph
    {'j', ".... ooo .. ..... oo. e"},  // ...whose joiner waits for another
};
// clang-format on

using CharacterRules =
    TabledRules<locale::CharacterClass, locale::kCharacterClasses, kCharacterStates>;

// Words

// By class: other, carriage return, line feed, newline; mark, joiner; letter, Hebrew letter,
// number, katakana, connector; apostrophe, quotation mark, full stop, letter joiner, number joiner;
// regional indicator, blank; hiragana, ideograph; pictograph, pictographic letter.
// clang-format off
inline constexpr BreakState kWordStates[] = {
    {'0', "orcc oo ahnkx ooooo fw gi oa"},
    {'o', ".... oo ..... ..... .. .. .."},  // takes marks only
    {'r', "..c. .. ..... ..... .. .. .."},  // a carriage return
    {'c', ".... .. ..... ..... .. .. .."},  // takes nothing
    {'a', ".... aa ahn.x M.MM. .. .. .a"},  // a letter
    {'h', ".... hh ahn.x qDMM. .. .. .a"},  // a Hebrew letter
    {'q', ".... qq ah... ..... .. .. .a"},  // ...and an apostrophe, which belongs to it
    {'D', ".... DD .h... ..... .. .. .."},  // ...and a quotation mark: before another one?
    {'M', ".... MM ah... ..... .. .. .a"},  // what joins letters: before another one?
    {'n', ".... nn ahn.x N.N.N .. .. .a"},  // a digit
    {'N', ".... NN ..n.. ..... .. .. .."},  // what joins digits: before another one?
    {'k', ".... kk ...kx ..... .. .. .."},  // katakana
    {'x', ".... xx ahnkx ..... .. .. .a"},  // a connector
    {'f', ".... ff ..... ..... o. .. .."},  // the first half of a flag
    {'w', ".... oo ..... ..... .w .. .."},  // blanks
    {'g', ".... gg ..... ..... .. g. .."},  // hiragana
    {'i', ".... ii ..... ..... .. .i .."},  // ideographs
};
// clang-format on

struct WordRules : TabledRules<locale::WordClass, locale::kWordClasses, kWordStates> {
  // Any state may have read a joiner last, which takes a pictograph with it.
  static constexpr uint8_t kAfterJoiner = std::size(kWordStates);
  static constexpr size_t kStates = size_t{2} * kAfterJoiner;

  static constexpr bool looks_ahead(uint8_t state) {
    return TabledRules::looks_ahead(state % kAfterJoiner);
  }
  static constexpr uint8_t next(uint8_t state, locale::WordClass read) {
    using enum locale::WordClass;
    const bool glued = state >= kAfterJoiner && !looks_ahead(state) &&
                       (read == kPictograph || read == kPictographicLetter);
    const uint8_t next = TabledRules::next(glued ? kStart : state % kAfterJoiner, read);
    return next != kBoundary && read == kJoiner ? next + kAfterJoiner : next;
  }
};

// Sentences

// By class: other; carriage return, line feed, mark, separator, space; lower, upper, other letter,
// number; full stop, continuer, terminator, closing.
// clang-format off
inline constexpr BreakState kSentenceStates[] = {
    {'b', "b rcbcb llbb abtb"},
    {'l', "b rclcb llbb ubtb"},  // a letter with case
    {'r', ". .c... .... ...."},  // a carriage return
    {'c', ". ..... .... ...."},  // takes nothing
    {'t', ". rctcs .... abtt"},  // a terminator, and what closes after it
    {'s', ". rcscs .... abt."},  // ...and spaces
    {'a', "W rcace l..b abtd"},  // a full stop
    {'u', "W rcuce ll.b abtd"},  // ...after a letter with case
    {'d', "W rcdce l..W abtd"},  // ...and what closes after it
    {'e', "W rcece l..W abtW"},  // ...and spaces
    {'W', "W ..W.W l..W .W.W"},  // is the next letter a small one, which goes on?
};
// clang-format on

using SentenceRules = TabledRules<locale::SentenceClass, locale::kSentenceClasses, kSentenceStates>;

}  // namespace tessel::unicode
