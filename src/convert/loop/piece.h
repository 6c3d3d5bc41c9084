// One piece of a text: the transcoding loop, with what straddles the ends of the buffers kept in
// the caller's area. A call first writes the pending output of the last one, then completes the
// character that the last piece cut, then converts.
#pragma once

#include "convert/loop/transcoder.h"

namespace tessel::convert {

struct PieceRules {
  Rules loop;  // but for `keeps_room_to_close`, which follows from the rest
  ub4 mode = 0;
  bool closes_every_piece = false;
  bool splits = true;             // else a character that does not fit stays in the source
  bool last_keeps_cut = false;    // LXG_PIECE_LAST keeps a cut character, as LXG_PIECE_MORE does
  bool writes_lone_half = false;  // a high surrogate that ends the text is written, not dropped
  // Whether units of the set UTF16 at odd addresses fail the call.
  bool aligned_destination = false;
  bool aligned_source = false;
};

struct Piece {
  Amounts amounts;
  bool failed = false;

  // Moves the caller's source past what was consumed, and gives the result of an entry point.
  template <typename Result = size_t>
  Result advance(const ub1** source, ub4* length) const {
    *source += amounts.read;
    if (length != nullptr) *length -= amounts.read;
    return failed ? static_cast<Result>(-1) : static_cast<Result>(amounts.written);
  }
};

// Sets the status and the replacement flag, which the caller has cleared.
Piece convert_piece(const Request& request, const PieceRules& rules, lxglo& glo,
                    Limits limits = {});

// The rules for a pair of sets without escapes. `counted`: the caller limits characters.
PieceRules piece_rules(Side to, Side from, ub4 mode, bool counted);

}  // namespace tessel::convert
