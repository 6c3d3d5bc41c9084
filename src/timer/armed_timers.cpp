#include "timer/armed_timers.h"

#include <utility>

#include "timer/pool.h"

namespace tessel::timer {
namespace {

bool is_before(const ltmtimer& a, const ltmtimer& b) {
  return a.expiry != b.expiry ? a.expiry < b.expiry : a.place < b.place;
}

// Puts the later one below the earlier, which it returns. Neither has siblings.
ltmtimer* join(ltmtimer* earlier, ltmtimer* later) {
  if (is_before(*later, *earlier)) std::swap(earlier, later);
  ltmtimer*& child = earlier->links.child;
  later->links.previous = earlier;
  later->links.next = child;
  if (child != nullptr) child->links.previous = later;
  child = later;
  return earlier;
}

// Makes one heap of siblings: of pairs first, and then of those from the last to the first, which
// keeps it shallow.
ltmtimer* join_siblings(ltmtimer* rest) {
  ltmtimer* pairs = nullptr;
  while (rest != nullptr) {
    ltmtimer* joined = rest;
    rest = std::exchange(joined->links.next, nullptr);
    if (rest != nullptr) {
      ltmtimer* partner = rest;
      rest = std::exchange(partner->links.next, nullptr);
      joined = join(joined, partner);
    }
    joined->links.next = pairs;
    pairs = joined;
  }
  ltmtimer* all = nullptr;
  while (pairs != nullptr) {
    ltmtimer* joined = pairs;
    pairs = std::exchange(joined->links.next, nullptr);
    all = all == nullptr ? joined : join(all, joined);
  }
  return all;
}

}  // namespace

void ArmedTimers::add(ltmtimer& timer) {
  root_ = root_ == nullptr ? &timer : join(root_, &timer);
  root_->links.previous = nullptr;
}

void ArmedTimers::remove(ltmtimer& timer) {
  const auto [child, previous, next] = std::exchange(timer.links, {});
  if (next != nullptr) next->links.previous = previous;
  if (previous == nullptr) {
    root_ = nullptr;
  } else if (previous->links.child == &timer) {
    previous->links.child = next;
  } else {
    previous->links.next = next;
  }
  if (ltmtimer* orphans = join_siblings(child)) add(*orphans);
}

}  // namespace tessel::timer
