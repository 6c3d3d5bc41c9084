// The retrieval context and the connection.
#pragma once

#include <tesselcore/locale.h>
#include <tesselcore/url_retrieval.h>

#include <algorithm>
#include <cstdio>
#include <optional>
#include <span>

#include "url/ftp/control.h"
#include "url/proxy.h"

namespace tessel::url {

constexpr ub4 kContextMarker = 0x4C505521;     // "!UPL" in memory
constexpr ub4 kConnectionMarker = 0x4C505558;  // "XUPL" in memory

constexpr ub4 kSchemeCount = LPU_SCHEME_HTTPS + 1;
constexpr int kNoSocket = -1;

// A URL with the room for its texts.
struct ParsedUrl {
  lpuparts parts;
  char work[LPU_TEXT_SIZE];
};

// What a connection adds to each of its HTTP requests. The texts are the caller's.
struct RequestHeaders {
  ub4 add(const char* line);
  std::span<const char* const> added() const { return {lines, count}; }

  const char* charset;
  const char* mime_type;
  size_t count;
  const char* lines[16];
};

struct RequestBody {
  const void* bytes;
  ub4 length;
  lpubodyfn function;
  void* function_context;
};

struct Response {
  char charset[101];
  char status_text[129];
  int socket = kNoSocket;
  std::span<ub1> pending;  // body bytes that arrived with the header, in the transfer buffer
  // Of the length that the header gave; without one the body ends with the stream.
  std::optional<uint64_t> bytes_left;
  bool is_broken;  // the body can no longer come to a proper end
};

}  // namespace tessel::url

struct lpuctx {
  ub4 marker;
  ub4 debug_level;
  VlmMem* memory;
  lxglo* global_area;
  lxhnd* utf8;  // null until the first IRI
  lxhnd utf8_storage;
  ub2 redirect_limit;
  tessel::url::Proxy proxy;
  ub4 open_timeout;  // microseconds
  ub4 read_timeout;
  VlmStream* streams[tessel::url::kSchemeCount];
  lpucon* current;  // of the simple interface
  lpucon* opening;  // while its stream is being opened
  bool tcp_started;
  bool owns_memory;
  lpucallbacks callbacks[tessel::url::kSchemeCount];
  VlmStream* callback_streams[tessel::url::kSchemeCount];  // owned, whether in use or not
};

struct lpucon {
  ub4 marker;
  ub4 debug_level;
  lpuctx* context;
  VlmStream* streams[tessel::url::kSchemeCount];
  VlmStream* stream;          // held from the start of an open until the close
  VlmStream* default_stream;  // owned; made on first need
  char url_text[LPU_TEXT_SIZE];
  tessel::url::ParsedUrl url;
  // A resolved URL points into these two as well.
  tessel::url::ParsedUrl base;
  char resolved_path[LPU_TEXT_SIZE];
  tessel::url::RequestHeaders headers;
  tessel::url::RequestBody body;
  tessel::url::Response response;
  tessel::url::ftp::Control ftp_control;
  ub4 error;
  std::span<ub1> buffer;
  bool is_open;
  bool owns_buffer;
};

namespace tessel::url {

inline bool is_valid(const lpuctx* context) {
  return context != nullptr && context->marker == kContextMarker;
}

inline bool is_valid(const lpucon* connection) {
  return connection != nullptr && connection->marker == kConnectionMarker;
}

inline bool is_usable(const lpucon* connection) {
  return is_valid(connection) && is_valid(connection->context);
}

inline bool has_slot(ub4 scheme_number) {
  return scheme_number < kSchemeCount && scheme_number != LPU_SCHEME_RESERVED;
}

// The scheme whose stream reads a URL.
inline ub4 reading_scheme(const lpuparts& parts) {
  return parts.scheme_number == LPU_SCHEME_NONE ? ub4{LPU_SCHEME_FILE} : parts.scheme_number;
}

inline ub4 trace_level(const lpucon& connection) {
  return std::max(connection.debug_level, connection.context->debug_level);
}

// Closes and gives up the stream that the connection holds, if any.
void close_stream(lpucon& connection);

// Prints a line of the trace, if there is one.
[[gnu::format(printf, 2, 3)]] void trace(const lpucon& connection, const char* format, ...);

inline const char* trace_flag(bool flag) { return flag ? "TRUE" : "FALSE"; }

}  // namespace tessel::url
