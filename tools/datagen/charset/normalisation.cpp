// The decomposition and composition tables (see locale/format/unicode_database.h).
#include <unicode/unorm2.h>

#include <algorithm>
#include <map>

#include "base/utf16.h"
#include "charset/draft.h"
#include "locale/format/unicode_database.h"
#include "support/icu.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

using locale::CompositionCell;
using locale::DecompositionTable;
using locale::kByteValues;
using locale::NormalisationHead;

// Both ends are included. Hangul syllables decompose by arithmetic, so the tables leave them out.
bool is_hangul_syllable(char32_t c) { return c >= 0xAC00 && c <= 0xD7A3; }

// The key in both tries: the UTF-16 units, high byte first. U+00C5 gives 00 C5 and U+1D15E gives
// D8 34 DD 5E, so a key has two or four bytes.
std::vector<uint8_t> key_bytes(char32_t c) {
  std::vector<uint8_t> bytes;
  for (const char16_t unit : to_utf16(c)) {
    bytes.push_back(unit >> 8);
    bytes.push_back(unit & 0xFF);
  }
  return bytes;
}

struct Decomposition {
  char32_t code_point;
  std::u16string canonical;  // empty: there is none
  std::u16string compatibility;

  bool has_two() const { return !canonical.empty() && canonical != compatibility; }
};

std::vector<Decomposition> all_decompositions() {
  const UNormalizer2* canonical = icu_call(unorm2_getNFDInstance);
  const UNormalizer2* compatibility = icu_call(unorm2_getNFKDInstance);
  std::vector<Decomposition> all;
  for (const char32_t c : assigned_code_points()) {
    if (is_hangul_syllable(c)) continue;
    const std::u16string full = icu_text(unorm2_getDecomposition, compatibility, c);
    if (full.size() > DecompositionTable::kLongestMapping) fail("a decomposition is too long");
    // A canonical decomposition implies a compatibility one, so testing the latter finds the
    // characters that have either.
    if (!full.empty()) all.push_back({c, icu_text(unorm2_getDecomposition, canonical, c), full});
  }
  return all;
}

// One half of the mapping array; equal mappings are stored once.
class MappingList {
 public:
  size_t size() const { return units_.size(); }
  const std::u16string& units() const { return units_; }
  void pad_to(size_t size) { units_.resize(std::max(size, units_.size())); }

  // A mapping is stored as its length and then its units, and its index is that of the length.
  // From size 2, a mapping of three units returns 2 and leaves size 6. Equal mappings may be
  // appended twice; share() then finds the first copy.
  size_t append(const std::u16string& mapping) {
    const size_t index = units_.size();
    units_ += static_cast<char16_t>(mapping.size()) + mapping;
    known_.try_emplace(mapping, index);
    return index;
  }
  size_t share(const std::u16string& mapping) {
    const auto found = known_.find(mapping);
    return found == known_.end() ? append(mapping) : found->second;
  }

 private:
  std::u16string units_;
  std::map<std::u16string, size_t> known_;
};

// Fills the trie in three passes whose order counts. Characters with two mappings come first,
// while padding can still keep both halves in step. Those with just a compatibility mapping
// follow. Those whose two mappings are equal come last, because their index is offset by the final
// size of the compatibility half. Apart from kNone, an entry is thus negative, below
// compatibility_limit, or at least that limit.
class DecompositionWriter {
 public:
  explicit DecompositionWriter(const std::vector<Decomposition>& all) {
    std::fill_n(head_.first_level, kByteValues, DecompositionTable::kNone);
    // A character with two mappings has them at the same index of both halves. That index is
    // stored negated, so it cannot be 0 or 1.
    compatibility_.pad_to(2);
    for (const Decomposition& d : all) {
      if (!d.has_two()) continue;
      // From sizes 0 and 2, canonical_ is padded to 2. Mappings of two and four units then leave 5
      // and 7, so the next character has both of its mappings at 7, and -7 in the trie.
      canonical_.pad_to(compatibility_.size());
      compatibility_.pad_to(canonical_.size());
      canonical_.append(d.canonical);
      set(d.code_point, -static_cast<ptrdiff_t>(compatibility_.append(d.compatibility)));
    }
    for (const Decomposition& d : all) {
      if (d.canonical.empty()) set(d.code_point, compatibility_.share(d.compatibility));
    }
    for (const Decomposition& d : all) {
      if (d.canonical != d.compatibility) continue;
      set(d.code_point, compatibility_.size() + canonical_.share(d.canonical));
    }
  }

  Image finish() {
    // Counted in 16-bit units. build_normalisation_item() appends the composition table directly
    // behind this image, so the arrays written below must add up to exactly this sum.
    const size_t units =
        sizeof head_ / 2 + nodes_.size() + compatibility_.size() + canonical_.size();
    head_.composition_position = fit<uint16_t>(units, "the position of the composition table");
    head_.node_count = fit<int16_t>(nodes_.size(), "the size of the decomposition trie");
    head_.compatibility_limit = fit<int16_t>(compatibility_.size(), "the compatibility limit");
    Image image;
    image.add_record(head_, &NormalisationHead::composition_position,
                     &NormalisationHead::first_level, &NormalisationHead::node_count,
                     &NormalisationHead::compatibility_limit);
    image.add_all(nodes_);
    image.add_all(compatibility_.units());
    image.add_all(canonical_.units());
    return image;
  }

 private:
  template <typename Index>
  void set(char32_t c, Index index) {
    const std::vector<uint8_t> key = key_bytes(c);
    if (head_.first_level[key[0]] < 0) head_.first_level[key[0]] = new_node();
    size_t position = head_.first_level[key[0]] + key[1];
    for (size_t i = 2; i < key.size(); ++i) {
      if (nodes_[position] < 0) {
        // new_node() may move nodes_, so its result is held before the entry is written. Just the
        // four-byte keys of surrogate pairs get here, so an entry is either a link or a mapping.
        const int16_t node = new_node();
        nodes_[position] = node;
      }
      position = nodes_[position] + key[i];
    }
    nodes_[position] = fit<int16_t>(index, "the index of a decomposition");
  }

  int16_t new_node() {
    // Positions must fit int16_t, and so must the total in finish(). That allows 127 nodes: 127 *
    // 256 is 32512, and one more node would make 32768.
    const auto start = fit<int16_t>(nodes_.size(), "the position of a trie node");
    nodes_.resize(nodes_.size() + kByteValues, DecompositionTable::kNone);
    return start;
  }

  NormalisationHead head_{};
  std::vector<int16_t> nodes_;
  MappingList compatibility_;
  MappingList canonical_;
};

// A plain trie of the composing pairs, which is then packed into a double array.
class CompositionWriter {
 public:
  void add(char32_t first, char32_t second, char32_t composite) {
    // The node reached by `first` is the state from which `second` is followed. It is remembered
    // so that a composite which begins another pair can lead on to it.
    const size_t starter = follow(0, first);
    starters_[first] = starter;
    const size_t result = follow(starter, second);
    nodes_[result].composite = composite;
  }

  Image finish() {
    // Comes before the states are placed, since place() must reserve the cell for a low unit.
    // Transitions are written last, when both states and results have their cells.
    for (const Node& node : nodes_) note_low_unit(node.composite);
    for (Node& node : nodes_) {
      if (node.composite == 0) place(node);
    }
    // The results lie beyond the reach of every state.
    const auto limit = fit<uint16_t>(cells_.size(), "the number of composition states");
    for (Node& node : nodes_) {
      if (node.composite != 0) add_result(node);
    }
    for (const Node& node : nodes_) {
      for (const auto& edge : node.children) {
        // A step from a state holds if the cell at base + byte has that base as its check. Its
        // value is the base of the next state, or, from `limit` on, the index of a result.
        cells_[node.cell + edge.first] = {nodes_[edge.second].cell, node.cell};
      }
      if (node.low_unit != 0) cells_[node.cell + kLowUnitCell] = {node.low_unit, limit};
    }
    Image image;
    image.add<uint16_t>(limit);
    for (const CompositionCell& cell : cells_) {
      image.add_record(cell, &CompositionCell::value, &CompositionCell::check);
    }
    return image;
  }

 private:
  // A supplementary composite that composes further has its second unit in this cell of its state.
  // The cell's check is the limit, so it is no transition.
  static constexpr uint8_t kLowUnitCell = 1;

  struct Node {
    std::map<uint8_t, size_t> children;
    char32_t composite = 0;  // not 0: a result
    uint16_t cell = 0;       // the base of a state, or the index of a result
    uint16_t low_unit = 0;   // of a state: what its kLowUnitCell holds, if anything
  };

  void note_low_unit(char32_t composite) {
    const auto further = starters_.find(composite);
    if (composite < kFirstSupplementary || further == starters_.end()) return;
    Node& state = nodes_[further->second];
    if (state.children.contains(kLowUnitCell)) fail("a composite's second unit has no cell");
    state.low_unit = to_utf16(composite).back();
  }

  size_t follow(size_t node, char32_t c) {
    for (const uint8_t byte : key_bytes(c)) {
      // A new child gets the number nodes_.size(), which is free until the node is appended on the
      // next line. A child that exists keeps its number.
      node = nodes_[node].children.try_emplace(byte, nodes_.size()).first->second;
      if (node == nodes_.size()) nodes_.emplace_back();
    }
    return node;
  }

  // At the first base that no other state has and where the node's cells are free.
  void place(Node& node) {
    for (size_t base = 0;; ++base) {
      // Room for 256 cells behind the base keeps a lookup with any byte inside the array.
      const size_t reach = std::max(cells_.size(), base + kByteValues);
      cells_.resize(reach);
      taken_cells_.resize(reach);
      taken_bases_.resize(reach);
      const auto collides = [&](const auto& edge) -> bool {
        return taken_cells_[base + edge.first];
      };
      // The check names a state by its base, so two states with the same base would accept each
      // other's transitions. Nothing is marked as taken until a base has passed all the tests.
      if (taken_bases_[base] || std::any_of(node.children.begin(), node.children.end(), collides)) {
        continue;
      }
      if (node.low_unit != 0) {
        if (taken_cells_[base + kLowUnitCell]) continue;
        taken_cells_[base + kLowUnitCell] = true;
      }
      taken_bases_[base] = true;
      for (const auto& edge : node.children) taken_cells_[base + edge.first] = true;
      node.cell = fit<uint16_t>(base, "a composition state");
      return;
    }
  }

  void add_result(Node& node) {
    const auto further = starters_.find(node.composite);
    // 0 stands for no further composition. It is the base of the root, which is placed first, and
    // no other state can share it.
    const uint16_t state = further == starters_.end() ? 0 : nodes_[further->second].cell;
    const std::u16string units = to_utf16(node.composite);
    node.cell = fit<uint16_t>(cells_.size(), "the index of a composite");
    // A supplementary composite takes two neighbouring cells, both with the same state.
    for (const char16_t unit : units) cells_.push_back({unit, state});
  }

  // Begins with one node, the root, which has the number 0.
  std::vector<Node> nodes_{1};
  std::map<char32_t, size_t> starters_;
  std::vector<CompositionCell> cells_;
  std::vector<bool> taken_cells_;
  std::vector<bool> taken_bases_;
};

Image composition_table(const std::vector<Decomposition>& all) {
  const UNormalizer2* composer = icu_call(unorm2_getNFCInstance);
  CompositionWriter writer;
  for (const Decomposition& d : all) {
    // One step, not the full decomposition: U+1E69 gives 1E63 0307 rather than 0073 0323 0307, and
    // U+1E63 has a pair of its own. Singletons such as U+212B give one character and are skipped.
    const std::u32string pair =
        code_points(icu_text(unorm2_getRawDecomposition, composer, d.code_point));
    if (pair.size() != 2) continue;
    // Characters that Unicode excludes from composition, such as U+0958, do not come back from
    // their pair.
    const bool excluded =
        unorm2_composePair(composer, pair[0], pair[1]) != static_cast<UChar32>(d.code_point);
    if (!excluded) writer.add(pair[0], pair[1], d.code_point);
  }
  return writer.finish();
}

}  // namespace

Image build_normalisation_item() {
  const std::vector<Decomposition> all = all_decompositions();
  Image item = DecompositionWriter(all).finish();
  item.add_image(composition_table(all));
  item.align(4);
  return item;
}

}  // namespace tessel::datagen
