// The armed timers of a pool: a pairing heap, so that starting a timer takes the same time however
// many there are, and taking one out grows with the logarithm of their number on average. It lives
// in the timers themselves.
#pragma once

#include <cstdint>

struct ltmtimer;

namespace tessel::timer {

// A timer's children expire no earlier than it does.
struct HeapLinks {
  ltmtimer* child = nullptr;
  ltmtimer* previous = nullptr;  // of its siblings; of the first of them: the parent
  ltmtimer* next = nullptr;
};

class ArmedTimers {
 public:
  bool empty() const { return root_ == nullptr; }
  // The earliest, or null.
  ltmtimer* first() const { return root_; }

  void add(ltmtimer& timer);
  void remove(ltmtimer& timer);

 private:
  ltmtimer* root_ = nullptr;
};

}  // namespace tessel::timer
