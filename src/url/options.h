// The options of a context, a connection and an open. Zero and null mean absent.
#pragma once

#include "url/records.h"

namespace tessel::url {

struct ContextOptions {
  ub4 debug_level;
  lxglo* global_area;
  VlmMem* memory;
  ub4 open_timeout;
  ub4 read_timeout;
  ub2 redirect_limit;
  const char* proxy;
  const char* no_proxy_list;
};

// The three ways to give a reference or its base. The parts go before either text.
struct Reference {
  bool is_given() const { return parts != nullptr || url != nullptr || iri != nullptr; }
  bool is_ambiguous() const { return url != nullptr && iri != nullptr; }
  bool is_iri() const { return parts == nullptr && iri != nullptr; }

  const lpuparts* parts;
  const char* url;
  const char* iri;
};

struct ConnectionOptions {
  ub4 debug_level;
  Reference reference;
  Reference base;
  ub1* buffer;
  size_t buffer_size;
  RequestHeaders headers;
};

// Each returns LPU_OK or why the list is refused.
ub4 read_options(va_list list, ContextOptions& options);
ub4 read_options(va_list list, ConnectionOptions& options);
ub4 read_options(va_list list, RequestBody& body);

// The workers behind lpuinitc() and lpumakec(), and behind the simple interface.
lpuctx* make_context(const ContextOptions& options, ub4& error);
lpucon* make_connection(lpuctx& context, const ConnectionOptions& options, ub4& error);

}  // namespace tessel::url
