// The comparison of literals and captures. That of lists is in list.cpp.
#include "regex/match/comparer.h"

#include <tesselcore/collation.h>
#include <tesselcore/text_case.h>

#include "collation/identity.h"
#include "collation/match/lone_letters.h"
#include "locale/collation_id.h"
#include "locale/format/sort.h"
#include "text/reader.h"

namespace tessel::regex {
namespace {

// This sort ignores case and accents at every strength.
constexpr uint16_t kBaseLetterSortId = 68;

// Those of a monolingual sort have two characters.
bool has_long_contractions(const lxsortobj& sort) {
  return (sort.kind & (locale::kSortKindMultilingual | locale::kSortKindUca)) != 0;
}

// Only a monolingual sort tells.
bool may_have_contractions(const lxsortobj& sort) {
  return has_long_contractions(sort) ||
         (sort.flags & (locale::kSortContractions | locale::kSortFunctions)) != 0;
}

// The sort need not be the handle's: an id may have named another.
bool is_uca(const lxsortobj* sort) {
  return sort != nullptr && (sort->kind & locale::kSortKindUca) != 0;
}

}  // namespace

// Members are initialized in the order of their declaration, and several need earlier ones:
// may_contract_ reads sort_ and charset_, and has_short_elements_ may dereference sort_ only
// because may_contract_ implies that there is one. Keep that order when adding members.
Comparer::Comparer(ub4 options, const lxhnd& handle, lxcollid collation, lxglo& glo)
    : charset_(handle, glo),
      encoding_(charset_.encoding()),
      switched_runs_(charset_),
      handle_(handle),
      glo_(glo),
      collation_(collation),
      sort_(locale::sort_in_slot(collation & LX_COLL_SORT_MASK, glo)),
      is_coded_(sort_ != nullptr && (sort_->flags & locale::kSortFunctions) != 0),
      may_contract_(sort_ != nullptr && !charset_.is_shift_sensitive() &&
                    may_have_contractions(*sort_)),
      has_short_elements_(!may_contract_ || !has_long_contractions(*sort_)),
      plain_{LX_TEXT_RAW, collation},
      full_strength_{LX_TEXT_RAW, locale::at_full_strength(collation, is_uca(sort_))} {
  const bool told_to_ignore = (options & LXREG_IGNORE_CASE) != 0;
  // When both options are given, ignoring case wins.
  const bool told_to_heed = !told_to_ignore && (options & LXREG_HEED_CASE) != 0;
  const bool shifts = charset_.is_shift_sensitive();
  if (told_to_ignore) plain_.flags |= LX_COMPARE_IGNORE_CASE;
  if (told_to_heed && (!shifts || locale::is_insensitive(collation))) plain_ = full_strength_;
  // This looks at the collation of plain_, which heeding case may just have replaced, so it has to
  // come after that. exact_ in turn needs ignores_case_.
  ignores_case_ = told_to_ignore || locale::is_insensitive(plain_.collation);
  exact_ = !ignores_case_ && !is_linguistic() && !shifts;

  const bool sort_folds = !told_to_heed && is_linguistic() && sort_->id == kBaseLetterSortId;
  if ((ignores_case_ || sort_folds) && !shifts) {
    // An explicit request to ignore case folds case alone, even under a collation that ignores
    // accents too. Otherwise the strength decides, and anything but plain case insensitivity,
    // including the sort above, folds to base letters.
    folds_only_case_ =
        told_to_ignore || (collation & LX_COLL_STRENGTH_MASK) == LX_COLL_CASE_INSENSITIVE;
    folder_.emplace(folds_only_case_ ? LX_CASE_FOLD : LX_CASE_BASE_LETTERS, charset_, handle,
                    collation, glo);
  }
}

// Zero means equal. With shift bytes the two texts may begin in different modes, so each is read
// through a cursor opened in its own mode.
sb4 Comparer::order(ByteSpan text, bool text_shifted, ByteSpan subject, bool shifted,
                    Rule rule) const {
  if (!charset_.is_shift_sensitive()) {
    return lxpsCmpStr(text.data(), text.size(), subject.data(), subject.size(), rule.flags,
                      &handle_, rule.collation, &glo_);
  }
  const auto open = [&](lxmcur& cursor, ByteSpan bytes, bool in_shift) {
    return bytes.size() -
           lxmvopen(bytes.data(), bytes.size(), &cursor, &handle_, &glo_, 0, in_shift);
  };
  lxmcur cursors[2];
  const size_t text_length = open(cursors[0], text, text_shifted);
  const size_t subject_length = open(cursors[1], subject, shifted);
  return lxpoCmpStr(&cursors[0], text_length, &cursors[1], subject_length, rule.flags,
                    rule.collation, &glo_);
}

// The folded path needs no shift state, because a folder is made only for sets without shift
// bytes.
Advance Comparer::match_literal(ByteSpan literal, bool exact, ByteSpan subject, bool shifted) {
  return folder_ ? match_folded(literal, exact, subject, *folder_)
                 : match_text(literal, false, subject, shifted);
}

// The text is compared with as many bytes of the subject; with shift bytes, as many characters.
Advance Comparer::match_text(ByteSpan text, bool text_shifted, ByteSpan subject, bool shifted) {
  Advance advance;
  if (charset_.is_shift_sensitive()) {
    text::AnyReader reader(charset_.encoding(shifted), subject);
    // Without a sort or an insensitive collation, characters can be compared one by one, so that
    // shift bytes placed differently in the two texts do not matter. Otherwise the comparison
    // below has to see the texts as a whole.
    if (!is_linguistic() && !locale::is_insensitive(plain_.collation)) {
      text::AnyReader wanted(charset_.encoding(text_shifted), text);
      for (ByteSpan character; !(character = wanted.next()).empty();) {
        const ByteSpan found = reader.next();
        if (same_bytes(character, found)) continue;
        if (!ignores_case_ || !charset_.equal_ignoring_case(character, found)) return {};
      }
      // An empty text leaves the reader at 0, which is a miss here and not a match of no length.
      return reader.offset() != 0 ? Advance{reader.offset(), reader.shifted()} : Advance{};
    }
    reader.pass(text::measure(charset_.encoding(text_shifted), text).characters);
    advance = {reader.offset(), reader.shifted()};
  } else {
    const ByteSpan compared = text::prefix(subject, text.size());
    // Equal bytes settle it without asking the sort. If they differ, an exact comparer is done,
    // and only the others go on to order().
    if (same_bytes(text, compared)) return {text.size()};
    if (exact_) return {};
    advance = {text::measure(encoding_, compared).bytes};
  }
  // With none of the subject left to compare, this is a miss and order() is not called.
  const bool equal = advance.length != 0 &&
                     order(text, text_shifted, subject.first(advance.length), shifted, plain_) == 0;
  return equal ? advance : Advance{};
}

// The bytes at the start of `folded` that equal what one character has folded to.
std::optional<size_t> Comparer::match_letters(ByteSpan folded, bool exact, ByteSpan letters) const {
  // Reading the first byte of `folded` requires that it is not empty, which the loop in
  // match_folded() ensures.
  const bool same = letters.size() == 1 ? letters[0] == folded[0]
                                        : same_bytes(letters, text::prefix(folded, letters.size()));
  if (same) return letters.size();
  if (!is_linguistic()) return std::nullopt;
  // An exact literal is equal to no other text, so a single character with other bytes cannot
  // match and the sort need not be asked. Where folding gave several characters, it still is.
  if (exact && encoding_.width(letters) == letters.size()) return std::nullopt;

  // As many whole characters, whatever their bytes.
  const size_t count = text::measure(encoding_, letters).characters;
  // The result counts bytes of the literal, not of `letters`: if one character of two bytes sorts
  // equal to one of a single byte in the literal, 1 is returned. If the literal has fewer
  // characters left than `letters`, there is no match.
  const text::Extent wanted = text::measure(encoding_, folded, text::Ending::kLength, count);
  const bool equal = wanted.characters == count &&
                     order(folded.first(wanted.bytes), false, letters, false, full_strength_) == 0;
  return equal ? std::optional(wanted.bytes) : std::nullopt;
}

// Folds the subject one character at a time and takes what it became off the literal. The two
// advance separately: in UTF-8, if the Kelvin sign of three bytes folds to k, then the literal kx
// matches that sign and an x with a length of 4, though it has only 2 bytes itself.
Advance Comparer::match_folded(ByteSpan folded, bool exact, ByteSpan subject,
                               const Folder& folder) {
  size_t matched = 0;
  while (!folded.empty()) {
    const ByteSpan rest = subject.subspan(matched);
    const size_t width = encoding_.width(rest);
    if (width == 0) {
      // The subject ended before the literal did, so a longer subject might still have matched.
      // Nothing in this function clears the flag, so whoever reads it must have reset it
      // beforehand.
      ran_out_of_subject_ = true;
      return {};
    }
    Folder::Buffer buffer;
    const ByteSpan letters = folder.fold(rest.first(width), buffer);
    const std::optional<size_t> taken = match_letters(folded, exact, letters);
    if (!taken) return {};
    folded = folded.subspan(*taken);
    matched += width;
  }
  return {matched};
}

// For the few characters of a list entry, whose folding needs no allocation. In a program of
// another set they may be none, but a list that matched nothing would be repeated for ever.
Advance Comparer::fold_and_match(ByteSpan text, ByteSpan subject, const Folder& folder) {
  FoldedText folded;
  if (!folder.append_folded(text, folded) || folded.empty()) return {};
  // The entry has not been checked with equals_only_itself(), so a sort has to be asked wherever
  // the bytes differ.
  return match_folded(folded, /*exact=*/false, subject, folder);
}

ByteSpan Comparer::needed_bytes(ByteSpan literal) const {
  if (!charset_.is_shift_sensitive()) return matches_only_bytes(literal) ? literal : ByteSpan();
  return has_own_double_bytes() ? text::AnyReader(encoding_, literal).next() : ByteSpan();
}

// Two things could let other bytes match: another character that folds to one of these, and
// another text that sorts equal. Each is ruled out only where there is a folder or a sort. The
// literal must already be folded.
bool Comparer::matches_only_bytes(ByteSpan literal) const {
  const bool is_comparable = can_tabulate() && !charset_.is_shift_sensitive() && !literal.empty();
  return is_comparable && (!folder_ || is_only_image_of_itself(literal)) &&
         (!is_linguistic() || equals_only_itself(literal));
}

bool Comparer::equals_only_itself(ByteSpan literal) const {
  return can_tabulate() && !charset_.is_shift_sensitive() && !literal.empty() &&
         collation::is_sought_by_bytes(literal, handle_, full_strength_.collation, glo_);
}

// What a letter is folded to, if not to itself, has a letter with another case.
bool Comparer::is_only_image_of_itself(ByteSpan folded) const {
  text::AnyReader reader(encoding_, folded);
  for (ByteSpan character; !(character = reader.next()).empty();) {
    for (const auto to : {text::LetterCase::kLower, text::LetterCase::kUpper}) {
      // With case folding, 42 passes, since its digits have no other case, but a4 fails because A
      // folds to a as well.
      if (!same_bytes(charset_.change_case(to, character), character)) return false;
    }
  }
  // Folding to base letters also merges characters that differ in more than case. The loop has not
  // tested for that, so the answer is then no.
  return folds_only_case_;
}

Advance Comparer::match_any(ByteSpan subject, bool shifted, bool even_line_feed) const {
  // A run is passed whole, before any reader could stop at a character inside it.
  if (const ByteSpan run = switched_run_at(subject); !run.empty()) return {run.size()};
  text::AnyReader reader(charset_.encoding(shifted), subject);
  if (!even_line_feed && line_feed_length(reader.rest(), reader.shifted()) != 0) return {};
  // At the end of the subject this must be a miss; an offset of 0 would count as a match.
  if (reader.next().empty()) return {};
  return {reader.offset(), reader.shifted()};
}

}  // namespace tessel::regex
