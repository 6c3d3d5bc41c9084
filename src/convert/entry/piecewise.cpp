// The entry points for text in pieces: which converter takes a pair of sets.
#include <tesselcore/convert_special.h>

#include <algorithm>

#include "convert/entry/counts.h"
#include "convert/loop/piece.h"

namespace tessel::convert {
namespace {

// Between single-byte sets nothing straddles a piece, and the area's state is left alone.
Piece convert_bytes(const Request& request, lxglo& glo, Limits limits = {}) {
  // Neither closes the output nor goes through convert_piece, as there is no shift state or cut
  // character to carry over. Equal sets are passed through verbatim.
  Transcoder transcoder(request, {.verbatim = request.to == request.from}, glo, limits);
  transcoder.report(transcoder.run());
  return {transcoder.amounts()};
}

bool are_single_byte(const Request& request) {
  return request.to.is(Form::kSingleByte) && request.from.is(Form::kSingleByte);
}

// The native side is tested before its form, so it gets LXG_PATH_UTF16 whatever that form is.
// Forms without a case of their own count as multibyte.
ub1 path_of(Side side) {
  if (side.is_native()) return LXG_PATH_UTF16;
  switch (side.form()) {
    case Form::kSingleByte: return LXG_PATH_SINGLE_BYTE;
    case Form::kUtf8: return LXG_PATH_AL32UTF8;
    case Form::kBigUtf16: return LXG_PATH_AL16UTF16;
    case Form::kShift: return LXG_PATH_SHIFT_SENSITIVE;
    case Form::kLittleUtf16: return LXG_PATH_AL16UTF16LE;
    default: return LXG_PATH_MULTIBYTE;
  }
}

// Starts at 1, so that a recorded route differs from a zeroed field.
enum Route : ub1 { kBytes = 1, kToUtf16, kFromUtf16, kWithinUtf16, kGeneral };

// The single-byte test looks at both sides. Single-byte to native is therefore kToUtf16, and
// shift-sensitive to UTF-8 is kGeneral.
Route route_of(const Request& request) {
  if (are_single_byte(request)) return kBytes;
  if (request.from.is_native()) return request.to.is_native() ? kWithinUtf16 : kFromUtf16;
  return request.to.is_native() ? kToUtf16 : kGeneral;
}

// The area tells its owner which kinds of sets a text began with. The conversion itself goes by the
// sets of each call: the route of one pair would read outside the tables of another.
void record_route(const Request& request, lxgst& state) {
  // A nonzero source path means that a pair is on record, and later pairs do not replace it.
  if (state.lxgstscs != 0) return;
  state.lxgstscs = path_of(request.from);
  state.lxgstdcs = path_of(request.to);
  state.lxgstpcs = route_of(request);
}

}  // namespace
}  // namespace tessel::convert

using namespace tessel;
using namespace tessel::convert;

// Passes the sets with escape sequences to their own entry points and converts the rest here. A
// refused pair returns the largest size_t, with source and length unmoved.
size_t lxgcvp(void* destination, const lxcsobj* destination_set, ub4 capacity, const ub1** source,
              const lxcsobj* source_set, ub4* length, ub2 mode, lxglo* glo) {
  constexpr auto kFailed = static_cast<size_t>(-1);
  lxloc& results = locale::results(*glo);
  results.lxloccrd = results.lxloccwr = 0;
  locale::clear_warning(*glo);
  // Set in advance, so that both early returns carry it; it is reset once the pair is admitted.
  // The null test has to precede request_of, which is given both sets.
  locale::set_status(*glo, LX_STATUS_BAD_CHARSET);
  if (destination_set == nullptr || source_set == nullptr) return kFailed;

  const Request request =
      request_of(destination, destination_set, capacity, *source, source_set, *length);
  if (request.involves(Form::kCommonCode) && !request.involves(Form::kSingleByte)) return kFailed;
  locale::set_status(*glo, LX_STATUS_OK);

  // Tested before the Japanese sets, so a pair that involves both kinds goes to lxg2cvp.
  if (request.involves(Form::kIso2022)) {
    const ub4 written =
        lxg2cvp(destination, destination_set, capacity, source, source_set, length, mode, glo);
    // The 32-bit failure value has to be translated: widened to a 64-bit size_t it would read as
    // 4294967295 bytes written.
    return written == UINT32_MAX ? kFailed : written;
  }
  if (request.involves(Form::kJapaneseEscape)) {
    return lxg2olcvp(destination, destination_set, capacity, source, source_set, length, mode, glo);
  }
  const PieceRules rules = piece_rules(request.to, request.from, mode, false);
  const Piece piece =
      are_single_byte(request) ? convert_bytes(request, *glo) : convert_piece(request, rules, *glo);
  results.lxloccwr = piece.amounts.characters;
  return piece.advance(source, length);
}

// Like lxgcvp, but limited in characters too, with the amounts used returned in the counts. Both
// byte counts must be non-null, and UINT32_MAX means that the sets were refused.
ub4 lxgcvpc(void* destination, const lxcsobj* destination_set, ub4* destination_bytes,
            ub4* destination_characters, const ub1** source, const lxcsobj* source_set,
            ub4* source_bytes, ub4* source_characters, ub4 mode, size_t /*reserved*/, lxglo* glo) {
  locale::clear_warning(*glo);
  locale::set_status(*glo, LX_STATUS_BAD_CHARSET);
  if (!admits_limits(destination_set) || !admits_limits(source_set)) return UINT32_MAX;
  locale::set_status(*glo, LX_STATUS_OK);

  const Request request = request_of(destination, destination_set, *destination_bytes, *source,
                                     source_set, *source_bytes);
  if (!request.involves(Form::kGb18030)) record_route(request, locale::results(*glo).lxlocnst);
  const PieceRules rules = piece_rules(request.to, request.from, mode, true);
  const Counts<ub4> counts{destination_bytes, destination_characters, source_bytes,
                           source_characters};
  // Taken before the conversion, since store later overwrites the counts from which the limits are
  // read.
  const Limits limits = counts.limits();
  Piece piece = are_single_byte(request) ? convert_bytes(request, *glo, limits)
                                         : convert_piece(request, rules, *glo, limits);
  // The last call drops a cut character whatever the limit.
  piece.amounts.source_characters = std::min(piece.amounts.source_characters, limits.source);
  // If misalignment stopped the call before anything was read, the caller's counts stay as they
  // were and the call can be repeated with them.
  if (locale::status(*glo) != LX_STATUS_MISALIGNED || piece.amounts.read != 0) {
    counts.store(piece.amounts);
  }
  // store has dealt with the source length, so only the pointer is left to move.
  return piece.advance<ub4>(source, nullptr);
}
