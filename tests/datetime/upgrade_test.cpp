/*
 * Checks how LdiDateTimeUpgrade carries a date-time value from one set of time zone rules to
 * another. The fixture builds two small zone images that differ in known ways and takes the delta
 * between them; the tests then upgrade single values, stored bytes and arrays, and compare the
 * outcomes as text. In a TSTZ text the date and time are in UTC and the offset follows, so a value
 * that keeps its wall clock time under a new offset shows other fields. A delta belongs to its
 * pair of images and must be taken again for another pair.
 */
#include <tesselcore/timezone_upgrade.h>

#include "cases.h"
#include "support/shared_operands.h"

namespace tessel::test {
namespace {

// The ids lie above those of the installed zones, but for the synonym 1124 (100, and 214 after).
class UpgradeTest : public testing::Test {
 protected:
  // Members are initialised before this body runs, so both images are complete when the delta is
  // taken from them.
  UpgradeTest() { LdiTZGetDelta(old_.get(), new_.get(), &delta_, sizeof delta_); }

  // Period starts are in UTC and the minutes are the whole offset. With an autumn start of
  // 2007-10-01 01:00:00 the clocks go from 03:00 at +02:00 back to 02:00 at +01:00, so the hour
  // from 02:00 is shown twice.
  static ZoneImage image(ub2 version, const char* spring, const char* autumn, int later_minutes,
                         ub2 own_id) {
    const auto standard = [](const char* start) { return period(start, 60, "S"); };
    const std::vector<datagen::ZonePeriod> changing{
        standard(""), period(spring, 120, "D", true), standard(autumn),
        period("2008-04-01 01:00:00", later_minutes, "D", true), standard("2008-10-01 01:00:00")};
    return {{{7001, "Changing", changing},
             {7002, "Steady", {standard("")}},
             {own_id, "Primary", {standard("")}}},
            version};
  }

  // With and without the delta record, and on the storage form.
  std::string upgrade(const Value& value, ub4 ambiguous = 0, ub4 gap = 0, ub4 synonym = 0) const {
    const auto with = [&](const LdiTZDelta* delta) {
      return outcome_of(*value, [&](auto in, auto out) {
        return LdiDateTimeUpgrade(in, out, ambiguous, gap, synonym, 9, old_.get(), new_.get(),
                                  delta);
      });
    };
    // The run without a delta sets the expected outcome; a delta may change neither the value nor
    // the error.
    const std::string result = with(nullptr);
    EXPECT_EQ(with(&delta_), result);
    if ((*value).type != LDI_TIMESTAMP_TZ) return result;
    ub1 bytes[13];
    ub4 length;
    LdiDate back{};
    LdiDateToArray(value, bytes, 13, nullptr, 9, &length, nullptr);
    // Input and output are the same 13 bytes, so the upgrade must also work in place.
    const ub4 status = LdiDateTimeArrayUpgrade(bytes, bytes, length, 13, ambiguous, gap, synonym, 9,
                                               &length, old_.get(), new_.get(), &delta_);
    // The bytes now follow the new rules, hence new_ for decoding; after a failure they are not
    // decoded. The first 24 characters are the type, the date and the time to the second, as in
    // "TSTZ 2007-03-20 10:00:00". A text like "error 1882" is shorter and is compared whole.
    if (status == 0) LdiDateFromArray(bytes, LDI_TIMESTAMP_TZ, 9, nullptr, &back, new_.get());
    // The stored form has no offset to compare.
    EXPECT_EQ(outcome(status, back).substr(0, 24), result.substr(0, 24));
    return result;
  }

  // Between the two images, 2007-03-11 to 2007-04-01 and 2007-10-01 to 2007-11-04 go from +01:00
  // to +02:00, and the summer of 2008 from +02:00 to +03:00.
  const ZoneImage old_ = image(2, "2007-04-01 01:00:00", "2007-10-01 01:00:00", 120, 100);
  const ZoneImage new_ = image(3, "2007-03-11 01:00:00", "2007-11-04 01:00:00", 180, 214);
  LdiTZDelta delta_;
};

TEST_F(UpgradeTest, TheWallClockTimeStays) {
  // In the first case 11:00 UTC at +01:00 is 12:00 on the clock, and at the new +02:00 it takes
  // 10:00 UTC to show 12:00 again.
  const std::pair<Value, const char*> cases[] = {
      {"TSTZ 2007-03-20 11:00:00.5 +01:00 #7001", "TSTZ 2007-03-20 10:00:00.5 +02:00 #7001"},
      {"TSTZ 2007-07-01 11:00:00 +02:00 #7001", "TSTZ 2007-07-01 11:00:00 +02:00 #7001"},
      {"TSTZ 2006-03-20 11:00:00 +01:00 #7001", "TSTZ 2006-03-20 11:00:00 +01:00 #7001"},
      {"TSTZ 2007-03-20 11:00:00 +01:00 #7002", "TSTZ 2007-03-20 11:00:00 +01:00 #7002"},
      {"TSTZ 2007-03-20 11:00:00 +05:00", "TSTZ 2007-03-20 11:00:00 +05:00"},
      // 02:30 is repeated under both rules, and each reading keeps its kind.
      {"TSTZ 2008-10-01 00:30:00 +02:00 #7001", "TSTZ 2008-09-30 23:30:00 +03:00 #7001"},
      {"TSTZ 2008-10-01 01:30:00 +01:00 #7001", "TSTZ 2008-10-01 01:30:00 +01:00 #7001"},
      {"TSTZ 2007-03-20 11:00:00 #100", "error 1882"},
      {"TS 2007-03-20 11:00:00", "error 1891"}};
  // All three switches are on, yet a time repeated under both rules is not refused, because its
  // offset still tells which reading is meant.
  for (const auto& [value, expected] : cases) EXPECT_EQ(upgrade(value, 1, 1, 1), expected) << value;
}

TEST_F(UpgradeTest, TheSwitchesRefuseDoubtfulValues) {
  // This is 02:30 on the clock, which the new rules skip by going from 02:00 to 03:00.
  const Value now_skipped("TSTZ 2007-03-11 01:30:00 +01:00 #7001");
  EXPECT_EQ(upgrade(now_skipped), text_of(*now_skipped));
  EXPECT_EQ(upgrade(now_skipped, 0, 1), "error 1878");
  // The new rules show 02:30 twice on this day. Without the switch the value stays with the later
  // reading, at +01:00.
  const Value now_repeated("TSTZ 2007-11-04 01:30:00 +01:00 #7001");
  EXPECT_EQ(upgrade(now_repeated), text_of(*now_repeated));
  EXPECT_EQ(upgrade(now_repeated, 1), "error 1883");
  // Only the old rules repeat 02:30 here. Under the new ones it occurs once, at 00:30 UTC, so the
  // difference between the two readings is lost.
  const Value was_repeated("TSTZ 2007-10-01 01:30:00 +01:00 #7001");
  EXPECT_EQ(upgrade(was_repeated), "TSTZ 2007-10-01 00:30:00 +02:00 #7001");
  EXPECT_EQ(upgrade(was_repeated, 1), "error 1883");
  const Value synonym("TSTZ 2007-07-01 00:00:00 +01:00 #1124");
  EXPECT_EQ(upgrade(synonym), "TSTZ 2007-07-01 00:00:00 +01:00 #214");
  EXPECT_EQ(upgrade(synonym, 0, 0, 1), "error 1882");
}

TEST_F(UpgradeTest, TheDeltaOnlySavesWork) {
  // The offsets are left out: the values here have any.
  const auto upgrade = [](const LdiDate& value, ub4 refuse, const ZoneImage& from,
                          const ZoneImage& to, const LdiTZDelta* delta) {
    LdiDate out{};
    const ub4 status =
        LdiDateTimeUpgrade(&value, &out, refuse, 0, 0, 9, from.get(), to.get(), delta);
    return outcome(status, out).substr(0, 24);
  };
  // Both directions are run, because a time can be repeated under just one of the images.
  const std::pair<const ZoneImage&, const ZoneImage&> ways[] = {{old_, new_}, {new_, old_}};
  for (const auto& [from, to] : ways) {
    LdiTZDelta delta;
    ASSERT_EQ(LdiTZGetDelta(from.get(), to.get(), &delta, sizeof delta), 0u);
    // Each day has a change in one of the images or lies next to one, and the loop below takes the
    // value through all 24 hours of it.
    for (const char* day : {"2007-03-10", "2007-03-11", "2007-10-01", "2007-11-04"}) {
      LdiDate value = datetime_of("TSTZ " + std::string(day) + " 00:30:00 +00:00 #7001");
      for (value.hour = 0; value.hour < 24; ++value.hour) {
        for (const ub4 refuse : {0, 1}) {
          EXPECT_EQ(upgrade(value, refuse, from, to, &delta),
                    upgrade(value, refuse, from, to, nullptr))
              << text_of(value);
        }
      }
    }
  }
  // The clocks are now set back at 01:00 UTC, and show 02:30 twice.
  const Value now_repeated("TSTZ 2007-10-01 00:30:00 +02:00 #7001");
  // Under new_ 02:30 occurs once; under old_ the value takes the later of two readings, one hour
  // on in UTC.
  EXPECT_EQ(upgrade(*now_repeated, 0, new_, old_, nullptr), "TSTZ 2007-10-01 01:30:00");
  EXPECT_EQ(upgrade(*now_repeated, 1, new_, old_, nullptr), "error 1883");
}

TEST_F(UpgradeTest, AValueThatIsRoundedPastAChangeHasItsNewOffset) {
  const ltzfile* zones = installed_zones();
  // Both images are the same, so only rounding can alter the value: 05:59:59.7 becomes 06:00:00,
  // the moment New York returns to standard time.
  ASSERT_EQ(LdiTZGetDelta(zones, zones, &delta_, sizeof delta_), 0u);
  const Value last_second("TSTZ 2024-11-03 05:59:59.7 " EDT);
  LdiDate out;
  const ub4 status = LdiDateTimeUpgrade(last_second, &out, 0, 0, 0, 0, zones, zones, &delta_);
  EXPECT_EQ(outcome(status, out), "TSTZ 2024-11-03 06:00:00 " EST);
}

TEST_F(UpgradeTest, ASkippedTimeKeepsItsOffsetHoweverItIsRounded) {
  // One value rounds down and the other up to 01:30:00, which is 02:30 on the clock and skipped by
  // the new rules.
  const Value values[] = {"TSTZ 2007-03-11 01:30:00.4 +01:00 #7001",
                          "TSTZ 2007-03-11 01:29:59.6 +01:00 #7001"};
  for (const Value& value : values) {
    const std::string result = outcome_of(*value, [&](auto in, auto out) {
      return LdiDateTimeUpgrade(in, out, 0, 0, 0, 0, old_.get(), new_.get(), nullptr);
    });
    EXPECT_EQ(result, "TSTZ 2007-03-11 01:30:00 +01:00 #7001") << value;
  }
}

TEST_F(UpgradeTest, EachArrayFlagAlone) {
  // Each of the four operands decides about one of these.
  const Value values[] = {
      "TSTZ 2007-07-01 00:00:00.5 +01:00 #7002", "TSTZ 2007-11-04 01:30:00 +01:00 #7001",
      "TSTZ 2007-03-11 01:30:00 +01:00 #7001", "TSTZ 2007-07-01 00:00:00 +01:00 #1124"};
  expect_each_flag_alone(
      [&](ub4 flags, auto precisions, auto ambiguous, auto gap, auto synonym) {
        std::string outcomes;
        for (const LdiDate* value : values) {
          const LdiDate* both[] = {value, value};
          LdiDate out[2];
          LdiDate* outs[] = {&out[0], &out[1]};
          ub4 statuses[2];
          ub4 failed;
          LdiDateTimeUpgradearr(both, outs, 2, ambiguous, gap, synonym, precisions, old_.get(),
                                new_.get(), &delta_, statuses, sizeof statuses, &failed, flags);
          // The second row is the one to look at: for the first, a shared operand and the first
          // entry of an array are the same element.
          outcomes += outcome(statuses[1], out[1]) + "; ";
        }
        return outcomes;
      },
      Shared<ub1>{2, 0, 9}, Shared<ub4>{4, 1, 0}, Shared<ub4>{8, 1, 0}, Shared<ub4>{16, 1, 0});
}

TEST_F(UpgradeTest, TheDeltaMustBeThatOfTheTwoImages) {
  const Value value("TSTZ 2007-07-01 00:00:00.5 +01:00 #7002");
  LdiDate out;
  // With the matching delta the call succeeds, and precision 0 rounds the half second up.
  EXPECT_EQ(
      outcome(LdiDateTimeUpgrade(value, &out, 0, 0, 0, 0, old_.get(), new_.get(), &delta_), out),
      "TSTZ 2007-07-01 00:00:01 +01:00 #7002");
  // A delta taken from old_ and new_ is refused for another pair, and a null image is refused even
  // without a delta.
  EXPECT_EQ(LdiDateTimeUpgrade(value, &out, 0, 0, 0, 9, new_.get(), new_.get(), &delta_), 1891u);
  EXPECT_EQ(LdiDateTimeUpgrade(value, &out, 0, 0, 0, 9, nullptr, new_.get(), nullptr), 1891u);
}

}  // namespace
}  // namespace tessel::test
