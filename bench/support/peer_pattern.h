// A regular expression of PCRE2, without its JIT.
//
//   PeerPattern pattern("[0-9]+");
//   if (pattern.finds("No 12")) use(pattern.match_end());
#pragma once

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>

#include <string>

namespace tessel::bench {

// Owns the compiled pattern and the match block. Copying is deleted because two objects would free
// the same memory.
class PeerPattern {
 public:
  explicit PeerPattern(const char* text, bool ignore_case = false) {
    int error = 0;
    PCRE2_SIZE offset = 0;
    const uint32_t options = PCRE2_UTF | PCRE2_UCP | (ignore_case ? PCRE2_CASELESS : 0);
    code_ = pcre2_compile(reinterpret_cast<PCRE2_SPTR>(text), PCRE2_ZERO_TERMINATED, options,
                          &error, &offset, nullptr);
  }
  PeerPattern(const PeerPattern&) = delete;
  PeerPattern& operator=(const PeerPattern&) = delete;
  ~PeerPattern() {
    pcre2_match_data_free(found_);
    pcre2_code_free(code_);
  }

  // The text must be valid UTF-8, and `start` a byte offset on a character's first byte, since
  // PCRE2 is told not to check.
  bool finds(const std::string& text, size_t start = 0) const {
    return pcre2_match(code_, reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), start,
                       PCRE2_NO_UTF_CHECK, found_, nullptr) > 0;
  }
  // A byte offset just past the whole match, to be read only after finds() has returned true; the
  // next call overwrites it.
  size_t match_end() const { return pcre2_get_ovector_pointer(found_)[1]; }

 private:
  pcre2_code* code_;
  pcre2_match_data* found_ = pcre2_match_data_create(10, nullptr);
};

}  // namespace tessel::bench
