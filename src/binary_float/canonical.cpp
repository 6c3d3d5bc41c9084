// Operations on the canonical forms.
#include <tesselcore/binary_float.h>

#include "binary_float/traits.h"

using namespace tessel;
using namespace tessel::binary_float;

namespace {

// Answers questions about floats and doubles held as canonical bytes, and converts between the
// two. Each function decodes its argument to a native value, works on that, and encodes again if
// it has a number to store. The context argument is ignored throughout.
template <typename Real>
int is_zero_or_normal(const uint8_t* canonical) {
  const Real x = decode<Real>(canonical);
  return is_zero(x) || is_normal(x);
}

}  // namespace

// Rewrites the value in place; this works because decoding has finished before encoding begins to
// write.
void lfpcfcoerce(lfpctx*, lfpcf* value) { encode(value, decode<float>(value)); }
void lfpcdcoerce(lfpctx*, lfpcd* value) { encode(value, decode<double>(value)); }

// Zero counts as normal here, although its exponent field is that of a subnormal.
int lfpcfisnorm(lfpctx*, const lfpcf* value) { return is_zero_or_normal<float>(value); }
int lfpcdisnorm(lfpctx*, const lfpcd* value) { return is_zero_or_normal<double>(value); }
int lfpcfissubn(lfpctx*, const lfpcf* value) { return is_subnormal(decode<float>(value)); }
int lfpcdissubn(lfpctx*, const lfpcd* value) { return is_subnormal(decode<double>(value)); }

uint32_t lfpcfmant(lfpctx*, const lfpcf* value) {
  return Traits<float>::fraction(decode<float>(value));
}

// Splits the fraction, which does not fit in 32 bits: 0x123456789 gives high 0x1 and low
// 0x23456789.
void lfpcdmant(lfpctx*, const lfpcd* value, uint32_t* high, uint32_t* low) {
  const uint64_t fraction = Traits<double>::fraction(decode<double>(value));
  *high = static_cast<uint32_t>(fraction >> 32);
  *low = static_cast<uint32_t>(fraction);
}

uint32_t lfpcfbexp(lfpctx*, const lfpcf* value) {
  return Traits<float>::biased_exponent(decode<float>(value));
}

uint32_t lfpcdbexp(lfpctx*, const lfpcd* value) {
  return Traits<double>::biased_exponent(decode<double>(value));
}

void lfpcf2cd(lfpctx*, lfpcd* out, const lfpcf* value) {
  encode(out, widen_float(decode<float>(value)));
}

// A float has fewer fraction bits and a smaller range than a double, so converting there and back
// need not restore the value.
void lfpcd2cf(lfpctx*, lfpcf* out, const lfpcd* value) {
  encode(out, narrow_double(decode<double>(value)));
}
