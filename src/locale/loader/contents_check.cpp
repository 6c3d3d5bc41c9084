// Readers follow the offsets within an object's tables without looking at them, millions of times.
// So they are looked at once, when the object is loaded: each table that holds offsets is read
// through, and each offset must lead to a whole level, block or page within the object.
#include <algorithm>

#include "locale/format/break_classes.h"
#include "locale/format/charset.h"
#include "locale/format/escape_charset.h"
#include "locale/format/folding.h"
#include "locale/format/sort.h"
#include "locale/loader/layout.h"
#include "locale/loader/weights_check.h"

namespace tessel::locale {
namespace {

constexpr size_t kLevelSize = kByteValues * sizeof(TrieNode);
constexpr size_t kBlockTableSize = kByteValues * sizeof(lxdum);
constexpr size_t kLongestCharacter = 4;

// From `place` to the end of the object.
ByteSpan rest_of(const lxdoh& object, const void* place) {
  // The bound is the end of the object by its own stated size, not the end of the item, so a table
  // may run on past its item.
  const auto* start = static_cast<const uint8_t*>(place);
  return {start, record_at<uint8_t>(&object, object.lxdohsiz)};
}

bool holds(ByteSpan area, size_t offset, size_t size) { return offset + size <= area.size(); }

// Items are read in place as arrays of units or words, so each must start at a suitable address.
// Empty items hold nothing to read and are passed over.
bool has_aligned_items(const lxdoh& object, size_t alignment) {
  const ItemTable items(object);
  for (size_t index = 0; index + 1 < items.count(); ++index) {
    const ByteSpan item = items.item(index);
    if (!item.empty() && reinterpret_cast<uintptr_t>(item.data()) % alignment != 0) return false;
  }
  return true;
}

// Levels may overlap, so the nodes are taken as one array: whichever of them a walk arrives at, it
// leads to further nodes or to values.
bool is_sound_trie(CharsetView charset, CharsetItem item, size_t node_bytes) {
  const ByteSpan area = rest_of(charset->lxdcsoh, charset.item_start(item));
  // `node_bytes` is the length of the node array at the front, which must hold at least the root's
  // level. The values may lie anywhere up to the end of the object.
  if (node_bytes < kLevelSize || node_bytes > area.size()) return false;
  const std::span nodes(record_at<TrieNode>(area.data(), 0), node_bytes / sizeof(TrieNode));
  return std::ranges::all_of(nodes, [&](const TrieNode& node) {
    if (node.offset == 0) return true;
    if (node.leaf == 0) {
      // A further level must start on a node and end within the node array, so that a walk meets
      // only nodes checked here. With nodes of 8 bytes and `node_bytes` 4096, offset 2048 passes,
      // but 2056 would end at 4104 and fails.
      return node.offset % sizeof(TrieNode) == 0 &&
             holds(area.first(node_bytes), node.offset, kLevelSize);
    }
    const size_t value_size = node.wide != 0 ? sizeof(uint32_t) : sizeof(uint16_t);
    return node.offset % value_size == 0 && holds(area, node.offset, kByteValues * value_size);
  });
}

// Whether every walk from `node` of a sound trie ends within `bytes_left` more bytes.
bool ends_within(const void* trie, const TrieNode& node, size_t bytes_left) {
  if (node.offset == 0 || node.leaf != 0) return true;
  // An inner node needs two more bytes, one to choose in its level and one to choose a value of
  // the leaf found there. For a character of 3 bytes the node of the lead has 2 left and passes if
  // its level holds leaves; another inner node below it would have 1 and fail. The falling count
  // also ends a trie that leads back to itself.
  if (bytes_left < 2) return false;
  const std::span level(record_at<TrieNode>(trie, node.offset), kByteValues);
  return std::ranges::all_of(level, [&](const TrieNode& next) {
    return next.leaf != 0 || ends_within(trie, next, bytes_left - 1);
  });
}

// Some readers are given no length, and take bytes for as long as the trie asks for them.
bool stays_within_characters(CharsetView charset, CharsetItem item) {
  const auto* root = record_at<TrieNode>(charset.item_start(item), 0);
  for (size_t lead = 0; lead < kByteValues; ++lead) {
    const size_t length = charset.lead_length(static_cast<uint8_t>(lead));
    if (!ends_within(root, root[lead], length - 1)) return false;
  }
  return true;
}

bool is_sound_block(ByteSpan table, const lxdum& block) {
  const size_t entry_size = block.flags & kBlockEntrySizeMask;
  if (entry_size == 0) return true;
  if (entry_size > kLongestCharacter) return false;
  if ((block.flags & kBlockSharedLead) != 0 && entry_size < 3) return false;
  if ((block.flags & kBlockCompressed) == 0)
    return holds(table, block.offset, kByteValues * entry_size);
  // A compressed block starts with a bitmap and stores an entry only for each bit set in it. With
  // 10 bits set and entries of 2 bytes, 20 bytes must follow the bitmap. The bitmap must be known
  // to fit before its bits are counted.
  if (!holds(table, block.offset, kBlockBitmapSize)) return false;
  size_t entries = 0;
  for (size_t at = 0; at < kBlockBitmapSize; at += sizeof(uint64_t)) {
    entries += std::popcount(load<uint64_t>(&table[block.offset + at]));
  }
  return holds(table, block.offset, kBlockBitmapSize + entries * entry_size);
}

bool is_sound_encode_table(ByteSpan table, bool single_byte) {
  if (table.size() < kBlockTableSize) return false;
  const std::span blocks(record_at<lxdum>(table.data(), 0), kByteValues);
  return std::ranges::all_of(blocks, [&](const lxdum& block) {
    // For a single-byte set each block must also have 256 bytes at its offset, even a block that
    // is_sound_block passes as empty.
    return is_sound_block(table, block) &&
           (!single_byte || holds(table, block.offset, kByteValues));
  });
}

bool has_sound_encoding(CharsetView charset) {
  const ByteSpan item = rest_of(charset->lxdcsoh, charset.item_start(kEncodeItem));
  if (!charset.has(kCharsetWideTables))
    return is_sound_encode_table(item, charset.is_single_byte());
  if (charset.is_single_byte() || item.size() < sizeof(PlaneDirectory)) return false;
  // The directory's offsets count from its end, and those in a plane's blocks from the start of
  // that plane.
  const ByteSpan planes = item.subspan(sizeof(PlaneDirectory));
  return std::ranges::all_of(record_at<PlaneDirectory>(item.data(), 0)->offsets,
                             [&](uint32_t offset) {
                               return offset == PlaneDirectory::kNoPlane ||
                                      (offset % alignof(lxdum) == 0 && offset <= planes.size() &&
                                       is_sound_encode_table(planes.subspan(offset), false));
                             });
}

bool has_sound_decoding(CharsetView charset) {
  if (charset.has(kCharsetDecodeTrie | kCharsetWideTables)) {
    return is_sound_trie(charset, kDecodeItem, charset->lxdcsnm[kDecodeItem] * sizeof(TrieNode));
  }
  if (charset.has(kCharsetTabledUtf8)) return false;  // its readers would walk the array as a trie
  // Without a trie the values form a plain array of rows, each lxdcsps units long. With lxdcspf
  // 129, lxdcspl 254 and lxdcsps 190 there are 126 rows, and the item itself must hold 126 * 190 =
  // 23940 units.
  const size_t rows = std::max(charset->lxdcspl - charset->lxdcspf + 1, 0);
  return charset.item<uint16_t>(kDecodeItem).size() >= rows * charset->lxdcsps;
}

// The conversion of these sets is arithmetic.
bool needs_no_tables(CharsetView charset) {
  const unsigned id = charset.id();
  const bool unicode_form = id == LX_CHARSET_UTF8 || id == LX_CHARSET_UTFE ||
                            id == LX_CHARSET_AL32UTF8 || id == LX_CHARSET_AL16UTF16;
  // The id alone does not excuse a set: one that is flagged as having tables still has them
  // checked.
  return unicode_form && !charset.is_single_byte() &&
         !charset.has(kCharsetTabledUtf8 | kCharsetWideTables);
}

bool has_sound_members(const EscapeCharset& charset) {
  return std::ranges::all_of(charset.members, [](const EscapeMember& member) {
    return member.designation_length <= sizeof member.designation &&
           member.shift_length <= sizeof member.shift &&
           member.intermediate_width <= kLongestCharacter;
  });
}

// Some readers of UTF-8 go by its form, and the others must not find longer characters there.
bool has_utf8_lengths(CharsetView charset) {
  for (unsigned lead = 0; lead < kByteValues; ++lead) {
    // The leading one bits of a byte tell its length: 0xE3 has three, so up to 3 is accepted,
    // while 0x41 has none and is raised to 1. A shorter length than announced passes.
    const int announced = std::max(std::countl_one(static_cast<uint8_t>(lead)), 1);
    if (charset.lead_length(lead) > static_cast<size_t>(announced)) return false;
  }
  return true;
}

bool has_sound_break_classes(CharsetView charset) {
  return std::ranges::all_of(charset.item<TextBreakClasses>(kTextBreakClassesItem),
                             [](const TextBreakClasses& classes) {
                               return static_cast<size_t>(classes.character) < kCharacterClasses &&
                                      static_cast<size_t>(classes.word) < kWordClasses &&
                                      static_cast<size_t>(classes.sentence) < kSentenceClasses;
                             });
}

bool is_sound_charset(CharsetView charset) {
  // Readers know the database and these multibyte sets by their ids alone.
  const bool has_database = charset.id() == LX_CHARSET_AL16UTF16;
  const bool is_gb18030 = charset.id() == LX_CHARSET_GB18030;
  if (charset.has(kCharsetFormTables) && charset.item<FormTables>(kFormTablesItem).empty())
    return false;
  // Sets of this kind have a layout of their own, so they are settled here and do not reach the
  // checks of tries and tables below.
  if (charset.has(kCharsetEscapeSwitched)) {
    return !has_database && !is_gb18030 && has_sound_members(as_escape_charset(charset.object()));
  }
  // Readers take these ids for the built-in objects, which have other layouts.
  if (charset.id() == LX_CHARSET_COMMON_CODES || charset.id() == LX_CHARSET_UTF16) return false;
  // The Japanese sets that are switched in code count their escape sequences as part of a
  // character.
  if (charset.max_width() == 0 || charset.max_width() > LX_MAX_CHARACTER_BYTES) return false;
  if (charset.has(kCharsetShiftSensitive)) {
    if (charset.max_width() > kLongestCharacter) return false;
    // Such a shift byte would be passed where it is the NUL that ends a text.
    if ((charset.shift_in() == 0) != (charset.shift_out() == 0)) return false;
  }
  if (charset.has(kCharsetUnits) && charset.max_width() == 1) return false;
  // The flag of the family alone may also mark another Unicode form.
  const bool is_utf8 = charset.id() == LX_CHARSET_UTF8 || charset.id() == LX_CHARSET_AL32UTF8;
  if (is_utf8 && !has_utf8_lengths(charset)) return false;
  for (const CharsetItem item : {kClassTrieItem, kPropertyTrieItem, kBreakTrieItem}) {
    // The class trie is needed by every set that is not single-byte, the other two by sets with
    // kCharsetUnits. One that is present without being needed is checked all the same.
    const bool needed =
        item == kClassTrieItem ? !charset.is_single_byte() : charset.has(kCharsetUnits);
    if (!needed && !charset.has_item(item)) continue;
    if (!is_sound_trie(charset, item, charset->lxdcsnm[item])) return false;
    // Has to come after is_sound_trie, since it follows the nodes' offsets without checking them.
    if (!stays_within_characters(charset, item)) return false;
  }
  if (charset.has(kCharsetCaseDifferences) &&
      std::min(charset.item<uint32_t>(kUpperCaseItem).size(),
               charset.item<uint32_t>(kLowerCaseItem).size()) < kCaseDifferences) {
    return false;
  }
  if (charset.has_item(kShapingClassItem) && charset.shaping_classes().size() < kByteValues)
    return false;
  if (has_database && !(charset.has(kCharsetUnits) && has_sound_normalisation(*charset.object())))
    return false;
  if (!has_sound_break_classes(charset)) return false;
  if (needs_no_tables(charset)) return true;
  // Such a set is excused from the decoding tables only; its encoding table is still checked.
  const bool decodes_bytes =
      charset.is_single_byte() && !is_gb18030 && !is_switched_by_escapes(charset);
  return has_sound_encoding(charset) && (decodes_bytes || has_sound_decoding(charset));
}

bool is_sound_folding(NamedObjectView object) {
  constexpr size_t kPairsOfAHighSurrogate = 1024;
  const size_t page_area =
      object->id == kBaseLettersId ? kBaseLettersPageArea : kCaseFoldingPageArea;
  const auto index = object.item<uint32_t>(kFoldingIndexItem);
  if (index.size_bytes() < page_area) return false;
  const auto entries = index.subspan(page_area / sizeof(uint32_t));
  const auto sequences = object.item<uint32_t>(kFoldingSequenceItem);
  const size_t pairs = object.item<uint32_t>(kFoldingPairItem).size();

  const auto is_page = [&](uint32_t offset) {
    // Page offsets are in bytes from the first entry, and zero passes without a page. Offset 1024
    // is entry 256, so there must be 512 entries for that page to be whole.
    return offset == 0 || offset / sizeof(uint32_t) + kByteValues <= entries.size();
  };
  const auto is_entry = [&](uint32_t entry) {
    const size_t at = entry & ~kFoldMarkMask;
    // The pairs of one high surrogate take 1024 places in a row, one for each low surrogate.
    if ((entry & kFoldMarkMask) == kFoldByPair) return at + kPairsOfAHighSurrogate <= pairs;
    if ((entry & kFoldMarkMask) != kFoldToSequence) return true;
    // The first word of a sequence holds its length. One at 10 with length 3 uses words 11 to 13,
    // so at least 14 are needed. The position is tested first because that word is read here.
    return at < sequences.size() && at + (sequences[at] & ~kFoldMarkMask) < sequences.size();
  };
  return std::ranges::all_of(index.first(kByteValues), is_page) &&
         std::ranges::all_of(entries, is_entry);
}

bool has_sound_pages(const lxsortobj& sort) {
  const ItemTable items(sort.header);
  for (const SortItem item : {kSortMajorPagesItem, kSortMinorPagesItem, kSortBaseLetterPagesItem}) {
    if (items.item(item).empty() && item == kSortBaseLetterPagesItem) continue;
    const ByteSpan table = rest_of(sort.header, items.item(item).data());
    // Base-letter pages hold units and the others single bytes. A base-letter page at offset 64
    // therefore needs 64 + 512 = 576 bytes from the start of the table.
    const size_t value_size = item == kSortBaseLetterPagesItem ? 2 : 1;
    if (!holds(table, 0, sort.counts[item] * sizeof(SortPage))) return false;
    for (size_t page = 0; page < sort.counts[item]; ++page) {
      const size_t offset = load<SortPage>(&table[page * sizeof(SortPage)]).offset;
      if (offset % value_size != 0 || !holds(table, offset, kByteValues * value_size)) return false;
    }
  }
  return true;
}

}  // namespace

// The object must be in the machine's order by now, as counts and offsets are read as they stand.
// Alignment is tested first for each type that has further checks, because those read records in
// place.
bool has_sound_contents(const lxdoh& object) {
  switch (object.lxdohotp) {
    case LX_OBJECT_LANGUAGE:
    case LX_OBJECT_TERRITORY: return has_aligned_items(object, alignof(uint16_t));
    case LX_OBJECT_CHARSET:
      return has_aligned_items(object, alignof(uint32_t)) &&
             is_sound_charset(record_at<lxdcs>(&object, 0));
    case LX_OBJECT_SORT:
      return has_aligned_items(object, alignof(uint16_t)) &&
             has_sound_pages(*record_at<lxsortobj>(&object, 0)) &&
             has_sound_weights(*record_at<lxsortobj>(&object, 0));
    case LX_OBJECT_NAMED: {
      const NamedObjectView named(&object);
      // Only an object whose offset_base() is zero is read as a folding; the others pass on
      // alignment alone.
      return has_aligned_items(object, alignof(uint32_t)) &&
             (named->offset_base() != 0 || is_sound_folding(named));
    }
    case LX_OBJECT_PROFILE:
      return has_aligned_items(object, alignof(uint32_t)) && has_sound_mappings(object);
    default: return true;
  }
}

}  // namespace tessel::locale
