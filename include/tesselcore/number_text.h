/* NUMBER to and from text, with or without a number format model.
 *
 *   lnxnum value[LNX_PREFIXED_SIZE];
 *   char text[LNX_FORMAT_MAX_WIDTH];
 *   size_t consumed;
 *   lnxcpn("1234.5", 6, value, NULL, 0, 0, 0, 0, &consumed, handle);
 *   int length = lnxnfn(value, 0, "FM9G999D00", text, handle);           "1,234.50"
 *
 * Texts are in the character set of the language handle, which also gives the decimal character,
 * the group separator and the currencies; without a handle they are ASCII with ".". Sizes are in
 * bytes, also for an AL16UTF16 handle. Output is not terminated, and a value that cannot be written
 * fills its whole field with "#". The forms ending in "g" take the global area; the others use the
 * handle's own. NUMBERs are passed as <tesselcore/number.h> says.
 *
 * In every EBCDIC set "$", "#" and the letters of exponents and hexadecimal digits have the bytes
 * that IBM037 gives them, even where the set (IBM277, IBM930) has other characters there.
 *
 * In UTF-16 a decimal character or group separator outside ASCII is neither written nor read: a
 * model takes the territory's in its place. */
#ifndef TESSELCORE_NUMBER_TEXT_H
#define TESSELCORE_NUMBER_TEXT_H

#include <tesselcore/locale_handle.h>
#include <tesselcore/number.h>

TESSEL_BEGIN_DECLS

/* ---- Plain text to NUMBER ---- */

/* Reads blanks, a sign, digits with a decimal character, an exponent and blanks, as far as they go;
 * a `length` of 0 says that the text's first byte holds its length. *consumed (optional) receives
 * the bytes read: compare it with the length. Without a number the value is zero and *consumed 0.
 *
 * All digits are read, and the value is rounded to the 20 pairs of them that a NUMBER holds, which
 * are 39 or 40 digits. A value from 1e126 up becomes infinite, and one below 1e-130 zero; *consumed
 * does not tell.
 *
 * With a scale the value is rounded to that many places. With a precision (and scale 0 unless one
 * is given) a value that needs more digits is written all the same, but *consumed is 0. `out` may
 * be null. A handle without a global area consumes 0 and writes nothing. lnxcpng_int is lnxcpng. */
void lnxcpn(const void* text, size_t length, lnxnum* out, size_t* out_length, uint8_t has_precision,
            int32_t precision, uint8_t has_scale, int32_t scale, size_t* consumed,
            const lxhnd* handle);
void lnxcpng(const void* text, size_t length, lnxnum* out, size_t* out_length,
             uint8_t has_precision, int32_t precision, uint8_t has_scale, int32_t scale,
             size_t* consumed, const lxhnd* handle, lxglo* glo);
void lnxcpng_int(const void* text, size_t length, lnxnum* out, size_t* out_length,
                 uint8_t has_precision, int32_t precision, uint8_t has_scale, int32_t scale,
                 size_t* consumed, const lxhnd* handle, lxglo* glo);

/* lnxcpng of a column without nulls, packed into `buffer`. The first result that does not fit, and
 * all after it, get a null pointer and length 0. `consumed` and its entries may be null. */
void lnxcpngarr(const void* const* texts, const uint16_t* lengths, uint32_t count, lnxnum** results,
                uint16_t* result_lengths, lnxnum* buffer, size_t buffer_size, uint8_t has_precision,
                int32_t precision, uint8_t has_scale, int32_t scale, size_t* const* consumed,
                const lxhnd* handle, lxglo* glo);

/* The bytes of the number at the start of a text, with the blanks around it; 0 if there is none.
 * Unlike lnxcpn it counts an "E" without digits. */
size_t lnxscn(const void* text, size_t length, const lxhnd* handle);
size_t lnxscng(const void* text, size_t length, const lxhnd* handle, lxglo* glo);

/* ---- NUMBER to plain text ---- */

/* Writes the value in positional notation, without needless zeros ("-.05"), whenever that fits
 * `size` bytes: 1E70 takes 71 if it has them. Otherwise the fraction is rounded, or the notation
 * is scientific. A negative size asks for scientific notation in exactly -size
 * bytes. The infinities are "~" and "-~". With `pad` the text is right-justified with blanks.
 * *written (optional) receives the bytes written.
 *
 * Returns LNX_OK; for a field of "#", the characters that would have been enough; LNX_FAILED for
 * size 0 or an invalid NUMBER (for which one zero byte is written); or, also for a field of "#",
 * LNX_NO_GLOBAL_AREA or LNX_CONVERSION_FAILED. The forms without `pad` always pad. */
int lnxn2coptg(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
               uint32_t* written, int32_t pad, lxglo* glo);
int lnxn2copt(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
              uint32_t* written, int32_t pad);
int lnxn2cg(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
            lxglo* glo);
int lnxn2c(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle);

/* The same four without a result. lnxnucoptg_int is lnxnucoptg. */
void lnxnucoptg(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
                uint32_t* written, int32_t pad, lxglo* glo);
void lnxnucoptg_int(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
                    uint32_t* written, int32_t pad, lxglo* glo);
void lnxnucopt(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
               uint32_t* written, int32_t pad);
void lnxnucg(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle,
             lxglo* glo);
void lnxnuc(const lnxnum* num, size_t length, void* out, int32_t size, const lxhnd* handle);

/* lnxnucg and lnxnucoptg of a column. The texts are laid one after another into `buffer`, each with
 * a zero byte after it, so it needs sizes[i] + 1 bytes an element; results[i] receives where each
 * begins. Null elements are left alone. Return LNX_OK, or LNX_FAILED for a null array. */
int lnxnucgarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
               const uint8_t* nulls, void* buffer, uint8_t** results, const uint8_t* sizes,
               const lxhnd* handle, lxglo* glo);
int lnxnucoptgarr(const lnxnum* const* values, const uint16_t* lengths, uint32_t count,
                  const uint8_t* nulls, void* buffer, uint8_t** results, const uint8_t* sizes,
                  const int32_t* pads, uint32_t* written, const lxhnd* handle, lxglo* glo);

/* ---- Number format models ----
 *
 *   9 0      a digit; from the first 0 on, leading zeros are written
 *   5        a last digit that is rounded to 0 or 5
 *   . ,      decimal point and group separator; D and G are the handle's own
 *   V        a decimal position that is not written
 *   $ L C U  a dollar sign; the local, ISO and dual currency: first, last or as the decimal point
 *   S        a sign, first or last; MI, PR and PT, last: "-", "<...>" and "(...)" when negative
 *   B        blanks for zero; after a leading currency, since in BL99 the L is the decimal point
 *   EEEE     scientific notation
 *   FM       first: no padding and no trailing zeros
 *
 * and, as whole models: X... (hexadecimal), RN (Roman), TM, TM9 and TME (as short as the value
 * allows), "date" and "edate" (a day number as MM/DD/YY and DD/MM/YY). RN and the dates fail in the
 * ISO 2022 sets. */

/* Bits of lnxfmt.flags. */
enum {
  LNX_FORMAT_TRAILING_MINUS = 0x1,
  LNX_FORMAT_DOLLAR = 0x2,
  LNX_FORMAT_ANGLE_BRACKETS = 0x4,
  LNX_FORMAT_BLANK_ZERO = 0x8,
  LNX_FORMAT_DATE = 0x10,
  LNX_FORMAT_DAY_FIRST = 0x20,
  LNX_FORMAT_SCIENTIFIC = 0x40,
  LNX_FORMAT_VALID = 0x80,
  LNX_FORMAT_LEADING_SIGN = 0x100,
  LNX_FORMAT_TRAILING_SIGN = 0x200,
  LNX_FORMAT_LEADING_CURRENCY = 0x400,
  LNX_FORMAT_TRAILING_CURRENCY = 0x800,
  LNX_FORMAT_DECIMAL_CURRENCY = 0x1000,
  LNX_FORMAT_ROMAN = 0x2000,
  LNX_FORMAT_LOWER_CASE = 0x4000,
  LNX_FORMAT_ISO_CURRENCY = 0x8000,
  LNX_FORMAT_NO_DECIMAL = 0x10000, /* no decimal character is written */
  LNX_FORMAT_PERIOD = 0x20000,     /* "." and ",", whatever the handle has */
  LNX_FORMAT_FILL = 0x40000,       /* pad to the full width; cleared by FM and TM */
  LNX_FORMAT_PARENTHESES = 0x80000,
  LNX_FORMAT_FIVES = 0x100000,
  LNX_FORMAT_HEX = 0x200000,
  LNX_FORMAT_MINIMUM = 0x400000,
  LNX_FORMAT_DUAL_CURRENCY = 0x800000,
  LNX_FORMAT_IMPLIED_DECIMAL = 0x1000000
};

enum {
  LNX_FORMAT_MAX_WIDTH = 64,     /* of a compiled model, in characters */
  LNX_FORMAT_INVALID_WIDTH = 10, /* of a model that did not compile */
  LNX_FORMAT_MAX_GROUPS = 39,
  LNX_FORMAT_LOCAL_GROUP = 0x80 /* in lnxfmt.groups: the handle's separator, not "," */
};

/* A compiled model. It may also be zeroed and filled by hand; a text that is longer than its width
 * is then a field of "#". */
typedef struct lnxfmt {
  uint32_t flags;              /* LNX_FORMAT_* */
  uint8_t integer_digits;      /* positions before the decimal position */
  uint8_t fraction_digits;     /* positions after it */
  uint8_t width;               /* characters of the whole text, with the sign position */
  uint8_t min_integer_digits;  /* integer positions that are written even as zeros */
  uint8_t min_fraction_digits; /* likewise for the fraction */
  /* For each separator, the digit positions to its left; ended by 0. */
  uint8_t groups[LNX_FORMAT_MAX_GROUPS + 1];
  uint8_t unused[7];
} lnxfmt;

TESSEL_STATIC_ASSERT(sizeof(lnxfmt) == 56);
TESSEL_STATIC_ASSERT(offsetof(lnxfmt, width) == 6);
TESSEL_STATIC_ASSERT(offsetof(lnxfmt, groups) == 9);

/* Compiles a model of `length` bytes: ASCII, or big-endian UTF-16 for an AL16UTF16 handle, of whose
 * units only the low byte is read (U+0139 is a "9"). Returns 0, or 1 for an invalid model or
 * (lnxpflg) neither a handle nor an area. */
int lnxpfl(const void* model, size_t length, lnxfmt* format, const lxhnd* handle);
int lnxpflg(const void* model, size_t length, lnxfmt* format, const lxhnd* handle, lxglo* glo);

/* The bytes that a terminated model writes at most. An invalid model has LNX_FORMAT_INVALID_WIDTH
 * characters. With neither a handle nor an area no model is compiled, and that figure is no bound.
 */
size_t lnxgfs(const void* model, const lxhnd* handle);
size_t lnxgfsg(const void* model, const lxhnd* handle, lxglo* glo);

/* Writes a value by a compiled model and returns the bytes written. `out` has room for the model's
 * width (twice that for AL16UTF16). Without a handle the default locale serves. lnxnft makes a
 * global area of its own for each call. lnxnftg_int is lnxnftg.
 *
 * FM drops the zeros of a carry, but not the one that a "5" position rounds down to: by FM9.95,
 * 1.38 is "1.4" and 1.31 is "1.30". (A binary float keeps both.) */
int lnxnft(const lnxnum* num, size_t length, const lnxfmt* format, void* out, const lxhnd* handle);
int lnxnftg(const lnxnum* num, size_t length, const lnxfmt* format, void* out, const lxhnd* handle,
            lxglo* glo);
int lnxnftg_int(const lnxnum* num, size_t length, const lnxfmt* format, void* out,
                const lxhnd* handle, lxglo* glo);

/* The same with the terminated text of a model. LNX_FORMAT_MAX_WIDTH characters are always room
 * enough, and so is what lnxgfs tells for the same handle, if that is not null. An AL16UTF16 handle
 * without a global area gives 0. */
int lnxnfn(const lnxnum* num, size_t length, const void* model, void* out, const lxhnd* handle);
int lnxnfng(const lnxnum* num, size_t length, const void* model, void* out, const lxhnd* handle,
            lxglo* glo);

/* lnxnftg of each element that is not null, into outs[i]; written[i] receives its result. */
void lnxnftgarr(const lnxnum* const* values, const uint16_t* lengths, const lnxfmt* const* formats,
                void* const* outs, uint16_t* written, const lxhnd* handle, lxglo* glo,
                uint32_t count, const uint8_t* nulls);

/* Reads a text of at most 255 bytes that matches a compiled model from end to end, and returns its
 * length; else 0, and the output length is 0. A handle is required. Models with V, TM or RN and the
 * date models read nothing.
 *
 * Group separators may stand beside the model's own: anywhere in "1,2,34.50", but in a text without
 * a fraction only where none can have been meant as the decimal character. By 9999999, "1,234" and
 * "12,34,567" are read, while "2,5", "12,50", "0,125" and "1250,500" are refused. Where the
 * separator is a blank, the no-break blanks U+00A0 and U+202F are read as that, and where it is an
 * apostrophe, the typographic one, U+2019.
 *
 * What a model has written reads back, but for three cases: the blank that PR and PT write after a
 * positive value must be trimmed first; a zero without a digit or a decimal character ("$" by $, or
 * nothing by FMB9) is no number; and a sign, currency or separator in an X model is expected in the
 * text, though it is never written. */
size_t lnxfcn(const void* text, size_t length, const lnxfmt* format, lnxnum* out,
              size_t* out_length, const lxhnd* handle);
size_t lnxfcng(const void* text, size_t length, const lnxfmt* format, lnxnum* out,
               size_t* out_length, const lxhnd* handle, lxglo* glo);

/* ---- Hexadecimal. `characters` is a table of LNX_FORMAT_CHARACTERS in the wanted code. ---- */

#define LNX_FORMAT_CHARACTERS "0123456789+- .,$<>()#~abcdefgilmprstvABCDEFILMPRST"

/* Writes a non-negative integer in lower case and returns the digits written: all `positions` with
 * `leading_zeros`. Returns 0 for any other value, or when there are too few positions. */
size_t lnxqn2h(const lnxnum* num, size_t length, void* out, size_t positions,
               uint32_t leading_zeros, const void* characters);

/* Reads a text that consists of hexadecimal digits of either case. An empty one is zero. */
void lnxqh2n(const void* text, size_t length, lnxnum* out, size_t* out_length,
             const void* characters);

/* ---- UTF-16 forms ----
 * Texts are units in the machine's order and lengths count units; an input length of 0 says that
 * the text ends with a zero unit. `context` is a Unicode context. An input may take 255 bytes of
 * UTF-8; a longer one fails, as a null context does, in the way that each comment ends with. */

/* lnxcpn; *consumed is 0. */
void lnxcpnu(const lxuchar* text, size_t units, lnxnum* out, size_t* out_length,
             uint8_t has_precision, int32_t precision, uint8_t has_scale, int32_t scale,
             size_t* consumed, const lxhnd* context);

/* lnxscn; 0. */
size_t lnxscnu(const lxuchar* text, size_t units, const lxhnd* context);

/* lnxnuc, returning the units written; a field of "#". An invalid NUMBER gives one zero unit and 0.
 */
size_t lnxnucu(const lnxnum* num, size_t length, lxuchar* out, int32_t size, const lxhnd* context);

/* lnxn2c; LNX_NO_CONTEXT. */
int lnxn2cu(const lnxnum* num, size_t length, lxuchar* out, int32_t size, const lxhnd* context);

/* lnxpfl; 1 for a long model, LNX_NO_CONTEXT without a context. */
int lnxpflu(const lxuchar* model, size_t units, lnxfmt* format, const lxhnd* context);

/* lnxgfs, in units; LNX_FORMAT_INVALID_WIDTH. */
size_t lnxgfsu(const lxuchar* model, const lxhnd* context);

/* lnxnft, returning units; 0. */
int lnxnftu(const lnxnum* num, size_t length, const lnxfmt* format, lxuchar* out,
            const lxhnd* context);

/* lnxnfn, returning units; 1 for a model above 128 bytes, 0 without a context. */
int lnxnfnu(const lnxnum* num, size_t length, const lxuchar* model, lxuchar* out,
            const lxhnd* context);

/* lnxfcn, returning units; 0. */
size_t lnxfcnu(const lxuchar* text, size_t units, const lnxfmt* format, lnxnum* out,
               size_t* out_length, const lxhnd* context);

/* ---- Helpers ---- */

/* Copies `handle` into `twin`, changes the copy's character set to UTF8 and returns it; returns
 * `handle` when that fails. */
const lxhnd* LnxqLid2Utf(const lxhnd* handle, lxhnd* twin, lxglo* glo);

/* Converts a text from the handle's character set into `charset`, follows it with two zero bytes
 * and stores its length. Returns LNX_OK, LNX_NO_ROOM, or LNX_CONVERSION_FAILED when the handle's
 * set is not loaded. */
int LnxqBufConv(const lxhnd* handle, const void* text, size_t length, const lxcsobj* charset,
                void* out, size_t size, size_t* written);

/* Takes a reference on the shared language data, stores its list and binds `glo` to it. Returns
 * `glo`, to be ended with lxlterm, or null; *error is that of lxlinit. */
lxglo* slnxGetGloPtr(lxlobl** list, void* unused, lxglo* glo, ub4* error);

struct ldxctx;

/* The error callback of the date models: jumps to the jmp_buf that is the context's callback data.
 */
TESSEL_NORETURN void lnxnfterf(struct ldxctx* context, sword error);

TESSEL_END_DECLS

#endif
