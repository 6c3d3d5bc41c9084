// The state of the path that the matcher follows, and the choices that it has left untried.
//
// Captures and counters are cells. Every change of a cell is logged, and a choice remembers only
// the length of the log: going back to it undoes what came later, so nothing is ever copied. The
// first 256 choices and changes need no allocation.
#pragma once

#include <tesselcore/regex.h>

#include <algorithm>

#include "base/owned_memory.h"
#include "regex/match/stack.h"

namespace tessel::regex {

// Where a path stands.
struct Point {
  size_t position;
  uint16_t step;
  bool shifted = false;
  bool at_line_end = false;       // a multi-line $ has matched before a line feed
  bool before_line_skip = false;  // a multi-line ^ is yet to step over the line feed here
};

enum class GroupCell : uint8_t { kStart, kEnd, kPendingStart, kOpenedAt, kCount };
enum class CounterCell : uint8_t { kValue, kPassedAt, kEnteredAt, kCount };

class Path {
 public:
  using Cell = uint32_t;

  static constexpr size_t kUnset = SIZE_MAX;

  // The cells of the path as a whole.
  static constexpr Cell kMovedStart = 1;  // the match's start, once ^ has stepped over a line feed
  static constexpr Cell kRequiredPasses = 2;
  static constexpr Cell kDetours = 3;

  explicit Path(const lxregex& regex)
      : captures_(std::min<size_t>(regex.group_count, LXREG_MAX_CAPTURES)),
        first_counter_(cell(captures_ + 1, GroupCell::kStart)),
        changes_(regex.memory),
        choices_(regex.memory) {
    failed_ = !cells_.resize(cell(regex.counter_count, CounterCell::kValue));
    if (failed_) return;
    cells_[kVisit] = kUnset;
    cells_[kMovedStart] = kUnset;
    cells_[kRequiredPasses] = 0;
    cells_[kDetours] = 0;
    std::fill(cells_.begin() + kFirstGroup, cells_.end(), kUnset);
  }

  // Memory ran out, and whatever has been found since is void.
  bool failed() const { return failed_; }
  size_t captures() const { return captures_; }

  static Cell cell(size_t group, GroupCell field) {
    return kFirstGroup + (group - 1) * size_t(GroupCell::kCount) + size_t(field);
  }
  Cell cell(size_t counter, CounterCell field) const {
    return first_counter_ + counter * size_t(CounterCell::kCount) + size_t(field);
  }

  size_t operator[](Cell cell) const { return cells_[cell]; }
  void set(Cell cell, size_t value) {
    log({cells_[cell], cell});
    cells_[cell] = value;
  }

  // Notes that an anchor or an empty text has led to `point`. False if the path was there before,
  // with nothing consumed and no cell changed since: it has gone round in a circle.
  bool visit(Point point) {
    const auto is_visit_here = [&](const Change& change) {
      return change.cell == kVisit && change.value == point.position;
    };
    const Change* last = changes_.find_last(
        [&](const Change& change) { return !is_visit_here(change) || change.step == point.step; });
    if (last != nullptr && is_visit_here(*last)) return false;
    log({point.position, kVisit, point.step});
    return true;
  }

  void leave_choice(Point point) {
    if (!choices_.push_back({point, changes_.size()})) failed_ = true;
  }

  // Goes back to the latest choice; if there is none, to the beginning, and returns false.
  bool resume(Point& point) {
    if (choices_.empty() || failed_) {
      restart();
      return false;
    }
    point = choices_.back().point;
    undo_to(choices_.back().changes);
    choices_.pop_back();
    return true;
  }

  void restart() {
    choices_.clear();
    undo_to(0);
  }

 private:
  static constexpr Cell kVisit = 0;  // is never read, so undoing a visit is harmless
  static constexpr Cell kFirstGroup = 4;

  struct Change {
    size_t value;  // that the cell had; of a visit, the position
    Cell cell;
    uint32_t step = 0;  // of a visit
  };

  struct Choice {
    Point point;
    size_t changes;
  };

  void log(Change change) {
    if (!changes_.push_back(change)) failed_ = true;
  }

  void undo_to(size_t count) {
    for (; changes_.size() > count; changes_.pop_back()) {
      cells_[changes_.back().cell] = changes_.back().value;
    }
  }

  const size_t captures_;
  const Cell first_counter_;
  SmallVector<size_t, 96> cells_;
  Stack<Change> changes_;
  Stack<Choice> choices_;
  bool failed_;
};

}  // namespace tessel::regex
