/*
 * Converts texts and handles between UTF-16 and UTF-8. The pair functions share convert_by_pair,
 * which takes its two sets from the caller's handles, or the usual two when there are none;
 * ldxbufconv converts between the sets of two given handles and returns its error. ldxlid16to8
 * goes further and puts a UTF-8 twin into the context in place of its handle. The twin lives in
 * the caller's storage, which must therefore last as long as the context uses it.
 */
#include "date/twin.h"

#include <tesselcore/date_format.h>

#include <utility>

namespace tessel::date {
namespace {

// The sets of a pair of handles, or the usual two.
struct Sets {
  Sets(const ldxhandles* handles, lxglo& glo)
      : utf8(handles != nullptr ? locale::charset_of(*handles->utf8, glo)
                                : lxhci2h(LX_CHARSET_UTF8, &glo)),
        utf16(handles != nullptr ? locale::charset_of(*handles->utf16, glo)
                                 : lxhci2h(LX_CHARSET_AL16UTF16, &glo)) {}

  const lxdcs* utf8;
  const lxdcs* utf16;
};

sb4 convert_by_pair(ldxctx& context, ByteSpan source, MutableByteSpan target,
                    const ldxhandles* handles, bool to_utf16) {
  sb4 length = -1;
  run(context, [&] {
    const Sets sets(handles, *context.global);
    const auto result =
        text::convert_text(to_utf16 ? sets.utf8 : sets.utf16, source,
                           to_utf16 ? sets.utf16 : sets.utf8, target, *context.global);
    // A failed conversion is not raised: the caller sees it as the -1 that `length` still holds.
    if (!result) return kOk;
    text::terminate_if_room(target, result->length, to_utf16 ? 2 : 1);
    length = static_cast<sb4>(result->length);
    return kOk;
  });
  return length;
}

}  // namespace
}  // namespace tessel::date

using namespace tessel;
using namespace tessel::date;

lxhnd* ldxliducs2utf(const lxhnd* handle, lxhnd* storage, lxglo* global) {
  lxhnd* twin = text::copy_as_utf8(*handle, *storage, *global);
  // A twin without a date format is refused, as ldxlid16to8 goes on to compile that format.
  return twin != nullptr && twin->date_format_length != 0 ? twin : nullptr;
}

lxhnd* ldxlid16to8(ldxctx* context, lxhnd* storage, const ldxhandles*) {
  lxhnd* twin = nullptr;
  run_with_handle(*context, [&] {
    twin = ldxliducs2utf(context->handle, storage, context->global);
    if (twin == nullptr) return kOk;
    lxhnd* original = std::exchange(context->handle, twin);
    // The default format is compiled on the twin, so the twin must already be in the context. On
    // failure the old handle goes back, and the context is not left pointing into `storage`.
    const Error error = refresh_default_format(*context, *context->global);
    if (error != kOk) context->handle = original;
    return error;
  });
  return twin;
}

sb4 ldxutf16to8(ldxctx* context, const void* source, size_t length, void* target, size_t size,
                const ldxhandles* handles) {
  return convert_by_pair(*context, byte_span(source, length), mutable_byte_span(target, size),
                         handles, false);
}

sb4 ldxutf8to16(ldxctx* context, const void* source, size_t length, void* target, size_t size,
                const ldxhandles* handles) {
  return convert_by_pair(*context, byte_span(source, length), mutable_byte_span(target, size),
                         handles, true);
}

ub4 ldxbufconv(const lxhnd* source_handle, const void* source, size_t length,
               const lxhnd* target_handle, void* target, size_t size, size_t* written,
               lxglo* global) {
  const MutableByteSpan buffer = mutable_byte_span(target, size);
  const auto result = text::convert_text(*source_handle, byte_span(source, length), *target_handle,
                                         buffer, *global);
  if (!result) return LDX_ERROR_CONVERSION;
  text::terminate_if_room(buffer, result->length, 2);
  *written = result->length;
  return 0;
}
