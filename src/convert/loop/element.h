// What passes from the decoder to the encoder, and from there to the destination.
#pragma once

#include "convert/form.h"
#include "text/character.h"

namespace tessel::convert {

inline constexpr uint8_t kEscape = 0x1B;

// ESC, SO and SI. A set in the manner of ISO 2022 cannot hold them: a reader would obey them.
constexpr bool is_switch(lxu4char value) {
  return value == kEscape || value == 0x0E || value == 0x0F;
}

// The next thing in a source.
struct Element {
  enum Kind : uint8_t {
    kCharacter,
    kShift,  // a shift byte or an escape sequence
    kCut,    // either of those, with its end missing
    kBadEscape,
    kMissingSet,  // a character of a member whose set cannot be had
  };

  Kind kind;
  uint8_t width = 0;   // in bytes
  ShiftState state;    // of the source, after it
  lxu4char value = 0;  // of a character; U+FFFD when it is not valid or has no mapping
};

// One character as the destination gets it, behind the shift bytes or sequences that it needs.
class Encoded {
 public:
  // The longest is a reference in UTF-16.
  static constexpr size_t kCapacity = 24;

  explicit Encoded(ShiftState start = {}) : state(start) {}

  ByteSpan bytes() const { return {bytes_, size_}; }
  size_t size() const { return size_; }

  void put(uint8_t byte) { bytes_[size_++] = byte; }
  void append(ByteSpan bytes) {
    for (const uint8_t byte : bytes) put(byte);
  }

  ShiftState state;          // of the destination, after it
  bool replaced = false;     // it stands for a character that the destination lacks
  bool substituted = false;  // so it does, but is like it: see text::substitute_for()
  bool missing_set = false;  // as Element::kMissingSet; there are no bytes

 private:
  uint8_t size_ = 0;
  uint8_t bytes_[kCapacity];
};

}  // namespace tessel::convert
