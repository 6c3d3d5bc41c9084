/* The storage forms of date-time and interval values. Numbers of several bytes are big-endian.
 *
 * A date-time value is those of these parts that its type holds:
 *
 *   date       4 bytes   as in ldxedate
 *   time       3 bytes   as in ldxedate
 *   fraction   4 bytes   nanoseconds; LDI_TIMESTAMP and LDI_TIMESTAMP_LTZ leave it out when it or
 *                        the precision is 0
 *   zone       2 bytes   hour + 20 and minute + 60; or 0x8000 + 4 * region
 *
 * An interval is its leading field + 2^31 in 4 bytes, each later field + 60 in one, and, with
 * seconds, the nanoseconds + 2^31 in 4. A zone that names a region has instead its leading field +
 * 2^15 in 2 bytes and the region in 2 as above, and its second field + 181.
 *
 * An unknown type gives LDI_ERROR_TYPE; a buffer that is too small, a wrong length or a missing
 * mark LDI_ERROR_INCONSISTENT. For zones, precisions and array forms see <tesselcore/datetime.h>
 * and <tesselcore/interval.h>. Sizes and lengths are in bytes. */
#ifndef TESSELCORE_DATETIME_STORAGE_H
#define TESSELCORE_DATETIME_STORAGE_H

#include <tesselcore/datetime_value.h>

enum { LDI_MAX_DATE_ARRAY_SIZE = 13, LDI_MAX_INTER_ARRAY_SIZE = 11 };

TESSEL_BEGIN_DECLS

/* Writes a value, rounded to `precision`. An LDI_TIMESTAMP_LTZ value is written as a wall-clock
 * time of `zone`, which other types do not need. Array flags: LDI_STORE_ONE_PRECISION and _ZONE. */
ub4 LdiDateToArray(const LdiDate* value, LdiDateArray* out, ub4 size, const LdiTZInter* zone,
                   ub1 precision, ub4* length, const ltzfile* zones);
ub4 LdiDateToArrayarr(const LdiDate* const* values, LdiDateArray* const* outs, const ub4* sizes,
                      const LdiTZInter* const* stored_zones, const ub1* precisions, ub4* lengths,
                      LdiArrStatus* statuses, ub4 statuses_size, ub4 count, ub4* failed, ub4 flags,
                      const ltzfile* zones);

/* Reads a value without checking it. A timestamp that was stored without its fraction must be read
 * with precision 0. An LDI_TIMESTAMP_LTZ value whose time occurs twice in `zone` is the later one.
 * Array flags: LDI_STORE_ONE_PRECISION, _ZONE and _TYPE. */
ub4 LdiDateFromArray(const LdiDateArray* stored, LdiDateType type, ub1 precision,
                     const LdiTZInter* zone, LdiDate* out, const ltzfile* zones);
ub4 LdiDateFromArrayarr(const LdiDateArray* const* stored, const LdiDateType* types, ub4 count,
                        const ub1* precisions, const LdiTZInter* const* stored_zones,
                        LdiDate* const* outs, LdiArrStatus* statuses, ub4 statuses_size,
                        ub4* failed, ub4 flags, const ltzfile* zones);

/* The local form of an LDI_TIMESTAMP_TZ value has the wall-clock time in its 13 bytes, and a mark:
 * 0x40 in the offset's first byte, or 0x01 in the region's second, with 0x02 for daylight time.
 * These convert a value or its ordinary form to the local form, and back. A time that occurred
 * twice without a change of daylight time, as when a zone moves west, is read as the later one. */
ub4 LdiDateToLocalArray(const LdiDate* value, LdiDateArray* out, ub4 size, ub1 precision,
                        ub4* length, const ltzfile* zones);
ub4 LdiDateArrayToLocalArray(const LdiDateArray* stored, LdiDateArray* out, ub4 stored_length,
                             ub4 size, ub1 precision, ub4* length, const ltzfile* zones);
ub4 LdiDateFromLocalArray(const LdiDateArray* local, LdiDate* out, ub4 local_length, ub1 precision,
                          const ltzfile* zones);
ub4 LdiDateArrayFromLocalArray(const LdiDateArray* local, LdiDateArray* out, ub4 local_length,
                               ub4 size, ub1 precision, ub4* length, const ltzfile* zones);

/* Turns a stored LDI_TIMESTAMP_LTZ value into the 7 bytes of an ldxedate, at the nearest second. A
 * `length` other than 7 and 11 fails, and gives only two zero bytes. */
void LdiFixTSLTZ(const LdiDateArray* stored, ub4 length, ub1* out);
void LdiFixTSLTZarr(const LdiDateArray* const* stored, const ub4* lengths, ub4 count,
                    ub1* const* outs, ub4* failed, ub4 flags);

/* Writes an interval and clears the rest of `out`; reads one. Both round the fraction, and return
 * LDI_ERROR_LEADING_PRECISION when the leading field does not fit. Array flags:
 * LDI_INTERVAL_ONE_LEADING, _PRECISION and, for reading, _TYPE. */
ub4 LdiInterToArray(const LdiInter* value, LdiInterArray* out, ub4 size, ub1 leading,
                    ub1 precision);
ub4 LdiInterFromArray(const LdiInterArray* stored, LdiInterType type, ub1 leading, ub1 precision,
                      LdiInter* out);
ub4 LdiInterToArrayarr(const LdiInter* const* values, LdiInterArray* const* outs, ub4 count,
                       const ub4* sizes, const ub1* leadings, const ub1* precisions,
                       LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags);
ub4 LdiInterFromArrayarr(const LdiInterArray* const* stored, const LdiInterType* types, ub4 count,
                         const ub1* leadings, const ub1* precisions, LdiInter* const* outs,
                         LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags);

TESSEL_END_DECLS

#endif
