/* Intervals and time zones to text and back. These texts are the same in every language.
 *
 *   LdiInterFromString(&handle, &glo, "PT36H0.5S", 9, 0, LDI_DAY_TO_SECOND, &interval);
 *   LdiInterToString(&handle, &glo, &interval, 2, 3, text, sizeof text, &length);
 *                                                                           "+01 12:00:00.500"
 *
 * Texts, results, the ...U forms and the array forms are as in <tesselcore/datetime_text.h>. A name
 * that ends in "i" is the same function as the name without it. */
#ifndef TESSELCORE_INTERVAL_TEXT_H
#define TESSELCORE_INTERVAL_TEXT_H

#include <tesselcore/datetime_text.h>

TESSEL_BEGIN_DECLS

/* ---- Intervals ----------------------------------------------------------------------------- */

/* Read an interval of an LdiInterType: a sign, then the type's part of "Y-M" or of "D H:M:S.F".
 * YEAR TO MONTH and DAY TO SECOND may also be ISO 8601 durations, "P1Y2M" and "P3DT4H5M6.7S", whose
 * fields are carried; the first ignores days and time. The one sign is at the start, "-P1Y2M": a
 * field has none of its own. `reserved` is not read.
 *   1843, 1850 to 1852  a later field out of range      1877  over 255 bytes (510 in UTF-16)
 *   1867                not an interval                 1891  an unknown type
 *   1873                a field of over nine digits, or a leading one of over `precision` */
ub4 LdiInterFromString(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, ub4 reserved,
                       ub1 type, LdiInter* interval);
ub4 LdiInterFromStringi(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, ub4 reserved,
                        ub1 type, LdiInter* interval);
ub4 LdiInterFromStringPrec(const lxhnd* handle, lxglo* glo, const char* text, ub4 length,
                           ub4 reserved, ub1 type, LdiInter* interval, ub1 precision);
ub4 LdiInterFromStringU(const lxhnd* handle, const lxuchar* text, ub4 length, ub4 reserved,
                        ub1 type, LdiInter* interval);
ub4 LdiInterFromStringarr(const lxhnd* handle, lxglo* glo, ub4 count, const char* const* texts,
                          const ub4* lengths, const ub4* reserved, const ub1* types,
                          LdiArrStatus* statuses, ub4 statuses_size, ub4* failed, ub4 flags,
                          LdiInter* const* intervals);
ub4 LdiInterFromStringUarr(const lxhnd* handle, const lxuchar* const* texts, const ub4* lengths,
                           ub4 count, const ub4* reserved, const ub1* types, LdiArrStatus* statuses,
                           ub4 statuses_size, ub4* failed, ub4 flags, LdiInter* const* intervals);

/* Write a sign, the leading field in at least `precision` digits, the others in two, the fraction
 * cut to `fraction_precision` digits, and a terminator: 1877 unless all fits. A precision over 9 is
 * 9. 1891 for an unknown type. The ...U forms end as LdiDateToStringU(). */
ub4 LdiInterToString(const lxhnd* handle, lxglo* glo, const LdiInter* interval, ub1 precision,
                     ub1 fraction_precision, char* text, ub4 size, ub4* length);
ub4 LdiInterToStringi(const lxhnd* handle, lxglo* glo, const LdiInter* interval, ub1 precision,
                      ub1 fraction_precision, char* text, ub4 size, ub4* length);
ub4 LdiInterToStringU(const lxhnd* handle, const LdiInter* interval, ub1 precision,
                      ub1 fraction_precision, lxuchar* text, ub4 size, ub4* length);
ub4 LdiInterToStringarr(const lxhnd* handle, lxglo* glo, ub4 count,
                        const LdiInter* const* intervals, const ub1* precisions,
                        const ub1* fraction_precisions, char* const* texts, const ub4* sizes,
                        LdiArrStatus* statuses, ub4* lengths, ub4 statuses_size, ub4* failed,
                        ub4 flags);
ub4 LdiInterToStringUarr(const lxhnd* handle, ub4 count, const LdiInter* const* intervals,
                         const ub1* precisions, const ub1* fraction_precisions,
                         lxuchar* const* texts, const ub4* sizes, LdiArrStatus* statuses,
                         ub4* lengths, ub4 statuses_size, ub4* failed, ub4 flags);

/* The same as an ISO 8601 duration. 1878 for a type other than YEAR TO MONTH and DAY TO SECOND. */
ub4 LdiInterToStringISO(const lxhnd* handle, lxglo* glo, const LdiInter* interval,
                        ub1 fraction_precision, char* text, ub4 size, ub4* length);

/* ---- Time zones ---------------------------------------------------------------------------- */

/* Read an offset from -15:59 to +15:00, after which anything may follow, or the name of a region,
 * whose offset is the one in force now. `zone` is written only on success.
 *   1857  over 64 bytes      1873 to 1875  the digits, the hours, the minutes
 *   1861  no colon           1878          more after the name */
ub4 LdiInterFromTZ(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, LdiTZInter* zone,
                   const ltzfile* zones);
ub4 LdiInterFromTZi(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, LdiTZInter* zone,
                    const ltzfile* zones);
ub4 LdiInterFromTZU(const lxhnd* handle, const lxuchar* text, ub4 length, LdiTZInter* zone,
                    const ltzfile* zones);
ub4 LdiInterFromTZarr(const lxhnd* handle, lxglo* glo, const char* const* texts, const ub4* lengths,
                      ub4 count, LdiTZInter* const* results, LdiArrStatus* statuses,
                      ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones);

/* Write the offset, also of a region, as "+05:30" and a terminator: seven characters, or 1877 (for
 * LdiInterToTZU(), 1891). 1857 for an offset out of range, 1891 for a type without hours and
 * minutes. */
ub4 LdiInterToTZ(const lxhnd* handle, lxglo* glo, const LdiTZInter* zone, char* text, ub4 size);
ub4 LdiInterToTZi(const lxhnd* handle, lxglo* glo, const LdiTZInter* zone, char* text, ub4 size);
ub4 LdiInterToTZU(const lxhnd* handle, const LdiTZInter* zone, lxuchar* text, ub4 size);
ub4 LdiInterToTZarr(const lxhnd* handle, lxglo* glo, const LdiTZInter* const* zones, ub4 count,
                    char* const* texts, const ub4* sizes, LdiArrStatus* statuses, ub4 statuses_size,
                    ub4* failed, ub4 flags);

TESSEL_END_DECLS

#endif
