// The shipped languages, territories, calendars and zones, through printing and parsing.
#include <cctz/time_zone.h>
#include <tesselcore/calendar.h>
#include <tesselcore/timezone.h>

#include "sets.h"
#include "support/peer_zone.h"

namespace tessel::test {
namespace {

// Both parsers must give back the value that was printed. The value may therefore hold nothing
// that the model leaves out, unless it equals what parsing fills in: a model without seconds needs
// a value with 0 seconds.
void expect_round_trip(DateTimeTexts& texts, const LdiDate& value, const std::string& model) {
  const std::string text = texts.print(value, model);
  EXPECT_EQ(texts.parse(text, model, value.type), stored_fields(value)) << model << ": " << text;
  EXPECT_EQ(texts.parse_fast(text, model, value.type), stored_fields(value))
      << model << ": " << text;

  // The size that LdiMaxSize() promises must be enough for the same text.
  sb4 size = 0;
  const Model tokens = texts.for_printing(model);
  // An empty model goes in as null, which leaves the choice of the format to the type and the
  // defaults.
  EXPECT_EQ(LdiMaxSize(texts.handle(), texts.glo(), model.empty() ? nullptr : tokens.data(),
                       value.type, &texts.defaults, &size),
            0U);
  EXPECT_EQ(texts.print(value, model, size), text) << model;
}

TEST(RoundTrip, EveryTerritorysDefaultFormats) {
  // The hours 15 and 0 become 03 and 12 on a twelve-hour clock, so they come back only if the day
  // part is printed and read as well.
  const LdiDate values[] = {stored(LDI_DATE, "2024-11-23"),
                            stored(LDI_TIME, "15:04:05.25"),
                            stored(LDI_TIME_TZ, "15:04:05.25 -03:30"),
                            stored(LDI_TIMESTAMP, "2024-11-23 15:04:05.25"),
                            stored(LDI_TIMESTAMP_LTZ, "2024-11-23 00:04:05"),
                            stored(LDI_TIMESTAMP_TZ, "2024-11-23 15:04:05.25 +01:00 Europe/Paris")};
  for (const std::string& territory : all_names(LX_ITEM_TERRITORY)) {
    for (const char* set : {".AL32UTF8", ".AL16UTF16", ".US7ASCII", ".IBM037"}) {
      SCOPED_TRACE(territory + set);
      // This compiles all five with LdiParseForInput().
      DateTimeTexts texts("AMERICAN_" + territory + set);
      for (const LdiDate& value : values) expect_round_trip(texts, value, "");
    }
    DateTimeTexts texts("AMERICAN_" + territory + ".AL32UTF8");
    // The seconds are 0, so that the value survives a time format that shows none.
    for (const char* model : {"DL TS", "DS TS"}) {
      expect_round_trip(texts, stored(LDI_TIMESTAMP, "2024-11-23 15:04:00"), model);
    }
    // Without fraction digits the values must have no fraction, and the parsers must accept a text
    // that ends at the seconds.
    texts.precision = 0;
    expect_round_trip(texts, stored(LDI_TIME, "15:04:05"), "");
    expect_round_trip(texts, stored(LDI_TIMESTAMP, "2024-11-23 15:04:05"), "");
  }
}

TEST(RoundTrip, EveryRunOfSeparators) {
  // The empty part makes shorter runs as well, down to "HH24MI", where just the two-digit widths
  // part 15 from 04. The quoted parts put literal text, one with a separator inside, next to real
  // separators.
  const std::string parts[] = {"", " ", ",", "-", ".)", "\"x\"", "\"x.\""};
  in_every_kind_of_set([&](DateTimeTexts& texts) {
    for (const std::string& first : parts) {
      for (const std::string& second : parts) {
        for (const std::string& third : parts) {
          expect_round_trip(texts, stored(LDI_TIME, "15:04:00"),
                            "HH24" + first + second + third + "MI");
        }
      }
    }
  });
}

TEST(RoundTrip, EveryLanguagesNames) {
  for (const std::string& language : all_names(LX_ITEM_LANGUAGE_NAME)) {
    // Serves as the reference: the same language must print the same names in each of the Unicode
    // sets.
    DateTimeTexts utf8(language + ".AL32UTF8");
    for (const char* set : {"", ".AL32UTF8", ".UTFE", ".AL16UTF16"}) {
      SCOPED_TRACE(language + set);
      DateTimeTexts texts(language + set);
      for (ub1 month = 1; month <= 12; ++month) {
        // The first days of the months fall on every weekday.
        LdiDate value = stored(LDI_TIMESTAMP, month == 1 ? "-44-01-01" : "2024-01-01");
        value.month = month;
        // Gives the odd hours 1 to 23, so months 1 to 6 print a morning and 7 to 12 an afternoon.
        value.hour = 2 * month - 1;
        // The last model has no day of the month. It still reads back because each value lies on
        // the first, which is also the day that parsing fills in.
        for (const char* model : {"Day/DD/MONTH/YYYY/HH/AM/BC", "fmDY/DD/mon/YYYY/HH/a.m./B.C.",
                                  "fmday/month/YYYY/HH24/bc"}) {
          expect_round_trip(texts, value, model);
          // A handle without a set in its name may use one that lacks some letters, so its text is
          // read back but not compared.
          if (*set != 0) {
            EXPECT_EQ(texts.print(value, model), utf8.print(value, model));
          }
        }
        // The remainder keeps the month to one digit after the "0": month 8 gives 09, 9 gives 01
        // and 12 gives 04. Day 13 cannot pass for a month.
        expect_round_trip(
            texts,
            stored(LDI_TIMESTAMP, "2024-0" + std::to_string(month % 9 + 1) + "-13 15:04:05.25"),
            "");
      }
    }
  }
}

TEST(RoundTrip, EveryCalendar) {
  for (int calendar = 1; calendar < LX_CALENDAR_COUNT; ++calendar) {
    for (const char* set : {".AL32UTF8", ".UTFE", ".AL16UTF16"}) {
      SCOPED_TRACE(std::string(lxetbn[calendar]->name) + set);
      DateTimeTexts texts(set, lxetbn[calendar]->name);
      // An era element is an error in a calendar without eras, as EE is in print_test.cpp.
      const std::string era = lxetbn[calendar]->era_count != 0 ? " E" : "";
      for (int month = 1; month <= 12; ++month) {
        const std::string day = "2023-" + std::to_string(month) + "-08";
        expect_round_trip(texts, stored(LDI_DATE, day), "");
        // 20:00 in UTC is 05:00 on the 9th in Tokyo, so the day has to change before it is
        // converted to the calendar, and change back on reading.
        expect_round_trip(texts, stored(LDI_TIMESTAMP_TZ, day + " 20:00:00 +09:00 Asia/Tokyo"),
                          "Day DD Month" + era + " YYYY HH24 TZR");
      }
    }
  }
}

// Half an hour before and after each change, which takes in both readings of a repeated hour.
TEST(RoundTrip, EveryZoneAroundItsTransitionsAgreesWithCctz) {
  const char* model = "YYYY-MM-DD HH24:MI:SS TZR TZD";
  DateTimeTexts texts;
  texts.precision = 0;
  // A repeated hour then has to be settled by the abbreviation, which is why the models here end
  // in TZD.
  texts.refuses_ambiguous = true;
  const cctz::time_zone utc = cctz::utc_time_zone();
  for (ub2 index = 0; const char* name = ltzStep(installed_zones(), index); ++index) {
    cctz::time_zone zone;
    ASSERT_TRUE(load_peer_zone(name, &zone)) << name;
    auto time = cctz::convert(cctz::civil_second(2022), utc);
    cctz::time_zone::civil_transition change;
    // Step 0 is the start of 2022. Steps 1 and 2 lie half an hour before and after the next
    // change, steps 3 and 4 around the one after that. A zone without a later change stops early.
    for (int step = 0; step < 5; ++step) {
      const std::string offset = cctz::format(" %Ez ", time, zone);
      // The clock is written in UTC beside the zone's offset, whereas the literal below has the
      // local clock.
      const LdiDate value =
          stored(LDI_TIMESTAMP_TZ, cctz::format("%F %T", time, utc) + offset + name);
      const std::string literal =
          cctz::format(" %F %T ", time, zone) + name + cctz::format(" %Z", time, zone);
      ASSERT_EQ(texts.to_literal(value), literal);
      // Small letters leave the zone's name as it is spelled, which the literal needs. TZR in the
      // other model prints it in capitals.
      ASSERT_EQ(texts.print(value, " YYYY-MM-DD HH24:MI:SS tzr tzd"), literal);
      ASSERT_EQ(texts.from_literal(literal, LDI_TIMESTAMP), "5: " + stored_fields(value));
      expect_round_trip(texts, value, model);
      // Mixed case is tried once for a zone, as the spelling of its name does not depend on the
      // moment.
      if (step == 0) expect_round_trip(texts, value, "YYYY-MM-DD HH24:MI:SS Tzr Tzd");
      if (step % 2 == 1) {
        time += std::chrono::hours(1);
      } else if (zone.next_transition(time, &change)) {
        // The civil time after the change is either repeated or unique. In both cases `trans` is
        // the instant of the change itself.
        time = zone.lookup(change.to).trans - std::chrono::minutes(30);
      } else {
        break;
      }
    }
  }
}

}  // namespace
}  // namespace tessel::test
