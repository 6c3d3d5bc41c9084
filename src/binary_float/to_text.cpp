// Floats and doubles to scientific notation. The text is drafted as ASCII in the caller's field and
// then translated in place.
#include <tesselcore/binary_float_text.h>
#include <tesselcore/convert.h>

#include <cstdlib>

#include "base/array_form.h"
#include "base/byte_writer.h"
#include "binary_float/context.h"
#include "binary_float/digits.h"
#include "binary_float/traits.h"
#include "number/text/characters.h"

namespace tessel::binary_float {
namespace {

// Six characters: the decimal character, "E", the sign and three exponent digits. A minus sign is
// written before the room is measured, so it is not part of this count.
constexpr size_t kPunctuation = sizeof ".E+000" - 1;
// One digit before the decimal character and one after it, which is why a value with a single
// digit is still written as "1.0E+000".
constexpr size_t kFewestDigits = 2;

// Leaves the writer overflowed when even the shortest text does not fit.
void write_scientific(double x, int significant, uint8_t decimal, ByteWriter& text) {
  if (is_negative(x)) text.put('-');
  Digits value(x, significant);
  // The digits that fit beside the punctuation. For a negative value in a field of 10, the minus
  // sign leaves 9, so 3 digits remain, as in "-1.23E+000". The maximum keeps the unsigned
  // subtraction from wrapping in a narrow field: at least 2 digits are tried there, and the writer
  // overflows.
  const size_t room = std::max(text.room(), kPunctuation + kFewestDigits) - kPunctuation;
  if (value.count > room) {
    value.count = number::round_digits(value.text(), static_cast<int64_t>(room), value.point);
  }
  const std::string_view digits(value.text(), value.count);
  text.append(digits.substr(0, 1));
  text.put(decimal);
  text.append(digits.size() > 1 ? digits.substr(1) : "0");
  text.append(value.point > 0 ? "E+" : "E-");
  // The point counts the digits before the decimal position, and this notation keeps one of them
  // in front. A point of 3 gives E+002, 1 gives E+000 and 0 gives E-001.
  text.append_decimal(static_cast<uint64_t>(std::abs(value.point - 1)), 3);
}

struct Draft {
  double x;
  int significant;
  bool scientific_zero;
  bool align;

  // Returns the characters written.
  size_t write(MutableByteSpan field, uint8_t decimal) const {
    ByteWriter text(field);
    if (std::isnan(x)) {
      text.append("Nan");
    } else if (std::isinf(x)) {
      // Tested before the finite branch, because infinities and NaN have no digits to draft. Zero
      // also has its own branch, so a negative zero is written without a sign.
      text.append(x < 0 ? "-Inf" : "Inf");
    } else if (is_zero(x)) {
      text.append(scientific_zero ? "0E+000" : "0");
    } else {
      write_scientific(x, significant, decimal, text);
    }
    // A decimal character of 0 means that none is available. The whole field is then filled, even
    // for a value such as "Inf" that would not need one.
    if (text.overflowed() || decimal == 0) {
      std::fill(field.begin(), field.end(), '#');
      return field.size();
    }
    if (!align) return text.size();
    // Right-aligns the text, which stands at the start of the field. "Inf" in a field of 8 leaves
    // room for 5, so it moves to offset 5 and 5 blanks go before it. Blanks written first would
    // overwrite it.
    copy_bytes(field.data() + text.room(), text.written());
    std::fill_n(field.begin(), text.room(), ' ');
    return field.size();
  }
};

// Into the handle's set, a character at a time, in which "." becomes the handle's decimal
// character.
void translate(lfpctx* context, MutableByteSpan text, const lxhnd& handle, const lxdcs* target,
               lxglo& glo) {
  const lxdcs* const source = draft_charset(context, glo);
  for (uint8_t& byte : text) {
    const uint8_t ascii = byte;
    if (ascii == '.') {
      byte = number::decimal_character(&handle);
    } else {
      // One byte is replaced by one byte, so the length of the draft still holds afterwards. The
      // source is the copy in `ascii`, since `byte` is being overwritten.
      lxgcnv(&byte, target, 1, &ascii, source, 1, &glo);
    }
  }
}

template <auto Write>
int write_column(lfpctx* context, const uint8_t* const* values, uint32_t count, uint8_t** texts,
                 void* buffer, size_t buffer_size, int align, const lxhnd* handle, lxglo* glo,
                 int32_t* lengths, uint32_t length_count) {
  if (any_null(context, values, texts, buffer, lengths) || length_count != count) {
    return LFP_ARRAY_STOPPED;
  }
  ByteWriter area(buffer, buffer_size);
  const ArrayOutcome outcome = run_elements(count, OnFailure::kStop, [&](uint32_t i) {
    uint8_t text[LFP_ARRAY_TEXT_WIDTH + 1];
    const int length = Write(context, values[i], text, LFP_ARRAY_TEXT_WIDTH, align, handle, glo);
    text[length] = 0;
    uint8_t* const start = static_cast<uint8_t*>(buffer) + area.size();
    // The terminator is stored but not counted in `lengths`: two texts of 3 characters start at
    // offsets 0 and 4. When the area is full the run stops, and this element's pointer and length
    // are left unset, while those of earlier elements remain.
    if (!area.append(ByteSpan(text, static_cast<size_t>(length) + 1))) return false;
    texts[i] = start;
    lengths[i] = length;
    return true;
  });
  return outcome.stopped ? LFP_ARRAY_STOPPED : LFP_OK;
}

}  // namespace
}  // namespace tessel::binary_float

using namespace tessel;
using namespace tessel::binary_float;

// The magnitude of `width` is the field's size in bytes, and a negative one asks for zero as
// "0E+000". It is widened before std::abs because the smallest int has no positive counterpart.
// The result is the number of bytes used, or the whole field when it is filled with "#".
int slfpd2sl(lfpctx* context, void* out, int width, int align, uint16_t digits, const lxhnd* handle,
             lxglo* glo, double x) {
  MutableByteSpan field = mutable_byte_span(out, static_cast<size_t>(std::abs(int64_t{width})));
  const auto fail = [&](uint8_t byte) {
    std::fill(field.begin(), field.end(), byte);
    return static_cast<int>(field.size());
  };
  if (handle != nullptr && glo == nullptr) return fail('#');
  const Draft draft{x, digits, width < 0, align != 0};
  if (const auto code = number::Characters::of(handle); code.ebcdic()) {
    // A handle that went on to UTF16 still has its EBCDIC decimal character.
    const lxdcs* const charset = locale::charset_of(*handle, *glo);
    if (charset == nullptr || locale::has_built_in_charset(*handle)) return fail(code('#'));
    // Drafted with "." whatever the handle's decimal character is, because translate() recognizes
    // that byte and puts the handle's own in its place.
    const size_t length = draft.write(field, '.');
    translate(context, field.first(length), *handle, charset, *glo);
    return static_cast<int>(length);
  }
  // UTF-16 text is drafted in half of the field, then widened over it. A width of 7 allows 3
  // characters and returns at most 6.
  const size_t unit = number::has_al16utf16_settings(handle) ? 2 : 1;
  const size_t length =
      draft.write(field.first(field.size() / unit), number::decimal_character(handle));
  if (unit == 2) number::widen_in_place(field.data(), length, true);
  return static_cast<int>(length * unit);
}

int slfpd2s(lfpctx* context, void* out, int width, int align, const lxhnd* handle, lxglo* glo,
            double x) {
  return slfpd2sl(context, out, width, align, Traits<double>::kDigits, handle, glo, x);
}

// Keeps the 9 digits of a float although the value is widened. With the 17 of a double, 0.1 would
// show digits that a float does not need: 1.0000000149011612E-001 instead of 1.00000001E-001.
int slfpf2s(lfpctx* context, void* out, int width, int align, const lxhnd* handle, lxglo* glo,
            float x) {
  return slfpd2sl(context, out, width, align, Traits<float>::kDigits, handle, glo, widen_float(x));
}

int lfpcd2s(lfpctx* context, const lfpcd* value, void* out, int width, int align,
            const lxhnd* handle, lxglo* glo) {
  return slfpd2s(context, out, width, align, handle, glo, decode<double>(value));
}

int lfpcf2s(lfpctx* context, const lfpcf* value, void* out, int width, int align,
            const lxhnd* handle, lxglo* glo) {
  return slfpf2s(context, out, width, align, handle, glo, decode<float>(value));
}

int lfpcd2sarr(lfpctx* context, const lfpcd* const* values, uint32_t count, uint8_t** texts,
               void* buffer, size_t buffer_size, int align, const lxhnd* handle, lxglo* glo,
               int32_t* lengths, uint32_t length_count) {
  return write_column<lfpcd2s>(context, values, count, texts, buffer, buffer_size, align, handle,
                               glo, lengths, length_count);
}

int lfpcf2sarr(lfpctx* context, const lfpcf* const* values, uint32_t count, uint8_t** texts,
               void* buffer, size_t buffer_size, int align, const lxhnd* handle, lxglo* glo,
               int32_t* lengths, uint32_t length_count) {
  return write_column<lfpcf2s>(context, values, count, texts, buffer, buffer_size, align, handle,
                               glo, lengths, length_count);
}
