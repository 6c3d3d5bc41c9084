// The two conversions that most of the library needs: any set to UTF-16, and back. Each has a plain
// form and one under limits in bytes and characters.
#include "convert/entry/utf16.h"

#include <tesselcore/convert_special.h>
#include <tesselcore/text_validation.h>

#include "base/utf8.h"
#include "convert/entry/counts.h"
#include "convert/loop/piece_state.h"

namespace tessel::convert {
namespace {

constexpr size_t kUnit = sizeof(lxuchar);

// Here the other side is UTF16, so UTF16 itself is refused along with null and the common code.
// The null test comes first because Side reads the id of its set.
bool converts(const lxdcs* set) { return has_unicode_values(set) && !Side(set).is_native(); }

// These two return bytes. The request of to_utf16() has whole units of room.
size_t to_utf16(Request& request, bool measures, lxglo& glo) {
  if (measures) request.out = measuring();
  const Flagging flagging =
      request.from.is_in_units() ? Flagging::kNever : Flagging::kUnlessInSource;
  Transcoder transcoder(request, {.flagging = flagging}, glo);
  const Stop stop = transcoder.run_to_end();
  // Measuring a source in units counts its whole size as read, wherever the transcoder stopped.
  locale::results(glo).lxlocbrd =
      measures && request.from.is_in_units() ? request.in.size() : transcoder.read();
  if (!measures) transcoder.report(stop);
  return transcoder.written();
}

// Ends a piece at a character that does not fit. Returns whether the output is to be closed.
bool split_or_drop(Transcoder& transcoder, ub2 flags, lxgst& state) {
  // The last fixed piece gives the character up and closes. Another piece keeps the rest of it in
  // the state for the next call, and closing now would come in the middle of it.
  if ((flags & LXG_PIECE_LAST_FIXED) != 0) {
    transcoder.drop();
    return true;
  }
  keep_pending_output(state, transcoder.split());
  return false;
}

// Returns bytes, but leaves lxlocbrd in units; convert_with_utf16() turns that into bytes and
// lxgu2t() passes it on as it is.
size_t from_utf16(Request& request, bool measures, ub2 flags, lxglo& glo) {
  lxloc& results = locale::results(glo);
  const Side to = request.to;
  const bool piecewise = (flags & LXG_PIECEWISE) != 0;
  if (measures) request.out = measuring();

  Transcoder transcoder(
      request,
      {.pairs = pairs_of_units(to, piecewise),
       .flagging = to.is(Form::kLittleUtf16) ? Flagging::kNever : Flagging::kAlways,
       .least_room = unit_size(to)},
      glo);
  // Measuring starts from the saved mode as well but does not store the new one, so the conversion
  // that follows can start from the same place.
  const bool keeps_state = piecewise && to.has_state();
  if (keeps_state) transcoder.destination_state.active = results.lxlocnst.lxgstdss;
  const Stop stop = piecewise ? transcoder.run() : transcoder.run_to_end();
  // split_or_drop() changes the transcoder and the saved state, so the tests before it must keep
  // it to pieces that stopped at kNoFit.
  if (!piecewise || stop != Stop::kNoFit || split_or_drop(transcoder, flags, results.lxlocnst)) {
    transcoder.close();
  }
  if (keeps_state && !measures) results.lxlocnst.lxgstdss = transcoder.destination_state.active;

  results.lxlocbrd = transcoder.read() / kUnit;
  results.lxloccwr = transcoder.characters();
  if (measures && (to.is(Form::kSingleByte) || to.is_in_units())) {
    // Only the low 16 bits are kept: 70,000 characters are stored as 4,464.
    results.lxloccrd = static_cast<uint16_t>(results.lxloccwr);  // measured without converting
  } else if (piecewise || measures) {
    transcoder.report_quietly(stop);
  } else {
    transcoder.report(stop);
  }
  return transcoder.written();
}

// A null count means no limit, while a count of zero means no room.
size_t limit_of(const ub4* count) { return count != nullptr ? *count : UINT32_MAX; }

// Two counts that are null or zero ask for a measurement. One that is neither is enough to
// convert, so zero bytes with 10 characters is a conversion without room.
bool gives_no_room(const Counts<ub4>& counts) {
  const auto gives_room = [](const ub4* count) { return count != nullptr && *count != 0; };
  return !gives_room(counts.destination_bytes) && !gives_room(counts.destination_characters);
}

// Whether the first `count` units end between the halves of a pair that `bytes` shows to be whole.
bool ends_inside_pair(const lxuchar* units, size_t count, const ub4* bytes) {
  // The bound keeps units[count] inside the source: with 8 bytes, a count of 3 reads the fourth
  // and last unit, and a count of 4 reads nothing.
  return bytes != nullptr && count != 0 && count < *bytes / kUnit &&
         is_high_surrogate(units[count - 1]) && is_low_surrogate(units[count]);
}

// Whether a counted call has anything to do; if not, it is complete.
bool admit_counted(const Counts<ub4>& counts, const lxdcs* set, lxglo& glo) {
  clear_status(glo);
  if (!converts(set) || !admits_limits(set)) {
    locale::set_status(glo, LX_STATUS_BAD_CHARSET);
  } else if (counts.source_bytes != nullptr || counts.source_characters != nullptr) {
    return true;
  }
  // Reached for a bad set, with its status, and for a call with no source count, with a clear
  // status; both end with empty amounts and nothing read.
  counts.store({});
  locale::results(glo).lxlocbrd = 0;
  return false;
}

void store(const Counts<ub4>& counts, const Amounts& used, bool measured) {
  if (measured) return counts.store_source(used);
  counts.store(used);
}

}  // namespace

size_t convert_with_utf16(Request& request, ub2 flags, lxglo& glo) {
  if (!check_alignment(request, glo)) return 0;
  const bool encodes = request.from.is_native();
  // Tests the side that is not UTF16. If both are, encodes is true and request.to is refused.
  if (!converts((encodes ? request.to : request.from).set().object())) {
    return locale::fail(glo, LX_STATUS_COPIED_UNCONVERTED);
  }
  lxloc& results = locale::results(glo);
  // Decided before the output is trimmed to whole units, so a buffer of 1 byte is a conversion
  // without room, not a measurement.
  const bool measures = request.out.empty();
  if (encodes) {
    const size_t written = from_utf16(request, measures, flags, glo);
    results.lxlocbrd *= kUnit;
    return written;
  }
  // to_utf16() needs whole units of room: 7 bytes become 6.
  request.out = request.out.first(request.out.size() / kUnit * kUnit);
  const size_t written = to_utf16(request, measures, glo);
  results.lxloccwr = written / kUnit;
  return written;
}

}  // namespace tessel::convert

using namespace tessel;
using namespace tessel::convert;

ub4 lxgt2u(lxuchar* destination, ub4 capacity, const void* source, const lxcsobj* source_set,
           ub4 length, ub2 flags, lxglo* glo) {
  const bool outer = (flags & LXG_INNER_CALL) == 0;
  if (outer) clear_status(*glo);
  locale::results(*glo).lxlocbrd = 0;
  if (!converts(source_set)) return locale::fail(*glo, LX_STATUS_BAD_CHARSET);
  Request request =
      request_of(destination, Side::native(), capacity * kUnit, source, source_set, length);
  if (request.from.is(Form::kIso2022)) {
    return lxg2t2u(destination, capacity, source, source_set, length, flags, glo);
  }
  // Zero capacity measures only for an outer call; an inner one simply has no room.
  return to_utf16(request, outer && capacity == 0, *glo) / kUnit;
}

ub4 lxgu2t(void* destination, const lxcsobj* destination_set, ub4 capacity, const lxuchar* source,
           ub4 units, ub2 flags, lxglo* glo) {
  lxloc& results = locale::results(*glo);
  const bool outer = (flags & LXG_INNER_CALL) == 0;
  if (outer) {
    clear_status(*glo);
    results.lxloccrd = results.lxloccwr = 0;
  }
  results.lxlocbrd = 0;
  if (!converts(destination_set)) return locale::fail(*glo, LX_STATUS_BAD_CHARSET);
  // Nothing is read, closed or saved for an empty source, so a state kept between pieces stays as
  // it was.
  if (units == 0) return 0;
  Request request =
      request_of(destination, destination_set, capacity, source, Side::native(), units * kUnit);
  if (request.to.is(Form::kIso2022)) {
    return lxg2u2t(destination, destination_set, capacity, source, units, flags, glo);
  }
  // A measured size can pass what ub4 holds, so it stops at UINT32_MAX.
  return std::min<size_t>(from_utf16(request, outer && capacity == 0, flags, *glo), UINT32_MAX);
}

ub4 lxgt2uc(lxuchar* destination, ub4* destination_bytes, ub4* destination_units,
            const void* source, const lxcsobj* source_set, ub4* source_bytes,
            ub4* source_characters, ub4 /*path*/, lxglo* glo) {
  const Counts<ub4> counts{destination_bytes, destination_units, source_bytes, source_characters};
  if (!admit_counted(counts, source_set, *glo)) return 0;

  const bool measures = gives_no_room(counts);
  // The tighter limit wins: 7 bytes and 5 units give 3 units.
  const size_t units = std::min(limit_of(destination_bytes) / kUnit, limit_of(destination_units));
  Request request = request_of(destination, Side::native(), units * kUnit, source, source_set,
                               limit_of(source_bytes));
  if (measures) request.out = measuring();
  const Flagging flagging = request.from.is_in_units()     ? Flagging::kNever
                            : request.from.is(Form::kUtf8) ? Flagging::kUnlessInSource
                                                           : Flagging::kAlways;
  Transcoder transcoder(request, {.flagging = flagging}, *glo,
                        Limits::of<ub4>(source_characters, nullptr));
  const Stop stop = transcoder.run_to_end();
  if (!measures) transcoder.report_quietly(stop);
  store(counts, transcoder.amounts(), measures);
  locale::results(*glo).lxlocbrd = transcoder.read();
  return transcoder.written() / kUnit;
}

ub4 lxgu2tc(void* destination, const lxcsobj* destination_set, ub4* destination_bytes,
            ub4* destination_characters, const lxuchar* source, ub4* source_bytes,
            ub4* source_units, ub4 path, lxglo* glo) {
  const Counts<ub4> counts{destination_bytes, destination_characters, source_bytes, source_units};
  if (!admit_counted(counts, destination_set, *glo)) return 0;

  const bool measures = gives_no_room(counts);
  const size_t units = std::min(limit_of(source_bytes) / kUnit, limit_of(source_units));
  const Side to = destination_set;
  Request request = request_of(destination, to, limit_of(destination_bytes), source, Side::native(),
                               units * kUnit);
  if (measures) request.out = measuring();
  // When measuring, this count is null or zero, and a zero passed on would be a limit, not a
  // question.
  const Limits limits = Limits::of<ub4>(nullptr, measures ? nullptr : destination_characters);
  const bool never_flags = to.is_in_units() || (measures && to.is(Form::kSingleByte));
  const bool piecewise = (path & LXG_PATH_PIECEWISE) != 0;
  // If the limit parts a whole pair, its first half must wait as it does between pieces. With 4
  // source bytes holding D83D DE00 and a limit of 1 unit, a set that needs whole pairs gets kAwait
  // instead of kJoin.
  const bool more_follows = piecewise || ends_inside_pair(source, units, source_bytes);

  Transcoder transcoder(request,
                        {.pairs = pairs_of_units(to, more_follows),
                         .flagging = never_flags ? Flagging::kNever : Flagging::kAlways},
                        *glo, limits);
  const Stop stop = transcoder.run();
  // Outside pieces, the half of a pair that was left because of the limit is reported as
  // kHalfLimit rather than as a cut source.
  transcoder.report_quietly(stop == Stop::kCut && !piecewise && !measures ? Stop::kHalfLimit
                                                                          : stop);
  transcoder.close();
  store(counts, transcoder.amounts(), measures);
  locale::results(*glo).lxlocbrd = transcoder.read() / kUnit;
  return std::min<size_t>(transcoder.written(), UINT32_MAX);
}
