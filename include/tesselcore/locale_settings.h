/* Locale settings on their way between programs: a partial set of them (lxitm), its form as a line
 * of keywords, and flat byte forms of areas, handles and settings.
 *
 *   lxitm settings;
 *   lxhcnv(&handle, text, length, LX_KEYWORD_ALL, &settings, &glo);   nls_sort='BINARY_CI'
 *   lxhlod(&handle, &settings, &glo); */
#ifndef TESSELCORE_LOCALE_SETTINGS_H
#define TESSELCORE_LOCALE_SETTINGS_H

#include <tesselcore/locale_handle.h>

TESSEL_BEGIN_DECLS

/* Settings, each with a mark that says whether it is present. Fields mean what they do in lxhnd. */
typedef struct lxitm {
  ub4 valid;
  ub4 has_date_language;
  ub4 has_iso_currency;
  ub4 has_sort;
  ub4 has_numeric_characters;
  ub4 has_monetary_characters;
  ub4 has_list_separator;
  ub4 has_currency;
  ub4 has_debit;
  ub4 has_credit;
  ub4 has_calendar;
  ub4 has_language;
  ub4 has_territory;

  ub2 date_language_slot;
  ub2 iso_currency_slot;
  ub2 sort_slot;
  ub2 language_slot;
  ub2 territory_slot;
  ub2 text_charset_slot; /* the set of the characters and symbols below */

  ub1 numeric_characters[4];
  ub1 monetary_characters[4];
  ub1 list_separator[2];
  ub1 currency[11];
  ub1 debit[10];
  ub1 credit[10];
  ub1 currency_length;
  ub1 debit_length;
  ub1 credit_length;

  ub2 calendar;
  ub2 extra_charset_slots[2]; /* the caller's; carried by the byte form */

  ub1 has_comparison;
  ub1 comparison; /* 0, LX_OPTION_COMP_ANSI or LX_OPTION_COMP_LINGUISTIC */
  ub1 has_dual_currency;
  ub1 dual_currency[11];
  ub1 dual_currency_length;

  ub4 sort_options; /* as lxpsget gives them */
} lxitm;

TESSEL_STATIC_ASSERT(sizeof(lxitm) == 136);

/* Applies the settings that are present to `handle`, texts as they are. Null settings do nothing.
 * Returns 0 for settings that are not valid (LX_STATUS_INVALID_ARGUMENT) or an object that cannot
 * be loaded; what was applied before that stays. A symbol that is too long for the handle is cut,
 * with LX_STATUS_OUTPUT_TOO_SMALL and the result 1; so it is in the two functions below. */
boolean lxhlod(lxhnd* handle, const lxitm* settings, lxglo* glo);

/* Keyword text */

/* Which keywords lxhcnv accepts. */
#define LX_KEYWORD_SORT 0x1u
#define LX_KEYWORD_CURRENCY 0x2u
#define LX_KEYWORD_ISO_CURRENCY 0x4u
#define LX_KEYWORD_DATE_LANGUAGE 0x8u
#define LX_KEYWORD_STORAGE_ORDER 0xCu /* comes with either of the last two, and is ignored */
#define LX_KEYWORD_NUMERIC_CHARACTERS 0x10u
#define LX_KEYWORD_LANGUAGE 0x20u
#define LX_KEYWORD_TERRITORY 0x40u
#define LX_KEYWORD_MONETARY_CHARACTERS 0x80u
#define LX_KEYWORD_LIST_SEPARATOR 0x100u
#define LX_KEYWORD_DEBIT 0x200u
#define LX_KEYWORD_CREDIT 0x400u
#define LX_KEYWORD_CALENDAR 0x800u
#define LX_KEYWORD_COMP 0x1000u
#define LX_KEYWORD_DUAL_CURRENCY 0x2000u /* also spelt nls_union_currency */
#define LX_KEYWORD_ALL 0x3FFFu

/* Parses assignments such as nls_language='FRENCH' nls_currency=F, in the handle's character set.
 * Within quotes, two apostrophes stand for one; only a symbol may be empty, as in nls_debit=''.
 * A territory is the variant for the language that the line names, or else for the handle's.
 * In a set that escape sequences switch, a value is taken by its bytes and needs its own sequences.
 * Returns 0, with LX_STATUS_INVALID_ARGUMENT and `settings` not valid, for bad syntax, an unknown
 * name, a currency, decimal character or separator that lxhlmod() refuses as part of a number, or a
 * keyword that is repeated or not among `keywords`. */
boolean lxhcnv(const lxhnd* handle, const void* text, size_t length, ub4 keywords, lxitm* settings,
               lxglo* glo);

/* Writes the settings as such a line, with a NUL; lxlocbrd is the bytes written. Keywords and names
 * are ASCII, symbols in the handle's set. Returns 0 if `size` is too small or the settings are not
 * valid (LX_STATUS_INVALID_ARGUMENT). lxhcnv cannot read that mixture back in AL16UTF16. */
boolean lxhi2s(void* out, size_t size, const lxitm* settings, const lxhnd* handle, lxglo* glo);

/* Byte forms. They hold ids in place of slots, so another process may read them, with other data or
 * the other byte order. A writer returns the size, and only that when `out` is null. A reader is
 * given a whole form and returns its size, or 0; `*status` says why. */

enum { LX_SERIAL_AREA_SIZE = 13, LX_SERIAL_HANDLE_SIZE = 521, LX_SERIAL_SETTINGS_SIZE = 100 };
enum {
  LX_SERIAL_OK = 0,
  LX_SERIAL_WRONG_VERSION = 1,
  LX_SERIAL_UNUSABLE = 2 /* damaged, or it names an object that cannot be had */
};

/* The version of the serialised forms that this library writes. */
void lxSerGetVersion(ub4* major, ub4* minor);

/* An area. The rebuilt one holds a list, loaded through `table` (null: the default), until
 * lxClnLxglo. */
size_t lxSerLxglo(void* out, const lxglo* glo);
size_t lxDesLxglo(lxglo* glo, const void* form, lxlfn* table, ub4* status);
void lxClnLxglo(lxglo* glo);

/* A handle; lxSerLxhnd uses the handle's own area. */
size_t lxSerLxhnd(void* out, const lxhnd* handle);
size_t lxSerLxhnd2(void* out, const lxhnd* handle, lxglo* glo);
size_t lxDesLxhnd(lxhnd* handle, const void* form, lxglo* glo, ub4* status);

/* Settings, whose slots are those of the handle's area. */
size_t lxSerLxitm(void* out, const lxitm* settings, const lxhnd* handle);
size_t lxDesLxitm(lxitm* settings, const void* form, const lxhnd* handle, ub4* status);

TESSEL_END_DECLS

#endif
