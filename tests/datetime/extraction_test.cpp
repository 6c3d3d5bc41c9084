/*
 * Checks how one field, the zone displacement and the zone name are taken out of a datetime value.
 * The extract helper folds a NUMBER, a text or an error status into one string, so a table row can
 * expect any of the three. Buffers have the very size that the library is told, which lets the
 * tests probe the limit where a result no longer fits.
 */
#include "cases.h"
#include "support/locale.h"
#include "support/numbers.h"
#include "support/text_sets.h"

namespace tessel::test {
namespace {

// A NUMBER in digits, a text in UTF-8, or the error.
std::string extract(const Locale& locale, const Value& value, LdiDateField field, ub4 size = 64,
                    const char* session_text = "+00:00") {
  LdiTZInter session = zone_of(session_text);
  const ExactBuffer number(21);
  const ExactBuffer text(size);
  // Goes in as the room in the text buffer and comes back as the bytes used, for a NUMBER too; an
  // error must leave it unchanged.
  ub4 length = size;
  const ub4 status = LdiDateExtract(locale.handle(), locale.glo(), value, field, number.data(),
                                    &length, text.data(), &session, installed_zones());
  if (status != 0) {
    EXPECT_EQ(length, size);
    return "error " + std::to_string(status);
  }
  // Relies on the numeric fields having lower constants than the zone texts.
  return field < LDI_FIELD_ZONE_ABBREVIATION ? number_text(number.text(length))
                                             : locale.decode(text.text(length));
}

TEST(ExtractionTest, EachTypeOffersItsOwnFields) {
  // TSTZ rows show the clock in UTC, LTZ rows the session's clock: 14:30 at +09:00 is 05:30 UTC
  // and so 1:30 EDT. Minute 90 marks the second pass through a repeated hour, and the skipped
  // 02:30 comes out as 3:30.
  const std::pair<Value, const char*> cases[] = {
      {"DATE -4712-02-03", "-4712 2 3 . . . . . . . . ."},
      {"TIME 04:05:07.25", ". . . 4 5 7.25 250000000 . . . . ."},
      {"TS 2024-02-03 04:05:06", "2024 2 3 4 5 6 0 . . . . ."},
      {"TIMETZ 04:05:06 -00:30", ". . . 4 5 6 0 0 -30 UNK UNKNOWN -00:30"},
      {"TSTZ 2024-11-03 05:30:00 " EDT, "2024 11 3 5 30 0 0 -4 0 EDT " NEW_YORK " -04:00"},
      {"LTZ 2024-11-03 14:30:00 +09:00", "2024 11 3 1 30 0 0 -4 0 EDT " NEW_YORK " -04:00"},
      {"LTZ 2024-11-03 01:90:00 " EST, "2024 11 3 1 30 0 0 -5 0 EST " NEW_YORK " -05:00"},
      {"LTZ 2024-03-10 02:30:00 " EST, "2024 3 10 3 30 0 0 -4 0 EDT " NEW_YORK " -04:00"}};
  for (const char* set : {"US7ASCII", "IBM037", "IBM930", "AL16UTF16", "AL16UTF16LE"}) {
    const SetLocale locale(set);
    for (const auto& [value, expected] : cases) {
      std::string all;
      // Each field is one bit, so doubling visits the twelve in the order of the expected columns.
      for (LdiDateField field = 1; field <= LDI_FIELD_ZONE_OFFSET; field *= 2) {
        const std::string text = extract(locale, value, field, 64, NEW_YORK);
        all += (all.empty() ? "" : " ") + (text == "error 1878" ? "." : text);
      }
      EXPECT_EQ(all, expected) << set;
    }
  }
}

TEST(ExtractionTest, Failures) {
  const Locale ascii;
  const Locale utf16(".AL16UTF16");
  const Value zoned("TSTZ 2024-01-01 +10:00");
  EXPECT_EQ(extract(ascii, zoned, LDI_FIELD_ZONE_OFFSET, 6), "+10:00");
  EXPECT_EQ(extract(ascii, zoned, LDI_FIELD_ZONE_OFFSET, 5), "error 1877");
  // The six characters take 12 bytes in UTF-16, yet 13 are refused: here one more character must
  // fit, unlike in ASCII.
  EXPECT_EQ(extract(utf16, zoned, LDI_FIELD_ZONE_OFFSET, 14), "+10:00");
  EXPECT_EQ(extract(utf16, zoned, LDI_FIELD_ZONE_OFFSET, 13), "error 1877");
  EXPECT_EQ(extract(ascii, zoned, 3), "error 1878");
  EXPECT_EQ(extract(ascii, "STORED 2024-01-01", LDI_FIELD_YEAR), "error 1866");
  EXPECT_EQ(extract(ascii, "LTZ 2024-01-01 #8000", LDI_FIELD_YEAR), "error 1882");
}

TEST(ExtractionTest, TheDisplacementHasNoRegion) {
  LdiTZInter session = zone_of("Asia/Kolkata");
  const auto displacement = [&](Value value) {
    // The preset shows whether the call wrote anything: a TS has no zone, so DAY 7 must survive.
    LdiTZInter out = interval_of("DAY 7");
    const ub4 status = LdiDateExtractTZ(nullptr, nullptr, value, &out, &session, installed_zones());
    EXPECT_EQ(out.region, 0);
    return outcome(status, out);
  };
  EXPECT_EQ(displacement("TS 2024-01-01"), "DAY 7");
  EXPECT_EQ(displacement("TSTZ 2024-01-01 " EST), "DAY_TO_SECOND 0 -5 0 0 0");
  EXPECT_EQ(session.hours, 0);
  EXPECT_EQ(displacement("LTZ 2024-01-01 " EST), "DAY_TO_SECOND 0 5 30 0 0");
  // An LTZ makes the call fill in the session's displacement from its region; the TSTZ before it
  // had left the hours at zero.
  EXPECT_EQ(session.hours * 100 + session.minutes, 530);
  EXPECT_EQ(displacement("LTZ 2024-01-01 #8000"), "error 1882");
}

TEST(ZoneNameTest, TheTextIsTerminatedInTheHandlesSet) {
  for (const char* set : {".US7ASCII", ".IBM037", ".IBM930", ".AL16UTF16"}) {
    const Locale locale(set);
    const auto write = [&](const LdiTZInter* zone, const ExactBuffer& out) {
      return LdiInterToTN(locale.handle(), locale.glo(), zone, out.data(), out.size(),
                          installed_zones());
    };
    for (const char* text : {"+05:30", NEW_YORK}) {
      // The closing zero is as wide as one character of the set, two bytes in UTF-16.
      const std::string expected = locale.encode(text) + std::string(locale.encode("X").size(), 0);
      const ExactBuffer out(expected.size());
      EXPECT_EQ(write(Zone(text), out), 0u);
      EXPECT_EQ(out.text(), expected) << set;
      EXPECT_EQ(write(Zone(text), ExactBuffer(expected.size() - 1)), 1877u) << set;
    }
    EXPECT_EQ(write(Zone("#8000"), ExactBuffer(64)), 1882u);
    EXPECT_EQ(write(Interval("HOUR 1"), ExactBuffer(64)), 1867u);
  }
}

}  // namespace
}  // namespace tessel::test
