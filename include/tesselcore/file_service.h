/* The file layer as a service of the runtime: its contexts, its language and its errors.
 *
 *   lfictx* files = lpminit()->files->context;
 *
 * Operations return 0, or LFI_FAILED after recording an error under the facility LFI while the
 * `active` flag of the context's public handle is 1. Objects that are still there when the runtime
 * ends are closed and freed then. */
#ifndef TESSELCORE_FILE_SERVICE_H
#define TESSELCORE_FILE_SERVICE_H

#include <tesselcore/locale_handle.h>
#include <tesselcore/runtime.h>

TESSEL_BEGIN_DECLS

#define LFI_FAILED (-2)

typedef struct lfifile lfifile; /* one use of a file */
typedef struct lfiname lfiname; /* a file's name */
typedef struct lfipath lfipath; /* a list of directories */

/* What all file contexts of one runtime share. */
typedef struct lfisvc {
  lfifile* standard_input;
  lfifile* standard_output;
  lfifile* standard_error;
  struct lfisvst* state;
} lfisvc;

/* A program's file context. */
typedef struct lfictx {
  lpmctx* owner;
  lfisvc* service;
} lfictx;

/* Sets the language of file names for the whole runtime; both must outlive their use. Takes no
 * lock. Returns 0. */
sword lfisni(lfictx* context, lxhnd* language, lxglo* global_area);

/* Records message `number` with the typed arguments of <tesselcore/arguments.h>. Unless *marked is
 * set, it marks the record and sets it. */
void lfirec(lfictx* context, ub1* marked, ub4 number, ub4 secondary_code, ...);

/* The service entry, and the hooks that make and end the file context of the program context
 * `handle`. All return 0 or -1. */
sword lfirist(lpmctx* process, void* unused, ub4 mode);
sword lficis(lpmctx* process, lfictx** context, lpmctx* handle);
sword lficit(lpmctx* process, lfictx* context, lpmctx* handle);

TESSEL_END_DECLS

#endif
