// The two halves of a run (see runs.h) for the sets whose texts change their mode: by shift bytes,
// or by the sequences of ISO 2022. A mode lasts for a word or two, so the loops go on across the
// changes.
#pragma once

#include "convert/bulk/batch.h"

namespace tessel::convert {

// Whether a set with a state has these.
bool has_modal_batches(Side side);

// As decode_batch(). `state` is that at the start, and becomes that after the last character; the
// shift bytes and sequences behind it are not read.
Batch decode_modal_batch(Side from, ShiftState& state, ByteSpan in, uint8_t* buffer, size_t limit,
                         lxglo& glo);

// As encode_batch(). It leaves room to close the text.
Progress encode_modal_batch(Side to, ShiftState& state, Units units, MutableByteSpan out,
                            bool redesignates, lxglo& glo);

}  // namespace tessel::convert
