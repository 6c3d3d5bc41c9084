// The generated files against cctz, which reads the same time-zone database by itself.
#include <cctz/time_zone.h>
#include <gtest/gtest.h>
#include <tesselcore/timezone_file.h>

#include <set>

#include "support/peer_zone.h"
#include "support/zones.h"

namespace tessel::test {
namespace {

using Instant = cctz::time_point<cctz::seconds>;

LdiDate timestamp_of(cctz::civil_second time) {
  const auto byte = [](int field) { return static_cast<ub1>(field); };
  return {.year = static_cast<sb2>(time.year()),
          .month = byte(time.month()),
          .day = byte(time.day()),
          .hour = byte(time.hour()),
          .minute = byte(time.minute()),
          .second = byte(time.second()),
          .type = LDI_TIMESTAMP};
}

// The remainder has the sign of the offset, so this cuts toward zero: -17762 % 60 is -2, which
// gives -17760, and 17762 gives 17760.
int whole_minutes(int offset) { return offset - offset % 60; }

struct Zone {
  explicit Zone(const char* name) : id(region_id(name)) {
    EXPECT_TRUE(load_peer_zone(name, &peer));
  }

  // Returns the offset.
  sb4 expect_same_at(Instant instant) const {
    // ltzGet1 takes an instant as its reading in UTC, whatever zone is asked about.
    const LdiDate utc = timestamp_of(cctz::convert(instant, cctz::utc_time_zone()));
    sb4 offset;
    char abbreviation[7];
    EXPECT_EQ(ltzGet1(nullptr, nullptr, installed_zones(), id, &utc, &offset, abbreviation,
                      sizeof abbreviation, nullptr),
              0u);
    const auto expected = peer.lookup(instant);
    EXPECT_EQ(offset, whole_minutes(expected.offset)) << text_of(utc);
    EXPECT_STREQ(abbreviation, expected.abbr) << text_of(utc);
    return offset;
  }

  // The way back, from a local reading to an offset. Here `offset` goes in as 0, so in an overlap
  // no side is asked for, and the one after the change is expected.
  void expect_same_at(cctz::civil_second reading) const {
    using Lookup = cctz::time_zone::civil_lookup;
    const Lookup expected = peer.lookup(reading);
    // A local reading less the UTC reading of the same instant is the offset in force: 12:00 less
    // 10:00 is 7200.
    const auto offset_by = [&](Instant instant) {
      return whole_minutes(reading - cctz::convert(instant, cctz::utc_time_zone()));
    };
    const LdiDate time = timestamp_of(reading);
    sb4 offset = 0;
    sb4 overlap = 0;
    ub1 ambiguous = 0;
    const ub4 status = ltzGetLocalByIndex(nullptr, nullptr, installed_zones(), id, &time, &offset,
                                          nullptr, 0, nullptr, &ambiguous, &overlap, 0);
    const bool repeated = expected.kind == Lookup::REPEATED;
    EXPECT_EQ(status, expected.kind == Lookup::SKIPPED ? 7u : 0u) << reading;
    EXPECT_EQ(ambiguous, repeated) << reading;
    // In an overlap cctz gives `pre` by the offset before the change and `post` by the one after.
    // Going from +02:00 to +01:00, `offset` must be 3600 and `overlap` 3600, which add up to the
    // 7200 of `pre`. Elsewhere `overlap` keeps its 0, so both lines expect the same offset.
    EXPECT_EQ(offset, offset_by(repeated ? expected.post : expected.pre)) << reading;
    EXPECT_EQ(offset + overlap, offset_by(expected.pre)) << reading;
  }

  void expect_same_around(Instant change) const {
    const Instant before = change - cctz::seconds(1);
    const sb4 offsets[] = {expect_same_at(before), expect_same_at(change)};
    // The seconds of an offset are dropped, and that moves the edges of gaps and overlaps.
    const bool exact = peer.lookup(before).offset % 60 == 0 && peer.lookup(change).offset % 60 == 0;
    // Cutting the seconds moves an edge by less than a minute, so readings 61 seconds from it are
    // clear of the doubt. The other edge must be far enough away too: with a change of 120
    // seconds, a reading 61 past one edge would be only 59 from the other.
    if (!exact && std::abs(offsets[0] - offsets[1]) < 180) return;
    for (const sb4 offset : offsets) {
      // The change read by the old and by the new offset gives both ends of the gap or overlap. At
      // 01:00 UTC, from 3600 to 7200, these are 02:00 and 03:00, and the readings tried are
      // 01:59:59, 02:00:00, 02:59:59 and 03:00:00.
      const cctz::civil_second edge = cctz::convert(change, cctz::utc_time_zone()) + offset;
      expect_same_at(edge - (exact ? 1 : 61));
      expect_same_at(edge + (exact ? 0 : 61));
    }
  }

  ub2 id;
  cctz::time_zone peer;
};

TEST(InstalledZonesTest, EveryTransitionOfEveryZoneAgreesWithCctz) {
  const auto start_of = [](int year) {
    return cctz::convert(cctz::civil_second(year), cctz::utc_time_zone());
  };
  size_t changes = 0;
  for (ub2 index = 0; const char* name = ltzStep(installed_zones(), index); ++index) {
    SCOPED_TRACE(name);
    const Zone zone(name);
    Instant instant = start_of(1700);
    zone.expect_same_at(instant);
    zone.expect_same_at(start_of(2099));
    for (cctz::time_zone::civil_transition change; zone.peer.next_transition(instant, &change);) {
      // cctz describes a transition by local readings, and looking up the later one gives its
      // instant. The next search starts from there, which moves the loop on.
      instant = zone.peer.lookup(change.to).trans;
      if (instant >= start_of(2100)) break;
      zone.expect_same_around(instant);
      ++changes;
    }
    // Ends the test at the first zone that differs, after all its transitions have been reported.
    ASSERT_FALSE(HasFailure());
  }
  // Without this, a listing that is empty or breaks off early would pass.
  EXPECT_GT(changes, 50'000u);
}

TEST(InstalledZonesTest, SummerIsFlaggedAndEveryZoneEndsOnStandardTime) {
  const auto flag = [](const char* name, const char* time) {
    const LdiDate instant = datetime_of(time);
    // Neither answer is 9, so a flag that was not written fails both comparisons.
    ub1 daylight = 9;
    ltzGet(nullptr, nullptr, installed_zones(), region_id(name), &instant, nullptr, nullptr,
           &daylight);
    return int{daylight};
  };
  for (const char* name : {"Europe/Dublin", "Europe/London", "America/New_York"}) {
    EXPECT_EQ(flag(name, "TS 2024-07-01"), 1) << name;
    EXPECT_EQ(flag(name, "TS 2024-12-01"), 0) << name;
  }
  EXPECT_EQ(flag("Australia/Sydney", "TS 2099-12-01"), 1);
  for (ub2 index = 0; const char* name = ltzStep(installed_zones(), index); ++index) {
    EXPECT_EQ(flag(name, "TS 2101-01-01"), 0) << name;
  }
}

TEST(InstalledZonesTest, TheSmallFileHasTheCommonNamesUnderTheSameIds) {
  char path[LDI_ZONE_PATH_SIZE];
  ASSERT_EQ(LdiTZGetPathAndSize(0, LTZ_KIND_SMALL, path, sizeof path, nullptr, nullptr, nullptr),
            8u);
  const void* image;
  ub4 size;
  SlfMapping* mapping;
  ASSERT_EQ(LdiTZMapFile(path, &image, &size, &mapping), 0u);
  const auto* small = static_cast<const ltzfile*>(image);
  std::set<std::string> names;
  for (ub2 index = 0; const char* stored = ltzStep(small, index); ++index) {
    // ltzID takes a writable text, so it gets a copy and not the name inside the mapped file.
    std::string name = stored;
    ub2 id = 0;
    ltzID(nullptr, nullptr, small, name.data(), &id);
    EXPECT_EQ(id, region_id(name)) << name;
    names.insert(name);
  }
  EXPECT_TRUE(names.contains("UTC") && names.contains("GMT") && names.contains("Asia/Kolkata"));
  EXPECT_FALSE(names.contains("Asia/Calcutta"));
  // `small` and the names from ltzStep point into the mapping, so it is released after their last
  // use.
  EXPECT_EQ(ldiutzd(mapping), 0u);
}

TEST(InstalledZonesTest, StoredIdsNeverChange) {
  // The numbers are written out because a renumbering that is consistent within the files would
  // pass the other tests.
  EXPECT_EQ(region_id("UTC"), 1);
  EXPECT_EQ(region_id("America/New_York"), 173);
  EXPECT_EQ(region_id("Zulu"), 605);
}

}  // namespace
}  // namespace tessel::test
