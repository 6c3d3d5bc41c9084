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
  // The listing leaves out those that are switched by escape sequences.
  for (ub2 id = LX_CHARSET_JAPANESE_ESCAPED_1; id <= LX_CHARSET_ISO_2022_JP; ++id) {
    names.push_back(lxhid2name(LX_ITEM_CHARSET, id, locale.glo()));
  }
  return names;
}

}  // namespace tessel::test
