// Texts that people type for a model, rather than what it prints. Each reads as what it says, or is
// refused.
#include <tesselcore/text_cursor.h>

#include "sets.h"

namespace tessel::test {
namespace {

// ---- The readers of a date and a time -----------------------------------------------------------

// What a caller makes of the items that it reads one by one.
class Collected {
 public:
  // Goes by the code that the reader reports, not by the model. For four digits under RR the
  // reader has to report a four-digit code, or 2001 would become 3901 here. Two digits below 50
  // belong to the 2000s, so 49 is 2049 and 50 is 1950. Codes not listed change nothing.
  void add(int code, int value) {
    switch (code) {
      case LDX_ELEMENT_YY:
      case LDX_ELEMENT_RR: date_.year = static_cast<sb2>(value + (value < 50 ? 2000 : 1900)); break;
      case LDX_ELEMENT_YYYY:
      case LDX_ELEMENT_RRRR:
      case LDX_ELEMENT_SYYYY: date_.year = static_cast<sb2>(value); break;
      case LDX_ELEMENT_MM:
      case LDX_ELEMENT_MON: date_.month = static_cast<sb1>(value); break;
      case LDX_ELEMENT_DD: date_.day = static_cast<sb1>(value); break;
      case LDX_ELEMENT_HH24: date_.hour = static_cast<ub1>(value); break;
      case LDX_ELEMENT_MI: date_.minute = static_cast<ub1>(value); break;
      case LDX_ELEMENT_SS: date_.second = static_cast<ub1>(value); break;
      default: break;
    }
  }
  std::string text() const { return date_text(date_); }

 private:
  // Fields that a text leaves out keep these values, the same that the other readers fill in, so
  // one expected result can serve all six.
  ldxdate date_ = date_of("2031-06-01");
};

class Readers {
 public:
  // Runs before the members are destroyed, so the context that `names_` was made with still
  // exists.
  ~Readers() { ldxx_parse_context_term(&names_); }

  // Gives the results in the order of Row::expected. The first three readers take a model compiled
  // for dates, the last three one compiled for timestamps. The third and the sixth read item by
  // item through by_item().
  std::array<std::string, 6> read(std::string_view text, const char* model) {
    const ExactBuffer input(text);
    const Model for_date = dates_.for_parsing(model);
    const Model for_timestamp = texts_.for_printing(model);
    return {
        dates_.parse(text, model),
        dates_.date_from([&](ldxdate* date) {
          ub1 path;
          ldxstd1(dates_.context(), names_, date, &dates_.reference, input.chars(), input.size(),
                  for_date.data(), &path);
        }),
        by_item(input, for_date.data(),
                [&, mode = ub4{LDX_PARSE_LENIENT | LDX_PARSE_SEPARATED}](
                    lxmcur& at, const char* end, const ub1*& item, sb4& value, ub4& code) mutable {
                  // The reader returns an unsigned number, and the cast below restores a negative
                  // year such as -44. `mode` belongs to the lambda, so what one item leaves in it
                  // reaches the next.
                  ub4 number = 0;
                  const sb4 failure =
                      ldxpv(dates_.context(), &at, end, &item, &number, &mode, &code);
                  value = static_cast<sb4>(number);
                  return failure == 0;
                }),
        texts_.parse(text, model, LDI_TIMESTAMP),
        texts_.parse_fast(text, model, LDI_TIMESTAMP),
        by_item(input, for_timestamp.data(),
                [&, state = ub4{LDI_PARSE_LENIENT}](lxmcur& at, const char* end, const ub1*& token,
                                                    sb4& value, ub4& code) mutable {
                  // `state` is kept from item to item in the same way as `mode` above.
                  return LdiGetFormatItem(texts_.handle(), texts_.glo(), &at, end, &token, &state,
                                          &value, &code) == 0;
                })};
  }

 private:
  // Reads items until the model or the text ends. Text left over is an error, but a model left
  // over is not: "2001-02" by YYYY-MM-DD gives 2001-02-01 here, while the readers of a whole text
  // refuse it.
  template <typename ReadItem>
  std::string by_item(const ExactBuffer& text, const ub1* item, ReadItem read_item) {
    Collected fields;
    lxmcur cursor;
    lxmcpen(text.data(), text.size(), &cursor, texts_.handle(), texts_.glo());
    while (*item != LDX_ELEMENT_END && LXMCUR_OFFSET(&cursor) < text.size()) {
      sb4 value = 0;
      ub4 code = 0;
      // The cursor and the item are passed by reference. The call has to move them on, or the loop
      // would not end.
      if (!read_item(cursor, text.chars() + text.size(), item, value, code)) return "error";
      fields.add(static_cast<int>(code), value);
    }
    return LXMCUR_OFFSET(&cursor) < text.size() ? "error" : fields.text();
  }

  DateContext dates_;
  DateTimeTexts texts_;
  ldxx_parse_context* names_ = ldxx_parse_context_init(dates_.context());
};

// The first result of a row must be given, since there is no earlier one to take over. A row with
// a single result leaves the other five null and so expects it of all readers.
struct Row {
  const char* model;
  const char* text;
  // By ldxstd(), ldxstd1() and ldxpv(), then by LdiDateFromString(), LdiDateFromString1() and
  // LdiGetFormatItem(). One without a result has that of the reader before it.
  std::array<const char*, 6> expected;
};

// Widths decide where digits run on: "070201121015" splits into 07 02 01 12 10 15, but "20070201"
// by YYMMDDHH24 into 20 07 02 01. A dash is a sign or a separator depending on the model:
// "07/-0044" by "MI, SYYYY" gives the year -44, while the two dashes of "MI--SYYYY" use up both in
// "07--0044" and leave 44. Two digits for YYYY stay as they are in "12-31-99", the year 99, but
// become 2024 in the timestamp readers' "240115 1230".
const Row kRows[] = {
    // Four digits by themselves are the year, whatever the text leaves out. A caller that reads
    // item by item finds that something is missing by itself.
    {"DD.MM.RR HH24:MI:SS", "04.02.2007", {"2007-02-04"}},
    {"DD.MM.YY HH24:MI:SS", "4/2/2007 9:30", {"2007-02-04 09:30:00"}},
    {"DD.MM.RR HH24:MI:SS", "04.02.1812 09", {"1812-02-04 09:00:00"}},
    {"YYYY-MM-DD", "2001-02", {"error", nullptr, "2001-02-01", "error", nullptr, "2001-02-01"}},
    {"RR-MM-DD", "2001-02", {"error", nullptr, "2001-02-01", "error", nullptr, "2001-02-01"}},
    // Digits that run on end with the date, or go by the widths in the model.
    {"YYYY-MM-DD HH24:MI", "20240115 1230", {"2024-01-15 12:30:00"}},
    {"RR-MM-DD HH24:MI", "20070201", {"2007-02-01"}},
    {"RR-MM-DD HH24:MI", "070201 0120", {"2007-02-01 01:20:00"}},
    {"DD.MM.RR HH24:MI:SS", "04022007 0930", {"2007-02-04 09:30:00"}},
    {"RR-MM-DD HH24:MI:SS", "070201121015", {"2007-02-01 12:10:15"}},
    {"RR-MM-DD HH24:MI:SS", "202401151330", {"2024-01-15 13:30:00"}},
    {"YYMMDDHH24", "20070201", {"2020-07-02 01:00:00"}},  // as it is printed
    {"SYYYYMMDDHH24", "-0044031510", {"-44-03-15 10:00:00"}},
    {"MMDDSYYYYHH24", "0315-004410", {"-44-03-15 10:00:00"}},
    {"DDMM\"20\"YY HH24:MI", "05032024 09:30", {"2024-03-05 09:30:00"}},
    {"YYYY-MM-DD HH24:MI",
     "240115 1230",  // DATE takes no two digits for YYYY here
     {"error", nullptr, nullptr, "2024-01-15 12:30:00"}},
    {"YYYYMMDDHH24MISS", "200305 10", {"error", nullptr, nullptr, "2020-03-05 10:00:00"}},
    {"YYYYMMDD\"T\"HH24MISS", "200305T10", {"error", nullptr, nullptr, "2020-03-05 10:00:00"}},
    {"MM-DD-YYYY", "12-31-99", {"99-12-31"}},
    {"DD/MM/YYYY", "0102 2026", {"2026-02-01"}},
    {"DD.MM.RR HH24:MI:SS", "0402070930", {"2007-02-04 09:30:00"}},
    // Separators.
    {"DD, MM-YYYY", "04 / 02.2007", {"2007-02-04"}},
    {"MI, SYYYY", "07/-0044", {"-44-06-01 00:07:00"}},
    {"MI--SYYYY", "07--0044", {"44-06-01 00:07:00"}},
    {"YYYY-MM-DD HH24:MI:SS", "2024-01-15-12-30-05", {"2024-01-15 12:30:05"}},
    {"YYYY-MM-DD HH24:MI:SS", "2024:01:15 12:30:05", {"2024-01-15 12:30:05"}},
    {"DD/MM/YYYY HH24:MI", "15/01/2024:12:30", {"2024-01-15 12:30:00"}},
    {"DD-MON-YY HH24:MI:SS", "05 MAR 24:10:30:15", {"2024-03-05 10:30:15"}},
    {"YYYY MM DD HH24.MI.SS", "2024 03 05:10:30:15", {"2024-03-05 10:30:15"}},
    {"YYYY-MM-DD HH24:MI", "2024-01-15T12:30", {"error"}},
    // An offset is no minute and no second.
    {"YYYY-MM-DD HH24:MI:SS", "2024-01-15 12:30+02", {"error"}},
    {"YYYY-MM-DD HH24:MI:SS",
     "2024-01-15 12:30-05",  // a single item does not tell the time's other separators
     {"error", nullptr, "2024-01-15 12:30:05", "error", nullptr, "2024-01-15 12:30:05"}},
    {"YYYY-MM-DD HH24:MI:SS", "2024-01-15 12 +02:00", {"error"}},
    {"YYYY-MM-DD HH24:MI", "2024-01-15 12-0500", {"error"}},
    {"YYYY-MM-DD HH24:MI", "2024-01-15+02:00", {"error"}},  // as XML has dates
    {"YYYY-MM-DD HH24:MI", "2024-01-15-02:00", {"2024-01-15 02:00:00"}}};

TEST(TypedText, ReadsAlikeByEveryReader) {
  Readers readers;
  for (const auto& [model, text, expected] : kRows) {
    const char* result = nullptr;
    const std::array<std::string, 6> results = readers.read(text, model);
    for (size_t i = 0; i < results.size(); ++i) {
      // Null keeps the result of the reader before it, so this has to go through the readers in
      // order.
      if (expected[i] != nullptr) result = expected[i];
      // Readers may refuse the same text with different errors, so the number is dropped.
      std::string read = results[i].starts_with("error") ? "error" : results[i];
      // Cuts the nine characters of a midnight, which lets the rows give a date alone.
      if (read.ends_with(" 00:00:00")) read.resize(read.size() - 9);
      EXPECT_EQ(read, result) << text << " by " << model << ", reader " << i;
    }
  }
}

// The day part comes before the hour in these texts, so it has to be remembered until the hour is
// read: 3 then becomes 15. The first text goes by the territory's default format, and the other
// two take their date from the defaults.
TEST(TypedText, NeedsNoBlankAfterTheDayPart) {
  DateTimeTexts taiwan("TRADITIONAL CHINESE_TAIWAN.AL32UTF8");
  DateTimeTexts american;
  DateContext dates("JAPANESE.AL32UTF8");
  EXPECT_EQ(taiwan.parse("2024/3/5 下午3:30:09", "", LDI_TIMESTAMP), "2024-03-05 15:30:09");
  EXPECT_EQ(american.parse("PM3:30", "AM HH:MI", LDI_TIMESTAMP), "2031-06-01 15:30:00");
  EXPECT_EQ(dates.parse("午後3:30", "AM HH:MI"), "2031-06-01 15:30:00");
}

// Digits that belong to several numbers of the model, but not together.
TEST(TypedText, IsNotTakenApart) {
  // Each text could be cut into numbers that fit the model but that nobody meant: "2001-03-05" by
  // DD.MM.RR as day 20, month 01 and year 03, or "20010305" by DD.MM.YYYY as 20 January 305.
  // "2024111" could be 1 November or 11 January. An error is the required answer, not a likely
  // guess.
  const std::pair<const char*, const char*> cases[] = {
      {"DD.MM.RR HH24:MI:SS", "2001-03-05"},
      {"YYYY-MM-DD HH24:MI:SS", "05.03.2001"},
      {"YYYY-MM-DD HH24:MI:SS", "25 May 2019"},
      {"YYYYMMDDHH24", "05 03 2001"},
      {"DD.MM.YYYY", "20010305"},       // no day in the year 305
      {"DD MONTH YYYY", "March 1987"},  // has no day 19
      {"HH24:MI:SS DD/MM/RR", "08:12 02/02/2023"},
      {"HH24:MI:SS DD/MM/RR", "2001/03/05 12:10"},
      {"DD.MM.YYYY HH24:MI", "25.12.201910:30"},
      {"YY-MM-DD", "24-0105"},
      {"YYYYMMDD", "2024111"},
      {"DD.MM.RR HH24:MI:SS", "10:30 05/03/24"},
      {"DD.MM.RR HH24:MI:SS", "10:30:15 05/03/24"},
      {"DD.MM.YYYY HH24:MI", "05.03. 10:30"},  // not in the year 10
      {"DD-MON-YY HH24:MI:SS", "05 MAR 10:12:15:"},
      {"DD.MM.RR HH24:MI:SS", "050320011230"}};  // in 2001, or at 01:12:30 in 2020
  Readers readers;
  for (const auto& [model, text] : cases) {
    const std::array<std::string, 6> results = readers.read(text, model);
    // The readers at 2 and 5 see one item at a time and cannot judge the text as a whole, so their
    // results are not checked.
    for (const size_t of_whole_text : {0, 1, 3, 4}) {
      EXPECT_TRUE(results[of_whole_text].starts_with("error"))
          << text << " by " << model << ": " << results[of_whole_text];
    }
  }
}

// ---- Zones --------------------------------------------------------------------------------------

TEST(TypedText, TakesNoOffsetForAFraction) {
  // What a dash means depends on the separators before it. After 12-30-05 it is one more
  // separator, and 123 is the fraction. After 12:30:05 it begins an offset, for which this model
  // has no place, so -05 must not become a fraction of .05. The model's comma accepts a full stop.
  DateTimeTexts texts;
  const auto read = [&](std::string_view text) {
    return texts.parse(text, "YYYY-MM-DD HH24:MI:SS,FF3", LDI_TIMESTAMP);
  };
  EXPECT_EQ(read("2024-01-15 12:30:05.123"), "2024-01-15 12:30:05.123");
  EXPECT_EQ(read("2024-01-15 12-30-05-123"), "2024-01-15 12:30:05.123");
  EXPECT_EQ(read("2024-01-15 12:30:05-05"), "error 1830");
  EXPECT_EQ(read("2024-01-15 12:30:05+02"), "error 1830");
}

TEST(TypedText, KeepsTheSignOfAnOffset) {
  constexpr const char* kModel = "DD.MM.YYYY HH24:MI:SSXFF TZR";
  // The expected clock is in UTC: 16:45:30 at -05:00 is 21:45:30, and a date alone at +02:00 is
  // 22:00 on the day before. In "16-05:00" the dash already belongs to the offset, so the minutes
  // are missing and count as 0. With a dash before TZR in the model, "--05:00" has a separator and
  // a sign, and a single dash is still the sign. The typographic minus is not accepted as one.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"05.03.2024 16:45:30-05:00", kModel, "2024-03-05 21:45:30 -05:00"},
      {"05.03.2024 16:45:30.123456-05:00", kModel, "2024-03-05 21:45:30.123456 -05:00"},
      {"05.03.2024 16:45 +02:00", kModel, "2024-03-05 14:45:00 +02:00"},
      {"05.03.2024 16:45-05", kModel, "2024-03-05 21:45:00 -05:00"},
      {"05.03.2024 16-45-30-05:00", kModel, "2024-03-05 21:45:30 -05:00"},
      {"05.03.2024+02:00", kModel, "2024-03-04 22:00:00 +02:00"},
      {"24.3.5-12:00AM", "RR.MM.DD AM HH:MI:SSXFF TZR", "error 1855"},  // in another place
      {"05.03.2024 16-05:00", kModel, "2024-03-05 21:00:00 -05:00"},
      {"05.03.2024 16-05-10", kModel, "error 1840"},
      {"05.03.2024 16:45:30 - 05:00", kModel, "error 1861"},
      {"05.03.2024 16:45:30 −05:00", kModel, "error 1882"},
      {"05.03.2024 16:45:30 −05:00", "DD.MM.YYYY HH24:MI:SS TZH:TZM", "error 1858"},
      {"05.03.2024 16:45:30,5", kModel, "error 1861"},  // the decimal character is a full stop
      {"05.03.2024 16:45:30.5", "DD.MM.YYYY HH24:MI:SS TZH", "error 1861"},
      {"05.03.2024 164505", "DD.MM.YYYY HH24:MI TZH:TZM", "error 1861"},
      {"16:45--05:00 05.03.2024", "HH24:MI-TZR DD.MM.YYYY", "2024-03-05 21:45:00 -05:00"},
      {"05.03.2024 16:45-05:00", "DD.MM.YYYY HH24:MI-TZR", "2024-03-05 21:45:00 -05:00"}};
  DateTimeTexts texts("AMERICAN_AMERICA.AL32UTF8");
  for (const auto& [text, model, expected] : cases) {
    // Both parsers must agree even on the number of the error, which kRows does not compare.
    EXPECT_EQ(texts.parse(text, model, LDI_TIMESTAMP_TZ), expected) << text << " by " << model;
    EXPECT_EQ(texts.parse_fast(text, model, LDI_TIMESTAMP_TZ), expected) << text << " by " << model;
  }
}

// ---- Default formats ----------------------------------------------------------------------------

// What a person types for a default format is what another model prints.
class DefaultFormat {
 public:
  // `item` has to name the default format of `type`. The format is used here to derive what is
  // typed, while parsing with an empty model picks the default by type. `texts` is held by
  // reference and must outlive this object.
  DefaultFormat(DateTimeTexts& texts, LdiDateType type, ub4 item)
      : texts_(texts), type_(type), model_(texts.item(item)) {}

  // Types the date with the year as in the format and then with four digits. Each is followed by a
  // time that grows by one element, and the expected fields hold just what has been typed so far.
  void read(const std::string& day) {
    // "DD-MON-RR HH.MI.SSXFF AM" gives "DD-MON-RR". Where the day part comes first, the cut is
    // made before it. A format without a time is taken whole, since find() then returns npos.
    const std::string date = model_.substr(0, model_.find(begins_in_meridian() ? " AM" : " HH"));
    std::string full = date;
    // npos is the largest value, so min() picks whichever of RR and YY is there. The date must
    // have one of them, or replace() would throw. "DD-MON-RR" becomes "DD-MON-YYYY".
    full.replace(std::min(date.find("RR"), date.find("YY")), 2, "YYYY");
    for (const std::string& typed : {date, full}) {
      // A date has neither a time nor a zone to add.
      if (type_ == LDI_DATE) {
        expect(typed, day);
        continue;
      }
      expect_with_zones(typed, "", day + " 00:00:00");
      expect_with_zones(typed, " HH24", day + " 09:00:00");
      expect_with_zones(typed, " HH24:MI", day + " 09:05:00");
      expect_with_zones(typed, " HH24:MI:SS", day + " 09:05:07");
      expect_with_zones(typed, " HH24:MI:SSXFF3", day + " 09:05:07.25");
    }
  }

 private:
  // Also false for a format without AM, as npos is not less than any position.
  bool begins_in_meridian() const { return model_.find("AM") < model_.find("HH"); }

  void expect_with_zones(const std::string& date, const std::string& time,
                         const std::string& fields) {
    // A text may lack the zone's name only if it has the fraction.
    const bool has_fraction = time.ends_with("FF3");
    // The times typed here are on the 24-hour clock and have no day part, which such a format
    // expects before the hour.
    const bool lacks_meridian = begins_in_meridian() && !time.empty();
    // Set before each expect() that depends on it. It permits a refusal, not a wrong reading.
    may_refuse_ = lacks_meridian || (type_ == LDI_TIMESTAMP_TZ && !has_fraction);
    // No zone is typed here, so the value must come back with the offset +00:00.
    expect(date + time, type_ == LDI_TIMESTAMP_TZ ? fields + " +00:00" : fields);
    // An offset right after a date alone is not tried.
    if (type_ != LDI_TIMESTAMP_TZ || time.empty()) return;
    // From here on the text has an offset, so a missing zone is no longer an excuse to refuse it.
    may_refuse_ = lacks_meridian;
    // Printing turns the UTC fields into local time: 09:05 is typed as "04:05-05:00" here, without
    // a blank, and as "11:05 +02:00" below.
    expect(date + time + "TZH:TZM", fields + " -05:00");
    expect(date + time + " TZH:TZM", fields + " +02:00");
  }

  // Prints the value by the typed model, then reads the text with an empty model, that is by the
  // default format. Both parsers have to return the value.
  void expect(const std::string& typed, const std::string& fields) {
    const LdiDate value = stored(type_, fields);
    const std::string text = texts_.print(value, typed);
    for (const std::string& read :
         {texts_.parse(text, "", type_), texts_.parse_fast(text, "", type_)}) {
      if (may_refuse_ && read.starts_with("error")) continue;
      EXPECT_EQ(read, stored_fields(value)) << text << " by " << model_;
    }
  }

  DateTimeTexts& texts_;
  LdiDateType type_;
  std::string model_;
  // Stays false for LDI_DATE, which does not go through expect_with_zones(), so a typed date may
  // not be refused.
  bool may_refuse_ = false;
};

TEST(TypedText, IsReadByEveryTerritorysDefaultFormats) {
  for (const std::string& territory : all_names(LX_ITEM_TERRITORY)) {
    DateTimeTexts texts("AMERICAN_" + territory + ".AL32UTF8");
    DefaultFormat date(texts, LDI_DATE, LX_ITEM_TERRITORY_DATE_FORMAT);
    DefaultFormat timestamp(texts, LDI_TIMESTAMP, LX_ITEM_TERRITORY_TIMESTAMP_FORMAT);
    DefaultFormat with_zone(texts, LDI_TIMESTAMP_TZ, LX_ITEM_TERRITORY_TIMESTAMP_TZ_FORMAT);
    // In 01-02-04 each number could be the year, the month or the day. A mix-up would then give a
    // valid but wrong date instead of an error, and the comparison finds it.
    for (const char* day : {"2001-02-04", "2012-12-11", "2024-11-23"}) {
      date.read(day);
      timestamp.read(day);
      with_zone.read(day);
    }
  }
}

// The year without its century, month and day of "2024-11-23 09:05:00", in order of size.
std::array<int, 3> date_numbers(const std::string& fields) {
  // If sscanf() finds no date, the zeros remain, and they match none of the days tested.
  int year = 0;
  int month = 0;
  int day = 0;
  std::sscanf(fields.c_str(), "%d-%d-%d", &year, &month, &day);
  // Dropping the century lets a two-digit year match a four-digit one: 2001-03-05 gives 1, 3 and
  // 5, whichever century was read.
  std::array<int, 3> numbers = {year % 100, month, day};
  std::ranges::sort(numbers);
  return numbers;
}

// Only their order is a matter of the model.
TEST(TypedText, KeepsItsNumbersUnderEveryTerritorysDefaultFormats) {
  for (const std::string& territory : all_names(LX_ITEM_TERRITORY)) {
    DateTimeTexts texts("AMERICAN_" + territory + ".AL32UTF8");
    for (const char* day : {"2001-03-05", "2012-12-11", "2024-11-23"}) {
      for (const char* form : {"YYYY-MM-DD", "YYYYMMDD", "DD.MM.YYYY", "MM/DD/YY",
                               "fmDD Month YYYY", "YYYY-MM-DD HH24:MI:SS", "DD/MM/YYYY HH24:MI"}) {
        // The text is printed in a form that need not be the territory's, and then read by the
        // default format of each type.
        const std::string text = texts.print(stored(LDI_DATE, day), form);
        for (const LdiDateType type : {LDI_DATE, LDI_TIMESTAMP, LDI_TIMESTAMP_TZ}) {
          for (const std::string& read :
               {texts.parse(text, "", type), texts.parse_fast(text, "", type)}) {
            // Refusing a foreign form is allowed. Reading it with other numbers is not.
            if (read.starts_with("error")) continue;
            // Sorting makes 5 March and 3 May of 2001 equal, since a territory may put either
            // number first. "20010305" taken as 20, 01 and 03 would give 1, 3 and 20 and fail.
            EXPECT_EQ(date_numbers(read), date_numbers(day))
                << text << " in " << territory << ": " << read;
          }
        }
      }
    }
  }
}

}  // namespace
}  // namespace tessel::test
