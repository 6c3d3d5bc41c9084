/* Files, through streams, descriptors and mappings.
 *
 *   SlosError error;
 *   char line[256];
 *   SlfStream* file = SlfFopen("hosts", "/etc", SLF_READ, 0, SLF_NAMED_FILE, &error, 0);
 *   while (file != NULL && SlfFgts(file, line, sizeof line, &error) == 0) puts(line);
 *   if (file != NULL) SlfFclose(file, &error, 0);
 *
 * A failure gives -1 or NULL and fills the OS error record; the end of a file is SLF_END_OF_FILE,
 * and no failure. A file is named by a name and a directory, which may be NULL; joined, they may
 * have 1022 bytes. A program that the host starts inherits no stream, and a descriptor only from a
 * SlfOpen() without O_CLOEXEC. Arguments called `unused` are not read. One thread at a time uses a
 * handle. After a signal handler has jumped out of a call on a stream, only that thread can use it.
 */
#ifndef TESSELCORE_OS_FILE_H
#define TESSELCORE_OS_FILE_H

#include <stdarg.h>
#include <tesselcore/os_error.h>

enum { SLF_END_OF_FILE = -2 };

/* What to open: any value but the three standard streams means the named file. */
enum {
  SLF_NAMED_FILE = 0,
  SLF_STANDARD_INPUT = 2,
  SLF_STANDARD_OUTPUT = 3,
  SLF_STANDARD_ERROR = 4
};

/* Modes of a stream. The writing modes create the file, and empty it unless they append. */
enum { SLF_READ = 0, SLF_WRITE = 1, SLF_READ_WRITE = 2 };

/* Mode flags. */
enum {
  SLF_UPDATE = 0x1, /* both read and write */
  SLF_APPEND = 0x8,
  SLF_CHECK_DIRECTORY = 0x10 /* SlfFopen2(): the directory must be named by its canonical path */
};

/* Packed flags: see packed_file.h. */
enum {
  SLF_PACKED = 0x1,        /* a file that a data library serves is read from there */
  SLF_PACKED_DEFAULT = 0x2 /* the default component, if there is one, serves every path */
};

/* An open flag of SlfOpen(), beside the system's O_* flags. */
enum { SLF_DIRECT_IO = 0x4 };

/* Who may use a file that SlfOpen() creates: 0644, 0660 and 0600, less the umask. */
enum { SLF_PERMIT_PUBLIC = 0, SLF_PERMIT_GROUP = 1, SLF_PERMIT_OWNER = 2 };

enum { SLF_QUERY_SIZE = 0 };

/* The one access of SlfMmap(), and its flags. Writes never reach the file. */
enum { SLF_MAP_ACCESS_READ = 0 };
enum { SLF_MAP_READ_ONLY = 0, SLF_MAP_WRITABLE = 2, SLF_MAP_WRITABLE_RESERVED = 3 };

enum { SLF_TEMPORARY_NAME_SIZE = 25 };

/* Bit of a handle's kind. */
enum { SLF_KIND_PACKED = 0x1 };

typedef struct SlfStream {
  void* stream; /* a FILE or an LfvFile; NULL after a close that failed */
  ub4 kind;
} SlfStream;

typedef struct SlfDescriptor {
  sb4 descriptor; /* -1 after a close that failed */
} SlfDescriptor;

typedef struct SlfMapping {
  void* address;
  size_t size;
  ub1 kind;
  struct LfvFile* packed_file;
} SlfMapping;
TESSEL_STATIC_ASSERT(sizeof(SlfStream) == 16 && sizeof(SlfMapping) == 32);

TESSEL_BEGIN_DECLS

/* Clears `buffer` and writes "directory/name.extension"; the directory and the extension may be
 * NULL. The text must leave two bytes free. Returns 0. */
int Slfgfn(const char* name, const char* directory, const char* extension, const void* unused,
           char* buffer, size_t size, SlosError* error);

/* Splits a path, less its outer blanks, into the directory with its final "/", the name up to the
 * first "." and what follows that. `version` is made empty. Each output needs room for its part and
 * a terminator. Returns 0. */
int Slfpfn(char* name, char* directory, char* extension, char* version, const char* path,
           const void* unused);

/* Opens a stream. A packed file is opened only for SLF_READ; SlfFread() and SlfFclose() work on it,
 * and the other calls fail with SLOS_BAD_HANDLE. */
SlfStream* SlfFopen(const char* name, const char* directory, ub4 mode, ub4 mode_flags, sb4 which,
                    SlosError* error, ub4 packed_flags);

/* The same for a place where others may write. Before anything is emptied, it refuses
 * (SLOS_REFUSED) a path through "..", a symbolic link, a file with a second hard link, a directory,
 * a named pipe, and a file swapped meanwhile. With a packed flag nothing is checked. */
SlfStream* SlfFopen2(const char* name, const char* directory, ub4 mode, ub4 mode_flags, sb4 which,
                     SlosError* error, ub4 packed_flags);

/* Closes a stream, unless it is a standard one, and frees the handle. Returns 0. After a failure
 * the stream is closed all the same, and a second call frees the handle. */
int SlfFclose(SlfStream* stream, SlosError* error, ub4 unused);

/* As fflush(), fgets(), fputc(), setbuf() and setvbuf(), but they return 0. Flush no stream into
 * which another byte than the last one read has been pushed back: a byte may then be read twice. */
int SlfFflush(SlfStream* stream, SlosError* error);
int SlfFgts(SlfStream* stream, char* buffer, ub4 size, SlosError* error);
int SlfFptc(SlfStream* stream, ub4 character, SlosError* error);
int SlfSetbuf(SlfStream* stream, char* buffer);
int SlfSetvbuf(SlfStream* stream, char* buffer, ub4 mode, size_t size, SlosError* error);

/* As fgetc(), ungetc(), fputs(), fprintf() and vfprintf(), with their results. */
int SlfFgtc(SlfStream* stream, SlosError* error);
int SlfUngtc(SlfStream* stream, ub4 character, SlosError* error);
int SlfFpts(SlfStream* stream, const char* text, SlosError* error);
int SlfFprintf(SlfStream* stream, SlosError* error, ub4 unused, const char* format, ...);
int SlfVfprintf(SlfStream* stream, const char* format, va_list arguments, SlosError* error);

/* Scans as slmxdoscan() does (scan.h); its result of -1 is a failure. */
int SlfFscanf(SlfStream* stream, SlosError* error, ub4 unused, const char* format, ...);

/* Move up to `count` bytes and return how many. Signals do not cut reading short. Unless the stream
 * has no buffer, a write takes all the bytes or fails. With a failure, as on a full disk or where a
 * handler that does not restart system calls ends a write to a pipe, what is buffered is lost. */
sb8 SlfFread(SlfStream* stream, void* buffer, size_t count, SlosError* error);
sb8 SlfFwrite(SlfStream* stream, const void* buffer, size_t count, SlosError* error);

/* Set the position, from SEEK_SET, SEEK_CUR or SEEK_END, and return 0; a `negate` of 1 turns the
 * offset round. Tell the position. Each pair is one function. */
int SlfFseek(SlfStream* stream, ub4 whence, sb8 offset, ub1 negate, SlosError* error);
int SlfFseekn(SlfStream* stream, ub4 whence, sb8 offset, ub1 negate, SlosError* error);
sb8 SlfFtell(SlfStream* stream, SlosError* error);
sb8 SlfFtelln(SlfStream* stream, SlosError* error);

/* Opens a descriptor with both sets of O_* flags; `flags` may hold SLF_DIRECT_IO. */
SlfDescriptor* SlfOpen(const char* name, const char* directory, ub4 flags, ub4 more_flags,
                       sb4 which, ub4 permission_kind, SlosError* error, ub4 unused);

/* As SlfFclose(); the descriptors 0 to 2 stay open. */
int SlfClose(SlfDescriptor* file, SlosError* error);

/* As read() and write(), with their results. */
sb8 SlfRead(SlfDescriptor* file, void* buffer, ub4 count, SlosError* error);
sb8 SlfWrite(SlfDescriptor* file, const void* buffer, ub4 count, SlosError* error);

/* As SlfFseek() and fsync(). Return 0. */
int SlfLseek(SlfDescriptor* file, ub4 whence, sb8 offset, ub1 negate, SlosError* error);
int SlfLseekn(SlfDescriptor* file, ub4 whence, sb8 offset, ub1 negate, SlosError* error);
int SlfFsync(SlfDescriptor* file, SlosError* error);

/* As access(), remove() and rename(). Return 0. */
int SlfAccess(const char* name, const char* directory, ub4 mode, SlosError* error, ub4 unused);
int SlfRemove(const char* name, const char* directory, SlosError* error, ub4 unused);
int SlfRename(const char* old_name, const char* old_directory, const char* new_name,
              const char* new_directory, SlosError* error, ub4 unused);

/* Give a file's size in bytes and return 0. Another query returns -1 without a report. */
int SlfStat(const char* name, const char* directory, ub8* answer, ub4 query, SlosError* error,
            ub4 unused);
int SlfStatn(const char* name, const char* directory, ub8* answer, ub4 query, SlosError* error,
             ub4 unused);

/* Creates a file in /var/tmp, open for reading and writing, and writes its path to `name`, which
 * has SLF_TEMPORARY_NAME_SIZE bytes. The caller removes it. */
SlfStream* SlfTmpfile2(char* name, SlosError* error);

/* Writes such a path that is free at the moment. Returns 0. */
int SlfTmpnam(char* name, SlosError* error, ub4 unused);

/* Creates a file without a name, which goes when it is closed. */
SlfStream* SlfTmpfile(SlosError* error);

/* Maps a whole file, which must not be empty, and gives its address, its size in bytes and the
 * handle. A file of at most 4 MiB is copied. Whoever cuts a larger one while it is mapped ends the
 * process. A packed file can only be SLF_MAP_READ_ONLY. Returns 0. */
int SlfMmap(const char* name, const char* directory, sb4 access, ub4 flags, void** address,
            size_t* size, SlfMapping** mapping, ub4 unused, SlosError* error, ub4 packed_flags);

/* Unmaps a file and returns 0; fails for a packed file. The handle is freed either way. */
int SlfMunmap(SlfMapping* mapping, SlosError* error);

TESSEL_END_DECLS

#endif
