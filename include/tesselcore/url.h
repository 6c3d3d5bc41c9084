/* URL references as text: splitting, composing, resolving and encoding.
 *
 *   char work[LPU_TEXT_SIZE];
 *   lpuparts parts;
 *   if (lpuparse("http://example.org:8080/a/b/c.html?q=1", work, &parts))
 *     printf("%s %u %s %s\n", parts.host, parts.port, parts.directory, parts.file_name);
 *
 * Texts are terminated, and their characters are classed as ASCII. Nothing here allocates or keeps
 * state. After a failure an output may hold part of a result. */
#ifndef TESSELCORE_URL_H
#define TESSELCORE_URL_H

#include <tesselcore/types.h>

/* The size of every work buffer and output below that comes without a size of its own. */
enum { LPU_TEXT_SIZE = 2048 };

/* Scheme numbers. Names are known in lower case only. */
enum {
  LPU_SCHEME_NONE = 0,
  LPU_SCHEME_UNKNOWN = 1,
  LPU_SCHEME_FILE = 2, /* also a text that begins with a drive letter and a colon */
  LPU_SCHEME_HTTP = 3,
  LPU_SCHEME_FTP = 4,
  LPU_SCHEME_GOPHER = 5,
  LPU_SCHEME_DATABASE = 6, /* no scheme, and a segment "vlmdb/" */
  LPU_SCHEME_RESERVED = 7,
  LPU_SCHEME_HTTPS = 8
};

/* Styles of a native path. */
enum {
  LPU_PATH_DEFAULT = 0,
  LPU_PATH_SYSTEM = 1, /* /users/data/a.txt */
  LPU_PATH_DEVICE = 2, /* DKA0:[USERS.DATA]A.TXT */
  LPU_PATH_DRIVE = 3   /* c:\users\a.txt, \\server\share\a.txt */
};

/* scheme://user:password@host:port/directory/file_name;parameters?query#fragment
 * An absent part is NULL. A caller may fill the record itself. */
typedef struct lpuparts {
  ub4 scheme_number;
  const char* scheme;
  const char* host;      /* an IPv6 address is without its brackets */
  const char* directory; /* without its outer slashes; a final "." or ".." belongs to it */
  const char* file_name;
  const char* user;
  const char* password;
  const char* port_text;
  const char* fragment;
  const char* query;
  const char* parameters;
  ub2 port;   /* 0: none */
  ub1 rooted; /* 1 when the path begins with a slash or follows a host */
} lpuparts;
TESSEL_STATIC_ASSERT(sizeof(lpuparts) == 96);

TESSEL_BEGIN_DECLS

/* Split a text of at most 2047 characters, and return 1 when it is valid. The parts point into
 * `work`; a drive path is all file name, and points at `text`. lpuparse() refuses blanks, control
 * characters, bytes above 127 and <>"{}|\^`, unless the scheme is the database's. The other two,
 * which are one function, check no characters. */
boolean lpuparse(const char* text, char* work, lpuparts* parts);
boolean lpuparseirl(const char* text, char* work, lpuparts* parts);
boolean lpuparseiri(const char* text, char* work, lpuparts* parts);

/* Writes the text of `parts`. Returns 0 when it has more than 2046 characters. */
boolean lpucompose(const lpuparts* parts, char* output);

/* Copies `source` with its texts, for which `texts` must have room. Returns 0 for a NULL argument.
 */
boolean lpucopy(lpuparts* copy, char* texts, const lpuparts* source);

/* Resolves `reference` against `base` into a third record, which points at their texts and into
 * `path`. Returns 0 when the directory does not fit.
 *
 * Unlike RFC 3986, it keeps the base's parameters, query and fragment where the reference has none,
 * keeps the base's file name only for a reference with a fragment, and leaves a ".." that climbs
 * above the root. A reference with a host takes nothing of the base's authority, and one to another
 * host or port nothing but the fragment. */
boolean lpuresolve(const lpuparts* base, const lpuparts* reference, lpuparts* result, char* path);

/* In place: puts the host in lower case, drops an empty or default port, and removes ".", ".." and
 * doubled slashes from the path. The first segment after a host is never removed. */
void lpusimplify(char* text);

/* Decodes %XX in place, except between square brackets. Returns `text`, or "" for NULL. */
char* lpudecode(char* text);

/* Writes as %XX the characters that lpuparse() refuses. Returns `output`; or `text` when it needs
 * no change or is a drive path; or NULL when `size` is too small. */
const char* lpuencode(const char* text, char* output, size_t size);

/* Writes the decoded native path of a URL whose scheme is absent, "file" or "cache", and whose host
 * is absent or "localhost". Returns `output`; NULL for any other URL, and for a path with %00. */
char* lpupath(const char* url, char* output, ub4 style);

/* Base64 (RFC 4648), without a terminator. `*size` is the room, and receives the length, which is
 * also the result. Returns 0 when the room is too small. */
ub4 lpubase64encode(char* output, ub4* size, const void* input, ub4 length);

/* The same for a text, with a terminator, into enough room. Returns the number of "=" written. */
int lpu64encode(char* output, const char* text);

TESSEL_END_DECLS

#endif
