// Whether a text begins with a pattern, and what of a pattern is worth looking for.
#include "collation/uca/uca.h"
#include "collation/uca/walker.h"

namespace tessel::collation::uca {
namespace {

class Matcher {
 public:
  Matcher(const Rules& rules, const Source& text, const Source& pattern)
      : levels_(level_of(rules.parameters)),
        text_(rules.sort, rules.parameters, text, rules.glo),
        pattern_(rules.sort, rules.parameters, pattern, rules.glo),
        at_start_((rules.flags & LX_MATCH_MAY_START_IGNORABLE) == 0) {
    text_.keep_runs_whole();
  }

  Comparison run() {
    while (pattern_.fetch()) {
      if (!text_.fetch()) return after_text();
      if (const sb4 order = compare_elements()) return found(order, Comparison::kLesser);
    }
    return after_pattern();
  }

 private:
  // The weights of the first element that count, apart from the quaternary one.
  ub4 value_of(const Walker& walker) const {
    const ub4 element = *walker.state().elements;
    if (levels_ == kPrimary) return primary_of(element);
    return levels_ == kSecondary ? element - tertiary_of(element) : element;
  }
  uint16_t quaternary_of(const Walker& walker) const {
    return levels_ == kQuaternary ? weight_of(walker.state(), kQuaternary) : 0;
  }

  Comparison found(sb4 order, Comparison::Cause cause) const {
    return {order, cause, matched_ != 0 ? matched_ : text_.source().offset(),
            pattern_.source().offset()};
  }

  // Drops one element or a pair, unless they differ.
  sb4 compare_elements() {
    const ub4 x = value_of(text_);
    const ub4 y = value_of(pattern_);
    const uint16_t qx = quaternary_of(text_);
    const uint16_t qy = quaternary_of(pattern_);
    text_has_weight_ |= x != 0;
    pattern_has_weight_ |= y != 0;
    if (x == y) {
      if (qx != qy) return qx < qy ? -1 : 1;
      at_start_ &= x == 0 && qx == 0;
      matched_ = text_.source().offset();
    } else if (x == 0) {
      if (at_start_ || qx != 0) return -1;
    } else if (y != 0 || qy != 0) {
      return x < y ? -1 : 1;
    }
    if (x == y || x == 0) drop_element(text_.state());
    if (x == y || y == 0) drop_element(pattern_.state());
    return 0;
  }

  Comparison after_text() {
    for (; levels_ <= kSecondary && pattern_.fetch(); drop_element(pattern_.state())) {
      if (!is_ignorable(pattern_.state(), levels_)) break;
    }
    return pattern_.fetch() ? found(-1, Comparison::kLength) : found(0, Comparison::kEqual);
  }

  // The match must not end inside a character, nor before an accent that counts and belongs to it.
  Comparison after_pattern() {
    lxucastate& state = text_.state();
    const Comparison goes_on = found(
        1, text_has_weight_ == pattern_has_weight_ ? Comparison::kLeading : Comparison::kLength);
    // What the pattern ends with had no weight, so a later character of the text is waiting.
    if (matched_ != 0 && text_.source().offset() > matched_) return goes_on;
    const bool joined = state.element_count != 0 || text_.is_composible();
    while (state.element_count != 0 || state.available != 0) {
      if (state.element_count == 0) {
        text_.step();
      } else if (is_ignorable(state, levels_)) {
        drop_element(state);
      } else {
        const bool accent = *state.elements != 0 && (joined || state.available == 0);
        return accent || weight_of(state, kPrimary) != 0 ? found(1, Comparison::kLesser) : goes_on;
      }
    }
    return text_.exhausted() ? found(0, Comparison::kEqual) : goes_on;
  }

  Level levels_;
  TextWalker text_;
  TextWalker pattern_;
  bool at_start_;
  bool text_has_weight_ = false;
  bool pattern_has_weight_ = false;
  size_t matched_ = 0;
};

// Passes a run of the text, and returns whether that has a weight.
bool pass_weighty_run(Walker& walker, Level levels) {
  bool weighty = false;
  do {
    walker.step();
    for (lxucastate& state = walker.state(); state.element_count != 0; drop_element(state)) {
      weighty |= !is_ignorable(state, levels);
    }
  } while (walker.state().available != 0);
  return weighty;
}

// Whether what follows has the weight that it has by itself. A mark has none after a variable
// character, even with characters between the two that never have any.
bool is_apart(const Rules& rules, const Walker& walker) {
  const Source& rest = walker.source();
  if (walker.state().after_variable == 0 || opens(UcaView(rules.sort), rest.peek())) return true;
  // Another variable character sets its own marks aside.
  const ub4 parameters = rules.with_punctuation().parameters;
  TextWalker alone(rules.sort, parameters, rest.remainder(), rules.glo);
  return alone.fetch() && weight_of(alone.state(), kPrimary) != 0;
}

}  // namespace

Comparison match_start(const Rules& rules, const Source& text, const Source& pattern) {
  if (are_identical(text, pattern)) return {0, Comparison::kEqual, text.size(), pattern.size()};
  return Matcher(rules, text, pattern).run();
}

Stretch weighty_part(const Rules& rules, const Source& text, bool trim_end) {
  TextWalker walker(rules.sort, rules.parameters, text, rules.glo);
  Stretch part{0, 0};
  bool found = false;
  while (!walker.exhausted()) {
    const bool weighty = pass_weighty_run(walker, level_of(rules.parameters));
    if (weighty && !trim_end) break;
    found |= weighty;
    if (!found && is_apart(rules, walker)) part.start = walker.source().offset();
    if (weighty) part.end = walker.source().offset();
  }
  return {part.start, found ? part.end : text.size()};
}

size_t ignorable_runs(const Rules& rules, const Source& text, size_t enough) {
  TextWalker walker(rules.sort, rules.parameters, text, rules.glo);
  size_t end = 0;
  while (end < enough && !walker.exhausted() &&
         !pass_weighty_run(walker, level_of(rules.parameters))) {
    if (is_apart(rules, walker)) end = walker.source().offset();
  }
  return end;
}

size_t shadow_end(const Rules& rules, const Source& text, size_t start) {
  const Level levels = level_of(rules.parameters);
  TextWalker walker(rules.sort, rules.parameters, text, rules.glo);
  const auto offset = [&] { return walker.source().offset(); };
  while (offset() < start && !walker.exhausted()) pass_weighty_run(walker, levels);
  if (offset() != start) return start;
  size_t end = start;
  while (walker.state().after_variable != 0 && !walker.exhausted() &&
         !pass_weighty_run(walker, levels)) {
    end = offset();
  }
  return end;
}

}  // namespace tessel::collation::uca

using namespace tessel::collation;

const ub1* lxucaFindTrimPosition(const ub1** start, const ub1** end, const void* text,
                                 size_t length, ub4 mode, const lxhnd* handle, lxcollid collation,
                                 lxglo* glo) {
  const Collator collator(*handle, collation, *glo);
  const uca::Stretch part =
      uca::weighty_part({collator, 0}, collator.source(text, length), (mode & LXUCA_TRIM_END) != 0);
  *start = static_cast<const ub1*>(text) + part.start;
  *end = static_cast<const ub1*>(text) + part.end;
  return part.end != length ? *end : nullptr;
}
