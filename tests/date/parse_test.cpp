/*
 * Reads dates from text and compares the result, a date or an error written as text, with tables.
 * One large table goes through the full parser in several character sets and then through ldxstd1,
 * which tries a fast path and hands over what it cannot settle. Other tests call the strict and
 * lenient passes one by one, or read single elements with ldxpv, which moves a cursor and a model
 * pointer along together. The rest ask whether a result depends on the reference date and look up
 * weekdays by name. Fields that a text lacks are filled in from the reference, so most expected
 * dates hold for one reference only.
 */
#include <gtest/gtest.h>
#include <tesselcore/text_cursor.h>

#include "support/dates.h"

namespace tessel::test {
namespace {

// The text is a string_view because one row holds a NUL, which would end a plain C string before
// its last blank.
struct Case {
  const char* model;
  std::string_view text;
  const char* expected;  // against a reference of 2031-06-17
};

// A missing year or month comes from the reference, but a missing day is 1 and not 17, and a
// missing time is midnight. Short years are completed from the reference too: "7" for Y keeps 203
// and gives 2037, "5" for YYY keeps 2 and gives 2005. A text may stop before the time but not
// within the date, so "2024-01" for YYYY-MM-DD is error 1840.
const Case kCases[] = {
    // Separators.
    {"YYYY-MM-DD HH24:MI:SS", "2024-01-31 10:20:30", "2024-01-31 10:20:30"},
    {"YYYY-MM-DD", "2024-1-5", "2024-01-05"},
    {"YYYY-MM-DD", " 2024 / 01 . 31  ", "2024-01-31"},
    {"YYYY-MM-DD", {"2024 01 31\0 ", 12}, "2024-01-31"},
    {"DD-MM-SYYYY", "02-01 -2024", "-2024-01-02"},
    {" SYYYY", " -2024", "-2024-06-01"},
    {"DD-MM fm SYYYY", "15-03  -44", "-44-03-15"},
    {"DD-MM fm HH24:MI", "15-03  3:7", "2031-03-15 03:07:00"},
    {"YYYY-MM-DD", "20240131", "2024-01-31"},
    {"YYYY-MM-DD", "2024011", "error 1861"},
    {"YYYY-MM-DD", "2024-01-31 x", "error 1830"},
    {"YYYY-MM-DD", "  ", "error 1840"},
    {"DD-FXMM", "03   04", "2031-04-03"},
    {"DD  MM", "03--04", "2031-04-03"},
    {"DD MM", "03 -04", "2031-04-03"},
    {"DD MM", "03_04", "2031-04-03"},
    {"DD MM", "01 %02", "error 1861"},
    {"DD-MM", "01-_2", "error 1861"},
    {"YYYY\"-\"MM", "2020/01", "error 1861"},
    {"DD \"of\" MM", "3 OF 4", "2031-04-03"},
    {"DD\"th day\"", "03th", "error 1861"},
    {"DD\"x\"MM", "03   y04", "error 1861"},
    {"MONTH\"x\"DD", "JUNE     x03", "2031-06-03"},
    {"MONTH\"-\"NYYYY", "DECEMBER -2024", "2024-12-01"},
    {"DD MON", "03 -JAN", "2031-01-03"},
    {"DD, MM", "03,", "error 1840"},
    // A missing time part.
    {"YYYY-MM-DD HH:MI:SS AM", "2024-01-31", "2024-01-31"},
    {"YYYY-MM-DD HH24:MI:SS", "2024-01-31 10", "2024-01-31 10:00:00"},
    {"YYYY-MM-DD SS:MI", "2024-01-31", "error 1840"},
    {"YYYY-MM-DD", "2024-01", "error 1840"},
    // FX.
    {"FXYYYY-MM-DD", "2024-01-05", "2024-01-05"},
    {"FXYYYY-MM-DD", "2024-1-5", "error 1862"},
    {"FXYYYY-FMMM-DD", "2024-1-5", "2024-01-05"},
    {"FXYYYY-MM", "2024/01", "error 1861"},
    {"FXYYYY--MM", "2024-", "error 1861"},
    {"FXSYYYY", "-0044", "-44-06-01"},
    {"DD-MON FXSYYYY", "15-MAR -0044", "-44-03-15"},
    {"DD-MM fmFXSY,YYY", "15-03 -44", "-44-03-15"},
    // Years.
    {"Y", "7", "2037-06-01"},
    {"YYY", "5", "2005-06-01"},
    {"YY", "99", "2099-06-01"},
    {"YY", "1924", "1924-06-01"},
    {"YY-MM-DD", "1924-01-05", "1924-01-05"},
    {"YY-MM-DD", "2401-05", "error 1861"},
    {"YY-MM-DD", "24-0105", "error 1861"},
    {"YY-MM-DD HH24:MI", "24-01-05 1015", "2024-01-05 10:15:00"},
    {"DD-MON-RR", "01-JAN-50", "1950-01-01"},
    {"DD-MON-RR", "01-jan-1849", "1849-01-01"},
    {"RRRR", "049", "2049-06-01"},
    {"RRRR", "0049", "49-06-01"},
    {"Y,YYY", "2,024", "2024-06-01"},
    {"Y,YYY,MM", "569,5", "569-05-01"},
    {"MM SY,YYY", "03 -4,712", "-4712-03-01"},
    {"MM-SYYYY", "03-44", "44-03-01"},
    {"MM-SYYYY", "03--44", "-44-03-01"},
    {"MM, SYYYY", "03 -44", "44-03-01"},
    {"MM - SYYYY", "03 - -44", "-44-03-01"},
    {"MM\"-\"SYYYY", "03 -44", "-44-03-01"},
    {"YYYY B.C.", "44 b.c.", "-44-06-01"},
    {"YYYY", "-2024", "error 1841"},
    {"YYYY", "0", "error 1841"},
    {"YYYY BC", "4713 BC", "error 1841"},
    {"YYYY", "x", "error 1841"},
    {"YYYY AD", "44 CE", "error 1856"},
    // Months and days.
    {"DD-MON-YYYY", "01-JANUARY-2024", "2024-01-01"},
    {"DD-MONTH-YYYY", "01-Jan-2024", "2024-01-01"},
    {"DD-MM-YYYY", "01-JAN-2024", "2024-01-01"},
    {"DD-MON-YYYY", "08-SEPT-2036", "2036-09-08"},
    {"MON\"T\"HH24", "SEPT10", "2031-09-01 10:00:00"},  // as it is printed
    {"MM DD", "APR 3", "2031-04-03"},
    {"FXMM", "APR", "error 1858"},
    {"FXMONTH", "JAN", "error 1843"},
    {"DD-MM-YYYY", "01-XX-2024", "error 1858"},
    {"DD-MM-YYYY", "01-13-2024", "error 1843"},
    {"DD-RM-YYYY", "01-xii-2024", "2024-12-01"},
    {"DD-RM-YYYY", "01-XIII-2024", "error 1843"},
    {"RM", "7", "error 1843"},
    {"DD-MM-YYYY", "32-01-2024", "error 1847"},
    {"DD-MM-YYYY", "29-02-1900", "error 1839"},
    {"DD-MM-YYYY", "29-02-1500", "1500-02-29"},
    {"YYYY-MM-DD", "1582-10-10", "1582-10-15"},
    {"YYYY DDD", "2024 366", "2024-12-31"},
    {"YYYY DDD", "2023 366", "error 1848"},
    {"J", "5373485", "error 1854"},
    {"EE", "x", "error 1822"},
    // Times.
    {"HH:MI AM", "12:30 AM", "2031-06-01 00:30:00"},
    {"HH:MI P.M.", "1:30 p.m.", "2031-06-01 13:30:00"},
    {"HH AM", "1 XM", "error 1855"},
    {"HH", "13", "error 1849"},
    {"HH24:MI:SS", "23:59:60", "error 1852"},
    {"SSSSS", "86399", "2031-06-01 23:59:59"},
    // Fields that must agree.
    {"J YYYY MM DD Day", "2440588 1970 1 1 thursday", "1970-01-01"},
    {"J YYYY", "2440588 1971", "error 1831"},
    {"DDD MM", "32 1", "error 1833"},
    {"DDD DD", "32 2", "error 1834"},
    {"J DY", "2440588 FRI", "error 1835"},
    {"SSSSS HH24", "3661 2", "error 1836"},
    {"SSSSS MI", "3661 2", "error 1837"},
    {"SSSSS SS", "3661 2", "error 1838"}};

TEST(Parse, ReadsTheSameInEveryKindOfSet) {
  // The sets differ in the bytes of digits and separators, in width and in shift bytes, yet the
  // expected column is the same for each of them.
  for (const char* locale :
       {".US7ASCII", ".AL32UTF8", ".IBM037", ".IBM930", ".UTFE", ".GB18030", ".AL16UTF16"}) {
    DateContext dates(locale);
    for (const Case& c : kCases) {
      EXPECT_EQ(dates.parse(c.text, c.model), c.expected)
          << locale << " " << c.model << " " << c.text;
    }
  }
}

TEST(Parse, TwoDigitYearsStayNearTheReference) {
  DateContext dates;
  // The reference's half of the century decides. From 2049, "49" stays in 2049 and "50" goes back
  // to 1950; from 2050, "50" stays and "49" moves on to 2149.
  dates.reference = date_of("2049-01-01");
  EXPECT_EQ(dates.parse("49", "RR") + " " + dates.parse("50", "RR"), "2049-01-01 1950-01-01");
  dates.reference = date_of("2050-01-01");
  EXPECT_EQ(dates.parse("49", "RRRR") + " " + dates.parse("50", "RRRR"), "2149-01-01 2050-01-01");
}

TEST(Parse, ShiftBytesCountNeitherAsDigitsNorAsLiterals) {
  DateContext dates("JAPANESE_JAPAN.IBM930");
  // IBM930 puts shift bytes around each run of Japanese characters. FX wants exact digits and
  // literals, so counting those bytes would break the match.
  EXPECT_EQ(dates.parse("2024年01月05日", "FXYYYY\"年\"MM\"月\"DD\"日\""), "2024-01-05");
  EXPECT_EQ(dates.parse("0049年1月5日金曜日", "RRRR\"年\"MonthDD\"日\"Day"), "error 1835");
  // The first of the two equal characters is the quoted literal, and the second begins the name of
  // the weekday. The row above differs from this one in the weekday alone.
  EXPECT_EQ(dates.parse("0049年1月5日日曜日", "RRRR\"年\"MonthDD\"日\"Day"), "49-01-05");
  EXPECT_EQ(dates.parse("2024月", "YYYY\"年\""), "error 1861");
}

TEST(Parse, ModesChooseThePassAndHowItFails) {
  DateContext dates;
  const Model model = dates.for_parsing("DD-MM");
  ldxdate date;
  ub4 defaulted = 0;
  sb4 result = 0;
  // An error can arrive in two ways, raised or as the return value. When one is raised, the result
  // still holds the value of an earlier call, so the raised error has to be looked at first. Mode
  // 0 raises, LDX_PARSE_RETURN_ERROR returns the number, and the lenient pass returns -1.
  const auto pass = [&](const char* text, ub4 mode) {
    const int raised = dates.error_of([&] {
      result = ldxstdnew(dates.context(), nullptr, &date, &dates.reference, text, 4, model.data(),
                         mode, &defaulted);
    });
    return raised != 0 ? error_text(raised) : std::to_string(result);
  };
  EXPECT_EQ(pass("0102", 0), "error 1861");
  EXPECT_EQ(pass("0102", LDX_PARSE_RETURN_ERROR), "1861");
  EXPECT_EQ(pass("0113", LDX_PARSE_LENIENT), "-1");
  EXPECT_EQ(pass("0102", LDX_PARSE_LENIENT), "0");
  // The bits tell which fields were filled in. DD-MM lacks the year, hour, minute and second,
  // which makes four bits; HH24:MI below lacks the year, month, day and second, four again.
  EXPECT_EQ(defaulted, 0x39U);
  EXPECT_EQ(ldxsdc(dates.context(), &date, &dates.reference, "12:30", 5,
                   dates.for_parsing("HH24:MI").data()),
            0x27U);

  // Both rows share one model and one reference, as the two flags say, so those arrays need a
  // single entry. The second row fails, and the count of finished rows must be 1 although the
  // error is raised.
  const char* texts[] = {"1-2", "1-x"};
  const size_t lengths[] = {3, 3};
  ldxdate* outputs[] = {&date, &date};
  const ldxdate* reference = &dates.reference;
  const ldxfmt* models = model.data();
  ub4 done;
  EXPECT_EQ(dates.error_of([&] {
    ldxstdarr(dates.context(), outputs, &reference, texts, lengths, 2, &models,
              LDX_ARRAY_ONE_FORMAT | LDX_ARRAY_ONE_REFERENCE, &done);
  }),
            1858);
  EXPECT_EQ(done, 1U);
}

// A text of numbers by its model takes a short way, which the single passes do not have.
TEST(Parse, FindsInPlainNumbersWhatTheGeneralPassesFind) {
  for (const char* calendar : {"", "Japanese Imperial"}) {
    DateContext dates(".SHIFT-JIS", calendar);
    for (const char* model_text :
         {"DD.MM.YYYY HH24:MI", "MM--RR", "YYYYMMDD", "Y,YYY|MI", "SS DD ", "DDD Y"}) {
      const Model model = dates.for_parsing(model_text);
      // Rebuilds the full parse from its passes: strict first, then lenient if that failed. If
      // both fail, the error raised is that of the strict pass, so its number has to be kept while
      // the lenient one runs.
      const auto general = [&](const std::string& text) {
        sb4 strict = 0;
        return dates.date_from([&](ldxdate* date) {
          const auto pass = [&](ub4 mode) {
            return ldxstdnew(dates.context(), nullptr, date, &dates.reference, text.data(),
                             text.size(), model.data(), mode, nullptr);
          };
          strict = pass(LDX_PARSE_RETURN_ERROR);
          if (strict != 0 && pass(LDX_PARSE_LENIENT) != 0) ldxerr(dates.context(), strict);
        });
      };
      const std::string printed = dates.print(date_of("2024-11-03 08:09:07"), model_text);
      // Each position up to and including the end gets an insertion and a replacement. At the end,
      // replace accepts the position and finds nothing to remove; an empty string with a count of
      // 1 deletes a character.
      for (size_t at = 0; at <= printed.size(); ++at) {
        for (const char* other : {"", " ", "-", "9", "."}) {
          for (const size_t replaced : {0, 1}) {
            std::string text = printed;
            text.replace(at, replaced, other);
            EXPECT_EQ(dates.parse(text, model_text), general(text)) << model_text << ": " << text;
          }
        }
      }
    }
  }
}

// Calls ldxstd1 with a parse context that lives as long as the object, so what it holds and counts
// carries over from one text to the next. The DateContext is held by reference and must outlive
// it. Each parse reports the way it took in the public path.
class FastParser {
 public:
  explicit FastParser(DateContext& dates)
      : dates_(dates), names_(ldxx_parse_context_init(dates.context())) {}
  ~FastParser() { ldxx_parse_context_term(&names_); }

  std::string parse(std::string_view text, std::string_view model_text) {
    const Model model = dates_.for_parsing(model_text);
    const ExactBuffer input(dates_.encode(text));
    return dates_.date_from([&](ldxdate* date) {
      ldxstd1(dates_.context(), names_, date, &dates_.reference, input.chars(), input.size(),
              model.data(), &path);
    });
  }
  ldxx_parse_context* names() const { return names_; }

  ub1 path = 0;

 private:
  DateContext& dates_;
  ldxx_parse_context* names_;
};

TEST(FastParse, AgreesWithTheFullParser) {
  for (const char* locale : {".AL32UTF8", ".IBM037"}) {
    DateContext dates(locale);
    FastParser fast(dates);
    for (const Case& c : kCases) {
      EXPECT_EQ(fast.parse(c.text, c.model), c.expected)
          << locale << " " << c.model << " " << c.text;
    }
  }
}

TEST(FastParse, CountsThePathsTaken) {
  DateContext dates;
  FastParser fast(dates);
  // A path tells who gave the answer, not whether it was a date: 31 April is refused on the fast
  // path itself, while month 13, a different separator and an empty text are handed over.
  const std::tuple<const char*, const char*, int> cases[] = {
      {" 1-jAn-2024 1:2 p.m. ", "DD-MON-YYYY HH:MI A.M.", LDX_PATH_FAST},
      {"31-04-2024", "DD-MM-YYYY", LDX_PATH_FAST},
      {"2024-13", "YYYY-MM", LDX_PATH_HANDED_OVER},
      {"2024/12", "YYYY-MM", LDX_PATH_HANDED_OVER},
      {"", "YYYY", LDX_PATH_HANDED_OVER}};
  for (const auto& [text, model, path] : cases) {
    fast.parse(text, model);
    EXPECT_EQ(fast.path, path) << text;
  }
  dates.set(LX_ITEM_CALENDAR, "Persian");
  EXPECT_EQ(fast.parse("1403-01-01", "YYYY-MM-DD"), "2024-03-20");
  ub4 counts[3];
  ldxstd_get_stat(fast.names(), counts);
  // The table gave two fast and three handed over. The text in the Persian calendar adds the one
  // in front.
  EXPECT_EQ(std::vector(counts, counts + 3), (std::vector<ub4>{1, 2, 3}));
  ldxstd_reset_stat(fast.names());
  ldxstd_get_stat(fast.names(), counts);
  EXPECT_EQ(counts[0] + counts[1] + counts[2], 0U);
}

TEST(FastParse, HandsOverAYearWithAnotherGroupSeparator) {
  DateContext dates("GERMAN_GERMANY.ISO-8859-1");
  // The German group separator is a point, so "2.019" is the year 2019 for Y,YYY and not a 2 with
  // a separator after it. The seconds of the day may be missing.
  EXPECT_EQ(FastParser(dates).parse("2.019", "Y,YYY.SSSSS"), "2019-06-01");
}

TEST(FastParse, TakesTheLongestName) {
  DateContext dates("TURKISH_TURKEY.ISO-8859-9");
  FastParser fast(dates);
  // Friday is "Cuma" in Turkish and begins the name of Saturday, "Cumartesi". Taking the shorter
  // name would leave "rtesi" unread.
  EXPECT_EQ(fast.parse("Cumartesi 2024-05-18", "Day YYYY-MM-DD"), "2024-05-18");
  EXPECT_EQ(fast.path, LDX_PATH_FAST);
  DateContext multibyte("TURKISH_TURKEY.AL32UTF8");
  FastParser unready(multibyte);
  EXPECT_EQ(unready.parse("Cumartesi 2024-05-18", "Day YYYY-MM-DD"), "2024-05-18");
  EXPECT_EQ(unready.path, LDX_PATH_FULL);
}

TEST(FastParse, BothParsersReadWhatIsPrintedWhateverTheSort) {
  const char* model = "fmDY DD MONTH YYYY";
  // A sort may make different names look equal. BINARY_AI ignores the accent that tells the Slovak
  // Thursday from Wednesday, and the wrong one would not agree with 4 April 2024. By Turkish rules
  // the capital of "i" has a dot, which changes even the English APRIL.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"SLOVAK.ISO-8859-2", "BINARY_AI", "ŠT 4 APRÍLA 2024"},  // Wednesday is "st"
      {"BULGARIAN.WINDOWS-1251", "CODED_THAI", "ЧТ 4 АПРИЛ 2024"},
      {"AMERICAN.ISO-8859-9", "TURKISH", "THU 4 APRİL 2024"},
      {"TURKISH.ISO-8859-9", "TURKISH_CI", "PER 4 NİSAN 2024"},
      {"AMERICAN.US7ASCII", "TURKISH_AI", "THU 4 APRIL 2024"}};  // the set has no dotted capital
  for (const auto& [locale, sort, text] : cases) {
    DateContext dates(locale);
    dates.set(LX_ITEM_SORT, sort);
    EXPECT_EQ(dates.print(date_of("2024-04-04"), model), text);
    EXPECT_EQ(dates.parse(text, model), "2024-04-04") << text;
    EXPECT_EQ(FastParser(dates).parse(text, model), "2024-04-04") << text;
  }
}

TEST(Dependence, TellsWhetherTheReferenceMatters) {
  // A null text asks about the model alone. The third column names missing fields that are not to
  // count, so DD-MM gives 0 once the year is set aside. YYYY needs this for the month but not for
  // the day, which is 1 whatever the reference. With a text the digits decide: RR depends on the
  // reference for "03" but not for "2003", unless a blank follows.
  const std::tuple<const char*, const char*, ub4, const char*> cases[] = {
      {"DD-MON-YYYY", nullptr, 0, "0"},
      {"DD-MON-YY", nullptr, 0, "1"},
      {"DD-MM", nullptr, LDX_DEFAULTED_YEAR, "0"},
      {"YYYY", nullptr, LDX_DEFAULTED_MONTH, "0"},
      {"J", nullptr, 0, "0"},
      {"WW", nullptr, 0, "error 600"},
      {"DD-MON-RR", "01-JAN-2003", 0, "0"},
      {"DD-MON-RR", "01-JAN-03", 0, "1"},
      {"DD-MON-RR", "01-JAN-2003 ", 0, "1"},
      {"DD-MON-RR", "01-JAN-03  ", 0, "1"},
      {"DD-MMRR", "01-0103", 0, "1"},
      {"DD-RR", "01-2003", 0, "1"},
      {"RR-MON-DD", "2003-JAN-01", 0, "error 1861"},
      {"DD-MON-YYYY", "01-JAN", 0, "error 1840"},
      {"DD-MON-YYYY", "01-JAN-2003  ", 0, "0"},
      {"DD-MON-YYYY", "01-JAN-2003 X", 0, "error 1830"}};
  for (const char* locale : {".US7ASCII", ".AL16UTF16"}) {
    DateContext dates(locale);
    for (const auto& c : cases) {
      const auto [model_text, text, ignored, expected] = c;
      // The compiler for printing also takes elements that cannot be parsed, so WW gets as far as
      // ldxcdc, which refuses it itself.
      const Model model = dates.for_printing(model_text);
      const ExactBuffer input(dates.encode(text != nullptr ? text : ""));
      const char* given = text != nullptr ? input.chars() : nullptr;
      ub4 depends = 0;
      const int error = dates.error_of([&] {
        depends = ldxcdc(dates.context(), given, static_cast<sb4>(input.size()), model.data(),
                         std::get<2>(c));
      });
      EXPECT_EQ(error ? error_text(error) : std::to_string(depends), expected) << model_text;
    }
  }
}

TEST(Dependence, ReadsOneItemAtATime) {
  for (const char* set : {".US7ASCII", ".AL16UTF16"}) {
    DateContext dates(set);
    const Model model = dates.for_parsing("MM.SS-DD");
    const ExactBuffer text(dates.encode("Feb.15-xx"));
    lxmcur cursor;
    lxmcpen(text.data(), text.size(), &cursor, dates.handle(), dates.glo());
    const ldxfmt* item = model.data();
    ub4 mode = LDX_PARSE_LENIENT;
    // Each call takes one element or literal and leaves cursor, item and mode ready for the next.
    // "Feb" is accepted for MM, so the code comes back as that of MON with a flag added to the
    // mode; the point then gives code 0 and value 0, and SS gives 15. The call whose result is
    // dropped reads the hyphen.
    const auto read = [&] {
      ub4 value = 0;
      ub4 code = 0;
      const sb4 result =
          ldxpv(dates.context(), &cursor, text.chars() + text.size(), &item, &value, &mode, &code);
      return std::tuple(result, code, value);
    };
    EXPECT_EQ(read(), std::tuple(0, ub4{LDX_ELEMENT_MON}, 2U)) << set;
    EXPECT_TRUE(mode & LDX_PARSE_MONTH_SUBSTITUTED);
    EXPECT_EQ(read(), std::tuple(0, 0U, 0U));
    EXPECT_EQ(read(), std::tuple(0, ub4{LDX_ELEMENT_SS}, 15U)) << set;
    EXPECT_EQ(LXMCUR_OFFSET(&cursor), dates.encode("Feb.15").size());
    read();
    mode = LDX_PARSE_RETURN_ERROR;
    EXPECT_EQ(std::get<0>(read()), 1858);
  }
}

TEST(Dependence, LeavesTheNextLiteralItsBlanks) {
  DateContext dates;
  // The model has two blank literals with fm between them, and the text has two blanks. If the
  // first literal took both, the second could take the minus for a separator and the year would be
  // 44.
  const Model model = dates.for_parsing(" fm SYYYY");
  const std::string_view text = "  -44";
  lxmcur cursor;
  lxmcpen(text.data(), text.size(), &cursor, dates.handle(), dates.glo());
  ub4 mode = 0;
  ub4 value = 0;
  ub4 code;
  for (const ldxfmt* item = model.data(); *item != LDX_ELEMENT_END;)
    ldxpv(dates.context(), &cursor, text.end(), &item, &value, &mode, &code);
  EXPECT_EQ(static_cast<sb4>(value), -44);
}

TEST(Dependence, ReadsNumbersThatTheParserDoesNot) {
  // The parsing compiler refuses such elements, so the models are compiled for printing and given
  // to ldxpv directly. After an error the value must still be the 0 it started with.
  const std::tuple<const char*, std::string_view, sb4, ub4> cases[] = {
      {"WW", "12", 0, 12},   {"Q", "3", 0, 3},     {"IYYY", "2024", 0, 2024}, {"Q", "5", 1842, 0},
      {"IW", "54", 1860, 0}, {"DD", "%", 1858, 0}, {"YEAR", "one", 1820, 0}};
  DateContext dates;
  for (const auto& [element, text, expected_result, expected_value] : cases) {
    const Model model = dates.for_printing(element);
    const ldxfmt* item = model.data();
    lxmcur cursor;
    lxmcpen(text.data(), text.size(), &cursor, dates.handle(), dates.glo());
    ub4 mode = LDX_PARSE_RETURN_ERROR;
    ub4 value = 0;
    ub4 code;
    const sb4 result = ldxpv(dates.context(), &cursor, text.end(), &item, &value, &mode, &code);
    EXPECT_EQ(std::pair(result, value), std::pair(expected_result, expected_value)) << element;
  }
}

// The second sort ignores the letters of six languages.
TEST(Weekdays, AreFoundByEitherNameWhateverTheSort) {
  for (const std::string& language : all_names(LX_ITEM_LANGUAGE_NAME)) {
    for (const char* set : {"", ".AL16UTF16"}) {
      for (const char* sort : {"BINARY_AI", "CODED_JAPANESE"}) {
        DateContext dates(language + "_AMERICA" + set);
        dates.set(LX_ITEM_SORT, sort);
        for (sb1 day = 1; day <= 7; ++day) {
          // DAY is filled with blanks to the longest name and in capitals, so the lookup also
          // meets trailing blanks and another case.
          for (const char* model : {"DAY", "Dy"}) {
            const std::string name = dates.print({2024, 9, day}, model);  // from a Sunday
            const ExactBuffer text(dates.encode(name));
            ub4 weekday = 0;
            // The error itself is dropped. It leaves the weekday at 0, which is no day from 1 to
            // 7, so the check below fails.
            dates.error_of([&] { weekday = ldxdyn(dates.context(), text.data(), text.size(), 0); });
            EXPECT_EQ(weekday, static_cast<ub4>(day)) << language << set << sort << ": " << name;
          }
        }
      }
    }
  }
}

}  // namespace
}  // namespace tessel::test
