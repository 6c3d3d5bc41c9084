/* Conversion of text that goes into an XML document: a character that the destination cannot hold
 * is written as a numeric character reference ("&#xe9;"), never in part, and sets the replacement
 * flag. Arguments and statuses are those of <tesselcore/convert.h>, except as said here. */
#ifndef TESSELCORE_CONVERT_XML_H
#define TESSELCORE_CONVERT_XML_H

#include <tesselcore/convert.h>
#include <tesselcore/text_character.h>

/* The longest reference, in bytes. */
enum { LXG_REFERENCE_SIZE = 10, LXG_REFERENCE_SIZE_UTF16 = 20 };

TESSEL_BEGIN_DECLS

/* Converts a whole buffer and returns the bytes written. It stops before a cut last character, with
 * status 34. Status 7 for a NULL set; 8 for AL16UTF16LE, the common code and the
 * second-generation sets; 20 for a broken surrogate pair in a UTF16 source. The flags are not read.
 */
size_t lxgXmlConv(void* destination, const lxcsobj* destination_set, size_t capacity,
                  const void* source, const lxcsobj* source_set, size_t length, ub2 flags,
                  lxglo* glo);

/* Converts a piece, with an LXG_PIECE_ mode, and moves `*source` and `*length` past what it
 * consumed. Only the shift states are kept in `glo`: a character that is cut or does not fit stays
 * in the source, and the caller passes it again in front of the next piece. So does the high
 * surrogate that ends a piece. In the last piece that is status 34, or 20 for the surrogate in a
 * UTF16 source. Into
 * UTF16, LXG_PIECE_LAST_FIXED forgets the source's shift state unless there was too little room. */
size_t lxgXmlPcnv(void* destination, const lxcsobj* destination_set, size_t capacity,
                  const ub1** source, const lxcsobj* source_set, size_t* length, ub4 mode,
                  lxglo* glo);

/* Between two single-byte sets. The caller clears the status and the replacement flag. With one set
 * on both sides, or no room at all, only the bytes read tell that the text did not fit. */
size_t lxgXmlhmcnv(void* destination, size_t capacity, const void* source, size_t length,
                   const lxcsobj* destination_set, const lxcsobj* source_set, lxglo* glo);

/* From UTF-16 in the machine's order; the "bytes consumed" count units. It stops with status 20 at
 * a high surrogate that no low one follows. The flags are not read. */
ub4 lxgXmlu2t(void* destination, const lxcsobj* destination_set, ub4 capacity,
              const lxuchar* source, ub4 units, ub2 flags, lxglo* glo);

/* ---- One character ----
 *
 * `output` must hold LXG_REFERENCE_SIZE bytes (LXG_REFERENCE_SIZE_UTF16 for the _utf16 forms, whose
 * set is AL16UTF16). `markers` is "&#x;" in the set's own bytes. All return the bytes written.
 * Writing a reference clears the status and leaves its number of digits as the characters
 * converted. */

/* Writes the reference to `value`. */
ub2 lxgXmlEscChar(const ub1* markers, ub1* output, lxu4char value, const lxcsobj* set, lxglo* glo);
ub2 lxgXmlEscChar_utf16(ub1* output, lxu4char value, const lxcsobj* set, lxglo* glo);

/* Writes `value` through `encode` or, when that had to replace it, as a reference. */
ub2 lxgXmlcsu2m(lxcsu2mf encode, const ub1* markers, const lxcsobj* set, ub1* output,
                lxu4char value, ub1 width, lxglo* glo);
ub2 lxgXmlcsu2m_utf16(lxcsu2mf encode, const lxcsobj* set, ub1* output, lxu4char value, ub1 width,
                      lxglo* glo);

/* The markers for ASCII-based sets and for AL16UTF16. */
extern const ub1 lxgxml_esc_fmt_ascii[4];
extern const ub1 lxgxml_esc_fmt_utf16[8];

/* The markers for EBCDIC sets. The number sign differs from set to set, so it is given as a Unicode
 * value; set 835 has an "x" of its own. */
extern const ub1 lxgxml_ampersand_ebcdic;
extern const lxu4char lxgxml_number_ucs4;
extern const ub1 lxgxml_x_ebcdic;
extern const ub1 lxgxml_x_ebcdic_spec;
extern const ub1 lxgxml_semicolon_ebcdic;

TESSEL_END_DECLS

#endif
