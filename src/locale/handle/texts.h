// Getting texts into a handle's character set. Each function fills as much of `out` as whole
// characters allow, writes no terminator and returns the bytes written.
#pragma once

#include "base/bytes.h"
#include "base/terminator.h"
#include "locale/format/unit_items.h"
#include "locale/objects.h"

namespace tessel::locale {

// The bytes of a decimal character, of a separator and of a terminator in the handle's own fields.
inline size_t unit_width(const lxhnd& handle) {
  const bool fixed_multibyte =
      has_flag(handle, LX_HANDLE_FIXED_WIDTH) && !has_flag(handle, LX_HANDLE_SINGLE_BYTE);
  return fixed_multibyte ? 2 : terminator_width(handle);
}

// A NUL-terminated text of the handle's set; empty for null.
ByteSpan terminated_text(const void* text, const lxhnd& handle);

// Whether `unit` is a whole character, not a shift byte or the start of a longer one.
bool is_one_character(ByteSpan unit, const lxhnd& handle, lxglo& glo);

size_t convert_units(MutableByteSpan out, const lxdcs* to, UnitSpan units, lxglo& glo);

// lxgcnv, but it takes UTF16 at odd addresses too, up to 4 GiB.
size_t convert_at_any_address(void* out, const lxdcs* to, size_t room, const void* text,
                              const lxdcs* from, size_t length, lxglo& glo);
// The same for the library's own needs: a text that the caller converts in pieces with the same
// area keeps its state.
size_t convert_bytes(MutableByteSpan out, const lxdcs* to, ByteSpan text, const lxdcs* from,
                     lxglo& glo);

// `text` is in the handle's set already. The area's status stays unless the text is cut.
size_t copy_characters(MutableByteSpan out, ByteSpan text, const lxhnd& handle, lxglo& glo);

// `text` is in the set of `slot`, which may be the handle's. Nothing if that set cannot be had.
size_t import_text(MutableByteSpan out, ByteSpan text, ub2 slot, const lxhnd& handle, lxglo& glo);

// The character that begins `text`, or 0 if it is not ASCII. The area's status stays.
char leading_ascii(ByteSpan text, const lxhnd& handle, lxglo& glo);

// Between the handle's set and the ASCII of names and keywords.
size_t from_ascii(MutableByteSpan out, std::string_view text, const lxhnd& handle, lxglo& glo);
std::string_view to_ascii(std::span<char> out, ByteSpan text, const lxhnd& handle, lxglo& glo);

}  // namespace tessel::locale
