// A program made ready for one call: its arcs decoded into steps, its literals folded, and tables
// that tell from one byte of the subject whether a list matches and whether a state is worth trying.
// A compiled expression has no room for these, and they depend on the handle and the collation.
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
  bool is_greedy_run;  // a list or period that leads back to itself, in preference to all else
  uint16_t target;     // the first step of the target state
  uint16_t number;     // of the group or the counter
  uint32_t lower;      // the bounds of a check
  uint32_t upper;
  TableIndex members;  // of a list or period
  TableIndex exits;    // of a run: kMiss for the bytes where leaving it early is no use
  ByteSpan text;       // a literal, or the entries of a list

  bool takes_one_unit() const { return action == Action::kAny || action == Action::kList; }
};

class Plan {
 public:
  Plan(const lxregex& regex, Comparer& comparer);

  // False when memory ran out.
  bool ready() const { return ready_; }

  const Step* steps() const { return steps_.data(); }
  Verdicts& table(TableIndex index) { return tables_[index]; }

  // kMiss for the bytes at which no match starts, except at the start offset; null if not known.
  const Verdicts* starts() const { return starts_ == kNoTable ? nullptr : &tables_[starts_]; }
  // The bytes that every match begins with, if any.
  ByteSpan prefix() const;

 private:
  static constexpr TableIndex kNoTable = 0;  // says kDepends of every byte
  using StepSet = std::bitset<LXREG_MAX_PROGRAM_BYTES / sizeof(Arc)>;

  bool decode();
  Step step_for(const Arc& arc, size_t state) const;
  bool fold_literals();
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
  FoldedText folded_literals_;
  TableIndex starts_ = kNoTable;
  bool ready_ = false;
};

}  // namespace tessel::regex
