// Message files made from sources in memory, and a handle on them.
//
//   MessageFolder folder;
//   folder.compile("1, 0, \"one\"\n", english);
//   Messages messages(folder, english);
//   messages.text(1);
#pragma once

#include <tesselcore/message_compiler.h>

#include <memory>
#include <string>

#include "support/exact_buffer.h"
#include "support/locale.h"
#include "support/temporary_folder.h"

namespace tessel::test {

// The compiler's callbacks, over the text that the last call of use() gave, whatever the name.
struct MemorySource {
  static void use(std::string_view text);
  static void* open(const char* name, const char* mode, int escape);
  static int read(void* source, char* line, size_t size);
  static int close(void* source);
};

// The files of the facility "abc" of the product "shop".
class MessageFolder : public TemporaryFolder {
 public:
  bool compile(std::string_view source, const Locale& locale, bool wide_numbers = true,
               bool strict = false) const;
  std::string file(std::string_view language = "us") const {
    return path("abc" + std::string(language) + ".msb");
  }
};

std::string message_line(ub4 number, std::string_view text, ub4 auxiliary_number = 0);

struct FoundMessage {
  std::string text;
  ub4 status = LMS_STATUS_FOUND;
  ub4 auxiliary_number = 0;
  std::string names;  // of its class, each followed by a blank

  bool operator==(const FoundMessage&) const = default;
};

class Messages {
 public:
  Messages(const MessageFolder& folder, const Locale& locale, bool threads = false);
  ~Messages() { lmsatrm(&handle); }
  Messages(const Messages&) = delete;
  Messages& operator=(const Messages&) = delete;

  // Sizes without the header.
  void attach_cache(size_t for_messages, size_t for_classes, ub4 mode, bool prime);
  void cache_everything();

  std::string text(ub4 number) { return find(number).text; }
  FoundMessage find(ub4 number);

  lmshnd handle;
  ub8 message_cache_size = 1;
  ub8 class_cache_size = 1;
  ub1 thread_failure = 2;

 private:
  std::unique_ptr<ExactBuffer> cache_;
};

}  // namespace tessel::test
