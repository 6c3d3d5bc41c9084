// One level at a time, on the states of callers that compare texts themselves.
#include "collation/uca/levels.h"

namespace tessel::collation::uca {
namespace {

// The ring runs over the slots 0 to LXUCA_RING_WEIGHTS, one more than it holds weights: head marks
// the slot before the oldest weight, so head == tail means empty.
constexpr uint16_t next_slot(uint16_t slot) { return slot == LXUCA_RING_WEIGHTS ? 0 : slot + 1; }

// Here any level that has no name is the third.
constexpr Level named_level(ub4 level) {
  return level > LX_COLL_QUATERNARY ? kTertiary : level_of(level);
}

}  // namespace

void fill_ring(Walker& walker, lxucaring& ring, size_t least, size_t most) {
  ring.gathered = ring.head = ring.tail = 0;
  lxucastate& state = walker.state();
  while (ring.gathered < least && walker.fetch()) {
    for (; state.element_count != 0 && ring.gathered < most; drop_element(state), ++ring.gathered) {
      ring.tail = next_slot(ring.tail);
      // In a full ring the oldest weight gives way, while gathered goes on counting it;
      // find_weight_backwards needs that total.
      if (ring.tail == ring.head) ring.head = next_slot(ring.head);
      ring.weights[ring.tail] = weight_of(state, kSecondary);
    }
  }
}

uint16_t find_weight_backwards(Walker& walker, lxucaring& ring) {
  while (true) {
    for (; ring.tail != ring.head; drop_newest(ring)) {
      if (ring.weights[ring.tail] != 0) return ring.weights[ring.tail];
    }
    if (ring.gathered <= LXUCA_RING_WEIGHTS) return 0;
    // With a ring of 1000 and 2500 weights, the first pass leaves weights 1501 to 2500; reading
    // 1500 again leaves 501 to 1500, and reading 500 leaves the rest.
    const size_t earlier = ring.gathered - LXUCA_RING_WEIGHTS;
    walker.restart();
    fill_ring(walker, ring, earlier, earlier);
  }
}

}  // namespace tessel::collation::uca

using namespace tessel::collation::uca;

sb4 lxucaCmpKey(lxucastate* state1, lxucastate* state2, ub4 level, boolean first_only) {
  while (state1->element_count != 0 && state2->element_count != 0) {
    const uint16_t a = weight_of(*state1, named_level(level));
    const uint16_t b = weight_of(*state2, named_level(level));
    if (a != 0 && b != 0 && a != b) return a > b ? 2 : -1;
    if (first_only != 0) break;
    // Elements without a weight are passed on their own side only: 0, 5 against 5 drops the 0,
    // then pairs the fives and ends with 0.
    if (a == 0 || a == b) drop_element(*state1);
    if (b == 0 || a == b) drop_element(*state2);
  }
  return 0;
}

boolean lxucaIsIgnorable(const lxucastate* state, ub4 levels) {
  return state->element_count == 0 || is_ignorable(*state, levels);
}

void lxucaSkipIgnorables(lxucastate* state, ub4 /*level*/, ub4 levels) {
  while (state->element_count != 0 && is_ignorable(*state, levels)) drop_element(*state);
}

boolean lxucaCheckOneLevel(lxucastate* state, ub4 level) {
  for (ResumedWalker walker(*state); walker.fetch(); drop_element(*state)) {
    // The element that has the weight stays queued for the caller; those before it are gone.
    if (weight_of(*state, named_level(level)) != 0) return true;
  }
  return false;
}

void lxucaFillWeightBuffer(lxucastate* state, lxucaring* ring, ub4 minimum) {
  ResumedWalker walker(*state);
  fill_ring(walker, *ring, minimum);
}

boolean lxucaCheckWeightBackwardly(lxucastate* state, lxucaring* ring, ub4 minimum) {
  ResumedWalker walker(*state);
  // A ring that has overflowed is not refilled here, because find_weight_backwards works out from
  // gathered where to read again.
  if (ring->head == ring->tail && ring->gathered <= LXUCA_RING_WEIGHTS) {
    walker.restart();
    fill_ring(walker, *ring, minimum);
  }
  return find_weight_backwards(walker, *ring) != 0;
}
