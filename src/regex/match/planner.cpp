#include "regex/match/planner.h"

namespace tessel::regex {
namespace {

// Marks among the `openers` every place that the `members` do not rule out.
void add_members(const Verdicts& members, Verdicts& openers) {
  for (size_t place = 0; place < openers.size(); ++place) {
    if (members[place] != Verdict::kMiss) openers[place] = Verdict::kDepends;
  }
}

}  // namespace

Planner::Planner(const lxregex& regex, Comparer& comparer, Care care, Groups groups)
    : regex_(regex),
      comparer_(comparer),
      care_(care),
      groups_(groups),
      has_short_elements_(comparer.has_short_elements()),
      encoding_(comparer.encoding()) {
  if (regex.program == nullptr || !decode() || !fold_literals()) return;
  if (care == Care::kThorough) recognise_literals();
  add_table(Verdict::kDepends);
  study_beginning();
  if (!comparer.has_switched_runs()) find_required();
  if (comparer.can_tabulate()) tabulate();
  ready_ = true;
}

void Planner::tabulate() {
  if (care_ == Care::kThorough) {
    seconds_ = add_table(Verdict::kDepends);
    if (seconds_ != kNoTable) comparer_.judge_seconds(tables_[seconds_]);
  }
  for (size_t index = 0; index < steps_.size(); ++index) tabulate_members(index);
  for (size_t index = 0; index < steps_.size(); ++index) {
    if (!steps_[index].is_run) continue;
    // If leaving the run ends the match, it is left at its end and nowhere else.
    steps_[index].exits =
        leads_to_accept(index + 1) ? add_table(Verdict::kMiss) : tabulate_openers(index + 1);
  }
  if (prefix_.empty() && !only_start_offset_) starts_ = tabulate_openers(0);
  if (only_start_offset_ && !(regex_.flags & LXREG_MULTI_LINE)) find_opening();
}

// Follows the one way into the program for as long as it does not divide.
void Planner::find_opening() {
  bool is_anchored = false;
  size_t index = 0;
  for (size_t passed = 0; passed < steps_.size() && !steps_[index].has_alternative; ++passed) {
    const Step& step = steps_[index];
    index = step.target;
    if (step.action == Action::kOpenGroup || step.action == Action::kCloseGroup) continue;
    if (step.action == Action::kStartAnchor) {
      is_anchored = true;
      continue;
    }
    const Step& unit = step.enters_run ? steps_[steps_[step.target].target] : step;
    if (!is_anchored || !unit.takes_one_unit() || unit.members == kNoTable) return;
    const size_t least = step.enters_run ? step.lower : 1;
    for (size_t taken = 0; taken < least; ++taken) {
      if (opening_count_ == opening_.size()) return;
      opening_[opening_count_++] = unit.members;
    }
    if (!step.enters_run) continue;
    if (step.upper != step.lower) return;
    index = unit.target + 1;  // the way out of the interval
  }
}

void Planner::study_beginning() {
  const Step* step = steps_.data();
  while (step->action == Action::kOpenGroup && !step->has_alternative)
    step = steps_.data() + step->target;
  const Action certain = step->has_alternative ? Action::kNever : step->action;
  only_start_offset_ = (regex_.flags & (LXREG_ANCHORED | LXREG_LEADING_LOOP)) ||
                       (certain == Action::kStartAnchor && !(regex_.flags & LXREG_MULTI_LINE));
  if (certain == Action::kBytes && !comparer_.has_switched_runs()) prefix_ = step->text;
}

// What every match takes lies on each path that ends well. So one path is followed, while all other
// ways from its states are gone once: a step is needed if none of them has come back behind it.
void Planner::find_required() {
  const auto is_sought = [&](const Step& step) {
    return (step.action == Action::kBytes || step.action == Action::kLiteral) &&
           step.text.data() != prefix_.data();
  };
  if (std::none_of(steps_.begin(), steps_.end(), is_sought)) return;
  Path path;
  StepSet visited;
  if (!find_path(0, visited, path)) return;
  visited.reset();
  size_t least_left = path.length;
  size_t state = 0;
  for (size_t left = path.length; left > 0; --left) {
    const size_t index = path.steps[left];
    const Step& step = steps_[index];
    least_left = std::min(least_left, least_left_by_other_ways(state, index, path, visited));
    state = step.target;
    if (least_left < left || !is_sought(step)) continue;
    const ByteSpan needed = comparer_.needed_bytes(step.text);
    if (needed.empty()) continue;
    required_[required_count_++] = needed;
    if (required_count_ == required_.size()) return;
  }
}

// Finds a path from this step or its alternatives. Both functions recurse at most once for each
// state.
bool Planner::find_path(size_t first, StepSet& visited, Path& path) const {
  for (size_t index = first; !visited[index]; ++index) {
    visited[index] = true;
    if (steps_[index].ends_path() || find_path(steps_[index].target, visited, path)) {
      path.steps[++path.length] = index;
      path.left[first] = path.length;
      return true;
    }
    if (!steps_[index].has_alternative) break;
  }
  return false;
}

// How much of the path is left, at the least, where ways that do not begin with `own` come back to
// it.
size_t Planner::least_left_by_other_ways(size_t first, size_t own, const Path& path,
                                         StepSet& visited) const {
  size_t least = SIZE_MAX;
  for (size_t index = first; !visited[index]; ++index) {
    visited[index] = true;
    const Step& step = steps_[index];
    if (index != own) {
      if (step.ends_path()) return 0;
      const size_t left = path.left[step.target];
      const size_t found =
          left != 0 ? left : least_left_by_other_ways(step.target, own, path, visited);
      least = std::min(least, found);
    }
    if (!step.has_alternative) break;
  }
  return least;
}

bool Planner::decode() {
  uint16_t first_step[LXREG_MAX_STATES];
  for (size_t state = 0; state < regex_.state_count; ++state) {
    first_step[state] = steps_.size();
    for (const Arc* arc = first_arc(regex_, state); arc != nullptr; arc = arc->alternative()) {
      if (!steps_.resize(steps_.size() + 1)) return false;
      decode_arc(*arc, state, steps_.back());
    }
  }
  for (Step& step : steps_) step.target = first_step[step.target];
  return true;
}

void Planner::decode_interval(const Arc& arc, Step& step) const {
  const bool resets = !arc.is_counter_check();
  const Arc& check = resets ? *first_arc(regex_, arc.target) : arc;
  const auto& interval = record_in<IntervalArgument>(check.argument().data());
  step.action = resets ? Action::kReset : Action::kCheck;
  step.number = record_in<IntervalArgument>(arc.argument().data()).counter;
  if (!check.is_counter_check()) return;
  step.lower = interval.lower;
  step.upper = check.flags & LXREG_INTERVAL_BETWEEN ? interval.upper : interval.lower;
  if (check.flags & LXREG_INTERVAL_AT_LEAST) step.upper = SIZE_MAX;

  const Arc* body = sole_body(regex_, check);
  if (body == nullptr || !body->takes_one_unit() || (check.flags & LXREG_INTERVAL_LAZY)) return;
  const Arc* again = first_arc(regex_, body->target);
  step.is_run = again == &arc && step.has_alternative;
  step.enters_run = resets && interval.lower != 0 && again->alternative() != nullptr;
}

// Whether the choices that `arc` leads to are its state's next ones anyway, or were among those
// before it. Without text to match, as in ([0-9]\\1?)*, each such arc would double the paths.
bool Planner::can_be_left_out(const Arc& arc, size_t state) const {
  const auto lists_target_from = [&](const Arc* own) {
    const Arc* next = first_arc(regex_, arc.target);
    while (next != nullptr && own != nullptr && next->leads_like(*own)) {
      next = next->alternative();
      own = own->alternative();
    }
    return next == nullptr;
  };
  const Arc* own = first_arc(regex_, state);
  while (own != &arc && !lists_target_from(own)) own = own->alternative();
  return own != &arc || arc.target == state || lists_target_from(arc.alternative());
}

inline void Planner::decode_arc(const Arc& arc, size_t state, Step& step) const {
  step = {.action = Action::kNever,
          .flags = arc.flags,
          .has_alternative = arc.marker == LXREG_ARC_MORE,
          .target = arc.target,
          .members = kNoTable,
          .exits = kNoTable,
          .text = arc.argument()};
  switch (arc.opcode) {
    case LXREG_OP_ACCEPT: step.action = Action::kAccept; break;
    case LXREG_OP_LITERAL:
      step.action = comparer_.is_exact() && arc.length != 0 ? Action::kBytes : Action::kLiteral;
      break;
    case LXREG_OP_ANY:
    case LXREG_OP_LIST:
      step.action = arc.opcode == LXREG_OP_ANY ? Action::kAny : Action::kList;
      step.is_run = step.has_alternative && arc.target == state && &arc == first_arc(regex_, state);
      break;
    case LXREG_OP_START_ANCHOR:
    case LXREG_OP_END_ANCHOR:
      if (arc.target == state) break;  // repeating an anchor leads nowhere
      step.action = arc.opcode == LXREG_OP_END_ANCHOR ? Action::kEndAnchor : Action::kStartAnchor;
      break;
    case LXREG_OP_BACK_REFERENCE:
      step.action = Action::kBackReference;
      step.number = arc.flags;
      step.is_optional = can_be_left_out(arc, state);
      break;
    case LXREG_OP_INTERVAL: decode_interval(arc, step); break;
    case LXREG_OP_GROUP:
      step.action = arc.flags == LXREG_GROUP_OPENS    ? Action::kOpenGroup
                    : arc.flags == LXREG_GROUP_CLOSES ? Action::kCloseGroup
                                                      : Action::kBadProgram;
      step.number = record_in<GroupArgument>(arc.argument().data()).number;
      break;
    default: break;
  }
}

bool Planner::fold_literals() {
  const Folder* folder = comparer_.folder();
  if (folder == nullptr) return true;
  // The texts may move while they grow, so the steps hold offsets in their bounds until the end.
  for (Step& step : steps_) {
    if (step.action != Action::kLiteral) continue;
    step.lower = folded_literals_.size();
    if (!folder->append_folded(step.text, folded_literals_)) return false;
    step.upper = folded_literals_.size();
  }
  for (Step& step : steps_) {
    if (step.action != Action::kLiteral) continue;
    step.text = {folded_literals_.data() + step.lower, step.upper - step.lower};
  }
  return true;
}

// Under a sort most literals are equal to nothing else, and can then be sought as bytes.
void Planner::recognise_literals() {
  for (Step& step : steps_) {
    if (step.action != Action::kLiteral) continue;
    if (comparer_.matches_only_bytes(step.text)) {
      step.action = Action::kBytes;
    } else if (comparer_.equals_only_itself(step.text)) {
      step.flags = kEqualsOnlyItself;
    }
  }
}

void Planner::tabulate_members(size_t index) {
  Step& step = steps_[index];
  const bool is_literal = step.action == Action::kLiteral && care_ == Care::kThorough;
  if (!step.takes_one_unit() && !is_literal) return;
  for (const Step& earlier : std::span(steps_.data(), index)) {
    if (earlier.action == step.action && earlier.flags == step.flags &&
        same_bytes(earlier.text, step.text)) {
      step.members = earlier.members;
      return;
    }
  }
  if (step.action == Action::kList && !comparer_.takes_one_element(step.text)) return;
  step.members = add_table(Verdict::kDepends);
  if (step.members == kNoTable) return;
  Verdicts& members = tables_[step.members];
  if (step.action == Action::kAny) {
    comparer_.tabulate_any(regex_.flags & LXREG_PERIOD_MATCHES_LINE_FEED, members);
  } else if (is_literal) {
    comparer_.judge_literal(step.text, members);
  } else {
    const bool negated = step.flags == LXREG_LIST_NEGATED;
    comparer_.tabulate_list(step.text, negated, members);
    if (care_ == Care::kThorough) comparer_.judge_places(step.text, negated, groups_, members);
  }
}

TableIndex Planner::tabulate_openers(size_t first) {
  const TableIndex index = add_table(Verdict::kMiss);
  if (index == kNoTable) return index;
  // What several kinds of character share is never ruled out where a shift byte may follow them.
  if (comparer_.charset().is_shift_sensitive()) tables_[index][place_of({})] = Verdict::kDepends;
  StepSet visited;
  if (add_openers(first, visited, tables_[index])) return index;
  tables_.pop_back();
  return kNoTable;
}

// Marks the bytes at which a path from this step or its alternatives may get on, anywhere but at
// the start offset. Returns false if that is every byte. It recurses at most once for each state.
bool Planner::add_openers(size_t first, StepSet& visited, Verdicts& openers) const {
  for (size_t index = first; !visited[index]; ++index) {
    visited[index] = true;
    const Step& step = steps_[index];
    switch (step.action) {
      case Action::kBytes: openers[place_of(step.text)] = Verdict::kDepends; break;
      case Action::kLiteral:
        if (!add_literal_openers(step, openers)) return false;
        break;
      case Action::kAny:
      case Action::kList: add_members(tables_[step.members], openers); break;
      case Action::kStartAnchor:
      case Action::kEndAnchor: openers[comparer_.line_feed()] = Verdict::kDepends; break;
      case Action::kOpenGroup:
      case Action::kCloseGroup:
      case Action::kReset:
      case Action::kCheck:
        if (!add_openers(step.target, visited, openers)) return false;
        break;
      default: return false;
    }
    if (!step.has_alternative) break;
  }
  return true;
}

bool Planner::add_literal_openers(const Step& step, Verdicts& openers) const {
  if (step.members != kNoTable) {
    add_members(tables_[step.members], openers);
    return true;
  }
  const Folder* folder = comparer_.folder();
  if (folder == nullptr || !folder->lowers_ascii() || comparer_.is_linguistic() ||
      step.text.empty()) {
    return false;
  }
  openers[step.text[0]] = Verdict::kDepends;
  openers[ascii::to_upper(step.text[0])] = Verdict::kDepends;
  std::fill(openers.begin() + 0x80, openers.end(), Verdict::kDepends);
  return true;
}

bool Planner::leads_to_accept(size_t index) const {
  while (steps_[index].action == Action::kCloseGroup) index = steps_[index].target;
  return steps_[index].action == Action::kAccept;
}

// The tables only save time, so without memory the matcher does without one.
TableIndex Planner::add_table(Verdict verdict) {
  if (!tables_.resize(tables_.size() + 1)) return kNoTable;
  tables_.back().fill(verdict);
  return tables_.size() - 1;
}

uint8_t Planner::place_of(ByteSpan text) const {
  return comparer_.with_places([&](auto places) { return places.of(text); });
}

}  // namespace tessel::regex
