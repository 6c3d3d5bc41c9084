/* Interval values: construction, conversion, comparison and arithmetic.
 *
 *   LdiInter shift, overtime, total;
 *   LdiInterConstruct(&shift, 0, 0, 0, 20, 0, 0, 0, 2, 0, LDI_HOUR);
 *   LdiInterConstruct(&overtime, 0, 0, 0, 0, 270, 0, 0, 3, 0, LDI_MINUTE);
 *   LdiInterInterAdd(&shift, &overtime, &total);                       1 day 00:30:00
 *
 * Nothing keeps state or allocates. An output may be the same value as an input; after a failure it
 * means nothing. The two families never mix: LDI_ERROR_MISMATCH. `leading` is the number of digits
 * allowed in the leading field and `precision` the number of fractional digits kept, each 0 to 9. A
 * NUMBER whose `length` is 0 or NULL has its length in its first byte. The array forms are
 * described in <tesselcore/datetime_value.h>. */
#ifndef TESSELCORE_INTERVAL_H
#define TESSELCORE_INTERVAL_H

#include <tesselcore/datetime_value.h>

/* What LdiInterExtract() takes from an interval: LDI_YEAR to LDI_SECOND. */
typedef sb4 LdiInterField;

TESSEL_BEGIN_DECLS

/* Stores the fields that `type` holds, and 0 in the others of its family. Nothing is checked, and
 * the two precisions are not used. */
ub4 LdiInterConstruct(LdiInter* out, sb4 years, sb4 months, sb4 days, sb4 hours, sb4 minutes,
                      sb4 seconds, sb4 nanoseconds, ub1 leading, ub1 precision, LdiInterType type);

/* Returns the LDX_FAULT_ bits of the fields that `type` holds, in an LDI_FORM_INTERVAL or
 * LDI_FORM_STORED_INTERVAL value; an ..._UNDER bit means too far below zero. The fraction and the
 * signs are not checked. Array flags: LDI_CHECK_ONE_FORM and _TYPE. */
ub4 LdiInterCheck(const void* value, ub1 form, LdiInterType type);
ub4 LdiInterCheckarr(const void* const* values, const ub1* forms, ub4 count,
                     const LdiInterType* types, LdiArrStatus* statuses, ub4 statuses_size,
                     ub4* failed, ub4 flags);

/* Copy an interval with its fraction rounded half away from zero. LdiInterCopy() then returns
 * LDI_ERROR_LEADING_PRECISION when the leading field has too many digits. */
ub4 LdiInterRoundFS(const LdiInter* value, LdiInter* out, ub1 precision);
ub4 LdiInterCopy(const LdiInter* value, LdiInter* out, ub1 leading, ub1 precision);

/* Converts to another type of the family; lower fields that it lacks are dropped. Returns
 * LDI_ERROR_LEADING_PRECISION when the new leading field would exceed 1000000000. */
ub4 LdiInterInterConvert(const LdiInter* value, LdiInter* out, LdiInterType type);

/* 0 for intervals of one family. */
ub4 LdiInterComparable(const LdiInter* first, const LdiInter* second);

/* Stores -1, 0 or 1 as `first` is below, equal to or above `second`. Array flags:
 * LDI_ARRAY_ONE_SECOND_OPERAND. */
ub4 LdiInterCompare(const LdiInter* first, const LdiInter* second, sb4* order);
ub4 LdiInterComparearr(const LdiInter* const* firsts, const LdiInter* const* seconds, ub4 count,
                       sb4* orders, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                       ub4 flags);

/* Multiplies each field by itself, wrapping in 32 bits. Its use is negation. */
ub4 LdiIIntMult(const LdiInter* value, sb4 factor, LdiInter* out);

/* Sum and difference, as YEAR TO MONTH or DAY TO SECOND; LDI_ERROR_LEADING_PRECISION beyond nine
 * digits. Array flags: LDI_ARRAY_ONE_SECOND_OPERAND. */
ub4 LdiInterInterAdd(const LdiInter* first, const LdiInter* second, LdiInter* out);
ub4 LdiInterInterSubtract(const LdiInter* first, const LdiInter* second, LdiInter* out);
ub4 LdiInterInterAddarr(const LdiInter* const* firsts, const LdiInter* const* seconds, ub4 count,
                        LdiArrStatus* statuses, LdiInter* const* outs, ub4 statuses_size,
                        ub4* failed, ub4 flags);
ub4 LdiInterInterSubtractarr(const LdiInter* const* firsts, const LdiInter* const* seconds,
                             ub4 count, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                             ub4 flags, LdiInter* const* outs);

/* Product and quotient, in the interval's own type: rounded to the nanosecond or month and then cut
 * to the type, except that YEAR TO MONTH is only cut. They return LDI_ERROR_DIVISION_BY_ZERO, or
 * LDI_ERROR_LEADING_PRECISION: for DAY TO SECOND also when what the hours and less come to is 2^31
 * seconds (68 years), as in 0 08:00:00 times 100000. Array flags: LDI_APPLY_ONE_VALUE or _AMOUNT;
 * both give LDI_ERROR_INCONSISTENT. */
ub4 LdiInterMultiply(const LdiInter* value, const ub1* number, ub4 length, LdiInter* out);
ub4 LdiInterDivide(const LdiInter* value, const ub1* number, ub4 length, LdiInter* out);
ub4 LdiInterMultiplyarr(const LdiInter* const* values, const ub1* const* numbers,
                        const ub4* lengths, ub4 count, LdiArrStatus* statuses, ub4 statuses_size,
                        ub4* failed, ub4 flags, LdiInter* const* outs);
ub4 LdiInterDividearr(const LdiInter* const* values, const ub1* const* numbers, const ub4* lengths,
                      ub4 count, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags,
                      LdiInter* const* outs);

/* The interval as a NUMBER of `unit`, LDI_YEAR to LDI_SECOND; LDI_ERROR_FIELD_NOT_FOUND for a unit
 * of the other family. Array flags: LDI_INTERVAL_ONE_UNIT; `lengths` may be NULL. */
ub4 LdiInterToNumber(const LdiInter* value, ub1* number, ub4* length, ub4 unit);
ub4 LdiInterToNumberarr(const LdiInter* const* values, ub4 count, ub1* const* numbers, ub4* lengths,
                        const ub4* units, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                        ub4 flags);

/* A NUMBER of `unit` as YEAR TO MONTH or DAY TO SECOND, rounded half away from zero. Returns
 * LDI_ERROR_LEADING_PRECISION beyond 32 bits (more than 68 years of seconds are taken in days), and
 * LDI_ERROR_FIELD_NOT_FOUND for what is no unit. Array flags: LDI_INTERVAL_ONE_UNIT. */
ub4 LdiInterFromNumber(const ub1* number, ub4 length, LdiInter* out, ub4 unit);
ub4 LdiInterFromNumberarr(const ub1* const* numbers, const ub4* lengths, ub4 count,
                          LdiInter* const* outs, const ub4* units, LdiArrStatus* statuses,
                          ub4 statuses_size, ub4* failed, ub4 flags);

/* EXTRACT: one field as a NUMBER, the seconds with their fraction; LDI_ERROR_FIELD_NOT_FOUND for a
 * field of the other family. Array flags: LDI_INTERVAL_ONE_FIELD. */
ub4 LdiInterExtract(const LdiInter* value, LdiInterField field, ub1* number, ub4* length);
ub4 LdiInterExtractarr(const LdiInter* const* values, ub4 count, const LdiInterField* fields,
                       ub1* const* numbers, ub4* lengths, LdiArrStatus* statuses, ub4 statuses_size,
                       ub4* failed, ub4 flags);

TESSEL_END_DECLS

#endif
