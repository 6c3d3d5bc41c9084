// Whether a text begins or ends with a pattern.
#include "collation/match/search.h"
#include "locale/format/multilingual_sort.h"
#include "locale/shortfall.h"

namespace tessel::collation {
namespace {

size_t count_characters(Source text) {
  size_t count = 0;
  for (Decoded next; (next = text.peek()).width != 0; text.advance(next)) ++count;
  return count;
}

// The text, standing on the first of its last `count` characters or a little before.
Source last_characters(const text::Charset& charset, Source text, size_t count) {
  const bool is_utf8 = charset.kind() == text::EncodingKind::kUtf8;
  // Without a way to step back the text is read twice from its start: of 10 characters, if 3 are
  // wanted, the second pass skips 7. A text with no more than `count` is returned whole.
  if (!is_utf8 && !text.can_step_back()) {
    for (size_t left = count_characters(text); left > count; --left) text.advance(text.peek());
    return text;
  }
  size_t offset = text.size();
  while (count != 0 && offset != 0) {
    offset = is_utf8 ? utf8_boundary(text.bytes().first(offset - 1)) : text.boundary_at(offset - 1);
    // UTF8 spells the two halves of a pair as two characters.
    const bool ends_pair = is_utf8 && is_low_surrogate(text.at(offset).peek().value);
    // Only the first half of a pair counts. If the text ends in a pair and one character is
    // wanted, the first step finds the low half and leaves `count` at 1; the second finds the high
    // half and ends there, so the window does not begin inside the pair.
    if (!ends_pair) --count;
  }
  return text.at(offset);
}

// Whether the same bytes are sure to be a match: not where a contraction, or an accent that belongs
// to the last letter, may reach beyond them.
bool bytes_suffice(const Collator& collator) {
  switch (collator.kind()) {
    case SortKind::kBinary: return true;
    case SortKind::kUca:
    case SortKind::kMultilingual: return false;
    // In a sort that contracts "ch", the pattern "c" has the same bytes as the start of "ch" but
    // is no match for it.
    default: return (collator.sort->flags & locale::kSortContractions) == 0;
  }
}

// How many characters a stretch that equals the pattern is taken to have at most.
size_t window_size(const Collator& collator, const Source& pattern) {
  const size_t count = count_characters(pattern);
  const SortKind kind = collator.kind();
  if (kind == SortKind::kMultilingual || kind == SortKind::kUca) {
    // 4 characters give a window of 20, and 5 give one of 10.
    return count < 5 ? 5 * count : 2 * count;
  }
  const bool is_binary = kind != SortKind::kCoded && matching_kind(collator) == SortKind::kBinary;
  // Rounded down: under a binary sort 2 characters give 6 and 3 give 4; under the others 4 give 12
  // and 5 give 7.
  return count < (is_binary ? 3U : 5U) ? 3 * count : 3 * count / 2;
}

// Whether all that follows `start` can be ignored. The source is a copy, so the caller's keeps its
// place.
bool is_padding(const Collator& collator, Source text, size_t start) {
  while (text.offset() < start) text.advance(text.peek());
  return ignorable_start(collator, text.remainder()) == text.rest().size();
}

}  // namespace

std::optional<Match> find_prefix(const Collator& collator, const Source& text,
                                 const Source& pattern) {
  // The same bytes mean other characters in the other shift mode, so the modes must agree too.
  // Differing bytes settle nothing, since folded or weighed texts may still be equal; the anchored
  // search decides.
  if (bytes_suffice(collator) && text.shifted() == pattern.shifted() &&
      same_bytes(text::prefix(text.bytes(), pattern.size()), pattern.bytes())) {
    return Match{0, pattern.size()};
  }
  return find(collator, text, pattern, LX_MATCH_ANCHORED);
}

std::optional<Match> find_suffix(const Collator& collator, const Source& text,
                                 const Source& pattern, Padding padding) {
  Source window = last_characters(collator.charset, text, window_size(collator, pattern));
  // Starts are tried from the earliest, so the longest stretch wins. A match that stops short of
  // the end does not end the search: with "ab" in "abab" the one at 0 covers 2 of 4 bytes, and the
  // one at 2 reaches the end.
  for (Decoded next; (next = window.peek()).width != 0; window.advance(next)) {
    const Source rest = window.remainder();
    const std::optional<Match> match = find(collator, rest, pattern, LX_MATCH_ANCHORED);
    if (!match) continue;
    if (match->length == rest.size() ||
        (padding == Padding::kJoinsSuffix && is_padding(collator, rest, match->length))) {
      // The length takes in any padding after the match, not just what equals the pattern.
      return Match{window.offset(), rest.size()};
    }
  }
  return std::nullopt;
}

EdgeInitials initials_at_end(const Collator& collator, const Source& text) {
  EdgeInitials edge;
  Source window = last_characters(collator.charset, text, EdgeInitials::kPlaces);
  // A text with fewer than kPlaces characters simply adds fewer initials.
  for (Decoded next; (next = window.peek()).width != 0; window.advance(next)) {
    edge.add(first_initial(collator, window));
  }
  return edge;
}

}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

boolean lxpoLinDirMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                        ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                        lxcollid collation, lxglo* glo) {
  // An empty pattern reports the whole text as its match, yet the function returns false. An empty
  // text with a pattern that is not empty leaves the outputs untouched.
  if (pattern_length == 0) report(Match{0, length}, match_offset, match_length);
  if (pattern_length == 0 || length == 0) return false;
  const locale::ShortfallWatch watch(*glo);
  const Collator collator(*handle, collation, *glo);
  const Source wanted = collator.source(*pattern, pattern_length, 0);
  const Source source = collator.source(*text, length, 0);
  const Padding padding =
      collator.kind() == SortKind::kMultilingual ? Padding::kJoinsSuffix : Padding::kCounts;
  const bool at_end = (flags & LX_MATCH_SUFFIX) != 0;
  if (!at_end && matching_kind(collator) == SortKind::kBinary) {
    locale::set_status(*glo, LX_STATUS_OK);
  }
  std::optional<Match> match;
  // Under a coded sort a prefix must have the pattern's very bytes before find_prefix() is asked;
  // otherwise `match` stays empty.
  if (at_end) {
    match = find_suffix(collator, source, wanted, padding);
  } else if (collator.kind() != SortKind::kCoded ||
             same_bytes(text::prefix(source.bytes(), wanted.size()), wanted.bytes())) {
    match = find_prefix(collator, source, wanted);
  }
  watch.report();
  return report(match, match_offset, match_length);
}

boolean lxpLinDirMatch(const void* text, size_t length, const void* pattern, size_t pattern_length,
                       ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                       lxcollid collation, lxglo* glo) {
  lxmcur text_cursor;
  lxmcur pattern_cursor;
  // Lengths passed on count from where the opened cursor stands, so what lxmcpen() returns is
  // taken off first. If that leaves nothing, the call below returns false.
  length -= lxmcpen(text, length, &text_cursor, handle, glo);
  pattern_length -= lxmcpen(pattern, pattern_length, &pattern_cursor, handle, glo);
  return lxpoLinDirMatch(&text_cursor, length, &pattern_cursor, pattern_length, match_offset,
                         match_length, flags, handle, collation, glo);
}
