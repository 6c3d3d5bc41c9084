// Codecs: one character to its Unicode value and back. A value is a UTF-16 unit or a packed
// surrogate pair. Every codec has these three, and none touches the global area:
//
//   decode(character)            the value of a whole character; U+FFFD when it has none
//   encode(value, out)           writes it and returns its length; 0 for U+FFFD and what is lacking
//   replace(value, choice, out)  writes the replacement for such a value, by LX_REPLACE_*
//
// `out` has room for LX_MAX_CHARACTER_BYTES. Choose the codec outside a loop:
//
//   with_codec(set, [&](auto codec) { for (...) values[i] = codec.decode(reader.next()); });
//
// or let Charset::to_unicode() and from_unicode() choose at each character.
#pragma once

#include "locale/format/charset.h"
#include "text/character.h"
#include "text/unicode_codecs.h"

namespace tessel::text {

// Writes one of the set's two replacement characters.
size_t store_replacement(locale::CharsetView set, uint32_t value, unsigned choice, uint8_t* out);

class SingleByteCodec {
 public:
  explicit SingleByteCodec(locale::CharsetView set) : set_(set) {}

  uint32_t decode(ByteSpan character) const { return set_.unicode_of_byte(character[0]); }
  size_t encode(uint32_t value, uint8_t* out) const {
    if (is_packed_pair(value) || value == kReplacementCharacter) return 0;
    // The table has the replacement byte in its gaps, and for that byte's own character.
    out[0] = set_.byte_of_unicode(value);
    return out[0] != set_.replacement_byte() || set_.unicode_of_byte(out[0]) == value ? 1 : 0;
  }
  size_t replace(uint32_t, unsigned, uint8_t* out) const {
    out[0] = set_.replacement_byte();
    return 1;
  }

 private:
  locale::CharsetView set_;
};

// A multibyte set whose tables say all, shift-sensitive sets included.
class TableCodec {
 public:
  explicit TableCodec(locale::CharsetView set) : set_(set) {}

  uint32_t decode(ByteSpan character) const {
    if (character.size() == 1) return set_.unicode_of_byte(character[0]);
    if (set_.has(locale::kCharsetTabledUtf8)) [[unlikely]]
      return decode_tabled_utf8(character);
    return set_.decode(character.data(), character.size());
  }
  size_t encode(uint32_t value, uint8_t* out) const {
    if (set_.has(locale::kCharsetTabledUtf8 | locale::kCharsetWideTables)) {
      return encode_unusual(value, out);
    }
    if (is_packed_pair(value) || value == kReplacementCharacter) return 0;
    return set_.encode_table().encode(value, out);
  }
  size_t replace(uint32_t value, unsigned choice, uint8_t* out) const {
    return store_replacement(set_, value, choice, out);
  }

 private:
  uint32_t decode_tabled_utf8(ByteSpan character) const;
  size_t encode_unusual(uint32_t value, uint8_t* out) const;

  locale::CharsetView set_;
};

// Tables for one and two bytes, arithmetic for four.
class Gb18030Codec : public TableCodec {
 public:
  using TableCodec::TableCodec;

  uint32_t decode(ByteSpan character) const {
    return character.size() == 4 ? decode_four(character.data()) : TableCodec::decode(character);
  }
  size_t encode(uint32_t value, uint8_t* out) const {
    const size_t width = TableCodec::encode(value, out);
    return width != 0 ? width : encode_four(value, out);
  }

 private:
  static uint32_t decode_four(const uint8_t* bytes);
  static size_t encode_four(uint32_t value, uint8_t* out);
};

// For the sets that have no tables of their own: the escape-switched ones and the common code.
struct NullCodec {
  static uint32_t decode(ByteSpan) { return kReplacementCharacter; }
  static size_t encode(uint32_t, uint8_t*) { return 0; }
  static size_t replace(uint32_t, unsigned, uint8_t* out) {
    out[0] = '?';
    return 1;
  }
};

inline bool has_codec(locale::CharsetView set) {
  return set.id() != LX_CHARSET_COMMON_CODES && !set.has(locale::kCharsetEscapeSwitched);
}

// Calls `work` with the codec of `set`.
template <typename Work>
auto with_codec(locale::CharsetView set, Work&& work) {
  switch (set.id()) {
    case LX_CHARSET_AL32UTF8: return work(Utf8Codec());
    case LX_CHARSET_UTF8: return work(Cesu8Codec());
    case LX_CHARSET_UTFE: return work(UtfeCodec());
    case LX_CHARSET_AL16UTF16: return work(BigUtf16Codec());
    case LX_CHARSET_UTF16:
    case LX_CHARSET_AL16UTF16LE: return work(LittleUtf16Codec());
    case LX_CHARSET_GB18030: return work(Gb18030Codec(set));
    default: break;
  }
  if (!has_codec(set)) return work(NullCodec());
  if (set.is_single_byte()) return work(SingleByteCodec(set));
  return work(TableCodec(set));
}

// For one character, with the codec chosen for it alone.
uint32_t decode_character(locale::CharsetView set, ByteSpan character);

// What a set has in place of a character that it lacks: a sign that looks like it, or, in a
// single-byte set, a letter and its combining mark, which are two characters. Empty: nothing. Nor
// is there anything for one byte of the source (`source_width`; 0: not known) in a single-byte set:
// callers give such a text as much room as it has bytes.
Character substitute_for(locale::CharsetView set, uint32_t value, size_t source_width);

struct Spelling {
  Character bytes;
  bool substituted;  // they are the sign that substitute_for() gives
  bool replaced;     // they are the set's replacement character, by `choice`
};
Spelling encode_character(locale::CharsetView set, uint32_t value, unsigned choice);

}  // namespace tessel::text
