/* Message files: the numbered texts of a product's facility, in the caller's language.
 *
 *   lmshnd messages;
 *   ub8 size;
 *   lmsaicmt(&messages, NULL, "ZAZEVUV", "LMM", NULL, &language, &glo, &size, NULL, NULL, 0, NULL);
 *   lmsagbf(&messages, 34, text, sizeof text);
 *   lmsatrm(&messages);
 *
 * A file is named <facility><language abbreviation>.msb and lies in <product>/mesg below
 * VELMAR_HOME, all in lower case; <tesselcore/message_compiler.h> writes such files. A message has
 * a text, an auxiliary number and perhaps a class, which is a list of short names. A lookup never
 * fails: what the primary file lacks is sought in the English fallback file, and what that lacks
 * too yields a text that says so. No lookup allocates. All sizes are in bytes. */
#ifndef TESSELCORE_MESSAGES_H
#define TESSELCORE_MESSAGES_H

#include <tesselcore/charset.h>
#include <tesselcore/locale_handle.h>
#include <tesselcore/locks.h>
#include <tesselcore/message_io.h>

TESSEL_BEGIN_DECLS

enum {
  LMS_MAX_NUMBER = 131070,
  LMS_MAX_TEXT_SIZE = 493, /* as stored, in the file's character set */
  LMS_MAX_CLASS_SIZE = 256,
  LMS_TEXT_BUFFER_SIZE = 256
};

/* The outcome of the last open or lookup. */
enum {
  LMS_STATUS_FOUND = 0,
  LMS_STATUS_NO_FILE = 1,
  LMS_STATUS_NOT_FOUND = 2,
  LMS_STATUS_FOUND_IN_FALLBACK = 3,
  LMS_STATUS_BAD_FILE = 4 /* a file was rejected, or a block could not be read */
};

/* The state of the primary file's messages, or of its classes. */
enum {
  LMS_PART_CLOSED = 0,
  LMS_PART_NO_FILE = 1,
  LMS_PART_OPEN = 2,
  LMS_PART_CACHED = 3 /* every block is in the cache */
};

/* The blocks of the messages, or of the classes, in one half of a file's numbers. */
typedef struct lmsblocks {
  ub4 index;
  ub4 data;
} lmsblocks;

/* The cache slots that hold blocks of messages, or of classes, the most recently used first. */
typedef struct lmslists {
  struct lmsslot* data;
  struct lmsslot* index;
} lmslists;

/* A lock that its holder may take again. */
typedef struct lmslock {
  sltsmx mutex;
  sltstid owner;
  ub4 depth;
} lmslock;

/* A message handle, in the caller's memory. Callers read `auxiliary_number` and `status`. */
typedef struct lmshnd {
  const void* product;
  const void* facility;
  ub2 target_charset; /* the id of the set of delivered texts; 0 after lxumsicmt() */
  ub2 ascii_charset;
  ub2 text_charset; /* of the primary file */
  lxglo* glo;
  const lxhnd* language; /* set by lxumsicmt() only, whose names are UTF-16 */
  ub4 auxiliary_number;  /* of the message found last; 0 after a miss */
  ub4 status;            /* LMS_STATUS_* */

  ub1 message_state; /* LMS_PART_* */
  ub1 class_state;
  ub1 no_fallback;
  ub1 in_fallback; /* 1 while a lookup works in the fallback file */
  slmsfile primary;
  slmsfile fallback;

  lmsblocks lower_messages; /* this and its like: of the primary file */
  lmslists cached_messages;
  struct lmscbuf* cache;
  lmsblocks upper_messages;
  ub2 fallback_charset;
  ub2 fallback_format;
  lmsblocks fallback_blocks[2][2]; /* lower, upper half; messages, classes */
  lmsblocks lower_classes;
  lmslists cached_classes;
  lmsblocks upper_classes;

  sltsctx* threads; /* NULL: the handle takes no locks */
  lmslock cache_lock;
  lmslock text_lock;
  SltsPr lookup_lock;

  ub2 format; /* of the primary file */
  char text[LMS_TEXT_BUFFER_SIZE];
} lmshnd;

TESSEL_STATIC_ASSERT(sizeof(lmshnd) == 560);
TESSEL_STATIC_ASSERT(offsetof(lmshnd, auxiliary_number) == 40);
TESSEL_STATIC_ASSERT(offsetof(lmshnd, status) == 44);

/* ---- Opening and closing ---- */

/* Opens the messages of a facility, in `directory` or for NULL below the install root. The primary
 * file is the first usable one of: `path`, or for NULL the file of the language; the file of the
 * language that lms_fblang names for it; the English file. Beside either of the first two, the
 * English file is opened as the fallback. The status is LMS_STATUS_NO_FILE when there is none,
 * and when one of these files is there but lacks a descriptor or memory to be opened now.
 *
 * Texts are delivered in the character set of `language`. The two names and `glo` must outlive the
 * handle. Stores the sizes of the caches that would hold all messages and all classes, or 0; either
 * pointer may be NULL. With `threads` 1 an opened handle gets locks, so that threads may share it,
 * and *thread_failure, unless NULL, becomes 0, or 1 when it has to do without. Lookups use `glo`,
 * so let a shared handle have one to itself. Threads take turns at a shared handle; those that look
 * up much fare better with one each.
 *
 * Returns the handle, which can be used, and is to be closed, whatever its status. */
lmshnd* lmsaicmt(lmshnd* handle, const char* directory, const char* product, const char* facility,
                 void* reserved, const lxhnd* language, lxglo* glo, ub8* message_cache_size,
                 ub8* class_cache_size, const char* path, ub1 threads, ub1* thread_failure);

/* Closes a handle and clears it. Its cache may be freed afterwards. */
void lmsatrm(lmshnd* handle);

/* Return the length of the path of the language's own file, which need not exist, or 0 when there
 * is no such path. It is copied, with a terminator, if it fits. `directory` may be NULL. */
size_t lmsatp(const char* product, const char* facility, const lxhnd* language, lxglo* glo,
              char* out, size_t size);
size_t lmsatd(const char* directory, const char* product, const char* facility,
              const lxhnd* language, lxglo* glo, char* out, size_t size);

/* Languages without files of their own and, row by row, those whose files they use: as
 * abbreviations, and as names. Each table ends with NULL. */
extern const char* const lms_fblang[8];
extern const char* const lms_pmlang[8];
extern const char* const lms_vlm_fblang[8];
extern const char* const lms_vlm_pmlang[8];

/* Looks a language up in those tables, in any letter case, and writes its partner with a
 * terminator. Returns the length, or 0: with LX_STATUS_OUTPUT_TOO_SMALL when that is the reason. */
enum { LMS_BY_ABBREVIATION = 0, LMS_BY_NAME = 1 };
size_t lxFbLang(char* out, size_t size, const char* language, size_t length, ub1 table, lxglo* glo);

/* ---- The cache: memory of the caller's that keeps blocks of the primary file ---- */

enum { LMS_CACHE_HEADER_SIZE = 136 };
enum { LMS_CACHE_WHOLE_BLOCKS = 0, LMS_CACHE_SINGLE_ENTRIES = 1 };

/* Prepare `size` bytes, at any address, as a cache. If they do not hold the header, and for
 * lmsaci1() the `reserve` too, the first byte becomes "X" and the buffer is never attached. With a
 * size of 0 nothing is written, so do not attach that. */
void lmsacin(void* cache, size_t size, ub4 mode);
void lmsaci1(void* cache, size_t size, size_t reserve, ub4 mode);

/* Attach such a cache to a handle that has just been opened. lmsacbn() caches messages only;
 * lmsacb() keeps `class_size` bytes for classes, and marks the buffer "X" if it lacks them. To
 * prime is to load whole blocks now. When all blocks of both kinds are loaded, the primary file is
 * closed. After a read error the handle goes on without the cache. */
void lmsacbn(lmshnd* handle, void* cache, ub4 prime);
void lmsacb(lmshnd* handle, void* cache, ub4 prime_messages, ub4 prime_classes, size_t class_size);

/* ---- Lookup ---- */

/* Writes the text of a message, or one that says why there is none, terminated and if need be cut
 * between two characters, and returns it. For a NULL `out` the text, of at most 255 bytes, is in
 * the handle's own buffer until the next lookup; threads that share a handle therefore each need an
 * `out`. */
char* lmsagbf(lmshnd* handle, ub4 number, char* out, size_t size);

/* The same, and stores this lookup's auxiliary number and status unless their pointers are NULL.
 * With a `class_out` it also copies the message's class, unconverted and cut to `class_size`: names
 * that each end in a zero byte, *name_count of them, which is 0 when there is no class. */
char* lmsagbcmt(lmshnd* handle, ub4 number, char* out, size_t size, ub2* name_count,
                char* class_out, size_t class_size, ub4* auxiliary_number, ub4* status);

/* ---- The same in UTF-16, in the machine's byte order ---- */

/* lmsaicmt() for names in UTF-16, all of ASCII, on the global area of `language`. */
lmshnd* lxumsicmt(lmshnd* handle, const lxuchar* directory, const lxuchar* product,
                  const lxuchar* facility, const lxhnd* language, ub8* message_cache_size,
                  ub8* class_cache_size, const lxuchar* path, ub1 threads, ub1* thread_failure);

/* lmsagbcmt() with the text and the class in UTF-16; sizes are still in bytes. One more zero unit
 * follows the class if there is room. A read error counts as LMS_STATUS_NOT_FOUND. */
lxuchar* lxumsgbcmt(lmshnd* handle, ub4 number, lxuchar* out, size_t size, ub2* name_count,
                    lxuchar* class_out, size_t class_size, ub4* auxiliary_number, ub4* status);

/* Converts a terminated UTF-16 text into `charset`, cut to fit with a zero byte after it. Returns
 * `out`, or NULL for a NULL text. */
char* lxumsu2t(char* out, const lxcsobj* charset, size_t size, const lxuchar* text, lxglo* glo);

TESSEL_END_DECLS

#endif
