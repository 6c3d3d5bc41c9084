// Follows the paths from one start position, depth first and without recursion. A step that
// succeeds leaves its alternative as a choice; one that fails goes straight on to it.
//
// Every path ends, because none can go round without consuming: a group is opened and an interval
// entered only once at one moment, a counter is passed only once at one position, and any other
// circle is seen by Path::visit(). The number of paths may be exponential in the subject only where
// a back-reference lies ahead. Otherwise a search that takes long gives up whatever leads where an
// earlier path has failed: see dead_ends.h.
#include "regex/match/matcher.h"
#include "text/reader.h"

namespace tessel::regex {
namespace {

// How much of a large object a test is shown: a collation element, or for each byte of a literal
// the most that could fold to it.
constexpr size_t kUnitLookahead = 64;
constexpr size_t kLookaheadPerByte = 4;

// A place as the value of a cell.
size_t packed(const Point& point) { return point.position << 1 | (point.shifted ? 1 : 0); }
Place unpacked(size_t value) { return {value >> 1, (value & 1) != 0}; }

inline Advance match_bytes(ByteSpan literal, ByteSpan text) {
  if (text.size() < literal.size() || text[0] != literal[0]) return {};
  const bool same = literal.size() == 1 || same_bytes(text.first(literal.size()), literal);
  return same ? Advance{literal.size()} : Advance{};
}

}  // namespace

std::optional<Stretch> Matcher::group(size_t number) const {
  if (number == 0) return match_;
  if (number > path_.captures()) return std::nullopt;
  const size_t start = path_[Path::cell(number, GroupCell::kStart)];
  if (start == Path::kUnset) return std::nullopt;
  return Stretch{unpacked(start), unpacked(path_[Path::cell(number, GroupCell::kEnd)]).offset};
}

// The position, and one more for each pass that an interval has required. What such a pass enters
// is new even where the last pass left it: (b?(a?)){2} must match "b".
inline size_t Matcher::moment(const Point& point) const {
  return point.position + path_[Path::kRequiredPasses];
}

// With LXREG_PREFER_SHORT an interval may be entered again at one moment, but only by way of a
// group or of another interval's pass: those cannot recur for ever.
inline void Matcher::count_detour() {
  if (regex_.flags & LXREG_PREFER_SHORT) path_.set(Path::kDetours, path_[Path::kDetours] + 1);
}

inline size_t Matcher::line_feed_at(Place place) {
  return comparer_.line_feed_length(subject_.at(place.offset, 2), place.shifted);
}

// Whether a literal that is part of a switched run has led into one.
bool Matcher::divides_run(const Point& point) {
  size_t boundary = walk_start_.offset;
  for (size_t width = 1; boundary < point.position && width != 0; boundary += width) {
    width = comparer_.width(subject_.at(boundary, 1));
  }
  return boundary != point.position;
}

inline void Matcher::leave_alternative(const Step& step, Point point) {
  if (!step.has_alternative) return;
  ++point.step;
  path_.leave_choice(point);
}

// Whether a path has been at this step before and failed. Only for one that has just consumed text.
inline bool Matcher::leads_nowhere(size_t step, Place place) {
  return dead_ends_ && dead_ends_->is_known(step, place);
}

// Ends a step that has compared some text, or none.
[[gnu::always_inline]] inline Matcher::Turn Matcher::follow(const Step& step, Point& point,
                                                            Advance advance) {
  if (!advance) return advance.length == Advance::kMiss ? Turn::kBlocked : Turn::kBadProgram;
  if (advance.length != 0 &&
      leads_nowhere(step.target, {point.position + advance.length, advance.shifted})) {
    return Turn::kBlocked;
  }
  leave_alternative(step, point);
  point.step = step.target;
  if (advance.length == 0) return path_.visit(point) ? Turn::kOnward : Turn::kDropped;
  point.position += advance.length;
  point.shifted = advance.shifted;
  return Turn::kOnward;
}

Advance Matcher::ask_about_unit(const Step& step, ByteSpan text, bool shifted) {
  if (step.action == Action::kAny) {
    return comparer_.match_any(text, shifted, regex_.flags & LXREG_PERIOD_MATCHES_LINE_FEED);
  }
  const bool negated = step.flags == LXREG_LIST_NEGATED;
  if (step.members != kNoTable && !comparer_.compares_shift_bytes()) {
    if (plan_.recent == nullptr) {
      recent_.clear();
      plan_.recent = &recent_;
    }
    ByteSpan judged = text;
    Advance past{comparer_.encoding().width(text)};
    if (charset().is_shift_sensitive()) {
      text::AnyReader reader(charset().encoding(shifted), text);
      judged = reader.next();
      past = {reader.offset(), reader.shifted()};
    }
    if (judged.empty() || past.length == 0) return {};
    const Verdict verdict = plan_.judge(comparer_, step, judged);
    if (verdict == Verdict::kMiss) return {};
    if (verdict == Verdict::kTwoCharacters) {
      past.length += comparer_.encoding().width(text.subspan(past.length));
    }
    if (verdict != Verdict::kDepends) return past;
  }
  return comparer_.match_list(step.text, negated, text, shifted);
}

// Whether no match of the literal can begin as `text` does.
inline bool Matcher::rules_out(const Step& literal, ByteSpan text, bool shifted) const {
  return !text.empty() && comparer_.with_places([&](auto places) {
    return plan_.tables[literal.members][places.of(text, shifted)] == Verdict::kMiss;
  });
}

template <typename Places>
inline Advance Matcher::match_unit(Places places, const Step& step, ByteSpan text, bool shifted) {
  if (text.empty()) return {};
  const Verdict verdict = settle(plan_.tables[step.members][places.of(text, shifted)], text);
  if (verdict == Verdict::kOneUnit) return {places.unit(shifted), shifted};
  if (verdict == Verdict::kMiss) return {};
  if (verdict != Verdict::kOneCharacter) return ask_about_unit(step, text, shifted);
  const size_t width = comparer_.encoding().width(text);
  return width != 0 ? Advance{width} : Advance{};
}

// Takes from `least` to `most` units, as many as it can, leaving a choice wherever the way out of
// `loop`, the step after it, may succeed.
template <typename Places>
Matcher::Turn Matcher::run(Places places, const Step& loop, const Step& unit, size_t least,
                           size_t most, Point& point) {
  const Verdicts& members = plan_.tables[unit.members];
  const Verdicts& exits = plan_.tables[loop.exits];
  const bool is_limited = most < subject_.length();
  size_t taken = 0;
  bool may_leave = true;
  while (true) {
    if (dead_ends_ && taken != 0 && taken >= least) {
      may_leave = !leads_nowhere(point.step + 1, {point.position, point.shifted});
      // A path that was here before has also gone on as far as it could.
      if (!may_leave && !is_limited) break;
    }
    if (taken == most) break;
    const size_t width = places.unit(point.shifted);
    const ByteSpan text = subject_.at(point.position, kUnitLookahead);
    // The table of exits does not hold where ^ may match.
    const bool starts_line =
        point.position == search_start_ || point.position == path_[Path::kMovedStart];
    const size_t required = least - std::min(least, taken);
    const size_t wanted = dead_ends_ && !is_limited ? required : most - taken;
    const size_t limit = starts_line ? 0 : std::min(text.size() / width, wanted);
    size_t plain = 0;
    const auto rest = [&] { return text.subspan(plain * width); };
    const auto place = [&] { return places.of(rest(), point.shifted); };
    while (plain < limit && members[place()] == Verdict::kOneUnit &&
           (exits[place()] == Verdict::kMiss || plain < required)) {
      ++plain;
    }
    point.position += plain * width;
    taken += plain;
    if (taken == most || (plain != 0 && (dead_ends_ || subject_.lob() != nullptr))) continue;

    const Advance advance = match_unit(places, unit, rest(), point.shifted);
    if (advance.length == Advance::kBadProgram) return Turn::kBadProgram;
    if (!advance) break;
    if (taken++ >= least && may_leave && (starts_line || exits[place()] != Verdict::kMiss)) {
      leave_alternative(loop, point);
    }
    point.position += advance.length;
    point.shifted = advance.shifted;
  }
  steps_left_ -= static_cast<ptrdiff_t>(taken);
  return taken >= least && may_leave ? Turn::kBlocked : Turn::kDropped;
}

inline Matcher::Turn Matcher::run(const Step& loop, const Step& unit, size_t least, size_t most,
                                  Point& point) {
  return comparer_.with_places(
      [&](auto places) { return run(places, loop, unit, least, most, point); });
}

Matcher::Turn Matcher::pass_start_anchor(const Step& step, Point& point) {
  if (point.before_line_skip) {
    skip_line_feed(point);
    point.step = step.target;
    return Turn::kOnward;
  }

  const bool any_line = (regex_.flags & LXREG_MULTI_LINE) && step.flags == 0;
  const bool at_search_start =
      point.position == 0 || (any_line && line_start_ && point.position == search_start_);
  const size_t moved_start = path_[Path::kMovedStart];
  const bool matches_here = at_search_start || (any_line && point.position == moved_start);
  const size_t start = moved_start == Path::kUnset ? walk_start_.offset : moved_start;
  const size_t line_feed =
      any_line && point.position == start ? line_feed_at({point.position, point.shifted}) : 0;
  const bool matches_after =
      line_feed != 0 && (at_search_start || point.position + line_feed < subject_.length());
  if (!matches_here && !matches_after) return Turn::kBlocked;

  leave_alternative(step, point);
  if (matches_after) {
    Point later = point;
    later.before_line_skip = true;
    path_.leave_choice(later);
  }
  point.step = step.target;
  return matches_here && path_.visit(point) ? Turn::kOnward : Turn::kDropped;
}

// The match, and the groups that it has entered with nothing in them so far, start after it.
void Matcher::skip_line_feed(Point& point) {
  point.before_line_skip = false;
  point.position += charset().nul_width();
  path_.set(Path::kMovedStart, point.position);
  for (size_t number = 1; number <= path_.captures(); ++number) {
    for (const GroupCell field : {GroupCell::kStart, GroupCell::kEnd, GroupCell::kPendingStart}) {
      const Path::Cell cell = Path::cell(number, field);
      if (path_[cell] != Path::kUnset) path_.set(cell, packed(point));
    }
  }
}

Matcher::Turn Matcher::pass_end_anchor(const Step& step, Point& point) {
  const size_t line_feed = line_feed_at({point.position, point.shifted});
  const bool ends_line = line_feed != 0 && (regex_.flags & LXREG_MULTI_LINE) && step.flags == 0;
  const size_t allowed = step.flags == LXREG_ANCHOR_SUBJECT_END ? 0 : line_feed;
  if (!ends_line && point.position + allowed != subject_.length()) return Turn::kBlocked;
  const Turn turn = follow(step, point, {0});
  point.at_line_end = ends_line;
  return turn;
}

Matcher::Turn Matcher::pass_back_reference(const Step& step, Point& point) {
  const std::optional<Stretch> capture = group(step.number);
  if (!capture) return Turn::kBlocked;
  if (capture->length() != 0) return follow(step, point, match_capture(*capture, point));
  return step.is_optional ? Turn::kBlocked : follow(step, point, {0});
}

Advance Matcher::match_capture(Stretch capture, Point point) {
  steps_left_ -= static_cast<ptrdiff_t>(capture.length());
  if (subject_.lob() == nullptr) {
    const ByteSpan text = subject_.at(capture.start.offset, 0).first(capture.length());
    const ByteSpan here = subject_.at(point.position, 0);
    if (comparer_.is_exact()) return match_bytes(text, here);
    return comparer_.match_text(text, capture.start.shifted, here, point.shifted);
  }

  // Piece by piece, each of whole characters.
  constexpr size_t kPiece = Subject::kLeastWindow / 2;
  if (!captured_) captured_.emplace(*subject_.lob());
  Advance total{0, point.shifted};
  for (Place from = capture.start; from.offset < capture.end;) {
    const size_t wanted = std::min(capture.end - from.offset, kPiece);
    text::AnyReader reader(charset().encoding(from.shifted),
                           text::prefix(captured_->at(from.offset, wanted), wanted));
    reader.pass();
    if (reader.offset() == 0) return {};
    const ByteSpan here = subject_.at(point.position + total.length, wanted + kUnitLookahead);
    const Advance piece = comparer_.match_text(reader.passed(), from.shifted, here, total.shifted);
    if (!piece) return {};
    total = {total.length + piece.length, piece.shifted};
    from = {from.offset + reader.offset(), reader.shifted()};
  }
  return total;
}

inline Matcher::Turn Matcher::open_group(const Step& step, Point& point) {
  const Path::Cell opened_at = Path::cell(step.number, GroupCell::kOpenedAt);
  if (path_[opened_at] == moment(point)) return Turn::kBlocked;
  leave_alternative(step, point);
  path_.set(opened_at, moment(point));
  path_.set(Path::cell(step.number, GroupCell::kPendingStart), packed(point));
  count_detour();
  point.step = step.target;
  return Turn::kOnward;
}

inline Matcher::Turn Matcher::close_group(const Step& step, Point& point) {
  const size_t start = path_[Path::cell(step.number, GroupCell::kPendingStart)];
  if (start == Path::kUnset) return Turn::kBlocked;
  leave_alternative(step, point);
  path_.set(Path::cell(step.number, GroupCell::kStart), start);
  path_.set(Path::cell(step.number, GroupCell::kEnd), packed(point));
  point.step = step.target;
  return Turn::kOnward;
}

// Such an interval needs no counter and, since it always consumes, no guard.
inline Matcher::Turn Matcher::enter_run(const Step& reset, Point& point) {
  const Step* const steps = plan_.steps.data();
  const Step& unit = steps[steps[reset.target].target];
  leave_alternative(reset, point);
  point.step = unit.target;
  const Turn turn = run(steps[unit.target], unit, reset.lower, reset.upper, point);
  if (turn != Turn::kBlocked) return turn;
  ++point.step;
  return Turn::kOnward;
}

inline Matcher::Turn Matcher::reset_counter(const Step& step, Point& point) {
  const Path::Cell entered_at = path_.cell(step.number, CounterCell::kEnteredAt);
  const size_t now = moment(point) + path_[Path::kDetours];
  if (path_[entered_at] == now) return Turn::kBlocked;
  leave_alternative(step, point);
  path_.set(entered_at, now);
  path_.set(path_.cell(step.number, CounterCell::kValue), 0);
  path_.set(path_.cell(step.number, CounterCell::kPassedAt), Path::kUnset);
  point.step = step.target;
  return Turn::kOnward;
}

// The step's target is another pass through the interval, and its alternative the way out.
inline Matcher::Turn Matcher::check_counter(const Step& step, Point& point) {
  const Path::Cell passed_at = path_.cell(step.number, CounterCell::kPassedAt);
  const Path::Cell value = path_.cell(step.number, CounterCell::kValue);
  const size_t passes = path_[value];
  const bool last_pass_was_empty = path_[passed_at] == point.position;
  if (last_pass_was_empty || passes >= step.upper) return Turn::kBlocked;
  // Nothing after the way out reads this counter, so a run need not keep it.
  if (step.is_run) {
    const size_t least = step.lower - std::min<size_t>(step.lower, passes);
    return run(step, plan_.steps[step.target], least, step.upper - passes, point);
  }

  path_.set(passed_at, point.position);
  if (passes != 0) count_detour();
  const Point again{point.position, step.target, point.shifted};
  if (passes < step.lower) {
    if (passes != 0) path_.set(Path::kRequiredPasses, path_[Path::kRequiredPasses] + 1);
  } else if (step.flags & LXREG_INTERVAL_LAZY) {
    path_.set(value, passes + 1);
    path_.leave_choice(again);
    path_.set(value, passes);
    return Turn::kBlocked;
  } else {
    leave_alternative(step, point);
  }
  path_.set(value, passes + 1);
  point = again;
  return Turn::kOnward;
}

[[gnu::always_inline]] inline Matcher::Turn Matcher::take(const Step& step, Point& point) {
  if (point.at_line_end && step.action >= Action::kBytes) [[unlikely]] {
    return step.action == Action::kCheck ? Turn::kDropped : Turn::kBlocked;
  }
  switch (step.action) {
    case Action::kAccept:
      return comparer_.has_switched_runs() && divides_run(point) ? Turn::kBlocked : Turn::kAccepted;
    case Action::kBytes:
      return follow(step, point,
                    match_bytes(step.text, subject_.at(point.position, step.text.size())));
    case Action::kLiteral: {
      const size_t need = kLookaheadPerByte * step.text.size() + kUnitLookahead;
      const ByteSpan text = subject_.at(point.position, need);
      if (rules_out(step, text, point.shifted)) return Turn::kBlocked;
      return follow(
          step, point,
          comparer_.match_literal(step.text, step.flags == kEqualsOnlyItself, text, point.shifted));
    }
    case Action::kAny:
    case Action::kList:
      if (step.is_run) return run(step, step, 0, SIZE_MAX, point);
      return follow(step, point, comparer_.with_places([&](auto places) {
        return match_unit(places, step, subject_.at(point.position, kUnitLookahead), point.shifted);
      }));
    case Action::kStartAnchor: return pass_start_anchor(step, point);
    case Action::kEndAnchor: return pass_end_anchor(step, point);
    case Action::kBackReference: return pass_back_reference(step, point);
    case Action::kOpenGroup: return open_group(step, point);
    case Action::kCloseGroup: return close_group(step, point);
    case Action::kReset:
      return step.enters_run ? enter_run(step, point) : reset_counter(step, point);
    case Action::kCheck: return check_counter(step, point);
    case Action::kBadProgram: return Turn::kBadProgram;
    case Action::kNever: break;
  }
  return Turn::kBlocked;
}

// Looks at how long the search takes.
bool Matcher::must_stop(size_t position) {
  if (path_.failed()) return true;
  const ptrdiff_t steps = steps_due_ - steps_left_;
  if (steps >= next_interrupt_) {
    next_interrupt_ = steps + LXREG_INTERRUPT_STEPS;
    if (regex_.interrupt != nullptr && regex_.interrupt(regex_.interrupt_context) != 0) return true;
  }
  furthest_ = std::max(furthest_, position);
  const ptrdiff_t many_steps = kFewSteps + kStepsPerByte * ptrdiff_t(furthest_ - first_start_);
  if (!dead_ends_ && steps >= many_steps)
    dead_ends_.emplace(regex_.memory, plan_.steps, subject_.length(), path_);
  steps_due_ = dead_ends_ ? next_interrupt_ : std::min(next_interrupt_, many_steps);
  steps_left_ = steps_due_ - steps;
  return false;
}

sb4 Matcher::walk(Place start) {
  walk_start_ = start;
  const Step* const steps = plan_.steps.data();
  Point point{start.offset, 0, start.shifted};
  while (--steps_left_ > 0 || !must_stop(point.position)) {
    const Step& step = steps[point.step];
    const Turn turn = take(step, point);
    if (turn == Turn::kOnward) continue;
    if (turn == Turn::kBlocked && step.has_alternative) {
      ++point.step;
    } else if (turn == Turn::kAccepted) {
      const size_t moved_start = path_[Path::kMovedStart];
      match_ = {moved_start == Path::kUnset ? start : Place{moved_start}, point.position};
      ends_shifted_ = point.shifted;
      return LXREG_MATCH;
    } else if (turn == Turn::kBadProgram) {
      return LXREG_ERROR_UNUSABLE;
    } else if (!path_.resume(point)) {
      return LXREG_NO_MATCH;
    }
  }
  return LXREG_FAILED;
}

}  // namespace tessel::regex
