/* Packages: named units of code that are linked in or found in a shared library, and that are
 * either loaded for their functions or run as programs. Each gets a program context of its own.
 *
 *   static const lpmdescriptor table[] = {
 *       {"maps", 4, "lib/libmaps.so.1", 16, "mapsInit", 8, NULL, LPM_DESCRIPTOR_SHARED}};
 *   lpmapd(program, table, 1, NULL, NULL);
 *   lpmfunctions* maps = lpmloadpkg(program, "maps");
 *   ...
 *   lpmdelete(program, "maps");
 *
 * Failures are recorded under the facility LPM while the handle's `active` flag is 1. */
#ifndef TESSELCORE_PACKAGES_H
#define TESSELCORE_PACKAGES_H

#include <tesselcore/runtime.h>

TESSEL_BEGIN_DECLS

/* The messages of the facility LPM. */
enum {
  LPM_ERROR_OUT_OF_MEMORY = 2,
  LPM_ERROR_INTERNAL = 3,
  LPM_ERROR_STEP_FAILED = 4,
  LPM_ERROR_BAD_ARGUMENT = 6,
  LPM_ERROR_THREAD_OBJECT = 8,
  LPM_ERROR_CALL_CONTEXT = 10,
  LPM_ERROR_PROGRAM_NOT_FOUND = 11,
  LPM_ERROR_CONTEXT_NOT_ENDED = 12,
  LPM_ERROR_LOAD_CONTEXT = 30,
  LPM_ERROR_PACKAGE_NOT_FOUND = 31,
  LPM_ERROR_NO_PRIVATE_BLOCK = 32,
  LPM_ERROR_NO_FUNCTIONS = 33,
  LPM_ERROR_NOT_LOADED = 60,
  LPM_ERROR_COMPONENT_NOT_FOUND = 90,
  LPM_ERROR_LOOKUP_NAME_TOO_LONG = 91,
  LPM_ERROR_NO_RUNNING_CALL = 120,
  LPM_ERROR_EXIT_OUTSIDE_CALL = 121,
  LPM_ERROR_SAVE_NAME_TOO_LONG = 150,
  LPM_ERROR_COMPONENT_EXISTS = 151,
  LPM_ERROR_MEMORY_CONTEXT = 210,
  LPM_ERROR_ERROR_CONTEXT = 211,
  LPM_ERROR_FILE_CONTEXT = 212,
  LPM_ERROR_LIBRARY_NOT_CLOSED = 273
};

/* A package's entry function; 0 means success. `handle` is that of the package's own program
 * context. To load, an entry makes its private block with lpmmkpri(), unless it is given one, and
 * registers its functions with lpmarrfuncs(). A load or unload must return, not jump: other threads
 * that want this package wait for it. No thread is cancelled there. */
enum { LPM_MODE_RUN = 0, LPM_MODE_LOAD = 1, LPM_MODE_UNLOAD = 2 };
typedef sword (*lpmentry)(lpmctx* handle, void* private_block, ub4 mode, ub4 count,
                          char** arguments);

/* A function of any type; callers cast it back. */
typedef void (*lpmfunction)(void);

/* What a loaded package offers: a value of its own and `count` functions. */
typedef struct lpmfunctions {
  void* value;
  ub4 count;
  __extension__ lpmfunction functions[0];
} lpmfunctions;

TESSEL_STATIC_ASSERT(sizeof(lpmfunctions) == 16);

enum {
  LPM_DESCRIPTOR_LINKED = 0x1,       /* `entry` is the entry function */
  LPM_DESCRIPTOR_SHARED = 0x8,       /* `path` names a shared library under VELMAR_HOME */
  LPM_DESCRIPTOR_BESIDE_CORE = 0x10, /* with SHARED: in this library's directory instead */
  LPM_DESCRIPTOR_END = 0x8000        /* the row that ends a table */
};

/* Says where a package's entry function is. Under VELMAR_HOME, `path` ends in ".so." and a major
 * version, and the newest minor version of that major is opened. Lengths are in bytes. */
typedef struct lpmdescriptor {
  const char* name;
  ub4 name_length;
  const char* path;
  ub4 path_length;
  const char* symbol;
  ub4 symbol_length;
  lpmentry entry;
  ub2 flags;
} lpmdescriptor;

TESSEL_STATIC_ASSERT(sizeof(lpmdescriptor) == 64);

#define LPM_MAX_DESCRIPTORS 100
enum { LPM_DESCRIPTOR_DUPLICATE = -2, LPM_DESCRIPTORS_FULL = -3 };

/* Registers copies of `count` rows, or with a count of 0 of those before the end row: all or none.
 * Returns 0; -1 for a NULL argument or when memory runs out; LPM_DESCRIPTOR_DUPLICATE, with the
 * row's index in *duplicate unless that is NULL, for a name that is registered in any letter case;
 * or LPM_DESCRIPTORS_FULL. */
sword lpmapd(lpmctx* handle, const lpmdescriptor* table, ub4 count, ub4* duplicate, void* unused);

/* Counts a use of the package `name`, loading it for the first. Returns its functions, which live
 * until its last use is dropped; or NULL, and then a use is left only if the entry refused. */
lpmfunctions* lpmloadpkg(lpmctx* handle, const char* name);

/* Drops a use; the last unloads the package, even while it also runs as a program. Returns 0, or -1
 * when it is not loaded. */
sword lpmdelete(lpmctx* handle, const char* name);

/* For an entry function: makes the private block of `size` bytes that later calls of the entry
 * receive and that is freed with the program context. NULL when there is one, or no memory. */
void* lpmmkpri(lpmctx* handle, size_t size);

/* For an entry function: registers the package's value and copies of its functions. Later calls
 * return the first call's result. NULL when memory runs out. */
lpmfunctions* lpmarrfuncs(lpmctx* handle, void* value, sb4 count, const lpmfunction* functions);

/* Runs the package `name` in a fresh program context. Its entry receives `mode` and count + 1
 * arguments, the name first. Returns the entry's result, the status given to lpmexitprog(), or -1
 * when it could not be run. A program that throws past lpmcall() leaves its context behind, and the
 * program that catches this must end by returning, not by lpmexitprog(). */
sword lpmcall(lpmctx* handle, const char* name, ub4 mode, ub4 count, char** arguments);

/* Leaves the calling thread's running program, whose handle is given, by a long jump into
 * lpmcall(). Outside such a call it ends the process with the status 1. */
TESSEL_NORETURN void lpmexitprog(lpmctx* handle, ub4 status);

/* The descriptors that the library is built with: the formatter, "lsf". */
extern const lpmdescriptor slpmgprodstabcore[2];

/* The table that each new runtime registers, and the address of the variable that holds it. */
const lpmdescriptor* slpmgpt(void);
const lpmdescriptor** slpmggpt(void);

/* Replaces the descriptor of the executable and that table; NULL keeps one as it is. */
void sslpminit(void* executable_descriptor, const lpmdescriptor* table);

TESSEL_END_DECLS

#endif
