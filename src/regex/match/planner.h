// Makes the Plan for one call, and holds what that points at.
#pragma once

#include <bitset>

#include "regex/match/plan.h"

namespace tessel::regex {

// How much it finds out beforehand. A thorough plan knows the verdict on every character that has a
// place of its own, and the literals that a sort takes for no other text.
enum class Care : bool { kQuick, kThorough };

class Planner {
 public:
  // The comparer is used only here.
  Planner(const lxregex& regex, Comparer& comparer, Care care, Groups groups = 0);

  // False when memory ran out.
  bool ready() const { return ready_; }
  // Without a place for recent verdicts.
  Plan plan() const {
    return {.steps = {steps_.data(), steps_.size()},
            .tables = {tables_.data(), tables_.size()},
            .starts = starts_,
            .only_start_offset = only_start_offset_,
            .has_short_elements = has_short_elements_,
            .seconds = seconds_,
            .prefix = prefix_,
            .required = required_,
            .required_count = required_count_,
            .opening_count = opening_count_,
            .opening = opening_,
            .encoding = encoding_,
            .groups = groups_};
  }
  // What the steps of folded literals point into.
  ByteSpan folded_literals() const { return {folded_literals_.data(), folded_literals_.size()}; }

 private:
  static constexpr size_t kMostSteps = LXREG_MAX_PROGRAM_BYTES / sizeof(Arc);
  using StepSet = std::bitset<kMostSteps>;

  // One that ends well.
  struct Path {
    size_t length = 0;
    std::array<uint16_t, LXREG_MAX_STATES + 1> steps;  // each by how many are left with it
    std::array<uint16_t, kMostSteps> left{};  // by the first step of a state; 0 off the path
  };

  bool decode();
  void decode_arc(const Arc& arc, size_t state, Step& step) const;
  void decode_interval(const Arc& arc, Step& step) const;
  bool can_be_left_out(const Arc& arc, size_t state) const;
  bool fold_literals();
  void recognise_literals();
  void study_beginning();
  void find_required();
  bool find_path(size_t first, StepSet& visited, Path& path) const;
  size_t least_left_by_other_ways(size_t first, size_t own, const Path& path,
                                  StepSet& visited) const;
  void tabulate();
  void find_opening();
  void tabulate_members(size_t index);
  TableIndex tabulate_openers(size_t first);
  bool add_openers(size_t first, StepSet& visited, Verdicts& openers) const;
  bool add_literal_openers(const Step& step, Verdicts& openers) const;
  bool leads_to_accept(size_t index) const;
  TableIndex add_table(Verdict verdict);
  uint8_t place_of(ByteSpan text) const;

  const lxregex& regex_;
  Comparer& comparer_;
  const Care care_;
  const Groups groups_;
  SmallVector<Step, 48> steps_;
  SmallVector<Verdicts, 16> tables_;
  FoldedText folded_literals_;
  TableIndex starts_ = kNoTable;
  TableIndex seconds_ = kNoTable;
  ByteSpan prefix_;
  std::array<ByteSpan, 4> required_{};
  uint8_t required_count_ = 0;
  uint8_t opening_count_ = 0;
  std::array<TableIndex, 8> opening_{};
  bool only_start_offset_ = false;
  const bool has_short_elements_;
  const text::AnyEncoding encoding_;
  bool ready_ = false;
};

}  // namespace tessel::regex
