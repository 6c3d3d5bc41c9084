// From parts to a text, to a copy, and to the parts of an absolute URL.
#include <cstring>

#include "url/syntax.h"

namespace tessel::url {
namespace {

void append_part(ByteWriter& output, char separator, const char* part) {
  if (part == nullptr) return;
  output.put(separator);
  output.append(part);
}

void append_authority(ByteWriter& output, const lpuparts& parts) {
  output.append("//");
  if (parts.user != nullptr) {
    output.append(parts.user);
    append_part(output, ':', parts.password);
    output.put('@');
  }
  append_host(output, parts.host);
  append_part(output, ':', parts.port_text);
}

void inherit(const char*& part, const char* base_part) {
  if (part == nullptr) part = base_part;
}

void inherit_authority(lpuparts& parts, const lpuparts& base) {
  parts.host = base.host;
  inherit(parts.user, base.user);
  inherit(parts.password, base.password);
  if (parts.port_text == nullptr) {
    parts.port_text = base.port_text;
    parts.port = base.port;
  }
}

bool is_on_same_server(const lpuparts& reference, const lpuparts& base) {
  return reference.host == nullptr ||
         (reference.port == base.port &&
          ascii::equal_ignoring_case(reference.host, text_of(base.host)));
}

// Joins and simplifies two directories, either of which may be absent, in `path`.
bool join_directories(const char* outer, const char* inner, char* path, const char*& joined) {
  ByteWriter output(path, LPU_TEXT_SIZE);
  output.put('/');
  output.append(text_of(outer));
  if (outer != nullptr && inner != nullptr) output.put('/');
  output.append(text_of(inner));
  if (!output.terminate()) return false;

  lpusimplify(path);
  const size_t length = std::strlen(path);
  if (length > 2 && path[length - 1] == '/') path[length - 1] = '\0';
  joined = path[1] == '\0' ? nullptr : path + 1;
  return true;
}

}  // namespace

void append_host(ByteWriter& output, std::string_view host) {
  const bool is_ipv6 = is_ipv6_address(host);
  if (is_ipv6) output.put('[');
  output.append(host);
  if (is_ipv6) output.put(']');
}

}  // namespace tessel::url

using namespace tessel;
using namespace tessel::url;

boolean lpucompose(const lpuparts* parts, char* output) {
  if (parts == nullptr || output == nullptr) return false;
  ByteWriter text(output, LPU_TEXT_SIZE - 2);
  if (parts->scheme != nullptr) {
    text.append(parts->scheme);
    text.put(':');
  }
  if (parts->host != nullptr) {
    append_authority(text, *parts);
    if (parts->directory != nullptr || parts->file_name != nullptr) text.put('/');
  } else if (parts->rooted != 0) {
    text.put('/');
  }
  if (parts->directory != nullptr) {
    text.append(parts->directory);
    text.put('/');
  }
  text.append(text_of(parts->file_name));
  append_part(text, ';', parts->parameters);
  append_part(text, '?', parts->query);
  append_part(text, '#', parts->fragment);
  output[text.size()] = '\0';
  return !text.overflowed();
}

boolean lpucopy(lpuparts* copy, char* texts, const lpuparts* source) {
  if (copy == nullptr || texts == nullptr || source == nullptr) return false;
  *copy = *source;
  for (const char** part :
       {&copy->scheme, &copy->host, &copy->directory, &copy->file_name, &copy->user,
        &copy->password, &copy->port_text, &copy->fragment, &copy->query, &copy->parameters}) {
    if (*part == nullptr) continue;
    const size_t size = std::strlen(*part) + 1;
    *part = static_cast<char*>(std::memcpy(texts, *part, size));
    texts += size;
  }
  return true;
}

boolean lpuresolve(const lpuparts* base, const lpuparts* reference, lpuparts* result, char* path) {
  *result = *reference;
  const ub4 scheme_number = reference->scheme_number;
  const bool schemes_differ = scheme_number != LPU_SCHEME_NONE &&
                              base->scheme_number != LPU_SCHEME_NONE &&
                              scheme_number != base->scheme_number;
  if (schemes_differ || scheme_number == LPU_SCHEME_DATABASE) return true;

  if (scheme_number == LPU_SCHEME_NONE) {
    result->scheme_number = base->scheme_number;
    result->scheme = base->scheme;
  }
  if (reference->host == nullptr) inherit_authority(*result, *base);
  inherit(result->fragment, base->fragment);
  // Another server is not to learn the rest.
  if (is_on_same_server(*reference, *base)) {
    inherit(result->parameters, base->parameters);
    inherit(result->query, base->query);
    if (reference->fragment != nullptr) inherit(result->file_name, base->file_name);
  }
  result->rooted = base->rooted != 0 || reference->rooted != 0;
  return join_directories(reference->rooted != 0 ? nullptr : base->directory, reference->directory,
                          path, result->directory);
}
