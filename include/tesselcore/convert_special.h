/* The converters that lxgcnv(), lxgcvp() and their kin choose for three families of character sets:
 * the second-generation sets (ISO 2022: ids 9996 to 9999), the Japanese escape-sequence sets (9994
 * and 9995) and GB18030 (854). Arguments and statuses are those of <tesselcore/convert.h>, except
 * as said here. */
#ifndef TESSELCORE_CONVERT_SPECIAL_H
#define TESSELCORE_CONVERT_SPECIAL_H

#include <tesselcore/convert.h>

/* How lxgbcnv() and lxgbcvp() report. */
enum {
  LXG_REPORT_IN_ARGUMENTS =
      0,                   /* byte counts become the amounts used; character limits are lowered */
  LXG_REPORT_IN_STATUS = 1 /* as lxgcnv() and lxgcvp() do */
};

TESSEL_BEGIN_DECLS

/* ---- Second-generation sets ----
 *
 * A text starts in the set's first member and is returned to it at its end. Status 30 when all of
 * it was written but the sequence that does so; 7 when a member set cannot be found (23: cannot be
 * loaded). The replacement character is that of the member set which was used last. */

/* lxgcnv() for a pair of which at least one is second-generation (else status 7). */
size_t lxg2cnv(void* destination, const lxcsobj* destination_set, size_t capacity,
               const void* source, const lxcsobj* source_set, size_t length, lxglo* glo);

/* Writes text of `member_set` as second-generation text, without going through Unicode. It stops
 * before a character that no member claims. The "bytes consumed" count characters. */
size_t lxg2o2i(void* destination, const lxcsobj* destination_set, size_t capacity,
               const void* source, const lxcsobj* member_set, size_t length, lxglo* glo);

/* lxgt2u() and lxgu2t() for a second-generation set. The flags are not read. */
ub4 lxg2t2u(lxuchar* destination, ub4 capacity, const void* source, const lxcsobj* source_set,
            ub4 length, ub2 flags, lxglo* glo);
ub4 lxg2u2t(void* destination, const lxcsobj* destination_set, ub4 capacity, const lxuchar* source,
            ub4 units, ub2 flags, lxglo* glo);

/* lxgcvp() for such a pair; fails with 0xFFFFFFFF. The "bytes consumed" count characters. */
ub4 lxg2cvp(void* destination, const lxcsobj* destination_set, ub4 capacity, const ub1** source,
            const lxcsobj* source_set, ub4* length, ub2 mode, lxglo* glo);

/* ---- Japanese escape-sequence sets ----
 *
 * Status 10 for an escape sequence that is not known or, in a whole buffer, is cut. A code without
 * a mapping is read as U+0081. The same set on both sides is copied unchanged with status 8. */

/* The sub-sets that an escape sequence selects (1 to 4), and the two ways it can fail (10, 11). */
extern const ub1 LXCS2_ASCII_JISROMAN;
extern const ub1 LXCS2_JISX0208;
extern const ub1 LXCS2_JISX0212;
extern const ub1 LXCS2_HALF_WIDTH_KATAKANA;
extern const ub1 LXCS2_SEQUENCE_INCOMPLETE;
extern const ub1 LXCS2_INVALID_SEQUENCE;

/* lxgcnv() for such a pair. The result is 0 when the source is faulty (status 10 or 34) within its
 * first `capacity` characters or directly after them. */
size_t lxg2olcnv(void* destination, const lxcsobj* destination_set, size_t capacity,
                 const void* source, const lxcsobj* source_set, size_t length, lxglo* glo);

/* To UTF-16; `capacity` and the result are in bytes. The text after a faulty escape sequence is
 * skipped up to the next one. The "bytes consumed" count the units written. */
ub4 lxg2olt2u(lxuchar* destination, ub4 capacity, const void* source, const lxcsobj* source_set,
              ub4 length, ub2 flags, lxglo* glo);

/* From UTF-16. The "bytes consumed" count units. */
ub4 lxg2olu2t(void* destination, const lxcsobj* destination_set, ub4 capacity,
              const lxuchar* source, ub4 units, ub2 flags, lxglo* glo);

/* lxgcvp() for such a pair. In every mode a cut character is kept (after the last piece, with
 * status 34), none is split, and the output of each call ends in ASCII, so the room must hold a
 * character with the sequences around it (8 bytes). After an unknown escape sequence the rest of
 * the piece is dropped. */
size_t lxg2olcvp(void* destination, const lxcsobj* destination_set, ub4 capacity,
                 const ub1** source, const lxcsobj* source_set, ub4* length, ub2 mode, lxglo* glo);

/* A piece to UTF-16; `capacity` and the result are in bytes. */
ub4 lxg2olcvpt2u(lxuchar* destination, ub4 capacity, const ub1** source, const lxcsobj* source_set,
                 ub4* length, ub2 flags, lxglo* glo);

/* A piece of any set into 9994 or 9995. The scratch area is not needed and may be NULL. */
ub4 lxg2olcvpu2t(const ub1** source, const lxcsobj* source_set, ub4* length, void* destination,
                 const lxcsobj* destination_set, ub4 capacity, lxuchar* scratch, ub4 scratch_units,
                 ub2 flags, lxglo* glo);

/* ---- GB18030 ----
 *
 * Both sets must be given. The character limits may be NULL. `report` is an LXG_REPORT_ value. */

/* A whole buffer. Returns the bytes written. */
size_t lxgbcnv(void* destination, const lxcsobj* destination_set, size_t* destination_bytes,
               size_t* destination_characters, const void* source, const lxcsobj* source_set,
               size_t* source_bytes, size_t* source_characters, ub1 report, lxglo* glo);

/* A piece. With LXG_REPORT_IN_STATUS, `*source_bytes` becomes the bytes that remain. Returns the
 * bytes written, or -1. It is lxgcvp() or, with LXG_REPORT_IN_ARGUMENTS, lxgcvpc() in all else. */
sb4 lxgbcvp(void* destination, const lxcsobj* destination_set, ub4* destination_bytes,
            ub4* destination_characters, const ub1** source, const lxcsobj* source_set,
            ub4* source_bytes, ub4* source_characters, ub2 mode, ub1 report, lxglo* glo);

TESSEL_END_DECLS

#endif
