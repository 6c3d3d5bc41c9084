// Rounding moves an instant by less than its unit, at every change of the clocks in zones that
// change by half an hour, by a day, at midnight, at a quarter to the hour, or to an offset of 0.
#include <cctz/time_zone.h>
#include <tesselcore/datetime_model.h>

#include "cases.h"

namespace tessel::test {
namespace {

using namespace std::chrono_literals;
using Instant = std::chrono::sys_time<std::chrono::microseconds>;

// cctz supplies the expected instants and offsets, and zones_ is what the tested calls consult.
// The parameter is the name of the region for both.
class ClockChanges : public testing::TestWithParam<const char*> {
 protected:
  ClockChanges() { cctz::load_time_zone(GetParam(), &zone_); }

  // From 1920 on, as far as the offsets are whole minutes.
  std::vector<Instant> changes() const {
    std::vector<Instant> all;
    auto time = cctz::convert(cctz::civil_second(1920), zone_);
    cctz::time_zone::civil_transition change;
    while (zone_.next_transition(time, &change) && change.to.year() < 2038) {
      // The civil time after a change can occur twice, and trans is then the change itself. On
      // 2024-11-03 New York returns to 01:00, which gives 06:00 UTC. Assigned before the filter
      // below, it also moves the walk past changes that are skipped.
      time = zone_.lookup(change.to).trans;
      if (zone_.lookup(time - 1s).offset % 60 == 0) all.emplace_back(time);
    }
    return all;
  }

  // The region decides the offset for both types, but only a local timestamp has wall clock
  // fields. For 2024-11-03 06:00 UTC in New York the hours are 06 and 01, both with -05:00.
  LdiDate value_at(Instant time, LdiDateType type) const {
    const bool is_local = type == LDI_TIMESTAMP_LTZ;
    return datetime_of((is_local ? "LTZ " : "TSTZ ") +
                       cctz::format("%F %H:%M:%E*S", time, is_local ? zone_ : utc_) +
                       cctz::format(" %Ez ", time, zone_) + GetParam());
  }

  // The instant of a value, whose offset must be the one in force then.
  Instant instant_of(LdiDate value) const {
    // Takes the marker of a repeated minute off this copy; civil_second would carry it into the
    // hour.
    value.minute %= LDI_REPEATED_MINUTE_MARKER;
    const cctz::civil_second fields(value.year, value.month, value.day, value.hour, value.minute,
                                    value.second);
    Instant time = cctz::convert(fields, utc_) + value.nanoseconds / 1000 * 1us;
    // 01:30 at -04:00 is 05:30 UTC. An offset such as -03:30 needs both parts negative here.
    if (value.type == LDI_TIMESTAMP_LTZ) time -= value.zone_hour * 1h + value.zone_minute * 1min;
    EXPECT_EQ(text_of(value), text_of(value_at(time, value.type)));
    return time;
  }

  cctz::time_zone zone_;
  const cctz::time_zone utc_ = cctz::utc_time_zone();
  const ltzfile* const zones_ = installed_zones();
};

TEST_P(ClockChanges, MoveARoundedInstantByLessThanItsUnit) {
  const std::pair<ub1, std::chrono::microseconds> units[] = {
      {LDI_UNIT_FFF, 1ms}, {LDI_ELEMENT_SS, 1s}, {LDI_ELEMENT_MI, 1min}, {LDI_ELEMENT_HH24, 1h}};
  // Before a change, rounding can cross it: 400 microseconds by each unit, 10 seconds by the
  // minute. After it, the values must not be taken back to the old offset.
  const std::chrono::microseconds distances[] = {-50min, -10min, -10s, -400us, 0s, 10min, 40min};
  // A region that failed to load would have no changes, and the loops would pass without testing
  // anything.
  ASSERT_GT(changes().size(), 5U);
  for (const Instant change : changes()) {
    for (const auto distance : distances) {
      for (const LdiDateType type : {LDI_TIMESTAMP_TZ, LDI_TIMESTAMP_LTZ}) {
        const LdiDate value = value_at(change + distance, type);
        for (const auto& [unit, length] : units) {
          for (const auto operation : {LdiRound, LdiTruncate}) {
            LdiDate out;
            const ub4 status = operation(nullptr, nullptr, &value, unit, &out, 0, zones_);
            ASSERT_EQ(status, 0U) << text_of(value) << " by " << +unit;
            // Measured between instants, so a jump of the wall clock does not count as movement.
            // Truncation may go back but not forward.
            const auto moved = instant_of(out) - (change + distance);
            ASSERT_TRUE(abs(moved) < length && (operation == LdiRound || moved <= 0s))
                << text_of(value) << " by " << +unit << ": " << text_of(out);
          }
        }
      }
    }
  }
}

TEST_P(ClockChanges, AreReachedByTheCarryOfAFraction) {
  const LdiTZInter session = zone_of(GetParam());
  for (const Instant change : changes()) {
    SCOPED_TRACE(cctz::format("%F %T", change, utc_));
    for (const LdiDateType from : {LDI_TIMESTAMP_TZ, LDI_TIMESTAMP_LTZ}) {
      // Three fractional digits round .9996 up to the next second, which is the change itself. In
      // New York 05:59:59.9996 UTC thus becomes 06:00:00, and the offset has to turn from -04:00
      // to -05:00.
      const LdiDate value = value_at(change - 400us, from);
      LdiDate out{};
      for (const LdiDateType to : {LDI_TIMESTAMP_TZ, LDI_TIMESTAMP_LTZ}) {
        ASSERT_EQ(LdiDateDateConvert(&value, &out, to, nullptr, &session, 3, 0, zones_), 0U);
        ASSERT_EQ(text_of(out), text_of(value_at(change, to)));
      }
      LdiDateArray stored[LDI_MAX_DATE_ARRAY_SIZE];
      ub4 length;
      // Here the rounding happens on writing, and the read at precision 9 leaves the result alone.
      ASSERT_EQ(LdiDateToArray(&value, stored, sizeof stored, &session, 3, &length, zones_), 0U);
      ASSERT_EQ(LdiDateFromArray(stored, from, 9, &session, &out, zones_), 0U);
      ASSERT_EQ(instant_of(out), change);

      // Rounded as it is read. The stored form of a local timestamp has the later of two readings.
      LdiDate exact;
      ASSERT_EQ(LdiDateToArray(&value, stored, sizeof stored, &session, 9, &length, zones_), 0U);
      ASSERT_EQ(LdiDateFromArray(stored, from, 9, &session, &exact, zones_), 0U);
      ASSERT_EQ(LdiDateFromArray(stored, from, 3, &session, &out, zones_), 0U);
      // Compared with the exact reading and not with the change, since a repeated wall clock time
      // may be read back an hour later than it was written.
      ASSERT_EQ(instant_of(out), instant_of(exact) + 400us);
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Zones, ClockChanges,
                         testing::Values("America/New_York", "Australia/Lord_Howe", "Pacific/Apia",
                                         "America/Sao_Paulo", "Pacific/Chatham", "Atlantic/Azores",
                                         "Europe/Moscow", "America/St_Johns", "Europe/Dublin"));

}  // namespace
}  // namespace tessel::test
