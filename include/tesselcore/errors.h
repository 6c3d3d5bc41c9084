/* The error manager: recording errors, reading them back as sentences, and throwing them.
 *
 *   lemctx* errors = lpminit()->errors->context;
 *   lemfacility* facility = lemfaa(errors, NULL, "SHOP", "ORD", 600, 601);
 *   lemrec(errors, facility, 12, LEM_SEVERITY_ERROR, LSFTXTP, "tea", LSFEND);
 *   lemgem(errors, 1, text, sizeof text);          // "ORD-00012: no more tea"
 *
 * Each thread has its own stack of records, which stay until they are read or cleared;
 * <tesselcore/error_environment.h> explains positions, marks and barriers. Given a NULL context or
 * facility, an operation does nothing and returns its failure value. The manager records its own
 * failures under the facility LEM: always in the context that lpminit() starts, and in one of the
 * caller's while the `active` flag of its handle is 1. */
#ifndef TESSELCORE_ERRORS_H
#define TESSELCORE_ERRORS_H

#include <setjmp.h>
#include <tesselcore/error_environment.h>

TESSEL_BEGIN_DECLS

/* The messages of the facility LEM. */
enum {
  LEM_ERROR_BAD_ARGUMENT = 30,
  LEM_ERROR_CALL_FAILED = 31,
  LEM_ERROR_UNAVAILABLE = 32,
  LEM_ERROR_OTHER = 33,
  LEM_ERROR_INTERNAL = 900,
  LEM_ERROR_FATAL = 901
};

/* A caller's hooks; `user` is the word that the context was started with. A context uses the
 * first, and a facility whose owner is such a block uses the last. Either may be NULL. */
typedef struct lemhooks {
  /* The number to try, or 0, when the file lacks `number`. Must return, load no package, and leave
   * the errors that were there. */
  ub4 (*other_number)(void* user, ub4 number);
  void* reserved[2];
  /* Called before each throw. */
  void (*on_throw)(void* user, ub4 frame_count, ub4 value);
} lemhooks;

/* A place to catch errors, in the catching function's own stack frame:
 *
 *   lemframe frame;
 *   if (setjmp(frame.jump) == 0) {
 *     lemptfs(errors->frames, &frame);
 *     work();                              // may call lemsec()
 *   } else {
 *     report(errors);
 *   }
 *   lemptfr(errors->frames, &frame);
 */
typedef struct lemframe {
  struct lemframe* outer;
  jmp_buf jump;
} lemframe;

/* A context's frames. They are not locked: one thread at a time uses them. */
typedef struct lemframes {
  lemframe* top;
  ub4 count;
  struct lemctx* context;
} lemframes;

/* An error context. Callers read `frames`, and may fill *hooks and set `message_directory`. */
typedef struct lemctx {
  lemframes* frames;
  lemhooks* hooks;
  struct lemstate* state;
  struct lemshared* shared;
  lemslot* service;
  const char* message_directory; /* NULL: message files are under VELMAR_HOME */
} lemctx;

TESSEL_STATIC_ASSERT(sizeof(lemctx) == 48);
TESSEL_STATIC_ASSERT(sizeof(lemhooks) == 32);

/* ---- Contexts. All program contexts share one; these make more. ---- */

/* sizeof(lemctx). */
size_t lemctxsz(void);

/* Start a context in the caller's memory and return it, or NULL. It has an environment of its own
 * in the language of `locale` (NULL: of NLS_LANG), unless lempint() is given one. `hooks` and
 * `global_area` may be NULL and stay the caller's. End it with lemfre() before the runtime ends. */
lemctx* lemini(lemctx* context, lpmctx* handle, lemhooks* hooks, void* user, const char* locale);
lemctx* leminit(lemctx* context, lpmctx* handle, lemhooks* hooks, void* user, const char* locale,
                void* unused, lxglo* global_area);
lemctx* lempint(lemctx* context, lpmctx* handle, lemhooks* hooks, void* user, const char* locale,
                lwemenv* environment, lxglo* global_area);
void lemfre(lemctx* context);

/* Sets the language of texts to a copy of `language`, or for NULL to that of NLS_LANG, unless there
 * is no memory for its data. Arguments that were recorded before are not converted to its character
 * set. */
void lemsli(lemctx* context, const lxhnd* language);

/* Gives each message file opened from now on a cache of `size` bytes, filled at once if `prime`. */
void lemsmc(lemctx* context, size_t size, boolean prime);

/* As lwemfaa() and lwemfaf(), but that the latter returns 1 for a NULL argument. */
lemfacility* lemfaa(lemctx* context, void* owner, const char* product, const char* name,
                    ub4 internal_number, ub4 fatal_number);
sb8 lemfaf(lemctx* context, lemfacility* facility);

/* ---- Recording. Nothing is recorded when memory runs out. ---- */

/* Record message `number` with the typed arguments of <tesselcore/arguments.h>. */
void lemrec(lemctx* context, lemfacility* facility, ub4 number, ub4 severity, ...);
void lemrev(lemctx* context, lemfacility* facility, ub4 number, ub4 severity, va_list arguments);

/* Record the facility's internal error, with `code`, not 0, before the typed arguments. */
void lemric(lemctx* context, lemfacility* facility, ub4 code, ub4 severity, ...);
void lemriv(lemctx* context, lemfacility* facility, ub4 code, ub4 severity, va_list arguments);

/* Records an exception. */
void lemprsc(lemctx* context, lemfacility* facility, const SlosPayload* payload);

/* ---- Texts ---- */

/* Writes the text of the record at a positive position, cut to size - 1 bytes and terminated, and
 * returns its length, or 0. A message reads "FAC-00012: " and its text from the product's message
 * file, which is a format for lsfpd(); if the arguments do not suit it, they are listed behind it.
 * When the file or the message is missing, the text says so and lists the arguments, and LEM
 * records are added, which move the others to higher positions: to read them all, use lembem(). A
 * text is at most 767 bytes long. */
size_t lemgem(lemctx* context, sb4 position, char* buffer, ub4 size);

/* The same at any position. */
ub4 lempgem(lemctx* context, sb4 position, char* buffer, sb4 size);

/* With `all`, writes the texts of all the calling thread's records, the newest first, each ended
 * by a line feed; without, it is lemgem() of the newest. Returns the length. */
ub4 lembem(lemctx* context, boolean all, char* buffer, sb4 size);

/* ---- Reading and trimming: the lwem* operations of the same names, for positive positions. ----
 */

ub4 lemged(lemctx* context);
ub4 lemgec(lemctx* context, sb4 position);
ub4 lemget(lemctx* context, sb4 position);
ub4 lemgsv(lemctx* context, sb4 position);
SlosPayload* lemgse(lemctx* context, sb4 position);
lwsfdlist* lemgep(lemctx* context, sb4 position);
ub4 lemgia(lemctx* context, sb4 position);
ub4 lemgnp(lemctx* context, sb4 position, ub4 number, void** value);

/* These two return 0 in place of -1. */
sb4 lemgef(lemctx* context, sb4 position, char* buffer, sb4 size);
sb4 lemgpd(lemctx* context, sb4 position, char* buffer, sb4 size);

/* Delete one record, or all of the thread's; mark the newest; unmark; drop to the mark. */
void lemdec(lemctx* context, sb4 position);
void lemces(lemctx* context);
void lemmrk(lemctx* context);
void lemcmk(lemctx* context);
void lemdtm(lemctx* context);

/* Set a barrier; remove one; reset; remove one and reset. */
void lempbas(lemctx* context);
void lempbar(lemctx* context);
void lempres2(lemctx* context);
void lempres(lemctx* context);

/* The position of the newest record, from position `from` on and whatever the barriers, that has
 * this product, facility and number; or -1. */
sb4 lemchk(lemctx* context, const char* product, const char* facility, ub4 number, sb4 from);

/* ---- Frames and throwing ----
 *
 * A throw pops the top frame and jumps to it; setjmp() returns the thrown value. With no frame it
 * records LEM_ERROR_INTERNAL and RETURNS, as it does after a bad argument. Most operations come in
 * two forms: on a context's frames, and on the context. */

/* Empties `frames` and ties it to the context. */
void lemfri(lemctx* context, lemframes* frames);

/* Push a frame; pop it if it is the top one. */
void lemptfs(lemframes* frames, lemframe* frame);
void lempfrs(lemctx* context, lemframe* frame);
void lemptfr(lemframes* frames, lemframe* frame);
void lempfrr(lemctx* context, lemframe* frame);

/* Throw a value without recording anything. The first two take a NULL facility; lemmic() refuses
 * a code of 0. */
void lemptpo(lemframes* frames, lemfacility* facility, ub4 value, ub4* marked);
void lempop(lemctx* context, lemfacility* facility, ub4 value);
void lemmec(lemframes* frames, lemfacility* facility, ub4 number);
void lemmic(lemframes* frames, lemfacility* facility, ub4 code);

/* Record a message and throw its number. */
void lemtec(lemframes* frames, lemfacility* facility, ub4 number, ub4 severity, ...);
void lemtev(lemframes* frames, lemfacility* facility, ub4 number, ub4 severity, va_list arguments);
void lemsec(lemctx* context, lemfacility* facility, ub4 number, ub4 severity, ...);
void lemsev(lemctx* context, lemfacility* facility, ub4 number, ub4 severity, va_list arguments);

/* Record the facility's internal error and throw its code; neither it nor the severity is 0. */
void lemtic(lemframes* frames, lemfacility* facility, ub4 code, ub4 severity, ...);
void lemtiv(lemframes* frames, lemfacility* facility, ub4 code, ub4 severity, va_list arguments);
void lemsic(lemctx* context, lemfacility* facility, ub4 code, ub4 severity, ...);
void lemsiv(lemctx* context, lemfacility* facility, ub4 code, ub4 severity, va_list arguments);

/* Fatal errors throw the facility's fatal-error number to the outermost frame. They record it,
 * after the message `number` or the internal error `code` unless that is 0; lemmfe() records
 * nothing. */
void lemtfe(lemframes* frames, lemfacility* facility, ub4 number);
void lemfec(lemctx* context, lemfacility* facility, ub4 number);
void lemtfi(lemframes* frames, lemfacility* facility, ub4 code);
void lemfic(lemctx* context, lemfacility* facility, ub4 code);
void lemmfe(lemframes* frames, lemfacility* facility);

/* Throw the newest record's number again; without a record, an internal error of LEM. */
void lemptrs(lemframes* frames);
void lemprse(lemctx* context);

/* Report a failed assertion as the internal error `code`. Another kind is a fatal error of LEM. */
enum {
  LEM_ASSERT_FATAL = 1,
  LEM_ASSERT_THROW = 2,
  LEM_ASSERT_RECORD = 3,
  LEM_ASSERT_IGNORE = 4,
  LEM_ASSERT_OFF = 5
};
void lemtav(lemframes* frames, lemfacility* facility, ub4 code, ub4 kind, va_list arguments);
void lemtas(lemframes* frames, lemfacility* facility, ub4 code, ub4 kind, ...);
void lemasi(lemctx* context, lemfacility* facility, ub4 code, ub4 kind, ...);

/* Record an exception and return 0, or -1 when its code is 0; or record it and throw its code. */
sword lemtcr(lemframes* frames, lemfacility* facility, const SlosPayload* payload);
sword lemcrs(lemctx* context, lemfacility* facility, const SlosPayload* payload);
void lemtcs(lemframes* frames, lemfacility* facility, const SlosPayload* payload);
void lemcss(lemctx* context, lemfacility* facility, const SlosPayload* payload);

/* The same for the platform layer, without the checks. */
typedef struct lemraise {
  lemctx* context;
  lemfacility* facility;
  ub1 and_throw;
} lemraise;
void slemtgp(lemframes* frames, const SlosPayload* payload, const lemraise* how);
void slemgps(lemctx* context, const SlosPayload* payload, const lemraise* how);

/* The addresses of lemrec(), lemric(), lemsec(), lemsic(), lemasi(), lemtas(), lemtec() and
 * lemtic(), in this order. */
typedef void (*lemcontextcall)(lemctx*, lemfacility*, ub4, ub4, ...);
typedef void (*lemframescall)(lemframes*, lemfacility*, ub4, ub4, ...);
lemcontextcall lempfrec(void);
lemcontextcall lempfric(void);
lemcontextcall lempfsec(void);
lemcontextcall lempfsic(void);
lemcontextcall lempfasi(void);
lemframescall lempftas(void);
lemframescall lempftec(void);
lemframescall lempftic(void);

/* ---- The manager's own steps. `marked` is 1 once the public call has marked an error. ---- */

/* The service entry, and the hooks that start and end the error context of the program context
 * `handle`. All return 0 or -1. */
sword lemrist(lpmctx* process, void* meta_block_handle, ub4 mode);
sword lemcis(lpmctx* process, lemctx** context, lpmctx* handle);
sword lemcit(lpmctx* process, lemctx* context, lpmctx* handle);

/* Records one of the manager's own errors, with typed arguments. */
void lemprc(lemctx* context, lemfacility* facility, ub4 number, ub4 internal_code,
            const SlosPayload* payload, ub4* marked, ...);

/* Make sure that the context has a language; lempsll() also fills a binding. Return 0 or -1. */
sword lempilx(lemctx* context, ub4* marked);
sword lempsll(lemctx* context, lwsfdbinding* binding, ub4* marked);

/* Makes sure that the context has a formatter. */
void lempllp(lemctx* context, ub4* marked);

/* Writes the prefix and the unformatted text of a message, terminated, and returns the length; 0
 * when the message is missing, as the text then says. The names' sizes count their terminators. */
size_t lempgfm(lemctx* context, const char* facility, size_t facility_size, const char* product,
               size_t product_size, ub4 number, char* buffer, size_t size);

/* Find or open a message file, under VELMAR_HOME or in the context's directory. The runtime keeps
 * 24 open, so the entry is good only until the next is opened. NULL when there is no such file. */
struct lemcached* lempgmh(lemctx* context, const char* facility, size_t facility_size,
                          const char* product, size_t product_size);
struct lemcached* lempgsh(lemctx* context, const char* facility, size_t facility_size,
                          const char* product, size_t product_size);

/* Prints a notice that it does nothing else, and returns the result of slemdsp(). */
sword lemanic(void);

TESSEL_END_DECLS

#endif
