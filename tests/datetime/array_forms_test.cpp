// The array forms. An operand that serves all elements is given as an array of one, so a wrong flag
// bit reads outside it, or changes the second result.
#include <gmock/gmock.h>
#include <tesselcore/datetime_model.h>
#include <tesselcore/timezone_upgrade.h>

#include "cases.h"
#include "support/locale.h"
#include "support/numbers.h"
#include "support/shared_operands.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;

// An array that lives to the end of the statement.
template <typename T, typename... More>
std::vector<T> array(T first, More... more) {
  // The cast lets a mixed call such as array(7u, 5) compile, since an int would otherwise narrow
  // to unsigned inside the braces.
  return {first, static_cast<T>(more)...};
}

// Holds two dates, two intervals and two of each output, with the pointer arrays that the calls
// take. Outputs are reused within a test, so a call may read what an earlier one left. The helpers
// look at the second element because that is where a shared operand and a separate one give
// different results.
class ArrayFormTest : public testing::Test {
 protected:
  // The second element's result, once the call has succeeded.
  template <typename T>
  std::string second(ub4 result, const T (&outs)[2]) {
    // The returned status concerns the call as a whole, while the failure of an element goes to
    // statuses_ and becomes part of the text. A call nested in the arguments has finished before
    // outs is read, because outs is a reference.
    EXPECT_EQ(result, 0u);
    return outcome(statuses_[1], outs[1]);
  }
  std::string second_number(ub4 result) {
    EXPECT_EQ(result + statuses_[1], 0u);
    return number_text(std::string(bytes_[1], bytes_[1] + lengths_[1]));
  }

  const ltzfile* zones_ = installed_zones();
  // A month after the first date would be 31 February, so adding one gives a failing and then a
  // succeeding element.
  const LdiDate dates_[2] = {datetime_of("TS 2024-01-31 10:00:00.56"),
                             datetime_of("TS 2024-02-01 11:00:00.56")};
  const LdiInter spans_[2] = {interval_of("HOUR 1"), interval_of("HOUR 30")};
  const LdiTZInter zone_ = zone_of("+02:00");
  const LdiDate* values_[2] = {&dates_[0], &dates_[1]};
  const LdiInter* intervals_[2] = {&spans_[0], &spans_[1]};
  const LdiTZInter* one_zone_[1] = {&zone_};

  LdiDate date_outs_[2] = {};
  LdiInter interval_outs_[2] = {};
  ub1 bytes_[2][22] = {};
  LdiDate* to_dates_[2] = {&date_outs_[0], &date_outs_[1]};
  LdiInter* to_intervals_[2] = {&interval_outs_[0], &interval_outs_[1]};
  ub1* to_bytes_[2] = {bytes_[0], bytes_[1]};
  ub4 lengths_[2] = {22, 22};
  // Nine is neither success nor an expected error, so an untouched status can be told from a
  // written one.
  ub4 statuses_[2] = {9, 9};
  ub4 failed_ = 9;
};

TEST_F(ArrayFormTest, AFailureStopsTheWalkUnlessItIsToGoOn) {
  const LdiInter month = interval_of("MONTH 1");
  // Bit 2 shares the date, bit 4 the interval, and bit 1 lets the walk go on after a failure. The
  // interval array has one element, so bit 4 is set in each call below.
  const auto add = [&](ub4 count, ub4 size, ub4 flags) {
    return LdiDateInterAddTZISOarr(values_, array(&month).data(), count, to_dates_, statuses_, size,
                                   &failed_, flags, nullptr);
  };
  // The first call has 7 bytes for two 4-byte statuses, and the second marks both operands as
  // shared although two results are wanted. The empty call needs no room for statuses. After all
  // three, the statuses are still 9 and failed_ is 0.
  EXPECT_EQ(add(2, 7, 4), 1877u);
  EXPECT_EQ(add(2, 8, 6), 1891u);
  EXPECT_EQ(add(0, 0, 4), 0u);
  EXPECT_THAT(array(statuses_[0], statuses_[1], failed_), ElementsAre(9, 9, 0));
  // 31 January plus a month fails with 1839. Without bit 1 the walk ends there and the second
  // status keeps its 9, yet the call itself returns 0.
  EXPECT_EQ(add(2, 8, 4), 0u);
  EXPECT_THAT(array(statuses_[0], statuses_[1], failed_), ElementsAre(1839, 9, 1));
  EXPECT_EQ(second(add(2, 8, 5), date_outs_), "TS 2024-03-01 11:00:00.56");
  EXPECT_EQ(failed_, 1u);

  const ub1 stored[11] = {120, 100, 1, 1, 1, 1, 1};
  // The expected 2 for a walk that stops and 1 for one that goes on match a position, counted from
  // one, in the first case and a number of failures in the second.
  for (const ub4 flags : {0, 1}) {
    LdiFixTSLTZarr(array(&stored[0], stored).data(), array(7u, 5).data(), 2, to_bytes_, &failed_,
                   flags);
    EXPECT_EQ(failed_, 2 - flags);
  }
}

TEST_F(ArrayFormTest, DateOperations) {
  const ub1 one[] = {1};
  const ub1 zero[] = {0};
  EXPECT_EQ(
      second(LdiDateRoundFSarr(values_, 2, to_dates_, one, statuses_, 8, &failed_, 2), date_outs_),
      "TS 2024-02-01 11:00:00.6");
  // Bit 2 shares the first date although the array has two, so 30 hours are taken from 31 January
  // 10:00. Starting from the second date would give 31 January 05:00.
  EXPECT_EQ(second(LdiDateInterSubtractTZISOarr(values_, intervals_, 2, to_dates_, statuses_, 8,
                                                &failed_, 2, nullptr),
                   date_outs_),
            "TS 2024-01-30 04:00:00.56");
  // 34 is 32 for the interval type and 2 for the subtrahend. The second result is 1 February 11:00
  // less 31 January 10:00, a day and an hour; without bit 2 it would be zero.
  EXPECT_EQ(second(LdiDateDateSubtractarr(nullptr, nullptr, values_, values_, 2, to_intervals_,
                                          array(10u).data(), statuses_, 8, &failed_, 34, nullptr),
                   interval_outs_),
            "DAY_TO_SECOND 1 1 0 0 0");
  EXPECT_EQ(second(LdiRoundarr(nullptr, nullptr, values_, 2, array<ub1>(LDI_ELEMENT_SS).data(),
                               to_dates_, zero, statuses_, 8, &failed_, 6, nullptr),
                   date_outs_),
            "TS 2024-02-01 11:00:01");
  // 62 shares reference, session zone, precision, check and type. Wall clock 11:00 at +02:00
  // becomes 09:00, because a value with a time zone keeps its fields in UTC.
  EXPECT_EQ(
      second(LdiDateDateConvertarr(values_, to_dates_, array<ub1>(LDI_TIMESTAMP_TZ).data(), values_,
                                   2, one_zone_, one, zero, statuses_, 8, &failed_, 62, nullptr),
             date_outs_),
      "TSTZ 2024-02-01 09:00:00.6 +02:00");
  const Zone new_york(NEW_YORK);
  // From here on, calls work on the to_dates_ that the call before has filled, so their order
  // matters. The shift keeps 09:00:00.6 UTC and replaces only the zone.
  EXPECT_EQ(second(LdiTimeZoneShiftarr(to_dates_, 2, zero, array(&*new_york).data(), to_dates_,
                                       statuses_, 8, &failed_, 6, zones_),
                   date_outs_),
            "TSTZ 2024-02-01 09:00:00.6 " EST);
  const ub4 off[] = {0};
  // Both zone files are the same one, so the upgrade must return the value unchanged.
  EXPECT_EQ(second(LdiDateTimeUpgradearr(to_dates_, to_dates_, 2, off, off, off, one, zones_,
                                         zones_, nullptr, statuses_, 8, &failed_, 30),
                   date_outs_),
            "TSTZ 2024-02-01 09:00:00.6 " EST);
  EXPECT_EQ(second(LdiDateExtractTZarr(nullptr, nullptr, 2, to_dates_, to_intervals_, nullptr,
                                       statuses_, 8, &failed_, 2, zones_),
                   interval_outs_),
            "DAY_TO_SECOND 0 -5 0 0 0");
  EXPECT_EQ(second_number(LdiDateExtractarr(nullptr, nullptr, 2, values_, array(8u).data(),
                                            to_bytes_, lengths_, nullptr, nullptr, statuses_, 8,
                                            &failed_, 6, nullptr)),
            "11");
}

TEST_F(ArrayFormTest, Comparisons) {
  sb4 orders[2];
  // Bit 2 shares the second operand: the first date equals itself, and the second is later, which
  // gives 1. Without the bit both orders would be 0.
  LdiDateComparearr(values_, values_, 2, orders, statuses_, 8, &failed_, 2, nullptr);
  EXPECT_THAT(orders, ElementsAre(0, 1));
  LdiInterComparearr(intervals_, intervals_, 2, orders, statuses_, 8, &failed_, 2);
  EXPECT_THAT(orders, ElementsAre(0, 1));
  // Each period overlaps itself, but the second starts after the first has ended.
  const LdiDate ends[2] = {datetime_of("TS 2024-01-31 12:00:00"), datetime_of("TS 2024-03-01")};
  const LdiDate* to_ends[2] = {&ends[0], &ends[1]};
  for (const ub4 flags : {0, 2}) {
    ub4 overlaps[3][2];
    LdiDateDateOverlaparr(values_, to_ends, values_, to_ends, 2, overlaps[0], statuses_, 8,
                          &failed_, flags, nullptr);
    LdiDateInterOverlaparr(nullptr, nullptr, 2, values_, to_ends, values_, intervals_, overlaps[1],
                           statuses_, 8, &failed_, flags, nullptr);
    LdiInterInterOverlaparr(nullptr, nullptr, 2, values_, intervals_, values_, intervals_,
                            overlaps[2], statuses_, 8, &failed_, flags, nullptr);
    // With flags 0 each period meets itself. With bit 2 the first period is on one side for both
    // elements, and as it ends on 31 January it misses the one that starts on 1 February.
    for (const auto& overlap : overlaps) EXPECT_THAT(overlap, ElementsAre(1, flags == 0));
  }
}

TEST_F(ArrayFormTest, IntervalOperations) {
  const std::string two = number("2");
  const ub1* one_number[] = {bytes_of(two)};
  const ub4 one_length[] = {2};
  // Bit 2 shares the one-hour interval: 30 + 1 hours is 1 day 7 hours, and the subtraction below
  // leaves 29 hours, or 1 day 5.
  EXPECT_EQ(second(LdiInterInterAddarr(intervals_, intervals_, 2, statuses_, to_intervals_, 8,
                                       &failed_, 2),
                   interval_outs_),
            "DAY_TO_SECOND 1 7 0 0 0");
  EXPECT_EQ(second(LdiInterInterSubtractarr(intervals_, intervals_, 2, statuses_, 8, &failed_, 2,
                                            to_intervals_),
                   interval_outs_),
            "DAY_TO_SECOND 1 5 0 0 0");
  // Bit 4 covers the factor and its length together, so both are arrays of one.
  EXPECT_EQ(second(LdiInterMultiplyarr(intervals_, one_number, one_length, 2, statuses_, 8,
                                       &failed_, 4, to_intervals_),
                   interval_outs_),
            "HOUR 60");
  EXPECT_EQ(second(LdiInterDividearr(intervals_, one_number, one_length, 2, statuses_, 8, &failed_,
                                     4, to_intervals_),
                   interval_outs_),
            "HOUR 15");
  EXPECT_EQ(second_number(LdiInterExtractarr(intervals_, 2, array<sb4>(LDI_HOUR).data(), to_bytes_,
                                             lengths_, statuses_, 8, &failed_, 2)),
            "30");
  const ub4 days[] = {LDI_DAY};
  // 30 hours are 1.25 days. The number stays in bytes_ and its length in lengths_, where the next
  // call finds it and turns it back into 1 day 6 hours.
  EXPECT_EQ(second_number(LdiInterToNumberarr(intervals_, 2, to_bytes_, lengths_, days, statuses_,
                                              8, &failed_, 2)),
            "1.25");
  EXPECT_EQ(second(LdiInterFromNumberarr(to_bytes_, lengths_, 2, to_intervals_, days, statuses_, 8,
                                         &failed_, 2),
                   interval_outs_),
            "DAY_TO_SECOND 1 6 0 0 0");
}

TEST_F(ArrayFormTest, StorageForms) {
  const ub1 nine[] = {9};
  const ub4 sizes[] = {22, 22};
  const void* stored[] = {bytes_[0], bytes_[1]};
  const ub1 timestamp[] = {LDI_TIMESTAMP};
  LdiDateToArrayarr(values_, to_bytes_, sizes, one_zone_, nine, lengths_, statuses_, 8, 2, &failed_,
                    6, nullptr);
  // Checks the bytes just written. Nine fractional digits kept .56 whole, so the read below must
  // return the second date itself.
  LdiDateCheckarr(stored, array<ub1>(2).data(), 2, timestamp, statuses_, 8, &failed_, 6);
  EXPECT_EQ(failed_, 0u);
  EXPECT_EQ(second(LdiDateFromArrayarr(to_bytes_, timestamp, 2, nine, one_zone_, to_dates_,
                                       statuses_, 8, &failed_, 38, nullptr),
                   date_outs_),
            text_of(dates_[1]));

  const ub1 hour[] = {LDI_HOUR};
  // The intervals replace the dates in the same buffers, so the date checks have to come first.
  LdiInterToArrayarr(intervals_, to_bytes_, 2, sizes, nine, nine, statuses_, 8, &failed_, 6);
  LdiInterCheckarr(stored, array<ub1>(4).data(), 2, hour, statuses_, 8, &failed_, 6);
  EXPECT_EQ(failed_, 0u);
  EXPECT_EQ(second(LdiInterFromArrayarr(to_bytes_, hour, 2, nine, nine, to_intervals_, statuses_, 8,
                                        &failed_, 14),
                   interval_outs_),
            "HOUR 30");

  ldxdate plain[2];
  const std::vector<ldxdate*> to_plain = array(&plain[0], &plain[1]);
  // The .56 is dropped on the way and not rounded up, or 11:00:01 would come back.
  LdiDateToLDXarr(values_, 2, to_plain.data(), statuses_, 8, &failed_, 0);
  EXPECT_EQ(
      second(LdiDateFromLDXarr(to_plain.data(), 2, to_dates_, statuses_, 8, &failed_), date_outs_),
      "TS 2024-02-01 11:00:00");

  // A day number with the seconds of that day: 39600 is 11 hours, and day 2460342 is 1 February
  // 2024.
  const ldxdays days[] = {{1, 0}, {2460342, 39600}};
  EXPECT_EQ(second(LdiJulianToDatearr(array(&days[0], &days[1]).data(), 2, to_dates_, statuses_, 8,
                                      &failed_, 0),
                   date_outs_),
            "TS 2024-02-01 11:00:00");
  const Locale locale;
  void* const names[] = {bytes_[0], bytes_[1]};
  const LdiTZInter new_york = zone_of("-05:00");
  // The buffers still hold bytes of the intervals, and EXPECT_STREQ reads up to a zero byte, so
  // the call has to end the name itself.
  LdiInterToTNarr(locale.handle(), locale.glo(), array(&zone_, &new_york).data(), 2, names, sizes,
                  statuses_, 8, &failed_, 0, zones_);
  EXPECT_STREQ(reinterpret_cast<char*>(bytes_[1]), "-05:00");
}

// The forms that have several flags. Set together, two flags could be taken for each other.

TEST_F(ArrayFormTest, EachFlagOfADateOperationAlone) {
  // A Shared pairs a flag bit with the values for the first and the second element. The lambda
  // gets the flags and one array for each operand, in the order listed. The two values must lead
  // to different second results, or a wrong bit would go unnoticed.
  const Shared<const LdiDate*> values{2, values_[0], values_[1]};
  for (const auto form : {LdiDateInterAddTZISOarr, LdiDateInterSubtractTZISOarr}) {
    expect_each_flag_alone(
        [&](ub4 flags, auto value, auto interval) {
          return second(form(value, interval, 2, to_dates_, statuses_, 8, &failed_, flags, nullptr),
                        date_outs_);
        },
        values, Shared<const LdiInter*>{4, intervals_[0], intervals_[1]});
  }
  expect_each_flag_alone(
      [&](ub4 flags, auto subtrahends, auto types) {
        return second(
            LdiDateDateSubtractarr(nullptr, nullptr, values_, subtrahends, 2, to_intervals_, types,
                                   statuses_, 8, &failed_, flags, nullptr),
            interval_outs_);
      },
      values, Shared<ub4>{32, LDI_YEAR_TO_MONTH, LDI_DAY_TO_SECOND});

  // In New York, 01:30 on this day occurs twice.
  const Value zoned("TSTZ 2024-11-03 05:30:20.56 " EDT);
  const Value local("LTZ 2024-11-03 01:30:20.56 " EDT);
  const Value time("TIME 01:30:20.56");
  const LdiTZInter new_york = zone_of(NEW_YORK);
  const Shared<const LdiTZInter*> zones{4, &zone_, &new_york};
  // Both elements get the same value, so a change in the second result comes from the operands
  // under test.
  const auto twice = [](const LdiDate* value) { return array(value, value); };
  expect_each_flag_alone(
      [&](ub4 flags, auto units, auto checks) {
        // By the second, 05:30:20.56 becomes 05:30:21, and by the minute 05:30:00.
        return second(LdiRoundarr(nullptr, nullptr, twice(zoned).data(), 2, units, to_dates_,
                                  checks, statuses_, 8, &failed_, flags, zones_),
                      date_outs_);
      },
      Shared<ub1>{2, LDI_ELEMENT_SS, LDI_ELEMENT_MI}, Shared<ub1>{4, 1, 0});
  expect_each_flag_alone(
      [&](ub4 flags, auto checks, auto targets) {
        return second(LdiTimeZoneShiftarr(twice(zoned).data(), 2, checks, targets, to_dates_,
                                          statuses_, 8, &failed_, flags, zones_),
                      date_outs_);
      },
      Shared<ub1>{2, 1, 0}, zones);
  // The lambda takes the operands in the order of their bits, not of the call. The second
  // reference puts the time on 3 November, where New York repeats 01:30, so that the check matters
  // too. Precision 0 makes 21 of 20.56 and precision 1 makes 20.6.
  expect_each_flag_alone(
      [&](ub4 flags, auto references, auto sessions, auto precisions, auto checks, auto types) {
        return second(
            LdiDateDateConvertarr(twice(time).data(), to_dates_, types, references, 2, sessions,
                                  precisions, checks, statuses_, 8, &failed_, flags, zones_),
            date_outs_);
      },
      Shared<const LdiDate*>{2, values_[0], local}, zones, Shared<ub1>{8, 0, 1},
      Shared<ub1>{16, 1, 0}, Shared<ub1>{32, LDI_TIMESTAMP, LDI_TIMESTAMP_TZ});
  // 01:30 at -04:00 is 07:30 at +02:00 and 08:30 at +03:00, so the hours differ, and neither
  // equals the day, 3.
  LdiTZInter sessions[] = {zone_, zone_of("+03:00")};
  expect_each_flag_alone(
      [&](ub4 flags, auto session, auto fields) {
        return second_number(LdiDateExtractarr(nullptr, nullptr, 2, twice(local).data(), fields,
                                               to_bytes_, lengths_, nullptr, session, statuses_, 8,
                                               &failed_, flags, zones_));
      },
      Shared<LdiTZInter*>{2, &sessions[0], &sessions[1]},
      Shared<ub4>{4, LDI_FIELD_DAY, LDI_FIELD_HOUR});
}

TEST_F(ArrayFormTest, EachFlagOfAScalingAlone) {
  const std::string factors[] = {number("2"), number("2.5")};
  for (const auto form : {LdiInterMultiplyarr, LdiInterDividearr}) {
    expect_each_flag_alone(
        [&](ub4 flags, auto values, auto numbers, auto lengths) {
          // A number and its length have the same bit because they belong together: 2 takes two
          // bytes and 2.5 takes three. Multiplied, 30 hours become 60 or 75.
          return second(
              form(values, numbers, lengths, 2, statuses_, 8, &failed_, flags, to_intervals_),
              interval_outs_);
        },
        Shared<const LdiInter*>{2, intervals_[0], intervals_[1]},
        Shared<const ub1*>{4, bytes_of(factors[0]), bytes_of(factors[1])}, Shared<ub4>{4, 2, 3});
  }
}

TEST_F(ArrayFormTest, EachFlagOfAStorageFormAlone) {
  const ub4 sizes[] = {22, 22};
  // Status and raw bytes go into one string, so that a difference in either shows. The bytes may
  // include zeros, hence the construction from a range.
  const auto written = [&](ub4 result) {
    return std::to_string(result + statuses_[1]) + std::string(bytes_[1], bytes_[1] + 11);
  };
  const Value local("LTZ 2024-01-31 10:00:00.56 +01:00");
  const LdiDate* locals[] = {local, local};
  const LdiTZInter west = zone_of("-03:00");
  // 10:00 at +01:00 is 11:00 in the first zone and 06:00 in the second.
  const Shared<const LdiTZInter*> zones{4, &zone_, &west};
  expect_each_flag_alone(
      [&](ub4 flags, auto precisions, auto zone) {
        return written(LdiDateToArrayarr(locals, to_bytes_, sizes, zone, precisions, lengths_,
                                         statuses_, 8, 2, &failed_, flags, nullptr));
      },
      Shared<ub1>{2, 1, 9}, zones);
  const ub1 date[] = {120, 124, 1, 31, 11, 1, 1, 0x21, 0x60, 0xEC, 0x00};  // ends in .56
  expect_each_flag_alone(
      [&](ub4 flags, auto precisions, auto zone, auto types) {
        return second(LdiDateFromArrayarr(array(&date[0], date).data(), types, 2, precisions, zone,
                                          to_dates_, statuses_, 8, &failed_, flags, nullptr),
                      date_outs_);
      },
      Shared<ub1>{2, 1, 9}, zones, Shared<ub1>{32, LDI_TIMESTAMP, LDI_TIMESTAMP_LTZ});

  const Interval span("SECOND 30 560000000");
  const LdiInter* spans[] = {span, span};
  // 30 seconds need two leading digits, so the value does not fit a leading precision of 1. The
  // fraction .56 likewise needs more than one digit.
  const Shared<ub1> leading{2, 1, 2};
  const Shared<ub1> precision{4, 1, 9};
  expect_each_flag_alone(
      [&](ub4 flags, auto leadings, auto precisions) {
        return written(LdiInterToArrayarr(spans, to_bytes_, 2, sizes, leadings, precisions,
                                          statuses_, 8, &failed_, flags));
      },
      leading, precision);
  const ub1 seconds[] = {0x80, 0, 0, 30, 0xA1, 0x60, 0xEC, 0x00};  // the same span
  expect_each_flag_alone(
      [&](ub4 flags, auto leadings, auto precisions, auto types) {
        return second(
            LdiInterFromArrayarr(array(&seconds[0], seconds).data(), types, 2, leadings, precisions,
                                 to_intervals_, statuses_, 8, &failed_, flags),
            interval_outs_);
      },
      leading, precision, Shared<ub1>{8, LDI_HOUR, LDI_SECOND});

  // Form 9 is unknown, and only the first type has a field that these bytes make invalid.
  const auto expect_check = [&](auto check, const void* stored, ub1 form, Shared<ub1> types) {
    expect_each_flag_alone(
        [&](ub4 flags, auto forms, auto type) {
          // The result of the call is not looked at; the status of the second element alone shows
          // which form and type were used for it.
          check(array(stored, stored).data(), forms, 2, type, statuses_, 8, &failed_, flags);
          return std::to_string(statuses_[1]);
        },
        Shared<ub1>{2, 9, form}, types);
  };
  expect_check(LdiDateCheckarr, date, LDI_FORM_STORED_DATE, {4, LDI_TIME, LDI_TIMESTAMP});
  expect_check(LdiInterCheckarr, seconds, LDI_FORM_STORED_INTERVAL,
               {4, LDI_YEAR_TO_MONTH, LDI_SECOND});
}

}  // namespace
}  // namespace tessel::test
