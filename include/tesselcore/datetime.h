/* Date-time values: construction, day numbers, arithmetic, comparison, fields, rounding and zones.
 *
 *   LdiDate landing, departure;
 *   LdiInter flight;
 *   LdiDateConstruct(&departure, 2024, 3, 10, 5, 0, 0, 0, 9, LDI_TIMESTAMP_TZ, 0, 0,
 *                    "America/New_York", zones);                       05:00 UTC, -05:00
 *   LdiInterConstruct(&flight, 0, 0, 0, 3, 0, 0, 0, 2, 0, LDI_HOUR);
 *   LdiDateInterAddTZISO(&departure, &flight, &landing, zones);        08:00 UTC, -04:00
 *
 * Nothing keeps state or allocates, but that months of another calendar may read its file. An
 * output may be the same value as an input; after a failure it means nothing. Apart from the check,
 * operations expect values that LdiDateCheck() accepts. A `precision` is the number of fractional
 * digits kept, 0 to 9. Where a region's rules are needed, the result may be LDI_ERROR_ZONE_DATA,
 * LDI_ERROR_REGION_ID or LDI_ERROR_REGION_NOT_FOUND; a value without a date is looked up on today's
 * UTC date. When `refuse_ambiguous` is not 0, a wall-clock time that occurs twice gives
 * LDI_ERROR_AMBIGUOUS. A result outside -4712 to 9999 gives LDX_ERROR_YEAR. The array forms are
 * described in <tesselcore/datetime_value.h>.
 *
 * To an LDI_TIMESTAMP_TZ value a day is 24 hours, also where the clocks change: one after 9 March
 * 2024, 12:00 in New York it is 13:00 there. To keep the time of day, move it as an LDI_TIMESTAMP.
 *
 * The rest of the family. DATE is the older type: whole seconds, and no zone.
 *
 *   datetime_value.h    the values, their types and the error numbers
 *   datetime_text.h     to and from text
 *   datetime_model.h    the format models for that
 *   datetime_storage.h  the stored forms
 *   interval.h          intervals
 *   interval_text.h     intervals and zones to and from text
 *   timezone_file.h     loading the `zones` that regions need
 *   timezone.h          zone names and rules
 *   timezone_upgrade.h  moving stored values to newer rules
 *   date.h              DATE: checks, arithmetic and rounding
 *   date_value.h        its three forms
 *   date_format.h       DATE to and from text
 *   calendar.h          the calendars other than the Gregorian one
 */
#ifndef TESSELCORE_DATETIME_H
#define TESSELCORE_DATETIME_H

#include <tesselcore/datetime_value.h>
#include <tesselcore/locale.h>

/* What LdiDateExtract() takes from a value. The last three are texts. */
typedef ub4 LdiDateField;
enum {
  LDI_FIELD_YEAR = 1,
  LDI_FIELD_MONTH = 2,
  LDI_FIELD_DAY = 4,
  LDI_FIELD_HOUR = 8,
  LDI_FIELD_MINUTE = 16,
  LDI_FIELD_SECOND = 32, /* with its fraction */
  LDI_FIELD_NANOSECONDS = 64,
  LDI_FIELD_ZONE_HOUR = 128,
  LDI_FIELD_ZONE_MINUTE = 256,
  LDI_FIELD_ZONE_ABBREVIATION = 512, /* "UNK" without a region */
  LDI_FIELD_ZONE_REGION = 1024,      /* "UNKNOWN" without a region */
  LDI_FIELD_ZONE_OFFSET = 2048       /* as "-05:30" */
};

/* A reading of the clock, to be converted later. */
typedef struct LdiLazyDate {
  ub8 marker;
  sb8 seconds; /* since 1970-01-01 00:00:00 UTC */
  sb8 microseconds;
} LdiLazyDate;
TESSEL_STATIC_ASSERT(sizeof(LdiLazyDate) == 24);

TESSEL_BEGIN_DECLS

/* ---- Checking, building and copying -------------------------------------------------------- */

/* Returns the fault bits of an LDI_FORM_DATE, LDI_FORM_DAYS or LDI_FORM_STORED_DATE value, 0 when
 * it is valid, and exactly 1 for an unknown type. Only the stored form needs `type`. The fraction
 * is not checked. Array flags: LDI_CHECK_ONE_FORM and _TYPE. */
ub4 LdiDateCheck(const void* value, ub1 form, LdiDateType type);
ub4 LdiDateCheckarr(const void* const* values, const ub1* forms, ub4 count,
                    const LdiDateType* types, LdiArrStatus* statuses, ub4 statuses_size,
                    ub4* failed, ub4 flags);

/* Builds a value from its fields, which are stored as given but for the rounding of the fraction.
 * An offset's hour and minute have one sign: -03:30 is -3 and -30. Mixed ones are refused.
 * A `region` name (or NULL) replaces the offset by the region's. Returns the LDX_ERROR_ number of
 * the first invalid field, from the year down, or LDI_ERROR_REGION_NOT_FOUND for the offset. The
 * second form reads the name in EBCDIC if the handle's set is of that family, and else in ASCII,
 * also for a UTF-16 handle. */
ub4 LdiDateConstruct(LdiDate* out, sb2 year, ub1 month, ub1 day, ub1 hour, ub1 minute, ub1 second,
                     ub4 nanoseconds, ub1 precision, LdiDateType type, sb1 zone_hour,
                     sb1 zone_minute, const char* region, const ltzfile* zones);
ub4 LdiDateConstructN(const lxhnd* handle, lxglo* glo, LdiDate* out, sb2 year, ub1 month, ub1 day,
                      ub1 hour, ub1 minute, ub1 second, ub4 nanoseconds, ub1 precision,
                      LdiDateType type, sb1 zone_hour, sb1 zone_minute, const char* region,
                      const ltzfile* zones);

/* Both copy a value with its fraction rounded half up. They know no zone rules, so the offset
 * stays. Array flags: LDI_ROUND_ONE_PRECISION. */
ub4 LdiDateCopy(const LdiDate* value, LdiDate* out, ub1 precision);
ub4 LdiDateRoundFS(const LdiDate* value, LdiDate* out, ub1 precision);
ub4 LdiDateRoundFSarr(const LdiDate* const* values, ub4 count, LdiDate* const* outs,
                      const ub1* precisions, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                      ub4 flags);

/* ---- The clock ----------------------------------------------------------------------------- */

/* The present as a value of type LDI_DATE to LDI_TIMESTAMP_TZ (else LDI_ERROR_TYPE). Types without
 * a zone get the system's local time. The others get the `session` zone or, when that is NULL, the
 * system's offset. Returns LDI_ERROR_INCONSISTENT when the clock cannot be read.
 *
 * In a process that has started threads, a change of TZ between zones that share their names, such
 * as Sydney's and Brisbane's, may not count for the second that the thread converted last. */
ub4 sLdiGetDate(LdiDate* out, ub4 type, const LdiTZInter* session, const ltzfile* zones);

/* The same in two steps: read the clock now, and convert the reading at any later time. */
ub4 sLdiInitLazyDt(LdiLazyDate* reading);
ub4 sLdiGetLazyDt(const LdiLazyDate* reading, LdiDate* out, ub4 type, const LdiTZInter* session,
                  const ltzfile* zones);

/* ---- Day numbers and the DATE forms -------------------------------------------------------- */

/* The day number of a date, as in ldxdays. */
ub4 LdiDateToJDays(sb4 year, ub1 month, ub1 day);

/* The date of a day number; of `out` only the year is written. LDX_ERROR_DAY_NUMBER for 0. */
ub4 LdiJDaysToDate(ub4 day_number, LdiDate* out, ub1* month, ub1* day);

/* Month and day of a day of the year. LDX_ERROR_DAY_OF_YEAR for day 366 of a common year. */
ub4 LdiDays2Cal(sb4 year, sb4 day_of_year, ub1* month, ub1* day);

/* The weekday, 1 to 7, where 1 is the first day of the week in the handle's territory. */
ub4 LdiDayofWeek(const lxhnd* handle, lxglo* glo, ub4 day_number, ub4* weekday);

/* A value's fields as a day form, and a day form as a TIMESTAMP, whose zone is left as it is. */
ub4 LdiDateToJulian(const LdiDate* value, ldxdays* days);
ub4 LdiJulianToDate(const ldxdays* days, LdiDate* out);
ub4 LdiJulianToDatearr(const ldxdays* const* days, ub4 count, LdiDate* const* outs,
                       LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags);

/* A day form as a NUMBER of days, and back to the nearest second. A NULL or 0 `length` means that
 * the NUMBER's first byte is its length. LDX_ERROR_DAY_NUMBER below 0 and beyond 32 bits. */
ub4 LdiJulianToNumber(const ldxdays* days, ub1* number, ub4* length);
ub4 LdiJulianFromNumber(const ub1* number, ub4 length, ldxdays* days);

/* A value's wall-clock time, less the fraction, as a DATE (LDI_ERROR_TYPE for the TIME types), and
 * a DATE as a TIMESTAMP. */
ub4 LdiDateToLDX(const LdiDate* value, ldxdate* date);
ub4 LdiDateToLDXarr(const LdiDate* const* values, ub4 count, ldxdate* const* dates,
                    LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags);
ub4 LdiDateFromLDX(const ldxdate* date, LdiDate* out);
ub4 LdiDateFromLDXarr(const ldxdate* const* dates, ub4 count, LdiDate* const* outs,
                      LdiArrStatus* statuses, ub4 statuses_size, ub4* failed);

/* ---- Arithmetic ---------------------------------------------------------------------------- */

/* Move the date, time and fraction by a day-second interval. They write those and the type, and
 * leave the zone fields of `out` as they are. */
ub4 LdiDateIntertimeAdd(const LdiDate* value, const LdiInter* interval, LdiDate* out);
ub4 LdiDateIntertimeSubtract(const LdiDate* value, const LdiInter* interval, LdiDate* out);

/* Add and subtract any interval. Months are those of the handle's calendar, and a year is a year of
 * it, thirteen months in the Ethiopian one; the handle may be NULL for a day-second interval. A
 * Gregorian month that lacks the value's day gives LDX_ERROR_DAY_NOT_IN_MONTH, and months added to
 * a TIME type LDI_ERROR_MISMATCH. Given `zones`, a timestamp that names a region takes the offset
 * in force at the result. An LDI_TIMESTAMP_LTZ value moves on its wall clock, whatever the clocks
 * do in between.
 *
 * Gregorian months are added to an LDI_TIMESTAMP_TZ value in UTC: midnight of 1 May in Paris plus
 * one month is midnight of 31 May. To add them on the wall clock, take the value to LDI_TIMESTAMP
 * and back by LdiDateDateConvert(). */
ub4 LdiDateInterAdd(const lxhnd* handle, lxglo* glo, const LdiDate* value, const LdiInter* interval,
                    LdiDate* out);
ub4 LdiDateInterAddTZ(const lxhnd* handle, lxglo* glo, const LdiDate* value,
                      const LdiInter* interval, LdiDate* out, const ltzfile* zones);
ub4 LdiDateInterSubtract(const lxhnd* handle, lxglo* glo, const LdiDate* value,
                         const LdiInter* interval, LdiDate* out);
ub4 LdiDateInterSubtractTZ(const lxhnd* handle, lxglo* glo, const LdiDate* value,
                           const LdiInter* interval, LdiDate* out, const ltzfile* zones);

/* The same in Gregorian months. LdiDateInterAddGregorian() is told the interval's family. Array
 * flags: LDI_APPLY_ONE_VALUE or _AMOUNT; both give LDI_ERROR_INCONSISTENT. */
ub4 LdiDateInterAddTZISO(const LdiDate* value, const LdiInter* interval, LdiDate* out,
                         const ltzfile* zones);
ub4 LdiDateInterSubtractTZISO(const LdiDate* value, const LdiInter* interval, LdiDate* out,
                              const ltzfile* zones);
ub4 LdiDateInterAddGregorian(const LdiDate* value, const LdiInter* interval, LdiDate* out,
                             const ltzfile* zones, ub1 is_year_month);
ub4 LdiDateInterAddTZISOarr(const LdiDate* const* values, const LdiInter* const* intervals,
                            ub4 count, LdiDate* const* outs, LdiArrStatus* statuses,
                            ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones);
ub4 LdiDateInterSubtractTZISOarr(const LdiDate* const* values, const LdiInter* const* intervals,
                                 ub4 count, LdiDate* const* outs, LdiArrStatus* statuses,
                                 ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones);

/* `first` minus `second`, of one type (else LDI_ERROR_MISMATCH): the nearest whole months of the
 * handle's calendar (Gregorian ones in UTC, as above) when `type` is LDI_YEAR_TO_MONTH, otherwise
 * DAY TO SECOND, for which the handle may be NULL. An interval has at most eleven months beside its
 * years, so the twelve before the last Ethiopian month count as a year. Array flags:
 * LDI_ARRAY_ONE_SECOND_OPERAND, LDI_SUBTRACT_ONE_TYPE. */
ub4 LdiDateDateSubtract(const lxhnd* handle, lxglo* glo, const LdiDate* first,
                        const LdiDate* second, LdiInter* out, ub4 type, const ltzfile* zones);
ub4 LdiDateDateSubtractarr(const lxhnd* handle, lxglo* glo, const LdiDate* const* firsts,
                           const LdiDate* const* seconds, ub4 count, LdiInter* const* outs,
                           const ub4* types, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                           ub4 flags, const ltzfile* zones);

/* The same; when only one operand has a zone, the other is a wall-clock time of `session`. */
ub4 LdiDateDateSubtractWithTZ(const lxhnd* handle, lxglo* glo, const LdiTZInter* session,
                              const LdiDate* first, const LdiDate* second, LdiInter* out, ub4 type,
                              const ltzfile* zones);

/* ---- Comparison ---------------------------------------------------------------------------- */

/* 0 for values of one type, else LDI_ERROR_MISMATCH. */
ub4 LdiDateComparable(const LdiDate* first, const LdiDate* second);

/* Stores -1, 0 or 1 as `first` is before, at or after `second`, which has the same type. Array
 * flags: LDI_ARRAY_ONE_SECOND_OPERAND. */
ub4 LdiDateCompare(const LdiDate* first, const LdiDate* second, sb4* order, const ltzfile* zones);
ub4 LdiDateComparearr(const LdiDate* const* firsts, const LdiDate* const* seconds, ub4 count,
                      sb4* orders, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                      ub4 flags, const ltzfile* zones);

/* Orders the ends of a period. With one end NULL the period is an instant. LDI_ERROR_MISMATCH when
 * both are NULL or they cannot be compared. */
ub4 LdiDateDateSwap(const LdiDate* first, const LdiDate* second, const LdiDate** earlier,
                    const LdiDate** later, const ltzfile* zones);

/* OVERLAPS: stores 1 when the period that starts later starts before the other ends, else 0; of two
 * that start together, the second counts as the later. A period is two ends, as above, or a start
 * and a length, neither NULL, added by LdiDateInterAdd(). Array flags:
 * LDI_ARRAY_ONE_SECOND_OPERAND. */
ub4 LdiDateDateOverlap(const LdiDate* start1, const LdiDate* end1, const LdiDate* start2,
                       const LdiDate* end2, ub4* overlap, const ltzfile* zones);
ub4 LdiDateInterOverlap(const lxhnd* handle, lxglo* glo, const LdiDate* start1, const LdiDate* end1,
                        const LdiDate* start2, const LdiInter* length2, ub4* overlap,
                        const ltzfile* zones);
ub4 LdiInterInterOverlap(const lxhnd* handle, lxglo* glo, const LdiDate* start1,
                         const LdiInter* length1, const LdiDate* start2, const LdiInter* length2,
                         ub4* overlap, const ltzfile* zones);
ub4 LdiDateDateOverlaparr(const LdiDate* const* starts1, const LdiDate* const* ends1,
                          const LdiDate* const* starts2, const LdiDate* const* ends2, ub4 count,
                          ub4* overlaps, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                          ub4 flags, const ltzfile* zones);
ub4 LdiDateInterOverlaparr(const lxhnd* handle, lxglo* glo, ub4 count,
                           const LdiDate* const* starts1, const LdiDate* const* ends1,
                           const LdiDate* const* starts2, const LdiInter* const* lengths2,
                           ub4* overlaps, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                           ub4 flags, const ltzfile* zones);
ub4 LdiInterInterOverlaparr(const lxhnd* handle, lxglo* glo, ub4 count,
                            const LdiDate* const* starts1, const LdiInter* const* lengths1,
                            const LdiDate* const* starts2, const LdiInter* const* lengths2,
                            ub4* overlaps, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                            ub4 flags, const ltzfile* zones);

/* ---- Fields -----------------------------------------------------------------------------------
 *
 * An LDI_TIMESTAMP_LTZ value is first moved into `session`, which other types do not need. When
 * that names a region, its hours and minutes become the region's at the value's wall-clock time.
 *
 * The date and time of an LDI_TIME_TZ or LDI_TIMESTAMP_TZ value are given in UTC: the hour of 09:30
 * in Paris is 8 or 7. For the wall clock's, convert it to LDI_TIME or LDI_TIMESTAMP first. */

/* EXTRACT. A numeric field goes to `number` (21 bytes) and a text, in the handle's character set,
 * to `text`, whose size in bytes is `*length` on entry; only UTF-16 text is terminated. `*length`
 * becomes the result's. Returns LDI_ERROR_FIELD_NOT_FOUND for a field that the type lacks, or
 * LDI_ERROR_TOO_SMALL. Array flags: LDI_EXTRACT_ONE_SESSION_ZONE and _FIELD; `numbers` or `texts`
 * may be NULL when no element needs it. */
ub4 LdiDateExtract(const lxhnd* handle, lxglo* glo, const LdiDate* value, LdiDateField field,
                   ub1* number, ub4* length, void* text, LdiTZInter* session, const ltzfile* zones);
ub4 LdiDateExtractarr(const lxhnd* handle, lxglo* glo, ub4 count, const LdiDate* const* values,
                      const LdiDateField* fields, ub1* const* numbers, ub4* lengths,
                      void* const* texts, LdiTZInter* const* sessions, LdiArrStatus* statuses,
                      ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones);

/* The value's offset as a DAY TO SECOND zone without a region; a TIME or TIMESTAMP leaves `out` as
 * it is. The handle is not used. Array flags: LDI_EXTRACT_ONE_SESSION_ZONE. */
ub4 LdiDateExtractTZ(const lxhnd* handle, lxglo* glo, const LdiDate* value, LdiTZInter* out,
                     LdiTZInter* session, const ltzfile* zones);
ub4 LdiDateExtractTZarr(const lxhnd* handle, lxglo* glo, ub4 count, const LdiDate* const* values,
                        LdiTZInter* const* outs, LdiTZInter* const* sessions,
                        LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags,
                        const ltzfile* zones);

/* ---- Rounding ------------------------------------------------------------------------------ */

/* The start of the `unit` (from LdiPrecisionCode()) in which the value's wall-clock time lies, and
 * the nearest such start (for ISO years see ldxrnd()). The handle gives the first day of the week,
 * but its calendar does not count: months and years are Gregorian ones. They return LDX_ERROR_UNIT
 * for a unit that the type lacks, and count through a year 0.
 *
 * By the hour and less, an instant moves by less than the unit: where the clocks change, the result
 * is what they then show. They return LDI_ERROR_FIELD_NOT_FOUND when the region skipped the
 * midnight of a longer unit. Array flags: LDI_ROUND_ONE_UNIT and _CHECK. */
ub4 LdiTruncate(const lxhnd* handle, lxglo* glo, const LdiDate* value, ub1 unit, LdiDate* out,
                ub1 refuse_ambiguous, const ltzfile* zones);
ub4 LdiRound(const lxhnd* handle, lxglo* glo, const LdiDate* value, ub1 unit, LdiDate* out,
             ub1 refuse_ambiguous, const ltzfile* zones);
ub4 LdiRoundarr(const lxhnd* handle, lxglo* glo, const LdiDate* const* values, ub4 count,
                const ub1* units, LdiDate* const* outs, const ub1* refuse_ambiguous,
                LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags,
                const ltzfile* zones);

/* ---- Zones and types ----------------------------------------------------------------------- */

/* From UTC fields to the wall clock by the value's offset; the zone fields of `out` are left as
 * they are. And back by the offset of `zone`, which `out` takes, but not its region. */
ub4 LdiTZ2T(const LdiDate* value, LdiDate* out);
ub4 LdiT2TZ(const LdiDate* value, const LdiTZInter* zone, LdiDate* out);

/* The same instant in `zone`, for an LDI_TIMESTAMP_LTZ value (else LDI_ERROR_INCONSISTENT). */
ub4 LdiTimeZoneAdjust(const LdiDate* value, const LdiTZInter* zone, LdiDate* out,
                      const ltzfile* zones);

/* AT TIME ZONE: the same for an LDI_TIME_TZ or LDI_TIMESTAMP_TZ value. The type of `zone` must hold
 * hours and minutes. Array flags: LDI_SHIFT_ONE_CHECK and _ZONE. */
ub4 LdiTimeZoneShift(const LdiDate* value, ub1 refuse_ambiguous, const LdiTZInter* zone,
                     LdiDate* out, const ltzfile* zones);
ub4 LdiTimeZoneShiftarr(const LdiDate* const* values, ub4 count, const ub1* refuse_ambiguous,
                        const LdiTZInter* const* targets, LdiDate* const* outs,
                        LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags,
                        const ltzfile* zones);

/* CAST. A value that loses its zone keeps its wall-clock time; one that gains a zone is read in
 * `session`, which may be NULL when neither that nor LDI_TIMESTAMP_LTZ is involved. A missing time
 * is midnight, and a missing date is that of `reference`. Returns LDI_ERROR_MISMATCH when nothing
 * of the value would be left or a needed reference is NULL, LDI_ERROR_INCONSISTENT when a needed
 * session is, and LDI_ERROR_FIELD_NOT_FOUND for a wall-clock time that was skipped. Fields that
 * `type` lacks may be left as they are in `out`. Array flags: every LDI_CONVERT_ONE_ flag. */
ub4 LdiDateDateConvert(const LdiDate* value, LdiDate* out, LdiDateType type,
                       const LdiDate* reference, const LdiTZInter* session, ub1 precision,
                       ub1 refuse_ambiguous, const ltzfile* zones);
ub4 LdiDateDateConvertarr(const LdiDate* const* values, LdiDate* const* outs,
                          const LdiDateType* types, const LdiDate* const* references, ub4 count,
                          const LdiTZInter* const* sessions, const ub1* precisions,
                          const ub1* refuse_ambiguous, LdiArrStatus* statuses, ub4 statuses_size,
                          ub4* failed, ub4 flags, const ltzfile* zones);

/* Writes the name of a zone's region, or else its offset, terminated, in the handle's character
 * set, to `out` of `size` bytes. Returns LDI_ERROR_INTERVAL for a type without hours and minutes,
 * or LDI_ERROR_TOO_SMALL. */
ub4 LdiInterToTN(const lxhnd* handle, lxglo* glo, const LdiTZInter* zone, void* out, ub4 size,
                 const ltzfile* zones);
ub4 LdiInterToTNarr(const lxhnd* handle, lxglo* glo, const LdiTZInter* const* values, ub4 count,
                    void* const* outs, const ub4* sizes, LdiArrStatus* statuses, ub4 statuses_size,
                    ub4* failed, ub4 flags, const ltzfile* zones);

TESSEL_END_DECLS

#endif
