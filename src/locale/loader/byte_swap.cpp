// Which fields of each object are wider than a byte. Items are described by the field sizes of
// their records, and every count and offset that the file supplies is held to the item that it is
// in.
#include "locale/loader/byte_swap.h"

#include <tesselcore/locale_loader.h>

#include <cstdarg>
#include <initializer_list>
#include <numeric>

#include "locale/format/charset.h"
#include "locale/format/language.h"
#include "locale/format/named_object.h"
#include "locale/format/profile.h"
#include "locale/format/sort.h"
#include "locale/format/territory.h"
#include "locale/loader/layout.h"

namespace tessel::locale {
namespace {

// The sizes of a record's fields. Those of 2, 4 and 8 bytes are numbers; the others stay.
using Shape = std::initializer_list<size_t>;

constexpr Shape kUnits = {2};
constexpr Shape kWords = {4};
constexpr Shape kTrieNodes = {4, 1, 1, 1, 1};
constexpr Shape kEncodeBlocks = {4, 1, 1, 2};
constexpr Shape kSortPages = {1, 1, 2};
constexpr size_t kDeepestTrie = 4;

size_t size_of(Shape shape) { return std::accumulate(shape.begin(), shape.end(), size_t{0}); }

// Fields of any other size, such as the 14 bytes in item 9 of a sort, are passed over unchanged.
// The result is the address of the next field, so a record is walked by feeding it back in.
uint8_t* swap_field(uint8_t* field, size_t size) {
  if (size == 2 || size == 4 || size == 8) std::reverse(field, field + size);
  return field + size;
}

// Every whole record of `bytes`, which are `stride` apart or else adjacent.
void swap_all(MutableByteSpan bytes, Shape shape, size_t stride = 0) {
  const size_t size = size_of(shape);
  // A rest shorter than one record is left as it is: in 10 bytes of words, those at 0 and 4 are
  // swapped and the last 2 bytes stay. An empty shape without a stride must not come here, as the
  // step would be zero.
  for (size_t at = 0; at + size <= bytes.size(); at += std::max(size, stride)) {
    uint8_t* field = &bytes[at];
    for (const size_t field_size : shape) field = swap_field(field, field_size);
  }
}

// Swaps `count` records at the front of `bytes` and drops them; false if there are not so many.
bool swap_front(MutableByteSpan& bytes, size_t count, Shape shape) {
  const size_t size = count * size_of(shape);
  if (size > bytes.size()) return false;
  swap_all(bytes.first(size), shape);
  // The caller's span now begins behind these records. A caller that still needs their address
  // must take it before the call.
  bytes = bytes.subspan(size);
  return true;
}

// Character sets.

// Swaps the leaves of a trie whose nodes are in the machine's order.
class LeafSwapper {
 public:
  explicit LeafSwapper(lxdcs& charset)
      : charset_(charset),
        trie_(ItemTable(charset.lxdcsoh).item(kDecodeItem)),
        budget_(trie_.size()) {}

  bool swap_below(const void* level) {
    return swap_level(static_cast<const uint8_t*>(level) - trie_.data(), 1);
  }

 private:
  bool swap_level(size_t offset, size_t depth) {
    // The whole level has to lie in the item, yet only one node's size is charged for it, because
    // levels may overlap and full charges could use up the budget of a sound trie. The limit on
    // depth ends a trie that leads back to itself.
    if (depth > kDeepestTrie || !claim(offset, kByteValues * sizeof(TrieNode), sizeof(TrieNode))) {
      return false;
    }
    for (size_t byte = 0; byte < kByteValues; ++byte) {
      const auto node = load<TrieNode>(&trie_[offset + byte * sizeof(TrieNode)]);
      if (node.offset == 0) continue;
      if (!(node.leaf != 0 ? swap_leaf(node) : swap_level(node.offset, depth + 1))) return false;
    }
    return true;
  }

  bool swap_leaf(const TrieNode& leaf) {
    const Shape value = leaf.wide != 0 ? kWords : kUnits;
    // Only the values from lxdcspa to lxdcspf are swapped. With 64 and 252 and values of 2 bytes,
    // the start is 128 bytes past the leaf's offset and the size is 189 * 2 = 378 bytes. A range
    // that ends before it begins counts as empty.
    const size_t start = leaf.offset + charset_.lxdcspa * size_of(value);
    const size_t size = std::max(charset_.lxdcspf - charset_.lxdcspa + 1, 0) * size_of(value);
    // An empty range still costs 1, so that leaves without values use up the budget too.
    if (!claim(start, size, std::max<size_t>(size, 1))) return false;
    swap_all(trie_.subspan(start, size), value);
    return true;
  }

  // A sound trie uses each of its bytes once, which bounds the work on one that is not.
  bool claim(size_t offset, size_t size, size_t cost) {
    // The offset is compared first, as the subtraction would wrap around for an offset beyond the
    // end.
    if (offset > trie_.size() || size > trie_.size() - offset || cost > budget_) return false;
    budget_ -= cost;
    return true;
  }

  const lxdcs& charset_;
  MutableByteSpan trie_;
  size_t budget_;
};

bool swap_trie_of_units(MutableByteSpan item, size_t nodes) {
  if (!swap_front(item, nodes, kTrieNodes)) return false;
  swap_all(item, kUnits);
  return true;
}

bool swap_decode_item(lxdcs& charset, MutableByteSpan item) {
  const size_t nodes = charset.lxdcsnm[kDecodeItem];
  if (!CharsetView(&charset).has(kCharsetWideTables)) {
    return swap_trie_of_units(item, CharsetView(&charset).has(kCharsetDecodeTrie) ? nodes : 0);
  }
  // Kept because swap_front moves `item` past the nodes, while the walk starts from the first of
  // them. The nodes must be swapped before the walk, which reads their offsets and flags.
  void* root = item.data();
  return swap_front(item, nodes, kTrieNodes) && lxltravnd(root, &charset);
}

bool swap_encode_item(CharsetView charset, MutableByteSpan item) {
  if (!charset.has(kCharsetWideTables)) return swap_front(item, kByteValues, kEncodeBlocks);
  // The directory is read through this address once its words are swapped, when `item` already
  // begins behind it. The offsets in the directory count from there too.
  const uint8_t* directory = item.data();
  if (!swap_front(item, kByteValues, kWords)) return false;
  for (const uint32_t offset : load<PlaneDirectory>(directory).offsets) {
    if (offset == PlaneDirectory::kNoPlane) continue;
    if (offset > item.size()) return false;
    MutableByteSpan plane = item.subspan(offset);
    if (!swap_front(plane, kByteValues, kEncodeBlocks)) return false;
  }
  return true;
}

bool swap_charset_item(lxdcs& charset, size_t index, MutableByteSpan item) {
  switch (index) {
    case kShapingClassItem:
    case kNormalisationItem: swap_all(item, kUnits); return true;
    case kBasicCodesItem:
    case kSubstitutesItem:
    case kCombiningClassItem:
    case kUpperCaseItem:
    case kLowerCaseItem:
    case kTitleCaseItem:
    case kPreferredCodesItem:
    case kDigitValuesItem:
    case kFourByteRangesItem: swap_all(item, kWords); return true;
    case kNumericValuesItem: swap_all(item, {4, 4, 8}); return true;
    case kClassTrieItem:
    case kPropertyTrieItem:
    // These three are measured in bytes in lxdcsnm, so the number is divided to give nodes; the
    // decode item is measured in nodes.
    case kBreakTrieItem: return swap_trie_of_units(item, charset.lxdcsnm[index] / sizeof(TrieNode));
    case kDecodeItem: return swap_decode_item(charset, item);
    case kEncodeItem: return swap_encode_item(&charset, item);
    default: return true;
  }
}

// Sorts.

// 256 units, a word that measures the words after it in `unit` bytes, and those words.
bool swap_indexed_words(MutableByteSpan item, size_t unit) {
  if (!swap_front(item, kByteValues, kUnits)) return false;
  const uint8_t* measure = item.data();
  // The measuring word has to be found and swapped before it is loaded, which the && ensures. A
  // measure of 40 stands for 10 words when `unit` is 1 and for 40 words when it is 4.
  return swap_front(item, 1, kWords) &&
         swap_front(item, load<uint32_t>(measure) * unit / sizeof(uint32_t), kWords);
}

bool swap_counted_sort_item(size_t index, size_t count, MutableByteSpan item) {
  switch (index) {
    case kSortExpansionsItem:
    case kSortContractionsItem: return swap_front(item, count, {2, 2, 1, 1, 1, 1});
    case kSortSpecialUpperCaseItem:
    case kSortSpecialLowerCaseItem:
    case kSortSpecialBaseLettersItem: return swap_front(item, count, {2, 2, 2, 2, 2, 1, 1});
    case kSortBaseLetterPagesItem:
      // Each header is matched by 512 units, so 3 headers take 3 * 4 = 12 bytes, and 1536 units,
      // or 3072 bytes, must follow them. A shorter item is refused.
      return swap_front(item, count, kSortPages) &&
             swap_front(item, count * 2 * kByteValues, kUnits);
    default: return swap_front(item, count, kSortPages);
  }
}

// The items of multilingual and UCA sorts that are arrays of one kind of record.
constexpr struct {
  size_t index;
  Shape shape;
} kSortArrays[] = {
    {9, {4, 1, 1, 14}},
    {10, kWords},
    {11, {3, 1, 4, 3, 1}},
    {12, kWords},
    {14, kWords},
    {16, kWords},
    {17, kUnits},
    {18, kUnits},
    {19, kWords},
    {20, {4, 4, 4, 4, 2, 2, 2, 2, 1, 1, 1, 1}},
    {21, {4, 4, 2, 2, 1, 1, 1, 1}},
};
constexpr size_t kSortWeightsByLengthItem = 8;
constexpr size_t kSortWeightsByCountItem = 15;

bool swap_sort_item(const lxsortobj& sort, size_t index, MutableByteSpan item) {
  // The first items have their number of records in the fixed part, so swap_fixed_part must have
  // run on the object before.
  if (index < std::size(sort.counts))
    return swap_counted_sort_item(index, sort.counts[index], item);
  if (index == kSortWeightsByLengthItem) return swap_indexed_words(item, 1);
  if (index == kSortWeightsByCountItem) return swap_indexed_words(item, sizeof(uint32_t));
  for (const auto& array : kSortArrays) {
    if (array.index == index) swap_all(item, array.shape);
  }
  return true;
}

// Named objects.

// Swaps the head's count, then `shape` at the start of each record. `record_size` reads the head.
template <typename RecordSize>
bool swap_table(MutableByteSpan item, Shape shape, RecordSize record_size) {
  if (item.size() < sizeof(TableHead)) return false;
  // The count is at the front of the head and is swapped first, as the head loaded after it
  // decides how many records are looked for.
  swap_field(item.data(), sizeof(TableHead::count));
  const auto head = load<TableHead>(item.data());
  const size_t size = record_size(head);
  const std::optional<MutableByteSpan> records = counted_records(item, head.count, size);
  // A size of zero asks for the count alone. It has to be skipped here, since swap_all would not
  // advance with an empty shape and no stride.
  if (records && size != 0) swap_all(*records, shape, size);
  return records.has_value();
}

bool swap_count(MutableByteSpan item) {
  return swap_table(item, {}, [](TableHead) { return size_t{0}; });
}

bool swap_table(MutableByteSpan item, Shape shape) {
  return swap_table(item, shape, [&](TableHead) { return size_of(shape); });
}

bool swap_name_mapping_item(size_t index, MutableByteSpan item) {
  switch (index) {
    case kCharsetByOutsideNameTable:
    case kOutsideNameByCharsetTable:
      return swap_table(item, kUnits, [](TableHead head) { return head.packed_record_size(); });
    case kLanguageByCodeTable:
    case kTerritoryByCodeTable:
    case kTerritoryBySecondCodeTable: return swap_table(item, {sizeof(CodeToId::code), 2});
    case kLocaleNameByCodeTable:
    case kDefaultTerritoryTable: return swap_count(item);
    default: return true;
  }
}

// Named objects share one type, so the name decides what an item of a given index holds. A name or
// index not mentioned here passes unchanged.
bool swap_named_item(std::string_view name, size_t index, MutableByteSpan item) {
  if (name == kNameMappingName) return swap_name_mapping_item(index, item);
  const bool by_type = index >= kMainTable && index <= kMainTable + LX_OBJECT_SORT;
  if (name == kBaseLettersName || name == kCaseFoldingName ||
      (name == kSupportLevelName && by_type)) {
    swap_all(item, kWords);
  } else if (name == kEmailCharsetsName && by_type) {
    if (!swap_count(item)) return false;
    swap_all(item.subspan(sizeof(TableHead)), kUnits);
  } else if (name == kSupersetMappingName && index == kMainTable) {
    return swap_table(item, {2, 2});
  } else if (name == kTimeZonesName || name == kCurrenciesName || name == kCharEntitiesName) {
    return index != kMainTable || swap_count(item);
  }
  return true;
}

bool swap_item(lxdoh& object, const ItemTable& items, size_t index) {
  const MutableByteSpan item = items.item(index);
  switch (object.lxdohotp) {
    case LX_OBJECT_CHARSET: return swap_charset_item(fixed_part<lxdcs>(object), index, item);
    case LX_OBJECT_SORT: return swap_sort_item(fixed_part<lxsortobj>(object), index, item);
    case LX_OBJECT_NAMED: return swap_named_item(items.name(), index, item);
    default: swap_all(item, object.lxdohotp == LX_OBJECT_PROFILE ? kWords : kUnits); return true;
  }
}

void swap_fixed_part(lxdcs& set) {
  swap_fields(set.lxdcsid, set.lxdcsis, set.lxdcsfl, set.lxdcsps, set.lxdcsub2pad, set.lxdcsxb);
  swap_fields(set.lxdcsdm, set.lxdcspad, set.lxdcsuns, set.lxdcsper);
  swap_fields(set.lxdcssc, set.lxdcsusw, set.lxdcsusb, set.lxdcsnm, set.lxdcsmap);
  // Compares lxdcsid in the machine's order, so this has to come after the line that swaps it.
  if (set.lxdcsid == LX_CHARSET_AL16UTF16) swap_fields(set.lxdcsupr);
}

}  // namespace

// Leaves the header alone and starts behind it. Swapping is its own inverse, so a second call
// would undo the first. swap_items must come later, as it reads counts and flags that are swapped
// here.
void swap_fixed_part(lxdoh& object) {
  switch (object.lxdohotp) {
    case LX_OBJECT_LANGUAGE:
    case LX_OBJECT_TERRITORY: {
      // A word, and then units.
      MutableByteSpan body =
          mutable_byte_span(&object, fixed_part_size(object.lxdohotp)).subspan(sizeof object);
      swap_front(body, 1, kWords);
      return swap_all(body, kUnits);
    }
    case LX_OBJECT_CHARSET: return swap_fixed_part(fixed_part<lxdcs>(object));
    case LX_OBJECT_SORT: {
      auto& sort = fixed_part<lxsortobj>(object);
      swap_fields(sort.id, sort.info_104, sort.info_105, sort.info_106, sort.info_107, sort.flags);
      swap_fields(sort.first_function, sort.second_function, sort.counts, sort.further_values);
      return swap_fields(sort.uca_parameters, sort.kind, sort.offsets);
    }
    case LX_OBJECT_NAMED: {
      auto& named = fixed_part<NamedObject>(object);
      return swap_fields(named.flags, named.offsets, named.id, named.reserved);
    }
    default: {
      auto& profile = fixed_part<ProfileObject>(object);
      return swap_fields(profile.flags, profile.offsets, profile.id, profile.reserved);
    }
  }
}

bool swap_items(lxdoh& object) {
  const ItemTable items(object);
  // The last entry of the table is not visited as an item. Adding to the index, rather than
  // subtracting from the count, keeps a count of zero from wrapping around.
  for (size_t index = 0; index + 1 < items.count(); ++index) {
    if (!items.item(index).empty() && !swap_item(object, items, index)) return false;
  }
  return true;
}

}  // namespace tessel::locale

using namespace tessel::locale;

// `node` must point at a level in the decode item of `charset`, and the nodes must already be
// swapped. Each call starts with a full budget.
boolean lxltravnd(void* node, lxdcs* charset) { return LeafSwapper(*charset).swap_below(node); }

ub1 lxpendian() { return kNativeByteOrder; }

// Swaps adjacent records whose layout is given as `fields` sizes, all passed as unsigned. A size
// of 0 is followed by one more argument, the number of bytes to pass over. With `fields` 3 and the
// arguments 4, 0, 6, 2, each record is a swapped word, 6 untouched bytes and a swapped unit, 12
// bytes together.
void lxpswap(void* data, ub4 records, ub4 fields, ...) {
  auto* field = static_cast<uint8_t*>(data);
  for (ub4 record = 0; record < records; ++record) {
    va_list sizes;
    // Started anew for each record, as the same list of sizes is read again from its beginning.
    va_start(sizes, fields);
    for (ub4 i = 0; i < fields; ++i) {
      const auto size = va_arg(sizes, unsigned);
      field = size == 0 ? field + va_arg(sizes, unsigned) : swap_field(field, size);
    }
    va_end(sizes);
  }
}
