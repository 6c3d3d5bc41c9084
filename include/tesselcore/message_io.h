/* The paths of message files, and their bytes.
 *
 *   slmserr error;
 *   slmsfile file;
 *   slmsop(&error, &file, "/opt/home/shop/mesg/ordus.msb");
 *   if (error.code != 0) return;
 *   slmsrd(&error, &file, 512, block, NULL, sizeof block);
 *   slmscl(&error, &file);
 *
 * Each call clears its error record first and reports only there. One thread at a time uses a
 * file. */
#ifndef TESSELCORE_MESSAGE_IO_H
#define TESSELCORE_MESSAGE_IO_H

#include <stdio.h>
#include <tesselcore/os_error.h>

TESSEL_BEGIN_DECLS

/* The code is 0 or one of the following. */
typedef SlosPayload slmserr;

enum {
  SLMS_CREATE_FAILED = 7230,
  SLMS_FINISH_NOT_OPEN = 7231,
  SLMS_FINISH_FAILED = 7232,
  SLMS_WRITE_NOT_OPEN = 7233,
  SLMS_WRITE_SEEK_FAILED = 7234,
  SLMS_WRITE_FAILED = 7235,
  SLMS_OPEN_FAILED = 7236,
  SLMS_CLOSE_NOT_OPEN = 7237,
  SLMS_CLOSE_FAILED = 7238,
  SLMS_READ_NOT_OPEN = 7239,
  SLMS_READ_SEEK_FAILED = 7240,
  SLMS_READ_FAILED = 7241,
  SLMS_NO_PATH = 7242, /* too long, or VELMAR_HOME is not set; also the record's first value */
  SLMS_TEXT_TOO_LONG = 7400
};

/* The room for a path and its terminator. */
enum { SLMS_PATH_SIZE = 256 };

typedef struct slmsfile {
  ub4 marker; /* 0 while closed */
  union {
    int descriptor;
    struct LfvFile* packed;
    FILE* stream; /* of a file that is being written */
  } source;
} slmsfile;

/* Write a terminated path into `size` bytes: <VELMAR_HOME>/<product>/mesg/<facility><language>.msb,
 * or <directory>/<facility><language>.msb, where an empty directory is the current one. All but the
 * home and the directory is put in lower case. The product "ve2" lives in panelkit/ve2. */
void slmsbfn(slmserr* error, char* out, size_t size, const char* product, const char* facility,
             const char* language);
void slmsbdf(slmserr* error, char* out, size_t size, const char* directory, const char* facility,
             const char* language);

/* Opens a file for reading, from a data library if one serves the path; reads exactly `length`
 * bytes and then stores `buffer` in *data, unless that is NULL; closes the file. */
void slmsop(slmserr* error, slmsfile* file, const char* path);
void slmsrd(slmserr* error, slmsfile* file, ub4 offset, void* buffer, void** data, size_t length);
void slmscl(slmserr* error, slmsfile* file);

/* Creates or empties a file; writes to it; closes it. The stream is gone even if closing fails. */
void slmscr(slmserr* error, slmsfile* file, const char* path);
void slmscw(slmserr* error, slmsfile* file, ub4 offset, const void* buffer, size_t length);
void slmscc(slmserr* error, slmsfile* file);

/* Copies a text with its terminator, or nothing if they do not fit. */
void slmstr(slmserr* error, const char* text, char* out, size_t size);

/* Describes a record in `buffer`, as slcgems() does, and prints that line to standard error. */
void slmspe(const slmserr* error, char* buffer, size_t size);

TESSEL_END_DECLS

#endif
