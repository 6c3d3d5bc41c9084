// The entry points for the Japanese escape-sequence sets (see stateful/japanese_escape.h).
#include <tesselcore/convert_special.h>

#include "convert/loop/copy.h"
#include "convert/loop/piece.h"
#include "convert/stateful/japanese_escape.h"

namespace escape = tessel::convert::japanese_escape;

// These take their values from the converter's own constants, so a state that a caller compares
// with them matches what the converter uses.
const ub1 LXCS2_ASCII_JISROMAN = escape::kAscii;
const ub1 LXCS2_JISX0208 = escape::kJisX0208;
const ub1 LXCS2_JISX0212 = escape::kJisX0212;
const ub1 LXCS2_HALF_WIDTH_KATAKANA = escape::kKatakana;
const ub1 LXCS2_SEQUENCE_INCOMPLETE = 10;
const ub1 LXCS2_INVALID_SEQUENCE = 11;

namespace tessel::convert {
namespace {

constexpr size_t kUnit = sizeof(lxuchar);

// Clears the status before testing the sets, so a refusal is what the caller finds there. The
// entry points then return 0 without touching their arguments.
bool admit_sets(const lxdcs* to, const lxdcs* from, lxglo& glo) {
  clear_status(glo);
  if (has_unicode_values(to) && has_unicode_values(from)) return true;
  return locale::fail<bool>(glo, LX_STATUS_BAD_CHARSET);
}

// Compares ids, so two objects with the same id count as one set and their text is copied.
bool is_one_set(const Request& request) { return request.to.set().id() == request.from.set().id(); }

// Copies in units of one byte, with no regard to character boundaries. The status is set even when
// everything fits, which tells the caller that no conversion took place.
Amounts copy_unconverted(const Request& request, lxglo& glo) {
  const Amounts copied = copy_units(request.out, request.in, 1);
  locale::set_status(glo, LX_STATUS_COPIED_UNCONVERTED);
  locale::results(glo).lxloccrd = report_amounts(copied, glo);
  return copied;
}

// Goes on past whatever is faulty in the source, and leaves status 10 if a sequence was.
Amounts convert_past_faults(const Request& request, lxglo& glo) {
  Transcoder transcoder(request, {}, glo);
  Stop stop = transcoder.run_to_end();
  // Resumes for the escape-sequence sets alone; with another source the first stop is final. A
  // pass either skips at least one byte or sets a stop that ends the loop.
  while (request.from.is(Form::kJapaneseEscape) &&
         (stop == Stop::kCut || stop == Stop::kBadEscape)) {
    const ByteSpan rest = transcoder.rest();
    if (rest[0] == kEscape) {
      locale::set_status(glo, LXG_STATUS_BAD_ESCAPE);
      // The search begins after the faulty escape byte, so the loop moves on. With ESC x y ESC z
      // left, three bytes are dropped and the next run starts at the second ESC; x and y are not
      // converted.
      transcoder.skip(std::find(rest.begin() + 1, rest.end(), kEscape) - rest.begin());
      stop = transcoder.run();
    } else if (transcoder.write_value(kReplacementCharacter, 1)) {  // half of a two-byte code
      transcoder.skip(rest.size());
      stop = Stop::kEnd;
    } else {
      // The replacement had no room, so the half code stays unread and the output is reported as
      // full.
      stop = Stop::kFull;
    }
  }
  // Closing comes before the amounts are taken, so that what it writes is counted.
  transcoder.close();
  transcoder.report(stop);
  report_amounts(transcoder.amounts(), glo);
  return transcoder.amounts();
}

// Why the source does not convert, or LX_STATUS_OK, also for half a unit at its end. It looks no
// further than the room can take, so that resuming a long text costs what it converts.
ub4 fault_within_reach(const Request& request, lxglo& glo) {
  // Reads the source into a measuring output, so nothing is written. A room of 10 bytes allows 11
  // characters to be read, and a fault beyond them is left for a later call.
  const Request rehearsal{Side::native(), measuring(), request.from, request.in};
  Transcoder reader(rehearsal, {}, glo, {.source = request.out.size() + 1});
  const Stop stop = reader.run();
  if (stop == Stop::kBadEscape) return LXG_STATUS_BAD_ESCAPE;
  if (stop != Stop::kCut || request.from.is_in_units()) return LX_STATUS_OK;
  // In a set without escape sequences a cut character refuses the whole text.
  if (!request.from.is(Form::kJapaneseEscape)) return LX_STATUS_CUT_CHARACTER;
  // Half a two-byte code passes, because convert_past_faults puts a replacement character in its
  // place. An escape sequence that breaks off does not.
  return reader.rest()[0] == kEscape ? ub4{LXG_STATUS_BAD_ESCAPE} : ub4{LX_STATUS_OK};
}

// The common body of the three piecewise entry points. When the sets are refused it returns 0 and
// leaves source and length where they were.
size_t convert_escaped_piece(void* destination, const lxdcs* to, ub4 capacity, const ub1** source,
                             const lxdcs* from, ub4* length, lxglo& glo) {
  if (!admit_sets(to, from, glo)) return 0;
  const Request request = request_of(destination, to, capacity, *source, from, *length);
  if (is_one_set(request)) return Piece{copy_unconverted(request, glo)}.advance(source, length);
  // The mode is LXG_PIECE_MORE whatever the caller asked for, so a cut character at the end is
  // kept in the area. lxg2olcvp looks at its own mode afterwards.
  const PieceRules rules{.mode = LXG_PIECE_MORE, .closes_every_piece = true, .splits = false};
  const Piece piece = convert_piece(request, rules, glo);
  locale::results(glo).lxlocbrd = request.from.has_escapes() ? piece.amounts.characters : 0;
  locale::results(glo).lxloccwr = piece.amounts.characters;
  return piece.advance(source, length);
}

}  // namespace
}  // namespace tessel::convert

using namespace tessel;
using namespace tessel::convert;

// Converts a whole text. A fault found by the rehearsal gives 0 before anything is written, but
// text that stays in one set is copied before that check and is not examined.
size_t lxg2olcnv(void* destination, const lxcsobj* destination_set, size_t capacity,
                 const void* source, const lxcsobj* source_set, size_t length, lxglo* glo) {
  if (!admit_sets(destination_set, source_set, *glo)) return 0;
  const Request request =
      request_of(destination, destination_set, capacity, source, source_set, length);
  if (is_one_set(request)) return copy_unconverted(request, *glo).written;
  if (const ub4 fault = fault_within_reach(request, *glo); fault != LX_STATUS_OK) {
    // Reports zero amounts, so that those of an earlier call do not remain beside the failure.
    report_amounts({}, *glo);
    return locale::fail(*glo, fault);
  }
  return convert_past_faults(request, *glo).written;
}

ub4 lxg2olt2u(lxuchar* destination, ub4 capacity, const void* source, const lxcsobj* source_set,
              ub4 length, ub2 /*flags*/, lxglo* glo) {
  const Side to = Side::native();
  if (!admit_sets(to.set().object(), source_set, *glo)) return 0;
  if (capacity == 0) locale::set_status(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  const Amounts used =
      convert_past_faults(request_of(destination, to, capacity, source, source_set, length), *glo);
  // Set after the conversion, so that the character count is what remains in this field.
  locale::results(*glo).lxlocbrd = used.characters;
  return used.written;
}

// The source is counted in units but request_of takes bytes, hence the factor kUnit.
ub4 lxg2olu2t(void* destination, const lxcsobj* destination_set, ub4 capacity,
              const lxuchar* source, ub4 units, ub2 /*flags*/, lxglo* glo) {
  const Side from = Side::native();
  if (!admit_sets(destination_set, from.set().object(), *glo)) return 0;
  const Amounts used = convert_past_faults(
      request_of(destination, destination_set, capacity, source, from, units * kUnit), *glo);
  locale::results(*glo).lxlocbrd = used.characters;
  return used.written;
}

size_t lxg2olcvp(void* destination, const lxcsobj* destination_set, ub4 capacity,
                 const ub1** source, const lxcsobj* source_set, ub4* length, ub2 mode, lxglo* glo) {
  const size_t written = convert_escaped_piece(destination, destination_set, capacity, source,
                                               source_set, length, *glo);
  // Bytes still kept after the last piece mean that the text ends inside a character. The status
  // changes only if it is still OK, so that an earlier fault is not hidden.
  const bool keeps_cut = locale::results(*glo).lxlocnst.lxgstslen != 0;
  if (mode != LXG_PIECE_MORE && keeps_cut && locale::status(*glo) == LX_STATUS_OK) {
    locale::set_status(*glo, LX_STATUS_CUT_CHARACTER);
  }
  return written;
}

ub4 lxg2olcvpt2u(lxuchar* destination, ub4 capacity, const ub1** source, const lxcsobj* source_set,
                 ub4* length, ub2 /*flags*/, lxglo* glo) {
  return convert_escaped_piece(destination, Side::native().set().object(), capacity, source,
                               source_set, length, *glo);
}

// Leaves the scratch buffer alone; the conversion goes straight from source to destination.
ub4 lxg2olcvpu2t(const ub1** source, const lxcsobj* source_set, ub4* length, void* destination,
                 const lxcsobj* destination_set, ub4 capacity, lxuchar* /*scratch*/,
                 ub4 /*scratch_units*/, ub2 /*flags*/, lxglo* glo) {
  return convert_escaped_piece(destination, destination_set, capacity, source, source_set, length,
                               *glo);
}
