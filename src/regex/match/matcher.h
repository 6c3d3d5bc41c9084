// Searches one subject with one compiled expression, any number of times.
//
//   Matcher matcher(regex, subject, handle, collation, glo);
//   for (sb4 result = matcher.find(0); result == LXREG_MATCH; result = matcher.find_next()) {
//     use(*matcher.group(0));
//   }
//
// The searches return what lxregmatch does, and may change the area's status.
#pragma once

#include <optional>

#include "locale/shortfall.h"
#include "regex/match/approach.h"
#include "regex/match/dead_ends.h"
#include "regex/match/path.h"
#include "regex/match/subject.h"

namespace tessel::regex {

// The bytes of every character of a fixed-width set; 0 for any other.
inline size_t fixed_width(const lxhnd& handle) {
  if (!locale::text_traits(handle).is_fixed_width()) return 0;
  return text::is_in_units(text::encoding_kind(handle)) ? 2 : handle.max_width;
}

// Sets the status that a search with this result leaves, and returns the result.
inline sb4 conclude(lxglo& glo, sb4 result) {
  locale::set_status(glo, result == LXREG_FAILED ? LX_STATUS_MATCH_FAILED : LX_STATUS_OK);
  return result;
}

class Matcher {
 public:
  Matcher(const lxregex& regex, Subject& subject, const lxhnd& handle, lxcollid collation,
          lxglo& glo, const Approach& approach);
  Matcher(const lxregex& regex, Subject& subject, const lxhnd& handle, lxcollid collation,
          lxglo& glo)
      : Matcher(regex, subject, handle, collation, glo,
                choose_approach(Wanted::kWhere, regex, subject, handle, collation, glo)) {}

  // The first match at or after `start`. `line_start` says whether a line feed precedes it; unless
  // that is given, the subject is looked at.
  sb4 find(size_t start, std::optional<bool> line_start = std::nullopt);
  // The match after the last one; after an empty one, from the next character.
  sb4 find_next();
  // The match with this number, from 1.
  sb4 find_occurrence(size_t start, ub8 occurrence);

  // Large objects have no positions, and no way past an empty match, unless the width is fixed.
  bool knows_positions() const { return subject_.lob() == nullptr || fixed_width(handle_) != 0; }
  bool is_stuck() const { return match_.length() == 0 && !knows_positions(); }

  // Of the last match. Group 0 is all of it; there is nothing for a group that took no part.
  std::optional<Stretch> group(size_t number) const;
  Place match_end() const { return {match_.end, ends_shifted_}; }
  // The number, from 1, of the character at an offset. Needs knows_positions().
  ub8 position_of(size_t offset);
  // Fills the entries of the groups that took part.
  void report(std::span<lxregsub> groups);

  const Charset& charset() const { return comparer_.charset(); }

 private:
  // A search takes long once it has taken more steps than this, and so many for each byte.
  static constexpr ptrdiff_t kFewSteps = 2000;
  static constexpr ptrdiff_t kStepsPerByte = 16;

  // What a step has come to.
  enum class Turn : uint8_t {
    kOnward,   // the path goes on
    kBlocked,  // it goes on with the step's alternative, if there is one
    kDropped,  // it ends, alternative and all
    kAccepted,
    kBadProgram
  };

  // Before the first search: matcher.cpp.
  Plan make_plan(const Approach& approach);
  bool make_thorough_plan(Groups groups);

  // The start positions: matcher.cpp.
  sb4 search(size_t start, std::optional<bool> line_start);
  sb4 scan(Place place);
  Place place_at(size_t offset);
  bool starts_line(Place place);
  std::optional<Place> next_start(Place place);
  bool lacks_required_literal(size_t start);
  std::optional<size_t> skip_hopeless(Place place);
  template <typename Places>
  size_t skip_by_table(Places places, const Verdicts& starts, Place place);

  // The paths from one of them: walk.cpp.
  sb4 walk(Place start);
  bool must_stop(size_t position);
  bool leads_nowhere(size_t step, Place place);
  Turn take(const Step& step, Point& point);
  Turn follow(const Step& step, Point& point, Advance advance);
  void leave_alternative(const Step& step, Point point);
  template <typename Places>
  Advance match_unit(Places places, const Step& step, ByteSpan text, bool shifted);
  bool rules_out(const Step& literal, ByteSpan text, bool shifted) const;
  Advance ask_about_unit(const Step& step, ByteSpan text, bool shifted);
  template <typename Places>
  Turn run(Places places, const Step& loop, const Step& unit, size_t least, size_t most,
           Point& point);
  Turn run(const Step& loop, const Step& unit, size_t least, size_t most, Point& point);
  Turn pass_start_anchor(const Step& step, Point& point);
  Turn pass_end_anchor(const Step& step, Point& point);
  void skip_line_feed(Point& point);
  Turn pass_back_reference(const Step& step, Point& point);
  Advance match_capture(Stretch capture, Point point);
  Turn open_group(const Step& step, Point& point);
  Turn close_group(const Step& step, Point& point);
  Turn enter_run(const Step& reset, Point& point);
  Turn reset_counter(const Step& step, Point& point);
  Turn check_counter(const Step& step, Point& point);
  void count_detour();
  size_t moment(const Point& point) const;
  size_t line_feed_at(Place place);
  bool divides_run(const Point& point);

  const lxregex& regex_;
  Subject& subject_;
  const lxhnd& handle_;
  lxglo& glo_;
  locale::ShortfallWatch shortfalls_;  // before the comparer loads anything
  Comparer comparer_;
  std::optional<Planner> planner_;  // unless the expression keeps a plan
  Plan plan_;
  RecentVerdicts recent_;  // cleared when the plan has none and first needs them
  Path path_;
  std::optional<DeadEnds> dead_ends_;  // once the search takes long
  std::optional<Subject> captured_;    // a second window, for the back-references of a large object

  size_t first_start_ = 0;
  size_t furthest_ = 0;  // of the places where it was looked at how long the search takes
  size_t search_start_ = 0;
  bool line_start_ = false;
  Place walk_start_;
  ptrdiff_t steps_due_ = kFewSteps;  // the number of steps at which that is looked at next
  ptrdiff_t steps_left_ = kFewSteps;
  ptrdiff_t next_interrupt_ = LXREG_INTERRUPT_STEPS;

  Stretch match_;
  bool ends_shifted_ = false;
  Place known_place_;  // where place_at() need not walk again
  size_t counted_bytes_ = 0;
  ub8 counted_characters_ = 0;  // in those bytes
};

}  // namespace tessel::regex
