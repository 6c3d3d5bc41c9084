// Any source either fails to compile or gives a file in which every message line is found.
#include <algorithm>
#include <utility>

#include "support/fuzz_input.h"
#include "support/message_files.h"

using namespace tessel::test;

namespace {

// Runs `work` with the compiler's diagnostics kept out of the log.
template <typename Work>
auto quietly(Work work) {
  static FILE* const nowhere = std::fopen("/dev/null", "w");
  FILE* const log = std::exchange(stderr, nowhere);
  const auto result = work();
  stderr = log;
  return result;
}

void check_messages(const MessageFolder& folder, const Locale& locale) {
  Messages messages(folder, locale);
  FUZZ_CHECK(messages.handle.status == LMS_STATUS_FOUND);
  const int escape = lmsgbsl(locale.handle(), locale.glo());
  void* source = MemorySource::open("", "r", escape);
  for (;;) {
    char line[LMS_SOURCE_LINE_SIZE + 3] = {};
    if (MemorySource::read(source, line, LMS_SOURCE_LINE_SIZE) == 0) break;
    lmswiderecord record;
    const ExactBuffer text(LMS_MAX_TEXT_SIZE);
    const auto parse = [&] {
      return lmsgln(line, &record, text.chars(), locale.handle(), locale.glo(), escape, true);
    };
    if (quietly(parse) == nullptr) continue;
    char found[LMS_MAX_TEXT_SIZE + 3];
    lmsagbf(&messages.handle, record.key[0] + record.key[1], found, sizeof found);
    FUZZ_CHECK(messages.handle.status == LMS_STATUS_FOUND);
    FUZZ_CHECK(messages.handle.auxiliary_number == record.value);
    FUZZ_CHECK(std::equal(found, found + record.length, text.chars()));
  }
  MemorySource::close(source);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const Locale locales[] = {Locale(".US7ASCII"), Locale(".AL32UTF8"), Locale(".SHIFT-JIS"),
                                   Locale(".GB18030"),  Locale(".IBM930"),   Locale(".AL16UTF16")};
  static const MessageFolder folder;
  FuzzInput input(data, size);
  const Locale& locale = input.pick(locales);
  const uint8_t options = input.byte();
  if (quietly([&] { return folder.compile(input.rest(), locale, options & 1, options & 2); })) {
    check_messages(folder, locale);
  }
  return 0;
}
