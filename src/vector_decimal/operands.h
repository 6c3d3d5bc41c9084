// The two operands of an operation, on their way to one scale and one class.
//
//   Operands operands(context, *left, *right, options);
//   if (const sb4 error = operands.align_scales(Wrapping::kHarmful)) return error;
//   if (const sb4 error = operands.convert_to(prec)) return error;
//   kernel(count, operands.first().data, operands.second().data, ...);
//
// Their temporary copies live in the object while they fit 16 KB, and go with it.
#pragma once

#include "vector_decimal/vector.h"

namespace tessel::vector_decimal {

// Whether an operand may wrap round in the class that the options name. A sum in that class comes
// out the same; a comparison does not.
enum class Wrapping : bool { kHarmless, kHarmful };

class Operands {
 public:
  Operands(const ldsbctx& context, const ldsbv& first, const ldsbv& second, const ldsbvopt* options)
      : context_(context), options_(options), first_(&first), second_(&second) {}
  Operands(const Operands&) = delete;
  Operands& operator=(const Operands&) = delete;
  ~Operands() {
    release(rescaled_);
    release(first_copy_);
    release(second_copy_);
  }

  const ldsbv& first() const { return *first_; }
  const ldsbv& second() const { return *second_; }

  // Brings the operand with the larger scale to the other's, unless the options ignore scales.
  sb4 align_scales(Wrapping wrapping) {
    const bool aligned = first_->scale == second_->scale || has_option(options_, LDSBVOPT_NOSCALE);
    return aligned ? LDSB_OK : rescale(wrapping);
  }

  sb4 convert_to(ub4 prec) {
    const sb4 status = second_->prec == prec ? LDSB_OK : convert(second_, second_copy_, prec);
    return status != LDSB_OK || first_->prec == prec ? status : convert(first_, first_copy_, prec);
  }

 private:
  struct Temporary {
    ldsbv header;
    void* block = nullptr;
  };

  void release(const Temporary& temporary) const {
    if (temporary.block != nullptr) context_.freefn(&context_, temporary.block);
  }
  sb4 rescale(Wrapping wrapping);
  sb4 convert(const ldsbv*& operand, Temporary& copy, ub4 prec);

  const ldsbctx& context_;
  const ldsbvopt* options_;
  const ldsbv* first_;
  const ldsbv* second_;
  Temporary rescaled_;
  Temporary first_copy_;
  Temporary second_copy_;
  ub1* scratch_next_ = scratch_;
  size_t scratch_left_ = sizeof scratch_;
  ub1 scratch_[16384];
};

}  // namespace tessel::vector_decimal
