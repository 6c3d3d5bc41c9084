// Tells an offset from UTC from the parts of a time, which a text may lack:
//
//   DD HH24:MI    "15-16:45"                              the time follows the date
//                 "15+02:00"                              it is absent before an offset
//   HH24:MI:SS    "16:45:30"   "16-45-05"                 the time goes on
//                 "16:45-05"   "16:45 -05:00"   "16-0500"  it ends before an offset
#pragma once

#include "date/characters/input.h"

namespace tessel::date {

constexpr bool is_hour(int code) { return code == LDX_ELEMENT_HH24 || code == LDX_ELEMENT_HH12; }
constexpr bool is_part_of_time(int code) {
  return is_hour(code) || code == LDX_ELEMENT_MI || code == LDX_ELEMENT_SS;
}

class OffsetWatch {
 public:
  // For a reader that has not seen the separators before.
  void take_minus_for_separator() { minus_separates_ = true; }

  // For the place of an element that is_part_of_time(), or of the separator before it when the
  // text has another, after `blanks` in the text.
  bool at_offset(const TextInput& input, size_t blanks, int element) {
    const char sign = input.sign_before_digit();
    if (sign == 0) return false;
    if (is_hour(element)) return sign == '+';
    if (sign == '+' || blanks != 0 || has_minutes(input.next())) return true;
    // A minus before the minutes is a separator, and so is one after them then.
    minus_separates_ |= element == LDX_ELEMENT_MI;
    return !minus_separates_;
  }

 private:
  // "05:00" or "0500".
  static bool has_minutes(TextInput hours) {
    size_t digits = 0;
    for (; hours.has_class(LX_CLASS_DIGIT); hours.step()) ++digits;
    return digits == 4 || (hours.basic() == ':' && hours.next().has_class(LX_CLASS_DIGIT));
  }

  bool minus_separates_ = false;
};

}  // namespace tessel::date
