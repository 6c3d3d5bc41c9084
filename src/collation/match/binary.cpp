// The binary searches: for the bytes themselves, for their folded forms, and through shift bytes.
#include "collation/folder.h"
#include "collation/match/search.h"
#include "text/string/pattern.h"

namespace tessel::collation {
namespace {

// The characters of a text after folding, where one may have become several or none.
class FoldedText {
 public:
  FoldedText(const Folder& folder, const text::Charset& charset, const Source& source)
      : folder_(&folder), charset_(&charset), source_(source) {}

  // Folds the next character of the text. False at its end, and without the data to fold by.
  bool read() {
    const Decoded character = source_.peek();
    if (character.width == 0) return false;
    start_ = source_.offset();
    place_ = 0;
    size_ = folder_->fold(source_.rest().first(character.width), folded_).size();
    source_.advance(character);
    return size_ != 0 || !folder_->lacks_data();
  }

  // The next folded character of the one read; empty when there is no more.
  ByteSpan peek() const {
    const ByteSpan rest(folded_ + place_, folded_ + size_);
    return rest.empty() ? rest : text::prefix(rest, charset_->encoding().announced_width(rest));
  }
  void advance() { place_ += peek().size(); }

  // Reads on until there is one.
  bool fill() {
    while (place_ == size_) {
      if (!read()) return false;
    }
    return true;
  }

  // Of the character read; and of those whose folded forms have been passed entirely.
  size_t start() const { return start_; }
  size_t end_of_passed() const { return place_ == size_ ? source_.offset() : start_; }

 private:
  const Folder* folder_;
  const text::Charset* charset_;
  Source source_;
  Folder::Bytes folded_;
  size_t start_ = 0;
  size_t place_ = 0;
  size_t size_ = 0;
};

// Where the text's whole characters end if it goes on as the pattern does; else 0.
size_t verify(FoldedText text, FoldedText pattern) {
  for (; pattern.fill(); text.advance(), pattern.advance()) {
    if (!text.fill() || !same_bytes(text.peek(), pattern.peek())) return 0;
  }
  return text.end_of_passed();
}

// The pattern may begin anywhere within a character's folded form, and the match then begins with
// that character.
std::optional<Match> find_folded(const Collator& collator, const Source& source,
                                 const Source& wanted, ub4 flags) {
  const Folder folder(collator, Folder::kind_for(flags));
  FoldedText pattern(folder, collator.charset, wanted);
  if (!pattern.fill()) return std::nullopt;
  const ByteSpan first = pattern.peek();
  const bool anchored = (flags & LX_MATCH_ANCHORED) != 0;
  for (FoldedText text(folder, collator.charset, source); text.read();) {
    if (text.peek().empty()) continue;
    while (!anchored && !text.peek().empty() && !same_bytes(text.peek(), first)) text.advance();
    const size_t start = anchored ? 0 : text.start();
    const size_t end = same_bytes(text.peek(), first) ? verify(text, pattern) : 0;
    if (end > start) return Match{start, end - start};
    if (anchored) break;
  }
  return std::nullopt;
}

std::optional<Match> find_shifted(const Collator& collator, const Source& text,
                                  const Source& pattern, ub4 flags) {
  const auto cursor_on = [&](const Source& source) {
    lxmcur cursor;
    lxmcpen(source.rest().data(), source.rest().size(), &cursor, &collator.handle, &collator.glo);
    cursor.shifted = source.shifted();
    return cursor;
  };
  lxmcur wanted = cursor_on(pattern);
  return scan(text, flags, [&](const Source& rest) -> std::optional<size_t> {
    lxmcur cursor = cursor_on(rest);
    size_t consumed = 0;
    size_t pattern_consumed = 0;
    const sb4 order =
        lxoBinCmpMutl(&cursor, cursor.length, &wanted, wanted.length, flags, &consumed,
                      &pattern_consumed, collator.collation, &collator.glo);
    return order == 0 || (order == 1 && pattern_consumed == wanted.length) ? consumed : 0;
  });
}

}  // namespace

std::optional<Match> find_binary(const Collator& collator, const Source& text,
                                 const Source& pattern, ub4 flags) {
  if (text.rest().empty() || pattern.rest().empty()) return std::nullopt;
  if (collator.charset.is_shift_sensitive()) return find_shifted(collator, text, pattern, flags);
  if ((flags & kFoldingFlags) != 0) return find_folded(collator, text, pattern, flags);
  ByteSpan bytes = text.bytes();
  if ((flags & LX_MATCH_ANCHORED) != 0) bytes = text::prefix(bytes, pattern.size());
  const std::optional found =
      text::Pattern(collator.charset, pattern.bytes(), false, false).find(bytes, false);
  return found ? std::optional(Match{found->start, pattern.size()}) : std::nullopt;
}

}  // namespace tessel::collation
