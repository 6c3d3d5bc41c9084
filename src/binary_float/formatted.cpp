// Floats and doubles to and from text by a number format model.
#include <tesselcore/binary_float_text.h>

#include <algorithm>

#include "base/ascii.h"
#include "binary_float/digits.h"
#include "binary_float/traits.h"
#include "number/text/hex.h"
#include "number/text/model_reader.h"
#include "number/text/model_writer.h"

using namespace tessel;
using namespace tessel::binary_float;
using number::has;

namespace {

// A float goes through a 32-bit integer and a double through a 64-bit one.
int write_hex(const number::ModelWriter& writer, uint16_t digits, double x) {
  const bool is_float = digits == Traits<float>::kDigits;
  // No sign can be written, not even that of -0, and a digit count of neither type is accepted for
  // zero alone. The bounds, 2^31 and 2^63, refuse a large value that would otherwise be limited to
  // the integer's maximum.
  if (std::signbit(x) || (!is_float && digits != Traits<double>::kDigits && x != 0) ||
      x >= (is_float ? 0x1p31 : 0x1p63)) {
    return writer.fail();
  }
  // The conversion rounds a fraction to the nearest integer, ties to even, so 10.5 is written as
  // the hex form of 10.
  return writer.hex(number::BigUnsigned(static_cast<uint64_t>(slfpd2sb8(nullptr, x))));
}

double value_of_hex(ByteSpan digits) {
  double value = 0;
  // "1F" gives 1 * 16 + 15 = 31. The sum is kept as a double, so many digits lose low bits instead
  // of wrapping round as an integer would.
  for (const uint8_t digit : digits) value = value * 16 + ascii::hex_value(digit);
  return value;
}

}  // namespace

size_t slfpsb82hex(lfpctx*, void* out, size_t positions, int64_t value, uint32_t leading_zeros,
                   const void* characters) {
  if (value < 0) return 0;
  return write_hex(number::BigUnsigned(static_cast<uint64_t>(value)), out, positions,
                   leading_zeros != 0, number::hex_digits_of(characters));
}

size_t slfpsb2hex(lfpctx* context, void* out, size_t positions, int32_t value,
                  uint32_t leading_zeros, const void* characters) {
  return slfpsb82hex(context, out, positions, value, leading_zeros, characters);
}

int slfpd2fsl(lfpctx* context, void* out, int size, const lnxfmt* format, uint16_t digits,
              const lxhnd* handle, lxglo* glo, double x) {
  const number::ModelWriter writer(*format, out, handle, glo);
  // The size is divided by the writer's unit to compare it with the model's width. A negative size
  // leaves no room.
  const int room = std::max(size, 0) / writer.unit();
  if (room < format->width) return writer.fail(static_cast<size_t>(room));
  // Infinities and NaN must stop here, because Digits below takes finite values only.
  if (!writer.ready() || !std::isfinite(x) || has(*format, LNX_FORMAT_DATE)) return writer.fail();
  // Rounds to the nearest integer, ties to even, and limits large values to the 32-bit range
  // before the writer sees them.
  if (has(*format, LNX_FORMAT_ROMAN)) return writer.roman(slfpd2sb(context, x));
  if (has(*format, LNX_FORMAT_HEX)) return write_hex(writer, digits, x);
  // The caller's digit count is capped at what a Decimal holds, so the value is rounded once,
  // here, to the digits that are passed on.
  const Digits value(x, std::min<int>(digits, number::Decimal::kCapacity));
  return writer.decimal(value.decimal(), number::ValueType::kBinaryFloat);
}

int slfpd2fs(lfpctx* context, void* out, int size, const lnxfmt* format, const lxhnd* handle,
             lxglo* glo, double x) {
  return slfpd2fsl(context, out, size, format, Traits<double>::kDigits, handle, glo, x);
}

int slfpf2fs(lfpctx* context, void* out, int size, const lnxfmt* format, const lxhnd* handle,
             lxglo* glo, float x) {
  // The float's digit count travels with the widened value. It sets the rounding, and write_hex
  // tells a float from a double by it.
  return slfpd2fsl(context, out, size, format, Traits<float>::kDigits, handle, glo, widen_float(x));
}

size_t slfpfs2de(lfpctx* context, int* status, double* out, const void* text, size_t length,
                 const lnxfmt* format, const lxhnd* handle, lxglo* glo) {
  if (status != nullptr) *status = LFP_OK;
  uint8_t bytes[LFP_MAX_TEXT];
  ByteWriter plain(bytes, sizeof bytes);
  // The model reader first rewrites the text into `bytes` as a plain number or as hex digits. If
  // the text does not match, the result is NaN and 0 is returned, while the status remains LFP_OK,
  // so callers must look at the returned length.
  if (!read_by_model(byte_span(text, length), number::kLongestModelText, *format,
                     number::ValueType::kBinaryFloat, handle, glo, plain)) {
    *out = kNan<double>;
    return 0;
  }
  if (has(*format, LNX_FORMAT_HEX)) {
    *out = value_of_hex(plain.written());
  } else {
    // The rewritten bytes are read without the handle, so the caller's character set and decimal
    // character play no part in this second step.
    slfps2de(context, status, out, nullptr, bytes, plain.size(), nullptr, nullptr);
  }
  // The model accounts for the whole text or for none of it, so success reports the full length
  // even when the value overflowed.
  return length;
}

// Reads a double and narrows it. Narrowing gets the status only while it is LFP_OK: for 1e-400 the
// reading has already given 0 with LFP_UNDERFLOW, and narrowing that 0 would set LFP_OK again.
size_t slfpfs2fe(lfpctx* context, int* status, float* out, const void* text, size_t length,
                 const lnxfmt* format, const lxhnd* handle, lxglo* glo) {
  double value = 0;
  const size_t consumed = slfpfs2de(context, status, &value, text, length, format, handle, glo);
  *out = slfpd2fe(context, status != nullptr && *status == LFP_OK ? status : nullptr, value);
  return consumed;
}

size_t slfpfs2d(lfpctx* context, double* out, const void* text, size_t length, const lnxfmt* format,
                const lxhnd* handle, lxglo* glo) {
  return slfpfs2de(context, nullptr, out, text, length, format, handle, glo);
}

size_t slfpfs2f(lfpctx* context, float* out, const void* text, size_t length, const lnxfmt* format,
                const lxhnd* handle, lxglo* glo) {
  return slfpfs2fe(context, nullptr, out, text, length, format, handle, glo);
}

// There is no status here. A text that does not match gives the encoding of NaN with *consumed 0,
// and an overflow shows only as an infinite value.
void lfpfs2cd(lfpctx* context, lfpcd* out, size_t* consumed, const void* text, size_t length,
              const lnxfmt* format, const lxhnd* handle, lxglo* glo) {
  double value = 0;
  *consumed = slfpfs2d(context, &value, text, length, format, handle, glo);
  encode(out, value);
}

void lfpfs2cf(lfpctx* context, lfpcf* out, size_t* consumed, const void* text, size_t length,
              const lnxfmt* format, const lxhnd* handle, lxglo* glo) {
  float value = 0;
  *consumed = slfpfs2f(context, &value, text, length, format, handle, glo);
  encode(out, value);
}
