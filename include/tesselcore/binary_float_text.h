/* Floats and doubles to and from text, with or without a number format model.
 *
 *   char text[24];
 *   int length = slfpd2s(&context, text, sizeof text, 0, NULL, NULL, -123.456);   "-1.23456E+002"
 *   slfps2de(&context, &status, &value, &consumed, text, length, NULL, NULL);
 *
 * Texts are as in <tesselcore/number_text.h>: in the handle's character set, sized in bytes, not
 * terminated, and "#" throughout when the value cannot be written. A handle needs a global area.
 * Nothing depends on the C library's locale. A float is written with 9 digits and a double with 17,
 * which are then rounded again, half up, to the room that there is. */
#ifndef TESSELCORE_BINARY_FLOAT_TEXT_H
#define TESSELCORE_BINARY_FLOAT_TEXT_H

#include <tesselcore/binary_float.h>
#include <tesselcore/number_text.h>

TESSEL_BEGIN_DECLS

/* ---- To plain text ---- */

/* Write scientific notation, or "0", "Inf", "-Inf" or "Nan", into a field of |width| bytes; a
 * negative width writes zero as "0E+000". With `align` the text is right-justified with blanks.
 * Return the bytes written. slfpd2sl starts from `digits` significant digits. */
int slfpd2sl(lfpctx* context, void* out, int width, int align, uint16_t digits, const lxhnd* handle,
             lxglo* glo, double x);
int slfpd2s(lfpctx* context, void* out, int width, int align, const lxhnd* handle, lxglo* glo,
            double x);
int slfpf2s(lfpctx* context, void* out, int width, int align, const lxhnd* handle, lxglo* glo,
            float x);
int lfpcd2s(lfpctx* context, const lfpcd* value, void* out, int width, int align,
            const lxhnd* handle, lxglo* glo);
int lfpcf2s(lfpctx* context, const lfpcf* value, void* out, int width, int align,
            const lxhnd* handle, lxglo* glo);

enum { LFP_ARRAY_TEXT_WIDTH = 512 };

/* Write a column with the width above into `buffer`, a zero byte after each text; texts[i] and
 * lengths[i] say where each went. Return LFP_OK, or LFP_ARRAY_STOPPED for a null pointer, a
 * length_count other than count, or at the first text that does not fit. */
int lfpcd2sarr(lfpctx* context, const lfpcd* const* values, uint32_t count, uint8_t** texts,
               void* buffer, size_t buffer_size, int align, const lxhnd* handle, lxglo* glo,
               int32_t* lengths, uint32_t length_count);
int lfpcf2sarr(lfpctx* context, const lfpcf* const* values, uint32_t count, uint8_t** texts,
               void* buffer, size_t buffer_size, int align, const lxhnd* handle, lxglo* glo,
               int32_t* lengths, uint32_t length_count);

/* ---- From plain text ---- */

enum { LFP_MAX_TEXT = 2047 };

/* Read a decimal number, "inf", "infinity" or "nan" (in any case), with the white space around it.
 * *consumed receives the bytes read; 0, with a NaN, when there is no number. *status (optional) is
 * LFP_OK, LFP_UNDERFLOW, LFP_OVERFLOW, or LFP_TEXT_TOO_LONG for more than LFP_MAX_TEXT bytes, when
 * the value is left alone. A float is the double rounded again. */
void slfps2de(lfpctx* context, int* status, double* out, size_t* consumed, const void* text,
              size_t length, const lxhnd* handle, lxglo* glo);
void slfps2fe(lfpctx* context, int* status, float* out, size_t* consumed, const void* text,
              size_t length, const lxhnd* handle, lxglo* glo);
void lfps2cde(lfpctx* context, int* status, lfpcd* out, size_t* consumed, const void* text,
              size_t length, const lxhnd* handle, lxglo* glo);
void lfps2cfe(lfpctx* context, int* status, lfpcf* out, size_t* consumed, const void* text,
              size_t length, const lxhnd* handle, lxglo* glo);

/* The same for a terminated ASCII text with the given decimal character. *end (optional) receives
 * where the number ends, before any white space; `text` when there is none. */
double slfpstrtod(lfpctx* context, char* text, char** end, int decimal, int* status);

enum { LFP_TYPE_NUMBER = 1, LFP_TYPE_FLOAT = 2, LFP_TYPE_DOUBLE = 3 };

/* Reads a literal whose suffix gives its *type: "1.5f" and "1.5d" go to `canonical`, with a status
 * as above, and "1.5" goes to `out`, with all else as in lnxcpng. When *consumed is 0 for want of a
 * number, `out` is zero. */
void lfps2cfdlnxe(lfpctx* context, const void* text, size_t length, int* status, int* type,
                  lnxnum* out, size_t* out_length, uint8_t* canonical, uint8_t has_precision,
                  int32_t precision, uint8_t has_scale, int32_t scale, size_t* consumed,
                  const lxhnd* handle, lxglo* glo);

/* ---- By a number format model ---- */

/* As lnxnftg, into a buffer of `size` bytes, which is filled with "#" if it is smaller than the
 * model's width. Infinities, NaNs and the date models give "#"; a negative value that rounds to
 * zero keeps its sign. slfpd2fsl takes 9 or 17 `digits`. */
int slfpd2fs(lfpctx* context, void* out, int size, const lnxfmt* format, const lxhnd* handle,
             lxglo* glo, double x);
int slfpf2fs(lfpctx* context, void* out, int size, const lnxfmt* format, const lxhnd* handle,
             lxglo* glo, float x);
int slfpd2fsl(lfpctx* context, void* out, int size, const lnxfmt* format, uint16_t digits,
              const lxhnd* handle, lxglo* glo, double x);

/* As lnxfcng, for up to 2048 bytes: the length of the text, or 0 with a NaN. *status (optional) is
 * LFP_OK, LFP_UNDERFLOW or LFP_OVERFLOW. The canonical forms store the result in *consumed. */
size_t slfpfs2de(lfpctx* context, int* status, double* out, const void* text, size_t length,
                 const lnxfmt* format, const lxhnd* handle, lxglo* glo);
size_t slfpfs2fe(lfpctx* context, int* status, float* out, const void* text, size_t length,
                 const lnxfmt* format, const lxhnd* handle, lxglo* glo);
size_t slfpfs2d(lfpctx* context, double* out, const void* text, size_t length, const lnxfmt* format,
                const lxhnd* handle, lxglo* glo);
size_t slfpfs2f(lfpctx* context, float* out, const void* text, size_t length, const lnxfmt* format,
                const lxhnd* handle, lxglo* glo);
void lfpfs2cd(lfpctx* context, lfpcd* out, size_t* consumed, const void* text, size_t length,
              const lnxfmt* format, const lxhnd* handle, lxglo* glo);
void lfpfs2cf(lfpctx* context, lfpcf* out, size_t* consumed, const void* text, size_t length,
              const lnxfmt* format, const lxhnd* handle, lxglo* glo);

/* ---- Digit strings: ASCII digits that stand for 0.d1d2... * 10^point ---- */

enum { LFP_KIND_ORDINARY = 0, LFP_KIND_ZERO = 1, LFP_KIND_INFINITY = 2, LFP_KIND_NAN = 3 };
enum { LFP_NO_POINT = 9999 };

/* Writes `count` correctly rounded digits and a terminator, and returns the value's kind. *end
 * (optional) points after the last digit that is not 0. Zero is "0" with point 1; the others are
 * "Infinity" and "NaN", cut to `count` characters, with LFP_NO_POINT. */
int slfpdtoa(lfpctx* context, int count, int* point, int* negative, char* digits, char** end,
             double x);

/* Rounds half up to `kept` significant digits. Zero is the one digit "0". */
void slfprp(lfpctx* context, char* digits, size_t* count, int* point, int32_t kept);

/* Rounds half up to `places` decimal places, and sets *overflow to whether a result other than zero
 * has more than `integer_digits` digits before the point. */
void slfpsca(lfpctx* context, char* digits, size_t* count, int* point, int integer_digits,
             int places, int* overflow);

/* lnxqn2h for native integers. */
size_t slfpsb2hex(lfpctx* context, void* out, size_t positions, int32_t value,
                  uint32_t leading_zeros, const void* characters);
size_t slfpsb82hex(lfpctx* context, void* out, size_t positions, int64_t value,
                   uint32_t leading_zeros, const void* characters);

/* Whether the characters after **position are the lower-case `word`, in any case. If so, moves
 * *position to the character after them and returns 1. */
int slfpmatch(lfpctx* context, char** position, const char* word);

TESSEL_END_DECLS

#endif
