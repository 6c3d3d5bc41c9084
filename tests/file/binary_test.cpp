// Record mode and block mode.
#include <sys/mman.h>

#include <random>

#include "files.h"

namespace tessel::test {
namespace {

using namespace std::string_literals;
using testing::ElementsAre;

using RecordTest = Files;
using BlockTest = Files;

std::string numbers() {
  std::string text;
  for (int number = 0; text.size() < 20'000; ++number) text += std::to_string(number);
  return text;
}

TEST_F(RecordTest, OnlyWholeRecordsMove) {
  lfifile* out = open(name("f"), LFIOPTY_OUTPUT, LFIRF_RECORD, 3);
  EXPECT_EQ(write(out, "ab"), 0);
  EXPECT_EQ(write(out, "abcdefg"), 6);
  EXPECT_EQ(content("f"), "");
  EXPECT_EQ(lfiflu(context, out), 0);
  EXPECT_EQ(content("f"), "abcdef");

  for (const size_t most_per_read : {SIZE_MAX, size_t{2}, size_t{4}}) {
    lfifile* in = open_content("abcdefghijk", LFIRF_RECORD, 3);
    faults.most_per_read = most_per_read;
    EXPECT_EQ(read(in, 2), "");
    EXPECT_THAT(read_all(in, 7), ElementsAre("abcdef", "ghi"));
    EXPECT_EQ(read(in), "<end>");
  }
}

// Against a string that stands for the file.
TEST_F(RecordTest, RandomAccessKeepsEveryOtherRecord) {
  std::minstd_rand random(1);
  for (const size_t size : {1, 100, 270, 1500}) {
    faults.most_per_read = size == 100 ? 300 : SIZE_MAX;
    std::string model(5 * size, 'o');
    folder.write("f", model);
    lfifile* file = open(name("f"), kUpdate, LFIRF_RECORD, size, LFIOPTY_RANDOM);
    size_t position = 0;
    for (int step = 0; step < 1500; ++step) {
      const size_t length = (1 + random() % 5) * size;
      switch (random() % 7) {
        case 0: ASSERT_EQ(lfiflu(context, file), 0); break;
        case 1:
        case 2:
          position = random() % (model.size() / size + 4) * size;
          ASSERT_EQ(lfilsek(context, file, position / size), 0);
          break;
        case 3:
        case 4:
          model.resize(std::max(model.size(), position + length));
          model.replace(position, length, length, 'a' + step % 26);
          ASSERT_EQ(write(file, model.substr(position, length)), length);
          position += length;
          break;
        default:
          const bool at_end = position >= model.size();
          ASSERT_EQ(read(file, length), at_end ? "<end>" : model.substr(position, length));
          if (!at_end) position = std::min(position + length, model.size());
      }
    }
    EXPECT_EQ(lficls(context, file), 0);
    EXPECT_EQ(content("f"), model);
  }
}

TEST_F(RecordTest, AShortWriteFailsAndIsNotRepeated) {
  lfifile* file = open(name("f"), LFIOPTY_OUTPUT, LFIRF_RECORD, 3);
  write(file, "abcdef");
  std::optional<FullDisk> full(4);
  const sword flushed = lfiflu(context, file);
  full.reset();
  EXPECT_EQ(errors_of(flushed), "LFI-1001*");
  EXPECT_EQ(lficls(context, file), 0);
  EXPECT_EQ(content("f"), "abcdef");
}

// As when a signal cuts a write to a pipe.
TEST_F(RecordTest, ASequentialWriteGoesOnWhileItMakesProgress) {
  lfifile* file = open(name("f"), LFIOPTY_OUTPUT, LFIRF_RECORD, 3);
  write(file, "abcdef");
  faults.most_per_write = 4;
  const sword closed = lficls(context, file);
  faults = {};
  EXPECT_EQ(closed, 0);
  EXPECT_EQ(content("f"), "abcdef");
}

TEST_F(RecordTest, AFailureInsideARecordLosesNoneOfIt) {
  lfifile* file = open_content("abcdefghi", LFIRF_RECORD, 3);
  faults = {.most_per_read = 4, .reads_before_failure = 1};
  EXPECT_EQ(read(file), "LFI-1005 LFI-1003 LFI-1516*");
  EXPECT_THAT(read_all(file, 3), ElementsAre("abc", "def", "ghi"));
}

TEST_F(RecordTest, WhatIsReadBeforeAFailureComesFirst) {
  const std::string bytes = numbers();
  folder.write("f", bytes);
  for (const ub2 access : {LFIOPTY_SEQUENTIAL, LFIOPTY_RANDOM}) {
    lfifile* file = open(name("f"), LFIOPTY_INPUT, LFIRF_RECORD, 1, access);
    faults.reads_before_failure = 2;
    EXPECT_THAT(read_all(file, 30'000), ElementsAre(bytes.substr(0, 2048), bytes.substr(2048)));
  }
}

TEST_F(RecordTest, FailuresAreReported) {
  EXPECT_EQ(read(open(name(""), LFIOPTY_INPUT, LFIRF_RECORD)), "LFI-1005 LFI-1003 LFI-1516*");
  EXPECT_EQ(errors_of(lfilsek(context, open_content("", LFIRF_RECORD), 0)), "LFI-102*");
  lfifile* file = open(name("input"), kUpdate, LFIRF_RECORD, 256, LFIOPTY_RANDOM);
  EXPECT_EQ(lfilsek(context, file, ub8{1} << 56), 0);  // whose offset would wrap to 0
  EXPECT_EQ(errors_of(write(file, std::string(256, 'x'))), "LFI-4 LFI-1519*");
}

TEST_F(BlockTest, SeeksAndTells) {
  folder.write("f", "0123456789");
  lfifile* file = open(name("f"), kUpdate, LFIRF_BLOCK, 0, LFIOPTY_RANDOM);
  EXPECT_EQ(lfiskb(context, file, LFI_FROM_END, 4, LFI_BACKWARD), 0);
  EXPECT_EQ(read(file, 2), "67");
  EXPECT_EQ(write(file, "xyz"), 3);
  ub8 position = 0;
  EXPECT_EQ(lfitell(context, file, &position), 0);
  EXPECT_EQ(position, 11);
  EXPECT_EQ(read(file), "<end>");
  EXPECT_EQ(write(file, "refused"), LFI_END_OF_FILE);
  EXPECT_EQ(lfiskbn(context, file, LFI_FROM_POSITION, 1, LFI_FORWARD), 0);
  EXPECT_EQ(lfioldwr_OBSOLETE(context, file, "!", 1), 1);
  EXPECT_EQ(lfiskb(context, file, LFI_FROM_START, 5, LFI_FORWARD), 0);
  EXPECT_EQ(read(file), "567xyz\0!"s);
}

TEST_F(BlockTest, ALargeReadMayFollowAWrite) {
  std::string bytes = numbers();
  folder.write("f", bytes);
  lfifile* file = open(name("f"), kUpdate, LFIRF_BLOCK, 0, LFIOPTY_RANDOM);
  write(file, "abc");
  EXPECT_EQ(read(file, 10'000), bytes.substr(3, 10'000));
  write(file, "xyz");
  EXPECT_EQ(lficls(context, file), 0);
  EXPECT_EQ(content("f"), bytes.replace(0, 3, "abc").replace(10'003, 3, "xyz"));

  file = open(name("f"), kUpdate, LFIRF_BLOCK, 0, LFIOPTY_RANDOM);
  EXPECT_EQ(read(file, 30'000), bytes);
  write(file, "lost");
  const std::string on_full_disk = (FullDisk(1), read(file, 10'000));
  EXPECT_EQ(on_full_disk, "LFI-152 LFI-1510*");
  EXPECT_EQ(errors_of(lficls(context, file)), "LFI-116*");
}

// Whatever the call that meets the full disk, and however well later ones do.
TEST_F(BlockTest, ACloseTellsOfBytesThatAFullDiskHasLost) {
  const struct {
    std::function<sb8(lfifile*)> call;
    const char* errors;
  } cases[] = {
      {[&](lfifile* file) { return write(file, std::string(10'000, 'x')); }, "LFI-4 LFI-1507*"},
      {[&](lfifile* file) { return lfiflu(context, file); }, "LFI-1506*"},
      {[&](lfifile* file) { return lfiskb(context, file, LFI_FROM_START, 0, LFI_FORWARD); },
       "LFI-103 LFI-1504*"}};
  for (const auto& row : cases) {
    folder.write("f", numbers());
    lfifile* file = open(name("f"), kUpdate, LFIRF_BLOCK, 0, LFIOPTY_RANDOM);
    EXPECT_EQ(write(file, "lost"), 4);
    const sb8 on_full_disk = (FullDisk(0), row.call(file));
    EXPECT_EQ(errors_of(on_full_disk), row.errors);
    EXPECT_EQ(lfiskb(context, file, LFI_FROM_START, 5, LFI_FORWARD), 0);
    EXPECT_EQ(read(file, 3), numbers().substr(5, 3));
    EXPECT_EQ(write(file, "kept"), 4);
    EXPECT_EQ(errors_of(lficls(context, file)), "LFI-116*");
  }
}

TEST_F(BlockTest, AReadThatFailsLosesNothing) {
  constexpr size_t kPage = 4096;
  auto* const memory = static_cast<char*>(
      mmap(nullptr, 2 * kPage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
  munmap(memory + kPage, kPage);
  lfifile* file = open(lfimknam(context, nullptr, "/proc/self/mem", 0, 0), kUpdate, LFIRF_BLOCK, 0,
                       LFIOPTY_RANDOM);
  lfiskb(context, file, LFI_FROM_START, reinterpret_cast<uintptr_t>(memory + kPage - 4),
         LFI_FORWARD);
  EXPECT_EQ(write(file, "kept"), 4);
  EXPECT_EQ(read(file, 2 * kPage), "LFI-152 LFI-1510*");
  EXPECT_EQ(lficls(context, file), 0);
  EXPECT_EQ(std::string(memory + kPage - 4, 4), "kept");
  munmap(memory, kPage);
}

TEST_F(BlockTest, InputIsTheSameInPiecesOfAnySize) {
  const std::string bytes = numbers();
  folder.write("f", bytes);
  for (const ub4 direct : {0U, ub4{LFIOPTY_DIRECT}}) {
    lfifile* file = open(name("f"), LFIOPTY_INPUT | direct, LFIRF_BLOCK, 0, LFIOPTY_RANDOM);
    size_t expected = 0;
    for (const size_t size : {5, 4090, 2, 9000, 4096, 7}) {
      EXPECT_EQ(read(file, size), bytes.substr(expected, size));
      expected += size;
      if (size % 2 == 0) continue;
      EXPECT_EQ(lfiskb(context, file, LFI_FROM_POSITION, 3, LFI_BACKWARD), 0);
      expected -= 3;
    }
    EXPECT_EQ(read(file, 1), bytes.substr(expected, 1));
    ub8 position = 0;
    EXPECT_EQ(lfitell(context, file, &position), 0);
    EXPECT_EQ(position, expected + 1);
    EXPECT_EQ(lfiskb(context, file, LFI_FROM_END, 4, LFI_BACKWARD), 0);
    EXPECT_THAT(read_all(file), testing::ElementsAre(bytes.substr(bytes.size() - 4)));
  }
}

TEST_F(BlockTest, BadSeeksAreRefused) {
  lfifile* sequential = open_content("abc", LFIRF_BLOCK);
  lfifile* file = open(name("input"), LFIOPTY_INPUT, LFIRF_BLOCK, 0, LFIOPTY_RANDOM);
  const struct {
    lfifile* file;
    ub4 origin;
    ub8 distance;
    sb1 direction;
    const char* errors;
  } cases[] = {{file, LFI_FROM_START, 0, LFI_BACKWARD, "LFI-6*"},
               {file, 3, 0, LFI_FORWARD, "LFI-6*"},
               {file, LFI_FROM_END, 0, 2, "LFI-6*"},
               {file, LFI_FROM_END, 4, LFI_BACKWARD, "LFI-103 LFI-1504*"},
               {file, LFI_FROM_END, UINT64_MAX, LFI_FORWARD, "LFI-103 LFI-1504*"},
               {sequential, LFI_FROM_START, 0, LFI_FORWARD, "LFI-102*"},
               {open_content("abc", LFIRF_TEXT), LFI_FROM_START, 0, LFI_FORWARD, "LFI-148*"}};
  for (const auto& row : cases) {
    EXPECT_EQ(errors_of(lfiskb(context, row.file, row.origin, row.distance, row.direction)),
              row.errors);
  }
  EXPECT_EQ(errors_of(lfilsek(context, file, 1)), "LFI-103*");
  EXPECT_EQ(read(open(name(""), LFIOPTY_INPUT, LFIRF_BLOCK)), "LFI-152 LFI-1510*");
}

}  // namespace
}  // namespace tessel::test
