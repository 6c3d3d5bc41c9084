/* The LIKE predicate. sql_status.h has the conventions.
 *
 *   lxkLike("50% off", 7, "__!%%", 5, "!", 1, 0, 0, 0, 0, NULL, 0, &status, handle, &glo);     1
 *
 * In a pattern "%" stands for any run of characters and "_" for one. They are the set's own
 * (LX_ITEM_PERCENT and LX_ITEM_UNDERSCORE). The escape makes the character after it an ordinary
 * one, and may be followed only by a wildcard or itself. Under a linguistic collation each run of
 * ordinary characters is matched whole, and may take text of another length. It takes the ignorable
 * characters before it, and those after it that end the text; the others are left for "_". So a
 * pattern without wildcards matches the texts that compare equal to it. An escaped character takes
 * one character that equals it; by code points in UTF-8, only the very same.
 *
 * The time is at worst proportional to the product of the two lengths. Only the matchers of
 * complete characters ever allocate, to compose long texts. */
#ifndef TESSELCORE_SQL_LIKE_H
#define TESSELCORE_SQL_LIKE_H

#include <tesselcore/sql_status.h>

/* The flags of LIKE are LXK_RAW_BYTES, LX_UNIT_CODE_POINT, LX_UNIT_COMPLETE and this one. */
#define LXK_LIKE_CHECKED 0x100000u /* the escape and its uses are known to be valid */

/* What lxkLikPatPref finds a pattern to be. */
enum {
  LXK_PATTERN_EXACT = 0x01,             /* it has no wildcard */
  LXK_PATTERN_PREFIX_PERCENT = 0x06,    /* a prefix, and one "%" that ends it */
  LXK_PATTERN_PREFIX_UNDERSCORE = 0x0A, /* a prefix, and one "_" that ends it */
  LXK_PATTERN_PREFIX_AND_MORE = 0x10,   /* a prefix, a wildcard, and more */
  LXK_PATTERN_NO_PREFIX = 0x20,         /* a wildcard first, and an ordinary character later */
  LXK_PATTERN_ONLY_WILDCARDS = 0x40
};

TESSEL_BEGIN_DECLS

/* Return 1 when the whole text matches the whole pattern, else 0. An empty text or pattern matches
 * nothing and leaves `*status` alone. Otherwise that becomes LXK_STATUS_BAD_COLLATION,
 * LXK_STATUS_BAD_PATTERN, LXK_STATUS_BAD_ESCAPE, or else the area's status, which is 0 unless this
 * call has set it. `escape` may be null or empty. The reserved arguments are not read.
 *
 * `skip_table` is null, or serves the binary match of bytes for a pattern that has exactly two "%"
 * and ordinary characters, none escaped, between them. Entry b of its 256 is the length of that
 * piece less the last index of b in it, or the length plus 1 if b does not occur. */
ub8 lxkLike(const void* text, size_t length, const void* pattern, size_t pattern_length,
            const void* escape, size_t escape_length, ub8 reserved1, ub8 reserved2, ub8 reserved3,
            ub8 reserved4, const sb4* skip_table, ub4 flags, lxkstatus* status, const lxhnd* handle,
            lxglo* glo);
ub8 lxkLike2(const void* text, size_t length, const void* pattern, size_t pattern_length,
             const void* escape, size_t escape_length, ub8 reserved1, ub8 reserved2, ub8 reserved3,
             ub8 reserved4, const sb4* skip_table, ub4 flags, lxkstatus* status,
             const lxhnd* handle, lxcollid collation_id, lxglo* glo);

/* Copies what precedes a pattern's first wildcard, without its escapes, to `prefix`, and stores its
 * length and an LXK_PATTERN_* value. Returns 1 when the predicate can be replaced by an equality or
 * a range: for LXK_PATTERN_EXACT and LXK_PATTERN_PREFIX_PERCENT.
 *
 * `prefix` needs room for the pattern, and one byte more if that ends in double-byte mode. When a
 * wildcard ends the prefix, its closing shift-in byte is written but not counted.
 *
 * LXK_STATUS_BAD_ESCAPE tells of a null `prefix`, or an `escape` that is neither null nor one
 * character. A misused escape gives the same in a single-byte set, and within the prefix in a
 * shift-sensitive one; elsewhere it gives LXK_STATUS_BAD_PATTERN. */
ub8 lxkLikPatPref(const void* pattern, size_t pattern_length, const void* escape,
                  size_t escape_length, void* prefix, size_t unused, size_t* prefix_bytes,
                  size_t* prefix_characters, ub1* kind, lxkstatus* status, const lxhnd* handle,
                  lxglo* glo);

/* The matchers among which lxkLike2 chooses. They read only the flag LXK_LIKE_CHECKED, and write
 * `*status` only to report a failure. The _COL forms take a resolved collation other than 0. An
 * escape of several characters that is not refused has no effect, except where that is said. */

/* Bytes. The first has no handle, so its wildcards are those of ASCII. */
ub8 lxkLikeSB(const void* text, size_t length, const void* pattern, size_t pattern_length,
              const void* escape, size_t escape_length, const sb4* skip_table, ub4 flags,
              lxkstatus* status);
ub8 lxkLikeSB_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                  const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                  const lxhnd* handle, lxcollid collation, lxglo* glo);

/* Multibyte sets without shift bytes. A text that ends inside a character matches nothing, and such
 * a pattern is refused. An escape that begins with a one-byte character is that character. */
ub8 lxkLikeMBNS(const void* text, size_t length, const void* pattern, size_t pattern_length,
                const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                const lxhnd* handle, lxglo* glo);
ub8 lxkLikeMBNS_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                    const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                    const lxhnd* handle, lxcollid collation, lxglo* glo);

/* Shift-sensitive sets. The escape must be one byte. */
ub8 lxkLikeMBS(const void* text, size_t length, const void* pattern, size_t pattern_length,
               const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
               const lxhnd* handle, lxglo* glo);
ub8 lxkLikeMBS_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                   const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                   const lxhnd* handle, lxcollid collation, lxglo* glo);

/* UTF-8, by characters, by code points (A) and by complete characters (C), which are equal when
 * their canonical compositions are. lxkLikeUTF8_COL goes by code points too. All but the first
 * refuse an escape of more than three bytes that begins with a lone surrogate. */
ub8 lxkLikeUTF8(const void* text, size_t length, const void* pattern, size_t pattern_length,
                const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                const lxhnd* handle, lxglo* glo);
ub8 lxkLikeUTF8A(const void* text, size_t length, const void* pattern, size_t pattern_length,
                 const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                 const lxhnd* handle, lxglo* glo);
ub8 lxkLikeUTF8C(const void* text, size_t length, const void* pattern, size_t pattern_length,
                 const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                 const lxhnd* handle, lxglo* glo);
ub8 lxkLikeUTF8_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                    const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                    const lxhnd* handle, lxcollid collation, lxglo* glo);
ub8 lxkLikeUTF8A_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                     const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                     const lxhnd* handle, lxcollid collation, lxglo* glo);
ub8 lxkLikeUTF8C_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                     const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                     const lxhnd* handle, lxcollid collation, lxglo* glo);

/* AL16UTF16, by units, by code points (A) and by complete characters (C). lxkLikeUTF16 takes the
 * first unit of the escape, lxkLikeUTF16_COL refuses a longer one, and the A forms one that begins
 * with a lone surrogate. In the C forms a wildcard stays one when combining marks follow it. */
ub8 lxkLikeUTF16(const void* text, size_t length, const void* pattern, size_t pattern_length,
                 const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                 const lxhnd* handle, lxglo* glo);
ub8 lxkLikeUTF16A(const void* text, size_t length, const void* pattern, size_t pattern_length,
                  const void* escape, size_t escape_length, ub4 flags, lxkstatus* status);
ub8 lxkLikeUTF16C(const void* text, size_t length, const void* pattern, size_t pattern_length,
                  const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                  const lxhnd* handle, lxglo* glo);
ub8 lxkLikeUTF16_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                     const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                     const lxhnd* handle, lxcollid collation, lxglo* glo);
ub8 lxkLikeUTF16A_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                      const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                      const lxhnd* handle, lxcollid collation, lxglo* glo);
ub8 lxkLikeUTF16C_COL(const void* text, size_t length, const void* pattern, size_t pattern_length,
                      const void* escape, size_t escape_length, ub4 flags, lxkstatus* status,
                      const lxhnd* handle, lxcollid collation, lxglo* glo);

/* Whether two complete characters have the same canonical composition. */
ub8 lxkCompMatch(const void* first, ub4 first_length, const void* second, size_t second_length,
                 const lxhnd* handle, lxglo* glo);

/* Whether a text begins with what equals `piece` under a resolved collation, once both are
 * composed. If so, `*match_length` covers whole complete characters of the text as it was given.
 *
 * A piece of up to 2000 bytes and a text of up to 4000 are matched as by lxpLinMatch, and 0 is
 * stored in `*match_offset`. For longer ones that is left alone, and, except in a shift-sensitive
 * set and under a sort in code, the sort keys of their collation elements are compared. Whatever
 * has no weight is then passed over on both sides, also after the match, so a piece without weights
 * begins any text that is not empty. The C_COL matchers try this on a run that does not match as it
 * stands; but one without weights then matches no long text either. */
ub8 lxkCompMatchLin(const void* piece, ub4 piece_length, const void* text, ub4 length,
                    ub4* match_offset, ub4* match_length, const lxhnd* handle, lxcollid collation,
                    lxglo* glo);

TESSEL_END_DECLS

#endif
