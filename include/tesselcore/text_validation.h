/* Whether a text is sound: validation, character boundaries, scans, and string preparation.
 *
 *   if (lxsVldStr2(text, length, LX_TEXT_RAW, handle, &glo) != length) { ... malformed ... }
 */
#ifndef TESSELCORE_TEXT_VALIDATION_H
#define TESSELCORE_TEXT_VALIDATION_H

#include <tesselcore/text_cursor.h>

/* What lxsBytePos answers. */
#define LX_BYTE_FIRST 1  /* of a multibyte character */
#define LX_BYTE_LAST 2   /* of a multibyte character */
#define LX_BYTE_SINGLE 3 /* a character by itself */
#define LX_BYTE_MIDDLE 4
#define LX_BYTE_UNKNOWN 8 /* its neighbours do not tell */
#define LX_BYTE_PAST_END 10

/* A character that a scan reports. */
typedef struct lxsfinding {
  ub4 offset; /* in bytes, from the start of the whole stream */
  ub4 length;
} lxsfinding;

/* What a scan keeps between calls. Clear it before the first. */
typedef struct lxsscan {
  ub8 offset; /* bytes scanned so far, modulo 2^32 */
  ub4 status; /* after LX_SCAN_FAILED */
  ub2 end;    /* LX_SCAN_CUT once a piece has ended inside a character, which stays unread */
} lxsscan;

#define LX_SCAN_FAILED 0xFFFFFFFFu
#define LX_SCAN_CUT 8000
#define LX_SCAN_STATUS_UNSUPPORTED_PAIR 8

/* The profiles of lxsStrPrep that are shipped. */
#define LX_PREP_NAMEPREP 1
#define LX_PREP_SASLPREP 2

/* The statuses of lxsStrPrep, besides 6 (output too small) and 26 (no such profile). */
#define LX_PREP_STATUS_UNASSIGNED 101
#define LX_PREP_STATUS_PROHIBITED 102
#define LX_PREP_STATUS_MIXED_DIRECTIONS 103  /* left-to-right inside right-to-left text */
#define LX_PREP_STATUS_DIRECTION_AT_ENDS 104 /* right-to-left text must start and end so */
#define LX_PREP_STATUS_PROHIBITED_IN_BIDI 105
#define LX_PREP_STATUS_NORMALIZATION 106
#define LX_PREP_STATUS_MALFORMED 107
#define LX_PREP_STATUS_NO_UNICODE_DATA 108
#define LX_PREP_STATUS_TOO_LONG 109 /* 1024 bytes or more */

TESSEL_BEGIN_DECLS

/* Validation. Each returns the length of the valid prefix. */

/* Stops at a cut character and before a double-byte run that is never closed; in the Unicode sets
 * also at an ill-formed character, a lone surrogate, U+FFFE and U+FFFF. In other sets it trusts the
 * lead bytes: judge text from outside with lxsVldStr2. Without LX_TEXT_RAW a NUL
 * is counted and ends the text. lxoVldStr looks at `limit` bytes from a cursor, which stays put; in
 * a Unicode set it needs LX_TEXT_NUL_ENDED to stop at a NUL. */
size_t lxsVldStr(const void* text, size_t length, ub4 flags, const struct lxhnd* handle,
                 struct lxglo* glo);
size_t lxoVldStr(const lxmcur* cursor, size_t limit, ub4 flags, struct lxglo* glo);

/* Also stops at every noncharacter and at what does not map to Unicode and back. LX_TEXT_NUL_ENDED
 * ends the text before a NUL. The characters read are the prefix's length in UTF-16 units. Status
 * 34 for a cut character, 7 for a set that cannot be judged. */
size_t lxsVldStr2(const void* text, size_t length, ub4 flags, const struct lxhnd* handle,
                  struct lxglo* glo);

/* Whether one character of `width` bytes is valid. The last two return its length instead, or 0,
 * and take in the second half of a surrogate pair if it lies within `remaining` bytes. */
boolean lxcsVldAL16UTF16(const void* character, size_t width);
boolean lxcsVldAL32UTF8(const void* character, size_t width);
size_t lxcsVldUTF8(const void* character, size_t width, size_t remaining);
size_t lxcsVldUTFE(const void* character, size_t width, size_t remaining);

/* The row of a single-byte set in the library's table of undefined bytes, or -1. */
sb4 lxcsGetIdxOfInvalidCodeVector(ub2 set_id);

/* Whether a NUL-ended text is a letter followed by letters, digits, "_", "$" and "#". */
boolean lxovid(const void* text, const struct lxhnd* handle, struct lxglo* glo);

/* Boundaries */

/* The end of the last whole character: of UTF-8 text, and of text in a multibyte set without shift
 * bytes. lxptmutf8 finds none in a text of continuation bytes alone. lxptmult sets the character
 * counts when it had to walk the text; otherwise it clears them or leaves them alone. */
ub1* lxptmutf8(const void* start, const void* end);
ub1* lxptmult(const void* text, size_t length, const struct lxhnd* handle, struct lxglo* glo);

/* Which part of a character the byte at `position` is: LX_BYTE_*. */
ub4 lxsBytePos(const void* text, size_t length, size_t position, const struct lxhnd* handle,
               struct lxglo* glo);

/* Scans. Each reports up to `capacity` characters, advances `*text` and `*length`, and returns the
 * number or LX_SCAN_FAILED; call again until `*length` is 0 or `scan->end` is set. Status 26: no
 * text or capacity. Shift-sensitive and escape-switched sets, UTFE and AL16UTF16LE are refused. */

/* Finds the characters that the set does not define. Status 26 for a set that is not served. */
ub4 lxsUnclassifiedChar(lxsfinding* findings, ub4 capacity, const ub1** text, ub4* length,
                        ub4 unused, const struct lxhnd* handle, lxsscan* scan);

/* Finds the characters that `target` lacks. Status 7 for a null set, 8 for one that is not served.
 */
ub4 lxsUnconvertibleChar(lxsfinding* findings, ub4 capacity, const struct lxdcs* target,
                         const ub1** text, const struct lxdcs* source, ub4* length, ub4 unused,
                         lxsscan* scan);

/* String preparation (RFC 3454) */

/* Maps, normalises and checks an AL32UTF8 text under a profile. Returns the bytes written; 0 for an
 * empty result and, with a status, for a text that is refused. */
size_t lxsStrPrep(void* out, size_t size, const void* text, size_t length, ub4 unused, ub2 profile,
                  struct lxglo* glo);

/* Look `count` values up in a section of a profile object that holds sorted values, or ranges. They
 * return the index of the entry that holds the first value found, or -1. */
sb4 lxsbsary(const void* profile_object, ub4 section, const lxu4char* values, sb4 count);
sb4 lxsbsrng(const void* profile_object, ub4 section, const lxu4char* values, sb4 count);

TESSEL_END_DECLS

#endif
