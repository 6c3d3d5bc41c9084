/* Starting and ending the core runtime, and the public handle that leads to its services.
 *
 *   lpmctx* program = lpminit();
 *   program->active = 1;                          // have failures recorded as errors
 *   lmmctx* memory = program->memory->context;    // <tesselcore/heap.h>
 *   lemctx* errors = program->errors->context;    // <tesselcore/errors.h>
 *   ...
 *   lpmterm(program);
 *
 * Threads may race to the first start, which other modules make too when they need the runtime. The
 * end must not overlap any use. When slts_runmode is 2, each thread has a runtime of its own.
 *
 * The services, and what stands beside them:
 *
 *   heap.h          heaps
 *   errors.h        recording errors, and wording them
 *   arguments.h     the typed arguments of errors and of the formatter
 *   formatter.h     a printf for any character set
 *   messages.h      message files; message_compiler.h makes them
 *   hash_table.h    hash tables
 *   packages.h      loading and running packages
 *   file.h          buffered files
 *   parameters.h    parameters from files, arguments and the environment
 *   diaglog.h       an XML log
 *   exceptions.h    try and catch, without the runtime
 *   error_stacks.h  error stacks, without the runtime
 *   os_calls.h      the platform layer below all this
 */
#ifndef TESSELCORE_RUNTIME_H
#define TESSELCORE_RUNTIME_H

#include <tesselcore/types.h>

TESSEL_BEGIN_DECLS

/* What the slots of a public handle point at. Each leads to the program's context of a service. */
typedef struct lmmslot {
  struct lmmctx* context;
} lmmslot;

typedef struct lemslot {
  struct lemctx* context;
} lemslot;

typedef struct lpmslot {
  struct lpmprogram* context;
  ub4 reserved;
} lpmslot;

typedef struct lfislot {
  struct lfictx* context;
  void* reserved;
} lfislot;

#define LPM_HANDLE_KIND 5

/* The process record, and the public handle of a program context, which starts as a copy of it.
 * Callers read the slots and may set `active`; the rest belongs to the runtime. */
typedef struct lpmctx {
  ub8 size;
  lpmslot* program_again; /* the same as `program` */
  ub4 kind;               /* LPM_HANDLE_KIND */
  lmmslot* memory;
  lemslot* errors;
  lpmslot* program;
  lfislot* files;
  void* meta_block;
  /* Failures of heaps, packages, files and hash tables that work on this handle are recorded as
   * errors, for the host to read or clear, only while this is 1. It is 0 in the handle that
   * lpminit() returns. */
  ub1 active;
  ub1 owns_memory_handle;
  struct lwemenv* error_environment;
  struct VlmMem* memory_handle;
  /* The language arguments of lpminitm(). */
  struct lxhnd* language;
  struct lxglo* global_area;
  ub1 own_language;
} lpmctx;

TESSEL_STATIC_ASSERT(sizeof(lpmctx) == 112);
TESSEL_STATIC_ASSERT(offsetof(lpmctx, memory) == 24);
TESSEL_STATIC_ASSERT(offsetof(lpmctx, errors) == 32);
TESSEL_STATIC_ASSERT(offsetof(lpmctx, program) == 40);
TESSEL_STATIC_ASSERT(offsetof(lpmctx, files) == 48);
TESSEL_STATIC_ASSERT(offsetof(lpmctx, meta_block) == 56);
TESSEL_STATIC_ASSERT(offsetof(lpmctx, active) == 64);

/* Starts the runtime, unless it is running, and returns the handle of the main program context:
 * the same one until the runtime ends. Needs no environment and no data files. NULL when memory
 * runs out; nothing is then left started. */
lpmctx* lpminit(void);

/* lpminit() with settings, which are ignored when the runtime is running already.
 *   memory_handle   NULL, or a handle that is kept in the record and that nothing allocates from
 *   block_size      the least number of bytes that a standard heap takes from its parent, or 0
 *   language        the language of error texts and file names, or NULL
 *   global_area     the language data to use, or NULL
 *   own_language    non-zero: take at once, from the environment, whichever of the two is NULL
 * The language handle and the global area must outlive the runtime, and lemsli() changes that
 * handle. A process's first lxlinit() starts the runtime, to look for data libraries: call
 * lpmshut() between it and this call. */
lpmctx* lpminitm(struct VlmMem* memory_handle, size_t block_size, struct lxhnd* language,
                 struct lxglo* global_area, ub1 own_language);

/* Ends the runtime: runs the termination handlers, frees the main program context with its heap,
 * and stops the services. Packages must have been released and hash tables destroyed. Returns 0,
 * also when nothing was started, or -1 when a service cannot stop.
 * lpmterm() ignores its argument, and does nothing when slts_runmode is 1 or 2. A termination
 * handler may call either; under lpmpmai(), which ends its runtime itself, they do nothing. */
sword lpmterm(lpmctx* handle);
sword lpmshut(void);

/* Start a private runtime, which lpminit() never returns and lpmprterm() ends. lpmprinit() takes
 * its language from the environment. Arguments and results are those of the published forms. */
lpmctx* lpmprinit(void);
lpmctx* lpmprinitm(struct VlmMem* memory_handle, size_t unused, struct lxhnd* language,
                   struct lxglo* global_area, ub1 own_language);
sword lpmprterm(lpmctx* handle);

#define LPM_MAX_TERMINATION_HANDLERS 10

/* Has handler(argument) called when the runtime ends, the newest first. Returns 0, or -1 for a
 * NULL handler or one too many. A handler in a library that is unloaded before must not be left
 * here. Takes no lock. It must not call lpmprterm() on its own runtime. */
sword lpmatterm(lpmctx* handle, void (*handler)(void* argument), void* argument);

#define LPM_MAX_COMPONENT_NAME 16

/* Saves a pointer under a name of at most LPM_MAX_COMPONENT_NAME bytes, for the whole runtime; a
 * NULL `value` removes the name. Returns 0, or -1 when the name is too long, is in use and
 * `replace` is 0, or memory runs out. */
sword lpmsavecompctx(lpmctx* handle, const char* name, void* value, boolean replace);

/* The pointer saved under `name`, or NULL. */
void* lpmgetcompctx(lpmctx* handle, const char* name);

/* A service's entry: starts the service and fills its slot of the process record, or stops it.
 * Returns 0, or -1 for a failure or another mode. */
enum { LPM_SERVICE_START = 0, LPM_SERVICE_STOP = 1 };
typedef sword (*lpmservice)(lpmctx* process, void* meta_block_handle, ub4 mode);

/* The services in the order in which they start: memory, packages, files, errors; then NULL. */
#define LPM_SERVICE_COUNT 4
extern const lpmservice lpmiftfs[LPM_SERVICE_COUNT + 1];

/* The package manager's own service entry. */
sword lpmrist(lpmctx* process, void* meta_block_handle, ub4 mode);

typedef struct lpmservices {
  void* meta_block_handle;
  ub4 count;
  lpmservice entries[LPM_SERVICE_COUNT];
} lpmservices;

/* Fills `services` from lpmiftfs. */
void lpmpgif(void* meta_block_handle, lpmservices* services);

/* Starts a runtime with `services`, runs the package arguments[0] as a program with the other
 * count - 1 arguments, and ends the runtime. The meta-block handle comes from slslameta(). Returns
 * the program's result, -2 when the start fails or the program is not found, or -1 when a service
 * cannot stop. */
sword lpmpmai(void* meta_block_handle, const lpmservices* services, ub4 count, char** arguments);

/* Publishes a process record as the one that lpminit() finds; NULL withdraws it. */
void lpmpistoremeta(lpmctx* process);

/* These do nothing. */
void lpmstoremeta(void);
void lpmdone(void);

TESSEL_END_DECLS

#endif
