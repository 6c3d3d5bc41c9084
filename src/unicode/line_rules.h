// The rules by which lines may break: those of UAX #14 in the edition of Unicode 15.0, with numbers
// kept whole (its example 7) and two rules that later editions added: no break after the hyphen
// that begins a word ("-v") or between a point and a digit (".5").
//
// A state is the class before a place, without the marks that follow it, or what else has to be
// remembered. The rules are only run when the machine's table is made, and mostly stand in the
// order of the standard.
#pragma once

#include "unicode/break_rules.h"

namespace tessel::unicode {

// A table-driven automaton: next() takes the state before a place and the class after it, and
// returns either the state that follows or kBoundary. next_class() settles the cases whose order
// matters, such as line ends, spaces and marks, and asks joins() about the rest. state_after()
// then picks the state to remember, usually the class itself. Because a state holds all that the
// rules know of the text before it, any rule that needs more context needs a state of its own.
class LineRules {
 public:
  using ClassType = locale::LineBreakClass;
  static constexpr size_t kClassCount = locale::kLineBreakClasses;
  static constexpr uint8_t kStart = kClassCount;
  // One past the last of the 14 extra states, which run from kStart to kStart + 13. A new state
  // has to raise this number, or it would be taken for a class that was read with a joiner.
  static constexpr uint8_t kAfterJoiner = kClassCount + 14;  // added if a joiner was read last
  static constexpr size_t kStates = size_t{2} * kAfterJoiner;

  static constexpr bool looks_ahead(uint8_t state) {
    return static_cast<ClassType>(state % kAfterJoiner) == kPrefixOpening;
  }

  // The remainder strips the joiner's offset, so the rules see the plain state and learn of the
  // joiner from `joined`. The offset is added anew only if `after` is itself a joiner, so it lasts
  // for one step.
  static constexpr uint8_t next(uint8_t state, ClassType after) {
    const auto before = static_cast<ClassType>(state % kAfterJoiner);
    const ClassType next = next_class(before, state >= kAfterJoiner, after);
    if (next == kBreak) return kBoundary;
    return static_cast<uint8_t>(next) + (after == kZWJ ? kAfterJoiner : 0);
  }

 private:
  using enum locale::LineBreakClass;

  static constexpr ClassType kNothing{kStart};
  // is_spaces() tests a range, so the states from here to kSpacesAfterDash must stay next to each
  // other.
  static constexpr ClassType kSpaces{kStart + 1};
  static constexpr ClassType kSpacesAfterOpening{kStart + 2};
  static constexpr ClassType kSpacesAfterQuotation{kStart + 3};
  static constexpr ClassType kSpacesAfterClosing{kStart + 4};
  static constexpr ClassType kSpacesAfterDash{kStart + 5};
  static constexpr ClassType kFirstHyphen{kStart + 6};
  static constexpr ClassType kHebrewHyphen{kStart + 7};
  // The second indicator of a pair. It differs from kRI so that a third one does not join: of four
  // in a row, the first two and the last two stay together.
  static constexpr ClassType kFlag{kStart + 8};
  // These let "1/2" hold where "a/2" may break after the slash, and "(12)%" hold where "(a)%" may
  // break before the sign.
  static constexpr ClassType kNumberPoint{kStart + 9};  // after digits, as the next three
  static constexpr ClassType kNumberSlash{kStart + 10};
  static constexpr ClassType kNumberClosing{kStart + 11};
  static constexpr ClassType kNumberParenthesis{kStart + 12};
  static constexpr ClassType kPrefixOpening{kStart + 13};  // after "$(": is there a number in it?
  static constexpr ClassType kBreak{kBoundary};

  template <typename... Classes>
  static constexpr bool is(ClassType one, Classes... of) {
    return ((one == of) || ...);
  }
  static constexpr bool is_mark(ClassType one) { return is(one, kCM, kZWJ); }
  static constexpr bool is_spaces(ClassType one) {
    return one >= kSpaces && one <= kSpacesAfterDash;
  }
  static constexpr bool is_opening(ClassType one) { return is(one, kOP, kWideOP); }
  static constexpr bool is_closing(ClassType one) {
    return is(one, kCL, kCP, kNumberClosing, kNumberParenthesis);
  }
  static constexpr bool is_in_number(ClassType one) {
    return is(one, kNU, kNumberPoint, kNumberSlash);
  }
  // Ambiguous, unknown, surrogate and South East Asian characters count as ordinary letters here;
  // no dictionary is asked.
  static constexpr bool is_letter(ClassType one) { return is(one, kAL, kHL, kAI, kSA, kSG, kXX); }
  static constexpr bool is_ideograph(ClassType one) { return is(one, kID, kEB, kEM); }
  static constexpr bool is_hangul(ClassType one) { return is(one, kJL, kJV, kJT, kH2, kH3); }

  // The order of the tests is part of the rules. Line ends come before marks and joiners, so that
  // even a joiner cannot hold text to a finished line. Spaces and zero-width spaces come before
  // joins(), which therefore never sees them as `after`.
  static constexpr ClassType next_class(ClassType before, bool joined, ClassType after) {
    if (before == kNothing) return is_mark(after) ? kAL : state_after(before, after);
    // The opening did not join the prefix by itself, so the answer for the place before it depends
    // on what follows: "$(1" holds together, "$(a" does not. Marks in between leave the question
    // open.
    if (before == kPrefixOpening) return is_mark(after) ? before : after == kNU ? kNU : kBreak;
    if (is(before, kBK, kLF, kNL)) return kBreak;
    if (before == kCR) return after == kLF ? kLF : kBreak;
    if (is(after, kBK, kCR, kLF, kNL, kZW)) return after;
    if (after == kSP) return after_space(before);
    if (before == kZW) return kBreak;
    // A mark takes on the state of what it follows. After spaces it has nothing to belong to and
    // acts as a letter, which only an opening before the spaces can hold.
    if (is_mark(after)) {
      if (!is_spaces(before)) return before;
      return joins(before, kAL) ? kAL : kBreak;
    }
    if (joined || joins(before, after)) return state_after(before, after);
    return is(before, kPR, kPO) && is_opening(after) ? kPrefixOpening : kBreak;
  }

  // Keeps what stood before the first space, since some pairs hold across spaces: in "( a" the
  // state is kSpacesAfterOpening, and the letter still joins. More spaces change nothing.
  static constexpr ClassType after_space(ClassType before) {
    if (is_spaces(before) || before == kZW) return before;
    if (is_opening(before)) return kSpacesAfterOpening;
    if (is_closing(before)) return kSpacesAfterClosing;
    if (before == kQU) return kSpacesAfterQuotation;
    return before == kB2 ? kSpacesAfterDash : kSpaces;
  }

  // Only called where there is no break. The case of kSP is reached from kNothing alone, as
  // next_class() handles other spaces earlier.
  static constexpr ClassType state_after(ClassType before, ClassType after) {
    const bool in_number = is_in_number(before);
    switch (after) {
      case kSP: return kSpaces;
      case kHY:
        if (before == kNothing) return kFirstHyphen;
        return before == kHL ? kHebrewHyphen : kHY;
      case kBA: return before == kHL ? kHebrewHyphen : kBA;
      case kRI: return before == kRI ? kFlag : kRI;
      case kIS: return in_number ? kNumberPoint : kIS;
      case kSY: return in_number ? kNumberSlash : kSY;
      case kCL: return in_number ? kNumberClosing : kCL;
      case kCP: return in_number ? kNumberParenthesis : kCP;
      default: return after;
    }
  }

  // The first rule that fits decides, so an exception has to stand above the rule that it limits.
  // Down to the test for spaces, `before` may be one of the space states; below it the two classes
  // are direct neighbours.
  static constexpr bool joins(ClassType before, ClassType after) {
    const bool hyphen = is(before, kBA, kHY, kFirstHyphen, kHebrewHyphen);
    if (after == kWJ || is(before, kWJ, kGL)) return true;
    if (after == kGL && !is_spaces(before) && !hyphen) return true;
    // Stands above the test for spaces on purpose: these do not begin a line even when spaces
    // precede them.
    if (is(after, kCL, kCP, kEX, kIS, kSY)) return true;

    // Over spaces, too
    if (is_opening(before) || before == kSpacesAfterOpening) return true;
    if (is(before, kQU, kSpacesAfterQuotation) && is_opening(after)) return true;
    if ((is_closing(before) || before == kSpacesAfterClosing) && is(after, kNS, kCJ)) return true;
    if (is(before, kB2, kSpacesAfterDash) && after == kB2) return true;
    if (is_spaces(before)) return false;

    if (before == kQU || after == kQU) return true;
    if (before == kCB || after == kCB) return false;
    // A small kana (kCJ) is treated as a non-starter, which is the strict style of line breaking.
    if (is(after, kBA, kHY, kNS, kCJ, kIN) || is(before, kBB, kHebrewHyphen)) return true;
    return joins_word(before, after) || joins_number(before, after) || joins_cluster(before, after);
  }

  // After a slash only a Hebrew letter joins, and the early return keeps the other tests from
  // being tried. Before an opening only kOP joins, so a line may break between a letter and a wide
  // bracket.
  static constexpr bool joins_word(ClassType before, ClassType after) {
    if (is(before, kSY, kNumberSlash)) return after == kHL;
    if (before == kFirstHyphen && after == kHL) return false;
    if (is_letter(after) || after == kNU) {
      return is_letter(before) ||
             is(before, kNU, kPR, kPO, kIS, kNumberPoint, kCP, kNumberParenthesis, kFirstHyphen);
    }
    return (is_letter(before) || before == kNU) && is(after, kPR, kPO, kOP);
  }

  // A digit after a plain kSY is not listed: only a slash that followed digits continues a number.
  // A closing sign still lets a prefix or postfix join, but no longer counts as inside the number
  // for is_in_number().
  static constexpr bool joins_number(ClassType before, ClassType after) {
    if (after == kNU) return is(before, kHY, kNumberSlash);
    const bool in_number = is_in_number(before) || is(before, kNumberClosing, kNumberParenthesis);
    return in_number && is(after, kPR, kPO);
  }

  // Ideographs, syllables of jamo, flags and pictographs with a skin tone
  static constexpr bool joins_cluster(ClassType before, ClassType after) {
    if (before == kPR) return is_ideograph(after) || is_hangul(after);
    if (after == kPO) return is_ideograph(before) || is_hangul(before);
    switch (before) {
      case kJL: return is(after, kJL, kJV, kH2, kH3);
      case kJV:
      case kH2: return is(after, kJV, kJT);
      case kJT:
      case kH3: return after == kJT;
      case kRI: return after == kRI;
      case kEB: return after == kEM;
      default: return false;
    }
  }
};

}  // namespace tessel::unicode
