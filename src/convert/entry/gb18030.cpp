// The entry points for a pair of sets of which one is GB18030.
#include <tesselcore/convert_special.h>

#include "convert/entry/counts.h"
#include "convert/entry/utf16.h"
#include "convert/loop/piece.h"

using namespace tessel;
using namespace tessel::convert;

// Converts a whole text. Both byte counts are read at once and must not be null, while the
// character counts may be. Where the results go depends on report: to the area, or back into the
// counts.
size_t lxgbcnv(void* destination, const lxcsobj* destination_set, size_t* destination_bytes,
               size_t* destination_characters, const void* source, const lxcsobj* source_set,
               size_t* source_bytes, size_t* source_characters, ub1 report, lxglo* glo) {
  clear_status(*glo);
  lxloc& results = locale::results(*glo);
  Request request = request_of(destination, destination_set, *destination_bytes, source, source_set,
                               *source_bytes);
  results.lxlocbrd = 0;
  if (request.involves(Form::kCommonCode)) return locale::fail(*glo, LX_STATUS_BAD_CHARSET);
  const bool in_status = report == LXG_REPORT_IN_STATUS;
  // This path hands over before the counts are built, so the character limits do not apply to it.
  if (in_status && (request.to.is_native() || request.from.is_native())) {
    return convert_with_utf16(request, 0, *glo);
  }

  const Counts<size_t> counts{destination_bytes, destination_characters, source_bytes,
                              source_characters};
  const bool copies = in_status && request.to == request.from && !request.from.has_escapes();
  Transcoder transcoder(request, {.pairs = Pairs::kJoin, .verbatim = copies}, *glo,
                        counts.limits());
  const Stop stop = transcoder.run_to_end();
  transcoder.close();
  // A plain copy with less room than source counts as full whatever stopped it: 10 bytes into 8
  // report kFull.
  transcoder.report(copies && request.out.size() < request.in.size() ? Stop::kFull : stop);

  results.lxlocbrd = transcoder.read();
  if (request.from.has_state()) results.lxlocnst.lxgstsss = transcoder.source_state.active;
  if (in_status) results.lxloccwr = transcoder.characters();
  if (report == LXG_REPORT_IN_ARGUMENTS) counts.store_leaving_characters(transcoder.amounts());
  return transcoder.written();
}

// Returns -1 for sets that cannot be limited in characters, with the counts and source unchanged.
sb4 lxgbcvp(void* destination, const lxcsobj* destination_set, ub4* destination_bytes,
            ub4* destination_characters, const ub1** source, const lxcsobj* source_set,
            ub4* source_bytes, ub4* source_characters, ub2 mode, ub1 report, lxglo* glo) {
  clear_status(*glo);
  if (!admits_limits(destination_set) || !admits_limits(source_set)) {
    locale::set_status(*glo, LX_STATUS_BAD_CHARSET);
    return -1;
  }
  const Request request = request_of(destination, destination_set, *destination_bytes, *source,
                                     source_set, *source_bytes);
  const Counts<ub4> counts{destination_bytes, destination_characters, source_bytes,
                           source_characters};
  const bool counted = report == LXG_REPORT_IN_ARGUMENTS;
  const Piece piece = convert_piece(request, piece_rules(request.to, request.from, mode, counted),
                                    *glo, counts.limits());
  // Without counted results, advance updates the source length as well as the source pointer.
  if (!counted) {
    locale::results(*glo).lxloccwr = piece.amounts.characters;
    return piece.advance<sb4>(source, source_bytes);
  }
  // The character counts change meaning here: with a limit of 10 and 4 characters used, a failed
  // piece stores 4 and a successful one 6.
  if (piece.failed) {
    counts.store(piece.amounts);
  } else {
    counts.store_leaving_characters(piece.amounts);
  }
  // The counts already hold the results, so null keeps advance from writing the source length
  // again.
  return piece.advance<sb4>(source, nullptr);
}
