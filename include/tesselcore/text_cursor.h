/* The multibyte cursor: walks a text one character at a time, in any character set.
 *
 *   lxmcur cursor;
 *   size_t letters = 0;
 *   lxmcpen(text, length, &cursor, handle, &glo);
 *   while (!LXMCUR_AT_END(&cursor)) {
 *     if (lxmalpx(&cursor, &glo)) ++letters;
 *     lxmfwdx(&cursor, &glo);
 *   }
 *
 * A cursor lives on the caller's stack, points into the caller's text and owns nothing.
 *
 * In a shift-sensitive set a shift-out byte switches to double-byte characters and a shift-in byte
 * back. They are not characters: a step passes those that follow its character, so the cursor
 * always stands on a character. A character cut by the end of the text has no class, one column and
 * the code 0, and equals nothing.
 */
#ifndef TESSELCORE_TEXT_CURSOR_H
#define TESSELCORE_TEXT_CURSOR_H

#include <tesselcore/text_flags.h>

typedef struct lxmcur {
  ub4 single_byte;     /* 1 when every character of the set is one byte */
  ub4 shift_sensitive; /* 1 when the set uses shift bytes */
  ub1* position;       /* the first byte of the current character; may pass the end */
  const struct lxhnd* handle;
  ub1* start;
  ub4 shifted;   /* 1 in double-byte mode, after a shift-out byte */
  size_t length; /* of the text or the output buffer, in bytes; may be LX_UNBOUNDED */
  ub4 writing;   /* 1 for an output cursor */
  ub2 written;   /* characters that the copies wrote, modulo 65536; 0 when not known */
} lxmcur;

TESSEL_STATIC_ASSERT(sizeof(lxmcur) == 56);
TESSEL_STATIC_ASSERT(offsetof(lxmcur, position) == 8);
TESSEL_STATIC_ASSERT(offsetof(lxmcur, length) == 40);

/* The bytes before the position, whether any are left, and how many. */
#define LXMCUR_OFFSET(cursor) ((size_t)((cursor)->position - (cursor)->start))
#define LXMCUR_AT_END(cursor) (LXMCUR_OFFSET(cursor) >= (cursor)->length)
#define LXMCUR_REMAINING(cursor) \
  (LXMCUR_AT_END(cursor) ? (size_t)0 : (cursor)->length - LXMCUR_OFFSET(cursor))

/* Gives the next byte of a stream, or LX_END_OF_STREAM. */
typedef ub2 (*lxmgetf)(void* context);
#define LX_END_OF_STREAM 0xFFFFu
/* Takes bytes for a stream and returns how many it accepted. */
typedef size_t (*lxmputf)(void* context, const ub1* bytes, size_t count);

TESSEL_BEGIN_DECLS

/* Opening and closing */

/* Opens a cursor at the start of a text or, when `writing`, of an output buffer. An input cursor
 * passes leading shift bytes; their number is returned. lxmcpen opens for reading. */
size_t lxmopen(const void* text, size_t length, lxmcur* cursor, const struct lxhnd* handle,
               struct lxglo* glo, ub4 writing);
size_t lxmcpen(const void* text, size_t length, lxmcur* cursor, const struct lxhnd* handle,
               struct lxglo* glo);

/* Opens a writing cursor in the middle of a text, in the shift state `shifted` (0 or 1; any other
 * value keeps the cursor's). Unless `no_skip`, passes leading shift bytes and returns how many. */
size_t lxmvopen(const void* text, size_t length, lxmcur* cursor, const struct lxhnd* handle,
                struct lxglo* glo, ub4 no_skip, ub4 shifted);

/* Aims an open cursor at `offset` in another text. Its other fields stay. */
void lxmral(lxmcur* cursor, const void* text, size_t length, size_t offset, struct lxglo* unused);

/* Turns a reading cursor into a writing one, and clears the status and the bytes read. A shift byte
 * just before the position is taken back, with its effect: the result is then -1, else 0. */
sb4 lxmr2w(lxmcur* cursor, struct lxglo* glo);

/* End an output cursor. lxmwclose writes the shift-in byte if one is due; lxmwterm then adds the
 * NUL. They return only the bytes that this took; LXMCUR_OFFSET tells how long the whole output is.
 * The caller reserves the room: one byte, and two. */
size_t lxmwclose(lxmcur* cursor);
size_t lxmwterm(lxmcur* cursor);

/* Stepping */

/* Passes the shift bytes at the position and returns how many there were. */
size_t lxmskps(lxmcur* cursor, struct lxglo* glo);

/* Step over one character and the shift bytes after it, and return the bytes passed. At the end, or
 * on a cut character, they move one byte and return 0.
 *   lxmfwtx   is given the set's class table, which a loop can fetch once
 *   lxmvfwdx  leaves a following shift-out byte unread, and does not know GB18030
 *   lxpmfwdx  is for shift-sensitive text only */
size_t lxmfwdx(lxmcur* cursor, struct lxglo* glo);
size_t lxmfwtx(lxmcur* cursor, const ub2* class_table);
size_t lxmvfwdx(lxmcur* cursor, struct lxglo* glo);
size_t lxpmfwdx(lxmcur* cursor);

/* Without an LX_UNIT_* flag, passes the whole characters within `count` bytes. With one, passes
 * `count` such units, or, when the text holds fewer, stays put with status 14. LX_TEXT_NUL_ENDED
 * ends the text at a NUL. Returns the bytes passed, which are also the bytes read. */
size_t lxoSkip(lxmcur* cursor, size_t count, ub4 flags, struct lxglo* glo);

/* The current character. None of these moves the cursor. */

/* Class tests, non-zero for true: alphanumeric, alphabetic, blank (printing white space), control,
 * digit, graphic, lower case, printable, punctuation, white space, upper case, hexadecimal digit.
 */
ub4 lxmalnx(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmalpx(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmblax(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmcntx(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmdigx(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmgrax(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmlowx(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmprix(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmpunx(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmspax(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmuppx(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmxdix(const lxmcur* cursor, struct lxglo* glo);

/* Its display columns, an ambiguous width settled by the handle's language. lxmdssln adds one when
 * a shift byte follows. */
ub4 lxmdspx(const lxmcur* cursor, struct lxglo* glo);
ub4 lxmdssln(const lxmcur* cursor, struct lxglo* glo);

/* Its code; that of its lower-case form; that of its upper-case form. */
lxwchar lxmc2wx(const lxmcur* cursor, struct lxglo* glo);
lxwchar lxm2wlx(const lxmcur* cursor, struct lxglo* glo);
lxwchar lxm2wux(const lxmcur* cursor, struct lxglo* glo);
/* The same two by `which`, LX_CASE_LOWER or LX_CASE_UPPER; 0 for anything else. */
lxwchar lxoCnvCh2Wide(const lxmcur* cursor, ub4 which, struct lxglo* glo);

/* Its byte when it has only one, else the basic code of which it is the multibyte form, else 0.
 * Clears the status; the bytes read are its length. */
ub1 lxmtos(const lxmcur* cursor, struct lxglo* glo);

/* Whether it is the multibyte form of `basic_code`. */
boolean lxmctex(const lxmcur* cursor, ub1 basic_code, struct lxglo* glo);

/* Whether two cursors of one set stand on the same character: exactly, and ignoring case. */
boolean lxmbteqx(const lxmcur* a, const lxmcur* b, const ub2* class_table);
boolean lxmbeqn(const lxmcur* a, const lxmcur* b, struct lxglo* glo);
boolean lxmbteqn(const lxmcur* a, const lxmcur* b, const ub2* class_table, struct lxglo* glo);

/* Whether the character `ahead` characters on is the one-byte character `byte`. Clears the status;
 * the bytes read are the distance to it, or one more than to an end or zero byte that came first.
 */
boolean lxmnceq(const lxmcur* cursor, sb4 ahead, ub1 byte, struct lxglo* glo);

/* The bytes that writing it at `out` takes, a shift byte included. Clears the status. */
size_t lxmcpbx(const lxmcur* out, const lxmcur* in, struct lxglo* glo);

/* Writing one character. Each returns the bytes written, a shift byte included. */

/* Copies the current character of `in`, if it lies within `limit` bytes, and moves both cursors.
 * Flags: LX_COPY_KEEP_INPUT, LX_TEXT_NO_ROOM_CHECK, and those of lxoCvChar, which then does the
 * work. Gives 0 at the end of the input, with status 34 for a cut character, and with status 6 when
 * `room` or the output's buffer is too small. */
size_t lxoCpChar(lxmcur* out, size_t room, lxmcur* in, size_t limit, ub4 flags, struct lxglo* glo);

/* The same with a conversion, the first of: LX_FORM_MULTIBYTE, LX_FORM_SINGLE_BYTE (both always
 * check the room), LX_CASE_UPPER, LX_CASE_LOWER. A cut character sets no status. */
size_t lxoCvChar(lxmcur* out, size_t room, lxmcur* in, size_t limit, ub4 flags, struct lxglo* glo);

/* Writes a one-byte character. Checks no room: the caller reserves two bytes. */
size_t lxoWriChar(lxmcur* out, ub1 byte);

/* Writes the character with this code; 0 with status 6 for no room (LX_TEXT_NO_ROOM_CHECK). */
size_t lxoWriWChar(lxmcur* out, lxwchar code, ub4 flags, struct lxglo* glo);

/* Byte streams. Their shift states are kept in the global area: one stream each way per area. One
 * that ends in double-byte mode leaves the area in it, so set lxlocnss to 0 before the next. */

/* Reads a character into `out` and returns its code. At the end of the stream sets `*ended` and
 * returns 0, with status 17 inside a character or after a shift-out byte. Status 6, and nothing
 * read, unless there is room for the set's longest character (in UTF-16, a surrogate pair)
 * and a shift byte. */
lxwchar lxmnsg(lxmgetf get, void* context, lxmcur* out, size_t room, struct lxglo* glo, ub4* ended);

/* lxmnsp writes a character in one call of `put`; lxmnspt writes the closing shift-in byte if one
 * is due. Both return what `put` did, with status 21 when that is not all. */
size_t lxmnsp(lxwchar code, lxmputf put, void* context, const struct lxhnd* handle,
              struct lxglo* glo);
size_t lxmnspt(lxmputf put, void* context, const struct lxhnd* handle, struct lxglo* glo);

TESSEL_END_DECLS

#endif
