/* The formatter: a printf for typed arguments, in any character set.
 *
 *   lsfctx* formatter = lsfini(lpmloadpkg(program, "lsf"), &language);
 *   ub4 number = 28;
 *   lsfp(formatter, text, sizeof text, "%s-%05d: ", LSFTXTP, "LSF", LSFUB4, &number, LSFEND);
 *   lsfcln(formatter);
 *   lpmdelete(program, "lsf");
 *
 * The format, the text arguments and the output are in the character set of the context's language.
 * A directive is  % [(number)] [flags] [width] [.precision] [h|l] letter.
 *
 *   (number)     takes that argument, counted from 1, instead of the next
 *   flags        - + blank 0 #, as in printf, each at most once; but 0 wins over -
 *   width and    digits, or * for an argument that comes before the directive's own. They count
 *   precision    display columns, modulo 256, and 255 means none. In a set that escape sequences
 *                switch each byte is a column, and what they switch is written whole or left out.
 *
 *   d i u o x    any integer or character; u, o and x show a negative value's 64 bits
 *   c            the low byte of one, without padding
 *   f e          a double or a NUMBER, with the language's decimal character; an infinity is ~.
 *                A double becomes a NUMBER first, as by lnxren(): 15 digits, and 0 for a NaN.
 *   g            as f, without decimals for an integer; as e below 0.0001 if f would lose digits
 *   m            a buffer's bytes in hexadecimal, with blanks between them
 *   p            a pointer, or the address of a text or buffer
 *   s            any argument, in the form that suits its type
 *
 * An upper-case letter writes hexadecimal digits, the e of an exponent and a character in upper
 * case. Threads may share a context, one call at a time, unless it has LSF_UNSHARED. */
#ifndef TESSELCORE_FORMATTER_H
#define TESSELCORE_FORMATTER_H

#include <tesselcore/arguments.h>
#include <tesselcore/packages.h>
#include <tesselcore/text_cursor.h>

TESSEL_BEGIN_DECLS

typedef struct lsfctx lsfctx;

/* The failures of formatting; and LSF_NO_LIST: the arguments are missing or cannot be read. */
enum {
  LSF_UNUSABLE_TYPE = -1, /* also: no context or no format */
  LSF_UNKNOWN_LETTER = -2,
  LSF_REPEATED_FLAG = -4,
  LSF_BAD_ARGUMENT_NUMBER = -5,
  LSF_MISSING_ARGUMENT = -6,
  LSF_UNCLOSED_NUMBER = -7,
  LSF_BAD_PRECISION = -8,
  LSF_BAD_WIDTH = -9,
  LSF_WRONG_TYPE = -10,
  LSF_OUTPUT_FULL = -11,
  LSF_BAD_NUMBER = -12,
  LSF_NULL_DATA = -13,
  LSF_FAILED = -16 /* no memory or no language data */
};

/* The messages of the facility LSF. */
enum {
  LSF_ERROR_OUT_OF_MEMORY = 1,
  LSF_ERROR_ARGUMENT_ZERO = 2,
  LSF_ERROR_NOTHING_TO_INSERT = 3,
  LSF_ERROR_MISSING_ARGUMENT = 4,
  LSF_ERROR_WRONG_TYPE = 5,
  LSF_ERROR_OUTPUT_FULL = 6,
  LSF_ERROR_TOO_MANY_ARGUMENTS = 8,
  LSF_ERROR_REPEATED_FLAG = 9,
  LSF_ERROR_UNKNOWN_LETTER = 10,
  LSF_ERROR_BAD_ARGUMENT_NUMBER = 11,
  LSF_ERROR_LIST_NEEDED = 12,
  LSF_ERROR_LANGUAGE = 13,
  LSF_ERROR_UNCLOSED_NUMBER = 14,
  LSF_ERROR_NEGATIVE_LENGTH = 15,
  LSF_ERROR_NULL_LIST = 16,
  LSF_ERROR_UNREADABLE_ARGUMENT_NUMBER = 17,
  LSF_ERROR_BAD_WIDTH = 18,
  LSF_ERROR_BAD_POSITION = 19,
  LSF_ERROR_BAD_PRECISION = 20,
  LSF_ERROR_UNKNOWN_TYPE = 22,
  LSF_ERROR_INTERNAL = 500,
  LSF_ERROR_FATAL = 501
};

/* ---- Contexts ---- */

enum {
  LSF_UTF16 = 0x1,         /* formats, LSFTXTP texts and output are UTF-16, and sizes count units */
  LSF_RECORD_ERRORS = 0x2, /* failures are recorded, and marked, under the facility LSF */
  LSF_UNSHARED = 0x4       /* no lock is taken */
};

/* Makes a context on the loaded package "lsf", or returns NULL. It keeps a copy of `language`, or
 * for NULL takes that of NLS_LANG. Each call writes to its `global_area`, which must outlive it;
 * for NULL it takes the shared language data. The shorter forms have no global area, and lsfini()
 * no options. */
lsfctx* lsfiniu(lpmfunctions* package, const lxhnd* language, lxglo* global_area, ub4 options);
lsfctx* lsfxtsi(lpmfunctions* package, const lxhnd* language, boolean shared,
                boolean record_errors);
lsfctx* lsfini(lpmfunctions* package, const lxhnd* language);

/* Changes the language in the same way. */
void lsfsli(lsfctx* context, const lxhnd* language);

/* End a context, before its package is released. Without `end_language_data`, lsfcln2() keeps the
 * context's reference on the shared language data. */
void lsfcln(lsfctx* context);
void lsfcln2(lsfctx* context, boolean end_language_data);

/* Hold a context across several calls, and let it go. */
void lsfcal(lsfctx* context);
void lsfcrl(lsfctx* context);

/* The package's entry. */
sword lsfmai(lpmctx* handle, void* private_block, ub4 mode, ub4 count, char** arguments);

/* ---- Formatting ---- */

/* A list of typed arguments. Any address of an lwsfdlist pointer serves as one. */
typedef struct lsfdlist {
  lwsfdlist* list;
} lsfdlist;

/* Write into `size` bytes, or without a limit for a negative size, and return the length or a
 * failure. The typed arguments follow, or are in a va_list, or in a list, which may be NULL.
 * A terminator is added if there is room for it, also after a failure other than LSF_OUTPUT_FULL,
 * which leaves what fitted. In UTF-16 mode none is added, and a failure writes nothing. */
sb8 lsfp(lsfctx* context, void* out, sb8 size, const void* format, ...);
sb8 lsfpv(lsfctx* context, void* out, sb8 size, const void* format, va_list arguments);
sb8 lsfpd(lsfctx* context, void* out, sb8 size, const void* format, const lsfdlist* arguments);

/* The same, with LSF_FAILED for a length that does not fit the result. lsf3old() needs a list. */
sb4 lsf3olp(lsfctx* context, void* out, sb8 size, const void* format, ...);
sb4 lsf3olv(lsfctx* context, void* out, sb8 size, const void* format, va_list arguments);
sb4 lsf3old(lsfctx* context, void* out, sb8 size, const void* format, const lsfdlist* arguments);

/* ---- Lists: the lwsfd* operations of <tesselcore/arguments.h>, with failures recorded ---- */

/* Make a list, or return NULL. lsfdrm() frees it and returns 0, or LSF_NO_LIST. */
lsfdlist* lsfdl(lsfctx* context, ...);
lsfdlist* lsfdlv(lsfctx* context, va_list arguments);
sword lsfdrm(lsfctx* context, lsfdlist* list);

/* Insert an argument and return the list, or NULL. */
lsfdlist* lsfdi(lsfctx* context, lsfdlist* list, sb4 position, ...);
lsfdlist* lsfdiv(lsfctx* context, lsfdlist* list, sb4 position, va_list arguments);

/* The number of arguments, or -1 for a NULL list; and one of them as an integer. */
sb4 lsfdcnt(lsfctx* context, const lsfdlist* list);
sb8 lsfdval(lsfctx* context, const lsfarg* entries, ub4 number);

/* Lock and unlock a list that threads share. */
void lsfdal(lsfctx* context, lsfdlist* list);
void lsfdrl(lsfctx* context, lsfdlist* list);

/* ---- Single conversions ----
 *
 * Each writes at most `room` bytes at an output cursor of the context's language and stores how
 * many. It returns 0, or records and returns a failure. It takes no lock. */

enum {
  LSF_FLAG_LEFT = 0x1,
  LSF_FLAG_PLUS = 0x2,
  LSF_FLAG_BLANK = 0x4,
  LSF_FLAG_ZEROS = 0x8,
  LSF_FLAG_ALTERNATE = 0x10,
  LSF_FLAG_UPPER_CASE = 0x20
};

typedef struct lsfdirective {
  ub2 flags; /* LSF_FLAG_* */
  ub1 reserved;
  ub1 width_plus_one;     /* 0: none */
  ub1 precision_plus_one; /* 0: none */
  ub1 base;               /* of an integer: 8, 10 or 16 */
} lsfdirective;

/* An integer: with `is_signed` it is `value`, otherwise `magnitude` with the sign `negative`. */
sword lsfpcbg(lsfctx* context, lxmcur* out, size_t room, ub8 magnitude, sb8 value, boolean negative,
              boolean is_signed, const lsfdirective* directive, lxglo* glo, size_t* written);

/* Pointers. */
sword slsfpdvoidp(lsfctx* context, lxmcur* out, size_t room, const void* pointer,
                  const lsfdirective* directive, lxglo* glo, size_t* written);
sword slsfpfuncp(lsfctx* context, lxmcur* out, size_t room, lpmfunction pointer,
                 const lsfdirective* directive, lxglo* glo, size_t* written);

/* Bytes in hexadecimal. */
sword lsfpcme(lsfctx* context, lxmcur* out, size_t room, const void* bytes, size_t count,
              const lsfdirective* directive, lxglo* glo, size_t* written);

/* A text of `length` bytes, or LX_UNBOUNDED for a terminated one, cut to `columns` unless that is
 * LX_UNBOUNDED. */
sword lsfpcst(lsfctx* context, lxmcur* out, size_t room, const void* text, size_t length,
              size_t columns, const lsfdirective* directive, lxglo* glo, size_t* written);

/* A NUMBER, whose first byte is its length if `length` is 0, by the letter 'f', 'e' or 'g'. */
sword lsfpcon(lsfctx* context, lxmcur* out, size_t room, const ub1* number, size_t length,
              const lsfdirective* directive, char letter, lxglo* glo, size_t* written);

/* As many of `count` copies of a byte as fit. Returns 0. */
sword lsfpcpad(lsfctx* context, lxmcur* out, size_t room, ub1 pad, size_t count, lxglo* glo,
               size_t* written);

/* Convert a terminated text between UTF-16 and the character set of a context in UTF-16 mode, and
 * store the terminated result and its length, in bytes or units. The result is a new block for the
 * caller to free with ssMemFree(). For lsfu8to16() that block is *block, unless the caller passes
 * one there of two bytes for each byte of the text and three more. Return 0 or -1. */
sword lsfu16to8(lsfctx* context, const lxuchar* text, char** converted, size_t* length);
sword lsfu8to16(lsfctx* context, const char* text, void** block, lxuchar** converted,
                size_t* length);

/* ---- Reporting. The first two do nothing without LSF_RECORD_ERRORS. ---- */

/* Records and marks an error, with typed arguments; or the one for an LWSFD_* status. */
void lsforec(lsfctx* context, ub4 number, ub4 internal_code, const void* payload, ...);
void lsfohwf(lsfctx* context, ub4 status, sb4 argument);

/* lwemgnp() on the context's environment; 0 without LSF_RECORD_ERRORS. */
ub4 lsfognp(lsfctx* context, sb4 position, ub4 number, void** value);

/* Without LSF_RECORD_ERRORS, drops to the mark if the error depth is above `depth`. */
void lsfocdtm(lsfctx* context, ub4 depth);

/* The name of a type code, or "unknown type"; the character of one flag, or NULL. */
const char* lsfotptext(ub4 type);
const char* lsfofgtext(ub4 flag);

TESSEL_END_DECLS

#endif
