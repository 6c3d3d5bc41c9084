// The HTTP proxy of a context, and the hosts that are reached without it.
#pragma once

#include <tesselcore/memory_handle.h>

#include <string_view>

namespace tessel::url {

constexpr ub2 kHttpPort = 80;

struct Endpoint {
  const char* host;
  ub2 port;
};

class Proxy {
 public:
  // A null text stands for the variable http_proxy or no_proxy. Returns false for a text that is
  // not valid, and without memory; release() is due either way.
  bool configure(VlmMem* memory, const char* url, const char* no_proxy_list);
  void release(VlmMem* memory);

  bool serves(Endpoint server) const;
  Endpoint endpoint() const { return {host_, port_}; }

 private:
  struct Exemption {
    Exemption* next;
    char* domain;
    ub2 port;  // 0: any
  };

  bool read_url(VlmMem* memory, const char* url);
  bool lpuparsenoproxy(VlmMem* memory, std::string_view list);
  bool add_exemption(VlmMem* memory, std::string_view entry);

  char* host_ = nullptr;  // null: there is no proxy
  ub2 port_ = kHttpPort;
  Exemption* exemptions_ = nullptr;
};

}  // namespace tessel::url
