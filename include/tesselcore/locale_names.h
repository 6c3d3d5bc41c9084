/* Names, ids and slots of languages, territories, character sets and sorts, and their names in
 * outside standards. All names are ASCII and match whole, in any letter case.
 *
 *   lxhname2id(LX_ITEM_CHARSET, "al32utf8", &glo);             873
 *   lxhid2name(LX_ITEM_LANGUAGE_NAME, 2, &glo);                "GERMAN"
 *   lxhnamemap("de", LX_MAP_FROM_ISO_LANGUAGE, &glo);          "GERMAN"
 *
 * A `group` is LX_ITEM_LANGUAGE_NAME, LX_ITEM_TERRITORY, LX_ITEM_CHARSET or LX_ITEM_SORT; any other
 * gives LX_STATUS_INVALID_ARGUMENT. A returned name lives as long as the object list. */
#ifndef TESSELCORE_LOCALE_NAMES_H
#define TESSELCORE_LOCALE_NAMES_H

#include <tesselcore/locale_items.h>

TESSEL_BEGIN_DECLS

/* The name of an id, or null with LX_STATUS_NOT_FOUND. The second form also stores the entry's
 * attributes: its variant byte << 24, its group byte << 16 and its two flag bits, 0xC000. */
const char* lxhid2name(ub4 group, ub2 id, lxglo* glo);
const char* lxphid2name(ub4 group, ub2 id, ub4* attributes, lxglo* glo);

/* The id of a name, or 0 with LX_STATUS_EXHAUSTED. In every group, a name that begins with "utf16"
 * or "ucs2" is LX_CHARSET_UTF16, and one that begins with "al16utf16le" is that set. */
ub2 lxhname2id(ub4 group, const char* name, lxglo* glo);

/* The next name of a group or of LX_ITEM_CALENDAR; null at the end. `*cursor` starts at 0. */
const char* lxhdata(ub4 group, ub4* cursor, lxglo* glo);

/* The support level of an entry, given by its name or by its slot but not both; 0 is full support.
 * An unknown entry gives 0 with LX_STATUS_NOT_FOUND. */
ub4 lxhdStatus(ub4 group, const char* name, ub2 slot, lxglo* glo);

/* Writes the language that an abbreviation ("d") stands for ("GERMAN") and returns its length, or
 * 0 if there is none. If the name and its NUL do not fit `size`, `out` is zeroed instead.
 * lxhab2f uses a table that is built in, the others the language data. */
enum { LX_ABBREVIATION_TO_NAME = 0x10000, LX_NAME_TO_ABBREVIATION = 0x20000 };
size_t lxhab2f(char* out, const char* abbreviation, size_t size);
size_t lxhdab2f(char* out, const char* abbreviation, size_t size, lxglo* glo);
size_t lxhdab2f_f2ab(char* out, const char* name, size_t size, ub4 direction, lxglo* glo);

enum {
  LX_MAP_FROM_IANA_CHARSET = 0,
  LX_MAP_TO_IANA_CHARSET = 1,
  LX_MAP_FROM_ISO_LANGUAGE = 2,
  LX_MAP_TO_ISO_LANGUAGE = 3,
  LX_MAP_FROM_ISO_TERRITORY = 4,
  LX_MAP_TO_ISO_TERRITORY = 5,
  LX_MAP_FROM_ISO_TERRITORY_3 = 6, /* the three-letter codes */
  LX_MAP_TO_ISO_TERRITORY_3 = 7,
  LX_MAP_FROM_ISO_LOCALE = 8, /* de, de_AT or de-AT to GERMAN_AUSTRIA */
  LX_MAP_TO_ISO_LOCALE = 9
};
enum { LX_MAPPED_LOCALE_SIZE = 58 };

/* Maps a name to or from an outside standard; null with LX_STATUS_NOT_FOUND on failure. The two
 * locale modes write to `out` (LX_MAPPED_LOCALE_SIZE bytes) and always return null: see the status.
 * lxhnamemap serves the other modes. The character sets have the names that hosts report, too, but
 * for "utf8": a set of ours is called so, and is not UTF-8. */
const char* lxhnmap(const char* name, char* out, ub4 mode, lxglo* glo);
const char* lxhnamemap(const char* name, ub4 mode, lxglo* glo);

/* The index of `name` among the sorted 8-byte name slots `low` to `high`, or 0xFFFFFFFF. */
ub4 lxhbsfnip(ub4 low, ub4 high, const void* slots, const char* name);

/* The ids of the named objects that the code itself knows. */
enum { LX_NAMED_BINARY_AI = 16, LX_NAMED_CASE_FOLDING = 17 };

/* A named object by its id or its name, loaded if need be; null if there is none. */
const void* lxhti2h(ub2 id, lxglo* glo);
const void* lxhtn2h(const void* name, size_t length, lxglo* glo);

/* Write the handle's locale text, or its display locale, cut to fit `size` with a NUL. Return
 * `out`, or null if `size` is 0. */
char* lxhidtolang(const lxhnd* handle, char* out, size_t size, lxglo* glo);
char* lxhid2disp(const lxhnd* handle, char* out, size_t size, lxglo* glo);

/* Sets the display locale from LANGUAGE_DIRECTION.CHARSET, the direction being LTR or RTL. LTR does
 * not turn a handle that is RTL already, as that of an Arabic locale is. Returns 0, leaving no
 * display set, unless the set has display tables. */
boolean lxhdisp(const void* text, size_t length, lxhnd* handle, lxglo* glo);

/* The layer below the handle builders. A lookup returns a slot of `list`; on a miss it returns a
 * default and sets `*not_found`, which may be null. */

/* By name. The defaults: `fallback`; slot 1 for a language; 0 for a named object. A territory is
 * the variant for `language_slot` where there is one. */
ub2 lxplget(const void* name, size_t length, const lxlobl* list, ub4* not_found);
ub2 lxptget(const void* name, size_t length, const lxlobl* list, ub2 fallback, ub2 language_slot,
            ub4* not_found);
ub2 lxpcget(const void* name, size_t length, const lxlobl* list, ub2 fallback, ub4* not_found);
ub2 lxpbget(const void* name, size_t length, const lxlobl* list, ub4* not_found);

/* A sort by name; BINARY is slot 0. `*options` receives what a suffix asks for (_CI, _AI, or UCA
 * parameters), ready for lxpsset. The second form also stores the id and, as lxphid2name does, the
 * attributes. */
ub2 lxpsget(const void* name, size_t length, const lxlobl* list, ub2 fallback, ub4* options,
            ub4* not_found);
ub2 lxpsget0(const void* name, size_t length, const lxlobl* list, ub2 fallback, ub4* options,
             ub2* id, ub4* attributes, ub4* not_found);

/* By id. A miss gives the first language, territory or character set, and 0 for other types.
 * `variant` is the language id that picks among a territory's variants. */
ub2 lxpe2i(ub2 id, const lxlobl* list, ub4 type, ub4* not_found, ub2 variant);

/* The part of a locale text that `item` names (LX_ITEM_LANGUAGE, _TERRITORY or _CHARSET, or the
 * three display items), without blanks around it. A missing part is `text` with length 0. */
const char* lxpname(const void* text, size_t length, ub4 item, size_t* part_length);

/* Put an object into a handle, with the defaults that follow from it; 0, changing nothing, if it
 * cannot be loaded. The set comes before the territory, whose separators replace those that are not
 * one unit of a new set; texts that grow in it are cut to fit. Slot 0 is the first language. */
boolean lxplset(ub2 slot, lxhnd* handle, lxglo* glo);
boolean lxptset(ub2 slot, lxhnd* handle, lxglo* glo);
boolean lxpcset(ub2 slot, lxhnd* handle, lxglo* glo);
boolean lxpsset(ub2 slot, ub4 options, lxhnd* handle, lxglo* glo);
boolean lxpdcset(ub2 slot, lxhnd* handle, lxglo* glo);

/* Loads every object that the handle names; returns 0 at the first that fails. */
boolean lxpdload(const lxhnd* handle, lxglo* glo);

/* 256 values, 1 for each byte that is a character of basic EBCDIC and 0 for the others. */
const ub4* lxpebcx(void);

TESSEL_END_DECLS

#endif
