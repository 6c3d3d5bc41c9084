#include "locale/handle/texts.h"

#include <tesselcore/convert.h>
#include <tesselcore/text_cursor.h>
#include <tesselcore/text_string.h>

#include <algorithm>

#include "base/utf8.h"
#include "locale/format/escape_charset.h"

namespace tessel::locale {
namespace {

// Holds any message, setting or item in UTF-8.
constexpr size_t kLongestPlainText = 1536;

// To some conversions the halves of a pair are two characters, which they may cut apart. The bytes
// of a first half that ends `text`, or 0.
size_t trailing_high_surrogate(ByteSpan text, const lxdcs* charset) {
  constexpr uint8_t kUtfeHighSurrogate[] = {0xDD, 0x65};
  const ub2 id = charset == nullptr ? 0 : CharsetView(charset).id();
  if (id == LX_CHARSET_AL16UTF16 || id == LX_CHARSET_AL16UTF16LE || id == LX_CHARSET_UTF16) {
    const size_t upper_byte = id == LX_CHARSET_AL16UTF16 ? 2 : 1;  // from the end
    return text.size() >= 2 && begins_high_surrogate(text[text.size() - upper_byte]) ? 2 : 0;
  }
  if (id == LX_CHARSET_UTF8 && text.size() >= 3) {
    return utf8::begins_high_surrogate(text.last(3).data()) ? 3 : 0;
  }
  if (id == LX_CHARSET_UTFE && text.size() >= 4) {
    return same_bytes(text.last(4).first(2), kUtfeHighSurrogate) ? 4 : 0;
  }
  return 0;
}

bool has_escapes(const lxdcs* charset) {
  return charset != nullptr && is_switched_by_escapes(charset);
}

// The output of lxgcnv() ends in the set's initial mode, so that text can be put behind it, unless
// the room lacks only the sequence that leads there. Then characters are left out until it fits.
//
// The text goes by way of Unicode, because the Japanese sets refuse one with a fault, and copy
// their own by the byte. One that is longer than any of ours is converted directly if that is
// possible.
size_t convert_escaped(MutableByteSpan out, const lxdcs* to, ByteSpan text, const lxdcs* from,
                       lxglo& glo) {
  const lxdcs* plain_set = lxhci2h(LX_CHARSET_AL32UTF8, &glo);
  uint8_t plain[kLongestPlainText];
  size_t size =
      convert_at_any_address(plain, plain_set, sizeof plain, text.data(), from, text.size(), glo);
  bool is_cut = status(glo) == LX_STATUS_OUTPUT_TOO_SMALL;
  if (is_cut) {
    const size_t length =
        convert_at_any_address(out.data(), to, out.size(), text.data(), from, text.size(), glo);
    const ub4 outcome = status(glo);
    if (outcome == LX_STATUS_OK || outcome == LX_STATUS_OUTPUT_TOO_SMALL) return length;
    if (outcome == LX_STATUS_NO_ROOM_TO_RETURN) {
      return convert_escaped(out.first(length - 1), to, text, from, glo);
    }
  }

  if (size == 0) return 0;  // with the reason as the status

  const auto convert = [&] {
    return lxgcnv(out.data(), to, out.size(), plain, plain_set, size, &glo);
  };
  size_t length = convert();
  const size_t touched = length;
  while (status(glo) == LX_STATUS_NO_ROOM_TO_RETURN) {
    is_cut = true;
    --size;
    length = convert();
  }
  // With the sequence that it lacked, a shorter text can be the longer one.
  if (length < touched) std::ranges::fill(out.subspan(length, touched - length), 0);
  const bool converted = status(glo) == LX_STATUS_OK || status(glo) == LX_STATUS_CUT_CHARACTER;
  if (is_cut && converted) set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  return length;
}

}  // namespace

ByteSpan terminated_text(const void* text, const lxhnd& handle) {
  if (text == nullptr) return {};
  if (has_16bit_units(handle)) return byte_span(text, lxsulen(text));
  return byte_span(static_cast<const char*>(text));
}

bool is_one_character(ByteSpan unit, const lxhnd& handle, lxglo& glo) {
  lxmcur cursor;
  return lxmcpen(unit.data(), unit.size(), &cursor, &handle, &glo) == 0 &&
         lxmfwdx(&cursor, &glo) == unit.size();
}

size_t convert_at_any_address(void* out, const lxdcs* to, size_t room, const void* text,
                              const lxdcs* from, size_t length, lxglo& glo) {
  const size_t size = lxgcnv(out, to, room, text, from, length, &glo);
  constexpr size_t kMostBytes = UINT32_MAX;
  if (status(glo) != LX_STATUS_MISALIGNED || length > kMostBytes) return size;
  // It refuses only what it would have left to one of these two, which take any address.
  set_status(glo, LX_STATUS_OK);
  const ub2 flags = room == 0 ? 0 : LXG_INNER_CALL;  // no room at all is a request to measure
  room = std::min(room, kMostBytes);
  lxloc& amounts = results(glo);
  if (to->lxdcsid == LX_CHARSET_UTF16) {
    amounts.lxloccwr =
        lxgt2u(static_cast<lxuchar*>(out), room / sizeof(lxuchar), text, from, length, flags, &glo);
    return amounts.lxloccwr * sizeof(lxuchar);
  }
  const size_t written = lxgu2t(out, to, room, static_cast<const lxuchar*>(text),
                                length / sizeof(lxuchar), flags, &glo);
  amounts.lxlocbrd *= sizeof(lxuchar);
  return written;
}

// To the converters, no room at all is a request to measure.

size_t convert_units(MutableByteSpan out, const lxdcs* to, UnitSpan units, lxglo& glo) {
  if (out.empty()) return 0;
  if (has_escapes(to)) {
    return convert_escaped(out, to, byte_span(units.data(), units.size_bytes()),
                           lxhci2h(LX_CHARSET_UTF16, &glo), glo);
  }
  const auto room = static_cast<ub4>(std::min<size_t>(out.size(), INT32_MAX));
  return lxgu2t(out.data(), to, room, units.data(), static_cast<ub4>(units.size()), 0, &glo);
}

size_t convert_bytes(MutableByteSpan out, const lxdcs* to, ByteSpan text, const lxdcs* from,
                     lxglo& glo) {
  if (out.empty()) return 0;
  const lxgst text_in_pieces = results(glo).lxlocnst;
  const size_t length =
      has_escapes(to)
          ? convert_escaped(out, to, text, from, glo)
          : convert_at_any_address(out.data(), to, out.size(), text.data(), from, text.size(), glo);
  results(glo).lxlocnst = text_in_pieces;
  if (status(glo) != LX_STATUS_OUTPUT_TOO_SMALL) return length;
  return length - trailing_high_surrogate({out.data(), length}, to);
}

size_t copy_characters(MutableByteSpan out, ByteSpan text, const lxhnd& handle, lxglo& glo) {
  const lxdcs* charset = charset_of(handle, glo);
  const ub4 status_before = status(glo);
  const auto report = [&](bool is_cut) {
    set_status(glo, is_cut ? ub4{LX_STATUS_OUTPUT_TOO_SMALL} : status_before);
  };
  if (text.size() > out.size() && has_escapes(charset)) {
    const size_t length = convert_bytes(out, charset, text, charset, glo);
    report(status(glo) == LX_STATUS_OUTPUT_TOO_SMALL);
    return length;
  }
  const size_t width = unit_width(handle);
  if (width == 1 && !has_flag(handle, LX_HANDLE_SINGLE_BYTE)) {
    const size_t length =
        lxsCpStr(out.data(), out.size(), text.data(), text.size(), LX_TEXT_RAW, &handle, &glo);
    report(results(glo).lxlocbrd < text.size());
    if (length == text.size()) return length;
    const size_t half = trailing_high_surrogate(out.first(length), charset);
    std::ranges::fill(out.first(length).last(half), 0);
    return length - half;
  }
  size_t length = std::min(text.size(), out.size()) / width * width;
  if (length < text.size()) length -= trailing_high_surrogate(text.first(length), charset);
  report(length < text.size());
  copy_bytes(out.data(), text.first(length));
  return length;
}

size_t import_text(MutableByteSpan out, ByteSpan text, ub2 slot, const lxhnd& handle, lxglo& glo) {
  if (slot == 0) return 0;
  if (slot == handle.charset_slot) return copy_characters(out, text, handle, glo);
  const lxdcs* from = charset_in_slot(slot, glo);
  const lxdcs* to = charset_of(handle, glo);
  if (from == nullptr || to == nullptr) return 0;
  if (!CharsetView(from).is_single_byte() || !CharsetView(to).is_single_byte()) {
    return convert_bytes(out, to, text, from, glo);
  }
  const size_t length = std::min(text.size(), out.size());
  lxhmcnv(out.data(), text.data(), length, to, from, &glo);
  if (length < text.size()) set_status(glo, LX_STATUS_OUTPUT_TOO_SMALL);
  return length;
}

char leading_ascii(ByteSpan text, const lxhnd& handle, lxglo& glo) {
  constexpr size_t kLongestCharacter = 16;  // with a sequence that switches to it
  const ub4 status_before = status(glo);
  lxuchar units[kLongestCharacter] = {};
  convert_bytes(mutable_byte_span(units, sizeof units), lxhci2h(LX_CHARSET_UTF16, &glo),
                text.first(std::min(text.size(), kLongestCharacter)), charset_of(handle, glo), glo);
  set_status(glo, status_before);
  return units[0] < 0x80 ? static_cast<char>(units[0]) : '\0';
}

size_t from_ascii(MutableByteSpan out, std::string_view text, const lxhnd& handle, lxglo& glo) {
  return convert_bytes(out, charset_of(handle, glo), byte_span(text), ascii_charset(glo), glo);
}

std::string_view to_ascii(std::span<char> out, ByteSpan text, const lxhnd& handle, lxglo& glo) {
  const MutableByteSpan bytes = mutable_byte_span(out.data(), out.size());
  return {out.data(), convert_bytes(bytes, ascii_charset(glo), text, charset_of(handle, glo), glo)};
}

}  // namespace tessel::locale
