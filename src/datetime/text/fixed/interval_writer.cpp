// Intervals as SQL text, "+03 12:30:15.25", and as ISO 8601 durations, "P3DT12H30M15.25S".
#include <tesselcore/interval_text.h>

#include "base/integers.h"
#include "datetime/text/fixed/fixed_text.h"
#include "datetime/text/fixed/interval_fields.h"

namespace tessel::datetime {
namespace {

// A larger precision is lowered to the maximum without an error, which keeps the later lookups by
// digit count in range.
unsigned capped(ub1 precision) { return std::min<unsigned>(precision, LDI_MAX_PRECISION); }

// What `precision` digits keep of the fraction, in units of the last one.
sb4 kept_fraction(const LdiInter& interval, unsigned precision) {
  // Without seconds in the type the nanoseconds are ignored, whatever they hold.
  if (precision == 0 || !holds(interval.type, LDI_HOLDS_SECONDS)) return 0;
  // The signed divisor keeps the sign. At two digits 250,000,000 gives 25, while -4,000,000 gives
  // 0 and so counts as no fraction.
  return interval.nanoseconds / static_cast<sb4>(fraction_unit(precision));
}

// Needs a type with at least one field, since the leading one is taken without a check;
// LdiInterToString() refuses other types first.
void write_sql_form(FixedWriter& writer, const LdiInter& interval, unsigned precision,
                    unsigned fraction_precision) {
  const std::span<const IntervalField> fields = interval_fields(interval.type);
  // The sign is decided from what will be visible: a negative fraction that is cut to nothing does
  // not make the text negative. One negative field is enough to do so.
  bool is_negative = kept_fraction(interval, fraction_precision) < 0;
  for (const IntervalField& field : fields) is_negative |= interval.*field.member < 0;

  writer.put(is_negative ? '-' : '+');
  // The text has one sign in front, so the fields go out as magnitudes. The precision is the width
  // of the leading field: 3 at precision 2 is written as "03".
  writer.append_decimal(magnitude_of(interval.*fields[0].member), precision);
  for (const IntervalField& field : fields.subspan(1)) {
    writer.put(field.separator);
    // Later fields have two digits, so 5 minutes is "05".
    writer.append_digits(interval.*field.member, 2);
  }
  if (holds(interval.type, LDI_HOLDS_SECONDS)) {
    writer.append_fraction(interval.nanoseconds, fraction_precision);
  }
}

// The first part that is not 0 gives the sign.
void begin_duration(FixedWriter& writer, std::initializer_list<sb4> parts) {
  const sb4* first = std::find_if(parts.begin(), parts.end(), [](sb4 part) { return part != 0; });
  // One sign stands before the P for the whole duration, so append_item() writes magnitudes. Parts
  // of 0 and -5 give "-P".
  writer.append(first != parts.end() && *first < 0 ? "-P" : "P");
}

void append_item(FixedWriter& writer, sb4 field, char designator) {
  writer.append_decimal(magnitude_of(field));
  writer.put(designator);
}

void write_year_month_duration(FixedWriter& writer, const LdiInter& interval) {
  begin_duration(writer, {interval.years, interval.months});
  if (interval.years != 0) append_item(writer, interval.years, 'Y');
  // Months are written even when 0 if there are no years, because a duration needs an item: an
  // empty interval is "P0M", one year is "P1Y".
  if (interval.months != 0 || interval.years == 0) append_item(writer, interval.months, 'M');
}

// Leaves out the parts that are 0, as long as something remains: 3 days is "P3D", 90 seconds left
// uncarried is "PT90S", and an empty interval is "PT0S".
void write_day_second_duration(FixedWriter& writer, const LdiInter& interval, unsigned precision) {
  const sb4 fraction = kept_fraction(interval, precision);
  const bool has_hours_or_minutes = interval.hours != 0 || interval.minutes != 0;
  // An empty duration is written as no seconds.
  const bool has_seconds =
      interval.seconds != 0 || fraction != 0 || (interval.days == 0 && !has_hours_or_minutes);

  // The fraction passed here is the one already cut, so digits that are not written cannot give a
  // minus sign.
  begin_duration(writer,
                 {interval.days, interval.hours, interval.minutes, interval.seconds, fraction});
  if (interval.days != 0) append_item(writer, interval.days, 'D');
  // The T must come before the first time item and is left out if there is none.
  if (has_hours_or_minutes || has_seconds) writer.put('T');
  if (interval.hours != 0) append_item(writer, interval.hours, 'H');
  if (interval.minutes != 0) append_item(writer, interval.minutes, 'M');
  if (!has_seconds) return;
  // Seconds of 0 are written when a fraction follows, as in "PT0.25S".
  writer.append_decimal(magnitude_of(interval.seconds));
  // A fraction that is cut to 0 loses its point as well; otherwise it has all `precision` digits,
  // so a quarter at precision 4 is ".2500".
  if (fraction != 0) writer.append_fraction(interval.nanoseconds, precision);
  writer.put('S');
}

Status write_interval_units(lxhnd& twin, const LdiInter* interval, ub1 precision,
                            ub1 fraction_precision, std::span<lxuchar> text, ub4* length) {
  // The narrow function writes UTF-8 into the room that write_units() provides, under the twin
  // handle.
  return write_units(text, length, [&](char* utf8, ub4 room, ub4* bytes) {
    return LdiInterToString(&twin, twin.glo, interval, precision, fraction_precision, utf8, room,
                            bytes);
  });
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiInterToString(const lxhnd* handle, lxglo* glo, const LdiInter* interval, ub1 precision,
                     ub1 fraction_precision, char* text, ub4 size, ub4* length) {
  // This must come before the writing, as the SQL form needs a leading field to start from.
  if (!is_interval_type(interval->type)) return LDI_ERROR_INCONSISTENT;
  FixedWriter writer;
  write_sql_form(writer, *interval, capped(precision), capped(fraction_precision));
  // The text is built in full before the caller's buffer is touched, so a buffer that is too small
  // gets no partial text.
  return writer.deliver(*handle, *glo, mutable_byte_span(text, size), *length);
}

ub4 LdiInterToStringi(const lxhnd* handle, lxglo* glo, const LdiInter* interval, ub1 precision,
                      ub1 fraction_precision, char* text, ub4 size, ub4* length) {
  return LdiInterToString(handle, glo, interval, precision, fraction_precision, text, size, length);
}

// Takes no leading precision, because a duration's numbers are not padded to a width.
ub4 LdiInterToStringISO(const lxhnd* handle, lxglo* glo, const LdiInter* interval,
                        ub1 fraction_precision, char* text, ub4 size, ub4* length) {
  FixedWriter writer;
  if (interval->type == LDI_YEAR_TO_MONTH) {
    write_year_month_duration(writer, *interval);
  } else if (interval->type == LDI_DAY_TO_SECOND) {
    write_day_second_duration(writer, *interval, capped(fraction_precision));
  } else {
    // Only the two types above have a duration form here; any other type is refused with the
    // target and its length untouched.
    return LDI_ERROR_FIELD_NOT_FOUND;
  }
  return writer.deliver(*handle, *glo, mutable_byte_span(text, size), *length);
}

ub4 LdiInterToStringU(const lxhnd* handle, const LdiInter* interval, ub1 precision,
                      ub1 fraction_precision, lxuchar* text, ub4 size, ub4* length) {
  return with_units(handle, [&](lxhnd& twin) {
    return write_interval_units(twin, interval, precision, fraction_precision, {text, size},
                                length);
  });
}

ub4 LdiInterToStringarr(const lxhnd* handle, lxglo* glo, ub4 count,
                        const LdiInter* const* intervals, const ub1* precisions,
                        const ub1* fraction_precisions, char* const* texts, const ub4* sizes,
                        LdiArrStatus* statuses, ub4* lengths, ub4 statuses_size, ub4* failed,
                        ub4 flags) {
  const Column leading = column(precisions, flags, LDI_TEXT_ONE_PRECISION);
  const Column fraction = column(fraction_precisions, flags, LDI_TEXT_ONE_FRACTION_PRECISION);
  // Each row has its own size and its own place in `lengths`; the two precisions go through
  // column().
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiInterToString(handle, glo, intervals[i], leading[i], fraction[i], texts[i], sizes[i],
                            &lengths[i]);
  });
}

ub4 LdiInterToStringUarr(const lxhnd* handle, ub4 count, const LdiInter* const* intervals,
                         const ub1* precisions, const ub1* fraction_precisions,
                         lxuchar* const* texts, const ub4* sizes, LdiArrStatus* statuses,
                         ub4* lengths, ub4 statuses_size, ub4* failed, ub4 flags) {
  const Column leading = column(precisions, flags, LDI_TEXT_ONE_PRECISION);
  const Column fraction = column(fraction_precisions, flags, LDI_TEXT_ONE_FRACTION_PRECISION);
  // The same rows as in the narrow array function, but each goes through the twin handle that is
  // passed in.
  return run_array_with_units(
      handle, {statuses, statuses_size, failed}, count, flags, [&](lxhnd& twin, ub4 i) {
        return write_interval_units(twin, intervals[i], leading[i], fraction[i],
                                    {texts[i], sizes[i]}, &lengths[i]);
      });
}
