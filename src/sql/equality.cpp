/*
 * Tells whether a run equals, begins or ends a text, or where it lies in one, by several notions
 * of equality: the same bytes, the same units however composed, the same weights in a collation,
 * and the same weights after composing. Lengths of matches count the text's own bytes, which may
 * be more or fewer than the run has. Several const methods remember what they learnt, such as
 * ignorables crossed, the last miss or the composed texts. That serves callers who move forward
 * through one text, and it relies on slices that point into the same memory.
 */
#include "sql/equality.h"

#include <tesselcore/sql_like.h>

#include <functional>

#include "locale/shortfall.h"
#include "sql/element_match.h"
#include "text/cursor.h"

namespace tessel::sql {
namespace {

// Whether the two, as they were given, are matched by their collation elements.
bool are_long(size_t text_length, size_t run_length) {
  constexpr size_t kLongestShortText = 4000;
  constexpr size_t kLongestShortRun = 2000;
  // Either length alone is enough, and the limits themselves still count as short: 4000 with 2000
  // is short, 4001 with 1 is long.
  return text_length > kLongestShortText || run_length > kLongestShortRun;
}

std::optional<Match> as_match(std::optional<collation::Match> found) {
  return found ? std::optional(Match{found->offset, found->offset + found->length}) : std::nullopt;
}

}  // namespace

std::optional<Match> SameBytes::find(Slice text, Slice run) const {
  for (size_t from = 0; from < text.size();) {
    const uint8_t* found = find_bytes(text.bytes().subspan(from), run.bytes());
    if (found == nullptr) break;
    const size_t place = found - text.bytes().data();
    // The bytes found may begin inside a unit. Where 81 leads a pair, looking for 41 in 81 41 41
    // first hits offset 1; the boundary is 2, so that hit is dropped and the search goes on from
    // there.
    from = units_.boundary_from(text.bytes(), from, place);
    if (from != place) continue;
    if (ends_well(text.bytes().subspan(place), run.size())) return Match{place, place + run.size()};
    // Passing the whole unit keeps `from` on a boundary, where the next boundary_from() has to
    // begin. A width announced beyond the end of a cut text just ends the loop.
    from += units_.announced_width(text.bytes().subspan(place));
  }
  return std::nullopt;
}

std::optional<size_t> SameBytes::match_end(Slice text, Slice run) const {
  if (run.size() > text.size() || !same_bytes(text.bytes().last(run.size()), run.bytes())) {
    return std::nullopt;
  }
  const size_t start = text.size() - run.size();
  // Equal bytes at the end do not suffice, as the run could begin in the middle of a unit of the
  // text.
  if (units_.boundary_from(text.bytes(), 0, start) != start) return std::nullopt;
  return run.size();
}

std::optional<size_t> SameUnits::match_start(Slice text, Slice run) const {
  Slice rest = text;
  while (!run.empty()) {
    // A high surrogate looks cut once what followed it is gone.
    const ByteSpan wanted = units_.has_shifts() ? units_.take(run) : units_.take_even_if_cut(run);
    const ByteSpan found = units_.take(rest);
    if (wanted.empty() || found.empty() || !equal({found}, {wanted})) return std::nullopt;
  }
  // Since equal() accepts other spellings, the run's size says nothing about the bytes matched;
  // the distance covered in the text does. An empty run matches with 0.
  return text.distance_to(rest);
}

bool SameUnits::equal(Slice a, Slice b) const {
  if (same_unit(a.bytes(), b.bytes())) return true;
  if (units_.unit() != Unit::kComplete) return false;
  const auto stands_alone = [&](Slice unit) {
    return charset_.encoding().width(unit.bytes()) == unit.size();
  };
  // Two units of one character each are settled by their bytes, as compose_into() leaves a lone
  // character unchanged. C3 A9 against 65 CC 81 in AL32UTF8 has one unit of two characters, so
  // both are composed and agree.
  return !(stands_alone(a) && stands_alone(b)) &&
         compose_alike(charset_, a.bytes(), b.bytes(), glo_);
}

std::optional<Match> Collator::search(Slice text, Slice run, ub4 flags) const {
  return as_match(collation::find(rules_, source_of(text), source_of(run), flags));
}

std::optional<Match> Collator::prefix(Slice text, Slice run) const {
  return as_match(collation::find_prefix(rules_, source_of(text), source_of(run)));
}

std::optional<Match> Collator::suffix(Slice text, Slice run) const {
  return as_match(collation::find_suffix(rules_, source_of(text), source_of(run)));
}

collation::EdgeInitials Collator::initials_at_start(Slice text) const {
  return collation::initials_at_start(rules_, source_of(text));
}

collation::EdgeInitials Collator::initials_at_end(Slice text) const {
  return collation::initials_at_end(rules_, source_of(text));
}

collation::Initial Collator::initial_of(Slice character) const {
  return collation::initial_of_pattern(rules_, source_of(character));
}

Slice Collator::past_ignorables(Slice text) const {
  const uint8_t* start = text.bytes().data();
  // A start inside the run of ignorables crossed last has the same answer, so crossing 100 of them
  // one by one scans them once, not 100 times. The ends must agree too, or the remembered slice
  // would end in the wrong place. std::less orders even pointers into different texts, which a
  // plain < does not promise.
  if (std::less_equal()(ignorables_, start) &&
      std::less()(start, after_ignorables_.bytes().data()) &&
      start + text.size() == after_ignorables_.bytes().data() + after_ignorables_.size()) {
    return after_ignorables_;
  }
  const size_t length = collation::ignorable_start(rules_, source_of(text));
  if (length == 0) return text;
  ignorables_ = start;
  return after_ignorables_ = units_.after(text, length);
}

std::optional<size_t> Collator::match_start(Slice text, Slice run) const {
  if (const std::optional<Match> match = search(text, run, LX_MATCH_ANCHORED)) return match->end;
  const Slice rest = past_ignorables(text);
  // With nothing skipped, a second search would only repeat the first. Otherwise the skipped bytes
  // count as matched: 2 skipped and a match that ends at 3 make 5.
  if (rest.size() == text.size()) return std::nullopt;
  const std::optional<Match> match = search(rest, run, LX_MATCH_ANCHORED);
  return match ? std::optional(text.distance_to(rest) + match->end) : std::nullopt;
}

// Not is_ignorable(), which would forget the run of ignorable characters that is being crossed.
bool Collator::is_weightless(Slice part) const {
  return collation::ignorable_start(rules_, source_of(part)) == part.size();
}

bool Collator::passes_first_unit(Slice text, Slice run) const {
  const Slice first = text.first(units_.width(text));
  // A run without weight might match this very unit, so the unit is passed only for a run that has
  // some.
  return !first.empty() && is_weightless(first) && !is_weightless(run);
}

Slice Collator::tail_for(Slice text, size_t pattern_size) const {
  // Raw bytes do not tell where the characters of a multibyte set begin.
  if (!units_.steps_back() || counts_raw_bytes()) return text;
  // Tries ever longer tails until one outweighs the pattern. If the first size is 40 and the text
  // has 1000 bytes, the tails have about 40, 80, 160 and 320 bytes; 640 is past half the text, so
  // the whole text is taken.
  for (size_t size = 2 * collation::kMostLettersPerByte * pattern_size; size < text.size() / 2;
       size *= 2) {
    const Slice tail = units_.at_or_after(text, text.size() - size);
    if (collation::outweighs(rules_, source_of(tail), pattern_size)) return tail;
  }
  return text;
}

Slice Collator::from_counted_character(Slice text) const {
  if (!characters_) characters_ = source_of(text);
  // The reader is kept between calls and moves only forward, so each text must end where the first
  // one did and be no longer than the one before. With 10 bytes left in characters of 2, a text of
  // 7 bytes moves it to 8 and then 6, the next character's start.
  while (characters_->rest().size() > text.size()) {
    const collation::Decoded next = characters_->peek();
    if (next.width == 0) return text.first(0);
    characters_->advance(next);
  }
  return {characters_->rest(), characters_->shifted()};
}

bool Collator::equal(Slice a, Slice b) const {
  // A comparison by a sort in code takes all that it cannot weigh for equal.
  if (rules_.kind() == collation::SortKind::kCoded) {
    const std::optional<Match> match = search(a, b, LX_MATCH_ANCHORED);
    // An anchored match may stop early, so it has to reach the end of `a` as well.
    return match && match->end == a.size();
  }
  lxmcur first = text::cursor_on(a.bytes(), a.shifted(), rules_.handle, rules_.glo);
  lxmcur second = text::cursor_on(b.bytes(), b.shifted(), rules_.handle, rules_.glo);
  return lxpoCmpStr(&first, a.size(), &second, b.size(), LX_TEXT_RAW, rules_.collation,
                    &rules_.glo) == 0;
}

std::optional<size_t> Collator::match_start_by_elements(Slice text, Slice run) const {
  // Whatever a sort in code cannot weigh would begin every text.
  if (rules_.kind() == collation::SortKind::kCoded) return match_start(text, run);
  // match_elements() lets a run without weights begin even an empty text, which is not wanted
  // here.
  if (text.empty()) return std::nullopt;
  const Slice rest = past_ignorables(text);
  const uint8_t* const start = rest.bytes().data();
  // A start between the last failed one and its first weighted element would meet that same
  // element and fail again. After a miss at 100 with a lead of 3, starts from 100 to 103 are
  // turned down at once. The run is recognized by its address and size, not by its bytes.
  const bool is_missed = miss_.run.data() == run.bytes().data() && miss_.run.size() == run.size() &&
                         std::less_equal()(miss_.from, start) && std::less_equal()(start, miss_.to);
  if (is_missed) return std::nullopt;
  size_t lead = 0;
  const std::optional<size_t> length =
      match_elements(rules_, units_, rest.bytes(), run.bytes(), lead);
  if (length) return text.distance_to(rest) + *length;
  miss_ = {run.bytes(), start, start + lead};
  return std::nullopt;
}

CharacterFinder::CharacterFinder(const Units& units, const lxhnd& handle, lxcollid collation,
                                 lxglo& glo, Members& members)
    : by_weight_(units, handle, collation, glo),
      by_bytes_(units, handle, 0, glo),
      members_(members) {
  members.restore_order();
  for (Member& member : members) {
    member.initial = by_weight_.initial_of(member.character);
    // A member whose initial is known, or that has a weight, stays with the collation. One without
    // weight is compared in binary instead, since its weights could not tell it from other
    // ignorables.
    if (member.initial != collation::kUnknownInitial || !by_weight_.is_weightless(member.character))
      continue;
    member.has_weight = false;
    member.initial = by_bytes_.initial_of(member.character);
  }
}

std::optional<CharacterFinder::Found> CharacterFinder::prefix(Slice text) const {
  return find(text, &Collator::initials_at_start, &Collator::prefix);
}

std::optional<CharacterFinder::Found> CharacterFinder::suffix(Slice text) const {
  return find(text, &Collator::initials_at_end, &Collator::suffix);
}

std::optional<CharacterFinder::Found> CharacterFinder::find(Slice text, Initials initials,
                                                            Edge edge) const {
  std::optional<collation::EdgeInitials> by_weight;
  std::optional<collation::EdgeInitials> by_bytes;
  for (const Member& member : members_) {
    const Collator& collator = collator_for(member);
    const bool is_first = &member == members_.begin();
    // After a match of the first member, the next call tests it directly, without working out the
    // initials. For 50 of them in a row, that is done for the first and skipped for the other 49.
    // A sole member is always tested directly, as there is nothing to choose from.
    const bool is_worth_a_test = is_first && (in_row_of_first_ || members_.size() == 1);
    if (!is_worth_a_test) {
      std::optional<collation::EdgeInitials>& known = member.has_weight ? by_weight : by_bytes;
      // The initials at the edge are worked out when first needed, at most once per collator in a
      // call, and shared by the remaining members.
      if (!known) known = (collator.*initials)(text);
      if (!known->allow(member.initial)) continue;
    }
    if (const std::optional<Match> match = (collator.*edge)(text, member.character)) {
      in_row_of_first_ = is_first;
      return Found{member, *match};
    }
  }
  in_row_of_first_ = false;
  return std::nullopt;
}

ComposingCollator::State ComposingCollator::composed() const {
  if (state_ != State::kNotComposed) return state_;
  if (!composed_text_.compose(charset_, units_, text_, glo_) ||
      !composed_pattern_.compose(charset_, units_, pattern_, glo_)) {
    // The failure is remembered, so later calls do not try again; compose() has left the status in
    // the area.
    return state_ = State::kOutOfMemory;
  }
  const bool changed = composed_text_.changed() || composed_pattern_.changed();
  return state_ = changed ? State::kChanged : State::kUnchanged;
}

std::optional<size_t> ComposingCollator::match_start(Slice text, Slice run) const {
  if (const std::optional<size_t> length = collator_.match_start(text, run)) return length;
  const bool is_long = are_long(text.size(), run.size());
  // Composing that changed nothing could only repeat the failed match, except for long texts,
  // which are then matched by their elements. Without memory, match_composed() finds nothing.
  if (composed() != State::kChanged && !is_long) return std::nullopt;
  const std::optional<size_t> length = match_composed(text, run);
  // By its elements, a run without weights begins every text.
  return length && is_long && collator_.is_weightless(run) ? std::nullopt : length;
}

std::optional<size_t> ComposingCollator::match_composed(Slice text, Slice run) const {
  if (composed() == State::kOutOfMemory) return std::nullopt;
  const Slice composed_text{composed_text_.of(text.bytes())};
  const Slice composed_run{composed_pattern_.of(run.bytes())};
  const std::optional<size_t> length =
      are_long(text.size(), run.size())
          ? of_composed_.match_start_by_elements(composed_text, composed_run)
          : of_composed_.match_start(composed_text, composed_run);
  if (!length) return std::nullopt;
  // The match was measured in composed bytes: 2 bytes of C3 A9 become the 3 bytes of 65 CC 81 in
  // the text.
  return composed_text_.source_length(text.bytes(), *length);
}

bool ComposingCollator::equal(Slice a, Slice b) const {
  if (collator_.equal(a, b)) return true;
  // `a` has to lie in the text and `b` in the pattern, as of() measures each from the beginning of
  // its own source.
  return composed() == State::kChanged &&
         collator_.equal({composed_text_.of(a.bytes())}, {composed_pattern_.of(b.bytes())});
}

}  // namespace tessel::sql

using namespace tessel;
using namespace tessel::sql;

ub8 lxkCompMatchLin(const void* piece, ub4 piece_length, const void* text, ub4 length,
                    ub4* match_offset, ub4* match_length, const lxhnd* handle, lxcollid collation,
                    lxglo* glo) {
  // Set up before the work, so that a shortfall on the way turns the result into 0 at the end,
  // even if something matched.
  const locale::ShortfallWatch watch(*glo);
  const Charset charset(*handle, *glo);
  const Units units(charset, unit_of_flags(charset, LX_UNIT_COMPLETE), *glo);
  const Slice whole_text = units.open(byte_span(text, length));
  const Slice whole_piece = units.open(byte_span(piece, piece_length));
  const Collator collator(units, *handle, collation, *glo);
  const bool is_long = are_long(length, piece_length);
  std::optional<size_t> matched;
  if (charset.is_unicode()) {  // the other sets have nothing to compose
    matched =
        ComposingCollator(charset, units, collator, whole_text.bytes(), whole_piece.bytes(), *glo)
            .match_composed(whole_text, whole_piece);
  } else if (is_long && !units.has_shifts()) {
    // Matching by elements cannot take shift bytes, so texts that have them go to match_start() at
    // any length.
    matched = collator.match_start_by_elements(whole_text, whole_piece);
  } else {
    matched = collator.match_start(whole_text, whole_piece);
  }
  if (watch.report() || !matched) return 0;
  // For long texts *match_offset keeps what the caller had in it. The length below includes what
  // open() took off the front: 1 byte there and 4 matched make 5.
  if (!is_long) *match_offset = 0;
  *match_length = static_cast<ub4>(length - whole_text.size() + *matched);
  return 1;
}
