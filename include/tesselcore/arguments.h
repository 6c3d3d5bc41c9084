/* Typed arguments, as the formatter and the error manager take them: pairs of a type code and a
 * value, ended by LSFEND. Most values are passed by address.
 *
 *   ub4 line = 12;
 *   lsfp(formatter, text, sizeof text, "%s:%d", LSFTXTP, "a.c", LSFUB4, &line, LSFEND);
 *
 * A list holds copies of up to LSF_MAX_ARGUMENTS of them. This header has the lists as error
 * records keep them; <tesselcore/formatter.h> has the forms that work on a formatter context. */
#ifndef TESSELCORE_ARGUMENTS_H
#define TESSELCORE_ARGUMENTS_H

#include <stdarg.h>
#include <tesselcore/locale_handle.h>
#include <tesselcore/locks.h>
#include <tesselcore/runtime.h>

TESSEL_BEGIN_DECLS

/* The type codes, each with what follows it in a call. */
enum {
  LSFEND = 0,
  LSFIVALUE = 1,    /* sb8: the value itself, so cast it */
  LSFFVALUE = 2,    /* double */
  LSFUB1 = 3,       /* ub1* */
  LSFUB2 = 4,       /* ub2* */
  LSFUB4 = 5,       /* ub4* */
  LSFSB1 = 6,       /* sb1* */
  LSFSB2 = 7,       /* sb2* */
  LSFSB4 = 8,       /* sb4* */
  LSFEB1 = 9,       /* a pointer to 1 byte of either sign; printed as unsigned */
  LSFEB2 = 10,      /* the same of 2 bytes */
  LSFEB4 = 11,      /* the same of 4 bytes */
  LSFUWORD = 12,    /* uword* */
  LSFSWORD = 13,    /* sword* */
  LSFEWORD = 14,    /* as LSFEB4 */
  LSFSIZET = 15,    /* size_t* */
  LSFFLT = 16,      /* how LSFFLTP is stored; not for calls */
  LSFFLTP = 17,     /* float* */
  LSFDBL = 19,      /* how LSFDBLP is stored; not for calls */
  LSFDBLP = 20,     /* double* */
  LSFTXT = 22,      /* char*: one character */
  LSFDVOID = 23,    /* void*: the pointer itself */
  LSFTXTP = 25,     /* char*: a zero-terminated text; UTF-16 in the formatter's UTF-16 mode */
  LSFBUFLN = 27,    /* void*, ub8* byte count */
  LSFBIGBUFLN = 28, /* void*, sb8* byte count; cannot be printed */
  LSFTXTLN = 30,    /* char*, ub8* most bytes: a text that may end earlier, at a zero */
  LSFTXTDP = 31,    /* char*, ub8* most display columns; not read on once they are full */
  LSFBIGTXTLN = 32, /* char*, sb8* most bytes; cannot be printed */
  LSFBIGDPTXT = 33, /* the same */
  LSFFUNCP = 35,    /* a function pointer */
  LSFSBIG_VLM = 36, /* sb8* */
  LSFUBIG_VLM = 37, /* ub8* */
  LSF_NO_TYPE = 38, /* the result of a failure; not for calls */
  LSFSB8 = 39,      /* sb8* */
  LSFUB8 = 40,      /* ub8* */
  LSFVLMNUM = 41    /* ub1* NUMBER, size_t length; not copied, so it must outlive the list */
};

#define LSF_MAX_ARGUMENTS 30

/* One argument. An integer's own bytes are at the start of `value`, and the rest is zero. */
typedef struct lsfarg {
  ub4 type;
  union {
    ub8 bits;
    double real;
    float single;
    const void* pointer;
  } value;
  /* LSFTXTP: bytes with the terminator; LSFTXTDP: columns; other texts and buffers: bytes. */
  ub8 length;
} lsfarg;

TESSEL_STATIC_ASSERT(sizeof(lsfarg) == 24);

typedef struct lwsfdlist {
  ub8 reserved[2];
  lsfarg* entries; /* ended by one of the type LSFEND */
  sltsmx mutex;
} lwsfdlist;

/* The language in which text arguments are read; lwemsll() and lempsll() fill one. */
typedef struct lwsfdbinding {
  sltsctx* threads;
  lxhnd* language;
  lxglo* global_area;
  boolean utf16; /* needs `formatter` */
  struct lsfctx* formatter;
} lwsfdbinding;

/* What the list operations store in *status when they fail; success leaves it as it is. */
enum {
  LWSFD_OUT_OF_MEMORY = 0,
  LWSFD_ARGUMENT_ZERO = 1,
  LWSFD_NOTHING_TO_INSERT = 2,
  LWSFD_TOO_MANY = 3,
  LWSFD_OVERFLOW = 4,
  LWSFD_BEYOND_END = 5,
  LWSFD_LIST_NEEDED = 6,
  LWSFD_NEGATIVE_LENGTH = 7,
  LWSFD_NULL_LIST = 8,
  LWSFD_BAD_POSITION = 9,
  LWSFD_UNKNOWN_TYPE = 10,
  LWSFD_OK = 11
};

#define LSF_NO_LIST (-17)

/* Lists and their copies come from system memory; `process` is not used and may be NULL. */

/* Makes a list, or returns NULL. lwsfdrm() frees it and returns 0, or LSF_NO_LIST. */
lwsfdlist* lwsfdlv(lpmctx* process, const lwsfdbinding* binding, ub4* status, va_list arguments);
sword lwsfdrm(lpmctx* process, const lwsfdbinding* binding, lwsfdlist* list, ub4* status);

/* Insert one typed argument so that it becomes number `position`, counted from 1. 0 also means the
 * front; -1, or more than the count, the end. Return the list's new entries, or NULL with the list
 * unchanged. */
lsfarg* lwsfdi(lpmctx* process, const lwsfdbinding* binding, lwsfdlist* list, sb4 position,
               ub4* status, ...);
lsfarg* lwsfdiv(lpmctx* process, const lwsfdbinding* binding, lwsfdlist* list, sb4 position,
                ub4* status, va_list arguments);

/* The number of arguments. */
ub4 lwsfdcnt(const lwsfdlist* list, ub4* unused);

/* The type of entry `index`, counted from 0, with the addresses of its value and length fields
 * (NULL for LSFFUNCP). Beyond the end: LSF_NO_TYPE and NULLs. */
ub4 lwsfdg(const lwsfdlist* list, ub4 index, void** value, ub8** length, ub4* status);

/* Argument `number`, counted from 1, as an integer. LSFEB* and LSFEWORD count as signed, a NUMBER
 * gives its first byte, and what is not an integer gives 0. */
sb8 lwsfdval(const lsfarg* entries, ub4 number, ub4* status);

/* Lock and unlock a list that threads share. The other operations take no lock. */
void lwsfdal(sltsctx* threads, lwsfdlist* list, ub4* unused);
void lwsfdrl(sltsctx* threads, lwsfdlist* list, ub4* unused);

/* Reads arguments, with copies, into `entries` until LSFEND, which is stored but not counted, or
 * until there are `maximum`. Returns the last type code, or LSF_NO_TYPE for a failure. The *count
 * entries are the caller's, to free with lwsfder(). */
ub4 lwsfdsev(lpmctx* process, const lwsfdbinding* binding, lsfarg* entries, ub4* status,
             ub4 maximum, ub4* count, va_list arguments);

/* Frees one entry's copy and clears its value and length. Returns its type, or LSF_NO_TYPE. */
ub4 lwsfder(lpmctx* process, void* unused, lsfarg* entry, ub4* status);

TESSEL_END_DECLS

#endif
