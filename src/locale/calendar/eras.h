// The eras of a calendar: the built-in ones, then those of its file.
//
//   Eras eras(calendar, &glo);
//   for (int index = 0; const lxecera* era = eras.find(index); ++index) ...
#pragma once

#include <tesselcore/calendar.h>

#include <optional>

#include "locale/calendar/file.h"

namespace tessel::calendar {

class Eras {
 public:
  // The list of an area keeps what the file holds. Without an area it is read anew.
  Eras(const lxecdesc& calendar, lxglo* glo) : calendar_(calendar), glo_(glo) {}

  // Null when there is no such era, or no telling. The result is valid until the next call.
  const lxecera* find(int index);
  // LX_STATUS_OK, or why the calendar's file cannot be read now.
  ub4 status() const { return status_; }

 private:
  struct KeptEras;

  // Valid until the next call, too.
  const locale::CalendarFileEra* file_era(int index);
  bool read_from_file(int index);
  const KeptEras* kept_eras();

  const lxecdesc& calendar_;
  lxglo* glo_;
  std::optional<CalendarFile> file_;  // opened when first needed
  locale::CalendarFileEra record_;
  lxecera era_;
  ub4 status_ = LX_STATUS_OK;
};

}  // namespace tessel::calendar
