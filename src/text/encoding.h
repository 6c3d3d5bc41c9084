// Encoding policies: where one character ends and the next begins. They know nothing else about a
// set; classes and case are in charset.h, Unicode values in codec.h.
//
// Write a loop once, as a template over the policy, and choose the policy outside it:
//
//   const Charset charset(*handle, *glo);
//   return with_encoding(charset.encoding(), [&](auto encoding) {
//     size_t count = 0;
//     for (Reader reader(encoding, text); !reader.next().empty();) ++count;
//     return count;
//   });
//
// AnyEncoding is itself a policy, which decides at each character. Use it directly where one copy
// of the code matters more than a predictable branch.
#pragma once

#include <algorithm>
#include <bit>
#include <concepts>

#include "base/ascii.h"
#include "base/byte_order.h"
#include "base/bytes.h"
#include "base/utf16.h"
#include "locale/format/widths.h"

namespace tessel::text {

// Callers pass all ones for "no limit". These cut such a size to one that cannot wrap an address.
inline constexpr size_t kUnbounded = size_t{1} << 62;

inline ByteSpan input_span(const void* text, size_t length) {
  return byte_span(text, std::min(length, kUnbounded));
}
inline MutableByteSpan output_span(void* buffer, size_t size) {
  return mutable_byte_span(buffer, std::min(size, kUnbounded));
}

// True also for what is left of an unbounded length after part of the text has been read.
constexpr bool is_unbounded(size_t length) { return length > kUnbounded / 2; }

// The first `length` bytes of `text`, or all of it.
inline ByteSpan prefix(ByteSpan text, size_t length) {
  return text.first(std::min(text.size(), length));
}

template <typename E>
concept Encoding = requires(E encoding, const E fixed, ByteSpan text) {
  // The length that the first character of a non-empty text claims, which may exceed the text's.
  { fixed.announced_width(text) } -> std::same_as<size_t>;
  // The same if it is all there; 0 for a cut character and for an empty text.
  { fixed.width(text) } -> std::same_as<size_t>;
  // The bytes of the NUL character, and whether a text begins with it.
  { fixed.nul_width() } -> std::same_as<size_t>;
  { fixed.at_nul(text) } -> std::same_as<bool>;
  // Obeys the shift bytes that a text begins with, and returns how many there are.
  { encoding.pass_shifts(text) } -> std::same_as<size_t>;
  { fixed.shifted() } -> std::same_as<bool>;
};

// What follows from announced_width() and nul_width(), and the defaults of a stateless set.
template <typename Policy>
class EncodingBase {
 public:
  size_t width(ByteSpan text) const {
    if (text.empty()) return 0;
    const size_t width = policy().announced_width(text);
    return width <= text.size() ? width : 0;
  }
  size_t nul_width() const { return 1; }
  bool at_nul(ByteSpan text) const {
    const size_t width = policy().nul_width();
    return text.size() >= width && text[0] == 0 && text[width - 1] == 0;
  }
  size_t pass_shifts(ByteSpan) { return 0; }
  bool shifted() const { return false; }

 private:
  const Policy& policy() const { return static_cast<const Policy&>(*this); }
};

class SingleByteEncoding : public EncodingBase<SingleByteEncoding> {
 public:
  size_t announced_width(ByteSpan) const { return 1; }
};

// The lead byte's entry in the set's class table tells the length.
class TableEncoding : public EncodingBase<TableEncoding> {
 public:
  explicit TableEncoding(const uint16_t* classes) : classes_(classes) {}
  size_t announced_width(ByteSpan text) const { return locale::lead_length(classes_, text[0]); }

 private:
  const uint16_t* classes_;
};

// AL32UTF8 and UTF8: table widths too, but a type of its own for code that can use their form.
class Utf8Encoding : public EncodingBase<Utf8Encoding> {
 public:
  explicit Utf8Encoding(const uint16_t* classes) : classes_(classes) {}
  // A branch lets the processor run ahead, where the table would make each step wait for the last.
  size_t announced_width(ByteSpan text) const {
    return text[0] < 0x80 ? 1 : locale::lead_length(classes_, text[0]);
  }

 private:
  const uint16_t* classes_;
};

// A lead byte followed by a digit begins a four-byte character.
class Gb18030Encoding : public EncodingBase<Gb18030Encoding> {
 public:
  explicit Gb18030Encoding(const uint16_t* classes) : classes_(classes) {}
  size_t announced_width(ByteSpan text) const { return locale::gb18030_length(classes_, text); }

 private:
  const uint16_t* classes_;
};

// A high surrogate takes the next unit with it, whatever that is.
template <std::endian kOrder>
class Utf16Encoding : public EncodingBase<Utf16Encoding<kOrder>> {
 public:
  static uint16_t unit_at(const uint8_t* place) {
    return kOrder == std::endian::big ? load_big<uint16_t>(place) : load<uint16_t>(place);
  }
  static void store_unit(uint8_t* place, uint16_t unit) {
    store<uint16_t>(place, kOrder == std::endian::big ? byte_swapped(unit) : unit);
  }

  size_t announced_width(ByteSpan text) const {
    return text.size() > 1 && is_high_surrogate(unit_at(text.data())) ? 4 : 2;
  }
  size_t nul_width() const { return 2; }
};

using BigUtf16Encoding = Utf16Encoding<std::endian::big>;
using LittleUtf16Encoding = Utf16Encoding<std::endian::little>;

// How a set switches between one-byte and double-byte characters. The default is "it does not".
struct ShiftBytes {
  bool used = false;
  uint8_t in = 0;     // back to one-byte characters
  uint8_t out = 0;    // on to double-byte characters
  uint8_t width = 1;  // of a character after `out`

  bool contains(uint8_t byte) const { return used && (byte == in || byte == out); }
};

// The one policy with a state: the mode that the last shift byte set.
class ShiftEncoding : public EncodingBase<ShiftEncoding> {
 public:
  explicit ShiftEncoding(ShiftBytes bytes, bool shifted = false)
      : bytes_(bytes), shifted_(shifted) {}

  size_t announced_width(ByteSpan) const { return shifted_ ? bytes_.width : 1; }
  size_t pass_shifts(ByteSpan text) {
    size_t count = 0;
    for (; count < text.size() && bytes_.contains(text[count]); ++count) {
      shifted_ = text[count] == bytes_.out;
    }
    return count;
  }
  bool shifted() const { return shifted_; }
  ShiftBytes shift_bytes() const { return bytes_; }

 private:
  ShiftBytes bytes_;
  bool shifted_;
};

enum class EncodingKind : uint8_t {
  kSingleByte,
  kTable,
  kUtf8,
  kGb18030,
  kShift,
  kBigUtf16,
  kLittleUtf16
};

// Whether texts are made of 16-bit units.
constexpr bool is_in_units(EncodingKind kind) {
  return kind == EncodingKind::kBigUtf16 || kind == EncodingKind::kLittleUtf16;
}

// Whether a byte that leads no longer character is one itself: there are no shifts and no units.
constexpr bool is_in_plain_bytes(EncodingKind kind) {
  return kind != EncodingKind::kShift && !is_in_units(kind);
}

// Whether the first byte of a character tells its width.
constexpr bool is_told_by_lead(EncodingKind kind) {
  return kind == EncodingKind::kSingleByte || kind == EncodingKind::kTable ||
         kind == EncodingKind::kUtf8;
}

// Any of the above, decided at run time. Charset::encoding() makes one.
class AnyEncoding : public EncodingBase<AnyEncoding> {
 public:
  AnyEncoding(EncodingKind kind, const uint16_t* classes, ShiftBytes shifts = {},
              bool shifted = false)
      : classes_(classes), shift_(shifts, shifted && shifts.used), kind_(kind) {}

  size_t announced_width(ByteSpan text) const {
    if (kind_ == EncodingKind::kSingleByte) return 1;
    if (kind_ == EncodingKind::kUtf8) return Utf8Encoding(classes_).announced_width(text);
    if (is_told_by_lead(kind_)) return TableEncoding(classes_).announced_width(text);
    if (kind_ == EncodingKind::kGb18030) return Gb18030Encoding(classes_).announced_width(text);
    if (kind_ == EncodingKind::kShift) return shift_.announced_width(text);
    if (kind_ == EncodingKind::kBigUtf16) return BigUtf16Encoding().announced_width(text);
    return LittleUtf16Encoding().announced_width(text);
  }
  size_t nul_width() const { return is_in_units(kind_) ? 2 : 1; }
  size_t pass_shifts(ByteSpan text) { return shift_.pass_shifts(text); }
  bool shifted() const { return shift_.shifted(); }

  EncodingKind kind() const { return kind_; }
  const uint16_t* classes() const { return classes_; }
  ShiftBytes shift_bytes() const { return shift_.shift_bytes(); }

 private:
  const uint16_t* classes_;
  ShiftEncoding shift_;
  EncodingKind kind_;
};

// As AnyEncoding, but 16-bit text goes unit by unit, as the copies and some counts have it.
class UnitwiseEncoding : public EncodingBase<UnitwiseEncoding> {
 public:
  explicit UnitwiseEncoding(const AnyEncoding& any) : any_(any) {}

  size_t announced_width(ByteSpan text) const {
    return nul_width() == 2 ? 2 : any_.announced_width(text);
  }
  size_t nul_width() const { return any_.nul_width(); }
  size_t pass_shifts(ByteSpan text) { return any_.pass_shifts(text); }
  bool shifted() const { return any_.shifted(); }

 private:
  AnyEncoding any_;
};

// Calls `work` with the policy of its own type that `any` stands for.
template <typename Work>
auto with_encoding(const AnyEncoding& any, Work&& work) {
  switch (any.kind()) {
    case EncodingKind::kSingleByte: return work(SingleByteEncoding());
    case EncodingKind::kTable: return work(TableEncoding(any.classes()));
    case EncodingKind::kUtf8: return work(Utf8Encoding(any.classes()));
    case EncodingKind::kGb18030: return work(Gb18030Encoding(any.classes()));
    case EncodingKind::kShift: return work(ShiftEncoding(any.shift_bytes(), any.shifted()));
    case EncodingKind::kBigUtf16: return work(BigUtf16Encoding());
    case EncodingKind::kLittleUtf16: break;
  }
  return work(LittleUtf16Encoding());
}

}  // namespace tessel::text
