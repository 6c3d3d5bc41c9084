// Conversion for XML: what the destination cannot hold becomes a character reference.
#include <tesselcore/convert_xml.h>

#include "convert/entry/utf16.h"
#include "convert/loop/copy.h"

namespace tessel::convert {
namespace {

bool is_refused(Side side) {
  // AL16UTF16LE is refused by its id because it shares its form with UTF16, which is accepted.
  return side.set().id() == LX_CHARSET_AL16UTF16LE || side.is(Form::kIso2022) ||
         side.is(Form::kCommonCode);
}

// Clears the status, and says whether the pair is one to convert.
bool admit_for_xml(const lxdcs* to, const lxdcs* from, lxglo& glo) {
  clear_status(glo);
  if (to == nullptr || from == nullptr) return locale::fail<bool>(glo, LX_STATUS_BAD_CHARSET);
  locale::results(glo).lxlocbrd = locale::results(glo).lxloccwr = 0;
  const bool odd_fixed_width = CharsetView(to).has(locale::kCharsetFixedWidth) &&
                               !Side(to).is_in_units() && !Side(to).is(Form::kSingleByte);
  if (!is_refused(to) && !is_refused(from) && !odd_fixed_width) return true;
  return locale::fail<bool>(glo, LX_STATUS_COPIED_UNCONVERTED);
}

Rules with_references(Side to) {
  if (to.is_native()) return {.flagging = Flagging::kNever, .least_room = 2};
  return {.pairs = Pairs::kAwait, .encoder = {.references = References::kPlain}};
}

// Only between two Unicode forms does a surrogate pair of the destination count twice.
bool counts_pairs(const Request& request) {
  const Side from = request.from;
  return request.to.is_native() || from.counts_halves() || from.is(Form::kUtf8) ||
         from.set().has(locale::kCharsetWideTables);
}

// `double_pairs` of the pairs that were written count twice, and the others once.
size_t report_for_xml(const Transcoder& transcoder, Stop stop, bool more_follows,
                      size_t double_pairs, lxglo& glo) {
  if (more_follows) {
    transcoder.report_quietly(stop);
  } else {
    transcoder.report(stop);
  }
  if (transcoder.replaced()) locale::results(glo).lxloccrd = 0;
  Amounts amounts = transcoder.amounts();
  // amounts() counts a pair as two, so the pairs that should count once are taken off: 10
  // characters with 3 pairs, of which 1 counts twice, become 8.
  amounts.characters -= transcoder.pairs() - double_pairs;
  return report_amounts(amounts, glo);
}

bool copies(const Request& request) {
  return request.to == request.from && !request.from.has_escapes();
}

size_t copy_document(const Request& request, bool more_follows, lxglo& glo) {
  const Copy copy = copy_within_set(request, glo);
  // A character cut at the end of a piece is no error while the next piece can bring the rest of
  // it.
  if (copy.cut && !more_follows) locale::set_status(glo, LX_STATUS_CUT_CHARACTER);
  if (copy.out_of_room) locale::set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  return report_amounts(copy.amounts, glo);
}

bool is_last(ub4 mode) { return mode == LXG_PIECE_LAST || mode == LXG_PIECE_LAST_FIXED; }

// Copies a piece of shift-sensitive text with its own shift bytes.
size_t copy_shifted_piece(const Request& request, ub4 mode, lxglo& glo) {
  lxgst& state = locale::results(glo).lxlocnst;
  // Source and destination each resume in the mode in which their own last piece ended. Both are
  // stored again only after closing, so that they include its effect.
  ShiftedCopier copier(request, state.lxgstsss != 0, state.lxgstdss != 0);
  // Must come before copying: once the output is full, no room for the closing shift is left.
  if (mode == LXG_PIECE_LAST_FIXED) copier.keep_room_to_close();
  bool fits = copier.copy(ShiftedCopier::kEveryShift);
  // With &= close() runs even if the copy did not fit, and its result cannot hide that failure.
  if (is_last(mode)) fits &= copier.close();
  state.lxgstsss = copier.source_shifted();
  state.lxgstdss = copier.destination_shifted();
  if (!fits) {
    locale::set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  } else if (is_last(mode) && copier.at_cut()) {
    locale::set_status(glo, LX_STATUS_CUT_CHARACTER);
  }
  return report_amounts(copier.amounts(), glo);
}

// Reports the source in bytes.
size_t convert_units(const Request& request, bool more_follows, lxglo& glo) {
  const Side to = request.to;
  Rules rules{.pairs = Pairs::kAwait, .stops_at_broken_pair = true};
  if (to.is_in_units()) {
    // Replaces the rules as a whole, so the pairs and stops_at_broken_pair set above go back to
    // their defaults.
    rules = {.flagging = Flagging::kNever};
  } else if (!to.is(Form::kUtfe) &&
             !to.set().has(locale::kCharsetUtf8Family | locale::kCharsetTabledUtf8)) {
    // Sets of the UTF-8 kind and UTFE get no references, since they can spell any character.
    rules.encoder.references = References::kWithinShift;
  }
  Transcoder transcoder(request, rules, glo);
  Stop stop = transcoder.run_to_end();
  // Two bytes or more left after a cut are the first half of a pair; a single byte is a cut unit
  // and stays kCut. When nothing more follows, a half such as D83D at the end is thus reported as
  // broken.
  const bool at_pair = stop == Stop::kCut && transcoder.rest().size() >= sizeof(lxuchar);
  if (at_pair && !more_follows) stop = Stop::kBrokenPair;
  transcoder.close();
  return report_for_xml(transcoder, stop, more_follows, 0, glo);
}

size_t convert_with_references(const Request& request, lxglo& glo) {
  Transcoder transcoder(request, with_references(request.to), glo);
  const Stop stop = transcoder.run_to_end();
  transcoder.close();
  return report_for_xml(transcoder, stop, /*more_follows=*/false,
                        counts_pairs(request) ? transcoder.pairs() : 0, glo);
}

size_t convert_next_piece(const Request& request, ub4 mode, lxglo& glo) {
  lxgst& state = locale::results(glo).lxlocnst;
  Rules rules = with_references(request.to);
  if (request.to.is_native()) rules.pairs = pairs_by_lead_byte(request.from);
  rules.keeps_room_to_close = mode == LXG_PIECE_LAST_FIXED;

  Transcoder transcoder(request, rules, glo);
  // A new Transcoder starts as at the beginning of a text, so the modes saved by the last piece
  // must be put in before it runs.
  if (request.from.has_state()) transcoder.source_state.active = state.lxgstsss;
  if (request.to.has_state()) transcoder.destination_state.active = state.lxgstdss;
  Stop stop = transcoder.run_to_end();
  // Failing to close outweighs the way the loop ended, so kFull is reported and has_room becomes
  // false.
  if (is_last(mode) && !transcoder.close()) stop = Stop::kFull;

  // A caller that comes back for the rest needs the mode in which that rest begins.
  const bool has_room = stop != Stop::kFull && stop != Stop::kNoFit;
  // For UTF16, a last fixed piece that ended with room leaves mode 0 for the next text; one
  // stopped at kNoFit after a shift-out keeps 1.
  const bool forgets = request.to.is_native() && mode == LXG_PIECE_LAST_FIXED && has_room;
  if (request.from.has_state()) state.lxgstsss = forgets ? 0 : transcoder.source_state.active;
  if (request.to.has_state()) state.lxgstdss = transcoder.destination_state.active;
  // Takes only the pairs of pairs_before_replacement() as double, where convert_with_references()
  // doubles all of them or none.
  const size_t double_pairs = counts_pairs(request) ? transcoder.pairs_before_replacement() : 0;
  return report_for_xml(transcoder, stop, !is_last(mode), double_pairs, glo);
}

size_t convert_piece_of(const Request& request, ub4 mode, lxglo& glo) {
  // Copying comes before the check of alignment, so an odd address is refused only for a pair that
  // is converted.
  if (copies(request)) {
    return request.from.is(Form::kShift) ? copy_shifted_piece(request, mode, glo)
                                         : copy_document(request, !is_last(mode), glo);
  }
  if (!check_alignment(request, glo)) return 0;
  if (request.from.is_native()) return convert_units(request, !is_last(mode), glo);
  return convert_next_piece(request, mode, glo);
}

}  // namespace
}  // namespace tessel::convert

using namespace tessel;
using namespace tessel::convert;

size_t lxgXmlConv(void* destination, const lxcsobj* destination_set, size_t capacity,
                  const void* source, const lxcsobj* source_set, size_t length, ub2 /*flags*/,
                  lxglo* glo) {
  if (!admit_for_xml(destination_set, source_set, *glo)) return 0;
  Request request = request_of(destination, destination_set, capacity, source, source_set, length);
  if (copies(request)) return copy_document(request, /*more_follows=*/false, *glo);
  if (request.to.is_native()) return convert_with_utf16(request, 0, *glo);
  if (!check_alignment(request, *glo)) return 0;
  return request.from.is_native() ? convert_units(request, /*more_follows=*/false, *glo)
                                  : convert_with_references(request, *glo);
}

size_t lxgXmlPcnv(void* destination, const lxcsobj* destination_set, size_t capacity,
                  const ub1** source, const lxcsobj* source_set, size_t* length, ub4 mode,
                  lxglo* glo) {
  lxloc& results = locale::results(*glo);
  // Cleared ahead of admit_for_xml(), which returns on a null set before it clears them.
  results.lxlocbrd = results.lxloccwr = 0;
  if (!admit_for_xml(destination_set, source_set, *glo)) return 0;
  // What was read moves the caller's source and length for the next call: with 8 of 10 bytes read,
  // the pointer goes 8 on and 2 remain. An odd address that is refused moves neither.
  const size_t written = convert_piece_of(
      request_of(destination, destination_set, capacity, *source, source_set, *length), mode, *glo);
  *source += results.lxlocbrd;
  *length -= results.lxlocbrd;
  return written;
}

size_t lxgXmlhmcnv(void* destination, size_t capacity, const void* source, size_t length,
                   const lxcsobj* destination_set, const lxcsobj* source_set, lxglo* glo) {
  const Request request =
      request_of(destination, destination_set, capacity, source, source_set, length);
  // Equal sets are copied as bytes, and without room nothing is converted. No admit_for_xml()
  // comes before this, so the caller has to choose sets that can be converted.
  if (capacity == 0 || request.to == request.from) {
    return report_amounts(copy_units(request.out, request.in, 1), *glo);
  }
  return convert_with_references(request, *glo);
}

ub4 lxgXmlu2t(void* destination, const lxcsobj* destination_set, ub4 capacity,
              const lxuchar* source, ub4 units, ub2 /*flags*/, lxglo* glo) {
  lxloc& results = locale::results(*glo);
  clear_status(*glo);
  results.lxlocbrd = results.lxloccwr = 0;
  // Unlike lxgu2t(), this accepts UTF16 as the destination, since only null and the common code
  // are refused.
  if (!has_unicode_values(destination_set)) return locale::fail(*glo, LX_STATUS_BAD_CHARSET);
  const Request request = request_of(destination, destination_set, capacity, source, Side::native(),
                                     units * sizeof(lxuchar));
  const size_t written = convert_units(request, /*more_follows=*/false, *glo);
  // convert_units() reports bytes, but this caller counts in units: 10 read become 5.
  results.lxlocbrd /= sizeof(lxuchar);
  return written;
}
