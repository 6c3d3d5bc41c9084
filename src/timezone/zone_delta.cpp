// The stretches in which one zone's transitions differ between two images. The two runs are walked
// in step. After a difference the side that lags catches up, and a stretch ends when a few pairs in
// a row have agreed again.
#include "timezone/delta.h"

namespace tessel::timezone {
namespace {

constexpr ub4 kStepsToSettle = 5;

// A position in a zone's run.
class Run {
 public:
  Run(const ltzfile* zones, ub2 id) : image_(zones) {
    const ZoneEntry zone = id != 0 ? image_.zone(id) : ZoneEntry{};
    if (zone.count == 0) return;
    index_ = first_ = zone.first;
    end_ = zone.first + zone.count;
  }

  bool is_empty() const { return first_ == end_; }
  bool at_end() const { return index_ == end_; }
  ub4 index() const { return index_; }
  Transition current() const { return image_.transition(index_); }
  void advance() { ++index_; }

  // Returns false when `last` is no transition of the run.
  bool resume_after(ub4 last) {
    index_ = last + 1;
    return last >= first_ && last < end_;
  }

  // Passes the transitions up to `time`, and returns whether one was exactly then.
  bool catch_up(const LdiDate& time) {
    bool met = false;
    for (; !at_end() && time_key(image_.time_bytes(index_)) <= time_key(&time); advance()) {
      met = met || time_key(image_.time_bytes(index_)) == time_key(&time);
    }
    return met;
  }

  // Makes the rest of the run, which is not at its end, one side of `range`.
  void describe_rest(ltzZoneDelta& range, ub4& first, ub4& last) const {
    first = index_;
    last = end_ - 1;
    range.first_year = image_.time_of(first).year;
    range.last_year = image_.time_of(last).year;
    range.reaches_end = 1;
  }

 private:
  Image image_;
  ub4 first_ = 0;
  ub4 end_ = 0;
  ub4 index_ = 0;
};

// Both runs stand at a pair that differs. Returns the LTZ_WALK_ state after the stretch.
ub1 describe_stretch(Run& a, Run& b, ltzZoneDelta& range) {
  const bool a_leads = lead_of(a.current(), b.current()) == Lead::kFirst;
  range.first_year = (a_leads ? a : b).current().time.year;
  range.first_a = a.index();
  range.first_b = b.index();
  for (ub4 steps = 0; steps < kStepsToSettle; ++steps) {
    const Transition in_a = a.current();
    const Transition in_b = b.current();
    a.advance();
    b.advance();
    if (const Lead lead = lead_of(in_a, in_b); lead != Lead::kNeither) {
      const LdiDate& later = lead == Lead::kFirst ? in_b.time : in_a.time;
      range.last_year = later.year;
      steps = (lead == Lead::kFirst ? a : b).catch_up(later) ? 1 : 0;
    }
    if (a.at_end() || b.at_end()) {
      range.reaches_end = 1;
      range.last_a = a.index() - 1;
      range.last_b = b.index() - 1;
      return LTZ_WALK_DONE;
    }
  }
  range.last_a = a.index() - kStepsToSettle + 1;
  range.last_b = b.index() - kStepsToSettle + 1;
  return LTZ_WALK_MORE;
}

ub1 describe_next_difference(Run& a, Run& b, ltzZoneDelta& range) {
  for (; !a.at_end() && !b.at_end(); a.advance(), b.advance()) {
    if (lead_of(a.current(), b.current()) != Lead::kNeither) return describe_stretch(a, b, range);
  }
  if (!a.at_end()) a.describe_rest(range, range.first_a, range.last_a);
  if (!b.at_end() && !a.is_empty()) b.describe_rest(range, range.first_b, range.last_b);
  return LTZ_WALK_DONE;
}

struct Side {
  ub4 first;
  ub4 count;  // 0 when the image has no part in the stretch
};

// The content version tells which of the two images `zones` is.
bool find_side(const ltzfile* zones, ub2 zone, const ltzZoneDelta& range, Side& side) {
  if (zone != range.zone || !is_usable(zones)) return false;
  const ImageHeader header = Image(zones).header();
  const bool is_a = header.content_version == range.version_a;
  const bool is_b = header.content_version == range.version_b;
  if (!is_a && !is_b) return false;
  const bool takes_a = is_a && (range.first_a != 0 || !is_b);
  const ub4 first = takes_a ? range.first_a : range.first_b;
  const ub4 last = takes_a ? range.last_a : range.last_b;
  side = {first, first != 0 ? last - first + 1 : 0};
  return first == 0 || (first <= last && last < header.transition_count);
}

}  // namespace
}  // namespace tessel::timezone

using namespace tessel::timezone;

ub4 ltzGetZoneDeltaSize(const ltzfile* a, const ltzfile* b, ub4* size) {
  if (!is_usable(a) || !is_usable(b)) return LTZ_UNUSABLE;
  *size = sizeof(ltzZoneDelta);
  return LTZ_OK;
}

ub4 ltzGetZoneDelta(const ltzfile* a, const ltzfile* b, ub2 zone, ltzZoneDelta* range, ub4 size,
                    ub1* state) {
  if (!is_usable(a) || !is_usable(b)) return LTZ_UNUSABLE;
  if (size < sizeof *range) return LTZ_TOO_SMALL;
  range->zone = zone;
  if (zone > LDI_MAX_REGION) return LTZ_UNUSABLE;
  if (*state != LTZ_WALK_START && *state != LTZ_WALK_MORE) return LTZ_UNUSABLE;
  Run run_a(a, zone);
  Run run_b(b, zone);
  if (*state == LTZ_WALK_MORE && !(run_a.is_empty() && run_b.is_empty())) {
    if (!run_a.resume_after(range->last_a) || !run_b.resume_after(range->last_b)) {
      return LTZ_UNUSABLE;
    }
  }
  *range = {.zone = zone,
            .version_a = Image(a).header().content_version,
            .version_b = Image(b).header().content_version};
  *state = describe_next_difference(run_a, run_b, *range);
  return LTZ_OK;
}

ub4 ltzGetZoneDeltaTransNum(ub2 zone, const ltzfile* zones, const ltzZoneDelta* range, ub4* count) {
  Side side;
  const bool found = find_side(zones, zone, *range, side);
  *count = found ? side.count : 0;
  return found ? LTZ_OK : LTZ_UNUSABLE;
}

ub4 ltzGetZoneDeltaTrans(const ltzfile* zones, ub2 zone, const ltzZoneDelta* range, LdiDate* times,
                         ub4 times_size, ub4* offsets, ub4 offsets_size) {
  if (times_size == 0 || offsets_size == 0) return LTZ_OK;
  Side side;
  if (!find_side(zones, zone, *range, side) || side.count == 0) return LTZ_UNUSABLE;
  if (times_size / sizeof *times < side.count || offsets_size / sizeof *offsets < side.count) {
    return LTZ_TOO_SMALL;
  }
  for (ub4 index = 0; index < side.count; ++index) {
    const Transition transition = Image(zones).transition(side.first + index);
    times[index] = transition.time;
    offsets[index] = static_cast<ub4>(transition.offset);
  }
  return LTZ_OK;
}
