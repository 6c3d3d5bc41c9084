#include "url/http/redirect.h"

#include <cstring>

#include "url/syntax.h"

namespace tessel::url::http {
namespace {

// The path of `location` as it is written: its parts do not tell "//f" from "/f".
std::string_view written_path(std::string_view location, const ParsedUrl& parsed) {
  std::string_view path = location.substr(0, location.find_first_of("?#"));
  if (const char* scheme = parsed.parts.scheme) {
    path.remove_prefix(scheme + text_of(scheme).size() + 1 - parsed.work);
  }
  if (parsed.parts.host != nullptr) {
    const size_t start = path.find('/', path.find("//") + 2);
    path = start == kNowhere ? "/" : path.substr(start);
  }
  return path.substr(0, path.find(';'));
}

// Gives `url`, which has the base's path, the one that `reference` names. Its texts go to `room`.
bool resolve_path(std::string_view reference, lpuparts& url, char (&room)[LPU_TEXT_SIZE]) {
  ByteWriter path(room, sizeof room);
  if (!reference.starts_with('/')) {
    path.put('/');
    path.append(text_of(url.directory));
    if (url.directory != nullptr) path.put('/');
  }
  path.append(reference);
  if (!path.terminate()) return false;
  room[remove_dot_segments(room, std::strlen(room), PathRules::kRfc3986)] = '\0';

  char* last_slash = std::strrchr(room, '/');
  *last_slash = '\0';
  url.directory = last_slash != room ? room + 1 : nullptr;
  url.file_name = last_slash + 1;
  return true;
}

// lpuresolve(), less its departures from what servers mean by a relative reference.
bool resolve(const lpuparts& base, lpuparts reference, std::string_view path, lpuparts& result,
             char (&room)[LPU_TEXT_SIZE]) {
  lpuparts inherited = base;
  if (!path.empty() || reference.parameters != nullptr) {
    inherited.parameters = nullptr;
    inherited.query = nullptr;
  }
  inherited.fragment = nullptr;
  reference.fragment = nullptr;
  reference.scheme_number = LPU_SCHEME_NONE;
  if (!lpuresolve(&inherited, &reference, &result, room)) return false;
  result.directory = base.directory;
  result.file_name = base.file_name;
  return path.empty() || resolve_path(path, result, room);
}

bool is_same_server(Endpoint a, Endpoint b) {
  return a.port == b.port && ascii::equal_ignoring_case(a.host, b.host);
}

}  // namespace

bool Redirector::follow(std::string_view location, Request& request) {
  ParsedUrl reference;
  copy_terminated(reference.work, location);
  if (location.empty() || is_drive_path(location) ||
      !lpuparseirl(reference.work, reference.work, &reference.parts)) {
    return false;
  }
  const char* scheme = reference.parts.scheme;
  if (scheme != nullptr && !ascii::equal_ignoring_case(scheme, "http")) return false;

  Request next = request;
  char room[LPU_TEXT_SIZE];
  if (!resolve(request.url, reference.parts, written_path(location, reference), next.url, room))
    return false;
  if (!is_same_server(next.server(), request.server())) {
    next.headers.count = 0;
  } else if (next.url.user == nullptr) {
    next.url.user = request.url.user;
    next.url.password = request.url.password;
  }

  // Parts that can be composed fit into a store. A password counts there only with its user.
  if (next.url.user == nullptr) next.url.password = nullptr;
  char composed[LPU_TEXT_SIZE];
  if (!lpucompose(&next.url, composed)) return false;
  request = next;
  turn_ = 1 - turn_;
  return lpucopy(&request.url, texts_[turn_], &next.url);
}

}  // namespace tessel::url::http
