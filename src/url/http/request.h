// The text of an HTTP/1.0 request.
#pragma once

#include "base/byte_writer.h"
#include "url/records.h"

namespace tessel::url::http {

constexpr size_t kRequestSize = 4096;

struct Request {
  Endpoint server() const { return {url.host, url.port != 0 ? url.port : kHttpPort}; }

  lpuparts url;
  RequestHeaders headers;
  RequestBody body;
};

// LPU_OK, or the code for a text that would break out of its line.
ub4 check_texts(const Request& request);

// Writes the request up to its body, and a terminator. Returns whether that fitted.
bool lpuformreq(const Request& request, bool through_proxy, ByteWriter& output);

// Traces a request without the credentials in it.
void trace_request(const lpucon& connection, std::string_view request);

}  // namespace tessel::url::http
