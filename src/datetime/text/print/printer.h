// Writes a date-time value by a format model.
#pragma once

#include <tesselcore/calendar.h>

#include "date/print/element_writer.h"
#include "datetime/text/model/token.h"
#include "datetime/types.h"

namespace tessel::datetime {

class Printer {
 public:
  Printer(date::TextOutput& output, unsigned precision, const ltzfile* zones)
      : output_(output), writer_(output), precision_(precision), zones_(zones) {}

  // Finds the value's local time, and its date in the handle's calendar.
  Status prepare(const LdiDate& value, const LdiTZInter* session);
  // After prepare().
  Status print(const LdiFmt* model);

 private:
  // These fail as the element writer does; print() turns that into this module's numbers.
  Status write_element(Token token);
  Status write_common_element(Token token);
  Status write_date_element(Token token);
  Status write_time_element(Token token);
  Status write_fraction(unsigned digits, uint8_t style);
  Status write_zone_element(Token token);
  Status write_offset();
  Status write_region(uint8_t style);
  Status write_abbreviation(uint8_t style);
  Status write_zone_word(std::string_view word, uint8_t style);
  Status write_number(Token token, int32_t value, char plus_sign = ' ');
  char offset_sign() const;
  bool has(unsigned part) const { return (parts_ & part) != 0; }

  date::TextOutput& output_;
  date::ElementWriter writer_;
  unsigned precision_;
  const ltzfile* zones_;

  LdiDate local_;
  unsigned parts_ = 0;   // of its type
  date::Moment moment_;  // its fields, for the elements that DATE has too
  const char* abbreviation_ = "";
};

}  // namespace tessel::datetime
