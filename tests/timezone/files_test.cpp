#include <gtest/gtest.h>
#include <tesselcore/os_file.h>
#include <tesselcore/timezone_file.h>

#include "samples.h"
#include "support/exact_buffer.h"
#include "zone_home.h"

namespace tessel::test {
namespace {

using timezone::ImageHeader;
using timezone::ZoneEntry;

class ZoneFileTest : public testing::Test {
 protected:
  // The path within the zone directory, or the status.
  std::string search(ub2 version, ub2 flags, ub4 path_size = LDI_ZONE_PATH_SIZE) const {
    const ExactBuffer path(path_size);
    const ub4 status =
        LdiTZGetPathAndSize(version, flags, path.chars(), path_size, nullptr, nullptr, nullptr);
    if (status != LDI_FILE_OK) return std::to_string(status);
    return path.chars() + home_.path("zazevuv/zoneinfo/").size();
  }

  // The results of reading and of mapping.
  std::pair<ub4, ub4> load_both_ways(const std::string& bytes) const {
    const std::string path = home_.install("file.dat", bytes);
    const ExactBuffer buffer(bytes.size());
    ub4 size = bytes.size();
    const ub4 read = LdiTZReadFile(path.c_str(), buffer.data(), &size);
    EXPECT_EQ(size == 0, read != 0);
    const void* image;
    SlfMapping* mapping;
    const ub4 mapped = LdiTZMapFile(path.c_str(), &image, &size, &mapping);
    EXPECT_EQ(image == nullptr, mapped != 0);
    if (mapped == 0) ldiutzd(mapping);
    return {read, mapped};
  }

  ZoneHome home_;
};

TEST_F(ZoneFileTest, TheSearchGoesByHeaders) {
  EXPECT_EQ(search(0, LTZ_KIND_LARGE), "6");
  home_.install("timezlrg_31.dat", sample_image(31).bytes);
  const std::string newest = home_.install("a.dat", sample_image(32).bytes);
  home_.install("timezlrg_33.txt", sample_image(33).bytes);
  home_.install("timezlrg_34.dat", "junk");
  home_.install("timezone_35.dat", sample_image(35, LTZ_KIND_SMALL).bytes);
  home_.install("big/b.dat", sample_image(36).bytes);
  EXPECT_EQ(search(0, LTZ_KIND_LARGE), "a.dat");
  EXPECT_EQ(search(0, LTZ_KIND_SMALL), "timezone_35.dat");
  EXPECT_EQ(search(31, LTZ_KIND_LARGE), "timezlrg_31.dat");
  EXPECT_EQ(search(32, LTZ_KIND_LARGE), "a.dat");
  EXPECT_EQ(search(34, LTZ_KIND_LARGE), "6");
  EXPECT_EQ(search(31, 3), "0");
  EXPECT_EQ(search(0, int{LTZ_KIND_LARGE} | LDI_ZONE_DIRECTORY_BIG), "big/b.dat");
  EXPECT_EQ(search(0, LTZ_KIND_LARGE | 0x30), "1");
  EXPECT_EQ(search(0, LTZ_KIND_LARGE, newest.size()), "7");
  EXPECT_EQ(search(0, LTZ_KIND_LARGE, newest.size() + 1), "a.dat");
  unsetenv("VELMAR_HOME");
  EXPECT_EQ(search(0, LTZ_KIND_LARGE), "0");
}

TEST_F(ZoneFileTest, APathMayHave255Bytes) {
  setenv("VELMAR_HOME", "/h", 1);
  const size_t room = 255 - std::strlen("/h/zazevuv/zoneinfo/");
  const ExactBuffer path(LDI_ZONE_PATH_SIZE);
  EXPECT_EQ(sLdiGetFullPath(std::string(room, 'n').c_str(), path.chars(), 0), 8u);
  EXPECT_EQ(sLdiGetFullPath(std::string(room + 1, 'n').c_str(), path.chars(), 0), 1u);
}

TEST_F(ZoneFileTest, TheEnvironmentNamesTheDefaultFile) {
  const ZoneImage usual = sample_image(31);
  const ZoneImage named({{1, "Long", seasons(1900, 100)}}, 5, LTZ_KIND_SMALL);
  home_.install("timezlrg_31.dat", usual.bytes);
  ub4 size = 0;
  EXPECT_EQ(LdiTZGetMaxFileSize(&size), 8u);
  EXPECT_EQ(size, usual.bytes.size());

  setenv("VLM_TZFILE", home_.write("named", named.bytes).c_str(), 1);
  EXPECT_EQ(search(31, LTZ_KIND_LARGE), "timezlrg_31.dat");
  EXPECT_EQ(LdiTZGetMaxFileSize(&size), 8u);
  const ExactBuffer buffer(size);
  EXPECT_EQ(ldirtzd(buffer.data(), &size), 0u);
  EXPECT_TRUE(buffer.text() == named.bytes);
  --size;
  EXPECT_EQ(ldirtzd(buffer.data(), &size), 1804u);

  const void* image;
  SlfMapping* mapping;
  ub2 layout;
  ub2 version;
  ub2 kind;
  ASSERT_EQ(ldimtzd(&image, &size, &mapping), 0u);
  home_.write("named", "");  // a mapping does not notice
  EXPECT_EQ(lditzver(static_cast<const ltzfile*>(image), &layout, &version, &kind), 0u);
  EXPECT_EQ(std::tuple(layout, version, kind), std::tuple(3, 5, 1));
  EXPECT_EQ(ldiutzd(mapping), 0u);

  setenv("VLM_TZFILE", home_.path("missing").c_str(), 1);
  EXPECT_EQ(search(0, LTZ_KIND_LARGE), "2");
  EXPECT_EQ(ldigtzd(&size), 1804u);
}

TEST_F(ZoneFileTest, HeadersAreCheckedInEitherByteOrder) {
  const auto size_of = [](const ZoneImage& image, ub4 length = 16) {
    return sldigsz(image.get(), length, nullptr, nullptr);
  };
  EXPECT_EQ(size_of(sample_image(), 15), 3u);
  EXPECT_EQ(size_of(patched(sample_image(), 8, ub2{4})), 4u);
  EXPECT_EQ(size_of(patched(sample_image(), 4, ub4{2097152})), 2097152u);
  EXPECT_EQ(size_of(patched(sample_image(), 4, ub4{2097153})), 5u);

  ZoneImage foreign = sample_image();
  for (const auto& [from, to] : {std::pair{0, 4}, {4, 8}, {8, 10}, {10, 12}, {12, 14}}) {
    std::reverse(&foreign.bytes[from], &foreign.bytes[to]);
  }
  ub2 version = 0;
  EXPECT_EQ(sldigsz(foreign.get(), 16, &version, nullptr), foreign.bytes.size());
  EXPECT_EQ(version, 7);
  EXPECT_EQ(load_both_ways(foreign.bytes), std::pair(0u, 0u));
  EXPECT_EQ(lditzfid(foreign.get(), &version), 1804u);
}

TEST_F(ZoneFileTest, ADamagedFileIsRefused) {
  const ZoneImage sound = sample_image();
  const ImageHeader header = header_of(sound);
  const ub4 end = header.size;
  const size_t entry = entry_position(kSeasons);
  const ZoneImage unended = patched(patched(sound, end - 1, 'x'), header.rows + 4, end - 1);
  const ZoneImage damaged[] = {
      patched(sound, offsetof(ImageHeader, size), ub4{100}),
      patched(sound, offsetof(ImageHeader, name_count), ub2{9999}),
      patched(sound, offsetof(ImageHeader, transition_count), ub4{0x80000009}),
      patched(sound, offsetof(ImageHeader, row_count), ub4{0x20000006}),
      patched(sound, offsetof(ImageHeader, times), UINT32_MAX - 8),
      patched(sound, offsetof(ImageHeader, row_indexes), end - 1),
      patched(sound, offsetof(ImageHeader, flags), header.flags + 1),
      patched(sound, entry + offsetof(ZoneEntry, count), header.transition_count),
      patched(sound, entry + offsetof(ZoneEntry, first), UINT32_MAX),
      patched(sound, entry + offsetof(ZoneEntry, name), end),
      patched(sound, entry + offsetof(ZoneEntry, reference), ub2{8192}),
      patched(sound, header.names, end),
      patched(sound, header.names + 4, ub2{8192}),
      patched(sound, header.row_indexes + 2, static_cast<ub2>(header.row_count)),
      unended};
  for (const ZoneImage& image : damaged) {
    EXPECT_EQ(load_both_ways(image.bytes), std::pair(1804u, 1804u)) << &image - damaged;
  }
  EXPECT_EQ(load_both_ways(sound.bytes), std::pair(0u, 0u));
  EXPECT_EQ(load_both_ways(sound.bytes.substr(0, end - 1)), std::pair(1804u, 1804u));
  EXPECT_EQ(load_both_ways(sound.bytes + "more"), std::pair(0u, 1804u));
}

TEST_F(ZoneFileTest, TransitionTimesAreReadInWindowsUpToTheirEnd) {
  const ZoneImage image({{1, "Long", seasons(1900, 1700)}}, 1);
  const char* times = &image.bytes[header_of(image).times];
  SlosError error;
  SlfStream* file = SlfFopen(home_.install("a.dat", image.bytes).c_str(), nullptr, SLF_READ, 0,
                             SLF_NAMED_FILE, &error, 0);
  char small[39];
  EXPECT_EQ(ltzRead(file, 0, 10, 4, small, sizeof small), 8u);
  EXPECT_EQ(ltzRead(file, 0, 0x10000, 0x10000, small, sizeof small), 8u);
  EXPECT_EQ(ltzRead(file, image.bytes.size() - 5, 1, 6, small, sizeof small), 2u);

  void* window = nullptr;
  ub4 length;
  ub4 first = 0;
  ub4 last = 0;
  ub4 position;
  const auto read = [&](ub1 piece, ub4 from = 0, ub4 to = 0) {
    return ltzLookup(file, image.get(), piece, &window, &length, &first, &last, &position, from,
                     to);
  };
  for (const ub4 start : {0, 1638, 3276}) {
    ASSERT_EQ(read(LTZ_PIECE_NEXT_TIMES), 0u);
    EXPECT_EQ(std::pair(first, last), std::pair(start, start + 1637));
    EXPECT_EQ(length, start < 3276 ? 32760u : (3402 - 3276) * 20u);
    EXPECT_EQ(std::memcmp(window, times + start * 20, length), 0);
  }
  ASSERT_EQ(read(LTZ_PIECE_WANTED_TIMES, 5, 1642), 0u);
  EXPECT_EQ(std::memcmp(window, times + 5 * 20, 32760), 0);
  EXPECT_EQ(read(LTZ_PIECE_WANTED_TIMES, 5, 1643), 2u);
  EXPECT_EQ(window, nullptr);
  SlfFclose(file, &error, 0);
}

}  // namespace
}  // namespace tessel::test
