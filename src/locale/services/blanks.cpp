// Padding a text, comparing texts as if they were padded, and finding where their padding ends.
#include <tesselcore/locale_text.h>
#include <tesselcore/text_cursor.h>
#include <tesselcore/text_string.h>

#include <algorithm>
#include <optional>

#include "base/character_code.h"
#include "base/padding.h"
#include "locale/format/switched_run.h"
#include "locale/handle/texts.h"

namespace tessel::locale {
namespace {

class Blank {
 public:
  explicit Blank(CharsetView charset) {
    const bool has_own = !charset.has(kCharsetEscapeSwitched) && charset.blank_code() != 0;
    const uint32_t code = has_own ? charset.blank_code() : ' ';
    if (charset.id() == LX_CHARSET_AL16UTF16LE || charset.id() == LX_CHARSET_UTF16) {
      bytes_[0] = ' ';
      size_ = 2;
      return;
    }
    size_ = code_width(code, charset.has(kCharsetUnits));
    if (has_own && charset.has(kCharsetFixedWidth))
      size_ = std::clamp(charset.max_width(), size_, sizeof bytes_);
    store_code(bytes_, code, size_);
  }

  ByteSpan bytes() const { return {bytes_, size_}; }

 private:
  uint8_t bytes_[4] = {};
  size_t size_ = 0;
};

// The length may be LX_UNBOUNDED.
ByteSpan up_to_terminator(const void* text, size_t length, const lxhnd& handle) {
  if (length == LX_UNBOUNDED) return terminated_text(text, handle);
  return byte_span(text, find_terminator(byte_span(text, length), terminator_width(handle)));
}

// Pads by display columns.
class ColumnPadder {
 public:
  ColumnPadder(void* out, ByteSpan blank, const lxhnd& handle, lxglo& glo)
      : blank_(blank), handle_(handle), glo_(glo) {
    lxmopen(out, LX_UNBOUNDED, &out_, &handle, &glo, true);
  }

  ub1* pad(ByteSpan text, size_t width, ByteSpan pad, bool on_right) {
    const size_t columns = columns_of(text);
    ub1* padding = nullptr;
    if (columns >= width) {
      copy(text, width);
      fill(width - columns_of({out_.start, LXMCUR_OFFSET(&out_)}));
    } else {
      if (on_right) copy(text, columns);
      padding = out_.position;
      fill(repeat(pad, width - columns));
      if (!on_right) copy(text, columns);
    }
    lxmwclose(&out_);
    set_status(glo_, complete_ ? LX_STATUS_OK : LX_STATUS_PADDING_INCOMPLETE);
    results(glo_).lxlocbwr = LXMCUR_OFFSET(&out_);
    return padding;
  }

 private:
  size_t columns_of(ByteSpan text) {
    return lxsCntDisp(text.data(), text.size(), LX_TEXT_RAW, &handle_, &glo_);
  }

  // Writes the characters of `text` while they fit in `columns`, which it lowers. Returns whether
  // they all did.
  bool copy_within(ByteSpan text, size_t& columns) {
    lxmcur in;
    lxmcpen(text.data(), text.size(), &in, &handle_, &glo_);
    while (!LXMCUR_AT_END(&in)) {
      const size_t width = lxmdspx(&in, &glo_);
      if (width > columns) return false;
      if (lxoCpChar(&out_, LX_UNBOUNDED, &in, LX_UNBOUNDED, LX_TEXT_NO_ROOM_CHECK, &glo_) == 0)
        break;
      columns -= width;
    }
    return true;
  }

  void copy(ByteSpan text, size_t columns) { copy_within(text, columns); }

  // Returns the columns that remain. A pad that takes no column would never get there.
  size_t repeat(ByteSpan pad, size_t columns) {
    if (columns_of(pad) == 0) return columns;
    size_t before = 0;
    do {
      before = columns;
    } while (copy_within(pad, columns) && columns != 0 && columns != before);
    return columns;
  }

  void fill(size_t columns) {
    complete_ = columns == 0 || blank_.size() == 1;
    for (size_t i = 0; complete_ && i < columns; ++i) lxoWriChar(&out_, blank_[0]);
  }

  lxmcur out_;
  ByteSpan blank_;
  const lxhnd& handle_;
  lxglo& glo_;
  bool complete_ = true;
};

bool is_in_set(const lxmcur& in, ByteSpan set, bool ignore_case, lxglo& glo) {
  const lxwchar code = lxmc2wx(&in, &glo);
  lxmcur member;
  lxmcpen(set.data(), set.size(), &member, in.handle, &glo);
  for (; code != 0 && !LXMCUR_AT_END(&member); lxmfwdx(&member, &glo)) {
    if (ignore_case ? lxmbeqn(&in, &member, &glo) != 0 : lxmc2wx(&member, &glo) == code)
      return true;
  }
  return false;
}

}  // namespace
}  // namespace tessel::locale

using namespace tessel;
using namespace tessel::locale;

ub1* lxdprl(const void* text, size_t length, void* out, size_t width, const void* pad, ub4 side,
            const lxhnd* handle, lxglo* glo) {
  set_status(*glo, LX_STATUS_OK);
  const lxdcs* charset = charset_of(*handle, *glo);
  if (charset == nullptr) return nullptr;
  const Blank blank(charset);
  ByteSpan pad_text = terminated_text(pad, *handle);
  if (pad_text.empty()) pad_text = blank.bytes();
  const bool on_right = side == LX_PAD_ON_RIGHT;
  if (text_traits(*handle).is_single_byte()) {
    const ByteSpan bytes =
        length == LX_UNBOUNDED ? terminated_text(text, *handle) : byte_span(text, length);
    results(*glo).lxlocbwr = width;
    const MutableByteSpan padding =
        pad_bytes(mutable_byte_span(out, width), bytes, pad_text, !on_right);
    return padding.empty() ? nullptr : padding.data();
  }
  return ColumnPadder(out, blank.bytes(), *handle, *glo)
      .pad(up_to_terminator(text, length, *handle), width, pad_text, on_right);
}

sb8 lxdnscmp(const void* a, size_t a_length, const void* b, size_t b_length, const lxdcs* charset) {
  const ByteSpan first = byte_span(a, a_length);
  const ByteSpan second = byte_span(b, b_length);
  const size_t common = std::min(a_length, b_length);
  const Blank blank(charset);
  const auto byte_at = [&](ByteSpan text, size_t at) {
    return at < text.size() ? text[at] : blank.bytes()[(at - common) % blank.bytes().size()];
  };
  size_t at = std::ranges::mismatch(first, second).in1 - first.begin();
  for (; at < std::max(a_length, b_length); ++at) {
    const auto position = static_cast<sb8>(at + 1);
    if (byte_at(first, at) > byte_at(second, at)) return position;
    if (byte_at(first, at) < byte_at(second, at)) return -position;
  }
  return 0;
}

ub1* lxdchn(const void* text, size_t length, const void* set, ub4 flags, lxmcur* stop,
            const lxhnd* handle, lxglo* glo) {
  const ByteSpan bytes = up_to_terminator(text, length, *handle);
  const ByteSpan members = terminated_text(set, *handle);
  const bool from_end = (flags & LX_TRIM_FROM_END) != 0;
  lxmcur in;
  lxmcpen(bytes.data(), bytes.size(), &in, handle, glo);
  std::optional<lxmcur> found;
  const lxdcs* charset = charset_of(*handle, *glo);
  for (; !LXMCUR_AT_END(&in) && (from_end || !found); lxmfwdx(&in, glo)) {
    // What escape sequences switch is in no set; from the end it counts as its last byte.
    const size_t run = switched_run_length(charset, byte_span(in.position, LXMCUR_REMAINING(&in)));
    if (run != 0) {
      if (from_end) in.position += run - 1;
      found = in;
      continue;
    }
    const bool skipped = set == nullptr
                             ? lxmspax(&in, glo) != 0
                             : is_in_set(in, members, (flags & LX_TRIM_IGNORE_CASE) != 0, *glo);
    if (!skipped) found = in;
  }
  if (stop != nullptr && (found || from_end || set != nullptr)) {
    stop->position = found.value_or(in).position;
    stop->shifted = found.value_or(in).shifted;
  }
  return found ? found->position : nullptr;
}
