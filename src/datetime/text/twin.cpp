/*
 * Converts texts between character sets and makes copies of a handle in another set, so that work
 * on bytes can serve UTF-16 callers. A text counts as converted only if all of it fits together
 * with its terminator. The copies are built in storage that the caller provides and must keep as
 * long as the copy is used, and a null result means that none could be made.
 */
#include "datetime/text/twin.h"

#include <tesselcore/locale_items.h>

namespace tessel::datetime {

Status convert_whole(const lxdcs* source_set, ByteSpan source, const lxdcs* target_set,
                     MutableByteSpan target, ub4& length, lxglo& glo) {
  const auto result = text::convert_text(source_set, source, target_set, target, glo);
  if (!result) return LDX_ERROR_CONVERSION;
  // Two bytes are asked for the terminator whatever the target set is, so a UTF-8 text in a
  // 255-byte area may take 253. The length does not count them and is left alone on failure.
  if (!result->complete || !text::terminate_if_room(target, result->length, 2)) {
    return LDI_ERROR_TOO_SMALL;
  }
  length = static_cast<ub4>(result->length);
  return 0;
}

Status narrow_text(const lxhnd& handle, lxglo& glo, ByteSpan& text, TextArea& area) {
  if (!locale::has_16bit_units(handle)) return 0;
  ub4 length = 0;
  const Status status = convert_whole(locale::charset_of(handle, glo), text,
                                      lxhci2h(LX_CHARSET_UTF8, &glo), area, length, glo);
  // From here `text` points into `area`, which must outlive it. After a failure it is empty.
  text = {area, length};
  return status;
}

lxhnd* make_twin(const lxhnd& handle, lxglo& glo, lxhnd& storage) {
  lxhnd* twin = text::copy_as_utf8(handle, storage, glo, text::TwinUse::kTexts);
  if (twin == nullptr) return nullptr;
  // The copy's own marks are dropped before the flag is set, so that the flag tells only of
  // changed date-time formats.
  locale::forget_changed_formats(*twin);
  if (locale::has_changed_formats(handle, locale::FormatReader::kDateTime)) {
    twin->flags |= LX_HANDLE_FORMATS_CHANGED;
  }
  return twin;
}

}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiUtfConv(const lxhnd* source_handle, const void* source, ub4 length,
               const lxhnd* target_handle, void* target, ub4 size, ub4* written, lxglo* glo) {
  return convert_whole(locale::charset_of(*source_handle, *glo), byte_span(source, length),
                       locale::charset_of(*target_handle, *glo), mutable_byte_span(target, size),
                       *written, *glo);
}

lxhnd* LdiLid2Utf(const lxhnd* handle, lxhnd* storage, lxglo* glo) {
  return text::copy_as_utf8(*handle, *storage, *glo);
}

lxhnd* LdiLidConv(const lxhnd* handle, lxhnd* storage, lxglo* glo) {
  // The copy goes to the opposite side: UTF-8 for a handle with 16-bit units, UTF-16 for a byte
  // handle.
  lxhnd* twin = text::rebuild_in_charset(*handle, LX_ITEM_DATE_LANGUAGE,
                                         locale::has_16bit_units(*handle) ? "utf8" : "al16utf16",
                                         *storage, *glo);
  if (twin != nullptr) locale::forget_changed_formats(*twin);
  return twin;
}

ub4 LdiDefFmtConv(ub1 type, const lxhnd* handle, lxhnd* twin, lxglo* glo) {
  // Beyond being zero or not, `type` has no influence: the formats of all five types are copied.
  if (type == 0 || !locale::has_changed_formats(*handle, locale::FormatReader::kDateTime)) return 0;
  Status status = 0;
  for (const ub4 item : {LX_ITEM_TIMESTAMP_TZ_FORMAT, LX_ITEM_TIME_TZ_FORMAT,
                         LX_ITEM_TIMESTAMP_FORMAT, LX_ITEM_TIME_FORMAT, LX_ITEM_DATE_FORMAT}) {
    // A setting that does not fit does not stop the others; the failure is reported after all were
    // tried.
    if (!text::copy_text_setting(*handle, *twin, item, *glo)) status = LDI_ERROR_TOO_SMALL;
  }
  return status;
}
