// Normalisation of text in a character set.
#include <tesselcore/normalization.h>

#include <optional>

#include "text/charset.h"
#include "text/normalization/normalizer.h"
#include "text/outcome.h"

namespace tessel::text {
namespace {

// How many 16-bit units of marks may wait behind one starter while composing. It must not exceed
// Normalizer::kMostHeldUnits, which sizes the buffer they wait in. A mark beyond the limit is read
// as a starter itself.
constexpr size_t kMostHeldUnits = 48;

// Nothing for a set whose text is only copied.
std::optional<UnicodeForm> form_of(locale::CharsetView set) {
  if (set.id() == LX_CHARSET_AL16UTF16) return UnicodeForm::kBigUtf16;
  if (set.id() == LX_CHARSET_UTFE) return UnicodeForm::kUtfe;
  // Settled before the flags are asked, so AL32UTF8 is never taken for CESU-8, whatever its flags
  // say.
  if (set.id() == LX_CHARSET_AL32UTF8) return UnicodeForm::kUtf8;
  if (set.has(locale::kCharsetUtf8Family | locale::kCharsetTabledUtf8)) return UnicodeForm::kCesu8;
  return {};
}

// Nothing, with a status, if the tables cannot be had.
std::optional<Normalizer> normalizer_for(locale::CharsetView set, UnicodeForm form, lxglo& glo) {
  // The Unicode data is that of AL16UTF16 for each form, while the class table passed on below
  // stays that of the text's own set, as it tells the widths of its characters.
  const lxdcs* tables =
      form == UnicodeForm::kBigUtf16 ? set.object() : lxhci2h(LX_CHARSET_AL16UTF16, &glo);
  if (tables == nullptr || tables->lxdcsid != LX_CHARSET_AL16UTF16) {
    set_status(glo, LX_STATUS_LOAD_FAILED);
    return {};
  }
  return Normalizer(locale::UnicodeDatabase(tables), form, set.class_table());
}

// Copies `text`, with its marks in order if the set is a Unicode form. False with a status.
bool copy_in_order(const lxdcs* set, void* out, ByteSpan text, lxglo& glo) {
  const std::optional<UnicodeForm> form = form_of(set);
  const std::optional<Normalizer> normalizer =
      form ? normalizer_for(set, *form, glo) : std::nullopt;
  // Failing before the copy leaves `out` untouched.
  if (form && !normalizer) return false;
  copy_bytes(out, text);
  // The marks are sorted within `out` and keep their widths, so the length stays. Characters
  // beyond the basic plane count as starters here, and marks do not move across them.
  if (form && normalizer->reorder(mutable_byte_span(out, text.size()), /*pairs_too=*/false) !=
                  NormalizerStop::kDone) {
    return locale::fail<bool>(glo, LX_STATUS_OUT_OF_MEMORY);
  }
  return true;
}

const lxdcs* charset_of(const lxhnd* handle) {
  return Charset(*handle, *handle->glo).object().object();
}

}  // namespace
}  // namespace tessel::text

using namespace tessel;
using namespace tessel::text;

// Decomposes from the byte offset `*position` and returns the bytes written. When the output fills
// up, the offset moves to the first byte not read, for the next call to go on from.
ub4 lxcsDeCompose(const lxdcs* charset, void* out, ub4 size, const void* in, ub4 length,
                  sb4* position, ub1 mode, lxglo* glo) {
  // Must come before the cast, which would make 4294967295 of -1. An offset equal to `length` is
  // valid and leaves an empty text.
  if (*position < 0) return 0;
  if (static_cast<ub4>(*position) > length) return LX_DECOMPOSE_BAD_POSITION;
  const ByteSpan text = byte_span(in, length).subspan(*position);
  const std::optional<UnicodeForm> form = form_of(charset);

  if (!form || mode == LX_DECOMPOSE_NONE) {
    // Here the output is as long as the input, so one size serves both. Of 25 bytes with room for
    // 10, the first call copies 10.
    const ByteSpan piece = prefix(text, size);
    if (!copy_in_order(charset, out, piece, *glo)) return 0;
    if (piece.size() == text.size()) {
      *position = LX_DECOMPOSE_DONE;
    } else if (!move_on(*position, piece.size())) {
      return 0;
    }
    return static_cast<ub4>(piece.size());
  }

  const std::optional<Normalizer> normalizer = normalizer_for(charset, *form, *glo);
  if (!normalizer) return 0;
  TextWriter writer(out, size);
  // Bytes read and written differ: in AL32UTF8, C3 A9 is read as two bytes and written as the
  // three of 65 CC 81. So the position follows the first count and the result the second.
  const NormalizerProgress progress = normalizer->decompose(text, writer, {.mode = mode});
  // Runs before the failure are already written, so the position still moves past them and their
  // size is returned along with the status.
  if (progress.stop == NormalizerStop::kOutOfMemory) set_status(*glo, LX_STATUS_OUT_OF_MEMORY);
  if (progress.stop == NormalizerStop::kDone) {
    *position = LX_DECOMPOSE_DONE;
  } else if (!move_on(*position, progress.bytes_read)) {
    return 0;
  }
  return static_cast<ub4>(writer.size());
}

ub4 lxcsdcp(const lxhnd* handle, void* out, ub4 size, const void* in, ub4 length, sb4* position,
            ub1 mode) {
  return lxcsDeCompose(charset_of(handle), out, size, in, length, position, mode, handle->glo);
}

ub4 lxcsdec(const lxhnd* handle, void* out, ub4 size, const void* in, ub4 length, ub4 mode) {
  sb4 position = 0;
  return lxcsdcp(handle, out, size, in, length, &position, static_cast<ub1>(mode));
}

ub4 lxcsCanSort(const lxdcs* charset, void* out, const void* in, ub4 length, lxglo* glo) {
  // Only whole units are copied: 7 bytes become 6, which is also the result.
  if (charset->lxdcsid == LX_CHARSET_AL16UTF16) length -= length % 2;
  return copy_in_order(charset, out, byte_span(in, length), *glo) ? length : 0;
}

ub4 lxcscan(const lxhnd* handle, void* out, const void* in, ub4 length) {
  return lxcsCanSort(charset_of(handle), out, in, length, handle->glo);
}

// Composes in a single pass with no position to resume from. If the tables cannot be had, nothing
// is written and the result is 0, with the status set by normalizer_for().
ub4 lxcsCompose2(const lxdcs* charset, void* out, ub4 size, const void* in, ub4 length,
                 lxglo* glo) {
  TextWriter writer(out, size);
  const std::optional<UnicodeForm> form = form_of(charset);
  if (!form) {
    writer.append(byte_span(in, std::min(size, length)));
  } else if (const std::optional<Normalizer> normalizer = normalizer_for(charset, *form, *glo)) {
    if (normalizer->compose(byte_span(in, length), writer, kMostHeldUnits) !=
        NormalizerStop::kDone) {
      // What was written until the room ran out stays in `out` and is counted in the result.
      set_status(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
    }
  }
  return static_cast<ub4>(writer.size());
}

ub4 lxcsCompose(const lxdcs* charset, void* out, const void* in, ub4 length, lxglo* glo) {
  return lxcsCompose2(charset, out, length, in, length, glo);
}

ub4 lxcscom2(const lxhnd* handle, void* out, ub4 size, const void* in, ub4 length) {
  return lxcsCompose2(charset_of(handle), out, size, in, length, handle->glo);
}

ub4 lxcscom(const lxhnd* handle, void* out, const void* in, ub4 length) {
  return lxcscom2(handle, out, length, in, length);
}
