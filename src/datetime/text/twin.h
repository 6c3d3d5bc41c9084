// The two roads by which UTF-16 reaches the operations on text, which work on bytes: a UTF-16
// handle given to a byte form, and the ...U forms. On both the work is done on a UTF-8 twin of the
// handle.
//
//   return with_units(handle, [&](lxhnd& twin) {
//     return read_units({text, length}, [&](const char* utf8, ub4 bytes) { return parse(...); });
//   });
#pragma once

#include <tesselcore/datetime_text.h>

#include "date/characters/alphabet.h"
#include "datetime/array_form.h"
#include "locale/loader/shortage.h"
#include "locale/objects.h"
#include "text/utf16_adapter.h"

namespace tessel::datetime {

// The longest text that is read, and the room for one that is converted.
inline constexpr size_t kTextAreaSize = 255;
using TextArea = uint8_t[kTextAreaSize];

inline bool is_too_long(const lxhnd& handle, ByteSpan text) {
  return text.size() > (locale::has_16bit_units(handle) ? 2 : 1) * kTextAreaSize;
}

// LdiUtfConv() between two sets, either of which may be null.
Status convert_whole(const lxdcs* source_set, ByteSpan source, const lxdcs* target_set,
                     MutableByteSpan target, ub4& length, lxglo& glo);

// ---- Byte forms ---------------------------------------------------------------------------------

// For a UTF-16 handle, replaces `text` by its UTF-8 form, in `area`.
Status narrow_text(const lxhnd& handle, lxglo& glo, ByteSpan& text, TextArea& area);

// The twin is marked as having changed formats when the handle is.
lxhnd* make_twin(const lxhnd& handle, lxglo& glo, lxhnd& storage);

// Calls `work(handle)` or, for a UTF-16 handle, `work(twin)`. `Handle` is lxhnd, const or not.
template <typename Handle, typename Work>
Status with_byte_handle(Handle& handle, lxglo& glo, Work work) {
  if (!date::serves_models(handle)) return LDX_ERROR_CONVERSION;
  lxhnd storage;
  Handle* chosen = locale::has_16bit_units(handle) ? make_twin(handle, glo, storage) : &handle;
  if (chosen == nullptr) return LDI_ERROR_INCONSISTENT;
  const locale::ShortageWatch watch;
  const Status status = work(*chosen);
  // Work without the handle's set takes letters for other signs, and does not fail.
  return status == 0 && watch.status() != LX_STATUS_OK ? Status{LDX_ERROR_INTERNAL} : status;
}

// The same for `work(handle, text)`.
template <typename Handle, typename Work>
Status with_byte_text(Handle& handle, lxglo& glo, ByteSpan text, Work work) {
  TextArea area;
  if (const Status status = narrow_text(handle, glo, text, area)) return status;
  return with_byte_handle(handle, glo, [&](Handle& chosen) { return work(chosen, text); });
}

// ---- The ...U forms -----------------------------------------------------------------------------

// Calls `work(twin)`. The twin's area is the handle's.
template <typename Work>
Status with_units(const lxhnd* handle, Work work) {
  if (handle == nullptr) return LDX_ERROR_CONVERSION;
  lxhnd storage;
  lxhnd* twin = text::copy_as_utf8(*handle, storage, *handle->glo, text::TwinUse::kTexts);
  if (twin == nullptr) return LDI_ERROR_INCONSISTENT;
  twin->flags |= LX_HANDLE_FORMATS_CHANGED;  // there are no models for it yet
  return work(*twin);
}

// An array form whose elements give `status_of(twin, i)`.
template <typename Element>
Status run_array_with_units(const lxhnd* handle, StatusArray report, ub4 count, ub4 flags,
                            Element status_of) {
  *report.counter = 0;
  if (!holds_statuses(report.bytes, count)) return LDI_ERROR_TOO_SMALL;
  return with_units(handle, [&](lxhnd& twin) {
    return run_array(report, count, flags, [&](ub4 index) { return status_of(twin, index); });
  });
}

// Calls `read(chars, length)` with the text as UTF-8.
template <typename Read>
Status read_units(std::span<const lxuchar> units, Read read) {
  text::Utf8Text<kTextAreaSize> utf8;
  if (!utf8.assign(units)) return LDI_ERROR_INCONSISTENT;
  return read(utf8.chars(), static_cast<ub4>(utf8.size()));
}

// Converts what `write(chars, size, &length)` produces. `written`, unless null, gets the units that
// fitted; without it the text is one that ends at its terminator, which is converted too.
template <typename Write>
Status write_units(std::span<lxuchar> units, ub4* written, Write write) {
  char utf8[kTextAreaSize];
  ub4 length = 0;
  if (const Status status = write(utf8, ub4{sizeof utf8}, &length)) return status;
  if (written == nullptr) length = static_cast<ub4>(std::strlen(utf8) + 1);
  const text::Converted result = text::utf8_to_units(byte_span(utf8, length), units);
  if (written != nullptr) *written = static_cast<ub4>(result.length);
  return result.complete ? 0 : LDI_ERROR_INCONSISTENT;
}

}  // namespace tessel::datetime
