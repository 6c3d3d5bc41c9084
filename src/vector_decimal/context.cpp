// Contexts, and the tables through which they reach the kernels.
#include <tesselcore/system_memory.h>
#include <tesselcore/vector_kernels.h>

#include <string_view>

#include "platform/environment/setting.h"
#include "platform/processor/features.h"
#include "vector_decimal/classes.h"

namespace tessel::vector_decimal {
namespace {

constexpr ub4 kAlignment = 16;
constexpr ub4 kGranule = 64;

// A row for each operation, a column for each class.
constexpr ldsbkernel* kGenericKernels[] = {
    ldsbgopadd8x8,      ldsbgopadd16x16,    ldsbgopadd32x32,    ldsbgopadd64x64,
    ldsbgopadd128x128,  ldsbgopadd192x192,  ldsbgopsub8x8,      ldsbgopsub16x16,
    ldsbgopsub32x32,    ldsbgopsub64x64,    ldsbgopsub128x128,  ldsbgopsub192x192,
    ldsbgopmul8x8,      ldsbgopmul16x16,    ldsbgopmul32x32,    ldsbgopmul64x64,
    ldsbgopmul128x128,  ldsbgopmul192x192,  ldsbgopadds8x8,     ldsbgopadds16x16,
    ldsbgopadds32x32,   ldsbgopadds64x64,   ldsbgopadds128x128, ldsbgopadds192x192,
    ldsbgopsubs8x8,     ldsbgopsubs16x16,   ldsbgopsubs32x32,   ldsbgopsubs64x64,
    ldsbgopsubs128x128, ldsbgopsubs192x192, ldsbgopmuls8x8,     ldsbgopmuls16x16,
    ldsbgopmuls32x32,   ldsbgopmuls64x64,   ldsbgopmuls128x128, ldsbgopmuls192x192,
    ldsbgopsum8,        ldsbgopsum16,       ldsbgopsum32,       ldsbgopsum64,
    ldsbgopsum128,      ldsbgopsum192,
};
// The layout has to match kGenericKernels position by position, since one index formula serves
// both. The 128 and 192 bit columns, and the 64 bit products, hold the generic kernels.
constexpr ldsbkernel* kSseKernels[] = {
    sldsbsseop_add8x8,    sldsbsseop_add16x16,  sldsbsseop_add32x32,  sldsbsseop_add64x64,
    ldsbgopadd128x128,    ldsbgopadd192x192,    sldsbsseop_sub8x8,    sldsbsseop_sub16x16,
    sldsbsseop_sub32x32,  sldsbsseop_sub64x64,  ldsbgopsub128x128,    ldsbgopsub192x192,
    sldsbsseop_mul8x8,    sldsbsseop_mul16x16,  sldsbsseop_mul32x32,  ldsbgopmul64x64,
    ldsbgopmul128x128,    ldsbgopmul192x192,    sldsbsseop_adds8x8,   sldsbsseop_adds16x16,
    sldsbsseop_adds32x32, sldsbsseop_adds64x64, ldsbgopadds128x128,   ldsbgopadds192x192,
    sldsbsseop_subs8x8,   sldsbsseop_subs16x16, sldsbsseop_subs32x32, sldsbsseop_subs64x64,
    ldsbgopsubs128x128,   ldsbgopsubs192x192,   sldsbsseop_muls8x8,   sldsbsseop_muls16x16,
    sldsbsseop_muls32x32, ldsbgopmuls64x64,     ldsbgopmuls128x128,   ldsbgopmuls192x192,
    sldsbsseop_sum8,      sldsbsseop_sum16,     sldsbsseop_sum32,     sldsbsseop_sum64,
    ldsbgopsum128,        ldsbgopsum192,
};
// Indexed by the operation's distance from LDSB_OP_MINMAX, so the order of the entries must follow
// the operation numbers.
constexpr ldsbkernel* kAnyClassKernels[] = {ldsbminmaxop, ldsbcopyop, ldsbcopy_scatterop,
                                            ldsbcopy_gatherop};

// Shared by both lookups, which differ just in the tables they pass. Null means that there is no
// kernel for the combination, so callers have to test the result.
ldsbkernel* find_kernel(ldsbkernel* const* by_class, ldsbkernel* const* any_class, ub4 operation,
                        ub4 prec1, ub4 prec2, ub4 precres) {
  if (operation > LDSB_OP_GATHER) return nullptr;
  // The classes are not checked here: these kernels take them from their record and check them
  // themselves.
  if (operation > LDSB_OP_SUM) return any_class[operation - LDSB_OP_MINMAX];
  // The result may have the operands' class or the next one. The subtraction is unsigned, so a
  // narrower result wraps around to a huge number and is refused by the same test: 2 - 3 gives
  // 4294967295.
  if (!is_class(prec1) || prec2 != prec1 || precres - prec1 > 1) return nullptr;
  // Rows have six columns and classes count from 1. Operation 2 on class 3 gives 2 * 6 + 3 - 1 =
  // 14, which is ldsbgopmul32x32.
  return by_class[operation * LDSB_PREC_192 + prec1 - 1];
}

// A prefix is enough: whatever follows "generic" in the setting is ignored.
bool generic_kernels_wanted() {
  return platform::Setting<80>("VLM_TEST_LDSB").text().starts_with("generic");
}

}  // namespace
}  // namespace tessel::vector_decimal

using namespace tessel;
using namespace tessel::vector_decimal;

void* ldsbctxdefaultalloc(void*, size_t size, const char*) { return ssMemMalloc(size); }

void ldsbctxdefaultfree(const ldsbctx*, void* block) { ssMemFree(block); }

sb4 ldsbinit(ldsbctx* context, ldsballocfn* allocfn, ldsbfreefn* freefn, void* usrctx) {
  // The callbacks are taken as a pair or not at all. With just one of them replaced, a block from
  // one allocator would be released by the other.
  const bool own_callbacks = allocfn != nullptr && freefn != nullptr;
  *context = {.alignment = kAlignment,
              .granule = kGranule,
              .allocfn = own_callbacks ? allocfn : ldsbctxdefaultalloc,
              .freefn = own_callbacks ? freefn : ldsbctxdefaultfree,
              .usrctx = usrctx,
              .prec2width = ldsbcprec2width,
              .width2prec = ldsbcwidth2prec,
              .specdisptab = kGenericKernels,
              .nonspecdisptab = kAnyClassKernels,
              .genspecdisptab = kGenericKernels,
              .gennonspecdisptab = kAnyClassKernels};
  // Has to come last, because it replaces tables that the assignment above would otherwise reset
  // to the generic ones.
  return sldsbinit(context);
}

// Changes the preferred tables and leaves genspecdisptab and gennonspecdisptab alone, so
// ldsbget_generic_operation finds the generic kernels on any processor.
sb4 sldsbinit(ldsbctx* context) {
  if (!generic_kernels_wanted() && platform::has_feature(LARCH_SSE42)) {
    context->specdisptab = kSseKernels;
    context->nonspecdisptab = kAnyClassKernels;
  }
  return LDSB_OK;
}

sb4 ldsbdone() { return sldsbdone(); }

// Nothing to release: setting up a context stores pointers and constants but allocates no memory.
sb4 sldsbdone() { return LDSB_OK; }

// Looks in the tables chosen for this processor, where an entry may still be a generic kernel.
ldsbkernel* ldsbget_operation(const ldsbctx* context, ub4 operation, ub4 prec1, ub4 prec2,
                              ub4 precres) {
  return find_kernel(context->specdisptab, context->nonspecdisptab, operation, prec1, prec2,
                     precres);
}

ldsbkernel* ldsbget_generic_operation(const ldsbctx* context, ub4 operation, ub4 prec1, ub4 prec2,
                                      ub4 precres) {
  return find_kernel(context->genspecdisptab, context->gennonspecdisptab, operation, prec1, prec2,
                     precres);
}
