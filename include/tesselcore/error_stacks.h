/* Stand-alone error stacks, for code that does not start the runtime. An error's code is a text,
 * and its arguments are pairs of LEK_TEXT or LEK_INTEGER and a value, ended by LEK_END.
 *
 *   lekctx stack;
 *   lektini(&stack, NULL, NULL, NULL);
 *   lekfacility* net = lektfaa(&stack, NULL, "SHOP", "NET", "internal", "fatal");
 *   lekrec(&stack, net, "refused", 3, LEK_TEXT, host, LEK_INTEGER, port, LEK_END);
 *   lektges(&stack, 1);                            // "refused"
 *
 * A context from lektini() may be shared, and each thread sees only its own records. One from
 * leksini() takes no lock and is for one thread at a time. A context remembers which it is, so the
 * other lekt* and leks* pairs differ only in name.
 *
 * Positions count from the newest record, which is 1, down to the barrier record if there is one.
 * Given a NULL context or facility, an operation does nothing and returns its failure value. */
#ifndef TESSELCORE_ERROR_STACKS_H
#define TESSELCORE_ERROR_STACKS_H

#include <tesselcore/error_environment.h>

TESSEL_BEGIN_DECLS

typedef struct lekctx {
  void* reserved;
  struct lekstate* state;
  struct lekframes* frames;
} lekctx;

typedef struct lekfacility lekfacility;
typedef struct lekrecord lekrecord;
typedef struct lekargument lekargument;

enum { LEK_END = 0, LEK_INTEGER = 1 /* sb4 */, LEK_TEXT = 2 /* char*, copied */ };

/* Start a context in the caller's memory and return it, or NULL. `locale` may be NULL. */
lekctx* lektini(lekctx* context, void* unused, void* owner, const char* locale);
lekctx* leksini(lekctx* context, void* unused, void* owner, const char* locale);

/* End it, with all records. Facilities are freed by their callers. */
void lektterm(lekctx* context);
void leksterm(lekctx* context);

/* Make a facility, with copies of the texts, or return NULL. The newest, until it is freed, is the
 * one under which the module records its own errors: "30" for a missing argument, "31" for missing
 * language data. */
lekfacility* lektfaa(lekctx* context, void* owner, const char* product, const char* name,
                     const char* internal_code, const char* fatal_code);
lekfacility* leksfaa(lekctx* context, void* owner, const char* product, const char* name,
                     const char* internal_code, const char* fatal_code);
void lektfaf(lekctx* context, lekfacility* facility);
void leksfaf(lekctx* context, lekfacility* facility);

/* Set the context's language to a copy of `language`, or for NULL to that of NLS_LANG, unless there
 * is no memory for its data. */
void lektsli(lekctx* context, const lxhnd* language);
void lekssli(lekctx* context, const lxhnd* language);

/* ---- Recording ---- */

/* Add an exception record with a copy of `os_error`, or without one a message record whose first
 * argument is `internal` if that is given. Return 0, or -1 when memory runs out, for a severity
 * below 1, a code that is NULL or "0", or the facility's internal-error code with an `internal`
 * that is NULL or "0". */
sword lekptade(lekctx* context, lekfacility* facility, const char* code, const SlosError* os_error,
               const char* internal, sb4 severity, va_list arguments);
sword lekpsade(lekctx* context, lekfacility* facility, const char* code, const SlosError* os_error,
               const char* internal, sb4 severity, va_list arguments);

/* Record a message. */
void lekrec(lekctx* context, lekfacility* facility, const char* code, sb4 severity, ...);
void lekrev(lekctx* context, lekfacility* facility, const char* code, sb4 severity,
            va_list arguments);

/* Record the facility's internal error. */
void lektric(lekctx* context, lekfacility* facility, const char* internal, sb4 severity, ...);
void leksric(lekctx* context, lekfacility* facility, const char* internal, sb4 severity, ...);
void lektriv(lekctx* context, lekfacility* facility, const char* internal, sb4 severity,
             va_list arguments);
void leksriv(lekctx* context, lekfacility* facility, const char* internal, sb4 severity,
             va_list arguments);

/* Records with severity 3; unless *marked is set, marks the record and sets it. */
void lekprc(lekctx* context, lekfacility* facility, const char* code, const char* internal,
            const SlosError* os_error, ub4* marked, ...);

/* Record an exception, which keeps no arguments. Those with a result return 0 or -1; lektcrs() and
 * lekscrs() refuse a record whose code is 0. */
typedef struct lekraise {
  lekctx* context;
  lekfacility* facility;
} lekraise;
void lekrsc(lekctx* context, lekfacility* facility, const SlosError* os_error, ...);
sword slekgps(lekctx* context, const SlosError* os_error, const lekraise* how, ...);
sword lektcrs(lekctx* context, lekfacility* facility, const SlosError* os_error);
sword lekscrs(lekctx* context, lekfacility* facility, const SlosError* os_error);

/* ---- Reading. Pointers live as long as the record; "none" is the result without one. ---- */

/* The number of records above the barrier record, or without one of all. */
ub4 lektged(lekctx* context);
ub4 leksged(lekctx* context);

/* The kind (none: LEM_KIND_NONE) and the severity (0, as for an exception). */
ub4 lektget(lekctx* context, ub4 position);
ub4 leksget(lekctx* context, ub4 position);
ub4 lektgsv(lekctx* context, ub4 position);
ub4 leksgsv(lekctx* context, ub4 position);

/* A message's code and an exception's OS error; NULL for the other kind. */
const char* lektges(lekctx* context, ub4 position);
const char* leksges(lekctx* context, ub4 position);
SlosError* lektgse(lekctx* context, ub4 position);
SlosError* leksgse(lekctx* context, ub4 position);

/* The facility's and the product's name, as lwemgef() copies them. */
sb4 lektgef(lekctx* context, ub4 position, char* buffer, sb4 size);
sb4 leksgef(lekctx* context, ub4 position, char* buffer, sb4 size);
sb4 lektgpd(lekctx* context, ub4 position, char* buffer, sb4 size);
sb4 leksgpd(lekctx* context, ub4 position, char* buffer, sb4 size);

/* The number of arguments; and the type of argument `number`, counted from 1, with the text or the
 * integer's address in *value. None: 0. */
ub4 lektgpc(lekctx* context, ub4 position);
ub4 leksgpc(lekctx* context, ub4 position);
ub4 lektgnp(lekctx* context, ub4 position, ub4 number, void** value);
ub4 leksgnp(lekctx* context, ub4 position, ub4 number, void** value);

/* The position of the newest message, from position `from` on, with these names and code; or -1.
 * The search ends at an exception, and a name of more than 9 bytes is never found. */
sb4 lektchk(lekctx* context, const char* product, const char* facility, const char* code, ub4 from);
sb4 lekschk(lekctx* context, const char* product, const char* facility, const char* code, ub4 from);

/* ---- Deleting, marks and barriers ---- */

/* Delete one record; or all of the caller's. */
void lektdec(lekctx* context, ub4 position);
void leksdec(lekctx* context, ub4 position);
void lektces(lekctx* context);
void leksces(lekctx* context);

/* Mark a record, or the newest; tell whether one is marked (1, 0, none: -1); unmark the newest
 * marked one within reach. */
void lektnmk(lekctx* context, ub4 position);
void leksnmk(lekctx* context, ub4 position);
void lekmrk(lekctx* context);
sword lektimk(lekctx* context, ub4 position);
sword leksimk(lekctx* context, ub4 position);
void lektcmk(lekctx* context);
void lekscmk(lekctx* context);

/* Delete down to the newest marked record, that one included, but never the barrier record. */
void lektdtm(lekctx* context);
void leksdtm(lekctx* context);

/* Make the newest record the barrier record; go back to the barrier before it. */
void lekptbas(lekctx* context);
void lekpsbas(lekctx* context);
void lekptbar(lekctx* context);
void lekpsbar(lekctx* context);

/* Delete down to the barrier record, that one included unless an older barrier is on it too;
 * without a barrier, all. */
void lektres(lekctx* context);
void leksres(lekctx* context);

/* ---- The module's own steps ---- */

/* Make sure that the context has language data. Return 0, or record the failure and return -1. */
sword lektilx(lekctx* context, ub4* marked);
sword leksilx(lekctx* context, ub4* marked);

/* Gives a message record new arguments: the first `length` bytes of `text`, unless that is NULL,
 * and then the pairs. Returns 0, or -1 with the record unchanged. lekpdrm() frees such a list. */
sword lekpadp(lekctx* context, lekrecord* record, const char* text, size_t length,
              va_list arguments);
void lekpdrm(lekargument* arguments);

/* lwemmxi(), lwemmxa() and lwemmxr(). */
void lekpmxi(sltsctx* threads, sltsmx* mutex, sltstid* owner);
ub1 lekpmxa(sltsctx* threads, sltsmx* mutex, sltstid* owner);
void lekpmxr(sltsctx* threads, sltsmx* mutex, sltstid* owner, ub1 taken);

TESSEL_END_DECLS

#endif
