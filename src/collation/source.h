// A text as Unicode values, whatever holds it: bytes of a character set, UTF-16 or wide characters.
// Every engine reads through it, so each exists once for all three.
//
//   Source source(charset, text);
//   for (Decoded next; (next = source.peek()).width != 0; source.advance(next)) weigh(next.value);
//
// It is a small value: copy it to look ahead. Offsets are in bytes. A cut character ends the text.
#pragma once

#include <utility>

#include "base/common_prefix.h"
#include "text/charset.h"
#include "text/reader.h"
#include "text/unicode_codecs.h"

namespace tessel::collation {

using text::Decoded;

// The last character boundary at or before the end of some UTF-8. A lead byte takes the bytes that
// it announces, whatever they are; so even in malformed text a place is a boundary if none of the
// three bytes before it announces a character across it.
inline size_t utf8_boundary(ByteSpan before) {
  size_t end = before.size();
  // Near the start a byte is read twice, which is harmless and spares branches that no processor
  // could predict.
  const auto byte_at = [&](size_t distance) { return before[end - std::min(end, distance)]; };
  while (end != 0) {
    if (byte_at(1) >= 0xC0) {
      end -= 1;
    } else if (byte_at(2) >= 0xE0) {
      end -= 2;
    } else if (byte_at(3) >= 0xF0) {
      end -= 3;
    } else {
      return end;
    }
  }
  return 0;
}

class Source {
 public:
  enum class Form : uint8_t { kSingleByte, kUtf8, kBigUnits, kMachineUnits, kWide, kShift, kOther };

  // `charset` must outlive it.
  Source(const text::Charset& charset, ByteSpan text, bool shifted = false)
      : Source(form_of(charset), &charset, text) {
    byte_values_ = charset.tables().unicode_table();
    if (form_ == Form::kSingleByte) {
      direct_bytes_ = 0x100;
    } else if (charset.kind() == text::EncodingKind::kUtf8) {
      direct_bytes_ = 0x80;
    } else if (form_ == Form::kShift) {
      seek(0, shifted);
    }
  }
  explicit Source(std::span<const lxuchar> units)
      : Source(Form::kMachineUnits, nullptr, byte_span(units.data(), units.size_bytes())) {}
  Source(const text::Charset& charset, std::span<const lxwchar> characters)
      : Source(Form::kWide, &charset, byte_span(characters.data(), characters.size_bytes())) {}

  Decoded peek() const {
    const size_t left = end_ - position_;
    if (left == 0) return {};
    const uint8_t lead = *position_;
    if (lead < direct_bytes_) return {byte_values_[lead], 1};
    if (form_ == Form::kUtf8) {
      // Not read_short_utf8(): stopping below the surrogates' lead byte spares a test of the value.
      if (lead - 0xC2U < 0x1E && left >= 2) return {text::Cesu8Codec::decode_two(position_), 2};
      if (lead - 0xE0U < 0x0D && left >= 3) return {text::Cesu8Codec::decode_three(position_), 3};
    }
    return decode(form_, charset_, shifted_, rest());
  }
  void advance(Decoded character) {
    position_ += character.width;
    if (form_ == Form::kShift) pass_shifts();
  }
  bool at_end() const { return peek().width == 0; }

  Form form() const { return form_; }
  bool has_charset() const { return charset_ != nullptr; }
  bool shifted() const { return shifted_; }
  size_t offset() const { return position_ - start_; }
  size_t size() const { return end_ - start_; }
  ByteSpan bytes() const { return {start_, end_}; }
  ByteSpan rest() const { return {position_, end_}; }

  // To a character boundary at which the mode is `shifted`.
  void seek(size_t offset, bool shifted = false) {
    position_ = start_ + offset;
    shifted_ = shifted && form_ == Form::kShift;
    if (form_ == Form::kShift) pass_shifts();
  }
  Source at(size_t offset) const {
    Source moved = *this;
    moved.seek(offset);
    return moved;
  }
  // The text from the position on, as one of its own.
  Source remainder() const {
    Source tail = *this;
    tail.start_ = position_;
    return tail;
  }

  // The text that ends at `offset`, which is not before the position.
  Source up_to(size_t offset) const {
    Source head = *this;
    head.end_ = start_ + offset;
    return head;
  }

  // Whether characters can be told apart without reading from the start.
  bool can_step_back() const { return form_ <= Form::kMachineUnits; }
  // For such a text: the last character boundary that is not after `offset`.
  size_t boundary_at(size_t offset) const {
    if (offset == 0 || form_ == Form::kSingleByte) return offset;
    return find_boundary(form_, bytes().first(offset));
  }

 private:
  Source(Form form, const text::Charset* charset, ByteSpan text)
      : start_(text.data()),
        position_(start_),
        end_(start_ + text.size()),
        charset_(charset),
        form_(form) {}

  static Form form_of(const text::Charset& charset) {
    if (charset.id() == LX_CHARSET_AL32UTF8) return Form::kUtf8;
    // Only a converter could tell the characters apart.
    if (charset.object().has(locale::kCharsetEscapeSwitched)) return Form::kSingleByte;
    switch (charset.kind()) {
      case text::EncodingKind::kSingleByte: return Form::kSingleByte;
      case text::EncodingKind::kBigUtf16: return Form::kBigUnits;
      case text::EncodingKind::kLittleUtf16: return Form::kMachineUnits;
      case text::EncodingKind::kShift: return Form::kShift;
      default: return Form::kOther;
    }
  }

  // Static, so that a Source whose address nothing takes can live in registers.
  static Decoded decode(Form form, const text::Charset* charset, bool shifted, ByteSpan text);
  static size_t find_boundary(Form form, ByteSpan before);

  void pass_shifts() {
    text::ShiftEncoding encoding(charset_->shift_bytes(), shifted_);
    position_ += encoding.pass_shifts(rest());
    shifted_ = encoding.shifted();
  }

  const uint8_t* start_;
  const uint8_t* position_;
  const uint8_t* end_;
  const text::Charset* charset_;
  const uint16_t* byte_values_ = nullptr;
  uint16_t direct_bytes_ = 0;  // those below it are characters by themselves, wherever they stand
  Form form_;
  bool shifted_ = false;
};

// A character boundary of both texts before which they are the same: the last, if it is cheap to
// find, else 0.
inline size_t common_characters(const Source& a, const Source& b) {
  return a.can_step_back() ? a.boundary_at(common_prefix(a.bytes(), b.bytes())) : 0;
}

inline bool are_identical(const Source& a, const Source& b) {
  return a.shifted() == b.shifted() && same_bytes(a.rest(), b.rest());
}

}  // namespace tessel::collation
