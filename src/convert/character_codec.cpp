/*
 * Converts one character between its bytes and its Unicode value, each time through a lambda that
 * text::with_codec() calls with a codec for the set.
 */
#include "convert/character_codec.h"

#include "text/codec.h"

namespace tessel::convert {

lxu4char decode_character_of(const lxdcs* set, ByteSpan character) {
  return text::with_codec(set, [&](auto codec) { return codec.decode(character); });
}

Spelling encode_character_of(const lxdcs* set, lxu4char value, uint8_t source_width) {
  bool replaced = false;
  const auto bytes = text::Character::written_by([&](uint8_t* out) {
    return text::with_codec(set, [&](auto codec) {
      const size_t width = codec.encode(value, out);
      // Width 0 means no encoding, so the replacement's width is returned instead.
      replaced = width == 0;
      return replaced ? codec.replace(value, source_width, out) : width;
    });
  });
  return {bytes, replaced};
}

}  // namespace tessel::convert
