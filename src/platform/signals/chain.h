// The list of the signal layer. It differs from the common one in two ways.
//
// The dispatcher walks it forward without a lock: a record is complete before it is linked, and
// keeps its forward link after it is taken out.
//
// The signal thread can mend it after a wild write has made a walk fault. For that, each walk notes
// in a Progress what it is doing and the last record that it could read.
#pragma once

#include <atomic>

namespace tessel::platform {

struct Link {
  std::atomic<Link*> next = nullptr;
  Link* previous = nullptr;
};

enum class Phase {
  kIdle,
  kWalkingHandlers,
  kWalkingTimers,
  kRelinkingTimers,
  kServing,  // on one record or a foreign handler, where a second try would fault again
};

// Volatile, since it is read after a fault has jumped out of the walk.
struct Progress {
  volatile Phase phase = Phase::kIdle;
  Link* volatile last_good = nullptr;
};

class Chain {
 public:
  bool empty() const { return first_ == nullptr; }
  Link* first() const { return first_; }
  Link* last() const { return last_; }

  // A null `place` is the end of the list.
  void insert_before(Link* place, Link& link) {
    link.next = place;
    link.previous = link_before(place);
    link_before(place) = &link;
    link_after(link.previous) = &link;
  }

  void remove(Link& link) {
    link_after(link.previous) = link.next.load();
    link_before(link.next) = link.previous;
  }

  void clear() {
    first_ = nullptr;
    last_ = nullptr;
  }

  // The first record that passes the test, or null.
  template <typename Record, typename Test>
  Record* find(Test test) const {
    Link* link = first_;
    while (link != nullptr && !test(static_cast<Record&>(*link))) link = link->next;
    return static_cast<Record*>(link);
  }

  // The same, leaving a trail.
  template <typename Record, typename Test>
  Record* find(Progress& progress, Phase phase, Test test) const {
    progress.last_good = nullptr;
    progress.phase = phase;
    Record* found = find<Record>([&](Record& record) {
      if (test(record)) return true;
      static_cast<void>(record.next.load());  // good only once its link has been read
      progress.last_good = &record;
      return false;
    });
    progress.phase = Phase::kIdle;
    return found;
  }

 private:
  std::atomic<Link*>& link_after(Link* link) { return link == nullptr ? first_ : link->next; }
  Link*& link_before(Link* link) { return link == nullptr ? last_ : link->previous; }

  std::atomic<Link*> first_ = nullptr;
  Link* last_ = nullptr;
};

}  // namespace tessel::platform
