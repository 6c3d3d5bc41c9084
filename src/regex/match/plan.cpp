/*
 * Tells from tables and remembered verdicts whether a list matches what a text begins with, and
 * whether that beginning rules out a match. begins_otherwise walks the opening tables and turns to
 * recall where they leave a verdict open. recall only looks answers up, while judge asks the
 * comparer for those not yet known and notes them in `recent`, which must therefore be set first.
 * Either asks about one character, then about first_element's text if that verdict is kDepends.
 */
#include "regex/match/plan.h"

#include "locale/shortfall.h"

namespace tessel::regex {

// With one character more where that is not certain.
ByteSpan Plan::first_element(ByteSpan text) const {
  const size_t width = encoding.width(text);
  const ByteSpan rest = text.subspan(width);
  if (rest.empty()) return text;
  const Verdict second =
      with_places(encoding, [&](auto places) { return tables[seconds][places.of(rest)]; });
  return text.first(second == Verdict::kMiss ? width : width + encoding.width(rest));
}

Verdict Plan::recall(TableIndex list, ByteSpan text) const {
  const Verdict verdict = recent->find({list, text.first(encoding.width(text)), false});
  if (verdict != Verdict::kDepends) return verdict;
  const ByteSpan element = first_element(text);
  // Where elements may be longer than two characters, a pair does not settle the verdict, as a
  // third could change it.
  const bool is_certain = has_short_elements || element.size() == encoding.width(text);
  return is_certain ? recent->find({list, element, true}) : Verdict::kNotYetKnown;
}

Verdict Plan::judge(Comparer& comparer, const Step& list, ByteSpan text) const {
  const auto find_or_judge = [&](const RecentVerdicts::Question& question) {
    const Verdict known = recent->find(question);
    // Characters of more than four bytes have no key: find says kDepends, which returns here, so
    // they are never noted.
    if (known != Verdict::kNotYetKnown) return known;
    const locale::ShortfallWatch shortfalls(comparer.glo());
    const bool is_open = !question.whole && comparer.may_go_on(question.characters);
    const bool negated = list.flags == LXREG_LIST_NEGATED;
    const Verdict verdict =
        is_open ? Verdict::kDepends : comparer.judge_list(list.text, negated, question.characters);
    // Such a verdict is not noted, so the same question is judged afresh next time.
    if (shortfalls.report()) return Verdict::kDepends;
    recent->note(question, verdict);
    return verdict;
  };
  const bool shifts = encoding.shift_bytes().used;
  const ByteSpan first = shifts ? text : text.first(encoding.width(text));
  const Verdict verdict = find_or_judge({list.members, first, shifts});
  if (verdict != Verdict::kDepends) return verdict;
  const ByteSpan element = first_element(text);
  if (has_short_elements || element.size() == first.size()) {
    return find_or_judge({list.members, element, true});
  }
  return comparer.is_unit(first, text) ? find_or_judge({list.members, first, true}) : verdict;
}

bool Plan::begins_otherwise(ByteSpan text) const {
  bool shifted = false;
  if (encoding.shift_bytes().used) {
    text::AnyEncoding start = encoding;
    text = text.subspan(start.pass_shifts(text));
    shifted = start.shifted();
  }
  return with_places(encoding, [&](auto places) {
    // For ^[0-9]{2} the list's table stands here twice: in a single-byte set, 7x passes the first
    // and misses at x.
    for (const TableIndex list : std::span(opening).first(opening_count)) {
      const size_t unit = places.unit(shifted);
      if (text.size() < unit) return true;
      Verdict verdict = settle(tables[list][places.of(text, shifted)], text);
      if (verdict >= Verdict::kDepends) verdict = recall(list, text);
      switch (verdict) {
        case Verdict::kMiss: return true;
        case Verdict::kOneUnit: text = text.subspan(unit); break;
        case Verdict::kOneCharacter: text = text.subspan(encoding.width(text)); break;
        case Verdict::kTwoCharacters: text = text.subspan(first_element(text).size()); break;
        // An undecided verdict, kNotYetKnown included, rules nothing out.
        default: return false;
      }
    }
    return false;
  });
}

}  // namespace tessel::regex
