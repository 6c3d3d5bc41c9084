// Which part of a character a byte is. Mostly its neighbours tell; where they leave it open between
// a last byte and a character by itself, the text is walked from the last place that no character
// before it could reach.
#include <tesselcore/text_validation.h>

#include "base/utf8.h"
#include "text/charset.h"

using namespace tessel;
using namespace tessel::text;

namespace {

ub4 by_walking(const Charset& charset, ByteSpan text, size_t position) {
  const AnyEncoding encoding = charset.encoding();
  const auto may_be_inside = [&](size_t place) {
    for (size_t back = 1; back <= std::min<size_t>(place, 3); ++back) {
      if (encoding.announced_width(text.subspan(place - back)) > back) return true;
    }
    return false;
  };
  size_t start = position;
  while (may_be_inside(start)) --start;
  size_t width = encoding.announced_width(text.subspan(start));
  while (start + width <= position) {
    start += width;
    width = encoding.announced_width(text.subspan(start));
  }
  if (position == start) return width == 1 ? LX_BYTE_SINGLE : LX_BYTE_FIRST;
  return position == start + width - 1 ? LX_BYTE_LAST : LX_BYTE_MIDDLE;
}

// The bytes that a UTF-8 byte announces; 0 when it begins no character.
size_t utf8_lead_width(uint8_t byte) {
  const size_t ones = std::countl_one(byte);
  if (ones == 0) return 1;
  return ones >= 2 && ones <= 4 ? ones : 0;
}

ub4 in_utf8(ByteSpan text, size_t position) {
  if (const size_t width = utf8_lead_width(text[position]); width != 0) {
    return width == 1 ? LX_BYTE_SINGLE : LX_BYTE_FIRST;
  }
  if (!utf8::is_continuation(text[position])) return LX_BYTE_UNKNOWN;
  if (position + 1 < text.size() && utf8_lead_width(text[position + 1]) != 0) return LX_BYTE_LAST;
  // The search for the lead goes two bytes back at most, and never to the first of the text.
  for (size_t back = 1; back <= 2 && back < position; ++back) {
    if (utf8::is_continuation(text[position - back])) continue;
    const size_t width = utf8_lead_width(text[position - back]);
    if (width <= back) break;
    return width == back + 1 ? LX_BYTE_LAST : LX_BYTE_MIDDLE;
  }
  return LX_BYTE_UNKNOWN;
}

// LX_BYTE_LAST stands for "last or single": the byte before may itself be a trail byte.
ub4 by_neighbours(locale::CharsetView set, ByteSpan text, size_t position) {
  const auto width_back = [&](size_t back) {
    return back <= position ? set.lead_length(text[position - back]) : 1;
  };
  const bool lead = width_back(0) > 1;
  const bool clear = width_back(1) == 1 && width_back(2) < 3 && width_back(3) < 4;
  const ub4 first_or_single = lead ? LX_BYTE_FIRST : LX_BYTE_SINGLE;
  if (set.max_width() == 2) {
    if (clear && position > 0) return first_or_single;
    return lead ? LX_BYTE_UNKNOWN : LX_BYTE_LAST;
  }
  if (set.max_width() == 3) {
    if (clear && position > 1) return first_or_single;
    const bool open = lead || position == 0 || (position == 1 && width_back(1) == 3);
    return open ? LX_BYTE_UNKNOWN : LX_BYTE_LAST;
  }
  if (clear && position > 2) return first_or_single;
  const bool open = lead || position < 2 || width_back(1) >= 3 || width_back(2) == 4;
  return open ? LX_BYTE_UNKNOWN : LX_BYTE_LAST;
}

}  // namespace

ub4 lxsBytePos(const void* text, size_t length, size_t position, const lxhnd* handle, lxglo* glo) {
  if (position >= length) return LX_BYTE_PAST_END;
  const Charset charset(*handle, *glo);
  const ByteSpan input = input_span(text, length);
  switch (charset.kind()) {
    case EncodingKind::kSingleByte: return LX_BYTE_SINGLE;
    case EncodingKind::kUtf8: return in_utf8(input, position);
    case EncodingKind::kGb18030: return by_walking(charset, input, position);
    case EncodingKind::kTable: break;
    default: return LX_BYTE_UNKNOWN;
  }
  const ub4 answer = by_neighbours(charset.tables(), input, position);
  return answer == LX_BYTE_LAST ? by_walking(charset, input, position) : answer;
}
