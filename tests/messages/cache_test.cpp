/*
 * Checks that looking up messages and their classes in a compiled file gives what the catalogue
 * says, whatever the size and form of the cache. The fixture compiles a source into a folder,
 * Messages opens it, and a cache is attached before the lookups that should use it. Some tests
 * then cut or restore the file, so that an answer can only have come from the slots. The last
 * tests make a lookup by hand: find the data block, fill a free slot, note the number and link the
 * slot in.
 */
#include <tesselcore/message_steps.h>

#include <filesystem>
#include <random>

#include "catalogue.h"

namespace tessel::test {
namespace {

constexpr size_t kSlot = sizeof(lmsslot);

class CacheTest : public testing::Test {
 protected:
  // One message a block.
  void compile_blocks(ub4 count) {
    std::string source;
    for (ub4 number = 1; number <= count; ++number) source += message_line(number, text_of(number));
    ASSERT_TRUE(folder.compile(source, english));
  }
  // 256 characters are half of a 512-byte block, so two texts would leave no byte for anything
  // else, and each message gets its own block.
  static std::string text_of(ub4 number) { return std::string(256, 'a' + number); }

  void cut_file_after(size_t blocks) { std::filesystem::resize_file(folder.file(), blocks * 512); }

  // In every form that a cache can take, with sizes around each boundary between forms.
  void expect_everything_found(const Catalogue& catalogue) {
    ASSERT_TRUE(folder.compile(catalogue.source, english));
    // Starts with the numbers on either side of 65536, where the narrow ones end, and those around
    // 131071; then come each message and the number after it.
    std::vector<ub4> numbers = {0, 65534, 65535, 65536, 131070, 131071};
    for (const auto& [number, message] : catalogue.messages) {
      numbers.insert(numbers.end(), {number, number + 1});
    }
    std::mt19937 random(1);
    for (const size_t size : {0, 5, 311, 544, 700, 1131, 1700, 2500, 9001, 1000000}) {
      // Forms 0 and 1 are the two modes filled on demand, and form 2 is mode 0 filled in advance.
      for (const int form : {0, 1, 2}) {
        Messages messages(folder, english);
        messages.attach_cache(size, size, form % 2, /*prime=*/form == 2);
        std::shuffle(numbers.begin(), numbers.end(), random);
        for (const ub4 number : numbers) {
          // The second round can be answered by the slot that the first one filled, and must not
          // differ.
          for (int round = 0; round < 2; ++round) {
            ASSERT_EQ(messages.find(number), catalogue.expected(number))
                << number << " with " << size << " bytes in form " << form;
          }
        }
      }
    }
  }

  const Locale english;
  MessageFolder folder;
};

TEST_F(CacheTest, ANarrowFileGivesTheSameWithAnyCache) {
  Catalogue catalogue;
  catalogue.add(0, 65535, 85);
  expect_everything_found(catalogue);
}

TEST_F(CacheTest, AWideFileGivesTheSameWithAnyCache) {
  Catalogue catalogue;
  catalogue.add(3, 65535, 381);
  catalogue.add(65536, 131070, 93);
  expect_everything_found(catalogue);
}

TEST_F(CacheTest, AnEmptyHalfGivesTheSameWithAnyCache) {
  Catalogue upper_only;
  upper_only.add(131000, 131070, 10);
  expect_everything_found(upper_only);

  Catalogue no_upper_classes;
  no_upper_classes.add(1, 4, 1);
  no_upper_classes.add(65536, 65536, 1);
  expect_everything_found(no_upper_classes);
}

TEST_F(CacheTest, AClassBeforeTheFirstMessageHidesNoOther) {
  // It shares its block with the next class, or has one to itself.
  for (const size_t length : {1, 255}) {
    for (const ub4 last : {0, 3, 65535}) {
      Catalogue catalogue;
      catalogue.source = "/c " + std::string(length, 'z') + "\n";
      catalogue.add(0, last, std::max<ub4>(last / 5, 1));
      expect_everything_found(catalogue);
    }
  }
}

TEST_F(CacheTest, TheReportedSizesHoldTheWholeFile) {
  Catalogue catalogue;
  catalogue.add(65500, 65600, 3);
  folder.compile(catalogue.source, english);
  Messages messages(folder, english);
  messages.cache_everything();
  EXPECT_EQ(messages.handle.primary.marker, 0);
  for (ub4 number = 65490; number < 65610; ++number) {
    EXPECT_EQ(messages.find(number), catalogue.expected(number));
  }
}

TEST_F(CacheTest, MessagesAloneLeaveTheFileOpenForClasses) {
  folder.compile(message_line(1, "one") + "/c k\n", english);
  // There is room for one slot, and only the messages get a cache, so the class names still come
  // from the file, which has to stay open.
  ExactBuffer cache(LMS_CACHE_HEADER_SIZE + kSlot);
  Messages messages(folder, english);
  lmsacin(cache.data(), cache.size(), LMS_CACHE_SINGLE_ENTRIES);
  lmsacbn(&messages.handle, cache.data(), 1);
  EXPECT_EQ(messages.handle.message_state, LMS_PART_CACHED);
  EXPECT_EQ(messages.handle.class_state, LMS_PART_OPEN);
  EXPECT_EQ(messages.find(1).names, "k ");
}

TEST_F(CacheTest, KeepsWhatWasUsedLast) {
  for (const auto& [mode, slot_size] : {std::pair<ub4, size_t>{0, kSlot}, {1, 304}}) {
    compile_blocks(4);
    Messages messages(folder, english);
    messages.attach_cache(32 + kSlot + 2 * slot_size, 0, mode, false);  // the index; two slots
    // Two slots are left for data. Using 1 again makes 2 the oldest, so 3 takes its slot. With the
    // file then empty, 1 and 3 come from the cache, 5 is known to be missing from the index, and 2
    // needs a read that fails.
    for (const ub4 number : {1, 2, 1, 3}) messages.find(number);
    cut_file_after(0);
    EXPECT_EQ(messages.text(1), text_of(1));
    EXPECT_EQ(messages.text(3), text_of(3));
    EXPECT_EQ(messages.find(5), missing(5));  // by the index alone
    const FoundMessage unreadable = {
        "Message 2 not found; Error in reading message file for product=shop, facility=abc\n",
        LMS_STATUS_BAD_FILE};
    EXPECT_EQ(messages.find(2), unreadable);
  }
}

TEST_F(CacheTest, AFailedReadSpoilsNoSlot) {
  Catalogue catalogue;
  catalogue.add(1, 700, 1);
  // The whole index and two data slots; one index slot alone.
  for (const size_t size : {5 * kSlot - 100, kSlot + 8}) {
    folder.compile(catalogue.source, english);
    const std::string file = read_file(folder.file());
    Messages messages(folder, english);
    messages.attach_cache(size, 0, LMS_CACHE_WHOLE_BLOCKS, false);
    for (const ub4 number : {5, 3, 1}) messages.find(number);
    // The read for 700 now fails, and the slot chosen for it may have lost its old block. Once the
    // file is back, every number must be found again, so such a slot must not count as holding
    // anything.
    cut_file_after(2);
    EXPECT_EQ(messages.find(700).status, LMS_STATUS_BAD_FILE);
    folder.write("abcus.msb", file);
    for (const ub4 number : {1, 3, 5, 700}) {
      EXPECT_EQ(messages.find(number), catalogue.expected(number));
    }
  }
}

TEST_F(CacheTest, AFailedSetUpLeavesTheHandleWithoutACache) {
  compile_blocks(3);
  // Message 1 lies within the four blocks that stay, but the whole file can no longer be loaded.
  cut_file_after(4);
  Messages messages(folder, english);
  messages.cache_everything();
  EXPECT_EQ(messages.handle.cache, nullptr);
  EXPECT_EQ(messages.text(1), text_of(1));
}

TEST_F(CacheTest, ABufferThatIsTooSmallIsMarkedAndIgnored) {
  compile_blocks(1);
  const struct {
    size_t size, reserve, class_size;
  } cases[] = {{135, 0, 0}, {200, 65, 0}, {8, 9, 0}, {200, 0, 65}};
  for (const auto& row : cases) {
    const ExactBuffer cache(row.size);
    Messages messages(folder, english);
    lmsaci1(cache.data(), row.size, row.reserve, LMS_CACHE_WHOLE_BLOCKS);
    lmsacb(&messages.handle, cache.data(), 1, 1, row.class_size);
    EXPECT_EQ(cache.chars()[0], 'X');
    EXPECT_EQ(messages.handle.cache, nullptr);
  }
  char untouched = 'u';
  lmsacin(&untouched, 0, LMS_CACHE_WHOLE_BLOCKS);
  EXPECT_EQ(untouched, 'u');
}

TEST_F(CacheTest, TheStepsMakeALookup) {
  compile_blocks(3);
  Messages messages(folder, english);
  messages.attach_cache(4 * kSlot, 0, LMS_CACHE_WHOLE_BLOCKS, false);
  lmshnd* handle = &messages.handle;
  EXPECT_EQ(lmsapmn(handle, 3, LMS_KIND_MESSAGE), 0);
  EXPECT_EQ(lmsapmn(handle, 4, LMS_KIND_MESSAGE), LMS_NONE);
  ASSERT_EQ(lmsapsc(handle, 2, LMS_KIND_MESSAGE), nullptr);
  ASSERT_EQ(lmsapbn(handle, 2), 5);

  // The block is read and its number noted before the slot is linked in; a search finds it only
  // after lmsapic.
  lmsslot* slot = handle->cache->messages.data.free;
  ASSERT_TRUE(lmsaprb(handle, 5, slot->data));
  EXPECT_EQ(lmsapnm(slot->data, 2, LMS_FORMAT_NARROW), 0);
  lmsapfc(slot, 2, 0, LMS_FORMAT_NARROW);
  lmsapic(handle, slot, LMS_KIND_MESSAGE);
  ASSERT_EQ(lmsapsc(handle, 2, LMS_KIND_MESSAGE), slot);
  char out[300];
  EXPECT_EQ(
      lmsapsb(handle, 2, slot, nullptr, out, 300, LMS_KIND_MESSAGE, nullptr, nullptr, nullptr),
      text_of(2));

  // Each entry is the last number of its block, and 0 marks an unused one. For 10 the first entry
  // that is not smaller is 14, at 2; 15 is past them all.
  const ub2 entries[] = {5, 9, 14, 0, 0};
  EXPECT_EQ(lmsapni(handle, nullptr, entries, 5, 10, LMS_KIND_MESSAGE), 2);
  EXPECT_EQ(lmsapni(handle, nullptr, entries, 5, 15, LMS_KIND_MESSAGE), LMS_NONE);
}

TEST_F(CacheTest, TheStepsFindClassesToo) {
  using namespace std::string_literals;
  folder.compile(message_line(1, "one") + message_line(2, "two") + "/c first, second\n", english);
  Messages messages(folder, english);
  messages.attach_cache(0, 4 * kSlot, LMS_CACHE_WHOLE_BLOCKS, false);
  lmshnd* handle = &messages.handle;
  lmsslot* slot = handle->cache->classes.data.free;
  ASSERT_TRUE(lmsaprb(handle, lmsapcb(handle, 2), slot->data));
  EXPECT_EQ(lmsapnc(slot->data, 2, LMS_FORMAT_NARROW), 0);
  EXPECT_EQ(lmsapnc(slot->data, 1, LMS_FORMAT_NARROW), LMS_NONE);
  lmsapcc(slot, 1, 0, LMS_FORMAT_NARROW);
  lmsapic(handle, slot, LMS_KIND_CLASS);
  ASSERT_EQ(lmsapsc(handle, 2, LMS_KIND_CLASS), slot);

  ub2 count = 0;
  lxuchar units[20];
  lxumspsb(handle, 2, slot, nullptr, units, sizeof units, LMS_KIND_CLASS, &count, nullptr, nullptr);
  EXPECT_EQ(std::u16string(units, units + 12), u"first\0second"s);
  EXPECT_EQ(count, 2);

  char names[20];
  lxuchar text[4];
  ub4 status = 9;
  lmsagb1(handle, LMS_KIND_CLASS, 2, names, sizeof names, &count, nullptr, nullptr);
  EXPECT_EQ(std::string(names, 12), "first\0second"s);
  // Message 1 has no class, so the result is null and the count is set to 0, replacing the 2 of
  // the call before.
  EXPECT_EQ(lmsagb1(handle, LMS_KIND_CLASS, 1, names, sizeof names, &count, nullptr, nullptr),
            nullptr);
  EXPECT_EQ(count, 0);
  lxumsgb1(handle, LMS_KIND_MESSAGE, 2, text, sizeof text, nullptr, nullptr, &status);
  EXPECT_EQ(std::u16string(text, text + 4), u"two\0"s);
  EXPECT_EQ(status, LMS_STATUS_FOUND);
}

}  // namespace
}  // namespace tessel::test
