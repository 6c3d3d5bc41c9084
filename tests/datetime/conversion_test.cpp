// Moves between zones and types.
#include "cases.h"

namespace tessel::test {
namespace {

// The expected text is either the value that results or the error.
struct Move {
  Value value;
  Zone zone;
  const char* expected;
};

TEST(ZoneMoveTest, UtcAndWallClockDifferByTheOffset) {
  // 01:00 at +02:00 is 23:00 UTC on the day before. A time has no usable date, so its borrow from
  // the day must not fail, whereas the timestamp at the start of -4712 has no earlier day to go
  // to.
  const Move cases[] = {
      {"TSTZ 2000-01-01 01:00:00.5", "+02:00", "TSTZ 1999-12-31 23:00:00.5 +02:00"},
      {"TSTZ 2000-01-01 18:00:00", "-05:30", "TSTZ 2000-01-01 23:30:00 -05:30"},
      {"TIMETZ -30000-99-99 00:30:00", "+01:00", "TIMETZ 23:30:00 +01:00"},
      {"TSTZ -4712-01-01", "+01:00", "error 1841"}};
  for (const Move& test : cases) {
    // Source and target are the same object, so both directions are tested in place.
    LdiDate value = *test.value;
    const ub4 status = LdiT2TZ(&value, test.zone, &value);
    EXPECT_EQ(outcome(status, value), test.expected);
    if (status != 0) continue;
    LdiTZ2T(&value, &value);
    // The way back restores the fields, but the original text had no offset, so it is cleared
    // before the comparison.
    value.zone_hour = value.zone_minute = 0;
    EXPECT_EQ(text_of(value), text_of(*test.value));
  }
}

TEST(ZoneMoveTest, ALocalTimestampKeepsItsInstant) {
  // Where a region is named, its rules outweigh the offset in the text: noon in July with -05:00
  // comes out as noon with -04:00. 05:30 and 06:30 UTC both read 01:30 in New York and differ only
  // by offset, while 01:90 is the second 01:30 with 60 added to its minute. 23:00 at -02:00 on the
  // last day of 9999 would fall in the year 10000.
  const Move cases[] = {
      {"LTZ 2000-01-01 23:00:00.5 +01:00", "+03:00", "LTZ 2000-01-02 01:00:00.5 +03:00"},
      {"LTZ 2024-07-01 12:00:00 " EST, NEW_YORK, "LTZ 2024-07-01 12:00:00 " EDT},
      {"LTZ 2024-11-03 05:30:00 +00:00", NEW_YORK, "LTZ 2024-11-03 01:30:00 " EDT},
      {"LTZ 2024-11-03 06:30:00 +00:00", NEW_YORK, "LTZ 2024-11-03 01:30:00 " EST},
      {"LTZ 2024-11-03 01:90:00 " EST, "+00:00", "LTZ 2024-11-03 06:30:00 +00:00"},
      {"LTZ 2024-11-03 01:30:00 " EDT, "Asia/Tokyo", "LTZ 2024-11-03 14:30:00 +09:00 Asia/Tokyo"},
      {"LTZ 2024-10-27 00:30:00 +00:00 Atlantic/Azores", "UTC",
       "LTZ 2024-10-27 00:30:00 +00:00 UTC"},
      {"LTZ 2024-03-10 02:30:00 " EST, NEW_YORK, "error 1891"},
      {"LTZ 9999-12-31 23:00:00 -02:00", "UTC", "error 1841"},
      {"LTZ 2000-01-01", "#8192", "error 1881"},
      {"TSTZ 2000-01-01", "+01:00", "error 1891"}};
  for (const Move& test : cases) {
    const auto adjust = [&](auto in, auto out) {
      return LdiTimeZoneAdjust(in, test.zone, out, installed_zones());
    };
    EXPECT_EQ(outcome_of(*test.value, adjust), test.expected) << test.value << test.zone;
  }
}

TEST(ZoneMoveTest, AShiftChangesOnlyTheZone) {
  // The zone is a plain pointer so that the last case can pass an interval, which must be refused
  // for its contents.
  const auto shift = [](Value value, const LdiTZInter* zone, ub1 refuse_ambiguous) {
    return outcome_of(*value, [&](auto in, auto out) {
      return LdiTimeZoneShift(in, refuse_ambiguous, zone, out, installed_zones());
    });
  };
  EXPECT_EQ(shift("TSTZ 2000-01-01 " EST, Zone("-03:00"), 1), "TSTZ 2000-01-01 00:00:00 -03:00");
  // 05:30 UTC is a single instant, but its wall clock time, 01:30, is repeated in New York. The
  // check looks at the wall clock, so the next line expects an error for the same value.
  EXPECT_EQ(shift("TSTZ 2024-11-03 05:30:00", Zone(NEW_YORK), 0), "TSTZ 2024-11-03 05:30:00 " EDT);
  EXPECT_EQ(shift("TSTZ 2024-11-03 05:30:00", Zone(NEW_YORK), 1), "error 1883");
  EXPECT_EQ(shift("TIMETZ 23:00:00", Zone("Asia/Tokyo"), 1), "TIMETZ 23:00:00 +09:00 Asia/Tokyo");
  EXPECT_EQ(shift("TS 2000-01-01", Zone("+01:00"), 0), "error 1891");
  EXPECT_EQ(shift("TSTZ 2000-01-01", Interval("HOUR 1"), 0), "error 1891");
}

// The default reference is 1 July, 01:00, in its own zone, but 30 June both in UTC and at -05:00.
// A time that becomes dated 1 July therefore shows that the reference is read in its own zone.
std::string convert(const Value& value, LdiDateType type, const Zone& session,
                    ub1 refuse_ambiguous = 0, ub1 precision = 9,
                    const Value& reference = "TSTZ 2000-06-30 23:00:00 +02:00") {
  return outcome_of(*value, [&](auto in, auto out) {
    // Precision comes before the check here, the reverse of the order in the helper's parameters.
    return LdiDateDateConvert(in, out, type, reference, session, precision, refuse_ambiguous,
                              installed_zones());
  });
}

TEST(ConversionTest, EveryTypeBecomesEveryOther) {
  // The columns are date, time, timestamp, time with zone, timestamp with zone and local
  // timestamp. In the last row 01:75 is a marked 01:15; at +01:00 that is 00:15 UTC, and 19:15 on
  // the day before at -05:00.
  const struct {
    Value value;
    const char* expected[6];
  } cases[] = {
      {"DATE 2024-01-02 09:00:00",
       {"DATE 2024-01-02", "error 1870", "TS 2024-01-02 00:00:00", "error 1870",
        "TSTZ 2024-01-02 05:00:00 -05:00", "LTZ 2024-01-02 00:00:00 -05:00"}},
      {"TIME 22:00:00.5",
       {"error 1870", "TIME 22:00:00.5", "TS 2000-07-01 22:00:00.5", "TIMETZ 03:00:00.5 -05:00",
        "TSTZ 2000-07-02 03:00:00.5 -05:00", "LTZ 2000-07-01 22:00:00.5 -05:00"}},
      {"TS 2024-01-02 22:00:00",
       {"DATE 2024-01-02", "TIME 22:00:00", "TS 2024-01-02 22:00:00", "TIMETZ 03:00:00 -05:00",
        "TSTZ 2024-01-03 03:00:00 -05:00", "LTZ 2024-01-02 22:00:00 -05:00"}},
      {"TIMETZ 23:30:00 +02:00",
       {"error 1870", "TIME 01:30:00", "TS 2000-07-02 01:30:00", "TIMETZ 23:30:00 +02:00",
        "TSTZ 2000-07-01 23:30:00 +02:00", "LTZ 2000-07-01 18:30:00 -05:00"}},
      {"TSTZ 2024-01-02 23:30:00 +05:00 Asia/Tokyo",
       {"DATE 2024-01-03", "TIME 08:30:00", "TS 2024-01-03 08:30:00",
        "TIMETZ 23:30:00 +09:00 Asia/Tokyo", "TSTZ 2024-01-02 23:30:00 +09:00 Asia/Tokyo",
        "LTZ 2024-01-02 18:30:00 -05:00"}},
      {"LTZ 2024-01-02 01:75:00 +01:00",
       {"DATE 2024-01-01", "TIME 19:15:00", "TS 2024-01-01 19:15:00", "TIMETZ 00:15:00 -05:00",
        "TSTZ 2024-01-02 00:15:00 -05:00", "LTZ 2024-01-01 19:15:00 -05:00"}}};
  for (const auto& test : cases) {
    const char* const* expected = test.expected;
    // The order must match the columns, since the pointer moves on by one for each type.
    for (const LdiDateType type : {1, 2, 3, 4, 5, 7}) {
      EXPECT_EQ(convert(test.value, type, "-05:00"), *expected++) << test.value;
    }
    EXPECT_EQ(convert(test.value, LDI_STORED_DATE, "-05:00"), "error 1866");
  }
  // A time needs a reference to gain a date, and a plain timestamp needs a session zone to gain an
  // offset. Either may be null only when the conversion does not use it.
  EXPECT_EQ(convert("TIME 01:00:00", LDI_TIMESTAMP, nullptr, 0, 9, nullptr), "error 1870");
  EXPECT_EQ(convert("TS 2000-01-01", LDI_TIMESTAMP_TZ, nullptr), "error 1891");
}

TEST(ConversionTest, ASessionRegionRefusesOnlyWhatItsClockSkipsOrRepeats) {
  // The last field tells whether the check turns the result into error 1883. A skipped time fails
  // with 1878 either way. A repeated one without a known instant gets the later offset, -05:00. A
  // value that has its instant keeps it, yet is still refused when its repeated wall clock time is
  // used.
  const struct {
    Value value;
    LdiDateType type;
    const char* expected;
    bool ambiguous;
  } cases[] = {
      {"TS 2024-03-10 02:30:00", LDI_TIMESTAMP_TZ, "error 1878", false},
      {"TS 2024-03-10 02:30:00", LDI_TIMESTAMP_LTZ, "error 1878", false},
      {"TS 2024-03-10 04:00:00", LDI_TIMESTAMP_LTZ, "LTZ 2024-03-10 04:00:00 " EDT, false},
      {"TS 2024-11-03 01:30:00", LDI_TIMESTAMP_TZ, "TSTZ 2024-11-03 06:30:00 " EST, true},
      {"TS 2024-11-03 01:30:00", LDI_TIME_TZ, "TIMETZ 06:30:00 " EST, true},
      {"TIME 12:00:00", LDI_TIMESTAMP_LTZ, "LTZ 2000-07-01 12:00:00 " EDT, false},
      {"TSTZ 2024-07-01 12:00:00 UTC", LDI_TIMESTAMP_LTZ, "LTZ 2024-07-01 08:00:00 " EDT, false},
      {"TSTZ 2024-11-03 05:30:00", LDI_TIMESTAMP_LTZ, "LTZ 2024-11-03 01:30:00 " EDT, true},
      {"TSTZ 2024-11-03 05:30:00 " EDT, LDI_TIMESTAMP_LTZ, "LTZ 2024-11-03 01:30:00 " EDT, true},
      {"TSTZ 2024-11-03 05:30:00 " EDT, LDI_TIMESTAMP_TZ, "TSTZ 2024-11-03 05:30:00 " EDT, false},
      {"LTZ 2024-11-03 01:30:00 " EDT, LDI_TIMESTAMP_TZ, "TSTZ 2024-11-03 05:30:00 " EDT, true},
      {"LTZ 2024-11-03 05:30:00 +00:00", LDI_TIMESTAMP_LTZ, "LTZ 2024-11-03 01:30:00 " EDT, true}};
  for (const auto& test : cases) {
    EXPECT_EQ(convert(test.value, test.type, NEW_YORK), test.expected) << test.value;
    // The same conversion with the check on: a result that is not ambiguous has to stay as it was.
    EXPECT_EQ(convert(test.value, test.type, NEW_YORK, 1),
              test.ambiguous ? "error 1883" : test.expected)
        << test.value;
  }
  EXPECT_EQ(convert("TIME 09:00:00", LDI_TIME_TZ, "Asia/Tokyo"),
            "TIMETZ 00:00:00 +09:00 Asia/Tokyo");
}

TEST(ConversionTest, ATimeThatMovesTakesItsDateAlong) {
  const std::pair<Value, LdiDateType> cases[] = {{"TSTZ 2024-01-02 23:30:00 +02:00", LDI_TIME},
                                                 {"TS 2024-01-02 22:00:00", LDI_TIME_TZ}};
  for (const auto& [value, type] : cases) {
    // A year that no case produces, so a date left unwritten would show in the sum.
    LdiDate out{.year = 30000};
    LdiDateDateConvert(value, &out, type, nullptr, Zone("-05:00"), 9, 0, nullptr);
    // The text of a time omits its date, so the fields are read directly. 23:30 UTC is 01:30 on 3
    // January at +02:00, and 22:00 at -05:00 is 03:00 UTC on that same day.
    EXPECT_EQ(out.year * 10000 + out.month * 100 + out.day, 20240103) << value;
  }
}

TEST(ConversionTest, TheFractionIsRoundedLast) {
  EXPECT_EQ(convert("TS 2000-01-01 00:00:00.123456789", LDI_TIME, nullptr, 0, 3),
            "TIME 00:00:00.123");
  // The time of day is dropped before rounding, so 23:59:59.9 does not carry into 2 January.
  EXPECT_EQ(convert("TS 2000-01-01 23:59:59.9", LDI_DATE, nullptr, 0, 0), "DATE 2000-01-01");
  // Rounded first, this would be 02:00, which the clock skips that day. Moved to UTC first, it is
  // 06:59:59.7 and rounds to 07:00:00, where the new offset applies.
  EXPECT_EQ(convert("TS 2024-03-10 01:59:59.7", LDI_TIMESTAMP_TZ, NEW_YORK, 0, 0),
            "TSTZ 2024-03-10 07:00:00 " EDT);
  // The carry would lead into the year 10000, so rounding can fail even when no zone or type
  // changes.
  EXPECT_EQ(convert("TS 9999-12-31 23:59:59.7", LDI_TIMESTAMP, nullptr, 0, 0), "error 1841");
}

}  // namespace
}  // namespace tessel::test
