/* The calendars other than the Gregorian one: conversion, names and month arithmetic.
 *
 *   sb4 era;
 *   lxhlmod(&handle, "Japanese Imperial", 17, LX_ITEM_CALENDAR, 0, 0, &glo);
 *   lxeg2u(&handle, &local, &date, &era, &glo);        1989-01-08 is 1-01-08 of era 3
 *
 * The handle names the calendar. A date in a calendar is an ldxdate with that calendar's year,
 * month and day; the time of day is never changed. "Gregorian" means the calendar of DATE values,
 * which is Julian before 15 October 1582. An output may be the same record as an input.
 *
 * The file nls/lxecal<code>.nlb under VELMAR_HOME, if there is one, adds eras to a calendar that
 * has eras and day adjustments to a Hijrah calendar. It is read once for an object list. The
 * Japanese era that began in 2019 is era 4 with the shipped file and without any.
 *
 * The Hijrah calendars are the arithmetic one, with 11 leap years in every 30. Official calendars
 * go by the moon, so they are often a day off unless a file with adjustments is there. None is
 * shipped.
 *
 * The territory's formats are made for the Gregorian calendar. With another one, the default
 * formats of timestamps and the elements DS and DL write the whole year: 15/06/2543 by DD/MM/RR,
 * and in the Japanese calendar, whose years count from an era, 15/06/H12. A year of the ROC has as
 * many digits as are written: 13 is 1924, and 113 is 2024. */
#ifndef TESSELCORE_CALENDAR_H
#define TESSELCORE_CALENDAR_H

#include <tesselcore/date_value.h>
#include <tesselcore/locale_handle.h>

struct ldxctx;
struct lxmcur;
struct slxcf;

/* Values of lxhnd.calendar. */
enum {
  LX_CALENDAR_GREGORIAN = 0,
  LX_CALENDAR_JAPANESE_IMPERIAL = 1,
  LX_CALENDAR_ROC_OFFICIAL = 2,
  LX_CALENDAR_THAI_BUDDHA = 3,
  LX_CALENDAR_PERSIAN = 4,
  LX_CALENDAR_ARABIC_HIJRAH = 5,
  LX_CALENDAR_ENGLISH_HIJRAH = 6,
  LX_CALENDAR_ETHIOPIAN = 7,
  LX_CALENDAR_COUNT = 8
};

enum { LX_CALENDAR_FROM_GREGORIAN = 0, LX_CALENDAR_TO_GREGORIAN = 1 };
enum { LX_NO_ERA = -1 };

/* The four names of an era, in the order of the arrays below. Each takes at most LX_ERA_NAME_SIZE
 * bytes with its NUL. */
enum { LX_ERA_FULL = 0, LX_ERA_ABBREVIATED = 1, LX_ERA_FORM_2 = 2, LX_ERA_FORM_3 = 3 };
enum { LX_ERA_NAMES = 4, LX_ERA_NAME_SIZE = 31 };

typedef struct lxecera {
  const char* names[LX_ERA_NAMES];
  ub1 lengths[LX_ERA_NAMES];
  sb4 first_day; /* day numbers */
  sb4 last_day;  /* 0: it has not ended */
} lxecera;

/* An era as lxegera() delivers it, into the caller's buffers; a NULL one skips that name. */
typedef struct lxecerq {
  char* names[LX_ERA_NAMES];
  ub1 lengths[LX_ERA_NAMES];
  sb4 first_day;
  sb4 last_day;
} lxecerq;

/* A year of a cycle of years. Days count from 1 at the start of the cycle. */
typedef struct lxecyear {
  ub1 number;
  ub2 first_day;
  ub2 last_day;
  ub1 is_leap;
} lxecyear;

/* Days count from 1 at the start of a common year. */
typedef struct lxecmonth {
  ub1 number;
  const char* name;
  const char* abbreviation; /* ends at its length, not always at a NUL */
  ub1 name_length;
  ub1 abbreviation_length;
  ub2 first_day;
  ub2 last_day;
  const char* gregorian_start; /* "MM-DD" in a typical year; empty in the Hijrah calendars */
  const char* gregorian_end;
  sb2 leap_days; /* what it gains in a leap year */
} lxecmonth;

/* A correction of the Hijrah calendars, from a day on. Calendar files hold these too, in the order
 * of their days. What counts is which day of the month it is by the corrections before:
 *   the last    an adjustment of 1 makes it the first of the next month: the month is a day shorter
 *   the first   an adjustment of 11 makes it the 30th of the month before, which is a day longer
 * Any other day of a month corrects nothing. */
typedef struct lxecadj {
  sb4 day; /* a day number */
  ub4 reserved;
  ub4 adjustment; /* the lower half is a signed number of days */
} lxecadj;

typedef boolean lxecconv(const lxhnd* handle, ldxdate* out, const ldxdate* in, ub4 direction,
                         sb4* era, lxglo* glo);

/* A calendar. Its name and code are ASCII; the other texts are in the set `charset_id`. */
typedef struct lxecdesc {
  const char* name;
  const char* code;
  ub2 charset_id;
  const char* description;
  const char* date_format;
  ub1 era_count;
  ub1 year_count; /* the length of its cycle of leap years, if that is a fixed one */
  ub1 month_count;
  ub2 adjustment_count; /* 0: every adjustment comes from a file */
  const lxecera* eras;
  const lxecyear* years; /* the Hijrah calendars only */
  const lxecmonth* months;
  ub2 longest_month; /* bytes */
  ub2 longest_month_abbreviation;
  const lxecadj* adjustments;
  lxecconv* convert;
} lxecdesc;

/* What lxeifnd() is asked for. */
enum {
  LX_CALENDAR_NAME = 0,
  LX_CALENDAR_DESCRIPTION = 1,
  LX_CALENDAR_DATE_FORMAT = 2,
  LX_CALENDAR_MONTH_ABBREVIATION = 3,
  LX_CALENDAR_MONTH_NAME = 4,
  LX_CALENDAR_MATCH_MONTH_ABBREVIATION = 5,
  LX_CALENDAR_MATCH_MONTH_NAME = 6,
  LX_CALENDAR_ERA_ABBREVIATION = 7,
  LX_CALENDAR_ERA_NAME = 8,
  LX_CALENDAR_ERA_FIRST_DAY = 9,
  LX_CALENDAR_ERA_LAST_DAY = 10,
  LX_CALENDAR_MATCH_ERA_ABBREVIATION = 11,
  LX_CALENDAR_MATCH_ERA_NAME = 12,
  LX_CALENDAR_ERA_FORM_3 = 13,
  LX_CALENDAR_ERA_FORM_2 = 14,
  LX_CALENDAR_ERA_START = 15, /* as LX_CALENDAR_ERA_FIRST_DAY */
  LX_CALENDAR_ERA_END = 16,   /* as LX_CALENDAR_ERA_LAST_DAY */
  LX_CALENDAR_MATCH_ERA_FORM_3 = 17,
  LX_CALENDAR_MATCH_ERA_FORM_2 = 18
};

typedef struct lxereq {
  ub2 length; /* in: the buffer's size with the NUL, or the input's bytes; out: the name's bytes */
  lxglo* glo;
  union {
    sb4 index;             /* a month from 1, or an era from 0 */
    struct lxmcur* cursor; /* to match at */
  } in;
  union {
    void* buffer; /* for a text */
    sb4 value;    /* the month or era matched, or a day number */
  } out;
} lxereq;

TESSEL_BEGIN_DECLS

/* The calendars by number, and a NULL after them. The Gregorian one has only its months. */
extern const lxecdesc* const lxetbn[LX_CALENDAR_COUNT + 1];

/* The number of the calendar with this ASCII name, in any case. `*unknown`, unless NULL, tells the
 * 0 of an unknown name (1) from that of "GREGORIAN" (0). */
ub2 lxedget(const char* name, size_t length, ub4* unknown);

/* Convert a Gregorian date into the handle's calendar, giving its era or LX_NO_ERA, and back, where
 * `*era` is the era of `in` and becomes LX_NO_ERA. They return 1, or 0 with a calendar status:
 * LX_STATUS_UNKNOWN_CALENDAR to LX_STATUS_UNKNOWN_ERA. A day beyond a Persian or Hijrah month runs
 * on into the next. */
boolean lxeg2u(const lxhnd* handle, ldxdate* out, const ldxdate* in, sb4* era, lxglo* glo);
boolean lxeu2g(const lxhnd* handle, ldxdate* out, const ldxdate* in, sb4* era, lxglo* glo);

/* The converters behind those two, by LX_CALENDAR_..._GREGORIAN direction: calendars of eras,
 * Persian, Hijrah, Ethiopian. */
lxecconv lxecg2i, lxecg2e, lxecg2l, lxecg2eth;

/* The Hijrah month and day of `day_number` + `adjustment`, and (unless NULL) the year, whose cycle
 * is that of `day_number` itself. Returns 1, or 0 with a status. */
boolean lxecj2l(const lxecdesc* calendar, sb4 day_number, sb2 adjustment, sb1* month, sb2* day,
                sb2* year, lxglo* glo);

/* Delivers era `index` and returns 1, or 0 when there is none. The eras of the calendar's file
 * follow the built-in ones; the file is read on each call that needs it. */
boolean lxegera(const lxecdesc* calendar, sb4 index, lxecerq* era);

/* Opens the file of the calendar with this code as slxcfot() does; NULL without VELMAR_HOME. */
struct slxcf* slxefop(const char* code, const char* mode, const char* extension);

/* The size that the header of that file announces; 0 when it is missing, foreign or empty. */
size_t lxelgsz(const char* code);

/* An error callback for a DATE context whose callback data is a jmp_buf: it jumps there with
 * `error`. */
TESSEL_NORETURN void lxecerr(struct ldxctx* context, sb4 error);

/* Answers an LX_CALENDAR_ request and returns 1; 0 for a Gregorian handle, an unknown month or era,
 * or no match. A text is cut to the buffer and terminated; a size of 0 asks for its length. The
 * first three texts are converted to the handle's set only if that has 16-bit units. A match
 * ignores case and moves the cursor past the name. */
boolean lxeifnd(const lxhnd* handle, lxereq* request, ub4 item);

/* For the month or year of the handle's calendar in which a Gregorian date lies: whether the year
 * is a leap year, the days of the month, and the days of the year. All give 0 on failure. */
boolean lxeisl(const lxhnd* handle, const ldxdate* date, lxglo* glo);
ub4 lxeldm(const lxhnd* handle, const ldxdate* date, lxglo* glo);
ub4 lxeldy(const lxhnd* handle, const ldxdate* date, lxglo* glo);

/* The Gregorian date of the last day of that month. Returns 0 for a Gregorian handle, and with a
 * status when a conversion fails. */
boolean lxeldd(const lxhnd* handle, ldxdate* out, const ldxdate* in, lxglo* glo);

/* ldxadm() and ldxsbm() in the months of the Persian, Hijrah or Ethiopian calendar. lxeadm()
 * returns whether it did the work; lxesbm() says so in `*done` and returns the NUMBER's length.
 * They decline for other calendars, and with a status when a conversion fails. */
boolean lxeadm(const lxhnd* handle, ldxdate* out, const ldxdate* in, sb4 months, lxglo* glo);
size_t lxesbm(const lxhnd* handle, ub1* number, const ldxdate* to, const ldxdate* from, ub1* done,
              lxglo* glo);

TESSEL_END_DECLS

#endif
