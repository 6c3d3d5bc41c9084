/* One character of a character set: its class, display width, case and Unicode value.
 *
 *   const struct lxdcs* utf8 = lxhci2h(873, &glo);
 *   lxu4char value = lxcsm2uAL32UTF8(utf8, "\xE2\x82\xAC", 3);    gives 0x20AC
 *
 * These functions are given a whole character and check no room; text of unknown quality is walked
 * with a cursor (text_cursor.h). The *code* of a character is its bytes read as a big-endian
 * number. All are pure, apart from what they say they leave in the global area.
 *
 * They know nothing of escape sequences: in the sets 9994 and 9995 they read and write a
 * double-byte code without the sequence that must stand before it, and in the ISO 2022 sets they
 * find no character.
 */
#ifndef TESSELCORE_TEXT_CHARACTER_H
#define TESSELCORE_TEXT_CHARACTER_H

#include <tesselcore/text_flags.h>

/* The bits of a class value. */
#define LX_CLASS_TRAIL_BYTES 0x3u /* in the class table: how many bytes follow this lead byte */
#define LX_CLASS_UPPER 0x4u
#define LX_CLASS_LOWER 0x8u
#define LX_CLASS_WIDE 0x10u /* two display columns */
#define LX_CLASS_DIGIT 0x20u
#define LX_CLASS_SPACE 0x40u
#define LX_CLASS_PUNCTUATION 0x80u
#define LX_CLASS_CONTROL 0x100u
#define LX_CLASS_HEX_DIGIT 0x200u
#define LX_CLASS_PRINTING_BLANK 0x400u
#define LX_CLASS_LETTER 0x800u
#define LX_CLASS_ALPHANUMERIC (LX_CLASS_LETTER | LX_CLASS_DIGIT)
#define LX_CLASS_GRAPHIC (LX_CLASS_ALPHANUMERIC | LX_CLASS_PUNCTUATION)
#define LX_CLASS_PRINTABLE (LX_CLASS_GRAPHIC | LX_CLASS_PRINTING_BLANK)

/* A display width that depends on the language: two columns in East Asia, one elsewhere. */
#define LX_WIDTH_AMBIGUOUS 3

/* Which of a set's two replacement characters stands for a value that it lacks. A set that has
 * only one uses that one, except for values below U+3000 under LX_REPLACE_BY_VALUE. */
#define LX_REPLACE_BY_VALUE 0 /* the multibyte one from U+3000 on */
#define LX_REPLACE_SINGLE_BYTE 1
#define LX_REPLACE_MULTIBYTE 2

/* Room for any character that an encoder writes: 8 in UTFE, 6 in UTF8, 4 elsewhere. */
#define LX_MAX_CHARACTER_BYTES 8

/* The type of the encoders, lxcsu2mx and its kin. */
typedef ub2 (*lxcsu2mf)(const struct lxdcs* set, void* out, lxu4char value, ub1 replacement,
                        struct lxglo* glo);

TESSEL_BEGIN_DECLS

/* Classes and widths */

/* The class trie of the handle's set, for lxcsgmt and lxmtblank. Null when it has none. */
const void* lxmbctype(const struct lxhnd* handle, struct lxglo* glo);

/* The class value of a multibyte character, 0 when the set does not define it. lxcgbgmt serves
 * GB18030, where an undefined four-byte character is LX_CLASS_WIDE and nothing else. */
ub2 lxcsgmt(const void* character, const void* class_trie);
ub2 lxcsgmc(const struct lxdcs* set, const void* character);
ub2 lxcgbgmt(const struct lxdcs* set, const void* character, ub2 length);

/* Whether a multibyte character is white space that takes a column. */
boolean lxmtblank(const void* character, const void* class_trie);

/* The display columns of a character: 1, 2 or, for the second of two surrogates, 0; in 16-bit sets
 * also LX_WIDTH_AMBIGUOUS, and 0 for combining marks. lxcgbgmw reads GB18030 within `available`. */
ub4 lxcsgmw(const struct lxdcs* set, const void* character);
ub4 lxcgbgmw(const struct lxdcs* set, const void* character, size_t available);

/* Ligatures of single-byte sets. All three give 0 for "none". */

/* 1 when `byte` is the first component of a ligature, 2 when it is the second. */
ub4 lxcsccm(const struct lxdcs* set, ub1 byte);
/* The first component of `ligature`; the second goes to `*second`. */
ub1 lxcsgcm(const struct lxdcs* set, ub1* second, ub1 ligature);
/* The ligature of two components. */
ub1 lxcsglg(const struct lxdcs* set, ub1 first, ub1 second);

/* Fills `out` with as many whole pad characters as fit, and returns the bytes written. In UTF16
 * (id 1000) a buffer at an odd address gets none. lxnpdpc also stops at `*characters`, and stores
 * what it wrote in both counts. */
size_t lxnpdp(void* out, size_t size, const struct lxdcs* set);
size_t lxnpdpc(void* out, size_t* bytes, size_t* characters, const struct lxdcs* set);

/* To Unicode */

/* The Unicode value of a character of two or more bytes; U+FFFD when the bytes are no character or
 * have no mapping. Choose by the set's id; lxcsm2uUTF32 serves the sets whose tables hold 32-bit
 * values, and lxcsm2ux all others. lxcsm2uxLight is lxcsm2ux for a set known to be table-driven.
 * UTF8 takes a surrogate pair as 6 bytes, UTFE as 8. */
lxu4char lxcsm2uAL32UTF8(const struct lxdcs* set, const void* character, ub2 length);
lxu4char lxcsm2uUTF8(const struct lxdcs* set, const void* character, ub2 length);
lxu4char lxcsm2uUTFE(const struct lxdcs* set, const void* character, ub2 length);
lxu4char lxcsm2uAL16UTF16(const struct lxdcs* set, const void* character, ub2 length);
lxu4char lxcsm2uAL16UTF16LE(const struct lxdcs* set, const void* character, ub2 length);
lxu4char lxcsm2uGB18030(const struct lxdcs* set, const void* character, ub2 length);
lxu4char lxcsm2uUTF32(const struct lxdcs* set, const void* character, ub2 length);
lxu4char lxcsm2ux(const struct lxdcs* set, const void* character, ub2 length);
lxu4char lxcsm2uxLight(const struct lxdcs* set, const void* character, ub2 length);

/* From Unicode */

/* Writes the character for `value` and returns its length. A value that the set lacks, and U+FFFD
 * itself, become the replacement character (LX_REPLACE_*) and set the area's warning to 1000.
 * lxcsu2mx uses the low 16 bits of the value, and gives 0 with status 7 for the ids 799 and 1000.
 */
ub2 lxcsu2mAL32UTF8(const struct lxdcs* set, void* out, lxu4char value, ub1 replacement,
                    struct lxglo* glo);
ub2 lxcsu2mUTF8(const struct lxdcs* set, void* out, lxu4char value, ub1 replacement,
                struct lxglo* glo);
ub2 lxcsu2mUTFE(const struct lxdcs* set, void* out, lxu4char value, ub1 replacement,
                struct lxglo* glo);
ub2 lxcsu2mAL16UTF16(const struct lxdcs* set, void* out, lxu4char value, ub1 replacement,
                     struct lxglo* glo);
ub2 lxcsu2mAL16UTF16LE(const struct lxdcs* set, void* out, lxu4char value, ub1 replacement,
                       struct lxglo* glo);
ub2 lxcsu2mGB18030(const struct lxdcs* set, void* out, lxu4char value, ub1 replacement,
                   struct lxglo* glo);
ub2 lxcsu2mUTF32(const struct lxdcs* set, void* out, lxu4char value, ub1 replacement,
                 struct lxglo* glo);
ub2 lxcsu2mx(const struct lxdcs* set, void* out, lxu4char value, ub1 replacement,
             struct lxglo* glo);

/* Looks `value` up in a set's Unicode-to-bytes table. Returns the bytes written, 0 for no entry. */
ub2 lxcsu22m(const void* block_table, lxuchar value, void* out);

/* Writes the replacement for `value`, sets the area's warning to 1000 and returns the length. */
ub2 lxcsureplace(const struct lxdcs* set, void* out, lxu4char value, ub1 replacement,
                 struct lxglo* glo);

/* Basic characters: the letters, digits and signs that a multibyte set holds twice */

/* Writes the multibyte form of the basic code and returns its length; 0 when it has none. */
ub2 lxcss2m(const struct lxdcs* set, void* out, ub1 basic_code);
/* The basic code of which the character is the multibyte form, or 0. */
ub1 lxcsm2s(const struct lxdcs* set, const void* character, ub2 length);

/* Whether no byte of a multibyte character can be mistaken for a one-byte character. */
boolean lxCharsetIsByteUnique(const struct lxdcs* set);

/* Case */

/* Writes the lower- or upper-case form of a multibyte character, or the character itself when it
 * has none, and returns the length, which may differ. `out` needs 4 bytes. The lxpmm forms are for
 * sets that are not held in 16-bit units. */
ub2 lxcsmlo(const struct lxdcs* set, void* out, const void* character, ub2 length);
ub2 lxcsmup(const struct lxdcs* set, void* out, const void* character, ub2 length);
ub2 lxpmmlo(const struct lxdcs* set, void* out, const void* character, ub2 length);
ub2 lxpmmup(const struct lxdcs* set, void* out, const void* character, ub2 length);

/* The same by code, for characters of any length. */
lxwchar lxcswlo(const struct lxdcs* set, lxwchar code);
lxwchar lxcswup(const struct lxdcs* set, lxwchar code);

TESSEL_END_DECLS

#endif
