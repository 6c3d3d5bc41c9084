// The runs of a text that escape sequences switch away from ASCII, each from its sequence to the
// next return to ASCII. Their bytes are not the letters and signs that they look like.
#pragma once

#include "base/bytes.h"
#include "locale/format/escape_charset.h"

namespace tessel::locale {

// Whether `text`, which is not empty, begins with one.
inline bool begins_switched_run(uint16_t set_id, std::string_view text) {
  if (set_id == LX_CHARSET_HZ) {
    // A tilde before any other character is just that.
    const char second = text.size() == 1 ? '~' : text[1];
    return text[0] == '~' && (second == '~' || second == '{' || second == '}');
  }
  return text[0] == '\x1B' || (text[0] == '\x0E' && (set_id == LX_CHARSET_ISO_2022_KR ||
                                                     set_id == LX_CHARSET_ISO_2022_CN));
}

// Whether `run`, which has begun, is all there is of it.
inline bool is_whole_switched_run(uint16_t set_id, std::string_view run) {
  switch (set_id) {
    case LX_CHARSET_HZ: return run.size() >= 2 && (run[1] != '{' || run.ends_with("~}"));
    case LX_CHARSET_ISO_2022_KR:
    case LX_CHARSET_ISO_2022_CN:
      // A designation, like a character after a single shift, has four bytes.
      return run[0] == '\x0E' ? run.ends_with('\x0F') : run.size() == 4;
    default: return run.ends_with("\x1B(B") || run.ends_with("\x1B(J");
  }
}

// The length of the run that `text` begins with; 0 if there is none, as in any other set.
inline size_t switched_run_length(const lxdcs* set, ByteSpan text) {
  if (set == nullptr || text.empty() || !is_switched_by_escapes(set)) return 0;
  const std::string_view bytes = as_text(text);
  const uint16_t id = CharsetView(set).id();
  if (!begins_switched_run(id, bytes)) return 0;
  size_t length = 1;
  while (length < bytes.size() && !is_whole_switched_run(id, bytes.substr(0, length))) ++length;
  return length;
}

}  // namespace tessel::locale
