// Matching folded texts, in which one character may have become several or none.
#include "collation/match/matchers.h"
#include "text/case/letters.h"

namespace tessel::collation {
namespace {

class FoldedCharacters {
 public:
  FoldedCharacters(const Folder& folder, const text::Charset& charset, const Source& source)
      : folder_(folder), charset_(charset), source_(source), folded_(charset, ByteSpan()) {}
  FoldedCharacters(const FoldedCharacters&) = delete;  // `folded_` lies in `room_`

  // Empty at the end of the text, and without the data to fold by.
  ByteSpan next() {
    while (at_boundary()) {
      const Decoded character = source_.peek();
      if (character.width == 0) return {};
      folded_ = Source(charset_, folder_.fold(source_.rest().first(character.width), room_));
      if (folder_.lacks_data()) return {};
      source_.advance(character);
    }
    const Decoded letter = folded_.peek();
    const ByteSpan bytes = folded_.rest().first(letter.width);
    folded_.advance(letter);
    return bytes;
  }

  // Whether what has been handed out is the folded form of whole characters; and where those end.
  bool at_boundary() const { return folded_.at_end(); }
  size_t offset() const { return source_.offset(); }

 private:
  const Folder& folder_;
  const text::Charset& charset_;
  Source source_;
  Folder::Bytes room_;
  Source folded_;
};

}  // namespace

FoldingTable::FoldingTable(const Collator& collator, const Folder& folder)
    : folds_(folder.folds()),
      has_every_letter_(collator.charset.is_unicode()),
      charset_(collator.charset) {
  if (folder.object() != nullptr) {
    table_.emplace(folder.object());
  } else if (folds_ && !folder.lacks_data()) {
    letters_ = collator.sort;
  }
}

Initial FoldingTable::initial_in_set(uint32_t value) const {
  if (table_) {
    const locale::Folded folded = table_->fold(value);
    return text::has_letters(charset_, folded) ? folded[0] : value;
  }
  // A sort has no letters for pairs.
  if (letters_ == nullptr || is_packed_pair(value)) return kUnknownInitial;
  const auto has = [&](std::span<const uint16_t> letters) {
    return has_every_letter_ || text::has_letters(charset_, letters);
  };
  if (const lxspecial* row = lxligsbl(letters_, value, 0)) {
    const std::span letters = locale::result_of(*row);
    if (has(letters)) return letters.empty() ? kNoLetter : letters[0];
  }
  const uint16_t letter = lxligbl(letters_, value);
  return letter == 0 || letter == value || has({&letter, 1}) ? letter : value;
}

Initial MonolingualMatcher::initial_by_rows(uint16_t unit, unsigned rows, Decoded next) const {
  const auto of_weights = [](lxweights weights) {
    return locale::tagged(weights.major, weights.minor);
  };
  if ((rows & locale::kHintMayExpand) != 0) {
    return of_weights(weights_.expansion_of(unit)->first);
  }
  if ((rows & locale::kHintMayContract) != 0) {
    if (folder_.folds()) return kUnknownInitial;  // as the next letter is not folded here
    const lxcontraction* row = lxligcs(weights_.sort(), unit, next.value);
    if (row != nullptr) return of_weights(row->weights);
  }
  const monolingual::Key key = weights_.key_of(unit);
  return locale::tagged(key.major, key.minor);
}

size_t FoldingMatcher::match(Source text, Source pattern) const {
  // Most tests are over before anything has to be folded: the texts are the same, then plainly not.
  while (!folder_.lacks_data()) {
    const Decoded ours = text.peek();
    const Decoded theirs = pattern.peek();
    if (theirs.width == 0) return text.offset();
    if (!same_bytes(text.rest().first(ours.width), pattern.rest().first(theirs.width))) {
      const Initial a = table_.initial_of(ours.value);
      const Initial b = table_.initial_of(theirs.value);
      if (a != b && has_weight(a) && has_weight(b)) return 0;
      break;
    }
    text.advance(ours);
    pattern.advance(theirs);
  }
  return match_folded(text, pattern);
}

size_t FoldingMatcher::match_folded(const Source& text, const Source& pattern) const {
  FoldedCharacters found(folder_, charset_, text);
  FoldedCharacters wanted(folder_, charset_, pattern);
  for (ByteSpan letter; !(letter = wanted.next()).empty();) {
    if (!same_bytes(letter, found.next())) return 0;
  }
  return found.at_boundary() ? found.offset() : 0;
}

}  // namespace tessel::collation
