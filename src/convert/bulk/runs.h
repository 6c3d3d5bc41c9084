// Conversion in bulk, of the characters that no rule cares about.
//
// A character is *ordinary* when it is whole and valid, lies in the Basic Multilingual Plane, is
// neither a surrogate nor U+FFFD, and the destination has it, or a sign that may stand for it, and
// has room for it. Every entry point converts it alike, and counts it as one. A run may stop before
// any character; it must stop before the first that is not ordinary.
#pragma once

#include "base/bytes.h"
#include "convert/form.h"

namespace tessel::convert {

struct Run {
  size_t read = 0;
  size_t written = 0;
  size_t characters = 0;
};

// Where a run may write, and how far it may go.
struct RunBounds {
  uint8_t* out;  // null measures
  size_t room;
  size_t characters;
  bool after_exception;  // the text is known to have characters that are not ordinary
  bool exact;            // no sign may stand for another: see text::substitute_for()
};

// What only the sets with a state want.
struct Modes {
  ShiftState& source;
  ShiftState& destination;
  bool redesignates;  // as in EncoderRules
  lxglo& glo;
};

// Whether there are any between two sets of which one has a state.
bool has_modal_runs(Side from, Side to);

// Both read no more of `in` than the characters allowed can take, and write only what they report.
// The copy is for sets without a state.
Run convert_run(Side from, ByteSpan in, Side to, const RunBounds& bounds, const Modes& modes);
Run copy_run(Side set, ByteSpan in, const RunBounds& bounds);

}  // namespace tessel::convert
