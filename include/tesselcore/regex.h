/* Regular expressions: compile once, then search and replace in any number of subjects.
 *
 *   lxregex regex = {0};         some failures leave it untouched, and it is freed after all
 *   ub8 start, end;
 *   if (lxregcomp(&regex, "b+", 2, 0, 0, NULL, handle, &glo) == 0 &&
 *       lxregexec(&regex, "abbc", 4, NULL, 0, 1, &start, &end, LXREG_OFFSETS, NULL, 0, handle,
 *                 &glo) == LXREG_MATCH) { ... start is 1 and end is 3 ... }
 *   lxregfree(&regex);
 *
 * The syntax is POSIX's extended one, with back-references (\1 to \9), lazy quantifiers (*? +? ??
 * {m,n}?), the classes \d \s \w \D \S \W and the anchors \A \Z \z. It has no \b, and no groups that
 * begin with a question mark, such as (?: (?i) and (?=. A backslash before any other character
 * quotes it, so \n is the letter n; inside brackets it is an ordinary member. A NUL ends the
 * pattern, and a bar at its very end is ignored.
 *
 * The matcher backtracks: it finds the leftmost match, and there the first in the pattern's order
 * of preference. It takes no path twice, so its time grows with the subject's length and no faster.
 * The bounds of an interval such as {1,500} may multiply it, and high ones may be too much to
 * remember in subjects of 100,000 characters. Only then, and where a back-reference is ahead, can
 * time grow exponentially; the interrupt function can stop it. No match starts after a final line
 * feed, unless the search starts there or the last match has ended there.
 *
 * A range such as [A-Z] follows the sort in force, which may have small letters between capitals.
 * Without a sort it goes by the set's codes, shorter characters first. Under a sort, a text of the
 * pattern that is not folded is compared with as many bytes of the subject, and so is every
 * back-reference: an equal text of another length is not found. The first member of a list that
 * matches is taken, so without case [ßs] takes both letters of "ss". Without accents, "и" finds "й"
 * even where the sort tells them apart. Characters that the sort ignores equal each other: under a
 * UCA sort at full strength \w, which is [[:alnum:]_], takes a hyphen too. A shift-sensitive set
 * folds nothing; it is compared under the collation as it stands.
 *
 * Where escape sequences switch a set, all from a sequence to the return to ASCII is one character
 * of the subject; the pattern and the positions go by bytes. Keep the pattern to ASCII, since a
 * byte of another character may be an operator. But for the sets 9994 and 9995, no character there
 * is in a class.
 *
 * A callback may call the library, also with the same global area. It ends a call by its result:
 * if it leaves by a jump, the call's working memory is lost, though no lock is held.
 *
 * Lengths and offsets are in bytes. The ...2 forms take a collation id; the others use the handle's
 * collation. Threads may share a compiled expression. Once it has been searched with a few times,
 * it keeps what the next search under the same settings would have to find out again, in memory of
 * the library's own that only lxregfree gives back. */
#ifndef TESSELCORE_REGEX_H
#define TESSELCORE_REGEX_H

#include <tesselcore/collation_value.h>

/* Options. Without either of the case options, the collation decides about case and accents. */
#define LXREG_FROM_SQL 0x1u /* set by lxkRegexpComp; has no effect */
#define LXREG_HEED_CASE 0x2u
#define LXREG_IGNORE_CASE 0x4u /* without the case-folding data, by the set's own tables */
#define LXREG_PERIOD_MATCHES_LINE_FEED 0x8u
/* ^ also matches after a line feed, if nothing precedes it in the match; $ also before one, if only
 * the ends of groups follow it in the pattern. */
#define LXREG_MULTI_LINE 0x10u
#define LXREG_PREFER_SHORT 0x80u   /* every *, + and ? is lazy */
#define LXREG_IGNORE_BLANKS 0x200u /* and line feeds, in the pattern outside brackets */

/* What compiling may add to the options. */
#define LXREG_ANCHORED 0x20u /* only byte 0 is tried */
#define LXREG_RESERVED 0x40u
#define LXREG_LEADING_LOOP 0x100u /* begins like .*, so only the start offset is tried */

/* How lxregexec tells where a match is. */
#define LXREG_OFFSETS 0x1000u   /* in bytes, from 0 */
#define LXREG_POSITIONS 0x2000u /* in characters, from 1 */

enum {
  LXREG_MATCH = 0,
  LXREG_NO_MATCH = 1,
  LXREG_FAILED =
      2, /* interrupted, out of memory, or a large object or language data is unreadable */

  LXREG_ERROR_UNUSABLE = -1,    /* the subject, the character set or the program */
  LXREG_ERROR_TOO_COMPLEX = -2, /* beyond a limit below, or out of memory */
  LXREG_ERROR_RESERVED = -3,
  LXREG_ERROR_UNOPENED_GROUP = -4,
  LXREG_ERROR_UNOPENED_BRACKET = -5,
  LXREG_ERROR_UNCLOSED_GROUP = -6,
  LXREG_ERROR_UNCLOSED_BRACKET = -7,
  LXREG_ERROR_BACK_REFERENCE = -8, /* to a group that is not yet opened */
  LXREG_ERROR_RANGE = -9,          /* its start sorts after its end */
  LXREG_ERROR_CLASS_NAME = -10,
  LXREG_ERROR_EQUIVALENCE_CLASS = -11,
  LXREG_ERROR_COLLATING_ELEMENT = -12,
  LXREG_ERROR_INTERVAL = -13, /* its lower bound exceeds its upper */
  LXREG_ERROR_MATCH_PARAMETER = -14,
  LXREG_ERROR_PATTERN_TOO_LONG = -15,
  LXREG_ERROR_COLLATION = -16
};

enum {
  LXREG_MAX_PATTERN_BYTES = 512,
  LXREG_MAX_STATES = 256,
  LXREG_MAX_PROGRAM_BYTES = 4000,
  LXREG_MAX_BOUND = 65535,
  LXREG_MAX_CAPTURES = 10, /* later groups are counted, but record nothing */
  LXREG_MAX_ALLOCATED_RESULT = 32767,
  LXREG_INTERRUPT_STEPS = 5000000 /* of one call, between two interrupt checks */
};

typedef void* (*lxregalloc)(void* context, size_t bytes);

/* A search takes memory too, in the thread that searches: up to 8 MB to remember where it has been,
 * and for the choices that it leaves open commonly 20 to 300 bytes for each byte of the subject. */
typedef struct lxregmem {
  lxregalloc allocate; /* may return NULL */
  void* allocate_context;
  sword (*free)(void* context, void* memory); /* the result is not read */
  void* free_context;
} lxregmem;

/* A compiled expression. After compiling, a caller may set the last two fields. */
typedef struct lxregex {
  ub1* program; /* see <tesselcore/regex_program.h>; NULL unless compiling succeeded */
  lxregmem memory;
  void* reserved; /* private: what is kept behind the program; not used if that is moved */
  ub8 program_length;
  ub2* state_table; /* the offset of each state's first arc */
  ub2 state_count;
  ub2 group_count;
  ub2 counter_count; /* one for each interval */
  ub2 charset_id;    /* of the program's texts; 0: that of the handle it was compiled with */
  ub2 sort_slot;     /* of that handle */
  ub4 flags;
  /* Is called now and then. Returns 0, or non-zero to give the search up with LXREG_FAILED. */
  boolean (*interrupt)(void* context);
  void* interrupt_context;
} lxregex;
TESSEL_STATIC_ASSERT(sizeof(lxregex) == 96 && offsetof(lxregex, state_count) == 64);
TESSEL_STATIC_ASSERT(offsetof(lxregex, flags) == 76);

/* What a group captured. Entry 0 of an array is the whole match. */
typedef struct lxregsub {
  ub4 set; /* 0: the group took no part */
  ub8 start;
  ub8 end;
  ub8 start_position; /* the same two in characters, from 1 */
  ub8 end_position;
  ub2 shifted; /* 1 when the text starts in double-byte mode */
} lxregsub;
TESSEL_STATIC_ASSERT(sizeof(lxregsub) == 48);

/* Moves up to `*amount` bytes at `offset`, stores how many and returns 0. The last argument is 0.
 * Fewer bytes than asked for are no failure, but none at all before the object's end are. */
typedef ub2 (*lxregtransfer)(ub8 offset, ub8* amount, void* buffer, ub8 size, void* context,
                             ub4 reserved);

/* A subject that is read in pieces, and the object that a result is written to. It is in the set
 * that the expression was compiled into. Only in a fixed-width set does it have positions, and can
 * a search go on after an empty match. */
typedef struct lxreglob {
  ub8 transfer_size; /* the most that one read asks for */
  lxregtransfer read;
  void* read_context;
  lxregtransfer write;
  void* write_context;
  /* Is given the read context. If it is NULL, the subject is searched as if it were empty. */
  void (*length)(void* context, ub8* bytes, ub8* characters);
} lxreglob;
TESSEL_STATIC_ASSERT(sizeof(lxreglob) == 48);

TESSEL_BEGIN_DECLS

/* Compiles a pattern in the handle's set, for subjects in the set `charset_id` (0: the same).
 * A character that this set lacks stands for the set's replacement character, and is no operator.
 * Ranges and collating elements are checked against the handle's sort. A NULL `memory` means
 * lxldalc and lxldfre. Returns 0 or an LXREG_ERROR_*. After ..._PATTERN_TOO_LONG and ..._COLLATION
 * the record is untouched; after any other result it must be given to lxregfree. */
sb4 lxregcomp(lxregex* regex, const void* pattern, size_t length, ub2 charset_id, ub4 flags,
              const lxregmem* memory, const lxhnd* handle, lxglo* glo);
sb4 lxregcomp2(lxregex* regex, const void* pattern, size_t length, ub2 charset_id, ub4 flags,
               const lxregmem* memory, const lxhnd* handle, lxcollid collation_id, lxglo* glo);
/* Leaves a record that finds nothing, with LXREG_ERROR_UNUSABLE, and may be freed again. */
void lxregfree(lxregex* regex);

/* Whether `regex` has these options, this set and this collation's sort. The pattern and the
 * allocator are not looked at, nor whether it was freed: the caller compares patterns. */
boolean lxregreusable2(const lxregex* regex, const void* pattern, size_t length, ub2 charset_id,
                       ub4 flags, const lxregmem* memory, const lxhnd* handle,
                       lxcollid collation_id, lxglo* glo);

/* Finds the match number `occurrence` (from 1) at or after the offset `start`, in `subject` or, if
 * that is given, in `lob`. On LXREG_MATCH it stores the match's ends as `mode` says, where the
 * pointers are not NULL, and fills `groups`. Otherwise it returns LXREG_NO_MATCH, LXREG_FAILED with
 * LX_STATUS_MATCH_FAILED, LXREG_ERROR_UNUSABLE or LXREG_ERROR_COLLATION. */
sb4 lxregexec(const lxregex* regex, const void* subject, size_t length, const lxreglob* lob,
              ub8 start, ub8 occurrence, ub8* match_start, ub8* match_end, ub2 mode,
              lxregsub* groups, ub2 group_count, const lxhnd* handle, lxglo* glo);
sb4 lxregexec2(const lxregex* regex, const void* subject, size_t length, const lxreglob* lob,
               ub8 start, ub8 occurrence, ub8* match_start, ub8* match_end, ub2 mode,
               lxregsub* groups, ub2 group_count, const lxhnd* handle, lxcollid collation_id,
               lxglo* glo);

/* Writes the subject with that match replaced, or with all of them for occurrence 0, and returns
 * the bytes written. In `replacement`, which is in the subject's set, \\ is a backslash and \1 to
 * \9 are groups, unless the pattern has none or a `group_count` that is not 0 leaves them out.
 *
 * The result goes to `lob`; or to the `size` bytes at `*out`, whose rest is zeroed; or, if either
 * of those is 0, to a block of at most LXREG_MAX_ALLOCATED_RESULT bytes from `allocate` (NULL: the
 * expression's allocator), which is stored in `*out` and belongs to the caller. A result that is
 * too long is cut between two characters, with LX_STATUS_OUTPUT_TOO_SMALL. Failure gives 0, with
 * LX_STATUS_MATCH_FAILED (also for a failed write, and for a large object in a shift-sensitive set)
 * or LX_STATUS_OUT_OF_MEMORY. */
ub8 lxregreplace(const lxregex* regex, ub1** out, size_t size, const void* subject, size_t length,
                 const lxreglob* lob, const void* replacement, size_t replacement_length, ub8 start,
                 ub8 occurrence, lxregsub* groups, ub2 group_count, lxregalloc allocate,
                 void* allocate_context, const lxhnd* handle, lxglo* glo);
ub8 lxregreplace2(const lxregex* regex, ub1** out, size_t size, const void* subject, size_t length,
                  const lxreglob* lob, const void* replacement, size_t replacement_length,
                  ub8 start, ub8 occurrence, lxregsub* groups, ub2 group_count, lxregalloc allocate,
                  void* allocate_context, const lxhnd* handle, lxcollid collation_id, lxglo* glo);

/* One search, which leaves the status alone. The handle is that of the subject's set, `collation`
 * is resolved, and the match's ends are offsets. `line_start` is 1 when a line feed precedes
 * `start`; unlike the other searches, this one does not look. */
sb4 lxregmatch(const lxregex* regex, const void* subject, size_t length, const lxreglob* lob,
               ub8 start, ub2 line_start, ub8* match_start, ub8* match_end, lxregsub* groups,
               ub2 group_count, const lxhnd* handle, lxcollid collation, lxglo* glo);

/* The address of the byte at `position` in a window on a subject of `limit` bytes. The window is
 * read again from there unless the position lies after its start and more than `need` bytes before
 * the buffer's end. Without `lob` nothing is read. NULL beyond the end and when a read fails. */
ub1* lxregmatgpt(ub1* buffer, ub8 size, ub8 position, ub8* window_start, ub8* window_end, ub8 limit,
                 ub8 need, const lxreglob* lob);

/* The length of the line feed that a text begins with, or 0. `in_units` is for AL16UTF16; else that
 * is the byte 0x0A, which an EBCDIC set has elsewhere. */
size_t lxregmatchknl(const void* text, size_t length, ub4 in_units);

TESSEL_END_DECLS

#endif
