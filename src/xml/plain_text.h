// The characters that an escaper copies as they are, found many at a time.
#pragma once

#include "text/unicode_codecs.h"
#include "xml/markup.h"

namespace tessel::xml {

struct PlainCharacter {
  uint32_t value = kReplacementCharacter;
  uint32_t width = 0;
  int code = -1;  // of one byte, or of a unit below 256
};

struct PlainText {
  size_t bytes = 0;
  size_t characters = 0;
  size_t shift_bytes = 0;  // among `bytes`, but not characters
  size_t last_shift = 0;   // where the last of them is
};

// `read` gives the first character of a non-empty text.
template <typename Read, typename Stops>
[[gnu::flatten]] PlainText read_plain_text(ByteSpan text, Read read, Stops stops) {
  PlainText plain;
  while (plain.bytes < text.size()) {
    const PlainCharacter next = read(text.subspan(plain.bytes));
    const bool is_sound = next.value != kReplacementCharacter && !is_surrogate(next.value);
    if (next.width == 0 || (next.width > 1 && !is_sound) || stops(next)) break;
    plain.bytes += next.width;
    ++plain.characters;
  }
  return plain;
}

// Up to the first character at which `stops(character)`, and at the latest before one that is cut,
// damaged or beyond the Basic Multilingual Plane. `shifted`: the mode in which `text` begins.
template <typename Stops>
PlainText plain_text(const Charset& charset, bool shifted, ByteSpan text, Stops stops) {
  const locale::CharsetView set = charset.tables();
  const auto single = [values = set.unicode_table()](ByteSpan rest) -> PlainCharacter {
    return {values[rest[0]], 1, rest[0]};
  };
  const auto pair = [set](ByteSpan rest) -> PlainCharacter {
    if (rest.size() < 2) return {};
    return {set.decode(rest.data(), 2), 2};
  };
  switch (charset.kind()) {
    case text::EncodingKind::kSingleByte: return read_plain_text(text, single, stops);
    case text::EncodingKind::kUtf8: {
      const auto read = [&](ByteSpan rest) -> PlainCharacter {
        if (rest[0] < 0x80) return {rest[0], 1, rest[0]};
        const text::Decoded next = text::read_short_utf8(rest);
        return {next.value, next.width};
      };
      return read_plain_text(text, read, stops);
    }
    case text::EncodingKind::kTable:
    case text::EncodingKind::kGb18030: {
      if (charset.is_unicode_in_bytes()) return {};
      const auto read = [&](ByteSpan rest) -> PlainCharacter {
        const size_t width = set.lead_length(rest[0]);
        if (width == 1) return single(rest);
        return width == 2 ? pair(rest) : PlainCharacter();
      };
      return read_plain_text(text, read, stops);
    }
    case text::EncodingKind::kShift: {
      const text::ShiftBytes shifts = charset.shift_bytes();
      if (shifts.width != 2) return {};
      size_t shift_bytes = 0;
      size_t last_shift = 0;
      const auto read = [&](ByteSpan rest) -> PlainCharacter {
        if (!shifts.contains(rest[0])) return shifted ? pair(rest) : single(rest);
        shifted = rest[0] == shifts.out;
        ++shift_bytes;
        last_shift = text.size() - rest.size();
        return {' ', 1};
      };
      const PlainText plain = read_plain_text(text, read, stops);
      return {plain.bytes, plain.characters - shift_bytes, shift_bytes, last_shift};
    }
    case text::EncodingKind::kBigUtf16: {
      const auto read = [](ByteSpan rest) -> PlainCharacter {
        if (rest.size() < 2) return {};
        const auto unit = load_big<uint16_t>(rest.data());
        return {unit, 2, unit < 0x100 ? unit : -1};
      };
      return read_plain_text(text, read, stops);
    }
    case text::EncodingKind::kLittleUtf16: return {};
  }
  return {};
}

}  // namespace tessel::xml
