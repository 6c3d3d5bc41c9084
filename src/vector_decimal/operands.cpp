// Temporary vectors: in another class, and at a lower scale.
#include "vector_decimal/operands.h"

namespace tessel::vector_decimal {
namespace {

// Takes room from the scratch space if it fits there, else from the allocator. Only the second
// case sets `*block`, so callers clear it first and free it when it is set. The new header has a
// buffer but no elements yet.
sb4 make_temporary(const ldsbctx* context, ldsbv& out, size_t count, ub4 prec, ub1** scratch,
                   size_t* scratch_left, void** block) {
  size_t size = 0;
  // The size includes slack for alignment, so the room may start at any address.
  if (const sb4 error = ldsbget_buffer_size(context, prec, count, &size)) return error;
  void* room = nullptr;
  if (scratch_left != nullptr && size <= *scratch_left) {
    room = *scratch;
    *scratch += size;
    *scratch_left -= size;
  } else {
    room = *block = context->allocfn(context->usrctx, size, "ldsb temp");
    if (room == nullptr) return LDSB_ERROR_MEMORY;
  }
  ldsbvb buffer;
  ldsbvbinit(context, &buffer, room, size);
  ldsbvinit(context, &out, &buffer);
  return LDSB_OK;
}

ldsbvopt copy_of(const ldsbvopt* options) { return options == nullptr ? ldsbvopt{} : *options; }

// Steps index the table of powers. Taking 64 bits lets a difference of two scales be checked
// before it is narrowed.
bool is_step_count(int64_t steps) { return steps >= 0 && steps < std::ssize(ldsbcpow100tab); }

// The class that holds any elements of the source's class, `steps` lower in scale.
ub4 class_after(const ldsbv& source, sb4 steps) {
  // A product needs at most the bits of both factors: eight-byte elements times 100, which has 7
  // bits, need 64 + 7 = 71. The cap below keeps the index in the table, so beyond it the widest
  // class is returned although it may be too narrow.
  const size_t bits = ldsbcpow100tab[steps].bits + 8 * size_t{source.width};
  return class_of(ldsbcnbits2width[std::min(bits, Int192::kBits)]);
}

// What a rescaled temporary inherits of the options of the operation that it serves.
ldsbvopt options_of_temporary(const ldsbvopt* options, const ldsbv& source, sb4 steps,
                              Wrapping wrapping) {
  ldsbvopt inherited = copy_of(options);
  if (is_single(source)) inherited.skipbv = nullptr;  // the bitmap is about the other's elements
  inherited.flags &= ~LDSBVOPT_MINPREC;               // that is about the operation's result
  // A comparison needs the true values, so a class asked for is raised until the rescaled elements
  // fit. A sum may keep the narrow class, because it wraps to the same result.
  if (wrapping == Wrapping::kHarmful && is_class(inherited.prec)) {
    inherited.prec = std::max<sb4>(inherited.prec, static_cast<sb4>(class_after(source, steps)));
    // Only the widest class can still be too narrow.
    inherited.flags &= ~LDSBVOPT_PRECCHK;
    if (inherited.prec == LDSB_PREC_192) inherited.flags |= LDSBVOPT_PRECCHK;
  }
  return inherited;
}

// Multiplies by one, written as a power of 100 at the scale that undoes it.
sb4 rescale_into(const ldsbctx* context, ldsbv* out, sb4 steps, const ldsbv& source,
                 const ldsbvopt* options) {
  // With 2 steps the constant is 10000 at scale -2, which is 1. An element 5 at scale 0 then
  // becomes 50000 at scale -2: same value, lower scale.
  const ldsbcpow100& power = ldsbcpow100tab[steps];
  ldsbv one;
  if (const sb4 error = ldsbvinit_sint(context, &one, -steps, std::max(power.prec, source.prec),
                                       &power.value, sizeof power.value)) {
    return error;
  }
  return ldsbvop(context, LDSB_OP_MUL, &one, &source, out, options);
}

}  // namespace

sb4 Operands::rescale(Wrapping wrapping) {
  // A reference to the member pointer, so the assignment at the end makes first() or second()
  // return the rescaled copy.
  const ldsbv*& larger = first_->scale > second_->scale ? first_ : second_;
  const int64_t difference = int64_t{larger->scale} - std::min(first_->scale, second_->scale);
  if (!is_step_count(difference)) return LDSB_ERROR_OVERFLOW;
  const auto steps = static_cast<sb4>(difference);
  // The wrapping rule has to be applied here, since ldsbvop_rescale derives its own options as
  // kHarmless.
  const ldsbvopt options = options_of_temporary(options_, *larger, steps, wrapping);
  const sb4 status = ldsbvop_rescale(&context_, &rescaled_.header, /*make_buffer=*/1, steps, larger,
                                     &scratch_next_, &scratch_left_, &rescaled_.block, &options);
  // On failure the operand still points to the caller's vector. ldsbvop_rescale has then freed any
  // block and cleared the pointer, so the destructor does not free it again.
  if (status == LDSB_OK) larger = &rescaled_.header;
  return status;
}

sb4 Operands::convert(const ldsbv*& operand, Temporary& copy, ub4 prec) {
  // A block stays in `copy` even when the copy fails; the destructor of Operands frees it. The
  // source may itself be the rescaled temporary, which lives as long as this object.
  const sb4 status = ldsbvop_copy(&context_, &copy.header, operand, prec, &scratch_next_,
                                  &scratch_left_, &copy.block, options_);
  if (status == LDSB_OK) operand = &copy.header;
  return status;
}

}  // namespace tessel::vector_decimal

using namespace tessel;
using namespace tessel::vector_decimal;

sb4 ldsbvop_copy(const ldsbctx* context, ldsbv* out, const ldsbv* source, ub4 prec, ub1** scratch,
                 size_t* scratch_left, void** block, const ldsbvopt* options) {
  *block = nullptr;
  if (!is_class(prec)) return LDSB_ERROR_CLASS;
  sb4 status = make_temporary(context, *out, source->count, prec, scratch, scratch_left, block);
  // Sets the width and count that the copying below reads from `out`.
  if (status == LDSB_OK) status = ldsbvresize(context, out, source->count, prec, 0);
  // Unlike ldsbvop_rescale, this leaves an allocated block to the caller on failure.
  if (status != LDSB_OK) return status;
  out->scale = source->scale;
  status = ldsbcopydsbs(context, source->count, out->data, out->width, source->data, source->width);
  if (status != LDSB_OK || has_option(options, LDSBVOPT_NOMINMAX)) return status;
  // Minimum and maximum lie side by side, so they are converted as two elements.
  return ldsbcopydsbs(context, 2, out->minmax, out->width, source->minmax, source->width);
}

sb4 ldsbvop_rescale(const ldsbctx* context, ldsbv* out, boolean make_buffer, sb4 steps,
                    const ldsbv* source, ub1** scratch, size_t* scratch_left, void** block,
                    const ldsbvopt* options) {
  *block = nullptr;
  if (!is_valid(source)) return LDSB_ERROR_VECTOR;
  if (!is_step_count(steps)) return LDSB_ERROR_OVERFLOW;
  // Here `out` must already have its own buffer, and `*block` stays null.
  if (!make_buffer) return rescale_into(context, out, steps, *source, options);

  ub4 prec = class_after(*source, steps);
  // A class in the options can only enlarge the buffer. It never makes it smaller than the
  // rescaled elements may need.
  if (has_option(options, LDSBVOPT_PREC)) {
    if (!is_class(options->prec)) return LDSB_ERROR_CLASS;
    prec = std::max<ub4>(prec, options->prec);
  }
  if (const sb4 error =
          make_temporary(context, *out, source->count, prec, scratch, scratch_left, block)) {
    return error;
  }
  const ldsbvopt inherited = options_of_temporary(options, *source, steps, Wrapping::kHarmless);
  const sb4 status = rescale_into(context, out, steps, *source, &inherited);
  // The caller gets no block with an error. Scratch space that was taken is not given back.
  if (status != LDSB_OK && *block != nullptr) {
    context->freefn(context, *block);
    *block = nullptr;
  }
  return status;
}

sb4 ldsbvrescale(const ldsbctx* context, const ldsbv* source, ub4 prec, sb4 steps, ldsbv* result,
                 const ldsbvopt* options) {
  ldsbvopt own_options = copy_of(options);
  // A given class becomes a demand on the result, with the check for values that do not fit it
  // switched on.
  if (prec != LDSB_PREC_ANY) {
    own_options.flags |= LDSBVOPT_PREC | LDSBVOPT_PRECCHK;
    own_options.prec = static_cast<sb4>(prec);
  }
  // Nothing is allocated without make_buffer; this only receives the null that ldsbvop_rescale
  // stores.
  void* no_block = nullptr;
  return ldsbvop_rescale(context, result, /*make_buffer=*/0, steps, source, nullptr, nullptr,
                         &no_block, &own_options);
}
