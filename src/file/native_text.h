// A caller's name or path as the system takes it: bytes, among which "/", "." and ":" count only
// where they are characters of their own and not part of a longer one. The start of a character
// that was cut takes none of them along.
#pragma once

#include "file/service.h"
#include "text/charset.h"
#include "text/reader.h"
#include "text/switched_runs.h"

namespace tessel::file {

class NativeText {
 public:
  // Takes a text in the service's language, up to its terminator or `length` bytes. UTF-16 becomes
  // ASCII or is refused, and a text that ends shifted is closed. A lack of memory is reported under
  // `routine`.
  [[nodiscard]] bool take(const Step& step, const char* routine, const void* text,
                          size_t length = SIZE_MAX);

  // Terminated.
  std::string_view view() const { return {bytes_.data(), bytes_.size() - 1}; }

  // Whether the language's texts are handled byte by byte, which has rules of its own.
  bool is_bytewise() const { return bytewise_; }

  // In any text of the same language: the offset of the first or last such character, or npos.
  size_t find(std::string_view text, char separator) const { return scan(text, separator, true); }
  size_t find_last(std::string_view text, char separator) const {
    return scan(text, separator, false);
  }

 private:
  bool convert(ByteSpan units, const NameLanguage& language);
  bool copy(ByteSpan text);
  size_t scan(std::string_view text, char separator, bool first) const;
  size_t width_at(const text::AnyReader& reader) const;

  SmallVector<char, 256> bytes_;
  text::Charset charset_{&text::kTablelessCharset};
  text::SwitchedRuns switched_runs_;
  bool bytewise_ = true;
};

}  // namespace tessel::file
