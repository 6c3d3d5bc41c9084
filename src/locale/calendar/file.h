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
  bool is_empty() const { return head_.era_count == 0 && head_.adjustment_count == 0; }

  // Each name of the era read is terminated at its length, and that lies within its field.
  bool read_era(size_t index, locale::CalendarFileEra& era);

  // Whether a read fell short so far. The file may be whole a moment later, as when it is just
  // being written, so nothing that was learnt from it should be kept.
  bool fell_short() const { return fell_short_; }

 private:
  bool read(void* record, size_t size);

  slxcf* file_;
  bool fell_short_ = false;
  locale::CalendarFileHead head_{};
};

}  // namespace tessel::calendar
