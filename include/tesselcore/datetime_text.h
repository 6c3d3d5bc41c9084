/* Date-time values to text and back: by format models, and as literals.
 *
 *   LdiParseForInput(&handle, &glo, "DD Mon YYYY HH24:MI TZR", 23, model, sizeof model, &size);
 *   LdiDateFromString(&handle, &glo, 0, "1/july/2024 9:30 europe/paris", 29, model,
 *                     LDI_TIMESTAMP_TZ, &session, &today, &value, &defaults, zones);
 *   LdiDateToLiteral(&handle, &glo, &value, 0, text, sizeof text, &length, &session, zones);
 *                                                      " 2024-07-01 09:30:00 Europe/Paris CEST"
 *
 * Models, default formats, texts and the ...U forms are as in <tesselcore/datetime_model.h>. Every
 * function returns 0 or a message number. `zones` is needed only where a region is named; it brings
 * 1804 (no usable data), 1881 (no such id) and 1882 (no such region).
 *
 * Array forms work as <tesselcore/datetime_value.h> describes. */
#ifndef TESSELCORE_DATETIME_TEXT_H
#define TESSELCORE_DATETIME_TEXT_H

#include <tesselcore/datetime_model.h>
#include <tesselcore/datetime_value.h>

/* The flags of the array forms by which the first entry of an array serves all elements. */
enum {
  LDI_TEXT_ONE_PRECISION = 0x2, /* printing; of an interval, that of its leading field */
  LDI_TEXT_ONE_CHECK = 0x2,     /* parsing: `refuse_ambiguous` */
  LDI_TEXT_ONE_SESSION_ZONE = 0x4,
  LDI_TEXT_ONE_FRACTION_PRECISION = 0x4, /* intervals */
  LDI_TEXT_ONE_REFERENCE = 0x8,
  LDI_TEXT_ONE_TYPE = 0x20,
  LDI_TEXT_ONE_MODEL = 0x40
};

/* A language's names, prepared for LdiDateFromString1(). */
typedef struct LdiParseContext LdiParseContext;

/* How LdiDateFromString1() parsed a text. */
enum { LDI_ROUTE_GENERAL = 1, LDI_ROUTE_FAST = 2, LDI_ROUTE_HANDED_OVER = 4 };

TESSEL_BEGIN_DECLS

/* ---- Printing ------------------------------------------------------------------------------ */

/* Writes the value's local time in the handle's language and calendar, and a terminator if that
 * fits; stores the text's length. `precision` is the number of digits of FF; with 0, FF and X write
 * nothing. Fractions are cut, not rounded. A TIMESTAMP WITH LOCAL TIME ZONE is shown in `session`.
 *   1821  an element that the type lacks       1877  no room, or a number too wide for its element
 *   1822  an era under a calendar without      1891  an unknown type
 *   1863  a date that the calendar lacks       1899  FF with a precision over 9
 *         (1890 in the Hijrah calendars)
 * A UTF-16 result has at most 252 bytes. LdiDateToStringU() writes no terminator, and gives 1891
 * with the units that fitted when `size` is too small. */
ub4 LdiDateToString(lxhnd* handle, lxglo* glo, const LdiDate* value, ub1 precision,
                    const LdiFmt* model, char* text, ub4 size, ub4* length,
                    const LdiTZInter* session, LdiDefFmts* defaults, const ltzfile* zones);
ub4 LdiDateToStringU(const lxhnd* handle, const LdiDate* value, ub1 precision, const LdiFmt* model,
                     lxuchar* text, ub4 size, ub4* length, const LdiTZInter* session,
                     LdiDefFmts* defaults, const ltzfile* zones);
ub4 LdiDateToStringarr(lxhnd* handle, lxglo* glo, ub4 count, const LdiDate* const* values,
                       const ub1* precisions, const LdiFmt* const* models, char* const* texts,
                       const ub4* sizes, ub4* lengths, const LdiTZInter* const* sessions,
                       LdiDefFmts* defaults, LdiArrStatus* statuses, ub4 statuses_size, ub4* failed,
                       ub4 flags, const ltzfile* zones);
ub4 LdiDateToStringUarr(const lxhnd* handle, ub4 count, const LdiDate* const* values,
                        const ub1* precisions, const LdiFmt* const* models, lxuchar* const* texts,
                        const ub4* sizes, ub4* lengths, const LdiTZInter* const* sessions,
                        LdiDefFmts* defaults, LdiArrStatus* statuses, ub4 statuses_size,
                        ub4* failed, ub4 flags, const ltzfile* zones);

/* The ISO 8601 week (1 to 53) of the value's date, and the year to which that week belongs. */
ub4 ldiisw(const LdiDate* value);
sb4 ldiisy(const LdiDate* value);

/* ---- Parsing ----------------------------------------------------------------------------------
 *
 * `reference`, usually today, gives the year and month when the text does not, and the leading
 * digits of a short year; where it is NULL and needed, the result is 1841 or 1843. The day defaults
 * to 1, the time to 0 and the zone to `session` (NULL: UTC). 5 to 14 October 1582 become the 15th,
 * and a day beyond a month of the Persian or Hijrah calendar runs on into the next.
 *
 * Without FX, blanks are skipped, any punctuation matches any other or none, a closing time or zone
 * may be missing (but TZR only after a fraction), and a month may be a number or either name. Which
 * digits in a row are one number and which are several is told at ldxstd() in date_format.h. Here a
 * date that begins with its year may also have two digits of it for YYYY: "240115" by "YYYY-MM-DD".
 * Otherwise they are a year of the first century: "12-31-99" by "MM-DD-YYYY".
 *
 * DDD counts from 1 January in every calendar; where a calendar's year has such a day twice, it is
 * the first unless the text has the month or the day. AM and PM count only beside an hour, and not
 * in an LDI_DATE, which has no time: it keeps the hour of its text as it stands there. The suffixes
 * SP and TH are not read, nor names that look alike because the set lacks their letters ("???"),
 * nor a separator right before X, nor under FX the blanks that fill a name or stand for a plus
 * sign. Nor does HH25 read back the first hour of a day, which it prints as 24: "24:00" is read as
 * the end of the day, and "24:30" gives 1879.
 *
 * A sign before digits is the offset's where the model has TZH or TZR, and may come before any part
 * of the time: "10:00-07" and "10 -07:00" by "HH24:MI:SS TZH:TZM". But a minus before the hour is a
 * separator, and so it is in a time that has one between hour and minutes: "10-05-07". What else
 * stands before an offset without a sign must be blanks or as in the model: "10:00:00.5" and "10:00
 * - 07:00" give 1861 by "HH24:MI:SS TZR", and so do digits that run on, as "100005" by "HH24:MI
 * TZH". Where the model has no offset, one in place of a part of the time gives 1861, too.
 * U+2212 is not read as a sign. An offset has one sign, before its hours: "+05:-30" gives 1875. TZH
 * alone takes the minutes of `session`. TZR reads up to the next blank, and drops what follows an
 * offset there. Before a signed year a minus is taken for a separator that is longer than the
 * blanks before it: "MAY -2024" by "MON--SYYYY" is the year 2024.
 *
 * A local time that its region skips gives 1878. One that occurs twice is the later one; with TZD
 * it is the first that has the abbreviation, so the earlier where both have (Moscow in October
 * 2014). Without TZD, `refuse_ambiguous` makes it 1883. An abbreviation says nothing by itself:
 * where neither the text nor `session` names a region, it is passed over.
 *
 * Other errors: 1830 and 1840 (the text is too long or too short for the model), 1831 to 1839
 * (fields that disagree), 1841 to 1880 (a field's own), 1866 (an unknown type), 1877 (a text of
 * over 255 bytes; 510 in UTF-16). */

ub4 LdiDateFromString(lxhnd* handle, lxglo* glo, ub1 refuse_ambiguous, const char* text, ub4 length,
                      const LdiFmt* model, ub1 type, const LdiTZInter* session,
                      const LdiDate* reference, LdiDate* value, LdiDefFmts* defaults,
                      const ltzfile* zones);
ub4 LdiDateFromStringU(const lxhnd* handle, ub1 refuse_ambiguous, const lxuchar* text, ub4 length,
                       const LdiFmt* model, ub1 type, const LdiTZInter* session,
                       const LdiDate* reference, LdiDate* value, LdiDefFmts* defaults,
                       const ltzfile* zones);
ub4 LdiDateFromStringarr(lxhnd* handle, lxglo* glo, const ub1* refuse_ambiguous,
                         const char* const* texts, const ub4* lengths, ub4 count,
                         const LdiFmt* const* models, const ub1* types,
                         const LdiTZInter* const* sessions, const LdiDate* const* references,
                         LdiDate* const* values, LdiArrStatus* statuses, LdiDefFmts* defaults,
                         ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones);
ub4 LdiDateFromStringUarr(const lxhnd* handle, const ub1* refuse_ambiguous,
                          const lxuchar* const* texts, const ub4* lengths, ub4 count,
                          const LdiFmt* const* models, const ub1* types,
                          const LdiTZInter* const* sessions, const LdiDate* const* references,
                          LdiDate* const* values, LdiArrStatus* statuses, LdiDefFmts* defaults,
                          ub4 statuses_size, ub4* failed, ub4 flags, const ltzfile* zones);

/* The year, month and era (LX_NO_ERA if none) of a reference's local date in the handle's calendar.
 * 1841 when the calendar lacks the date, 600 when it fails otherwise. */
ub4 LdiRefDate(const lxhnd* handle, lxglo* glo, const LdiDate* reference, sb2* year, ub1* month,
               sb4* era);

/* Prepares the names of the handle's language; 1891 when memory runs out. The context borrows the
 * handle, must be made anew when that changes, and serves one thread at a time.
 * LdiParseContextTerm() frees it and clears the caller's pointer. */
ub4 LdiParseContextInit(const lxhnd* handle, lxglo* glo, LdiParseContext** context);
ub4 LdiParseContextTerm(LdiParseContext** context);

/* As LdiDateFromString(), but faster for a text that follows its model byte for byte, in the
 * Gregorian calendar and an ASCII-based set without shifts that is single-byte or has AMERICAN
 * names. There, blanks around the text are dropped, even one with which quoted text ends the model,
 * and X also takes a full stop, or nothing where the digits of the fraction follow at once. Stores
 * the LDI_ROUTE_ taken. */
ub4 LdiDateFromString1(lxhnd* handle, lxglo* glo, LdiParseContext* context, ub1 refuse_ambiguous,
                       const char* text, ub4 length, const LdiFmt* model, ub1 type,
                       const LdiTZInter* session, const LdiDate* reference, LdiDate* value,
                       LdiDefFmts* defaults, const ltzfile* zones, ub1* route);

/* How many texts took each route, in the order general, fast, handed over. */
void LdiDFSGetStat(const LdiParseContext* context, ub4 counts[3]);
void LdiDFSResetStat(LdiParseContext* context);

/* ---- Literals ---------------------------------------------------------------------------------
 *
 * The same in every language: [-]YYYY-MM-DD HH:MI:SS[.fraction], or the part of that which the type
 * holds, and then an offset (+HH:MI) or a region with or without its abbreviation. */

/* A zone in the text makes a TIME or TIMESTAMP one WITH TIME ZONE; without one those are in UTC.
 * Errors: a field's own number, 1861 (a separator), 1866 (an unknown type, or LOCAL TIME ZONE),
 * 1873 (over nine digits), and for a region as under Parsing. */
ub4 LdiDateFromLiteral(const lxhnd* handle, lxglo* glo, ub4 refuse_ambiguous, const char* text,
                       ub4 length, ub4 type, LdiDate* value, const ltzfile* zones);
ub4 LdiDateFromLiteralU(const lxhnd* handle, ub4 refuse_ambiguous, const lxuchar* text, ub4 length,
                        ub4 type, LdiDate* value, const ltzfile* zones);

/* Writes the literal, with a blank for the sign of a positive year, and a terminator: 1877 unless
 * both fit. For a UTF-16 handle the length counts one terminator, which LdiDateFromLiteral() does
 * not take, and another follows. 1866 for an unknown type, 1899 for a precision over 9.
 * LdiDateToLiteralU() ends as LdiDateToStringU(). */
ub4 LdiDateToLiteral(const lxhnd* handle, lxglo* glo, const LdiDate* value, ub4 precision,
                     char* text, ub4 size, ub4* length, const LdiTZInter* session,
                     const ltzfile* zones);
ub4 LdiDateToLiteralU(const lxhnd* handle, const LdiDate* value, ub4 precision, lxuchar* text,
                      ub4 size, ub4* length, const LdiTZInter* session, const ltzfile* zones);

/* ---- Handles and texts for UTF-16 callers -------------------------------------------------- */

/* Converts a text between the sets of two handles and writes two zero bytes after it. 1877 unless
 * all of that fits, 1890 when a set is not loaded. */
ub4 LdiUtfConv(const lxhnd* source_handle, const void* source, ub4 length,
               const lxhnd* target_handle, void* target, ub4 size, ub4* written, lxglo* glo);

/* Build a "twin" of the handle in `storage` and return it, or NULL. That of LdiLid2Utf() is a copy
 * in the set UTF8, where a symbol or format that outgrows its field is left empty. That of
 * LdiLidConv() has only the handle's date language, territory and calendar, in UTF8 for a UTF-16
 * handle and in AL16UTF16 for any other. */
lxhnd* LdiLid2Utf(const lxhnd* handle, lxhnd* storage, lxglo* glo);
lxhnd* LdiLidConv(const lxhnd* handle, lxhnd* storage, lxglo* glo);

/* Gives the twin the handle's five formats, if those have changed and `type` is not 0. One that is
 * too long in the twin's set is left out, and makes the result 1877. */
ub4 LdiDefFmtConv(ub1 type, const lxhnd* handle, lxhnd* twin, lxglo* glo);

TESSEL_END_DECLS

#endif
