/* The flag word of the string operations, and the conventions that they share.
 *
 * `lxs` operations take texts as pointer and length; `lxo` operations take open cursors and move
 * them. Arguments come in one order: output and its size, input and its length, flags, language
 * handle, global area. Sizes and lengths are in bytes, and texts are in the handle's character set.
 *
 * No operation cuts a character. It stops before the first one that does not fit, and leaves in
 * the global area the bytes that it read (lxlocbrd), so that the caller can resume or notice the
 * loss. "Status" below is the area's lxlocerr; "bytes written", "characters read" and "characters
 * written" are lxlocbwr, lxloccrd and lxloccwr, the last two modulo 65536 after a copy.
 *
 * Resuming there gives what one call does. In a shift-sensitive set only a cursor remembers the
 * mode: with a buffer form, a rest that begins in double-byte mode needs a shift-out byte first.
 *
 * The NUL character is one zero byte, or a zero unit in text of 16-bit units. Where it ends a text,
 * a character that would take it in counts as cut, so nothing after the terminator is ever read.
 *
 * Text in a set that escape sequences switch is taken as bytes. So counts are of bytes, and what is
 * cut or padded may end inside a sequence or a character, or without the return to ASCII: convert
 * it to AL32UTF8 and cut that. In the ISO 2022 sets nothing has a class or case, not even a blank.
 * In the sets 9994 and 9995 ASCII has; a change of case copies a run, up to the return to ASCII,
 * whole or not at all. Replacing finds nothing that begins or ends within such a run, in any of
 * these sets, and cuts one only if it is longer than the output. Searches, and the operations on
 * one character, take every byte for ASCII.
 *
 * One bit means different things to different families, so flags are named by family.
 */
#ifndef TESSELCORE_TEXT_FLAGS_H
#define TESSELCORE_TEXT_FLAGS_H

#include <tesselcore/types.h>

struct lxdcs;
struct lxglo;
struct lxhnd;

/* The length of a text that ends at its NUL, whatever the flags say; but comparisons and matches
 * under a collation need LX_TEXT_NUL_ENDED with it, and sort keys do not know it. Or the size of an
 * output that is known to suffice: nothing is then written beyond the result. */
#define LX_UNBOUNDED ((size_t)-1)

/* How the input ends. Pass one of the first two; of both, the first counts. */
#define LX_TEXT_NUL_ENDED 0x10000000u /* at its first NUL or its length, whichever comes first */
#define LX_TEXT_RAW 0x20000000u       /* at its length: zero bytes are data */
#define LX_TEXT_LENGTH_IN_CHARACTERS 0x40000000u /* see lxoCpToOp and lxoPadStr */
#define LX_TEXT_NO_ROOM_CHECK 0x800000u          /* the caller vouches for the output's room */

/* Case conversion. Pass one operation, with or without LX_CASE_PLAIN. */
#define LX_CASE_PLAIN 0x1u /* the character set's own maps, never the linguistic sort's rules */
#define LX_CASE_LOWER 0x10u
#define LX_CASE_UPPER 0x20u
#define LX_CASE_INITIAL_CAPITALS 0x40u
#define LX_CASE_BASE_LETTERS 0x200u /* accents removed */
#define LX_CASE_FOLD 0x400u

/* The two forms of a basic character, such as "A" and its full-width twin: lxoCpChar, lxoCvChar
 * and lxsCnvEqui. */
#define LX_FORM_SINGLE_BYTE 0x80u
#define LX_FORM_MULTIBYTE 0x100u

/* lxoCpChar and lxoCvChar: copy the character, but leave the input cursor on it. */
#define LX_COPY_KEEP_INPUT 0x200u

/* What counts as one: lxoSkip, lxsCntChar; lxsCntByte knows only the first and the last. */
#define LX_UNIT_CHARACTER 0x1000u  /* as the set delimits them; in UTF-16, one 16-bit unit */
#define LX_UNIT_CODE_POINT 0x2000u /* a surrogate pair is one */
#define LX_UNIT_COMPLETE 0x4000u   /* a base character with its jamo and combining marks */
#define LX_UNIT_UTF16 0x8000u      /* a supplementary one is two, but in GB18030 and to lxoSkip */

/* Display columns: lxsCntByte, lxoCntByte, lxsCntDisp, lxoCpDisp. */
#define LX_COLUMNS 0x80000000u      /* count columns instead of characters */
#define LX_COLUMNS_FOR_SHIFTS 0x80u /* a shift byte takes a column */

/* Searching and replacing. */
#define LX_MATCH_LINGUISTIC 0x2u /* replacing only: equality under the collation */
#define LX_MATCH_IGNORE_CASE 0x10u

/* What lxsCntExc and lxsCntXExc take for a blank. By default, any one-byte white space. */
#define LX_BLANK_MULTIBYTE_TOO 0x20u /* longer white-space characters as well */
#define LX_BLANK_PAD_ONLY 0x40u      /* only the set's pad character */

#endif
