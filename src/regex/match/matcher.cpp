// Chooses the start positions that the walk tries, and reports what it has found.
#include "regex/match/matcher.h"

#include <tesselcore/text_string.h>

#include "text/string/boundary.h"
#include "text/string/pattern.h"

namespace tessel::regex {
namespace {

// A character, with room for the shift bytes around it.
constexpr size_t kCharacterLookahead = 16;

// The offset of the first unit that `verdicts` does not rule out; or of the last one.
template <typename Places>
size_t first_hopeful_unit(Places places, const Verdicts& verdicts, ByteSpan text, bool shifted) {
  const size_t unit = places.unit(shifted);
  const auto hope = [&](size_t at) {
    return static_cast<unsigned>(verdicts[places.of(text.subspan(at), shifted)]);
  };
  const size_t last = (text.size() / unit - 1) * unit;
  size_t at = 0;
  while (last - at >= 4 * unit &&
         (hope(at) | hope(at + unit) | hope(at + 2 * unit) | hope(at + 3 * unit)) == 0) {
    at += 4 * unit;
  }
  while (at < last && hope(at) == 0) at += unit;
  return at;
}

bool is_thorough(const Approach& approach) {
  return approach.kind == Approach::kThoroughPlan || approach.kind == Approach::kPlanToKeep;
}

// Does work that may need more than its caller will. If that falls short, it leaves no trace in the
// area, and the result is false.
template <typename Work>
bool has_all_data_for(lxglo& glo, Work work) {
  lxloc& local = locale::results(glo);
  const ub4 status = local.lxlocerr;
  const ub4 shortfalls = local.lxlocsfc;
  work();
  local.lxlocerr = status;
  return std::exchange(local.lxlocsfc, shortfalls) == shortfalls;
}

}  // namespace

Matcher::Matcher(const lxregex& regex, Subject& subject, const lxhnd& handle, lxcollid collation,
                 lxglo& glo, const Approach& approach)
    : regex_(regex),
      subject_(subject),
      handle_(handle),
      glo_(glo),
      shortfalls_(glo),
      comparer_(regex.flags, handle, collation, glo),
      path_(regex) {
  if (comparer_.has_switched_runs()) subject_.keep_runs_whole(charset());
  plan_ = approach.plan != nullptr ? *approach.plan : make_plan(approach);
}

// A thorough plan takes longer to make than most values of a column take to search.
Plan Matcher::make_plan(const Approach& approach) {
  Groups groups = 0;
  if (subject_.lob() == nullptr && (approach.entry != nullptr || is_thorough(approach))) {
    groups = groups_in(comparer_.encoding(), text::prefix(subject_.at(0, 0), kShortText));
  }
  if (approach.entry != nullptr) groups = approach.entry->add(groups);
  if (!is_thorough(approach) || !make_thorough_plan(groups)) {
    planner_.emplace(regex_, comparer_, Care::kQuick);
  } else if (approach.kind == Approach::kPlanToKeep) {
    approach.entry->keep(*planner_, {regex_, handle_, comparer_.collation(), glo_});
  }
  return planner_->plan();
}

// False if language data is lacking, which the search may never need.
bool Matcher::make_thorough_plan(Groups groups) {
  const bool is_complete = has_all_data_for(glo_, [&] {
    Comparer comparer(regex_.flags, handle_, comparer_.collation(), glo_);
    planner_.emplace(regex_, comparer, Care::kThorough, groups);
  });
  return is_complete && planner_->ready();
}

sb4 Matcher::find(size_t start, std::optional<bool> line_start) {
  first_start_ = furthest_ = start;
  dead_ends_.reset();
  return search(start, line_start);
}

sb4 Matcher::search(size_t start, std::optional<bool> line_start) {
  if (regex_.program == nullptr) return LXREG_ERROR_UNUSABLE;
  if ((planner_ && !planner_->ready()) || path_.failed()) return LXREG_FAILED;
  if (start > subject_.length()) return LXREG_NO_MATCH;
  if ((regex_.flags & LXREG_ANCHORED) && start != 0) return LXREG_NO_MATCH;

  const Place place = place_at(start);
  search_start_ = start;
  line_start_ =
      (regex_.flags & LXREG_MULTI_LINE) && (line_start ? *line_start : starts_line(place));
  path_.restart();
  const sb4 result = lacks_required_literal(start) ? sb4{LXREG_NO_MATCH} : scan(place);
  if (result == LXREG_MATCH) known_place_ = match_end();
  const bool failed = subject_.failed() || path_.failed() || (captured_ && captured_->failed());
  return failed || shortfalls_.report() ? LXREG_FAILED : result;
}

sb4 Matcher::find_next() {
  if (match_.length() != 0) return search(match_.end, std::nullopt);
  if (is_stuck()) return LXREG_ERROR_UNUSABLE;
  const std::optional<Place> start = next_start(match_end());
  if (!start) return subject_.failed() ? LXREG_FAILED : LXREG_NO_MATCH;
  known_place_ = *start;
  return search(start->offset, std::nullopt);
}

sb4 Matcher::find_occurrence(size_t start, ub8 occurrence) {
  sb4 result = find(start);
  while (result == LXREG_MATCH && --occurrence != 0) result = find_next();
  return result;
}

sb4 Matcher::scan(Place place) {
  const bool only_once = plan_.only_start_offset;
  // The table of starts does not hold at the start offset; a prefix does.
  std::optional<size_t> hopeful = place.offset;
  if (!only_once && !plan_.prefix.empty()) hopeful = skip_hopeless(place);
  while (hopeful) {
    place.offset = *hopeful;
    const sb4 result = walk(place);
    if (result != LXREG_NO_MATCH || only_once || path_.failed()) return result;
    const std::optional<Place> start = next_start(place);
    if (!start) break;
    place = *start;
    hopeful = skip_hopeless(place);
  }
  return LXREG_NO_MATCH;
}

// All searches together take no longer for this than one walk over the text: the literals lie
// before the end of the next match. A byte takes less time than a step, so only a text of more
// bytes than there are steps between two interrupt checks could keep a caller waiting.
bool Matcher::lacks_required_literal(size_t start) {
  constexpr size_t kShortRest = 500;
  if (plan_.required_count == 0 || subject_.lob() != nullptr) return false;
  const ByteSpan rest = subject_.at(start, 0);
  if (regex_.interrupt != nullptr && rest.size() > LXREG_INTERRUPT_STEPS) return false;
  if (rest.size() < kShortRest || charset().is_shift_sensitive()) return plan_.misses_literal(rest);
  const auto is_lacking = [&](ByteSpan literal) {
    return !text::Pattern(charset(), literal, false, false).find(rest, false);
  };
  return std::any_of(plan_.required.begin(), plan_.required.begin() + plan_.required_count,
                     is_lacking);
}

Place Matcher::place_at(size_t offset) {
  if (!charset().is_shift_sensitive()) return {offset};
  Place place = known_place_.offset <= offset ? known_place_ : Place();
  for (size_t passed = 1; place.offset < offset && passed != 0;) {
    const ByteSpan text = subject_.at(place.offset, kCharacterLookahead);
    text::AnyReader reader(charset().encoding(place.shifted),
                           text::prefix(text, offset - place.offset));
    reader.pass();
    passed = reader.offset();
    place = {place.offset + passed, reader.shifted()};
  }
  return {offset, place.shifted};
}

// Whether a line feed precedes `place`, and does not end the subject.
bool Matcher::starts_line(Place place) {
  const size_t width = charset().nul_width();
  if (place.offset == subject_.length()) return false;
  for (; place.offset >= width; place = {place.offset - width}) {
    const ByteSpan before = subject_.at(place.offset - width, width);
    if (before.empty() || !charset().shift_bytes().contains(before[0])) {
      return comparer_.line_feed_length(before, place.shifted) != 0;
    }
  }
  return false;
}

// The place after the character at `place`, unless there is none or it is a final line feed.
inline std::optional<Place> Matcher::next_start(Place place) {
  const ByteSpan text = subject_.at(place.offset, kCharacterLookahead);
  Advance past{comparer_.encoding().width(text)};
  if (charset().is_shift_sensitive() || comparer_.has_switched_runs()) {
    past = comparer_.match_any(text, place.shifted, true);
  }
  if (!past || past.length == 0) return std::nullopt;

  const Place start{place.offset + past.length, past.shifted};
  if (start.offset == subject_.length() && comparer_.line_feed_length(text, place.shifted) != 0) {
    return std::nullopt;
  }
  return start;
}

template <typename Places>
size_t Matcher::skip_by_table(Places places, const Verdicts& starts, Place place) {
  const auto [offset, shifted] = place;
  const size_t unit = places.unit(shifted);
  const ByteSpan text = subject_.at(offset, unit);
  if (text.size() < unit || starts[places.of(text, shifted)] != Verdict::kMiss) return offset;
  const size_t hopeful = first_hopeful_unit(places, starts, text, shifted);
  if (charset().is_single_byte() || charset().is_shift_sensitive()) return offset + hopeful;
  const size_t boundary = text::boundary_from(comparer_.encoding(), text, 0, hopeful);
  if (boundary <= text.size()) return offset + boundary;
  return offset + text::measure(comparer_.encoding(), text).bytes;
}

// The offset of a character at or after `place` before which no match starts; nothing if none
// starts at all. The shift state there is the same.
std::optional<size_t> Matcher::skip_hopeless(Place place) {
  const size_t offset = place.offset;
  if (plan_.starts != kNoTable) {
    const Verdicts& starts = plan_.tables[plan_.starts];
    return comparer_.with_places([&](auto places) { return skip_by_table(places, starts, place); });
  }

  const ByteSpan prefix = plan_.prefix;
  if (prefix.empty()) return offset;
  const ByteSpan text = subject_.at(offset, prefix.size());
  const auto found = text::Pattern(charset(), prefix, false, false).find(text, false);
  if (found) return offset + found->start;
  if (offset + text.size() == subject_.length() || text.size() < prefix.size()) return std::nullopt;
  // The prefix may yet begin at the end of the window.
  return offset +
         text::measure(comparer_.encoding(), text.first(text.size() - prefix.size())).bytes;
}

ub8 Matcher::position_of(size_t offset) {
  if (subject_.lob() != nullptr) return offset / fixed_width(handle_) + 1;
  const auto count = [&](size_t from, size_t to) -> ub8 {
    if (from == to) return 0;
    return lxsCntChar(subject_.at(from, 0).data(), to - from, LX_TEXT_RAW, &handle_, &glo_);
  };
  if (charset().is_shift_sensitive() || offset < match_.start.offset) return count(0, offset) + 1;
  if (counted_bytes_ != match_.start.offset) {
    counted_bytes_ = match_.start.offset;
    counted_characters_ = count(0, counted_bytes_);
  }
  return counted_characters_ + count(counted_bytes_, offset) + 1;
}

void Matcher::report(std::span<lxregsub> groups) {
  for (size_t number = 0; number < std::min(groups.size(), path_.captures() + 1); ++number) {
    const std::optional<Stretch> found = group(number);
    if (!found) continue;
    lxregsub& entry = groups[number];
    entry.set = 1;
    entry.start = found->start.offset;
    entry.end = found->end;
    entry.start_position = position_of(entry.start);
    entry.end_position = position_of(entry.end);
    entry.shifted = found->start.shifted;
  }
}

}  // namespace tessel::regex
