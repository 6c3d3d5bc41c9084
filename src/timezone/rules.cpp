// A UTC instant is found by one binary search. A wall-clock time cannot be searched for, because
// wall clocks jump both ways; but no offset reaches 24 hours, so the search finds the rules of a
// day earlier, and a short walk goes on from there in 64-bit seconds.
#include "timezone/rules.h"

#include <algorithm>
#include <cstring>

#include "base/ascii.h"

namespace tessel::timezone {
namespace {

// ltzGet() has no size argument, and refuses only what cannot be an abbreviation.
constexpr ub4 kAssumedAbbreviationRoom = 10'000;

// The loops' only branches are on the count, so the times cause no mispredictions. A long run is
// halved twice in a step, since three probes side by side take hardly longer than one.
ub4 search(Image image, const ZoneEntry& zone, int64_t key) {
  const ub1* const first = image.time_bytes(zone.first);
  const ub1* found = first;
  const auto try_at = [&](const ub1* probe) { found = time_key(probe) <= key ? probe : found; };
  size_t count = zone.count;
  for (; count >= 4; count -= count / 4 * 3) {
    const ub1* const start = found;
    const size_t quarter = count / 4 * sizeof(LdiDate);
    try_at(start + quarter);
    try_at(start + 2 * quarter);
    try_at(start + 3 * quarter);
  }
  for (; count > 1; count -= count / 2) try_at(found + count / 2 * sizeof(LdiDate));
  return zone.first + static_cast<ub4>(found - first) / sizeof(LdiDate);
}

// Where a time_key() has the day.
constexpr int kDayShift = 32;
constexpr int64_t kOneDay = int64_t{1} << kDayShift;

int64_t key_of_day_before(const LdiDate& time) {
  if (time.day > 1 && time.year != date::kReformYear) return time_key(&time) - kOneDay;
  const int32_t day_before = date::day_number(civil_date_of(time)) - 1;
  LdiDate moved = time;
  set_date(moved, date::civil_date(std::max(day_before, date::kFirstDayNumber)));
  return time_key(&moved);
}

// Mostly the next change is over a day after the reading, and the keys alone can show that. They
// cannot across the end of a month, or the days dropped in 1582.
bool is_clearly_later(const ub1* change, const LdiDate& reading) {
  const int64_t days_apart = (time_key(change) >> kDayShift) - (time_key(&reading) >> kDayShift);
  const bool may_be_next_day = change[offsetof(LdiDate, day)] == 1 && reading.day >= 28;
  return days_apart > 1 && !may_be_next_day && reading.year != date::kReformYear;
}

Placement walk_to_reading(Image image, ub4 current, ub4 last, const LdiDate& reading) {
  const int64_t wall_clock = seconds_of(reading);
  for (; current < last; ++current) {
    const ub4 next = current + 1;
    // The offset under which the reading would be the very instant of the change.
    const int64_t lead = wall_clock - seconds_of(image.time_of(next));
    const sb4 old_offset = image.row_of(current).offset;
    if (lead < image.row_of(next).offset) return {current, current, lead >= old_offset};
    if (lead < old_offset) return {current, next, false};
  }
  return {last, last, false};
}

ub4 start_query(const ltzfile* zones, ub2 id, const LdiDate& time, ZoneEntry& zone) {
  return time.type == LDI_TIMESTAMP ? find_rules(zones, id, zone) : ub4{LTZ_UNUSABLE};
}

// Where a caller wants the rules; any of the three may be null.
struct RuleOutputs {
  const lxhnd* handle;
  lxglo* glo;
  sb4* offset;
  char* abbreviation;
  ub4 size;
  ub1* daylight;

  ub4 fill(Image image, ub4 transition) const {
    const OffsetRow row = image.row_of(transition);
    if (offset != nullptr) *offset = row.offset;
    if (abbreviation != nullptr) {
      const ub4 status = copy_text(handle, glo, image.text(row.abbreviation), abbreviation, size);
      if (status != LTZ_OK) return status;
    }
    if (daylight != nullptr) *daylight = image.flag_of(transition);
    return LTZ_OK;
  }
};

ub4 rules_at_instant(const ltzfile* zones, ub2 id, const LdiDate& instant,
                     const RuleOutputs& outputs, ub4& transition) {
  ZoneEntry zone;
  if (const ub4 status = start_query(zones, id, instant, zone)) return status;
  const Image image(zones);
  transition = transition_at(image, zone, instant);
  return outputs.fill(image, transition);
}

ub4 report_placement(const Placement& placement, ub1* ambiguous) {
  if (ambiguous == nullptr) return LTZ_OK;
  if (placement.skipped) return LTZ_GAP;
  *ambiguous = placement.repeated() ? 1 : 0;
  return LTZ_OK;
}

// A parser may have taken the sign of a numeric abbreviation for a separator, and "ChST" is
// printed as "CHST" by TZD and as "Chst" by Tzd.
bool is_abbreviation(std::string_view given, std::string_view stored) {
  if (stored.starts_with('+') || stored.starts_with('-')) {
    return given == stored || given == stored.substr(1);
  }
  return given == stored ||
         (ascii::equal_ignoring_case(given, stored) && given[0] == ascii::to_upper(stored[0]));
}

}  // namespace

ub4 transition_at(Image image, const ZoneEntry& zone, const LdiDate& instant) {
  return search(image, zone, time_key(&instant));
}

Placement place_wall_clock(Image image, const ZoneEntry& zone, const LdiDate& reading, ub4 hint) {
  const ub4 last = zone.first + zone.count - 1;
  const int64_t day_before = key_of_day_before(reading);
  const bool hint_helps =
      hint > zone.first && hint <= last && time_key(image.time_bytes(hint)) > day_before;
  const ub4 current = hint_helps ? hint - 1 : search(image, zone, day_before);
  if (current == last || is_clearly_later(image.time_bytes(current + 1), reading)) {
    return {current, current, false};
  }
  return walk_to_reading(image, current, last, reading);
}

}  // namespace tessel::timezone

using namespace tessel::timezone;

ub4 ltzGet(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id, const LdiDate* instant,
           sb4* offset, char* abbreviation, ub1* daylight) {
  return ltzGet1(handle, glo, zones, id, instant, offset, abbreviation, kAssumedAbbreviationRoom,
                 daylight);
}

ub4 ltzGet1(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id, const LdiDate* instant,
            sb4* offset, char* abbreviation, ub4 size, ub1* daylight) {
  ub4 transition;
  return rules_at_instant(zones, id, *instant, {handle, glo, offset, abbreviation, size, daylight},
                          transition);
}

ub4 ltzGetIndex(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id,
                const LdiDate* instant, sb4* offset, char* abbreviation, ub4 size, ub1* daylight,
                ub4* transition) {
  if (transition == nullptr) return LTZ_MISSING;
  return rules_at_instant(zones, id, *instant, {handle, glo, offset, abbreviation, size, daylight},
                          *transition);
}

[[gnu::flatten]] ub4 ltzGetLocal(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id,
                                 const LdiDate* reading, sb4* offset, char* abbreviation, ub4 size,
                                 ub1* daylight, ub1* ambiguous) {
  return ltzGetLocalByIndex(handle, glo, zones, id, reading, offset, abbreviation, size, daylight,
                            ambiguous, nullptr, 0);
}

ub4 ltzGetLocalByIndex(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id,
                       const LdiDate* reading, sb4* offset, char* abbreviation, ub4 size,
                       ub1* daylight, ub1* ambiguous, sb4* overlap, ub4 hint) {
  ZoneEntry zone;
  if (const ub4 status = start_query(zones, id, *reading, zone)) return status;
  const Image image(zones);
  const Placement placement = place_wall_clock(image, zone, *reading, hint);
  const bool prefers_earlier = placement.repeated() && offset != nullptr && *offset != 0 &&
                               *offset == image.row_of(placement.earlier).offset;
  const RuleOutputs outputs{handle, glo, offset, abbreviation, size, daylight};
  const ub4 chosen = prefers_earlier ? placement.earlier : placement.later;
  if (const ub4 status = outputs.fill(image, chosen)) return status;
  if (placement.repeated() && ambiguous != nullptr && overlap != nullptr) {
    *overlap = static_cast<sb4>(int64_t{image.row_of(placement.earlier).offset} -
                                image.row_of(placement.later).offset);
  }
  return report_placement(placement, ambiguous);
}

[[gnu::flatten]] ub4 ltzGetLocalA(const lxhnd* handle, lxglo* glo, const ltzfile* zones, ub2 id,
                                  const LdiDate* reading, char* abbreviation, sb4* offset,
                                  ub1* daylight, ub1* ambiguous) {
  ZoneEntry zone;
  if (const ub4 status = start_query(zones, id, *reading, zone)) return status;
  const Image image(zones);
  const Placement placement = place_wall_clock(image, zone, *reading);
  ub4 chosen = placement.later;
  if (abbreviation != nullptr && *abbreviation != '\0') {
    ltzAscEbcConvertR(handle, glo, abbreviation, std::strlen(abbreviation));
    if (is_abbreviation(abbreviation, image.abbreviation_of(placement.earlier))) {
      chosen = placement.earlier;
    } else if (!is_abbreviation(abbreviation, image.abbreviation_of(placement.later))) {
      return LTZ_WRONG_ABBREVIATION;
    }
  }
  RuleOutputs{handle, glo, offset, nullptr, 0, daylight}.fill(image, chosen);
  return report_placement(placement, ambiguous);
}
