// Carrying values over to newer time-zone data: the wall-clock time stays, and the instant moves.
#include <tesselcore/datetime.h>
#include <tesselcore/datetime_storage.h>
#include <tesselcore/timezone_upgrade.h>

#include "base/integers.h"
#include "datetime/array_form.h"
#include "datetime/region.h"

namespace tessel::datetime {
namespace {

// From this content version on, the synonyms have ids of their own.
constexpr ub2 kFirstVersionWithoutSynonyms = 3;

// Of two readings under the new rules, the one that is daylight time if the old reading was. A time
// that has only now become repeated is taken as standard time.
const Rules& matching_rules(const WallClock& now, const Rules& before, bool was_repeated) {
  // The reading with the old offset is tried first and wins if its daylight flag is the wanted
  // one. Otherwise the flag decides: when clocks are set back, the earlier reading is daylight
  // time and the later one standard time. If the old reading was daylight time of a repeated hour
  // and the same offset now means standard time, 0 < 1 selects `earlier`.
  const Rules& same_offset = now.preferring(before.offset);
  const ub1 daylight = was_repeated ? before.daylight : 0;
  if (same_offset.daylight == daylight) return same_offset;
  return same_offset.daylight < daylight ? now.earlier : now.later;
}

// The two ways to carry a value over. Values come in as UTC fields with an offset and a region,
// and both ways leave them so; the old region id belongs to `old_zones` and the new one to
// `new_zones`.
struct Upgrade {
  bool refuse_ambiguous;
  bool refuse_gap;
  ub1 precision;
  const ltzfile* old_zones;
  const ltzfile* new_zones;

  // For a value that the new rules do not touch: the fields stay, apart from rounding, and only
  // the region id is exchanged.
  Status keep_instant(LdiDate& value, ub2 new_region) const {
    value.region = new_region;
    return round_instant(new_zones, value, precision);
  }

  Status keep_wall_clock(LdiDate& value, ub2 new_region) const {
    Rules old_rules;
    if (const Status status = find_instant(old_zones, value.region, value, old_rules))
      return status;
    set_offset(value, old_rules.offset);
    // `value` stays in UTC, which the gap case below still needs, while the copy becomes the
    // wall-clock time that is looked up in both sets of rules.
    LdiDate moved = value;
    if (const Status status = to_wall_clock(moved)) return status;
    WallClock before;
    WallClock now;
    if (const Status status = find_wall_clock(old_zones, value.region, moved, before))
      return status;
    if (const Status status = find_wall_clock(new_zones, new_region, moved, now)) return status;
    if (now.skipped) {
      // Under the new rules no clock shows this time, so there is no new instant for it. Unless
      // that is refused, the old instant is kept.
      if (refuse_gap) return LDI_ERROR_FIELD_NOT_FOUND;
      // The offset stays that of the old rules, also when rounding reaches the next second.
      const Status status = round_instant(old_zones, value, precision);
      // The new id is set only after rounding, which looks the region up in the old data.
      value.region = new_region;
      return status;
    }
    // This refuses a change in either direction, a time that has become repeated and one that no
    // longer is. A time repeated under both rules passes and is settled by matching_rules().
    if (refuse_ambiguous && before.repeated != now.repeated) return LDI_ERROR_AMBIGUOUS;
    value = moved;
    value.region = new_region;
    // The new offset must be in place before to_utc() applies it. For a wall-clock time of 12:00
    // whose offset changes from +1 to +2 hours, the UTC fields move from 11:00 to 10:00.
    set_offset(value, matching_rules(now, old_rules, before.repeated).offset);
    return to_utc(value);
  }
};

// LDI_VALUE_AFFECTED, 0 or a failure.
Status ask_delta(const LdiTZDelta& delta, const LdiDate& value, ub2 old_version, ub2 new_version) {
  LdiDate earliest;
  if (const Status status = LdiTZGetDeltaMinAffectedTime(&delta, &earliest)) return status;
  // The delta describes the step between two particular versions and says nothing about other
  // pairs of files.
  if (delta.old_version != old_version || delta.new_version != new_version) {
    return LDI_ERROR_INCONSISTENT;
  }
  // Clocks that are set back show up to a day once more, so the wall-clock times of the day before
  // the change may begin or cease to be repeated.
  add_duration(earliest, {-date::kSecondsPerDay}, earliest);
  return LdiTZIsDateAffected(&value, delta.affected, &earliest);
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

ub4 LdiTZIsDateAffected(const LdiDate* value, const ub1* bitmap, const LdiDate* earliest) {
  if (value->type != LDI_TIMESTAMP_TZ) return LDI_ERROR_INCONSISTENT;
  // The id is checked before it is used to find a bit in the map.
  if (value->region > LDI_MAX_REGION) return LDI_ERROR_REGION_ID;
  // A plain offset does not depend on zone data. A synonym is looked up by its primary zone, as
  // the map is kept by primary ids.
  if (value->region == 0 || !test_bit(bitmap, ltzPriZonesFromSyn(value->region))) return 0;
  sb4 order;
  if (const Status status = LdiDateCompare(value, earliest, &order, nullptr)) return status;
  // A value equal to the earliest affected time counts as affected.
  return order < 0 ? 0 : LDI_VALUE_AFFECTED;
}

ub4 LdiDateTimeUpgrade(const LdiDate* value, LdiDate* out, ub4 refuse_ambiguous, ub4 refuse_gap,
                       ub4 refuse_synonym, ub1 precision, const ltzfile* old_zones,
                       const ltzfile* new_zones, const LdiTZDelta* delta) {
  // The copy allows `value` and `out` to be the same object, as in LdiDateTimeArrayUpgrade(); the
  // next statement would otherwise wipe the input.
  const LdiDate old_value = *value;
  *out = {};
  ub2 old_version;
  ub2 new_version;
  if (ltzGetFileContentVer(old_zones, &old_version) != LTZ_OK ||
      ltzGetFileContentVer(new_zones, &new_version) != LTZ_OK) {
    return LDI_ERROR_INCONSISTENT;
  }
  const ub2 region = old_value.region;
  // For new data below version 3 the id stays as it is, and so `refuse_synonym` has no effect
  // there.
  const ub2 new_region =
      new_version >= kFirstVersionWithoutSynonyms ? ltzPriFromSynUpg(region) : region;
  if (refuse_synonym != 0 && new_region != region) return LDI_ERROR_REGION_NOT_FOUND;
  if (old_value.type != LDI_TIMESTAMP_TZ) return LDI_ERROR_INCONSISTENT;
  *out = old_value;
  // A value with a plain offset has no rules that could change and is returned as it came.
  if (region == 0) return 0;
  if (const ub4 status = ltzCheckZoneExists(out, old_zones, new_zones)) return zone_error(status);

  const Upgrade upgrade{refuse_ambiguous != 0, refuse_gap != 0, precision, old_zones, new_zones};
  // Without a delta, each value that has a region is worked out anew. With one, the answer 0
  // allows the shorter way, and anything but 0 and LDI_VALUE_AFFECTED is a failure to return.
  const Status answer = delta != nullptr ? ask_delta(*delta, old_value, old_version, new_version)
                                         : Status{LDI_VALUE_AFFECTED};
  if (answer == LDI_VALUE_AFFECTED) return upgrade.keep_wall_clock(*out, new_region);
  return answer == 0 ? upgrade.keep_instant(*out, new_region) : answer;
}

ub4 LdiDateTimeUpgradearr(const LdiDate* const* values, LdiDate* const* outs, ub4 count,
                          const ub4* refuse_ambiguous, const ub4* refuse_gap,
                          const ub4* refuse_synonym, const ub1* precisions,
                          const ltzfile* old_zones, const ltzfile* new_zones,
                          const LdiTZDelta* delta, LdiArrStatus* statuses, ub4 statuses_size,
                          ub4* failed, ub4 flags) {
  // Each flag tells whether its operand is a single value for all elements or an array with one
  // for each.
  const auto precision = column(precisions, flags, LDI_UPGRADE_ONE_PRECISION);
  const auto ambiguous = column(refuse_ambiguous, flags, LDI_UPGRADE_ONE_AMBIGUITY_CHECK);
  const auto gap = column(refuse_gap, flags, LDI_UPGRADE_ONE_GAP_CHECK);
  const auto synonym = column(refuse_synonym, flags, LDI_UPGRADE_ONE_SYNONYM_CHECK);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiDateTimeUpgrade(values[i], outs[i], ambiguous[i], gap[i], synonym[i], precision[i],
                              old_zones, new_zones, delta);
  });
}

ub4 LdiDateTimeArrayUpgrade(const LdiDateArray* stored, LdiDateArray* out, ub4 stored_length,
                            ub4 size, ub4 refuse_ambiguous, ub4 refuse_gap, ub4 refuse_synonym,
                            ub1 precision, ub4* length, const ltzfile* old_zones,
                            const ltzfile* new_zones, const LdiTZDelta* delta) {
  // The stored value must have exactly the full length, and the output needs at least that much
  // room.
  if (stored_length != LDI_MAX_DATE_ARRAY_SIZE || size < LDI_MAX_DATE_ARRAY_SIZE) {
    return LDI_ERROR_INCONSISTENT;
  }
  *length = 0;
  LdiDate value;
  // The stored region id has its meaning in the old data, so the value is read with `old_zones`;
  // after the upgrade the id is one of the new data, and it is written with `new_zones`. `*length`
  // stays 0 if reading or upgrading fails.
  Status status = LdiDateFromArray(stored, LDI_TIMESTAMP_TZ, precision, nullptr, &value, old_zones);
  if (status != 0) return status;
  status = LdiDateTimeUpgrade(&value, &value, refuse_ambiguous, refuse_gap, refuse_synonym,
                              precision, old_zones, new_zones, delta);
  if (status != 0) return status;
  return LdiDateToArray(&value, out, size, nullptr, precision, length, new_zones);
}
