// UNISTR and ASCIISTR: to and from text in which "\XXXX" stands for a UTF-16 unit.
#include <tesselcore/convert.h>
#include <tesselcore/sql_conversion.h>

#include <array>

#include "base/byte_writer.h"
#include "locale/handle/texts.h"
#include "sql/damage.h"
#include "sql/units.h"
#include "text/codec.h"
#include "text/numeral/digits.h"

using namespace tessel;
using namespace tessel::sql;

namespace {

constexpr uint8_t kBackslash = 0x5C;
constexpr size_t kEscapeDigits = 4;

// The set that an id names, or for 0 the handle's. Null, with both statuses, for another id.
const lxdcs* national_charset(ub4 id, const lxhnd* handle, lxkstatus* status, lxglo& glo) {
  const lxdcs* set = nullptr;
  if (id == 0) set = lxhdtchid(handle, &glo);
  if (id == LX_CHARSET_UTF8 || id == LX_CHARSET_AL16UTF16)
    set = lxhci2h(static_cast<ub2>(id), &glo);
  // A known id whose set could not be loaded ends in the same failure as an unknown one, since
  // both leave `set` null.
  if (set != nullptr) return set;
  report(status, LXK_STATUS_BAD_CHARSET);
  return locale::fail<const lxdcs*>(glo, LXK_AREA_UNSUPPORTED_CHARSET);
}

// Turns a text with escapes into the target set by alternating two steps: the run before the next
// backslash goes through the converter, then the escape is written as a UTF-16 unit. `convert` is
// to be called once, and `written` and `report_runs` after it, because they read what the steps
// have added up in `writer_`, `characters_`, `replaced_` and `cut_`. The source charset is held by
// reference and has to outlive the object.
class Unescaper {
 public:
  // Outside Unicode a trail byte can equal the backslash, as 0x5C does in Shift-JIS, so there the
  // search has to step by whole units. Stepping by bytes is kept for sets where
  // `is_unicode_in_bytes()` holds.
  Unescaper(const Charset& source, const lxdcs* target, MutableByteSpan out, lxglo& glo)
      : source_(source),
        backslash_(text::syntax_character(source, '\\')),
        units_(source, source.is_unicode_in_bytes() ? Unit::kByte : whole_unit(source), glo),
        target_(target),
        writer_(out.data(), out.size()),
        glo_(glo) {}

  // For "ab\0041c" the first round writes "ab" and the unit 0x0041, and the second writes "c",
  // which is all that is left, and returns. A text that ends right after an escape gets one more
  // round with an empty run. A lone backslash at the end leaves nothing to read as digits and
  // gives the bad-escape status, with the output before it kept.
  lxkstatus convert(ByteSpan text) {
    while (true) {
      const ByteSpan run = text.first(length_of_run(text));
      if (!put_run(run)) return LXK_STATUS_CUT;
      if (run.size() == text.size()) return LXK_STATUS_OK;
      text = text.subspan(run.size() + source_.nul_width());
      const std::optional<uint16_t> unit = take_escaped_unit(text);
      if (!unit) return LXK_STATUS_BAD_UNISTR;
      // `put_character` gets `text` by reference because it may consume a second escape, the low
      // half of a pair. Targets that can store a half by itself need no such look ahead.
      const bool fits = target_holds_units() ? put_unit(*unit) : put_character(*unit, text);
      if (!fits) return LXK_STATUS_CUT;
    }
  }

  Extent written() const { return {writer_.size(), characters_}; }

  // Each run clears what the conversion of the one before it has reported.
  void report_runs() const {
    if (replaced_) locale::note_replacement(glo_);
    if (cut_) locale::set_status(glo_, LX_STATUS_CUT_CHARACTER);
  }

 private:
  bool is_backslash(ByteSpan unit) const { return same_unit(unit, backslash_); }

  // The bytes before the first backslash.
  size_t length_of_run(ByteSpan text) const {
    Slice rest = units_.open(text);
    for (ByteSpan unit; !(unit = units_.take(rest)).empty();) {
      if (is_backslash(unit)) return unit.data() - text.data();
    }
    return text.size();
  }

  // Takes what follows a backslash: another one, or four digits.
  std::optional<uint16_t> take_escaped_unit(ByteSpan& text) const {
    const size_t width = source_.nul_width();
    if (is_backslash(text::prefix(text, width))) {
      text = text.subspan(width);
      return kBackslash;
    }
    if (text.size() < kEscapeDigits * width) return std::nullopt;
    const ByteSpan digits = text.first(kEscapeDigits * width);
    text = text.subspan(digits.size());
    return text::read_hex_field(source_, digits);
  }

  // An empty run, or one of nothing but shift bytes, succeeds without the converter. Otherwise a
  // text whose last escape exactly fills the buffer would be reported as cut, since
  // `put_converted` fails when there is no room.
  bool put_run(ByteSpan run) {
    return units_.open(run).empty() || put_converted(run, source_.object().object());
  }

  bool put_converted(ByteSpan run, const lxdcs* set) {
    if (writer_.room() == 0) return false;
    const size_t size = locale::convert_at_any_address(writer_.position(), target_, writer_.room(),
                                                       run.data(), set, run.size(), glo_);
    // What follows, or the next text, would be read in the set that this run switched to.
    if (locale::status(glo_) == LX_STATUS_NO_ROOM_TO_RETURN) return false;
    // What fitted is counted before the check for a full buffer, so a cut run still contributes
    // its bytes and characters. The status tested above returns earlier, and the output of that
    // run is then not counted at all.
    writer_.advance(size);
    characters_ += locale::results(glo_).lxloccwr;
    replaced_ |= locale::replaced(glo_);
    if (locale::status(glo_) == LX_STATUS_OUTPUT_TOO_SMALL) return false;
    cut_ |= locale::results(glo_).lxlocbrd < run.size();  // not every set has a status for it
    return true;
  }

  // Whether the target can hold each half of a surrogate pair by itself.
  bool target_holds_units() const {
    switch (target_->lxdcsid) {
      case LX_CHARSET_UTF8:
      case LX_CHARSET_AL16UTF16:
      case LX_CHARSET_UTF16:
      case LX_CHARSET_AL16UTF16LE: return true;
      default: return false;
    }
  }

  // Takes from `text` the escape of a low surrogate that completes `unit`.
  bool put_character(uint16_t unit, ByteSpan& text) {
    // Without data files there is only the built-in set, in the machine's order.
    const lxdcs* standard = lxhci2h(LX_CHARSET_AL16UTF16, &glo_);
    const auto store =
        standard != nullptr ? text::BigUtf16Codec::store_unit : text::LittleUtf16Codec::store_unit;
    std::array<uint8_t, 4> units;
    size_t size = store(unit, units.data());
    const size_t width = source_.nul_width();
    // For \D83D\DE00 both halves are stored, and the converter sees the four bytes of U+1F600 at
    // once; converted one by one, neither half would be a character.
    if (is_high_surrogate(unit) && is_backslash(text::prefix(text, width))) {
      ByteSpan rest = text.subspan(width);
      // Reads ahead in a copy. In \D83D\0041 the second escape is no low surrogate, so `text`
      // stays before it and the next round of `convert` handles it. A malformed second escape is
      // likewise left for that round to report.
      const std::optional<uint16_t> low = take_escaped_unit(rest);
      if (low && is_low_surrogate(*low)) {
        size += store(*low, &units[size]);
        text = rest;
      }
    }
    // The set named here has to match the byte order that `store` was chosen for, or the converter
    // would read swapped bytes.
    return put_converted(ByteSpan(units).first(size),
                         standard != nullptr ? standard : lxhci2h(LX_CHARSET_UTF16, &glo_));
  }

  // Stores one unit without looking at its neighbours, so a surrogate pair arrives as two calls
  // and counts as two characters. In UTF8 each half becomes a three-byte sequence. The two
  // little-endian sets share the default case.
  bool put_unit(uint16_t unit) {
    const text::Character character = text::Character::written_by([&](uint8_t* out) {
      switch (target_->lxdcsid) {
        case LX_CHARSET_AL16UTF16: return text::BigUtf16Codec::store_unit(unit, out);
        case LX_CHARSET_UTF8: return text::Cesu8Codec::store_unit(unit, out);
        default: return text::LittleUtf16Codec::store_unit(unit, out);
      }
    });
    if (!writer_.put(character)) return false;
    ++characters_;
    return true;
  }

  const Charset& source_;
  const text::Character backslash_;
  const Units units_;
  const lxdcs* target_;
  text::TextWriter writer_;
  lxglo& glo_;
  size_t characters_ = 0;
  bool replaced_ = false;
  bool cut_ = false;
};

bool put_escape(ByteWriter& writer, uint16_t unit) {
  char escape[1 + kEscapeDigits] = {kBackslash};
  ascii::fill_hex(std::span(escape).subspan(1), unit);
  return writer.append(byte_span(escape, sizeof escape));
}

// Returns the area's status.
ub4 escape_text(ByteWriter& writer, const Charset& source, ByteSpan text) {
  const bool holds_ascii = source.object().has(locale::kCharsetAsciiBased);
  const bool has_values = text::has_codec(source.object());
  text::Reader reader(source.unitwise(), text);
  const text::SwitchedRuns runs(source);  // only a converter could tell their characters
  const auto meets_run = [&] {
    return runs.occur() && !runs.at({source.encoding(), reader.rest()}).empty();
  };
  while (!reader.at_end() && !meets_run()) {
    ByteSpan character = reader.peek();
    const bool is_ascii = holds_ascii && character.size() == 1 && character[0] < 0x80;
    if (!is_ascii && !has_values) return LXK_AREA_UNSUPPORTED_CHARSET;
    uint32_t value = kReplacementCharacter;
    if (!character.empty()) value = is_ascii ? character[0] : source.to_unicode(character);
    // The replacement value stands for a character that could not be read or has no mapping.
    // `malformed_character` then decides how many bytes to pass; if it returns none, the text ends
    // in a cut character.
    if (value == kReplacementCharacter) character = malformed_character(source, reader);
    if (character.empty()) return LX_STATUS_CUT_CHARACTER;
    reader.advance(character);
    // A packed pair has the high surrogate in its upper 16 bits: 0xD83DDE00 becomes \D83D and then
    // \DE00. The result is not needed here, because the second escape is just as long and fails
    // too where the first did not fit.
    if (is_packed_pair(value)) put_escape(writer, value >> 16);
    // The backslash is itself escaped, as \005C, so that a reader of the output cannot take it for
    // the start of an escape.
    const bool plain = value < 0x80 && value != kBackslash;
    if (!(plain ? writer.put(value) : put_escape(writer, value & 0xFFFF))) {
      return LX_STATUS_OUTPUT_TOO_SMALL;
    }
  }
  // The loop ends at a switched run as well as at the end of the text, and this tells the two
  // apart.
  if (meets_run()) return LXK_AREA_UNSUPPORTED_CHARSET;
  return LX_STATUS_OK;
}

}  // namespace

size_t lxkUnistr(void* out, size_t capacity, const void* text, size_t length, ub4 charset_id,
                 lxkstatus* status, const lxhnd* handle, const lxhnd* national_handle, lxglo* glo) {
  locale::set_status(*glo, LX_STATUS_OK);
  locale::results(*glo).lxloccwr = 0;
  if (text == nullptr || length == 0) return 0;
  if (out == nullptr || capacity == 0) {
    report_cut(*glo, status);
    return 0;
  }
  const lxdcs* target = national_charset(charset_id, national_handle, status, *glo);
  if (target == nullptr) return 0;

  const Charset source(*handle, *glo);
  Unescaper unescaper(source, target, text::output_span(out, capacity), *glo);
  // The caller may be converting a text in pieces with the same area.
  const lxgst text_in_pieces = locale::results(*glo).lxlocnst;
  const lxkstatus outcome = unescaper.convert(byte_span(text, length));
  locale::results(*glo).lxlocnst = text_in_pieces;
  // Has to follow `convert`, as each conversion inside it overwrites the area's status.
  unescaper.report_runs();
  if (outcome == LXK_STATUS_CUT) report_cut(*glo);
  if (outcome != LXK_STATUS_OK) report(status, outcome);
  // The cast keeps the low 16 bits of the count; the byte count returned is not narrowed.
  locale::results(*glo).lxloccwr = static_cast<uint16_t>(unescaper.written().characters);
  return unescaper.written().bytes;
}

sb8 lxkAsciistr(void* out, size_t capacity, const void* text, size_t length, ub4 charset_id,
                lxkstatus* status, const lxhnd* handle, lxglo* glo) {
  if (out == nullptr) return locale::fail<sb8>(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  ByteWriter writer(text::output_span(out, capacity));
  // Terminated at once, so that the early returns below leave an empty string.
  if (capacity != 0) writer.terminate();
  if (text == nullptr) return 0;
  const lxdcs* set = national_charset(charset_id, handle, status, *glo);
  if (set == nullptr) return 0;
  const ub4 outcome = escape_text(writer, Charset(set, glo), byte_span(text, length));
  // A failure still returns the length of what was written before it.
  if (outcome != LX_STATUS_OK) locale::set_status(*glo, outcome);
  return static_cast<sb8>(writer.size());
}
