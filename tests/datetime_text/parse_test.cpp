// Parsing by a model: the general parser, and the fast one before it.
#include "sets.h"
#include "support/host_allocator.h"

namespace tessel::test {
namespace {

struct Case {
  const char* text;
  const char* model;
  // Either the parsed value in the notation of the helpers or "error " and the number of the
  // status, so one comparison of strings covers success and failure.
  const char* value;
};

// Both entry points come to the same value or error.
void expect_values(DateTimeTexts& texts, LdiDateType type, std::initializer_list<Case> cases) {
  for (const auto& [text, model, value] : cases) {
    EXPECT_EQ(texts.parse(text, model, type), value) << text << " by " << model;
    EXPECT_EQ(texts.parse_fast(text, model, type), value) << text << " by " << model << ", fast";
  }
}

// Runs the same cases on the texts object of each set that in_every_kind_of_set supplies. The
// lambda holds type and cases by reference, and the array behind an initializer_list lives only
// until the caller's full expression ends, so the callback must be run during the call and not be
// kept.
void expect_in_every_set(LdiDateType type, std::initializer_list<Case> cases) {
  in_every_kind_of_set([&](DateTimeTexts& texts) { expect_values(texts, type, cases); });
}

// What the text leaves out comes from the reference date, which puts these cases in June 2031 with
// the day falling back to 1: "7" by Y replaces only the last digit and gives 2037, "123" by YYY
// gives 2123. RR picks the century by halves: seen from 2031, 49 is 2049 but 50 is 1950.
TEST(Parse, ReadsTheElementsOfADate) {
  // In "24123" the year has to stop after two digits so that DDD gets 123, which is 2 May in a
  // leap year. A minus is a sign only if the model's punctuation has not used it up: "15 -44" is
  // the year -44, "15-44" by DD-SYYYY is 44. The calendar is Julian before October 1582, so 1500
  // has a 29 February and 1900 has none, and a day in the gap of 1582 moves to the 15th. Elements
  // that repeat a fact must agree: day 60 of 2031 is 1 March, so month 4 and day 2 are both
  // refused.
  expect_in_every_set(LDI_DATE, {{"7", "Y", "2037-06-01"},
                                 {"99", "YY", "2099-06-01"},
                                 {"123", "YYY", "2123-06-01"},
                                 {"49", "RR", "2049-06-01"},
                                 {"50", "RRRR", "1950-06-01"},
                                 {"24123", "YYYYDDD", "2024-05-02"},
                                 {"0024", "RRRR", "24-06-01"},
                                 {"2,024/2", "Y,YYY-MM", "2024-02-01"},
                                 {"569,5", "Y,YYY,MM", "569-05-01"},
                                 {"15 -44", "DD SYYYY", "-44-06-15"},
                                 {"15  -44", "DD fm SYYYY", "-44-06-15"},
                                 {"15  -44", "DD\" \" SYYYY", "-44-06-15"},
                                 {"15 -44", "DD\"\" SYYYY", "-44-06-15"},
                                 {"15-44", "DD-SYYYY", "44-06-15"},
                                 {" -44", " SYYYY", "-44-06-01"},
                                 {"44 b.c.", "YYYY A.D.", "-44-06-01"},
                                 {"1 sep", "DD MONTH", "2031-09-01"},
                                 {"1 September", "DD MON", "2031-09-01"},
                                 {"SEPT10", "MON\"T\"DD", "2031-09-10"},
                                 {"1-Jan", "DD-MM", "2031-01-01"},
                                 {"viii", "RM", "2031-08-01"},
                                 {"2024 366", "YYYY DDD", "2024-12-31"},
                                 {"Monday 2445030", "DAY J", "1982-03-01"},
                                 {"1500-02-29", "YYYY-MM-DD", "1500-02-29"},
                                 {"1582-10-10", "YYYY-MM-DD", "1582-10-15"},
                                 {"1900-02-29", "YYYY-MM-DD", "error 1839"},
                                 {"0", "YYYY", "error 1841"},
                                 {"x", "YYYY", "error 1841"},
                                 {"x", "SYYYY", "error 1858"},
                                 {"XIII", "RM", "error 1843"},
                                 {"13", "MM", "error 1843"},
                                 {"Son", "DY", "error 1846"},
                                 {"32", "DD", "error 1847"},
                                 {"2025 366", "YYYY DDD", "error 1848"},
                                 {"CE", "AD", "error 1856"},
                                 {"2445030 1983", "J YYYY", "error 1831"},
                                 {"60 4", "DDD MM", "error 1833"},
                                 {"60 2", "DDD DD", "error 1834"},
                                 {"1 2445030", "D J", "error 1835"},
                                 {"1", "IW", "error 1821"},
                                 {"H", "E", "error 1822"}});
}

// Without FX, blanks around elements are skipped, punctuation may differ or be absent, and numbers
// may be short. FX demands full width and the model's own punctuation from the place where it
// stands, so "15, 03" by DD, FXMM is still lenient about what comes before. FM under FX permits
// short numbers again, as "1-2" shows.
TEST(Parse, IsLenientUntilFX) {
  // "01%02" passes since one punctuation mark may stand for the model's blank, but in "01 %02" the
  // blank is used up first and the percent sign is left over. "012" fails because after 01 the
  // single digit 2 follows without a separator, where MM must have its full width.
  expect_in_every_set(LDI_DATE, {{" 1 . 2  2026 ", "DD/MM/YYYY", "2026-02-01"},
                                 {"01022026", "DD/MM/YYYY", "2026-02-01"},
                                 {"012", "DD/MM", "error 1862"},
                                 {"01JAN", "DD/MM", "error 1862"},
                                 {"01--02", "DD/MM", "error 1843"},
                                 {"01%02", "DD MM", "2031-02-01"},
                                 {"01 %02", "DD MM", "error 1861"},
                                 {"01 %02", "DD %MM", "2031-02-01"},
                                 {"01 OF 02", "DD\"of\"MM", "2031-02-01"},
                                 {"01 o", "DD\"of\"MM", "error 1861"},
                                 {"01-02", "DD-MM-YYYY", "error 1840"},
                                 {"01x", "DD", "error 1830"},
                                 {"01-02-2026", "FXDD-MM-YYYY", "2026-02-01"},
                                 {"15 03", "FXDD MM", "2031-03-15"},
                                 {"1-2", "FXFMDD-MM", "2031-02-01"},
                                 {"1-02", "FXDD-MM", "error 1862"},
                                 {"01/02", "FXDD-MM", "error 1861"},
                                 {"SEPTEMBER", "FXMON", "error 1830"},
                                 {"SEP", "FXMM", "error 1858"},
                                 {"15 -0044", "DD FXSYYYY", "-44-06-15"},
                                 {"15, 03", "DD, FXMM", "2031-03-15"},
                                 {"01", "FXDDFX", "2031-06-01"},
                                 {"01", "DDFX", "error 1840"}});
  // These texts depend on their exact length or last character, so they go to the general parser
  // directly and not through the tables.
  DateTimeTexts texts;
  // Under FX even a closing blank counts as text left over, with the same error as "01x" by DD.
  EXPECT_EQ(texts.parse("01 ", "FXDD", LDI_DATE), "error 1830");
  // The length is given as 4 so that the null character belongs to the text; a null at the end is
  // passed over like a blank.
  EXPECT_EQ(texts.parse({"01 \0", 4}, "DD", LDI_DATE), "2031-06-01");
  // One digit and 254 blanks make 255 characters, the longest text that is accepted.
  EXPECT_EQ(texts.parse("1" + std::string(254, ' '), "DD", LDI_DATE), "2031-06-01");
  // At 256 characters the text is refused, although what exceeds the limit is only blanks that
  // would otherwise be skipped.
  EXPECT_EQ(texts.parse("1" + std::string(255, ' '), "DD", LDI_DATE), "error 1877");
}

// A model with a two-digit year also accepts four digits, and the other way round, by a second
// reading with the other width. FX rules the second reading out.
TEST(Parse, TriesAYearOfTheOtherWidthOnce) {
  // "260102" by YYYYMMDD cannot work with 2601 as the year, since only 02 would remain for month
  // and day; with 26 it splits into 26, 01 and 02. If the second reading fails as well, its error
  // is the one reported: "2026-02-32" gives 1847, the error for day 32, and not one for a month of
  // 26.
  expect_in_every_set(LDI_DATE, {{"01-02-2026", "DD-MM-YY", "2026-02-01"},
                                 {"1926-02-01", "RR-MM-DD", "1926-02-01"},
                                 {"260102", "YYYYMMDD", "2026-01-02"},
                                 {"01-02-2026", "FXDD-MM-YY", "error 1830"},
                                 {"2026-02-32", "YY-MM-DD", "error 1847"}});
  // This model compiles to more than a default one may have.
  std::string model = "YY";
  while (model.size() < 200) model += "- ";
  // The loop adds 99 pairs, which makes 200 characters before MM. The single blank of the text has
  // to serve for that whole run of separators, and the year still needs its second reading with
  // four digits.
  EXPECT_EQ(DateTimeTexts().parse("1926 02", model + "MM", LDI_DATE), "1926-02-01");
}

// Minutes, seconds and fraction may be missing at the end of a text, but only as a run from the
// smallest unit up: "10" by HH24:MI:SSXFF is ten o'clock, while "10" by HH24:SS:MI is an error.
TEST(Parse, ReadsTheElementsOfATime) {
  // SSSSS counts from midnight and has to agree with the other elements: 3661 is 01:01:01, so MI
  // may be 01, and 3600 is 01:00:00, so hour, minute or second 02 each get their own error. HH25
  // admits 24:00 but nothing later. A fraction may have a plus but no minus; in "7.-3" by SS.FF-HH
  // the minus is the model's punctuation, the fraction is empty and 3 is the hour.
  expect_in_every_set(LDI_TIME, {{"10", "HH24:MI:SSXFF AM", "10:00:00"},
                                 {"12:15 AM", "HH:MI AM", "00:15:00"},
                                 {"12:15 p.m.", "HH:MI A.M.", "12:15:00"},
                                 {"24:00", "HH25:MI", "24:00:00"},
                                 {"13 PM", "HH25 AM", "13:00:00"},
                                 {"3661 01", "SSSSS MI", "01:01:01"},
                                 {"7.000001", "SSXFF", "00:00:07.000001"},
                                 {"7.12", "SS.FF3", "00:00:07.12"},
                                 {"7.+5", "SSXFF", "00:00:07.5"},
                                 {"7.+123456789", "SSXFF", "00:00:07.123456789"},
                                 {"7 PM 3", "SS.FF AM HH", "15:00:07"},
                                 {"7 3", "SSXFF HH", "03:00:07"},
                                 {"7.3", "SSXFF.HH", "00:00:07.3"},
                                 {"7.-3", "SS.FF-HH", "03:00:07"},
                                 {"07.12", "FXSS.FF3", "error 1862"},
                                 {"07,1", "FXSSXFF1", "error 1861"},
                                 {"7.-5", "SSXFF", "error 1880"},
                                 {"24:30", "HH25:MI", "error 1879"},
                                 {"0", "HH", "error 1849"},
                                 {"3600 02", "SSSSS HH24", "error 1836"},
                                 {"3600 02", "SSSSS MI", "error 1837"},
                                 {"3600 02", "SSSSS SS", "error 1838"},
                                 {"10", "MI HH25", "error 1840"},
                                 {"10:20", "HH24:MI:SSXFF", "10:20:00"},
                                 {"10:20:30", "HH24:MI:SSXFF", "10:20:30"},
                                 {"10", "HH24:SS:MI", "error 1840"},
                                 {"10 01", "MI TZH", "error 1821"},
                                 {"1", "IW", "error 1866"}});
  // In this locale the decimal character is a comma and the group separator is a point, which X
  // and the comma in Y,YYY have to follow.
  DateTimeTexts german("GERMAN_GERMANY.ISO-8859-1");
  expect_values(german, LDI_TIME,
                {{"7,5", "SSXFF", "00:00:07.5"}, {"1/7,5", "MI:SSXFF", "00:01:07.5"}});
  // The comma after the seconds could open a fraction, but a blank and a sign follow it. It has to
  // be given back to the comma of the model, and the fraction stays empty.
  expect_values(german, LDI_TIME_TZ,
                {{"10:00:07, -05:00", "HH24:MI:SSXFF, TZR", "15:00:07 -05:00"}});
  // Run together, numbers are split by the widths of their elements: 30, 000000 and 2024 in the
  // second case. In the third, the year takes 24 and the colon behind it passes for the blank of
  // the model, which leaves 10:12:15.12 for the time.
  expect_values(german, LDI_TIMESTAMP,
                {{"2.019", "Y,YYY.SSSSS", "2019-06-01 00:00:00"},
                 {"300000002024", "SSFF6NYYYY", "2024-06-01 00:00:30"},
                 {"5/3 24:10:12:15:12", "DD/MM/YY HH24:MI:SS:FF2", "2024-03-05 10:12:15.12"},
                 {"5/3 10:12:15:12", "DD/MM/YY HH24:MI:SS:FF2", "error 1861"},  // not in 2010
                 {"10153000000005012024", "HH24MISSFF6DDMMYYYY", "2024-01-05 10:15:30"}});
}

// Expected values show the time in UTC followed by the offset, so 10 o'clock at +05:30 appears as
// 04:30:00 +05:30.
TEST(Parse, ReadsOffsets) {
  in_every_kind_of_set([](DateTimeTexts& texts) {
    // An offset with minutes shows which part comes from the session: with TZH alone, the 30
    // minutes are added and take the sign of the hour, so -07 becomes -07:30 and 10:00 becomes
    // 17:30 in UTC.
    texts.session = zone_of("+05:30");
    // The sign counts even with a zero hour: -00:45 puts 10:00 at 10:45 in UTC. In "10.12305" FF3
    // takes 123 and leaves 05 for TZM; the hour 5 comes from the session, and ten seconds past
    // midnight less 05:05 is 18:55:10 of the day before. FF6 stops after six digits, so a seventh
    // is an error and does not become part of the offset.
    expect_values(texts, LDI_TIME_TZ,
                  {{"10", "HH24 TZH:TZM", "04:30:00 +05:30"},
                   {"10 +07", "HH24 TZH", "02:30:00 +07:30"},
                   {"10 -07", "HH24 TZH", "17:30:00 -07:30"},
                   {"10-30", "HH24TZM", "error 1875"},
                   {"10-07:00", "HH24 TZH:TZM", "17:00:00 -07:00"},
                   {"10 -00:45", "HH24 TZH:TZM", "10:45:00 -00:45"},
                   {"10+02:00", "FXHH24TZH:TZM", "08:00:00 +02:00"},
                   {"10-5", "FXHH24TZH", "error 1862"},
                   {"10Z", "HH24TZH", "10:00:00 +00:00"},
                   {"10 Z", "HH24 TZR", "10:00:00 +00:00"},
                   {"10 -05:30", "HH24 TZR", "15:30:00 -05:30"},
                   {"10+01:15", "FXHH24TZR", "08:45:00 +01:15"},
                   {"10 -5", "HH24 TZR", "15:00:00 -05:00"},
                   {"10 Asia/Tokyo", "HH24 TZR", "01:00:00 +09:00 Asia/Tokyo"},
                   {"10 -0530", "HH24 TZR", "error 1874"},
                   {"10:00.005", "HH24:MI TZR", "error 1861"},
                   {"10:00.5Z", "HH24:MI TZR", "error 1861"},
                   {"10:00.5-02:00", "HH24:MI TZR", "error 1861"},
                   {"10.1234567-02:00", "SS.FF6TZR", "error 1880"},
                   {"10.1234567", "SS.FF6 TZH:TZM", "error 1880"},
                   {"10.12305", "SS.FF3TZM", "18:55:10.123 +05:05"},
                   {"10+02:00", "SSFF3 TZH:TZM", "22:00:10 +02:00"},
                   {"10-02:00", "SSFF3 TZH:TZM", "02:00:10 -02:00"},
                   {"10.123000-02:00", "SS.FF3\"000\"TZR", "02:00:10.123 -02:00"},
                   {"10 16", "HH24 TZH", "error 1874"},
                   {"10 16", "HH24 TZR", "error 1874"},
                   {"10 +02Z", "HH24 TZR", "error 1874"},
                   {"10 +02-", "HH24 TZR", "error 1874"},
                   {"10 T", "HH24 TZH", "error 1858"},
                   {"10 2 Z", "HH24 TZH TZR", "error 1830"},
                   {"10 1:60", "HH24 TZR", "error 1875"},
                   {"10 1:00 CET", "HH24 TZR TZD", "error 1821"},
                   {"10 JST Asia/Tokyo", "HH24 TZD TZR", "01:00:00 +09:00 Asia/Tokyo"},
                   {"10  +01:00", "HH24 TZD TZR", "error 1857"},
                   {"10,  : +05:30", "HH24, TZD : TZR", "04:30:00 +05:30"}});
    // The range is checked after conversion too: 23:00 at -05:00 on the last day of 9999 is 04:00
    // in the year 10000. The last text has 15 digits before its sign, which fit only if YY takes
    // four of them and FF1 takes the 7.
    expect_values(
        texts, LDI_TIMESTAMP_TZ,
        {{"0101260112  +01:00", "DDMMYYHH24MI TZD TZR", "error 1857"},
         {"9999-12-31 23 -05:00", "YYYY-MM-DD HH24 TZR", "error 1841"},
         {"201201051000007-05:00", "YYMMDDHH24MISSFF1TZR", "2012-01-05 15:00:00.7 -05:00"}});
    // With an interval of this type the session has no offset to offer, and the time is taken at
    // +00:00.
    texts.session.type = LDI_YEAR_TO_MONTH;
    expect_values(texts, LDI_TIME_TZ, {{"10", "HH24", "10:00:00 +00:00"}});
  });
}

// A sign after the seconds may belong to the fraction or to the offset. If the model has a zone
// element next, the fraction is left empty and the sign goes to the offset, so "06.+05" by
// SS.FFTZH is six seconds at +05, while "7.+5" by SSXFF alone is a fraction.
TEST(Parse, GivesASignToTheNumberThatItBelongsTo) {
  // One sign covers the whole offset: minutes with a sign of their own are refused, even where it
  // equals that of the hours, as in -05:-30.
  expect_in_every_set(LDI_TIME_TZ, {{"14:05:06 -05:00", "HH24:MI:SS.FF TZR", "19:05:06 -05:00"},
                                    {"14:05:06 -05", "HH24:MI:SS.FF3 TZH", "19:05:06 -05:00"},
                                    {"14:05:06 -05:00", "HH24:MI:SSXFF TZR", "19:05:06 -05:00"},
                                    {"14:05:06. -05", "HH24:MI:SS.FF TZH", "19:05:06 -05:00"},
                                    {"14:05:06.+05", "HH24:MI:SS.FFTZH", "09:05:06 +05:00"},
                                    {"14:05:06.+05:00", "HH24:MI:SS.FFTZR", "09:05:06 +05:00"},
                                    {"14:05:06., -05", "HH24:MI:SS.FF, TZH", "19:05:06 -05:00"},
                                    {"06-12 -05", "SS-FF TZH", "05:00:06.12 -05:00"},
                                    {"10:00-07", "HH24:MITZH", "17:00:00 -07:00"},
                                    {"10:00 -07", "HH24:MITZH", "17:00:00 -07:00"},
                                    {"10 +05:-30", "HH24 TZR", "error 1875"},
                                    {"10 -05:-30", "HH24 TZH:TZM", "error 1875"}});
  // The first minus after JAN matches the model and the second is left to the year. RR takes no
  // such sign, so the number is missing even in "--+24", whereas NYYYY accepts a minus.
  expect_in_every_set(LDI_DATE, {{"02-JAN--", "DD-MON-RR", "error 1858"},
                                 {"02-JAN-+", "DD-MON-RR", "error 1858"},
                                 {"02-JAN--+24", "DD-MON-RR", "error 1858"},
                                 {"-2024", "NYYYY", "-2024-06-01"},
                                 {"02-01 -2024", "DD-MM-NYYYY", "-2024-01-02"}});
}

// A region has no fixed offset: it follows from the local date and time, so it can be found only
// after the other elements are read.
TEST(Parse, PlacesALocalTimeInItsRegion) {
  const char* model = "YYYY-MM-DD HH24:MI TZR TZD";
  in_every_kind_of_set([&](DateTimeTexts& texts) {
    texts.session = zone_of("+01:00 Europe/Paris");
    // July in Paris is at +02:00, hence 10:00 in UTC. 02:30 occurs twice on 27 October 2024;
    // without an abbreviation it is read as standard time, 01:30 in UTC, and CEST selects the
    // earlier one, 00:30. On 31 March 02:30 is skipped and therefore refused, as is an
    // abbreviation that does not apply on the date, such as CET in July.
    expect_values(
        texts, LDI_TIMESTAMP_TZ,
        {{"2024-07-01 12:00", model, "2024-07-01 10:00:00 +02:00 Europe/Paris"},
         {"2024-10-27 02:30 europe/paris", model, "2024-10-27 01:30:00 +01:00 Europe/Paris"},
         {"2024-10-27 02:30 Europe/Paris CEST", model, "2024-10-27 00:30:00 +02:00 Europe/Paris"},
         {"2024-07-01 12:00 Europe/Paris CET", model, "error 1857"},
         {"2024-03-31 02:30 Europe/Paris", model, "error 1878"},
         {"2024-07-01 12:00 Europe/Lutetia", model, "error 1882"}});
    // Values of this type are expected in local time. For the 02:30 at +01:00 the expected minute
    // is 90, that is 30 plus 60, which tells it from the 02:30 an hour earlier. A zone in the text
    // is an error here, though the model may name the element as long as the text leaves it out.
    expect_values(texts, LDI_TIMESTAMP_LTZ,
                  {{"2024-07-01 12:00", model, "2024-07-01 12:00:00 +02:00 Europe/Paris"},
                   {"2024-10-27 02:30", model, "2024-10-27 02:90:00 +01:00 Europe/Paris"},
                   {"2024-07-01 12:00 UTC", model, "error 1821"}});
    // With this option an ambiguous time is an error instead of standard time, unless the text
    // settles it by an abbreviation, as CET does in the last case.
    texts.refuses_ambiguous = true;
    expect_values(texts, LDI_TIMESTAMP_LTZ, {{"2024-10-27 02:30", model, "error 1883"}});
    expect_values(
        texts, LDI_TIMESTAMP_TZ,
        {{"2024-10-27 02:30 Europe/Paris", model, "error 1883"},
         {"2024-10-27 02:30 Europe/Paris CET", model, "2024-10-27 01:30:00 +01:00 Europe/Paris"}});
  });
}

TEST(Parse, TakesWhatIsMissingFromTheReference) {
  DateTimeTexts texts;
  // This is 20:00 in UTC, so at +05:00 it is already 01:00 on 1 January 2050. Both results depend
  // on using that local date: the month becomes January, and RR, now seen from the second half of
  // a century, puts 49 in 2149.
  texts.reference = stored(LDI_TIMESTAMP_TZ, "2049-12-31 20:00:00 +05:00");
  expect_values(texts, LDI_TIMESTAMP,
                {{"9", "DD", "2050-01-09 00:00:00"}, {"49", "RR", "2149-01-01 00:00:00"}});
  // Without a reference only the day can be missing. Year and month have to be in the text, and
  // RRRR needs all four digits since there is no century to complete 24 from.
  texts.reference.reset();
  expect_values(texts, LDI_DATE,
                {{"2024-2", "RRRR-MM", "2024-02-01"},
                 {"24-2", "RRRR-MM", "error 1841"},
                 {"2", "MM", "error 1841"},
                 {"2024", "YYYY", "error 1843"}});
}

TEST(Parse, ConvertsFromTheHandlesCalendar) {
  // Year, month, day and names are those of the handle's calendar, while J counts days
  // independently of it. The weekday is compared with the converted date: 21 Esfand 1402 is a
  // Monday, so "Sun" is refused. Year 9999 of this calendar lies more than 600 years beyond the
  // last Gregorian year allowed.
  DateTimeTexts persian(".AL32UTF8", "Persian");
  expect_values(persian, LDI_DATE,
                {{"2460381", "J", "2024-03-11"},
                 {"2460381 1402-12-21", "J YYYY-MM-DD", "2024-03-11"},
                 {"Mon 21 Esfand 1402", "Dy DD Month YYYY", "2024-03-11"},
                 {"Sun 21 Esfand 1402", "Dy DD Month YYYY", "error 1835"},
                 {"9999-01-01", "YYYY-MM-DD", "error 1841"}});
  // Years count within an era: Heisei 1 is 1989, and the character 元 stands for year 1. Without an
  // era the reference decides, so 6 is 2024. An era also has an end: Showa 64 lasted until 7
  // January 1989, and the 8th is refused.
  DateTimeTexts japanese(".IBM930", "Japanese Imperial");
  expect_values(japanese, LDI_DATE,
                {{"平成01年02月", "EEYY\"年\"MM\"月\"", "1989-02-01"},
                 {"令和元年5月1日", "EEYY\"年\"MM\"月\"DD\"日\"", "2019-05-01"},
                 {"6-3-11", "YYYY-MM-DD", "2024-03-11"},
                 {"2445030", "J", "1982-03-01"},
                 {"S64-01-08", "EYY-MM-DD", "error 1864"},
                 {"X64", "EYY", "error 1865"}});
  DateTimeTexts escaped(".X-JIS-FULLWIDTH-KANA", "Japanese Imperial");
  expect_values(escaped, LDI_DATE, {{"平成01/2月", "EEYY/MONTH", "1989-02-01"}});
  // This calendar has a thirteenth month of five days, or six in a leap year such as 2015, so
  // neither month 13 nor its day 6 may be rejected by Gregorian limits.
  DateTimeTexts ethiopian(".AL32UTF8", "Ethiopian");
  expect_values(ethiopian, LDI_DATE, {{"2015-13-06", "YYYY-MM-DD", "2023-09-11"}});
}

TEST(Parse, ReadsPrintedNamesWhateverTheSort) {
  DateTimeTexts slovak("SLOVAK.ISO-8859-2");
  // Ignoring accents makes "ŠT" equal to the name of Wednesday, but 4 April 2024 is a Thursday.
  // The exact name has to win, or the weekday would contradict the date.
  slovak.set(LX_ITEM_SORT, "BINARY_AI");  // Wednesday is "st"
  expect_values(slovak, LDI_DATE, {{"ŠT 2024-04-04", "DY YYYY-MM-DD", "2024-04-04"}});
  DateTimeTexts turkish("TURKISH.ISO-8859-9");  // Friday is "CUMA"
  // The name of Saturday starts with that of Friday, so the longer match must be taken; otherwise
  // "RTESİ" would remain in the text.
  expect_values(turkish, LDI_DATE, {{"CUMARTESİ 2024-03-09", "DAY YYYY-MM-DD", "2024-03-09"}});
  DateTimeTexts american("AMERICAN.AL32UTF8");
  // Here the language has no dotted capital İ, but the sort treats it as the capital of i, so the
  // name still matches.
  american.set(LX_ITEM_SORT, "TURKISH");
  expect_values(american, LDI_DATE, {{"APRİL", "MONTH", "2031-04-01"}});
  // These sorts ignore the letters of the language.
  DateTimeTexts hebrew("HEBREW.ISO-8859-8");
  hebrew.set(LX_ITEM_SORT, "CODED_THAI");
  expect_values(hebrew, LDI_DATE,
                {{"12 דצמ' 2024", "DD MON YYYY", "2024-12-12"},
                 {"04 ינו' 2021", "DD-MON-YYYY", "2021-01-04"}});
  DateTimeTexts greek("GREEK.ISO-8859-7");
  // The model asks for the full name and the text has the short one, followed by a blank before
  // the slash.
  greek.set(LX_ITEM_SORT, "CODED_JAPANESE");
  expect_values(greek, LDI_DATE, {{"12/ΔΕΚ /2024", "DD/MONTH/YYYY", "2024-12-12"}});
  DateTimeTexts russian("RUSSIAN.IBM866");  // May has three letters in full
  // Because such a sort gives Cyrillic letters no weight, a comparison by it alone would let
  // "ЖЖЖЖЖ" equal a month. It has to remain an error.
  russian.set(LX_ITEM_SORT, "CODED_JAPANESE");
  expect_values(russian, LDI_DATE,
                {{"ЯНВ 01 2024", "MON DD YYYY", "2024-01-01"},
                 {"ЖЖЖЖЖ 01 2024", "MONTH DD YYYY", "error 1843"}});
  DateTimeTexts taisho(".AL32UTF8", "Japanese Imperial");
  taisho.set(LX_ITEM_SORT, "CODED_THAI");
  expect_values(taisho, LDI_DATE, {{"大正 05-03-15", "EE YY-MM-DD", "1916-03-15"}});
  DateTimeTexts persian(".AL32UTF8", "Persian");
  persian.set(LX_ITEM_SORT, "TURKISH_AI");
  expect_values(persian, LDI_DATE, {{"27 FARVARDIN 1403", "DD MONTH YYYY", "2024-04-15"}});
  // This one ignores blanks and punctuation, also within a name.
  DateTimeTexts catalan("CATALAN.ISO-8859-1");
  catalan.set(LX_ITEM_SORT, "MULTILINGUAL");
  expect_values(catalan, LDI_DATE, {{"12-de-setembre-2024", "DD Month YYYY", "2024-09-12"}});
}

// Russian April is "???", as May is in full.
TEST(Parse, ReadsNamesWithoutTheirLettersOnlyIfNoOtherLooksAlike) {
  // The set has no Cyrillic letters, so names consist of question marks and differ only in length.
  // Four of them fit both June and July, and a name that fits two months is refused rather than
  // guessed.
  DateTimeTexts russian("RUSSIAN.US7ASCII");
  expect_values(
      russian, LDI_DATE,
      {{"03-???", "DD-MON", "error 1843"}, {"03 ???? 2024", "DD MONTH YYYY", "error 1843"}});
  // By this sort, runs of question marks of different length compare equal, so the length has to
  // decide: five fit only March.
  russian.set(LX_ITEM_SORT, "MULTILINGUAL");  // which ignores question marks
  expect_values(russian, LDI_DATE,
                {{"????     2024", "MONTH YYYY", "error 1843"},
                 {"?????    2024", "MONTH YYYY", "2024-03-01"}});
  // Only the first letter of this name is missing from the set; the others are enough to tell the
  // month.
  DateTimeTexts turkish("TURKISH.ISO-8859-1");
  expect_values(turkish, LDI_DATE, {{"03 ?UBAT 2024", "DD MONTH YYYY", "2024-02-03"}});
}

TEST(FastParser, HandsOverWhatIsNotPlain) {
  // Besides text and model, each case names the route expected: finished by the fast parser, or
  // begun there and handed to the general one. A hand-over is not an error as such: "01/JAN" and
  // "IX" are valid texts that the fast parser leaves to the other.
  const std::tuple<const char*, const char*, ub1> cases[] = {
      {"  01-JAN-2020 ", "DD-MON-YYYY", LDI_ROUTE_FAST},
      {"Wednesday 1 -january-2,020 a.d.", "DAY DD-MONTH-SY,YYY B.C.", LDI_ROUTE_FAST},
      {"1:2:3.4 PM Asia/Tokyo JST", "HH:MI:SSXFF AM TZR TZD", LDI_ROUTE_FAST},
      {"3-01:30", "SSXFFTZH:TZM", LDI_ROUTE_FAST},
      {"31-APR", "DD-MON", LDI_ROUTE_FAST},  // an error of the completion
      {"01/JAN", "DD-MON", LDI_ROUTE_HANDED_OVER},
      {"01- JAN", "DD-MON", LDI_ROUTE_HANDED_OVER},
      {"01", "FXDD", LDI_ROUTE_HANDED_OVER},
      {"01", "DD HH24", LDI_ROUTE_HANDED_OVER},
      {"01x", "DD", LDI_ROUTE_HANDED_OVER},
      {"0102", "DD\"\"MM", LDI_ROUTE_HANDED_OVER},
      {"400", "DDD", LDI_ROUTE_HANDED_OVER},
      {"IX", "RM", LDI_ROUTE_HANDED_OVER},
      {"+90", "TZH", LDI_ROUTE_HANDED_OVER},
      {"10. 01", "SS.FF TZH", LDI_ROUTE_HANDED_OVER},
      {"+01:00", "TZR", LDI_ROUTE_HANDED_OVER},
      {"10  +01:00", "HH24 TZR TZD", LDI_ROUTE_HANDED_OVER},
      {"  ", "DD", LDI_ROUTE_HANDED_OVER}};
  DateTimeTexts texts;
  for (const auto& [text, model, route] : cases) {
    // C++ does not fix which argument is evaluated first, so the check of the route below relies
    // on parse leaving the route alone.
    EXPECT_EQ(texts.parse_fast(text, model, LDI_TIMESTAMP_TZ),
              texts.parse(text, model, LDI_TIMESTAMP_TZ));
    EXPECT_EQ(texts.route, route) << text << " by " << model;
  }
  // A text over the limit is refused before a route is chosen, so it must not appear in the counts
  // below.
  EXPECT_EQ(texts.parse_fast(std::string(256, ' '), "DD", LDI_DATE), "error 1877");
  std::array<ub4, 3> counts;
  LdiDFSGetStat(texts.context(), counts.data());
  // Five cases above are fast and thirteen are handed over. The calls of parse made for comparison
  // are not counted.
  EXPECT_EQ(counts, (std::array<ub4, 3>{0, 5, 13}));
  LdiDFSResetStat(texts.context());
  LdiDFSGetStat(texts.context(), counts.data());
  EXPECT_EQ(counts, (std::array<ub4, 3>{}));
}

// The set alone does not decide: AL32UTF8 is served for AMERICAN but not for CZECH, whose names
// have letters of several bytes there. A calendar other than the default also leads to the general
// parser, and the value is the same by either route.
TEST(FastParser, ServesOnlySetsThatItCanReadAsBytes) {
  const std::tuple<const char*, const char*, ub1> cases[] = {
      {"AMERICAN.AL32UTF8", "", LDI_ROUTE_FAST},     {"CZECH.ISO-8859-2", "", LDI_ROUTE_FAST},
      {"CZECH.AL32UTF8", "", LDI_ROUTE_GENERAL},     {"AMERICAN.IBM037", "", LDI_ROUTE_GENERAL},
      {"AMERICAN.AL16UTF16", "", LDI_ROUTE_GENERAL}, {"AMERICAN", "Persian", LDI_ROUTE_GENERAL}};
  for (const auto& [locale, calendar, route] : cases) {
    DateTimeTexts texts(locale, calendar);
    EXPECT_EQ(texts.parse_fast("7", "MI", LDI_TIME), "00:07:00");
    EXPECT_EQ(texts.route, route) << locale;
  }
}

TEST(Models, AreNotTakenForLiteralsWhenMemoryRunsOut) {
  const lxhnd handle = *Locale("FRENCH_FRANCE.SHIFT-JIS").handle();
  bool was_refused = true;
  // Each round refuses a later request for memory, until one finishes without reaching the refused
  // request. That covers each point of failure without knowing how many there are.
  for (size_t request = 0; was_refused; ++request) {
    // Made anew in each round, so data loaded in an earlier one cannot spare the call its
    // requests, and made before the allocator, so its own requests are not counted.
    const Locale other;  // whose data lacks the handle's set
    HostAllocator allocator;
    allocator.refuse_request(request);
    LdiFmt model[LDI_MODEL_SIZE];
    ub4 size = 0;
    const ub4 status = LdiParseForOutput(&handle, other.glo(), "DD", 2, model, sizeof model, &size);
    was_refused = allocator.has_refused();
    EXPECT_EQ(status, was_refused ? 600U : 0U);
    if (status == 0) {
      // If the lack of memory were passed over, the letters could end up as literal text with
      // status 0; a successful call must give the element.
      EXPECT_EQ(model[0], LDI_ELEMENT_DD);
    }
  }
}

TEST(FastParser, ReportsALackOfMemory) {
  const Locale locale;
  for_each_allocation_failure([&] {
    LdiParseContext* context = nullptr;
    const ub4 status = LdiParseContextInit(locale.handle(), locale.glo(), &context);
    // Status and pointer have to agree: a context exists exactly when the status is 0, and a
    // failed call leaves the pointer null.
    EXPECT_EQ(status, context != nullptr ? 0U : 1891U);
    // Called after a failure too, so it has to accept a null context.
    LdiParseContextTerm(&context);
    return status == 0;
  });
}

// A text of numbers by its model takes a short way, unless a blank closes it.
TEST(Parse, ReadsPlainNumbersAsItDoesBeforeABlank) {
  // Chosen to vary what the short way has to notice: separators, none at all, a quoted literal, a
  // decimal character, and an offset with or without a minus before it in the model. None has FX,
  // which would make the closing blank an error.
  const std::pair<const char*, LdiDateType> models[] = {{"DD.MM.YYYY HH24:MI:SSXFF", LDI_TIMESTAMP},
                                                        {"YYYYMMDD\"T\"FF3", LDI_TIMESTAMP},
                                                        {"RR-XFF", LDI_TIMESTAMP},
                                                        {"HH25MI", LDI_TIMESTAMP},
                                                        {"HH24:MI:SSXFF TZR", LDI_TIME_TZ},
                                                        {"HH24MITZR", LDI_TIME_TZ},
                                                        {"HH24-MI-TZH:TZM", LDI_TIME_TZ}};
  // The second locale brings a comma as decimal character and a multibyte set.
  for (const char* locale : {".AL32UTF8", "GERMAN_GERMANY.SHIFT-JIS"}) {
    DateTimeTexts texts(locale);
    for (const auto& [model, type] : models) {
      const char* fields = type == LDI_TIMESTAMP ? "2024-11-03 08:09:07.25" : "08:09:07.25 -05:30";
      const std::string printed = texts.print(stored(type, fields), model);
      // Runs up to and including the end, where replace may still insert; there is nothing to
      // overwrite there, so both counts append.
      for (size_t at = 0; at <= printed.size(); ++at) {
        for (const char* other : {"", " ", "-", "0", ".", ","}) {
          // 0 inserts before the position and 1 overwrites a character. From "20241103T250", a
          // minus at position 8 gives "20241103-T250" or "20241103-250"; an empty string deletes
          // the character or leaves the text as printed.
          for (const size_t replaced : {0, 1}) {
            std::string text = printed;
            text.replace(at, replaced, other);
            // No expected values are needed: the blank changes the way taken but not the meaning,
            // so both calls must agree, also on the number of an error.
            EXPECT_EQ(texts.parse(text, model, type), texts.parse(text + " ", model, type))
                << model << ": " << text;
          }
        }
      }
    }
  }
}

}  // namespace
}  // namespace tessel::test
