/* Buffered files.
 *
 *   lfictx* files = lpminit()->files->context;
 *   lfiname* name = lfimknam(files, NULL, "notes.txt", 0, LFI_NAME_DEFAULT_EXTENSION);
 *   lfifile* file = lfifini(files, LFIOPTY_INPUT, LFIOPTY_SEQUENTIAL, LFIRF_TEXT, 1024, 0, NULL);
 *   if (lfiopn(files, file, name) == 0) {
 *     while ((length = lfird(files, file, line, sizeof line)) >= 0) use(line, length);
 *     if (length != LFI_END_OF_FILE) report();  // a line too long, after which one may go on, say
 *   }
 *   lficls(files, file);
 *   lfifno(files, name);
 *
 * The record format chooses one of four modes:
 *   text     LFIRF_TEXT: one line a call, without its line feed
 *   line     LFIRF_TEXT with LFILRF_FORCE_NL or LFILRF_WR_ASIS, and the standard streams of lfisvc:
 *            a stream of bytes in which every line, the last too, ends in a line feed
 *   record   LFIRF_RECORD: whole records of the block size
 *   block    LFIRF_BLOCK: any bytes
 * Lines are in the character set of the file service's language (lfisni). A line and its line feed
 * must fit the block size; a longer one is an error, after which reading goes on at the next line.
 * Standard input delivers such a line in pieces, of which only the last has a line feed, and the
 * other standard streams take it. A line feed ends its line whatever comes before it, even the
 * start of a character that was cut.
 *
 * After a fork each process has a position of its own in a regular file, unless that is written
 * sequentially or in block mode: then they share one.
 *
 * Threads may share a file until it is closed. Any call can be where a cancelled thread ends, even
 * a write that only fills a buffer: a lock that the host holds then needs a cleanup handler. One
 * that is cancelled in a call leaves the file usable, but what the call was moving, buffered bytes
 * of others included, may be lost or written twice. So does one whose signal handler jumps out of a
 * call that waits for the system, though a standard stream or a file in block mode may then stay
 * locked for other threads. A jump from elsewhere in a call can leave the file's buffer in disorder
 * and, once the process has had a second thread, the file locked for good.
 *
 * Unless a comment says otherwise the result is 0, or LFI_FAILED.
 *
 * The rest of the family:
 *
 *   file_name.h      names, search paths, and operations on named files
 *   file_service.h   the contexts, their language and their errors
 *   os_file.h        plain streams, descriptors and mappings, without the runtime
 *   directory.h      directories, without the runtime
 *   url_retrieval.h  reading what a URL names; url.h has the texts of URLs
 */
#ifndef TESSELCORE_FILE_H
#define TESSELCORE_FILE_H

#include <tesselcore/file_name.h>

TESSEL_BEGIN_DECLS

/* The open type: input, output, both (with random access) or append, and options. All but plain
 * output need a file that exists. */
enum {
  LFIOPTY_INPUT = 0x1,
  LFIOPTY_OUTPUT = 0x2,
  LFIOPTY_OVERWRITE = 0x4, /* output: may empty a file that exists */
  /* Output: replaces a regular file that exists, by way of <full name>.temp; through a symbolic
   * link, the file that it leads to. The old content stays until a close succeeds, which it does
   * not once a write has failed, even for a line too long. The new file has the owner, the group
   * and the permissions of the old; a group that it cannot keep leaves no rights to another. */
  LFIOPTY_PROT = 0x8,
  LFIOPTY_APPEND = 0x10,
  LFIOPTY_SYNC = 0x20,    /* a write to the system waits for the disk */
  LFIOPTY_DELETE = 0x40,  /* accepted for plain output, and has no effect */
  LFIOPTY_RAW = 0x80,     /* records of one byte, with random access */
  LFIOPTY_NOLINK = 0x100, /* refuses a symbolic link, a file with several names, and a pipe */
  LFIOPTY_DIRECT = 0x200, /* block mode: no buffer in this process */
  LFIOPTY_CLOEXEC = 0x400,
  LFILOPTY_NODIRECT = 0x800,
  LFIOPTY_REALPATH = 0x1000, /* the directory must be absolute, and through no link, "." or ".." */

  LFILOPTY_PROT = LFIOPTY_PROT,
  LFILOPTY_DELETE = LFIOPTY_DELETE,
  LFILOPTY_DIRECT = LFIOPTY_DIRECT
};

/* The access; 0 is sequential. Random access is for records and blocks. */
enum { LFIOPTY_SEQUENTIAL = 0x1, LFIOPTY_RANDOM = 0x2 };

/* The record format; 0 is text. */
enum {
  LFIRF_RECORD = 0x1,
  LFIRF_TEXT = 0x2,
  LFIRF_STDSTREAM = 0x4, /* of the standard streams; not for callers */
  LFILRF_FORCE_NL = 0x8, /* input: line mode */
  LFILRF_RD_ASIS = 0x10, /* input: a text line keeps its line feed, and may come in pieces */
  LFILRF_WR_ASIS = 0x20, /* output: line mode */
  LFIRF_BLOCK = 0x40,

  LFIRF_RD_ASIS = LFILRF_RD_ASIS
};

enum { LFI_DEFAULT_BLOCK_SIZE = 270, LFI_MAX_BLOCK_SIZE = 10000000 };

#define LFI_END_OF_FILE (-1)

/* ---- Opening and closing ---- */

/* Make a file object, or return NULL when the options conflict. A `block_size` of 0 is the default.
 * The object only keeps `caller_value` and 15 bytes of `caller_text`, which may be NULL. */
lfifile* lfifini(lfictx* context, ub2 open_type, ub2 access, ub2 record_format, ub8 block_size,
                 ub4 caller_value, const char* caller_text);
lfifile* lfilini(lfictx* context, ub2 open_type, ub2 access, ub2 record_format, ub2 block_size,
                 ub4 caller_value, const char* caller_text);

/* Opens the named file, or creates it in the first directory of the name's path, and binds the
 * name, which must outlive the use. After a failure the object may be opened again. */
sword lfiopn(lfictx* context, lfifile* file, lfiname* name);

/* Closes a file, if it is open, and frees its object, also when the result is a failure. lfiabt()
 * discards what was written under LFIOPTY_PROT. Both leave a standard stream alone. */
sword lficls(lfictx* context, lfifile* file);
sword lfiabt(lfictx* context, lfifile* file);

/* The arguments of lfifini() and lfimknam() for a new, empty file. The path stays the caller's. */
typedef struct lficreation {
  ub8 block_size;
  ub4 caller_value;
  const char* caller_text;
  lfipath* path;
  const void* name;
  ub4 extension;
  ub4 kind;
  ub4 permissions; /* read by lficrtwp() only; 0 is 0666; the umask applies */
} lficreation;

typedef struct lfishortcreation {
  ub2 block_size;
  ub4 caller_value;
  const char* caller_text;
  lfipath* path;
  const void* name;
  ub4 extension;
  ub4 kind;
} lfishortcreation;

/* Create an empty file, which must not exist. */
sword lficrt(lfictx* context, const lficreation* creation);
sword lficrtwp(lfictx* context, const lficreation* creation);
sword lficr(lfictx* context, const lfishortcreation* creation);

/* ---- Reading and writing ---- */

/* Reads up to `length` bytes, with no terminator, and returns how many, LFI_END_OF_FILE or
 * LFI_FAILED. What comes before a failure is returned first, and the failure by the next call. A
 * text line that does not fit fails and waits for the next call. Reading standard input flushes the
 * two other streams first. */
sb8 lfird(lfictx* context, lfifile* file, void* buffer, sb8 length);

/* Returns the bytes that it took, or LFI_FAILED; in block mode LFI_END_OF_FILE from when a read has
 * met the end until the next lfiskb(). Text mode gives the system each line at once; for speed,
 * open with LFILRF_WR_ASIS, which gathers lines that come with their line feeds. There a line that
 * is too long fails the call, but the lines beside it are written.
 *
 * On a full disk, text and line mode refuse what has no room: that call fails, and may be repeated
 * later. What earlier calls brought is kept for the next write or flush. Of a call with more bytes
 * than the block size, some first lines may have been written.
 *
 * Block mode and the standard streams write through the C library. A full disk, or a signal without
 * SA_RESTART as it waits for a full pipe, makes it drop what it has gathered, also from earlier
 * calls. Once a write has failed in block mode, lficls() fails as well. */
sb8 lfiwr(lfictx* context, lfifile* file, const void* data, sb8 length);

/* The same with the result cut to 32 bits. */
sb8 lfioldrd_OBSOLETE(lfictx* context, lfifile* file, void* buffer, sb8 length);
sb8 lfioldwr_OBSOLETE(lfictx* context, lfifile* file, const void* data, sb8 length);

/* Hands what has been written to the system, except for a file's unfinished line. */
sword lfiflu(lfictx* context, lfifile* file);

/* ---- Positions ---- */

enum { LFI_FROM_START = 0, LFI_FROM_POSITION = 1, LFI_FROM_END = 2 };
enum { LFI_BACKWARD = 0, LFI_FORWARD = 1 };

/* Block mode with random access: move by `distance` bytes. */
sword lfiskb(lfictx* context, lfifile* file, ub4 origin, ub8 distance, sb1 direction);
sword lfiskbn(lfictx* context, lfifile* file, ub4 origin, ub8 distance, sb1 direction);

/* Block mode: the position in bytes. */
sword lfitell(lfictx* context, lfifile* file, ub8* position);
sword lfitelln(lfictx* context, lfifile* file, ub8* position);

/* Record mode with random access: moves to a record, counted from 0. A write beyond the end fills
 * the gap with zero bytes. */
sword lfilsek(lfictx* context, lfifile* file, ub8 record);

TESSEL_END_DECLS

#endif
