/* DATE to text and back, through compiled format models.
 *
 *   ldxfmt model[255];
 *   ldxsti(&context, "DD-MON-YYYY", 11, model, sizeof model);
 *   ldxstd(&context, &date, &today, "1/feb/2024", 10, model);
 *   length = ldxdts(&context, text, sizeof text, &date, model);      "01-FEB-2024"
 *
 * A model is made of elements (LDX_ELEMENT_ below), punctuation and "quoted text". An element is
 * printed in the case in which it is written (MONTH, Month, month); a number may be followed by SP
 * (in words) and TH (ordinal). FM switches padding off and on, FX exact matching on and off: put it
 * right before an element, for a separator before it may take characters of one after it. DL, DS
 * and TS stand for the territory's long date, short date and time formats. A vertical bar (in
 * EBCDIC the byte 6A, whatever the set has there) parts two elements without producing anything.
 *
 * Texts are in the character set of the context's handle, need no terminator, and are measured in
 * bytes. A NULL model is the context's default one. With a handle in an ISO 2022 set, all but the
 * ...u forms raise LDX_ERROR_CONVERSION. In the sets 9994 and 9995, names between escape sequences
 * are read in either case, unless other text shares their sequences; they are printed as the
 * language has them, with fewer blanks. Errors are raised, and array forms work, as
 * <tesselcore/date.h> describes. */
#ifndef TESSELCORE_DATE_FORMAT_H
#define TESSELCORE_DATE_FORMAT_H

#include <tesselcore/date.h>

struct lxmcur;

/* A compiled model is a sequence of items, which may be stored:
 *   an element   its code, then its LDX_MODIFIER_ bits
 *   a literal    LDX_ELEMENT_LITERAL + n, its LDX_LITERAL_ kind, then n bytes of text (in UTF-8
 *                for a UTF-16 handle)
 *   the end      0, then the fill state
 * The elements marked * are for printing only. */
enum {
  LDX_ELEMENT_END = 0,
  LDX_ELEMENT_CC = 1,  /* * century */
  LDX_ELEMENT_SCC = 2, /* * with a sign */
  LDX_ELEMENT_I = 3,   /* * the last digits of the ISO year; Y ...: of the year */
  LDX_ELEMENT_Y = 4,
  LDX_ELEMENT_IY = 5, /* * */
  LDX_ELEMENT_YY = 6,
  LDX_ELEMENT_IYY = 7, /* * */
  LDX_ELEMENT_YYY = 8,
  LDX_ELEMENT_IYYY = 9, /* * */
  LDX_ELEMENT_YYYY = 10,
  LDX_ELEMENT_Y_YYY = 11,  /* "Y,YYY": with a group separator */
  LDX_ELEMENT_SYYYY = 12,  /* with a minus sign or a blank */
  LDX_ELEMENT_SY_YYY = 13, /* "SY,YYY" */
  LDX_ELEMENT_YEAR = 14,   /* * in words */
  LDX_ELEMENT_SYEAR = 15,  /* * */
  LDX_ELEMENT_Q = 16,      /* * quarter */
  LDX_ELEMENT_MM = 17,
  LDX_ELEMENT_IW = 18, /* * ISO week */
  LDX_ELEMENT_WW = 19, /* * week of the year */
  LDX_ELEMENT_W = 20,  /* * week of the month */
  LDX_ELEMENT_D = 21,  /* day of the week */
  LDX_ELEMENT_DD = 22,
  LDX_ELEMENT_DDD = 23, /* day of the year */
  LDX_ELEMENT_HH24 = 24,
  LDX_ELEMENT_HH12 = 25, /* also "HH" */
  LDX_ELEMENT_MI = 26,
  LDX_ELEMENT_SS = 27,
  LDX_ELEMENT_SSSSS = 28, /* seconds of the day */
  LDX_ELEMENT_J = 29,     /* day number */
  LDX_ELEMENT_MONTH = 30,
  LDX_ELEMENT_MON = 31,
  LDX_ELEMENT_DAY = 32,
  LDX_ELEMENT_DY = 33,
  LDX_ELEMENT_AM = 34,        /* also "PM" */
  LDX_ELEMENT_AM_DOTTED = 35, /* "A.M.", "P.M." */
  LDX_ELEMENT_AD = 36,        /* also "BC" */
  LDX_ELEMENT_AD_DOTTED = 37, /* "A.D.", "B.C." */
  LDX_ELEMENT_RM = 38,        /* the month in Roman numerals */
  LDX_ELEMENT_FM = 39,        /* never stored */
  LDX_ELEMENT_RR = 40,        /* two digits of a year near the reference year */
  LDX_ELEMENT_RRRR = 41,      /* as RR, or all four digits */
  LDX_ELEMENT_FX = 42,
  LDX_ELEMENT_E = 43,     /* the calendar's era, abbreviated */
  LDX_ELEMENT_EE = 44,    /* and in full */
  LDX_ELEMENT_NYYYY = 45, /* with a minus sign or nothing */
  LDX_ELEMENT_LITERAL = 46
};

enum {
  LDX_MODIFIER_ORDINAL = 0x1,
  LDX_MODIFIER_SPELLED = 0x2,
  LDX_MODIFIER_INITIAL_CAPITAL = 0x4,
  LDX_MODIFIER_CAPITALS = 0x8,
  LDX_MODIFIER_FILL = 0x10 /* numbers get leading zeros, names trailing blanks */
};

enum {
  LDX_LITERAL_QUOTED = 1, /* at least partly */
  LDX_LITERAL_BLANKS = 2, /* the blanks with which a run of literal text began */
  LDX_LITERAL_PUNCTUATION = 4
};

/* Where ldxsnf() keeps the territory format that it is reading in place of DL, DS or TS. */
typedef struct ldxexpansion {
  ub4 active;           /* the caller clears it before the first call for a model */
  size_t resume_length; /* what remains of the interrupted model */
  const char* resume_text;
  char text[100];
} ldxexpansion;

/* A row of a table for ldxmfn(). Rows are sorted by name; one with an empty name ends the table. */
typedef struct ldxname {
  char name[7]; /* in capitals */
  ub1 consumed; /* characters that a match takes */
  ub4 value;
} ldxname;
TESSEL_STATIC_ASSERT(sizeof(ldxname) == 12);

/* A UTF-16 handle, and a UTF-8 handle to convert its texts to. */
typedef struct ldxhandles {
  lxhnd* utf8;
  lxhnd* utf16;
} ldxhandles;

/* A language's names, prepared for ldxstd1(). */
typedef struct ldxx_parse_context ldxx_parse_context;

/* The mode word of ldxstdnew() and ldxpv(). With neither of the first two, a failure is raised. */
enum {
  LDX_PARSE_LENIENT = 0x1,           /* separators may be missing; a failure returns -1 */
  LDX_PARSE_RETURN_ERROR = 0x2,      /* a failure returns its number */
  LDX_PARSE_MONTH_SUBSTITUTED = 0x4, /* from ldxpv(): another month element was tried */
  LDX_PARSE_RETRY = 0x8,             /* for ldxpv(): takes LDX_PARSE_SHORT_YEAR back */
  LDX_PARSE_SEPARATED = 0x10,        /* kept by the parser: a separator came before this element */
  LDX_PARSE_FRACTION = 0x20,         /* a decimal point and digits may stand for the next literal */
  LDX_PARSE_SHORT_YEAR = 0x40        /* for ldxpv(): the next separator, after a two-digit year, may
                                        not be missing */
};

/* The fields that a text did not give: year and month are the reference date's, the day is 1 and
 * the others are 0. The first two are also the options of ldxcdc(). */
enum {
  LDX_DEFAULTED_YEAR = 0x1,
  LDX_DEFAULTED_MONTH = 0x2,
  LDX_DEFAULTED_DAY = 0x4,
  LDX_DEFAULTED_HOUR = 0x8,
  LDX_DEFAULTED_MINUTE = 0x10,
  LDX_DEFAULTED_SECOND = 0x20
};

/* How ldxstd1() converted a text. */
enum { LDX_PATH_FULL = 1, LDX_PATH_FAST = 2, LDX_PATH_HANDED_OVER = 4 };

/* The measure of ldxmcsz(). */
enum { LDX_SIZE_BYTES = 0, LDX_SIZE_COLUMNS = 1 };

TESSEL_BEGIN_DECLS

/* ---- Compiling ----------------------------------------------------------------------------- */

/* Compile a model and return its compiled size. They raise LDX_ERROR_UNKNOWN_ELEMENT,
 * LDX_ERROR_LITERAL_TOO_LONG (over 209 bytes) or LDX_ERROR_OUTPUT_TOO_SMALL. ldxsto() is for
 * printing; ldxsti() is for parsing too and also raises 1810 to 1820 for elements that repeat,
 * conflict or cannot be read. */
ub4 ldxsti(ldxctx* context, const char* text, ub1 length, ldxfmt* model, ub1 size);
ub4 ldxsto(ldxctx* context, const char* text, ub1 length, ldxfmt* model, ub1 size);

/* Compiles the next item, advances the four positions and counts past it, and returns its code:
 * LDX_ELEMENT_LITERAL for any literal, LDX_ELEMENT_END at the end. The fill state is the context's.
 * ldxsnfcom() is told what the text is: in the handle's set (`native`), or UTF-16 whose literals
 * are to be stored in the set of `utf8`; its other arguments follow from these and are not read. */
ub4 ldxsnf(ldxctx* context, const char** text, size_t* length, ldxfmt** model, size_t* room,
           ldxexpansion* expansion);
ub4 ldxsnfcom(ldxctx* context, const char** text, size_t* length, ldxfmt** model, size_t* room,
              lxhnd* utf8, lxhnd* class_handle, const void* character_set, boolean native,
              boolean ascii_based, ldxexpansion* expansion);

/* The row, from `rows` on, with the longest name that begins the text in either case, or NULL. A
 * vertical bar ends the text. ldxmfnu() takes big-endian UTF-16; ldxmfncom() takes `stop` for the
 * bar, and bytes in the set of `handle` or, without `bytes`, UTF-16. */
const ldxname* ldxmfn(ldxctx* context, const char* text, size_t length, const ldxname* rows);
const ldxname* ldxmfnu(ldxctx* context, const char* text, size_t length, const ldxname* rows,
                       lxhnd* handle);
const ldxname* ldxmfncom(ldxctx* context, const char* text, size_t length, const ldxname* rows,
                         lxhnd* handle, ub1 stop, boolean bytes);

/* ---- Looking at a model -------------------------------------------------------------------- */

/* How long a date printed by the model can be, without a terminator: in LDX_SIZE_BYTES (as
 * ldxmxsz()) or LDX_SIZE_COLUMNS (as ldxmdsz()). It suffices for every date, and may be more than
 * any needs: for a UTF-16 handle the columns are doubled too. */
ub4 ldxmcsz(ldxctx* context, const ldxfmt* model, ub4 measure);
ub4 ldxmxsz(ldxctx* context, const ldxfmt* model);
ub4 ldxmdsz(ldxctx* context, const ldxfmt* model);

/* Writes the model as a text, and a terminator; returns the text's length. The text is for people
 * to read: it has one spelling for each element and no "|", so "YY|YY" comes back as "YYYY", which
 * compiles to another model. Raises LDX_ERROR_OUTPUT_TOO_SMALL unless two bytes remain after it. */
size_t ldxifs(ldxctx* context, const ldxfmt* model, char* text, size_t size);

/* Writes the model with each element as a run of zeros of its greatest width ("00-000-0000"),
 * leaving out what does not fit, and a terminator if that fits. Returns the length. */
size_t ldxinv(ldxctx* context, char* text, size_t size, const ldxfmt* model);

/* ---- Printing ------------------------------------------------------------------------------ */

/* Writes the date in the handle's language and calendar, and a terminator if that fits. Returns the
 * text's length. Raises LDX_ERROR_OUTPUT_TOO_SMALL, LDX_ERROR_CALENDAR_WITHOUT_ERAS, or the reason
 * why the calendar has no such date. */
ub4 ldxdts(ldxctx* context, char* text, ub2 size, const ldxdate* date, const ldxfmt* model);
ub4 ldxdtsarr(ldxctx* context, char* const* texts, const ub2* sizes, const ldxdate* const* dates,
              ub4 count, const ldxfmt* const* models, ub4* lengths, ub4 flags, ub4* done);

/* ldxdts() for a caller that has put the twin (see ldxlid16to8()) of the UTF-16 handle `original`
 * into the context and says so with `utf16`. The text is then written in the set of `original`,
 * which is the context's handle again afterwards. `handles` is not read. */
ub4 ldxdtsint(ldxctx* context, char* text, ub2 size, const ldxdate* date, const ldxfmt* model,
              lxhnd* original, boolean utf16, const ldxhandles* handles);

/* ---- Parsing ----------------------------------------------------------------------------------
 *
 * The model must come from ldxsti(). `reference`, usually today, gives the year and month when the
 * text does not, and the leading digits of a short year. Without FX any punctuation matches any
 * other, blanks are skipped, and a text that fails is tried again leniently: separators and a
 * closing time part may be missing, and a month may be a number or either name. The error raised is
 * that of the first try. 5 to 14 October 1582 become the 15th, and a day beyond a month of the
 * Persian or Hijrah calendar runs on into the next.
 *
 * Digits in a row are one number; four are the whole year, also for YY or RR. They are several only
 * where there are as many as the model writes together, or as the whole date has, the time from its
 * hour on, or both: "040207 0930", "04022007" and "0402070930" by "DD.MM.RR HH24:MI". Day and month
 * may also be together beside a year in full ("0402 2007"). Any other text is refused, as is
 * "2007-02-04" by that model, and so is one that could be read in two ways. A year before 1300
 * needs separators, unless all is as the model writes it. Two digits by themselves for YYYY are a
 * year of the first century.
 *
 * A colon that is not the model's tells a time in the place of a date: "10:30 5.3.24" and "5.3.
 * 10:30" are refused by "DD.MM.YYYY HH24:MI", but "5:3:2024" and "5/3/2024:10:30" are read. So is
 * "5 MAR 24:10:30:15" by "DD-MON-YY HH24:MI:SS", for no time has four numbers.
 *
 * An offset from UTC is refused in place of a part of the time ("10:00-07"), but a minus before the
 * hour is a separator, and so it is in a time that has one between hour and minutes: "10-05-07".
 *
 * DDD counts from 1 January in every calendar; where a calendar's year has such a day twice, it is
 * the first unless the text has the month or the day. After blanks a minus is the sign of a signed
 * year, even if they only fill a name: "MAY  -2024" by MONTH-NYYYY is the year -2024. But it stands
 * for the last character of a separator that is longer than the blanks: "MAY -2024" by "MON, NYYYY"
 * is the year 2024. Not read are the suffixes SP and TH, a year that is 0 or outside -4712 to 9999
 * in its calendar, names that look alike because the set lacks their letters ("???"), and under FX
 * the blanks that fill a name or stand for a plus sign, and a year for NYYYY without a sign. */

void ldxstd(ldxctx* context, ldxdate* date, const ldxdate* reference, const char* text,
            size_t length, const ldxfmt* model);
ub4 ldxstdarr(ldxctx* context, ldxdate* const* dates, const ldxdate* const* references,
              const char* const* texts, const size_t* lengths, ub4 count,
              const ldxfmt* const* models, ub4 flags, ub4* done);

/* As ldxstd(); returns the LDX_DEFAULTED_ bits. */
ub4 ldxsdc(ldxctx* context, ldxdate* date, const ldxdate* reference, const char* text,
           size_t length, const ldxfmt* model);

/* One try, by an LDX_PARSE_ mode; returns 0 on success. `names` and `defaulted` may be NULL. An era
 * element under the Gregorian calendar, and a reference date that the calendar lacks, are raised in
 * every mode. */
sb4 ldxstdnew(ldxctx* context, const ldxx_parse_context* names, ldxdate* date,
              const ldxdate* reference, const char* text, size_t length, const ldxfmt* model,
              ub4 mode, ub4* defaulted);

/* Prepares the names of the context's language for ldxstd1(); they must be made anew when the
 * handle changes. Raises LDX_ERROR_OUT_OF_MEMORY. ldxx_parse_context_term() frees them and clears
 * the caller's pointer. */
ldxx_parse_context* ldxx_parse_context_init(ldxctx* context);
void ldxx_parse_context_term(ldxx_parse_context** names);

/* As ldxstd(), but faster for a text that follows its model closely, in the Gregorian calendar and
 * an ASCII-based set without shifts that is single-byte or has AMERICAN names. Blanks around the
 * text are dropped, even one with which quoted text ends the model. Stores the LDX_PATH_ taken. */
void ldxstd1(ldxctx* context, ldxx_parse_context* names, ldxdate* date, const ldxdate* reference,
             const char* text, size_t length, const ldxfmt* model, ub1* path);

/* How many texts took each path, in the order full, fast, handed over. */
void ldxstd_get_stat(const ldxx_parse_context* names, ub4 counts[3]);
void ldxstd_reset_stat(ldxx_parse_context* names);

/* Whether a conversion depends on the reference date (1) or not (0). `text` may be NULL; otherwise
 * it is checked against the model and raises what a strict parse would. `ignored` has
 * LDX_DEFAULTED_YEAR or LDX_DEFAULTED_MONTH to leave that field out of the question; ldxsdd()
 * leaves out neither. A closing YY, RR or RRRR is independent only when the text ends in a
 * separator and four digits. The reference date's era, which a year without one is given, does not
 * count. An element for printing only raises LDX_ERROR_INTERNAL. */
ub4 ldxcdc(ldxctx* context, const char* text, sb4 length, const ldxfmt* model, ub4 ignored);
ub4 ldxsdd(ldxctx* context, const char* text, sb4 length, const ldxfmt* model);

/* Reads the item at `*model` from a cursor whose text ends at `end`, and advances both. Stores the
 * element's code (0 for a literal or FX; a lenient reading may settle on another month or year)
 * and, unless `value` is NULL, its number or the number of its name. It also reads the numbers that
 * are for printing only, WW up to 52 and W up to 4; YEAR gives LDX_ERROR_NOT_FOR_INPUT. Updates the
 * LDX_PARSE_ `*mode`, by which it fails; returns 0 on success. An item by itself does not tell
 * whether digits in a row belong together. With a UTF-16 handle the text left
 * may have 510 bytes as UTF-8. */
sb4 ldxpv(ldxctx* context, struct lxmcur* cursor, const char* end, const ldxfmt** model, ub4* value,
          ub4* mode, ub4* code);

/* ---- UTF-16 -----------------------------------------------------------------------------------
 *
 * Each ...u form is its namesake for text in 16-bit units of the machine's byte order, measured in
 * units, on a context with any handle. It works on a copy of the context, which is what the
 * callback receives. Literals are compiled to UTF-8. It raises LDX_ERROR_CONVERSION when an input
 * is over 255 bytes as UTF-8 (ldxstdu(): 510) or a result does not fit. Only ldxifsu() writes a
 * terminator. The openers need a handle, and leave the same default format as their namesakes, for
 * the byte forms: the others compile the handle's anew. */

ub4 ldxbeginu(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data);
void ldxnbegu(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data,
              lxlobl* language_data, lxglo* global);
void ldxcbegu(ldxctx* context, lxhnd* handle, ldxerrcb on_error, void* callback_data,
              const ldxfmt* default_format, lxlobl* language_data, lxglo* global);
ub4 ldxstiu(ldxctx* context, const lxuchar* text, ub1 length, ldxfmt* model, ub1 size);
ub4 ldxstou(ldxctx* context, const lxuchar* text, ub1 length, ldxfmt* model, ub1 size);
ub4 ldxmcszu(ldxctx* context, const ldxfmt* model, ub4 measure);
size_t ldxifsu(ldxctx* context, const ldxfmt* model, lxuchar* text, size_t size);
size_t ldxinvu(ldxctx* context, lxuchar* text, size_t size, const ldxfmt* model);
ub4 ldxdtsu(ldxctx* context, lxuchar* text, ub2 size, const ldxdate* date, const ldxfmt* model);
void ldxstdu(ldxctx* context, ldxdate* date, const ldxdate* reference, const lxuchar* text,
             size_t length, const ldxfmt* model);
ub4 ldxsdcu(ldxctx* context, ldxdate* date, const ldxdate* reference, const lxuchar* text,
            size_t length, const ldxfmt* model);
ub4 ldxcdcu(ldxctx* context, const lxuchar* text, sb4 length, const ldxfmt* model, ub4 ignored);
ub4 ldxsddu(ldxctx* context, const lxuchar* text, sb4 length, const ldxfmt* model);

/* Build, in `storage`, a UTF-8 "twin" with all settings of a handle, and return it (NULL when it
 * cannot be built, or the date format is too long for a handle in UTF-8). That of ldxlid16to8()
 * replaces the context's handle, which the caller puts back before `storage` goes; `handles` is not
 * read. */
lxhnd* ldxliducs2utf(const lxhnd* handle, lxhnd* storage, lxglo* global);
lxhnd* ldxlid16to8(ldxctx* context, lxhnd* storage, const ldxhandles* handles);

/* Convert as much as fits between the sets of `handles` (NULL: AL16UTF16 and UTF8), and write a
 * terminator if that fits. They return the bytes written, or -1 when a set is not loaded. */
sb4 ldxutf16to8(ldxctx* context, const void* source, size_t length, void* target, size_t size,
                const ldxhandles* handles);
sb4 ldxutf8to16(ldxctx* context, const void* source, size_t length, void* target, size_t size,
                const ldxhandles* handles);

/* Converts as much as fits between the sets of two handles, and writes two zero bytes if they fit.
 * Returns 0, or LDX_ERROR_CONVERSION when a set is not loaded. */
ub4 ldxbufconv(const lxhnd* source_handle, const void* source, size_t length,
               const lxhnd* target_handle, void* target, size_t size, size_t* written,
               lxglo* global);

TESSEL_END_DECLS

#endif
