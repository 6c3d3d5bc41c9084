/* The names of files, the paths along which they are sought, and operations on named files.
 *
 *   lfipath* path = lfimkpth(files, NULL, "/etc/shop:/opt/shop", LFI_PATH_LIST);
 *   lfiname* name = lfimknam(files, path, "prices", LFI_EXTENSION_DAT, LFI_NAME_DEFAULT_EXTENSION);
 *   if (lfilen(files, name, &size) == 0) ...       // the first prices.dat along the path
 *   lfifno(files, name);
 *   lfifpo(files, path);
 *
 * A name is sought anew by each operation until an open binds it to one file for good.
 *
 * Texts are terminated and in the character set of the file service's language (lfisni). UTF-16 is
 * converted to ASCII, or refused if it has other characters, and the texts that come back are then
 * ASCII too. Unless a comment says otherwise the result is 0, or LFI_FAILED; one that is an object
 * is NULL for a failure. */
#ifndef TESSELCORE_FILE_NAME_H
#define TESSELCORE_FILE_NAME_H

#include <tesselcore/file_service.h>

TESSEL_BEGIN_DECLS

/* The most bytes of a full name, without its terminator. */
enum { LFI_MAX_FULL_NAME = 1024 };

/* ---- Extensions ---- */

/* Some codes; lfiexts has them all. */
enum {
  LFI_EXTENSION_OF_TEXT = 0, /* whichever the name's text has */
  LFI_EXTENSION_NONE = 1,
  LFI_EXTENSION_C = 13,
  LFI_EXTENSION_DAT = 22,
  LFI_EXTENSION_LOG = 67,
  LFI_EXTENSION_VLM = 96,
  LFI_EXTENSION_TXT = 163,
  LFI_EXTENSION_COUNT = 234
};

typedef struct lfiextension {
  const char* text; /* without the dot; NULL for the first two codes */
  ub4 code;         /* the row's own index */
} lfiextension;

extern const lfiextension lfiexts[LFI_EXTENSION_COUNT];

/* A copy of an extension's text, for lfipdest() to free, or NULL. `marked` is as for lfirec(). */
char* lfiextt(lfictx* context, ub4 code, ub1* marked);
sword lfipdest(lfictx* context, void* block);

/* ---- Paths ---- */

/* What the text of a path is. */
enum {
  LFI_PATH_DIRECTORY = 1,
  /* Directories between colons. An empty one ends the list where the language is compared byte by
   * byte (LX_HANDLE_BYTEWISE_COMPARE) or in UTF-16, and elsewhere is the root. */
  LFI_PATH_LIST = 2,
  LFI_PATH_VARIABLE = 3, /* the name of a setting that holds such a list, of at most 512 bytes */
  /* Added to a kind: an open leaves this path with its name in place of a copy. See lfifno(). */
  LFI_PATH_NO_COPY = 0x4
};

/* Makes a path or, given an `existing` one, appends to that and returns it. */
lfipath* lfimkpth(lfictx* context, lfipath* existing, const void* text, ub4 kind);

/* Appends a subdirectory of `length` bytes to a path of one directory. */
sword lfipthad(lfictx* context, lfipath* path, const void* subdirectory, size_t length);

/* Frees a path. Names that use it, unless an open has given them a copy, can then only be freed. */
sword lfifpo(lfictx* context, lfipath* path);

/* Makes a path that reads its directories now, into a hash table of `table_size` slots or for 0 a
 * usual number, and tries first where it saw a file; frees such a path, which is to be done before
 * the runtime ends. */
lfipath* lfimkcache(lfictx* context, const void* text, ub4 kind, ub4 table_size);
sword lfifcache(lfictx* context, lfipath* path);

/* ---- Names ---- */

/* Which extension wins when both a code and the text give one. The last two also accept a
 * character device that has the name without the extension. */
enum {
  LFI_NAME_FORCED_EXTENSION = 1,
  LFI_NAME_DEFAULT_EXTENSION = 2,
  LFI_NAME_FORCED_EXTENSION_OR_DEVICE = 3,
  LFI_NAME_DEFAULT_EXTENSION_OR_DEVICE = 4
};

/* Makes a name from [directory/]name[.extension]. A `path`, which may be NULL, takes the place of
 * the directory. An unknown `extension` is recorded as an error and gives a name without one. */
lfiname* lfimknam(lfictx* context, lfipath* path, const void* text, ub4 extension, ub4 kind);

/* Frees a name that no open file uses. A bound name has TAKEN OVER a path that was made with
 * LFI_PATH_NO_COPY, and frees that too, unless it has been freed already. */
sword lfifno(lfictx* context, lfiname* name);

/* Gives a name that no open file uses another extension, not LFI_EXTENSION_OF_TEXT. */
sword lfichty(lfictx* context, lfiname* name, ub4 extension);

/* The parts of a bound name; each pointer may be NULL. The path is a new one, the caller's to free,
 * or NULL when there is no directory. The text stays the name's. */
sword lfieno(lfictx* context, lfiname* name, lfipath** directory, const char** text,
             ub4* extension);

/* The full name of a bound name, which lasts until the name is changed or freed; or NULL. */
const char* lfignam(lfictx* context, lfiname* name);

/* Copies the full name of the file, or that which an open would create, with its terminator. */
sword lfigfn(lfictx* context, lfiname* name, char* buffer, size_t size);

/* 0 while an open file uses the name, and else 1. */
sword lfiisop(lfictx* context, lfiname* name);

/* Seek the file. For one that exists lfiff() returns LFI_FOUND, and lfifex() returns 0. */
enum { LFI_FOUND = 1, LFI_NOT_FOUND = 2 };
sword lfiff(lfictx* context, lfiname* name, ub1* marked);
sword lfifex(lfictx* context, lfiname* name);

/* ---- Files that exist ---- */

/* The file's length in bytes, under two names; the block size that its file system prefers. */
sword lfilen(lfictx* context, lfiname* name, ub8* length);
sword lfilenn(lfictx* context, lfiname* name, ub8* length);
sword lfigblsz(lfictx* context, lfiname* name, ub4* block_size);

/* Cut a file that is not open, or extend it with zero bytes. */
sword lfitrim(lfictx* context, lfiname* name, sb8 length);
sword lfitrimn(lfictx* context, lfiname* name, sb8 length);

/* Sets the permission bits of anything but a directory. */
sword lfichmod(lfictx* context, lfiname* name, ub4 permissions);

/* Delete a file that is not open: that of a bound name; any that the effective user owns. */
sword lfidel(lfictx* context, lfiname* name);
sword lfidlb(lfictx* context, lfiname* name);

/* Copy a file that is not open, with its permission bits; rename a file. The target must not exist,
 * and goes in the last directory of its path. A failed copy leaves what was written. */
sword lfifcp(lfictx* context, lfiname* source, lfiname* target);
sword lfiren(lfictx* context, lfiname* source, lfiname* target);

TESSEL_END_DECLS

#endif
