#include <gtest/gtest.h>
#include <tesselcore/stream.h>

#include <cstring>
#include <string>

#include "support/host_allocator.h"

namespace tessel::test {
namespace {

struct Provider {
  sb4 result = 0;
  std::string calls;
};

sb4 record(void* context, const char* call, void* sid) {
  auto& provider = *static_cast<Provider*>(context);
  provider.calls += call + std::string(static_cast<char*>(sid)) + " ";
  return provider.result;
}

sb4 on_open(void* context, void* sid, void* state, ub8* error) {
  *error = 0;
  std::memset(state, 1, VLM_STREAM_STATE_SIZE);
  return record(context, "open:", sid);
}
sb4 on_close(void* context, void* sid, void*) { return record(context, "close:", sid); }
sb4 on_read(void* context, void* sid, void*, ub1*, size_t size, ub1**, size_t* length, ub1*) {
  *length = size;
  return record(context, "read:", sid);
}
sb4 on_write(void* context, void* sid, void*, const ub1*, size_t length, size_t* written) {
  *written = length;
  return record(context, "write:", sid);
}

char first[] = "a";
char second[] = "b";

template <typename... Settings>
sb4 result_of_making(Settings... settings) {
  sb4 error = 0;
  VlmStreamTerm(VlmStreamInit(nullptr, nullptr, &error, settings..., nullptr));
  return error;
}

TEST(Stream, HasOneDirectionAtItsFirstLevel) {
  EXPECT_EQ(result_of_making("read", on_read, "write_char", on_write), VLM_STREAM_OK);
  EXPECT_EQ(result_of_making("read", on_read, "write", on_write), VLM_STREAM_BOTH_DIRECTIONS);
  EXPECT_EQ(result_of_making("read_char", on_read, "write_char", on_write),
            VLM_STREAM_BOTH_DIRECTIONS);
  EXPECT_EQ(result_of_making("open", on_open), VLM_STREAM_NO_DIRECTION);
  EXPECT_EQ(result_of_making("read", on_read, "read", nullptr), VLM_STREAM_NO_DIRECTION);
  EXPECT_EQ(result_of_making("Read", on_read), VLM_STREAM_UNKNOWN_SETTING);
  for_each_allocation_failure([] { return result_of_making("write", on_write) == VLM_STREAM_OK; });
}

TEST(Stream, CallsItsProviderOnlyInTheRightState) {
  Provider provider;
  sb4 error = 0;
  VlmStream* stream = VlmStreamInit(&provider, first, &error, "open", on_open, "close", on_close,
                                    "read", on_read, "write_char", on_write, nullptr);
  size_t length = 0;
  EXPECT_EQ(VlmStreamRead(stream, nullptr, 5, nullptr, &length, nullptr), VLM_STREAM_NOT_OPEN);
  EXPECT_EQ(VlmStreamClose(stream), 0);
  provider.result = 12;
  EXPECT_EQ(VlmStreamOpen(stream, nullptr), 12);
  EXPECT_FALSE(VlmStreamIsOpen(stream));
  provider.result = 0;
  EXPECT_EQ(VlmStreamOpen(stream, nullptr), 0);
  EXPECT_EQ(VlmStreamOpen(stream, nullptr), 0);

  void* old_sid = nullptr;
  VlmStreamSid(stream, second, &old_sid);
  EXPECT_EQ(old_sid, first);
  EXPECT_EQ(VlmStreamRead(stream, nullptr, 5, nullptr, &length, nullptr), 0);
  EXPECT_EQ(length, 5U);
  EXPECT_EQ(VlmStreamWriteChar(stream, nullptr, 1, nullptr), 0);
  EXPECT_EQ(VlmStreamWrite(stream, nullptr, 1, nullptr), VLM_STREAM_WRONG_KIND);
  EXPECT_EQ(VlmStreamReadChar(stream, nullptr, 5, nullptr, &length, nullptr),
            VLM_STREAM_WRONG_KIND);
  provider.result = 13;
  EXPECT_EQ(VlmStreamClose(stream), 13);
  EXPECT_TRUE(VlmStreamIsOpen(stream));
  EXPECT_EQ(VlmStreamTerm(stream), 0);
  EXPECT_EQ(provider.calls, "open:a open:a read:b write:b close:b ");
}

TEST(Stream, ACloneStartsClosedAndWithoutState) {
  Provider provider;
  sb4 error = 0;
  VlmStream* source =
      VlmStreamInit(&provider, first, &error, "open", on_open, "read_char", on_read, nullptr);
  VlmStreamOpen(source, nullptr);
  VlmStream* clone = VlmStreamClone(nullptr, second, source, &error);
  VlmStreamTerm(source);
  EXPECT_EQ(std::string(static_cast<char*>(VlmStreamHandle(clone)), VLM_STREAM_STATE_SIZE),
            std::string(VLM_STREAM_STATE_SIZE, '\0'));
  EXPECT_TRUE(VlmStreamReadable(clone));
  EXPECT_FALSE(VlmStreamWriteable(clone));
  VlmStreamOpen(clone, nullptr);
  EXPECT_EQ(VlmStreamWrite(clone, nullptr, 1, nullptr), VLM_STREAM_WRONG_DIRECTION);
  EXPECT_EQ(provider.calls, "open:a open:b ");
  VlmStreamTerm(clone);
  EXPECT_EQ(VlmStreamClone(nullptr, nullptr, nullptr, &error), nullptr);
  EXPECT_EQ(error, VLM_STREAM_NO_SOURCE);
}

}  // namespace
}  // namespace tessel::test
