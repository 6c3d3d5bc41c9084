/* NUMBER to and from the decimal fields of record-oriented programs.
 *
 *   uint8_t field[8];
 *   size_t length = sizeof field;
 *   int32_t scale;
 *   lnxn2pd(value, 0, &scale, field, &length);       -12.345 is 12 34 5D with scale 3
 *
 * A field holds an integer; its value is that integer times 10^-scale.
 *
 * A packed field has two digits a byte, then a sign nibble: C or D when written; read, B and D are
 * negative, A, C, E and F positive, and a digit means that there is no sign.
 *
 * A zoned field has a digit character a byte, with the sign folded into the last ("1234N" is -12345
 * in ASCII; zones C and D in EBCDIC); read, a "+" or "-" may also come first.
 *
 * A display number is digit characters in a field of fixed length, scale and kind of sign.
 *
 * The handle chooses between ASCII and EBCDIC; without one it is ASCII, and for AL16UTF16 it is
 * EBCDIC. NUMBERs are passed as <tesselcore/number.h> says, and may overlap the fields. */
#ifndef TESSELCORE_NUMBER_FIELD_H
#define TESSELCORE_NUMBER_FIELD_H

#include <tesselcore/locale_handle.h>
#include <tesselcore/number.h>
#include <tesselcore/os_error.h>

TESSEL_BEGIN_DECLS

/* ---- Packed and zoned ---- */

/* Write the significant digits alone, so the scale may be negative (150 is 15 with scale -1).
 * *field_length goes in as the field's capacity, or 0 when it holds any value (21 bytes packed, 40
 * zoned), and comes back as the bytes written. Return LNX_OK; LNX_ROUNDED when digits were dropped
 * to fit; or LNX_OUT_OF_RANGE, with nothing written, for an infinity. */
int lnxn2pd(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field, size_t* field_length);
int lnxn2zd(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field, size_t* field_length,
            const lxhnd* handle, lxglo* glo);

/* The same, then widened with zeros: "ps" at the end, until the scale is not negative; "gp" at the
 * front, until there are as many digits as the scale. Widening needs a real capacity; when it is
 * too small the result is LNX_OUT_OF_RANGE and the field stays as converted, as a rounded one does,
 * and as lnxn2zps leaves any field for AL16UTF16. */
int lnxn2pps(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field,
             size_t* field_length);
int lnxn2pgp(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field,
             size_t* field_length);
int lnxn2zps(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field, size_t* field_length,
             const lxhnd* handle, lxglo* glo);
int lnxn2zgp(const lnxnum* num, size_t length, int32_t* scale, uint8_t* field, size_t* field_length,
             const lxhnd* handle, lxglo* glo);

/* Read a field. Return LNX_OK; LNX_ROUNDED for more digits than a NUMBER holds; LNX_OUT_OF_RANGE,
 * with an infinity or zero written; or LNX_BAD_FIELD, with nothing written. A packed field of two
 * or more blanks, in ASCII or EBCDIC, is bad, but 20 20 is the unsigned 2020. */
int lnxpd2n(const uint8_t* field, size_t field_length, int32_t scale, lnxnum* out,
            size_t* out_length);
int lnxzd2n(const uint8_t* field, size_t field_length, int32_t scale, lnxnum* out,
            size_t* out_length, const lxhnd* handle, lxglo* glo);

/* lnxpd2n of a column (flag LNX_ARRAY_CONTINUE). statuses[i] receives each result, of which any but
 * LNX_OK is a failure; a bad field has length 0. Returns LNX_OK, LNX_BUFFER_TOO_SMALL, or
 * LNX_FAILED for a null array or any failed element. */
int lnxpd2narr(const uint8_t* const* fields, const uint16_t* field_lengths, uint32_t count,
               const uint8_t* nulls, const int32_t* scales, lnxnum** results,
               uint16_t* result_lengths, lnxnum* buffer, size_t buffer_size, int8_t* statuses,
               uint32_t flags, uint32_t* errors);

/* ---- The kernels behind them ----
 * They report in an error record, which success leaves alone: clear its code and further text. */

enum {
  SLNX_BAD_REQUEST = 1,
  SLNX_BAD_INPUT = 3,    /* as LNX_BAD_FIELD */
  SLNX_OUT_OF_RANGE = 5, /* as LNX_OUT_OF_RANGE */
  SLNX_ROUNDED = 6       /* as LNX_ROUNDED */
};

/* lnxn2pd and lnxn2zd. */
void slnxn2p(const lnxnum* num, size_t length, uint8_t* field, size_t* field_length, int32_t* scale,
             SlosError* error);
void slnxn2z(lxglo* glo, const lxhnd* handle, const lnxnum* num, size_t length, uint8_t* field,
             size_t* field_length, int32_t* scale, SlosError* error);

/* lnxpd2n and lnxzd2n. With `check` 0 the digits are trusted: bad ones give some valid NUMBER. */
void slnxp2n(const uint8_t* field, size_t field_length, lnxnum* out, size_t* out_length,
             int32_t scale, int32_t check, SlosError* error);
void slnxz2n(lxglo* glo, const lxhnd* handle, const uint8_t* field, size_t field_length,
             lnxnum* out, size_t* out_length, int32_t scale, int32_t check, SlosError* error);

enum {
  SLNX_PACKED_TO_NUMBER = 0,
  SLNX_NUMBER_TO_PACKED,
  SLNX_ZONED_TO_NUMBER,
  SLNX_NUMBER_TO_ZONED
};

/* The arguments of one kernel call. */
typedef struct slnxreq {
  const uint8_t* source;
  size_t source_length;
  uint8_t* destination;
  size_t* destination_length;
  int32_t* scale;
  const lxhnd* handle; /* these two for zoned fields */
  lxglo* glo;
  int32_t operation; /* one of the four above */
  int32_t check;
  SlosError error;
} slnxreq;

TESSEL_STATIC_ASSERT(offsetof(slnxreq, error) == 64);

/* Runs every request in order; an unknown operation gets SLNX_BAD_REQUEST. */
void slnxzpd(uint32_t count, slnxreq* const* requests);

/* ---- Display numbers ---- */

/* An embedded sign is bit 0x40 of a negative ASCII digit, or the zone C or D in EBCDIC. */
enum {
  LNX_SIGN_NONE = 0,
  LNX_SIGN_LEADING = 16,
  LNX_SIGN_TRAILING = 32,
  LNX_SIGN_IN_FIRST_DIGIT = 48,
  LNX_SIGN_IN_LAST_DIGIT = 64
};

typedef struct lnxdisp {
  uint8_t* field;
  size_t length; /* bytes, with a separate sign */
  int32_t scale;
  uint8_t sign; /* LNX_SIGN_* */
} lnxdisp;

TESSEL_STATIC_ASSERT(sizeof(lnxdisp) == 24);

/* Fills the field, rounding to its scale. Returns LNX_OK; LNX_NEGATIVE_IN_UNSIGNED, with the
 * magnitude written; or, with nothing written, LNX_OUT_OF_RANGE for an infinity or LNX_NO_ROOM. */
int lnxn2disp(const lnxnum* num, size_t length, const lnxdisp* display, const lxhnd* handle,
              lxglo* glo);

/* Reads a field, which it does not check. Returns LNX_OK. */
int lnxdisp2num(const lnxdisp* display, lnxnum* out, size_t* out_length, const lxhnd* handle,
                lxglo* glo);

/* LNX_OK for a valid field; else LNX_NO_DESCRIPTOR, LNX_BAD_SCALE (negative, or above the length),
 * LNX_EMPTY_FIELD, LNX_BAD_SIGN, LNX_BAD_SIGN_KIND or LNX_BAD_DIGIT. */
int lnxdispchk(const lnxdisp* display, const lxhnd* handle, lxglo* glo);

TESSEL_END_DECLS

#endif
