// Intervals from their SQL text, "-3 12:30:15.25", and from ISO 8601 durations, "P3DT12H30M".
#include <tesselcore/interval_text.h>

#include "datetime/interval.h"
#include "datetime/text/fixed/fixed_text.h"
#include "datetime/text/fixed/interval_fields.h"

namespace tessel::datetime {
namespace {

// A letter of a duration, and the field that the number before it is for; null drops the number.
struct Designator {
  char letter;
  sb4 LdiInter::*member;
};

// The order here is the order that the text must keep. Days are accepted for a year-month
// interval, but their number is dropped.
constexpr Designator kYearMonthDate[] = {
    {'Y', &LdiInter::years}, {'M', &LdiInter::months}, {'D', nullptr}};
// After the T an M means minutes, so these need a list of their own. "P1Y2MT5H" is read as one
// year and two months.
constexpr Designator kYearMonthTime[] = {{'H', nullptr}, {'M', nullptr}, {'S', nullptr}};
constexpr Designator kDaySecondDate[] = {{'D', &LdiInter::days}};
constexpr Designator kDaySecondTime[] = {
    {'H', &LdiInter::hours}, {'M', &LdiInter::minutes}, {'S', &LdiInter::seconds}};

// Fills the caller's interval in place while it moves the reader on, so an error can leave some
// fields set. One object serves one text, as the sign it finds applies to all the numbers after
// it.
class IntervalReader {
 public:
  IntervalReader(FixedReader& reader, LdiInter& interval, const lxhnd& handle)
      : reader_(reader), interval_(interval), months_in_year_(months_in_year(&handle)) {}

  Status read(ub1 type) {
    std::memset(&interval_, 0, sizeof interval_);
    interval_.type = type;
    reader_.skip_blanks();
    // take_sign() returns 1 both for a plus and for no sign, so the plus has to be seen before it
    // is passed. A duration may start with "-P" but not with "+P".
    const bool has_plus = reader_.peek() == '+';
    sign_ = reader_.take_sign();
    if (reader_.take('P')) {
      if (has_plus) return LDI_ERROR_INTERVAL;
      if (type == LDI_YEAR_TO_MONTH) return read_duration(kYearMonthDate, kYearMonthTime);
      if (type == LDI_DAY_TO_SECOND) return read_duration(kDaySecondDate, kDaySecondTime);
    }
    return is_interval_type(type) ? read_sql_form() : Status{LDI_ERROR_INCONSISTENT};
  }

 private:
  // A number that passes is at most 999,999,999, which is why with_sign() can cast it to a signed
  // 32-bit value.
  Status read_number(Digits& number) {
    number = reader_.digits();
    if (number.count == 0) return LDI_ERROR_INTERVAL;
    return number.is_too_long() ? LDI_ERROR_LEADING_PRECISION : 0;
  }
  sb4 with_sign(uint32_t magnitude) const { return sign_ * static_cast<sb4>(magnitude); }
  // The handle decides how many months make a year, so the 12 in the field table is not used here.
  // Both the range check and carry() go through this.
  uint32_t limit_of(const IntervalField& field) const {
    return field.bit == LDI_HOLDS_MONTHS ? months_in_year_ : field.limit;
  }

  Status read_sql_form();
  Status read_duration(std::span<const Designator> date, std::span<const Designator> time);
  Status read_items(std::span<const Designator> allowed);
  Status carry();

  FixedReader& reader_;
  LdiInter& interval_;
  uint32_t months_in_year_;
  int sign_ = 1;
};

// Walks the fields that the type holds, from the leading one down. Each must be present, and only
// the fraction may be left out.
Status IntervalReader::read_sql_form() {
  Digits number;
  bool is_leading = true;
  for (const IntervalField& field : interval_fields(interval_.type)) {
    // A blank separator must be there at least once, and the skip below passes further ones. The
    // other separators may have blanks on both sides, as in "12 : 30".
    const bool is_separated =
        is_leading ||
        (field.separator == ' ' ? reader_.take(' ') : reader_.take_separator(field.separator));
    if (!is_separated) return LDI_ERROR_INTERVAL;
    reader_.skip_blanks();
    if (const Status status = read_number(number)) return status;
    // The leading field is bound only by its count of digits; a later one must be less than one
    // unit of the field before, so 24 hours after days is an error.
    if (!is_leading && number.value >= limit_of(field)) return field.error;
    // Every field carries the sign: "-3 12:30:15" gives -3, -12, -30 and -15.
    interval_.*field.member = with_sign(number.value);
    is_leading = false;
  }
  // Once there is a point, a digit must follow. "25" becomes 25 * 10,000,000 = 250,000,000
  // nanoseconds.
  if (holds(interval_.type, LDI_HOLDS_SECONDS) && reader_.take_separator('.')) {
    if (const Status status = read_number(number)) return status;
    interval_.nanoseconds = with_sign(number.nanoseconds());
  }
  return reader_.only_blanks_remain() ? 0 : LDI_ERROR_INTERVAL;
}

Status IntervalReader::read_duration(std::span<const Designator> date,
                                     std::span<const Designator> time) {
  // Either part may be missing, but not both: "P" fails here for want of a number, and "PT" fails
  // in the next step.
  if (const Status status = reader_.peek() != 'T' ? read_items(date) : 0) return status;
  if (const Status status = reader_.take('T') ? read_items(time) : 0) return status;
  // Unlike the SQL form, a duration may not end in blanks.
  return reader_.at_end() ? carry() : Status{LDI_ERROR_INTERVAL};
}

// One or more numbers, each with one of the designators, in their order.
Status IntervalReader::read_items(std::span<const Designator> allowed) {
  do {
    Digits number;
    if (const Status status = read_number(number)) return status;
    Digits fraction = {};
    // A fraction is taken only in a list that ends in seconds, and narrowing the list to its last
    // entry then makes S the only letter that may follow: "PT1.5H" is an error.
    if (allowed.back().letter == 'S' && reader_.take('.')) {
      if (const Status status = read_number(fraction)) return status;
      allowed = allowed.last(1);
    }
    while (!allowed.empty() && !reader_.take(allowed.front().letter)) allowed = allowed.subspan(1);
    // Letters that were skipped or used are gone from the list, so one that is repeated or out of
    // order ends here, like the H of "PT5M3H".
    if (allowed.empty()) return LDI_ERROR_INTERVAL;
    if (allowed.front().member != nullptr) {
      interval_.*allowed.front().member = with_sign(number.value);
      // Items before the seconds set this to 0, which loses nothing because seconds come last.
      interval_.nanoseconds = with_sign(fraction.nanoseconds());
    }
    allowed = allowed.subspan(1);
  } while (!allowed.empty() && reader_.at_digit());
  return 0;
}

// No sum passes 32 bits: a field has nine digits, and gains at most a twelfth of as many.
Status IntervalReader::carry() {
  const std::span<const IntervalField> fields = interval_fields(interval_.type);
  // Going from the last field to the first lets one carry feed the next: 1 day 23 hours 60 minutes
  // becomes 24 hours, then 2 days. Division truncates toward zero, so a negative interval keeps
  // one sign: -90 minutes gives -1 hour and -30 minutes.
  for (size_t at = fields.size() - 1; at > 0; --at) {
    const auto limit = static_cast<sb4>(limit_of(fields[at]));
    interval_.*fields[at - 1].member += interval_.*fields[at].member / limit;
    interval_.*fields[at].member %= limit;
  }
  // Checked after the carry, which can add a digit: 999,999,999 days and 24 hours come to
  // 1,000,000,000 days.
  return leading_field_fits(interval_, LDI_MAX_PRECISION) ? 0 : LDI_ERROR_LEADING_PRECISION;
}

Status read_interval_units(lxhnd& twin, std::span<const lxuchar> text, ub1 type,
                           LdiInter* interval) {
  // The units are parsed as UTF-8 by the narrow function, with the twin handle and its own
  // globals.
  return read_units(text, [&](const char* utf8, ub4 bytes) {
    return LdiInterFromString(&twin, twin.glo, utf8, bytes, 0, type, interval);
  });
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiInterFromString(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, ub4, ub1 type,
                       LdiInter* interval) {
  // The length is checked before the text is converted or read.
  if (is_too_long(*handle, byte_span(text, length))) return LDI_ERROR_TOO_SMALL;
  return read_fixed_text(*handle, *glo, byte_span(text, length), [&](FixedReader& reader) {
    return IntervalReader(reader, *interval, *handle).read(type);
  });
}

ub4 LdiInterFromStringi(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, ub4 reserved,
                        ub1 type, LdiInter* interval) {
  return LdiInterFromString(handle, glo, text, length, reserved, type, interval);
}

ub4 LdiInterFromStringPrec(const lxhnd* handle, lxglo* glo, const char* text, ub4 length,
                           ub4 reserved, ub1 type, LdiInter* interval, ub1 precision) {
  const Status status = LdiInterFromString(handle, glo, text, length, reserved, type, interval);
  if (status != 0) return status;
  // The whole text is read first, so the interval is already filled when this error is returned.
  return leading_field_fits(*interval, precision) ? 0 : LDI_ERROR_LEADING_PRECISION;
}

ub4 LdiInterFromStringU(const lxhnd* handle, const lxuchar* text, ub4 length, ub4, ub1 type,
                        LdiInter* interval) {
  return with_units(handle, [&](lxhnd& twin) {
    return read_interval_units(twin, {text, length}, type, interval);
  });
}

ub4 LdiInterFromStringarr(const lxhnd* handle, lxglo* glo, ub4 count, const char* const* texts,
                          const ub4* lengths, const ub4*, const ub1* types, LdiArrStatus* statuses,
                          ub4 statuses_size, ub4* failed, ub4 flags, LdiInter* const* intervals) {
  const Column type = column(types, flags, LDI_TEXT_ONE_TYPE);
  // Texts, lengths and intervals are taken by row, while the type goes through column().
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiInterFromString(handle, glo, texts[i], lengths[i], 0, type[i], intervals[i]);
  });
}

ub4 LdiInterFromStringUarr(const lxhnd* handle, const lxuchar* const* texts, const ub4* lengths,
                           ub4 count, const ub4*, const ub1* types, LdiArrStatus* statuses,
                           ub4 statuses_size, ub4* failed, ub4 flags, LdiInter* const* intervals) {
  const Column type = column(types, flags, LDI_TEXT_ONE_TYPE);
  // The rows get their twin handle from run_array_with_units(), so none is set up in the row's own
  // code.
  return run_array_with_units(
      handle, {statuses, statuses_size, failed}, count, flags, [&](lxhnd& twin, ub4 i) {
        return read_interval_units(twin, {texts[i], lengths[i]}, type[i], intervals[i]);
      });
}
