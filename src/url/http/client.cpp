// The HTTP/1.0 reader: one request a socket.
#include <tesselcore/tcp.h>

#include <cstring>
#include <utility>

#include "platform/sockets/transfer.h"
#include "url/http/redirect.h"
#include "url/http/response_header.h"
#include "url/readers.h"

namespace tessel::url::http {
namespace {

using platform::Received;

void close_socket(lpucon& connection, const char* trace_text) {
  trace(connection, "%s socket %d", trace_text, connection.response.socket);
  slputcpclose(std::exchange(connection.response.socket, kNoSocket));
}

bool send(const lpucon& connection, ByteSpan bytes) {
  const ub4 timeout = connection.context->read_timeout;
  return !bytes.empty() &&
         platform::send_bytes(connection.response.socket, bytes, timeout) == bytes.size();
}

ub4 fail_to_send(const lpucon& connection, const char* trace_text) {
  trace(connection, "%s", trace_text);
  return LPU_ERROR_SEND;
}

ub4 send_body(lpucon& connection, const RequestBody& body) {
  if (body.bytes != nullptr && body.length != 0) {
    trace(connection, "httpopen POST static body");
    if (trace_level(connection) >= 2) {
      trace(connection, "length = %lu", static_cast<unsigned long>(body.length));
      trace(connection, "static body = [%.*s]", static_cast<int>(body.length),
            static_cast<const char*>(body.bytes));
    }
    if (!send(connection, byte_span(body.bytes, body.length))) {
      return fail_to_send(connection, "httpopen body slputcpwrite failed");
    }
  }
  if (body.function != nullptr) {
    trace(connection, "httpopen POST dynamic body");
    if (!body.function(&connection, body.function_context, connection.buffer.data(),
                       connection.buffer.size())) {
      return fail_to_send(connection, "httpopen bodyfunc failed");
    }
  }
  return LPU_OK;
}

// Connects, sends the request and receives the header of the answer.
ub4 exchange(lpucon& connection, const Request& request, ResponseHeader& header, ub8* error) {
  if (const ub4 result = check_texts(request); result != LPU_OK) return result;
  const lpuctx& context = *connection.context;
  const bool through_proxy = context.proxy.serves(request.server());
  const Endpoint peer = through_proxy ? context.proxy.endpoint() : request.server();
  connection.response.socket =
      slputcpopen3(peer.host, peer.port, SLPU_ANY_FAMILY, context.open_timeout);
  if (connection.response.socket == kNoSocket) {
    trace(connection, "httpopen slputcpopen failed");
    return LPU_ERROR_CONNECT;
  }
  trace(connection, "httpopen socket=%d", connection.response.socket);
  connection.response.is_broken = false;
  *error = 0;

  char area[kRequestSize];
  ByteWriter text(area, sizeof area);
  if (!lpuformreq(request, through_proxy, text)) return LPU_ERROR_REQUEST_TOO_LONG;
  trace_request(connection, text.text());
  if (!send(connection, text.written())) {
    return fail_to_send(connection, "httpopen slputcpwrite failed");
  }
  if (const ub4 result = send_body(connection, request.body); result != LPU_OK) return result;
  return header.receive(connection);
}

// The result of a response that is no redirect.
ub4 conclude(const ResponseHeader& header, char status_class, Response& response) {
  switch (status_class) {
    case '1': return LPU_ERROR_HTTP_INFORMATIONAL;
    case '2':
      if (header.has_coded_body()) return LPU_ERROR_HTTP_BAD_RESPONSE;
      response.bytes_left = header.body_length();
      return header.lpuhttphead(response);
    case '4':
      return header.status().starts_with("404") ? LPU_ERROR_HTTP_NOT_FOUND : LPU_ERROR_HTTP_CLIENT;
    case '5': return LPU_ERROR_HTTP_SERVER;
    default: return LPU_ERROR_HTTP_BAD_RESPONSE;
  }
}

// Leaves the last socket open, whatever the result.
ub4 retrieve(lpucon& connection, Request request, ub8* error) {
  const ub2 limit = connection.context->redirect_limit;
  if (limit == 0) return LPU_ERROR_HTTP_NO_ATTEMPT;
  Redirector redirector;
  for (ub2 attempt = 1;; ++attempt) {
    ResponseHeader header;
    if (const ub4 result = exchange(connection, request, header, error); result != LPU_OK) {
      return result;
    }
    const char status_class = connection.response.status_text[0];
    trace(connection, "httpopen response class=%c", status_class);
    if (status_class != '3') return conclude(header, status_class, connection.response);

    const std::optional<std::string_view> location = header.field("Location");
    if (!location) return LPU_ERROR_HTTP_BAD_RESPONSE;
    close_socket(connection, "httpopen close");
    if (attempt == limit) return LPU_ERROR_HTTP_TOO_MANY_REDIRECTS;
    if (!redirector.follow(*location, request)) return LPU_ERROR_HTTP_BAD_RESPONSE;
  }
}

sb4 lpuhttpopen(void* context, void* sid, void* state, ub8* error) {
  lpucon& connection = *static_cast<lpucon*>(context);
  const lpuparts& url = *static_cast<lpuparts*>(sid);
  trace(connection, "httpopen sctx=%p sid=%p hdl=%p", context, sid, state);
  if (url.host == nullptr) return LPU_ERROR_NO_HOST;
  if (url.rooted == 0) return LPU_ERROR_RELATIVE_URL;
  const ub4 result = retrieve(connection, {url, connection.headers, connection.body}, error);
  if (result != LPU_OK && connection.response.socket != kNoSocket) {
    close_socket(connection, "httpopen lpu_httpopen_err close");
  }
  return static_cast<sb4>(result);
}

sb4 lpuhttpread(void* context, void* /*sid*/, void* /*state*/, ub1* buffer, size_t size, ub1** data,
                size_t* length, ub1* at_end) {
  lpucon& connection = *static_cast<lpucon*>(context);
  Response& response = connection.response;
  const uint64_t most = response.bytes_left.value_or(SIZE_MAX);
  std::span<ub1> block = std::exchange(response.pending, {});
  block = block.first(std::min<uint64_t>(block.size(), most));
  if (block.empty() && most != 0) {
    const MutableByteSpan room(buffer, std::min<uint64_t>(size, most));
    const auto [outcome, count] = platform::receive(
        response.socket, room, platform::Deadline(connection.context->read_timeout));
    if (outcome == Received::kFailed) response.is_broken = true;
    const bool is_complete =
        outcome == Received::kEnd && !response.bytes_left && !response.is_broken;
    if (outcome != Received::kBytes && !is_complete) {
      trace(connection, "lpuhttpread slputcpread2 failed");
      return LPU_ERROR_RECEIVE;
    }
    block = {buffer, count};
  }
  if (response.bytes_left) *response.bytes_left -= block.size();
  *data = block.data();
  *length = block.size();
  *at_end = block.empty();
  return LPU_OK;
}

sb4 lpuhttpclose(void* context, void* /*sid*/, void* /*state*/) {
  lpucon& connection = *static_cast<lpucon*>(context);
  if (connection.response.socket == kNoSocket) return LPU_ERROR_NOT_OPEN;
  close_socket(connection, "httpclose");
  return LPU_OK;
}

ub4 flush(const lpucon& connection, size_t length) {
  const int socket = connection.response.socket;
  trace(connection, "flushc con=%p len=%d sh=%d", static_cast<const void*>(&connection),
        static_cast<int>(length), socket);
  if (socket == kNoSocket) return LPU_ERROR_NO_SOCKET;
  const std::string_view buffer = as_text(connection.buffer);
  if (length > buffer.size()) return LPU_ERROR_SEND;
  if (length == 0) {
    length = strnlen(buffer.data(), buffer.size());
    trace(connection, "flushc len=%d", static_cast<int>(length));
  }
  trace(connection, "flushc buffer=[%.*s]", static_cast<int>(length), buffer.data());
  if (send(connection, connection.buffer.first(length))) return LPU_OK;
  return fail_to_send(connection, "flushc slputcpwrite failed");
}

}  // namespace
}  // namespace tessel::url::http

namespace tessel::url {

constinit const Reader kHttpReader = {http::lpuhttpopen, http::lpuhttpread, http::lpuhttpclose};

}  // namespace tessel::url

using namespace tessel::url;

ub4 lpuflushc(lpucon* connection, size_t length) {
  return is_usable(connection) ? http::flush(*connection, length) : ub4{LPU_ERROR_BAD_HANDLE};
}
