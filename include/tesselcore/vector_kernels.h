/* The kernels of the vector decimals: the loops that ldsbget_operation hands out.
 *
 * A kernel serves operands of the width in its name. The record's `precres` is their class or the
 * next one; any other gives LDSB_ERROR_NO_KERNEL, with nothing written. A result that does not fit
 * wraps around. In the forms adds, subs and muls `first` is one element, and subs subtracts from
 * it. A sum reads only `first`, and writes one value.
 *
 * The others overwrite the record's `minmax`, if it has one, with the minimum and maximum of 0 and
 * the results that are not skipped. A result of the operands' width may take an operand's place.
 */
#ifndef TESSELCORE_VECTOR_KERNELS_H
#define TESSELCORE_VECTOR_KERNELS_H

#include <tesselcore/vector_decimal.h>

TESSEL_BEGIN_DECLS

/* For any processor. They leave skipped results alone. */
ldsbkernel ldsbgopadd8x8, ldsbgopadd16x16, ldsbgopadd32x32, ldsbgopadd64x64, ldsbgopadd128x128,
    ldsbgopadd192x192;
ldsbkernel ldsbgopsub8x8, ldsbgopsub16x16, ldsbgopsub32x32, ldsbgopsub64x64, ldsbgopsub128x128,
    ldsbgopsub192x192;
ldsbkernel ldsbgopmul8x8, ldsbgopmul16x16, ldsbgopmul32x32, ldsbgopmul64x64, ldsbgopmul128x128,
    ldsbgopmul192x192;
ldsbkernel ldsbgopadds8x8, ldsbgopadds16x16, ldsbgopadds32x32, ldsbgopadds64x64, ldsbgopadds128x128,
    ldsbgopadds192x192;
ldsbkernel ldsbgopsubs8x8, ldsbgopsubs16x16, ldsbgopsubs32x32, ldsbgopsubs64x64, ldsbgopsubs128x128,
    ldsbgopsubs192x192;
ldsbkernel ldsbgopmuls8x8, ldsbgopmuls16x16, ldsbgopmuls32x32, ldsbgopmuls64x64, ldsbgopmuls128x128,
    ldsbgopmuls192x192;
ldsbkernel ldsbgopsum8, ldsbgopsum16, ldsbgopsum32, ldsbgopsum64, ldsbgopsum128, ldsbgopsum192;

/* For SSE4.2, on arrays aligned to 16 bytes. They also write the skipped results of a block of 128
 * elements that is not skipped whole. */
ldsbkernel sldsbsseop_add8x8, sldsbsseop_add16x16, sldsbsseop_add32x32, sldsbsseop_add64x64;
ldsbkernel sldsbsseop_sub8x8, sldsbsseop_sub16x16, sldsbsseop_sub32x32, sldsbsseop_sub64x64;
ldsbkernel sldsbsseop_mul8x8, sldsbsseop_mul16x16, sldsbsseop_mul32x32;
ldsbkernel sldsbsseop_adds8x8, sldsbsseop_adds16x16, sldsbsseop_adds32x32, sldsbsseop_adds64x64;
ldsbkernel sldsbsseop_subs8x8, sldsbsseop_subs16x16, sldsbsseop_subs32x32, sldsbsseop_subs64x64;
ldsbkernel sldsbsseop_muls8x8, sldsbsseop_muls16x16, sldsbsseop_muls32x32;
ldsbkernel sldsbsseop_sum8, sldsbsseop_sum16, sldsbsseop_sum32, sldsbsseop_sum64;

/* Widens the record's `minmax` to cover `first`, of class `prec1`. */
ldsbkernel ldsbminmaxop;

/* Copy `first`, of class `prec1`, to `result`, of class `precres`. The array of pointers is `first`
 * for the gather and `result` for the scatter, and `second` is null or their widths. They take
 * neither a skip bitmap nor `minmax`. */
ldsbkernel ldsbcopyop, ldsbcopy_gatherop, ldsbcopy_scatterop;

/* The steps of ldsbinit and ldsbdone that depend on the processor. They return 0. */
sb4 sldsbinit(ldsbctx* context);
sb4 sldsbdone(void);

TESSEL_END_DECLS

#endif
