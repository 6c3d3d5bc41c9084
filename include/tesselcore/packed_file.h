/* Packed files: data files that a compact installation keeps inside a shared library.
 *
 * A component is a directory right below the home, such as "nls". Once it is registered and bound
 * to a data library, or to a function of the caller's, the paths below it are served from memory:
 *
 *   lfvSetOHome("/opt/home");
 *   lfvini(LFV_MODE_LIBRARY, "nls", "kxtfull", NULL, 0);
 *   if (lfvIsVfsMode(path, LFV_BY_PATH, 0)) file = lfvopen(path, &error, 0);
 *
 * A data library is the package `name`, in lib<name>.so beside this library, with the entry
 * function <name>Init; its first function is an LfvLookup. Components are never removed. In run
 * mode SLTS_RUN_PER_THREAD each thread has its own home and components. */
#ifndef TESSELCORE_PACKED_FILE_H
#define TESSELCORE_PACKED_FILE_H

#include <tesselcore/os_error.h>

/* Who serves a component. */
enum {
  LFV_MODE_FILE_SYSTEM = 0,
  LFV_MODE_LIBRARY = 2,
  LFV_MODE_UNKNOWN = 3, /* no such component */
  LFV_MODE_CALLER = 4
};

/* What a query is given: a path below the home, or a component's name in lower case. */
enum { LFV_BY_PATH = 0, LFV_BY_COMPONENT = 1, LFV_BY_PRODUCT = 2 };

enum {
  LFV_USE_DEFAULT = 0x1,        /* the default component, if there is one, answers for all */
  LFV_MAKE_DEFAULT = 0x2,       /* registration: becomes the default, unless there is one */
  LFV_MAKE_CALLER_DEFAULT = 0x8 /* registration: becomes the default for lfvTZFileName() */
};

enum {
  LFV_ERROR_NO_THREAD_CONTEXT = 24311,
  LFV_ERROR_NO_MEMORY = 24319, /* or no descriptor: a later try may succeed */
  LFV_ERROR_REFUSED = 24440    /* a name too long or taken; the package manager failed */
};

enum { LFV_END_OF_FILE = -2 };
enum { LFV_SEEK_FROM_START = 0, LFV_SEEK_FROM_POSITION = 1 };
enum { LFV_ZONE_FILE_SMALL = 1, LFV_ZONE_FILE_LARGE = 2 };
enum { LFV_LIST_NOT_FOUND = -5, LFV_LIST_DUPLICATE = -9 };
enum { LFV_NAME_SIZE = 1024 };

/* Returns a file's bytes, which must stay where they are, and sets `*size`; or NULL. `path` is in
 * lower case and begins with the component. For a NULL path and a `*size` of 1 it returns an array
 * of the names of the two time-zone files, or NULL. */
typedef const void* (*LfvLookup)(const char* path, ub4* size);

typedef struct LfvFile {
  ub4 size;
  ub4 position;
  const ub1* data;
} LfvFile;

/* A component, or a data library. */
typedef struct LfvRecord {
  char name[LFV_NAME_SIZE];
  struct LfvRecord* next;
  ub1 mode;
  struct lpmfunctions* package; /* LFV_MODE_LIBRARY; of no use once the runtime has ended */
  LfvLookup lookup;             /* the library's or the caller's; NULL when there is neither */
  char package_name[LFV_NAME_SIZE];
} LfvRecord;

TESSEL_BEGIN_DECLS

/* Sets the home, before any path is asked for: to VELMAR_HOME or, when that is not set, to `home`,
 * which is then put in the environment too. Returns 0, or LFV_ERROR_REFUSED above 1023 bytes. */
int lfvSetOHome(const char* home);

/* Whether the home is set; whether the layer is switched off. */
boolean lfvIsOHSet(void);
boolean lfvIsDefault(void);

/* LFV_MODE_FILE_SYSTEM switches the layer off for good. Any other mode registers the standard
 * components with the standard data libraries, "dbkern" as the default. Returns as lfvini1(). */
int lfvinit(ub1 mode);

/* Registers a component, unless it is known already. LFV_MODE_CALLER binds it to `lookup`.
 * LFV_MODE_LIBRARY binds it to the first there is of `package` (at most 31 characters), `lookup`
 * and the other packages, or else leaves it to the file system. Returns 0 or an LFV_ERROR_* code.
 */
int lfvini1(ub1 mode, const char* component, const char* package, LfvLookup lookup,
            const char* const* other_packages, ub4 other_count, ub4 flags);

/* The same, with "kxtlang" as the other package. */
int lfvini2(ub1 mode, const char* component, const char* package, LfvLookup lookup,
            const char* unused, ub4 flags);
int lfvini(ub1 mode, const char* component, const char* package, LfvLookup lookup, ub4 flags);

/* The mode of a component, and whether that mode serves it from memory. `kind` is an LFV_BY_*. */
int lfvtyp(const char* name, ub4 kind, ub4 flags);
boolean lfvIsVfsMode(const char* name, ub4 kind, ub4 flags);

/* LFV_MODE_LIBRARY when a data library serves the component "zazevuv", else 0. */
int lfvtype(void);

/* Writes the name of a component's package, or an empty text, cut and terminated. Returns 0. */
int lfvpkgname(const char* component, char* buffer, size_t size);

/* Writes the name of an LFV_ZONE_FILE_* of the default component or, without one, of "zazevuv",
 * cut and terminated. Returns 0 or -1. */
int lfvTZFileName(char* buffer, size_t size, ub2 which);

/* Opens a file without copying it. NULL with `error` filled means that the file or memory is
 * lacking; with `error` untouched, that the path is not served. */
LfvFile* lfvopen(const char* path, SlosError* error, ub4 flags);

/* Copies up to `count` bytes and returns how many, or LFV_END_OF_FILE for none. */
sb4 lfvread(LfvFile* file, void* buffer, ub4 count);

/* Moves to a byte of the file (its end is not one). Returns 0, or -1 with `error` filled. */
int lfvseek(LfvFile* file, SlosError* error, ub4 offset, ub1 whence);

/* The position in bytes from the start of the file. */
ub4 lfvpos(const LfvFile* file);

/* Frees the handle. Returns 0. */
int lfvclose(LfvFile* file);

/* Lists of records, given by their first. Insertion appends to a list that is not empty, and
 * refuses a name that is there in any case of letters; the other two match names exactly. They
 * return 0 or an LFV_LIST_* code. */
int lfvtlinsert(LfvRecord* list, LfvRecord* record);
int lfvtlsearch(LfvRecord* list, const char* name, LfvRecord** record);
int lfvtlremove(LfvRecord** list, const char* name, LfvRecord** record);

/* The layer's allocator, for data libraries: ssMemMalloc() and its companions. */
void* slfvMalloc(size_t size);
void* slfvCalloc(size_t count, size_t size);
void* slfvRealloc(void* block, size_t size);
void slfvFree(void* block);

TESSEL_END_DECLS

#endif
