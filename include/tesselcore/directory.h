/* Directories.
 *
 *   SldirHandle* directory;
 *   SldirEntry entries[16];
 *   int count;
 *   if (SldirOpen("/tmp", &directory, &error) != 0) return;
 *   while ((count = SldirRead(&directory, entries, 16, &error)) > 0) ...
 *   SldirClose(&directory, &error);
 *
 * A failure is returned as one of the codes below, which is also the code of the OS error record.
 * One thread at a time uses a handle. */
#ifndef TESSELCORE_DIRECTORY_H
#define TESSELCORE_DIRECTORY_H

#include <tesselcore/os_error.h>

enum {
  SLDIR_FAILED = -1, /* a bad argument, no memory, or a path that is not canonical */
  SLDIR_END = -2,    /* no failure: the record is not filled */
  SLDIR_PERMISSION_DENIED = -3,
  SLDIR_NOT_A_DIRECTORY = -4,
  SLDIR_NOT_FOUND = -5,
  SLDIR_BAD_STREAM_AT_CLOSE = -6,
  SLDIR_NAME_TOO_LONG = -7,
  SLDIR_OTHER = -8,
  SLDIR_BAD_STREAM = -9,
  SLDIR_OVERFLOW = -10
};

enum {
  SLDIR_TYPE_FIFO = 0x1000,
  SLDIR_TYPE_CHARACTER_DEVICE = 0x2000,
  SLDIR_TYPE_DIRECTORY = 0x4000,
  SLDIR_TYPE_BLOCK_DEVICE = 0x6000,
  SLDIR_TYPE_FILE = 0x8000,
  SLDIR_TYPE_SYMBOLIC_LINK = 0xA000,
  SLDIR_TYPE_SOCKET = 0xC000
};
#define SLDIR_TYPE_OTHER 0xFFFFFFFFu

/* A symbolic link is described itself, not its target. */
typedef struct SldirEntry {
  char name[1024];
  ub8 size;        /* in bytes */
  ub4 permissions; /* the nine bits of chmod, 0777 at most */
  ub4 type;
} SldirEntry;
TESSEL_STATIC_ASSERT(sizeof(SldirEntry) == 1040);

typedef struct SldirHandle SldirHandle;

TESSEL_BEGIN_DECLS

/* Opens a directory. Returns 0. This call and SldirCount() fail for a NULL `error`. */
int SldirOpen(const char* path, SldirHandle** directory, SlosError* error);

/* Fills up to `count` entries, in the system's order and with "." and ".." among them. Returns how
 * many, or SLDIR_END when none was left. */
int SldirRead(SldirHandle** directory, SldirEntry* entries, ub4 count, SlosError* error);

/* Counts all entries, without moving the handle on. Returns 0. */
int SldirCount(SldirHandle** directory, ub8* count, SlosError* error);

/* Closes a directory, frees the handle, sets it to NULL and returns 0. After a failure the
 * directory is closed all the same, and a second call does the rest. */
int SldirClose(SldirHandle** directory, SlosError* error);

/* Returns 0 for a path that, extra slashes apart, is canonical: absolute, and through no symbolic
 * link, "." or "..". */
int SldirPthChk(const char* path, SlosError* error);

TESSEL_END_DECLS

#endif
