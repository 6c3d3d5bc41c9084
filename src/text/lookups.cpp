// Small services that belong to no family.
#include <tesselcore/calendar.h>
#include <tesselcore/locale_loader.h>
#include <tesselcore/text_string.h>
#include <tesselcore/wide_character.h>

#include <cstring>

#include "base/ascii.h"
#include "locale/format/boot.h"

using namespace tessel;

// Takes its sign from the first pair of bytes that differ once lowered: "B" against "a" gives 98 -
// 97 = 1. A NUL does not end the comparison; only `count` does.
sb4 lxpmclo(const void* a, const void* b, size_t count) {
  const auto* first = static_cast<const uint8_t*>(a);
  const auto* second = static_cast<const uint8_t*>(b);
  for (size_t at = 0; at < count; ++at) {
    const int difference = ascii::to_lower(first[at]) - ascii::to_lower(second[at]);
    if (difference != 0) return difference;
  }
  return 0;
}

// Calendars are numbered on from the entries of the boot object, which the list begins with: after
// 200 entries, number 3 becomes 202.
ub2 lxpeget(const char* calendar_name, const void* object_list) {
  const ub2 number = lxedget(calendar_name, std::strlen(calendar_name), nullptr);
  if (number == 0) return 0;
  const void* boot = static_cast<const lxlobl*>(object_list)[0];
  return locale::BootView(static_cast<const lxbooth*>(boot)).entry_count() + number - 1;
}

ub4 lxsChkVer(ub4 required) {
  char banner[80] = {};
  lxvers(banner, sizeof banner);
  // Without a digit this is the empty end of the banner.
  char* number = banner + std::strcspn(banner, "0123456789");
  number[std::strcspn(number, " ")] = '\0';
  ub4 version = 0;
  return lxfbver(&version, number) == 0 && version >= required ? version : 0;
}
