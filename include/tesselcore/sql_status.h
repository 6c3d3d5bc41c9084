/* What the character functions of SQL have in common.
 *
 * Arguments come in one order: the output and its capacity, each input as pointer and length, the
 * function's options, the status word, the language handle, the collation id (in the forms that end
 * in 2) and the global area. Texts are in the handle's character set. Lengths and capacities are in
 * bytes, a zero byte is an ordinary character, and no terminator is written.
 *
 * A result that does not fit is cut after its last whole character (in UTF-16, its last whole unit)
 * and ends in single-byte mode; the area's status is then LX_STATUS_OUTPUT_TOO_SMALL.
 *
 * Unless a function is said to clear the area's status, one that an earlier call left there may
 * remain after a success. So clear it before a call if you are going to read it.
 *
 * A collation id is a stored or a pseudo id (collation_value.h). A form without one passes
 * LX_COLL_USING_NLS_COMP: the handle's sort if its comparison is linguistic, and otherwise binary.
 * An id that cannot be used gives the result 0 and LXK_STATUS_BAD_COLLATION.
 *
 * Complete characters and some collations need language data that is loaded on first use. Without
 * it the result is 0, or empty, and the area's status is LX_STATUS_LOAD_FAILED, LX_STATUS_NOT_FOUND
 * or LX_STATUS_BAD_CHARSET. LIKE puts the same in its status word, SUBSTR LXK_STATUS_BAD_CHARSET,
 * and TRIM and REPLACE LXK_STATUS_BAD_COLLATION.
 *
 * In a set that escape sequences switch, what lies between a sequence and the return to ASCII is
 * one character, but positions, lengths and columns count its bytes. INSTR, LIKE, REPLACE,
 * TRANSLATE and TRIM are binary there, whatever the collation. The designations of ISO-2022-KR and
 * ISO-2022-CN are characters too: what stands far behind one is not found, and may be misread when
 * it is cut off from it. So use these two sets for ASCII alone.
 *
 * The functions keep no state. Threads may share a handle, each with its own global area. */
#ifndef TESSELCORE_SQL_STATUS_H
#define TESSELCORE_SQL_STATUS_H

#include <tesselcore/collation_value.h>
#include <tesselcore/text_flags.h>

/* The status word. It holds one value, never several. Unless a function says otherwise, the pointer
 * to it may be null, and it is written only when there is something to report. */
typedef ub4 lxkstatus;

enum {
  LXK_STATUS_OK = 0,
  LXK_STATUS_BAD_CHARSET = 1,    /* a character set that is named, or needed, is not usable */
  LXK_STATUS_CUT = 2,            /* the output is too small, or missing */
  LXK_STATUS_TRIM_CUT = 6,       /* the same, from TRIM */
  LXK_STATUS_BAD_UNISTR = 16,    /* an escape of UNISTR is incomplete or invalid */
  LXK_STATUS_BAD_COLLATION = 32, /* the collation cannot be used */
  LXK_STATUS_BAD_PATTERN = 256,  /* LIKE: a misused escape, or a malformed pattern */
  LXK_STATUS_BAD_TRIM_SET = 256, /* TRIM: more than one character */
  LXK_STATUS_BAD_ESCAPE = 512    /* LIKE: the escape is not one character */
};

/* Length semantics: what a position, a length or the wildcard "_" counts. With no flag it is the
 * character, which in UTF-16 is the 16-bit unit. Unicode sets also know LX_UNIT_CODE_POINT,
 * LX_UNIT_COMPLETE and LX_UNIT_UTF16 (text_flags.h), in place of which INSTR and LIKE count the
 * characters of UTFE. Pass one unit at a time.
 *
 * In binary, complete characters are composed as they stand (lxcsCompose): "e" and an acute accent
 * equal "é", but "ê" and a dot below do not equal "ệ", nor does U+212B equal "Å". */
#define LXK_BYTES 0x10u     /* bytes, but characters are respected */
#define LXK_RAW_BYTES 0x40u /* bytes, with no regard to characters */

#endif
