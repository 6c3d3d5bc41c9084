// Every step works in place, and none makes the text longer.
#include <algorithm>
#include <cstring>

#include "url/syntax.h"

namespace tessel::url {
namespace {

constexpr char kPathEnds[] = ";?#";

void lower_case(char* begin, char* end) {
  std::transform(begin, end, begin, ascii::to_lower<char>);
}

// Removes the characters from `begin` to `end` of a terminated text.
void erase(char* begin, const char* end) { std::memmove(begin, end, std::strlen(end) + 1); }

bool is_default_port(std::string_view url, std::string_view port) {
  const std::string_view scheme = url.substr(0, url.find(':'));
  return std::any_of(std::begin(lpuaccinfo), std::end(lpuaccinfo), [&](const Scheme& known) {
    return known.name == scheme && known.default_port == port;
  });
}

// Normalises the authority of `url`. Returns its new end.
char* lpucanon(const char* url, char* authority) {
  char* end = authority + std::strcspn(authority, "/?#");
  char* at_sign = std::find(authority, end, '@');
  char* host = at_sign == end ? authority : at_sign + 1;
  char* colon = std::find(*host == '[' ? std::find(host, end, ']') : host, end, ':');
  lower_case(host, colon);
  if (colon == end || (*end != '/' && *end != '\0')) return end;

  const std::string_view port(colon + 1, end);
  if (!port.empty() && !is_default_port(url, port)) return end;
  erase(colon, end);
  return colon;
}

// Normalises the authority, if there is one. Returns where the path starts, or null without a path.
char* find_path(char* url) {
  const std::string_view text(url, std::strcspn(url, kPathEnds));
  const size_t colon = text.find(":/");
  if (colon == kNowhere) return url;
  const bool ends_scheme = text.find('/') == colon + 1;
  if (!ends_scheme || !text.substr(colon).starts_with("://")) return url + colon + 2;
  char* authority_end = lpucanon(url, url + colon + 3);
  return *authority_end == '/' ? authority_end + 1 : nullptr;
}

}  // namespace

size_t remove_dot_segments(char* path, size_t length, PathRules rules) {
  std::string_view rest(path, length);
  size_t kept = 0;
  while (!rest.empty()) {
    // A segment with the slash before it, which the first may lack.
    const std::string_view segment = rest.substr(0, rest.find('/', 1));
    rest.remove_prefix(segment.size());
    bool dropped = segment == "/." || (segment == "/" && rules == PathRules::kSimplifying);
    if (segment == "/..") {
      const std::string_view output(path, kept);
      const size_t slash = output.rfind('/');
      dropped = slash != kNowhere && output.substr(slash) != "/..";
      if (dropped) kept = slash;
      dropped = dropped || rules == PathRules::kRfc3986;
    }
    if (!dropped) {
      copy_bytes(path + kept, byte_span(segment));
      kept += segment.size();
    } else if (rest.empty()) {
      path[kept++] = '/';
    }
  }
  return kept;
}

}  // namespace tessel::url

using namespace tessel::url;

void lpusimplify(char* text) {
  char* path = text == nullptr ? nullptr : find_path(text);
  if (path == nullptr) return;
  if (std::string_view(path).starts_with("//")) ++path;

  constexpr std::string_view kNews = "news:";
  if (path == text && std::string_view(path).starts_with(kNews)) {
    char* at_sign = std::strchr(path, '@');
    lower_case(at_sign != nullptr ? at_sign : path + kNews.size(), path + std::strlen(path));
    return;
  }
  const size_t length = std::strcspn(path, kPathEnds);
  erase(path + remove_dot_segments(path, length, PathRules::kSimplifying), path + length);
}
