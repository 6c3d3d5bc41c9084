#include "datetime/text/parse/fields.h"

#include <tesselcore/datetime.h>
#include <tesselcore/datetime_text.h>

#include "date/context.h"
#include "locale/area.h"

namespace tessel::datetime {
namespace {

// A field that was read must agree with what another element implies; else it takes that value.
bool agree(std::optional<int32_t>& field, int32_t implied) {
  if (!field) field = implied;
  return *field == implied;
}

}  // namespace

// ---- The reference date -------------------------------------------------------------------------

Status Fields::fetch_reference() {
  if (!has_date(request_.type)) return 0;
  if (!reference_status_) {
    reference_status_ = LdiRefDate(&handle_, &request_.glo, request_.reference, &reference_year_,
                                   &reference_month_, &reference_era_);
  }
  return *reference_status_;
}

Status Fields::store_short_year(int code, int32_t value) {
  if (const Status status = fetch_reference()) return status;
  const int modulus = code == LDI_ELEMENT_Y ? 10 : code == LDI_ELEMENT_YYY ? 1000 : 100;
  year_ = code == LDI_ELEMENT_RR || code == LDI_ELEMENT_RRRR
              ? date::nearest_year(value, reference_year_)
              : reference_year_ - reference_year_ % modulus + value;
  return 0;
}

// For a field that has to come from the reference. Its own failure is reported only where the text
// named an era; otherwise it has been tried for that already, and the field is what is missing.
Status Fields::lack_of_reference(Status for_field) {
  const Status status = fetch_reference();
  if (status == 0) return 0;
  return era_ && request_.reference != nullptr ? status : for_field;
}

// ---- Completing ---------------------------------------------------------------------------------

[[gnu::flatten]] Status Fields::resolve() {
  if (hour_ == 24 && (minute_.value_or(0) != 0 || second_.value_or(0) != 0)) {
    return LDI_ERROR_HOUR25;
  }
  if (const Status status = has_date(request_.type) ? resolve_date() : 0) return status;
  return has_time(request_.type) ? resolve_time() : 0;
}

// Into the handle's calendar, where it is compared with the fields that were read.
Status Fields::decode_day_number(std::optional<date::CivilDate>& decoded) {
  ldxdate day = date::make_date(date::civil_date(*day_number_));
  if (!date::is_valid_year(day.year)) return LDX_ERROR_YEAR;
  sb4 era;
  if (!lxeg2u(&handle_, &day, &day, &era, &request_.glo)) return calendar_error();
  decoded = date::civil_date_of(day);
  return agree(era_, era) ? 0 : LDX_ERROR_YEAR_CONFLICT;
}

Status Fields::resolve_year(const std::optional<date::CivilDate>& decoded) {
  if (year_ && is_bc_) year_ = -*year_;
  if (decoded && !agree(year_, decoded->year)) return LDX_ERROR_YEAR_CONFLICT;
  if (!year_) {
    if (const Status status = lack_of_reference(LDX_ERROR_YEAR)) return status;
    year_ = reference_year_;
  }
  return date::is_valid_year(*year_) ? 0 : LDX_ERROR_YEAR;
}

Status Fields::resolve_date() {
  std::optional<date::CivilDate> decoded;
  if (const Status status = day_number_ ? decode_day_number(decoded) : 0) return status;
  if (const Status status = resolve_year(decoded)) return status;
  if (day_of_year_) {
    if (*day_of_year_ > date::days_in_year(*year_)) return LDX_ERROR_DAY_OF_YEAR;
    decoded = date::from_day_of_year(*year_, *day_of_year_);
  }
  if (decoded && !agree(month_, decoded->month)) return LDX_ERROR_MONTH_CONFLICT;
  if (decoded && !agree(day_, decoded->day)) return LDX_ERROR_DAY_CONFLICT;
  if (!month_) {
    if (const Status status = lack_of_reference(LDX_ERROR_MONTH)) return status;
    month_ = reference_month_;
  }
  if (!day_) day_ = 1;

  if (!weekday_) return 0;
  if (const Status status = convert_to_gregorian()) return status;
  const int actual = date::weekday(date::day_number({*year_, *month_, *day_}),
                                   date::first_day_of_week(&handle_, request_.glo));
  return actual == *weekday_ ? 0 : LDX_ERROR_WEEKDAY_CONFLICT;
}

Status Fields::resolve_time() {
  // An hour of HH25 beyond 12 has no need of its meridian.
  if (is_pm_ && hour_ && *hour_ <= 12) hour_ = *hour_ % 12 + 12 * *is_pm_;
  if (!seconds_of_day_) return 0;
  const date::TimeOfDay implied = date::time_of_day(*seconds_of_day_);
  if (!agree(hour_, implied.hour)) return LDX_ERROR_HOUR_CONFLICT;
  if (!agree(minute_, implied.minute)) return LDX_ERROR_MINUTE_CONFLICT;
  return agree(second_, implied.second) ? 0 : LDX_ERROR_SECOND_CONFLICT;
}

// ---- Building -----------------------------------------------------------------------------------

Status Fields::calendar_error() const {
  switch (locale::status(request_.glo)) {
    case LX_STATUS_BAD_CALENDAR_DAY: return LDX_ERROR_DAY;
    case LX_STATUS_BAD_CALENDAR_MONTH: return LDX_ERROR_MONTH;
    case LX_STATUS_BAD_CALENDAR_YEAR: return LDX_ERROR_YEAR;
    case LX_STATUS_DATE_IN_NO_ERA: return LDX_ERROR_DATE_NOT_IN_ERA;
    case LX_STATUS_UNKNOWN_ERA: return LDX_ERROR_ERA;
    default: return LDX_ERROR_INTERNAL;
  }
}

Status Fields::convert_to_gregorian() {
  if (is_converted_ || handle_.calendar == LX_CALENDAR_GREGORIAN) return 0;
  sb4 era = era_ ? *era_ : fetch_reference() == 0 ? reference_era_ : LX_NO_ERA;
  ldxdate day = date::make_date({*year_, *month_, *day_});
  if (!lxeu2g(&handle_, &day, &day, &era, &request_.glo)) return calendar_error();
  is_converted_ = true;
  year_ = day.year;
  month_ = day.month;
  day_ = day.day;
  return date::is_valid_year(day.year) ? 0 : LDX_ERROR_YEAR;
}

Status Fields::build_date(LdiDate& value) {
  if (const Status status = convert_to_gregorian()) return status;
  if (*month_ < 1 || *month_ > 12) return LDX_ERROR_MONTH;
  if (*day_ > date::days_in_month(*year_, *month_)) return LDX_ERROR_DAY_NOT_IN_MONTH;
  set_date(value, date::skip_reform_gap({*year_, *month_, *day_}));
  return 0;
}

LdiTZInter Fields::session_zone() const {
  LdiTZInter zone = request_.session != nullptr ? *request_.session : LdiTZInter{};
  if (is_year_month(zone.type)) set_offset(zone, 0);
  return zone;
}

Status Fields::build_zone(LdiDate& value) {
  if (zone_.region[0] == 0) {
    LdiTZInter zone = session_zone();
    if (zone_.has_offset()) zone.region = 0;
    zone.hours = zone_.hours.value_or(zone.hours);
    zone.minutes = zone_.minutes.value_or(zone.minutes);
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
  set_time(value, {hour_.value_or(0), minute_.value_or(0), second_.value_or(0)}, nanoseconds_);
  value.type = request_.type;
  if (value.type == LDI_TIMESTAMP_LTZ) {
    zone_ = {};  // its zone is the session's, whatever the text says
    return build_zone(value);
  }
  if (!has_zone(value.type)) return 0;
  if (const Status status = build_zone(value)) return status;
  return to_utc(value);
}

}  // namespace tessel::datetime

ub4 LdiRefDate(const lxhnd* handle, lxglo* glo, const LdiDate* reference, sb2* year, ub1* month,
               sb4* era) {
  ldxdate day;
  if (reference == nullptr || LdiDateToLDX(reference, &day) != 0) return LDX_ERROR_YEAR;
  if (!lxeg2u(handle, &day, &day, era, glo)) {
    return tessel::locale::status(*glo) == LX_STATUS_DATE_IN_NO_ERA ? LDX_ERROR_YEAR
                                                                    : LDX_ERROR_INTERNAL;
  }
  *year = day.year;
  *month = day.month;
  return 0;
}
