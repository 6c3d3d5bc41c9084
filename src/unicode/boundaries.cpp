// Boundaries of code points, characters, words, sentences and lines.
//
// A step is given the text that remains on one side and gives the units up to the next boundary, or
// nothing. The state machines may read past the boundary that they report; line breaks need only
// the classes on both sides of a run of spaces. Only a text that is walked backwards is measured.
#include <algorithm>
#include <initializer_list>
#include <optional>

#include "base/hangul.h"
#include "unicode/boundary_tables.h"
#include "unicode/character_data.h"
#include "unicode/utf16_text.h"

namespace tessel::unicode {
namespace {

using locale::LineBreakClass;
using Distance = std::optional<size_t>;

constexpr uint32_t kLineSeparator = 0x2028;
constexpr uint32_t kParagraphSeparator = 0x2029;

bool is_one_of(uint32_t value, std::initializer_list<uint32_t> members) {
  return std::find(members.begin(), members.end(), value) != members.end();
}

bool is_kana(uint32_t value) {
  return (value >= 0x3041 && value <= 0x3094) || (value >= 0x30A1 && value <= 0x30F6);
}

bool is_voicing_mark(uint32_t value) { return value >= 0x3099 && value <= 0x309C; }

CharacterClass character_class(const CharacterData& data, uint32_t value) {
  using enum CharacterClass;
  if (value == '\r') return kCarriageReturn;
  if (is_one_of(value, {'\n', '\v', 0x85, kLineSeparator, kParagraphSeparator})) return kLineEnd;
  if (is_one_of(value, {0x094D, 0x09CD, 0x0A4D, 0x0ACD, 0x0B4D, 0x0BCD, 0x0C4D, 0x0CCD, 0x0D4D,
                        0x0F84, 0x1039})) {
    return kVirama;
  }
  if (hangul::is_leading(value)) return kLeadingJamo;
  if (hangul::is_vowel(value)) return kVowelJamo;
  if (hangul::is_trailing(value)) return kTrailingJamo;
  const unsigned category = data.category(value);
  if (is_one_of(category, {LXU_CATEGORY_CC, LXU_CATEGORY_CF})) return kControl;
  return is_one_of(category, {LXU_CATEGORY_MN, LXU_CATEGORY_ME}) ? kMark : kOther;
}

WordClass word_class(const CharacterData& data, uint32_t value) {
  using enum WordClass;
  if (is_one_of(value, {0xAD, 0x2027})) return kDash;
  if (is_one_of(value, {'"', '\''})) return kQuote;
  if (is_one_of(value, {'#', '&'})) return kNumberPrefix;
  if (is_one_of(value, {'%', 0xA2, 0x066A, 0x2030, 0x2031})) return kNumberSuffix;
  if (is_one_of(value, {',', 0x066B})) return kComma;
  if (value == '.') return kFullStop;
  if (value == '\t') return kBlank;
  if (value == '\r') return kCarriageReturn;
  if (is_kana(value)) return kKana;
  if (is_voicing_mark(value)) return kVoicingMark;
  if (value == 0x3005 || is_ideograph(value)) return kIdeograph;
  switch (data.category(value)) {
    case LXU_CATEGORY_NL: return kLetter;
    case LXU_CATEGORY_ND:
    case LXU_CATEGORY_NO: return kNumber;
    case LXU_CATEGORY_PD: return kDash;
    case LXU_CATEGORY_SC: return kNumberPrefix;
    case LXU_CATEGORY_ZS: return kBlank;
    case LXU_CATEGORY_MN:
    case LXU_CATEGORY_ME: return kMark;
    default: return data.is(value, LXU_CLASS_LETTER) ? kLetter : kOther;
  }
}

SentenceClass sentence_class(const CharacterData& data, uint32_t value) {
  using enum SentenceClass;
  if (is_one_of(value, {0xA0, 0xFEFF})) return kOther;
  if (is_one_of(value, {'\t', '\n', '\r'})) return kSpace;
  if (is_one_of(value, {'\f', '!', '?', 0x3002, 0xFF01, 0xFF1F})) return kTerminator;
  if (is_one_of(value, {'.', 0xFF0E})) return kFullStop;
  if (is_one_of(value, {'"', '\''})) return kQuote;
  if (value == kParagraphSeparator) return kParagraphEnd;
  if (is_kana(value) || is_voicing_mark(value) || is_ideograph(value)) return kKanaOrIdeograph;
  switch (data.category(value)) {
    case LXU_CATEGORY_PS: return kOpening;
    case LXU_CATEGORY_PE: return kClosing;
    case LXU_CATEGORY_LL: return kLower;
    case LXU_CATEGORY_LU: return kUpper;
    case LXU_CATEGORY_ND:
    case LXU_CATEGORY_NL:
    case LXU_CATEGORY_NO: return kNumber;
    case LXU_CATEGORY_MN:
    case LXU_CATEGORY_ME: return kMark;
    default: return data.is(value, LXU_CLASS_SEPARATOR) ? kSpace : kOther;
  }
}

template <typename Class, size_t kClasses>
class Machine {
 public:
  using Classify = Class (*)(const CharacterData&, uint32_t);
  using Table = const uint8_t (*)[kClasses];

  Machine(const CharacterData& data, Classify classify, const uint8_t (*forwards)[kClasses],
          const uint8_t (*backwards)[kClasses])
      : data_(data), classify_(classify), forwards_(forwards), backwards_(backwards) {}

  Distance next(Units text) const {
    Distance boundary;
    uint8_t state = kStartState;
    for (Units rest = text; !at_end(rest);) {
      const size_t before = text.size() - rest.size();
      if (step(forwards_, state, take_first(rest))) boundary = before;
      if (state == kStopState) return boundary;
    }
    return {};
  }

  Distance previous(Units text) const {
    Distance boundary;
    uint8_t state = kStartState;
    for (Units rest = text; !rest.empty() && state != kStopState;) {
      if (step(backwards_, state, take_last(rest))) boundary = text.size() - rest.size();
    }
    return boundary;
  }

 private:
  // Moves to the next state, and returns whether a boundary lies before `value`.
  bool step(Table table, uint8_t& state, uint32_t value) const {
    const uint8_t entry = table[state][static_cast<size_t>(classify_(data_, value))];
    state = entry & ~kBoundaryBefore;
    return (entry & kBoundaryBefore) != 0;
  }

  const CharacterData& data_;
  Classify classify_;
  Table forwards_;
  Table backwards_;
};

class LineBreaker {
 public:
  LineBreaker(const CharacterData& data, bool breaks_at_zero_unit)
      : data_(data), breaks_at_zero_unit_(breaks_at_zero_unit) {}

  Distance next(Units text) const {
    if (at_end(text)) return {};
    Units rest = text;
    LineBreakClass before = class_of(take_first(rest));
    for (bool spaces = false; !at_end(rest);) {
      const size_t place = text.size() - rest.size();
      const LineBreakClass after = class_of(take_first(rest));
      if (after != LineBreakClass::kSP) {
        if (may_break(before, after, spaces)) return place;
        before = after;
      }
      spaces = after == LineBreakClass::kSP;
    }
    if (rest.empty() || !breaks_at_zero_unit_) return {};
    return text.size() - rest.size();
  }

  // Going backwards, a break lies before the spaces.
  Distance previous(Units text) const {
    if (text.empty()) return {};
    Units rest = text;
    LineBreakClass after = class_of(take_last(rest));
    if (rest.empty()) return {};
    for (bool spaces = false; !rest.empty();) {
      const size_t place = text.size() - rest.size();
      const LineBreakClass before = class_of(take_last(rest));
      if (before != LineBreakClass::kSP) {
        if (may_break(before, after, spaces)) return place;
        after = before;
      }
      spaces = before == LineBreakClass::kSP;
    }
    return text.size();
  }

 private:
  // A surrogate pair has the class of its first half.
  LineBreakClass class_of(uint32_t value) const {
    if (!data_.has_database()) return LineBreakClass::kXX;
    const uint32_t unit = value < kFirstSupplementary ? value : high_surrogate(value);
    return data_.database().line_break_class(unit);
  }

  static bool may_break(LineBreakClass before, LineBreakClass after, bool spaces) {
    if (before > LineBreakClass::kXX || after > LineBreakClass::kXX) return true;
    const char rule = kLineBreakPairs[static_cast<size_t>(before)][static_cast<size_t>(after)];
    return rule == kBreakAllowed || (rule == kBreakAfterSpaces && spaces);
  }

  const CharacterData& data_;
  bool breaks_at_zero_unit_;
};

struct CodePointSteps {
  static Distance next(Units text) {
    if (at_end(text)) return {};
    const size_t units = first_code_point(text).units;
    return at_end(text.subspan(units)) ? Distance() : Distance(units);
  }
  static Distance previous(Units text) {
    return text.empty() ? Distance() : Distance(last_code_point(text).units);
  }
};

template <typename Steps>
const lxuchar* find_boundary(const Steps& steps, Units text, ub4 count, bool backwards) {
  for (; count > 0; --count) {
    const Distance units = backwards ? steps.previous(text) : steps.next(text);
    if (!units) return nullptr;
    text = backwards ? text.first(text.size() - *units) : text.subspan(*units);
  }
  return text.data() + (backwards ? text.size() : 0);
}

const lxuchar* find_boundary(const CharacterData& data, Units text, bool has_length, ub4 count,
                             ub4 flags) {
  const auto find = [&](const auto& steps) {
    return find_boundary(steps, text, count, (flags & LXU_BACKWARDS) != 0);
  };
  if ((flags & LXU_CHARACTERS) != 0) {
    return find(Machine(data, character_class, kCharacterForwards, kCharacterBackwards));
  }
  if ((flags & LXU_WORDS) != 0)
    return find(Machine(data, word_class, kWordForwards, kWordBackwards));
  if ((flags & LXU_SENTENCES) != 0) {
    return find(Machine(data, sentence_class, kSentenceForwards, kSentenceBackwards));
  }
  if ((flags & LXU_LINE_BREAKS) != 0) return find(LineBreaker(data, has_length));
  return at_end(text) ? nullptr : find(CodePointSteps());
}

}  // namespace
}  // namespace tessel::unicode

using namespace tessel::unicode;

lxuchar* lxuSchBoundary(const lxuctx* context, const lxuchar* text, ub4 length, ub4 count,
                        ub4 flags) {
  if (text == nullptr) return nullptr;
  const Units units = (flags & LXU_BACKWARDS) != 0 ? text_of(text, length) : Units(text, length);
  return found_at(
      find_boundary(CharacterData(context), units, length != LXU_TERMINATED, count, flags));
}
