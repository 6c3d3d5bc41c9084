#include "url/proxy.h"

#include <algorithm>

#include "platform/environment/setting.h"
#include "url/syntax.h"

namespace tessel::url {
namespace {

constexpr std::string_view kSeparators = " ,";
constexpr std::string_view kEveryDomain = "*";
constexpr size_t kLongestPortText = 7;
constexpr uint64_t kLargestExemptPort = 65534;

char* duplicate(VlmMem* memory, std::string_view text) {
  auto* copy = static_cast<char*>(VlmMemAlloc(memory, text.size() + 1));
  if (copy != nullptr) copy_terminated({copy, text.size() + 1}, text);
  return copy;
}

bool is_in_domain(std::string_view host, std::string_view domain) {
  if (domain == kEveryDomain) return true;
  if (host.size() < domain.size()) return false;
  const size_t start = host.size() - domain.size();
  return ascii::equal_ignoring_case(host.substr(start), domain) &&
         (start == 0 || host[start - 1] == '.');
}

// Calls `read` with the option's text, or else with the variable's if that is set.
template <typename Read>
bool read_option_or_variable(const char* option, std::string_view variable, Read read) {
  if (option != nullptr) return read(option);
  const platform::Setting setting(variable);
  return setting.is_set() ? read(setting.c_str()) : !setting.is_unreadable();
}

}  // namespace

bool Proxy::configure(VlmMem* memory, const char* url, const char* no_proxy_list) {
  return read_option_or_variable(url, "http_proxy",
                                 [&](const char* text) { return read_url(memory, text); }) &&
         read_option_or_variable(no_proxy_list, "no_proxy", [&](std::string_view text) {
           return lpuparsenoproxy(memory, text.substr(0, LPU_TEXT_SIZE - 1));
         });
}

void Proxy::release(VlmMem* memory) {
  VlmMemFree(memory, host_);
  while (Exemption* exemption = exemptions_) {
    exemptions_ = exemption->next;
    VlmMemFree(memory, exemption->domain);
    VlmMemFree(memory, exemption);
  }
  *this = {};
}

bool Proxy::serves(Endpoint server) const {
  for (const Exemption* entry = exemptions_; entry != nullptr; entry = entry->next) {
    const bool applies = entry->port == 0 || entry->port == server.port;
    if (applies && is_in_domain(server.host, entry->domain)) return false;
  }
  return host_ != nullptr;
}

bool Proxy::read_url(VlmMem* memory, const char* url) {
  char work[LPU_TEXT_SIZE];
  lpuparts parts;
  if (!lpuparse(url, work, &parts) || parts.host == nullptr) return false;
  if (parts.scheme_number != LPU_SCHEME_NONE && parts.scheme_number != LPU_SCHEME_HTTP) {
    return false;
  }
  if (parts.port != 0) port_ = parts.port;
  host_ = duplicate(memory, parts.host);
  return host_ != nullptr;
}

bool Proxy::lpuparsenoproxy(VlmMem* memory, std::string_view list) {
  for (bool first = true;; first = false) {
    const size_t start = list.find_first_not_of(kSeparators);
    if (start == kNowhere) return true;
    if (!first && list.find(',') > start) return false;
    const size_t end = std::min(list.find_first_of(kSeparators, start), list.size());
    if (!add_exemption(memory, list.substr(start, end - start))) return false;
    list.remove_prefix(end);
  }
}

bool Proxy::add_exemption(VlmMem* memory, std::string_view entry) {
  uint64_t port = 0;
  // More colons than one make an IPv6 address.
  if (const size_t colon = entry.find(':'); colon != kNowhere && colon == entry.rfind(':')) {
    const std::string_view port_text = entry.substr(colon + 1);
    port = leading_digits(port_text).value;
    if (port_text.size() > kLongestPortText || port == 0 || port > kLargestExemptPort) return false;
    entry = entry.substr(0, colon);
  }
  if (entry.starts_with('.')) entry.remove_prefix(1);  // ".a.b" means the same as "a.b"
  if (entry.empty()) return true;
  auto* exemption = static_cast<Exemption*>(VlmMemAlloc(memory, sizeof(Exemption)));
  if (exemption == nullptr) return false;
  *exemption = {exemptions_, duplicate(memory, entry), static_cast<ub2>(port)};
  exemptions_ = exemption;
  return exemption->domain != nullptr;
}

}  // namespace tessel::url
