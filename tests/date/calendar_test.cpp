/*
 * Checks the conversion between Gregorian dates and other calendars, the month arithmetic in those
 * calendars, their names and eras, and the data files that can add eras or shift months. Helpers
 * turn an outcome into a string, either the result or the status or error that took its place, so
 * success and failure are compared in the same way. One group compares the listed calendars with
 * ICU over a long range of days. The tests with data files point the library at a temporary
 * install root, and a file has to be in place there before the call that loads it.
 */
#include <gtest/gtest.h>
#include <tesselcore/calendar.h>
#include <tesselcore/datetime.h>
#include <tesselcore/text_cursor.h>
#include <unicode/calendar.h>

#include <cstdlib>
#include <filesystem>

#include "locale/format/calendar_file.h"
#include "support/dates.h"
#include "support/install_root.h"
#include "support/numbers.h"
#include "support/private_data.h"
#include "support/temporary_folder.h"

namespace tessel::test {
namespace {

// The local date and its era, or the status.
std::string local_text(const Locale& locale, const char* gregorian) {
  // The date is converted in place, so input and output are the same object. The era is added only
  // if the calendar gave one, as in "64-01-07 era 2".
  ldxdate date = date_of(gregorian);
  sb4 era;
  if (!lxeg2u(locale.handle(), &date, &date, &era, locale.glo()))
    return "status " + std::to_string(locale.status());
  return date_text(date) + (era != LX_NO_ERA ? " era " + std::to_string(era) : "");
}

// Years are counted within an era, so for a calendar with several the caller has to name the era
// along with the date.
std::string gregorian_text(const Locale& locale, const char* local, sb4 era = LX_NO_ERA) {
  ldxdate date = date_of(local);
  if (!lxeu2g(locale.handle(), &date, &date, &era, locale.glo()))
    return "status " + std::to_string(locale.status());
  return date_text(date);
}

struct Peer {
  const char* calendar;
  const char* icu_name;
  // The day number at which the comparison starts, such as 2419403 for 1912-01-01, the first day
  // of the ROC calendar.
  sb4 first_day;
};

class AgreesWithIcu : public testing::TestWithParam<Peer> {};

TEST_P(AgreesWithIcu, OnDatesAndLengthsAndComesBack) {
  const DateContext dates(".AL32UTF8", GetParam().calendar);
  UErrorCode status = U_ZERO_ERROR;
  const std::string icu_locale = std::string("en@calendar=") + GetParam().icu_name;
  const std::unique_ptr<icu::Calendar> icu(
      icu::Calendar::createInstance(*icu::TimeZone::getGMT(), icu_locale.c_str(), status));
  const bool has_eras = lxetbn[dates.handle()->calendar]->era_count != 0;
  // Goes day by day between 2440000 (in 1968) and 2470000 (in 2050), and in steps of 211 days
  // elsewhere, up to 9999-12-31, which is day 5373484.
  for (sb4 day = GetParam().first_day; day <= 5373484;
       day += day > 2440000 && day < 2470000 ? 1 : 211) {
    // 3723 seconds are 01:02:03, so the dates converted are not at midnight.
    const ldxdays days = {day, 3723};
    ldxdate date;
    ldxdfd(nullptr, &days, &date);
    SCOPED_TRACE(date_text(date));
    ldxdate local;
    sb4 era;
    ASSERT_TRUE(lxeg2u(dates.handle(), &local, &date, &era, dates.glo()));
    // ICU counts milliseconds from 1970-01-01, which is day 2440588. The factor is a double
    // because the product would overflow a 32-bit integer after 24 days.
    icu->setTime((day - 2440588) * 86400e3, status);
    // ICU numbers months from 0, hence the 1 added to its month.
    ASSERT_EQ(std::tuple(int{local.year}, int{local.month}, int{local.day}),
              std::tuple(icu->get(UCAL_YEAR, status), icu->get(UCAL_MONTH, status) + 1,
                         icu->get(UCAL_DATE, status)));
    // Lengths are compared only on day numbers divisible by 8, and not for calendars with eras,
    // where a change of era can fall within a month or a year.
    if (!has_eras && day % 8 == 0) {
      ASSERT_EQ(static_cast<int>(lxeldm(dates.handle(), &date, dates.glo())),
                icu->getActualMaximum(UCAL_DATE, status));
      ASSERT_EQ(static_cast<int>(lxeldy(dates.handle(), &date, dates.glo())),
                icu->getActualMaximum(UCAL_DAY_OF_YEAR, status));
    }
    // The era found on the way out is needed on the way back, since the local year alone does not
    // fix the date.
    ASSERT_TRUE(lxeu2g(dates.handle(), &local, &local, &era, dates.glo()));
    ASSERT_EQ(ldxcmp(&local, &date), 0);
  }
}

// The tests are named by index because the calendar names contain spaces, which GoogleTest does
// not allow in a test name.
INSTANTIATE_TEST_SUITE_P(Calendars, AgreesWithIcu,
                         testing::Values(Peer{"English Hijrah", "islamic-civil", 1948440},
                                         Peer{"Ethiopian", "ethiopic", 1724221},
                                         Peer{"Persian", "persian", 1948320},
                                         Peer{"Japanese Imperial", "japanese", 2403700},
                                         Peer{"ROC Official", "roc", 2419403},
                                         Peer{"Thai Buddha", "buddhist", 2299161}),
                         [](const auto& info) { return std::to_string(info.index); });

TEST(Calendars, SayWhyADateDoesNotConvert) {
  DateContext dates;
  EXPECT_EQ(local_text(dates, "2024-03-01"), "2024-03-01");
  ldxdate date{};
  // lxeg2u accepts the Gregorian calendar and leaves the date as it is; lxecg2l, called directly,
  // refuses it with a status of its own.
  EXPECT_FALSE(lxecg2l(dates.handle(), &date, &date, 0, nullptr, dates.glo()));
  EXPECT_EQ(dates.status(), LX_STATUS_CALENDAR_IS_GREGORIAN);
  dates.set(LX_ITEM_CALENDAR, "japanese imperial");
  // Eras are numbered from 0, so 2 is Showa, whose year 64 ended on this very day.
  EXPECT_EQ(local_text(dates, "1989-01-07"), "64-01-07 era 2");
  EXPECT_EQ(local_text(dates, "1868-09-07"), "status 85");
  // Year 31 of era 3 ended on 30 April 2019, so 1 May falls outside that era. Era 5 does not
  // exist, which gives a different status.
  EXPECT_EQ(gregorian_text(dates, "31-05-01", 3), "status 85");
  EXPECT_EQ(gregorian_text(dates, "1-01-01", 5), "status 89");
  EXPECT_FALSE(lxecg2i(dates.handle(), &date, &date, 2, nullptr, dates.glo()));
  EXPECT_EQ(dates.status(), LX_STATUS_BAD_CALENDAR_DIRECTION);
  dates.set(LX_ITEM_CALENDAR, "Arabic Hijrah");
  EXPECT_EQ(local_text(dates, "622-07-15"), "status 84");
  // The status for a bad month depends on the calendar: 82 here, 88 for Persian and 83 for
  // Ethiopian. The Ethiopian test needs month 14, because that calendar has 13 months.
  EXPECT_EQ(gregorian_text(dates, "1445-13-01"), "status 82");
  dates.set(LX_ITEM_CALENDAR, "Persian");
  EXPECT_EQ(gregorian_text(dates, "1400-13-01"), "status 88");
  dates.set(LX_ITEM_CALENDAR, "Ethiopian");
  EXPECT_EQ(local_text(dates, "8-08-28"), "status 85");
  EXPECT_EQ(gregorian_text(dates, "0-01-01"), "status 84");
  EXPECT_EQ(gregorian_text(dates, "1-14-01"), "status 83");
  // The number is written straight into the handle, so the conversion itself has to reject one
  // that stands for no calendar.
  dates.handle()->calendar = 8;
  EXPECT_EQ(local_text(dates, "2024-03-01"), "status 80");

  ub4 unknown;
  EXPECT_EQ(lxedget("gregorian", 9, &unknown) + unknown, 0U);
  // The length cuts the name to "Japanese", which matches nothing. The result is 0 here and for
  // Gregorian alike; the third argument tells the two apart.
  EXPECT_EQ(lxedget("Japanese Imperial", 8, &unknown), 0);
  EXPECT_EQ(unknown, 1U);
}

TEST(Calendars, DoMonthArithmeticInTheirOwnMonths) {
  DateContext hijrah(".US7ASCII", "English Hijrah");
  DateContext ethiopian(".AL32UTF8", "Ethiopian");
  // Reads the text in the context's own calendar and hands the Gregorian date on to date_of.
  const auto local = [](DateContext& dates, const char* text) {
    return date_of(dates.parse(text, "YYYY-MM-DD"));
  };
  const auto add = [&](DateContext& dates, const char* text, sb4 months) {
    ldxdate date = local(dates, text);
    const int error = dates.error_of([&] { ldxadm(dates.context(), &date, &date, months); });
    return error ? error_text(error) : dates.print(date, "YYYY-MM-DD");
  };
  // The last day of a month stays a last day: day 30 of month 1 goes to day 29 of month 2, and
  // from there to day 30 of month 3.
  EXPECT_EQ(add(hijrah, "1445-01-30", 1), "1445-02-29");
  EXPECT_EQ(add(hijrah, "1445-02-29", 1), "1445-03-30");
  // Thirteen months back from month 1 of 1445 pass over the whole of 1444 and reach month 12 of
  // 1443.
  EXPECT_EQ(add(hijrah, "1445-01-15", -13), "1443-12-15");
  // 12000 months are 1000 years and lead to year 10000, which is out of range. INT32_MIN has to be
  // refused too, rather than wrap round to some valid year.
  EXPECT_EQ(add(hijrah, "9000-01-15", 12000), "error 1841");
  EXPECT_EQ(add(hijrah, "1445-01-15", INT32_MIN), "error 1841");
  // Month 13 of 2015 has 6 days, so day 20 is cut to 6. As the last day of its month, that then
  // moves on to day 30.
  EXPECT_EQ(add(ethiopian, "2015-12-20", 1), "2015-13-06");
  EXPECT_EQ(add(ethiopian, "2015-13-06", 1), "2016-01-30");

  ldxdate date = local(hijrah, "1445-12-01");
  EXPECT_TRUE(ldxldd(hijrah.context(), &date, &date));
  EXPECT_EQ(hijrah.print(date, "DD"), "30");
  EXPECT_TRUE(lxeisl(hijrah.handle(), &date, hijrah.glo()));
  const ldxdate earlier = local(hijrah, "1444-02-29");
  NumberResult months;
  // Both dates are the last day of their month, so the result is whole although the days are 30
  // and 29: 12 months for the year and 10 from month 2 to month 12.
  months.length = ldxsbm(hijrah.context(), months.data(), &date, &earlier);
  EXPECT_EQ(months.text(), "22");

  // The year 600 lies before the first Hijrah year. lxesbm reports this through done, lxeldd
  // through its result and the handle's status.
  const ldxdate too_early = date_of("600-01-01");
  ub1 done = 1;
  lxesbm(hijrah.handle(), months.data(), &date, &too_early, &done, hijrah.glo());
  EXPECT_FALSE(done);
  EXPECT_FALSE(lxeldd(hijrah.handle(), &date, &too_early, hijrah.glo()));
  EXPECT_EQ(hijrah.status(), LX_STATUS_BAD_CALENDAR_YEAR);

  // The last days of an era's last month lie in the next era.
  DateContext japanese(".AL32UTF8", "Japanese Imperial");
  date = date_of("1989-01-03");
  ldxldd(japanese.context(), &date, &date);
  EXPECT_EQ(date_text(date), "1989-01-31");
}

// The size is in bytes and includes the terminator; a longer text is cut. A size of 0 asks for the
// length instead, which is returned as digits, such as "17" for "Japanese Imperial".
std::string calendar_text(const Locale& locale, ub4 item, sb4 index, ub2 size) {
  const ExactBuffer text(size);
  lxereq request = {size, locale.glo(), {.index = index}, {.buffer = text.data()}};
  if (!lxeifnd(locale.handle(), &request, item)) return "none";
  if (size == 0) return std::to_string(request.length);
  const bool units = (locale.handle()->flags & LX_HANDLE_16BIT_UNITS) != 0;
  EXPECT_EQ(text.data()[request.length], 0);
  // With 16-bit units the terminator takes two bytes, unless the buffer has room for only one.
  EXPECT_TRUE(!units || size < 2 || text.data()[request.length + 1] == 0);
  return locale.decode(text.text(request.length));
}

// The number matched and the text that is left.
std::string match(const Locale& locale, ub4 item, std::string_view text) {
  const ExactBuffer input(locale.encode(text));
  lxmcur cursor;
  lxmcpen(input.data(), input.size(), &cursor, locale.handle(), locale.glo());
  lxereq request = {static_cast<ub2>(input.size()), locale.glo(), {.cursor = &cursor}, {}};
  if (!lxeifnd(locale.handle(), &request, item)) return "none";
  // The cursor stops behind the match, so its offset is where the remaining text begins.
  return std::to_string(request.out.value) + ":" +
         locale.decode(input.text().substr(LXMCUR_OFFSET(&cursor)));
}

TEST(Calendars, GiveAndMatchTheirTexts) {
  for (const char* set : {".EUC-JP", ".AL32UTF8", ".AL16UTF16"}) {
    SCOPED_TRACE(set);
    const DateContext dates(set, "Japanese Imperial");
    EXPECT_EQ(calendar_text(dates, LX_CALENDAR_NAME, 0, 40), "Japanese Imperial");
    EXPECT_EQ(calendar_text(dates, LX_CALENDAR_MONTH_NAME, 12, 40), "12月");
    EXPECT_EQ(calendar_text(dates, LX_CALENDAR_MONTH_NAME, 13, 40), "none");
    EXPECT_EQ(calendar_text(dates, LX_CALENDAR_ERA_NAME, 4, 40), "令和");
    // Only whole characters are kept in front of the terminator. Four bytes hold one in each set:
    // 2+1 of them used in EUC-JP, 3+1 in UTF-8, 2+2 in UTF-16. Five bytes are enough for both
    // characters in EUC-JP alone, so the check for size 5 accepts either result.
    EXPECT_EQ(calendar_text(dates, LX_CALENDAR_ERA_NAME, 0, 4), "明");
    EXPECT_EQ(calendar_text(dates, LX_CALENDAR_ERA_NAME, 0, 1), "");
    EXPECT_TRUE(std::string("明治").starts_with(calendar_text(dates, LX_CALENDAR_ERA_NAME, 0, 5)));
    EXPECT_EQ(calendar_text(dates, 19, 0, 40), "none");
    // The longer match wins: month 12 with 3 left over, not month 1 with 23.
    EXPECT_EQ(match(dates, LX_CALENDAR_MATCH_MONTH_ABBREVIATION, "123"), "12:3");
    EXPECT_EQ(match(dates, LX_CALENDAR_MATCH_ERA_ABBREVIATION, "h31"), "3:31");
    EXPECT_EQ(match(dates, LX_CALENDAR_MATCH_ERA_NAME, "昭和64"), "2:64");
    EXPECT_EQ(match(dates, LX_CALENDAR_MATCH_ERA_NAME, "昭"), "none");
    EXPECT_EQ(match(dates, LX_CALENDAR_MATCH_ERA_FORM_2, "昭和"), "none");
  }
  const DateContext dates(".US7ASCII", "Japanese Imperial");
  EXPECT_EQ(calendar_text(dates, LX_CALENDAR_NAME, 0, 0), "17");
  EXPECT_EQ(calendar_text(dates, LX_CALENDAR_NAME, 0, 5), "Japa");
  lxereq request = {0, dates.glo(), {.index = 3}, {}};
  ASSERT_TRUE(lxeifnd(dates.handle(), &request, LX_CALENDAR_ERA_LAST_DAY));
  EXPECT_EQ(request.out.value, ldxctj(nullptr, 2019, 4, 30));
}

using locale::CalendarAdjustment;
using locale::CalendarFileHead;
using locale::kCalendarFileMagic;

// An install root with the built language data and calendar files of the test's own.
class CalendarFiles : public testing::Test {
 protected:
  CalendarFiles() {
    std::filesystem::create_directory(root_.path("nls"));
    std::filesystem::create_directory_symlink(install_root() + "/nls/data", root_.path("nls/data"));
    setenv("VELMAR_HOME", root_.path().c_str(), 1);
  }
  // Runs before root_ is destroyed, so the environment no longer points at the folder when that
  // goes.
  ~CalendarFiles() override { use_install_root(); }

  // Joins the records as they lie in memory, which is also their layout in the file.
  template <typename... Records>
  static std::string bytes_of(const Records&... records) {
    return (std::string(reinterpret_cast<const char*>(&records), sizeof records) + ...);
  }

  void write(const std::string& code, std::string_view bytes) const {
    root_.write("nls/lxecal" + code + ".nlb", bytes);
  }
  template <typename... Records>
  void write(const std::string& code, const CalendarFileHead& head, const Records&... records) {
    write(code, bytes_of(head, records...));
  }

  TemporaryFolder root_;
};

TEST_F(CalendarFiles, AddErasAndSurviveDamage) {
  // The name is to fill its field without a terminator and claims a length of 255. The era starts
  // on day 2470000, which is 2050-07-12.
  locale::CalendarFileEra era = {{}, {255, 1, 0, 0}, 2470000, 0};
  std::fill_n(era.texts[0], 32, 'x');
  write("co", CalendarFileHead{kCalendarFileMagic, 2, 1}, era);  // cut after its first era
  EXPECT_EQ(lxelgsz("co"), 292U);
  const ExactBuffer name(LX_ERA_NAME_SIZE);
  lxecerq request = {{name.chars()}};
  // The era from the file follows the built-in era 0 and so becomes number 1. Its name is cut to
  // 30 characters. Era 2, promised by the head but absent from the file, is not found.
  ASSERT_TRUE(lxegera(lxetbn[LX_CALENDAR_ROC_OFFICIAL], 1, &request));
  EXPECT_EQ(name.chars(), std::string(30, 'x'));
  EXPECT_FALSE(lxegera(lxetbn[LX_CALENDAR_ROC_OFFICIAL], 2, &request));
  // 2050 is year 1 of the new era although the era begins in July, so 2051 is year 2.
  EXPECT_EQ(local_text(DateContext(".AL32UTF8", "ROC Official"), "2051-01-01"), "2-01-01 era 1");

  // A wrong magic number makes lxelgsz return 0, even though the era behind the head is whole.
  write("co", CalendarFileHead{1, 1, 0}, era);
  EXPECT_EQ(lxelgsz("co"), 0U);
  unsetenv("VELMAR_HOME");
  EXPECT_EQ(slxefop("co", "r", ".nlb"), nullptr);
}

TEST_F(CalendarFiles, ThatCouldNotBeReadInFullAreReadAgain) {
  const locale::CalendarFileEra era = {{"xx", "x"}, {2, 1}, 2470000, 0};
  const struct {
    const char* code;
    const char* calendar;
    std::string whole;
    const char* day;
    // Without the file, 2051 is year 2051 - 1911 = 140 of era 0; with it, year 2051 - 2049 = 2 of
    // era 1.
    const char* without_file;
    const char* with_file;
  } cases[] = {{"co", "ROC Official", bytes_of(CalendarFileHead{kCalendarFileMagic, 1, 0}, era),
                "2051-01-01", "140-01-01 era 0", "2-01-01 era 1"},
               {"eh", "English Hijrah",
                bytes_of(CalendarFileHead{kCalendarFileMagic, 0, 1},
                         CalendarAdjustment{ldxctj(nullptr, 2023, 8, 17), 0, 1}),
                "2023-08-17", "1445-01-30", "1445-02-01"}};
  for (const auto& c : cases) {
    // The file is empty, cut early or short of its last byte. It must be neither used in part nor
    // remembered as bad, because the same context has to find the whole file afterwards.
    for (const size_t length : {size_t{0}, size_t{7}, size_t{8}, c.whole.size() - 1}) {
      SCOPED_TRACE(c.calendar + std::to_string(length));
      write(c.code, c.whole.substr(0, length));
      // Made anew for each length, so that the whole file loaded in the round before does not
      // supply the answer.
      const DateContext dates(".AL32UTF8", c.calendar);
      EXPECT_EQ(local_text(dates, c.day), c.without_file);
      write(c.code, c.whole);
      EXPECT_EQ(local_text(dates, c.day), c.with_file);
    }
  }
}

TEST_F(CalendarFiles, AreNotNeededForTheJapaneseEraOfToday) {
  // No calendar file is written in this test, so the eras are the built-in ones. Year 8 of era 4
  // is 2018 + 8 = 2026.
  const DateContext dates(".AL32UTF8", "Japanese Imperial");
  EXPECT_EQ(local_text(dates, "2019-04-30"), "31-04-30 era 3");
  EXPECT_EQ(local_text(dates, "2019-05-01"), "1-05-01 era 4");
  EXPECT_EQ(gregorian_text(dates, "8-12-28", 4), "2026-12-28");
  EXPECT_EQ(calendar_text(dates, LX_CALENDAR_ERA_NAME, 4, 40), "令和");
  EXPECT_EQ(calendar_text(dates, LX_CALENDAR_ERA_NAME, 5, 40), "none");
}

TEST_F(CalendarFiles, AdjustHijrahMonths) {
  // By computation 1445-01-30 is 2023-08-17 and 1445-05-01 is 2023-11-14. The first month loses its
  // 30th day; the fourth, whose successor then starts a day early, gains one.
  write("eh", CalendarFileHead{kCalendarFileMagic, 0, 2},
        CalendarAdjustment{ldxctj(nullptr, 2023, 8, 17), 0, 1},
        CalendarAdjustment{ldxctj(nullptr, 2023, 11, 13), 0, 11});
  const DateContext dates(".US7ASCII", "English Hijrah");
  // Gregorian date, local date and length of the local month. By computation 2023-11-13 is
  // 1445-04-29. The day lost in month 1 would make it 1445-05-01, and the second adjustment turns
  // that into 1445-04-30. From the next day on the two cancel out, and 2018 lies before both.
  const std::tuple<const char*, const char*, ub4> cases[] = {
      {"2023-08-16", "1445-01-29", 29}, {"2023-08-17", "1445-02-01", 29},
      {"2023-11-12", "1445-04-29", 30}, {"2023-11-13", "1445-04-30", 30},
      {"2023-11-14", "1445-05-01", 30}, {"2018-09-12", "1440-01-01", 30}};
  for (const auto& [gregorian, local, month_length] : cases) {
    EXPECT_EQ(local_text(dates, gregorian), local);
    EXPECT_EQ(gregorian_text(dates, local), gregorian);
    const ldxdate date = date_of(gregorian);
    EXPECT_EQ(lxeldm(dates.handle(), &date, dates.glo()), month_length) << local;
  }
}

TEST_F(CalendarFiles, ThatCannotBeLoadedNowLeaveNoMonthsToCountIn) {
  write("eh", CalendarFileHead{kCalendarFileMagic, 0, 1},
        CalendarAdjustment{ldxctj(nullptr, 2023, 8, 17), 0, 1});
  CountingLoader loader;
  PrivateArea area(loader.table());
  lxhnd* handle = area.build("AMERICAN_AMERICA.US7ASCII");
  ASSERT_NE(handle, nullptr);
  ASSERT_TRUE(lxhlmod(handle, "English Hijrah", 14, LX_ITEM_CALENDAR, 0, 0, area.glo()));
  DateContext dates;
  ldxctx context;
  ldxnbeg(&context, handle, lxecerr, dates.recovery(), area.list(), area.glo());
  // The loader starts to fail only after it has served the handle and the context, so it is the
  // calls below that cannot get the calendar file.
  loader.fail_after(0);

  ldxdate date = date_of("2023-08-17");
  NumberResult months;
  EXPECT_EQ(dates.error_of([&] { ldxadm(&context, &date, &date, 1); }), LDX_ERROR_INTERNAL);
  EXPECT_EQ(dates.error_of([&] { ldxldd(&context, &date, &date); }), LDX_ERROR_INTERNAL);
  EXPECT_EQ(dates.error_of([&] { ldxsbm(&context, months.data(), &date, &date); }),
            LDX_ERROR_INTERNAL);
  // The failed calls have left the date alone, although it was also their output.
  EXPECT_EQ(date_text(date), "2023-08-17");

  LdiDate timestamp;
  LdiInter month{};
  month.months = 1;
  month.type = LDI_YEAR_TO_MONTH;
  ASSERT_EQ(LdiDateFromLDX(&date, &timestamp), 0U);
  // The interval functions return the error instead of raising it, so these calls are not wrapped
  // in error_of.
  EXPECT_EQ(LdiDateInterAdd(handle, area.glo(), &timestamp, &month, &timestamp),
            LDX_ERROR_INTERNAL);
  EXPECT_EQ(LdiDateDateSubtract(handle, area.glo(), &timestamp, &timestamp, &month,
                                LDI_YEAR_TO_MONTH, nullptr),
            LDX_ERROR_INTERNAL);
}

TEST_F(CalendarFiles, OfAStaticListOutliveTheLoaderOfTheArea) {
  write("eh", CalendarFileHead{kCalendarFileMagic, 0, 1},
        CalendarAdjustment{ldxctj(nullptr, 2023, 8, 17), 0, 1});
  for (lxlobl* list : {lxdoblx(), lxdfoblx()}) {
    CountingLoader loader;
    lxglo glo;
    lxinitc(&glo, list, loader.table(), 0);
    lxhnd handle;
    ASSERT_NE(lxhLaToId("", 0, &handle, LX_LOCALE_LENIENT, &glo), nullptr);
    ASSERT_TRUE(lxhlmod(&handle, "English Hijrah", 14, LX_ITEM_CALENDAR, 0, 0, &glo));
    ldxdate date = date_of("2023-08-17");
    sb4 era;
    ASSERT_TRUE(lxeg2u(&handle, &date, &date, &era, &glo));
    EXPECT_EQ(date_text(date), "1445-02-01");
    // The list lives on when the loader goes at the end of the round, so nothing that the list
    // keeps may have come from that loader.
    EXPECT_EQ(loader.live_blocks(), 0U);
  }
}

}  // namespace
}  // namespace tessel::test
