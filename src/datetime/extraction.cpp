// EXTRACT from a date-time value, and the name of a zone.
#include <tesselcore/datetime.h>
#include <tesselcore/datetime_text.h>
#include <tesselcore/interval_text.h>

#include <bit>

#include "base/byte_writer.h"
#include "base/bytes.h"
#include "base/integers.h"
#include "datetime/array_form.h"
#include "datetime/numbers.h"
#include "datetime/region.h"
#include "datetime/text/twin.h"

namespace tessel::datetime {
namespace {

// A name, an abbreviation or an offset, in ASCII.
using ZoneText = char[256];

// The tests below rely on field codes that are single bits in rising order: date, then time, then
// zone. Zero and a mask of several fields fail the first test, so LdiDateExtract can later compare
// codes by size.
bool has_field(LdiDateType type, LdiDateField field) {
  if (!std::has_single_bit(field) || field > LDI_FIELD_ZONE_OFFSET) return false;
  if (field <= LDI_FIELD_DAY) return has_date(type);
  if (field <= LDI_FIELD_NANOSECONDS) return has_time(type);
  // has_zone does not cover TIMESTAMP_LTZ, but move_into_session has already placed such a value
  // in the zone of the session, so its zone fields can be asked for.
  return has_zone(type) || type == LDI_TIMESTAMP_LTZ;
}

// Changes `value` in place, so callers pass a copy. Types other than TIMESTAMP_LTZ come back
// untouched and need no session. refresh_offset gets the session before LdiTimeZoneAdjust uses it,
// so the two calls must keep this order.
Status move_into_session(LdiDate& value, LdiTZInter* session, const ltzfile* zones) {
  if (value.type != LDI_TIMESTAMP_LTZ) return 0;
  if (session == nullptr) return LDI_ERROR_INCONSISTENT;
  if (const Status status = refresh_offset(zones, value, *session)) return status;
  const Status status = LdiTimeZoneAdjust(&value, session, &value, zones);
  // It refuses only a time that the session's own clocks skipped. That is seen as it is printed.
  return status == LDI_ERROR_INCONSISTENT ? follow_clocks(zones, value) : status;
}

Number numeric_field(const LdiDate& value, LdiDateField field) {
  switch (field) {
    case LDI_FIELD_YEAR: return Number(value.year);
    case LDI_FIELD_MONTH: return Number(value.month);
    case LDI_FIELD_DAY: return Number(value.day);
    case LDI_FIELD_HOUR: return Number(value.hour);
    case LDI_FIELD_MINUTE: return Number(value.minute);
    // The second includes its fraction, while the nanoseconds field yields the same fraction as a
    // whole number.
    case LDI_FIELD_SECOND: return seconds_with_fraction(value.second, value.nanoseconds);
    case LDI_FIELD_NANOSECONDS: return Number(value.nanoseconds);
    case LDI_FIELD_ZONE_HOUR: return Number(value.zone_hour);
    // Only the zone minute can arrive here: has_field has refused unknown codes, and the caller
    // sends the text fields elsewhere.
    default: return Number(value.zone_minute);
  }
}

// A type with a zone holds UTC fields, which name one instant and so one set of rules. The other
// branch serves TIMESTAMP_LTZ, whose fields are wall-clock time by now. A wall clock can show the
// same time twice when clocks go back, so the value's own offset decides which rules apply.
Status find_abbreviation(const LdiDate& value, const ltzfile* zones, ZoneText& text) {
  Rules rules;
  if (has_zone(value.type)) {
    if (const Status status = find_instant(zones, value.region, value, rules)) return status;
  } else {
    WallClock found;
    if (const Status status = find_wall_clock(zones, value.region, value, found)) return status;
    rules = found.preferring(offset_of(value));
  }
  // `text` is a reference to an array, so sizeof gives the full 256 bytes and not the size of a
  // pointer.
  return zone_error(timezone::copy_text(nullptr, nullptr, rules.abbreviation, text, sizeof text));
}

// Both callers deal with region 0 before they come here, since 0 stands for a plain offset without
// a name.
Status find_name(ub2 region, const ltzfile* zones, ZoneText& text) {
  return zone_error(ltzName(nullptr, nullptr, zones, region, text, sizeof text));
}

Status text_field(const LdiDate& value, LdiDateField field, const ltzfile* zones, ZoneText& text) {
  // Answered before the region is looked at, because an offset exists with or without one. Hours
  // of -3 and minutes of -30 give -03:30.
  if (field == LDI_FIELD_ZONE_OFFSET) {
    ByteWriter offset(text);
    // The sign is taken from both parts, since an offset such as -00:30 has zero hours and shows
    // its sign only in the minutes.
    offset.put(offset_sign(value.zone_hour, value.zone_minute));
    offset.append_decimal(magnitude_of(value.zone_hour), 2);
    offset.put(':');
    offset.append_decimal(magnitude_of(value.zone_minute), 2);
    offset.terminate();
    return 0;
  }
  // A value with a bare offset is no error here: it gets a fixed text, and the zone file is not
  // read.
  if (value.region == 0) {
    copy_terminated(text, field == LDI_FIELD_ZONE_REGION ? "UNKNOWN" : "UNK");
    return 0;
  }
  return field == LDI_FIELD_ZONE_REGION ? find_name(value.region, zones, text)
                                        : find_abbreviation(value, zones, text);
}

// Decides whether the byte branch of deliver needs room for a closing zero; the UTF-16 branch does
// not look at it. Without that zero the caller must go by the length.
enum class Terminator { kOnlyInUtf16, kAlways };

// These texts are single bytes in every set but UTF-16, and never leave a set shifted. `length` is
// the size of `out` on entry.
Status deliver(const lxhnd* handle, lxglo* glo, ZoneText& text, Terminator terminator, void* out,
               ub4& length) {
  const auto text_length = static_cast<ub4>(std::strlen(text));
  if (handle != nullptr && locale::has_16bit_units(*handle)) {
    // Kept apart from `length`, so that a failed conversion leaves the caller's size as it was.
    ub4 written;
    const Status status = convert_whole(lxhci2h(LX_CHARSET_UTF8, glo), byte_span(text, text_length),
                                        locale::charset_of(*handle, *glo),
                                        mutable_byte_span(out, length), written, *glo);
    if (status == 0) length = written;
    return status;
  }
  // The closing zero counts towards the room needed but not towards the length returned. UNK needs
  // 3 bytes with kOnlyInUtf16 and 4 with kAlways, and both return 3. If the room is short, neither
  // `out` nor `length` changes.
  const ub4 needed = text_length + (terminator == Terminator::kAlways ? 1 : 0);
  if (needed > length) return LDI_ERROR_TOO_SMALL;
  // Converts the local text before it is copied. The closing zero lies outside the converted
  // length and is copied as it is.
  ltzAscEbcConvert(handle, glo, text, text_length);
  copy_bytes(out, byte_span(text, needed));
  length = text_length;
  return 0;
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

// Numeric fields go to `number`, zone texts to `text`. For a text, `length` must hold the size of
// the buffer on entry and receives the length written, so it has to be set again before each call.
ub4 LdiDateExtract(const lxhnd* handle, lxglo* glo, const LdiDate* value, LdiDateField field,
                   ub1* number, ub4* length, void* text, LdiTZInter* session,
                   const ltzfile* zones) {
  LdiDate seen = *value;
  // Runs before the field is checked, as the session zone may change even the day or the year. A
  // TIMESTAMP_LTZ without a session therefore fails whatever field is asked for.
  if (const Status status = move_into_session(seen, session, zones)) return status;
  if (!is_date_time_type(seen.type)) return LDI_ERROR_TYPE;
  if (!has_field(seen.type, field)) return LDI_ERROR_FIELD_NOT_FOUND;
  if (field < LDI_FIELD_ZONE_ABBREVIATION) {
    write_number(numeric_field(seen, field), number, length);
    return 0;
  }
  ZoneText found;
  if (const Status status = text_field(seen, field, zones, found)) return status;
  return deliver(handle, glo, found, Terminator::kOnlyInUtf16, text, *length);
}

ub4 LdiDateExtractarr(const lxhnd* handle, lxglo* glo, ub4 count, const LdiDate* const* values,
                      const LdiDateField* fields, ub1* const* numbers, ub4* lengths,
                      void* const* texts, LdiTZInter* const* sessions, LdiArrStatus* statuses,
                      ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones) {
  // These two columns get no flags, so each element has its own target. Sessions and fields follow
  // the caller's flags and may be shared by all elements.
  const OptionalColumn number(numbers, 0, 0);
  const OptionalColumn text(texts, 0, 0);
  const OptionalColumn session(sessions, flags, LDI_EXTRACT_ONE_SESSION_ZONE);
  const auto field = column(fields, flags, LDI_EXTRACT_ONE_FIELD);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    // Each entry of `lengths` is both input and output, so entries for text fields must hold their
    // buffer sizes beforehand.
    return LdiDateExtract(handle, glo, values[i], field[i], number[i], &lengths[i], text[i],
                          session[i], zones);
  });
}

ub4 LdiDateExtractTZ(const lxhnd*, lxglo*, const LdiDate* value, LdiTZInter* out,
                     LdiTZInter* session, const ltzfile* zones) {
  // Success without a result: `out` is left as it was, so the caller must check the type before
  // reading it.
  if (value->type == LDI_TIME || value->type == LDI_TIMESTAMP) return 0;
  LdiDate seen = *value;
  if (const Status status = move_into_session(seen, session, zones)) return status;
  *out = zone_of(seen);
  // Drops the region and leaves a plain offset, the one in force for this value, even if the value
  // names a region.
  out->region = 0;
  return 0;
}

ub4 LdiDateExtractTZarr(const lxhnd* handle, lxglo* glo, ub4 count, const LdiDate* const* values,
                        LdiTZInter* const* outs, LdiTZInter* const* sessions,
                        LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags,
                        const ltzfile* zones) {
  const OptionalColumn session(sessions, flags, LDI_EXTRACT_ONE_SESSION_ZONE);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiDateExtractTZ(handle, glo, values[i], outs[i], session[i], zones);
  });
}

// A zone without a region is printed as an offset by LdiInterToTZ. A named one is written only
// after both its name and its rules are found, so `out` is untouched if either lookup fails.
ub4 LdiInterToTN(const lxhnd* handle, lxglo* glo, const LdiTZInter* zone, void* out, ub4 size,
                 const ltzfile* zones) {
  if (!is_zone_type(zone->type)) return LDI_ERROR_INTERVAL;
  if (zone->region == 0) return LdiInterToTZ(handle, glo, zone, static_cast<char*>(out), size);
  ZoneText name;
  if (const Status status = find_name(zone->region, zones, name)) return status;
  // A name without rules is no zone; one with rules can place any time.
  timezone::ZoneEntry rules;
  if (const ub4 status = timezone::find_rules(zones, zone->region, rules))
    return zone_error(status);
  // `size` is a copy, so the length that deliver stores in it is lost to the caller. The closing
  // zero is what marks the end of the name.
  return deliver(handle, glo, name, Terminator::kAlways, out, size);
}

ub4 LdiInterToTNarr(const lxhnd* handle, lxglo* glo, const LdiTZInter* const* values, ub4 count,
                    void* const* outs, const ub4* sizes, LdiArrStatus* statuses, ub4 statuses_size,
                    ub4* failed, ub4 flags, const ltzfile* zones) {
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiInterToTN(handle, glo, values[i], outs[i], sizes[i], zones);
  });
}
