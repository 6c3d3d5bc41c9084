// CAST between the date-time types, in three steps: the source is completed to all the parts that
// the target needs, its zone is attached, exchanged or removed, and the target takes its parts.
#include <tesselcore/datetime.h>

#include "datetime/array_form.h"
#include "datetime/region.h"

namespace tessel::datetime {
namespace {

// Casts one value by changing a private copy of it, value_, step by step until it fits the target
// type. run() holds the order of the steps, and each relies on those before it: the source's
// offset is settled before a date is added, the date is there before zones change, and rounding
// comes before the last look at the region. Values with a zone hold their fields in UTC, the
// others show a wall clock, so a change between the two kinds moves the time. LdiDateDateConvert()
// wraps this for one value, and the array form calls that for each element.
class Conversion {
 public:
  Conversion(const LdiDate& source, LdiDateType target, const LdiTZInter* session,
             bool refuse_ambiguous, const ltzfile* zones)
      : value_(plain_fields(source)),
        source_(source.type),
        target_(target),
        session_(session),
        refuse_ambiguous_(refuse_ambiguous),
        zones_(zones) {}

  Status run(const LdiDate* reference, ub1 precision, LdiDate& out) {
    if (const Status status = check_types(reference)) return status;
    if (const Status status = settle_source()) return status;
    if (const Status status = take_date(reference)) return status;
    if (const Status status = change_zone()) return status;
    // From here value_ is a value of the target type; what the source was is known only from
    // source_.
    value_.type = target_;
    if (const Status status = round(precision)) return status;
    if (const Status status = confirm_region()) return status;
    // The output is first touched here, after the last step that can fail.
    deliver(out);
    return 0;
  }

 private:
  // True for a TIME that becomes a timestamp: its day must come from the reference.
  bool needs_reference() const { return has_date(target_) && !has_date(source_); }
  bool gains_zone() const { return has_zone(target_) && !has_zone(source_); }

  Status check_types(const LdiDate* reference) const {
    if (!is_date_time_type(source_) || !is_date_time_type(target_)) return LDI_ERROR_TYPE;
    // The zone does not count as common ground. A DATE and a TIME share no other part, so neither
    // can be cast to the other.
    const unsigned kept = parts_of(source_) & parts_of(target_) & ~unsigned{LDI_PART_ZONE};
    const bool is_timestamp = has_date(target_) && has_time(target_);
    if (kept == 0 && !is_timestamp) return LDI_ERROR_MISMATCH;
    if (needs_reference() && reference == nullptr) return LDI_ERROR_MISMATCH;
    // The session zone is required only where it is used: to attach a zone, or when either side is
    // a local timestamp. A zoned value cast to a plain TIMESTAMP does without.
    const bool needs_session =
        gains_zone() || source_ == LDI_TIMESTAMP_LTZ || target_ == LDI_TIMESTAMP_LTZ;
    return needs_session && session_ == nullptr ? LDI_ERROR_INCONSISTENT : 0;
  }

  // Makes the source's offset reliable before it is used. A zoned timestamp has it looked up
  // again, and a local timestamp of another zone is moved to the session's. A TIME WITH TIME ZONE
  // is left alone.
  Status settle_source() {
    if (source_ == LDI_TIMESTAMP_TZ) return refresh_offset(zones_, value_);
    if (source_ != LDI_TIMESTAMP_LTZ || is_in_zone(value_, *session_)) return 0;
    return LdiTimeZoneAdjust(&value_, session_, &value_, zones_);
  }

  Status take_date(const LdiDate* reference) {
    if (!needs_reference()) return 0;
    LdiDate day = *reference;
    // The fields of a zoned reference are UTC, and its day may differ from the one on its own
    // clock: 23:30 UTC on 1 January at +02:00 is 01:30 on 2 January, and the 2nd is taken.
    if (day.type == LDI_TIMESTAMP_TZ) {
      if (const Status status = refresh_offset(zones_, day)) return status;
      if (const Status status = to_wall_clock(day)) return status;
    }
    copy_date(day, value_);
    // The value now has a date, and must say so before the zone steps shift it, perhaps past
    // midnight.
    value_.type = has_zone(source_) ? LDI_TIMESTAMP_TZ : LDI_TIMESTAMP;
    return 0;
  }

  Status change_zone() {
    if (has_zone(source_)) {
      if (target_ == LDI_TIMESTAMP_LTZ) return express_in_session();
      // Between two zoned types nothing moves, as both hold UTC; a plain target gets the wall
      // clock of the value's own zone.
      return has_zone(target_) ? 0 : to_wall_clock(value_);
    }
    if (!gains_zone() && target_ != LDI_TIMESTAMP_LTZ) return 0;
    if (const Status status = read_in_session()) return status;
    // A local timestamp stays on the wall clock, while a type with a zone must go on to UTC.
    if (!gains_zone()) return 0;
    value_.type = target_;
    return to_utc(value_);
  }

  // The fields are a wall-clock time of the session zone. A local timestamp knows which of two.
  Status read_in_session() {
    // Must be read before set_zone() replaces the offset. Where clocks go back from +02:00 to
    // +01:00, 02:30 comes twice, and this offset tells which one the local timestamp meant.
    const sb4 preferred = source_ == LDI_TIMESTAMP_LTZ ? offset_of(value_) : LTZ_NO_PREFERENCE;
    set_zone(value_, *session_);
    // A zone that is a mere offset has no changes to look up.
    if (value_.region == 0) return 0;
    WallClock found;
    if (const Status status = find_wall_clock(zones_, value_.region, value_, found)) return status;
    set_offset(value_, found.preferring(preferred).offset);
    return found.refusal(refuse_ambiguous_);
  }

  // The fields are UTC, and become the session zone's wall-clock time.
  Status express_in_session() {
    if (value_.region != 0) {
      // An ambiguous time matters in the value's own region only if the result will show that
      // region's clock. When the zone is exchanged, UTC has already fixed the instant.
      const bool stays = value_.region == session_->region;
      if (const Status status = check_wall_clock(stays && refuse_ambiguous_)) return status;
      if (stays) return to_wall_clock(value_);
    }
    set_zone(value_, *session_);
    if (value_.region != 0) {
      // The session's stored offset need not be the one in force at this instant, so it is looked
      // up before the wall clock is derived from it.
      if (const Status status = refresh_offset(zones_, value_)) return status;
      if (const Status status = check_wall_clock(refuse_ambiguous_)) return status;
    }
    return to_wall_clock(value_);
  }

  Status check_wall_clock(bool refuse_ambiguous) const {
    WallClock found;
    const Status status = find_own_wall_clock(zones_, value_, found);
    return status != 0 ? status : found.refusal(refuse_ambiguous);
  }

  // A TIME WITH TIME ZONE keeps its offset on its new date.
  Status round(ub1 precision) {
    const bool keeps_offset = source_ == LDI_TIME_TZ && target_ == LDI_TIMESTAMP_TZ;
    const Status status = round_instant(keeps_offset ? nullptr : zones_, value_, precision);
    value_ = without_minute_marker(value_);
    return status;
  }

  // Looks at the region once more because rounding may have moved the time. A source that came
  // with a zone had its instant fixed by UTC, so ambiguity is refused only where the zone was
  // attached here.
  Status confirm_region() const {
    if (target_ != LDI_TIMESTAMP_TZ || value_.region == 0) return 0;
    return check_wall_clock(refuse_ambiguous_ && gains_zone());
  }

  void deliver(LdiDate& out) const {
    out.type = target_;
    // The output may still hold the caller's earlier contents, and a target without a zone must
    // not keep their region.
    out.region = 0;
    // A time that moved between UTC and a wall clock takes along the date on which it landed.
    const bool moved = has_zone(source_) != has_zone(target_);
    if (has_date(target_) || moved) copy_date(value_, out);
    if (has_time(target_)) copy_time(value_, out);
    // A timestamp remembers the zone whose wall clock it shows.
    const bool shows_zone = target_ == LDI_TIMESTAMP && has_zone(source_);
    if (has_zone(target_) || target_ == LDI_TIMESTAMP_LTZ || shows_zone) {
      set_zone(out, zone_of(value_));
    }
  }

  LdiDate value_;
  LdiDateType source_;
  LdiDateType target_;
  const LdiTZInter* session_;
  bool refuse_ambiguous_;
  const ltzfile* zones_;
};

}  // namespace
}  // namespace tessel::datetime

using namespace tessel::datetime;

ub4 LdiDateDateConvert(const LdiDate* value, LdiDate* out, LdiDateType type,
                       const LdiDate* reference, const LdiTZInter* session, ub1 precision,
                       ub1 refuse_ambiguous, const ltzfile* zones) {
  // Fields that the target lacks are not written, but nothing of the source may be left in them.
  LdiDate result = out == value ? LdiDate{} : *out;
  Conversion conversion(*value, type, session, refuse_ambiguous != 0, zones);
  // On failure *out stays as it was, so a failed cast in place does not lose its source.
  if (const Status status = conversion.run(reference, precision, result)) return status;
  *out = result;
  return 0;
}

ub4 LdiDateDateConvertarr(const LdiDate* const* values, LdiDate* const* outs,
                          const LdiDateType* types, const LdiDate* const* references, ub4 count,
                          const LdiTZInter* const* sessions, const ub1* precisions,
                          const ub1* refuse_ambiguous, LdiArrStatus* statuses, ub4 statuses_size,
                          ub4* failed, ub4 flags, const ltzfile* zones) {
  // Either array may be null. Elements then see a null pointer, which check_types() refuses only
  // for casts that need the operand.
  const OptionalColumn reference(references, flags, LDI_CONVERT_ONE_REFERENCE);
  const OptionalColumn session(sessions, flags, LDI_CONVERT_ONE_SESSION_ZONE);
  const auto precision = column(precisions, flags, LDI_CONVERT_ONE_PRECISION);
  const auto refuse = column(refuse_ambiguous, flags, LDI_CONVERT_ONE_CHECK);
  const auto type = column(types, flags, LDI_CONVERT_ONE_TYPE);
  return run_array({statuses, statuses_size, failed}, count, flags, [&](ub4 i) {
    return LdiDateDateConvert(values[i], outs[i], type[i], reference[i], session[i], precision[i],
                              refuse[i], zones);
  });
}
