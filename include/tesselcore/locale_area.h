/* The global area: where every language-support call finds its data and leaves its outcome.
 *
 *   ub4 error;
 *   lxglo glo;
 *   lxlobl* list = lxlinit(NULL, 1, &error);   take a reference on the shared language data
 *   lxinitc(&glo, list, NULL, 0);              bind an area to it
 *   ...                                        build handles, convert, compare
 *   lxlterm(&glo);                             drop the reference
 *
 * An area belongs to one thread. The data behind it is shared: a program that uses it from several
 * threads calls lxzinit (or lpminit, which does) before it starts them. */
#ifndef TESSELCORE_LOCALE_AREA_H
#define TESSELCORE_LOCALE_AREA_H

#include <tesselcore/types.h>

TESSEL_BEGIN_DECLS

/* The outcome of a call, left in lxglo.lxgloloc.lxlocerr. Some calls, such as lxhlmod, leave an
 * earlier status there when they succeed, so clear it before a call if you are going to read it. */
enum {
  LX_STATUS_OK = 0,
  LX_STATUS_OUT_OF_MEMORY = 5,
  LX_STATUS_OUTPUT_TOO_SMALL = 6,
  LX_STATUS_BAD_CHARSET = 7,        /* unknown, or unusable for this call */
  LX_STATUS_COPIED_UNCONVERTED = 8, /* a character-set object was missing */
  LX_STATUS_UNKNOWN_ITEM = 9,
  LX_STATUS_NUMBER_OUT_OF_RANGE = 10,
  LX_STATUS_NO_NUMBER_MODE = 11,
  LX_STATUS_NO_NUMERAL = 12,
  LX_STATUS_INVALID_ARGUMENT = 13,
  LX_STATUS_EXHAUSTED = 14,     /* the input ran out, or the name is not in the list */
  LX_STATUS_STREAM_FAILED = 15, /* a read or write callback failed */
  LX_STATUS_UNREADABLE_ENVIRONMENT = 16,
  LX_STATUS_ENDS_SHIFTED = 17,
  LX_STATUS_UNKNOWN_LANGUAGE = 18,
  LX_STATUS_UNKNOWN_TERRITORY = 19,
  LX_STATUS_NOT_FOR_UTF16 = 20,
  LX_STATUS_SHORT_WRITE = 21,   /* an output callback took fewer bytes than it was given */
  LX_STATUS_BUILT_IN_DATA = 22, /* a warning: no usable boot file was found */
  LX_STATUS_LOAD_FAILED = 23,
  LX_STATUS_UNLOAD_FAILED = 24,
  LX_STATUS_BAD_STORAGE_ORDER = 25,
  LX_STATUS_NOT_FOUND = 26,
  LX_STATUS_PADDING_INCOMPLETE = 28, /* no whole blank fits the columns that remain */
  LX_STATUS_BAD_COMPARISON = 29,
  LX_STATUS_NO_ROOM_TO_RETURN = 30, /* ...to the first member of a second-generation set */
  LX_STATUS_BAD_LENGTH_SEMANTICS = 31,
  LX_STATUS_BAD_NCHAR_CONV_EXCP = 32,
  LX_STATUS_BAD_NCHAR_IMP_CONV = 33,
  LX_STATUS_CUT_CHARACTER = 34, /* the input ends inside a character */
  LX_STATUS_UNKNOWN_COLLATION = 35,
  LX_STATUS_MATCH_FAILED = 36, /* a regular-expression match was interrupted, or could not go on */
  LX_STATUS_UNKNOWN_CALENDAR = 80,
  LX_STATUS_CALENDAR_IS_GREGORIAN = 81,
  LX_STATUS_BAD_CALENDAR_DAY = 82,
  LX_STATUS_BAD_CALENDAR_MONTH = 83,
  LX_STATUS_BAD_CALENDAR_YEAR = 84,
  LX_STATUS_DATE_IN_NO_ERA = 85,
  LX_STATUS_BAD_CALENDAR_DIRECTION = 87,
  LX_STATUS_CALENDAR_DATE_FAILED = 88,
  LX_STATUS_UNKNOWN_ERA = 89,
  LX_STATUS_MISALIGNED = 500 /* 16-bit units at an odd address */
};

/* Warnings, left in lxglo.lxgloloc.lxlocwarn; they do not touch the status. */
enum {
  LX_WARNING_NONE = 0,
  LX_WARNING_REPLACED = 1000,  /* a replacement character was written */
  LX_WARNING_BYTE_ORDER = 2000 /* a byte-order mark contradicts the declared UTF-16 order */
};

/* The types of language-data objects. */
enum {
  LX_OBJECT_LANGUAGE = 0,
  LX_OBJECT_TERRITORY = 1,
  LX_OBJECT_CHARSET = 2,
  LX_OBJECT_SORT = 3,
  LX_OBJECT_NAMED = 4,
  LX_OBJECT_PROFILE = 8,  /* string preparation */
  LX_OBJECT_CALENDAR = 11 /* a calendar file, in one of the spare slots */
};

/* Loaded objects. They are read-only, and live as long as their object list. */
typedef struct lxbooth lxbooth;     /* the boot object: the directory of all others */
typedef struct lxdoh lxdoh;         /* the header that every other object begins with */
typedef struct lxdcs lxdcs;         /* a character set */
typedef struct lxdcs lxcsobj;       /* the same */
typedef struct lxsortobj lxsortobj; /* a linguistic sort */

/* An object list is an array of these: the boot object in slot 0, the object of boot entry i in
 * slot i (null until it is first needed), then LX_SPARE_SLOTS for calendar files. What follows them
 * is the library's own, so make a list only with lxlinit() or lxlcpol().
 * A slot is not an id: ids may be stored, slots mean something only within one list. */
typedef void* lxlobl;
enum { LX_SPARE_SLOTS = 7 };

/* How memory is obtained and how files become objects: six functions, each with its context. */
typedef struct lxlfn {
  void* (*lxlfnalc)(void* context, size_t bytes); /* allocate, aligned for any type */
  void* lxlfnacx;
  sword (*lxlfnfre)(void* context, void* memory); /* free; 1 for success */
  void* lxlfnfcx;
  /* Load the object file `name`, store it in list[slot] and return it; null for failure. */
  void* (*lxlfnlod)(void* context, const char* name, lxlobl* list, ub2 slot);
  void* lxlfnlcx;
  sword (*lxlfnunl)(void* context, lxlobl* slot); /* unload and empty a slot; 1 for success */
  void* lxlfnucx;
  /* Load the boot file `name`, from the profile directory (0) or the standard one (1). */
  void* (*lxlfnlbb)(void* context, const char* name, ub4 directory);
  void* lxlfnbcx;
  sword (*lxlfnubb)(void* context, void* boot); /* free the boot object; 1 for success */
  void* lxlfntcx;
} lxlfn;

/* What a conversion in pieces remembers between calls. */
typedef struct lxgst {
  ub1 lxgstsss;    /* source shift state; for an escape-switched set, the active member */
  ub1 lxgstdss;    /* destination shift state, likewise */
  ub1 lxgstslen;   /* bytes held in lxgstsrc */
  ub1 lxgstdlen;   /* bytes held in lxgstdst */
  ub1 lxgstsrst;   /* designated member of an escape-switched source */
  ub1 lxgstdrst;   /* designated member of an escape-switched destination */
  ub1 lxgstsrc[6]; /* the start of a source character that the last piece cut */
  ub1 lxgstdst[6]; /* converted bytes that did not fit the last destination */
  ub1 lxgstscs;    /* these three: the route cache of the counting converter */
  ub1 lxgstdcs;
  ub1 lxgstpcs;
  ub1 lxgstsrx[1]; /* lxgstsrc and lxgstdst continued, for the eight bytes of a UTFE pair */
  ub1 lxgstdsx[2];
} lxgst;

/* The part of an area that binds it to its data. */
typedef struct lxshr {
  lxlobl** lxshrobl; /* where the list pointer is kept: usually &lxshrrsv */
  lxlfn* lxshrcbk;
  lxlobl* lxshrrsv;
  ub1 lxshrpad[16];
} lxshr;

/* The part of an area that holds the results of the last call. Each function says which of the
 * four counts it sets. */
typedef struct lxloc {
  size_t lxlocbrd; /* bytes read */
  size_t lxlocbwr; /* bytes written */
  size_t lxloccrd; /* characters read */
  size_t lxloccwr; /* characters written */
  ub4 lxlocerr;    /* LX_STATUS_* */
  ub4 lxlocflg;    /* LX_AREA_* */
  ub2 lxlocwarn;   /* LX_WARNING_* */
  ub2 lxlocid[2];  /* the two character-set ids that lxhci2h resolved last... */
  ub2 lxlocidx[2]; /* ...their slots... */
  ub1 lxloctop;    /* ...and the entry that the next miss replaces */
  ub1 lxlocwss;    /* shift state of wide-character input */
  ub1 lxlocnss;    /* shift state of the byte stream that lxmnsg reads */
  ub1 lxlocnps;    /* shift state of the byte stream that lxmnsp writes */
  lxgst lxlocnst;
  ub1 lxloccds; /* private: what lxXmlCDataEsc remembers of the last piece */
  ub1 lxlocpad[4];
  ub1 lxlocsfs; /* private: the status of the last step that lacked language data... */
  ub4 lxlocsfc; /* ...and a count of such steps */
} lxloc;

/* Values of lxlocflg. */
#define LX_AREA_OWNS_REFERENCE 0x1u /* made by a Unicode context, which ends it with lxlterm */
#define LX_AREA_NARROW_NAMES 0x2u   /* size day and month names at one byte a character */

/* The global area, 128 bytes. lxinitc and its kin prepare it; in one that was only zeroed, no
 * name or id is found and no handle can be built, and other calls crash. It points into itself: do
 * not copy it, call lxGetGloPtr. */
typedef struct lxglo {
  lxshr lxgloshr;
  lxloc lxgloloc;
} lxglo;

TESSEL_STATIC_ASSERT(sizeof(lxglo) == 128);
TESSEL_STATIC_ASSERT(offsetof(lxglo, lxgloloc.lxlocerr) == 72);

/* Makes the lock that guards the shared data. Until it has run no lock is taken. Returns 0, or the
 * thread layer's error. Later calls do nothing. */
sword lxzinit(void);

/* Makes the lock if there is none: the work of lxzinit. Does nothing in run mode 2. */
sword slxmxinit(void);

/* Fills the empty members of `table` with the default ones and returns it; an empty free-boot
 * member becomes the free member. Null gives the default table. */
lxlfn* lxldini(lxlfn* table);

/* Loads the boot file through `table` (null: the default one) and returns a private list for it.
 * With `share` set, this is the process's shared list, loaded only if there is none yet, and the
 * caller holds a reference. `table` must outlive the list; its members must not jump out.
 * `*error` is LX_STATUS_OK, LX_STATUS_BUILT_IN_DATA (only AMERICAN_AMERICA.US7ASCII is known) or,
 * with a null result, LX_STATUS_OUT_OF_MEMORY or LX_STATUS_LOAD_FAILED (no descriptor is free); a
 * null `error` leaves it out.
 * Built-in data stays shared until its last reference goes: the next call looks for files again. */
lxlobl* lxlinit(lxlfn* table, ub4 share, ub4* error);

/* Prepares `glo` for `list` and `table`. A null table is the shared or the default one. A null list
 * borrows the shared list without a reference, or loads it with one; lxlinit's error is the status.
 * With `save`, what was given is shared from now on, but a shared list keeps its own table. */
void lxinitc(lxglo* glo, lxlobl* list, lxlfn* table, ub4 save);

/* Prepares `glo` to read its list through the caller's variable `*list_address`, which must outlive
 * it. Null takes a reference on the shared list, to be dropped with lxlterm; lxlinit's error is the
 * status. A null table is the default one. */
void lxinitsc(lxglo* glo, lxlobl** list_address, lxlfn* table);

/* Drops a reference on the shared list; the last one frees all objects. A private list is freed at
 * once, but only while a shared list exists: its owner should call lxlfterm. Call it once for each
 * lxlinit, however many areas were prepared for the list. Returns 1. */
sword lxlterm(lxglo* glo);

/* Frees the area's list now, whoever else holds it: the shared one through its own table, another
 * through the area's. Null forgets the shared list without freeing it. Returns 1; the status is
 * LX_STATUS_UNLOAD_FAILED if a callback failed. */
sword lxlfterm(lxglo* glo);

/* Whether a shared list exists. */
boolean lxlsaved(void);

/* Stores the shared list and its table (else the default table), taking no reference. Returns
 * whether a shared list exists. */
boolean lxlGetObl(lxlobl** list, lxlfn** table);

/* Copy the shared list, its table and its reference count to and from three words, for a host that
 * switches between copies of the process state. Return 0 for null, else 1. */
sword slxlstore(size_t state[3]);
sword slxlrestore(const size_t state[3]);

/* The object of `type` (LX_OBJECT_*) in `slot`, loaded now if need be. Null, with
 * LX_STATUS_LOAD_FAILED, if it cannot be had. A loaded object costs no lock. */
void* lxdgetobj(ub2 slot, ub4 type, lxglo* glo);

TESSEL_END_DECLS

#endif
