// Making, asking about and ending a connection.
#include <cstring>
#include <new>

#include "url/options.h"
#include "url/syntax.h"

namespace tessel::url {
namespace {

constexpr size_t kDefaultBufferSize = 65536;
constexpr size_t kLeastBufferSize = 64;

ub4 prepare_for_iris(lpuctx& context) {
  if (context.utf8 != nullptr) return LPU_OK;
  if (context.global_area == nullptr) return LPU_ERROR_NO_GLOBAL_AREA;
  constexpr std::string_view kLocale = ".utf8";
  context.utf8 = lxhLaToId(kLocale.data(), kLocale.size(), &context.utf8_storage, LX_LOCALE_STRICT,
                           context.global_area);
  return context.utf8 != nullptr ? LPU_OK : LPU_ERROR_NO_UTF8;
}

ub4 check_options(lpuctx& context, const ConnectionOptions& options) {
  if (options.buffer_size != 0 && options.buffer_size < kLeastBufferSize) {
    return LPU_ERROR_BUFFER_TOO_SMALL;
  }
  if (options.reference.is_ambiguous() || options.base.is_ambiguous()) return LPU_ERROR_URL_AND_IRI;
  if (options.reference.is_iri() || options.base.is_iri()) return prepare_for_iris(context);
  return LPU_OK;
}

bool parse(const Reference& reference, ParsedUrl& url) {
  if (reference.parts != nullptr) {
    url.parts = *reference.parts;
    return true;
  }
  // Parsing the copy keeps even a drive path from pointing at the caller's text.
  const std::string_view text = reference.is_iri() ? reference.iri : reference.url;
  if (copy_terminated(url.work, text) < text.size()) return false;
  return (reference.is_iri() ? lpuparseirl : lpuparse)(url.work, url.work, &url.parts);
}

ub4 find_url(lpucon& connection, const ConnectionOptions& options) {
  if (!options.reference.is_given()) return LPU_ERROR_NO_URL;
  if (!parse(options.reference, connection.url)) return LPU_ERROR_BAD_URL;
  const lpuparts reference = connection.url.parts;
  const bool is_absolute = reference.rooted != 0 && reference.scheme_number != LPU_SCHEME_NONE;
  if (!is_absolute && options.base.is_given()) {
    if (!parse(options.base, connection.base) ||
        !lpuresolve(&connection.base.parts, &reference, &connection.url.parts,
                    connection.resolved_path)) {
      return LPU_ERROR_BAD_URL;
    }
  } else if (reference.rooted == 0) {
    return LPU_OK;
  }
  return lpucompose(&connection.url.parts, connection.url_text) ? LPU_OK : LPU_ERROR_BAD_URL;
}

ub4 attach_buffer(lpucon& connection, const ConnectionOptions& options) {
  const size_t size = options.buffer_size != 0 ? options.buffer_size : kDefaultBufferSize;
  ub1* buffer = options.buffer;
  if (buffer == nullptr) buffer = static_cast<ub1*>(VlmMemAlloc(connection.context->memory, size));
  if (buffer == nullptr) return LPU_ERROR_NO_MEMORY;
  connection.buffer = {buffer, size};
  connection.owns_buffer = options.buffer == nullptr;
  return LPU_OK;
}

}  // namespace

lpucon* make_connection(lpuctx& context, const ConnectionOptions& options, ub4& error) {
  error = check_options(context, options);
  if (error != LPU_OK) return nullptr;
  void* block = VlmMemAlloc(context.memory, sizeof(lpucon));
  if (block == nullptr) {
    error = LPU_ERROR_NO_MEMORY;
    return nullptr;
  }
  auto* connection = new (block) lpucon{.marker = kConnectionMarker,
                                        .debug_level = options.debug_level,
                                        .context = &context,
                                        .headers = options.headers};
  error = find_url(*connection, options);
  if (error == LPU_OK) error = attach_buffer(*connection, options);
  if (error == LPU_OK) return connection;
  lputermc(connection);
  return nullptr;
}

}  // namespace tessel::url

using namespace tessel::url;

lpucon* lpumakec(lpuctx* context, ub4* error, ...) {
  va_list options;
  va_start(options, error);
  lpucon* connection = lpumakecva(context, error, options);
  va_end(options);
  return connection;
}

lpucon* lpumakecva(lpuctx* context, ub4* error, va_list options) {
  if (error == nullptr) return nullptr;
  ConnectionOptions settings;
  *error = is_valid(context) ? read_options(options, settings) : ub4{LPU_ERROR_BAD_HANDLE};
  return *error == LPU_OK ? make_connection(*context, settings, *error) : nullptr;
}

ub4 lputermc(lpucon* connection) {
  if (!is_usable(connection)) return LPU_ERROR_BAD_HANDLE;
  lpuctx& context = *connection->context;
  if (connection->is_open) lpuclosec(connection);
  close_stream(*connection);
  if (context.current == connection) context.current = nullptr;
  VlmStreamTerm(connection->default_stream);
  if (connection->owns_buffer) VlmMemFree(context.memory, connection->buffer.data());
  std::memset(static_cast<void*>(connection), 0, sizeof *connection);
  VlmMemFree(context.memory, connection);
  return LPU_OK;
}

ub4 lpusetsc(lpucon* connection, ub4 scheme_number, VlmStream* stream) {
  if (!is_usable(connection)) return LPU_ERROR_BAD_HANDLE;
  if (stream == nullptr) return LPU_ERROR_NULL_ARGUMENT;
  if (scheme_number >= kSchemeCount) return LPU_ERROR_BAD_SCHEME_NUMBER;
  connection->streams[scheme_number] = stream;
  return LPU_OK;
}

ub4 lpuheaderc(lpucon* connection, const char* line) {
  return is_usable(connection) ? connection->headers.add(line) : ub4{LPU_ERROR_BAD_HANDLE};
}

ub1* lpubufc(lpucon* connection, size_t* size) {
  const std::span<ub1> buffer = is_valid(connection) ? connection->buffer : std::span<ub1>();
  if (size != nullptr) *size = buffer.size();
  return buffer.data();
}

ub4 lpuerrorc(lpucon* connection) { return is_valid(connection) ? connection->error : 0; }

const char* lpuerrmsgc(lpucon* connection) {
  return is_valid(connection) ? connection->response.status_text : nullptr;
}

int* lpuihdlc(lpucon* connection) {
  return is_valid(connection) ? &connection->response.socket : nullptr;
}

boolean lpucomposec(lpucon* connection, char* output) {
  return is_valid(connection) && lpucompose(&connection->url.parts, output);
}
