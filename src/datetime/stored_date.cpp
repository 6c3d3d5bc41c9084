// The storage forms of date-time values.
#include "datetime/stored_date.h"

#include <tesselcore/date.h>
#include <tesselcore/datetime.h>
#include <tesselcore/datetime_storage.h>

#include "datetime/array_form.h"
#include "datetime/region.h"

namespace tessel::datetime {
namespace {

// The biases let negative parts of an offset fit unsigned bytes: -5 hours are stored as 15, and
// -30 minutes as 30.
constexpr int kZoneHourBias = 20;
constexpr int kZoneMinuteBias = 60;

// The marks of the local form, in its two zone bytes.
constexpr ub2 kLocalOffset = 0x4000;
constexpr ub2 kLocalRegion = 0x0001;
// A region is stored without its offset, so this mark is what tells the two readings of a repeated
// time apart.
constexpr ub2 kLocalDaylight = 0x0002;
constexpr ub4 kZonedSize = LDI_MAX_DATE_ARRAY_SIZE;
// A position, not a count: the two zone bytes come last, after 4 bytes of date, 3 of time and 4 of
// fraction.
constexpr ub4 kZoneBytes = kZonedSize - 2;

// The marker tells two readings of one region's clock apart, and means nothing in another zone.
Status move_into_stored_zone(LdiDate& value, const LdiTZInter* zone, const ltzfile* zones) {
  if (zone == nullptr) return LDI_ERROR_INCONSISTENT;
  if (is_in_zone(value, *zone)) return 0;
  // Has to be read before the call below, which writes its result over `value`.
  const bool keeps_marker = has_minute_marker(value) && value.region == zone->region;
  if (const Status status = LdiTimeZoneAdjust(&value, zone, &value, zones)) return status;
  if (keeps_marker) value.minute += LDI_REPEATED_MINUTE_MARKER;
  return 0;
}

Status take_stored_zone(LdiDate& value, const LdiTZInter* given, const ltzfile* zones) {
  if (given == nullptr) return LDI_ERROR_INCONSISTENT;
  LdiTZInter zone = *given;
  // The offset of a region depends on this value's wall-clock time, so a copy of the zone is
  // adjusted. The zone is set even if the lookup fails, and the status tells the caller.
  const Status status = refresh_offset(zones, value, zone);
  set_zone(value, zone);
  return status;
}

// The fraction is rounded on the UTC side, where a carry cannot end in a gap of the wall clock.
Status write_local(LdiDate value, ub1* out, ub1 precision, const ltzfile* zones) {
  if (const Status status = round_fraction(value, precision)) return status;
  ub2 marks = kLocalOffset;
  if (value.region != 0) {
    Rules rules;
    // The fields are still UTC, so there is a single answer even in a repeated hour. It also
    // supplies the offset that to_wall_clock() needs below.
    if (const Status status = find_instant(zones, value.region, value, rules)) return status;
    set_offset(value, rules.offset);
    marks = rules.daylight != 0 ? kLocalRegion | kLocalDaylight : kLocalRegion;
  }
  if (const Status status = to_wall_clock(value)) return status;
  StoredLayout(LDI_TIMESTAMP_TZ, true).encode(value, out);
  // The marks are added after encode(), which writes both zone bytes. Hours from -12 to 14 are
  // stored as 8 to 34, which leaves 0x4000, the 64 of the first byte, free.
  store_big<ub2>(out + kZoneBytes, load_big<ub2>(out + kZoneBytes) | marks);
  return 0;
}

Status read_local(const ub1* local, LdiDate& value, ub1 precision, const ltzfile* zones) {
  const StoredLayout layout(LDI_TIMESTAMP_TZ, true);
  const bool names_region = layout.names_region(local);
  const auto zone_bits = load_big<ub2>(local + kZoneBytes);
  const ub2 mark = names_region ? kLocalRegion : kLocalOffset;
  // The kind of zone decides which mark must be present. Since it is known to be set after this
  // test, the XOR below clears it, and an offset decodes to its true hour.
  if ((zone_bits & mark) == 0) return LDI_ERROR_INCONSISTENT;
  ub1 unmarked[kZonedSize];
  std::memcpy(unmarked, local, kZoneBytes);
  store_big<ub2>(unmarked + kZoneBytes, zone_bits ^ mark);
  value = layout.decode(unmarked);
  if (names_region) {
    WallClock found;
    if (const Status status = find_wall_clock(zones, value.region, value, found)) return status;
    // A skipped time is an error, but a repeated one is accepted, since the daylight mark chooses
    // between its readings.
    if (const Status status = found.refusal(false)) return status;
    // Where daylight time ends, a set mark does not match `later` and so selects `earlier`. For a
    // time that occurs once, both have the same rules and either will do.
    const bool is_later = ((zone_bits & kLocalDaylight) != 0) == (found.later.daylight != 0);
    set_offset(value, (is_later ? found.later : found.earlier).offset);
  }
  // The fields are wall-clock time up to here, so the offset must be settled first. The rounding
  // then works on UTC fields, as in write_local().
  if (const Status status = to_utc(value)) return status;
  return round_instant(zones, value, precision);
}

Status with_zoned_length(Status status, ub4* length) {
  *length = status == 0 ? kZonedSize : 0;
  return status;
}

}  // namespace

void StoredLayout::encode(const LdiDate& value, ub1* bytes) const {
  const ldxdate fields = to_ldxdate(value);
  // ldxite() yields the date as 4 consecutive bytes from the century and the time as 3 from the
  // hour. The fraction and the zone have no place in that form and are written separately.
  ldxedate stored;
  ldxite(nullptr, &fields, &stored);
  if (has_date(type)) std::memcpy(bytes, &stored.century, 4);
  if (has_time(type)) std::memcpy(bytes + time(), &stored.hour, 3);
  if (has_fraction) store_big<ub4>(bytes + fraction(), value.nanoseconds);
  if (!has_zone(type)) return;
  // The region takes the place of the offset, which is lost; whoever decodes the bytes has to look
  // it up again.
  if (value.region != 0) return store_region(bytes + zone(), value.region);
  bytes[zone()] = static_cast<ub1>(value.zone_hour + kZoneHourBias);
  bytes[zone() + 1] = static_cast<ub1>(value.zone_minute + kZoneMinuteBias);
}

LdiDate StoredLayout::decode(const ub1* bytes) const {
  // Parts that the type lacks keep these values and decode as 0. Plain zeros would not do, because
  // century and year are stored 100 higher and the time fields 1 higher.
  ldxedate stored{100, 100, 0, 0, 1, 1, 1};  // all fields 0
  if (has_date(type)) std::memcpy(&stored.century, bytes, 4);
  if (has_time(type)) std::memcpy(&stored.hour, bytes + time(), 3);
  ldxdate fields;
  ldxeti(nullptr, &stored, &fields);
  LdiDate value;
  LdiDateFromLDX(&fields, &value);
  value.type = type;
  if (has_fraction) value.nanoseconds = load_big<ub4>(bytes + fraction());
  if (names_region(bytes)) {
    value.region = load_region(bytes + zone());
  } else if (has_zone(type)) {
    value.zone_hour = static_cast<sb1>(bytes[zone()] - kZoneHourBias);
    value.zone_minute = static_cast<sb1>(bytes[zone() + 1] - kZoneMinuteBias);
  }
  return value;
}

}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiDateToArray(const LdiDate* value, LdiDateArray* out, ub4 size, const LdiTZInter* zone,
                   ub1 precision, ub4* length, const ltzfile* zones) {
  LdiDate stored = *value;
  if (!is_date_time_type(stored.type)) return LDI_ERROR_TYPE;
  if (stored.type == LDI_TIMESTAMP_LTZ) {
    if (const Status status = move_into_stored_zone(stored, zone, zones)) return status;
  }
  // The layout is chosen before the rounding: 500 nanoseconds at precision 3 still take the 4
  // fraction bytes, which then hold 0. Without nanoseconds, or at precision 0, the bytes are left
  // out.
  const StoredLayout layout(stored.type, precision != 0 && stored.nanoseconds != 0);
  if (size < layout.size()) return LDI_ERROR_INCONSISTENT;
  *length = layout.size();
  if (const Status status = round_instant(zones, stored, precision)) return status;
  layout.encode(stored, out);
  return 0;
}

ub4 LdiDateFromArray(const LdiDateArray* stored, LdiDateType type, ub1 precision,
                     const LdiTZInter* zone, LdiDate* out, const ltzfile* zones) {
  *out = {};
  if (type == LDI_STORED_DATE) {
    *out = StoredLayout(LDI_TIMESTAMP, false).decode(stored);
    return 0;
  }
  if (!is_date_time_type(type)) return LDI_ERROR_TYPE;
  // The stored length is not passed, so `precision` decides whether 4 fraction bytes are read. A
  // form that LdiDateToArray() wrote without them has to be read with precision 0.
  const StoredLayout layout(type, precision != 0);
  *out = layout.decode(stored);
  if (type == LDI_TIMESTAMP_LTZ) {
    // The bytes of this type hold no zone. It is attached before the rounding, because
    // round_instant() goes by the value's region.
    const Status status = take_stored_zone(*out, zone, zones);
    return status != 0 ? status : round_instant(zones, *out, precision);
  }
  if (const Status status = round_fraction(*out, precision)) return status;
  if (!layout.names_region(stored)) return 0;
  Rules rules;
  // Looked up after the rounding, because a carry can reach the instant at which the offset
  // changes.
  if (const Status status = find_instant(zones, out->region, *out, rules)) return status;
  set_offset(*out, rules.offset);
  return 0;
}

ub4 LdiDateToArrayarr(const LdiDate* const* values, LdiDateArray* const* outs, const ub4* sizes,
                      const LdiTZInter* const* stored_zones, const ub1* precisions, ub4* lengths,
                      LdiArrStatus* statuses, ub4 statuses_size, ub4 count, ub4* failed, ub4 flags,
                      const ltzfile* zones) {
  const auto precision = column(precisions, flags, LDI_STORE_ONE_PRECISION);
  // Zones may be left out, since LDI_TIMESTAMP_LTZ is the one type that needs them.
  const OptionalColumn zone(stored_zones, flags, LDI_STORE_ONE_ZONE);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiDateToArray(values[i], outs[i], sizes[i], zone[i], precision[i], &lengths[i], zones);
  });
}

ub4 LdiDateFromArrayarr(const LdiDateArray* const* stored, const LdiDateType* types, ub4 count,
                        const ub1* precisions, const LdiTZInter* const* stored_zones,
                        LdiDate* const* outs, LdiArrStatus* statuses, ub4 statuses_size,
                        ub4* failed, ub4 flags, const ltzfile* zones) {
  const auto precision = column(precisions, flags, LDI_STORE_ONE_PRECISION);
  const OptionalColumn zone(stored_zones, flags, LDI_STORE_ONE_ZONE);
  const auto type = column(types, flags, LDI_STORE_ONE_TYPE);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiDateFromArray(stored[i], type[i], precision[i], zone[i], outs[i], zones);
  });
}

ub4 LdiDateToLocalArray(const LdiDate* value, LdiDateArray* out, ub4 size, ub1 precision,
                        ub4* length, const ltzfile* zones) {
  if (value->type != LDI_TIMESTAMP_TZ || size < kZonedSize) return LDI_ERROR_INCONSISTENT;
  return with_zoned_length(write_local(*value, out, precision, zones), length);
}

ub4 LdiDateArrayToLocalArray(const LdiDateArray* stored, LdiDateArray* out, ub4 stored_length,
                             ub4 size, ub1 precision, ub4* length, const ltzfile* zones) {
  if (stored_length != kZonedSize || size < kZonedSize) return LDI_ERROR_INCONSISTENT;
  LdiDate value;
  Status status = LdiDateFromArray(stored, LDI_TIMESTAMP_TZ, precision, nullptr, &value, zones);
  if (status == 0) status = write_local(value, out, precision, zones);
  return with_zoned_length(status, length);
}

ub4 LdiDateFromLocalArray(const LdiDateArray* local, LdiDate* out, ub4 local_length, ub1 precision,
                          const ltzfile* zones) {
  if (local_length != kZonedSize) return LDI_ERROR_INCONSISTENT;
  return read_local(local, *out, precision, zones);
}

ub4 LdiDateArrayFromLocalArray(const LdiDateArray* local, LdiDateArray* out, ub4 local_length,
                               ub4 size, ub1 precision, ub4* length, const ltzfile* zones) {
  if (local_length != kZonedSize || size < kZonedSize) return LDI_ERROR_INCONSISTENT;
  LdiDate value;
  const Status status = read_local(local, value, precision, zones);
  // The fraction bytes are written even when they are 0, so the result has the fixed length that
  // is reported.
  if (status == 0) StoredLayout(LDI_TIMESTAMP_TZ, true).encode(value, out);
  return with_zoned_length(status, length);
}

void LdiFixTSLTZ(const LdiDateArray* stored, ub4 length, ub1* out) {
  const StoredLayout whole_seconds(LDI_TIMESTAMP_LTZ, false);
  const StoredLayout layout(LDI_TIMESTAMP_LTZ, length != whole_seconds.size());
  if (length != layout.size()) {
    // There is no status to return, so two zero bytes report a wrong length; LdiFixTSLTZarr()
    // tests for them.
    out[0] = out[1] = 0;
  } else if (!layout.has_fraction) {
    ldxedate date = load<ldxedate>(stored);
    // A stored minute is 1 higher than the minute itself, so a marked minute 0 is stored as the
    // marker plus 1: hence > and not >=.
    if (date.minute > LDI_REPEATED_MINUTE_MARKER) date.minute -= LDI_REPEATED_MINUTE_MARKER;
    store<ldxedate>(out, date);
  } else {
    // The marker is removed before the rounding, so that a carry out of the seconds meets a plain
    // minute.
    const LdiDate value = without_minute_marker(layout.decode(stored));
    LdiDate rounded = value;
    // The last second of the range has no next one to be rounded to.
    whole_seconds.encode(round_fraction(rounded, 0) == 0 ? rounded : value, out);
  }
}

void LdiFixTSLTZarr(const LdiDateArray* const* stored, const ub4* lengths, ub4 count,
                    ub1* const* outs, ub4* failed, ub4 flags) {
  const ArrayOutcome outcome = run_elements(count, on_failure(flags), [&](ub4 i) {
    LdiFixTSLTZ(stored[i], lengths[i], outs[i]);
    return outs[i][0] != 0 || outs[i][1] != 0;
  });
  *failed = outcome.position_or_failures();
}
