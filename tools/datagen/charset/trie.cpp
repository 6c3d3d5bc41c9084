/*
 * Collects values under keys of several bytes in a tree of 256-entry nodes, then writes the tree
 * as one compact image. Setting a value walks down from the root and makes the nodes it lacks.
 * Finishing works on a copy: it merges equal nodes, packs the rows into three arrays and only then
 * turns node indexes into byte offsets, since an offset is known once its row has a place.
 */
#include "charset/trie.h"

#include <algorithm>
#include <map>

#include "locale/format/charset_tables.h"
#include "support/failure.h"

namespace tessel::datagen {
namespace {

using locale::TrieNode;
using Node = TrieBuilder::Node;
using Row = TrieBuilder::Row;

constexpr size_t kRowSize = locale::kByteValues;
constexpr size_t kFirstLowSurrogateByte = 0xDC;
constexpr size_t kLowSurrogateBytes = 4;

// Lays rows into one array, overlapping where both are empty.
class RowPacker {
 public:
  size_t place(const Row& row) {
    size_t first = 0;
    size_t end = kRowSize;
    while (end > 0 && row[end - 1] == 0) --end;
    while (first < end && row[first] == 0) ++first;
    // The row may not begin before the end of the last entries, nor its first entry before the end
    // of the array, so neither row reads the other's values. With 256 cells whose entries end at
    // 200, a row with its first entry at 50 starts at 206, one with it at 100 starts at 200.
    const size_t start = std::max(used_end_ + first, cells_.size()) - first;
    return copy(row, start, first, end);
  }

  // Directly behind the previous row, which has entries for the same few bytes only.
  size_t place_closely(const Row& row, size_t first, size_t count) {
    // The entries go right behind the previous ones: with `first` 0xDC and `count` 4, each row
    // starts 4 cells after the last. Nothing may be placed in between, as `used_end_` is not
    // consulted.
    const size_t start = close_end_ == 0 ? cells_.size() : close_end_ - first;
    close_end_ = start + first + count;
    return copy(row, start, first, first + count);
  }

  const std::vector<uint32_t>& cells() const { return cells_; }

 private:
  size_t copy(const Row& row, size_t start, size_t first, size_t end) {
    cells_.resize(start + kRowSize);
    std::copy(row.begin() + first, row.begin() + end, &cells_[start + first]);
    used_end_ = start + end;
    return start;
  }

  std::vector<uint32_t> cells_;
  size_t used_end_ = 0;
  size_t close_end_ = 0;
};

// Makes the entries of every level name the first of each group of equal nodes, and returns which
// nodes are still needed.
std::vector<bool> share_equal_nodes(std::deque<Node>& nodes) {
  std::map<std::pair<size_t, Row>, uint32_t> known;
  std::vector<uint32_t> stand_in(nodes.size());
  std::vector<bool> needed(nodes.size());
  for (size_t index = nodes.size(); index-- > 0;) {
    Node& node = nodes[index];
    if (node.height != 0) {
      for (uint32_t& entry : node.entries) entry = stand_in[entry];
    }
    if (index == 0) break;
    // The height belongs to the key because a level's indexes and a leaf's values can be the same
    // numbers.
    stand_in[index] = known.try_emplace({node.height, node.entries}, index).first->second;
    needed[stand_in[index]] = true;
  }
  return needed;
}

bool is_wide(const Node& node) {
  return node.height == 0 && *std::max_element(node.entries.begin(), node.entries.end()) > 0xFFFF;
}

}  // namespace

size_t TrieBuilder::child(size_t parent, uint8_t byte, size_t height) {
  // This reference survives the `emplace_back` below because a deque does not move its elements
  // when it grows at an end.
  uint32_t& entry = nodes_[parent].entries[byte];
  if (entry == 0) {
    entry = nodes_.size();
    Row& row = nodes_.emplace_back(Node{.height = height}).entries;
    if (height == 0) {
      std::fill(&row[options_.first_filled], &row[options_.last_filled] + 1, options_.filler);
    }
  }
  if (nodes_[entry].height != height) fail("characters of different lengths share a first byte");
  return entry;
}

void TrieBuilder::set(uint32_t code, size_t length, uint32_t value) {
  if (!options_.wide_values) fit<uint16_t>(value, "a trie value");
  size_t node = 0;
  // For the 3-byte code 0xE38182 this follows 0xE3 to a level of height 1, then 0x81 to a leaf,
  // where 0x82 is the index.
  for (size_t left = length - 1; left > 0; --left) node = child(node, code >> (8 * left), left - 1);
  nodes_[node].entries[code & 0xFF] = value;
}

Trie TrieBuilder::finish() const {
  std::deque<Node> nodes = nodes_;
  // A height other than 0 makes `share_equal_nodes` treat the root's entries as indexes, not
  // values.
  nodes[0].height = 3;
  const std::vector<bool> needed =
      options_.wide_values ? std::vector<bool>(nodes.size(), true) : share_equal_nodes(nodes);

  RowPacker levels;
  RowPacker wide_leaves;
  RowPacker leaves;
  std::vector<size_t> starts(nodes.size());
  levels.place(nodes[0].entries);
  // Upper levels go first, so the closely packed rows of height 1 come last among the levels.
  for (size_t height = 3; height-- > 0;) {
    for (size_t index = 1; index < nodes.size(); ++index) {
      const Node& node = nodes[index];
      if (!needed[index] || node.height != height) continue;
      if (height == 1 && options_.utf16_keys) {
        starts[index] =
            levels.place_closely(node.entries, kFirstLowSurrogateByte, kLowSurrogateBytes);
      } else {
        starts[index] = (height != 0     ? levels
                         : is_wide(node) ? wide_leaves
                                         : leaves)
                            .place(node.entries);
      }
    }
  }

  Trie trie{.head_size = levels.cells().size() * sizeof(TrieNode)};
  const size_t leaves_start = trie.head_size + wide_leaves.cells().size() * sizeof(uint32_t);
  const auto entry_for = [&](uint32_t index) -> TrieNode {
    const auto start = static_cast<uint32_t>(starts[index]);
    if (index == 0) return {.leaf = 1};  // every walk ends here
    if (nodes[index].height != 0) return {.offset = start * uint32_t{sizeof(TrieNode)}};
    if (is_wide(nodes[index])) return {static_cast<uint32_t>(trie.head_size + start * 4), 1, 1};
    return {static_cast<uint32_t>(leaves_start + start * 2), 1};
  };
  for (const uint32_t index : levels.cells()) {
    trie.image.add_record(entry_for(index), &TrieNode::offset);
  }
  trie.image.add_all(wide_leaves.cells());
  // Narrowing loses nothing, since `is_wide` has sent leaves with larger values to the other
  // array.
  trie.image.add_all(std::vector<uint16_t>(leaves.cells().begin(), leaves.cells().end()));
  trie.image.align(4);
  return trie;
}

}  // namespace tessel::datagen
