/* Splits the text that a user types to log on:
 *
 *   user[proxy]/password@service as role edition=name
 *
 * Every piece is optional, and the password may also follow the service. "/" alone is a user. A
 * piece in double quotes may hold delimiters; a user or a password keeps its quotes, a service
 * loses them. A service may also be in single quotes or in parentheses, and in it a backslash makes
 * the next character ordinary. "[proxy]" without a user takes no password, and gives the password
 * "[]".
 *
 * Blanks and tabs end a piece, and in a multibyte set any white space does. Elsewhere a line feed
 * that was left at the end of the text belongs to the last piece. In a multibyte set, "edition" is
 * known in lower case only.
 *
 * All texts are in the character set of the language handle, and end with its NUL: two zero bytes
 * in a set of 16-bit units. A last character that the NUL cuts short is left out. */
#ifndef TESSELCORE_CONNECT_STRING_H
#define TESSELCORE_CONNECT_STRING_H

#include <tesselcore/types.h>

struct lxglo;
struct lxhnd;

/* Roles, with the word after "as", whose case does not matter. */
enum {
  LMX_ROLE_NONE = 0,
  LMX_ROLE_FULL = 1,   /* admfull */
  LMX_ROLE_RUN = 2,    /* admrun */
  LMX_ROLE_DISK = 4,   /* admdisk */
  LMX_ROLE_SAVE = 5,   /* admsave */
  LMX_ROLE_SPARE = 6,  /* admspare */
  LMX_ROLE_CIPHER = 7, /* admcipher */
  LMX_ROLE_NODES = 8   /* admnodes */
};

enum {
  LMX_CONNECT_NO_MEMORY = 1,
  LMX_CONNECT_EMPTY = 2,
  LMX_CONNECT_STRAY_WORD = 3,     /* or a third bracket */
  LMX_CONNECT_STRAY_PASSWORD = 4, /* after the user "/" */
  LMX_CONNECT_STRAY_AS = 5,
  LMX_CONNECT_STRAY_AT = 6,
  LMX_CONNECT_STRAY_SLASH = 7,
  LMX_CONNECT_STRAY_PARENTHESIS = 8,
  LMX_CONNECT_OPEN_PARENTHESIS = 9,
  LMX_CONNECT_NO_SERVICE = 10,
  LMX_CONNECT_NO_ROLE = 11,
  LMX_CONNECT_SECOND_EDITION = 12,
  LMX_CONNECT_STRAY_EDITION = 13 /* before the user, before "as" or right after it */
};

TESSEL_BEGIN_DECLS

/* Fills the outputs, each cut to whole characters that fit its size in bytes with a NUL; `edition`
 * may be NULL. Returns 1, or 0 with the pieces before the fault filled and `error` set. Three
 * faults leave `error` untouched: a bracket that is not closed, an edition without a name, and a
 * password after "[proxy]". `flags` makes no difference to the results. */
boolean lmxconpar2(const void* text, const struct lxhnd* handle, struct lxglo* glo, void* user,
                   size_t user_size, void* password, size_t password_size, void* service,
                   size_t service_size, void* edition, size_t edition_size, ub4* role, ub4 flags,
                   ub4* error);

/* The same for outputs that could each hold the whole text with its NUL. */
boolean lmxconp2(const void* text, const struct lxhnd* handle, struct lxglo* glo, void* user,
                 void* password, void* service, void* edition, ub4* role, ub4 flags, ub4* error);
boolean lmxconpar(const void* text, const struct lxhnd* handle, struct lxglo* glo, void* user,
                  void* password, void* service, ub4* role, ub4 flags, ub4* error);

TESSEL_END_DECLS

#endif
