// The entry points for the second-generation sets (see stateful/iso2022.h).
#include <tesselcore/convert_special.h>

#include "convert/loop/piece.h"
#include "convert/stateful/iso2022.h"
#include "text/writer.h"

namespace tessel::convert {
namespace {

// Output that stops short is closed, so that what a caller converts next can follow it. A text that
// lacks room only for its closing sequence is written without, and has a status of its own.
size_t convert_second_generation(const Request& request, lxglo& glo) {
  // At least one side must be a second-generation set, and neither may be the common code.
  if (!request.involves(Form::kIso2022) || request.involves(Form::kCommonCode)) {
    return locale::fail(glo, LX_STATUS_BAD_CHARSET);
  }
  Transcoder transcoder(request, {.pairs = pairs_by_lead_byte(request.from)}, glo);
  Stop stop = transcoder.run_to_end();
  if (stop == Stop::kNoFit && request.to.is(Form::kIso2022)) stop = transcoder.finish_unclosed();
  // The stop is reported before closing. A failed close then sets its status only where none was
  // set, so output that was already full keeps the more telling one.
  transcoder.report(stop);
  if (!transcoder.close() && locale::status(glo) == LX_STATUS_OK) {
    locale::set_status(glo, LX_STATUS_NO_ROOM_TO_RETURN);
  }
  // Taken after closing, so the bytes of the closing sequence are included.
  return report_amounts(transcoder.amounts(), glo);
}

}  // namespace
}  // namespace tessel::convert

using namespace tessel;
using namespace tessel::convert;

// The order of the tests matters: an empty text succeeds even with no room or null sets, and a
// lack of room is reported before a missing set. The amounts are zeroed first, so that these
// returns leave none from an earlier call.
size_t lxg2cnv(void* destination, const lxcsobj* destination_set, size_t capacity,
               const void* source, const lxcsobj* source_set, size_t length, lxglo* glo) {
  clear_status(*glo);
  report_amounts({}, *glo);
  if (length == 0) return 0;
  if (capacity == 0) return locale::fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  if (destination_set == nullptr || source_set == nullptr) {
    return locale::fail(*glo, LX_STATUS_BAD_CHARSET);
  }
  return convert_second_generation(
      request_of(destination, destination_set, capacity, source, source_set, length), *glo);
}

// Writes text of one member set into a second-generation set directly, without a Transcoder. It
// keeps the shift state itself and carries it from one character to the next.
size_t lxg2o2i(void* destination, const lxcsobj* destination_set, size_t capacity,
               const void* source, const lxcsobj* member_set, size_t length, lxglo* glo) {
  // A reference into the area, so the count is right at whichever return is taken, and 0 at the
  // early ones.
  size_t& characters = locale::results(*glo).lxlocbrd;
  characters = 0;
  clear_status(*glo);
  if (length == 0) return 0;
  if (capacity == 0) return locale::fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  if (destination_set == nullptr || member_set == nullptr ||
      !Side(destination_set).is(Form::kIso2022)) {
    return locale::fail(*glo, LX_STATUS_BAD_CHARSET);
  }

  const Iso2022 set(destination_set);
  text::TextWriter writer(destination, capacity);
  ShiftState state;
  for (ByteSpan rest = byte_span(source, length);; ++characters) {
    // Spelled from a copy of the state. The copy is taken over only after the bytes are appended,
    // so the state describes what was really written.
    Encoded spelled(state);
    const size_t width = set.spell(rest, member_set->lxdcsid, false, spelled);
    // A width of 0 means that nothing was taken from the rest, and the loop goes on to the closing
    // sequence.
    if (width == 0) break;
    if (!writer.append(spelled.bytes())) {
      locale::set_status(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
      // Leaves without a closing sequence, and the character that did not fit is not counted.
      return writer.size();
    }
    if (spelled.replaced) locale::note_replacement(*glo);
    state = spelled.state;
    rest = rest.subspan(width);
  }
  if (!writer.append(set.closing(state).bytes())) {
    locale::set_status(*glo, LX_STATUS_NO_ROOM_TO_RETURN);
  }
  return writer.size();
}

// Capacity and result are in units, so they are scaled to bytes and back. A capacity of 0 asks for
// the size needed and writes nothing, whereas lxg2cnv treats it as an error.
ub4 lxg2t2u(lxuchar* destination, ub4 capacity, const void* source, const lxcsobj* source_set,
            ub4 length, ub2 /*flags*/, lxglo* glo) {
  clear_status(*glo);
  locale::results(*glo).lxloccrd = 0;
  if (source_set == nullptr) return locale::fail(*glo, LX_STATUS_BAD_CHARSET);
  Request request = request_of(destination, Side::native(), capacity * sizeof(lxuchar), source,
                               source_set, length);
  if (capacity == 0) request.out = measuring();
  return convert_second_generation(request, *glo) / sizeof(lxuchar);
}

ub4 lxg2u2t(void* destination, const lxcsobj* destination_set, ub4 capacity, const lxuchar* source,
            ub4 units, ub2 /*flags*/, lxglo* glo) {
  clear_status(*glo);
  if (destination_set == nullptr) return locale::fail(*glo, LX_STATUS_BAD_CHARSET);
  Request request = request_of(destination, destination_set, capacity, source, Side::native(),
                               units * sizeof(lxuchar));
  if (capacity == 0) request.out = measuring();
  const size_t written = convert_second_generation(request, *glo);
  // The source is given in units, so the bytes read are turned into units: 12 bytes at two per
  // unit become 6.
  locale::results(*glo).lxlocbrd /= sizeof(lxuchar);
  // A measured size can exceed 32 bits. It is capped at UINT32_MAX, where a plain conversion would
  // wrap to a small number.
  return std::min<size_t>(written, UINT32_MAX);
}

// Converts one piece. lxgcvp also comes here, and relies on UINT32_MAX as the sign of refused
// sets; in that case source and length do not move.
ub4 lxg2cvp(void* destination, const lxcsobj* destination_set, ub4 capacity, const ub1** source,
            const lxcsobj* source_set, ub4* length, ub2 mode, lxglo* glo) {
  clear_status(*glo);
  locale::results(*glo).lxlocbrd = 0;
  if (!has_unicode_values(destination_set) || !has_unicode_values(source_set)) {
    locale::set_status(*glo, LX_STATUS_BAD_CHARSET);
    return UINT32_MAX;
  }
  const Request request =
      request_of(destination, destination_set, capacity, *source, source_set, *length);
  // A cut character at the end of the last piece is kept only when the source is a
  // second-generation set.
  const PieceRules rules{
      .loop = {.pairs = pairs_by_lead_byte(request.from), .encoder = {.redesignates = true}},
      .mode = mode,
      .last_keeps_cut = request.from.is(Form::kIso2022)};
  const Piece piece = convert_piece(request, rules, *glo);
  // Both fields receive the number of characters, so here lxlocbrd does not hold bytes read.
  locale::results(*glo).lxlocbrd = locale::results(*glo).lxloccwr = piece.amounts.characters;
  return piece.advance<ub4>(source, length);
}
