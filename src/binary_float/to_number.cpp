// Floats and doubles to and from NUMBER, by way of decimal digits.
#include <tesselcore/binary_float_text.h>

#include "base/array_form.h"
#include "binary_float/digits.h"
#include "binary_float/traits.h"

using namespace tessel;
using namespace tessel::binary_float;

namespace {

// Applies a converter of single values to a column, keeping a status and a length for each element
// it reaches. *errors has two meanings: with LFP_ARRAY_CONTINUE the failures are added to it, and
// otherwise it receives the index of the element that stopped the run.
template <auto Convert>
int16_t convert_column(lfpctx* context, const uint8_t* const* values, uint32_t count,
                       lnxnum* const* outs, uint16_t* out_lengths, int flags, uint32_t* errors,
                       int32_t* statuses, uint32_t status_count) {
  const bool goes_on = (flags & LFP_ARRAY_CONTINUE) != 0;
  // `errors` may be null only when the run stops at the first failure, since there is then no
  // count to keep.
  if (any_null(context, values, outs, out_lengths, statuses) || status_count != count ||
      (goes_on && errors == nullptr)) {
    return LFP_BAD_ARGUMENT;
  }
  const ArrayOutcome outcome =
      run_elements(count, goes_on ? OnFailure::kContinue : OnFailure::kStop, [&](uint32_t i) {
        // A NaN is refused before its length is set, so this zero becomes the length reported for
        // it.
        size_t length = 0;
        statuses[i] = Convert(context, values[i], outs[i], &length);
        out_lengths[i] = static_cast<uint16_t>(length);
        return statuses[i] == LFP_OK;
      });
  // The count is added to what is there, so the caller must set *errors before the first call and
  // can total several columns.
  if (goes_on) *errors += outcome.failures;
  if (outcome.stopped && errors != nullptr) *errors = outcome.stop_index;
  return outcome.stopped ? LFP_ARRAY_STOPPED : LFP_OK;
}

// Goes through decimal text, so that std::from_chars, which slfps2de comes to, rounds all the
// digits at once. Multiplying the digits up in floating point would gather a rounding error at
// each step.
double nearest_double(lfpctx* context, const lnxnum* num, size_t length) {
  constexpr int32_t kLongestText = 200;  // positional notation, of any value
  if (num == nullptr) return kNan<double>;
  // An infinite NUMBER is caught before the text is made, and takes its sign from lnxsgn.
  if (lnxchk(num, length) != 0 && number::View(num, length).is_infinite()) {
    return lnxsgn(num, length) * kInfinity;
  }
  char text[kLongestText];
  uint32_t written = 0;
  lnxnucoptg(num, length, text, kLongestText, nullptr, &written, 0, nullptr);
  double value = 0;
  size_t consumed = 0;
  slfps2de(context, nullptr, &value, &consumed, text, written, nullptr, nullptr);
  return value;
}

}  // namespace

// Rounds x to the given number of significant digits and writes them as a NUMBER. For NaN it
// returns LFP_NAN and leaves the output and its length untouched.
int slfpd2lnxl(lfpctx*, uint16_t digits, lnxnum* out, size_t* out_length, double x) {
  if (std::isnan(x)) return LFP_NAN;
  if (std::isinf(x)) {
    number::write_infinity({out, out_length}, x < 0);
  } else {
    // Zero comes here too: it has no digits, and -0 loses its sign in decimal().
    Digits(x, digits).decimal().write({out, out_length});
  }
  return LFP_OK;
}

int slfpd2lnx(lfpctx* context, lnxnum* out, size_t* out_length, double x) {
  return slfpd2lnxl(context, Traits<double>::kDigits, out, out_length, x);
}

int slfpf2lnx(lfpctx* context, lnxnum* out, size_t* out_length, float x) {
  // The value is widened, but the digit count stays that of a float, so the digits that only
  // widening brings in are rounded away.
  return slfpd2lnxl(context, Traits<float>::kDigits, out, out_length, widen_float(x));
}

int lfpcd2lnx(lfpctx* context, const lfpcd* value, lnxnum* out, size_t* out_length) {
  return slfpd2lnx(context, out, out_length, decode<double>(value));
}

int lfpcf2lnx(lfpctx* context, const lfpcf* value, lnxnum* out, size_t* out_length) {
  return slfpf2lnx(context, out, out_length, decode<float>(value));
}

void slfplnx2d(lfpctx* context, const lnxnum* num, uint16_t length, double* out) {
  *out = nearest_double(context, num, length);
}

void slfplnx2f(lfpctx* context, const lnxnum* num, uint16_t length, float* out) {
  *out = narrow_double(nearest_double(context, num, length));
}

// A null NUMBER is stored as the encoding of NaN, and no status is returned.
void lfplnx2cd(lfpctx* context, const lnxnum* num, uint16_t length, lfpcd* out) {
  encode(out, nearest_double(context, num, length));
}

void lfplnx2cf(lfpctx* context, const lnxnum* num, uint16_t length, lfpcf* out) {
  encode(out, narrow_double(nearest_double(context, num, length)));
}

int16_t lfpcf2lnxarr(lfpctx* context, const lfpcf* const* values, uint32_t count,
                     lnxnum* const* outs, uint16_t* out_lengths, int flags, uint32_t* errors,
                     int32_t* statuses, uint32_t status_count) {
  return convert_column<lfpcf2lnx>(context, values, count, outs, out_lengths, flags, errors,
                                   statuses, status_count);
}

int16_t lfpcd2lnxarr(lfpctx* context, const lfpcd* const* values, uint32_t count,
                     lnxnum* const* outs, uint16_t* out_lengths, int flags, uint32_t* errors,
                     int32_t* statuses, uint32_t status_count) {
  return convert_column<lfpcd2lnx>(context, values, count, outs, out_lengths, flags, errors,
                                   statuses, status_count);
}
