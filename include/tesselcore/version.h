/* Version banners, and the version of the core runtime's serialised data. */
#ifndef TESSELCORE_VERSION_H
#define TESSELCORE_VERSION_H

#include <tesselcore/types.h>

/* The room that the longest banner needs, with its terminator. */
enum { LVF_BANNER_SIZE = 73 };

enum {
  LVF_ALPHA = 0,
  LVF_BETA = 1,
  LVF_PRODUCTION = 2,
  LVF_DEVELOPMENT = 3,
  LVF_LIMITED_PRODUCTION = 4,
  LVF_DEVELOPERS_RELEASE = 5,
  LVF_NO_STATUS = 6 /* the banner ends with the release */
};

TESSEL_BEGIN_DECLS

/* Writes a banner, with tabs between its fields: the name (30 characters at most); the release,
 * "1.2.3.4.5" with no number above 99, and `letter` unless that is 0; the tag (5 at most) unless it
 * is NULL; the word for `status`, which is empty for an unknown one. Returns 0. */
int lvfgenver(char* buffer, const char* name, ub1 release1, ub1 release2, ub1 release3,
              ub1 release4, ub1 release5, ub1 letter, const char* tag, int status);

/* Writes the core runtime's banner and returns its length. */
size_t lmxver(char* buffer);

/* Gives the version of serialised data. Returns 1. */
boolean lmx_get_ser_version(ub4* major, ub4* minor);

/* Whether data of that version can be read. If not, the reason goes to `message`, which may be
 * NULL, cut to `size` - 1 bytes and terminated. */
boolean lmx_check_ser_version_compat(ub4 major, ub4 minor, char* message, size_t size);

TESSEL_END_DECLS

#endif
