// ASCII, kana and ideographs go 16 bytes at a time. Any other character costs a walk of the class
// trie, and one that has the other case also a look into the case pairs.
//
// One rule says what becomes of a character, but three loops apply it: to single bytes, to longer
// characters and to UTF-16 units. With one loop for both kinds of bytes, texts would take up to
// twice as long under a sort that allows no blocks, as TURKISH does.
#include "text/case/runs.h"

#include <emmintrin.h>

#include "base/padded_block.h"
#include "locale/format/gb18030_ranges.h"
#include "text/codec.h"
#include "text/reader.h"

namespace tessel::text {
namespace {

constexpr size_t kBlock = sizeof(__m128i);

// An output that is known to suffice ends where the result does. This much text gives a whole
// block of it, even if every character shrinks from four bytes to one and the last is cut.
constexpr size_t kTextForBlock = 4 * (kBlock + 1);

// What lies from here to there has no case. In UTF-8 it has three bytes, with these lead bytes.
constexpr uint16_t kFirstCaselessValue = 0x3000;
constexpr uint16_t kLastCaselessValue = 0x9FFF;
constexpr uint8_t kFirstCaselessLead = 0xE3;
constexpr uint8_t kLastCaselessLead = 0xE9;

constexpr bool is_caseless_lead(uint8_t byte) {
  return byte >= kFirstCaselessLead && byte <= kLastCaselessLead;
}

// The 16 bytes that a text begins with, or fewer and zeros.
__m128i load_block(ByteSpan text) {
  if (text.size() < kBlock) return padded_block(text);
  return _mm_loadu_si128(reinterpret_cast<const __m128i*>(text.data()));
}

void store_block(uint8_t* out, __m128i block) {
  _mm_storeu_si128(reinterpret_cast<__m128i*>(out), block);
}

// Stores only the first bytes, not all.
void store_part(uint8_t* out, __m128i block, size_t size) {
  uint8_t bytes[kBlock];
  store_block(bytes, block);
  if (size > 8) {
    store<uint64_t>(out, load<uint64_t>(bytes));
    store<uint64_t>(&out[size - 8], load<uint64_t>(&bytes[size - 8]));
  } else if (size != 0) {
    copy_character(out, {bytes, size});
  }
}

__m128i between(__m128i block, uint8_t lowest, uint8_t highest) {
  return _mm_and_si128(_mm_cmpgt_epi8(block, _mm_set1_epi8(static_cast<char>(lowest - 1))),
                       _mm_cmplt_epi8(block, _mm_set1_epi8(static_cast<char>(highest + 1))));
}

// The bits to flip in ASCII letters.
__m128i case_bits(LetterCase to, __m128i block) {
  const __m128i letters =
      to == LetterCase::kUpper ? between(block, 'a', 'z') : between(block, 'A', 'Z');
  return _mm_and_si128(letters, _mm_set1_epi8('a' ^ 'A'));
}

// How a text of single bytes, one of UTF-8 or one of UTF-16 units goes by blocks.
struct ByteBlocks {
  // A lone blank between words of another script is not worth a block.
  static bool begin(ByteSpan text) { return text.size() >= 2 && (text[0] | text[1]) < 0x80; }

  // How much of the first `size` bytes is ASCII.
  static Extent plain_start(__m128i block, size_t size) {
    const size_t bytes = std::countr_zero(_mm_movemask_epi8(block) | 1U << size);
    return {bytes, bytes};
  }

  static __m128i in_case(LetterCase to, __m128i block) {
    return _mm_xor_si128(block, case_bits(to, block));
  }
};

struct Utf8Blocks : ByteBlocks {
  static bool begin(ByteSpan text) {
    if (text.size() < 2) return false;
    if (text[0] >= 0x80) return is_caseless_lead(text[0]);
    return text[1] < 0x80 || is_caseless_lead(text[1]);
  }

  // ASCII and whole caseless characters.
  static Extent plain_start(__m128i block, size_t size) {
    const unsigned beyond_ascii = _mm_movemask_epi8(block);
    if (beyond_ascii == 0) return ByteBlocks::plain_start(block, size);
    const unsigned leads = _mm_movemask_epi8(between(block, kFirstCaselessLead, kLastCaselessLead));
    const unsigned trails = leads << 1 | leads << 2;
    const unsigned stops = (beyond_ascii ^ (leads | trails)) | (leads & trails) | 1U << size;
    const unsigned starts_up_to_stop = ~trails & (stops ^ (stops - 1));
    const size_t bytes = std::bit_width(starts_up_to_stop) - 1;
    return {bytes, leads == 0 ? bytes : std::popcount(starts_up_to_stop) - 1U};
  }
};

template <std::endian kOrder>
struct UnitBlocks {
  static constexpr bool kIsBig = kOrder == std::endian::big;
  static constexpr uint16_t kBeyondAscii = kIsBig ? 0x80FF : 0xFF80;
  static constexpr uint8_t kFirstHighByte = kFirstCaselessValue >> 8;
  static constexpr uint8_t kLastHighByte = kLastCaselessValue >> 8;

  static bool begin(ByteSpan text) {
    if (text.size() < 4) return false;
    if ((load<uint32_t>(text.data()) & kBeyondAscii * 0x10001U) == 0) return true;
    const uint8_t high_byte = text[kIsBig ? 0 : 1];
    return high_byte >= kFirstHighByte && high_byte <= kLastHighByte;
  }

  static __m128i ascii_units(__m128i block) {
    const __m128i excess = _mm_and_si128(block, _mm_set1_epi16(static_cast<short>(kBeyondAscii)));
    return _mm_cmpeq_epi16(excess, _mm_setzero_si128());
  }
  static __m128i caseless_units(__m128i block) {
    const __m128i high_bytes =
        kIsBig ? _mm_and_si128(block, _mm_set1_epi16(0xFF)) : _mm_srli_epi16(block, 8);
    return _mm_and_si128(_mm_cmpgt_epi16(high_bytes, _mm_set1_epi16(kFirstHighByte - 1)),
                         _mm_cmplt_epi16(high_bytes, _mm_set1_epi16(kLastHighByte + 1)));
  }

  static Extent plain_start(__m128i block, size_t size) {
    unsigned plain = _mm_movemask_epi8(ascii_units(block));
    if (plain != 0xFFFF) plain |= _mm_movemask_epi8(caseless_units(block));
    const size_t units = std::countr_zero(~plain | 1U << size) / 2;
    return {2 * units, units};
  }

  // The bytes of an ideograph may look like letters.
  static __m128i in_case(LetterCase to, __m128i block) {
    return _mm_xor_si128(block, _mm_and_si128(ascii_units(block), case_bits(to, block)));
  }
};

// Converts what a text begins with of characters that need no look at the tables: a block at most.
template <typename Blocks>
Extent convert_block(LetterCase to, ByteSpan text, MutableByteSpan out) {
  const size_t size = std::min(text.size(), kBlock);
  if (size > out.size() || !Blocks::begin(text)) return {};
  const __m128i block = load_block(text);
  const Extent done = Blocks::plain_start(block, size);
  if (done.bytes == kBlock || text.size() >= kTextForBlock) {
    store_block(out.data(), Blocks::in_case(to, block));  // the caller writes over the rest
  } else {
    store_part(out.data(), Blocks::in_case(to, block), done.bytes);
  }
  return done;
}

bool overlap(ByteSpan a, ByteSpan b) {
  const auto first = reinterpret_cast<uintptr_t>(a.data());
  const auto second = reinterpret_cast<uintptr_t>(b.data());
  return first < second + b.size() && second < first + a.size();
}

// Finds the classes of characters.
template <typename E>
class ClassFinder {
 public:
  explicit ClassFinder(locale::CharsetView tables)
      : tables_(tables),
        trie_(tables.class_trie()),
        has_trie_(tables.has_item(locale::kClassTrieItem)) {}

  uint16_t find(ByteSpan character) const {
    if (character.size() == 1 || character[0] == 0) return tables_.class_of_byte(character[0]);
    if (std::is_same_v<E, Gb18030Encoding> && character.size() == 4) {
      return tables_.class_of_four_bytes(locale::gb18030_index_of(character.data()));
    }
    return has_trie_ ? trie_.find(character.data(), character.size()) : 0;
  }

 private:
  locale::CharsetView tables_;
  locale::ByteTrie trie_;
  bool has_trie_;
};

// Writes the code of a character's partner, or the character itself if that is 0. Returns the
// length, or 0 if it does not fit.
size_t put_partner(ByteSpan character, uint32_t partner, MutableByteSpan out) {
  const size_t width = partner == 0 ? character.size() : code_width(partner);
  if (width > out.size()) return 0;
  return partner == 0 ? copy_character(out.data(), character)
                      : store_code(out.data(), partner, width);
}

// Returns 0 too if the set lacks one of them. Then the output, which may be the text itself, is
// left alone.
size_t put_letters(const Charset& charset, std::span<const uint16_t> letters, MutableByteSpan out) {
  if (out.size() < letters.size() * LX_MAX_CHARACTER_BYTES) return 0;
  uint8_t text[std::extent_v<decltype(lxspecial::result)> * LX_MAX_CHARACTER_BYTES];
  const size_t length = with_codec(charset.object(), [&](auto codec) {
    size_t size = 0;
    for (const uint16_t letter : letters) {
      const size_t width = codec.encode(letter, &text[size]);
      if (width == 0) return width;
      size += width;
    }
    return size;
  });
  copy_bytes(out.data(), {text, length});
  return length;
}

bool is_utf8_surrogate(ByteSpan character) {
  return character.size() == 3 && character[0] == 0xED && character[1] >= 0xA0;
}

bool is_shift_byte(const auto&, uint8_t) { return false; }
bool is_shift_byte(const ShiftEncoding& encoding, uint8_t byte) {
  return encoding.shift_bytes().contains(byte);
}

}  // namespace

uint32_t CasePartners::find(uint32_t code, uint16_t char_class) {
  if (set_.has(locale::kCharsetCaseDifferences)) return set_.change_case(to_, code, char_class);
  if (pairs_.empty()) {
    pairs_ = set_.counted_item<locale::CodePair>(
        to_ == LetterCase::kUpper ? locale::kUpperCaseItem : locale::kLowerCaseItem);
  }
  Found& last = last_of(code);
  const auto step = static_cast<int32_t>(code - last.code) / 2;
  const uint32_t place = last.place + static_cast<uint32_t>(step);
  if (place < pairs_.size() && pairs_[place].key == code) return pairs_[place].value;
  const locale::CodePair* pair = locale::find_by_key(pairs_, code);
  if (pair == nullptr) return code;
  last = {static_cast<uint32_t>(pair - pairs_.data()), code};
  return pair->value;
}

CaseRows::CaseRows(const lxsortobj& sort, LetterCase to) : sort_(&sort), to_(to) {
  const auto item = to == LetterCase::kUpper ? locale::kSortSpecialUpperCaseItem
                                             : locale::kSortSpecialLowerCaseItem;
  for (const lxspecial& row : locale::rows_of<lxspecial>(&sort, item)) {
    slots_ |= uint64_t{1} << row.code % 64;
    need_context_ |= row.kind != LX_SPECIAL_IN_ANY_CONTEXT;
    allow_blocks_ &= row.code >= 0x80 && row.code < kFirstCaselessValue;
  }
}

const lxspecial* CaseRows::find_either(uint32_t value, uint32_t partner) const {
  const lxspecial* row = find(value, 0);
  return row != nullptr ? row : find(partner, 0);
}

CaseRuns::CaseRuns(const Charset& charset, ub4 operation, const lxsortobj* sort)
    : CaseRuns(charset, operation, charset.tables(), Growth::kAllowed) {
  if (sort == nullptr) return;
  has_rows_ = true;
  for (Side& side : sides_) side.rows = CaseRows(*sort, side.to);
}

CaseRuns::CaseRuns(const Charset& charset, ub4 operation, locale::CharsetView tables, Growth growth)
    : charset_(charset),
      tables_(tables),
      growth_(growth),
      by_words_(operation == LX_CASE_INITIAL_CAPITALS),
      to_(letter_case(operation)),
      words_(charset.is_single_byte() ? LX_CLASS_LETTER : kCasedClasses),
      sides_{{tables, LetterCase::kUpper}, {tables, LetterCase::kLower}} {}

// Writes the letters that a row gives for a character, or else its partner. Returns as
// put_partner() does; 0 also stands for what is left to the caller.
size_t CaseRuns::put_by_row(const CaseRows& rows, ByteSpan character, uint32_t partner,
                            MutableByteSpan out) {
  const uint32_t value = charset_.to_unicode(character);
  const uint32_t plain = partner == 0 ? value : charset_.to_unicode(Character::from_code(partner));
  if (!rows.may_have(value, plain)) return put_partner(character, partner, out);
  if (rows.need_context()) return 0;
  const lxspecial* row = rows.find_either(value, plain);
  if (row == nullptr) return put_partner(character, partner, out);
  const std::span letters = locale::result_of(*row);
  if (charset_.is_shift_sensitive() && letters.size() != 1) return 0;
  const size_t size = put_letters(charset_, letters, out);
  if (size != 0) letters_added_ += letters.size() - 1;
  return size;
}

// The characters of one byte that a text begins with. Steps of a known size let the processor run
// ahead.
template <bool kByWords, typename E>
size_t CaseRuns::convert_short(E encoding, ByteSpan text, MutableByteSpan out) {
  const uint16_t* const classes = tables_.class_table();
  const uint16_t* const unicode = tables_.unicode_table();
  const uint8_t* const cases[] = {sides_[0].bytes, sides_[1].bytes};
  const bool has_rows = has_rows_;
  const size_t end = std::min(text.size(), out.size());
  WordCase words = kByWords ? words_ : WordCase(0);
  size_t at = 0;
  for (; at < end; ++at) {
    const uint8_t byte = text[at];
    if (encoding.announced_width(text.subspan(at)) != 1 || is_shift_byte(encoding, byte)) break;
    const size_t side = index_of(kByWords ? words.current() : to_);
    WordCase next_words = words;
    const bool changes = !kByWords || next_words.pass(classes[byte], [&] { return unicode[byte]; });
    const uint8_t partner = changes ? cases[side][byte] : byte;
    if (has_rows && sides_[side].rows.may_have(unicode[byte], unicode[partner])) break;
    out[at] = partner;
    words = next_words;
  }
  if (kByWords) words_ = words;
  return at;
}

// The first character, if it is not left to the caller, and the longer ones after it.
template <bool kByWords, typename E>
CaseProgress CaseRuns::convert_long(E encoding, ByteSpan text, MutableByteSpan out) {
  const bool grows = growth_ == Growth::kAllowed;
  constexpr bool kShifts = std::is_same_v<E, ShiftEncoding>;
  const ClassFinder<E> classes(tables_);
  CaseProgress done = {0, 0};
  WordCase words = kByWords ? words_ : WordCase(0);
  size_t width = encoding.width(text);
  while (width > (done.bytes_read == 0 ? 0 : 1)) {
    const ByteSpan character = text.subspan(done.bytes_read, width);
    if (is_shift_byte(encoding, character[0]) || (!grows && is_utf8_surrogate(character))) break;
    const MutableByteSpan room = out.subspan(done.bytes_written);
    const uint16_t char_class = classes.find(character);
    Side& side = sides_[index_of(kByWords ? words.current() : to_)];
    WordCase next_words = words;
    const auto value = [&] { return charset_.to_unicode(character); };
    const bool changes = !kByWords || next_words.pass(char_class, value);
    uint32_t partner = changes ? side.partner_of(character, char_class) : 0;
    if (kByWords && changes && side.to == LetterCase::kUpper) {
      const Character initial = title_case_unless_upper(charset_, character);
      if (!initial.empty()) partner = code_of(initial);
    }
    if (!grows && code_width(partner) > width) partner = 0;
    const size_t partner_width = has_rows_ ? put_by_row(side.rows, character, partner, room)
                                           : put_partner(character, partner, room);
    if (partner_width == 0 || (kShifts && partner_width != width)) break;
    words = next_words;
    ++characters_;
    done.bytes_read += width;
    done.bytes_written += partner_width;
    width = encoding.width(text.subspan(done.bytes_read));
  }
  if (kByWords) words_ = words;
  return done;
}

// A block store reaches past what it converts, which in place would be text not yet read.
bool CaseRuns::allow_blocks(ByteSpan text, ByteSpan out) const {
  return sides_[index_of(to_)].rows.allow_blocks() && !overlap(text, out);
}

template <bool kByWords, typename E>
CaseProgress CaseRuns::convert_bytes(E encoding, ByteSpan text, MutableByteSpan out) {
  using Blocks = std::conditional_t<std::is_same_v<E, Utf8Encoding>, Utf8Blocks, ByteBlocks>;
  const bool by_blocks = !kByWords && !std::is_same_v<E, ShiftEncoding> &&
                         tables_.has(locale::kCharsetAsciiCompatible) && allow_blocks(text, out);
  CaseProgress done = {0, 0};
  const auto rest = [&] { return text.subspan(done.bytes_read); };
  const auto room = [&] { return out.subspan(done.bytes_written); };
  const auto take = [&](CaseProgress part, size_t characters) {
    done.bytes_read += part.bytes_read;
    done.bytes_written += part.bytes_written;
    characters_ += characters;
    return part.bytes_read != 0;
  };
  while (!rest().empty()) {
    if (by_blocks) {
      const Extent block = convert_block<Blocks>(to_, rest(), room());
      if (take({block.bytes, block.bytes}, block.characters)) continue;
    }
    if (encoding.width(rest()) == 1) {
      const size_t size = convert_short<kByWords>(encoding, rest(), room());
      take({size, size}, size);
    }
    if (!take(convert_long<kByWords>(encoding, rest(), room()), 0)) break;
  }
  return done;
}

template <bool kByWords, std::endian kOrder>
CaseProgress CaseRuns::convert_units(ByteSpan text, MutableByteSpan out) {
  using Units = Utf16Encoding<kOrder>;
  const uint16_t* const classes = tables_.class_table();
  const locale::ByteTrie trie = tables_.class_trie();
  const bool has_rows = has_rows_;
  WordCase words = kByWords ? words_ : WordCase(0);
  Side* side = &sides_[index_of(to_)];
  const bool by_blocks = !kByWords && allow_blocks(text, out);
  const size_t end = std::min(text.size(), out.size()) & ~size_t{1};
  size_t at = 0;
  while (at < end) {
    if (by_blocks) {
      const size_t done =
          convert_block<UnitBlocks<kOrder>>(to_, text.subspan(at, end - at), out.subspan(at)).bytes;
      at += done;
      if (done != 0) continue;
    }
    uint32_t value = Units::unit_at(&text[at]);
    if (is_surrogate(value)) [[unlikely]] {
      if (end - at < 4) break;
      value = pack_surrogates(value, Units::unit_at(&text[at + 2]));
      if (!is_surrogate_pair(value)) break;
    }
    const bool is_common = value < locale::kByteValues;
    const uint16_t char_class = is_common ? classes[value] : trie.find_unicode(value);
    WordCase next_words = words;
    if constexpr (kByWords) side = &sides_[index_of(words.current())];
    uint32_t partner = value;
    if (!kByWords || next_words.pass(char_class, [&] { return value; })) {
      partner = is_common ? side->units[value] : side->partners.of(value, char_class);
      if (kByWords && side->to == LetterCase::kUpper) {
        if (const uint32_t letter = title_case_unless_upper(value); letter != 0) partner = letter;
      }
    }
    if (has_rows && side->rows.may_have(value, partner)) {
      if (side->rows.need_context()) break;
      const lxspecial* row = side->rows.find_either(value, partner);
      if (row != nullptr && row->result_length != 1) break;
      if (row != nullptr) partner = row->result[0];
    }
    if (units_in(value) != units_in(partner)) break;
    if (is_packed_pair(partner)) [[unlikely]] {
      at += Utf16Codec<kOrder>::store_pair(partner, &out[at]);
    } else {
      Units::store_unit(&out[at], partner);
      at += 2;
    }
    words = next_words;
  }
  if (kByWords) words_ = words;
  characters_ += at / 2;
  return {at, at};
}

template <bool kByWords>
CaseProgress CaseRuns::convert_by(ByteSpan text, MutableByteSpan out, bool shifted) {
  return with_encoding(charset_.encoding(shifted), [&](auto encoding) {
    using E = decltype(encoding);
    if constexpr (std::is_same_v<E, BigUtf16Encoding>) {
      return convert_units<kByWords, std::endian::big>(text, out);
    } else if constexpr (std::is_same_v<E, LittleUtf16Encoding>) {
      return convert_units<kByWords, std::endian::little>(text, out);
    } else {
      return convert_bytes<kByWords>(encoding, text, out);
    }
  });
}

CaseProgress CaseRuns::convert(ByteSpan text, MutableByteSpan out, bool shifted) {
  // Without the tables of AL16UTF16 no character has a case.
  if (charset_.in_units() && !tables_.has(locale::kCharsetUnits)) return {0, 0};
  return by_words_ ? convert_by<true>(text, out, shifted) : convert_by<false>(text, out, shifted);
}

}  // namespace tessel::text
