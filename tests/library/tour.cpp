/*
 * Sets up and ends the client that the steps work on, and joins the three groups of steps into one
 * list.
 */
#include "library/tour.h"

#include <utility>

namespace tessel::test {

Client::Client(lpmctx* running_program, const ltzfile* zone_image)
    : program(running_program), zones(zone_image) {
  ub4 status = 0;
  language_data = lxlinit(nullptr, 1, &status);
  // Done before status is judged, because the destructor passes glo to lxlterm whenever
  // language_data is set, even after an early return.
  if (language_data != nullptr) lxinitc(&glo, language_data, nullptr, 0);
  if (!succeeded(status, {LX_STATUS_OUT_OF_MEMORY, LX_STATUS_BUILT_IN_DATA})) return;
  constexpr std::string_view kLocale = "SWEDISH_SWEDEN.AL32UTF8";
  const lxhnd* made = lxhLaToId(kLocale.data(), kLocale.size(), &handle, LX_LOCALE_STRICT, &glo);
  ready = has_clean_status();
  EXPECT_TRUE(!ready || made != nullptr);
}

Client::~Client() {
  if (language_data != nullptr) lxlterm(&glo);
}

bool Client::has_clean_status() {
  // The status is taken out and replaced by 0, so one failed call is not counted against the next.
  return succeeded(std::exchange(glo.lxgloloc.lxlocerr, 0),
                   {LX_STATUS_OUT_OF_MEMORY, LX_STATUS_LOAD_FAILED});
}

std::vector<Step> all_steps() {
  std::vector<Step> steps;
  for (const std::vector<Step>& group : {text_steps(), value_steps(), service_steps()}) {
    steps.insert(steps.end(), group.begin(), group.end());
  }
  return steps;
}

}  // namespace tessel::test
