// A compiled regular expression, and a large object in memory, for tests and fuzzers.
//
//   Locale locale(".SHIFT-JIS");
//   Pattern pattern(locale, "(b+)c", "i");
//   pattern.find("aBBc");                      // "a<BBc> 1=BB": texts go in and out as UTF-8
#pragma once

#include <tesselcore/sql_regexp.h>

#include <string>
#include <string_view>

#include "support/locale.h"

namespace tessel::test {

class Pattern {
 public:
  Pattern(const Locale& locale, std::string_view pattern, std::string_view letters = "",
          ub4 flags = 0, ub2 charset_id = 0);
  ~Pattern() { lxkRegexpFree(&regex_); }
  Pattern(const Pattern&) = delete;
  Pattern& operator=(const Pattern&) = delete;

  // The result of compiling. Unless it is 0, the searches throw.
  sb4 code() const { return code_; }
  lxregex* get() { return &regex_; }

  // The subject with the match in angle brackets, then the groups that took part; or "none".
  std::string find(std::string_view subject, ub8 occurrence = 1) const;
  std::string replace(std::string_view subject, std::string_view replacement, ub4 position = 1,
                      ub4 occurrence = 0) const;

 private:
  const lxregex* compiled() const;

  const Locale& locale_;
  lxregex regex_{};
  sb4 code_;
};

// Reads `content` and writes `written`, and aborts on a request that breaks the rules.
struct LargeObject {
  LargeObject(std::string_view bytes, size_t character_width, size_t transfer_size);
  LargeObject(const LargeObject&) = delete;
  LargeObject& operator=(const LargeObject&) = delete;

  lxreglob lob;
  std::string content;
  size_t width;
  std::string written;

  size_t most_per_call = SIZE_MAX;    // for short reads and writes
  size_t unreadable_from = SIZE_MAX;  // a read at or after this offset fails
  size_t writable_bytes = SIZE_MAX;
  size_t reads = 0;
  size_t writes = 0;
};

}  // namespace tessel::test
