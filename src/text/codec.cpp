#include "text/codec.h"

#include "locale/format/gb18030_ranges.h"

namespace tessel::text {
namespace {

using locale::Gb18030Range;

// Below this, text is mostly narrow, and a one-byte replacement keeps its look.
constexpr uint32_t kFirstWideScript = 0x3000;

// The two blocks that a kCharsetTabledUtf8 set does not encode by arithmetic.
constexpr bool goes_through_tables(uint32_t value) {
  return (value >= 0x3400 && value <= 0x4DFF) || (value >= 0xAC00 && value <= 0xD7A3);
}

// The range whose fields `first` and `last` enclose `key`, or null.
template <typename Field>
const Gb18030Range* find_range(uint32_t key, Field first, Field last) {
  // A binary search, so the ranges must ascend in the field used; they are searched both by index
  // and by code point. With ranges 10 to 20 and 30 to 40, the key 25 stops at the second, whose
  // first is above 25, and gives null.
  const Gb18030Range* const end = std::end(locale::lxcgbMaping);
  const Gb18030Range* range = std::partition_point(
      locale::lxcgbMaping, end, [&](const Gb18030Range& each) { return each.*last < key; });
  return range != end && range->*first <= key ? range : nullptr;
}

}  // namespace

// The narrow code is the default, and a code of 0 counts as absent. By value, 0x00E9 takes the
// narrow code and 0x4E00 the wide one, or the narrow one if there is no wide. A packed pair is
// above the limit and so counts as wide.
size_t store_replacement(locale::CharsetView set, uint32_t value, unsigned choice, uint8_t* out) {
  const uint32_t narrow = set.replacement_byte();
  const uint32_t wide = set.replacement_code();
  uint32_t code = narrow;
  if (choice == LX_REPLACE_SINGLE_BYTE) {
    if (narrow == 0) code = wide;
  } else if (choice != LX_REPLACE_BY_VALUE || value >= kFirstWideScript) {
    if (wide != 0) code = wide;
  }
  return store_code(out, code, code_width(code));
}

uint32_t TableCodec::decode_tabled_utf8(ByteSpan character) const {
  // Any size but 3 is decoded as two bytes, so shorter characters must not get here.
  if (character.size() != 3) return Cesu8Codec::decode_two(character.data());
  const uint32_t value = Cesu8Codec::decode_three(character.data());
  // The block is known only from the value, so the arithmetic comes first and its result is
  // dropped for the two tabled blocks.
  return goes_through_tables(value) ? set_.decode_by_trie(character.data(), 3) : value;
}

size_t TableCodec::encode_unusual(uint32_t value, uint8_t* out) const {
  if (set_.has(locale::kCharsetWideTables)) {
    // Halves that form no surrogate pair have no code point to unpack.
    if (is_packed_pair(value) && !is_surrogate_pair(value)) return 0;
    return set_.encode_code_point(unpack_code_point(value), out);
  }
  // Without wide tables no pair can be encoded, and the length 0 leads to a replacement.
  if (is_packed_pair(value)) return 0;
  if (goes_through_tables(value)) return set_.encode_table().encode(value, out);
  return Cesu8Codec::store_unit(value, out);
}

uint32_t Gb18030Codec::decode_four(const uint8_t* bytes) {
  const uint32_t index = locale::gb18030_index_of(bytes);
  // Unsigned on purpose: an index below the supplementary part wraps to a huge number, so the
  // single comparison below tests both ends.
  const uint32_t beyond_plane = index - locale::kGb18030SupplementaryIndex;
  if (beyond_plane <= kLastCodePoint - kFirstSupplementary) {
    return pack_code_point(kFirstSupplementary + beyond_plane);
  }
  const auto* range = find_range(index, &Gb18030Range::first_index, &Gb18030Range::last_index);
  if (range == nullptr) return kReplacementCharacter;
  // The distance from the start is the same on both sides: in a range from index 100 and code
  // point 0x400, index 105 gives 0x405.
  return range->first_code_point + (index - range->first_index);
}

size_t Gb18030Codec::encode_four(uint32_t value, uint8_t* out) {
  uint32_t index = 0;
  if (is_surrogate_pair(value)) {
    index = unpack_code_point(value) - kFirstSupplementary + locale::kGb18030SupplementaryIndex;
  } else {
    const auto* range =
        find_range(value, &Gb18030Range::first_code_point, &Gb18030Range::last_code_point);
    // The replacement character is refused even if a range holds it, so it is handled like a value
    // that the set lacks.
    if (range == nullptr || value == kReplacementCharacter) return 0;
    index = range->first_index + (value - range->first_code_point);
  }
  return store_code(out, locale::gb18030_code_of_index(index), 4);
}

uint32_t decode_character(locale::CharsetView set, ByteSpan character) {
  return with_codec(set, [&](auto codec) { return codec.decode(character); });
}

Character substitute_for(locale::CharsetView set, uint32_t value, size_t source_width) {
  // Between two single-byte characters no substitute is looked for.
  if (!has_codec(set) || (set.is_single_byte() && source_width == 1)) return {};
  const auto pairs = set.item<locale::CodePair>(locale::kSubstitutesItem);
  const locale::CodePair* pair = locale::find_by_key(pairs, value);
  return pair == nullptr ? Character() : Character::from_code(pair->value);
}

Spelling encode_character(locale::CharsetView set, uint32_t value, unsigned choice) {
  // Three steps in a fixed order: the value itself, a substitute from the set's own list, then the
  // replacement. The two flags tell the caller which of them was used.
  return with_codec(set, [&](auto codec) -> Spelling {
    const auto encoded =
        Character::written_by([&](uint8_t* out) { return codec.encode(value, out); });
    if (!encoded.empty()) return {encoded, false, false};
    // A letter and its mark would be no single character.
    if (!set.is_single_byte()) {
      const Character sign = substitute_for(set, value, choice);
      if (!sign.empty()) return {sign, true, false};
    }
    return {Character::written_by([&](uint8_t* out) { return codec.replace(value, choice, out); }),
            false, true};
  });
}

}  // namespace tessel::text
