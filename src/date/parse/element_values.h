// The values that the elements of a text have given, and the rules by which they must agree. DATE
// and the date-time types number their elements alike up to EE, and collect them here; what they do
// about a field that is missing is their own.
#pragma once

#include <tesselcore/date_format.h>

#include <optional>

#include "date/value.h"

namespace tessel::date {

// The reference year with the digits of a partial year in place of its last ones.
constexpr int year_in_place(int code, int32_t value, int reference_year) {
  const int modulus = code == LDX_ELEMENT_Y ? 10 : code == LDX_ELEMENT_YYY ? 1000 : 100;
  return reference_year - reference_year % modulus + value;
}

// The year that a partial year stands for.
constexpr int whole_year(int code, int32_t value, int reference_year) {
  const bool takes_nearest = code == LDX_ELEMENT_RR || code == LDX_ELEMENT_RRRR;
  return takes_nearest ? nearest_year(value, reference_year)
                       : year_in_place(code, value, reference_year);
}

// The error for the status that a conversion between calendars has left.
Error calendar_error(const lxglo& glo, Error for_bad_year);

struct ElementValues {
  using Field = std::optional<int32_t>;

  // A field that was read must agree with what another element implies; else it takes that value.
  static bool agree(Field& field, int32_t implied) {
    if (!field) field = implied;
    return *field == implied;
  }

  enum class Stored {
    kYes,
    kPartialYear,   // no: the year leaves out its century, or more
    kOtherElement,  // no: it is not one of those that are numbered alike, or has no field
  };
  // Takes the value of an element that was read from `characters` characters.
  Stored store(int code, int32_t value, size_t characters);

  // Gives the year its sign. `counted` is the date of the day number, if there is one.
  Error settle_year(const std::optional<CivilDate>& counted) {
    if (year && is_bc) year = -*year;
    return !counted || agree(year, counted->year) ? kOk : Error{LDX_ERROR_YEAR_CONFLICT};
  }

  // Once there is a year of a calendar other than the Gregorian one: replaces the day of the year,
  // which counts from 1 January in every calendar, by the month and day on which it falls.
  Error place_day_of_year(const lxhnd& handle, sb4 in_era, lxglo& glo);

  // Once there is a year. A day of the year goes before the day number.
  Error settle_month_and_day(std::optional<CivilDate> counted) {
    if (day_of_year) {
      if (*day_of_year > days_in_year(*year)) return LDX_ERROR_DAY_OF_YEAR;
      counted = from_day_of_year(*year, *day_of_year);
    }
    if (!counted) return kOk;
    if (!agree(month, counted->month)) return LDX_ERROR_MONTH_CONFLICT;
    return agree(day, counted->day) ? kOk : Error{LDX_ERROR_DAY_CONFLICT};
  }

  // Once the hour is one of 24.
  Error settle_time() {
    if (!seconds_of_day) return kOk;
    const TimeOfDay implied = time_of_day(*seconds_of_day);
    if (!agree(hour, implied.hour)) return LDX_ERROR_HOUR_CONFLICT;
    if (!agree(minute, implied.minute)) return LDX_ERROR_MINUTE_CONFLICT;
    return agree(second, implied.second) ? kOk : Error{LDX_ERROR_SECOND_CONFLICT};
  }

  // These need a year, a month and a day.
  CivilDate full_date() const { return {*year, *month, *day}; }
  Error convert_to_gregorian(const lxhnd& handle, sb4 in_era, lxglo& glo, Error for_bad_year);
  // Of a Gregorian date, for which a weekday was given.
  Error check_weekday(const lxhnd& handle, lxglo& glo) const;

  Field year, month, day, day_of_year, day_number, weekday, era;
  Field hour, minute, second, seconds_of_day, is_pm;
  bool is_bc = false;
};

inline ElementValues::Stored ElementValues::store(int code, int32_t value, size_t characters) {
  switch (code) {
    case LDX_ELEMENT_Y:
    case LDX_ELEMENT_YY:
    case LDX_ELEMENT_YYY:
    case LDX_ELEMENT_RR: return Stored::kPartialYear;
    case LDX_ELEMENT_RRRR:
      if (characters != 4 && value <= 99) return Stored::kPartialYear;
      [[fallthrough]];
    case LDX_ELEMENT_YYYY:
    case LDX_ELEMENT_Y_YYY:
    case LDX_ELEMENT_SYYYY:
    case LDX_ELEMENT_SY_YYY: year = value; break;
    case LDX_ELEMENT_MM:
    case LDX_ELEMENT_MONTH:
    case LDX_ELEMENT_MON:
    case LDX_ELEMENT_RM: month = value; break;
    case LDX_ELEMENT_D:
    case LDX_ELEMENT_DAY:
    case LDX_ELEMENT_DY: weekday = value; break;
    case LDX_ELEMENT_DD: day = value; break;
    case LDX_ELEMENT_DDD: day_of_year = value; break;
    case LDX_ELEMENT_J: day_number = value; break;
    case LDX_ELEMENT_HH24:
    case LDX_ELEMENT_HH12: hour = value; break;
    case LDX_ELEMENT_MI: minute = value; break;
    case LDX_ELEMENT_SS: second = value; break;
    case LDX_ELEMENT_SSSSS: seconds_of_day = value; break;
    case LDX_ELEMENT_AM:
    case LDX_ELEMENT_AM_DOTTED: is_pm = value; break;
    case LDX_ELEMENT_AD:
    case LDX_ELEMENT_AD_DOTTED: is_bc = value != 0; break;
    case LDX_ELEMENT_E:
    case LDX_ELEMENT_EE: era = value; break;
    default: return Stored::kOtherElement;
  }
  return Stored::kYes;
}

}  // namespace tessel::date
