// Damages a small time-zone file as the input says. If the library still loads it, every query runs
// on it; the streamed comparison must bear it either way.
#include <tesselcore/datetime.h>
#include <tesselcore/os_file.h>
#include <tesselcore/timezone_file.h>
#include <tesselcore/timezone_upgrade.h>

#include "support/fuzz_input.h"
#include "support/temporary_folder.h"
#include "support/zones.h"
#include "timezone/format.h"

namespace tessel::test {
namespace {

// Ids 0 and 4 have no zone in the image, so the queries also meet an id below and one above those
// in use.
constexpr ub2 kLastId = 4;

ZoneImage make_image(ub2 version) {
  std::vector<datagen::ZonePeriod> seasons{period("", 60, "CET")};
  for (const std::string year : {"2000", "2001", "2002", "2003", "2004"}) {
    seasons.push_back(period(year + "-04-01 01:00:00", 120, "CEST", true));
    seasons.push_back(period(year + "-10-01 01:00:00", 60, "CET"));
  }
  return {{{1, "Fixed", {period("", -180, "-03")}}, {2, "Seasons", seasons}, {3, "Link", {}, 2}},
          version};
}

// Most of a file is empty directory entries, so positions count only the rest.
std::string damaged(std::string bytes, FuzzInput& input) {
  constexpr size_t kUsed =
      sizeof(timezone::ImageHeader) + (kLastId + 1) * sizeof(timezone::ZoneEntry);
  constexpr size_t kSkipped = timezone::kDirectoryEnd - kUsed;
  for (int edits = input.byte() % 16; edits > 0; --edits) {
    // Positions run over the file without the gap. If kUsed were 100 and kDirectoryEnd 1000,
    // position 99 would stay and 100 would become byte 1000.
    const size_t position = input.value<uint16_t>() % (bytes.size() - kSkipped);
    bytes[position < kUsed ? position : position + kSkipped] = static_cast<char>(input.byte());
  }
  return bytes;
}

void query_zone(const ltzfile* zones, const ltzfile* other, ub2 id, LdiDate time) {
  const ExactBuffer text(8);
  sb4 offset = 7200;
  sb4 overlap;
  ub1 flag;
  ub4 index = 0;
  time.type = LDI_TIMESTAMP;
  ltzName(nullptr, nullptr, zones, id, text.chars(), text.size());
  ltzGetIndex(nullptr, nullptr, zones, id, &time, &offset, text.chars(), 8, &flag, &index);
  // A region of 0 asks with the index just found, and other values with a different one. This has
  // to happen before `region` is overwritten below.
  ltzGetLocalByIndex(nullptr, nullptr, zones, id, &time, &offset, text.chars(), 8, &flag, &flag,
                     &overlap, index ^ time.region);
  char abbreviation[] = "03";
  ltzGetLocalA(nullptr, nullptr, zones, id, &time, abbreviation, &offset, &flag, &flag);
  ub1* array;
  // The result is not looked at, so `array` has to be set even for a damaged zone, as it is freed
  // next.
  ltzGetTransArray(zones, id, &array, &index);
  FUZZ_CHECK(ltzFreeTransArray(&array) == LTZ_OK);

  LdiDate out;
  time.type = LDI_TIMESTAMP_TZ;
  time.region = id;
  LdiDateTimeUpgrade(&time, &out, 0, 0, 0, 9, other, zones, nullptr);
  LdiTZInter session = zone_of("#2");
  LdiDateDateConvert(&time, &out, LDI_TIMESTAMP_LTZ, nullptr, &session, 0, 0, zones);

  ltzZoneDelta range;
  // The call stores the next state, but the test comes after the body, so a range that arrives
  // together with LTZ_WALK_DONE is still queried.
  for (ub1 state = LTZ_WALK_START; state != LTZ_WALK_DONE;) {
    FUZZ_CHECK(ltzGetZoneDelta(zones, other, id, &range, sizeof range, &state) == LTZ_OK);
    ub4 count;
    ltzGetZoneDeltaTransNum(id, zones, &range, &count);
    // Both buffers hold exactly `count` entries, so a count that is too low shows as a write past
    // the end.
    const ExactBuffer times(count * sizeof(LdiDate));
    const ExactBuffer offsets(count * sizeof(ub4));
    ltzGetZoneDeltaTrans(zones, id, &range, times.as<LdiDate>(), times.size(), offsets.as<ub4>(),
                         offsets.size());
  }
}

void list_names(const ltzfile* zones) {
  ltzStepAState a{};
  while (const char* name = ltzStepA(zones, &a)) {
    ub2 id;
    ltzID(nullptr, nullptr, zones, std::string(name).data(), &id);
  }
  // An abbreviation must end within 7 bytes, its zero included.
  ltzStepBState b{};
  while (ltzStepB(zones, &b) != nullptr) FUZZ_CHECK(std::string(b.abbreviation).size() < 7);
}

void run(FuzzInput input) {
  static const TemporaryFolder folder;
  // The undamaged image is built once. damaged() works on a copy of its bytes, so it can serve as
  // the other side of the comparisons.
  static const ZoneImage sound = make_image(1);
  const std::string path = folder.write("zones.dat", damaged(sound.bytes, input));

  SlosError error;
  LdiTZDelta streamed;
  SlfStream* file = SlfFopen(path.c_str(), nullptr, SLF_READ, 0, SLF_NAMED_FILE, &error, 0);
  const ub4 stream_status =
      ltzTZGetDeltaFromDisk(sound.get(), nullptr, 1, 1, file, &streamed, sizeof streamed);
  SlfFclose(file, &error, 0);

  ub4 size;
  // A file that the library refuses ends the run here or at the next steps, after the streamed
  // comparison has seen it.
  if (LdiTZGetFileSize(path.c_str(), &size) != 0) return;
  const ExactBuffer image(size);
  if (LdiTZReadFile(path.c_str(), image.data(), &size) != 0) return;
  const auto* zones = image.as<ltzfile>();
  LdiTZDelta delta;
  if (LdiTZGetDelta(sound.get(), zones, &delta, sizeof delta) != 0) return;
  // A failed stream leaves nothing to compare. When both ways succeed, they must agree on
  // `affected`.
  if (stream_status == LTZ_OK) {
    FUZZ_CHECK(std::equal(delta.affected, std::end(delta.affected), streamed.affected));
  }
  // The two files change places here, and `delta` is overwritten, so this comes after the check.
  ltzGetDelta(zones, sound.get(), &delta, sizeof delta);
  list_names(zones);
  const auto time = input.value<LdiDate>();
  // `zones` points into `image`, which therefore has to live until the last query is done.
  for (ub2 id = 0; id <= kLastId; ++id) query_zone(zones, sound.get(), id, time);
}

}  // namespace
}  // namespace tessel::test

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  tessel::test::run({data, size});
  return 0;
}
