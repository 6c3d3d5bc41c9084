/* DATE: the context, checks, conversions between the forms, arithmetic and rounding.
 *
 *   static void on_error(ldxctx* context, sb4 error) {
 *     longjmp(*(jmp_buf*)context->callback_data, error);
 *   }
 *   ...
 *   jmp_buf recover;
 *   if (setjmp(recover) != 0) return;                an error was raised
 *   ldxbegin(&context, handle, on_error, &recover);
 *   ldxadm(&context, &due, &invoiced, 3);
 *   ldxend(&context);
 *
 * No operation returns an error: it "raises" an LDX_ERROR_ number by calling the context's
 * callback, which must not return. Apart from the checks, operations expect values that ldxchk()
 * accepts. An output may be the same value as an input.
 *
 * Array forms (...arr) apply the single form to `count` elements in order and return 0. Values are
 * given as arrays of pointers. `done`, where there is one, counts the elements finished, so after
 * a raised error it is the index of the element that failed.
 *
 * <tesselcore/datetime.h> lists the headers for dates, times and zones. */
#ifndef TESSELCORE_DATE_H
#define TESSELCORE_DATE_H

#include <tesselcore/date_value.h>
#include <tesselcore/locale.h>

/* A byte of a compiled format model; see <tesselcore/date_format.h>. */
typedef ub1 ldxfmt;

enum { LDX_DEFAULT_FORMAT_SIZE = 48 };

typedef struct ldxctx ldxctx;
typedef void (*ldxerrcb)(ldxctx* context, sb4 error);

/* The caller owns the context and gives it to one thread at a time. It must not be moved while it
 * is open. */
struct ldxctx {
  ub1 fill_state; /* the format compiler's: LDX_MODIFIER_FILL or 0 */
  lxhnd* handle;  /* language, territory, character set and calendar; may be NULL */
  ldxerrcb on_error;
  void* callback_data;                            /* the caller's own */
  ldxfmt default_format[LDX_DEFAULT_FORMAT_SIZE]; /* the handle's date format, compiled */
  lxglo own_global;
  ub4 format_exact;      /* the parsers': "FX" is in effect */
  ldxdate fixed_date;    /* what sldxgd() returns unless the year is 0 */
  lxglo* global;         /* `own_global` or the caller's area */
  lxlobl* language_data; /* the object list that is held or borrowed, or NULL */
};
TESSEL_STATIC_ASSERT(sizeof(ldxctx) == 240);
TESSEL_STATIC_ASSERT(offsetof(ldxctx, callback_data) == 24);
TESSEL_STATIC_ASSERT(offsetof(ldxctx, default_format) == 32);

/* The field that ldxmdctx() replaces. */
enum { LDX_CONTEXT_HANDLE = 1, LDX_CONTEXT_CALLBACK = 2, LDX_CONTEXT_CALLBACK_DATA = 4 };

/* Flags of the array forms. */
enum {
  LDX_ARRAY_CHECK_ALL = 0x1,     /* ldxchkarr(): go on after an invalid value */
  LDX_ARRAY_ONE_KIND = 0x2,      /* ldxchkarr(), ldxdynarr(): the first form or kind serves all */
  LDX_ARRAY_ONE_FORMAT = 0x4,    /* ldxdtsarr(), ldxstdarr(): likewise the first model */
  LDX_ARRAY_ONE_REFERENCE = 0x8, /* ldxstdarr(): likewise the first reference date */
  LDX_ARRAY_ONE_OPERAND = 0x10   /* all others: likewise the first entry of the last operand */
};

/* The kind of ldxdyn()'s operand; any other value means text. */
enum { LDX_WEEKDAY_NUMBER = 1 };

TESSEL_BEGIN_DECLS

/* ---- The context ------------------------------------------------------------------------------
 *
 * An opener clears the context and compiles the handle's date format; it raises what ldxsti()
 * raises, or LDX_ERROR_INTERNAL when there is no language data or no date format. A NULL handle
 * leaves the context without a default format, fit for the operations that need no language. */

/* Opens a context that holds a reference to the shared language data, on which `handle` must have
 * been built, until ldxend() or the first error. Returns the default format's compiled size. */
ub4 ldxbegin(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data);

/* As ldxbegin(), but each operation takes and drops the reference itself. */
void ldxini(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data);

/* Opens a context on the caller's object list and global area, which it never releases. */
void ldxnbeg(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data,
             lxlobl* language_data, lxglo* global);

/* As ldxnbeg(), but copies `default_format` (LDX_DEFAULT_FORMAT_SIZE bytes, from an earlier
 * context) unless the handle says that its formats have changed; that mark is then cleared. */
void ldxcbeg(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data,
             const ldxfmt* default_format, lxlobl* language_data, lxglo* global);

/* Drops the reference that the context holds, if any, and clears the context. */
void ldxend(ldxctx* context);

/* Switches to another handle. The default format is compiled again unless the handles have the same
 * settings and the new one is not marked as changed. */
void ldxsen(ldxctx* context, lxhnd* handle);

/* Compiles the default format again when the handle is marked as changed, and clears the mark.
 * Operations that use the default format do this themselves. Only the first context on a handle
 * learns of a change; for each further one, set LX_HANDLE_FORMATS_CHANGED again. */
void ldxrdf(ldxctx* context, lxglo* global);

/* Replaces the field that the low 8 bits of `field` name and stores the old value, a pointer, at
 * `previous`. `value` is the handle, the callback, or the address of the callback data. Any other
 * field raises LDX_ERROR_INTERNAL. */
void ldxmdctx(ldxctx* context, void* value, void* previous, ub4 field);

/* ldxlxi() takes a language-data reference when the context has none, and returns whether it did;
 * ldxlxt() drops it when given that result. Bracketing many operations on an ldxini() context with
 * them saves each from doing so. */
boolean ldxlxi(ldxctx* context);
void ldxlxt(ldxctx* context, boolean taken);

/* Drops the context's own language-data reference, then calls its callback with `error`. */
void ldxerr(ldxctx* context, sb4 error);

/* ---- Checks -------------------------------------------------------------------------------- */

/* Returns the LDX_FAULT_ bits of a value in the given LDX_FORM_, 0 when it is valid. The context is
 * not used. ldxchki() is the same; ldxrck() adds the ..._ABSENT bits. */
ub4 ldxchk(ldxctx* context, const void* value, ub4 form);
ub4 ldxchki(ldxctx* context, const void* value, ub4 form);
ub4 ldxrck(ldxctx* context, const void* value, ub4 form);

/* Stores each value's fault bits. It stops at the first invalid value, whose position from 1 is
 * `*invalid` (0: none); with LDX_ARRAY_CHECK_ALL `*invalid` counts them. Returns
 * LDX_ERROR_OUTPUT_TOO_SMALL when `faults_size`, in bytes, is below 4 * count. */
ub4 ldxchkarr(ldxctx* context, const void* const* values, const ub4* forms, ub4 count, ub4* faults,
              size_t faults_size, ub4 flags, ub4* invalid);

/* Returns -1, 0 or 1 as `a` is before, equal to or after `b`. */
sword ldxcmp(const ldxdate* a, const ldxdate* b);

/* ---- Forms and day numbers --------------------------------------------------------------------
 *
 * These use the context only to raise an error; those that raise none accept NULL. */

/* The day number of a date. */
sb4 ldxctj(ldxctx* context, sword year, sword month, sword day);

/* The date of a day number. Raises LDX_ERROR_DAY_NUMBER below 1. */
void ldxjtc(ldxctx* context, sb4 day_number, sb2* year, sb1* month, sb1* day);

/* Month and day of a day of the year, from 1. Raises LDX_ERROR_DAY_OF_YEAR for day 366 of a common
 * year. */
void ldxdyc(ldxctx* context, sword year, sword day_of_year, sb1* month, sb1* day);

/* To the day form, returning the day number, and back (which raises as ldxjtc() does). */
sb4 ldxdtd(ldxctx* context, const ldxdate* date, ldxdays* days);
void ldxdfd(ldxctx* context, const ldxdays* days, ldxdate* date);
ub4 ldxdtdarr(ldxctx* context, const ldxdate* const* dates, ub4 count, ldxdays* const* days);
ub4 ldxdfdarr(ldxctx* context, const ldxdays* const* days, ub4 count, ldxdate* const* dates,
              ub4* done);

/* From the storage form, and to it. */
void ldxeti(ldxctx* context, const ldxedate* stored, ldxdate* date);
void ldxite(ldxctx* context, const ldxdate* date, ldxedate* stored);
ub4 ldxetiarr(ldxctx* context, const ldxedate* const* stored, ub4 count, ldxdate* const* dates);
ub4 ldxitearr(ldxctx* context, const ldxdate* const* dates, ub4 count, ldxedate* const* stored);

/* The day form as a NUMBER of days with a fraction. ldxdyf() returns its length (at most 21 bytes);
 * ldxdyfl() writes the length before it. */
size_t ldxdyf(ldxctx* context, const ldxdays* days, ub1* number);
void ldxdyfl(ldxctx* context, const ldxdays* days, ub1* number);
ub4 ldxdyfarr(ldxctx* context, const ldxdays* const* days, ub1* const* numbers, size_t* lengths,
              ub4 count);

/* A NUMBER of days (`length` 0: its first byte is the length) as days and seconds, both with its
 * sign, rounded to the nearest second. */
void ldxftd(ldxctx* context, const ub1* number, size_t length, ldxdays* days);
ub4 ldxftdarr(ldxctx* context, const ub1* const* numbers, const size_t* lengths, ub4 count,
              ldxdays* const* days);

/* ---- Weeks --------------------------------------------------------------------------------- */

/* The weekday of a day number: 1 is the first day of the week in the handle's territory. */
sword ldxdow(ldxctx* context, sb4 day_number);

/* The weekday that an operand names: a NUMBER from 1 to 7 when `kind` is LDX_WEEKDAY_NUMBER, else a
 * text that begins with a day's name or abbreviation. Raises LDX_ERROR_WEEKDAY. The array form
 * returns LDX_ERROR_OUTPUT_TOO_SMALL when `weekdays_size`, in bytes, is below 4 * count. */
ub4 ldxdyn(ldxctx* context, const void* operand, size_t length, ub4 kind);
ub4 ldxdynarr(ldxctx* context, const void* const* operands, const size_t* lengths, ub4 count,
              const ub1* kinds, ub4* weekdays, size_t weekdays_size, ub4* done, ub4 flags);

/* The ISO week, 1 to 53, and the year to which it belongs. The context is not used. */
sword ldxisw(ldxctx* context, const ldxdate* date);
sword ldxisy(ldxctx* context, const ldxdate* date);

/* ---- The clock ----------------------------------------------------------------------------- */

/* The local date and time, and its milliseconds. Raises LDX_ERROR_CLOCK. */
void sldxgd(ldxctx* context, ldxdate* now, ub4* milliseconds);

/* Makes sldxgd() return `date` from now on; NULL returns it to the clock. */
void ldxfxd(ldxctx* context, const ldxdate* date);

/* ---- Arithmetic -------------------------------------------------------------------------------
 *
 * A result outside -4712 to 9999 raises LDX_ERROR_YEAR; one in year 0 moves on to year 1, or back
 * to year -1. Months are those of the handle's calendar. */

/* Adds months. The last day of a month stays the last day, and a day that the new month lacks
 * becomes its last. Returns whether the handle's calendar had months of its own. */
boolean ldxadm(ldxctx* context, ldxdate* result, const ldxdate* date, sb4 months);
ub4 ldxadmarr(ldxctx* context, ldxdate* const* results, const ldxdate* const* dates, ub4 count,
              const sb4* months, ub4 flags, ub4* done);

/* Adds days and seconds. */
void ldxads(ldxctx* context, ldxdate* result, const ldxdate* date, const ldxdays* interval);
ub4 ldxadsarr(ldxctx* context, ldxdate* const* results, const ldxdate* const* dates, ub4 count,
              const ldxdays* const* intervals, ub4 flags, ub4* done);

/* The last day of the date's month, at the same time of day. Returns whether the handle has a
 * calendar other than the Gregorian one. */
boolean ldxldd(ldxctx* context, ldxdate* result, const ldxdate* date);
ub4 ldxlddarr(ldxctx* context, ldxdate* const* results, const ldxdate* const* dates, ub4 count);

/* The first later day that falls on `weekday`, numbered as by ldxdow(). */
void ldxnxd(ldxctx* context, ldxdate* result, const ldxdate* date, sb1 weekday);
ub4 ldxnxdarr(ldxctx* context, ldxdate* const* results, const ldxdate* const* dates, ub4 count,
              const sb1* weekdays, ub4 flags, ub4* done);

/* The months from `from` to `to` as a NUMBER. It is whole when both are the same day of their
 * months or both the last; else the rest counts in months of 31 days. ldxsbm() returns the length
 * (at most 21 bytes), ldxsbml() writes it before the NUMBER, and ldxsbmwork() does either. */
size_t ldxsbm(ldxctx* context, ub1* number, const ldxdate* to, const ldxdate* from);
void ldxsbml(ldxctx* context, ub1* number, const ldxdate* to, const ldxdate* from);
size_t ldxsbmwork(ldxctx* context, ub1* number, const ldxdate* to, const ldxdate* from,
                  boolean length_prefixed);
ub4 ldxsbmarr(ldxctx* context, ub1* const* numbers, size_t* lengths, ub4 count,
              const ldxdate* const* to, const ldxdate* const* from, ub4 flags);

/* The index, 0 to 17, of a zone abbreviation in ASCII of either case (`length` 0: it ends with a
 * zero byte): ADT AST BDT BST CDT CST EDT EST GMT HDT HST MDT MST NST PDT PST YDT YST. Raises
 * LDX_ERROR_ZONE. The array form returns LDX_ERROR_OUTPUT_TOO_SMALL when `zones_size` is below
 * 4 * count, although it stores one byte an element. */
sword ldxgtz(ldxctx* context, const char* name, size_t length);
ub4 ldxgtzarr(ldxctx* context, const char* const* names, const size_t* lengths, ub4 count,
              ub1* zones, size_t zones_size, ub4* done);

/* Moves a time from one of those zones to another. Raises LDX_ERROR_ZONE for any other index. */
void ldxatz(ldxctx* context, ldxdate* result, sb4 result_zone, const ldxdate* date, sb4 date_zone);
ub4 ldxatzarr(ldxctx* context, ldxdate* const* results, const sb4* result_zones,
              const ldxdate* const* dates, const sb4* date_zones, ub4 count, ub4* done);

/* ---- Rounding ------------------------------------------------------------------------------ */

/* The unit that a format element such as "YYYY", "Q", "IW" or "HH24" stands for (its LDX_ELEMENT_
 * code). Raises LDX_ERROR_UNIT when it is none, LDX_ERROR_SEVERAL_UNITS when more text follows. */
ub4 ldxgpc(ldxctx* context, const char* text, size_t length);
ub4 ldxgpcarr(ldxctx* context, const char* const* texts, const size_t* lengths, ub4 count,
              ub4* units, ub4* done);

/* The start of the unit in which the date lies, and the nearest start of such a unit. They raise
 * LDX_ERROR_UNIT or LDX_ERROR_YEAR. ISO years round up from July: 2024-12-30 to 2025-12-29. The
 * last week of a year (WW) or a month (W) rounds down when it is cut short. Months, quarters and
 * years (MM, Q, YYYY) are Gregorian ones, whatever the handle's calendar is. */
void ldxtrn(ldxctx* context, ldxdate* result, const ldxdate* date, ub4 unit);
void ldxrnd(ldxctx* context, ldxdate* result, const ldxdate* date, ub4 unit);

TESSEL_END_DECLS

#endif
