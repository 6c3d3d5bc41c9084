// A calendar file ("lxecal", the calendar's code, ".nlb"): eras and day adjustments that extend a
// compiled-in calendar. It has no object header and is always in the machine's byte order. The
// head is followed by the eras and then by the adjustments.
#pragma once

#include <tesselcore/calendar.h>

#include <cstddef>
#include <cstdint>

namespace tessel::locale {

inline constexpr uint32_t kCalendarFileMagic = 12345678;

struct CalendarFileEra {
  static constexpr size_t kForms = 4;  // the full name, the abbreviation and two further forms
  static constexpr size_t kLongestText = 30;

  uint8_t texts[kForms][kLongestText + 1];  // in the calendar's character set, NUL-padded
  uint8_t lengths[kForms];
  int32_t first_day;  // Julian day numbers
  int32_t last_day;   // 0: open-ended
};
static_assert(sizeof(CalendarFileEra) == 136);

using CalendarAdjustment = lxecadj;
static_assert(sizeof(CalendarAdjustment) == 12);

struct CalendarFileHead {
  uint32_t magic;
  uint16_t era_count;
  uint16_t adjustment_count;

  size_t adjustments_offset() const {
    return sizeof(CalendarFileHead) + era_count * sizeof(CalendarFileEra);
  }
  size_t file_size() const {
    return adjustments_offset() + adjustment_count * sizeof(CalendarAdjustment);
  }
};
static_assert(sizeof(CalendarFileHead) == 8);

}  // namespace tessel::locale
