// The collation elements of a text under a UCA sort (Unicode Technical Standard 10). Comparison,
// sort keys and matching all read this stream.
//
//   TextWalker walker(sort, parameters, source, glo);
//   while (const uint16_t weight = walker.next_weight(kPrimary)) ...
//
// The algorithm works on decomposed text, and step() does just that: it decomposes a run (a starter
// and its marks) into the look-ahead, and weighs one character or contraction of it. But the sort's
// hints tell which characters weigh the same as they stand, and fetch() takes those straight from
// the text. Ordinary text so never touches the look-ahead, nor the Unicode database.
#pragma once

#include <optional>

#include "collation/canonical.h"
#include "collation/source.h"
#include "collation/uca/elements.h"

namespace tessel::collation::uca {

inline bool opens(UcaView sort, Decoded character) {
  return character.width == 0 || (sort.hints_of(character.value) & locale::kHintOpens) != 0;
}

// The primary weights that the parameters set aside.
class Variables {
 public:
  Variables(UcaView sort, ub4 parameters) : lowest_(sort.lowest_variable()) {
    const bool ignored = (parameters & LX_COLL_VARIABLE_MASK) != LX_COLL_VARIABLE_NON_IGNORABLE;
    count_ = ignored && sort.variable_top() > lowest_ ? sort.variable_top() - lowest_ : 0;
  }
  bool contains(uint16_t primary) const { return primary - lowest_ < count_; }

 private:
  unsigned lowest_;
  unsigned count_;
};

class Walker {
 public:
  // Goes on from what `state` holds of the look-ahead and the step; `source` is its input, whose
  // first byte lies in a double-byte run if `starts_shifted`.
  Walker(lxucastate& state, const Source& source, bool starts_shifted);
  Walker(const Walker&) = delete;

  lxucastate& state() const { return state_; }
  const Source& source() const { return source_; }
  bool exhausted() const { return state_.available == 0 && source_.at_end(); }

  // Makes fetch() take a character only together with its marks, so that the source's offset is
  // always the end of a run.
  void keep_runs_whole() { trusted_ = 0; }

  // Back to the start of the text.
  void restart();

  // From the end of a run to that of a later one, past characters without a weight.
  void skip_to(size_t offset, bool shifted) {
    source_.seek(offset, shifted);
    state_.current = state_.lookahead;
  }

  // Adds whole runs to the look-ahead until they have `least_units`. Returns the units added.
  size_t refill(size_t least_units);

  // Replaces the step's elements, perhaps by none. Returns the decomposed units that it has
  // weighed.
  std::span<const uint16_t> step();

  // Steps until there is an element. False at the end of the text.
  bool fetch() {
    while (state_.element_count == 0) {
      if (state_.available == 0) {
        const Decoded character = source_.peek();
        if (character.width == 0) return false;
        if (is_direct(character)) {
          take(character);
          continue;
        }
      }
      step();
    }
    return true;
  }

  // Passes the next weight of a level that is not 0, and returns it; 0 at the end of the text.
  [[gnu::always_inline]] uint16_t next_weight(Level level) {
    while (fetch()) {
      const uint16_t weight = weight_of(state_, level);
      drop_element(state_);
      if (weight != 0) return weight;
    }
    return 0;
  }

  // Whether the character before the look-ahead's position composes with what follows it.
  bool is_composible();

 private:
  using Units = std::span<uint16_t>;

  // What a step has found: it has put the elements in the state's room.
  struct Found {
    size_t elements;
    size_t units;
  };

  Units lookahead() const { return {state_.current, state_.available}; }
  bool is_incremental() const { return (state_.mode & LXUCA_INCREMENTAL) != 0; }

  // Whether the next character can be weighed by its table value.
  bool is_direct(Decoded character) const {
    const uint8_t hints = sort_.hints_of(character.value);
    if ((hints & trusted_) != 0) return true;
    if ((hints & locale::kHintTabled) == 0) return false;
    Source after = source_;
    after.advance(character);
    return opens(sort_, after.peek());
  }

  void take(Decoded character) {
    const ub4 value = sort_.value_of(character.value);
    size_t count = 1;
    if (locale::is_uca_element(value)) {
      state_.element_room[0] = value;
    } else {
      count = elements_of(sort_, value, character.value, state_.element_room);
    }
    source_.advance(character);
    state_.current = state_.lookahead;
    publish(count, character.value);
  }

  void publish(size_t count, uint32_t character);
  bool continues_run(Decoded character);
  bool composes_from(const uint16_t* starter);
  Found weigh_contraction(ub4 value);
  const locale::UcaContraction* extend(std::span<const locale::UcaContraction> entries,
                                       const locale::UcaContraction* match);
  Found weigh_in_context(ub4 value);

  lxucastate& state_;
  UcaView sort_;
  Source source_;
  Canonical canonical_;
  Variables variables_;
  bool starts_shifted_;
  uint8_t trusted_ = locale::kHintAlone;
};

constexpr bool is_hiragana(uint32_t character) {
  return character - 0x3041 <= 0x3096 - 0x3041 || character - 0x309D <= 0x309F - 0x309D;
}

// Makes the elements in the room the step's, after setting the variable ones aside.
inline void Walker::publish(size_t count, uint32_t character) {
  constexpr uint16_t kPlain = 0xFFFF;
  constexpr uint16_t kHiragana = 0xFFF0;
  state_.elements = state_.element_room;
  state_.element_count = count;
  state_.quaternaries = state_.quaternary_room;
  const ub4 options = state_.parameters & (LX_COLL_VARIABLE_MASK | LX_COLL_STRENGTH_MASK);
  state_.quaternary_count = options == (LX_COLL_VARIABLE_SHIFTED | LX_COLL_QUATERNARY) ? count : 0;

  const bool marks_hiragana = (state_.parameters & LX_COLL_HIRAGANA_QUATERNARY) != 0;
  uint16_t quaternary = marks_hiragana && is_hiragana(character) ? kHiragana : kPlain;
  bool after_lead = false;  // the second half of a long primary is never variable
  for (size_t at = 0; at < count; ++at, quaternary = kPlain) {
    ub4& element = state_.element_room[at];
    const uint16_t primary = primary_of(element);
    if (primary != 0) state_.after_variable = variables_.contains(primary) && !after_lead;
    after_lead = primary - unsigned{locale::kFirstImplicitPrimary} < 0x40;
    if (element == 0 || state_.after_variable != 0) {
      element = 0;
      quaternary = primary;
    }
    state_.quaternary_room[at] = quaternary;
  }
}

// A state whose buffers are not cleared.
struct FreshState {
  FreshState(const lxsortobj* sort, ub4 parameters, lxglo& glo) {
    fresh.parameters = parameters;
    fresh.mode = LXUCA_INCREMENTAL;
    fresh.current = nullptr;
    fresh.available = 0;
    fresh.after_variable = 0;
    fresh.element_count = 0;
    fresh.quaternary_count = 0;
    fresh.sort = sort;
    fresh.glo = &glo;
  }

  lxucastate fresh;
};

// A walker with a state of its own.
class TextWalker : private FreshState, public Walker {
 public:
  TextWalker(const lxsortobj* sort, ub4 parameters, const Source& source, lxglo& glo)
      : FreshState(sort, parameters, glo), Walker(fresh, source, source.shifted()) {}
};

// The input of a caller's state.
struct CallersInput {
  explicit CallersInput(const lxucastate& state);
  Source source_of(const lxucastate& state) const;

  std::optional<text::Charset> charset;
};

// A walker on a caller's state, which learns at the end how far the input has been read.
class ResumedWalker : private CallersInput, public Walker {
 public:
  explicit ResumedWalker(lxucastate& state)
      : CallersInput(state), Walker(state, source_of(state), false) {}
  ~ResumedWalker();
};

}  // namespace tessel::collation::uca
