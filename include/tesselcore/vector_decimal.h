/* Vector decimals: columns of decimal numbers as binary integers of one width and one scale, for
 * arithmetic at the speed of the processor's vector unit. An element stands for its integer times
 * 100 to the power of the scale.
 *
 *   ldsbctx context;
 *   ldsbinit(&context, NULL, NULL, NULL);
 *
 *   ldsbvb room;
 *   ldsbv prices, total;
 *   ldsbvbinit(&context, &room, buffer, sizeof buffer);
 *   ldsbvinit(&context, &prices, &room);
 *   ldsbvset_ons(&context, &prices, LDSB_SCALE_ANY, LDSB_PREC_ANY, 0, count, numbers, NULL, NULL);
 *
 *   ldsbvinit_sint(&context, &total, 0, 1, "", 1);        a constant: it needs no buffer
 *   ldsbvsum(&context, &prices, &total, NULL);
 *   ldsbvget_ons(&context, &total, 0, 1, &out, NULL, NULL);
 *
 * Each vector keeps a minimum and a maximum, from which an operation predicts the width of its
 * result; so nothing overflows, and no element is checked. A pair that the library computes always
 * includes 0. A constant, and a vector of one element, count as that value at every position.
 *
 * Functions return 0 or an LDSB_ERROR_* status. Options may be null. The caller owns everything;
 * threads may share a context, and any vector that is only read. */
#ifndef TESSELCORE_VECTOR_DECIMAL_H
#define TESSELCORE_VECTOR_DECIMAL_H

#include <tesselcore/wide_integer.h>

TESSEL_BEGIN_DECLS

enum {
  LDSB_OK = 0,
  LDSB_ERROR_SCALE = -242, /* it differs from the vector's, or would lose digits */
  LDSB_ERROR_MEMORY = -243,
  LDSB_ERROR_READ_RANGE = -244, /* beyond the last element */
  LDSB_ERROR_OVERFLOW = -246,   /* beyond a NUMBER's 40 digits or its exponents, or a given class */
  LDSB_ERROR_NO_KERNEL = -247,
  LDSB_ERROR_VECTOR = -248, /* null, not initialised, or a constant where one is written */
  LDSB_ERROR_COUNTS_DIFFER = -249,
  LDSB_ERROR_WIDTH = -250,
  LDSB_ERROR_APPEND = -251, /* another class than the vector's, or a start beyond its end */
  LDSB_ERROR_CLASS = -252,
  LDSB_ERROR_OPERATION = -253,
  LDSB_ERROR_ALIGNMENT = -254,
  LDSB_ERROR_CAPACITY = -255
};

/* Precision classes, by the bits of an element. 0 is no class. */
enum {
  LDSB_PREC_8 = 1,
  LDSB_PREC_16 = 2,
  LDSB_PREC_32 = 3,
  LDSB_PREC_64 = 4,
  LDSB_PREC_128 = 5, /* Sls16 */
  LDSB_PREC_192 = 6, /* Sls24 */
  LDSB_PREC_ANY = 7  /* where allowed: the narrowest that fits */
};

/* Where allowed: the largest scale that loses no digit. */
#define LDSB_SCALE_ANY INT32_MAX

/* Flags of ldsbvopt. */
#define LDSBVOPT_PREC 0x2u      /* the result has class `prec`, fit or not; a sum, at least that */
#define LDSBVOPT_NOMINMAX 0x4u  /* predict from widths, and do not keep minimum and maximum */
#define LDSBVOPT_NOSCALE 0x8u   /* take every scale as 0 */
#define LDSBVOPT_SKIPNULL 0x10u /* a skipped element becomes an empty NUMBER, not zero */
#define LDSBVOPT_PRECCHK 0x20u  /* with LDSBVOPT_PREC: fail if the result might not fit */
#define LDSBVOPT_MINPREC 0x40u  /* the result has at least class `prec` */
#define LDSBVOPT_NOSCAN 0x80u   /* the given scale and class are known to hold the NUMBERs */

typedef struct ldsbvopt {
  /* Null, or one bit for each element of the call, least significant first. An element whose bit is
   * set takes no part in the outcome; what its place in a result holds is not defined. */
  const ub1* skipbv;
  ub4 flags;
  sb4 prec;
} ldsbvopt;

/* Contexts and kernels */

typedef struct ldsbctx ldsbctx;

/* What a kernel is told besides its arrays. */
typedef struct ldsbopctx {
  const ldsbvopt* opt; /* may be null; only the skip bitmap is read */
  const ldsbctx* ctx;
  void* minmax; /* null, or room for the result's minimum and maximum */
  ub4 prec1;
  ub4 prec2;
  ub4 precres;
} ldsbopctx;

/* The loop of one operation; see vector_kernels.h. */
typedef sb4 ldsbkernel(size_t count, const void* first, const void* second, void* result,
                       const ldsbopctx* record);

/* For temporary vectors of more than 16 KB. */
typedef void* ldsballocfn(void* usrctx, size_t size, const char* tag);
typedef void ldsbfreefn(const ldsbctx* context, void* block);

struct ldsbctx {
  ub4 alignment; /* of element data, in bytes */
  ub4 granule;   /* the size of element data is rounded up to this */
  ldsballocfn* allocfn;
  ldsbfreefn* freefn;
  void* usrctx;
  const ub1* prec2width;
  const ub4* width2prec;
  ldsbkernel* const* specdisptab;    /* by operation, up to LDSB_OP_SUM, and class */
  ldsbkernel* const* nonspecdisptab; /* the other operations */
  ldsbkernel* const* genspecdisptab; /* the same two for any processor */
  ldsbkernel* const* gennonspecdisptab;
  ub1 reserved[48];
};

TESSEL_STATIC_ASSERT(sizeof(ldsbctx) == 128);

/* Operations. In those that end in S the first operand is one element. */
enum {
  LDSB_OP_ADD,
  LDSB_OP_SUB,
  LDSB_OP_MUL,
  LDSB_OP_ADDS,
  LDSB_OP_SUBS,
  LDSB_OP_MULS,
  LDSB_OP_SUM,
  LDSB_OP_MINMAX,
  LDSB_OP_COPY,
  LDSB_OP_SCATTER,
  LDSB_OP_GATHER
};

/* Sets up a context, with SSE4.2 kernels if the processor has them and VLM_TEST_LDSB does not begin
 * with "generic". Unless both callbacks are given, it uses the library's allocator. Returns 0. */
sb4 ldsbinit(ldsbctx* context, ldsballocfn* allocfn, ldsbfreefn* freefn, void* usrctx);

/* There is nothing to release. Returns 0. */
sb4 ldsbdone(void);

/* The default callbacks. */
void* ldsbctxdefaultalloc(void* usrctx, size_t size, const char* tag);
void ldsbctxdefaultfree(const ldsbctx* context, void* block);

/* The context's kernel, or its generic one, for an operation; null if there is none. Up to
 * LDSB_OP_SUM the operands have one class, and the result that class or the next. */
ldsbkernel* ldsbget_operation(const ldsbctx* context, ub4 operation, ub4 prec1, ub4 prec2,
                              ub4 precres);
ldsbkernel* ldsbget_generic_operation(const ldsbctx* context, ub4 operation, ub4 prec1, ub4 prec2,
                                      ub4 precres);

/* Classes, widths and bits. The significant bits of a value are those of its magnitude, at least 1.
 */

typedef struct ldsbcpow100 {
  ub4 width; /* these two: of the narrowest class that holds the value */
  ub4 prec;
  ub4 bits;
  Sls24 value;
} ldsbcpow100;

extern const ub1 ldsbcprec2width[7];
extern const ub4 ldsbcwidth2prec[25];
extern const ub1 ldsbcnbits2width[193]; /* by significant bits */
/* By significant bits: the base-100 digits of the largest such value << 8, and of the smallest. */
extern const ub2 ldsbcnbits2ods[193];
extern const ldsbcpow100 ldsbcpow100tab[29];
extern const Sls24 ldsbcmaxmantissa; /* forty nines */

/* The width of a class; the class of a width; the class that holds `digits` base-100 digits. */
sb4 ldsbget_width(const ldsbctx* context, ub4 prec, size_t* width);
sb4 ldsbget_prec(const ldsbctx* context, size_t width, ub4* prec);
sb4 ldsbget_prec_ondigs(const ldsbctx* context, size_t digits, ub4* prec);

/* The significant bits of a value, and of a minimum and maximum (null: the widest positive value).
 * 0 if `prec` is no class. */
ub2 ldsbget_valsigbits(const void* value, ub4 prec);
ub2 ldsbget_minmaxsigbits(const void* pair, ub4 prec);

/* The narrowest class that holds a minimum and maximum of `width` bytes; 0 for a bad width. */
ub4 ldsbget_minprec(const ldsbctx* context, const void* pair, size_t width);

/* Vectors */

enum { LDSBV_MAGIC = 0xA6, LDSBV_MAGIC_CONSTANT = 0xA7 };

/* A vector's header. It points into itself: initialise it in place, and do not copy it. */
typedef struct ldsbv {
  ub1 width; /* of an element, in bytes; 0 until the vector is sized */
  ub2 magic;
  ub4 prec;
  sb4 scale;
  size_t count;
  void* minmax; /* two elements, in minmaxbuf */
  ub1 minmaxbuf[128];
  void* data;      /* in a constant, the same as minmax */
  size_t capacity; /* bytes at `data` */
  void* rawbuf;    /* the caller's buffer */
} ldsbv;

TESSEL_STATIC_ASSERT(sizeof(ldsbv) == 184 && offsetof(ldsbv, data) == 160);

/* The aligned part of a buffer. */
typedef struct ldsbvb {
  void* start;
  size_t size;
  void* raw;
} ldsbvb;

/* The bytes of a buffer, of any alignment, for `count` elements; for no class, of the widest. */
sb4 ldsbget_buffer_size(const ldsbctx* context, ub4 prec, size_t count, size_t* size);

/* Describes a buffer, and makes an empty vector on it. */
void ldsbvbinit(const ldsbctx* context, ldsbvb* buffer, void* raw, size_t size);
void ldsbvinit(const ldsbctx* context, ldsbv* vector, const ldsbvb* buffer);

/* Makes a vector over `size` aligned bytes that hold its elements already. Its minimum and maximum
 * are the given ones of `width` bytes or, unless both are given, computed. */
sb4 ldsbvinitx(const ldsbctx* context, ldsbv* vector, sb4 scale, ub4 prec, size_t count, void* data,
               size_t size, const void* minimum, const void* maximum, size_t width,
               const ldsbvopt* options);

/* Make a constant from an integer of `width` bytes, or from a NUMBER as ldsbvset_ons does. `prec`
 * may be LDSB_PREC_ANY. */
sb4 ldsbvinit_sint(const ldsbctx* context, ldsbv* vector, sb4 scale, ub4 prec, const void* value,
                   size_t width);
sb4 ldsbvinit_son(const ldsbctx* context, ldsbv* vector, sb4 scale, ub4 prec, const ub1* number,
                  ub2 length);

/* Sets the class and the count, converting nothing. */
#define LDSBVRESIZE_ZERO 0x1u /* and clears the elements, the minimum and the maximum */
sb4 ldsbvresize(const ldsbctx* context, ldsbv* vector, size_t count, ub4 prec, ub4 flags);

/* Read and set the minimum and maximum as integers of `width` bytes. Nothing is checked. */
sb4 ldsbvget_minmax(const ldsbctx* context, const ldsbv* vector, void* minimum, void* maximum,
                    size_t width);
sb4 ldsbvset_minmax(const ldsbctx* context, ldsbv* vector, const void* minimum, const void* maximum,
                    size_t width);

/* Computes them anew from all elements, as a vector needs that was written with LDSBVOPT_NOMINMAX
 * before an operation without that flag predicts from them. */
sb4 ldsbvupdate_minmax(const ldsbctx* context, ldsbv* vector, const ldsbvopt* options);

/* Computes them after `count` elements were written from `start` on, whose own `pair` of `width`
 * bytes may be given. The header is not checked. */
sb4 ldsbvset_updminmax(const ldsbctx* context, ldsbv* vector, size_t start, size_t count,
                       const void* pair, size_t width, const ldsbvopt* options);

/* Elements in and out.
 *
 * A writer keeps the elements before `start`, which need the same scale and class, and drops those
 * after its own. `prec` may be LDSB_PREC_ANY. Integers have `width` bytes or, given `widths`, each
 * its own; they are stored as they are, and one that is too wide loses its high bytes. They must
 * not lie in the vector's own buffer. The pointer of a skipped integer may be NULL: it becomes 0.
 */

sb4 ldsbvset_ints(const ldsbctx* context, ldsbv* vector, sb4 scale, sb4 prec, size_t start,
                  size_t count, const void* integers, size_t width, const ldsbvopt* options);
sb4 ldsbvset_pints(const ldsbctx* context, ldsbv* vector, sb4 scale, sb4 prec, size_t start,
                   size_t count, const void* const* pointers, const ub2* widths, size_t width,
                   const ldsbvopt* options);
sb4 ldsbvget_ints(const ldsbctx* context, const ldsbv* vector, size_t start, size_t count,
                  void* integers, size_t width, const ldsbvopt* unused);
sb4 ldsbvget_pints(const ldsbctx* context, const ldsbv* vector, size_t start, size_t count,
                   void* const* pointers, const ub2* widths, size_t width, const ldsbvopt* unused);

/* The work of those four: `array` holds pointers if `indirect` is set, else integers. */
sb4 ldsbvset_ints_int(const ldsbctx* context, ldsbv* vector, sb4 scale, sb4 prec, size_t start,
                      size_t count, const void* array, const ub2* widths, size_t width,
                      boolean indirect, const ldsbvopt* options);
sb4 ldsbvget_ints_int(const ldsbctx* context, const ldsbv* vector, size_t start, size_t count,
                      void* array, const ub2* widths, size_t width, boolean indirect);

/* Writes `count` copies of an element; none for a bad width. */
void ldsbvget_burst_int(void* out, const void* element, ub4 width, size_t count);

/* Stores NUMBERs exactly, or fails and changes nothing. Without `lengths`, or where one is 0, the
 * NUMBER begins with its length. `scale` may be LDSB_SCALE_ANY. A skipped or empty one becomes 0.
 * A batch of nothing but those and zeros counts as having scale 0: a scale above that is refused,
 * and one below it needs the class for the places between. */
sb4 ldsbvset_ons(const ldsbctx* context, ldsbv* vector, sb4 scale, sb4 prec, size_t start,
                 size_t count, const ub1* const* numbers, const ub2* lengths,
                 const ldsbvopt* options);

/* Lowers `*scale` and raises `*digits` (of base 100) until they hold these NUMBERs too. Begin with
 * LDSB_SCALE_ANY and 0. */
sb4 ldsbvscan_ons(const ldsbctx* context, size_t count, const ub1* const* numbers,
                  const ub2* lengths, sb4* scale, size_t* digits, const ldsbvopt* options);

/* Writes elements as NUMBERs of up to 21 bytes or, without `lengths`, of up to 22 that begin with
 * their length. With a `buffer`, ldsbvget_pons packs them into it and fills in `numbers`; each
 * needs 22 bytes to be free. A failure leaves the earlier ones written. */
sb4 ldsbvget_ons(const ldsbctx* context, const ldsbv* vector, size_t start, size_t count,
                 ub1** numbers, ub2* lengths, const ldsbvopt* options);
sb4 ldsbvget_pons(const ldsbctx* context, const ldsbv* vector, size_t start, size_t count,
                  ub1* buffer, size_t size, ub1** numbers, ub2* lengths, const ldsbvopt* options);

/* Arithmetic */

/* left + right, left - right or left * right (LDSB_OP_ADD, _SUB, _MUL), element by element, into
 * another vector (else LDSB_ERROR_VECTOR) with room for the class that the result may need. Two
 * vectors that both reach their class's most negative value can be multiplied only into a class
 * that the options name: else LDSB_ERROR_NO_KERNEL. */
sb4 ldsbvop(const ldsbctx* context, sb1 operation, const ldsbv* left, const ldsbv* right,
            ldsbv* result, const ldsbvopt* options);

/* Makes `result`, which may be a constant, the one-element sum of `source`. With LDSBVOPT_PREC and
 * LDSBVOPT_NOMINMAX the caller vouches that it fits a NUMBER. */
sb4 ldsbvsum(const ldsbctx* context, const ldsbv* source, ldsbv* result, const ldsbvopt* options);

/* The same values at a scale that is `steps` (0 to 28) lower, in class `prec` or LDSB_PREC_ANY.
 * As for ldsbvop, `result` is another vector. LDSBVOPT_NOSCALE only sets its scale to 0: the
 * integers are multiplied all the same. */
sb4 ldsbvrescale(const ldsbctx* context, const ldsbv* source, ub4 prec, sb4 steps, ldsbv* result,
                 const ldsbvopt* options);

/* The temporaries of those operations: a copy in another class, and one at a lower scale. Their
 * room is taken from the `*scratch_left` bytes at `*scratch` or else allocated; `*block` is then
 * the caller's to free. Without `make_buffer`, `out` is a vector already. */
sb4 ldsbvop_copy(const ldsbctx* context, ldsbv* out, const ldsbv* source, ub4 prec, ub1** scratch,
                 size_t* scratch_left, void** block, const ldsbvopt* options);
sb4 ldsbvop_rescale(const ldsbctx* context, ldsbv* out, boolean make_buffer, sb4 steps,
                    const ldsbv* source, ub1** scratch, size_t* scratch_left, void** block,
                    const ldsbvopt* options);

/* Comparison */

enum { LDSBVCMP_EQ, LDSBVCMP_NE, LDSBVCMP_LT, LDSBVCMP_GE, LDSBVCMP_GT, LDSBVCMP_LE };

/* Sets bit i of `result` if element i is not skipped and left[i] compares so with right[i], and
 * clears the other bits of those bytes. If the scales differ, one operand is rescaled in a class
 * that holds it, or the call fails with LDSB_ERROR_OVERFLOW. */
sb4 ldsbvcompare(const ldsbctx* context, ub4 comparison, const ldsbv* left, const ldsbv* right,
                 ub1* result, const ldsbvopt* options);

/* 1 if the vector's minimum and maximum allow an integer that compares so with `value`, else 0; or
 * a status. The scale plays no part, and LDSBVCMP_NE asks whether `value` lies outside them. */
sb4 ldsbvcompare_minmax_sb8(const ldsbctx* context, const ldsbv* vector, ub4 comparison, sb8 value);

/* Bare arrays of integers, which must not overlap. A wider copy is sign-extended and a narrower one
 * keeps the low bytes. Integers behind pointers have one width or, given `widths`, each its own. */

sb4 ldsbcopydsbs(const ldsbctx* context, size_t count, void* out, size_t out_width, const void* in,
                 size_t in_width);
sb4 ldsbcopydsbs_gather(const ldsbctx* context, size_t count, void* out, size_t out_width,
                        const void* const* pointers, const ub2* widths, size_t width);
sb4 ldsbcopydsbs_scatter(const ldsbctx* context, size_t count, void* const* pointers,
                         const ub2* widths, size_t width, const void* in, size_t in_width);

/* Widen `pair`, a minimum and a maximum of `width` bytes (24 with `widths`), to cover the array. */
sb4 ldsbminmaxdsbs(const ldsbctx* context, size_t count, const void* in, size_t width, void* pair,
                   const ldsbvopt* options);
sb4 ldsbminmaxdsbs_gather(const ldsbctx* context, size_t count, const void* const* pointers,
                          const ub2* widths, size_t width, void* pair, const ldsbvopt* options);

TESSEL_END_DECLS

#endif
