/* The two records in which the platform layer reports a failure, and their texts.
 *
 *   SlosError error;
 *   if (SlfRemove("old.log", "/tmp", &error, 0) != 0)
 *     printf("%s at %s (errno %d)\n", error.call, error.location, error.os_error);
 */
#ifndef TESSELCORE_OS_ERROR_H
#define TESSELCORE_OS_ERROR_H

#include <tesselcore/types.h>

/* Classes of failure: SlosError.code. The directory calls have classes of their own. */
enum {
  SLOS_INTERNAL = -1,
  SLOS_THREAD_SERVICE = -2, /* a thread or clock service failed, or a lock timed out */
  SLOS_PERMISSION_DENIED = -3,
  SLOS_BAD_HANDLE = -4,
  SLOS_NO_SUCH_FILE = -5,
  SLOS_NO_SPACE = -6,
  SLOS_LIBRARY_NOT_ACCESSIBLE = -7,
  SLOS_OTHER = -8,   /* any other failure of the system, or no memory */
  SLOS_REFUSED = -9, /* a check of the library refused the call */
  SLOS_SCAN_FAILED = -10,
  SLOS_NAME_TOO_LONG = -11,
  SLOS_NO_DIRECT_IO = -14
};

/* The OS error record. The caller owns it; a call fills it only when it fails. */
typedef struct SlosError {
  sb4 code;             /* the class of failure */
  char call[33];        /* what failed: "open failed" */
  char location[13];    /* the site that reports it: "SlfFopen1" */
  char other_info[161]; /* further text, where the site has any */
  sb4 os_error;         /* errno, or 0 when the failure is the library's own */
} SlosError;
TESSEL_STATIC_ASSERT(sizeof(SlosError) == 216);
TESSEL_STATIC_ASSERT(offsetof(SlosError, location) == 37);
TESSEL_STATIC_ASSERT(offsetof(SlosError, other_info) == 50);
TESSEL_STATIC_ASSERT(offsetof(SlosError, os_error) == 212);

/* The exception payload: the report of the clock, the sleeps, the base table, logical names and
 * the signal layer, and the body of an exception record. */
typedef struct SlosPayload {
  ub4 code;      /* 0, or a code named in the header of the call */
  sb4 os_error;  /* errno, or 0 */
  ub8 values[4]; /* their meaning depends on the code */
} SlosPayload;
TESSEL_STATIC_ASSERT(sizeof(SlosPayload) == 40);

TESSEL_BEGIN_DECLS

/* Each sets the fields that it is given and leaves the others; slosFillInt() also sets the code to
 * SLOS_INTERNAL and the error number to 0. Texts are cut to their fields and terminated. A NULL
 * record is ignored, so a caller that wants no report may pass NULL to any platform call but
 * SldirOpen() and SldirCount(). */
void slosFillErr(SlosError* error, sb4 code, sb4 os_error, const char* call, const char* location);
void slosFillInt(SlosError* error, const char* location);
void slosOtherInfo(SlosError* error, const char* text);

/* Writes `os_error` in decimal, cut to `size` - 1 characters and terminated. */
void slosDep2String(sb4 os_error, char* buffer, size_t size);

/* Writes the system's message for `os_error`, cut to `size` - 1 characters and terminated. When the
 * system has none, nothing is written: slzerrstr() returns NULL in place of `buffer`, and
 * slosDep2Mesg() 0 in place of 1. */
char* slzerrstr(ub4 os_error, char* buffer, sb8 size);
boolean slosDep2Mesg(ub4 os_error, char* buffer, size_t size);

/* Describes a payload: a line for its error number, when that is above 0, and one for each of its
 * first three values that is not 0. The text has no final line feed, is cut to `size` - 1 bytes and
 * is terminated. Returns its length; for a NULL payload, 0 with the buffer untouched. */
size_t slcgems(const SlosPayload* payload, char* buffer, size_t size);

TESSEL_END_DECLS

#endif
