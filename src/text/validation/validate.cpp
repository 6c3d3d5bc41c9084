// The valid prefix of a text, by a lenient and a strict standard.
#include <tesselcore/locale_items.h>
#include <tesselcore/locale_names.h>
#include <tesselcore/text_validation.h>

#include "text/codec.h"
#include "text/cursor.h"
#include "text/outcome.h"
#include "text/string/boundary.h"
#include "text/utf8_runs.h"
#include "text/validation/undefined_bytes.h"
#include "text/validation/unicode_forms.h"

using namespace tessel;
using namespace tessel::text;

namespace {

using Check = CheckedCharacter (*)(ByteSpan text, size_t width);

// Null for a set that is no Unicode form.
Check check_for(const Charset& charset) {
  // UTF-16 is told by its kind, before the id is looked at, so each set of that kind gets the
  // check for its byte order.
  if (charset.kind() == EncodingKind::kBigUtf16) return check_big_utf16;
  if (charset.kind() == EncodingKind::kLittleUtf16) return check_little_utf16;
  switch (charset.id()) {
    case LX_CHARSET_AL32UTF8: return check_utf8;
    case LX_CHARSET_UTF8: return check_cesu8;
    case LX_CHARSET_UTFE: return check_utfe;
    default: return nullptr;
  }
}

struct Verdict {
  size_t bytes = 0;
  size_t units = 0;         // of UTF-16
  bool cut = false;         // it stopped at a character that the end of the text cuts
  bool unmappable = false;  // it stopped at one that a conversion would replace
};

enum class Standard { kLenient, kStrict };

// Stops at the first character that fails; `bytes` and `units` then describe the valid text before
// it. Only the strict standard also stops at noncharacters.
Verdict judge_unicode(const Charset& charset, Check check, ByteSpan text, Standard standard) {
  const AnyEncoding encoding = charset.encoding();
  Verdict verdict;
  for (size_t next_run = 0; verdict.bytes < text.size();) {
    if (charset.kind() == EncodingKind::kUtf8 && verdict.bytes >= next_run) {
      const Utf8Run run = valid_run(charset, text.subspan(verdict.bytes));
      verdict.bytes += run.bytes;
      // A four-byte character is two units and so is counted twice: "a" followed by U+1F600 makes
      // 2 + 1 = 3.
      verdict.units += run.characters + run.four_byte_characters;
      // After a run, characters are checked one by one for a stride before another run is tried.
      // This also keeps the loop moving when a run is empty: next_run is then ahead, and the check
      // below either advances or stops.
      next_run = verdict.bytes + kUtf8RunStride;
      continue;
    }
    const ByteSpan rest = text.subspan(verdict.bytes);
    const size_t width = encoding.width(rest);
    verdict.cut = width == 0;
    if (verdict.cut) break;
    const CheckedCharacter checked = check(rest, width);
    if (checked.width == 0) break;
    if (standard == Standard::kStrict && is_noncharacter(checked.code_point)) break;
    // The checked width can be more than the encoding's: a surrogate pair in UTF8 has a first
    // width of 3 but takes 6 bytes.
    verdict.bytes += checked.width;
    verdict.units += checked.code_point >= kFirstSupplementary ? 2 : 1;
  }
  return verdict;
}

Verdict judge_single_bytes(const Charset& charset, ByteSpan text) {
  const locale::CharsetView set = charset.tables();
  const bool ascii = set.id() == LX_CHARSET_US7ASCII;
  int row = lxcsGetIdxOfInvalidCodeVector(set.id());
  // The rows of ISO 8859 are dropped, so its C1 controls stay valid. In the row of code page 1252,
  // byte 0x81 is bit 1 of 0x02, which is set, so that byte is undefined.
  if (!is_code_page_row(row)) row = -1;
  const auto is_valid = [&](uint8_t byte) {
    if (ascii) return byte < 0x80;
    return set.unicode_of_byte(byte) != kReplacementCharacter && !is_undefined_byte(row, byte);
  };
  // Each byte is one character and one unit, so a single length serves for both counts.
  const size_t length = std::find_if_not(text.begin(), text.end(), is_valid) - text.begin();
  return {length, length};
}

// A character is valid if it maps to Unicode, and that value maps back.
Verdict judge_by_round_trip(const Charset& charset, ByteSpan text) {
  AnyReader reader(charset.encoding(), text);
  size_t units = 0;
  for (ByteSpan character; !(character = reader.peek()).empty(); reader.advance(character)) {
    const uint32_t value = charset.to_unicode(character);
    // The way back need only give some character; its bytes are not compared with the ones read.
    if (value == kReplacementCharacter || charset.from_unicode(value).empty()) {
      return {.bytes = reader.offset(), .units = units, .unmappable = true};
    }
    units += units_in(value);
  }
  // Reading that stopped short of the end without a bad character met one that the text cuts.
  return {reader.offset(), units, !reader.at_end()};
}

// How shift-sensitive text ends. A double-byte run that is never closed is not valid.
struct ShiftedEnd {
  size_t walked = 0;
  bool open = false;
  Extent before_run;              // up to the shift-out byte that opened the last run
  size_t after_single_bytes = 0;  // the end of the last one-byte character
};

// Finds the two places to which a caller may fall back when the last run is open. Take "a",
// shift-out, a double-byte character, shift-in, shift-out and another such character, 8 bytes in
// all: before_run is 5 bytes and 2 characters, while after_single_bytes is 1.
ShiftedEnd walk_shifted(const AnyEncoding& encoding, ByteSpan text) {
  const ShiftBytes shifts = encoding.shift_bytes();
  ShiftedEnd end{.open = encoding.shifted()};
  for (size_t characters = 0; end.walked < text.size();) {
    const uint8_t byte = text[end.walked];
    if (shifts.contains(byte)) {
      // A repeated shift-out inside a run does not move the mark. If the text starts in
      // double-byte mode, the mark stays at 0 until that run closes.
      if (!end.open) end.before_run = {end.walked, characters};
      end.open = byte == shifts.out;
      ++end.walked;
      continue;
    }
    const size_t width = end.open ? shifts.width : 1;
    // Half of a double-byte character is not walked, and the mode stays open.
    if (width > text.size() - end.walked) break;
    end.walked += width;
    ++characters;
    if (!end.open) end.after_single_bytes = end.walked;
  }
  return end;
}

// The lenient verdict, with the NUL that ends a valid text. `unclosed` gives the result for text
// that ends in double-byte mode.
template <typename Unclosed>
size_t judge_leniently(const Charset& charset, bool shifted, ByteSpan all, Ending ending,
                       Unclosed unclosed, lxglo& glo) {
  const size_t nul_width = charset.nul_width();
  const ByteSpan text = before_end(all, nul_width, ending);
  size_t valid = 0;
  if (charset.is_shift_sensitive()) {
    const ShiftedEnd end = walk_shifted(charset.encoding(shifted), text);
    // The bytes walked are recorded here because an open run returns at once, with a smaller
    // result and no NUL.
    valid = note_bytes_read(glo, end.walked);
    if (end.open) return unclosed(end);
  } else if (const Check check = check_for(charset)) {
    valid = judge_unicode(charset, check, text, Standard::kLenient).bytes;
  } else {
    // For other sets only whole characters matter; whether they map to Unicode is not asked.
    valid = whole_length(charset, text);
  }
  // The NUL counts only after text that is valid throughout. "abc" and a NUL give 3 valid bytes of
  // 4, which leaves 1, so the result is 4. When no NUL was looked for, nothing is left over and
  // none is added.
  const bool terminated = valid == text.size() && all.size() - valid >= nul_width;
  return note_bytes_read(glo, valid + (terminated ? nul_width : 0));
}

bool can_be_judged(const Charset& charset, const lxhnd& handle, lxglo& glo) {
  const uint16_t id = charset.id();
  // These sets are judged without the codec and the levels that the others are tested for below.
  if (id == LX_CHARSET_US7ASCII || id == LX_CHARSET_AL32UTF8 || charset.in_units()) return true;
  if (!has_codec(charset.object()) || charset.object().has(locale::kCharsetTabledUtf8))
    return false;
  constexpr ub4 kUnsupportedLevels = 0x4 | 0x8 | 0x10;
  return (lxhdStatus(LX_ITEM_CHARSET, nullptr, handle.charset_slot, &glo) & kUnsupportedLevels) ==
         0;
}

// The kinds of set are tried in order: Unicode forms, single bytes, then the round trip. In
// shift-sensitive text an open run matters only if every character passed; the verdict then falls
// back to the text before that run.
Verdict judge_strictly(const Charset& charset, ByteSpan text) {
  if (const Check check = check_for(charset)) {
    return judge_unicode(charset, check, text, Standard::kStrict);
  }
  if (charset.is_single_byte()) return judge_single_bytes(charset, text);
  const Verdict verdict = judge_by_round_trip(charset, text);
  if (!charset.is_shift_sensitive() || verdict.bytes != text.size()) return verdict;
  const ShiftedEnd end = walk_shifted(charset.encoding(), text);
  return end.open ? Verdict{end.before_run.bytes, end.before_run.characters} : verdict;
}

}  // namespace

// Gives the row for the parts of ISO 8859 too; judge_single_bytes() sorts those out by itself.
sb4 lxcsGetIdxOfInvalidCodeVector(ub2 set_id) {
  const uint16_t* found =
      std::find(kInvalidCodeVectorSets, std::end(kInvalidCodeVectorSets), set_id);
  return found == std::end(kInvalidCodeVectorSets) ? -1 : found - kInvalidCodeVectorSets;
}

size_t lxsVldStr(const void* text, size_t length, ub4 flags, const lxhnd* handle, lxglo* glo) {
  // Empty text returns before the handle is read and leaves the status as it was.
  if (length == 0) return note_bytes_read(*glo, 0);
  const Charset charset(*handle, *glo);
  clear_status(*glo);
  // An open run takes the result back to the last one-byte character, so closed runs after that
  // are given up too. lxoVldStr() goes back only to the start of the open run.
  const auto unclosed = [](const ShiftedEnd& end) { return end.after_single_bytes; };
  const ByteSpan input = input_span(text, length);
  return judge_leniently(charset, false, input, nul_unless_raw(flags, input), unclosed, *glo);
}

size_t lxoVldStr(const lxmcur* cursor, size_t limit, ub4 flags, lxglo* glo) {
  const Charset charset(*cursor->handle, *glo);
  const ByteSpan text = rest_of(*cursor, limit);
  // In a Unicode form a NUL ends the text only if the flags say so; in other sets it does unless
  // they ask for raw text.
  const Ending ending =
      check_for(charset) != nullptr ? nul_if_flagged(flags, text) : nul_unless_raw(flags, text);
  const auto unclosed = [](const ShiftedEnd& end) { return end.before_run.bytes; };
  // The cursor may stand inside a double-byte run, so the walk starts in its mode.
  return judge_leniently(charset, cursor->shifted != 0, text, ending, unclosed, *glo);
}

size_t lxsVldStr2(const void* text, size_t length, ub4 flags, const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  ByteSpan input = input_span(text, length);
  if (nul_if_flagged(flags, input) == Ending::kNul) {
    // The terminator is cut off before judging, so the result never includes it, unlike that of
    // the lenient functions.
    input = input.first(find_terminator(input, charset.nul_width()));
  }
  locale::clear_warning(*glo);
  // Reset before the set is tested, so that a refusal does not leave an old count of units behind.
  results(*glo).lxloccrd = 0;
  // Empty text is accepted in any set, since there is nothing to judge.
  if (!input.empty() && !can_be_judged(charset, *handle, *glo)) {
    return give_up(*glo, LX_STATUS_BAD_CHARSET);
  }
  const Verdict verdict = judge_strictly(charset, input);
  if (verdict.unmappable) locale::note_replacement(*glo);
  // Ill-formed text leaves the status at OK, too; a caller learns of it from a result shorter than
  // the text.
  set_status(*glo, verdict.cut ? LX_STATUS_CUT_CHARACTER : LX_STATUS_OK);
  results(*glo).lxloccrd = verdict.units;
  return note_bytes_read(*glo, verdict.bytes);
}

boolean lxovid(const void* text, const lxhnd* handle, lxglo* glo) {
  const Charset charset(*handle, *glo);
  clear_status(*glo);
  const auto is_sign = [&](ByteSpan character) {
    const uint32_t value = charset.to_unicode(charset.change_form(character, false, true));
    return value == '_' || value == '$' || value == '#';
  };
  // No length is given, so `text` must end in a NUL; reading has no other bound.
  AnyReader reader(charset.encoding(), input_span(text, kUnbounded), Ending::kNul);
  if ((charset.class_of(reader.next()) & LX_CLASS_LETTER) == 0) return 0;
  // The first character must be a letter, while later ones may also be digits or one of the three
  // signs, which are compared by Unicode value so that one test serves every set.
  for (ByteSpan character; !(character = reader.next()).empty();) {
    if ((charset.class_of(character) & LX_CLASS_ALPHANUMERIC) == 0 && !is_sign(character)) return 0;
  }
  // The loop also ends on a character that cannot be read whole, so only a stop at the NUL makes
  // the name valid.
  return reader.at_terminator();
}
