// Matching under a UCA sort: the elements that count are the same, one for one.
#include "collation/match/matchers.h"

namespace tessel::collation {
namespace {

using namespace uca;

// The elements of a text at the levels that count, run by run: a starter with its marks.
class CountedElements {
 public:
  // It skips the text's first shadow if that is the one given, and else stores it there.
  CountedElements(const Rules& rules, const Source& text, Shadow* first_shadow = nullptr)
      : walker_(rules.sort, rules.parameters, text, rules.glo),
        levels_(level_of(rules.parameters)),
        first_shadow_(first_shadow) {
    walker_.keep_runs_whole();
  }

  // The next that is not ignorable; 0 at the end of the text.
  uint64_t next() {
    uint64_t weights = 0;
    shadow_start_ = nullptr;
    do {
      if (run_is_over()) start_run();
    } while (walker_.fetch() && (weights = take()) == 0);
    if (shadow_start_ != nullptr) leave_shadow();
    return weights;
  }

  // Where the text went on after its first shadow; null if it has not come to that.
  const uint8_t* lead() const { return lead_; }

  // Where the last one lies.
  Stretch run() const { return {run_start_, walker_.source().offset()}; }

  // Whether what is left of the run makes another letter of the part that has been read.
  bool rest_of_run_joins() {
    return walker_.state().available != 0 && (last_is_accent_ || walker_.is_composible());
  }

  // Whether the last one is an accent, and so is all that is left of its run, which is passed.
  bool finish_accents() {
    while (last_is_accent_ && !run_is_over()) {
      walker_.state().element_count == 0 ? void(walker_.step()) : void(take());
    }
    return last_is_accent_;
  }
  bool last_is_accent() const { return last_is_accent_; }

  // Passes the rest of the run, if that is ignorable.
  bool finish_run() {
    while (!run_is_over()) {
      if (walker_.state().element_count == 0) {
        walker_.step();
      } else if (take() != 0) {
        return false;
      }
    }
    return true;
  }

 private:
  bool run_is_over() const {
    return walker_.state().element_count == 0 && walker_.state().available == 0;
  }

  void start_run() {
    const bool in_new_shadow =
        walker_.state().after_variable != 0 && shadow_start_ == nullptr && first_shadow_ != nullptr;
    if (in_new_shadow) {
      const Source& source = walker_.source();
      shadow_start_ = source.rest().data();
      if (first_shadow_->contains(shadow_start_)) {
        walker_.skip_to(first_shadow_->end - source.bytes().data(), first_shadow_->ends_shifted);
      }
    }
    run_start_ = walker_.source().offset();
    run_shifted_ = walker_.source().shifted();
  }

  void leave_shadow() {
    const uint8_t* end = walker_.source().bytes().data() + run_start_;
    if (shadow_start_ == end) return;
    if (!first_shadow_->contains(shadow_start_))
      *first_shadow_ = {shadow_start_, end, run_shifted_};
    first_shadow_ = nullptr;
    lead_ = end;
  }

  uint64_t take() {
    lxucastate& state = walker_.state();
    uint64_t weights = 0;
    for (unsigned level = kPrimary; level <= levels_; ++level) {
      weights = weights << 16 | weight_of(state, static_cast<Level>(level));
    }
    // Punctuation that weighs only at the fourth level has no primary weight either.
    last_is_accent_ = weight_of(state, kPrimary) == 0 && weight_of(state, kSecondary) != 0;
    drop_element(state);
    return weights;
  }

  TextWalker walker_;
  Level levels_;
  Shadow* first_shadow_;  // null once that has been passed
  const uint8_t* lead_ = nullptr;
  const uint8_t* shadow_start_ = nullptr;  // if next() has come to one
  size_t run_start_ = 0;
  bool run_shifted_ = false;
  bool last_is_accent_ = false;
};

Source first_character(const Source& text) {
  Source after = text;
  after.advance(text.peek());
  return text.up_to(after.offset()).remainder();
}

// Whether the jamo after the first `end` bytes go on with the syllable before them.
bool cuts_syllable(Source text, size_t end) {
  uint32_t last = 0;
  for (; text.offset() < end; text.advance(text.peek())) {
    const uint32_t next = text.peek().value;
    const uint32_t syllable = hangul::compose(last, next);
    last = syllable != 0 ? syllable : next;
  }
  return hangul::compose(last, text.peek().value) != 0;
}

}  // namespace

Initial UcaMatcher::initial_of_several(ub4 entry, uint32_t character) const {
  ub4 elements[locale::kLongestUcaExpansion];
  const size_t count = elements_of(sort_, entry, character, elements);
  if (count == 0) return kNoLetter;
  const Initial first = initial_of(elements[0]);
  if (count == 1) return first;
  if (first == kNoLetter) return kUnknownInitial;
  // Ideographs differ in their second primary weight.
  return locale::is_uca_element(elements[0]) ? first : first | primary_of(elements[1]);
}

// The sort's table has no weights for a character that decomposes, as many musical notes do.
bool UcaMatcher::is_punctuation(const Source& text) const {
  const Rules rules = rules_.with_punctuation();
  return TextWalker(rules.sort, rules.parameters, first_character(text), rules.glo)
             .next_weight(kPrimary) != 0;
}

bool UcaMatcher::starts_ignorable(const Source& text) const {
  const Decoded first = text.peek();
  Source after = text;
  after.advance(first);
  return first.width != 0 && !has_weight(initial(first, after.peek())) &&
         ignorable_runs(rules_, first_character(text), first.width) != 0;
}

size_t UcaMatcher::ignorable_start(const Source& text, size_t enough) const {
  const auto next_weights = [&](const Source& rest) {
    return CountedElements(rules_, rest.remainder()).next();
  };
  const uint8_t* place = text.rest().data();
  if (ignorable_.contains(place)) {
    const size_t known = ignorable_.end - place;
    if (enough <= known) return known;
  }
  Source rest = text;
  if (!starts_ignorable(rest)) return 0;
  const size_t end = ignorable_runs(rules_, text, enough);
  if (enough <= text.peek().width && !is_punctuation(text)) {
    ignorable_ = {place, place + end};
  }
  while (rest.offset() < end) rest.advance(rest.peek());
  // The run that follows may owe its weight to a mark alone, as a blank with a Thai vowel does. But
  // the blank stays if it takes the weight of another mark.
  while (rest.offset() < enough && starts_ignorable(rest)) {
    Source after = rest;
    after.advance(rest.peek());
    if (next_weights(after) != next_weights(rest)) break;
    rest = after;
  }
  return rest.offset();
}

size_t UcaMatcher::match(const Source& text, const Source& pattern) const {
  if (accents_.contains(text.rest().data())) return 0;
  if (starts_ignorable(text) && !starts_ignorable(pattern)) return 0;
  CountedElements found(rules_, text, &shadow_);
  CountedElements wanted(rules_, pattern);
  Lead lead;
  size_t matched = 0;
  const auto fail = [&] {
    // To fail again right after the lead would cost nothing.
    if (lead.place != nullptr && matched > lead.matched) dead_end_ = lead;
    return size_t{0};
  };
  for (uint64_t weights; (weights = wanted.next()) != 0; ++matched) {
    const uint64_t next = found.next();
    if (lead.place == nullptr && found.lead() != nullptr) {
      lead = {found.lead(), matched};
      if (lead == dead_end_) return 0;
    }
    if (next == weights) continue;
    const bool is_letter_wanted = matched == 0 && !wanted.last_is_accent();
    if (is_letter_wanted && found.lead() == nullptr && found.finish_accents()) {
      accents_ = {text.rest().data(), text.bytes().data() + found.run().end};
    }
    return fail();
  }
  const bool joins = found.rest_of_run_joins();
  size_t end = 0;
  if (found.finish_run()) {
    end = found.run().end;
  } else if (!joins) {
    end = match_within_run(text, pattern, found.run());
  }
  if (end == 0 || cuts_syllable(text, end)) return fail();
  dead_end_ = {};
  return end;
}

// A mark that composes with nothing, such as a Thai vowel below its consonant, is a character that
// a match may leave out. The marks of a run are reordered, so only a comparison tells where.
size_t UcaMatcher::match_within_run(const Source& text, const Source& pattern, Stretch run) const {
  for (Source ahead = text; ahead.offset() < run.end; ahead.advance(ahead.peek())) {
    const size_t end = ahead.offset();
    if (end > run.start && compare(rules_, text.up_to(end), pattern).order == 0) return end;
  }
  return 0;
}

}  // namespace tessel::collation
