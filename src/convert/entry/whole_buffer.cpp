// Conversion of a whole buffer: which converter takes a pair of sets, and by which rules.
#include <tesselcore/convert_special.h>

#include <optional>

#include "convert/bulk/short_text.h"
#include "convert/entry/utf16.h"
#include "convert/loop/copy.h"

namespace tessel::convert {
namespace {

size_t copy_bytes_unconverted(void* destination, size_t capacity, const void* source, size_t length,
                              lxglo& glo) {
  locale::set_status(glo, LX_STATUS_COPIED_UNCONVERTED);
  return report_amounts(
      copy_units(mutable_byte_span(destination, capacity), byte_span(source, length), 1), glo);
}

bool is_main_unicode(Side side) { return side.is(Form::kUtf8) || side.is(Form::kBigUtf16); }

// The most frequent pairs.
[[gnu::always_inline]] inline bool is_direct(Side to, Side from) {
  // Equal sets qualify only as AL32UTF8. UTF16 is not a main form here, so a pair with it does not
  // qualify.
  if (to == from) return to.is(Form::kUtf8);
  if (is_main_unicode(to)) return is_main_unicode(from) || from.is(Form::kSingleByte);
  return is_main_unicode(from) && to.is(Form::kSingleByte);
}

bool holds_pairs(Side side) { return side.counts_halves() || side.needs_whole_pairs(); }

Pairs pairs_for(Side to, Side from) {
  if (to.has_state() || from.has_state() || holds_pairs(to)) return Pairs::kJoin;
  return pairs_by_lead_byte(from);
}

// Whether the characters converted are stored modulo 65,536.
bool has_short_count(Side to, Side from) {
  // The test for a state comes first: shift-sensitive text keeps its full count even to or from
  // AL32UTF8, where 70,000 characters of a single-byte text would be stored as 4,464.
  if (to.has_state() || from.has_state()) return false;
  if (is_main_unicode(to) || is_main_unicode(from)) return true;
  return from.is(Form::kSingleByte) && !to.is(Form::kSingleByte) &&
         from.set().has(locale::kCharsetAsciiCompatible) &&
         to.set().has(locale::kCharsetAsciiCompatible);
}

size_t report_whole(Amounts amounts, const Request& request, lxglo& glo) {
  if (has_short_count(request.to, request.from)) amounts.characters &= UINT16_MAX;
  return report_amounts(amounts, glo);
}

// The mode in which a source with shift bytes ends. No other conversion of a whole buffer touches
// the area's state: a text in pieces may be using it.
void keep_source_state(bool shifted, lxglo& glo) {
  locale::results(glo).lxlocnst.lxgstsss = shifted;
}

size_t copy_whole(const Request& request, lxglo& glo) {
  const Side set = request.from;
  const Copy copy = copy_within_set(request, glo);
  if (copy.cut) locale::set_status(glo, LX_STATUS_CUT_CHARACTER);
  if (copy.out_of_room) locale::set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  if (set.is_native()) locale::results(glo).lxloccrd = copy.amounts.characters & UINT16_MAX;
  if (set.has_state()) keep_source_state(copy.shifted, glo);
  // UTF-16 must return before report_whole(), which would cut the count of a big-endian text to 16
  // bits.
  if (set.is_in_units()) return report_amounts(copy.amounts, glo);
  return report_whole(copy.amounts, request, glo);
}

// The common code converts only to and from single-byte sets, and reports no bytes consumed.
size_t convert_common_code(const Request& request, lxglo& glo) {
  // Without a single-byte side the bytes are copied as they are, and two are counted as one
  // character: 7 bytes give 3.
  if (!request.involves(Form::kSingleByte)) {
    locale::set_status(glo, LX_STATUS_COPIED_UNCONVERTED);
    const size_t size = copy_units(request.out, request.in, 1).written;
    return report_amounts({.written = size, .characters = size / 2}, glo);
  }
  Transcoder transcoder(request, {.flagging = Flagging::kNever}, glo);
  transcoder.report(transcoder.run_to_end());
  return report_amounts({.written = transcoder.written(), .characters = transcoder.characters()},
                        glo);
}

size_t convert_by_loop(const Request& request, lxglo& glo) {
  const uint8_t least_room = is_direct(request.to, request.from) ? unit_size(request.to) : 1;
  Transcoder transcoder(
      request, {.pairs = pairs_for(request.to, request.from), .least_room = least_room}, glo);
  transcoder.report(transcoder.run_to_end());
  // Closing comes before amounts(), so that anything it writes is counted, and after report(),
  // which takes the stop of the loop itself.
  transcoder.close();
  if (request.from.has_state()) keep_source_state(transcoder.source_state.active != 0, glo);
  return report_whole(transcoder.amounts(), request, glo);
}

// Gives nothing for a text that is long or has characters of which an entry point must think.
std::optional<size_t> convert_if_short(const Request& request, lxglo& glo) {
  // Nothing read means that the short path took no part of the text, so the caller can go on to a
  // general converter with the same request from its start.
  const Run run = convert_short_text(request);
  if (run.read == 0) return std::nullopt;
  return report_amounts({.read = run.read, .written = run.written, .characters = run.characters},
                        glo);
}

size_t convert_whole(Request& request, ub2 flags, lxglo& glo) {
  const Side to = request.to;
  const Side from = request.from;
  // Equal sets must be caught first: convert_with_utf16() refuses UTF16 to UTF16, and here it is
  // copied. Two separate set objects that both are AL32UTF8 are copied as well.
  if (to == from || (to.is(Form::kUtf8) && from.is(Form::kUtf8))) {
    return copy_whole(request, glo);
  }
  if (request.involves(Form::kCommonCode)) return convert_common_code(request, glo);
  // The flags reach only convert_with_utf16(), so they change nothing for a text that the short
  // path takes.
  if (const auto written = convert_if_short(request, glo)) return *written;
  if (to.is_native() || from.is_native()) return convert_with_utf16(request, flags, glo);
  return convert_by_loop(request, glo);
}

// Takes null, because lxgcnvb() asks before it has looked for missing sets.
bool is_utf16(const lxdcs* set) { return set != nullptr && set->lxdcsid == LX_CHARSET_UTF16; }

}  // namespace
}  // namespace tessel::convert

using namespace tessel;
using namespace tessel::convert;

size_t lxgcnvb(void* destination, const lxcsobj* destination_set, size_t capacity,
               const void* source, const lxcsobj* source_set, size_t length, ub2 flags,
               lxglo* glo) {
  lxloc& results = locale::results(*glo);
  clear_status(*glo);
  results.lxlocbrd = results.lxloccrd = results.lxloccwr = 0;
  // Without room or text the answer is known, and an empty text is no error even without room. A
  // pair with UTF16 goes on, since convert_with_utf16() takes an empty output as a request to
  // measure.
  if ((capacity == 0 || length == 0) && !is_utf16(destination_set) && !is_utf16(source_set)) {
    return locale::fail(*glo, length != 0 ? LX_STATUS_OUTPUT_TOO_SMALL : LX_STATUS_OK);
  }
  // These pairs are settled before request_of() is given the sets, since a Side reads the id of
  // its set.
  if (destination_set == nullptr || source_set == nullptr ||
      (destination_set == source_set && Side(source_set).is(Form::kCommonCode))) {
    return copy_bytes_unconverted(destination, capacity, source, length, *glo);
  }

  Request request = request_of(destination, destination_set, capacity, source, source_set, length);
  // The order decides mixed pairs: ISO 2022 with GB18030 goes to lxg2cnv(). These forms leave here
  // even when both sets are equal, so copy_whole() does not see them.
  if (request.involves(Form::kIso2022)) {
    return lxg2cnv(destination, destination_set, capacity, source, source_set, length, glo);
  }
  if (request.involves(Form::kJapaneseEscape)) {
    return lxg2olcnv(destination, destination_set, capacity, source, source_set, length, glo);
  }
  if (request.involves(Form::kGb18030)) {
    if (const auto written = convert_if_short(request, *glo)) return *written;
    // capacity and length are this call's own copies, so a converter that writes through the
    // pointers leaves the caller's values as they were.
    return lxgbcnv(destination, destination_set, &capacity, nullptr, source, source_set, &length,
                   nullptr, LXG_REPORT_IN_STATUS, glo);
  }
  return convert_whole(request, flags, *glo);
}

size_t lxgcnv(void* destination, const lxcsobj* destination_set, size_t capacity,
              const void* source, const lxcsobj* source_set, size_t length, lxglo* glo) {
  return lxgcnvb(destination, destination_set, capacity, source, source_set, length, 0, glo);
}

size_t lxgConvertToAL32UTF8(void* destination, size_t capacity, const void* source,
                            const lxcsobj* source_set, size_t length, lxglo* glo) {
  // A null source set is copied here, so unlike in lxgcnvb() zero sizes are not looked at first.
  if (source_set == nullptr)
    return copy_bytes_unconverted(destination, capacity, source, length, *glo);
  return lxgcnv(destination, locale::lxdFixedCSHandleAL32UTF8.object(), capacity, source,
                source_set, length, glo);
}
