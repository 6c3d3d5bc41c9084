// Writing at an output cursor in any character set, within a limit.
//
//   Output out(alphabet, cursor, room, area);
//   if (!out.put("0x") || !out.put_text(name)) return LSF_OUTPUT_FULL;
#pragma once

#include <tesselcore/locale_handle.h>
#include <tesselcore/text_cursor.h>

#include <algorithm>

#include "base/byte_order.h"
#include "base/bytes.h"
#include "locale/objects.h"
#include "text/switched_runs.h"

namespace tessel::runtime {

// How a character set writes the ASCII characters: as they are, or as other units of one or two
// bytes.
class Alphabet {
 public:
  static constexpr int kNotAscii = 0x80;

  Alphabet() = default;
  Alphabet(const lxhnd& language, lxglo* area);

  // False when the set could not be converted to.
  bool is_usable() const { return usable_; }
  bool is_ascii() const { return is_ascii_; }
  // What escape sequences switch; there a byte is no character, and one may be a '%'.
  const text::SwitchedRuns& switched_runs() const { return switched_runs_; }
  size_t unit_size() const { return unit_size_; }

  // The bytes of a character; those of '?' if the set lacks it.
  const uint8_t* unit(uint8_t ascii) const { return units_[ascii < kNotAscii ? ascii : '?']; }
  // The ASCII character of a unit, or kNotAscii.
  int ascii_at(const uint8_t* unit) const;

 private:
  bool usable_ = false;
  bool is_ascii_ = false;
  uint8_t unit_size_ = 1;
  text::SwitchedRuns switched_runs_;
  alignas(2) uint8_t units_[kNotAscii][2];  // unless is_ascii_; UTF16 needs the alignment
};

inline lxmcur output_cursor(void* buffer, const lxhnd& language) {
  auto* start = static_cast<uint8_t*>(buffer);
  return {.single_byte = locale::text_traits(language).is_single_byte(),
          .shift_sensitive = locale::text_traits(language).is_shift_sensitive(),
          .position = start,
          .handle = &language,
          .start = start,
          .length = LX_UNBOUNDED,
          .writing = 1};
}

// Each operation writes as many whole characters as fit, and returns whether all did.
class Output {
 public:
  Output(const Alphabet& alphabet, lxmcur& cursor, size_t room, lxglo* area)
      : alphabet_(alphabet), cursor_(cursor), start_(cursor.position), limit_(room), area_(area) {}

  const Alphabet& alphabet() const { return alphabet_; }
  const lxhnd& language() const { return *cursor_.handle; }
  lxglo* area() const { return area_; }
  size_t size() const { return cursor_.position - start_; }
  size_t room() const { return limit_ - size(); }

  // ASCII characters.
  bool put(std::string_view ascii) {
    if (!is_direct()) return put_slowly(ascii);
    const size_t count = std::min(ascii.size(), room());
    return put_bytes(byte_span(ascii.data(), count)) && count == ascii.size();
  }
  bool repeat(char ascii, size_t count) {
    if (count == 0) return true;
    if (!is_direct()) return repeat_slowly(ascii, count);
    const size_t written = std::min(count, room());
    std::memset(cursor_.position, ascii, written);
    advance(written);
    return written == count;
  }

  // One unit of the set, in single-byte mode.
  bool put_unit(const uint8_t* unit);

  // A text of whole characters in the set; or the character at a cursor, which is moved past it.
  bool put_text(ByteSpan text) {
    if (cursor_.shift_sensitive != 0 || alphabet_.switched_runs().occur()) {
      return put_characters(text);
    }
    if (text.size() <= room()) return put_bytes(text);
    put_start(text);
    return false;
  }
  bool put_character(lxmcur& text);

  // Bytes that are known to fit and to leave the shift state as it is. Returns true.
  bool put_bytes(ByteSpan bytes) {
    uint8_t* place = cursor_.position;
    cursor_.position = place + bytes.size();
    // Most pieces are a few bytes, for which a call costs more than the copy.
    if (bytes.size() >= 16) {
      copy_bytes(place, bytes);
    } else if (bytes.size() >= 8) {
      copy_both_ends<uint64_t>(place, bytes);
    } else if (bytes.size() >= 4) {
      copy_both_ends<uint32_t>(place, bytes);
    } else if (bytes.size() >= 2) {
      copy_both_ends<uint16_t>(place, bytes);
    } else if (!bytes.empty()) {
      *place = bytes.front();
    }
    return true;
  }
  void advance(size_t count) { cursor_.position += count; }
  // Goes back to a place in single-byte mode.
  void cut_to(size_t size) { cursor_.position = start_ + size; }

  // Returns to single-byte mode.
  bool close_shift() { return cursor_.shifted == 0 || put_shift_in(); }

 private:
  // Copies bytes that fill between one and two words.
  template <typename Word>
  static void copy_both_ends(uint8_t* place, ByteSpan bytes) {
    const size_t last_at = bytes.size() - sizeof(Word);
    const Word first = load<Word>(bytes.data());
    const Word last = load<Word>(&bytes[last_at]);
    store<Word>(place, first);
    store<Word>(place + last_at, last);
  }

  bool is_direct() const { return alphabet_.is_ascii() && cursor_.shifted == 0; }
  bool put_shift_in();
  bool put_cut_character(lxmcur& text);
  bool put_slowly(std::string_view ascii);
  bool repeat_slowly(char ascii, size_t count);
  // What fits of a longer text, in a set without shift bytes.
  void put_start(ByteSpan text);
  bool put_characters(ByteSpan text);

  const Alphabet& alphabet_;
  lxmcur& cursor_;
  uint8_t* start_;
  size_t limit_;
  lxglo* area_;
};

}  // namespace tessel::runtime
