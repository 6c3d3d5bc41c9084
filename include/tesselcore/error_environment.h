/* The error environment: the store behind <tesselcore/errors.h>, which most callers want instead.
 *
 * Threads share an environment, but each sees only its own stack of records, which is freed some
 * time after the thread has ended. A position counts from the newest record, which is 1.
 *
 * A mark is a flag on a record: dropping to the mark deletes down to the newest marked record,
 * that one included. A barrier protects the records that exist when it is set from that and from
 * a reset. Barriers nest, and a second one hides the records under the first from positive
 * positions; the position -n is the n-th newest record whatever the barriers.
 *
 * Given a NULL environment, every operation does nothing and returns its failure value. */
#ifndef TESSELCORE_ERROR_ENVIRONMENT_H
#define TESSELCORE_ERROR_ENVIRONMENT_H

#include <tesselcore/arguments.h>
#include <tesselcore/os_error.h>

TESSEL_BEGIN_DECLS

typedef struct lwemenv lwemenv;
typedef struct lwemrecord lwemrecord;

/* The product and facility names under which a module records its errors. */
typedef struct lemfacility lemfacility;

/* The product of the library's own facilities. */
#define LEM_CORE_PRODUCT "ZAZEVUV"

/* The kinds of record. */
enum { LEM_KIND_EXCEPTION = 1, LEM_KIND_MESSAGE = 2, LEM_KIND_NONE = 3 };

/* The severities that the library uses; callers may use any other but 0. */
enum { LEM_SEVERITY_FATAL = 1, LEM_SEVERITY_INTERNAL = 2, LEM_SEVERITY_ERROR = 3 };

/* In place of a number or code that does not exist. */
#define LEM_NO_NUMBER 0xFFFFFFFFu

/* ---- The environment and its language ---- */

/* Makes an environment whose texts are in the language of `locale`, or of NLS_LANG for NULL.
 * Without a `global_area` it takes the shared language data: at once with `own_language`, otherwise
 * when it first needs it. The area must outlive it, and each thread that records errors writes to
 * it. NULL when memory runs out. */
lwemenv* lwemist(const char* locale, lxglo* global_area, ub1 own_language);

/* Frees it with the records of all threads. Returns 0 or -1. */
sword lwemdst(lwemenv* environment);

/* Makes sure that it has language data and a language handle; lwemsll() also fills a binding with
 * them. Return 0 or -1. */
sword lwemilx(lwemenv* environment);
sword lwemsll(lwemenv* environment, lwsfdbinding* binding);

/* Lends it an object list and a global area, each unless it has one; lwemglm() returns the list. */
void lwemslm(lwemenv* environment, lxlobl* objects, lxglo* global_area);
lxlobl* lwemglm(lwemenv* environment);

/* Copies the locale text, if there is one, and its terminator, as far as `size` bytes allow. */
void lwemgfl(lwemenv* environment, char* buffer, size_t size);

/* The language code is the abbreviation in the names of message files, padded with zeros.
 * lwemgin() copies at most `size` bytes of it and returns the length of the text in them, or -1;
 * lwemcln() replaces it. */
#define LEM_LANGUAGE_CODE_SIZE 4
sb4 lwemgin(lwemenv* environment, char* buffer, sb4 size);
void lwemcln(lwemenv* environment, const char* code);

/* ---- Facilities ---- */

/* Makes a facility, with copies of the names. `owner` is NULL or a lemhooks
 * (<tesselcore/errors.h>). The numbers, neither 0, are those of its messages for internal and for
 * fatal errors. */
lemfacility* lwemfaa(lwemenv* environment, void* owner, const char* product, const char* name,
                     ub4 internal_number, ub4 fatal_number);

/* Frees a facility; records made under it stay whole. Returns 0 or -1. */
sword lwemfaf(lwemenv* environment, lemfacility* facility);

/* Its internal-error number, fatal-error number (LEM_NO_NUMBER for NULL) and owner. */
ub4 lwemgie(lwemenv* environment, const lemfacility* facility);
ub4 lwemgfe(lwemenv* environment, const lemfacility* facility);
void* lwemgsf(lwemenv* environment, const lemfacility* facility);

/* ---- Recording ---- */

/* Add a record: an exception with a copy of `payload`, or without one the message `number` with
 * the typed arguments. A non-zero `internal_code` becomes the first argument, an LSFSB4. Return 0,
 * or -1 when memory runs out, for a severity of 0, a message number of 0, or the facility's
 * internal-error number without a code. */
sword lwemrec(lwemenv* environment, lemfacility* facility, ub4 number, const SlosPayload* payload,
              ub4 internal_code, ub4 severity, ...);
sword lwemrev(lwemenv* environment, lemfacility* facility, ub4 number, const SlosPayload* payload,
              ub4 internal_code, ub4 severity, va_list arguments);

/* The same with a list, or NULL. A new message record owns the list, and a refused message number
 * frees it; in every other case it stays the caller's. */
sword lwemade(lwemenv* environment, lemfacility* facility, ub4 number, const SlosPayload* payload,
              ub4 internal_code, ub4 severity, lwsfdlist* arguments);

/* Gives a message record the list, with a non-zero code inserted, in place of the one it has.
 * Returns 0, or -1 with nothing changed. */
sword lwemadp(lwemenv* environment, lwemrecord* record, ub4 internal_code, lwsfdlist* arguments);

/* ---- Reading. Pointers live as long as the record; "none" is the result without one. ---- */

/* The depth of the calling thread's newest record: 0 when it has none. */
ub4 lwemged(lwemenv* environment);

/* 0 when there is a record at the position, else -1; and that record, or NULL. */
sword lwemvep(lwemenv* environment, sb4 position);
lwemrecord* lwemgne(lwemenv* environment, sb4 position);

/* The message number or exception code (none: LEM_NO_NUMBER), the kind (LEM_KIND_NONE), and the
 * severity (0, as for an exception). */
ub4 lwemgec(lwemenv* environment, sb4 position);
ub4 lwemget(lwemenv* environment, sb4 position);
ub4 lwemgsv(lwemenv* environment, sb4 position);

/* An exception's payload and a message's arguments; NULL for the other kind. */
SlosPayload* lwemgse(lwemenv* environment, sb4 position);
lwsfdlist* lwemgep(lwemenv* environment, sb4 position);
lwsfdlist* lwemgpa(lwemenv* environment, const lwemrecord* record);

/* The type of a message's argument `number`, counted from 1, and in *value the address of its
 * value, as lwsfdg() gives them: LSF_NO_TYPE and NULL beyond the last argument. None: 0. */
ub4 lwemgnp(lwemenv* environment, sb4 position, ub4 number, void** value);

/* The internal-error code: the first argument when it is an LSFSB4, else LEM_NO_NUMBER. */
ub4 lwemgia(lwemenv* environment, sb4 position);

/* Copy the facility's or product's name and its terminator, as far as `size` bytes allow. Return
 * the bytes copied. None, or a size below 1: -1. */
sb4 lwemgef(lwemenv* environment, sb4 position, char* buffer, sb4 size);
sb4 lwemgpd(lwemenv* environment, sb4 position, char* buffer, sb4 size);

/* ---- Deleting, marks and barriers ---- */

/* Deletes one record. At a position below -1 the newer records keep their depths. */
void lwemdec(lwemenv* environment, sb4 position);

/* Deletes all of the calling thread's records, whatever the barriers. */
void lwemces(lwemenv* environment);

/* Mark a record, or the newest; tell whether one is marked (1, 0, none: -1); unmark the newest
 * marked one. */
void lwemnmk(lwemenv* environment, sb4 position);
void lwemmrk(lwemenv* environment);
sword lwemimk(lwemenv* environment, sb4 position);
void lwemcmk(lwemenv* environment);

/* Drop to the mark, which without a mark is a reset; and reset: delete down to the barrier. */
void lwemdtm(lwemenv* environment);
void lwemres(lwemenv* environment);

/* Set a barrier over the calling thread's records, and remove its newest barrier. */
void lwembas(lwemenv* environment);
void lwembar(lwemenv* environment);

/* ---- A mutex that its holder may acquire again. `owner` comes from sltstidinit(). ---- */

/* Initialise both; lwemmxi2() returns 0 or -1. */
void lwemmxi(sltsctx* threads, sltsmx* mutex, sltstid* owner);
sword lwemmxi2(sltsctx* threads, sltsmx* mutex, sltstid* owner);

/* Returns 1 when it took the mutex and 0 when the caller held it already. Pass that on to the
 * release, which unlocks only for 1. */
ub1 lwemmxa(sltsctx* threads, sltsmx* mutex, sltstid* owner);
void lwemmxr(sltsctx* threads, sltsmx* mutex, sltstid* owner, ub1 taken);

/* Writes a line to standard output; negative for a failure. */
sword slemdsp(void* unused, const char* text);

/* Does nothing. */
void lemptef(void);

TESSEL_END_DECLS

#endif
