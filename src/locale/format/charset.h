// The character-set object.
//
//   const CharsetView set(object);
//   const size_t length = set.lead_length(text[0]);
//   const uint32_t value = length == 1 ? set.unicode_of_byte(text[0]) : set.decode(text, length);
//
// The view reads tables. The sets whose conversion is arithmetic (the UTF-8 family, UTF-16, the
// four-byte part of GB18030) have class and case tables here but no conversion tables.
//
// Two kinds of number stand for a character. Its *code* is its bytes read as a big-endian number.
// Its *Unicode value* is its UTF-16 unit, or its surrogate pair with the high unit in the upper
// half. In AL16UTF16 the two are the same.
#pragma once

#include <tesselcore/charset.h>
#include <tesselcore/text_character.h>

#include "base/utf16.h"
#include "locale/format/charset_tables.h"
#include "locale/format/object.h"
#include "locale/format/widths.h"

struct lxdcscase {
  uint8_t lxdcsusu[256];  // upper case by byte
  uint8_t lxdcsusl[256];  // lower case by byte
};

struct lxdcs {
  lxdoh lxdcsoh;
  uint16_t lxdcsid;
  uint16_t lxdcsis;  // id of the set in which names of this set are compared
  uint32_t lxdcsfl;  // CharsetFlag
  uint16_t lxdcsps;  // array form: trail bytes a row
  uint16_t lxdcsub2pad[3];
  uint8_t lxdcs2l;  // first basic code
  uint8_t lxdcs2u;  // last basic code
  uint8_t lxdcsds;  // single-byte replacement character; 0: none
  uint8_t lxdcspf;  // array form: first lead byte; trie form: highest last byte
  uint8_t lxdcspa;  // array form: first trail byte; trie form: lowest last byte
  uint8_t lxdcssi;  // shift-in byte
  uint8_t lxdcsso;  // shift-out byte
  uint8_t lxdcsmx;  // most bytes a character
  uint8_t lxdcspl;  // array form: last lead byte
  uint8_t lxdcsub1pad[5];
  uint16_t lxdcsxb;
  uint32_t lxdcsdm;       // code of the multibyte replacement character; 0: none
  uint32_t lxdcspad;      // code of the blank
  uint32_t lxdcsuns;      // code of the underscore
  uint32_t lxdcsper;      // code of the percent sign
  uint16_t lxdcssc[256];  // LX_CLASS_* by byte
  union {
    lxdcscase lxdcsbyte;
    uint16_t lxdcsupr[256];  // kCharsetUnits: property words of U+0000 to U+00FF
  };
  union {
    uint16_t lxdcsusw[256];  // Unicode by byte; U+FFFD for lead bytes and gaps
    uint16_t lxdcsuup[256];  // kCharsetUnits: upper case of U+0000 to U+00FF
  };
  union {
    uint16_t lxdcsusb[256];  // single-byte sets: common code by byte
    uint16_t lxdcsulw[256];  // kCharsetUnits: lower case of U+0000 to U+00FF
  };
  uint16_t lxdcsnm[48];   // by CharsetItem: a record count or a head size, as that item says
  uint32_t lxdcsmap[48];  // by CharsetItem: the offset from the end of this record
};
static_assert(sizeof(lxdcs) == 2476);
static_assert(offsetof(lxdcs, lxdcsfl) == 96 && offsetof(lxdcs, lxdcs2l) == 108);
static_assert(offsetof(lxdcs, lxdcsdm) == 124 && offsetof(lxdcs, lxdcssc) == 140);
static_assert(offsetof(lxdcs, lxdcsupr) == 652 && offsetof(lxdcs, lxdcsusw) == 1164);
static_assert(offsetof(lxdcs, lxdcsusb) == 1676 && offsetof(lxdcs, lxdcsmap) == 2284);

namespace tessel::locale {

enum CharsetFlag : uint32_t {
  kCharsetAsciiBased = 0x1,
  kCharsetDisplay = 0x2,         // may be a handle's display set
  kCharsetShiftSensitive = 0x4,  // shift bytes switch between single and double bytes
  kCharsetByteUnique = 0x8,      // no byte of a longer character is also a character by itself
  kCharsetCaseDifferences = 0x10,
  kCharsetEscapeSwitched = 0x80,  // the object is an EscapeCharset (escape_charset.h)
  kCharsetUnits = 0x100,          // big-endian 16-bit units; holds the Unicode database
  kCharsetLigatures = 0x200,
  kCharsetFormTables = 0x400,
  kCharsetDecodeTrie = 0x800,  // kDecodeItem is a trie, not an array
  kCharsetEbcdicBased = 0x1000,
  kCharsetFixedWidth = 0x2000,
  kCharsetUtf8Family = 0x4000,
  kCharsetTabledUtf8 = 0x8000,  // UTF-8, except that two blocks go through the tables
  kCharsetUtf8Bytes = 0x10000,
  kCharsetAsciiCompatible = 0x20000,  // the bytes 00 to 7F are ASCII
  kCharsetWideTables = 0x10000000,    // the conversion tables reach beyond the basic plane
};

// With kCharsetCaseDifferences, these bits of a class value (LX_CLASS_*) select the difference.
inline constexpr uint16_t kClassCaseDifference = 0xF;

// The items of the variable part. "Counted": lxdcsnm holds the number of records. "Head": it holds
// the size of the TrieNode levels, which come before the values.
enum CharsetItem : size_t {
  kShapingClassItem = 0,       // 256 ShapingClass values
  kFormTablesItem = 1,         // FormTables
  kLigaturesItem = 2,          // Ligature, counted
  kClassTrieItem = 3,          // ByteTrie of LX_CLASS_*; head in bytes
  kBasicCodesItem = 4,         // the code of the multibyte form of each basic code, counted
  kSubstitutesItem = 5,        // CodePair from a Unicode value that the set lacks to a code
  kCombiningClassItem = 6,     // CodePair
  kUpperCaseItem = 8,          // CodePair, counted; or 16 differences
  kLowerCaseItem = 9,          // likewise
  kTitleCaseItem = 10,         // CodePair, counted
  kPreferredCodesItem = 11,    // CodePair from a Unicode value to a code of one or two bytes
  kDecodeItem = 12,            // array of units, or ByteTrie with its head in nodes
  kPropertyTrieItem = 13,      // ByteTrie of property words; head in bytes
  kEncodeItem = 14,            // EncodeTable, or PlaneDirectory and one for each plane
  kNormalisationItem = 15,     // see unicode_database.h
  kDigitValuesItem = 16,       // CodePair
  kNumericValuesItem = 17,     // NumericValue
  kBreakTrieItem = 18,         // ByteTrie of break data (break_classes.h); head in bytes
  kFourByteRangesItem = 19,    // ClassRange, counted
  kTextBreakClassesItem = 20,  // TextBreakClasses
  kCharsetNameItem = 46,
  kCharsetItems = 47,
};

inline constexpr size_t kCaseDifferences = 16;

struct CodePair {
  uint32_t key;  // tables are sorted by it
  uint32_t value;
};

// The class of the GB18030 four-byte characters with linear indexes from `first` to `last`.
struct ClassRange {
  uint32_t first;
  uint32_t last;
  uint32_t char_class;
};

// A signed 64-bit value in an item that is only aligned to four bytes.
struct [[gnu::packed, gnu::aligned(4)]] NumericValue {
  uint32_t key;
  uint32_t reserved;
  int64_t value;
};
static_assert(sizeof(NumericValue) == 16);

enum ShapingClass : uint16_t {
  kShapingLetter = 0x01,
  kShapingExcluded = 0x04,
  kShapingLigatureComponent = 0x08,
  kShapingLigature = 0x10,
  kShapingTransparent = 0x20,
  kShapingJoinsNext = 0x80,
};

enum LetterForm : uint8_t { kInitialForm, kMedialForm, kFinalForm, kIsolatedForm };

// By LetterForm and byte. The table of initial forms also holds the mirror images of neutrals.
struct FormTables {
  uint8_t forms[4][kByteValues];
};

struct Ligature {
  uint8_t ligature;
  uint8_t first;
  uint8_t second;
  uint8_t reserved;
};

enum class LetterCase { kUpper, kLower };

struct ByteRange {
  uint8_t lowest;
  uint8_t highest;

  bool contains(uint8_t byte) const { return byte >= lowest && byte <= highest; }
};

class CharsetView {
 public:
  CharsetView(const lxdcs* object) : set_(object) {}  // implicit: it is the pointer

  const lxdcs* object() const { return set_; }
  const lxdcs* operator->() const { return set_; }

  uint16_t id() const { return set_->lxdcsid; }
  bool has(uint32_t any_of_flags) const { return (set_->lxdcsfl & any_of_flags) != 0; }
  size_t max_width() const { return set_->lxdcsmx; }
  bool is_single_byte() const { return !has(kCharsetEscapeSwitched) && max_width() == 1; }
  uint8_t shift_in() const { return set_->lxdcssi; }
  uint8_t shift_out() const { return set_->lxdcsso; }
  uint8_t replacement_byte() const { return set_->lxdcsds; }
  uint32_t replacement_code() const { return set_->lxdcsdm; }
  uint32_t blank_code() const { return set_->lxdcspad; }

  // Some built-in sets end before the directory of items, and so have none.
  bool has_directory() const { return record_at<lxdoh>(set_, 0)->lxdohsiz >= sizeof(lxdcs); }

  template <typename Record>
  std::span<const Record> item(CharsetItem index) const {
    if (!has_directory()) return {};
    return item_records<Record>(set_, set_->lxdcsmap, index);
  }
  template <typename Record>
  std::span<const Record> counted_item(CharsetItem index) const {
    const std::span<const Record> all = item<Record>(index);
    return !all.empty() && set_->lxdcsnm[index] < all.size() ? all.first(set_->lxdcsnm[index])
                                                             : all;
  }
  bool has_item(CharsetItem index) const {
    return has_directory() && set_->lxdcsmap[index] != set_->lxdcsmap[index + 1];
  }
  const void* item_start(CharsetItem index) const {
    return record_at<uint8_t>(set_, sizeof(lxdcs) + set_->lxdcsmap[index]);
  }

  // Classes.

  const uint16_t* class_table() const { return set_->lxdcssc; }
  uint16_t class_of_byte(uint8_t byte) const { return set_->lxdcssc[byte]; }
  size_t lead_length(uint8_t byte) const { return locale::lead_length(class_table(), byte); }
  ByteTrie class_trie() const { return ByteTrie(item_start(kClassTrieItem)); }  // multibyte sets

  // The class of a whole character of 1 to 4 bytes, other than a four-byte one of GB18030.
  uint16_t class_of(const uint8_t* bytes, size_t length) const {
    if (length == 1) return class_of_byte(bytes[0]);
    if (bytes[0] == 0) return class_of_byte(has(kCharsetUnits) ? bytes[1] : 0);
    if (has(kCharsetUnits) && length == 4 && !begins_low_surrogate(bytes[2])) return 0;
    return has_item(kClassTrieItem) ? class_trie().find(bytes, length) : 0;
  }

  // The class of the GB18030 four-byte character with this linear index (0 is 81 30 81 30).
  uint16_t class_of_four_bytes(uint32_t index) const {
    const auto ranges = counted_item<ClassRange>(kFourByteRangesItem);
    size_t low = 0;
    size_t high = ranges.size();
    while (low < high) {
      const size_t middle = (low + high) / 2;
      if (index < ranges[middle].first) {
        high = middle;
      } else if (index > ranges[middle].last) {
        low = middle + 1;
      } else {
        return static_cast<uint16_t>(ranges[middle].char_class);
      }
    }
    return LX_CLASS_WIDE;
  }

  // Case.

  // By byte. Not in sets with kCharsetUnits, which have unit_case_table().
  const uint8_t* case_table(LetterCase to) const {
    return to == LetterCase::kUpper ? set_->lxdcsbyte.lxdcsusu : set_->lxdcsbyte.lxdcsusl;
  }
  const uint16_t* unit_case_table(LetterCase to) const {
    return to == LetterCase::kUpper ? set_->lxdcsuup : set_->lxdcsulw;
  }
  uint8_t upper_of_byte(uint8_t byte) const { return case_table(LetterCase::kUpper)[byte]; }
  uint8_t lower_of_byte(uint8_t byte) const { return case_table(LetterCase::kLower)[byte]; }

  // The other case of a multibyte character whose class is known; `code` itself when it has none.
  uint32_t change_case(LetterCase to, uint32_t code, uint16_t char_class) const {
    const bool upper = to == LetterCase::kUpper;
    if ((char_class & (upper ? LX_CLASS_LOWER : LX_CLASS_UPPER)) == 0) return code;
    const CharsetItem index = upper ? kUpperCaseItem : kLowerCaseItem;
    if (has(kCharsetCaseDifferences)) {
      return code + item<uint32_t>(index)[char_class & kClassCaseDifference];
    }
    const CodePair* pair = find_by_key(counted_item<CodePair>(index), code);
    return pair == nullptr ? code : pair->value;
  }

  // Bytes to Unicode. Whatever has no mapping gives kReplacementCharacter.

  const uint16_t* unicode_table() const { return set_->lxdcsusw; }
  uint16_t unicode_of_byte(uint8_t byte) const { return set_->lxdcsusw[byte]; }
  uint16_t common_code_of_byte(uint8_t byte) const { return set_->lxdcsusb[byte]; }

  // A character of 2 to 4 bytes of a table-driven set, whichever form its table has.
  uint32_t decode(const uint8_t* bytes, size_t length) const {
    if (has(kCharsetDecodeTrie | kCharsetWideTables)) return decode_by_trie(bytes, length);
    return decode_by_array(bytes[0], bytes[1]);
  }

  // Among which the last bytes of all characters of several bytes are.
  ByteRange last_bytes() const {
    const bool has_trie = has(kCharsetDecodeTrie | kCharsetWideTables);
    const int highest = has_trie ? set_->lxdcspf : set_->lxdcspa + set_->lxdcsps - 1;
    return {set_->lxdcspa, static_cast<uint8_t>(highest)};
  }

  uint16_t decode_by_array(uint8_t lead, uint8_t trail) const {
    const unsigned column = unsigned{trail} - set_->lxdcspa;
    if (column >= set_->lxdcsps || lead < set_->lxdcspf || lead > set_->lxdcspl) {
      return kReplacementCharacter;
    }
    const size_t row = lead - set_->lxdcspf;
    return static_cast<const uint16_t*>(item_start(kDecodeItem))[row * set_->lxdcsps + column];
  }

  uint32_t decode_by_trie(const uint8_t* bytes, size_t length) const {
    if (length < 2) return kReplacementCharacter;
    const uint8_t last = bytes[length - 1];
    if (last < set_->lxdcspa || last > set_->lxdcspf) return kReplacementCharacter;
    const ByteTrie trie(item_start(kDecodeItem));
    const TrieNode* leaf = trie.leaf_of(bytes, length);
    if (leaf == nullptr) return kReplacementCharacter;
    if (leaf->wide == 0 || !has(kCharsetWideTables)) return trie.leaf_value(*leaf, last);
    return pack_code_point(trie.leaf_value<uint32_t>(*leaf, last));
  }

  // Unicode to bytes.

  // Of a table-driven set without kCharsetWideTables.
  EncodeTable encode_table() const { return EncodeTable(item_start(kEncodeItem)); }

  // Of a single-byte set: the replacement byte when the set lacks the character.
  uint8_t byte_of_unicode(uint16_t unit) const { return encode_table().single_byte(unit); }

  // Of a set with kCharsetWideTables. Writes 1 to 4 bytes and returns their number, or 0.
  size_t encode_code_point(uint32_t code_point, uint8_t* out) const {
    const auto* planes = static_cast<const PlaneDirectory*>(item_start(kEncodeItem));
    const uint32_t offset = planes->offsets[(code_point >> 16U) & 0xFFU];
    if (offset == PlaneDirectory::kNoPlane) return 0;
    const EncodeTable plane(record_at<lxdum>(planes + 1, offset));
    return plane.encode(static_cast<uint16_t>(code_point), out);
  }

  // The code of the multibyte (full-width) form of a single-byte character; 0 when it has none.
  uint32_t multibyte_form(uint8_t basic_code) const {
    const auto codes = item<uint32_t>(kBasicCodesItem);
    const bool basic = basic_code >= set_->lxdcs2l && basic_code <= set_->lxdcs2u;
    return basic && basic_code < codes.size() ? codes[basic_code] : 0;
  }

  // Shaping, in single-byte display sets.

  // By byte; empty in a set that has none.
  std::span<const uint16_t> shaping_classes() const { return item<uint16_t>(kShapingClassItem); }
  std::span<const Ligature> ligatures() const {
    if (!has(kCharsetLigatures)) return {};
    return counted_item<Ligature>(kLigaturesItem);
  }
  const FormTables* form_tables() const {  // null in a set that has none
    if (!has(kCharsetFormTables)) return nullptr;
    return static_cast<const FormTables*>(item_start(kFormTablesItem));
  }

 private:
  const lxdcs* set_;
};

// Set 799 has no tables but this one, which stands where other sets have their class table.
struct CommonCodeCharset {
  static constexpr uint16_t kCodes = 2000;
  static constexpr uint16_t kReadableCodes = 1999;
  static constexpr uint16_t kUnknownCode = 129;  // U+00BF; stands for all codes not readable

  uint8_t head[offsetof(lxdcs, lxdcssc)];  // as in lxdcs
  uint16_t unicode[kCodes];

  uint16_t unicode_of(unsigned code) const {
    return unicode[code < kReadableCodes ? code : kUnknownCode];
  }
};
static_assert(sizeof(CommonCodeCharset) == 4140);

inline const CommonCodeCharset& as_common_code(const lxdcs* object) {
  return *record_at<CommonCodeCharset>(object, 0);
}

}  // namespace tessel::locale
