#include <gmock/gmock.h>
#include <tesselcore/timezone_upgrade.h>

#include "samples.h"
#include "support/host_allocator.h"
#include "zone_home.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;

constexpr char kNever[] = "TSTZ 9999-12-31 23:59:59 +00:00";

// The marked ids and the earliest time, or the error.
std::string summary(ub4 status, const LdiTZDelta& delta) {
  ub1 bitmap[LDI_DELTA_BITMAP_SIZE];
  LdiDate earliest;
  EXPECT_EQ(LdiTZGetDeltaBitmap(&delta, bitmap), status == 0 ? 0u : 1891u);
  EXPECT_EQ(LdiTZGetDeltaMinAffectedTime(&delta, &earliest), status == 0 ? 0u : 1891u);
  if (status != 0) return "error " + std::to_string(status);
  std::string text;
  for (int id = 0; id <= LDI_MAX_REGION; ++id) {
    if (bitmap[id / 8] & (1 << id % 8)) text += std::to_string(id) + " ";
  }
  return text + text_of(earliest);
}

template <typename Change>
Periods changed(Change change) {
  Periods periods = seasons(2000, 6);
  change(periods);
  return periods;
}

class DeltaTest : public testing::Test {
 protected:
  // Zone 2 is longer than a window, so that zone 5 lies in a later one.
  static ZoneImage image(ub2 version, const Periods& fifth,
                         std::vector<ZoneDescription> more = {}) {
    more.push_back({2, "Long", seasons(1900, 1000)});
    more.push_back({5, "Changing", fifth});
    more.push_back({3, "Link", {}, 5});
    return {more, version};
  }

  ub4 from_disk(const ZoneImage& in_memory, ub2 version, ub4 direction, ub4 options) {
    how_ = 0xF3;
    return LdiTZGetDeltaFromDisk(in_memory.get(), version, direction, &delta_, sizeof delta_,
                                 options, &how_);
  }

  // Every builder must give the same, in both directions.
  void expect_delta(const ZoneImage& old_image, const ZoneImage& new_image,
                    const std::string& expected) {
    home_.install("timezlrg_1.dat", old_image.bytes);
    home_.install("timezlrg_2.dat", new_image.bytes);
    const auto check = [&](ub4 status) {
      EXPECT_EQ(summary(status, delta_), expected);
      EXPECT_EQ(delta_.old_version * 10 + delta_.new_version, 12);
    };
    check(LdiTZGetDelta(old_image.get(), new_image.get(), &delta_, sizeof delta_));
    check(ltzGetDelta(old_image.get(), new_image.get(), &delta_, sizeof delta_));
    for (const ub4 options : {0, 1}) {
      check(from_disk(old_image, 2, LDI_DELTA_IMAGE_IS_OLD, options));
      check(from_disk(new_image, 1, LDI_DELTA_IMAGE_IS_NEW, options));
      EXPECT_EQ(how_, options == 0 ? 0xF2u : 0xF1u);
    }
  }

  ZoneHome home_;
  const Periods usual_ = seasons(2000, 6);
  const ZoneImage old_ = image(1, usual_);
  LdiTZDelta delta_{};
  ub4 how_ = 0;
};

TEST_F(DeltaTest, AChangedZoneIsMarkedWithItsLinksFromItsFirstDifference) {
  const std::pair<Periods, const char*> cases[] = {
      {changed([](Periods& p) { p[3].start -= 86400; }), "2001-03-31"},
      {changed([](Periods& p) { p[3].start += 86400; }), "2001-04-01"},
      {changed([](Periods& p) { p[4].offset = 0; }), "2001-10-01"},
      {changed([](Periods& p) { p[5].daylight = false; }), "2002-04-01"},
      {seasons(2000, 7), "2006-04-01"},
      {seasons(2000, 5), "2005-04-01"}};
  for (const auto& [periods, day] : cases) {
    expect_delta(old_, image(2, periods), "3 5 TSTZ " + std::string(day) + " 01:00:00 +00:00");
  }
  expect_delta(old_, image(2, changed([](Periods& p) { p[1].abbreviation = "MESZ"; })), kNever);
}

TEST_F(DeltaTest, NewZonesAreMarkedAndMovedLinksAreCompared) {
  expect_delta(old_, image(2, usual_, {{8191, "New", usual_}, {9, "New link", {}, 5}}),
               "9 8191 " + std::string(kNever));
  const ZoneDescription other{7, "Other", seasons(2000, 2)};
  expect_delta(image(1, usual_, {other, {8, "Split", {}, 5}, {9, "Moved", {}, 5}}),
               image(2, usual_, {other, {8, "Split", usual_}, {9, "Moved", {}, 7}}),
               "9 TSTZ 2002-04-01 01:00:00 +00:00");
}

TEST_F(DeltaTest, AFailedBuildWithdrawsTheRecord) {
  const ZoneImage sound = image(2, usual_);
  const auto after_success = [&](auto build) {
    LdiTZGetDelta(old_.get(), sound.get(), &delta_, sizeof delta_);
    return summary(build(), delta_);
  };
  EXPECT_EQ(after_success([&] { return LdiTZGetDelta(old_.get(), sound.get(), &delta_, 1051); }),
            "error 1877");
  EXPECT_EQ(after_success([&] { return LdiTZGetDelta(old_.get(), nullptr, &delta_, 1052); }),
            "error 1804");
  const std::string unusable[] = {image(3, usual_).bytes,
                                  sound.bytes.substr(0, sound.bytes.size() - 1),
                                  patched(sound, entry_position(5), ub4{100}).bytes,
                                  patched(sound, header_of(sound).row_indexes + 2, ub2{100}).bytes};
  for (const std::string& bytes : unusable) {
    home_.install("timezlrg_2.dat", bytes);
    for (const ub4 options : {0, 1}) {
      EXPECT_EQ(after_success([&] { return from_disk(old_, 2, 1, options); }), "error 1804");
    }
  }
}

TEST_F(DeltaTest, ShortMemoryTurnsToStreamingAndLeaksNothing) {
  home_.install("timezlrg_2.dat", image(2, seasons(2000, 7)).bytes);
  for_each_allocation_failure([&] { return from_disk(old_, 2, 1, LDI_DELTA_STREAMED) == 0; });
  bool streamed = false;
  for_each_allocation_failure([&] {
    const bool built = from_disk(old_, 2, 1, 0) == 0;
    streamed = streamed || (built && how_ == 0xF1);
    return built;
  });
  EXPECT_TRUE(streamed);
}

TEST_F(DeltaTest, AValueIsAffectedFromTheEarliestTimeOn) {
  ub1 bitmap[LDI_DELTA_BITMAP_SIZE] = {};
  bitmap[100 / 8] = 1 << 100 % 8;
  const LdiDate earliest = datetime_of("TSTZ 2007-01-01 00:00:00");
  const std::pair<const char*, ub4> cases[] = {
      {"TSTZ 2007-01-01 #100", 1805}, {"TSTZ 2007-01-01 #1636", 1805},
      {"TSTZ 2007-01-01 #101", 0},    {"TSTZ 2006-12-31 23:59:59.999999999 #100", 0},
      {"TSTZ 2007-01-01", 0},         {"TSTZ 2007-01-01 #8192", 1881},
      {"TS 2007-01-01 #100", 1891}};
  for (const auto& [text, expected] : cases) {
    const LdiDate value = datetime_of(text);
    EXPECT_EQ(LdiTZIsDateAffected(&value, bitmap, &earliest), expected) << text;
  }
}

// Each stretch as "years a:indexes b:indexes", with "end" when it reaches one. The zone's first
// transition has index 1, and another zone follows it.
std::vector<std::string> stretches(const Periods& in_a, const Periods& in_b) {
  const ZoneDescription next{2, "Next", seasons(1900, 20)};
  const ZoneImage a({{1, "Zone", in_a}, next}, 1);
  const ZoneImage b({{1, "Zone", in_b}, next}, 2);
  std::vector<std::string> found;
  ltzZoneDelta range;
  for (ub1 state = LTZ_WALK_START; state != LTZ_WALK_DONE && found.size() < 9;) {
    EXPECT_EQ(ltzGetZoneDelta(a.get(), b.get(), 1, &range, sizeof range, &state), 0u);
    if (range.first_year == 0) break;
    std::ostringstream text;
    text << range.first_year << '-' << range.last_year << " a:" << range.first_a << '-'
         << range.last_a << " b:" << range.first_b << '-' << range.last_b
         << (range.reaches_end ? " end" : "");
    found.push_back(text.str());
  }
  return found;
}

TEST(ZoneDeltaTest, StretchesStayWithinTheZone) {
  const Periods usual = seasons(2000, 6);  // 13 transitions
  EXPECT_THAT(stretches(usual, usual), ElementsAre());
  EXPECT_THAT(stretches({}, usual), ElementsAre());
  EXPECT_THAT(stretches(usual, {}), ElementsAre("1-2005 a:1-13 b:0-0 end"));
  EXPECT_THAT(stretches(usual, seasons(2000, 8)), ElementsAre("2006-2007 a:0-0 b:14-17 end"));
  EXPECT_THAT(stretches(usual, changed([](Periods& p) { p[7].offset = 0; })),
              ElementsAre("2003-2003 a:8-9 b:8-9"));
  EXPECT_THAT(stretches(usual, changed([](Periods& p) { p[8].offset = 0; })),
              ElementsAre("2003-2003 a:9-13 b:9-13 end"));
  // Catching up with a much later transition stops at the zone's last.
  EXPECT_THAT(stretches(usual, {usual[0], period("2050-01-01", 0, "UTC")}),
              ElementsAre("2000-2050 a:2-13 b:2-2 end"));
  // B lacks the summer of 2000 and the years after 2004: the walk goes on out of step.
  EXPECT_THAT(stretches(usual, seasons(2001, 4)),
              ElementsAre("2000-2001 a:2-4 b:2-2", "2005-2005 a:12-13 b:0-0 end"));
}

TEST(ZoneDeltaTest, AStretchIsCopiedFromEitherSide) {
  const ZoneImage a({{1, "Zone", seasons(2000, 6)}}, 1);
  const ZoneImage b({{1, "Zone", seasons(2000, 7)}}, 2);
  ltzZoneDelta range;
  ub1 state = LTZ_WALK_START;
  EXPECT_EQ(ltzGetZoneDelta(a.get(), b.get(), 1, &range, 27, &state), 8u);
  EXPECT_EQ(ltzGetZoneDelta(a.get(), b.get(), 8192, &range, 28, &state), 2u);
  ASSERT_EQ(ltzGetZoneDelta(a.get(), b.get(), 1, &range, 28, &state), 0u);
  EXPECT_EQ(ltzGetZoneDelta(a.get(), b.get(), 1, &range, 28, &state), 2u);

  ub4 count;
  EXPECT_EQ(ltzGetZoneDeltaTransNum(1, a.get(), &range, &count), 0u);
  EXPECT_EQ(count, 0u);
  EXPECT_EQ(ltzGetZoneDeltaTransNum(2, b.get(), &range, &count), 2u);
  EXPECT_EQ(ltzGetZoneDeltaTransNum(1, b.get(), &range, &count), 0u);
  EXPECT_EQ(count, 2u);
  LdiDate times[2];
  ub4 offsets[2];
  EXPECT_EQ(ltzGetZoneDeltaTrans(a.get(), 1, &range, times, 40, offsets, 8), 2u);
  EXPECT_EQ(ltzGetZoneDeltaTrans(b.get(), 1, &range, times, 39, offsets, 8), 8u);
  ASSERT_EQ(ltzGetZoneDeltaTrans(b.get(), 1, &range, times, 40, offsets, 8), 0u);
  EXPECT_EQ(text_of(times[1]), "TS 2006-10-01 01:00:00");
  EXPECT_THAT(offsets, ElementsAre(7200, 3600));
}

}  // namespace
}  // namespace tessel::test
