#pragma once

#include <string>
#include <vector>

#include "support/locale.h"

namespace tessel::test {

inline std::vector<std::string> shipped_sets() {
  const Locale locale;
  std::vector<std::string> names;
  ub4 cursor = 0;
  while (const char* name = lxhdata(LX_ITEM_CHARSET, &cursor, locale.glo())) names.push_back(name);
  return names;
}

}  // namespace tessel::test
