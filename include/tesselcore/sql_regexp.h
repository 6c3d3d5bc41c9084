/* The SQL functions REGEXP_LIKE, REGEXP_INSTR, REGEXP_SUBSTR, REGEXP_REPLACE and REGEXP_COUNT.
 *
 *   lxregex regex = {0};         some failures leave it untouched, and it is freed after all
 *   if (lxkRegexpComp(&regex, "b+", 2, 0, "i", 1, 0, NULL, handle, &glo) == 0) {
 *     lxkRegexpInstrNSub(&regex, "aBBc", 4, 1, 1, 0, 0, handle, &glo);                 2
 *   }
 *   lxkRegexpFree(&regex);
 *
 * <tesselcore/regex.h> has the syntax and the records. Lengths are in bytes. A `position` is the
 * character to start at and an `occurrence` the match wanted, both from 1; in UTF-16 positions
 * count code points, where those of INSTR and SUBSTR count units. `group` is 0 for the whole match,
 * or 1 to 9. The ...2 forms take a collation id; the others use the handle's. The ...Lob forms read
 * a large object, whose set must be of fixed width but for LIKE; they take the position 0 as 1, and
 * in UTF-16 their positions count units, as the object's length does.
 *
 * The result is 0 when there is no match, for an argument out of range, and on failure. Then the
 * status tells: LX_STATUS_MATCH_FAILED, LX_STATUS_OUT_OF_MEMORY or that of the collation's id. */
#ifndef TESSELCORE_SQL_REGEXP_H
#define TESSELCORE_SQL_REGEXP_H

#include <tesselcore/regex.h>

TESSEL_BEGIN_DECLS

/* lxregcomp, with `flags` and the options that the `letters` name, which are ASCII or else bytes of
 * the handle's set: i ignores case and c heeds it (the last wins), n lets the period match a line
 * feed, m is multi-line, x ignores blanks. Any other letter zeroes the record and gives
 * LXREG_ERROR_MATCH_PARAMETER. */
sb4 lxkRegexpComp(lxregex* regex, const void* pattern, size_t length, ub2 charset_id,
                  const void* letters, size_t letter_count, ub4 flags, const lxregmem* memory,
                  const lxhnd* handle, lxglo* glo);
sb4 lxkRegexpComp2(lxregex* regex, const void* pattern, size_t length, ub2 charset_id,
                   const void* letters, size_t letter_count, ub4 flags, const lxregmem* memory,
                   const lxhnd* handle, lxcollid collation_id, lxglo* glo);
void lxkRegexpFree(lxregex* regex);

/* The number of the message that a client words for a result of compiling or searching; 0 for 0 and
 * LXREG_NO_MATCH:
 *
 *   1760    the letters                          12728   a range whose start sorts after its end
 *   12722   the search could not be made         12729   an unknown class
 *   12723   the pattern is too complex           12730   an unknown equivalence class
 *   12725   parentheses that do not match        12731   an unknown collating element
 *   12726   brackets that do not match           12732   an interval's bounds
 *   12727   a reference to no group before it    12733   the pattern is too long */
ub4 lxkRegexpErr(sb4 code);

/* lxregreusable2 for the arguments of lxkRegexpComp. Never true with the letter x. */
boolean lxkRegexpReusable(const lxregex* regex, const void* pattern, size_t length, ub2 charset_id,
                          const void* letters, size_t letter_count, ub4 flags,
                          const lxregmem* memory, const lxhnd* handle, lxglo* glo);
boolean lxkRegexpReusable2(const lxregex* regex, const void* pattern, size_t length, ub2 charset_id,
                           const void* letters, size_t letter_count, ub4 flags,
                           const lxregmem* memory, const lxhnd* handle, lxcollid collation_id,
                           lxglo* glo);

/* Whether there is a match. */
boolean lxkRegexpLike(const lxregex* regex, const void* subject, size_t length, const lxhnd* handle,
                      lxglo* glo);
boolean lxkRegexpLike2(const lxregex* regex, const void* subject, size_t length,
                       const lxhnd* handle, lxcollid collation_id, lxglo* glo);
boolean lxkRegexpLikeLob(const lxregex* regex, const lxreglob* lob, const lxhnd* handle,
                         lxglo* glo);
boolean lxkRegexpLikeLob2(const lxregex* regex, const lxreglob* lob, const lxhnd* handle,
                          lxcollid collation_id, lxglo* glo);

/* The position of a group's first character or, with `after`, of the one after its last. Of `group`
 * and `after` the low 16 bits count. */
ub4 lxkRegexpInstrNSub(const lxregex* regex, const void* subject, size_t length, ub4 position,
                       ub4 occurrence, ub2 group, ub2 after, const lxhnd* handle, lxglo* glo);
ub4 lxkRegexpInstrNSub2(const lxregex* regex, const void* subject, size_t length, ub4 position,
                        ub4 occurrence, ub4 group, ub2 after, const lxhnd* handle,
                        lxcollid collation_id, lxglo* glo);
ub8 lxkRegexpInstrLobNSub(const lxregex* regex, const lxreglob* lob, ub8 position, ub8 occurrence,
                          ub2 group, ub4 after, const lxhnd* handle, lxglo* glo);
ub8 lxkRegexpInstrLobNSub2(const lxregex* regex, const lxreglob* lob, ub8 position, ub8 occurrence,
                           ub2 group, ub4 after, const lxhnd* handle, lxcollid collation_id,
                           lxglo* glo);

/* Copies a group's text to the `size` bytes at `*out` and returns its length. Up to two zero bytes
 * follow it, but not in a shift-sensitive set. A text that is too long is cut between characters,
 * with LX_STATUS_OUTPUT_TOO_SMALL. If `*out` or `size` is 0, `*out` is pointed into the subject. */
size_t lxkRegexpSubstrNSub(const lxregex* regex, ub1** out, size_t size, const void* subject,
                           size_t length, ub4 position, ub4 occurrence, ub2 group,
                           const lxhnd* handle, lxglo* glo);
size_t lxkRegexpSubstrNSub2(const lxregex* regex, ub1** out, size_t size, const void* subject,
                            size_t length, ub4 position, ub4 occurrence, ub2 group,
                            const lxhnd* handle, lxcollid collation_id, lxglo* glo);

/* The same through the write callback, which is called once with nothing if nothing is found. */
ub8 lxkRegexpSubstrLobNSub(const lxregex* regex, const lxreglob* lob, ub8 position, ub8 occurrence,
                           ub2 group, const lxhnd* handle, lxglo* glo);
ub8 lxkRegexpSubstrLobNSub2(const lxregex* regex, const lxreglob* lob, ub8 position, ub8 occurrence,
                            ub2 group, const lxhnd* handle, lxcollid collation_id, lxglo* glo);

/* As lxregreplace; an allocated result takes at least one byte. For a position that is no character
 * of the subject, the result is the subject. */
size_t lxkRegexpReplace(const lxregex* regex, ub1** out, size_t size, const void* subject,
                        size_t length, const void* replacement, size_t replacement_length,
                        ub4 position, ub4 occurrence, lxregalloc allocate, void* allocate_context,
                        const lxhnd* handle, lxglo* glo);
size_t lxkRegexpReplace2(const lxregex* regex, ub1** out, size_t size, const void* subject,
                         size_t length, const void* replacement, size_t replacement_length,
                         ub4 position, ub4 occurrence, lxregalloc allocate, void* allocate_context,
                         const lxhnd* handle, lxcollid collation_id, lxglo* glo);
ub8 lxkRegexpReplaceLob(const lxregex* regex, const lxreglob* lob, const void* replacement,
                        size_t replacement_length, ub8 position, ub8 occurrence,
                        const lxhnd* handle, lxglo* glo);
ub8 lxkRegexpReplaceLob2(const lxregex* regex, const lxreglob* lob, const void* replacement,
                         size_t replacement_length, ub8 position, ub8 occurrence,
                         const lxhnd* handle, lxcollid collation_id, lxglo* glo);

/* The number of matches that do not overlap, empty ones included. */
ub4 lxkRegexpCount(const lxregex* regex, const void* subject, size_t length, ub4 position,
                   const lxhnd* handle, lxglo* glo);
ub4 lxkRegexpCount2(const lxregex* regex, const void* subject, size_t length, ub4 position,
                    const lxhnd* handle, lxcollid collation_id, lxglo* glo);
ub8 lxkRegexpCountLob(const lxregex* regex, const lxreglob* lob, ub8 position, const lxhnd* handle,
                      lxglo* glo);
ub8 lxkRegexpCountLob2(const lxregex* regex, const lxreglob* lob, ub8 position, const lxhnd* handle,
                       lxcollid collation_id, lxglo* glo);

TESSEL_END_DECLS

#endif
