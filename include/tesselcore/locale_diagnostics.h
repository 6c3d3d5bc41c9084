/* Checking and printing the headers of a handle's objects; the banner; the system's error texts. */
#ifndef TESSELCORE_LOCALE_DIAGNOSTICS_H
#define TESSELCORE_LOCALE_DIAGNOSTICS_H

#include <tesselcore/locale_handle.h>

TESSEL_BEGIN_DECLS

enum {
  LX_CHECK_OK = 0,
  LX_CHECK_CALLBACK_FAILED = 1,
  LX_CHECK_NOT_LOADED = 2,
  LX_CHECK_NOT_A_CHARSET = 3,
  LX_CHECK_NOT_A_LANGUAGE = 4,
  LX_CHECK_NOT_A_SORT = 5,
  LX_CHECK_OUTPUT_TOO_SMALL = 6,
  LX_CHECK_OUT_OF_MEMORY = 7
};

/* Asked before the list is read, with the bytes of a header; returns 0 if it is safe to go on. */
typedef sword (*lxhdcheckf)(const lxlobl* list, size_t header_size, const lxhnd* handle);

/* The bytes of an object header. */
size_t lxhdumpbufsz(void);

/* Copies the header of the handle's LX_OBJECT_LANGUAGE, LX_OBJECT_CHARSET or LX_OBJECT_SORT.
 * Returns LX_CHECK_*, as the next three do. */
ub4 lxhddump(void* out, size_t size, ub4 type, const lxhnd* handle, lxglo* glo);

/* Checks that those three objects are loaded and are what their slots say; `*type` is that of the
 * last one looked at. */
ub4 lxhdvld(ub2* type, lxhdcheckf check, const lxhnd* handle, lxglo* glo);

/* Writes a hexadecimal dump of `length` bytes at `header`, then the header's fields. `*size` is the
 * room, and becomes the bytes written with the NUL. A null `out` only measures. */
ub4 lxhdDumpHeaderFields(char* out, ub2* size, ub4 type, const void* header, size_t length);

/* lxhdvld and, if an object is of the wrong type, such a dump of the handle's object of the type
 * that was found. `*size` is the room, and becomes the bytes needed. A null `out` only measures. */
ub4 lxhdVldDump(char* out, size_t* size, lxhdcheckf check, const lxhnd* handle, lxglo* glo);

/* Writes a program's one-line banner with a NUL and returns its length; 0, writing nothing, if
 * `size` is too small. */
size_t lxpBanner(char* out, size_t size, const char* program, const char* first_year);

/* Writes the system's text for an errno value, NUL-terminated, in the handle's character set: in
 * the handle's language if that is also the environment's, else in English. Returns 0 if there is
 * no such text. The process's locale is not touched. */
boolean slxgmsg(sword error, void* out, size_t size, lxhnd* const* handle, lxglo* glo);

TESSEL_END_DECLS

#endif
