// What an operation needs to know about a character set, gathered once a call.
//
//   const Charset charset(*handle, *glo);
//   for (Reader reader(charset.encoding(), text); !(character = reader.next()).empty();) {
//     if (charset.class_of(character) & LX_CLASS_LETTER) {
//       writer.put(charset.change_case(LetterCase::kUpper, character));
//     }
//   }
//
// Every set can be asked everything. Little-endian UTF-16 borrows the tables of AL16UTF16; a set
// that has none at all reads as bytes without class or case. A "character" argument is a whole
// one, as a Reader hands it out.
#pragma once

#include "locale/format/charset.h"
#include "locale/objects.h"
#include "text/character.h"
#include "text/encoding.h"

namespace tessel::text {

using locale::LetterCase;

// The object that stands in for missing tables.
extern const lxdcs kTablelessCharset;

inline EncodingKind encoding_kind(const lxhnd& handle) {
  if (locale::has_built_in_charset(handle)) return EncodingKind::kLittleUtf16;
  const locale::CharsetTraits set = locale::text_traits(handle);
  if (set.is_single_byte()) return EncodingKind::kSingleByte;
  if (set.is_in_utf8_family()) return EncodingKind::kUtf8;
  if (set.has_16bit_units()) return EncodingKind::kBigUtf16;
  if (set.is_gb18030()) return EncodingKind::kGb18030;
  // An escape-switched set may have the flag, with zeros for shift bytes that would swallow a NUL.
  const bool shifts = set.is_shift_sensitive() && handle.shift_in != handle.shift_out;
  return shifts ? EncodingKind::kShift : EncodingKind::kTable;
}

inline ShiftBytes shift_bytes_of(const lxhnd& handle) {
  if (encoding_kind(handle) != EncodingKind::kShift) return {};
  return {true, handle.shift_in, handle.shift_out, handle.max_width};
}

// Of a shift-sensitive set.
inline ShiftBytes shift_bytes_of(locale::CharsetView set) {
  return {true, set.shift_in(), set.shift_out(), static_cast<uint8_t>(set.max_width())};
}

// Japanese, Korean and the two Chinese, whose terminals draw ambiguous characters wide.
constexpr bool is_east_asian(uint16_t language_slot) {
  return language_slot >= 33 && language_slot <= 36;
}

// Space that is printed, unlike the line ends.
constexpr bool is_blank_class(uint16_t classes) {
  return (classes & LX_CLASS_SPACE) != 0 && (classes & LX_CLASS_PRINTABLE) != 0;
}

class Charset {
 public:
  Charset(const lxhnd& handle, lxglo& glo)
      : object_(locale::charset_of(handle, glo)),
        tables_(object_),
        shifts_(shift_bytes_of(handle)),
        kind_(encoding_kind(handle)),
        language_slot_(handle.language_slot) {
    if (object_ == nullptr || lacks_tables(object_)) [[unlikely]]
      find_tables(&glo);
  }
  // Without an area to load AL16UTF16 through, little-endian UTF-16 has no class or case.
  explicit Charset(const lxdcs* object, lxglo* glo = nullptr);

  // The set itself, for its id and flags, and the object whose tables serve it. Never null.
  locale::CharsetView object() const { return object_; }
  locale::CharsetView tables() const { return tables_; }
  uint16_t id() const { return object_->lxdcsid; }

  EncodingKind kind() const { return kind_; }
  bool is_single_byte() const { return kind_ == EncodingKind::kSingleByte; }
  bool is_shift_sensitive() const { return kind_ == EncodingKind::kShift; }
  bool in_units() const { return is_in_units(kind_); }
  // UTF-8 or UTF-EBCDIC; and those or UTF-16.
  bool is_unicode_in_bytes() const {
    return id() == LX_CHARSET_UTFE ||
           object().has(locale::kCharsetUtf8Family | locale::kCharsetTabledUtf8);
  }
  bool is_unicode() const { return in_units() || is_unicode_in_bytes(); }

  // Whether LX_UNIT_UTF16 means anything: some characters of a set of bytes may be two units.
  bool counts_utf16_units() const {
    return kind_ == EncodingKind::kUtf8 || object().has(locale::kCharsetWideTables);
  }

  AnyEncoding encoding(bool shifted = false) const {
    return {kind_, tables_->lxdcssc, shifts_, shifted};
  }
  UnitwiseEncoding unitwise(bool shifted = false) const {
    return UnitwiseEncoding(encoding(shifted));
  }
  ShiftBytes shift_bytes() const { return shifts_; }
  size_t nul_width() const { return in_units() ? 2 : 1; }
  Character pad_character() const;

  // LX_CLASS_*.
  uint16_t class_of(ByteSpan character) const {
    return character.size() == 1 ? tables_->lxdcssc[character[0]] : class_of_multibyte(character);
  }

  // Display columns: as the tables have them, and with LX_WIDTH_AMBIGUOUS settled by the language.
  unsigned stored_columns(ByteSpan character) const;
  unsigned columns(ByteSpan character) const {
    return character.size() == 1 ? 1 : settle_columns(stored_columns(character));
  }

  // Whether those take two.
  bool has_wide_ambiguous_characters() const { return is_east_asian(language_slot_); }

  // The character itself when it has no such form.
  Character change_case(LetterCase to, ByteSpan character) const {
    if (character.size() == 1) return Character(tables().case_table(to)[character[0]]);
    return change_multibyte_case(to, character);
  }
  // As exact_key(), but the same for the characters that differ only in case, even if their lengths
  // differ too.
  uint64_t caseless_key(ByteSpan character) const {
    return exact_key(change_case(LetterCase::kLower, character));
  }
  bool equal_ignoring_case(ByteSpan a, ByteSpan b) const;

  // The two forms of a basic character. Empty, and 0, when there is no other form.
  Character multibyte_form(uint8_t basic_code) const;
  uint8_t basic_code_of(ByteSpan multibyte_character) const;
  // The other form, where that direction is asked for and there is one; else the character itself.
  Character change_form(ByteSpan character, bool to_multibyte, bool to_single_byte) const;

  // As a codec's decode() and encode(); empty for a value that the set lacks.
  uint32_t to_unicode(ByteSpan character) const;
  Character from_unicode(uint32_t value) const;
  // to_unicode() with the width, for what a Reader hands out: nothing for no character.
  Decoded decode(ByteSpan character) const {
    if (character.empty()) return {};
    return {to_unicode(character), static_cast<uint32_t>(character.size())};
  }
  // Never empty: a replacement (LX_REPLACE_*) is noted in the area.
  Character from_unicode(uint32_t value, unsigned replacement, lxglo& glo) const;

 private:
  static bool lacks_tables(locale::CharsetView set) {
    return set.has(locale::kCharsetEscapeSwitched) || set.id() == LX_CHARSET_COMMON_CODES ||
           set.id() == LX_CHARSET_UTF16 || set.id() == LX_CHARSET_AL16UTF16LE;
  }
  void find_tables(lxglo* glo);
  Character in_table_order(ByteSpan character) const;
  uint16_t class_of_multibyte(ByteSpan character) const;
  Character change_multibyte_case(LetterCase to, ByteSpan character) const;
  unsigned settle_columns(unsigned stored) const {
    if (stored != LX_WIDTH_AMBIGUOUS) return stored;
    return has_wide_ambiguous_characters() ? 2 : 1;
  }

  const lxdcs* object_;
  const lxdcs* tables_;
  ShiftBytes shifts_;
  EncodingKind kind_;
  uint16_t language_slot_ = 0;
};

inline constexpr char kNotAscii = '\x7F';

// The ASCII character that a character is to the syntax. An ASCII-based set goes by its codes, even
// where it draws a yen sign for the backslash.
inline char ascii_of(const Charset& charset, ByteSpan character) {
  if (character.size() != charset.nul_width()) return kNotAscii;
  const bool by_code = !charset.in_units() && charset.object().has(locale::kCharsetAsciiBased);
  const uint32_t value = by_code ? character[0] : charset.to_unicode(character);
  return value < 0x80 ? static_cast<char>(value) : kNotAscii;
}

// The way back: what stands for an ASCII character in the syntax. Empty if the set lacks it.
inline Character syntax_character(const Charset& charset, char ascii) {
  const bool by_code = !charset.in_units() && charset.object().has(locale::kCharsetAsciiBased);
  return by_code ? Character(static_cast<uint8_t>(ascii)) : charset.from_unicode(ascii);
}

}  // namespace tessel::text
