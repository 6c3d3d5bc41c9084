/* Format models for the date-time types: compiling them, looking at them, and a handle's defaults.
 *
 *   LdiFmt model[LDI_MODEL_SIZE];
 *   LdiParseForInput(&handle, &glo, "DD-MON-YYYY HH24:MI:SSXFF", 25, model, sizeof model, &size);
 *
 * A model is made of elements (LDI_ELEMENT_ below), punctuation and "quoted text". An element is
 * printed in the case in which it is written (MONTH, Month, month); a number may be followed by SP
 * (in words) and TH (ordinal). FM switches padding off and on, FX exact matching on and off: put it
 * right before an element, for a separator before it may take characters of one after it. DL, DS
 * and TS stand for the territory's long date, short date and time formats. A vertical bar (in
 * EBCDIC the byte 6A, whatever the set has there) parts two elements without producing anything.
 * These models are not interchangeable with those of DATE.
 *
 * Texts are in the handle's character set, need no terminator, and are measured in bytes. A ...U
 * form takes 16-bit units in the machine's order instead, beside a handle of any set, and uses the
 * area that the handle was built for; it gives 1890 for a NULL handle and 1891 for a text of over
 * 255 bytes as UTF-8. The other forms give 1890 for a handle in an ISO 2022 set, and treat names in
 * the sets 9994 and 9995 as those of DATE do (<tesselcore/date_format.h>). Unless it says
 * otherwise, a function returns 0 or a message number. Printing and parsing are in
 * <tesselcore/datetime_text.h>. */
#ifndef TESSELCORE_DATETIME_MODEL_H
#define TESSELCORE_DATETIME_MODEL_H

#include <tesselcore/datetime_value.h>
#include <tesselcore/locale_handle.h>

struct lxmcur;

/* A compiled model is a sequence of tokens, which may be stored:
 *   an element   its code, then its LDI_MODIFIER_ bits
 *   a literal    LDI_ELEMENT_LITERAL + n, its LDI_LITERAL_ kind, then n bytes of text (in UTF-8
 *                for a UTF-16 caller)
 *   the end      0, then the padding bit */
typedef ub1 LdiFmt;

/* The elements marked * are for printing only. */
enum {
  LDI_ELEMENT_END = 0,
  LDI_ELEMENT_CC = 1,  /* * century */
  LDI_ELEMENT_SCC = 2, /* * with a sign */
  LDI_ELEMENT_I = 3,   /* * the last digits of the ISO year; Y ...: of the year */
  LDI_ELEMENT_Y = 4,
  LDI_ELEMENT_IY = 5, /* * */
  LDI_ELEMENT_YY = 6,
  LDI_ELEMENT_IYY = 7, /* * */
  LDI_ELEMENT_YYY = 8,
  LDI_ELEMENT_IYYY = 9, /* * */
  LDI_ELEMENT_YYYY = 10,
  LDI_ELEMENT_Y_YYY = 11,  /* "Y,YYY": with a group separator */
  LDI_ELEMENT_SYYYY = 12,  /* with a minus sign or a blank */
  LDI_ELEMENT_SY_YYY = 13, /* "SY,YYY" */
  LDI_ELEMENT_YEAR = 14,   /* * in words */
  LDI_ELEMENT_SYEAR = 15,  /* * */
  LDI_ELEMENT_Q = 16,      /* * quarter */
  LDI_ELEMENT_MM = 17,
  LDI_ELEMENT_IW = 18, /* * ISO week */
  LDI_ELEMENT_WW = 19, /* * week of the year */
  LDI_ELEMENT_W = 20,  /* * week of the month */
  LDI_ELEMENT_D = 21,  /* day of the week, from the territory's first */
  LDI_ELEMENT_DD = 22,
  LDI_ELEMENT_DDD = 23, /* day of the year */
  LDI_ELEMENT_HH24 = 24,
  LDI_ELEMENT_HH12 = 25, /* also "HH" */
  LDI_ELEMENT_MI = 26,
  LDI_ELEMENT_SS = 27,
  LDI_ELEMENT_SSSSS = 28, /* seconds of the day */
  LDI_ELEMENT_J = 29,     /* day number */
  LDI_ELEMENT_MONTH = 30,
  LDI_ELEMENT_MON = 31,
  LDI_ELEMENT_DAY = 32,
  LDI_ELEMENT_DY = 33,
  LDI_ELEMENT_AM = 34,        /* also "PM" */
  LDI_ELEMENT_AM_DOTTED = 35, /* "A.M.", "P.M." */
  LDI_ELEMENT_AD = 36,        /* also "BC" */
  LDI_ELEMENT_AD_DOTTED = 37, /* "A.D.", "B.C." */
  LDI_ELEMENT_RM = 38,        /* the month in Roman numerals */
  LDI_ELEMENT_FM = 39,        /* never stored */
  LDI_ELEMENT_RR = 40,        /* two digits of a year near the reference year */
  LDI_ELEMENT_RRRR = 41,      /* as RR, or all four digits */
  LDI_ELEMENT_FX = 42,
  LDI_ELEMENT_E = 43,    /* the calendar's era, abbreviated */
  LDI_ELEMENT_EE = 44,   /* and in full */
  LDI_ELEMENT_HH25 = 45, /* midnight is 24 */
  LDI_ELEMENT_FF = 46,   /* the fraction of the second, to the caller's precision */
  LDI_ELEMENT_TZH = 47,  /* the hours of the zone's offset, with a sign */
  LDI_ELEMENT_TZM = 48,  /* and its minutes */
  LDI_ELEMENT_TZD = 49,  /* the region's abbreviation: "CEST" */
  LDI_ELEMENT_TZR = 50,  /* the region's name or, without one, the offset */
  LDI_ELEMENT_X = 51,    /* the decimal character */
  LDI_ELEMENT_FF1 = 52,  /* + 0 to 8: FF1 to FF9, the fraction to so many digits */
  LDI_ELEMENT_FF9 = 60,
  LDI_ELEMENT_NYYYY = 61, /* with a minus sign or nothing */
  LDI_ELEMENT_LITERAL = 62,
  LDI_ELEMENT_DL = 63, /* these three are never stored */
  LDI_ELEMENT_DS = 64,
  LDI_ELEMENT_TS = 65,

  /* Units of rounding only: "F" is tenths of a second, "FF" (LDI_ELEMENT_FF) hundredths ... */
  LDI_UNIT_F = 151,
  LDI_UNIT_FFF = 152 /* + 0 to 5: three to eight digits */
};

enum {
  LDI_MODIFIER_ORDINAL = 0x1,
  LDI_MODIFIER_SPELLED = 0x2,
  LDI_MODIFIER_INITIAL_CAPITAL = 0x4,
  LDI_MODIFIER_CAPITALS = 0x8,
  LDI_MODIFIER_PADDED = 0x10 /* numbers get leading zeros, names trailing blanks */
};

enum { LDI_LITERAL_QUOTED = 1, LDI_LITERAL_BLANKS = 2, LDI_LITERAL_PUNCTUATION = 4 };

/* The room of a default model. A text of many short pieces can compile to more. */
enum { LDI_MODEL_SIZE = 255 };

/* A handle's five default formats, compiled. */
typedef struct LdiDefFmts {
  LdiFmt date[LDI_MODEL_SIZE];
  LdiFmt time[LDI_MODEL_SIZE];
  LdiFmt time_tz[LDI_MODEL_SIZE];
  LdiFmt timestamp[LDI_MODEL_SIZE]; /* also WITH LOCAL TIME ZONE */
  LdiFmt timestamp_tz[LDI_MODEL_SIZE];
} LdiDefFmts;
TESSEL_STATIC_ASSERT(sizeof(LdiDefFmts) == 1275);

/* The parts of a value that a caller of LdiDefaultCheck() has from elsewhere. */
enum { LDI_KNOWN_YEAR = 0x1, LDI_KNOWN_MONTH = 0x2, LDI_KNOWN_ZONE = 0x4 };

/* The state that LdiGetFormatItem() carries from token to token. The caller starts it as
 * LDI_PARSE_LENIENT or 0. */
enum {
  LDI_PARSE_LENIENT = 0x1,           /* FX flips it */
  LDI_PARSE_MONTH_SUBSTITUTED = 0x4, /* MONTH has fallen back on MON; only the caller clears it */
  LDI_PARSE_REWRITTEN = 0x8,         /* from Ldistdyfr() */
  LDI_PARSE_UNSEPARATED = 0x10,      /* the separator before this element was missing */
  LDI_PARSE_NEGATIVE = 0x40,         /* this number began with a minus sign */
  LDI_PARSE_NO_FRACTION = 0x80       /* the decimal character was missing */
};

/* ---- The rows of the tables -------------------------------------------------------------------
 *
 * A table of names is sorted by their ASCII bytes, and ends with a row of length 0. */

typedef struct LdiName {
  char name[50]; /* in capitals */
  ub2 length;
  ub4 value;
} LdiName;
TESSEL_STATIC_ASSERT(sizeof(LdiName) == 56);

typedef struct LdiNamePair {
  char lower[50];
  char upper[50];
  ub4 length;
  ub4 value;
} LdiNamePair;
TESSEL_STATIC_ASSERT(sizeof(LdiNamePair) == 108);

/* In a letter index: no name begins with this letter. */
enum { LDI_NO_ROW = 0x7FFFFFFF };

enum {
  LDI_ATTRIBUTE_GROUPED = 0x10, /* its width has a place for the group separator */
  LDI_ATTRIBUTE_SIGNED = 0x20,  /* and one for the sign */
  LDI_ATTRIBUTE_UNPADDED = 0x40,
  LDI_ATTRIBUTE_TEXT = 0x80 /* a word: it takes no suffix */
};

/* For the names of months, days and indicators, the range is that of their LX_ITEM_ numbers; for
 * months and days, `digits` is the item that gives their greatest width. */
typedef struct LdiAttributes {
  ub2 error; /* for a value that is out of range or unknown */
  sb2 minimum;
  ub4 maximum;
  ub1 digits;
  ub1 flags; /* LDI_ATTRIBUTE_ */
} LdiAttributes;
TESSEL_STATIC_ASSERT(sizeof(LdiAttributes) == 12);

/* A model for parsing may hold at most one of `codes`, which end with 0. */
typedef struct LdiConflict {
  ub2 error;
  const ub1* codes; /* NULL ends the table */
} LdiConflict;

TESSEL_BEGIN_DECLS

/* ---- Compiling ----------------------------------------------------------------------------- */

/* Compile a model for printing into `model` (`size` bytes) and store its compiled length.
 *   1800  a literal of over 193 bytes      1821  no such element
 *   1801  `model` is too small             1877  a text of over 255 bytes (510 in UTF-16)
 *   1890  the territory lacks the format that DL, DS or TS asks for
 *   600   no memory for the handle's language data */
ub4 LdiParseForOutput(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, LdiFmt* model,
                      ub4 size, ub4* model_length);
ub4 LdiParseForOutputU(const lxhnd* handle, const lxuchar* text, ub4 length, LdiFmt* model,
                       ub4 size, ub4* model_length);

/* The same for a model that is to parse values of an LdiDateType, too; without `type`, TIMESTAMP
 * WITH TIME ZONE. Beside the above they give 1810 to 1819 or 1857 for elements that repeat or
 * conflict, 1820 for one that only prints, 1821 for one that the type lacks or a text of over 255
 * bytes, and 1866 for an unknown type. */
ub4 LdiParseForInputType(const lxhnd* handle, lxglo* glo, const char* text, ub4 length,
                         LdiFmt* model, ub4 size, ub4* model_length, ub1 type);
ub4 LdiParseForInput(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, LdiFmt* model,
                     ub4 size, ub4* model_length);
ub4 LdiParseForInputTypeU(const lxhnd* handle, const lxuchar* text, ub4 length, LdiFmt* model,
                          ub4 size, ub4* model_length, ub1 type);
ub4 LdiParseForInputU(const lxhnd* handle, const lxuchar* text, ub4 length, LdiFmt* model, ub4 size,
                      ub4* model_length);

/* ---- Default formats --------------------------------------------------------------------------
 *
 * Compile them once, and pass them wherever a NULL model is to mean the default one of a type (1866
 * if it has none). Such a call first does Ldirdf(), and so may write to them and to the handle. The
 * ...U forms go by the handle's settings themselves, and neither read nor write them.
 * Those of AMERICA have YY, by which 31-DEC-99 is in 2099; the other territories have RR. */

/* Returns 600 when the handle lacks a format, or the compiler's error. */
ub4 LdiInitDef(const lxhnd* handle, lxglo* glo, LdiDefFmts* defaults);
ub4 LdiInitDefU(const lxhnd* handle, LdiDefFmts* defaults);

/* Compiles them again if the handle has LX_HANDLE_FORMATS_CHANGED, which it then clears. A DATE
 * context on the handle learns of the change all the same, but further LdiDefFmts do not: see
 * ldxrdf(). A missing date format gives 1890. */
ub4 Ldirdf(lxhnd* handle, lxglo* glo, LdiDefFmts* defaults);

/* ---- Looking at a model -------------------------------------------------------------------- */

/* Stores 1 if parsing a value of `type` by the model would take its year, month or zone from the
 * reference date or the session, unless that part is among the LDI_KNOWN_ ones; else 0. An element
 * that only prints gives 1821. */
ub4 LdiDefaultCheck(lxhnd* handle, lxglo* glo, const LdiFmt* model, ub4 type, ub4 known,
                    LdiDefFmts* defaults, ub4* depends);

/* Store how long a value printed by the model can be, without a terminator: in bytes, or in display
 * columns, of which LdiMaxDispWidth() gives twice as many for a UTF-16 handle. `type` only chooses
 * the default model. The ...U forms count the bytes of UTF-8, which are at least as many as the
 * units. The size suffices for every value. */
ub4 LdiMaxSize(lxhnd* handle, lxglo* glo, const LdiFmt* model, ub4 type, LdiDefFmts* defaults,
               sb4* size);
ub4 LdiMaxDispWidth(lxhnd* handle, lxglo* glo, const LdiFmt* model, ub4 type, LdiDefFmts* defaults,
                    sb4* size);
ub4 LdiPMaxSize(lxhnd* handle, lxglo* glo, const LdiFmt* model, ub1 type, LdiDefFmts* defaults,
                sb4* size, ub4 in_columns);
ub4 LdiMaxSizeU(const lxhnd* handle, const LdiFmt* model, ub4 type, LdiDefFmts* defaults,
                sb4* size);
ub4 LdiMaxDispWidthU(const lxhnd* handle, const LdiFmt* model, ub4 type, LdiDefFmts* defaults,
                     sb4* size);

/* Write a terminated text for the model, in a normal form: PM comes back as AM, HH12 as HH, DL as
 * what it stood for. 1801 unless two bytes remain after the text (for a UTF-16 handle: unless that
 * holds for its UTF-8 form in half the size); LdiUnparseU() gives 1891 when `size` is too small. */
ub4 LdiUnparse(const lxhnd* handle, lxglo* glo, const LdiFmt* model, char* text, ub4 size);
ub4 LdiUnparseU(const lxhnd* handle, const LdiFmt* model, lxuchar* text, ub4 size);

/* Store the code that LdiRound() and LdiTruncate() take for a unit such as "MM" or "FFF". 1899 when
 * the text does not begin with a unit, 1898 when more follows. */
ub4 LdiPrecisionCode(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, ub1* unit);
ub4 LdiPrecisionCodeU(const lxhnd* handle, const lxuchar* text, ub4 length, ub1* unit);
ub4 LdiPrecisionCodearr(const lxhnd* handle, lxglo* glo, const char* const* texts,
                        const ub4* lengths, ub4 count, ub1* units, LdiArrStatus* statuses,
                        ub4 statuses_size, ub4* failed, ub4 flags);

/* ---- Pieces for a parser of one's own ------------------------------------------------------ */

/* The row of the longest of `names` that begins the text in either case, or -1. `index` is the
 * table's letter index, or NULL; `is_ascii` tells whether text and table are ASCII or EBCDIC. */
sb4 LdiMatchString(const lxhnd* handle, lxglo* glo, const char* text, ub4 length, const sb4* index,
                   const LdiName* names, boolean is_ascii);

/* Reads the token at `*model`, which must not be the end, from a cursor whose text ends at `end`,
 * and advances both. Stores the element's code (0 for a literal or FX; a lenient reading may settle
 * on another month or year) and, unless `value` is NULL, its value. For TZD and TZR it only passes
 * the blanks before them. A lenient reading takes a minus before a signed year for the separator,
 * unless just as many blanks as the separator has stand before it: so it loses the sign after a
 * padded name. Nor does it tell whether digits in a row belong together, as a reading of the whole
 * text does. For a UTF-16 handle, 1877 when the text left has over 253 bytes as UTF-8. */
ub4 LdiGetFormatItem(const lxhnd* handle, lxglo* glo, struct lxmcur* cursor, const char* end,
                     const LdiFmt** model, ub4* state, sb4* value, ub4* code);

/* Reads the value of the element `*code`, whose row of Ldifcd is `attributes`: a number; a month, a
 * day of the week or an era by its name; 0 for AM and AD, 1 for PM and BC; for a "Z" under TZH, its
 * character code. A lenient reading of a month may settle on another code. */
ub4 LdiParseAlNum(const lxhnd* handle, lxglo* glo, ub4* code, const LdiAttributes* attributes,
                  struct lxmcur* cursor, const char* end, ub1 modifier, sb4* value, ub4* state);

/* 0 if a lenient text may end where the tokens `rest` begin: they are at most a time of day and a
 * zone, in descending order. Else 1891. */
ub4 Ldistdotf(const LdiFmt* rest);

/* Copies a model of at most LDI_MODEL_SIZE bytes with its first element `from` made `to`, and sets
 * LDI_PARSE_REWRITTEN. 1891 if that is set already, or there is no such element or no room. */
ub4 Ldistdyfr(const LdiFmt* model, LdiFmt* copy, ub4* state, ub1 from, ub1 to);

/* Tables of names in ASCII and in EBCDIC, and the first row for each letter from A to Z: */
extern const LdiName Ldifda[70], Ldifde[70]; /* elements, with their codes */
extern const sb4 Ldifdi[26];
extern const LdiName Ldifdx[5], Ldifdy[5]; /* suffixes, with their modifier bits */
extern const sb4 Ldifdxi[26];
extern const LdiName Ldifseca[9], Ldifsece[9]; /* fractions of a second, with their unit codes */
extern const sb4 Ldifseci[26];
extern const LdiName Ldipaa[5], Ldipae[5]; /* A.D. and A.M. are 0, B.C. and P.M. are 1 */
extern const LdiNamePair LdiAa_m_p_m[3], LdiAb_c_a_d[3];

/* By element code: its attributes, its row of Ldifda (or -1), its greatest length in words. */
extern const LdiAttributes Ldifcd[67];
extern const sb4 Ldifdci[63];
extern const sb4 Ldispl[64];

/* The conflicts, in the order in which they are reported. */
extern const LdiConflict Ldipmxa[14];

TESSEL_END_DECLS

#endif
