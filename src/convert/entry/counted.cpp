// Conversion of a whole buffer under limits in bytes and in characters.
#include <tesselcore/convert_special.h>

#include "convert/entry/counts.h"
#include "convert/entry/utf16.h"
#include "convert/loop/copy.h"

namespace tessel::convert {
namespace {

Amounts copy_counted(const Request& request, Limits limits, lxglo& glo) {
  // One copied character counts against both limits, so the smaller one governs.
  const Copy copy = copy_within_set(request, glo, std::min(limits.source, limits.destination));
  const Amounts& used = copy.amounts;
  if (request.from.is_in_units()) locale::results(glo).lxlocbrd = used.read;
  if (copy.cut) {
    locale::set_status(glo, LX_STATUS_CUT_CHARACTER);
  } else if (used.read < request.in.size() && used.source_characters < limits.source) {
    // Source is left below its own limit, so the destination ended the copy: limits of 10 and 4
    // stop a longer source at 4 characters, and 4 < 10.
    locale::set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  }
  return used;
}

// A plain cast would wrap, turning a size of 2^32 + 5 into 5; the clamp gives 4294967295.
ub4 saturated(size_t count) { return std::min<size_t>(count, UINT32_MAX); }

// Through lxgu2tc or lxgt2uc, which measure when there is no room at all.
size_t convert_counted_utf16(const Request& request, Limits limits, const Counts<size_t>& counts,
                             lxglo& glo) {
  if (!check_alignment(request, glo)) return 0;
  ub4 read = saturated(request.in.size());
  ub4 written = saturated(request.out.size());
  ub4 source_characters = saturated(limits.source);
  ub4 characters = saturated(limits.destination);
  size_t result = 0;
  if (request.from.is_native()) {
    result = lxgu2tc(request.out.data(), request.to.set().object(), &written, &characters,
                     reinterpret_cast<const lxuchar*>(request.in.data()), &read, &source_characters,
                     LXG_PATH_CHOOSE, &glo);
    // The count left here is in units; multiplying turns it into bytes, as copy_counted() stores
    // it.
    locale::results(glo).lxlocbrd *= sizeof(lxuchar);
  } else {
    result = sizeof(lxuchar) * lxgt2uc(reinterpret_cast<lxuchar*>(request.out.data()), &written,
                                       &characters, request.in.data(), request.from.set().object(),
                                       &read, &source_characters, LXG_PATH_CHOOSE, &glo);
  }
  // The call has replaced the counts with what it used. If the source limit is unmet and the byte
  // count was clamped, text may remain beyond what the call was shown.
  const bool saturation_stopped_it =
      request.in.size() > UINT32_MAX && source_characters < limits.source;
  if (saturation_stopped_it) locale::set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  counts.store({read, written, source_characters, characters});
  return result;
}

Amounts convert_counted(const Request& request, Limits limits, lxglo& glo) {
  // GB18030 on either side switches off three things: the splitting of pairs, the skipping of
  // shifts, and counting a cut source as read in full.
  const bool gb18030 = request.involves(Form::kGb18030);
  const bool splits = request.to.is(Form::kSingleByte) && !gb18030;
  Transcoder transcoder(request, {.pairs = splits ? Pairs::kSplit : Pairs::kJoin}, glo, limits);
  const Stop stop = transcoder.run_to_end();
  if (!gb18030) transcoder.skip_shifts();
  transcoder.close();

  transcoder.report(stop);

  // Taken only after skip_shifts() and close(), to include whatever they add.
  Amounts used = transcoder.amounts();
  if (!gb18030 && stop == Stop::kCut) used.read = request.in.size();
  return used;
}

}  // namespace
}  // namespace tessel::convert

using namespace tessel;
using namespace tessel::convert;

size_t lxgcnvc(void* destination, const lxcsobj* destination_set, size_t* destination_bytes,
               size_t* destination_characters, const void* source, const lxcsobj* source_set,
               size_t* source_bytes, size_t* source_characters, size_t /*reserved1*/,
               size_t /*reserved2*/, lxglo* glo) {
  clear_status(*glo);
  const Counts<size_t> counts{destination_bytes, destination_characters, source_bytes,
                              source_characters};
  // An OK leaves the status alone, so one that copy_counted() or convert_counted() has already set
  // survives.
  const auto complete = [&](const Amounts& used, ub4 status) {
    counts.store(used);
    if (status != LX_STATUS_OK) locale::set_status(*glo, status);
    return used.written;
  };
  bool has_utf16 = false;
  for (const lxdcs* set : {destination_set, source_set}) {
    if (set != nullptr && !admits_limits(set)) return complete({}, LX_STATUS_BAD_CHARSET);
    has_utf16 |= set != nullptr && Side(set).is_native();
  }

  // A character takes at least one byte.
  const Limits limits{std::min(counts.limits().source, *source_bytes),
                      std::min(counts.limits().destination, *destination_bytes)};
  // Each limit is already capped by its buffer's bytes, so this also serves as a byte count that
  // fits both: limits of 6 and 4 copy 4 bytes when a set is null.
  const size_t least = std::min(limits.source, limits.destination);
  // UTF-16 goes on even with a limit of 0, since its calls can measure without room.
  if (least == 0 && !has_utf16) {
    return complete({}, limits.source != 0 ? LX_STATUS_OUTPUT_TOO_SMALL : LX_STATUS_OK);
  }
  if (destination_set == nullptr || source_set == nullptr) {
    const Amounts copied =
        copy_units(mutable_byte_span(destination, least), byte_span(source, least), 1);
    return complete(copied, LX_STATUS_COPIED_UNCONVERTED);
  }

  const Request request = request_of(destination, destination_set, *destination_bytes, source,
                                     source_set, *source_bytes);
  // Must precede the has_utf16 test: both sides may be UTF-16 here, and convert_counted_utf16()
  // picks its direction from the source alone.
  if (request.to == request.from)
    return complete(copy_counted(request, limits, *glo), LX_STATUS_OK);
  // Returns without complete(), since convert_counted_utf16() stores the counts itself.
  if (has_utf16) return convert_counted_utf16(request, limits, counts, *glo);
  return complete(convert_counted(request, limits, *glo), LX_STATUS_OK);
}
