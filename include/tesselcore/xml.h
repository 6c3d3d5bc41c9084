/* Text for XML documents: escaping, references, names and the XML declaration.
 *
 *   lxgcvp_init(&glo);
 *   const ub1* in = text;
 *   size_t left = length;
 *   do {
 *     sb4 written = lxXmlGEntEsc(buffer, sizeof buffer, &in, &left, LX_XML_LAST_PIECE, &h, &glo);
 *     if (written < 0) break;
 *     fwrite(buffer, 1, written, file);                      a<b  becomes  a&lt;b
 *   } while (glo.lxgloloc.lxlocerr == LX_STATUS_OUTPUT_TOO_SMALL);
 *
 * The functions that take `const ub1** in` work in pieces. They move `*in` and `*length` past what
 * they consumed and return the bytes written. A character whose output does not fit stays in the
 * input, with LX_STATUS_OUTPUT_TOO_SMALL. So does one that is cut, but even after the last piece
 * only `*length` tells. The area gets the bytes read and the characters written, and carries the
 * shift state from piece to piece, so it serves one text at a time. Call lxgcvp_init before each
 * text in a set with shift bytes: in the mode that another has left, markup would pass for
 * double-byte characters. UTF16 and AL16UTF16LE, and the sets that escape sequences switch, give -1
 * with LX_STATUS_BAD_CHARSET.
 *
 * The last piece may be empty. Characters are delimited as lxgcnv does it, so a malformed one hides
 * no markup. Its bytes are kept; between two sets it becomes "&#xfffd;", with LX_WARNING_REPLACED.
 */
#ifndef TESSELCORE_XML_H
#define TESSELCORE_XML_H

#include <tesselcore/unicode.h>

TESSEL_BEGIN_DECLS

/* At the end of this piece, bring shift-sensitive output back to single-byte mode. The first does
 * so if there is room, and is only for lxXmlCvEsc between two different sets; the second keeps room
 * for it. */
#define LX_XML_CLOSE_IF_ROOM 0x1u
#define LX_XML_LAST_PIECE 0x2u

#define LX_XML_ENCODE 0x10000u
#define LX_XML_DECODE 0x20000u

/* What is escaped besides "&" and "<". */
#define LX_XML_ESCAPE_TAB 0x100000u
#define LX_XML_ESCAPE_LINE_FEED 0x200000u /* in EBCDIC, the new-line byte too */
#define LX_XML_ESCAPE_CARRIAGE_RETURN 0x400000u
#define LX_XML_ESCAPE_GREATER_THAN 0x1000000u
#define LX_XML_ESCAPE_APOSTROPHE 0x2000000u
#define LX_XML_ESCAPE_QUOTATION_MARK 0x4000000u
#define LX_XML_ESCAPE_ALL_SIGNS 0x7000000u /* the last three */

/* Replaces markup characters by references, in `charset`; with LX_XML_DECODE it is lxXmlGEntUnEsc.
 * The other two add LX_XML_ESCAPE_ALL_SIGNS, and lxXmlGEntEsc works in the handle's set. */
sb4 lxXmlGEntEscImpl(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                     const lxcsobj* charset, const lxhnd* handle, lxglo* glo);
sb4 lxXmlGEntEsc2(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                  const lxcsobj* charset, const lxhnd* handle, lxglo* glo);
sb4 lxXmlGEntEsc(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                 const lxhnd* handle, lxglo* glo);

/* Replaces numeric references, and the named ones of XML and HTML 4, by their characters. Any other
 * "&" is text, as is one whose reference the piece cuts. Digits that do not convert leave the
 * status of lxsCnvNumStrToInt, but do not end the call. If the list of names cannot be loaded,
 * named references stay as they are and the status is LX_STATUS_LOAD_FAILED. */
sb4 lxXmlGEntUnEsc(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                   const lxhnd* handle, lxglo* glo);

/* Writes "]]&gt;" for each "]]>". Except in the LX_XML_LAST_PIECE, a final "]" or "]]" stays in the
 * input, to be passed again with the next piece. A piece of fewer than three characters' bytes is
 * copied whole; the area remembers its brackets until the last piece or lxgcvp_init. */
sb4 lxXmlCDataEsc(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                  const lxhnd* handle, lxglo* glo);

/* Writes each character that XML 1.0 does not allow as a numeric reference. That does not
 * make it allowed: only XML 1.1 takes such references, and not those of all characters. Here a cut
 * character too gives LX_STATUS_OUTPUT_TOO_SMALL, even in the LX_XML_LAST_PIECE, which it ends: do
 * not call again if 20 bytes of room were left. A final high surrogate is cut except in the last
 * piece. */
sb4 lxXmlCharRefEsc(void* out, size_t size, const ub1** in, size_t* length, ub4 flags,
                    const lxcsobj* charset, lxglo* glo);

/* Converts and escapes in one pass. A character that `to` lacks becomes a numeric reference, with
 * LX_WARNING_REPLACED. GB18030, UTF16, AL16UTF16LE, the common code and the escape-switched sets
 * give 0 with LX_STATUS_COPIED_UNCONVERTED; with a null set the bytes are copied, with that status.
 * lxXmlCvEsc adds LX_XML_ESCAPE_ALL_SIGNS. */
sb8 lxXmlCvEsc0(void* out, const lxcsobj* to, size_t size, const ub1** in, const lxcsobj* from,
                size_t* length, ub4 flags, lxglo* glo);
sb8 lxXmlCvEsc(void* out, const lxcsobj* to, size_t size, const ub1** in, const lxcsobj* from,
               size_t* length, ub4 flags, lxglo* glo);

/* The same between two single-byte sets; the area's bytes read tell how far it got. The caller
 * clears the status and the replacement flag. */
size_t lxXmlCvEscSingle(void* out, size_t size, const void* in, size_t length, ub4 flags,
                        const lxcsobj* to, const lxcsobj* from, lxglo* glo);

/* Flags of lxXmlCnvIntToNumStr(). */
enum { LX_XML_DECIMAL = 0x4, LX_XML_HEXADECIMAL = 0x8, LX_XML_UPPER_CASE = 0x2000 };

/* Writes the digits of `value` in `set` (ASCII or EBCDIC bytes, or units for AL16UTF16) and returns
 * the bytes written; the characters written count them. A `width` other than 0 is the exact size in
 * bytes, filled with leading zeros. Returns 0 with status 6 when `size` or `width` is too small,
 * and with status 26 when the flags name no base. */
size_t lxXmlCnvIntToNumStr(void* destination, size_t size, ub4 value, size_t width, ub4 flags,
                           const lxcsobj* set, lxglo* glo);

/* The families of sets whose markup characters have the same bytes. */
enum { LX_XML_ROW_ASCII, LX_XML_ROW_EBCDIC, LX_XML_ROW_EBCDIC_TURKISH };
#define LX_XML_NO_REFERENCE 0xFFFFFFFFu

/* The number that the reference at `ampersand` stands for, which need not be a code point, with its
 * bytes in `*length`; or LX_XML_NO_REFERENCE. `available` bytes can be read. One function for each
 * kind of set: single-byte, multibyte, shift-sensitive and AL16UTF16. A name or number has at most
 * seven characters in the first and the last, and eight in the others. */
ub4 lxXmlMatchRefSingle(const void* ampersand, size_t available, size_t* length, ub4 row,
                        const lxhnd* handle, lxglo* glo);
ub4 lxXmlMatchRef(const void* ampersand, size_t available, size_t* length, ub4 row,
                  const lxhnd* handle, lxglo* glo);
ub4 lxXmlMatchRefShift(const void* ampersand, size_t available, size_t* length, ub4 row,
                       const lxhnd* handle, lxglo* glo);
ub4 lxXmlMatchRefUTF16(const void* ampersand, size_t available, size_t* length, const lxhnd* handle,
                       lxglo* glo);

/* With LX_XML_ENCODE: also escape every ":", and put "_xFFFF_" before a leading "xml". */
#define LX_XML_FULL_ESCAPING 0x40000u

/* Statuses of the identifier conversion, besides LX_STATUS_OUTPUT_TOO_SMALL. */
enum {
  LX_XML_STATUS_CHARSET_REFUSED = 8, /* a set that lxXmlCvEsc refuses; or no Unicode database */
  LX_XML_STATUS_BAD_ESCAPE = 20,
  LX_XML_STATUS_NO_DIRECTION = 26
};

/* Turns a SQL identifier into an XML name (LX_XML_ENCODE), writing "_x0020_" or "_x0001D11E_" for a
 * character that a name cannot hold, or back (LX_XML_DECODE). A `size` of 0 measures. With
 * LX_TEXT_NUL_ENDED a NUL ends the input, and one is written and counted. Returns the bytes
 * written; the area's bytes read tell how far it got: decoding stops without a status at an "_x"
 * too near the end to be an escape. */
size_t lxXmlIdConv(void* out, size_t size, const void* in, size_t length, ub4 flags,
                   const lxhnd* handle, lxglo* glo);

/* The same in UTF-16, counted in units. A zero unit ends the input, and one is written and counted
 * if there is room. The units read are the area's lxloccrd, modulo 65536. That count and the
 * status go to the context's own area, so threads cannot share a context for this call. */
ub4 lxuXmlIdConv(const lxuctx* context, lxuchar* out, ub4 capacity, const lxuchar* in, ub4 length,
                 ub4 flags);

/* Bits of lxXmlPrologue.flags. */
#define LX_PROLOGUE_COMPLETE 0x1u
#define LX_PROLOGUE_HAS_ENCODING 0x2u
#define LX_PROLOGUE_HAS_STANDALONE 0x4u
#define LX_PROLOGUE_STANDALONE_YES 0x10u
#define LX_PROLOGUE_VERSION_1_0 0x100u
#define LX_PROLOGUE_VERSION_1_1 0x200u

/* What an XML declaration says. After a failure it holds what was read before it. */
typedef struct lxXmlPrologue {
  sb2 charset_id;    /* of the document; -1 after most failures */
  ub8 length;        /* bytes through "?>", a byte-order mark included */
  char encoding[51]; /* NUL-terminated, like the version */
  ub8 encoding_length;
  char version[17];
  ub8 version_length;
  ub4 flags;
} lxXmlPrologue;

TESSEL_STATIC_ASSERT(sizeof(lxXmlPrologue) == 120);

/* Flags of lxXmlPrologueParser. Without the first, the name of a UTF-8 encoding is cleared. */
#define LX_PROLOGUE_FILL_ENCODING \
  0x1u /* name the set if the declaration does not, or names another */
#define LX_PROLOGUE_UNMARKED_UTF16 0x2u /* recognise UTF-16 without a byte-order mark */

enum { LX_PROLOGUE_LEAST_BYTES = 21 };

/* Results of lxXmlPrologueParser. */
enum {
  LX_PROLOGUE_OK = 0,
  LX_PROLOGUE_NOT_BYTE_FOR_BYTE = 1, /* an EBCDIC declaration has more than single-byte text */
  LX_PROLOGUE_SYNTAX_ERROR = 2,
  LX_PROLOGUE_CUT = 3, /* it does not end in the input; in UTF-16 and EBCDIC, in 256 characters */
  LX_PROLOGUE_UNKNOWN_ENCODING = 4,
  LX_PROLOGUE_NO_DECLARATION = 5,
  LX_PROLOGUE_NO_VERSION = 6,
  LX_PROLOGUE_BAD_VERSION = 7,
  LX_PROLOGUE_UNCLOSED_VALUE = 8,
  LX_PROLOGUE_ENCODING_WITHOUT_LETTER = 9,
  LX_PROLOGUE_BAD_ENCODING = 10, /* too long, or not set off by white space */
  LX_PROLOGUE_BAD_STANDALONE = 11,
  LX_PROLOGUE_BAD_ARGUMENT = 12,
  LX_PROLOGUE_NO_EBCDIC_DATA = 13,
  LX_PROLOGUE_CONVERSION_FAILED = 14,
  LX_PROLOGUE_UNKNOWN_MAPPED_ENCODING = 15,
  LX_PROLOGUE_ENCODING_CONTRADICTED = 16 /* by the bytes of the declaration itself */
};

/* Reads the XML declaration that the first `length` bytes of a document begin with, at least
 * LX_PROLOGUE_LEAST_BYTES, and finds the document's character set. One that names no encoding is
 * taken for UTF-8, even if the declaration itself is in EBCDIC (but for IBM930); so is "utf8". */
sword lxXmlPrologueParser(const void* text, size_t length, ub4 flags, lxXmlPrologue* prologue,
                          lxglo* glo);

TESSEL_END_DECLS

#endif
