// NUMBER to and from text by a number format model.
#include <tesselcore/number_text.h>

#include "base/array_form.h"
#include "number/number.h"
#include "number/text/model_reader.h"
#include "number/text/model_writer.h"
#include "number/text/padded.h"

using namespace tessel;
using namespace tessel::number;

// The writer is built before the value is checked, so that every refusal, an infinity included,
// leaves through its fail(). Dates and decimals get the value as it came; only the Roman and
// hexadecimal forms round it first.
int lnxnftg_int(const lnxnum* num, size_t length, const lnxfmt* format, void* out,
                const lxhnd* handle, lxglo* glo) {
  const ModelWriter writer(*format, out, handle, glo);
  const std::optional<View> value = checked_value(num, length);
  if (!writer.ready() || !value || value->is_infinite()) return writer.fail();
  if (has(*format, LNX_FORMAT_DATE)) return writer.date(*value);
  if (!has(*format, LNX_FORMAT_ROMAN | LNX_FORMAT_HEX)) {
    return writer.decimal(Decimal::of(*value), ValueType::kNumber);
  }

  // Both remaining forms write whole numbers, so 3.6 becomes 4 here.
  const Number rounded = Number::from(lnxrou, *value, 0);
  const View whole = rounded;
  if (has(*format, LNX_FORMAT_ROMAN)) return writer.roman(clamped_integer_part<int32_t>(whole));
  // The sign is tested after rounding: -0.4 has become zero and is written, while -0.6 has become
  // -1 and fails.
  return whole.negative() ? writer.fail() : writer.hex(BigUnsigned(whole));
}

int lnxnftg(const lnxnum* num, size_t length, const lnxfmt* format, void* out, const lxhnd* handle,
            lxglo* glo) {
  return lnxnftg_int(num, length, format, out, handle, glo);
}

// Sets up the caller's storage as an area on a new list. Null means that no list could be made;
// otherwise the caller must end the area with lxlterm.
lxglo* slnxGetGloPtr(lxlobl** list, void*, lxglo* glo, ub4* error) {
  *list = lxlinit(nullptr, 1, error);
  if (*list == nullptr) return nullptr;
  lxinitc(glo, *list, nullptr, 0);
  return glo;
}

int lnxnft(const lnxnum* num, size_t length, const lnxfmt* format, void* out, const lxhnd* handle) {
  lxlobl* list = nullptr;
  lxglo storage;
  ub4 error = 0;
  // The area lives in this frame, so it serves one call and is ended only after the conversion has
  // used it. If the setup failed, the conversion still runs, with a null area, and there is
  // nothing to end.
  lxglo* const glo = slnxGetGloPtr(&list, nullptr, &storage, &error);
  const int written = lnxnftg_int(num, length, format, out, handle, glo);
  if (glo != nullptr) lxlterm(glo);
  return written;
}

int lnxnfng(const lnxnum* num, size_t length, const void* model, void* out, const lxhnd* handle,
            lxglo* glo) {
  // Refused before the model is parsed, since UTF-16 settings need an area from the caller.
  if (has_al16utf16_settings(handle) && glo == nullptr) return 0;
  lnxfmt format{};
  lnxpfl(model, model_length(model, handle), &format, handle);
  // Without an area, lnxnft builds a temporary one for this call.
  if (glo == nullptr) return lnxnft(num, length, &format, out, handle);
  return lnxnftg_int(num, length, &format, out, handle, glo);
}

int lnxnfn(const lnxnum* num, size_t length, const void* model, void* out, const lxhnd* handle) {
  return lnxnfng(num, length, model, out, handle, area_of(handle));
}

void lnxnftgarr(const lnxnum* const* values, const uint16_t* lengths, const lnxfmt* const* formats,
                void* const* outs, uint16_t* written, const lxhnd* handle, lxglo* glo,
                uint32_t count, const uint8_t* nulls) {
  for (uint32_t i = 0; i < count; ++i) {
    // A null row is passed over whole: its output and its entry in written keep what they held.
    if (NullBitmap(nulls).is_null(i)) continue;
    written[i] =
        static_cast<uint16_t>(lnxnftg_int(values[i], lengths[i], formats[i], outs[i], handle, glo));
  }
}

// Works in two steps: the model reduces the text to plain characters in a local buffer, then a
// parser turns those into the NUMBER. A text that doesn't fit the model gives 0 and an output
// length of 0.
size_t lnxfcng(const void* text, size_t length, const lnxfmt* format, lnxnum* out,
               size_t* out_length, const lxhnd* handle, lxglo* glo) {
  constexpr size_t kLongestText = 255;
  uint8_t bytes[kLongestText + 1];  // a zero may be put before the decimal point
  ByteWriter plain(bytes, sizeof bytes);
  if (!read_by_model(byte_span(text, length), kLongestText, *format, ValueType::kNumber, handle,
                     glo, plain)) {
    Output(out, out_length).set_length(0);
    return 0;
  }
  if (has(*format, LNX_FORMAT_HEX)) {
    lnxqh2n(bytes, plain.size(), out, out_length, LNX_FORMAT_CHARACTERS);
  } else {
    lnxcpn(bytes, plain.size(), out, out_length, 0, 0, 0, 0, nullptr, nullptr);
  }
  // Success is reported as the length of the text passed in; the size of the NUMBER goes out
  // through out_length.
  return length;
}

size_t lnxfcn(const void* text, size_t length, const lnxfmt* format, lnxnum* out,
              size_t* out_length, const lxhnd* handle) {
  return lnxfcng(text, length, format, out, out_length, handle, area_of(handle));
}
