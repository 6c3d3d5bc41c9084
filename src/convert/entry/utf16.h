// Conversion to and from UTF-16 in the machine's order, for the entry points that meet the set
// UTF16.
#pragma once

#include "convert/loop/transcoder.h"

namespace tessel::convert {

// lxgt2u or lxgu2t, whichever side is the set UTF16, reporting as a whole-buffer conversion does:
// in bytes, with status 8 for a set that they refuse and 500 for an odd address. It trims the
// request.
size_t convert_with_utf16(Request& request, ub2 flags, lxglo& glo);

// How units are read for the destination `to`: one by one, unless it needs pairs whole.
inline Pairs pairs_of_units(Side to, bool more_may_follow) {
  if (!to.needs_whole_pairs()) return Pairs::kSplit;
  return more_may_follow ? Pairs::kAwait : Pairs::kJoin;
}

}  // namespace tessel::convert
