/* Wide characters: one character of the handle's set as a number, its bytes read big-endian.
 *
 *   lxwalpx(0xC3A9, &utf8, &glo);       not 0: C3 A9 is a letter in AL32UTF8
 *   lxwc2ux(0xC3A9, &utf8, &glo);       0xC389
 *
 * A wide character is not a code point. A wide string ends with a 0. In a set that escape sequences
 * switch each byte is one, and in the ISO 2022 sets it has no class or case. */
#ifndef TESSELCORE_WIDE_CHARACTER_H
#define TESSELCORE_WIDE_CHARACTER_H

#include <tesselcore/collation_value.h>
#include <tesselcore/locale_handle.h>
#include <tesselcore/text_cursor.h>

TESSEL_BEGIN_DECLS

/* Class tests: the LX_CLASS_* bits that the character has of those tested; 0 for a value that is no
 * character of the set. */
ub4 lxwalnx(lxwchar character, const lxhnd* handle, lxglo* glo); /* letter or digit */
ub4 lxwalpx(lxwchar character, const lxhnd* handle, lxglo* glo); /* letter */
ub4 lxwdigx(lxwchar character, const lxhnd* handle, lxglo* glo); /* digit */
ub4 lxwlowx(lxwchar character, const lxhnd* handle, lxglo* glo); /* lower case */
ub4 lxwuppx(lxwchar character, const lxhnd* handle, lxglo* glo); /* upper case */
ub4 lxwpunx(lxwchar character, const lxhnd* handle, lxglo* glo); /* punctuation */
ub4 lxwspax(lxwchar character, const lxhnd* handle, lxglo* glo); /* white space */
ub4 lxwxdix(lxwchar character, const lxhnd* handle, lxglo* glo); /* hexadecimal digit */
ub4 lxwgrax(lxwchar character, const lxhnd* handle, lxglo* glo); /* graphic */
ub4 lxwprix(lxwchar character, const lxhnd* handle, lxglo* glo); /* printable */
ub4 lxwcntx(lxwchar character, const lxhnd* handle, lxglo* glo); /* control, up to the value 255 */

/* Whether the character is printable white space. */
boolean lxwblax(lxwchar character, const lxhnd* handle, lxglo* glo);

/* The character in lower case, and in upper case. */
lxwchar lxwc2lx(lxwchar character, const lxhnd* handle, lxglo* glo);
lxwchar lxwc2ux(lxwchar character, const lxhnd* handle, lxglo* glo);

/* Compares the upper-case forms: -1, 0 or 1. */
sb4 lxwcicx(lxwchar first, lxwchar second, const lxhnd* handle, lxglo* glo);

/* Whether `character` is the one-byte character `basic_code` or its multibyte form. */
boolean lxwctex(lxwchar character, ub4 basic_code, const lxhnd* handle, lxglo* glo);

/* The display columns of the character. */
ub4 lxwdspx(lxwchar character, const lxhnd* handle, lxglo* glo);

/* The wide character for a character literal, whose low 8 bits are taken as a code point. For
 * AL16UTF16LE it is in the top byte. */
lxwchar lxwCvCplrChar(ub4 literal, const lxhnd* handle, lxglo* glo);

/* Reads one character from a stream of bytes. At its end `*end` becomes 1 and the result is 0, with
 * LX_STATUS_ENDS_SHIFTED if that is inside a character. The area keeps the shift state, and gets
 * the bytes read (lxlocbrd) and those of them that are the character (lxlocbwr). A byte that was
 * read cannot be given back, so a malformed character is as long as its first byte announces. */
lxwchar lxwwsg(lxmgetf source, void* context, const lxhnd* handle, lxglo* glo, ub4* end);

/* The first place inside the wide string where a line may break, or null: one that lxuSchBoundary()
 * finds with LXU_LINE_BREAKS, unless the handle's language forbids the character before it at the
 * end of a line or the one after it at the start. After a line feed or the like it always may.
 * `*mark` tells whether the character before the place is one that the language marks, as a soft
 * hyphen. `reserved` is 0. */
lxwchar* lxwwrap(const lxhnd* handle, const lxwchar* text, sb4 reserved, ub4* mark, lxglo* glo);

/* Converts a wide string to upper case with LX_CASE_UPPER, else to lower case. With
 * LX_WIDE_CASE_LINGUISTIC the special cases of `collation` (in lxwCnvCase, the handle's) apply, and
 * `out` needs room for three characters for each one. Returns the characters written with the
 * terminator, or 0 for an unusable collation; lxlocbrd is the characters read without it. */
#define LX_WIDE_CASE_LINGUISTIC 0x2u
size_t lxwCnvCase2(lxwchar* out, const lxwchar* in, ub4 flags, const lxhnd* handle,
                   lxcollid collation, lxglo* glo);
size_t lxwCnvCase(lxwchar* out, const lxwchar* in, ub4 flags, const lxhnd* handle, lxglo* glo);

/* Writes the version banner of the language-support runtime with its NUL and returns
 * LX_VERSION_BANNER_SIZE; returns 0 if `size` is smaller. */
enum { LX_VERSION_BANNER_SIZE = 39 };
size_t lxvers(char* out, size_t size);

TESSEL_END_DECLS

#endif
