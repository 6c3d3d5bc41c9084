/* Shaping and bidirectional layout of single-byte Arabic text.
 *
 * All functions work in the display character set of `display`, which is laid out like an EBCDIC
 * code page. lxgs2d() and lxgd2s() in <tesselcore/convert.h> put them together:
 *
 *   logical text -> lxxshape -> lxxligc -> lxxlayout -> display
 *   display -> lxxrlayout -> lxxligd -> logical text
 *
 * Only the low 8 bits of a character argument are used. Hebrew text is not reordered. */
#ifndef TESSELCORE_BIDI_H
#define TESSELCORE_BIDI_H

#include <tesselcore/locale_handle.h>

/* Bits of the class tables. A left-to-right letter has none. */
enum {
  LXX_RIGHT_TO_LEFT = 0x01,
  LXX_NEUTRAL = 0x02,
  LXX_DIGIT = 0x04,
  LXX_OPENING = 0x08,
  LXX_CLOSING = 0x10,
  LXX_SPACE = 0x20,
  LXX_ENDS_NUMBER = 0x40
};

/* The contextual forms of a letter. */
enum { LXX_FORM_INITIAL = 0, LXX_FORM_MEDIAL = 1, LXX_FORM_FINAL = 2, LXX_FORM_ISOLATED = 3 };

/* Results of lxxcomp(). */
enum { LXX_NO_COMPONENT = 0, LXX_FIRST_COMPONENT = 1, LXX_SECOND_COMPONENT = 2 };

TESSEL_BEGIN_DECLS

/* Classes by byte: of logical text, and of visual text from a left-to-right and from a
 * right-to-left display. They differ in the direction of the digits; only the last two know
 * brackets. */
extern const ub1 lxxbdltro[256];
extern const ub1 lxxbdtri[256];
extern const ub1 lxxbdrtli[256];

/* Lays a line of `length` bytes out in the order in which the display writes: runs against its
 * direction are reversed, their neutrals mirrored, and numbers kept in reading order. The buffers
 * must not overlap. A line that begins with a zero byte is not written. Returns 0 when there is no
 * display set or a buffer is NULL. */
boolean lxxlayout(ub1* out, const ub1* in, size_t length, const lxhnd* display, lxglo* glo);

/* The reverse, from display order to logical order. It is not exact for every mix of digits,
 * brackets and Latin words. */
boolean lxxrlayout(ub1* out, const ub1* in, size_t length, const lxhnd* display, lxglo* glo);

/* Gives each letter of a logical text, up to its first zero byte, its contextual form. Returns 0,
 * without writing, when there is no display set, no input, or `size` is below `length`. */
boolean lxxshape(const ub1* in, size_t length, ub1* out, size_t size, const lxhnd* display,
                 lxglo* glo);

/* The form of `current` between its neighbours; the LXX_FORM_ value is stored in `*form`. */
ub1 lxxacsd(ub4 previous, ub4 current, ub4 next, ub1* form, const lxhnd* display, lxglo* glo);

/* Whether the display set has contextual forms, and whether it has ligatures. */
boolean lxxshpr(const lxhnd* display, lxglo* glo);
boolean lxxliga(const lxhnd* display, lxglo* glo);

/* Which component of a ligature `character` can be. */
ub4 lxxcomp(ub4 character, const lxhnd* display, lxglo* glo);

/* The ligature of two characters, and the first and second component of one; 0 for none. */
ub1 lxxclig(ub4 first, ub4 second, const lxhnd* display, lxglo* glo);
ub1 lxxfcm(ub4 ligature, const lxhnd* display, lxglo* glo);
ub1 lxxscm(ub4 ligature, const lxhnd* display, lxglo* glo);

/* Composes ligatures in place and returns the new length. */
size_t lxxligc(ub1* text, size_t length, const lxhnd* display, lxglo* glo);

/* Decomposes ligatures and returns the bytes written; 0 when `size` is too small. */
size_t lxxligd(ub1* out, size_t size, const ub1* in, size_t length, const lxhnd* display,
               lxglo* glo);

TESSEL_END_DECLS

#endif
