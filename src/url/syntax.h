// What the parser, the encoders and the clients agree on about the text of a URL.
#pragma once

#include <tesselcore/url.h>

#include <string_view>

#include "base/ascii.h"
#include "base/byte_writer.h"
#include "base/decimal.h"

namespace tessel::url {

constexpr size_t kNowhere = std::string_view::npos;

struct Scheme {
  std::string_view name;
  std::string_view default_port;
  ub4 number;
};

inline constexpr Scheme lpuaccinfo[] = {
    {"ftp", "21", LPU_SCHEME_FTP},   {"gopher", "70", LPU_SCHEME_GOPHER},
    {"http", "80", LPU_SCHEME_HTTP}, {"https", "443", LPU_SCHEME_HTTPS},
    {"file", "", LPU_SCHEME_FILE},
};

// An absent part as an empty one.
constexpr std::string_view text_of(const char* part) { return part == nullptr ? "" : part; }

constexpr bool is_drive_path(std::string_view text) {
  return text.size() >= 2 && ascii::is_letter(text[0]) && text[1] == ':';
}

constexpr bool is_ipv6_address(std::string_view host) { return host.find(':') != kNowhere; }

constexpr bool is_visible(uint8_t c) { return c > ' ' && c < 0x7F; }

// Whether `c` may stand in a URL without being escaped.
constexpr bool is_url_character(uint8_t c) {
  return is_visible(c) && std::string_view("<>\"{}|\\^`").find(static_cast<char>(c)) == kNowhere;
}

// Such a text would end the line of a request or a command, and begin another.
constexpr bool has_line_break(const char* text) {
  return text_of(text).find_first_of("\r\n") != kNowhere;
}

inline bool is_all_digits(std::string_view text) {
  return leading_digits(text).count == text.size();
}

// Appends `text` with every character that may not stand in a URL written as %XX.
void append_escaped(ByteWriter& output, std::string_view text);

// Appends a host, in brackets when it is an IPv6 address.
void append_host(ByteWriter& output, std::string_view host);

enum class PathRules {
  kSimplifying,  // doubled slashes go too; a ".." above the root stays
  kRfc3986,
};

// In place. Returns the new length.
size_t remove_dot_segments(char* path, size_t length, PathRules rules);

// Writes the terminated path of `parts` in an LPU_PATH_* style, leaving one byte of `output`
// spare. Returns its start, or null.
char* lpuospath(const lpuparts& parts, std::span<char> output, ub4 style);

}  // namespace tessel::url
