// The Japanese sort in code. Its key is the syllables, a zero byte, and four packed arrays that
// break ties: voicing, size, script and prolonged sounds.
#include <optional>

#include "base/ascii.h"
#include "base/integers.h"
#include "collation/coded/keys.h"
#include "text/charset.h"
#include "text/outcome.h"

namespace tessel::collation::coded {
namespace {

// Hiragana and katakana, by their second byte from A1. A syllable is 5 * consonant + vowel.
constexpr uint8_t kSyllables[] = {
    0,  0,  1,  1,  2,  2,  3,  3,  4,  4,  5,  5,  6,  6,  7,  7,  8,  8,  9,  9,  10, 10,
    11, 11, 12, 12, 13, 13, 14, 14, 15, 15, 16, 16, 17, 17, 17, 18, 18, 19, 19, 20, 21, 22,
    23, 24, 25, 25, 25, 26, 26, 26, 27, 27, 27, 28, 28, 28, 29, 29, 29, 30, 31, 32, 33, 34,
    35, 35, 37, 37, 39, 39, 40, 41, 42, 43, 44, 45, 45, 46, 48, 49, 50, 2,  5,  8};
// Indexed like kSyllables. The values 1 and 2 are those that voice() stores for a mark written
// apart, so both spellings of a voiced kana get the same voicing.
constexpr uint8_t kVoicings[] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1,
                                 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 0, 1, 0, 1, 0, 1, 0, 0, 0,
                                 0, 0, 0, 1, 2, 0, 1, 2, 0, 1, 2, 0, 1, 2, 0, 1, 2, 0, 0, 0, 0, 0,
                                 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0};
// Zero is for the small kana, which therefore come before the large ones when the syllables and
// voicings tie.
constexpr uint8_t kSizes[] = {0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1,
                              1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1,
                              1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1,
                              0, 1, 0, 1, 0, 1, 1, 1, 1, 1, 1, 0, 1, 1, 1, 1, 1, 1, 0, 0};
// Half-width katakana, from A6.
constexpr uint8_t kHalfWidthSyllables[] = {49, 0,  1,  2,  3,  4,  35, 37, 39, 17, 0,  0,  1,  2,
                                           3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15, 16,
                                           17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30,
                                           31, 32, 33, 34, 35, 37, 39, 40, 41, 42, 43, 44, 45, 50};

// Digits and Latin letters weigh 1 to 36, so they sort before all kana. No weight is zero, as that
// byte ends the syllables in the key.
constexpr uint8_t kFirstSyllable = 101;
// This is kFirstSyllable + 50. It has no vowel to prolong, although the remainder by 5 would give
// it one.
constexpr uint8_t kSyllableN = 151;

// The order of the values is the order of the scripts in a tie. They have to fit the two bits that
// kArrays gives them.
enum Script : uint8_t { kHiragana = 1, kFullWidth = 2, kHalfWidth = 3 };

// Lead bytes of EUC-JP.
enum Row : uint8_t {
  kHalfWidthRow = 0x8E,
  kSupplementaryRows = 0x8F,
  kSymbolRow = 0xA1,
  kLatinRow = 0xA3,
  kHiraganaRow = 0xA4,
  kKatakanaRow = 0xA5,
};

// One weighed character. Only the primary weight takes a byte of the key; the other fields are
// packed and count only between texts whose primaries are all the same.
struct Letter {
  uint8_t primary;
  uint8_t voicing;
  uint8_t is_large;
  uint8_t script;
  uint8_t is_prolonged;
};

// The arrays of the key, in its order.
constexpr struct {
  // A pointer to the field lets one loop pack every array. The width must hold the field's largest
  // value, or its bits would run into the letter before.
  uint8_t Letter::*field;
  unsigned bits;
} kArrays[] = {{&Letter::voicing, 2},
               {&Letter::is_large, 1},
               {&Letter::script, 2},
               {&Letter::is_prolonged, 1}};

class Letters {
 public:
  // Each character adds at most one letter and takes at least one byte, so the number of bytes is
  // enough. add_latin() relies on this, as it does not look at the result of push().
  [[nodiscard]] bool reserve(size_t count) { return letters_.reserve(count); }
  bool is_cut() const { return cut_; }

  // False for a mark that follows nothing. A character without a weight is passed over whole,
  // or its last byte would be taken for the start of another.
  bool read(ByteSpan text) {
    for (size_t at = 0; at < text.size();) {
      const uint8_t lead = text[at++];
      if (ascii::is_letter_or_digit(lead)) add_latin(lead, kHalfWidth);
      if (lead < kSymbolRow && lead != kHalfWidthRow && lead != kSupplementaryRows) continue;
      const size_t trail_bytes = lead == kSupplementaryRows ? 2 : 1;
      // Only the last character can be cut. It adds no letter, and stepping over its missing bytes
      // ends the loop.
      cut_ = trail_bytes > text.size() - at;
      if (!cut_ && !add(lead, text[at])) return false;
      at += trail_bytes;
    }
    return true;
  }

  // Five letters take 5 bytes and the zero, then 2, 1, 2 and 1 bytes for the arrays: 12 in all.
  size_t key_size() const {
    size_t size = letters_.size() + 1;
    for (const auto& array : kArrays) size += bytes_for(array.bits);
    return size;
  }

  // Over zeros.
  void write_key(uint8_t* out) const {
    // The byte after the primaries keeps its zero, which is less than any weight, so a text whose
    // letters begin another's comes first.
    for (const Letter& letter : letters_) *out++ = letter.primary;
    ++out;
    for (const auto& array : kArrays) {
      for (size_t index = 0; index < letters_.size(); ++index) {
        const size_t bit = index * array.bits;
        // Earlier letters take the higher bits, so that comparing bytes compares letters in their
        // order. The sixth letter's script starts at bit 10: byte 1, shifted left by 4. Widths of
        // 1 and 2 never straddle two bytes.
        out[bit / 8] |= letters_[index].*array.field << (8 - array.bits - bit % 8);
      }
      out += bytes_for(array.bits);
    }
  }

 private:
  size_t bytes_for(unsigned bits) const { return units_for(letters_.size() * bits, 8); }
  bool push(unsigned primary, uint8_t voicing, bool is_large, Script script,
            bool is_prolonged = false) {
    return letters_.push_back(
        {static_cast<uint8_t>(primary), voicing, is_large, script, is_prolonged});
  }

  void add_latin(uint8_t code, Script script) {
    // Both cases of a letter have one primary, 11 for A and a; only is_large tells them apart.
    const unsigned value = ascii::is_digit(code) ? code - '0' : ascii::to_lower(code) - 'a' + 10;
    push(value + 1, 0, ascii::is_upper(code), script);
  }

  bool add(uint8_t lead, uint8_t trail) {
    // The marks are picked out before the tables are consulted, since they change or repeat the
    // letter before them.
    switch (lead << 8 | trail) {
      case 0x8EB0: return prolong(kHalfWidth);
      case 0xA1BC: return prolong(kFullWidth);
      case 0x8EDE:
      case 0xA1AB: return voice(1);
      case 0x8EDF:
      case 0xA1AC: return voice(2);
      default: break;
    }
    // A trail byte below A1 wraps to a huge index, which fails both range tests below.
    const size_t index = trail - 0xA1U;
    if (lead == kHalfWidthRow && trail >= 0xA6 && trail <= 0xDD) {
      // The trail bytes A7 to AF are the small kana. A7 and B1 both get primary 101, the first as
      // small and the second as large.
      push(kFirstSyllable + kHalfWidthSyllables[trail - 0xA6], 0, trail == 0xA6 || trail > 0xAF,
           kHalfWidth);
    } else if (lead == kLatinRow && ascii::is_letter_or_digit(trail ^ 0x80U)) {
      add_latin(trail ^ 0x80U, kFullWidth);
    } else if ((lead == kHiraganaRow && index <= 0xF3 - 0xA1) ||
               (lead == kKatakanaRow && index < std::size(kSyllables))) {
      // Hiragana stop at F3, while katakana use the table to its end. The same syllable gets the
      // same primary in both, and the script decides only in a tie.
      push(kFirstSyllable + kSyllables[index], kVoicings[index], kSizes[index] != 0,
           lead == kHiraganaRow ? kHiragana : kFullWidth);
    }
    return true;
  }

  // The mark weighs as the vowel that it prolongs.
  bool prolong(Script script) {
    if (letters_.empty()) return false;
    const uint8_t last = letters_.back().primary;
    // Primary 107 is syllable 6, whose vowel is 6 % 5 = 1, so the mark weighs 102. Latin letters,
    // digits and kSyllableN have no vowel here and are repeated as they are.
    const bool has_vowel = last > kFirstSyllable && last != kSyllableN;
    return push(has_vowel ? kFirstSyllable + (last - kFirstSyllable) % 5 : last, 0, true, script,
                true);
  }

  bool voice(uint8_t voicing) {
    // The mark adds no letter: it overwrites the voicing of the last one, whatever its script, and
    // of two marks the second counts.
    if (!letters_.empty()) letters_.back().voicing = voicing;
    return !letters_.empty();
  }

  SmallVector<Letter, 256> letters_;
  bool cut_ = false;
};

// A key of one letter has six bytes.
constexpr KeyedSort kJapanese = {lxsmdja, 2, 4, KeyedSort::Tie::kLengthsOfTexts};

constexpr ub4 kStatusCannotBeKeyed = 20;

}  // namespace
}  // namespace tessel::collation::coded

using namespace tessel;
using namespace tessel::collation::coded;

size_t lxsmdja(void* out, size_t size, const void* text, size_t length, const lxhnd* handle,
               lxglo* glo) {
  ByteSpan bytes = byte_span(text, length);
  Scratch converted;
  // The conversion comes first, so that an empty text too leaves with a fresh status.
  if (!convert(bytes, LX_CHARSET_EUC_JP, 3, converted, *handle, *glo) || length == 0) return 0;
  Letters letters;
  if (!letters.reserve(bytes.size())) return text::give_up(*glo, LX_STATUS_OUT_OF_MEMORY);
  if (!letters.read(bytes)) return text::give_up(*glo, kStatusCannotBeKeyed);
  if (letters.key_size() > size) return text::give_up(*glo, LX_STATUS_OUTPUT_TOO_SMALL);
  // write_key() only sets bits and skips the zero byte, so its ground must be zero. An unbounded
  // room has no end to clear up to, so just the key's bytes are cleared.
  std::memset(out, 0, text::is_unbounded(size) ? letters.key_size() : size);
  letters.write_key(static_cast<uint8_t*>(out));
  // Unlike a text that starts with a mark, a cut one still has a key, made of its whole
  // characters.
  if (letters.is_cut()) locale::set_status(*glo, kStatusCannotBeKeyed);
  text::note_bytes_read(*glo, bytes.size());
  return letters.key_size();
}

sb4 lxscdja(lxmcur* cursor1, size_t length1, lxmcur* cursor2, size_t length2, ub4 ignore_case,
            ub4 nul_ended, lxglo* glo) {
  // Texts whose keys agree, as when one has an extra character without a weight, are ordered by
  // their lengths in bytes.
  return compare<kJapanese>(cursor1, length1, cursor2, length2, ignore_case, nul_ended, glo);
}
