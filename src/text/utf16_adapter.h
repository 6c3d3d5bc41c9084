// How the operations that work on bytes serve UTF-16 callers: they run on a UTF-8 "twin" of the
// handle, with the text converted on the way in and out. NUMBER, DATE and the date-time types all
// do it with these pieces.
//
//   lxhnd storage;
//   const lxhnd* twin = copy_as_utf8(handle, storage, glo, TwinUse::kTexts);
//   Utf8Text<255> input;
//   if (twin == nullptr || !input.assign({units, count})) return kConversionFailed;
//   length = work(input.chars(), input.size(), output, twin);
//   const Converted result = utf8_to_units({output, length}, {out, room});
//
// "Units" are 16-bit units in the machine's order. The twin's set is UTF8, in which a surrogate is
// a character of its own, so one unit is always one character of one to three bytes.
#pragma once

#include <tesselcore/locale_handle.h>

#include <optional>

#include "base/bytes.h"

namespace tessel::text {

// Twins. Each is built in the caller's storage, owns nothing, and is null when it cannot be built.

// What a twin is made for. Every call makes one, so it gets no setting that the call does not read.
enum class TwinUse {
  kAny,      // all settings
  kTexts,    // names, and the decimal character and group separator
  kAmounts,  // the same with currency symbols
};

// A copy of the handle in the set UTF8. A symbol or format that outgrows its field there is left
// empty, which its users refuse; it is never cut.
lxhnd* copy_as_utf8(const lxhnd& handle, lxhnd& storage, lxglo& glo, TwinUse use = TwinUse::kAny);

// A new handle in the set named `charset` ("utf8", "al16utf16"), with the territory and calendar of
// `handle` and the language that its item `language` (LX_ITEM_LANGUAGE, LX_ITEM_DATE_LANGUAGE)
// names. Every other setting is their default.
lxhnd* rebuild_in_charset(const lxhnd& handle, ub4 language, std::string_view charset,
                          lxhnd& storage, lxglo& glo);

// Holds the longest setting, 100 bytes, in any set.
using SettingText = uint8_t[400];

// The whole of a symbol or format of `handle`, in the set of `twin`. Empty if that fails.
ByteSpan setting_for_twin(const lxhnd& handle, const lxhnd& twin, ub4 item, SettingText& buffer,
                          lxglo& glo);

// Gives `twin` that setting. Returns false, with the twin as it was, unless all of it can be set.
bool copy_text_setting(const lxhnd& handle, lxhnd& twin, ub4 item, lxglo& glo);

// Texts.

struct Converted {
  size_t length;  // written, in the target's units; no terminator is written
  bool complete;  // false: the rest did not fit
};

Converted units_to_utf8(std::span<const lxuchar> units, MutableByteSpan target);
Converted utf8_to_units(ByteSpan utf8, std::span<lxuchar> target);

// Between two character sets; nothing when one is not loaded (null). The area's status is the
// conversion's.
std::optional<Converted> convert_text(const lxdcs* source_set, ByteSpan source,
                                      const lxdcs* target_set, MutableByteSpan target, lxglo& glo);
std::optional<Converted> convert_text(const lxhnd& source_handle, ByteSpan source,
                                      const lxhnd& target_handle, MutableByteSpan target,
                                      lxglo& glo);

// Writes `width` zero bytes after the first `length` bytes of `target`, if they all fit.
inline bool terminate_if_room(MutableByteSpan target, size_t length, size_t width) {
  if (target.size() - length < width) return false;
  std::memset(target.data() + length, 0, width);
  return true;
}

// An input of at most `kLimit` bytes as UTF-8, with a zero byte after it.
template <size_t kLimit>
class Utf8Text {
 public:
  // Both return false when the text is too long; the second also when a set is not loaded.
  bool assign(std::span<const lxuchar> units) {
    return keep(units_to_utf8(units, {bytes_, kLimit}));
  }
  bool assign(const lxhnd& handle, ByteSpan text, const lxhnd& twin, lxglo& glo) {
    return keep(convert_text(handle, text, twin, {bytes_, kLimit}, glo).value_or(Converted{}));
  }

  ByteSpan bytes() const { return {bytes_, size_}; }
  const char* chars() const { return as_text(bytes()).data(); }
  size_t size() const { return size_; }

 private:
  bool keep(Converted converted) {
    size_ = converted.length;
    bytes_[size_] = 0;
    return converted.complete;
  }

  uint8_t bytes_[kLimit + 1];
  size_t size_ = 0;
};

}  // namespace tessel::text
