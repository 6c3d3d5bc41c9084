/*
 * Turns the fields that a parser has stored into a finished date-time. resolve() comes first: it
 * fills gaps from the reference date and checks the fields against each other, still in the
 * handle's calendar except where a weekday forces the conversion. build() then makes the date
 * Gregorian, writes date and time, and settles the zone last, because placing a time in a region
 * needs both. The reference is read at most once and the date converted at most once, whichever
 * step asks first. After a failed step the later ones must not run.
 */
#include "datetime/text/parse/fields.h"

#include <tesselcore/datetime.h>
#include <tesselcore/datetime_text.h>

#include <cstdlib>

#include "date/context.h"
#include "locale/area.h"

namespace tessel::datetime {

// ---- The reference date -------------------------------------------------------------------------

Status Fields::fetch_reference() {
  if (!has_date(request_.type)) return 0;
  // A failure is remembered like a success, so later calls return the same status without reading
  // the reference again.
  if (!reference_status_) {
    reference_status_ = LdiRefDate(&handle_, &request_.glo, request_.reference, &reference_year_,
                                   &reference_month_, &reference_era_);
  }
  return *reference_status_;
}

Status Fields::store_short_year(int code, int32_t value) {
  if (const Status status = fetch_reference()) return status;
  values_.year = date::whole_year(code, value, reference_year_);
  return 0;
}

// For a field that has to come from the reference. Its own failure is reported only where the text
// named an era; otherwise it has been tried for that already, and the field is what is missing.
Status Fields::lack_of_reference(Status for_field) {
  const Status status = fetch_reference();
  if (status == 0) return 0;
  // Without a reference LdiRefDate() reports LDX_ERROR_YEAR, which would mislead when the month is
  // missing. The caller's own error, here LDX_ERROR_MONTH, is returned instead.
  return values_.era && request_.reference != nullptr ? status : for_field;
}

sb4 Fields::era() {
  if (values_.era) return *values_.era;
  return fetch_reference() == 0 ? reference_era_ : LX_NO_ERA;
}

// ---- Completing ---------------------------------------------------------------------------------

[[gnu::flatten]] Status Fields::resolve() {
  // 24:00:00 passes, and so does a lone hour 24, but 24:00:01 fails.
  if (values_.hour == 24 && (values_.minute.value_or(0) != 0 || values_.second.value_or(0) != 0)) {
    return LDI_ERROR_HOUR25;
  }
  if (const Status status = has_date(request_.type) ? resolve_date() : 0) return status;
  return has_time(request_.type) ? resolve_time() : 0;
}

// Into the handle's calendar, where it is compared with the fields that were read.
Status Fields::decode_day_number(std::optional<date::CivilDate>& decoded) {
  ldxdate day = date::make_date(date::civil_date(*values_.day_number));
  if (!date::is_valid_year(day.year)) return LDX_ERROR_YEAR;
  sb4 era;
  if (!lxeg2u(&handle_, &day, &day, &era, &request_.glo)) {
    return date::calendar_error(request_.glo, LDX_ERROR_YEAR);
  }
  decoded = date::civil_date_of(day);
  return date::ElementValues::agree(values_.era, era) ? 0 : LDX_ERROR_YEAR_CONFLICT;
}

Status Fields::resolve_year(const std::optional<date::CivilDate>& decoded) {
  if (const Status status = values_.settle_year(decoded)) return status;
  if (!values_.year) {
    if (const Status status = lack_of_reference(LDX_ERROR_YEAR)) return status;
    values_.year = reference_year_;
  }
  return date::is_valid_year(*values_.year) ? 0 : LDX_ERROR_YEAR;
}

Status Fields::resolve_date() {
  std::optional<date::CivilDate> decoded;
  // The day number goes first because year, month and day are settled against its date. The year
  // must follow before a day of the year can be placed, as its calendar year decides where that
  // day falls.
  if (const Status status = values_.day_number ? decode_day_number(decoded) : 0) return status;
  if (const Status status = resolve_year(decoded)) return status;
  if (values_.day_of_year && handle_.calendar != LX_CALENDAR_GREGORIAN) {
    if (const Status status = values_.place_day_of_year(handle_, era(), request_.glo)) {
      return status;
    }
  }
  if (const Status status = values_.settle_month_and_day(decoded)) return status;
  if (!values_.month) {
    if (const Status status = lack_of_reference(LDX_ERROR_MONTH)) return status;
    values_.month = reference_month_;
  }
  // The day never comes from the reference. With only the year 2024 read and a reference of 15
  // March 2023, the Gregorian result is 1 March 2024.
  if (!values_.day) values_.day = 1;

  if (!values_.weekday) return 0;
  if (const Status status = convert_to_gregorian()) return status;
  return values_.check_weekday(handle_, request_.glo);
}

Status Fields::resolve_time() {
  // An hour of HH25 beyond 12 has no need of its meridian.
  if (values_.is_pm && values_.hour && *values_.hour <= 12) {
    // 12 AM gives 12 % 12 + 0 = 0, 12 PM gives 0 + 12 = 12, and 3 PM gives 3 + 12 = 15.
    values_.hour = *values_.hour % 12 + 12 * *values_.is_pm;
  }
  return values_.settle_time();
}

// ---- Building -----------------------------------------------------------------------------------

Status Fields::convert_to_gregorian() {
  // A second conversion would take Gregorian fields for the handle's calendar. Both the weekday
  // check and build_date() come here, so the flag lets only the first through.
  if (is_converted_ || handle_.calendar == LX_CALENDAR_GREGORIAN) return 0;
  is_converted_ = true;
  return values_.convert_to_gregorian(handle_, era(), request_.glo, LDX_ERROR_YEAR);
}

Status Fields::build_date(LdiDate& value) {
  if (const Status status = convert_to_gregorian()) return status;
  // The month has to be in range before days_in_month() is asked about it.
  if (*values_.month < 1 || *values_.month > 12) return LDX_ERROR_MONTH;
  if (*values_.day > date::days_in_month(*values_.year, *values_.month)) {
    return LDX_ERROR_DAY_NOT_IN_MONTH;
  }
  set_date(value, date::skip_reform_gap(values_.full_date()));
  return 0;
}

LdiTZInter Fields::session_zone() const {
  LdiTZInter zone = request_.session != nullptr ? *request_.session : LdiTZInter{};
  // A year-month interval holds no offset, so such a session counts as offset 0.
  if (is_year_month(zone.type)) set_offset(zone, 0);
  return zone;
}

Status Fields::build_zone(LdiDate& value) {
  // Without a region name the session's zone fills what the text left open. The name "Z" needs no
  // lookup: the value keeps the zero zone it was cleared to.
  if (zone_.region[0] == 0) {
    LdiTZInter zone = session_zone();
    // An offset in the text displaces the session's region, which would otherwise win below.
    if (zone_.has_offset()) zone.region = 0;
    // An offset has one sign, before its hours, also where the session gives one of its fields.
    if (zone_.minutes.value_or(0) < 0 && (zone_.hours || zone.hours > 0)) {
      return LDI_ERROR_ZONE_MINUTE;
    }
    zone.hours = zone_.hours.value_or(zone.hours);
    zone.minutes = zone_.minutes.value_or(zone.minutes);
    // The sign cannot be taken from hours of 0: "-00:30" has hours 0 and minutes 30, and only
    // is_west turns the minutes into -30.
    const bool is_west = zone_.hours ? zone_.is_west : zone.hours < 0 || zone.minutes < 0;
    zone.minutes = is_west ? -std::abs(zone.minutes) : std::abs(zone.minutes);
    set_zone(value, zone);
  } else if (std::strcmp(zone_.region, "Z") != 0) {
    const ub4 status = ltzID(nullptr, nullptr, request_.zones, zone_.region, &value.region);
    if (status != LTZ_OK) return zone_error(status);
  }
  if (value.region == 0) return 0;
  return place_in_region(value, zone_.abbreviation, request_.refuses_ambiguous, request_.zones);
}

[[gnu::flatten]] Status Fields::build(LdiDate& value) {
  if (const Status status = has_date(request_.type) ? build_date(value) : 0) return status;
  set_time(value,
           {values_.hour.value_or(0), values_.minute.value_or(0), values_.second.value_or(0)},
           nanoseconds_);
  value.type = request_.type;
  if (value.type == LDI_TIMESTAMP_LTZ) {
    // Dropping the text's zone makes build_zone() take all from the session. This type also
    // returns before to_utc().
    zone_ = {};  // its zone is the session's, whatever the text says
    return build_zone(value);
  }
  if (!has_zone(value.type)) return 0;
  if (const Status status = build_zone(value)) return status;
  // Needs the zone that build_zone() has just put into the value.
  return to_utc(value);
}

}  // namespace tessel::datetime

ub4 LdiRefDate(const lxhnd* handle, lxglo* glo, const LdiDate* reference, sb2* year, ub1* month,
               sb4* era) {
  ldxdate day;
  if (reference == nullptr || LdiDateToLDX(reference, &day) != 0) return LDX_ERROR_YEAR;
  if (!lxeg2u(handle, &day, &day, era, glo)) {
    // A date before the calendar's eras is the fault of the year given; other failures of the
    // conversion count as internal.
    return tessel::locale::status(*glo) == LX_STATUS_DATE_IN_NO_ERA ? LDX_ERROR_YEAR
                                                                    : LDX_ERROR_INTERNAL;
  }
  *year = day.year;
  *month = day.month;
  return 0;
}
