#include "url/http/request.h"

#include "url/syntax.h"

namespace tessel::url::http {
namespace {

constexpr std::string_view kLineEnd = "\r\n";

void append_server(ByteWriter& output, Endpoint server) {
  (is_ipv6_address(server.host) ? append_host : append_escaped)(output, server.host);
  if (server.port == kHttpPort) return;
  output.put(':');
  output.append_decimal(server.port);
}

void append_part(ByteWriter& output, std::string_view before, const char* part,
                 std::string_view after = {}) {
  if (part == nullptr) return;
  output.append(before);
  append_escaped(output, part);
  output.append(after);
}

void append_target(ByteWriter& output, const Request& request, bool through_proxy) {
  if (through_proxy) {
    output.append("http://");
    append_server(output, request.server());
  }
  output.put('/');
  append_part(output, "", request.url.directory, "/");
  append_part(output, "", request.url.file_name);
  append_part(output, ";", request.url.parameters);
  append_part(output, "?", request.url.query);
}

bool append_authorization(ByteWriter& output, const lpuparts& url) {
  char plain[kRequestSize / 4 * 3];
  ByteWriter credentials(plain, sizeof plain);
  credentials.append(url.user);
  credentials.put(':');
  if (!credentials.append(text_of(url.password))) return false;
  char encoded[kRequestSize];
  ub4 length = sizeof encoded;
  lpubase64encode(encoded, &length, plain, static_cast<ub4>(credentials.size()));
  output.append("Authorization: Basic ");
  output.append(std::string_view(encoded, length));
  return output.append(kLineEnd);
}

}  // namespace

ub4 check_texts(const Request& request) {
  for (const uint8_t c : byte_span(request.url.host)) {
    if (c <= ' ' || c == 0x7F) return LPU_ERROR_BAD_URL;
  }
  const RequestHeaders& headers = request.headers;
  const std::span<const char* const> lines = headers.added();
  const bool breaks = has_line_break(headers.mime_type) || has_line_break(headers.charset) ||
                      std::any_of(lines.begin(), lines.end(), has_line_break);
  return breaks ? LPU_ERROR_BAD_OPTION : LPU_OK;
}

bool lpuformreq(const Request& request, bool through_proxy, ByteWriter& output) {
  const RequestBody& body = request.body;
  output.append(body.bytes != nullptr || body.function != nullptr ? "POST " : "GET ");
  append_target(output, request, through_proxy);
  output.append(" HTTP/1.0\r\n");
  if (!through_proxy) {
    output.append("Host: ");
    append_server(output, request.server());
    output.append(kLineEnd);
  }

  const RequestHeaders& headers = request.headers;
  output.append("Content-Type: ");
  output.append(headers.mime_type != nullptr ? headers.mime_type : "text/plain");
  output.append("; charset=");
  output.append(headers.charset != nullptr ? headers.charset : "utf-8");
  output.append(kLineEnd);
  if (request.url.user != nullptr && !append_authorization(output, request.url)) return false;
  for (const char* line : headers.added()) {
    output.append(line);
    output.append(kLineEnd);
  }
  if (body.length != 0) {
    output.append("Content-Length: ");
    output.append_decimal(body.length);
    output.append(kLineEnd);
  }
  output.append(kLineEnd);
  return output.terminate();
}

void trace_request(const lpucon& connection, std::string_view request) {
  if (trace_level(connection) == 0) return;
  char text[kRequestSize];
  ByteWriter shown(text, sizeof text);
  for (size_t end = request.find(kLineEnd); end != kNowhere; end = request.find(kLineEnd)) {
    const std::string_view line = request.substr(0, end);
    const bool is_secret = ascii::starts_ignoring_case(line, "Authorization:") ||
                           ascii::starts_ignoring_case(line, "Proxy-Authorization:");
    shown.append(is_secret ? line.substr(0, line.find(':') + 1) : line);
    shown.append(kLineEnd);
    request.remove_prefix(end + kLineEnd.size());
  }
  trace(connection, "httpopen request=\"%.*s\"", static_cast<int>(shown.size()), text);
}

}  // namespace tessel::url::http
