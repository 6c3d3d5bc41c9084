// A calendar's optional file, open for reading its eras.
#pragma once

#include <tesselcore/locale_loader.h>

#include "locale/format/calendar_file.h"

namespace tessel::calendar {

// A file that is missing or foreign behaves as an empty one.
class CalendarFile {
 public:
  explicit CalendarFile(const char* code);
  ~CalendarFile() { slxcfct(file_); }
  CalendarFile(const CalendarFile&) = delete;
  CalendarFile& operator=(const CalendarFile&) = delete;

  const locale::CalendarFileHead& head() const { return head_; }

  // Each name of the era read is terminated at its length, and that lies within its field.
  bool read_era(size_t index, locale::CalendarFileEra& era);

 private:
  bool read(void* record, size_t size);

  slxcf* file_;
  locale::CalendarFileHead head_{};
};

}  // namespace tessel::calendar
