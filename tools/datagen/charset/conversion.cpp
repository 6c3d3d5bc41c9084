// The tables between a set's codes and Unicode.
#include <unicode/unorm2.h>

#include <algorithm>

#include "charset/draft.h"
#include "support/icu.h"

namespace tessel::datagen {
namespace {

using locale::kByteValues;
using Mappings = std::span<const Mapping>;

// by_code is sorted, so the single bytes form its front and this is the rest; lxdcsusw covers the
// single bytes. The span points into the page.
Mappings multibyte_mappings(const CodePage& page) {
  const auto first = std::partition_point(page.by_code.begin(), page.by_code.end(),
                                          [](const Mapping& m) { return m.code < kByteValues; });
  return {first, page.by_code.end()};
}

// Takes off `rest` the mappings whose code points are below `end`.
Mappings take_below(Mappings& rest, char32_t end) {
  // Stops at the first code point that is too high, so `rest` must be ascending. Callers pass
  // rising ends and so use up the list in one pass.
  size_t count = 0;
  while (count < rest.size() && rest[count].code_point < end) ++count;
  const Mappings taken = rest.first(count);
  rest = rest.subspan(count);
  return taken;
}

// Starts inverted, so that the first byte noted sets both ends. size() means something only after
// that; on an untouched range it would wrap around.
struct ByteRange {
  uint8_t lowest = 0xFF;
  uint8_t highest = 0;

  size_t size() const { return highest - lowest + 1; }
};

ByteRange range_of_byte(Mappings mappings, unsigned shift) {
  ByteRange range;
  for (const Mapping& mapping : mappings) {
    range.lowest = std::min<uint8_t>(range.lowest, mapping.code >> shift);
    range.highest = std::max<uint8_t>(range.highest, mapping.code >> shift);
  }
  return range;
}

void add_decode_array(CharsetDraft& draft, Mappings mappings) {
  const ByteRange leads = range_of_byte(mappings, 8);
  const ByteRange trails = range_of_byte(mappings, 0);
  std::vector<uint16_t> units(leads.size() * trails.size(), kReplacementCharacter);
  for (const Mapping& mapping : mappings) {
    const size_t row = (mapping.code >> 8) - leads.lowest;
    // One row for each lead byte in the range, with U+FFFD in the gaps. With leads from 81 and
    // trails from 40 to FE a row has 191 units, so 8140 is at index 0 and 8240 at 191.
    units[row * trails.size() + (mapping.code & 0xFF) - trails.lowest] = mapping.code_point;
  }
  draft.fixed.lxdcspf = leads.lowest;
  draft.fixed.lxdcspl = leads.highest;
  draft.fixed.lxdcspa = trails.lowest;
  draft.fixed.lxdcsps = trails.size();
  draft.items[locale::kDecodeItem].add_all(units);
}

void add_decode_trie(CharsetDraft& draft, Mappings mappings) {
  const ByteRange last_bytes = range_of_byte(mappings, 0);
  TrieBuilder builder({.filler = kReplacementCharacter,
                       .first_filled = last_bytes.lowest,
                       .last_filled = last_bytes.highest,
                       .wide_values = draft.has(locale::kCharsetWideTables)});
  for (const Mapping& mapping : mappings) {
    builder.set(mapping.code, code_width(mapping.code), mapping.code_point);
  }
  const Trie trie = builder.finish();
  draft.fixed.lxdcsfl |= locale::kCharsetDecodeTrie;
  // The fields are used differently from add_decode_array(): with a trie, lxdcspa and lxdcspf are
  // the ends of the range of last bytes. The flag set above tells the two layouts apart.
  draft.fixed.lxdcspa = last_bytes.lowest;
  draft.fixed.lxdcspf = last_bytes.highest;
  draft.set_count(locale::kDecodeItem, trie.head_size / sizeof(locale::TrieNode));
  draft.items[locale::kDecodeItem] = trie.image;
}

// The 256 block descriptors of an EncodeTable, and the blocks behind them.
class EncodeTableWriter {
 public:
  void add_descriptor(const lxdum& descriptor) { table_.add_record(descriptor, &lxdum::offset); }
  // Offsets count from the start of the table and allow for 256 descriptors, so a caller must add
  // exactly that many before finish().
  uint32_t add_block(std::string_view block) {
    return kByteValues * sizeof(lxdum) + blocks_.add_bytes(block.data(), block.size());
  }
  Image finish() {
    table_.add_image(blocks_);
    table_.align(4);
    return table_;
  }

 private:
  Image table_;
  Image blocks_;
};

// Every descriptor leads to a full block, so that a lookup needs no test.
Image single_byte_encode_table(Mappings rest, uint8_t replacement) {
  EncodeTableWriter writer;
  const std::string gaps(kByteValues, static_cast<char>(replacement));
  const uint32_t empty_block = writer.add_block(gaps);
  for (char32_t high = 0; high < kByteValues; ++high) {
    // U+20AC falls under high byte 20, at position AC of its block. High bytes without characters
    // share the one block of replacements.
    const Mappings mappings = take_below(rest, (high + 1) << 8);
    std::string block = gaps;
    for (const Mapping& m : mappings) block[m.code_point & 0xFF] = static_cast<char>(m.code);
    writer.add_descriptor({mappings.empty() ? empty_block : writer.add_block(block), 0, 1});
  }
  return writer.finish();
}

// Entries are at least two bytes wide, since a one-byte entry of zero would read as no entry. In a
// full block, for the same reason, there is no way to leave a gap: one with gaps is compressed.
lxdum add_multibyte_block(EncodeTableWriter& writer, Mappings mappings) {
  lxdum descriptor{};
  size_t width = 2;
  bool lead_shared = true;
  for (const Mapping& mapping : mappings) {
    const size_t length = code_width(mapping.code);
    width = std::max(width, length);
    if (length == 4 && descriptor.lead == 0) descriptor.lead = first_byte(mapping.code);
    lead_shared &= length <= 2 || mapping.code >> 24 == descriptor.lead;
    lead_shared &= length != 3;
  }
  // Four-byte codes with one lead keep it in the descriptor and store three bytes each: 8EA2A1A1
  // becomes A2A1A1 beside lead 8E. A three-byte code in the block rules this out, since its entry
  // would look like a four-byte code without its lead. Two-byte codes may be mixed in, as they are
  // padded with a leading zero.
  if (width == 4 && lead_shared) {
    descriptor.flags |= locale::kBlockSharedLead;
    width = 3;
  }
  descriptor.flags |= width;

  std::string block;
  // Code points are unique by now, so fewer than 256 mappings means gaps. The entries then follow
  // a bitmap, in the order of its bits, so an entry's place is the number of bits set before its
  // own. For U+3042 the low byte is 66, which is bit 2 of byte 8.
  if (mappings.size() < kByteValues) {
    descriptor.flags |= locale::kBlockCompressed;
    block.resize(locale::kBlockBitmapSize);
    for (const Mapping& m : mappings) {
      block[(m.code_point & 0xFF) / 8] |= static_cast<char>(1 << (m.code_point % 8));
    }
  }
  for (const Mapping& mapping : mappings) {
    for (size_t left = width; left-- > 0;) block += static_cast<char>(mapping.code >> (8 * left));
  }
  descriptor.offset = writer.add_block(block);
  return descriptor;
}

Image multibyte_encode_table(Mappings rest, char32_t plane_start) {
  EncodeTableWriter writer;
  for (char32_t high = 0; high < kByteValues; ++high) {
    const Mappings mappings = take_below(rest, plane_start + ((high + 1) << 8));
    // Unlike in the single-byte table, a high byte without characters gets a zeroed descriptor and
    // no block.
    writer.add_descriptor(mappings.empty() ? lxdum{} : add_multibyte_block(writer, mappings));
  }
  return writer.finish();
}

Image encode_tables_by_plane(Mappings rest) {
  Image directory;
  Image planes;
  for (char32_t plane = 0; plane < kByteValues; ++plane) {
    const Mappings mappings = take_below(rest, (plane + 1) << 16);
    // Offsets count from the end of the directory, so the first table is at 0 and a missing plane
    // needs a marker of its own. The offset must be taken before the table is appended.
    directory.add<uint32_t>(mappings.empty() ? locale::PlaneDirectory::kNoPlane : planes.size());
    if (!mappings.empty()) planes.add_image(multibyte_encode_table(mappings, plane << 16));
  }
  directory.add_image(planes);
  return directory;
}

// The full-width character that a half-width one is a form of.
char32_t full_width_kana(char32_t half_width) {
  // Takes one step of the compatibility decomposition: U+FF71 gives U+30A2, and U+FF9E gives
  // U+3099, which becomes U+309B below.
  const char32_t c =
      icu_text(unorm2_getRawDecomposition, icu_call(unorm2_getNFKCInstance), half_width).at(0);
  // The voicing marks decompose to combining characters; JIS X 0208 has the spacing ones.
  return c == 0x3099 || c == 0x309A ? c + 2 : c;
}

}  // namespace

void add_conversion_tables(CharsetDraft& draft) {
  const CodePage& page = draft.page;
  for (uint32_t byte = 0; byte < kByteValues; ++byte) {
    draft.fixed.lxdcsusw[byte] =
        fit<uint16_t>(uint32_t{page.code_point_of(byte)}, "the Unicode value of a byte");
  }
  if (draft.is_unicode()) return;

  Image& encode_item = draft.items[locale::kEncodeItem];
  if (page.max_width() == 1) {
    // lxdcsds fills the gaps of the table, so it must be set before this step.
    encode_item = single_byte_encode_table(page.by_code_point, draft.fixed.lxdcsds);
  } else if (page.by_code_point.back().code_point >= kFirstSupplementary) {
    // Must come before add_decode_trie(), which reads the flag to choose the width of its values.
    draft.fixed.lxdcsfl |= locale::kCharsetWideTables;
    add_decode_trie(draft, multibyte_mappings(page));
    encode_item = encode_tables_by_plane(page.by_code_point);
  } else {
    (page.max_width() == 2 ? add_decode_array : add_decode_trie)(draft, multibyte_mappings(page));
    encode_item = multibyte_encode_table(page.by_code_point, 0);
  }
  draft.items[locale::kDecodeItem].align(4);
}

void add_preferred_codes(CharsetDraft& draft) {
  constexpr char32_t kYen = 0xA5;
  constexpr char32_t kFullWidthYen = 0xFFE5;
  constexpr char32_t kFirstHalfWidthKana = 0xFF61;
  constexpr char32_t kLastHalfWidthKana = 0xFF9F;
  constexpr uint32_t kFirstKanaCode = 0x21;

  std::vector<locale::CodePair> pairs;
  for (char32_t c = 0xA1; c <= 0xFF; ++c) {
    const uint32_t code = draft.page.code_of(c == kYen ? kFullWidthYen : c);
    if (code != CodePage::kNoCode) pairs.push_back({c, code});
  }
  const bool half_width = draft.entry.id == LX_CHARSET_JAPANESE_ESCAPED_2;
  for (char32_t c = kFirstHalfWidthKana; c <= kLastHalfWidthKana; ++c) {
    // The half-width kana have consecutive codes here: U+FF61 is 21, U+FF71 is 31 and U+FF9F is
    // 5F. For other sets the full-width form is looked up; a missing one gives kNoCode, which is
    // too large for the uint16_t below.
    const uint32_t code = half_width ? kFirstKanaCode + (c - kFirstHalfWidthKana)
                                     : draft.page.code_of(full_width_kana(c));
    pairs.push_back({c, fit<uint16_t>(code, "a preferred code")});
  }
  draft.set_pairs(locale::kPreferredCodesItem, pairs);
}

}  // namespace tessel::datagen
