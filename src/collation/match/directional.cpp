// Whether a text begins or ends with a pattern.
#include "collation/match/search.h"
#include "collation/monolingual/monolingual.h"
#include "collation/multilingual/multilingual.h"
#include "collation/uca/uca.h"
#include "locale/shortfall.h"

namespace tessel::collation {
namespace {

size_t count_characters(Source text) {
  size_t count = 0;
  for (Decoded next; (next = text.peek()).width != 0; text.advance(next)) ++count;
  return count;
}

// The text, standing on the first of its last `count` characters or a little before.
Source last_characters(Source text, size_t count) {
  if (text.can_step_back()) {
    size_t offset = text.size();
    for (; count != 0 && offset != 0; --count) offset = text.boundary_at(offset - 1);
    return text.at(offset);
  }
  for (size_t left = count_characters(text); left > count; --left) text.advance(text.peek());
  return text;
}

class EndMatcher {
 public:
  EndMatcher(const Collator& collator, const Source& pattern, ub4 caller_flags)
      : collator_(collator),
        pattern_(pattern),
        kind_(collator.kind()),
        flags_(flags_of_strength(collator.collation)),
        bytes_suffice_(bytes_suffice(caller_flags)) {
    if (kind_ == SortKind::kMultilingual && flags_ != 0) flags_ |= caller_flags & LX_MATCH_PIECE;
    if (kind_ == SortKind::kMonolingual && !matches_by_monolingual_weights(collator.charset)) {
      kind_ = SortKind::kBinary;
    }
  }

  std::optional<Match> prefix(const Source& text) const {
    if (bytes_suffice_ && text.shifted() == pattern_.shifted() &&
        same_bytes(text::prefix(text.bytes(), pattern_.size()), pattern_.bytes())) {
      return Match{0, pattern_.size()};
    }
    if (kind_ == SortKind::kCoded) return std::nullopt;
    if (kind_ == SortKind::kBinary)
      return find_binary(collator_, text, pattern_, flags_ | LX_MATCH_ANCHORED);
    const Comparison result = compare(text);
    if (!result.is_match() || result.consumed1 == 0) return std::nullopt;
    return Match{0, result.consumed1};
  }

  std::optional<Match> suffix(const Source& text) const {
    const size_t size = pattern_.size();
    if (bytes_suffice_ && collator_.charset.is_single_byte() && size <= text.size() &&
        same_bytes(text.bytes().last(size), pattern_.bytes())) {
      return Match{text.size() - size, size};
    }
    Source window = last_characters(text, window_size());
    for (Decoded next; (next = window.peek()).width != 0; window.advance(next)) {
      const Source rest = window.remainder();
      if (kind_ == SortKind::kBinary || kind_ == SortKind::kCoded) {
        const std::optional<Match> found = find_binary(collator_, rest, pattern_, flags_);
        if (!found) break;
        if (found->offset + found->length == rest.size())
          return Match{window.offset() + found->offset, found->length};
      } else if (compare(rest).cause == Comparison::kEqual) {
        return Match{window.offset(), rest.size()};
      }
    }
    return std::nullopt;
  }

 private:
  // Whether the same bytes are sure to be a match: not where a contraction may reach beyond them.
  bool bytes_suffice(ub4 caller_flags) const {
    switch (kind_) {
      case SortKind::kBinary: return true;
      case SortKind::kUca: return false;
      case SortKind::kMultilingual:
        return (collator_.sort->kind & locale::kMultilingualContractions) == 0 &&
               (caller_flags & LX_MATCH_PIECE) == 0;
      default: return (collator_.sort->flags & locale::kSortContractions) == 0;
    }
  }

  // How many characters a stretch that equals the pattern is taken to have at most.
  size_t window_size() const {
    const size_t count = count_characters(pattern_);
    if (kind_ == SortKind::kMultilingual || kind_ == SortKind::kUca)
      return count < 5 ? 5 * count : 2 * count;
    return count < (kind_ == SortKind::kBinary ? 3U : 5U) ? 3 * count : 3 * count / 2;
  }

  Comparison compare(const Source& text) const {
    if (kind_ == SortKind::kUca) return uca::match_start({collator_, flags_}, text, pattern_);
    if (kind_ == SortKind::kMultilingual)
      return multilingual::compare({collator_, flags_}, text, pattern_);
    return monolingual::compare(monolingual::Weights(collator_.sort),
                                Folder(collator_, Folder::kind_for(flags_)), text, pattern_);
  }

  const Collator& collator_;
  const Source& pattern_;
  SortKind kind_;
  ub4 flags_;
  bool bytes_suffice_;
};

}  // namespace
}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

boolean lxpoLinDirMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                        ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                        lxcollid collation, lxglo* glo) {
  if (pattern_length == 0) report(Match{0, length}, match_offset, match_length);
  if (pattern_length == 0 || length == 0) return false;
  const locale::ShortfallWatch watch(*glo);
  const Collator collator(*handle, collation, *glo);
  const Source wanted = collator.source(*pattern, pattern_length, 0);
  const Source source = collator.source(*text, length, 0);
  const EndMatcher matcher(collator, wanted, flags);
  const bool at_end = (flags & LX_MATCH_SUFFIX) != 0;
  const std::optional<Match> match = at_end ? matcher.suffix(source) : matcher.prefix(source);
  watch.report();
  return report(match, match_offset, match_length);
}

boolean lxpLinDirMatch(const void* text, size_t length, const void* pattern, size_t pattern_length,
                       ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                       lxcollid collation, lxglo* glo) {
  lxmcur text_cursor;
  lxmcur pattern_cursor;
  length -= lxmcpen(text, length, &text_cursor, handle, glo);
  pattern_length -= lxmcpen(pattern, pattern_length, &pattern_cursor, handle, glo);
  return lxpoLinDirMatch(&text_cursor, length, &pattern_cursor, pattern_length, match_offset,
                         match_length, flags, handle, collation, glo);
}
