/* Small text services that work straight from the language data: padding, blank-padded comparison,
 * trimming, characters by code, and strftime in a handle's language. Lengths are in bytes.
 *
 * In a set that escape sequences switch, lxdprl takes each byte for a column, so that it may cut
 * inside a sequence; to lxdchn nothing that they switch is in a set, and in the ISO 2022 sets
 * nothing is white space. */
#ifndef TESSELCORE_LOCALE_TEXT_H
#define TESSELCORE_LOCALE_TEXT_H

#include <tesselcore/locale_handle.h>

TESSEL_BEGIN_DECLS

struct lxmcur;
struct tm;

enum { LX_PAD_ON_LEFT = 0, LX_PAD_ON_RIGHT = 1 };

/* Writes `text` to `out`, cut or padded to `width` display columns (in a single-byte set, bytes).
 * The padding repeats the NUL-terminated `pad`, or the blank if that is null or empty. `out` must
 * hold the result, whose bytes are left in lxlocbwr. Returns where the padding starts, or null if
 * there is none. Columns that no whole blank fills give LX_STATUS_PADDING_INCOMPLETE. */
ub1* lxdprl(const void* text, size_t length, void* out, size_t width, const void* pad, ub4 side,
            const lxhnd* handle, lxglo* glo);

/* Compares bytes as if the shorter text were padded with blanks. Returns 0, or the position of the
 * first difference, from 1: positive if `a` is the greater. */
sb8 lxdnscmp(const void* a, size_t a_length, const void* b, size_t b_length, const lxdcs* charset);

/* Flags of lxdchn. */
#define LX_TRIM_FROM_END 0x1u
#define LX_TRIM_IGNORE_CASE 0x10u

/* The first character of `text` (with LX_TRIM_FROM_END, the last) that is not in the NUL-terminated
 * `set`, or not white space if that is null. Null if there is none. The text ends at a NUL too.
 * A `stop` cursor receives that position and the shift state there; if there is none, the end,
 * except after a search from the start for white space. */
ub1* lxdchn(const void* text, size_t length, const void* set, ub4 flags, struct lxmcur* stop,
            const lxhnd* handle, lxglo* glo);

/* Writes the character whose bytes are `code`, or the replacement character with
 * LX_WARNING_REPLACED if the set has none such. Returns the bytes, at most 5; no room is checked.
 */
size_t lxdn2m(ub4 code, struct lxmcur* out, lxglo* glo);

/* What lx2seq looks for. */
enum { LX_FIND_DESIGNATION = 0, LX_FIND_SHIFT = 1, LX_FIND_LEAD_BYTE = 2 };

/* Finds the member of an escape-switched set that the `available` bytes select, or begin to.
 * Returns 1 and stores its index, or 0. */
boolean lx2seq(const lxdcs* switched, const void* bytes, ub1* member, ub1 what, size_t available);

/* Whether an escape-switched set converts through one ordinary set alone, or its first member is
 * `charset`; if so, stores the id of that member. */
boolean lxmatch(const lxdcs* charset, const lxdcs* switched, ub2* id);

/* Formats a time by the NUL-terminated `pattern`, like strftime with the directives
 * a A b B c d D H I j m M p S U w W x X y Y and %, in the handle's language and character set. %D
 * is the day of the month padded with a blank. Any other directive writes "?" and leaves
 * LX_STATUS_INVALID_ARGUMENT. A handle of 16-bit units interprets no directive.
 * Returns the bytes before the NUL, or 0 with a status if `size` is too small or a name cannot be
 * had. */
size_t lxhsftime(void* out, size_t size, const void* pattern, const struct tm* time,
                 const lxhnd* handle, lxglo* glo);

/* The same into an output cursor, unterminated, within `room` bytes. lxlocbrd is the bytes
 * of the pattern and its NUL, lxlocbwr the bytes written. */
size_t lxisftx(struct lxmcur* out, size_t room, const void* pattern, const struct tm* time,
               ub4 unused, lxglo* glo);

TESSEL_END_DECLS

#endif
