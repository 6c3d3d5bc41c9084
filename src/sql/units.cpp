/*
 * Finds where the units of a text begin and end, for the kind of unit chosen when a `Units` is
 * made. Walking forwards, `take` asks for the announced width of the next unit, which the width
 * functions here work out; a width beyond the end of the text marks a cut unit. `measure` counts
 * many units at once, with faster ways for some kinds, while `at_or_after`, `boundary_from` and
 * `last_width` find a position without a full walk where the encoding allows it. Functions that
 * take a `ByteSpan` expect no shift bytes, whereas a `Slice` carries its mode along. The writers
 * at the end use the same units to cut output at a boundary.
 */
#include "sql/units.h"

#include "locale/shortfall.h"
#include "text/string/boundary.h"
#include "text/string/units.h"
#include "text/unicode_codecs.h"

namespace tessel::sql {
namespace {

// Two surrogates of three bytes each in UTF8, and of four bytes each in UTFE.
constexpr size_t kUtf8PairWidth = 6;
constexpr size_t kUtfePairWidth = 8;

// Whether the text begins with the four bytes of U+10000 to U+10FFFF, whatever the set makes of
// them.
bool begins_supplementary_utf8(ByteSpan text) {
  if (text.size() < 4) return false;
  // The first two bytes are compared as one number: F0 90 begins U+10000 and F4 8F the last code
  // points, so F4 90 is already out of range.
  const auto lead = load_big<uint16_t>(text.data());
  return lead >= 0xF090 && lead < 0xF490 && utf8::is_continuation(text[2]) &&
         utf8::is_continuation(text[3]);
}

bool begins_utf8_pair(ByteSpan text) { return !text::Cesu8Codec::leading_pair(text).empty(); }

bool begins_utfe_pair(ByteSpan text) {
  // The size is tested first because `first` must not reach past the end.
  return text.size() >= kUtfePairWidth &&
         is_packed_pair(text::UtfeCodec::decode(text.first(kUtfePairWidth)));
}

}  // namespace

// Complete characters win over code points if both flags are set. Outside Unicode neither flag
// counts, and what is left is a choice between UTF-16 units and characters.
Unit unit_of_flags(const Charset& charset, ub4 flags) {
  if (charset.is_unicode()) {
    if ((flags & LX_UNIT_COMPLETE) != 0) return Unit::kComplete;
    if ((flags & LX_UNIT_CODE_POINT) != 0) return Unit::kCodePoint;
  }
  const bool in_utf16_units = (flags & LX_UNIT_UTF16) != 0 && charset.counts_utf16_units();
  return in_utf16_units ? Unit::kUtf16 : Unit::kCharacter;
}

void Units::load_unicode_data(lxglo& glo) {
  unicode_data_ = lxhci2h(LX_CHARSET_AL16UTF16, &glo);
  if (unicode_data_ != nullptr) return;
  locale::fall_short(glo, LX_STATUS_BAD_CHARSET);
  // `complete_width` passes `unicode_data_` on without a test, so the unit must not stay
  // `kComplete` when it is null.
  unit_ = Unit::kCodePoint;
}

// The text must not be empty. In UTF8, U+1F600 may come as the pair ED A0 BD ED B8 80, which gives
// 6, or as F0 9F 98 80, which gives 4 even if the set announces another width.
size_t Units::code_point_width(ByteSpan text) const {
  if (kind() == EncodingKind::kUtf8 && text[0] < 0x80) return 1;
  if (in_utf16()) return text.size() >= 4 && is_high_surrogate(utf16_unit(text.data())) ? 4 : 2;
  const size_t width = encoding_.announced_width(text);
  if (kind() == EncodingKind::kUtf8) {
    if (begins_supplementary_utf8(text)) return 4;
    return begins_utf8_pair(text) ? kUtf8PairWidth : width;
  }
  const bool may_pair = width == kUtfePairWidth / 2 && charset_->id() == LX_CHARSET_UTFE;
  return may_pair && begins_utfe_pair(text) ? kUtfePairWidth : width;
}

size_t Units::complete_width(ByteSpan text) const {
  // Nothing that attaches to a base character is ASCII.
  if (kind() == EncodingKind::kUtf8 && text.size() > 1 && (text[0] | text[1]) < 0x80) return 1;
  const text::CompleteCharacters complete(*charset_, unicode_data_, /*repeated_jamo=*/!in_utf16());
  text::AnyReader reader(encoding_, text);
  // One more than the text has, so that `width` treats the unit as cut.
  return complete.pass(reader, 1) == 1 ? reader.offset() : text.size() + 1;
}

size_t Units::run_width(ByteSpan text) const {
  const ByteSpan run = text::SwitchedRuns(*charset_).at(text::AnyReader(encoding_, text));
  return run.empty() ? encoding_.announced_width(text) : run.size();
}

// Of a text without shift bytes.
Extent Units::measure(ByteSpan text, size_t most) const {
  if (unit_ == Unit::kByte || (unit_ == Unit::kCharacter && in_utf16())) {
    // The division drops an odd last byte: 5 bytes of UTF-16 are 2 units in 4 bytes.
    const size_t count = std::min(most, text.size() / nul_width());
    return {count * nul_width(), count};
  }
  if (unit_ == Unit::kCharacter) {
    return text::measure_characters(*charset_, text, text::Ending::kLength, most);
  }
  if (unit_ == Unit::kUtf16 && kind() == EncodingKind::kUtf8) {
    return text::measure_utf8(*charset_, text, text::Ending::kLength, /*utf16_units=*/true, most);
  }
  if (unit_ == Unit::kUtf16) {
    text::AnyReader reader(encoding_, text);
    const size_t count = text::pass_utf16_units(*charset_, reader, most);
    return {reader.offset(), count};
  }
  Slice rest{text};
  const size_t count = pass_singly(rest, most);
  return {text.size() - rest.size(), count};
}

// Stops before a cut unit and leaves its bytes in `text`.
size_t Units::pass_singly(Slice& text, size_t most) const {
  size_t count = 0;
  while (count < most && !take(text).empty()) ++count;
  return count;
}

Slice Units::at_or_after(Slice text, size_t offset) const {
  offset = std::min(offset, text.size());
  // With shift bytes the mode at `offset` depends on what comes before it, so those texts are
  // walked from the start, as are complete characters.
  if (!has_shifts() && unit_ != Unit::kComplete) {
    return {text.bytes().subspan(boundary_from(text.bytes(), 0, offset))};
  }
  Slice rest = past_shifts(text);
  while (text.distance_to(rest) < offset) take_even_if_cut(rest);
  return rest;
}

size_t Units::boundary_from(ByteSpan text, size_t known, size_t offset) const {
  if (unit_ == Unit::kByte) return offset;
  if (unit_ == Unit::kRun) {
    while (known < offset) known += run_width(text.subspan(known));
    return std::min(known, text.size());
  }
  if (steps_by_characters() && !in_utf16()) {
    return std::min(text::boundary_from(encoding_, text, known, offset), text.size());
  }
  // Takes the last boundary up to `offset` and, if it falls short, adds the unit there. In UTF-16
  // with "a" and then a surrogate pair, offset 4 finds boundary 2 and returns 2 + 4 = 6. The
  // minimum is for a cut unit, which claims more than is left.
  const size_t last = text::last_boundary(*this, text, known, offset, kUtfePairWidth);
  return last == offset ? last : std::min(last + announced_width(text.subspan(last)), text.size());
}

size_t Units::whole_within(ByteSpan text, size_t room) const {
  if (unit_ == Unit::kByte) return std::min(text.size(), room);
  if (steps_by_characters()) {
    return text::whole_length(*charset_, text::prefix(text, room));
  }
  size_t end = 0;
  // `end` never exceeds `room`, so the subtraction cannot wrap, and `SIZE_MAX` works as no limit.
  // Ends at the first cut unit.
  for (size_t next; (next = width({text.subspan(end)})) != 0 && next <= room - end;) end += next;
  return end;
}

// Meant for texts where `steps_back()` holds and the last unit is whole. The first test gives 0
// for an empty text and keeps the UTF-16 branch from reading before the start.
size_t Units::last_width(ByteSpan text) const {
  if (text.size() <= nul_width()) return text.size();
  if (unit_ == Unit::kByte) return 1;
  const bool pairs = unit_ == Unit::kCodePoint;
  if (in_utf16()) {
    const bool pair = pairs && text.size() >= 4 &&
                      is_high_surrogate(utf16_unit(text.last(4).data())) &&
                      is_low_surrogate(utf16_unit(text.last(2).data()));
    return pair ? 4 : 2;
  }
  if (pairs && text.size() >= kUtf8PairWidth && begins_utf8_pair(text.last(kUtf8PairWidth))) {
    return kUtf8PairWidth;
  }
  // Goes back over continuation bytes to the lead: for C3 A9 it stops at C3 and returns 2.
  size_t start = text.size() - 1;
  while (start > 0 && utf8::is_continuation(text[start])) --start;
  return text.size() - start;
}

bool put_cut_bytes(text::TextWriter& writer, Slice bytes) {
  if (bytes.empty()) return true;
  // One byte if the writer has to change mode first, and one to shift back in after double-byte
  // text. A single shifted byte after single-byte text thus needs room for 3.
  const size_t shift_bytes =
      (writer.shifted() != bytes.shifted() ? 1 : 0) + (bytes.shifted() ? 1 : 0);
  if (bytes.size() + shift_bytes > writer.room()) return false;
  writer.shift_to(bytes.shifted());
  return writer.append(bytes.bytes());
}

bool put_text(text::TextWriter& writer, const Units& units, Slice text) {
  if (!units.has_shifts()) {
    if (writer.append(text.bytes())) return true;
    writer.append(text.bytes().first(units.whole_within(text.bytes(), writer.room())));
    return false;
  }
  for (ByteSpan character; !(character = units.take(text)).empty();) {
    if (!writer.put(character)) return false;
  }
  // The loop also ends at a cut character, and its bytes are then all that `text` still holds.
  return put_cut_bytes(writer, text);
}

size_t without_cut_run(const void* out, size_t written, const lxhnd& handle, lxglo& glo) {
  // With another status the output was not cut, so its length stands.
  if (locale::status(glo) != LX_STATUS_OUTPUT_TOO_SMALL) return written;
  const text::SwitchedRuns runs(Charset(handle, glo));
  return runs.occur() ? runs.whole_within(byte_span(out, written), written) : written;
}

}  // namespace tessel::sql
