/* The three forms of a DATE value, and the numbers by which DATE operations report faults.
 *
 * A DATE is a day from 1 January -4712 to 31 December 9999 with a time in whole seconds. There is
 * no year 0. Days up to 4 October 1582 are Julian; the next day, 15 October, is the first Gregorian
 * one. The operations are in <tesselcore/date.h> and <tesselcore/date_format.h>. */
#ifndef TESSELCORE_DATE_VALUE_H
#define TESSELCORE_DATE_VALUE_H

#include <tesselcore/types.h>

/* The form that the operations take. */
typedef struct ldxdate {
  sb2 year;   /* -4712 to 9999, never 0 */
  sb1 month;  /* 1 to 12 */
  sb1 day;    /* 1 to the length of the month */
  sb1 hour;   /* 0 to 23 */
  sb1 minute; /* 0 to 59 */
  sb1 second; /* 0 to 59 */
  ub1 unused; /* 0 in every value that the library makes */
} ldxdate;
TESSEL_STATIC_ASSERT(sizeof(ldxdate) == 8);

/* The storage form. No byte of a valid value is 0, and byte order is date order. */
typedef struct ldxedate {
  ub1 century; /* 100 + year / 100 */
  ub1 year;    /* 100 + year % 100; both truncate toward zero, so -4712 is 53, 88 */
  ub1 month;
  ub1 day;
  ub1 hour;   /* plus 1 */
  ub1 minute; /* plus 1 */
  ub1 second; /* plus 1 */
} ldxedate;
TESSEL_STATIC_ASSERT(sizeof(ldxedate) == 7);

/* The day form; also an interval of days and seconds, in which either may be of any size or sign.
 * Day 1 is -4712-01-01 and day 2440588 is 1970-01-01. The count runs through the 366 days of a
 * year 0, from 1721058 on. */
typedef struct ldxdays {
  sb4 day;     /* 1 to 5373484 */
  sb4 seconds; /* since midnight, 0 to 86399 */
} ldxdays;
TESSEL_STATIC_ASSERT(sizeof(ldxdays) == 8);

/* Which form a check is given. */
enum { LDX_FORM_INTERNAL = 0, LDX_FORM_DAYS = 1, LDX_FORM_STORED = 2 };

/* The bits of a check's result. An ..._UNDER bit comes with the bit before it. */
enum {
  LDX_FAULT_DAY = 0x1,
  LDX_FAULT_DAY_UNDER = 0x2, /* the day or day number is 0 */
  LDX_FAULT_MONTH = 0x4,
  LDX_FAULT_MONTH_UNDER = 0x8, /* the month is 0 */
  LDX_FAULT_YEAR = 0x10,
  LDX_FAULT_YEAR_UNDER = 0x20,
  LDX_FAULT_HOUR = 0x40,
  LDX_FAULT_HOUR_UNDER = 0x80, /* the stored byte is 0; likewise the next two */
  LDX_FAULT_MINUTE = 0x100,
  LDX_FAULT_MINUTE_UNDER = 0x200,
  LDX_FAULT_SECOND = 0x400, /* in the day form: the seconds of the day */
  LDX_FAULT_SECOND_UNDER = 0x800,
  LDX_FAULT_REFORM_GAP = 0x1000, /* 5 to 14 October 1582 */
  LDX_FAULT_YEAR_ZERO = 0x2000,
  LDX_FAULT_FORM = 0x8000, /* no LDX_FORM_ value */
  /* From ldxrck() alone: the field is -1 (a stored byte of 0), which marks it as absent. */
  LDX_FAULT_HOUR_ABSENT = 0x10000,
  LDX_FAULT_MINUTE_ABSENT = 0x20000,
  LDX_FAULT_SECOND_ABSENT = 0x40000
};

/* What the error callback receives. The date-time types return the same numbers. */
enum {
  LDX_ERROR_OUT_OF_MEMORY = -1,
  LDX_ERROR_INTERNAL = 600, /* no language data, no default format, or an impossible argument */
  LDX_ERROR_LITERAL_TOO_LONG = 1800,
  LDX_ERROR_OUTPUT_TOO_SMALL = 1801,
  LDX_ERROR_CLOCK = 1803,

  /* Format models. */
  LDX_ERROR_ELEMENT_REPEATED = 1810,
  LDX_ERROR_DAY_OF_YEAR_WITH_DAY_NUMBER = 1811,
  LDX_ERROR_TWO_YEARS = 1812,
  LDX_ERROR_TWO_HOURS = 1813,
  LDX_ERROR_TWO_MERIDIANS = 1814,
  LDX_ERROR_TWO_AD_BC = 1815,
  LDX_ERROR_TWO_MONTHS = 1816,
  LDX_ERROR_TWO_WEEKDAYS = 1817,
  LDX_ERROR_MERIDIAN_WITH_HH24 = 1818,
  LDX_ERROR_SIGNED_YEAR_WITH_AD_BC = 1819,
  LDX_ERROR_NOT_FOR_INPUT = 1820,
  LDX_ERROR_UNKNOWN_ELEMENT = 1821,
  LDX_ERROR_CALENDAR_WITHOUT_ERAS = 1822,

  /* A text as a whole. A conflict is with the day number, the day or the seconds of the day. */
  LDX_ERROR_TEXT_LEFT_OVER = 1830,
  LDX_ERROR_YEAR_CONFLICT = 1831,
  LDX_ERROR_MONTH_CONFLICT = 1833,
  LDX_ERROR_DAY_CONFLICT = 1834,
  LDX_ERROR_WEEKDAY_CONFLICT = 1835,
  LDX_ERROR_HOUR_CONFLICT = 1836,
  LDX_ERROR_MINUTE_CONFLICT = 1837,
  LDX_ERROR_SECOND_CONFLICT = 1838,
  LDX_ERROR_DAY_NOT_IN_MONTH = 1839,
  LDX_ERROR_TEXT_TOO_SHORT = 1840,

  /* A field out of its range, or a name that is not known. */
  LDX_ERROR_YEAR = 1841,
  LDX_ERROR_QUARTER = 1842,
  LDX_ERROR_MONTH = 1843,
  LDX_ERROR_WEEK_OF_YEAR = 1844,
  LDX_ERROR_WEEK_OF_MONTH = 1845,
  LDX_ERROR_WEEKDAY = 1846,
  LDX_ERROR_DAY = 1847,
  LDX_ERROR_DAY_OF_YEAR = 1848,
  LDX_ERROR_HOUR12 = 1849,
  LDX_ERROR_HOUR24 = 1850,
  LDX_ERROR_MINUTE = 1851,
  LDX_ERROR_SECOND = 1852,
  LDX_ERROR_SECONDS_OF_DAY = 1853,
  LDX_ERROR_DAY_NUMBER = 1854,
  LDX_ERROR_MERIDIAN = 1855,
  LDX_ERROR_AD_BC = 1856,
  LDX_ERROR_ZONE = 1857,
  LDX_ERROR_NUMBER_EXPECTED = 1858,
  LDX_ERROR_ISO_WEEK = 1860,
  LDX_ERROR_LITERAL_MISMATCH = 1861,
  LDX_ERROR_NUMBER_WIDTH = 1862,
  LDX_ERROR_YEAR_NOT_IN_CALENDAR = 1863,
  LDX_ERROR_DATE_NOT_IN_ERA = 1864,
  LDX_ERROR_ERA = 1865,

  LDX_ERROR_CONVERSION = 1890, /* text cannot be converted, or does not fit a work buffer */
  LDX_ERROR_SEVERAL_UNITS = 1898,
  LDX_ERROR_UNIT = 1899
};

#endif
