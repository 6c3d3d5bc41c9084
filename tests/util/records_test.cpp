// Property tables, the core context and version banners.
#include <gmock/gmock.h>
#include <tesselcore/core_context.h>
#include <tesselcore/property_table.h>
#include <tesselcore/version.h>

#include "support/exact_buffer.h"
#include "support/host_allocator.h"

namespace tessel::test {
namespace {

TEST(PropertyTable, GettersMindTheTypeAndSettersDoNot) {
  int target;
  VlmProp table[] = {{"x", 1, VLM_PROP_UNSIGNED, {reinterpret_cast<void*>(-1)}},
                     {"x", 2, VLM_PROP_POINTER, {&target}},
                     {}};
  EXPECT_EQ(VlmPropGet(table, "x"), table);
  EXPECT_EQ(VlmPropGet(table, "X"), nullptr);

  void* pointer;
  // Two entries are named x. The getter passes over the unsigned one because its type differs and
  // takes the second, whereas the setters below write to the first entry of that name whatever its
  // type.
  EXPECT_EQ(VlmPropGetPointer(table, "x", &pointer), VLM_PROP_OK);
  EXPECT_EQ(pointer, &target);
  for (const auto set : {VlmPropSetUnsigned, VlmPropSetBoolean}) {
    // All bits start set, so a write of only the low four bytes shows: storing 7 leaves
    // 0xFFFFFFFF00000007.
    table[0].value.pointer = reinterpret_cast<void*>(-1);
    EXPECT_EQ(set(table, "x", 7), VLM_PROP_OK);
    EXPECT_EQ(table[0].value.pointer, reinterpret_cast<void*>(0xFFFFFFFF00000007));
  }
  EXPECT_EQ(VlmPropSetPointer(table, "y", nullptr), VLM_PROP_NOT_FOUND);

  ub4 number;
  EXPECT_EQ(VlmPropGetUnsigned(table, "x", &number), VLM_PROP_OK);
  EXPECT_EQ(VlmPropGetUnsigned(nullptr, "x", &number), VLM_PROP_NULL_ARGUMENT);
  // A null table leaves the output at 7, while a name without a boolean entry sets it to 0 below.
  EXPECT_EQ(number, 7u);
  EXPECT_EQ(VlmPropGetBoolean(table, "x", &number), VLM_PROP_NOT_FOUND);
  EXPECT_EQ(number, 0u);
}

TEST(CoreContext, GoesBackTheWayItCame) {
  ExactBuffer block(sizeof(LcxContext));
  const auto lend = [](void* context, size_t) -> void* {
    return static_cast<ExactBuffer*>(context)->data();
  };
  // The mark written into the block proves after LcxTerminate that the record came back through
  // this callback.
  const auto take_back = [](void* context, void* record) {
    EXPECT_EQ(record, static_cast<ExactBuffer*>(context)->data());
    *static_cast<char*>(record) = 'F';
  };
  // A lender without a release callback is refused with a null record.
  EXPECT_EQ(LcxInitialize(0, lend, nullptr, &block), nullptr);
  LcxContext* record = LcxInitialize(0, lend, take_back, &block);
  EXPECT_THAT(record->other_words, testing::Each(0));
  LcxTerminate(record);
  EXPECT_EQ(block.text(1), "F");

  for_each_allocation_failure([&] {
    record = LcxInitialize(0, nullptr, nullptr, &block);
    // LcxTerminate runs before the result is looked at, so it also has to take the null record of
    // a failed start.
    LcxTerminate(record);
    return record != nullptr;
  });
}

TEST(Version, BannersCutTheirFields) {
  const ExactBuffer buffer(LVF_BANNER_SIZE);
  const auto banner = [&](const std::string& name, char letter, const char* tag, int status) {
    lvfgenver(buffer.chars(), name.c_str(), 150, 10, 20, 30, 99, letter, tag, status);
    return std::string(buffer.chars());
  };
  // The name is cut to 30 characters, the tag to 5, and the number 150 comes out as 99.
  EXPECT_EQ(banner(std::string(40, 'N'), 'b', "abcdefg", LVF_DEVELOPERS_RELEASE),
            std::string(30, 'N') + "\t99.10.20.30.99b\tabcde\tDeveloper's Release");
  EXPECT_EQ(banner("ABC", 0, "tag", LVF_NO_STATUS), "ABC\t99.10.20.30.99");
  // The status -1 still adds its tab but no text, unlike LVF_NO_STATUS, which adds neither.
  EXPECT_EQ(banner("ABC", 0, nullptr, -1), "ABC\t99.10.20.30.99\t");
  EXPECT_EQ(buffer.text(lmxver(buffer.chars())), "CORE\t19.0.0.0.0\tProduction");
}

TEST(Version, OnlyItsOwnSerialVersionIsCompatible) {
  ub4 major, minor;
  lmx_get_ser_version(&major, &minor);
  EXPECT_TRUE(lmx_check_ser_version_compat(major, minor, nullptr, 0));
  char message[80];
  EXPECT_FALSE(lmx_check_ser_version_compat(1, 2, message, sizeof message));
  EXPECT_STREQ(message, "CORE serialization versions are incompatible (1,1) != (1, 2))");
  lmx_check_ser_version_compat(2, 1, message, 10);
  // Of the 10 bytes allowed, 9 hold text and the last holds the terminator.
  EXPECT_STREQ(message, "CORE seri");
}

}  // namespace
}  // namespace tessel::test
