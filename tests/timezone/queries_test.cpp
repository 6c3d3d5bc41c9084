/*
 * Runs the time-zone queries on small images built in memory and pins their statuses, offsets,
 * abbreviations and flags. The fixture holds the sample image, and its helpers fold the results of
 * a call into one number or one line of text, so that a single comparison also shows which results
 * were left unwritten. Lookups by instant, by local reading and by abbreviation all read that
 * image. The listing tests drive a step function until it returns null, and those that need other
 * periods build their own image.
 */
#include <gmock/gmock.h>

#include "samples.h"
#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/numbers.h"

namespace tessel::test {
namespace {

using testing::ElementsAre;

class ZoneQueryTest : public testing::Test {
 protected:
  // At an odd address, as a caller's buffer may have it.
  const ltzfile* zones() const { return reinterpret_cast<const ltzfile*>(bytes_.data() + 1); }

  // Returns the id, or the status negated, so one int tells both apart. The cast comes before the
  // minus because a negated ub4 would wrap to a large positive number. The name is taken by value
  // since ltzID wants a writable text.
  int id_of(std::string name) const {
    ub2 id;
    const ub4 status = ltzID(nullptr, nullptr, zones(), name.data(), &id);
    return status == LTZ_OK ? id : -static_cast<int>(status);
  }

  // "status offset abbreviation daylight ambiguous overlap", with 9 in what was not written.
  std::string local(ub2 id, const char* time, sb4 offset = 0, ub4 hint = 0) const {
    const LdiDate reading = datetime_of(std::string("TS ") + time);
    char abbreviation[8] = "9";
    ub1 daylight = 9;
    ub1 ambiguous = 9;
    sb4 overlap = 9;
    // `offset` is read as well as written: in an overlap the value passed in chooses the side.
    const ub4 status = ltzGetLocalByIndex(nullptr, nullptr, zones(), id, &reading, &offset,
                                          abbreviation, 8, &daylight, &ambiguous, &overlap, hint);
    std::ostringstream text;
    // The plus signs turn the ub1 values into ints, which would otherwise be printed as
    // characters.
    text << status << ' ' << offset << ' ' << abbreviation << ' ' << +daylight << ' ' << +ambiguous
         << ' ' << overlap;
    return text.str();
  }

 private:
  // The leading "x" is what shifts the image by one byte. It and the + 1 in zones() belong
  // together.
  ExactBuffer bytes_{"x" + sample_image().bytes};
};

TEST_F(ZoneQueryTest, NamesMatchInAnyCaseAndWithEitherDash) {
  EXPECT_EQ(id_of("TEST/two_seasons"), kSeasons);
  EXPECT_EQ(id_of("old-name"), kSynonym);
  EXPECT_EQ(id_of("Test/Link"), kLink);
  EXPECT_EQ(id_of("Test/Two"), -LTZ_NOT_FOUND);
  EXPECT_EQ(ltzCmp("ab", "ABC"), -1);
  // Bytes count as unsigned and capitals as small letters: 0xE9 - 'z' is 233 - 122 = 111. Signed
  // bytes would give a negative result, and an unfolded 'Z' would give 143.
  EXPECT_EQ(ltzCmp("a\xE9", "aZ"), 0xE9 - 'z');
}

TEST_F(ZoneQueryTest, ANameNeedsRoomForItsNul) {
  // "Old_Name" has eight characters, so nine bytes are just enough.
  const ExactBuffer name(9);
  const auto get = [&](ub2 id, ub4 size) {
    return ltzName(nullptr, nullptr, zones(), id, name.chars(), size);
  };
  // A size of 8 is refused with status 8. Ids 0 and 8192 are out of range and give 4, while 8191
  // is within it but has no entry and gives 5. The next line shows that none of the refusals
  // touched the buffer.
  EXPECT_THAT((std::vector{get(kSynonym, 8), get(0, 9), get(8192, 9), get(8191, 9)}),
              ElementsAre(8, 4, 4, 5));
  EXPECT_EQ(name.data()[0], ExactBuffer::kUnwritten);
  EXPECT_EQ(get(kSynonym, 9), 0u);
  EXPECT_STREQ(name.chars(), "Old_Name");
}

TEST_F(ZoneQueryTest, AnEbcdicHandleHasEbcdicTexts) {
  // The second has its small letters elsewhere, and katakana in their common place.
  for (const char* set : {".IBM037", ".IBM930"}) {
    const Locale ebcdic(set);
    std::string name = ebcdic.encode("test/link");
    ub2 id = 0;
    ltzID(ebcdic.handle(), ebcdic.glo(), zones(), name.data(), &id);
    // ltzID converts the caller's text in place, so afterwards the EBCDIC name is no longer there.
    EXPECT_EQ(name, "test/link");
    char text[16];
    ltzName(ebcdic.handle(), ebcdic.glo(), zones(), id, text, sizeof text);
    EXPECT_EQ(ebcdic.decode(text), "Test/Link");
    const LdiDate time = datetime_of("TS 2000-07-01");
    ltzGet(ebcdic.handle(), ebcdic.glo(), zones(), id, &time, nullptr, text, nullptr);
    EXPECT_EQ(ebcdic.decode(text), "CEST");
    // `text` still holds the EBCDIC "CEST" from ltzGet, which now goes in as the abbreviation to
    // be matched.
    EXPECT_EQ(ltzGetLocalA(ebcdic.handle(), ebcdic.glo(), zones(), id, &time, text, nullptr,
                           nullptr, nullptr),
              0u);
  }
}

TEST_F(ZoneQueryTest, RefusalsComeInOrder) {
  const auto status = [](const ltzfile* image, ub2 id, const char* time = "TS 2000-01-01") {
    const LdiDate instant = datetime_of(time);
    return ltzGet1(nullptr, nullptr, image, id, &instant, nullptr, nullptr, 0, nullptr);
  };
  // Each call but the last two has more than one thing wrong, and the status tells which is looked
  // at first. The type of the date comes before the missing image, and the magic and the version
  // come before the id, as 0 is itself out of range.
  EXPECT_EQ(status(nullptr, 0, "TSTZ 2000-01-01"), 2u);
  EXPECT_EQ(status(nullptr, 0), 1u);
  EXPECT_EQ(status(patched(sample_image(), 0, byte_swapped(timezone::kMagic)).get(), 0), 2u);
  EXPECT_EQ(status(patched(sample_image(), 8, ub2{2}).get(), 0), 3u);
  EXPECT_EQ(status(zones(), 8192), 4u);
  EXPECT_EQ(status(zones(), 2), 5u);
}

TEST_F(ZoneQueryTest, AnInstantGetsTheLastTransitionNotAfterIt) {
  const std::pair<const char*, ub4> cases[] = {{"TS -4712-01-01", 0},
                                               {"TS 2000-04-01 00:59:59.999", 0},
                                               {"TS 2000-04-01 01:00:00", 1},
                                               {"TS 2001-09-30 23:00:00", 3},
                                               {"TS 9999-12-31", 4}};
  constexpr ub4 kFirst = 2;  // after the unused transition and that of the fixed zone
  // Odd positions are summers. 2001-09-30 is past the changes of April 2000, October 2000 and
  // April 2001, so its position is 3 and its index 2 + 3 = 5. The case with .999 shows that
  // fractions are not rounded up into the next period.
  for (const auto& [time, position] : cases) {
    const LdiDate instant = datetime_of(time);
    sb4 offset;
    ub4 index;
    // Room for "CET" and its NUL only. Status 8 reports the text that did not fit, yet the index
    // and the offset are still expected to be right.
    char abbreviation[4];
    // A synonym follows the rules of its low nine bits, not those of its own entry.
    const ub4 status = ltzGetIndex(nullptr, nullptr, zones(), kSynonym, &instant, &offset,
                                   abbreviation, 4, nullptr, &index);
    EXPECT_EQ(status, position % 2 == 1 ? 8u : 0u) << time;  // "CEST" does not fit
    EXPECT_EQ(index, kFirst + position) << time;
    EXPECT_EQ(offset, position % 2 == 1 ? 7200 : 3600) << time;
  }
}

TEST_F(ZoneQueryTest, GapsAndOverlapsAreReportedWhateverTheHint) {
  // None, other zones' transitions, and this zone's first and second.
  for (const ub4 hint : {0, 1, 7, 1000000, 2, 3}) {
    SCOPED_TRACE(hint);
    EXPECT_EQ(local(kSeasons, "-4712-01-01 00:00:00", 0, hint), "0 3600 CET 0 0 9");
    EXPECT_EQ(local(kSeasons, "2000-04-01 01:59:59", 0, hint), "0 3600 CET 0 0 9");
    // In a gap the offset and abbreviation from before it are given along with status 7, and the
    // three remaining results stay unwritten.
    EXPECT_EQ(local(kSeasons, "2000-04-01 02:30:00", 0, hint), "7 3600 CET 0 9 9");
    EXPECT_EQ(local(kSeasons, "2000-04-01 03:00:00", 0, hint), "0 7200 CEST 1 0 9");
    EXPECT_EQ(local(kSeasons, "2000-10-01 02:30:00", 0, hint), "0 3600 CET 0 1 3600");
    // The 7200 passed in picks the first pass through the hour. The line before passes 0 and gets
    // the second, and the line after passes 7200 for a reading that occurs once, where it has no
    // effect.
    EXPECT_EQ(local(kSeasons, "2000-10-01 02:30:00", 7200, hint), "0 7200 CEST 1 1 3600");
    EXPECT_EQ(local(kSeasons, "2000-10-01 03:00:00", 7200, hint), "0 3600 CET 0 0 9");
    EXPECT_EQ(local(kFixed, "2000-10-01 02:30:00", 0, hint), "0 -12600 NST 0 0 9");
  }
  // 0 is a real offset here, that of "+00", yet the later side is given: a 0 passed in does not
  // choose.
  EXPECT_EQ(local(kIslands, "2000-10-01 00:30:00", 0), "0 -3600 -01 0 1 3600");
  const LdiDate skipped = datetime_of("TS 2000-04-01 02:30:00");
  // With no place for any result, ltzGetLocal returns 0 for a reading that ltzGetLocalByIndex
  // reports as skipped.
  EXPECT_EQ(ltzGetLocal(nullptr, nullptr, zones(), kSeasons, &skipped, nullptr, nullptr, 0, nullptr,
                        nullptr),
            0u);
}

TEST_F(ZoneQueryTest, AnAbbreviationChoosesInAnOverlapAndMustFit) {
  // No offset in the samples is 1, so finding it afterwards also proves that a refusal left
  // `offset` alone.
  constexpr sb4 kRefused = 1;
  // An empty abbreviation gets the later side. One that does not belong to the reading is refused
  // even where there is nothing to choose, as with "CET" in July. The sign of a numeric
  // abbreviation may be left out, but "+01" does not match "-01".
  struct {
    ub2 id;
    const char* time;
    std::string abbreviation;
    sb4 offset;
  } cases[] = {{kSeasons, "TS 2000-10-01 02:30:00", "CEST", 7200},
               {kSeasons, "TS 2000-10-01 02:30:00", "CET", 3600},
               {kSeasons, "TS 2000-10-01 02:30:00", "", 3600},
               {kSeasons, "TS 2000-10-01 02:30:00", "EST", kRefused},
               {kSeasons, "TS 2000-07-01 12:00:00", "CET", kRefused},
               {kIslands, "TS 2000-10-01 00:30:00", "00", 0},
               {kIslands, "TS 2000-10-01 00:30:00", "01", -3600},
               {kIslands, "TS 2001-01-01 00:00:00", "+01", kRefused}};
  for (auto& test : cases) {
    const LdiDate reading = datetime_of(test.time);
    sb4 offset = kRefused;
    const ub4 status = ltzGetLocalA(nullptr, nullptr, zones(), test.id, &reading,
                                    test.abbreviation.data(), &offset, nullptr, nullptr);
    EXPECT_EQ(status, test.offset == kRefused ? 6u : 0u) << test.time << test.abbreviation;
    EXPECT_EQ(offset, test.offset) << test.time << test.abbreviation;
  }
}

// The caller owns the state, so a second call shows what the step function does after its end.
template <typename State>
std::vector<std::string> pairs(const ltzfile* zones, const char* (*step)(const ltzfile*, State*),
                               State& state) {
  std::vector<std::string> listed;
  while (const char* name = step(zones, &state)) {
    listed.push_back(std::string(name) + " " + state.abbreviation);
  }
  return listed;
}

TEST_F(ZoneQueryTest, ListingsGiveEachAbbreviationOfEachNameOnce) {
  const auto expected = ElementsAre("Fixed NST", "Old_Name NST", "Test/Islands +00",
                                    "Test/Islands -01", "Test/Link CET", "Test/Link CEST",
                                    "Test/Two-Seasons CET", "Test/Two-Seasons CEST");
  ltzStepAState a{};
  EXPECT_THAT(pairs(zones(), ltzStepA, a), expected);
  // After its null, ltzStepA starts again with the same state, while ltzStepB below stays at the
  // end.
  EXPECT_THAT(pairs(zones(), ltzStepA, a), expected);
  ltzStepBState b{};
  EXPECT_THAT(pairs(zones(), ltzStepB, b), expected);
  EXPECT_THAT(pairs(zones(), ltzStepB, b), ElementsAre());
}

TEST(ZoneListingTest, OnlyTheAllocatingListingTakesAnyAbbreviations) {
  // 25 years make 1 + 2 * 25 = 51 periods, renamed A0 to A50 so that none is a repeat. The other
  // image has a single abbreviation of seven letters. Either is enough for ltzStepB to list
  // nothing.
  Periods many = seasons(1900, 25);
  for (size_t i = 0; i < many.size(); ++i) many[i].abbreviation = "A" + std::to_string(i);
  for (const Periods& periods : {many, Periods{period("", 0, "TOOLONG")}}) {
    const ZoneImage image({{1, "Zone", periods}}, 1);
    ltzStepAState a{};
    const std::vector<std::string> listed = pairs(image.get(), ltzStepA, a);
    ASSERT_EQ(listed.size(), periods.size());
    EXPECT_EQ(listed.front(), "Zone " + periods.front().abbreviation);
    EXPECT_EQ(listed.back(), "Zone " + periods.back().abbreviation);
    ltzStepBState b{};
    EXPECT_EQ(ltzStepB(image.get(), &b), nullptr);
  }
}

TEST(ZoneListingTest, ATransitionArrayIsACountAndRows) {
  const ZoneImage image({{1, "Long", seasons(1850, 150)}, {2, "Short", {period("", -210, "X")}}},
                        1);
  // The bytes are copied before they are given back to ltzFreeTransArray, which must also accept
  // what a refused call left.
  const auto array = [&](decltype(ltzGetTransArray) get, ub2 id) {
    ub1* bytes;
    ub4 size;
    const ub4 status = get(image.get(), id, &bytes, &size);
    const std::string result(bytes, bytes + size);
    EXPECT_EQ(status, size == 0 ? 5u : 0u);
    EXPECT_EQ(ltzFreeTransArray(&bytes), 0u);
    return result;
  };
  EXPECT_EQ(to_hex(array(ltzGetTransArray, 2)), "01 64 65 01 01 01 01 01 11 1E 00");
  EXPECT_EQ(array(ltzGetTransArray, 3), "");
  const std::string small = array(ltzGetTransArray, 1);
  const std::string large = array(ltzGetTransArrayLarge, 1);
  // 150 years make 1 + 2 * 150 = 301 rows of ten bytes, and one byte of count brings that to 3011.
  // 301 does not fit in that byte, so it holds FF. The large form counts in four bytes, where 301
  // is 0x12D, and its rows are the same.
  EXPECT_EQ(small.size(), 3011u);
  EXPECT_EQ(small, "\xFF" + large.substr(4));
  EXPECT_EQ(to_hex(large.substr(0, 4)), "00 00 01 2D");
  // 14 is the four bytes of count and the first row, so this is the second row.
  EXPECT_EQ(to_hex(large.substr(14, 10)), "76 96 04 01 02 01 01 16 3C 01");
}

}  // namespace
}  // namespace tessel::test
