// The codecs of the Unicode forms, which are arithmetic. codec.h says what a codec is.
#pragma once

#include "base/utf8.h"
#include "text/character.h"
#include "text/encoding.h"
#include "text/utfe_tables.h"

namespace tessel::text {

// What the forms share. `Form` writes any unit with store_unit(), and a pair with store_pair().
template <typename Form>
struct UnicodeCodec {
  static size_t encode(uint32_t value, uint8_t* out) {
    if (is_packed_pair(value)) return is_surrogate_pair(value) ? Form::store_pair(value, out) : 0;
    return value == kReplacementCharacter ? 0 : Form::store_unit(value, out);
  }
  static size_t replace(uint32_t, unsigned, uint8_t* out) {
    return Form::store_unit(kReplacementCharacter, out);
  }
  static size_t encode_or_replace(uint32_t value, uint8_t* out) {
    const size_t width = encode(value, out);
    return width != 0 ? width : Form::store_unit(kReplacementCharacter, out);
  }
  static size_t store_pair(uint32_t pair, uint8_t* out) {
    const size_t first = Form::store_unit(pair >> 16, out);
    return first + Form::store_unit(pair & 0xFFFF, out + first);
  }
};

// UTF8 (id 871), known elsewhere as CESU-8: surrogates are ordinary three-byte characters, and
// decode() also takes two of them together.
struct Cesu8Codec : UnicodeCodec<Cesu8Codec> {
  static uint32_t decode(ByteSpan character) {
    const uint8_t* bytes = character.data();
    switch (character.size()) {
      case 1: return bytes[0] < 0x80 ? bytes[0] : kReplacementCharacter;
      case 2: return decode_two(bytes);
      case 3: return decode_three(bytes);
      default: break;
    }
    if (character.size() < 6) return kReplacementCharacter;
    return pack_surrogates(utf8::bits_of_three(bytes), utf8::bits_of_three(bytes + 3));
  }

  // The six bytes of the surrogate pair that `text` begins with; empty when it has none.
  static ByteSpan leading_pair(ByteSpan text) {
    if (text.size() < 6 || text[0] != 0xED || text[3] != 0xED) return {};
    const uint32_t pair = pack_surrogates(decode_three(text.data()), decode_three(&text[3]));
    return is_surrogate_pair(pair) ? text.first(6) : ByteSpan();
  }

  static uint32_t decode_two(const uint8_t* bytes) {
    const uint32_t value = utf8::bits_of_two(bytes);
    return utf8::is_continuation(bytes[1]) && value >= 0x80 ? value : kReplacementCharacter;
  }
  static uint32_t decode_three(const uint8_t* bytes) {
    const uint32_t value = utf8::bits_of_three(bytes);
    const bool sound =
        utf8::is_continuation(bytes[1]) && utf8::is_continuation(bytes[2]) && value >= 0x800;
    return sound ? value : kReplacementCharacter;
  }

  static size_t store_unit(uint32_t unit, uint8_t* out) { return utf8::store_unit(unit, out); }
};

// AL32UTF8: standard UTF-8.
struct Utf8Codec : UnicodeCodec<Utf8Codec> {
  static uint32_t decode(ByteSpan character) {
    if (character.size() >= 4) return decode_four(character.data());
    const uint32_t unit = Cesu8Codec::decode(character);
    return is_surrogate(unit) ? kReplacementCharacter : unit;
  }

  static uint32_t decode_four(const uint8_t* bytes) {
    const auto word = load_big<uint32_t>(bytes);
    const uint32_t code_point =
        (word >> 6 & 0x1C0000) | (word >> 4 & 0x3F000) | (word >> 2 & 0xFC0) | (word & 0x3F);
    const bool sound = (word & 0xF8C0C0C0) == 0xF0808080 && code_point >= kFirstSupplementary &&
                       code_point <= kLastCodePoint;
    return sound ? pack_code_point(code_point) : kReplacementCharacter;
  }

  static size_t store_unit(uint32_t unit, uint8_t* out) {
    return is_surrogate(unit) ? 0 : utf8::store_unit(unit, out);
  }
  static size_t store_pair(uint32_t pair, uint8_t* out) {
    const uint32_t code_point = unpack_code_point(pair);
    store_big<uint32_t>(out, 0xF0808080 | (code_point & 0x1C0000) << 6 |
                                 (code_point & 0x3F000) << 4 | (code_point & 0xFC0) << 2 |
                                 (code_point & 0x3F));
    return 4;
  }
};

// The character of one to three bytes that a non-empty UTF-8 text begins with. The width is 0 for
// anything else, which is left to the set's table of widths. Branching on the lead byte lets the
// processor run ahead, which that table does not.
template <typename Codec = Cesu8Codec>
[[gnu::always_inline]] inline Decoded read_short_utf8(ByteSpan text) {
  const uint8_t lead = text[0];
  if (lead < 0x80) return {lead, 1};
  if (lead >= 0xC2 && lead < 0xE0 && text.size() >= 2) return {Codec::decode(text.first(2)), 2};
  if (lead >= 0xE0 && lead < 0xF0 && text.size() >= 3) return {Codec::decode(text.first(3)), 3};
  return {kReplacementCharacter, 0};
}

// UTFE. In I8 a trail byte is 101xxxxx. As in UTF8, a supplementary character is its two
// surrogates, here of four bytes each.
struct UtfeCodec : UnicodeCodec<UtfeCodec> {
  static uint32_t decode(ByteSpan character) {
    if (character.size() < 8) return decode_unit(prefix(character, 4));
    const uint32_t pair =
        pack_surrogates(decode_unit(character.first(4)), decode_unit(character.subspan(4, 4)));
    return is_surrogate_pair(pair) ? pair : kReplacementCharacter;
  }

  // Above 0xFFFF for what is not the shortest form of a unit.
  static uint32_t unit_or_error(ByteSpan character) {
    constexpr uint32_t kError = 0xFFFFFFFF;
    const size_t width = character.size();
    if (width == 0 || width > 4) return kError;
    // With the marker removed, any other lead byte leaves a value too large for the width.
    uint32_t unit = lxcse2i[character[0]] ^ kLeadMarkers[width];
    for (const uint8_t byte : character.subspan(1)) {
      if ((lxcse2i[byte] & 0xE0) != 0xA0) return kError;
      unit = unit << 5 | (lxcse2i[byte] & 0x1FU);
    }
    return width_of(unit) == width ? unit : kError;
  }

  static size_t store_unit(uint32_t unit, uint8_t* out) {
    const size_t width = width_of(unit);
    for (size_t at = width - 1; at > 0; --at, unit >>= 5) out[at] = lxcsi2e[0xA0 | (unit & 0x1F)];
    out[0] = lxcsi2e[kLeadMarkers[width] | unit];
    return width;
  }

 private:
  static constexpr uint8_t kLeadMarkers[5] = {0, 0, 0xC0, 0xE0, 0xF0};  // by width

  static size_t width_of(uint32_t unit) {
    if (unit < 0x400) return unit < 0xA0 ? 1 : 2;
    return unit < 0x4000 ? 3 : 4;
  }
  static uint32_t decode_unit(ByteSpan character) {
    const uint32_t unit = unit_or_error(character);
    return unit <= 0xFFFF ? unit : kReplacementCharacter;
  }
};

// Four bytes are taken as a pair without a check, and lone surrogates pass both ways.
template <std::endian kOrder>
struct Utf16Codec : UnicodeCodec<Utf16Codec<kOrder>> {
  using Units = Utf16Encoding<kOrder>;

  static uint32_t decode(ByteSpan character) {
    if (character.size() == 2) return Units::unit_at(character.data());
    if (character.size() < 4) return kReplacementCharacter;
    return pack_surrogates(Units::unit_at(character.data()), Units::unit_at(&character[2]));
  }
  static size_t store_unit(uint32_t unit, uint8_t* out) {
    Units::store_unit(out, unit);
    return 2;
  }
};

using BigUtf16Codec = Utf16Codec<std::endian::big>;
using LittleUtf16Codec = Utf16Codec<std::endian::little>;

}  // namespace tessel::text
