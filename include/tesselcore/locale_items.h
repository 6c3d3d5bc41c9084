/* Items: the values of a locale, each named by a small number, and how to read and change them.
 *
 *   ub1 name[64];
 *   lxhlinfo(&handle, LX_ITEM_MONTH + 2, name, sizeof name, &glo);      "march"
 *   lxhninfo(&handle, LX_ITEM_FIRST_DAY_OF_WEEK, &glo);                 0, Sunday
 *   lxhlmod(&handle, ",.", 2, LX_ITEM_NUMERIC_CHARACTERS, 0, 0, &glo); */
#ifndef TESSELCORE_LOCALE_ITEMS_H
#define TESSELCORE_LOCALE_ITEMS_H

#include <tesselcore/locale_handle.h>

TESSEL_BEGIN_DECLS

struct lxmcur;

enum {
  /* Texts of the date language (yes and no: of the language), in lower case. */
  LX_ITEM_DAY = 0,                 /* + 0 Sunday to 6 Saturday */
  LX_ITEM_DAY_ABBREVIATION = 7,    /* likewise */
  LX_ITEM_MONTH = 14,              /* + 0 January to 11 December */
  LX_ITEM_MONTH_ABBREVIATION = 26, /* likewise */
  LX_ITEM_YES = 38,
  LX_ITEM_NO = 39,
  LX_ITEM_AM = 40,
  LX_ITEM_PM = 41,
  LX_ITEM_AD = 42,
  LX_ITEM_BC = 43,
  LX_ITEM_LANGUAGE_ABBREVIATION = 61,

  /* Texts of the territory, whatever the handle has put in their place. */
  LX_ITEM_TERRITORY_DECIMAL = 44,
  LX_ITEM_TERRITORY_GROUP = 45,
  LX_ITEM_GROUPING = 46,
  LX_ITEM_TERRITORY_MONETARY_DECIMAL = 47,
  LX_ITEM_TERRITORY_MONETARY_GROUP = 48,
  LX_ITEM_MONETARY_GROUPING = 49,
  LX_ITEM_TERRITORY_LIST_SEPARATOR = 50,
  LX_ITEM_TERRITORY_DEBIT = 51,
  LX_ITEM_TERRITORY_CREDIT = 52,
  LX_ITEM_ISO_CURRENCY_SYMBOL = 53, /* of the ISO-currency territory: "USD" */
  LX_ITEM_TERRITORY_CURRENCY = 54,
  LX_ITEM_ISO_CURRENCY_SEPARATOR = 55, /* of the ISO-currency territory */
  LX_ITEM_DATE_PATTERN = 56,           /* percent directives */
  LX_ITEM_TIME_PATTERN = 57,           /* percent directives */
  LX_ITEM_TERRITORY_DATE_FORMAT = 58,
  LX_ITEM_TERRITORY_CLOCK_FORMAT = 59,
  LX_ITEM_TERRITORY_ABBREVIATION = 64,
  LX_ITEM_TERRITORY_DUAL_CURRENCY = 120,
  LX_ITEM_TERRITORY_TIME_FORMAT = 122,
  LX_ITEM_TERRITORY_TIMESTAMP_FORMAT = 123,
  LX_ITEM_TERRITORY_TIME_TZ_FORMAT = 124,
  LX_ITEM_TERRITORY_TIMESTAMP_TZ_FORMAT = 125,
  LX_ITEM_EXTRA_FORMAT = 139,      /* + 0 to 3: further formats, reported as stored */
  LX_ITEM_LONG_DATE_FORMAT = 143,  /* DL */
  LX_ITEM_SHORT_TIME_FORMAT = 144, /* TS */
  LX_ITEM_SHORT_DATE_FORMAT = 151, /* DS */

  /* Names. */
  LX_ITEM_LANGUAGE_NAME = 60, /* reads as LX_ITEM_LANGUAGE; also names the group of languages */
  LX_ITEM_DEFAULT_CHARSET = 62,
  LX_ITEM_DEFAULT_TERRITORY = 63,
  LX_ITEM_DISPLAY_LANGUAGE = 82,
  LX_ITEM_DISPLAY_DIRECTION = 83, /* "LTR" or "RTL" */
  LX_ITEM_DISPLAY_CHARSET = 84,

  /* Single characters of the current settings. */
  LX_ITEM_DECIMAL = 65,
  LX_ITEM_GROUP = 66,
  LX_ITEM_MONETARY_DECIMAL = 67,
  LX_ITEM_MONETARY_GROUP = 68,

  /* Settings: texts that lxhlmod changes. */
  LX_ITEM_CURRENCY = 69,
  LX_ITEM_ISO_CURRENCY = 70, /* a territory's name */
  LX_ITEM_NUMERIC_CHARACTERS = 71,
  LX_ITEM_MONETARY_CHARACTERS = 72,
  LX_ITEM_LIST_SEPARATOR = 73,
  LX_ITEM_DEBIT = 74,
  LX_ITEM_CREDIT = 75,
  LX_ITEM_DATE_FORMAT = 76,
  LX_ITEM_DATE_LANGUAGE = 77,
  LX_ITEM_TERRITORY = 78,
  LX_ITEM_CHARSET = 79,
  LX_ITEM_SORT = 80,
  LX_ITEM_CALENDAR = 81,
  LX_ITEM_LANGUAGE = 85,
  LX_ITEM_DUAL_CURRENCY = 121,
  LX_ITEM_TIME_FORMAT = 126,
  LX_ITEM_TIMESTAMP_FORMAT = 127,
  LX_ITEM_TIME_TZ_FORMAT = 128,
  LX_ITEM_TIMESTAMP_TZ_FORMAT = 129,

  /* Settings that are a keyword as text and an LX_OPTION_* bit (or 0) as a number. */
  LX_ITEM_STORAGE_ORDER = 108,    /* LOGICAL, VISUAL; reads as a number only */
  LX_ITEM_COMPARISON = 119,       /* BINARY, ANSI, LINGUISTIC */
  LX_ITEM_LENGTH_SEMANTICS = 130, /* BYTE, CHAR */
  LX_ITEM_NCHAR_CONV_EXCP = 131,  /* TRUE, FALSE */
  LX_ITEM_NCHAR_IMP_CONV = 132,   /* TRUE, FALSE */

  /* Characters in the encoding of the handle's set. */
  LX_ITEM_BLANK = 110,
  LX_ITEM_UNDERSCORE = 111,
  LX_ITEM_PERCENT = 112,

  /* Numbers. */
  /* + 0 to 4: numbers of the territory, reported as stored. They do not tell where a currency
   * stands, which is for the number model to say. */
  LX_ITEM_MONEY_RULE = 86,
  LX_ITEM_LANGUAGE_RULE = 91, /* + 0 to 1: numbers of the date language, likewise */
  LX_ITEM_LONGEST_MONTH = 93, /* these four in columns */
  LX_ITEM_LONGEST_MONTH_ABBREVIATION = 94,
  LX_ITEM_LONGEST_DAY = 95,
  LX_ITEM_LONGEST_DAY_ABBREVIATION = 96,
  LX_ITEM_FIRST_DAY_OF_WEEK = 97, /* 0 Sunday to 6 Saturday */
  LX_ITEM_WEEK_RULE = 98,         /* + 0 to 3: numbers of the territory, reported as stored */
  LX_ITEM_TERRITORY_FLAGS = 102,
  LX_ITEM_RELATED_CHARSET = 103, /* the id of the set that lxhmnorm maps into */
  LX_ITEM_UPPER_EXPANSION = 104, /* these four: how much the sort may lengthen a text */
  LX_ITEM_LOWER_EXPANSION = 105,
  LX_ITEM_KEY_EXPANSION = 106,
  LX_ITEM_BASE_LETTER_EXPANSION = 107,
  LX_ITEM_LANGUAGE_ID = 113,
  LX_ITEM_TERRITORY_ID = 114,
  LX_ITEM_LONGEST_MONTH_BYTES = 115, /* these four are estimates, which some names exceed */
  LX_ITEM_LONGEST_MONTH_ABBREVIATION_BYTES = 116,
  LX_ITEM_LONGEST_DAY_BYTES = 117,
  LX_ITEM_LONGEST_DAY_ABBREVIATION_BYTES = 118,
  LX_ITEM_MONTHS_IN_YEAR = 153,

  /* Lists, read with lxhnlsdata. */
  LX_ITEM_LANGUAGE_TERRITORIES = 133,
  LX_ITEM_LANGUAGE_CHARSETS = 134,
  LX_ITEM_LANGUAGE_SORTS = 135,
  LX_ITEM_TERRITORY_LANGUAGES = 136,
  LX_ITEM_TERRITORY_TIME_ZONES = 137,
  LX_ITEM_TIME_ZONES = 138,
  LX_ITEM_LANGUAGE_EMAIL_CHARSETS = 145,
  LX_ITEM_LANGUAGE_EMAIL_CHARSETS_2 = 146,
  LX_ITEM_CHARSET_EMAIL_CHARSETS = 147,
  LX_ITEM_CHARSET_EMAIL_CHARSETS_2 = 148,
  LX_ITEM_CURRENCY_TEXT = 149,
  LX_ITEM_CHARACTER_ENTITY = 150,
  LX_ITEM_LANGUAGE_CHARSETS_2 = 152,

  LX_ITEM_NONE = 109, /* from the matchers: no match */
  LX_ITEM_ALL = 109   /* to lxhlck: every item */
};

/* Writes the text of `item` to `out`, in the handle's character set, cut at a whole character to
 * fit `size` bytes with its terminator (LX_STATUS_OUTPUT_TOO_SMALL). Returns `out`. Every failure,
 * and an item that has no text, leaves it empty. A handle for UTF16 or AL16UTF16LE gives
 * LX_STATUS_NOT_FOR_UTF16. */
ub1* lxhlinfo(const lxhnd* handle, ub4 item, void* out, size_t size, lxglo* glo);

/* The number of `item`, or 0xFFFFFFFF with LX_STATUS_UNKNOWN_ITEM. */
ub4 lxhninfo(const lxhnd* handle, ub4 item, lxglo* glo);

/* Writes at most `limit` bytes of the text of `item` to an output cursor, unterminated. lxlocbrd is
 * the bytes of the text that were taken, lxlocbwr the bytes written. The status is
 * LX_STATUS_OUTPUT_TOO_SMALL for a cut text and LX_STATUS_UNKNOWN_ITEM for an item without one,
 * which here includes LX_ITEM_LANGUAGE and the keyword settings. A sort has no suffix. */
void lxlinfo(struct lxmcur* out, size_t limit, ub4 item, lxglo* glo);

/* Changes the setting `item` to `value` (`length` bytes), as its NLS_* variable would. Names and
 * keywords are ASCII; symbols and formats are in the handle's set. One that is too long is set as
 * far as it fits: the result is 1, but the status LX_STATUS_OUTPUT_TOO_SMALL.
 * What a number would not read back with is refused: a digit or one of "+-<>" at the start of a
 * currency or as a decimal character or separator, a quote as a decimal character, and for
 * LX_ITEM_NUMERIC_CHARACTERS also an "E" of either case, or white space as the decimal character.
 * With `from_locale_text` set, a name is cut out of LANGUAGE_TERRITORY.CHARSET. With `reset` set,
 * an empty value or an unknown name restores the default. A new language brings its date language
 * and sort, a new territory its symbols and formats, except where they are locked; a new character
 * set converts the handle's texts, and cuts those that grow too long without a status. Returns 1 if
 * the item was set. A wrong keyword leaves its LX_STATUS_BAD_* status. */
boolean lxhlmod(lxhnd* handle, const void* value, size_t length, ub4 item, boolean from_locale_text,
                boolean reset, lxglo* glo);

/* As lxhlmod, with names and keywords too in the handle's set if that is EBCDIC. */
boolean lxhlcmod(lxhnd* handle, const void* value, size_t length, ub4 item,
                 boolean from_locale_text, boolean reset, lxglo* glo);

/* Changes a keyword setting by its number, or the character set by its id. For a value that is not
 * valid, a lenient call applies the default; a strict one returns 0 with the item's status.
 * LX_CHARSET_UTF16 and LX_CHARSET_AL16UTF16LE leave the handle's own texts in the earlier set. Then
 * no other set can follow (LX_STATUS_NOT_FOUND), and those texts can be neither read nor changed
 * (LX_STATUS_NOT_FOR_UTF16). The handle serves the caller's texts, and the literals, intervals and
 * zones of date-time values; but a number is still read and written in the earlier set, or not at
 * all, and what goes by a date format is refused. */
boolean lxhnmod(lxhnd* handle, ub2 value, ub4 item, boolean lenient, lxglo* glo);

/* Locks or unlocks a setting (or LX_ITEM_ALL) against changes of language and territory; the lock
 * of the date format covers all five formats. Returns `lock`. */
boolean lxhlck(lxhnd* handle, ub4 item, boolean lock);

/* Which of the items `first` to `last`, all of one group (days, months, yes and no, ...), the whole
 * of `text` is, ignoring case: by its letters, or else by the sort. LX_ITEM_NONE if none, and if
 * case changes the length in bytes, as in "FÉVRIER" in GB18030, which lxlMatch does find. Both go
 * by small letters, so to them the Turkish "MAYIS" is not "mayıs". */
ub4 lxhlfind(const lxhnd* handle, const void* text, size_t length, ub4 first, ub4 last, lxglo* glo);

/* Modes of lxlMatch. */
enum { LX_MATCH_FIRST = 0, LX_MATCH_LONGEST = 1 };

/* Which of the items `first` to `last` (at most LX_ITEM_BC) the `available` bytes at the cursor
 * begin with, ignoring case; LX_ITEM_NONE if none. The cursor moves past the word, and lxlocbrd is
 * the bytes consumed. Yes and no also match by their first letter. In a set that escape sequences
 * switch, a word between them is found only if nothing follows it there. */
ub4 lxlMatch(struct lxmcur* in, sb4 available, ub4 first, ub4 last, ub2 mode, lxglo* glo);

/* The number of characters of the NUL-terminated `name` if the input begins with all of it,
 * ignoring case; else 0. `name` advances, `in` does not. */
size_t lxipfx(const struct lxmcur* in, struct lxmcur* name, const ub2* classes, lxglo* glo);

/* A lookup table holds a handle's date names ready converted, for parsing many values. It is used
 * only with a handle of the same set, date language and calendar, and may be shared by threads. */
enum { LX_DATE_LOOKUP_TABLE_SIZE = 4292 };
size_t lxlDateItemLookupTableSize(void);

/* Builds a table in `table`; returns 0 unless `size` is exactly the size of one, and for a language
 * that cannot be loaded (LX_STATUS_LOAD_FAILED). */
boolean lxlCreateDateItemLookupTable(void* table, size_t size, const lxhnd* handle, lxglo* glo);

/* lxhlinfo and lxlMatch, taking the names from `table` (which may be null) where it serves. */
ub1* lxlGetDateLookupItem(const lxhnd* handle, ub4 item, void* out, size_t size, const void* table,
                          lxglo* glo);
ub4 lxlMatchWithLookupTable(struct lxmcur* in, sb4 available, ub4 first, ub4 last, ub2 mode,
                            const void* table, lxglo* glo);

/* Writes one element of the list `item` to `out`, unterminated, and returns its bytes: 0 at the end
 * or for an empty answer, -1 on failure. `*index` starts at 0, moves on with each call, and is 0
 * again after the last element; null asks for the first. It also moves past an element that does
 * not fit, except among a territory's time zones, so keep a copy to ask again.
 * The key of a language's or territory's list is its ASCII name (under 40 bytes; empty: the
 * handle's); other keys are in the handle's set. So is the answer, except that e-mail character
 * sets are ASCII. */
sb4 lxhnlsdata(void* out, size_t size, ub4 item, const void* key, size_t key_length, sb4* index,
               const lxhnd* handle, lxglo* glo);

TESSEL_END_DECLS

#endif
