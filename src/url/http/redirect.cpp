#include "url/http/redirect.h"

#include "url/syntax.h"

namespace tessel::url::http {
namespace {

// lpuresolve(), less its departures from what servers mean by a relative reference.
bool resolve(lpuparts base, lpuparts reference, lpuparts& result, char* path) {
  const bool has_path =
      reference.rooted != 0 || reference.directory != nullptr || reference.file_name != nullptr;
  if (has_path || reference.parameters != nullptr) {
    base.parameters = nullptr;
    base.query = nullptr;
  }
  if (!has_path) reference.file_name = base.file_name;
  base.fragment = nullptr;
  reference.fragment = nullptr;
  reference.scheme_number = LPU_SCHEME_NONE;
  return lpuresolve(&base, &reference, &result, path);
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
  char path[LPU_TEXT_SIZE];
  if (!resolve(request.url, reference.parts, next.url, path)) return false;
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
