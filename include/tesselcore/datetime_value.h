/* Date-time and interval values, their type codes, and the numbers that report faults.
 *
 * Every Ldi operation returns 0 or a message number: an LDI_ERROR_ value, or one of the LDX_ERROR_
 * values that it shares with DATE. The calendar is that of DATE. The values belong to the caller
 * and hold padding: copy them by assignment and never compare them with memcmp().
 *
 * Array forms (...arr) apply the single form to `count` elements in order and store each result in
 * `statuses`, whose size in bytes is `statuses_size`. They stop at the first failure and store its
 * position, from 1, in `*failed` (0: none); with LDI_ARRAY_CONTINUE they go on and `*failed` counts
 * the failures. They return 0, or LDI_ERROR_TOO_SMALL when `statuses_size` is below 4 * count. Each
 * names the further flag bits by which the first entry of an array serves all elements. */
#ifndef TESSELCORE_DATETIME_VALUE_H
#define TESSELCORE_DATETIME_VALUE_H

#include <tesselcore/date_value.h>

/* The image of a time-zone file: see <tesselcore/timezone.h>. Operations need it only for values
 * and zones that name a region. */
typedef struct ltzfile ltzfile;

typedef ub1 LdiDateType;
enum {
  LDI_DATE = 1,
  LDI_TIME = 2,
  LDI_TIMESTAMP = 3,
  LDI_TIME_TZ = 4,      /* TIME WITH TIME ZONE */
  LDI_TIMESTAMP_TZ = 5, /* TIMESTAMP WITH TIME ZONE */
  LDI_STORED_DATE = 6,  /* no type: tells LdiDateFromArray() to read an ldxedate */
  LDI_TIMESTAMP_LTZ = 7 /* TIMESTAMP WITH LOCAL TIME ZONE */
};

/* The bits of LdiDateCode. */
enum { LDI_PART_DATE = 1, LDI_PART_TIME = 2, LDI_PART_ZONE = 4 };

/* An LDI_TIMESTAMP_LTZ value may have this added to its minute: its wall-clock time occurs twice,
 * and it is the reading in standard time. Only rounding, truncation and parsing add it. */
enum { LDI_REPEATED_MINUTE_MARKER = 60 };

enum { LDI_MAX_PRECISION = 9, LDI_MAX_REGION = 8191 };

/* The fields of LDI_TIME_TZ and LDI_TIMESTAMP_TZ values are UTC, and their wall-clock time is that
 * plus the offset. Those of an LDI_TIMESTAMP_LTZ value are the wall-clock time of its zone. Fields
 * that a type does not hold mean nothing.
 *
 * Between the years -1 and 1 the arithmetic counts through a year 0. So 0001-01-01 00:00 +01:00 has
 * UTC fields in that year: it is stored, compared and printed like any other value, but
 * LdiDateCheck() gives LDX_FAULT_YEAR_ZERO for it. */
typedef struct LdiDate {
  sb2 year;        /* -4712 to 9999, never 0 */
  ub1 month;       /* 1 to 12 */
  ub1 day;         /* 1 to the length of the month */
  ub1 hour;        /* 0 to 23 */
  ub1 minute;      /* 0 to 59, but see LDI_REPEATED_MINUTE_MARKER */
  ub1 second;      /* 0 to 59 */
  ub4 nanoseconds; /* 0 to 999999999 */
  sb1 zone_hour;   /* -15 to 15, east of UTC */
  sb1 zone_minute; /* -59 to 59, with the sign of the hour */
  LdiDateType type;
  ub2 region; /* the zone whose rules gave the offset, 1 to LDI_MAX_REGION; 0: a plain offset */
} LdiDate;
TESSEL_STATIC_ASSERT(sizeof(LdiDate) == 20);
TESSEL_STATIC_ASSERT(offsetof(LdiDate, type) == 14);

/* YEAR, MONTH and YEAR TO MONTH are the year-month family; all others the day-second family. */
typedef ub1 LdiInterType;
enum {
  LDI_YEAR = 1,
  LDI_MONTH = 2,
  LDI_DAY = 3,
  LDI_HOUR = 4,
  LDI_MINUTE = 5,
  LDI_SECOND = 6,
  LDI_YEAR_TO_MONTH = 7,
  LDI_DAY_TO_HOUR = 8,
  LDI_DAY_TO_MINUTE = 9,
  LDI_DAY_TO_SECOND = 10,
  LDI_HOUR_TO_MINUTE = 11,
  LDI_HOUR_TO_SECOND = 12,
  LDI_MINUTE_TO_SECOND = 13
};

/* The bits of LdiTypeCode. The seconds come with their nanoseconds. */
enum {
  LDI_HOLDS_SECONDS = 0x01,
  LDI_HOLDS_MINUTES = 0x02,
  LDI_HOLDS_HOURS = 0x04,
  LDI_HOLDS_DAYS = 0x08,
  LDI_HOLDS_MONTHS = 0x10,
  LDI_HOLDS_YEARS = 0x20
};

/* All fields have one sign. The leading field of the type has up to nine digits; each later one is
 * less than a unit of the field before it. Without its type an interval has no fields, and cannot
 * be added. */
typedef struct LdiInter {
  __extension__ union {
    sb4 years;
    sb4 days;
  };
  __extension__ union {
    sb4 months;
    sb4 hours;
  };
  sb4 minutes;
  sb4 seconds;
  sb4 nanoseconds;
  LdiInterType type;
  ub2 region; /* of an LdiTZInter; otherwise 0 */
} LdiInter;
TESSEL_STATIC_ASSERT(sizeof(LdiInter) == 24);

/* A time zone: `hours` and `minutes` east of UTC, and the `region` whose rules it follows, or 0. */
typedef LdiInter LdiTZInter;

/* Bytes of the storage forms: see <tesselcore/datetime_storage.h>. */
typedef ub1 LdiDateArray;
typedef ub1 LdiInterArray;

typedef ub4 LdiArrStatus;
enum { LDI_ARRAY_CONTINUE = 0x1 };

/* The flags by which the first entry of an array serves all elements. A bit means different things
 * to different operations. A ..._CHECK is `refuse_ambiguous` unless its name says otherwise. */
enum {
  LDI_ARRAY_ONE_SECOND_OPERAND = 0x2, /* of two values, intervals or periods */
  LDI_SUBTRACT_ONE_TYPE = 0x20,

  LDI_APPLY_ONE_VALUE = 0x2,
  LDI_APPLY_ONE_AMOUNT = 0x4, /* the interval to add; the NUMBER to scale by, with its length */

  LDI_CHECK_ONE_FORM = 0x2,
  LDI_CHECK_ONE_TYPE = 0x4,

  LDI_CONVERT_ONE_REFERENCE = 0x2,
  LDI_CONVERT_ONE_SESSION_ZONE = 0x4,
  LDI_CONVERT_ONE_PRECISION = 0x8,
  LDI_CONVERT_ONE_CHECK = 0x10,
  LDI_CONVERT_ONE_TYPE = 0x20,

  LDI_EXTRACT_ONE_SESSION_ZONE = 0x2,
  LDI_EXTRACT_ONE_FIELD = 0x4,

  LDI_INTERVAL_ONE_UNIT = 0x2,
  LDI_INTERVAL_ONE_FIELD = 0x2,
  LDI_INTERVAL_ONE_LEADING = 0x2,
  LDI_INTERVAL_ONE_PRECISION = 0x4,
  LDI_INTERVAL_ONE_TYPE = 0x8,

  LDI_ROUND_ONE_PRECISION = 0x2,
  LDI_ROUND_ONE_UNIT = 0x2,
  LDI_ROUND_ONE_CHECK = 0x4,

  LDI_SHIFT_ONE_CHECK = 0x2,
  LDI_SHIFT_ONE_ZONE = 0x4,

  LDI_STORE_ONE_PRECISION = 0x2,
  LDI_STORE_ONE_ZONE = 0x4,
  LDI_STORE_ONE_TYPE = 0x20,

  LDI_UPGRADE_ONE_PRECISION = 0x2,
  LDI_UPGRADE_ONE_AMBIGUITY_CHECK = 0x4,
  LDI_UPGRADE_ONE_GAP_CHECK = 0x8,
  LDI_UPGRADE_ONE_SYNONYM_CHECK = 0x10
};

/* The forms that LdiDateCheck() and LdiInterCheck() take. */
enum {
  LDI_FORM_DATE = 0,
  LDI_FORM_DAYS = 1,
  LDI_FORM_STORED_DATE = 2,
  LDI_FORM_INTERVAL = 3,
  LDI_FORM_STORED_INTERVAL = 4
};

/* The checks return LDX_FAULT_ bits, and this one. */
enum { LDI_FAULT_ZONE = 0x4000 };

enum {
  LDI_ERROR_ZONE_DATA = 1804,         /* the time-zone image is missing or unusable */
  LDI_VALUE_AFFECTED = 1805,          /* from LdiTZIsDateAffected() */
  LDI_ERROR_TYPE = 1866,              /* a type code that the operation does not take */
  LDI_ERROR_INTERVAL = 1867,          /* an invalid interval, or a zone without hour and minute */
  LDI_ERROR_MISMATCH = 1870,          /* types or interval families that do not go together */
  LDI_ERROR_LEADING_PRECISION = 1873, /* an interval's leading field has too many digits */
  LDI_ERROR_ZONE_HOUR = 1874,
  LDI_ERROR_ZONE_MINUTE = 1875,
  LDI_ERROR_TOO_SMALL = 1877,       /* a buffer or a status array */
  LDI_ERROR_FIELD_NOT_FOUND = 1878, /* not in the type; or a wall-clock time that was skipped */
  LDI_ERROR_HOUR25 = 1879,
  LDI_ERROR_FRACTION = 1880,
  LDI_ERROR_REGION_ID = 1881,        /* 0 or above LDI_MAX_REGION */
  LDI_ERROR_REGION_NOT_FOUND = 1882, /* also an offset out of range */
  LDI_ERROR_AMBIGUOUS = 1883,        /* a wall-clock time that occurs twice was refused */
  LDI_ERROR_DIVISION_BY_ZERO = 1884,
  LDI_ERROR_INCONSISTENT = 1891 /* contradictory arguments, or a malformed storage form */
};

TESSEL_BEGIN_DECLS

extern const ub1 LdiDateCode[8];  /* LDI_PART_ bits by LdiDateType */
extern const ub1 LdiTypeCode[14]; /* LDI_HOLDS_ bits by LdiInterType */
extern const ub4 ldidom[14];      /* the days of a common year before month 1 to 13 */
extern const ub4 LdiPower10[10];
extern const ub4 LdiPrecLimit[10]; /* the largest number of so many digits */

TESSEL_END_DECLS

#endif
