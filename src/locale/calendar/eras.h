// The eras of a calendar: the built-in ones, then those of its file.
//
//   Eras eras(calendar);
//   for (int index = 0; const lxecera* era = eras.find(index); ++index) ...
#pragma once

#include <tesselcore/calendar.h>

#include <optional>

#include "locale/calendar/file.h"

namespace tessel::calendar {

class Eras {
 public:
  explicit Eras(const lxecdesc& calendar) : calendar_(calendar) {}

  // Null when there is no such era, or no telling. The result is valid until the next call.
  const lxecera* find(int index);
  // LX_STATUS_OK, or why the calendar's file cannot be read now.
  ub4 status() const { return status_; }

 private:
  bool read_from_file(int index);

  const lxecdesc& calendar_;
  std::optional<CalendarFile> file_;  // opened when first needed
  locale::CalendarFileEra record_;
  lxecera era_;
  ub4 status_ = LX_STATUS_OK;
};

}  // namespace tessel::calendar
