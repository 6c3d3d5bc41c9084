#include "library/tour.h"

#include <tesselcore/collation.h>
#include <tesselcore/convert.h>
#include <tesselcore/datetime_text.h>
#include <tesselcore/errors.h>
#include <tesselcore/number_text.h>
#include <tesselcore/regex.h>
#include <tesselcore/sql_like.h>
#include <tesselcore/url_retrieval.h>

#include <string_view>
#include <utility>

namespace tessel::test {
namespace {

struct Client {
  lpmctx* program;
  const ltzfile* zones;
  lxglo glo{};
  lxhnd handle{};
  char text[256] = {};

  bool wrote(size_t length, std::string_view expected) const {
    return std::string_view(text, length) == expected;
  }
};

bool make_handle(Client& client) {
  constexpr std::string_view kLocale = "SWEDISH_SWEDEN.AL32UTF8";
  return lxhLaToId(kLocale.data(), kLocale.size(), &client.handle, LX_LOCALE_STRICT, &client.glo) !=
         nullptr;
}

bool convert(Client& client) {
  const lxcsobj* utf8 = lxhci2h(LX_CHARSET_AL32UTF8, &client.glo);
  const lxcsobj* latin1 = lxhci2h(LX_CHARSET_ISO_8859_1, &client.glo);
  return client.wrote(lxgcnv(client.text, utf8, sizeof client.text, "\xE5", latin1, 1, &client.glo),
                      "å");
}

bool collate(Client& client) {
  return lxsCmpStr("å", 2, "ä", 2, 0, &client.handle, &client.glo) < 0;
}

bool calculate(Client& client) {
  lnxnum value[LNX_PREFIXED_SIZE];
  lnxcpn("1,5", 3, value, nullptr, 0, 0, 0, 0, nullptr, &client.handle);
  lnxmul(value, 0, value, 0, value, nullptr);
  return client.wrote(lnxnfn(value, 0, "FM9D99", client.text, &client.handle), "2,25");
}

bool find_summer_time(Client& client) {
  constexpr std::string_view kLiteral = "2024-07-01 09:30:00 Europe/Stockholm";
  LdiDate value;
  return LdiDateFromLiteral(&client.handle, &client.glo, 0, kLiteral.data(), kLiteral.size(),
                            LDI_TIMESTAMP_TZ, &value, client.zones) == 0 &&
         value.zone_hour == 2;
}

bool match_like(Client& client) {
  lxkstatus status = 0;
  return lxkLike("Malmö", 6, "M%m_", 4, nullptr, 0, 0, 0, 0, 0, nullptr, 0, &status, &client.handle,
                 &client.glo) == 1;
}

bool match_expression(Client& client) {
  lxregex regex;
  const bool matched =
      lxregcomp(&regex, "(l|m)+.$", 8, 0, 0, nullptr, &client.handle, &client.glo) == 0 &&
      lxregexec(&regex, "Malmö", 6, nullptr, 0, 1, nullptr, nullptr, LXREG_OFFSETS, nullptr, 0,
                &client.handle, &client.glo) == LXREG_MATCH;
  lxregfree(&regex);
  return matched;
}

bool print_error(Client& client) {
  lemctx* errors = client.program->errors->context;
  lemfacility* files = lemfaa(errors, nullptr, "ZAZEVUV", "LFI", 3, 3);
  lemrec(errors, files, 100, LEM_SEVERITY_ERROR, LSFTXTP, "this", LSFEND);
  const size_t length = lemgem(errors, 1, client.text, sizeof client.text);
  lemces(errors);
  lemfaf(errors, files);
  return client.wrote(length, "LFI-00100: this needs an open file");
}

bool open_url(Client& client) {
  ub4 error = 0;
  lpuctx* context = lpuinitc(&error, "nls_global_area", &client.glo, "http_proxy", "//proxy",
                             "http_no_proxy", "", nullptr);
  if (error == LPU_OK) error = lpuopen(context, "file:///dev/null", nullptr, nullptr, 0);
  lputerm(context);
  return error == LPU_OK;
}

constexpr std::pair<const char*, bool (*)(Client&)> kSteps[] = {
    {"handle", make_handle}, {"conversion", convert},          {"collation", collate},
    {"NUMBER", calculate},   {"time zone", find_summer_time},  {"LIKE", match_like},
    {"error", print_error},  {"expression", match_expression}, {"URL", open_url},
};

}  // namespace

std::string take_tour(lpmctx* program, const ltzfile* zones) {
  Client client = {program, zones};
  ub4 error = 0;
  lxlobl* data = lxlinit(nullptr, 1, &error);
  if (data == nullptr) return "language data";
  lxinitc(&client.glo, data, nullptr, 0);
  std::string failed;
  for (const auto& [name, step] : kSteps) {
    if (failed.empty() && !step(client)) failed = name;
  }
  lxlterm(&client.glo);
  return failed;
}

}  // namespace tessel::test
