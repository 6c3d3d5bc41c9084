/*
 * Takes over from the inline paths of Output when a character set needs more than a copy of bytes:
 * shift states, units that differ from ASCII, escape sequences, or a text that does not fit.
 * Alphabet fills a table of units once, which writing reads forward and ascii_at() searches
 * backward. Since put_bytes() checks nothing, the room is compared first, and put_unit() closes an
 * open shift before that, because the shift byte takes room too.
 */
#include "runtime/format/output.h"

#include <tesselcore/charset.h>
#include <tesselcore/convert.h>

#include "locale/objects.h"
#include "runtime/arguments/entries.h"
#include "text/charset.h"
#include "text/reader.h"

namespace tessel::runtime {

Alphabet::Alphabet(const lxhnd& language, lxglo* area)
    : unit_size_(has_wide_units(&language) ? 2 : 1) {
  is_ascii_ = locale::text_traits(language).is_ascii_based();
  usable_ = is_ascii_;
  if (is_ascii_) {
    switched_runs_ = switched_runs_of(language, *area);
    return;
  }
  // Unit 0 is never converted and stays zero, so that ascii_at() finds a terminator as 0.
  std::memset(units_, 0, sizeof units_);
  const lxcsobj* ascii = locale::ascii_charset(*area);
  const lxcsobj* own = locale::charset_of(language, *area);
  if (own == nullptr) return;
  const auto convert = [&](uint8_t character) {
    return lxgcnv(units_[character], own, unit_size_, &character, ascii, 1, area) == unit_size_;
  };
  // First, because its unit stands in for the characters that fail below; without it the set stays
  // unusable.
  usable_ = convert('?');
  for (uint8_t character = 1; character < kNotAscii; ++character) {
    if (!convert(character)) std::memcpy(units_[character], unit('?'), unit_size_);
  }
}

int Alphabet::ascii_at(const uint8_t* unit) const {
  if (is_ascii_) return *unit < kNotAscii ? *unit : kNotAscii;
  const auto matches = [&](int ascii) {
    return units_[ascii][0] == unit[0] && (unit_size_ == 1 || units_[ascii][1] == unit[1]);
  };
  if (matches('?')) return '?';  // before those that it stands in for
  int ascii = 0;
  while (ascii < kNotAscii && !matches(ascii)) ++ascii;
  return ascii;
}

bool Output::put_shift_in() {
  if (room() == 0) return false;
  lxmwclose(&cursor_);
  return true;
}

bool Output::put_unit(const uint8_t* unit) {
  const size_t size = alphabet_.unit_size();
  return close_shift() && size <= room() && put_bytes({unit, size});
}

bool Output::put_slowly(std::string_view ascii) {
  for (const uint8_t character : ascii) {
    if (!put_unit(alphabet_.is_ascii() ? &character : alphabet_.unit(character))) return false;
  }
  return true;
}

bool Output::repeat_slowly(char ascii, size_t count) {
  while (count != 0 && put_slowly({&ascii, 1})) --count;
  return count == 0;
}

bool Output::put_character(lxmcur& text) {
  // After a 0, only a character that the end of the text cuts short gets a second try, as plain
  // bytes.
  if (lxoCpChar(&cursor_, room(), &text, LXMCUR_REMAINING(&text), 0, area_) != 0) return true;
  return area_->lxgloloc.lxlocerr == LX_STATUS_CUT_CHARACTER && put_cut_character(text);
}

// Its bytes, in the mode that they are in.
bool Output::put_cut_character(lxmcur& text) {
  const ByteSpan bytes(text.position, LXMCUR_REMAINING(&text));
  const bool shifts = text.shifted != 0 && cursor_.shifted == 0;
  // The shift-out byte needs room as well: one left-over byte takes 2 when a shift has to precede
  // it.
  if (bytes.size() + (shifts ? 1 : 0) > room()) return false;
  if (shifts) {
    put_bytes({&cursor_.handle->shift_out, 1});
    cursor_.shifted = 1;
  }
  text.position += bytes.size();
  return put_bytes(bytes);
}

void Output::put_start(ByteSpan text) {
  if (alphabet_.unit_size() == 2) {
    // The result does not matter, as put_text() returns false after this call anyway.
    put_characters(text);
    return;
  }
  const text::Charset charset(*cursor_.handle, *area_);
  const text::Extent whole = text::with_encoding(charset.encoding(), [&](auto encoding) {
    // Only characters that lie whole within the room are counted, so one that straddles its end is
    // left out.
    return text::measure(encoding, text.first(room()));
  });
  put_bytes(text.first(whole.bytes));
}

bool Output::put_characters(ByteSpan text) {
  if (text.empty()) return true;
  const text::SwitchedRuns& runs = alphabet_.switched_runs();
  if (runs.occur()) {
    const size_t length = text.size() <= room() ? text.size() : runs.whole_within(text, room());
    return put_bytes(text.first(length)) && length == text.size();
  }
  lxmcur input;
  lxmcpen(text.data(), text.size(), &input, cursor_.handle, area_);
  while (!LXMCUR_AT_END(&input)) {
    if (!put_character(input)) return false;
  }
  return true;
}

}  // namespace tessel::runtime
