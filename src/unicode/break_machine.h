// Runs the rules by which text is divided, in either direction.
//
//   const BreakMachine<WordRules> words(data);
//   const Breaks first = words.read(Utf16Text(text), 1);     the end of the first word
//
// Going backwards, the text is read forwards too, from the last code point after which there is
// only one state that the machine can be in. So both directions find the same boundaries, and so
// does a walk that begins at any of them.
#pragma once

#include <type_traits>

#include "unicode/character_data.h"
#include "unicode/line_rules.h"
#include "unicode/utf16_text.h"

namespace tessel::unicode {

template <typename Rules>
struct BreakTable {
  uint8_t next[Rules::kStates][Rules::kClassCount];
  bool
      settles[Rules::kClassCount];  // the state after the class does not depend on what came before
};

template <typename Rules>
constexpr BreakTable<Rules> make_break_table() {
  BreakTable<Rules> table{};
  for (size_t read = 0; read < Rules::kClassCount; ++read) {
    const auto read_class = static_cast<typename Rules::ClassType>(read);
    const uint8_t settled = Rules::next(Rules::kStart, read_class);
    table.settles[read] = !Rules::looks_ahead(settled);
    for (size_t state = 0; state < Rules::kStates; ++state) {
      const uint8_t next = Rules::next(static_cast<uint8_t>(state), read_class);
      table.next[state][read] = next;
      if (next != settled && next != kBoundary) table.settles[read] = false;
    }
  }
  return table;
}

// A text of UTF-16 units that a zero unit may end.
class Utf16Text {
 public:
  explicit Utf16Text(Units units) : units_(units) {}

  bool ends_at(size_t place) const { return at_end(units_.subspan(place)); }
  CodePoint at(size_t place) const { return first_code_point(units_.subspan(place)); }

 private:
  Units units_;
};

struct Breaks {
  size_t count = 0;
  size_t last = 0;  // where the last one is
  size_t end = 0;   // where reading ended
};

template <typename Rules>
class BreakMachine {
 public:
  explicit BreakMachine(const CharacterData& data) : data_(data) {}

  // The boundaries in `text`, whose ends are none, up to the one numbered `most`. Before the text
  // the machine is in `state`, in which a boundary is possible.
  template <typename Text>
  Breaks read(const Text& text, size_t most, uint8_t state = Rules::kStart) const {
    Breaks breaks;
    size_t possible = 0;  // the last place where a boundary is possible
    for (size_t place = 0;;) {
      uint8_t next = kBoundary;
      if (!text.ends_at(place)) {
        const CodePoint read = text.at(place);
        next = kTable.next[state][class_of(read.value)];
        if (next != kBoundary) {
          place += read.units;
          state = next;
          if (!Rules::looks_ahead(state)) possible = place;
          continue;
        }
      } else if (!Rules::looks_ahead(state)) {
        breaks.end = place;
        return breaks;
      }
      breaks = {breaks.count + 1, possible, place};
      if (breaks.count == most) return breaks;
      place = possible;
      state = Rules::kStart;
    }
  }

  // The place of the boundary that is number `count` from the end, the start of the text being the
  // last one; or SIZE_MAX.
  size_t find_backwards(Units text, size_t count) const {
    while (!text.empty()) {
      const auto [start, state] = last_settled_place(text);
      const Utf16Text rest(text.subspan(start));
      const Breaks breaks = read(rest, SIZE_MAX, state);
      if (count <= breaks.count) {
        const size_t number = breaks.count - count + 1;
        return start + (count == 1 ? breaks : read(rest, number, state)).last;
      }
      count -= breaks.count;
      text = text.first(start);
      if (text.empty() && count == 1) return 0;
    }
    return SIZE_MAX;
  }

 private:
  static constexpr BreakTable<Rules> kTable = make_break_table<Rules>();

  struct SettledPlace {
    size_t place;
    uint8_t state;
  };

  // The last place before the last code point where the state is certain: at worst the start.
  SettledPlace last_settled_place(Units text) const {
    take_last(text);
    while (!text.empty()) {
      const size_t place = text.size();
      const size_t read = class_of(take_last(text));
      if (kTable.settles[read]) return {place, kTable.next[Rules::kStart][read]};
    }
    return {0, Rules::kStart};
  }

  size_t class_of(uint32_t value) const {
    using Class = typename Rules::ClassType;
    if constexpr (std::is_same_v<Class, locale::LineBreakClass>) {
      return static_cast<size_t>(data_.line_break_class(value));
    } else {
      const locale::TextBreakClasses classes = data_.text_break_classes(value);
      if constexpr (std::is_same_v<Class, locale::CharacterClass>) {
        return static_cast<size_t>(classes.character);
      } else if constexpr (std::is_same_v<Class, locale::WordClass>) {
        return static_cast<size_t>(classes.word);
      } else {
        return static_cast<size_t>(classes.sentence);
      }
    }
  }

  const CharacterData& data_;
};

}  // namespace tessel::unicode
