// Operations on the canonical forms.
#include <tesselcore/binary_float.h>

#include "binary_float/traits.h"

using namespace tessel::binary_float;

namespace {

template <typename Real>
int is_zero_or_normal(const uint8_t* canonical) {
  const int kind = std::fpclassify(decode<Real>(canonical));
  return kind == FP_ZERO || kind == FP_NORMAL ? 1 : 0;
}

template <typename Real>
int is_subnormal(const uint8_t* canonical) {
  return std::fpclassify(decode<Real>(canonical)) == FP_SUBNORMAL ? 1 : 0;
}

}  // namespace

void lfpcfcoerce(lfpctx*, lfpcf* value) { encode(value, decode<float>(value)); }
void lfpcdcoerce(lfpctx*, lfpcd* value) { encode(value, decode<double>(value)); }

int lfpcfisnorm(lfpctx*, const lfpcf* value) { return is_zero_or_normal<float>(value); }
int lfpcdisnorm(lfpctx*, const lfpcd* value) { return is_zero_or_normal<double>(value); }
int lfpcfissubn(lfpctx*, const lfpcf* value) { return is_subnormal<float>(value); }
int lfpcdissubn(lfpctx*, const lfpcd* value) { return is_subnormal<double>(value); }

uint32_t lfpcfmant(lfpctx*, const lfpcf* value) {
  return Traits<float>::fraction(decode<float>(value));
}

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
  encode<double>(out, decode<float>(value));
}

void lfpcd2cf(lfpctx*, lfpcf* out, const lfpcd* value) {
  encode(out, static_cast<float>(decode<double>(value)));
}
