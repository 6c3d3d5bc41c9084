// The secondary weights of a text from its end, for the sorts that compare accents backwards.
#pragma once

#include "collation/uca/walker.h"

namespace tessel::collation::uca {

// Empties the ring and gathers weights: from whole steps until there are `least`, but keeps none
// after the first `most`.
void fill_ring(Walker& walker, lxucaring& ring, size_t least, size_t most = SIZE_MAX);

// Walks back until the ring's tail is a weight that is not 0, and returns it; 0 at the start of the
// text. A text with more weights than the ring holds is read again for each thousand.
uint16_t find_weight_backwards(Walker& walker, lxucaring& ring);

inline void drop_newest(lxucaring& ring) {
  ring.tail = ring.tail == 0 ? uint16_t{LXUCA_RING_WEIGHTS} : ring.tail - 1;
}

}  // namespace tessel::collation::uca
