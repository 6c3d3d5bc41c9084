#include "sql/element_match.h"

#include <tesselcore/sort_key.h>

#include <array>

#include "collation/element_length.h"

namespace tessel::sql {
namespace {

using collation::SortKind;

// The weights of a key, level by level.
using Levels = std::array<ByteSpan, 4>;

// Takes a level off a key, with the weight of zero that ends it.
ByteSpan take_level(ByteSpan& key, size_t weight_bytes) {
  size_t end = 0;
  while (key.size() - end >= weight_bytes && code_of(key.subspan(end, weight_bytes)) != 0) {
    end += weight_bytes;
  }
  const ByteSpan weights = key.first(end);
  key = key.subspan(std::min(end + weight_bytes, key.size()));
  return weights;
}

// For a last level that may have zero bytes among its weights.
ByteSpan without_closing_zero(ByteSpan key) {
  return !key.empty() && key.back() == 0 ? key.first(key.size() - 1) : key;
}

// A key ends after the last level that the collation's strength counts.
Levels levels_of(ByteSpan key, SortKind kind) {
  switch (kind) {
    case SortKind::kUca:
      return {take_level(key, 2), take_level(key, 2), take_level(key, 1), take_level(key, 2)};
    case SortKind::kMultilingual:
      return {take_level(key, 2), take_level(key, 1), take_level(key, 1)};
    case SortKind::kMonolingual: return {take_level(key, 1), without_closing_zero(key)};
    default: return {without_closing_zero(key)};
  }
}

// Walks the elements of a text, and holds those weights of the current one that are yet unmatched.
class ElementCursor {
 public:
  ElementCursor(const collation::Collator& collator, const Units& units, ByteSpan text)
      : collator_(collator), units_(units), text_(text) {}
  ElementCursor(const ElementCursor&) = delete;  // the weights lie in the key

  // Goes to the next element that has a weight; if there is none, to the end, and returns false.
  bool advance() {
    for (start_ = end_; start_ < text_.size(); start_ = end_) {
      const ByteSpan element = first_element(text_.subspan(start_));
      end_ = start_ + element.size();
      const size_t length =
          lxpsStrCol(key_, sizeof key_, element.data(), element.size(), LX_KEY_FULL,
                     &collator_.handle, collator_.collation, &collator_.glo);
      if (std::any_of(key_, key_ + length, [](uint8_t byte) { return byte != 0; })) {
        weights_ = levels_of({key_, length}, collator_.kind());
        return true;
      }
    }
    return false;
  }

  // Of the current element.
  size_t offset() const { return start_; }
  bool has_weights_left() const {
    return std::ranges::any_of(weights_, [](ByteSpan level) { return !level.empty(); });
  }

  // Drops as many weights from both as both have at each level. False if those differ.
  bool cancel_with(ElementCursor& other) {
    for (size_t level = 0; level < weights_.size(); ++level) {
      ByteSpan& ours = weights_[level];
      ByteSpan& theirs = other.weights_[level];
      const size_t common = std::min(ours.size(), theirs.size());
      if (!same_bytes(ours.first(common), theirs.first(common))) return false;
      ours = ours.subspan(common);
      theirs = theirs.subspan(common);
    }
    return true;
  }

 private:
  // An element with more weights than this holds is known by its first ones.
  static constexpr size_t kKeyBytes = 150;

  // Made of whole units, so that a letter is weighed with the marks that it could not compose with.
  ByteSpan first_element(ByteSpan text) const {
    const size_t least = collation::length_of_element(collator_.charset, collator_.handle,
                                                      collator_.sort, text, collator_.glo);
    Slice rest{text};
    do {
      units_.take_even_if_cut(rest);
    } while (text.size() - rest.size() < least);
    return text.first(text.size() - rest.size());
  }

  const collation::Collator& collator_;
  const Units& units_;
  ByteSpan text_;
  size_t start_ = 0;
  size_t end_ = 0;
  uint8_t key_[kKeyBytes];
  Levels weights_;
};

// Whether the current elements agree. Under a sort one may expand to several of the other side's,
// which are then read too.
bool elements_agree(ElementCursor& text, ElementCursor& piece, bool may_expand) {
  while (text.cancel_with(piece)) {
    const bool text_is_ahead = text.has_weights_left();
    if (text_is_ahead == piece.has_weights_left()) return !text_is_ahead;
    if (!may_expand || !(text_is_ahead ? piece : text).advance()) break;
  }
  return false;
}

}  // namespace

std::optional<size_t> match_elements(const collation::Collator& collator, const Units& units,
                                     ByteSpan text, ByteSpan piece, size_t& lead) {
  ElementCursor in_text(collator, units, text);
  ElementCursor in_piece(collator, units, piece);
  bool has_text = in_text.advance();
  lead = in_text.offset();
  for (; in_piece.advance(); has_text = in_text.advance()) {
    if (!has_text || !elements_agree(in_text, in_piece, collator.sort != nullptr)) {
      return std::nullopt;
    }
  }
  return in_text.offset();
}

}  // namespace tessel::sql
