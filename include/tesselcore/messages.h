/* Message files: the numbered texts of a product's facility, in the caller's language.
 *
 *   lmshnd file;
 *   ub8 cache_size;
 *   lmsaicmt(&file, NULL, "ZAZEVUV", "LMM", NULL, &language, &glo, &cache_size, NULL, NULL, 0,
 * NULL); if (file.status != LMS_STATUS_NO_FILE) lmsagbf(&file, 34, text, sizeof text);
 *   lmsatrm(&file);
 */
#ifndef TESSELCORE_MESSAGES_H
#define TESSELCORE_MESSAGES_H

#include <tesselcore/locale_handle.h>

TESSEL_BEGIN_DECLS

/* The outcome of the last open or lookup. */
enum {
  LMS_STATUS_FOUND = 0,
  LMS_STATUS_NO_FILE = 1,
  LMS_STATUS_NOT_FOUND = 2,
  LMS_STATUS_FOUND_IN_FALLBACK = 3,
  LMS_STATUS_BAD_FILE = 4 /* a file was rejected, or a block could not be read */
};

/* A message handle, in the caller's memory. Callers read `auxiliary_number` and `status`. */
typedef struct lmshnd {
  const char* product;
  const char* facility;
  ub2 target_charset;
  ub2 ascii_charset;
  ub2 text_charset;
  lxglo* glo;
  const lxhnd* language;
  ub4 auxiliary_number; /* of the message found last */
  ub4 status;           /* LMS_STATUS_* */
  ub8 state[64];
} lmshnd;

TESSEL_STATIC_ASSERT(sizeof(lmshnd) == 560);

/* Opens the file of the language, or of one that stands in for it, under `directory` or for NULL
 * under the install root. The names and `glo` must outlive the handle. Stores the sizes in bytes of
 * caches that would hold all messages and all classes; the latter pointer may be NULL. With
 * `threads` the handle gets locks, and *thread_failure, unless NULL, says whether that failed.
 * Returns the handle, which is to be closed whatever its status. */
lmshnd* lmsaicmt(lmshnd* handle, const char* directory, const char* product, const char* facility,
                 void* reserved, const lxhnd* language, lxglo* glo, ub8* message_cache_size,
                 ub8* class_cache_size, const char* path, ub1 threads, ub1* thread_failure);

/* Closes a handle and clears it. */
void lmsatrm(lmshnd* handle);

/* Prepares `size` bytes of the caller's as a cache. Any other mode caches whole blocks. */
enum { LMS_CACHE_SINGLE_ENTRIES = 1 };
void lmsacin(void* cache, size_t size, ub4 mode);

/* Attaches such a cache to an open handle; with `prime`, fills it now. */
void lmsacbn(lmshnd* handle, void* cache, ub4 prime);

/* Writes the terminated text of a message, or one that says why there is none, and returns it: in
 * `out`, of `size` bytes, or for NULL in the handle's own buffer. */
char* lmsagbf(lmshnd* handle, ub4 number, char* out, size_t size);

TESSEL_END_DECLS

#endif
