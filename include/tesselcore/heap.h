/* Heaps. A heap takes large blocks from its parent and hands out small ones; freeing a heap frees
 * all that was allocated from it.
 *
 *   lmmctx* memory = lpminit()->memory->context;
 *   lmmhp* heap = NULL;
 *   lmmhpinit(memory, &heap, lmmtophp(memory), 0, 0, __FILE__, __LINE__, lmmgetfsmfp());
 *   char* text = lmmmalloc(memory, heap, 100, 0, __FILE__, __LINE__);
 *   lmmhpfree(memory, heap, 0);
 *
 * Sizes are in bytes and blocks are aligned to 8. Threads may share a heap, but not while it is
 * made or freed. Failures are recorded under the facility LMM while the `active` flag of the
 * context's public handle is 1; the first record of each call is marked. */
#ifndef TESSELCORE_HEAP_H
#define TESSELCORE_HEAP_H

#include <tesselcore/runtime.h>

TESSEL_BEGIN_DECLS

typedef struct lmmctx lmmctx; /* a program's heap context */
typedef struct lmmhp lmmhp;   /* a heap */
struct lemfacility;

#define LMM_MAX_SIZE 0x7fffd8efu

/* The flags of the operations; other bits are ignored. */
enum {
  LMM_UNSHARED = 0x1,        /* lmmhpinit(): no mutex, for one thread at a time */
  LMM_KEEP_WHOLE = 0x1,      /* reallocation: keep all of the old block, whatever `kept` is */
  LMM_BLOCK_UNITS = 0x1f,    /* with LMM_SET_BLOCK_SIZE: a number of 8192-byte units */
  LMM_SET_BLOCK_SIZE = 0x20, /* standard model: take at least that many from the parent */
  LMM_NO_ERROR = 0x10000,    /* record no error */
  LMM_KEEP_MEMORY = 0x80000, /* lmmhpfree(), standard model: leave the memory to the parent */
  LMM_NO_MARK = 0x200000     /* record errors but mark none */
};

/* The messages of the facility LMM. */
enum {
  LMM_ERROR_INTERNAL = 3,
  LMM_ERROR_FATAL = 4,
  LMM_ERROR_BAD_ARGUMENT = 33,
  LMM_ERROR_TOO_LARGE = 34,
  LMM_ERROR_NO_THREAD_CONTEXT = 35,
  LMM_ERROR_THREAD_CONTEXT_NOT_ENDED = 36
};

/* An allocator model. Its operations run under the heap's mutex and must return; sizes are checked.
 * `marked` belongs to the public call: it is 1 once that call has marked an error. */
typedef struct lmmmodel {
  sword (*init_heap)(lmmctx* context, lmmhp* heap, void** state, ub4 flags, ub4* marked);
  sword (*free_heap)(lmmctx* context, lmmhp* heap, ub4 flags, ub4* marked);
  void* (*allocate)(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked);
  sword (*release)(lmmctx* context, lmmhp* heap, void* block, ub4 flags, ub4* marked);
  void* (*allocate_zeroed)(lmmctx* context, lmmhp* heap, size_t count, size_t size, ub4 flags,
                           ub4* marked);
  void* (*reallocate)(lmmctx* context, lmmhp* heap, void* block, size_t size, size_t kept,
                      ub4 flags, ub4* marked);
  void* (*allocate_page_aligned)(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked);
} lmmmodel;

/* How every heap begins, for a caller's own model. */
typedef struct lmmhphead {
  lmmhp* parent;
  void* state; /* what the model's init_heap() stored */
  const lmmmodel* model;
} lmmhphead;

/* The standard model, which reuses freed blocks; and the fast one, which frees nothing before the
 * whole heap. */
const lmmmodel* lmmgetstmfp(void);
const lmmmodel* lmmgetfsmfp(void);

/* The context's own heap, which lives as long as its program context; lmmhpfree() refuses it. */
lmmhp* lmmtophp(lmmctx* context);

/* Does nothing: a heap gives a block back to its parent as soon as all of it is free. */
void lmmfrthp(lmmctx* context);

/* The size of a heap's handle: 72. */
size_t lmmhpsz(void);

/* Makes a heap under `parent`. *heap is lmmhpsz() bytes of the caller's, aligned to 8, or NULL to
 * have them allocated from the parent. A NULL `model` is the standard one. Returns 0 or -1. */
sword lmmhpinit(lmmctx* context, lmmhp** heap, lmmhp* parent, ub4 flags, size_t unused,
                const char* file, ub4 line, const lmmmodel* model);

/* Frees a heap and every block in it, among them heaps under it, which must be freed first if they
 * are to leave no lock behind. Returns 0, or non-zero for a failure. */
sword lmmhpfree(lmmctx* context, lmmhp* heap, ub4 flags);

/* Allocate a block: plain, zeroed, or aligned to the system's page. NULL for a size of 0 or above
 * LMM_MAX_SIZE, or when memory runs out. The source position is not kept. */
void* lmmmalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, const char* file, ub4 line);
void* lmmcalloc(lmmctx* context, lmmhp* heap, size_t count, size_t size, ub4 flags);
void* lmmvalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags);

/* Resizes a block, keeping its first `kept` bytes and its alignment. A NULL block is allocated; a
 * size of 0 frees the block and returns NULL. A failure returns NULL and leaves the block. */
void* lmmrealloc(lmmctx* context, lmmhp* heap, void* block, size_t size, size_t kept, ub4 flags);

/* Returns 0, or non-zero for a NULL block or heap. */
sword lmmfree(lmmctx* context, lmmhp* heap, void* block, ub4 flags);

/* ---- What follows serves models and the runtime's start-up. None of it takes the mutex. ---- */

/* The standard model's operations. */
sword lmmsthinit(lmmctx* context, lmmhp* heap, void** state, ub4 flags, ub4* marked);
sword lmmsthfree(lmmctx* context, lmmhp* heap, ub4 flags, ub4* marked);
void* lmmstmalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked);
sword lmmstfree(lmmctx* context, lmmhp* heap, void* block, ub4 flags, ub4* marked);
void* lmmstcalloc(lmmctx* context, lmmhp* heap, size_t count, size_t size, ub4 flags, ub4* marked);
void* lmmstrealloc(lmmctx* context, lmmhp* heap, void* block, size_t size, size_t kept, ub4 flags,
                   ub4* marked);
void* lmmstvalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked);

/* The sizes of its classes of small blocks. */
extern const ub8 lmmstszsm[5];

/* What it takes from a parent at once, unless told otherwise: 17 pages of at least 8192 bytes. */
size_t slmmstmsr(void);

/* Does nothing. */
void slmmpreinit(void);

/* The fast model's operations; one that aligns to `alignment`, at least 8; and the one that takes
 * a new block with room for `size` bytes from the parent and returns it. */
sword lmmfshinit(lmmctx* context, lmmhp* heap, void** state, ub4 flags, ub4* marked);
sword lmmfshfree(lmmctx* context, lmmhp* heap, ub4 flags, ub4* marked);
void* lmmfsmalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked);
sword lmmfsfree(lmmctx* context, lmmhp* heap, void* block, ub4 flags, ub4* marked);
void* lmmfscalloc(lmmctx* context, lmmhp* heap, size_t count, size_t size, ub4 flags, ub4* marked);
void* lmmfsrealloc(lmmctx* context, lmmhp* heap, void* block, size_t size, size_t kept, ub4 flags,
                   ub4* marked);
void* lmmfsvalloc(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked);
void* lmmfsmemalign(lmmctx* context, lmmhp* heap, size_t alignment, size_t size, ub4 flags,
                    ub4* marked);
void* lmmfsvrt(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked);

/* Direct blocks come straight from the system but belong to a heap: lmmfree(), lmmrealloc() and
 * lmmhpfree() know them. An aligned one, with a page and 8 bytes added, is at most 65536 bytes. */
void* lmmomallocblklist(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked);
void* lmmocallocblklist(lmmctx* context, lmmhp* heap, size_t count, size_t size, ub4 flags,
                        ub4* marked);
void* lmmovallocblklist(lmmctx* context, lmmhp* heap, size_t size, ub4 flags, ub4* marked);

/* Returns 0 when the block was freed, LMM_NOT_DIRECT, or -1. */
#define LMM_NOT_DIRECT 1
sword lmmofreeblklist(lmmctx* context, lmmhp* heap, void* block, ub4 flags, ub4* marked);

/* Resizes a block. With `to_direct` a block that moves becomes a direct one. Without it, it moves
 * to the model, and a block that is not direct is left alone: NULL, with *found set to 0. */
void* lmmoreallocblklist(lmmctx* context, lmmhp* heap, void* block, size_t size, size_t kept,
                         ub4 flags, ub4* found, ub1 to_direct, ub4* marked);

/* Frees all the direct blocks of a heap. Returns 0 or -1. */
sword lmmohfreeblklist(lmmctx* context, lmmhp* heap, ub4 flags, ub4* marked);

/* Records message `number`, under `facility` on `process` when both are given and otherwise under
 * LMM on the context's handle. The typed arguments of <tesselcore/arguments.h> follow. */
void lmmorec(lpmctx* process, struct lemfacility* facility, lmmctx* context, ub4 number,
             ub4 internal_code, const void* payload, ub4* marked, ub4 flags, ...);

/* The memory manager's service entry, and the hooks that make and end the heap context of the
 * program context `handle`. All return 0 or -1. */
sword lmmrist(lpmctx* process, void* meta_block_handle, ub4 mode);
sword lmmcis(lpmctx* process, lmmctx** context, lpmctx* handle, size_t block_size);
sword lmmcit(lpmctx* process, lmmctx* unused, lpmctx* handle);

TESSEL_END_DECLS

#endif
