/*
 * Checks the byte forms of datetimes and intervals, written to hex and read back. The helpers
 * stored and read cover the ordinary form, which keeps zoned timestamps in UTC; local_form and
 * from_local_form cover a second form that keeps the wall clock. The wall-clock form must still
 * tell the two passes of a repeated hour apart, so several tests use instants around clock
 * changes. The last tests do the same for intervals and their range checks.
 */
#include "cases.h"
#include "support/numbers.h"

namespace tessel::test {
namespace {

// Thirteen bytes are the longest form, that of a TSTZ; shorter types report their own length, and
// just those bytes are shown.
std::string stored(const LdiDate* value, ub1 precision, const LdiTZInter* zone = nullptr) {
  const ExactBuffer out(13);
  ub4 length;
  const ub4 status =
      LdiDateToArray(value, out.data(), 13, zone, precision, &length, installed_zones());
  return status == 0 ? to_hex(out.text(length)) : "error " + std::to_string(status);
}

std::string read(const std::string& hex, LdiDateType type, ub1 precision,
                 const LdiTZInter* zone = nullptr) {
  LdiDate out;
  return outcome(LdiDateFromArray(ExactBuffer(from_hex(hex)).data(), type, precision, zone, &out,
                                  installed_zones()),
                 out);
}

TEST(DateStorageTest, EveryTypeHasItsBytesAndComesBack) {
  // Century and year are stored plus 100, hours, minutes and seconds plus 1: hour 23 is 18 in hex.
  // The EDT and EST rows have the same zone bytes and differ in the UTC hour alone. The LTZ row
  // keeps the wall clock, with minute 90 for the second pass.
  const std::pair<Value, std::string> cases[] = {
      {"DATE -4712-01-01", "35 58 01 01"},
      {"DATE -1-12-31", "64 63 0C 1F"},
      {"TIME 23:59:59", "18 3C 3C 00 00 00 00"},
      {"TS 2000-01-01 00:00:00", "78 64 01 01 01 01 01"},
      {"TS 2024-02-29 00:00:00.5", "78 7C 02 1D 01 01 01 1D CD 65 00"},
      {"TIMETZ 01:02:03 +05:30", "02 03 04 00 00 00 00 19 5A"},
      {"TIMETZ 01:02:03 +00:00 UTC", "02 03 04 00 00 00 00 80 04"},
      {"TSTZ 2000-01-01 00:00:00 -08:00", "78 64 01 01 01 01 01 00 00 00 00 0C 3C"},
      {"TSTZ 2024-11-03 05:30:00 " EDT, "78 7C 0B 03 06 1F 01 00 00 00 00 82 B4"},
      {"TSTZ 2024-11-03 06:30:00 " EST, "78 7C 0B 03 07 1F 01 00 00 00 00 82 B4"},
      {"LTZ 2024-11-03 01:90:00 " EST, "78 7C 0B 03 02 5B 01"}};
  const Zone session(EST);
  for (const auto& [value, hex] : cases) {
    EXPECT_EQ(stored(value, 9, session), hex);
    // The reader is given no length, so a timestamp that was written without fraction bytes is
    // read with precision 0.
    const ub1 precision = (*value).nanoseconds != 0 ? 9 : 0;
    EXPECT_EQ(read(hex, (*value).type, precision, session), text_of(*value));
  }
  // A stored date has seven bytes even at precision 9 and comes back as a timestamp.
  EXPECT_EQ(read("78 64 01 02 03 04 05", LDI_STORED_DATE, 9), "TS 2000-01-02 02:03:04");
}

TEST(DateStorageTest, WritingRoundsAfterChoosingTheLength) {
  // Rounding .9999 to three digits carries into the seconds and leaves no fraction, but the four
  // fraction bytes stay. With precision 0 they are left out.
  EXPECT_EQ(stored(Value("TS 2000-01-01 00:00:00.9999"), 3), "78 64 01 01 01 01 02 00 00 00 00");
  EXPECT_EQ(stored(Value("TS 2000-01-01 00:00:00.5"), 0), "78 64 01 01 01 01 02");
  EXPECT_EQ(stored(Value("TS 9999-12-31 23:59:59.5"), 0), "error 1841");
  EXPECT_EQ(stored(Value("STORED 2000-01-01"), 0), "error 1866");
  ub4 length;
  // A TSTZ needs 13 bytes. With room for 12 the call has to fail before it writes, as the output
  // is null.
  EXPECT_EQ(LdiDateToArray(Value("TSTZ 2000-01-01"), nullptr, 12, nullptr, 0, &length, nullptr),
            1891u);
  EXPECT_EQ(read("78 64 01 01 01 01 01 3B 9A C9 FF", LDI_TIMESTAMP, 3), "TS 2000-01-01 00:00:01");
  EXPECT_EQ(read("01 01 01 00 00 00 00 80 00", LDI_TIME_TZ, 0), "error 1881");
  EXPECT_EQ(read("01 01 01 00 00 00 00 FF FC", LDI_TIME_TZ, 0), "error 1882");
}

TEST(DateStorageTest, ATimeInARegionGetsTodaysOffset) {
  // A time has no date that could pick one of the region's offsets, and the bytes hold the region,
  // so the reader has to find the offset itself.
  const Value tokyo("TIMETZ 01:00:00 +09:00 Asia/Tokyo");  // it was +09:18 at first
  EXPECT_EQ(read(stored(tokyo, 0), LDI_TIME_TZ, 0), text_of(*tokyo));
}

TEST(DateStorageTest, ALocalTimestampIsStoredOnTheClockOfTheGivenZone) {
  // Second pass, 1:30 EST, which is 06:30 UTC. In a zone without a repeated hour the mark
  // disappears; in the same region minute 90 stays.
  const Value marked("LTZ 2024-11-03 01:90:00 " EST);
  EXPECT_EQ(stored(marked, 0, Zone("+00:00")), "78 7C 0B 03 07 1F 01");
  EXPECT_EQ(stored(marked, 0, Zone(EDT)), "78 7C 0B 03 02 5B 01");
  EXPECT_EQ(stored(marked, 0, Zone("#8000")), "error 1882");
  // Without the mark the repeated 01:30 is read as EST, although the zone passed in says EDT.
  EXPECT_EQ(read("78 7C 0B 03 02 1F 01", LDI_TIMESTAMP_LTZ, 0, Zone(EDT)),
            "LTZ 2024-11-03 01:30:00 " EST);
}

std::string local_form(const LdiDate* value, ub1 precision = 9) {
  const ExactBuffer out(13);
  // Starts at zero because the status is dropped: if the call sets no length, the text is empty.
  ub4 length = 0;
  LdiDateToLocalArray(value, out.data(), 13, precision, &length, installed_zones());
  return to_hex(out.text(length));
}

std::string from_local_form(const std::string& hex, ub1 precision = 9) {
  const ExactBuffer bytes(from_hex(hex));
  LdiDate out{};
  return outcome(
      LdiDateFromLocalArray(bytes.data(), &out, bytes.size(), precision, installed_zones()), out);
}

TEST(LocalFormTest, BothReadingsOfARepeatedHourComeBack) {
  // The hour is now the local one: midnight UTC at +02:00 is stored as hour 2, byte 03. For the
  // EDT value the last byte differs from that of the ordinary form.
  EXPECT_EQ(local_form(Value("TSTZ 2000-01-01 00:00:00 +02:00")),
            "78 64 01 01 03 01 01 00 00 00 00 56 3C");
  EXPECT_EQ(local_form(Value("TSTZ 2024-11-03 05:30:00 " EDT)),
            "78 7C 0B 03 02 1F 01 00 00 00 00 82 B7");
  // Most of these fall into a repeated hour; the Dublin and Kyiv pairs are both passes through the
  // same local time.
  const Value values[] = {
      "TSTZ 2000-01-01 00:00:00.5 -03:30", "TSTZ 2024-11-03 05:30:00 " EDT,
      "TSTZ 2024-11-03 06:30:00 " EST, "TSTZ 2024-10-27 00:30:00 +00:00 Atlantic/Azores",
      "TSTZ 2024-10-27 00:30:00 +01:00 Europe/Dublin",
      "TSTZ 2024-10-27 01:30:00 +00:00 Europe/Dublin",
      // The clocks went back, from a standard time to a summer time.
      "TSTZ 1941-09-19 20:30:00 +03:00 Europe/Kyiv", "TSTZ 1941-09-19 21:30:00 +02:00 Europe/Kyiv"};
  for (const Value& value : values) {
    EXPECT_EQ(from_local_form(local_form(value)), text_of(*value));
    const ExactBuffer bytes(from_hex(stored(value, 9)));
    ub4 length;
    // Input and output are the same buffer, so the conversion must not overwrite bytes it still
    // has to read. The result must match the one made from the value itself.
    LdiDateArrayToLocalArray(bytes.data(), bytes.data(), 13, 13, 9, &length, installed_zones());
    EXPECT_EQ(to_hex(bytes.text(length)), local_form(value));
    LdiDateArrayFromLocalArray(bytes.data(), bytes.data(), 13, 13, 9, &length, installed_zones());
    EXPECT_EQ(to_hex(bytes.text(length)), stored(value, 9));
  }
}

TEST(LocalFormTest, RoundingCarriesOverAChangeOfTheClocks) {
  // This is 01:59:59.7 EST, and the next full second is 03:00 EDT. Whether the writer or the
  // reader rounds, the offset must change with the carry.
  const Value value("TSTZ 2024-03-10 06:59:59.7 " EST);
  EXPECT_EQ(from_local_form(local_form(value, 0)), "TSTZ 2024-03-10 07:00:00 " EDT);
  EXPECT_EQ(from_local_form(local_form(value), 0), "TSTZ 2024-03-10 07:00:00 " EDT);
}

TEST(LocalFormTest, OtherBytesAreRefused) {
  EXPECT_EQ(from_local_form(stored(Value("TSTZ 2000-01-01 +02:00"), 9)), "error 1891");
  EXPECT_EQ(from_local_form(stored(Value("TSTZ 2000-01-01 UTC"), 9)), "error 1891");
  EXPECT_EQ(from_local_form("78 64 01 01 01 01 01"), "error 1891");
  // Local 02:30 on this day was skipped in the spring change, so no instant belongs to it.
  EXPECT_EQ(from_local_form("78 7C 03 0A 03 1F 01 00 00 00 00 82 B7"), "error 1878");
  // The local time is the first moment of the calendar; at +02:00 its UTC time would lie before
  // it.
  EXPECT_EQ(from_local_form("35 58 01 01 01 01 01 00 00 00 00 56 3C"), "error 1841");
}

TEST(DateStorageTest, ALocalTimestampBecomesAStoredDate) {
  // The mark for the second pass is removed, minute 75 becoming 15, and the fraction is rounded
  // into the seconds, in the second row up to the next day. At the end of 9999 there is no room to
  // carry, so the fraction is dropped. Nine bytes are no valid length and give a result that
  // starts with two zeros.
  const std::pair<const char*, const char*> cases[] = {
      {"78 64 01 01 02 4C 01", "78 64 01 01 02 10 01"},
      {"78 64 01 01 18 78 3C 23 C3 46 00", "78 64 01 02 01 01 01"},
      {"C7 C7 0C 1F 18 3C 3C 23 C3 46 00", "C7 C7 0C 1F 18 3C 3C"},
      {"78 64 01 01 01 01 01 00 00", "00 00 A5 A5 A5 A5 A5"}};
  for (const auto& [given, expected] : cases) {
    const ExactBuffer bytes(from_hex(given));
    const ExactBuffer out(7);
    LdiFixTSLTZ(bytes.data(), bytes.size(), out.data());
    EXPECT_EQ(to_hex(out.text()), expected);
  }
}

TEST(IntervalStorageTest, EveryTypeHasItsBytesAndComesBack) {
  // The leading field and the nanoseconds are stored plus 2^31, which makes -1 7F FF FF FF; fields
  // in between are stored plus 60, so 23 hours are 53 in hex. With a region the leading field
  // shrinks to two bytes plus 32768, as the two rows for 5:30 show.
  const struct {
    Interval value;
    const char* hex;
    ub2 region = 0;
  } cases[] = {{"YEAR 1", "80 00 00 01"},
               {"MONTH 999999999", "BB 9A C9 FF"},
               {"DAY -1", "7F FF FF FF"},
               {"HOUR 25", "80 00 00 19"},
               {"MINUTE 0", "80 00 00 00"},
               {"SECOND -1 -1", "7F FF FF FF 7F FF FF FF"},
               {"YEAR_TO_MONTH -1 -11", "7F FF FF FF 31"},
               {"DAY_TO_HOUR 1 23", "80 00 00 01 53"},
               {"DAY_TO_MINUTE 1 2 3", "80 00 00 01 3E 3F"},
               {"DAY_TO_SECOND 1 2 3 4 500000000", "80 00 00 01 3E 3F 40 9D CD 65 00"},
               {"HOUR_TO_MINUTE 5 30", "80 00 00 05 5A"},
               {"HOUR_TO_SECOND 1 2 3 4", "80 00 00 01 3E 3F 80 00 00 04"},
               {"MINUTE_TO_SECOND 1 2 3", "80 00 00 01 3E 80 00 00 03"},
               {"HOUR_TO_MINUTE 5 30", "80 05 84 B0 D3", 300},
               {"DAY_TO_MINUTE -32768 -3 -30", "00 00 FF FC B2 1E", 8191}};
  for (const auto& test : cases) {
    LdiInter value = *test.value;
    value.region = test.region;
    const ExactBuffer bytes(from_hex(test.hex).size());
    // One byte too few must be refused, while the exact size is enough.
    EXPECT_EQ(LdiInterToArray(&value, bytes.data(), bytes.size() - 1, 9, 9), 1891u);
    EXPECT_EQ(LdiInterToArray(&value, bytes.data(), bytes.size(), 9, 9), 0u);
    EXPECT_EQ(to_hex(bytes.text()), test.hex);
    EXPECT_EQ(LdiInterCheck(bytes.data(), LDI_FORM_STORED_INTERVAL, value.type), 0u);
    LdiInter back;
    EXPECT_EQ(outcome(LdiInterFromArray(bytes.data(), value.type, 9, 9, &back), back),
              text_of(value));
    EXPECT_EQ(back.region, test.region);
  }
}

TEST(IntervalStorageTest, TheLeadingFieldMustFit) {
  ub1 bytes[11];
  // 32768 has five digits, too many for precision 4 in either direction, but precision 200 lets it
  // pass. With a region it fails even at 9, because two bytes reach no further than 32767.
  LdiInter value = interval_of("HOUR_TO_MINUTE 32768 0");
  EXPECT_EQ(LdiInterToArray(&value, bytes, 11, 4, 0), 1873u);
  EXPECT_EQ(LdiInterToArray(&value, bytes, 11, 200, 0), 0u);
  EXPECT_EQ(LdiInterFromArray(bytes, LDI_HOUR_TO_MINUTE, 4, 0, &value), 1873u);
  value.region = 1;
  EXPECT_EQ(LdiInterToArray(&value, bytes, 11, 9, 0), 1873u);
  EXPECT_EQ(LdiInterFromArray(bytes, 14, 9, 0, &value), 1866u);
}

TEST(IntervalStorageTest, TheCheckTellsTooHighFromTooLow) {
  // Zero means no fault, and the faults of several fields are combined in one mask. One field too
  // low and one too high give 0x34, with three bits set; two of each give 0xF41, with six. The
  // leading field may reach 1000000000, one more than nine digits hold, and mixed signs are no
  // fault.
  const std::pair<Interval, ub4> cases[] = {{"DAY_TO_SECOND 1000000000 23 -59 59 0", 0},
                                            {"DAY_TO_SECOND 1000000001 24 -60 -60 0", 0xF41},
                                            {"SECOND 5000 0", 0},
                                            {"YEAR_TO_MONTH -1000000001 12", 0x34},
                                            {"NONE", 0}};
  for (const auto& [value, faults] : cases) {
    EXPECT_EQ(LdiInterCheck(&*value, LDI_FORM_INTERVAL, (*value).type), faults) << value;
  }
  EXPECT_EQ(LdiInterCheck(nullptr, LDI_FORM_DATE, LDI_DAY), 0x8000u);
}

}  // namespace
}  // namespace tessel::test
