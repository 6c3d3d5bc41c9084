// What the seven-bit sets have in common, however they switch between their members.
#pragma once

#include <algorithm>
#include <optional>

#include "convert/loop/element.h"
#include "text/encoding.h"

namespace tessel::convert {

// The first character of `text`, where the active member wants one of `width` bytes behind a single
// shift of `start` bytes, if other bytes than graphic ones break it. Controls and the blank are the
// same in every member. Any other is damage, and gives back the first byte that does not fit.
inline std::optional<Element> decode_misfit(ShiftState state, ByteSpan text, size_t start,
                                            size_t width) {
  const auto is_graphic = [](uint8_t byte) { return byte > ' ' && byte < 0x7F; };
  const ByteSpan bytes = text::prefix(text.subspan(start), width);
  const size_t sound = std::ranges::find_if_not(bytes, is_graphic) - bytes.begin();
  if (sound == bytes.size()) return std::nullopt;
  if (start + sound == 0 && text[0] <= ' ') return Element{Element::kCharacter, 1, state, text[0]};
  const auto damaged = static_cast<uint8_t>(std::max<size_t>(start + sound, 1));
  return Element{Element::kCharacter, damaged, state, kReplacementCharacter};
}

}  // namespace tessel::convert
