/* Finding, reading and mapping time-zone files.
 *
 *   ub4 size;
 *   if (ldigtzd(&size) != 0) return;
 *   ltzfile* zones = malloc(size);
 *   if (zones != NULL && ldirtzd(zones, &size) == 0) ...
 *   free(zones);
 *
 * The files are timezlrg_N.dat (every zone) and timezone_N.dat (the common ones), where N is the
 * version of their rules, in zazevuv/zoneinfo under VELMAR_HOME or in a data library. The default
 * file is the one that VLM_TZFILE names, or else the newest large one. A path has at most 255
 * bytes. Nothing is kept between calls. */
#ifndef TESSELCORE_TIMEZONE_FILE_H
#define TESSELCORE_TIMEZONE_FILE_H

#include <tesselcore/timezone.h>

struct SlfMapping;

enum { LDI_ZONE_PATH_SIZE = 256, LDI_MAX_ZONE_FILE_SIZE = 2097152 };

/* What the search functions return. Where one returns a size, that is LDI_FILE_OK or more. */
enum {
  LDI_FILE_NOT_SET = 0,  /* no VELMAR_HOME, no packed file of that kind, or no such kind */
  LDI_FILE_BAD_PATH = 1, /* too long, or no such directory selector */
  LDI_FILE_NOT_OPENED = 2,
  LDI_FILE_TOO_SHORT = 3,
  LDI_FILE_WRONG_HEADER = 4,
  LDI_FILE_TOO_LARGE = 5,
  LDI_FILE_NOT_FOUND = 6,
  LDI_FILE_PATH_TOO_LONG = 7, /* for the caller's buffer */
  LDI_FILE_OK = 8
};

/* Directory selectors: zazevuv/zoneinfo, and its subdirectories "big" and "little". */
enum { LDI_ZONE_DIRECTORY = 0x00, LDI_ZONE_DIRECTORY_BIG = 0x10, LDI_ZONE_DIRECTORY_LITTLE = 0x20 };

/* What sLdiReadDir() looks for. */
enum { LDI_SCAN_NEWEST = 1, LDI_SCAN_EXACT = 2, LDI_SCAN_LARGEST = 4 };

TESSEL_BEGIN_DECLS

/* ---- Loading ----------------------------------------------------------------------------------
 *
 * These return 0 or LDI_ERROR_ZONE_DATA. The first of each pair takes the default file. A file is
 * refused unless everything in it lies within its size; one of the other byte order is loaded
 * unchecked, and then fails every query. */

/* The size in bytes of the image. */
ub4 ldigtzd(ub4* size);
ub4 LdiTZGetFileSize(const char* path, ub4* size);

/* Read the image into `buffer`, whose size in bytes is `*size`; that becomes the image's. */
ub4 ldirtzd(void* buffer, ub4* size);
ub4 LdiTZReadFile(const char* path, void* buffer, ub4* size);

/* The same without starting the data libraries. */
ub4 sldirtzd(void* buffer, ub4* size);
ub4 sLdiTZReadFile(const char* path, void* buffer, ub4* size);

/* Map the image, until ldiutzd(). That fails, harmlessly, for an image in a data library. */
ub4 ldimtzd(const void** image, ub4* size, struct SlfMapping** mapping);
ub4 LdiTZMapFile(const char* path, const void** image, ub4* size, struct SlfMapping** mapping);
ub4 ldiutzd(struct SlfMapping* mapping);

/* An image's LTZ_KIND_; and its versions and kind, of which any may be NULL. */
ub4 lditzfid(const ltzfile* zones, ub2* kind);
ub4 lditzver(const ltzfile* zones, ub2* layout_version, ub2* content_version, ub2* kind);

/* ---- Searching --------------------------------------------------------------------------------
 *
 * These return an LDI_FILE_ status. A path without a size has LDI_ZONE_PATH_SIZE bytes. Outputs for
 * a size, version or kind of the file found may be NULL. Files are judged by their headers. */

/* Finds the file of `version` and of the LTZ_KIND_ and directory selector in `flags`. Version 0 is
 * the file that VLM_TZFILE names, or else the newest. */
ub4 LdiTZGetPathAndSize(ub2 version, ub2 flags, char* path, ub4 path_size, ub4* size,
                        ub2* found_version, ub2* found_kind);

/* Find the default file; the second returns its size. */
ub4 sldigpt(char* path);
ub4 sldigpts(char* path);

/* The size of the largest file that a search could find. */
ub4 LdiTZGetMaxFileSize(ub4* size);

/* Check the header of a file, or of `length` bytes, and return the size of the image. */
ub4 sLdiTZGetFileInfo(const char* path, ub2* kind, ub2* version);
ub4 sldigsz(const void* bytes, ub4 length, ub2* version, ub2* kind);

/* The path that VLM_TZFILE names; LDI_FILE_NOT_OPENED when it is not set. */
ub4 sLdiPickOTZF(char* path);

/* The selected directory, with `name` in it unless that is NULL. */
ub4 sLdiGetFullPath(const char* name, char* path, ub2 selector);

/* Picks one of a directory's ".dat" files by an LDI_SCAN_ mode. */
ub4 sLdiReadDir(const char* directory, ub2 version, ub2 kind, char* path, ub4* size,
                ub2* found_version, ub2* found_kind, ub1 mode);

TESSEL_END_DECLS

#endif
