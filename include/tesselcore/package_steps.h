/* The steps that the package manager is made of. Programs that only load and run packages need
 * <tesselcore/packages.h> alone.
 *
 * Unless said otherwise, a step returns 0, or records an error under LPM and returns -1. `marked`
 * belongs to the public operation: it is 1 once that has marked an error, so that only the first
 * is marked. */
#ifndef TESSELCORE_PACKAGE_STEPS_H
#define TESSELCORE_PACKAGE_STEPS_H

#include <tesselcore/locks.h>
#include <tesselcore/packages.h>

TESSEL_BEGIN_DECLS

typedef struct lpmmanager lpmmanager;   /* the package manager of one runtime */
typedef struct lpmprogram lpmprogram;   /* a program context */
typedef struct lpmpackage lpmpackage;   /* a package, shared by its program contexts */
typedef struct lpmregistry lpmregistry; /* the package descriptors of one runtime */
struct lemfacility;

/* ---- Reporting ---- */

/* Records an error with the typed arguments of <tesselcore/arguments.h>, if the handle is active.
 */
void lpmprec(lpmctx* handle, struct lemfacility* facility, ub1* marked, ub4 number,
             ub4 internal_code, ...);

/* Drops the calling thread's errors to the mark, unless the handle is active. */
void lpmpce(lpmctx* handle);

/* After a package's entry: leaves one mark for the errors above `depth`, on the oldest. */
void lpmpchex(lpmctx* handle, ub4 depth, ub1* marked);

/* ---- Lists. An element begins with a link. The caller holds the mutex of a shared list. ---- */

typedef struct lpmlink {
  struct lpmlink* next;
  struct lpmlink* previous;
} lpmlink;

typedef struct lpmlist {
  lpmlink head;
  lpmlink tail;
  sltsmx mutex;
} lpmlist;

enum { LPM_FOUND = 1, LPM_NOT_FOUND = 2 };

/* Make an empty list with its mutex; append; remove. */
sword lpmllil(lpmctx* handle, lpmlist* list, ub1* marked);
sword lpmllae(lpmctx* handle, lpmlist* list, lpmlink* element, ub1* marked);
sword lpmllre(lpmctx* handle, lpmlist* list, lpmlink* element, ub1* marked);

/* Stores the element after `element`, or for NULL the first; NULL at the end. */
sword lpmllne(lpmctx* handle, lpmlist* list, lpmlink* element, lpmlink** next, ub1* marked);

/* Returns LPM_FOUND, LPM_NOT_FOUND or -1. */
sword lpmllmem(lpmctx* handle, lpmlist* list, lpmlink* element, ub1* marked);

/* ---- The stack of running program calls. These take its mutex. ---- */

typedef struct lpmcallrecord {
  lpmlink link;
  lpmprogram* caller;
  sltstid thread; /* from sltstidinit() */
} lpmcallrecord;

/* Make a stack; end one, which must be empty; push a call of the calling thread. */
sword lpmcsin(lpmctx* handle, lpmlist* stack, ub1* marked);
sword lpmcste(lpmctx* handle, lpmlist* stack, ub1* marked);
sword lpmcspu(lpmctx* handle, lpmlist* stack, lpmcallrecord* call, ub1* marked);

/* Stores the calling thread's newest call, and with `remove` takes it off. */
sword lpmcspo(lpmctx* handle, lpmlist* stack, lpmcallrecord** call, ub1 remove, ub1* marked);

/* The same without removing: returns LPM_FOUND, LPM_NOT_FOUND or -1. */
sword lpmcsmem(lpmctx* handle, lpmlist* stack, lpmcallrecord** call, ub1* marked);

/* ---- Program contexts and packages. The caller holds the manager's program mutex. ---- */

/* Makes a program context with its heap, file and error contexts. Unless `package` is NULL, it is
 * one of the package `name`, which is found or made. The handle of a private one is followed by
 * the pointer `handle`. `block_size` is that of lpminitm(). */
sword lpmpali(lpmctx* handle, lpmmanager* manager, lpmprogram** program, lpmpackage** package,
              const char* name, size_t name_length, ub1* marked, boolean is_private,
              size_t block_size);

/* Drops a use of a program context and of its package, and frees each with its last. */
sword lpmpfin(lpmctx* handle, lpmmanager* manager, lpmprogram* program, ub1* marked);

/* Make a package; drop a use of one, storing how many are left, and unload it through `program`
 * when none is. The caller also holds the package mutex. */
sword lpmpapb(lpmctx* handle, lpmmanager* manager, lpmpackage** package, const char* name,
              size_t name_length, ub1* marked);
sword lpmpfpb(lpmctx* handle, lpmmanager* manager, lpmpackage* package, lpmprogram* program,
              ub4* remaining, ub1* marked);

/* Stores a program context's private block. */
sword lpmpglpc(lpmctx* handle, lpmmanager* manager, lpmprogram* program, void** private_block,
               ub1* marked);

/* ---- The registry and shared libraries ---- */

/* A program context's place in the registry. */
typedef struct lpmnode {
  lpmlink link;
  lpmregistry* registry;
  lpmprogram* program;
} lpmnode;

/* A package's shared library. */
typedef struct lpmlibrary {
  lpmregistry* registry;
  const char* name; /* for messages */
  void* library;    /* NULL unless it is open */
} lpmlibrary;

/* Makes (LPM_SERVICE_START) or ends the registry. */
sword slpmini(lpmctx* process, lpmregistry* registry, lpmslot* root, ub4 mode);

/* lpmapd(), with the test for duplicates optional. Without `add`, removes all descriptors. */
sword slpmadp(lpmctx* handle, lpmregistry* registry, const lpmdescriptor* table, ub4 count,
              ub4* duplicate, void* unused, sb1 check_duplicates, sb1 add);

/* Finds a package's entry function, opening its library if it has one. Records nothing. */
sword slpmloc(lpmctx* handle, lpmlibrary* library, const char* name, size_t name_length,
              lpmentry* entry);

/* Enter a program context in the registry, and take it out. */
sword slpmali(lpmctx* handle, lpmnode* node, lpmprogram* program, ub1* marked);
sword slpmfin(lpmctx* handle, lpmnode* node, ub1* marked);

/* Set up a package's library record; close its library. */
sword slpmapb(lpmctx* handle, lpmlibrary* library, ub1* marked);
sword slpmfpb(lpmctx* handle, lpmlibrary* library, ub1* marked);

/* Stores `process` in the stash of the registry's runtime. */
void slpmstor(lpmregistry* registry, lpmctx* process);

TESSEL_END_DECLS

#endif
