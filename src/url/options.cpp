#include "url/options.h"

#include <cstring>

#include "url/named_arguments.h"

namespace tessel::url {
namespace {

enum Option : ub4 {
  kDebugLevel = 0,
  kGlobalArea = 1,
  kMemory = 2,
  kOpenTimeout = 3,
  kReadTimeout = 4,
  kBuffer = 5,
  kBufferSize = 6,
  kUrl = 7,
  kIri = 8,
  kParts = 9,
  kBaseUrl = 10,
  kBaseIri = 11,
  kBaseParts = 12,
  kCharset = 13,
  kMimeType = 14,
  kBody = 15,
  kBodyLength = 16,
  kBodyFunction = 17,
  kBodyFunctionContext = 18,
  kProxy = 19,
  kNoProxy = 20,
  kRedirectLimit = 21,
  kHeader = 22,
};

constexpr VlmProp kContextOptions[] = {
    {"nls_global_area", kGlobalArea, VLM_PROP_POINTER},
    {"debug_level", kDebugLevel, VLM_PROP_UNSIGNED},
    {"http_max_redirects", kRedirectLimit, VLM_PROP_UNSIGNED},
    {"mem_context", kMemory, VLM_PROP_POINTER},
    {"open_timeout", kOpenTimeout, VLM_PROP_UNSIGNED},
    {"read_timeout", kReadTimeout, VLM_PROP_UNSIGNED},
    {"http_proxy", kProxy, VLM_PROP_POINTER},
    {"http_no_proxy", kNoProxy, VLM_PROP_POINTER},
    {},
};

constexpr VlmProp kConnectionOptions[] = {
    {"base_url", kBaseUrl, VLM_PROP_POINTER},
    {"base_uri", kBaseUrl, VLM_PROP_POINTER},
    {"base_irl", kBaseIri, VLM_PROP_POINTER},
    {"base_iri", kBaseIri, VLM_PROP_POINTER},
    {"base_parts", kBaseParts, VLM_PROP_POINTER},
    {"buffer", kBuffer, VLM_PROP_POINTER},
    {"buffer_size", kBufferSize, VLM_PROP_UNSIGNED},
    {"charset", kCharset, VLM_PROP_POINTER},
    {"debug_level", kDebugLevel, VLM_PROP_UNSIGNED},
    {"irl", kIri, VLM_PROP_POINTER},
    {"iri", kIri, VLM_PROP_POINTER},
    {"mime_type", kMimeType, VLM_PROP_POINTER},
    {"parts", kParts, VLM_PROP_POINTER},
    {"url", kUrl, VLM_PROP_POINTER},
    {"uri", kUrl, VLM_PROP_POINTER},
    {"http_header", kHeader, VLM_PROP_POINTER},
    {},
};

constexpr VlmProp kOpenOptions[] = {
    {"post_body", kBody, VLM_PROP_POINTER},
    {"post_body_len", kBodyLength, VLM_PROP_UNSIGNED},
    {"post_body_func", kBodyFunction, VLM_PROP_POINTER},
    {"post_body_func_ctx", kBodyFunctionContext, VLM_PROP_POINTER},
    {},
};

template <typename Field>
ub4 store(Field& field, const NamedArgument& option) {
  if constexpr (std::is_pointer_v<Field>) {
    field = reinterpret_cast<Field>(option.pointer);
  } else {
    field = static_cast<Field>(option.number);
  }
  return LPU_OK;
}

ub4 apply(const NamedArgument& option, ContextOptions& options) {
  switch (option.id) {
    case kDebugLevel: return store(options.debug_level, option);
    case kGlobalArea: return store(options.global_area, option);
    case kMemory: return store(options.memory, option);
    case kOpenTimeout: return store(options.open_timeout, option);
    case kReadTimeout: return store(options.read_timeout, option);
    case kRedirectLimit: return store(options.redirect_limit, option);
    case kProxy: return store(options.proxy, option);
    case kNoProxy: return store(options.no_proxy_list, option);
    default: return LPU_ERROR_BAD_OPTION;
  }
}

ub4 apply(const NamedArgument& option, ConnectionOptions& options) {
  switch (option.id) {
    case kDebugLevel: return store(options.debug_level, option);
    case kBuffer: return store(options.buffer, option);
    case kBufferSize: return store(options.buffer_size, option);
    case kUrl: return store(options.reference.url, option);
    case kIri: return store(options.reference.iri, option);
    case kParts: return store(options.reference.parts, option);
    case kBaseUrl: return store(options.base.url, option);
    case kBaseIri: return store(options.base.iri, option);
    case kBaseParts: return store(options.base.parts, option);
    case kCharset: return store(options.headers.charset, option);
    case kMimeType: return store(options.headers.mime_type, option);
    case kHeader: return options.headers.add(option.text());
    default: return LPU_ERROR_BAD_OPTION;
  }
}

ub4 apply(const NamedArgument& option, RequestBody& body) {
  switch (option.id) {
    case kBody: return store(body.bytes, option);
    case kBodyLength: return store(body.length, option);
    case kBodyFunction: return store(body.function, option);
    case kBodyFunctionContext: return store(body.function_context, option);
    default: return LPU_ERROR_BAD_OPTION;
  }
}

template <typename Options>
ub4 read_list(const VlmProp* table, va_list list, Options& options) {
  options = {};
  return read_named_arguments(table, list, LPU_ERROR_BAD_OPTION,
                              [&](const NamedArgument& option) { return apply(option, options); });
}

}  // namespace

ub4 RequestHeaders::add(const char* line) {
  if (line == nullptr || std::strchr(line, ':') == nullptr) return LPU_ERROR_BAD_OPTION;
  if (count == std::size(lines)) return LPU_ERROR_HTTP_TOO_MANY_HEADERS;
  lines[count++] = line;
  return LPU_OK;
}

ub4 read_options(va_list list, ContextOptions& options) {
  return read_list(kContextOptions, list, options);
}

ub4 read_options(va_list list, ConnectionOptions& options) {
  return read_list(kConnectionOptions, list, options);
}

ub4 read_options(va_list list, RequestBody& body) {
  const ub4 result = read_list(kOpenOptions, list, body);
  if (result == LPU_OK && body.bytes != nullptr && body.length == 0) {
    body.length = static_cast<ub4>(std::strlen(static_cast<const char*>(body.bytes)));
  }
  return result;
}

}  // namespace tessel::url
