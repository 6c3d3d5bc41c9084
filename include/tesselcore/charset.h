/* Character-set objects: finding them, and what they know about single characters.
 *
 *   const lxdcs* utf8 = lxhci2h(LX_CHARSET_AL32UTF8, &glo);
 *   const lxdcs* latin = lxhchtoid("ISO-8859-1", 10, &glo); */
#ifndef TESSELCORE_CHARSET_H
#define TESSELCORE_CHARSET_H

#include <tesselcore/locale_handle.h>

TESSEL_BEGIN_DECLS

/* The character-set ids that the code itself knows. data/ lists all of them. */
enum {
  LX_CHARSET_US7ASCII = 1,
  LX_CHARSET_IBM037 = 5,
  LX_CHARSET_ISO_8859_1 = 31,
  LX_CHARSET_TIS_620 = 41,
  LX_CHARSET_IBM_THAI = 42,
  LX_CHARSET_AR8EBCDICX = 70,
  LX_CHARSET_IBM1026 = 93,
  LX_CHARSET_COMMON_CODES = 799, /* built in: the pivot between single-byte sets */
  LX_CHARSET_EUC_JP = 830,
  LX_CHARSET_SHIFT_JIS = 832,
  LX_CHARSET_IBM930 = 835, /* shift-sensitive, with katakana in place of small letters */
  LX_CHARSET_GB18030 = 854,
  LX_CHARSET_UTF8 = 871,         /* a supplementary character is two 3-byte surrogates */
  LX_CHARSET_UTFE = 872,         /* UTF-EBCDIC */
  LX_CHARSET_AL32UTF8 = 873,     /* standard UTF-8 */
  LX_CHARSET_UTF16 = 1000,       /* built in: 16-bit units in the machine's order */
  LX_CHARSET_AL16UTF16 = 2000,   /* UTF-16, big-endian */
  LX_CHARSET_AL16UTF16LE = 2002, /* built in */
  LX_CHARSET_JAPANESE_ESCAPED_1 = 9994,
  LX_CHARSET_JAPANESE_ESCAPED_2 = 9995,
  LX_CHARSET_HZ = 9996,
  LX_CHARSET_ISO_2022_KR = 9997,
  LX_CHARSET_ISO_2022_CN = 9998,
  LX_CHARSET_ISO_2022_JP = 9999
};

/* The character set with this id, or with this name in any letter case, loaded if need be; null if
 * there is none. */
const lxdcs* lxhci2h(ub2 id, lxglo* glo);
const lxdcs* lxhchtoid(const void* name, size_t length, lxglo* glo);

/* The handle's character set (null for a null handle), and its id. */
const lxdcs* lxhdtchid(const lxhnd* handle, lxglo* glo);
ub2 lxhcsn(const lxhnd* handle, lxglo* glo);

/* The id of a character set. */
ub2 lxhh2ci(const lxdcs* charset, lxglo* glo);

/* Whether the handle's character set is based on ASCII, or on EBCDIC. */
boolean lxhasc(const lxhnd* handle, lxglo* glo);
boolean lxhebc(const lxhnd* handle, lxglo* glo);

/* The bytes of every character of a fixed-width set; 0 for any other set, and for null. */
ub4 lxhnsize(const lxdcs* charset);

/* Whether the first set holds every character of the second, but for the controls U+0080 to U+009F,
 * with the same bytes; by id and by NUL-terminated name. An empty name gives LX_STATUS_BAD_CHARSET.
 */
boolean lxdsupid(ub2 superset, ub2 subset, lxglo* glo);
boolean lxdsupsn(const char* superset, const char* subset, lxglo* glo);

/* Whether both sets are based on ASCII, or both on EBCDIC. */
boolean lxdcmptbl(const char* first, const char* second, lxglo* glo);

/* Whether the named set is supported as the set of a database. */
boolean lxIsValidDatabaseCharacterSet(const char* name, lxglo* glo);

/* The bytes of the byte-order mark that `text` begins with, or 0. With `*id` 0 the mark decides the
 * set; otherwise only the marks of that set count. UTF16 becomes the marked order, and so does the
 * opposite order, with LX_WARNING_BYTE_ORDER. */
size_t lxBomDetect(const void* text, size_t length, ub2* id, lxglo* glo);

/* Converts `count` bytes between two single-byte sets; the buffers may overlap. Returns `out`. */
ub1* lxhmcnv(void* out, const void* in, size_t count, const lxdcs* to, const lxdcs* from,
             lxglo* glo);

/* Turns a name into one upper-cased 16-bit code a character, for comparing names. `size` and the
 * result are in bytes. A null set is the first one. lxpmno is the form for multibyte sets. */
size_t lxhmnorm(ub2* out, size_t size, const void* in, size_t length, const lxdcs* charset,
                lxglo* glo);
size_t lxpmno(ub2* out, size_t size, const void* in, size_t length, const lxdcs* charset);

/* Writes one UCS-2 character in `charset` (at most 4 bytes) and returns the bytes. lxhschar returns
 * 0 if a multibyte set lacks the character; lxcgbu2t passes `flag` on to the set's encoder. In the
 * sets 9994 and 9995 the escape sequence is missing before a double-byte code, and the ISO 2022
 * sets give 0. */
size_t lxhschar(const lxdcs* charset, void* out, lxuchar character);
ub2 lxcgbu2t(const lxdcs* charset, void* out, lxuchar character, ub1 flag, lxglo* glo);

/* Whether `available` bytes hold the whole character at `text`; the second is for GB18030. */
boolean lxcdone(const void* text, const lxhnd* handle, size_t available, lxglo* glo);
boolean lxcdone2(const void* text, size_t length, size_t available, const lxhnd* handle,
                 lxglo* glo);

/* Flag of lxcgbgwt: count a surrogate pair by its first half, without looking for the second. */
#define LX_WIDTH_BY_LEAD 0x1u

/* The bytes of the character at `text`, of which `available` can be read. The result may exceed
 * that. A surrogate pair is one character. */
size_t lxcgbgwt(const lxdcs* charset, const void* text, size_t available, ub4 flags);

/* The same for GB18030 alone, given the set or only its class table. */
size_t lxcgbgwt2(const lxdcs* charset, const void* text, size_t available);
size_t lxcgbgwt3(const ub2* classes, const void* text, size_t available);

/* The Unicode value of one GB18030 character. */
lxu4char lxcgbt2u(const lxdcs* charset, const void* character, size_t length);

/* Writes the four GB18030 bytes whose b0 * 12600 + b1 * 1260 + b2 * 10 + b3 is `linear`. */
void lxcgbunLinear(ub4 linear, void* out);

/* What the next lookups give for a character that has no digit value, or no numeric value. */
enum { LX_NO_DIGIT = 10 };
#define LX_NO_NUMERIC_VALUE INT64_MAX

/* Properties of one whole character of `length` bytes: its canonical combining class, its decimal
 * digit value and its numeric value. Chinese digits and multipliers up to 10^8 have none here;
 * lxu4GNumValue() knows them. */
ub2 lxcsugcm(const lxdcs* charset, const void* character, size_t length);
ub1 lxcsugdd(const lxdcs* charset, const void* character, size_t length);
sb8 lxcsugnv(const lxdcs* charset, const void* character, size_t length);

/* The property word and the line-break data of one whole character of AL16UTF16. */
ub2 lxcsugpv(const lxdcs* charset, const void* character);
ub2 lxcsuglbdt(const lxdcs* charset, const void* character);

/* Writes what the set's translation table gives for a character (2 or 4 bytes), or the character
 * itself if it has no entry. Returns the bytes written. */
size_t lxcsuti(const lxdcs* charset, void* out, const void* character, size_t length);

/* Decomposes the run of Hangul syllables at in[*in_position] into jamo at out[*out_position],
 * advancing both. Returns 0, or LX_HANGUL_FAILED if `out_size` is too small or the set is not a
 * Unicode form. */
#define LX_HANGUL_FAILED 0xFFFFFFFFu
ub4 lxcsjmd(void* out, size_t* out_position, size_t out_size, const void* in, size_t* in_position,
            size_t in_length, const lxdcs* charset, lxglo* glo);

/* Composes the run of jamo and syllables at in[*in_position], which is big-endian UCS-2, into
 * `charset` at out[*out_position], advancing both; `*resume` is where the run ends. Unless `final`
 * is set, a set other than AL16UTF16 holds back the last character of the input. `out` needs room
 * for four bytes a unit (AL16UTF16: two). Returns `*out_position`, or 0 if nothing can be done. */
size_t lxcsjmc(void* out, size_t* out_position, const void* in, size_t* resume, size_t* in_position,
               size_t in_length, boolean final, const lxdcs* charset, lxglo* glo);

TESSEL_END_DECLS

#endif
