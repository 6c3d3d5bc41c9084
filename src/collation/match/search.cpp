// One search for every kind of sort. A pattern is a core, from its first weight to its last, with
// ignorable characters before and after it. The core is sought where the text has a weight, and a
// test stops at its first difference; so a run of ignorable characters is passed at most once for
// each weight of the pattern. Most places are ruled out by their initial, without being weighed.
#include "collation/match/search.h"

#include <type_traits>

#include "collation/match/lone_letters.h"
#include "collation/match/matchers.h"
#include "text/string/pattern.h"

namespace tessel::collation {
namespace {

// No limit, both for counts of characters and for lengths in bytes. Adding 1 to it would wrap to
// 0, so at_start() tests for it first.
constexpr size_t kAll = SIZE_MAX;

// Returns the characters passed.
size_t pass_to(Source& text, size_t offset, size_t most = kAll) {
  // Only whole characters are passed, so an offset inside a character leaves the text after it. A
  // width of 0 ends the loop at the end of the text.
  size_t count = 0;
  for (Decoded next; count < most && text.offset() < offset && (next = text.peek()).width != 0;) {
    text.advance(next);
    ++count;
  }
  return count;
}

template <typename Matcher>
constexpr bool kHasIgnorables = requires(const Matcher& matcher, const Source& text) {
  // Folding and monolingual matchers have no such method. For them pass_ignorables() is always 0,
  // and the code that needs is_punctuation() is not instantiated.
  matcher.ignorable_start(text, kAll);
};

template <typename Matcher>
Initial initial_of(const Matcher& matcher, Source text) {
  const Decoded first = text.peek();
  if (first.width == 0) return kUnknownInitial;
  text.advance(first);
  return matcher.initial(first, text.peek());
}

// Passes at most `most` characters, and weighs little beyond them. Returns how many.
template <typename Matcher>
size_t pass_ignorables(const Matcher& matcher, Source& text, size_t most) {
  if constexpr (kHasIgnorables<Matcher>) {
    // A known weight settles most places here, before the matcher has to build a stream of
    // weights.
    if (most == 0 || has_weight(initial_of(matcher, text))) return 0;
    const Source rest = text.remainder();
    Source enough = rest;
    // The limit in characters becomes one in bytes, which is what the matcher takes. With `most`
    // at 1 and a first character of three bytes, `enough` is 3.
    if (most != kAll) pass_to(enough, rest.size(), most);
    const size_t length = matcher.ignorable_start(rest, most != kAll ? enough.offset() : kAll);
    // The matcher may report more than was asked for, so `most` is applied again. Its length
    // counts from `rest`, hence the sum with the text's own offset.
    return pass_to(text, text.offset() + length, most);
  }
  return 0;
}

// The same for characters that a match ends with, which began at `start`. Under a UCA sort it does
// not matter what follows them; under the others a match does not end before an accent that counts.
template <typename Matcher>
size_t pass_last_ignorables(const Matcher& matcher, const Source& start, Source& text,
                            size_t most) {
  if constexpr (std::is_same_v<Matcher, UcaMatcher>) {
    Source ahead = text;
    // The window ends after `most` characters, so neither step below can take more than the
    // pattern allows.
    pass_to(ahead, text.size(), most);
    Source window = text.up_to(ahead.offset());
    // The shadow is looked for from `start`, where the match began, because the blank that takes
    // the weight of these marks may lie before the text's position. What is left of the window
    // then needs to be ignorable by itself.
    pass_to(window, matcher.shadow_end(start.up_to(ahead.offset()), text.offset()));
    pass_ignorables(matcher, window, kAll);
    return pass_to(text, window.offset());
  }
  return pass_ignorables(matcher, text, most);
}

template <typename Matcher>
class Search {
 public:
  // The order of the members matters: `core_` is set first, then moved past its ignorable
  // characters while `leading_` is counted, and `may_lead_` needs that count. The matcher is held
  // by reference and must outlive the search.
  Search(const Matcher& matcher, const Source& pattern, ub4 flags)
      : matcher_(matcher),
        core_(pattern),
        leading_(pass_ignorables(matcher, core_, kAll)),
        may_lead_((flags & LX_MATCH_MAY_START_IGNORABLE) != 0 ? kAll : leading_) {
    // Drops the leading characters, so that offsets in the core count from its first weight.
    core_ = core_.remainder();
  }

  std::optional<Match> at_start(Source text) const {
    if (core_.at_end()) return take_ignorables(text);
    // Asks for one character more than is allowed, to learn whether there are too many. With
    // `may_lead_` at 2, a text with three ignorable characters in front gives 3 and is refused.
    // With kAll the comparison cannot be true.
    if (pass_ignorables(matcher_, text, may_lead_ == kAll ? kAll : may_lead_ + 1) > may_lead_) {
      return std::nullopt;
    }
    const size_t end = end_of_match(text);
    // The match includes the ignorable characters in front, so it starts at 0 and its length is
    // the end offset.
    return end != 0 ? std::optional(Match{0, end}) : std::nullopt;
  }

  std::optional<Match> anywhere(const Source& whole) const {
    if (core_.at_end()) return first_ignorables(whole);
    Initial wanted = initial_of(matcher_, core_);
    // A core whose initial tells nothing makes every place a candidate.
    if (!has_weight(wanted)) wanted = kUnknownInitial;
    for (Source text = whole; find_initial(text, wanted);) {
      // An ignorable character has now been passed, so the search goes on at the next one. The
      // core is tested only where the text has a weight; start_of_match() takes back the
      // characters in front later.
      if (pass_ignorables(matcher_, text, 1) != 0) continue;
      if (const size_t end = end_of_match(text)) {
        const size_t start = start_of_match(whole, text.offset());
        return Match{start, end - start};
      }
      text.advance(text.peek());
    }
    return std::nullopt;
  }

 private:
  // Moves on to the first character whose initial may be the wanted one, if there is any.
  bool find_initial(Source& text, Initial wanted) const {
    // Every place will do, so the text stays where it is, and anywhere() has to move it on.
    if (wanted == kUnknownInitial) return !text.at_end();
    // Works on a copy, so the text is left alone if nothing is found. Each character is decoded
    // once, as `next`, and then handed on as `character`.
    Source ahead = text;
    for (Decoded character = ahead.peek(); character.width != 0;) {
      const size_t offset = ahead.offset();
      const bool shifted = ahead.shifted();
      ahead.advance(character);
      const Decoded next = ahead.peek();
      const Initial initial = matcher_.initial(character, next);
      if (initial == wanted || initial == kUnknownInitial) {
        // The shift state from before the character has to go with the offset, or its bytes could
        // be read in the wrong mode.
        text.seek(offset, shifted);
        return true;
      }
      character = next;
    }
    return false;
  }

  // For a pattern without a core.
  std::optional<Match> take_ignorables(Source text) const {
    const Source start = text;
    // The text may have fewer ignorable characters than the pattern: against a pattern of three, a
    // single one still matches, with its own length. An empty pattern has a limit of 0 and so
    // finds nothing.
    if (pass_last_ignorables(matcher_, start, text, leading_) == 0) return std::nullopt;
    return Match{start.offset(), text.offset() - start.offset()};
  }
  std::optional<Match> first_ignorables(Source text) const {
    for (Decoded next; (next = text.peek()).width != 0; text.advance(next)) {
      if (const std::optional<Match> match = take_ignorables(text)) return match;
    }
    return std::nullopt;
  }

  // 0 if the core does not match at the text's position.
  size_t end_of_match(Source text) const {
    // Kept from before the core, since pass_last_ignorables() may need what comes before the
    // trailing characters.
    const Source start = text;
    const size_t length = matcher_.match(text.remainder(), core_);
    if (length == 0) return 0;
    // The matcher counts from the text's position, while the result is an offset in the whole
    // text.
    pass_to(text, text.offset() + length);
    if constexpr (kHasIgnorables<Matcher>) {
      if (!text.at_end()) pass_last_ignorables(matcher_, start, text, most_trailing(text));
    }
    return text.offset();
  }

  // As many as the pattern has after its core. If those are all marks, such as the variation
  // selector of an emoji, the text's must be too.
  size_t most_trailing(const Source& text) const {
    // Counts characters up to the first punctuation, at most `most` of them. It does not test
    // whether they have a weight; pass_last_ignorables() does that.
    const auto count_marks = [&](Source rest, size_t most) {
      size_t count = 0;
      for (Decoded next;
           count < most && (next = rest.peek()).width != 0 && !matcher_.is_punctuation(rest);
           rest.advance(next)) {
        ++count;
      }
      return count;
    };
    const Source trailing = trailing_part();
    Source rest = trailing;
    const size_t count = pass_to(rest, rest.size());
    // If the pattern ends with two marks and the text goes on with one mark and then a hyphen, the
    // limit is 1, and the hyphen stays outside the match. If the pattern's own trailing part holds
    // punctuation, only the number counts, and the limit is 2 for any two characters.
    return count_marks(trailing, count) == count ? count_marks(text, count) : count;
  }

  // The ignorable characters after the core: those that it leaves when it is matched with itself.
  Source trailing_part() const {
    // The loop leaves `last` at the last character of the core. If that has a known weight,
    // nothing can trail, and the core need not be matched with itself.
    Source last = core_;
    for (Source rest = core_; !rest.at_end(); rest.advance(rest.peek())) last = rest;
    Source rest = core_;
    pass_to(rest,
            has_weight(initial_of(matcher_, last)) ? rest.size() : matcher_.match(core_, core_));
    return rest;
  }

  // Given where the core starts.
  size_t start_of_match(Source text, size_t core) const {
    if (may_lead_ == 0) return core;
    // Limits how far back a match may reach. With ten characters before the core and `may_lead_`
    // at 2, eight are passed, and only the last two can become part of the match.
    if (may_lead_ != kAll) {
      Source ahead = text;
      const size_t count = pass_to(ahead, core);
      pass_to(text, core, count - std::min(count, may_lead_));
    }
    // Looks for the earliest place from which ignorable characters lead exactly to the core. A run
    // that stops short has met a weight, so the search goes on after that character. If no place
    // will do, the match starts with the core.
    while (text.offset() < core) {
      Source after = text;
      pass_ignorables(matcher_, after, kAll);
      if (after.offset() == core) return text.offset();
      // If it is beyond the core, that starts with a mark, which has no weight after a blank.
      if (after.offset() < core) text = after;
      text.advance(text.peek());
    }
    return core;
  }

  const Matcher& matcher_;
  Source core_;
  size_t leading_;   // ignorable characters before the core
  size_t may_lead_;  // how many of the text's a match may begin with
};

// The matcher is a temporary that lives until `use` returns, so `use` must not hand out anything
// that refers to it. As the return type is deduced, `use` has to give the same type for all four
// matchers. Binary sorts fall to the default and are compared after folding.
template <typename Use>
auto with_matcher(const Collator& collator, SortKind kind, ub4 flags, Use use) {
  switch (kind) {
    case SortKind::kMonolingual: return use(MonolingualMatcher(collator, flags));
    case SortKind::kMultilingual: return use(MultilingualMatcher(collator, flags));
    case SortKind::kUca: return use(UcaMatcher(collator, flags));
    default: return use(FoldingMatcher(collator, flags));
  }
}

std::optional<Match> find_same_characters(const text::Charset& charset, Source text,
                                          const Source& pattern, ub4 flags) {
  if (pattern.at_end()) return std::nullopt;
  const bool anchored = (flags & LX_MATCH_ANCHORED) != 0;
  if (anchored) {
    Source ahead = text;
    Source wanted = pattern;
    // An anchored search needs no more of the text than the pattern has characters, so the rest is
    // cut off, and a pattern that is not at the start is not sought through a long text.
    pass_to(ahead, ahead.size(), pass_to(wanted, wanted.size()));
    text = text.up_to(ahead.offset());
  }
  const std::optional found = text::Pattern(charset, pattern.rest(), pattern.shifted(),
                                            /*ignore_case=*/false, text::Unpaired::kStandsAlone)
                                  .find(text.rest(), text.shifted());
  if (!found || (anchored && found->start != 0)) return std::nullopt;
  // The pattern was sought in the rest of the text, so its start is moved by the text's offset.
  return Match{text.offset() + found->start, found->end - found->start};
}

// The flags alone give the strength.
std::optional<Match> find_by(SortKind kind, const Collator& collator, const Source& text,
                             const Source& pattern, ub4 flags) {
  const bool folds = (flags & kFoldingFlags) != 0;
  // Folding has to be ruled out first, for matches_only_itself() answers for full strength only.
  if (!folds && (kind == SortKind::kBinary ||
                 (kind == SortKind::kMonolingual && matches_only_itself(collator, pattern)))) {
    return find_same_characters(collator.charset, text, pattern, flags);
  }
  return with_matcher(collator, kind, flags, [&](const auto& matcher) {
    const Search search(matcher, pattern, flags);
    return (flags & LX_MATCH_ANCHORED) != 0 ? search.at_start(text) : search.anywhere(text);
  });
}

// The arguments that all the entry points take.
struct Request {
  const lxmcur* text;
  size_t length;
  const lxmcur* pattern;
  size_t pattern_length;
  ub4 flags;

  // Without a kind, the collation decides.
  std::optional<Match> run(const Collator& collator, std::optional<SortKind> kind) const {
    // The flags used to read both texts are the caller's own. The strength of the collation is
    // added later, in find(), and only when no kind is given.
    const Source source = collator.source(*text, length, flags);
    const Source wanted = collator.source(*pattern, pattern_length, flags);
    return kind ? find_by(*kind, collator, source, wanted, flags)
                : find(collator, source, wanted, flags);
  }
};

}  // namespace

// The flag for a binary comparison overrides the sort but not the strength, whose flags are added
// in either case. If these ask for folding, find_by() does not search by bytes.
std::optional<Match> find(const Collator& collator, const Source& text, const Source& pattern,
                          ub4 flags) {
  const bool binary = (flags & LX_COMPARE_BINARY) != 0;
  return find_by(binary ? SortKind::kBinary : matching_kind(collator), collator, text, pattern,
                 flags | flags_of_strength(collator.collation));
}

Initial first_initial(const Collator& collator, const Source& text) {
  return with_matcher(collator, matching_kind(collator), flags_of_strength(collator.collation),
                      [&](const auto& matcher) { return initial_of(matcher, text); });
}

size_t ignorable_start(const Collator& collator, const Source& text) {
  const SortKind kind = collator.kind();
  // The other kinds have no ignorable characters, so no matcher is built for them.
  if (kind != SortKind::kMultilingual && kind != SortKind::kUca) return 0;
  return with_matcher(collator, kind, flags_of_strength(collator.collation),
                      [&](const auto& matcher) {
                        Source rest = text;
                        pass_ignorables(matcher, rest, kAll);
                        return rest.offset();
                      });
}

// One initial is enough here, that of the first character; an empty text gives kUnknownInitial.
EdgeInitials initials_at_start(const Collator& collator, const Source& text) {
  EdgeInitials edge;
  edge.add(first_initial(collator, text));
  return edge;
}

// Turns kNoLetter into kUnknownInitial as well. A pattern that begins without a weight says
// nothing about where a match may begin, so it must not rule out any text.
Initial initial_of_pattern(const Collator& collator, const Source& character) {
  const Initial initial = first_initial(collator, character);
  return has_weight(initial) ? initial : kUnknownInitial;
}

// Counts the characters with a known weight and stops once they exceed the limit for a pattern of
// that size. Characters with an unknown initial are not counted, so false means only that the
// limit was not shown to be exceeded.
bool outweighs(const Collator& collator, const Source& text, size_t pattern_size) {
  const ub4 flags = flags_of_strength(collator.collation);
  return with_matcher(collator, matching_kind(collator), flags, [&](const auto& matcher) {
    size_t letters = 0;
    Source rest = text;
    for (Decoded character = rest.peek(); character.width != 0;) {
      rest.advance(character);
      const Decoded next = rest.peek();
      letters += has_weight(matcher.initial(character, next)) ? 1 : 0;
      if (letters > kMostLettersPerByte * pattern_size) return true;
      character = next;
    }
    return false;
  });
}

}  // namespace tessel::collation

using namespace tessel;
using namespace tessel::collation;

boolean lxpoLinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                     ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                     lxcollid collation, lxglo* glo) {
  locale::set_status(*glo, LX_STATUS_OK);
  // Sets the offset for empty input before the search runs, whatever the search then finds.
  if (length == 0 || pattern_length == 0) *match_offset = 0;
  const Request request{text, length, pattern, pattern_length, flags};
  return report(request.run({*handle, collation, *glo}, std::nullopt), match_offset, match_length);
}

boolean lxpLinMatch(const void* text, size_t length, const void* pattern, size_t pattern_length,
                    ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                    lxcollid collation, lxglo* glo) {
  lxmcur text_cursor;
  lxmcur pattern_cursor;
  // Opening a cursor may use up some of the bytes, so each length is reduced by what lxmcpen()
  // returns before the cursor is passed on.
  length -= lxmcpen(text, length, &text_cursor, handle, glo);
  pattern_length -= lxmcpen(pattern, pattern_length, &pattern_cursor, handle, glo);
  return lxpoLinMatch(&text_cursor, length, &pattern_cursor, pattern_length, match_offset,
                      match_length, flags, handle, collation, glo);
}

boolean lxpBinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                    ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                    lxcollid collation, lxglo* glo) {
  const Request request{text, length, pattern, pattern_length, flags};
  // A given kind goes straight to find_by(), so the strength of the collation adds nothing, and
  // folding depends on the caller's flags.
  return report(request.run({*handle, collation, *glo}, SortKind::kBinary), match_offset,
                match_length);
}

boolean lxpMonoLinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                        ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                        lxcollid collation, lxglo* glo) {
  const Request request{text, length, pattern, pattern_length, flags};
  // Without folding flags, a pattern that matches only itself is still sought by its bytes; other
  // patterns are weighed.
  return report(request.run({*handle, collation, *glo}, SortKind::kMonolingual), match_offset,
                match_length);
}

boolean lxpMulLinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                       ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                       lxcollid collation, lxglo* glo) {
  const Request request{text, length, pattern, pattern_length, flags};
  // The caller vouches for the kind: it is not compared with the sort that the collation names.
  return report(request.run({*handle, collation, *glo}, SortKind::kMultilingual), match_offset,
                match_length);
}

boolean lxpUCALinMatch(lxmcur* text, size_t length, lxmcur* pattern, size_t pattern_length,
                       ub4* match_offset, ub4* match_length, ub4 flags, const lxhnd* handle,
                       lxcollid collation, lxglo* glo) {
  const Request request{text, length, pattern, pattern_length, flags};
  // As the flags stand alone here, the caller must also pass those for the strength, which
  // UcaMatcher reads its rules from.
  return report(request.run({*handle, collation, *glo}, SortKind::kUca), match_offset,
                match_length);
}
