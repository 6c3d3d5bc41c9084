// The forms that take and give UTF-16 units: each runs its byte form on the context's UTF-8 twin.
#include <tesselcore/number_text.h>
#include <tesselcore/unicode_text.h>

#include <algorithm>
#include <cstdlib>

#include "locale/names/boot_lookup.h"
#include "number/text/characters.h"
#include "number/text/literal.h"
#include "number/text/model.h"
#include "number/writer.h"
#include "text/utf16_adapter.h"

namespace tessel::number {
namespace {

// Every form here that reads a text or a model, except lnxnfnu, holds it in a UTF-8 buffer of this
// size. What does not fit makes assign fail, and each form answers that in its own way.
constexpr size_t kLongestInput = 255;
constexpr size_t kLongestModel = 128;
// The forms that write by a model take no size for their output, so the caller's buffer must have
// room for this many units.
constexpr size_t kLongestOutput = 128;

// Pairs a context with its UTF-8 copy for the length of one call. The handle may point into
// storage_, so a copied Twin would refer to the memory of the first one; copying is therefore
// deleted. Test the object before using handle.
class Twin {
 public:
  Twin(const lxuctx* context, text::TwinUse use) : glo(area_of(context)) {
    // The context is dereferenced only once its area is known to exist. With no area, or when the
    // copy fails, handle stays null and the Twin tests false.
    if (glo != nullptr) handle = text::copy_as_utf8(*context, storage_, *glo, use);
  }
  Twin(const Twin&) = delete;
  Twin& operator=(const Twin&) = delete;

  explicit operator bool() const { return handle != nullptr; }

  lxglo* const glo;
  const lxhnd* handle = nullptr;

 private:
  lxhnd storage_;
};

// The decimal character of the context's twin, if it takes no twin to tell; else 0.
uint8_t known_decimal(const lxhnd& context) {
  const bool has_ascii = has_al16utf16_settings(&context) || has_ascii_bytes(context);
  const uint8_t decimal = has_ascii ? decimal_character(&context) : 0;
  const bool is_usual = decimal == '.' || decimal == ',';
  // Any decimal character other than a point or a comma gives 0, as does a context with a built-in
  // charset, and lnxscnu then builds a full twin.
  return is_usual && !locale::has_built_in_charset(context) ? decimal : 0;
}

// A count of 0 means that the text ends with a zero unit, so an empty text passed with 0 must
// still have its terminator.
std::span<const lxuchar> units_of(const lxuchar* text, size_t units) {
  return {text, units != 0 ? units : lxuStrLen(nullptr, text)};
}

// The units of what `write(bytes)` writes by a model, or nothing when they are too many.
template <typename Write>
std::optional<int> write_units(lxuchar* out, Write write) {
  uint8_t bytes[UINT8_MAX];
  const auto length = static_cast<size_t>(write(bytes));
  // The limit is counted in units after conversion, not in the bytes written. On nullopt, lnxnftu
  // returns 0 and lnxnfnu returns 1.
  const text::Converted result = text::utf8_to_units({bytes, length}, {out, kLongestOutput});
  if (!result.complete) return std::nullopt;
  return static_cast<int>(result.length);
}

// A plain text is ASCII, so it is written into the front half of the field and spread from there.
int write_plain(const lnxnum* num, size_t length, lxuchar* out, int32_t size, const lxhnd* context,
                uint32_t& units) {
  const Twin twin(context, text::TwinUse::kTexts);
  units = 0;
  // Spreading turns each byte into one unit, which is right only for ASCII. A decimal character
  // from 0x80 up would come out as the wrong unit, so it is refused before anything is written.
  if (!twin || decimal_character(twin.handle) >= 0x80) return LNX_CONVERSION_FAILED;
  // The size counts units but is handed on as a count of bytes, so the text fills at most half of
  // the field's memory. "1.5" takes 3 bytes here and 6 once it is widened.
  const int status = lnxn2coptg(num, length, out, size, twin.handle, &units, 1, twin.glo);
  widen_in_place(reinterpret_cast<uint8_t*>(out), units, false);
  // A failed write leaves an empty text, but a field of size 0 has no unit to hold the terminator.
  if (status == LNX_FAILED && size != 0) out[0] = 0;
  return status;
}

}  // namespace
}  // namespace tessel::number

using namespace tessel;
using namespace tessel::number;

// Callers must go on with the returned handle: when no twin can be made it is the one they passed
// in, and the twin is not to be used.
const lxhnd* LnxqLid2Utf(const lxhnd* handle, lxhnd* twin, lxglo* glo) {
  return text::copy_as_utf8(*handle, *twin, *glo) != nullptr ? twin : handle;
}

int LnxqBufConv(const lxhnd* handle, const void* text, size_t length, const lxcsobj* charset,
                void* out, size_t size, size_t* written) {
  if (handle->glo == nullptr) return LNX_CONVERSION_FAILED;
  const MutableByteSpan target = mutable_byte_span(out, size);
  const auto converted = text::convert_text(locale::charset_of(*handle, *handle->glo),
                                            byte_span(text, length), charset, target, *handle->glo);
  if (!converted) return LNX_CONVERSION_FAILED;
  // A text that converts completely but leaves no room for its terminator also counts as too long.
  // The written length is set only on success and does not include the terminator.
  if (!converted->complete || !text::terminate_if_room(target, converted->length, 2))
    return LNX_NO_ROOM;
  *written = converted->length;
  return LNX_OK;
}

// An empty input reaches the byte forms as its terminator, which they read as a length byte of 0.

void lnxcpnu(const lxuchar* text, size_t units, lnxnum* out, size_t* out_length,
             uint8_t has_precision, int32_t precision, uint8_t has_scale, int32_t scale,
             size_t* consumed, const lxhnd* context) {
  const Twin twin(context, text::TwinUse::kTexts);
  text::Utf8Text<kLongestInput> input;
  // Cleared before the first return, because this form has no status: when the twin or the input
  // fails, out is left as it was and only this zero tells.
  if (consumed != nullptr) *consumed = 0;
  if (!twin || !input.assign(units_of(text, units))) return;
  lnxcpng(input.chars(), input.size(), out, out_length, has_precision, precision, has_scale, scale,
          consumed, twin.handle, twin.glo);
}

size_t lnxscnu(const lxuchar* text, size_t units, const lxhnd* context) {
  lxglo* glo = area_of(context);
  if (glo == nullptr || locale::find_charset(LX_CHARSET_UTF8, *glo) == 0) return 0;
  text::Utf8Text<kLongestInput> input;
  if (!input.assign(units_of(text, units))) return 0;
  // With a usual decimal character the text is measured directly, which saves the copy of the
  // context; otherwise the byte form does it with a twin.
  if (const uint8_t decimal = known_decimal(*context)) {
    return measure_number({input.bytes(), Characters(false), decimal});
  }
  const Twin twin(context, text::TwinUse::kTexts);
  if (!twin) return 0;
  return lnxscng(input.chars(), input.size(), twin.handle, twin.glo);
}

size_t lnxnucu(const lnxnum* num, size_t length, lxuchar* out, int32_t size, const lxhnd* context) {
  uint32_t units = 0;
  // Only a failed conversion fills the field with '#'. After any other status, a failure included,
  // the count from the byte form is returned.
  if (write_plain(num, length, out, size, context, units) != LNX_CONVERSION_FAILED) return units;
  // The size may be negative, and it is widened first because the absolute value of the smallest
  // int32_t does not fit in 32 bits. A size of -10 fills 10 units.
  const auto field = static_cast<size_t>(std::abs(int64_t{size}));
  std::fill_n(out, field, u'#');
  return field;
}

int lnxn2cu(const lnxnum* num, size_t length, lxuchar* out, int32_t size, const lxhnd* context) {
  if (context == nullptr) return LNX_NO_CONTEXT;
  uint32_t units = 0;
  return write_plain(num, length, out, size, context, units);
}

int lnxpflu(const lxuchar* model, size_t units, lnxfmt* format, const lxhnd* context) {
  if (context == nullptr) return LNX_NO_CONTEXT;
  text::Utf8Text<kLongestInput> input;
  // A model that is too long is parsed as an empty one, so the caller gets the status and format
  // of that.
  if (!input.assign(units_of(model, units))) return lnxpflg("", 0, format, nullptr, nullptr);
  return lnxpfl(input.chars(), input.size(), format, nullptr);
}

size_t lnxgfsu(const lxuchar* model, const lxhnd* context) {
  lnxfmt format;
  // The model must be terminated, since its length is passed as 0. The width is read only after a
  // status of 0.
  return lnxpflu(model, 0, &format, context) == 0 ? format.width : size_t{LNX_FORMAT_INVALID_WIDTH};
}

int lnxnftu(const lnxnum* num, size_t length, const lnxfmt* format, lxuchar* out,
            const lxhnd* context) {
  const Twin twin(context, twin_use(*format));
  if (!twin) return 0;
  const auto write = [&](void* bytes) {
    return lnxnftg(num, length, format, bytes, twin.handle, twin.glo);
  };
  return write_units(out, write).value_or(0);
}

int lnxnfnu(const lnxnum* num, size_t length, const lxuchar* model, lxuchar* out,
            const lxhnd* context) {
  constexpr int kConversionFailed = 1;
  text::Utf8Text<kLongestModel> input;
  lnxfmt format{};
  const bool fits = input.assign(units_of(model, 0));
  if (fits) lnxpfl(input.chars(), input.size(), &format, nullptr);
  // The format is zeroed above, so this has a defined value to read even when the model did not
  // fit. The twin is tested before the length: without a twin the result is 0, even for a model
  // that is too long.
  const Twin twin(context, twin_use(format));
  if (!twin) return 0;
  if (!fits) return kConversionFailed;
  const auto write = [&](void* bytes) {
    return lnxnftg(num, length, &format, bytes, twin.handle, twin.glo);
  };
  return write_units(out, write).value_or(kConversionFailed);
}

size_t lnxfcnu(const lxuchar* text, size_t units, const lnxfmt* format, lnxnum* out,
               size_t* out_length, const lxhnd* context) {
  const Twin twin(context, twin_use(*format));
  text::Utf8Text<kLongestInput> input;
  if (!twin || !input.assign(units_of(text, units))) {
    // The byte form never runs on this path, so the output length has to be set to 0 here.
    Output(out, out_length).set_length(0);
    return 0;
  }
  const size_t characters = units_of(text, units).size();
  const size_t read =
      lnxfcng(input.chars(), input.size(), format, out, out_length, twin.handle, twin.glo);
  // The result counts the caller's units, not UTF-8 bytes: two units may be four bytes, as in
  // "5€". A successful read reports the whole text.
  return read != 0 ? characters : 0;
}
