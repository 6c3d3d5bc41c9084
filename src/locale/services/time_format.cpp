// strftime in a handle's language and character set.
#include <tesselcore/locale.h>
#include <tesselcore/locale_text.h>
#include <tesselcore/text_cursor.h>
#include <tesselcore/text_string.h>

#include <cstdlib>
#include <ctime>

#include "base/decimal.h"
#include "base/integers.h"
#include "locale/format/switched_run.h"
#include "locale/format/territory.h"
#include "locale/handle/item_text.h"
#include "locale/handle/texts.h"
#include "locale/shortfall.h"

namespace tessel::locale {
namespace {

// Size of the stack buffers that hold one converted word, number or territory pattern.
constexpr size_t kLongestPiece = 255;
// The territory's date-time pattern may use its date and time patterns, but nothing may use itself.
constexpr int kDeepestPattern = 2;

// The functions that write return false when the formatting cannot go on.
class TimeFormatter {
 public:
  // The handle comes from the output cursor, so the cursor has to be opened before a formatter is
  // made on it.
  TimeFormatter(lxmcur& out, size_t room, const tm& time, lxglo& glo)
      : out_(out), handle_(*out.handle), room_(room), time_(time), glo_(glo) {}

  // Also leaves the status and the counts.
  bool run(const void* pattern) {
    const ByteSpan text = terminated_text(pattern, handle_);
    const size_t room = room_;
    charset_ = charset_of(handle_, glo_);
    if (charset_ == nullptr) return false;
    const ShortfallWatch watch(glo_);
    const bool done = format(text);
    // Set only now, since the steps of format change the status as they go. A finished run can
    // still carry LX_STATUS_INVALID_ARGUMENT, if a directive was replaced by '?'. An unfinished
    // one means a full output, unless a territory's pattern was at fault.
    set_status(glo_, done || malformed_pattern_ ? outcome_ : ub4{LX_STATUS_OUTPUT_TOO_SMALL});
    results(glo_).lxlocbrd = text.size() + 1;
    results(glo_).lxlocbwr = room - room_;
    // Must follow set_status: if some step lacked data, report puts that step's status in place of
    // the one just stored and turns the result into a failure.
    return !watch.report() && done;
  }

 private:
  bool format(ByteSpan pattern) {
    lxmcur in;
    lxmcpen(pattern.data(), pattern.size(), &in, &handle_, &glo_);
    while (!LXMCUR_AT_END(&in)) {
      // A switched run is copied whole before any look for '%', so a byte in it that happens to
      // equal '%' does not start a directive.
      const size_t run =
          switched_run_length(charset_, byte_span(in.position, LXMCUR_REMAINING(&in)));
      if (run != 0) {
        if (!write_bytes(byte_span(in.position, run), 1)) return false;
        in.position += run;
        continue;
      }
      if (basic_character(in) != '%') {
        if (!copy_character(in)) return false;
        continue;
      }
      lxmfwdx(&in, &glo_);
      // When the pattern ends right after '%', this is 0, which no directive matches, so the
      // output gets a '?'.
      const uint16_t directive = basic_character(in);
      lxmfwdx(&in, &glo_);
      if (!write_directive(directive)) return false;
    }
    return true;
  }

  // The Unicode value of a character of one byte; otherwise 0.
  uint16_t basic_character(const lxmcur& in) const {
    if (LXMCUR_AT_END(&in) || in.shifted != 0 || has_16bit_units(handle_)) return 0;
    return handle_.class_table == 0 ? *in.position : charset_->lxdcsusw[*in.position];
  }

  // One byte of the room is held back. Nothing written has two meanings, told apart by the status:
  // the output is full, which stops the run, or the character is incomplete, which ends the
  // pattern without an error.
  bool copy_character(lxmcur& in) {
    if (room_ == 0) return false;
    const size_t written = lxoCpChar(&out_, room_ - 1, &in, LX_UNBOUNDED, 0, &glo_);
    room_ -= written;
    if (written != 0 || status(glo_) == LX_STATUS_OUTPUT_TOO_SMALL) return written != 0;
    in.position = in.start + in.length;  // a character that the end of the pattern cut
    return true;
  }

  bool write_directive(uint16_t directive) {
    switch (directive) {
      case 'a': return write_word(LX_ITEM_DAY_ABBREVIATION, time_.tm_wday, 7);
      case 'A': return write_word(LX_ITEM_DAY, time_.tm_wday, 7);
      case 'b': return write_word(LX_ITEM_MONTH_ABBREVIATION, time_.tm_mon, 12);
      case 'B': return write_word(LX_ITEM_MONTH, time_.tm_mon, 12);
      // The item after LX_ITEM_AM serves for the hours from 12 on, so 11 picks the first and 12
      // the second.
      case 'p': return write_word(LX_ITEM_AM, time_.tm_hour < 12 ? 0 : 1, 2);
      case 'c': return write_pattern(kDateTimePatternItem);
      case 'x': return write_pattern(kDatePatternItem);
      case 'X': return write_pattern(kTimePatternItem);
      case '%': return write_sign('%');
      default: return write_numeric_directive(directive);
    }
  }

  // The sums are done in 64 bits, so that adding 1 or 1900 to an extreme tm field cannot overflow
  // an int.
  bool write_numeric_directive(uint16_t directive) {
    const int64_t day_of_year = time_.tm_yday;
    const int64_t day_of_week = time_.tm_wday;
    switch (directive) {
      case 'd': return write_number(time_.tm_mday, 2);
      // Not the date that C's strftime writes for %D: this is the day of the month with a space
      // for its leading zero, as " 5".
      case 'D': return write_number(time_.tm_mday, 2, ' ');
      case 'H': return write_number(time_.tm_hour, 2);
      // Hours 0 and 12 both show as 12, and 13 as 01.
      case 'I': return write_number(time_.tm_hour % 12 == 0 ? 12 : time_.tm_hour % 12, 2);
      case 'j': return write_number(day_of_year + 1, 3);
      case 'm': return write_number(int64_t{time_.tm_mon} + 1, 2);
      case 'M': return write_number(time_.tm_min, 2);
      case 'S': return write_number(time_.tm_sec, 2);
      // Weeks start on Sunday, and days before the first Sunday are in week 0. For day 10 of the
      // year, a Tuesday, 10 / 7 is 1 and 2 <= 3 adds one, giving 02.
      case 'U': return write_number(day_of_year / 7 + (day_of_week <= day_of_year % 7 ? 1 : 0), 2);
      case 'w': return write_number(day_of_week, 1);
      // Weeks start on Monday, so the weekday is renumbered with Monday as 0 and Sunday as 6. Day
      // 10, a Sunday, gives (17 - 6) / 7, which is 01.
      case 'W': return write_number((day_of_year + 7 - (day_of_week + 6) % 7) / 7, 2);
      case 'y': return write_number(time_.tm_year % 100, 2);
      case 'Y': return write_number(int64_t{time_.tm_year} + 1900, 4);
      default: return write_unknown();
    }
  }

  // The last `digits` digits, with `padding` for a leading zero.
  bool write_number(int64_t value, size_t digits, uint16_t padding = '0') {
    // Room for a sign and four digits, so `digits` must not exceed 4. The sign is always stored,
    // and skipped below unless the value is negative: 7 in two digits is held as "-07" and written
    // as "07".
    uint16_t units[5] = {'-'};
    store_decimal(units + 1, magnitude_of(value), digits);
    if (units[1] == '0') units[1] = padding;
    return write_units(UnitSpan(units, digits + 1).subspan(value < 0 ? 0 : 1), 1);
  }

  bool write_word(ub4 first_item, int number, int count) {
    // The tm fields come from the caller unchecked. A month of 12, say, would otherwise select an
    // item beyond the months.
    if (number < 0 || number >= count) return write_unknown();
    return write_units(date_word(handle_, first_item + number, glo_));
  }

  bool write_sign(uint16_t sign) { return write_units({&sign, 1}); }

  // The caller's own pattern goes on after a mistake; the territory's does not.
  bool write_unknown() {
    outcome_ = LX_STATUS_INVALID_ARGUMENT;
    if (!write_sign('?')) return false;
    // Reached only if the '?' fitted, so a full output is still reported as that. Inside a
    // territory's pattern the false travels up through every level of format and ends the run.
    malformed_pattern_ = depth_ != 0;
    return !malformed_pattern_;
  }

  bool write_pattern(TerritoryItem item) {
    // From the caller's %c the date-time pattern runs at depth 1, and a %x in it at depth 2.
    // Another pattern directive there is refused, which ends even a pattern that names itself.
    if (depth_ == kDeepestPattern) return write_unknown();
    uint8_t pattern[kLongestPiece];
    const size_t length =
        convert_units(pattern, charset_, territory_text(handle_, item, glo_), glo_);
    ++depth_;
    const bool done = format({pattern, length});
    --depth_;
    return done;
  }

  // Leaves at least `spare` bytes of the room.
  bool write_units(UnitSpan units, size_t spare = 0) {
    uint8_t text[kLongestPiece];
    return write_bytes({text, convert_units(text, charset_, units, glo_)}, spare);
  }

  bool write_bytes(ByteSpan text, size_t spare) {
    // Keeps the subtraction below from wrapping round.
    if (room_ < spare) return false;
    room_ -= lxoCpToOp(&out_, room_ - spare, text.data(), text.size(), LX_TEXT_RAW, &glo_);
    // Success means that all of the text was taken. The count must be read before another call on
    // the area replaces it. The room has already shrunk by whatever was written, even if the text
    // was cut.
    return results(glo_).lxlocbrd == text.size();
  }

  lxmcur& out_;
  const lxhnd& handle_;
  const lxdcs* charset_ = nullptr;
  size_t room_;
  const tm& time_;
  lxglo& glo_;
  // 0 in the caller's own pattern, and one more for each territory pattern being expanded.
  int depth_ = 0;
  ub4 outcome_ = LX_STATUS_OK;
  bool malformed_pattern_ = false;
};

}  // namespace
}  // namespace tessel::locale

using namespace tessel::locale;

// Appends at the cursor and writes no terminator. A result of 0 can also mean that the pattern
// produced nothing; the status tells the difference.
size_t lxisftx(lxmcur* out, size_t room, const void* pattern, const tm* time, ub4 /*unused*/,
               lxglo* glo) {
  return TimeFormatter(*out, room, *time, *glo).run(pattern) ? results(*glo).lxlocbwr : 0;
}

size_t lxhsftime(void* out, size_t size, const void* pattern, const tm* time, const lxhnd* handle,
                 lxglo* glo) {
  lxmcur cursor;
  lxmopen(out, size, &cursor, handle, glo, true);
  if (!TimeFormatter(cursor, size, *time, *glo).run(pattern)) return 0;
  const size_t terminator = terminator_width(*handle);
  // The test covers what the shifted state needs as well as the terminator, and so must come
  // before lxmwclose and the terminator's bytes are written.
  if (LXMCUR_REMAINING(&cursor) < cursor.shifted + terminator)
    return fail(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  lxmwclose(&cursor);
  cursor.position[0] = cursor.position[terminator - 1] = 0;
  // The position was not moved past the terminator, so the length leaves it out.
  return LXMCUR_OFFSET(&cursor);
}
