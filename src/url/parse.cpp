// Splits a reference in a copy of its text: each cut writes a terminator over a separator.
#include <algorithm>
#include <cstring>

#include "base/bytes.h"
#include "url/syntax.h"

namespace tessel::url {
namespace {

constexpr ub4 kLargestPort = 65535;

// Ends `text` at its first `separator`. Returns what follows, or null when there is none.
char* cut_at(char* text, char separator) {
  char* found = std::strchr(text, separator);
  if (found == nullptr) return nullptr;
  *found = '\0';
  return found + 1;
}

ub4 lpuacc(std::string_view scheme) {
  for (const Scheme& known : lpuaccinfo) {
    if (known.name == scheme) return known.number;
  }
  return LPU_SCHEME_UNKNOWN;
}

bool names_database(std::string_view text) {
  const size_t at = text.find("vlmdb");
  return at != kNowhere && (at == 0 || text[at - 1] == '/') &&
         text.substr(at).starts_with("vlmdb/");
}

// Returns what follows the scheme and any "URL:" before it.
char* split_scheme(char* text, lpuparts& parts) {
  constexpr std::string_view kPrefix = "url:";
  while (ascii::starts_ignoring_case(text, kPrefix)) text += kPrefix.size();
  if (text[std::strcspn(text, ":/;")] != ':') return text;
  parts.scheme = text;
  return cut_at(text, ':');
}

void split_path(char* path, lpuparts& parts) {
  char* last_slash = std::strrchr(path, '/');
  const std::string_view last_segment = last_slash != nullptr ? last_slash + 1 : path;
  if (last_segment == "." || last_segment == "..") {
    parts.directory = path;
    return;
  }
  if (!last_segment.empty()) parts.file_name = last_segment.data();
  if (last_slash != nullptr && last_slash != path) {
    *last_slash = '\0';
    parts.directory = path;
  }
}

// Fills every part but those of the authority, which it returns whole; null when there is none.
char* lpusplit(char* text, lpuparts& parts) {
  parts.fragment = cut_at(text, '#');
  parts.query = cut_at(text, '?');
  char* path = split_scheme(text, parts);
  char* authority = nullptr;
  parts.rooted = path[0] == '/';
  if (parts.rooted != 0 && path[1] == '/') {
    authority = path + 2;
    path = cut_at(authority, '/');
  } else if (parts.rooted != 0) {
    ++path;
  }
  if (path == nullptr) return authority;
  parts.parameters = cut_at(path, ';');
  split_path(path, parts);
  return authority;
}

bool read_port(std::string_view digits, ub2& port) {
  const DigitRun number = leading_digits(digits);
  if (number.count != digits.size() || number.value > kLargestPort) return false;
  port = static_cast<ub2>(number.value);
  return true;
}

bool split_authority(char* authority, lpuparts& parts) {
  char* host = cut_at(authority, '@');
  if (host == nullptr) {
    host = authority;
  } else {
    if (authority[0] == '\0') return false;
    parts.user = authority;
    parts.password = cut_at(authority, ':');
  }
  char* before_port = host;
  if (host[0] == '[') {
    before_port = cut_at(++host, ']');
    if (before_port == nullptr || std::strchr(host, ':') == nullptr) return false;
    if (*before_port != ':' && *before_port != '\0') return false;
  }
  parts.host = host;
  parts.port_text = cut_at(before_port, ':');
  if (!read_port(text_of(parts.port_text), parts.port)) return false;
  // With a second "@", readers differ in where the host begins.
  if (std::strchr(host, '@') != nullptr) return false;
  return host[0] != '\0' || parts.scheme_number == LPU_SCHEME_FILE;
}

enum class Characters { kOfUrl, kAny };

bool parse(const char* terminated, char* work, lpuparts* result, Characters allowed) {
  if (terminated == nullptr || work == nullptr || result == nullptr) return false;
  const std::string_view text = bounded_text(terminated, LPU_TEXT_SIZE + 1);
  if (text.size() > LPU_TEXT_SIZE) return false;
  lpuparts& parts = *result = {};
  if (is_drive_path(text)) {
    parts.scheme_number = LPU_SCHEME_FILE;
    parts.file_name = terminated;
    return true;
  }
  if (text.size() == LPU_TEXT_SIZE) return false;

  const bool characters_pass =
      allowed == Characters::kAny || std::all_of(text.begin(), text.end(), is_url_character);
  if (names_database(text)) parts.scheme_number = LPU_SCHEME_DATABASE;
  copy_terminated({work, LPU_TEXT_SIZE}, text);
  char* authority = lpusplit(work, parts);
  if (parts.scheme != nullptr) parts.scheme_number = lpuacc(parts.scheme);
  if (!characters_pass && parts.scheme_number != LPU_SCHEME_DATABASE) return false;
  return authority == nullptr || split_authority(authority, parts);
}

}  // namespace
}  // namespace tessel::url

using namespace tessel::url;

boolean lpuparse(const char* text, char* work, lpuparts* parts) {
  return parse(text, work, parts, Characters::kOfUrl);
}

boolean lpuparseirl(const char* text, char* work, lpuparts* parts) {
  return parse(text, work, parts, Characters::kAny);
}

boolean lpuparseiri(const char* text, char* work, lpuparts* parts) {
  return lpuparseirl(text, work, parts);
}
