// A program made ready for one call: its arcs decoded into steps, its literals folded, and tables
// that tell from one byte of the subject whether a list matches and whether a state is worth
// trying. A compiled expression has no room for these, and they depend on the handle and the
// collation.
#pragma once

#include <bitset>

#include "regex/match/comparer.h"

namespace tessel::regex {

enum class Action : uint8_t {
  kAccept,
  kOpenGroup,
  kCloseGroup,
  kBadProgram,
  // Those from here on cannot follow a multi-line $.
  kBytes,    // a literal that only its own bytes match
  kLiteral,  // any other
  kAny,
  kList,
  kStartAnchor,
  kEndAnchor,
  kBackReference,
  kReset,
  kCheck,
  kNever
};

using TableIndex = uint16_t;

// An arc. Its alternative, if it has one, is the next step.
struct Step {
  Action action;
  uint8_t flags;
  bool has_alternative;
  bool is_run;  // a greedy loop over one list or period: that step itself, or the check before it
  bool enters_run;     // a reset of an interval that is one run, of at least one unit
  bool is_optional;    // a back-reference that is as good as left out when its capture is empty
  uint16_t target;     // the first step of the target state
  uint16_t number;     // of the group or the counter
  TableIndex members;  // of a list or period
  TableIndex exits;    // of a run: kMiss for the bytes where leaving it early is no use
  uint32_t lower;      // the bounds of an interval
  size_t upper;
  ByteSpan text;  // a literal, or the entries of a list

  bool takes_one_unit() const { return action == Action::kAny || action == Action::kList; }
};

class Plan {
 public:
  Plan(const lxregex& regex, Comparer& comparer);

  // False when memory ran out.
  bool ready() const { return ready_; }

  const Step* steps() const { return steps_.data(); }
  const Verdicts& table(TableIndex index) const { return tables_[index]; }

  // Where to keep whether a list has a character. Those of several bytes share a few places.
  Verdict& verdict_on(const Step& list, ByteSpan character) {
    const bool has_own_place =
        comparer_.with_places([&](auto places) { return places.has_own(character); });
    if (list.members != kNoTable && has_own_place)
      return tables_[list.members][place_of(character)];
    if (!remembers_) std::fill_n(recent_, kRecentCount, Recent{});
    remembers_ = true;
    const uint32_t code = code_of(character);
    const auto list_number = static_cast<uint16_t>(&list - steps() + 1);
    Recent& recent = recent_[(code + (code >> 8) * 64 + list_number * 101) % kRecentCount];
    if (recent.code != code || recent.list != list_number) {
      recent = {code, list_number, Verdict::kNotYetKnown};
    }
    return recent.verdict;
  }

  // kMiss for the bytes at which no match starts, except at the start offset; null if not known.
  const Verdicts* starts() const { return starts_ == kNoTable ? nullptr : &tables_[starts_]; }
  // The bytes that every match begins with, if any.
  ByteSpan prefix() const { return prefix_; }
  // A search that fails at its start offset need try no other.
  bool only_start_offset() const { return only_start_offset_; }

 private:
  uint8_t place_of(ByteSpan text) const {
    return comparer_.with_places([&](auto places) { return places.of(text); });
  }

  static constexpr TableIndex kNoTable = 0;  // says kDepends of everything
  using StepSet = std::bitset<LXREG_MAX_PROGRAM_BYTES / sizeof(Arc)>;

  struct Recent {
    uint32_t code;
    uint16_t list;  // its step, from 1
    Verdict verdict;
  };
  static constexpr size_t kRecentCount = 256;

  bool decode();
  void decode_arc(const Arc& arc, size_t state, Step& step) const;
  void decode_interval(const Arc& arc, Step& step) const;
  bool can_be_left_out(const Arc& arc, size_t state) const;
  bool fold_literals();
  void study_beginning();
  void tabulate_members(size_t index);
  TableIndex tabulate_openers(size_t first);
  bool add_openers(size_t first, StepSet& visited, Verdicts& openers) const;
  bool add_literal_openers(const Step& step, Verdicts& openers) const;
  bool leads_to_accept(size_t index) const;
  TableIndex add_table(Verdict verdict);

  const lxregex& regex_;
  Comparer& comparer_;
  SmallVector<Step, 48> steps_;
  SmallVector<Verdicts, 16> tables_;
  Recent recent_[kRecentCount];  // cleared when first needed
  bool remembers_ = false;
  FoldedText folded_literals_;
  TableIndex starts_ = kNoTable;
  ByteSpan prefix_;
  bool only_start_offset_ = false;
  bool ready_ = false;
};

}  // namespace tessel::regex
