/*
 * Gives the message compiler a source from memory through callbacks that act like a file, then
 * opens the compiled files and reads messages back. MessageFolder::compile() must come before a
 * Messages object on the same folder, and a cache may be attached once that object exists.
 */
#include "support/message_files.h"

#include <cstring>

namespace tessel::test {
namespace {

// A view and not a copy, shared by the whole process: the text must live until the compiler is
// done, and two compilations can't run at once.
std::string_view whole_source;

}  // namespace

void MemorySource::use(std::string_view text) { whole_source = text; }

void* MemorySource::open(const char*, const char*, int) {
  return new std::string_view(whole_source);
}

int MemorySource::read(void* source, char* line, size_t size) {
  std::string_view& rest = *static_cast<std::string_view*>(source);
  if (rest.empty()) return 0;
  // Copies a line with its newline, or at most size - 1 bytes, which leaves room for the zero.
  // With a size of 10, a line of 20 letters gives min(20, 8) + 1 = 9 bytes, and the rest follows
  // in later calls.
  const size_t length = rest.copy(line, std::min(rest.find('\n'), size - 2) + 1);
  line[length] = '\0';
  rest.remove_prefix(length);
  return 1;
}

int MemorySource::close(void* source) {
  delete static_cast<std::string_view*>(source);
  return 0;
}

bool MessageFolder::compile(std::string_view source, const Locale& locale, bool wide_numbers,
                            bool strict) const {
  MemorySource::use(source);
  return lmsggfx2("abc.msg", MemorySource::open, MemorySource::read, MemorySource::close,
                  path().c_str(), "shop", "abc", wide_numbers, strict, locale.handle(),
                  locale.glo());
}

std::string message_line(ub4 number, std::string_view text, ub4 auxiliary_number) {
  return std::to_string(number) + ", " + std::to_string(auxiliary_number) + ", \"" +
         std::string(text) + "\"\n";
}

Messages::Messages(const MessageFolder& folder, const Locale& locale, bool threads) {
  lmsaicmt(&handle, folder.path().c_str(), "shop", "abc", nullptr, locale.handle(), locale.glo(),
           &message_cache_size, &class_cache_size, nullptr, threads, &thread_failure);
}

void Messages::attach_cache(size_t for_messages, size_t for_classes, ub4 mode, bool prime) {
  const size_t size = LMS_CACHE_HEADER_SIZE + for_messages + for_classes;
  cache_ = std::make_unique<ExactBuffer>(size + 1);  // used from an odd address
  lmsacin(cache_->data() + 1, size, mode);
  lmsacb(&handle, cache_->data() + 1, prime, prime, for_classes);
}

void Messages::cache_everything() {
  // The message size already includes the header, which attach_cache() adds again.
  attach_cache(message_cache_size - LMS_CACHE_HEADER_SIZE, class_cache_size, LMS_CACHE_WHOLE_BLOCKS,
               true);
}

FoundMessage Messages::find(ub4 number) {
  FoundMessage found;
  char text[4 * LMS_MAX_TEXT_SIZE];
  char names[LMS_MAX_CLASS_SIZE + 1] = {};
  ub2 count = 0;
  found.text = lmsagbcmt(&handle, number, text, sizeof text, &count, names, LMS_MAX_CLASS_SIZE,
                         &found.auxiliary_number, &found.status);
  // The names lie one after another, each with its own zero byte: "ab", "cd" and a count of 2
  // become "ab cd ". The spare zero at the end of the array stops strlen.
  for (size_t at = 0; count != 0 && at < LMS_MAX_CLASS_SIZE; --count) {
    found.names += std::string(names + at) + ' ';
    at += std::strlen(names + at) + 1;
  }
  return found;
}

}  // namespace tessel::test
