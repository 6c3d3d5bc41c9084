// Length semantics: walking a text in the units that a SQL function counts.
//
//   const Units units(charset, Unit::kCodePoint, glo);
//   Slice rest = units.open(text);
//   units.pass(rest, 2);                      // over two code points
//   const ByteSpan third = units.take(rest);
#pragma once

#include <tesselcore/sql_status.h>

#include "text/charset.h"
#include "text/string/pattern.h"
#include "text/switched_runs.h"
#include "text/writer.h"

namespace tessel::sql {

using text::Charset;
using text::EncodingKind;
using text::Extent;
using text::Match;

enum class Unit : uint8_t {
  kByte,
  kCharacter,  // as the set delimits them, but in UTF-16 one 16-bit unit
  kUtf16,      // steps by characters, and counts a supplementary one as two
  kCodePoint,
  kComplete,  // a base character with its combining marks
  kRun,       // a character, or all that escape sequences switch away from ASCII (switched_runs.h)
};

// What the LX_UNIT_* flags come to in a set.
Unit unit_of_flags(const Charset& charset, ub4 flags);

// Whether escape sequences switch the set. No collation has weights for its text.
inline bool has_switched_runs(const Charset& charset) {
  return text::SwitchedRuns(charset).occur();
}

// Characters as the set delimits them; but what escape sequences switch stays whole, since it would
// garble a text to take it apart.
inline Unit whole_unit(const Charset& charset) {
  return has_switched_runs(charset) ? Unit::kRun : Unit::kCharacter;
}

// The same with the surrogate pairs of UTF-16 kept together.
inline Unit unsplit_unit(const Charset& charset) {
  return charset.in_units() ? Unit::kCodePoint : whole_unit(charset);
}

// Characters as a collation weighs them, with the pairs of UTF8 and UTFE kept together too.
inline Unit weighed_unit(const Charset& charset) {
  const bool has_pairs = charset.id() == LX_CHARSET_UTF8 || charset.id() == LX_CHARSET_UTFE;
  return has_pairs ? Unit::kCodePoint : unsplit_unit(charset);
}

// Part of a text, from a character on, and the mode of that character. Small enough to be handed
// over in registers.
class Slice {
 public:
  Slice() = default;
  Slice(ByteSpan bytes, bool shifted = false)  // implicit: most texts have no modes
      : start_(bytes.data()), size_and_mode_(bytes.size() << 1 | (shifted ? 1 : 0)) {}

  ByteSpan bytes() const { return {start_, size()}; }
  bool shifted() const { return (size_and_mode_ & 1) != 0; }

  bool empty() const { return size() == 0; }
  size_t size() const { return size_and_mode_ >> 1; }
  Slice first(size_t length) const { return {text::prefix(bytes(), length), shifted()}; }
  // Without the first `length` bytes, and still in the same mode.
  Slice from(size_t length) const { return {bytes().subspan(length), shifted()}; }
  // The bytes from here to the start of a later slice of the same text.
  size_t distance_to(Slice later) const { return later.start_ - start_; }

 private:
  const uint8_t* start_ = nullptr;
  size_t size_and_mode_ = 0;
};

class Units {
 public:
  // The charset must outlive this. Without the Unicode data, which is a shortfall, complete
  // characters are code points.
  Units(const Charset& charset, Unit unit, lxglo& glo)
      : encoding_(charset.encoding()), charset_(&charset), unit_(unit) {
    if (unit == Unit::kByte || charset.is_single_byte()) *this = bytes();
    if (unit_ == Unit::kComplete) load_unicode_data(glo);
  }
  // These two need no character set.
  static Units bytes() { return {EncodingKind::kSingleByte, Unit::kByte}; }
  static Units big_utf16_code_points() { return {EncodingKind::kBigUtf16, Unit::kCodePoint}; }

  Unit unit() const { return unit_; }
  EncodingKind kind() const { return encoding_.kind(); }
  bool in_utf16() const { return encoding_.nul_width() == 2; }
  bool has_shifts() const { return kind() == EncodingKind::kShift; }
  text::ShiftBytes shift_bytes() const { return encoding_.shift_bytes(); }
  uint16_t utf16_unit(const uint8_t* place) const {
    return kind() == EncodingKind::kBigUtf16 ? load_big<uint16_t>(place) : load<uint16_t>(place);
  }

  // Forwards. Shift bytes are passed as soon as they come next.

  Slice open(ByteSpan text) const { return past_shifts({text}); }

  // Of the first unit; 0 at the end and for one that is cut.
  size_t width(Slice text) const {
    if (text.empty()) return 0;
    const size_t width = text.shifted() ? shift_bytes().width : announced_width(text.bytes());
    return width <= text.size() ? width : 0;
  }
  // Passes the first unit and returns it; empty where width() is 0. Inlined, so that the text can
  // stay in registers.
  [[gnu::always_inline]] ByteSpan take(Slice& text) const {
    const ByteSpan unit = text.bytes().first(width(text));
    text = past_shifts(text.from(unit.size()));
    return unit;
  }
  // The same, but the bytes of a cut unit count as one.
  ByteSpan take_even_if_cut(Slice& text) const {
    const ByteSpan unit = take(text);
    if (!unit.empty()) return unit;
    const ByteSpan rest = text.bytes();
    text = text.from(rest.size());
    return rest;
  }
  // Passes at most `most` units, and returns how many.
  size_t pass(Slice& text, size_t most) const {
    if (!has_shifts()) {
      const Extent passed = measure(text.bytes(), most);
      text = text.from(passed.bytes);
      return passed.characters;
    }
    Slice rest = text;
    const size_t count = pass_singly(rest, most);
    text = rest;
    return count;
  }
  size_t count(Slice text) const { return pass(text, SIZE_MAX); }
  // What follows the first `length` bytes, which are whole characters.
  Slice after(Slice text, size_t length) const {
    return has_shifts() ? at_or_after(text, length) : Slice{text.bytes().subspan(length)};
  }
  // From the first unit that starts at or after `offset`.
  Slice at_or_after(Slice text, size_t offset) const;

  // In a text without shift bytes.

  // The same as an offset, given that a unit starts at `known`. It seldom has to walk from there.
  size_t boundary_from(ByteSpan text, size_t known, size_t offset) const;
  // The bytes of the whole units that lie within the first `room`.
  size_t whole_within(ByteSpan text, size_t room) const;

  // Whether the last unit of a text can be found from its end, and if so its bytes.
  bool steps_back() const {
    if (unit_ == Unit::kComplete) return false;
    return unit_ == Unit::kByte || kind() == EncodingKind::kUtf8 || in_utf16();
  }
  size_t last_width(ByteSpan text) const;

  // Outside double-byte mode, the bytes that the first unit of a text claims.
  size_t announced_width(ByteSpan text) const {
    if (unit_ == Unit::kByte) return 1;
    if (unit_ == Unit::kCodePoint) return code_point_width(text);
    if (unit_ == Unit::kComplete) return complete_width(text);
    if (unit_ == Unit::kRun) return run_width(text);
    return in_utf16() ? 2 : encoding_.announced_width(text);
  }
  size_t nul_width() const { return encoding_.nul_width(); }

 private:
  Units(EncodingKind kind, Unit unit) : encoding_(kind, nullptr), unit_(unit) {}

  bool steps_by_characters() const { return unit_ == Unit::kCharacter || unit_ == Unit::kUtf16; }
  Slice past_shifts(Slice text) const {
    if (!has_shifts()) return text;
    text::ShiftEncoding shifts(shift_bytes(), text.shifted());
    const size_t count = shifts.pass_shifts(text.bytes());
    return {text.bytes().subspan(count), shifts.shifted()};
  }
  void load_unicode_data(lxglo& glo);
  Extent measure(ByteSpan text, size_t most) const;
  size_t pass_singly(Slice& text, size_t most) const;
  size_t code_point_width(ByteSpan text) const;
  size_t complete_width(ByteSpan text) const;
  size_t run_width(ByteSpan text) const;

  text::AnyEncoding encoding_;
  const Charset* charset_ = nullptr;
  const lxdcs* unicode_data_ = nullptr;
  Unit unit_;
};

// Whether two units are the same. Most that differ do so in their last byte.
inline bool same_unit(ByteSpan a, ByteSpan b) {
  if (a.size() != b.size() || a.empty() || a.back() != b.back()) return false;
  return a.size() == 1 || same_bytes(a, b);
}

// Writes a unit, with the shift byte that it calls for, if all of it fits.
inline bool put_unit(text::TextWriter& writer, const Units& units, ByteSpan unit) {
  return units.unit() == Unit::kRun ? writer.append(unit) : writer.put(unit);
}

// Writes damaged bytes as they are, in the mode that they have in their text, if all of them fit
// together with the shift-in byte that they then need.
bool put_cut_bytes(text::TextWriter& writer, Slice bytes);

// Writes the whole units of `text` that fit, and returns whether there was room for all. If so, a
// cut last character keeps its bytes.
bool put_text(text::TextWriter& writer, const Units& units, Slice text);

// The length of an output whose area's status may say that it was cut, without what escape
// sequences switch if the cut is in there. What a caller puts after it would be misread.
size_t without_cut_run(const void* out, size_t written, const lxhnd& handle, lxglo& glo);

}  // namespace tessel::sql
