// Opening, reading and closing a connection, through the stream of its scheme.
#include <tesselcore/tcp.h>

#include <utility>

#include "url/held_stream.h"
#include "url/options.h"
#include "url/readers.h"

namespace tessel::url {
namespace {

const Reader* default_reader(ub4 scheme_number) {
  switch (scheme_number) {
    case LPU_SCHEME_FILE: return &kFileReader;
    case LPU_SCHEME_HTTP: return &kHttpReader;
    case LPU_SCHEME_FTP: return &kFtpReader;
    default: return nullptr;
  }
}

ub4 hold_stream(lpucon& connection, ub4 scheme_number) {
  if (scheme_number >= kSchemeCount) return LPU_ERROR_BAD_HANDLE;
  VlmStream* stream = connection.streams[scheme_number];
  if (stream == nullptr) stream = connection.context->streams[scheme_number];
  const Reader* reader = default_reader(scheme_number);
  if (stream == nullptr && reader != nullptr) {
    if (connection.default_stream == nullptr) {
      connection.default_stream = make_stream(*reader, &connection, connection.context->memory);
    }
    stream = connection.default_stream;
    if (stream == nullptr) return LPU_ERROR_NO_MEMORY;
  }
  if (!is_valid(stream)) return LPU_ERROR_BAD_HANDLE;
  if (!hold(*stream, &connection.url.parts)) return LPU_ERROR_STREAM_BUSY;
  connection.stream = stream;
  return LPU_OK;
}

bool start_tcp_for(lpuctx& context, ub4 scheme_number) {
  const bool is_networked = scheme_number == LPU_SCHEME_HTTP || scheme_number == LPU_SCHEME_HTTPS ||
                            scheme_number == LPU_SCHEME_FTP;
  if (!is_networked) return true;
  context.tcp_started = context.tcp_started || slputcpinit();
  return context.tcp_started;
}

void trace_opening(const lpucon& connection) {
  if (trace_level(connection) == 0) return;
  lpuparts shown = connection.url.parts;
  shown.password = nullptr;
  char text[LPU_TEXT_SIZE] = "";
  if (connection.url_text[0] != '\0') lpucompose(&shown, text);
  trace(connection, "openc con=%p url=\"%s\"", static_cast<const void*>(&connection), text);
}

ub4 open(lpucon& connection, va_list options) {
  trace_opening(connection);
  if (const ub4 result = read_options(options, connection.body); result != LPU_OK) return result;
  close_stream(connection);

  lpuctx& context = *connection.context;
  const ub4 scheme_number = reading_scheme(connection.url.parts);
  if (!start_tcp_for(context, scheme_number)) return LPU_ERROR_TCP_START;
  if (const ub4 result = hold_stream(connection, scheme_number); result != LPU_OK) return result;
  context.opening = &connection;
  const sb4 result = VlmStreamOpen(connection.stream, nullptr);
  context.opening = nullptr;
  connection.is_open = result == LPU_OK;
  if (!connection.is_open) close_stream(connection);
  return result;
}

ub4 read(lpucon& connection, ub1** data, size_t* length, ub1* at_end) {
  if (data == nullptr || length == nullptr || at_end == nullptr) return LPU_ERROR_NULL_ARGUMENT;
  if (!connection.is_open) return LPU_ERROR_NOT_OPEN;
  trace(connection, "read");
  const sb4 result = VlmStreamRead(connection.stream, connection.buffer.data(),
                                   connection.buffer.size(), data, length, at_end);
  if (result != LPU_OK || trace_level(connection) < 2) return result;
  const auto count = static_cast<int>(*length);
  trace(connection, "read %d (EOI=%s)", count, trace_flag(*at_end != 0));
  if (trace_level(connection) >= 3) {
    trace(connection, "read data: [[%.*s]]", count, reinterpret_cast<char*>(*data));
  }
  return LPU_OK;
}

ub4 close(lpucon& connection) {
  trace(connection, "close");
  if (!connection.is_open) return LPU_ERROR_NOT_OPEN;
  close_stream(connection);
  return LPU_OK;
}

// Runs an operation on a connection that is sound, and keeps its result there.
template <typename Operation>
ub4 run(lpucon* connection, Operation operation) {
  if (!is_valid(connection)) return LPU_ERROR_BAD_HANDLE;
  connection->error = LPU_OK;
  connection->error = is_valid(connection->context) ? operation() : ub4{LPU_ERROR_BAD_HANDLE};
  return connection->error;
}

}  // namespace

void close_stream(lpucon& connection) {
  connection.is_open = false;
  VlmStream* stream = std::exchange(connection.stream, nullptr);
  if (is_valid(stream)) release(*stream);
  // What an open still has when a callback has left it by a jump.
  if (connection.context->opening == &connection) connection.context->opening = nullptr;
  int& socket = connection.response.socket;
  if (socket != kNoSocket) slputcpclose(std::exchange(socket, kNoSocket));
}

void trace(const lpucon& connection, const char* format, ...) {
  if (trace_level(connection) == 0) return;
  va_list values;
  va_start(values, format);
  std::fputs("LPU> ", stdout);
  std::vprintf(format, values);
  std::putchar('\n');
  va_end(values);
}

}  // namespace tessel::url

using namespace tessel;

ub4 lpuopenc(lpucon* connection, ...) {
  va_list options;
  va_start(options, connection);
  const ub4 result = lpuopencva(connection, options);
  va_end(options);
  return result;
}

ub4 lpuopencva(lpucon* connection, va_list options) {
  return url::run(connection, [&] { return url::open(*connection, options); });
}

ub4 lpureadc(lpucon* connection, ub1** data, size_t* length, ub1* at_end) {
  return url::run(connection, [&] { return url::read(*connection, data, length, at_end); });
}

ub4 lpuclosec(lpucon* connection) {
  return url::run(connection, [&] { return url::close(*connection); });
}
