/* The language handle: one caller's language, territory, character set, sort and calendar.
 *
 *   lxhnd handle;
 *   if (lxhLaToId("GERMAN_GERMANY.AL32UTF8", 23, &handle, LX_LOCALE_STRICT, &glo) == NULL) return;
 *   lxhlmod(&handle, "BINARY_CI", 9, LX_ITEM_SORT, 0, 0, &glo);
 *
 * A handle owns nothing, may be copied, and names objects by slot in the object list of its area.
 * Calls that take no area use the one that it was built for, which must stay alive and in place.
 * Threads may share a handle for calls to which each gives an area of its own, but not for dates
 * and times in its default formats: those are compiled into the handle when they are first used. */
#ifndef TESSELCORE_LOCALE_HANDLE_H
#define TESSELCORE_LOCALE_HANDLE_H

#include <tesselcore/locale_area.h>

TESSEL_BEGIN_DECLS

/* Bits of lxhnd.flags. The character set, unless lxhnmod() has made that UTF16 or AL16UTF16LE: */
#define LX_HANDLE_SINGLE_BYTE 0x10u
#define LX_HANDLE_BIDIRECTIONAL 0x80u /* a single-byte or display set with form tables */
#define LX_HANDLE_PLAIN_BYTES 0x400u  /* single-byte, or a multibyte set that says so */
/* ISO-2022-KR and -CN have it too, with 0 for both shift bytes. To walk a text, go by the
 * `shift_sensitive` of an open cursor, which is 0 for them. */
#define LX_HANDLE_SHIFT_SENSITIVE 0x40000u
#define LX_HANDLE_FIXED_WIDTH 0x800000u /* also every single-byte set */
#define LX_HANDLE_ASCII_BASED 0x2000000u
#define LX_HANDLE_16BIT_UNITS 0x4000000u /* texts end in two zero bytes */
#define LX_HANDLE_AL16UTF16 0x8000000u
#define LX_HANDLE_UTF8_FAMILY 0x10000000u
#define LX_HANDLE_GB18030 0x20000000u
/* The language: */
#define LX_HANDLE_RIGHT_TO_LEFT 0x1u
#define LX_HANDLE_LANGUAGE_TRAIT 0x2u /* copied from the language object */
#define LX_HANDLE_AMERICAN 0x40u
#define LX_HANDLE_AMERICAN_DATES 0x20000u
/* The sort: */
#define LX_HANDLE_SPECIAL_SORT 0x100u     /* it has expansions, contractions or special cases */
#define LX_HANDLE_BYTEWISE_COMPARE 0x200u /* single-byte set, and no such sort */
#define LX_HANDLE_UCA_SORT 0x40000000u
/* State: */
#define LX_HANDLE_UNICODE_CONTEXT 0x4u
#define LX_HANDLE_FORMATS_CHANGED 0x20u /* cleared by whoever first compiles them again */
/* Locks (lxhlck): the item keeps its value when the language or the territory changes. */
#define LX_HANDLE_LOCK_DATE_LANGUAGE 0x800u
#define LX_HANDLE_LOCK_SORT 0x1000u
#define LX_HANDLE_LOCK_CURRENCY 0x2000u
#define LX_HANDLE_LOCK_ISO_CURRENCY 0x4000u
#define LX_HANDLE_LOCK_NUMERIC_CHARACTERS 0x8000u
#define LX_HANDLE_LOCK_FORMATS 0x10000u
#define LX_HANDLE_LOCK_MONETARY_CHARACTERS 0x80000u
#define LX_HANDLE_LOCK_LIST_SEPARATOR 0x100000u
#define LX_HANDLE_LOCK_DEBIT 0x200000u
#define LX_HANDLE_LOCK_CREDIT 0x400000u
#define LX_HANDLE_LOCK_DUAL_CURRENCY 0x1000000u
#define LX_HANDLE_LOCK_ALL 0x179F800u

/* Bits of lxhnd.options. The upper half holds the sort's LX_COLL_* parameters. */
#define LX_OPTION_COMP_ANSI 0x1u
#define LX_OPTION_CHAR_SEMANTICS 0x2u
#define LX_OPTION_NCHAR_CONV_EXCP 0x4u
#define LX_OPTION_NCHAR_IMP_CONV 0x8u
#define LX_OPTION_VISUAL_ORDER 0x10u
#define LX_OPTION_COMP_LINGUISTIC 0x20u /* set together with LX_OPTION_COMP_ANSI */
#define LX_OPTION_CASE_INSENSITIVE 0x100u
#define LX_OPTION_BASE_LETTER 0x200u /* set together with the next */
#define LX_OPTION_ACCENT_INSENSITIVE 0x400u
#define LX_OPTION_SORT_MODIFIERS 0xF00u

/* The handle, 568 bytes. Read its fields freely; change them through lxhlmod and lxhnmod. */
typedef struct lxhnd {
  /* Byte positions within the character-set object; 0 if it has no such table. */
  size_t class_table;
  size_t upper_table;
  size_t lower_table;
  size_t wide_lower_table;
  /* Byte positions within the display character-set object. */
  size_t display_table;
  size_t display_case_table;

  lxglo* glo;  /* the area that the handle was built for */
  ub4 flags;   /* LX_HANDLE_* */
  ub4 options; /* LX_OPTION_* */

  ub2 charset_slot; /* the set of all texts that go in and out */
  ub2 territory_slot;
  ub2 iso_currency_slot; /* the territory whose ISO currency symbol is used */
  ub2 language_slot;
  ub2 date_language_slot; /* the language of day and month names */
  ub2 sort_slot;          /* 0: binary */
  ub2 calendar;           /* 0: Gregorian; else an index of lxetbn */
  ub2 sort_key_maker;     /* for a sort implemented in code: its two indexes of lxsftb */
  ub2 sort_comparer;
  ub2 unicode_charset_slot;   /* set by a Unicode context; else 0 */
  ub2 calendar_charset_slot;  /* the set of the calendar's own texts */
  ub2 boot_name_charset_slot; /* the set of names and keywords */
  ub2 display_charset_slot;   /* 0: none */
  ub2 default_charset_slot;   /* these three: the language's defaults */
  ub2 default_territory_slot;
  ub2 default_sort_slot;

  ub2 references; /* 1 once built; then the caller's, through lxhrefincr and its like */
  ub1 max_width;  /* bytes in the longest character */
  ub1 shift_in;   /* back to single-byte mode */
  ub1 shift_out;  /* into multibyte mode */

  /* Byte lengths of the nine texts below. */
  ub1 currency_length;
  ub1 dual_currency_length;
  ub1 debit_length;
  ub1 credit_length;
  ub1 date_format_length;
  ub1 time_format_length;
  ub1 timestamp_format_length;
  ub1 time_tz_format_length;
  ub1 timestamp_tz_format_length;

  /* One byte a character, or two in a set of 16-bit units. */
  ub1 numeric_characters[4];  /* decimal character, group separator */
  ub1 monetary_characters[4]; /* likewise */
  ub1 list_separator[2];

  char display_language[40]; /* ASCII, NUL-terminated */

  /* In the handle's character set, padded with zero bytes, always terminated. */
  ub1 currency[11];
  ub1 dual_currency[11];
  ub1 debit[10];
  ub1 credit[10];
  ub1 date_format[60];
  ub1 time_format[48];
  ub1 timestamp_format[80];
  ub1 time_tz_format[68];
  ub1 timestamp_tz_format[100];

  ub1 reserved[9];
  ub1 late_format_reader; /* the library's own: 0, or who has yet to read changed formats */
} lxhnd;

TESSEL_STATIC_ASSERT(sizeof(lxhnd) == 568);
TESSEL_STATIC_ASSERT(offsetof(lxhnd, flags) == 56);
TESSEL_STATIC_ASSERT(offsetof(lxhnd, references) == 96);
TESSEL_STATIC_ASSERT(offsetof(lxhnd, reserved) == 558);

/* Modes of lxhLaToId. */
enum {
  LX_LOCALE_TERMINATED = 0, /* lenient; the text ends at its NUL and the length is ignored */
  LX_LOCALE_LENIENT = 1,    /* an unknown name takes its default */
  LX_LOCALE_STRICT = 2      /* an unknown name fails */
};

/* Builds `handle` from a locale text, LANGUAGE_TERRITORY.CHARSET, in any letter case. A missing
 * language is the first one (AMERICAN); a missing territory or set is the language's default.
 * Returns the handle, or clears it and returns null with LX_STATUS_UNKNOWN_LANGUAGE,
 * LX_STATUS_UNKNOWN_TERRITORY, LX_STATUS_BAD_CHARSET or LX_STATUS_LOAD_FAILED. */
lxhnd* lxhLaToId(const void* text, size_t length, lxhnd* handle, ub4 mode, lxglo* glo);

/* Modes of lxhLangEnv. */
enum {
  LX_ENVIRONMENT_LENIENT = 0,  /* without NLS_LANG: the default locale */
  LX_ENVIRONMENT_REQUIRED = 1, /* without NLS_LANG: null */
  LX_ENVIRONMENT_STRICT = 2    /* the same, and an unknown name fails as in lxhLaToId */
};

/* Builds `handle` from NLS_LANG and the other NLS_* settings, without the double quotes that may
 * enclose a value. A setting that is refused is skipped, and leaves its status or else
 * LX_STATUS_INVALID_ARGUMENT; one that is cut leaves LX_STATUS_OUTPUT_TOO_SMALL, and an unknown
 * name in NLS_LANG, which takes its default, the status of lxhLaToId.
 * The environment is read once: later calls copy the first result, until lxhclrsave.
 * Returns the handle or null. */
lxhnd* lxhLangEnv(lxhnd* handle, ub4 mode, lxglo* glo);

/* Modes of lxhenvquery. */
enum {
  LX_QUERY_SETTINGS_ONLY = 1, /* the handle is built already */
  LX_QUERY_LENIENT = 2,
  LX_QUERY_REQUIRED = 3 /* null without NLS_LANG */
};

/* The work of lxhLangEnv: reads the settings into `handle` and saves it for later callers. */
lxhnd* lxhenvquery(lxhnd* handle, ub4 mode, lxglo* glo);

/* Forgets what was read from the environment. */
void lxhclrsave(void);

/* Builds `handle` from the environment, with the character set that NLS_NCHAR names. Without such
 * a set, a lenient call keeps that of NLS_LANG and a strict one gives null with
 * LX_STATUS_BAD_CHARSET. */
lxhnd* lxhnlangid(lxhnd* handle, boolean lenient, lxglo* glo);

/* Loads every object that `handle` names into the area's list; LX_STATUS_LOAD_FAILED if one fails.
 * A null handle does nothing. */
void lxlSyncObl(const lxhnd* handle, lxglo* glo);

/* A count for callers that share a handle; not atomic. The first two return the new count, and a
 * count of 0 does not fall further. */
ub2 lxhrefincr(lxhnd* handle);
ub2 lxhrefdecr(lxhnd* handle);
ub2 lxhrefget(const lxhnd* handle);
void lxhrefset(lxhnd* handle, ub2 count);

TESSEL_END_DECLS

#endif
