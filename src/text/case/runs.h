// Changes the case of the ordinary characters of a text, which are nearly all of it: those that the
// tables of the character set settle.
//
//   CaseRuns runs(charset, LX_CASE_UPPER, /*sort=*/nullptr);
//   const CaseProgress done = runs.convert(text, out, /*shifted=*/false);
//
// It stops at anything else, and the caller goes on from there by one character.
#pragma once

#include "locale/format/sort.h"
#include "text/case/word_case.h"

namespace tessel::text {

struct CaseProgress {
  size_t bytes_read;
  size_t bytes_written;
};

// Finds the partners of characters of several bytes, and of units beyond U+00FF. The letters of a
// script stand side by side in the table, and where theirs alternate with their partners every
// other code is there. So the last one found tells where the next should be.
class CasePartners {
 public:
  CasePartners(locale::CharsetView set, LetterCase to)
      : set_(set), to_(to), wanted_(to == LetterCase::kUpper ? LX_CLASS_LOWER : LX_CLASS_UPPER) {}

  // Whether a character of this class may have one.
  bool exist(uint16_t char_class) const { return (char_class & wanted_) != 0; }

  // The code itself if there is none.
  uint32_t of(uint32_t code, uint16_t char_class) {
    if (!exist(char_class)) return code;
    const Found& last = last_of(code);
    const uint32_t place = last.place + (code - last.code);
    if (place < pairs_.size() && pairs_[place].key == code) return pairs_[place].value;
    return find(code, char_class);
  }

 private:
  struct Found {
    uint32_t place;
    uint32_t code;
  };

  // One for each lead byte, over two or three of which UTF-8 spreads a script.
  Found& last_of(uint32_t code) { return last_[(code >> 8) % std::size(last_)]; }
  uint32_t find(uint32_t code, uint16_t char_class);

  locale::CharsetView set_;
  LetterCase to_;
  uint16_t wanted_;
  std::span<const locale::CodePair> pairs_;
  Found last_[4] = {};
};

// The special rows that a sort has for one case.
class CaseRows {
 public:
  CaseRows() = default;
  CaseRows(const lxsortobj& sort, LetterCase to);

  // Tells quickly whether there may be one for a Unicode value or its plain partner.
  bool may_have(uint32_t value, uint32_t partner) const {
    return ((slots_ >> value % 64 | slots_ >> partner % 64) & 1) != 0;
  }
  const lxspecial* find(uint32_t value, uint32_t context) const {
    if (is_packed_pair(value)) return nullptr;
    auto* find_row = to_ == LetterCase::kUpper ? lxligsu : lxligsl;
    return find_row(sort_, static_cast<ub2>(value), static_cast<ub2>(context));
  }

  // The row for a character or else for its plain partner, unless they need a context.
  const lxspecial* find_either(uint32_t value, uint32_t partner) const;
  bool need_context() const { return need_context_; }

  // Whether the characters that go 16 bytes at a time have none.
  bool allow_blocks() const { return allow_blocks_; }

 private:
  const lxsortobj* sort_ = nullptr;
  LetterCase to_ = LetterCase::kUpper;
  bool need_context_ = false;
  bool allow_blocks_ = true;
  uint64_t slots_ = 0;
};

class CaseRuns {
 public:
  enum class Growth : bool { kAvoided, kAllowed };

  // `operation` is LX_CASE_UPPER, LX_CASE_LOWER or LX_CASE_INITIAL_CAPITALS. Of the special rows of
  // a sort, those that need a context are left to the caller, and some that give several letters.
  CaseRuns(const Charset& charset, ub4 operation, const lxsortobj* sort);
  // By other tables than the set's own. To avoid growth, no partner is taken that is longer, and
  // the surrogates of UTF-8 are left to the caller.
  CaseRuns(const Charset& charset, ub4 operation, locale::CharsetView tables, Growth growth);

  // `shifted` is the mode that text and output are in.
  CaseProgress convert(ByteSpan text, MutableByteSpan out, bool shifted);

  // So far. In 16-bit text, units.
  size_t characters_read() const { return characters_; }
  size_t characters_written() const { return characters_ + letters_added_; }

  WordCase& words() { return words_; }
  const CaseRows& rows(LetterCase to) const { return sides_[index_of(to)].rows; }

 private:
  struct Side {
    Side(locale::CharsetView set, LetterCase letter_case)
        : to(letter_case),
          bytes(set.case_table(to)),
          units(set.unit_case_table(to)),
          partners(set, to) {}

    // The partner's code, or 0 if the character stays as it is.
    uint32_t partner_of(ByteSpan character, uint16_t char_class) {
      if (character.size() == 1) return bytes[character[0]];
      return partners.exist(char_class) ? partners.of(code_of(character), char_class) : 0;
    }

    LetterCase to;
    const uint8_t* bytes;
    const uint16_t* units;
    CasePartners partners;
    CaseRows rows;
  };

  static size_t index_of(LetterCase to) { return to == LetterCase::kLower ? 1 : 0; }

  bool allow_blocks(ByteSpan text, ByteSpan out) const;
  size_t put_by_row(const CaseRows& rows, ByteSpan character, uint32_t partner,
                    MutableByteSpan out);
  template <bool kByWords, typename E>
  size_t convert_short(E encoding, ByteSpan text, MutableByteSpan out);
  template <bool kByWords, typename E>
  CaseProgress convert_long(E encoding, ByteSpan text, MutableByteSpan out);
  template <bool kByWords, typename E>
  CaseProgress convert_bytes(E encoding, ByteSpan text, MutableByteSpan out);
  template <bool kByWords, std::endian kOrder>
  CaseProgress convert_units(ByteSpan text, MutableByteSpan out);
  template <bool kByWords>
  CaseProgress convert_by(ByteSpan text, MutableByteSpan out, bool shifted);

  const Charset& charset_;
  locale::CharsetView tables_;
  Growth growth_;
  bool has_rows_ = false;
  bool by_words_;
  LetterCase to_;
  WordCase words_;
  size_t characters_ = 0;
  size_t letters_added_ = 0;  // by rows that give more than one
  Side sides_[2];
};

}  // namespace tessel::text
