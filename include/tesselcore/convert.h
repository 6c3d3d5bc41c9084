/* Conversion of text from one character set to another.
 *
 *   const lxcsobj* utf8 = lxhci2h(LX_CHARSET_AL32UTF8, glo);
 *   const lxcsobj* latin1 = lxhci2h(LX_CHARSET_ISO_8859_1, glo);
 *   size_t size = lxgcnv(out, utf8, sizeof out, "caf\xE9", latin1, 4, glo);      size is 5
 *   if (glo->lxgloloc.lxlocerr != 0) ...
 *
 * A conversion reports in its `lxglo`: the status (lxlocerr), the replacement flag (lxlocwarn: 1000
 * when a character had no mapping or was not valid, and the destination's replacement character
 * stands for it), the source bytes consumed (lxlocbrd) and the characters converted (lxloccwr).
 * The statuses are
 *     0    success
 *     6    the destination is too small
 *     7    a character set is missing, or this function does not convert it
 *     8    a character set is missing or refused; where said, the bytes were copied unchanged
 *     34   the source ends inside a character
 *     500  a buffer of the set UTF16 (id 1000) is at an odd address
 *
 * The flag is set for a valid U+FFFD of the source too, unless the bytes are copied or Unicode text
 * becomes UTF16 (1000): what it tells is that the result has a replacement character.
 *
 * For some characters that the destination lacks it has another that is as good, which is written
 * without a flag: in East Asian sets a sign that looks alike, as U+2212 for the full-width minus
 * U+FF0D, and in WINDOWS-1258 a Vietnamese letter and its tone mark, which are two characters (but
 * not from a set of single bytes, whose texts never grow there). lxkCSConvTest() tells that such a
 * text does not come back as it was. The conversions for XML write a reference instead.
 *
 * Files from Windows that are called Shift JIS are in WINDOWS-31J. SHIFT-JIS is the standard's set,
 * without the characters that vendors added.
 *
 * A malformed character is as many bytes as could begin one. The first byte that cannot go on with
 * it begins the next character. So does an ASCII byte, even if it completes a code without a
 * meaning: "caf\xE9,42" gives U+FFFD for the E9 alone, in every set that has it as a lead byte.
 *
 * A set with shift bytes or escape sequences lacks the controls that would switch it (SO, SI, ESC).
 * A supplementary character that the destination lacks becomes one replacement character or two,
 * depending on the sets and the function.
 *
 * No function writes a terminator or touches the destination beyond what it reports, and none
 * allocates. A text may be converted in place if no part of it grows, as between single-byte sets.
 * Threads may convert at the same time, each with its own `lxglo`. */
#ifndef TESSELCORE_CONVERT_H
#define TESSELCORE_CONVERT_H

#include <tesselcore/charset.h>
#include <tesselcore/types.h>

/* Statuses that have a meaning of their own in the conversions. */
enum {
  LXG_STATUS_NO_ROUTE = 8,
  LXG_STATUS_BAD_ESCAPE = 10, /* an escape sequence is cut or not known */
  LXG_STATUS_BROKEN_PAIR = 20 /* no low surrogate follows a high one */
};

/* Where a piece lies in its text. */
enum {
  /* More pieces follow. A character cut by the end of the piece is kept for the next call; one that
   * does not fit fills the room, and the next call writes the rest of it first. */
  LXG_PIECE_MORE = 0,
  /* The last piece. A cut character is dropped with status 34, except that UTF-8 and UTF-16 get a
   * high surrogate by itself; one that does not fit is split as above. Once all is consumed, the
   * destination's shift state is closed. A character that an earlier piece began and this one does
   * not complete has the same status but stays kept: call lxgcvp_init() before the next text. */
  LXG_PIECE_LAST = 1,
  /* The last piece, into a buffer that will not be continued. A character that does not fit is
   * consumed and dropped, and room is always kept to close the destination's shift state. */
  LXG_PIECE_LAST_FIXED = 2
};

/* Flag of lxgt2u() and lxgu2t(): the caller has cleared the status and checked the arguments, and a
 * capacity of 0 does not measure. */
#define LXG_INNER_CALL 0x100
/* Flag of lxgu2t(): it converts a piece, with an LXG_PIECE_ mode in the low bits. */
#define LXG_PIECEWISE 0x1000

/* The kinds of character sets, as lxgt2uc() and lxgu2tc() may be told them. That is only a hint:
 * the set itself decides. */
enum {
  LXG_PATH_CHOOSE = 0,
  LXG_PATH_SINGLE_BYTE = 1,
  LXG_PATH_MULTIBYTE = 2,
  LXG_PATH_SHIFT_SENSITIVE = 3,
  LXG_PATH_UTF16 = 4,
  LXG_PATH_AL16UTF16 = 5,
  LXG_PATH_AL32UTF8 = 6,
  LXG_PATH_AL16UTF16LE = 7,
  LXG_PATH_GB18030 = 8
};
/* Added to the path of lxgu2tc(): a high surrogate at the end is left for the next piece. */
#define LXG_PATH_PIECEWISE 0x80000000u

/* Modes of lxgstm(). */
enum {
  LXG_STREAM_BYTES = 1,     /* the output of a call may end inside a character */
  LXG_STREAM_CHARACTERS = 2 /* whole characters as far as the room allows; shift state closed */
};

/* Stores the next byte and returns a positive value; 0 at the end of the input, -1 on failure. */
typedef sb4 (*lxgreadf)(void* context, ub1* byte);
/* Takes a byte and returns 0 when it can take no more, or a positive value (for
 * LXG_STREAM_CHARACTERS, the number of bytes it can still take); -1 when it did not take it. */
typedef sb4 (*lxgwritef)(void* context, const ub1* byte);

TESSEL_BEGIN_DECLS

/* ---- Whole buffers ---- */

/* Converts `length` bytes into at most `capacity` bytes and returns the bytes written. It stops
 * before a character that does not fit (status 6) or is cut (34); the bytes consumed tell where to
 * resume. Every call reads its source from the initial mode, so a source with shift bytes or escape
 * sequences can be resumed only with lxgcvp(). Output into such a set ends in the initial mode.
 * Read the characters converted as a 16-bit count, in which a surrogate pair of the destination is
 * two.
 *
 * When a set is NULL, or the common code (799) meets a multibyte set, the bytes are copied
 * unchanged with status 8. When one set is UTF16 (1000) and the other has no escape sequences, a
 * capacity of 0 measures, as in lxgt2u(). The sets with escape sequences differ in their statuses:
 * see <tesselcore/convert_special.h>. */
size_t lxgcnv(void* destination, const lxcsobj* destination_set, size_t capacity,
              const void* source, const lxcsobj* source_set, size_t length, lxglo* glo);

/* lxgcnv() with flags, which are passed on to lxgu2t() for a UTF16 source. */
size_t lxgcnvb(void* destination, const lxcsobj* destination_set, size_t capacity,
               const void* source, const lxcsobj* source_set, size_t length, ub2 flags, lxglo* glo);

/* lxgcnv() into AL32UTF8, which need not be loaded. */
size_t lxgConvertToAL32UTF8(void* destination, size_t capacity, const void* source,
                            const lxcsobj* source_set, size_t length, lxglo* glo);

/* The most destination bytes that one source byte can become, for sizing a buffer. It does not
 * allow for all the shift bytes or escape sequences of a text that switches often, nor for those
 * that close it. 0 with status 7 when a set is NULL. */
size_t lxgratio(const lxcsobj* destination_set, const lxcsobj* source_set, lxglo* glo);

/* 0 when VLM_NLS_CHARACTERSET_CONVERSION is NO_CHARACTER_SET_CONVERSION (in any case), else 1.
 * Status 16 when the variable could not be read. */
boolean lxgncc(lxglo* glo);

/* ---- To and from UTF-16 in the machine's order ---- */

/* Converts `length` bytes into at most `capacity` units and returns the units written; with a
 * capacity of 0, returns the units needed. Statuses 6 and 34; 7 for a NULL set, 799 and 1000. */
ub4 lxgt2u(lxuchar* destination, ub4 capacity, const void* source, const lxcsobj* source_set,
           ub4 length, ub2 flags, lxglo* glo);

/* Converts `units` units into at most `capacity` bytes and returns the bytes written; with a
 * capacity of 0, returns the bytes needed. The "bytes consumed" count units. A surrogate pair is
 * two characters to a set without supplementary characters. Status 6; 7 as for lxgt2u().
 *
 * With LXG_PIECEWISE a final high surrogate is left unread, and a character that does not fit is
 * split or dropped as the mode says; lxgcvp() writes the rest of it. */
ub4 lxgu2t(void* destination, const lxcsobj* destination_set, ub4 capacity, const lxuchar* source,
           ub4 units, ub2 flags, lxglo* glo);

/* Between units and UTF-8 of one to three bytes a unit, without a character set and without checks:
 * each surrogate is a three-byte sequence. Both return the units or bytes written and store in
 * `*remaining` (unless NULL) the bytes or units of the source that are left. */
size_t lxgutf2ucs(lxuchar* destination, size_t capacity, const void* source, size_t length,
                  size_t* remaining);
size_t lxgucs2utf(void* destination, size_t capacity, const lxuchar* source, size_t units,
                  size_t* remaining);

/* ---- Text in pieces ---- */

/* With a NULL `record`, the global area of `handle`. Otherwise makes `record` a global area with
 * the same language data and a clear status and piecewise state of its own, and returns it: one for
 * each thread, and for each text that is converted in pieces. It needs no release. */
lxglo* lxGetGloPtr(const lxhnd* handle, lxglo* record);

/* Forgets the text that was being converted in pieces. The status is left alone. Returns 0. */
sword lxgcvp_init(lxglo* glo);

/* Converts a piece of `*length` bytes at `*source`, moves both past what it consumed and returns
 * the bytes written. What straddles the end of the piece or of the destination is kept in `glo`
 * (see LXG_PIECE_MORE). Call again, if need be with an empty piece, while the status is 6. Status
 * 34 after the last piece says that the text ends inside a character. From UTF16, each piece ends
 * in the destination's initial mode, so a text in pieces can have more shift bytes than lxgcnv()
 * writes.
 *
 * Between the pieces `glo` may serve to convert whole texts, but not with lxgcnv() from a set with
 * shift bytes: that leaves there the mode in which its source ends. Call lxgcvp_init() before the
 * first piece of a text if `glo` has served for that.
 *
 * Returns (size_t)-1 with status 7 (a NULL set; 799 with a multibyte set), 500, or 6 (in
 * LXG_PIECE_LAST_FIXED, when the rest of a split character does not fit). The whole units of a
 * UTF16 source lie at even addresses, so a piece that begins inside a unit begins at an odd one. */
size_t lxgcvp(void* destination, const lxcsobj* destination_set, ub4 capacity, const ub1** source,
              const lxcsobj* source_set, ub4* length, ub2 mode, lxglo* glo);

/* Converts from `read` to `write`, a byte at a time, until the input ends or the output is full,
 * and returns the bytes that `write` took. The sets are given by id. The next call goes on where
 * this one stopped, also inside a character that the input cuts; lxgcvp_init() starts a new stream,
 * as one must after a callback that has left by a jump. Status 15 when a callback failed; 6 when in
 * LXG_STREAM_CHARACTERS a character waits for room; 7 for an unknown set, a set switched by escape
 * sequences, or 799 with a multibyte set. Among the single-byte sets, UTF16 and 799, the
 * replacement flag is never set. */
sb8 lxgstm(lxgwritef write, sb2 destination_id, lxgreadf read, sb2 source_id, lxglo* glo,
           void* context, ub1 mode);

/* ---- Limits in bytes and in characters ----
 *
 * Each count goes in as a limit and comes back as the amount used. A NULL character count does not
 * limit. A surrogate pair is two characters in the UTF-16 sets and in UTF8; shift bytes are none.
 * A pair that meets a limit of one source character stays unconsumed, with status 6, unless the
 * destination takes its halves one by one. The common code and the sets switched by escape
 * sequences are refused with status 7. */

/* lxgcnv() under limits. The bytes of a cut last character count as consumed (status 34). A copy
 * within one set, and GB18030 on either side, leave them; so does UTF16, without a status. The two
 * reserved arguments are not read. Between UTF16 and another set it is lxgt2uc() or lxgu2tc(), so
 * `*destination_bytes` of 0 measures: the result is the bytes needed. */
size_t lxgcnvc(void* destination, const lxcsobj* destination_set, size_t* destination_bytes,
               size_t* destination_characters, const void* source, const lxcsobj* source_set,
               size_t* source_bytes, size_t* source_characters, size_t reserved1, size_t reserved2,
               lxglo* glo);

/* lxgt2u() under limits, any of which may be NULL. It measures when neither destination limit is
 * above 0. A cut last character is left without a status. `path` is LXG_PATH_CHOOSE or the kind of
 * the set. Returns units. */
ub4 lxgt2uc(lxuchar* destination, ub4* destination_bytes, ub4* destination_units,
            const void* source, const lxcsobj* source_set, ub4* source_bytes,
            ub4* source_characters, ub4 path, lxglo* glo);

/* lxgu2t() under limits, in the same way; each character written counts one. Returns bytes. */
ub4 lxgu2tc(void* destination, const lxcsobj* destination_set, ub4* destination_bytes,
            ub4* destination_characters, const lxuchar* source, ub4* source_bytes,
            ub4* source_units, ub4 path, lxglo* glo);

/* lxgcvp() under limits; `*source` moves past what was consumed, and may be at any address. A
 * surrogate pair at a limit of one destination character is like one that meets the end of the
 * buffer. From UTF16 a character that does not fit stays unread: the room must hold the longest
 * one, with its shift bytes. Fails with 0xFFFFFFFF. All pieces of a text must name the same two
 * sets. */
ub4 lxgcvpc(void* destination, const lxcsobj* destination_set, ub4* destination_bytes,
            ub4* destination_characters, const ub1** source, const lxcsobj* source_set,
            ub4* source_bytes, ub4* source_characters, ub4 mode, size_t reserved, lxglo* glo);

/* ---- Display order ---- */

/* From the handle's character set to its display set, shaped and laid out as that set requires, and
 * back, where contextual forms and ligatures become their letters. Both sets are single-byte.
 * lxgs2d() stops at a zero byte. Both use `text`, and as many bytes of `destination`, as work space
 * and return the bytes written: 0 when the handle has no display set or `size` is too small. */
size_t lxgs2d(void* destination, size_t size, void* text, size_t length, const lxhnd* handle,
              lxglo* glo);
size_t lxgd2s(void* destination, size_t size, void* text, size_t length, const lxhnd* handle,
              lxglo* glo);

TESSEL_END_DECLS

#endif
