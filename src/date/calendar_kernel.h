// The civil calendar on which DATE, the date-time types and the time zones rest: Julian up to
// 4 October 1582, Gregorian from the next day, 15 October.
//
//   day_number({1970, 1, 1})            2440588
//   civil_date(2299161)                 {1582, 10, 15}
//   weekday(2440588, kMonday)           4
//   iso_week({2021, 1, 1})              53
//
// Stored day numbers depend on three oddities: -4, -8 ... are the leap years before year 1, -4712
// is not one, and the count runs through a leap year 0 that no valid value names. Nothing here
// checks its arguments, and no argument makes it read outside a table.
#pragma once

#include <cstdint>

namespace tessel::date {

struct CivilDate {
  int year;   // negative before year 1
  int month;  // 1 to 12
  int day;    // 1 to 31

  friend constexpr bool operator==(const CivilDate&, const CivilDate&) = default;
};

struct TimeOfDay {
  int hour;    // 0 to 23
  int minute;  // 0 to 59
  int second;  // 0 to 59
};

inline constexpr int kFirstYear = -4712;
inline constexpr int kLastYear = 9999;
inline constexpr int kReformYear = 1582;
inline constexpr int32_t kFirstDayNumber = 1;           // -4712-01-01
inline constexpr int32_t kFirstGregorianDay = 2299161;  // 1582-10-15
inline constexpr int32_t kUnixEpochDay = 2440588;       // 1970-01-01
inline constexpr int32_t kLastDayNumber = 5373484;      // 9999-12-31
inline constexpr int32_t kSecondsPerDay = 86400;

// First days of the week, as a territory names them.
inline constexpr int kSunday = 0;
inline constexpr int kMonday = 1;

// Division that rounds down, and its remainder, which is never negative.
constexpr int64_t floor_div(int64_t value, int64_t divisor) {
  return value / divisor - (value % divisor < 0 ? 1 : 0);
}
constexpr int64_t floor_mod(int64_t value, int64_t divisor) {
  return value - floor_div(value, divisor) * divisor;
}

constexpr bool is_in_year_range(int64_t year) { return year >= kFirstYear && year <= kLastYear; }

constexpr bool is_leap_year(int year) {
  if (year % 4 != 0) return false;
  if (year <= kReformYear) return year != kFirstYear;
  return year % 100 != 0 || year % 400 == 0;
}

// 5 to 14 October 1582, which the reform dropped.
constexpr bool is_in_reform_gap(CivilDate date) {
  return date.year == kReformYear && date.month == 10 && date.day >= 5 && date.day <= 14;
}

// The date itself, or 15 October 1582 for one of the dropped days.
constexpr CivilDate skip_reform_gap(CivilDate date) {
  return is_in_reform_gap(date) ? CivilDate{kReformYear, 10, 15} : date;
}

inline constexpr int16_t kDaysBeforeMonth[] = {0,   0,   31,  59,  90,  120, 151,
                                               181, 212, 243, 273, 304, 334, 365};

// Month 13 stands for the end of the year; any other month outside 1 to 12 counts as January.
constexpr int days_before_month(int year, int month) {
  if (month < 1 || month > 13) return 0;
  return kDaysBeforeMonth[month] + (month > 2 && is_leap_year(year) ? 1 : 0);
}

// October 1582 has 31 days too: this is the number of the month's last day.
constexpr int days_in_month(int year, int month) {
  if (month < 1 || month > 12) return 31;
  const int leap_day = month == 2 && is_leap_year(year) ? 1 : 0;
  return kDaysBeforeMonth[month + 1] - kDaysBeforeMonth[month] + leap_day;
}

constexpr int days_in_year(int year) { return is_leap_year(year) ? 366 : 365; }

// 1 to 366. The days dropped in 1582 are counted: 15 October is day 288.
constexpr int day_of_year(CivilDate date) {
  return days_before_month(date.year, date.month) + date.day;
}

// The inverse of day_of_year(), for `ordinal` from 1 to days_in_year(year).
constexpr CivilDate from_day_of_year(int year, int ordinal) {
  // With a February of 30 days the months start every 30.55 days.
  const int leap_day = is_leap_year(year) ? 1 : 0;
  if (ordinal > 59 + leap_day) ordinal += 2 - leap_day;
  const int step = (100 * ordinal + 9100) / 3055;
  return {year, step - 2, ordinal + 91 - 3055 * step / 100};
}

// A dropped day of 1582 gets the number of the day ten days later.
constexpr int32_t day_number(CivilDate date) {
  const int year = date.year;
  int32_t days = day_of_year(date);
  if (year != kFirstYear) days += 365 * (year - kFirstYear) + (year - kFirstYear - 1) / 4;
  if (year > kReformYear) return days + (year - 1201) / 400 - (year - 1501) / 100 - 10;
  const bool after_gap = date.month > 10 || (date.month == 10 && date.day >= 15);
  return year == kReformYear && after_gap ? days - 10 : days;
}

// The inverse of day_number(), for numbers from 1 on; beyond kLastDayNumber the years go on.
constexpr CivilDate civil_date(int32_t number) {
  if (number <= 365) return from_day_of_year(kFirstYear, number);
  if (number < kFirstGregorianDay) {
    // Cycles of four years, from -4711, whose last year is the leap year.
    const int cycles = (number - 366) / 1461;
    const int in_cycle = (number - 366) % 1461;
    const int years = in_cycle == 1460 ? 3 : in_cycle / 365;
    return from_day_of_year(kFirstYear + 1 + 4 * cycles + years, in_cycle - 365 * years + 1);
  }
  // In quarter days from 1 March of year 0, so that a leap day ends its year and its century.
  const uint64_t quarters = 4 * static_cast<uint64_t>(number - 1721119) - 1;
  const int centuries = static_cast<int>(quarters / 146097);
  const int in_century = static_cast<int>(quarters % 146097) | 3;
  const int year = 100 * centuries + in_century / 1461;
  const int fifths = 5 * (in_century % 1461 / 4) + 2;  // five months have 153 days
  const int months = fifths / 153;
  const int day = fifths % 153 / 5 + 1;
  return months < 10 ? CivilDate{year, months + 3, day} : CivilDate{year + 1, months - 9, day};
}

constexpr int32_t seconds_of_day(TimeOfDay time) {
  return (time.hour * 60 + time.minute) * 60 + time.second;
}

constexpr TimeOfDay time_of_day(int32_t seconds) {
  return {seconds / 3600, seconds % 3600 / 60, seconds % 60};
}

// 1 to 7, where 1 is `first_day` (kSunday, kMonday ... 6 for Saturday).
constexpr int weekday(int32_t number, int first_day) {
  return static_cast<int>(floor_mod(int64_t{number} + 1 - first_day, 7)) + 1;
}

// The same number for the day that lies `days` (0 to 6) after a Sunday.
constexpr int weekday_after_sunday(int days, int first_day) {
  return (days - first_day + 7) % 7 + 1;
}

// Positive years form the centuries 1 to 100, 101 to 200 ...; negative ones -100 to -1 and so on.
constexpr int century(int year) { return year >= 1 ? (year - 1) / 100 + 1 : (year + 1) / 100 - 1; }

// The day of the year on which ISO week 1 starts: the Monday nearest to 1 January, from -2 to 4.
constexpr int iso_year_start(int year) {
  const int after_monday = weekday(day_number({year, 1, 1}), kMonday) - 1;
  return after_monday < 4 ? 1 - after_monday : 8 - after_monday;
}

// The year to which the date's ISO week belongs. It does not skip year 0.
constexpr int iso_year(CivilDate date) {
  const int ordinal = day_of_year(date);
  if (ordinal < iso_year_start(date.year)) return date.year - 1;
  const bool in_next = ordinal - days_in_year(date.year) >= iso_year_start(date.year + 1);
  return in_next ? date.year + 1 : date.year;
}

// 1 to 53.
constexpr int iso_week(CivilDate date) {
  const int ordinal = day_of_year(date);
  int week = (ordinal - iso_year_start(date.year) + 7) / 7;
  if (week == 0) {
    week = (days_in_year(date.year - 1) + ordinal - iso_year_start(date.year - 1) + 7) / 7;
  }
  return week == 53 && iso_year_start(date.year + 1) <= 1 ? 1 : week;
}

// The year that two digits stand for: the one in the reference year's half century or the next
// nearest half, so 50 to 99 go back from a reference of 2049, and 0 to 49 forward from 2050.
constexpr int nearest_year(int two_digits, int reference_year) {
  const int in_century = reference_year % 100;
  const int year = reference_year - in_century + two_digits;
  if (in_century < 50) return two_digits < 50 ? year : year - 100;
  return two_digits < 50 ? year + 100 : year;
}

}  // namespace tessel::date
