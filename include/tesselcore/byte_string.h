/* Operations on strings of single bytes. For text in a character set, see text.h.
 *
 * A `char*` text ends with a zero byte; a `void*` one comes with a length in bytes. Bytes compare
 * as unsigned values, and letters and their case are those of the C library's current locale. Where
 * no size is given, the target must be large enough. Buffers must not overlap unless a comment
 * allows it. A call that returns a pointer returns `target`, unless its comment says otherwise. */
#ifndef TESSELCORE_BYTE_STRING_H
#define TESSELCORE_BYTE_STRING_H

#include <tesselcore/types.h>

enum { LST_BYTE_VALUES = 256 };

TESSEL_BEGIN_DECLS

/* Compare as if the shorter string were filled up with `pad`, with blanks, or with zero bytes.
 * Return 0, or the position of the first difference, counted from 1 and negative when `a` is the
 * smaller. */
int lstcppad(const void* a, size_t a_length, const void* b, size_t b_length, int pad);
int lstcpad(const void* a, size_t a_length, const void* b, size_t b_length);
int lstczpad(const void* a, size_t a_length, const void* b, size_t b_length);

/* Compare without regard to case. Return 0, or the difference of the first unequal pair, in lower
 * case. lstmclo() does not stop at a zero byte. */
int lstclo(const char* a, const char* b);
int lstmclo(const void* a, const void* b, size_t length);

/* The offset of the first occurrence of `pattern`, or `length` when there is none. */
size_t lstss(const void* text, size_t length, const void* pattern, size_t pattern_length);

/* Prepares a Boyer-Moore search: fills LST_BYTE_VALUES entries of `bad_character` and
 * `pattern_length` + 1 of `good_suffix`. Without memory the tables only give a slower search. */
void lstpmpbm(const void* pattern, ub4 pattern_length, ub4* bad_character, ub4* good_suffix);

/* Finds occurrence number `*count`, from 1; occurrences may overlap. Returns 1 with its offset in
 * `position` and `count` 0; or 0 with `position` 0 and in `count` how many there are. */
boolean lstpmbm(const void* text, ub4 length, const void* pattern, ub4 pattern_length, ub4* count,
                ub4* position, const ub4* bad_character, const ub4* good_suffix);

/* Copy in lower case and in upper case. The buffers may overlap. */
char* lstlo(char* target, const char* source);
char* lstup(char* target, const char* source);
void* lstmlo(void* target, const void* source, size_t length);
void* lstmup(void* target, const void* source, size_t length);

/* Copies with the first letter of each run of letters in upper case; `target` may be `source`. */
char* lstcap(char* target, const char* source);

/* Copy and terminate. lstpad() fills a shorter text up to `width` and keeps a longer one whole;
 * lstrj() fills in front and cuts a longer one to its first `width` bytes. The buffers may overlap.
 */
char* lstpad(char* target, const char* source, size_t width, int pad);
char* lstrj(char* target, const char* source, size_t width, int pad);

/* With a tab stop every 8 columns: lstcprs() drops final blanks and turns two or more blanks before
 * a stop into a tab (`target` needs `length` bytes); lstrtb() turns tabs into blanks, counting
 * columns across line ends. They return the length written, and do not terminate. */
size_t lstcprs(const void* source, void* target, size_t length);
size_t lstrtb(void* target, const void* source, size_t length);

/* Joins the texts up to a NULL argument. Returns the address of the terminator. */
char* lstcpn(char* target, ...);

/* Appends the texts up to a NULL argument at `*cursor`, as far as they fit before `end` with a
 * terminator, and moves the cursor to that terminator. */
void lstap(char** cursor, const char* end, ...);

/* As sprintf(). */
int lstprintf(char* target, const char* format, ...);

/* The next token of `text`, or of what `save` remembers when `text` is NULL; NULL when none is
 * left. The delimiter after a token is overwritten with a zero byte. */
char* lsttokr(char* text, const char* delimiters, char** save);

/* Copies with each `pattern` replaced, until `size` bytes are written or a replacement does not
 * fit. Returns the length written, and sets `left` to the length of the source that was not used.
 */
size_t lstcpyr(void* target, size_t size, const void* source, size_t length, const void* pattern,
               size_t pattern_length, const void* replacement, size_t replacement_length,
               size_t* left);

/* Replaces each `pattern` in place, in a buffer of `capacity` bytes, and returns the new length.
 * `stop` is set to NULL, or to the first occurrence for whose replacement there was no room. */
size_t lstrep(void* text, size_t length, size_t capacity, const void* pattern,
              size_t pattern_length, const void* replacement, size_t replacement_length,
              ub1** stop);

/* Translate from ISO 8859-1 to EBCDIC and back; the buffers may overlap. The code page is 1047,
 * except that line feed and EBCDIC new line correspond and four control characters trade places. */
void* slsta2e(void* target, const void* source, size_t length);
void* slste2a(void* target, const void* source, size_t length);

/* Their tables, of LST_BYTE_VALUES entries. */
const ub1* slstgaetbl(void);
const ub1* slstgeatbl(void);

/* Compare two ranges; one that is the beginning of the other is the smaller. lmebco() returns the
 * difference of the first unequal bytes, or else of the lengths. lmebucp() returns 0, or the
 * position where they part, counted from 1 and negative when `a` is the smaller. */
int lmebco(const void* a, size_t a_length, const void* b, size_t b_length);
int lmebucp(const void* a, size_t a_length, const void* b, size_t b_length);

/* Exchanges two ranges. Returns `a`. */
void* slmeswap(void* a, void* b, size_t length);

/* As memset(), but never optimised away. */
void* slmeset_s(void* target, int byte, size_t length);

TESSEL_END_DECLS

#endif
