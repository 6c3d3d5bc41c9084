// The entry points that have a kernel for each kind of processor.
#include <tesselcore/number_kernels.h>

void lnxadd(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length) {
  lnxaddgen(a, a_length, b, b_length, out, out_length);
}

void lnxsub(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length) {
  lnxsubgen(a, a_length, b, b_length, out, out_length);
}

void lnxmul(const lnxnum* a, size_t a_length, const lnxnum* b, size_t b_length, lnxnum* out,
            size_t* out_length) {
  lnxmulgen(a, a_length, b, b_length, out, out_length);
}

void lnxsum(lnxnum* sum, size_t* sum_length, const lnxnum* num, size_t length) {
  lnxsumgen(sum, sum_length, num, length);
}

int lnxvsum(lnxnum* sum, size_t* sum_length, size_t capacity, const lnxnum* num, size_t length,
            lnxnum* spill, size_t* spill_length) {
  return lnxvsumgen(sum, sum_length, capacity, num, length, spill, spill_length);
}
