// How many of the digits in a text are the year's. People write a year in full where the model has
// two digits of it, and leave out separators and what the model has at its end:
//
//   DD.MM.RR HH24:MI    "04.02.2007"       four digits by themselves are a year
//                       "04022007 0930"    where the model has a separator after the date, the
//                       "040207 0930"      digits of the date end there too
//                       "0402070930"       any others are shared out by the widths in the model
#pragma once

#include "date/format/element_set.h"
#include "date/format/model.h"

namespace tessel::date {

// Those that digits without a separator may belong to, beside the year.
inline constexpr ElementSet kDateNumbers = {LDX_ELEMENT_MM, LDX_ELEMENT_DD, LDX_ELEMENT_DDD,
                                            LDX_ELEMENT_D, LDX_ELEMENT_J};
inline constexpr ElementSet kTimeNumbers = {LDX_ELEMENT_HH24, LDX_ELEMENT_HH12, LDX_ELEMENT_MI,
                                            LDX_ELEMENT_SS, LDX_ELEMENT_SSSSS};

inline constexpr ElementSet kYears = {
    LDX_ELEMENT_Y,    LDX_ELEMENT_YY,    LDX_ELEMENT_YYY,   LDX_ELEMENT_YYYY,   LDX_ELEMENT_RR,
    LDX_ELEMENT_RRRR, LDX_ELEMENT_Y_YYY, LDX_ELEMENT_SYYYY, LDX_ELEMENT_SY_YYY, LDX_ELEMENT_NYYYY};

// The digits of an element in kYears.
constexpr size_t digits_of_year(int code) {
  switch (code) {
    case LDX_ELEMENT_Y: return 1;
    case LDX_ELEMENT_YY:
    case LDX_ELEMENT_RR: return 2;
    case LDX_ELEMENT_YYY: return 3;
    default: return 4;
  }
}

struct YearWidth {
  size_t digits;
  bool may_be_full = false;  // four are worth a try when the text does not fit otherwise

  // What to read in place of `code`: RR and RRRR stay near the reference year.
  constexpr int element_for(int code) const {
    if (digits == digits_of_year(code)) return code;
    const bool is_near = code == LDX_ELEMENT_RR || code == LDX_ELEMENT_RRRR;
    if (digits == 4) return is_near ? LDX_ELEMENT_RRRR : LDX_ELEMENT_YYYY;
    return is_near ? LDX_ELEMENT_RR : LDX_ELEMENT_YY;
  }
};

// For a year of either family, at which the text has `run` digits.
template <typename Item>
YearWidth year_width(Item year, size_t run) {
  const size_t own = digits_of_year(year.code());
  if (run <= 2 || (own == 4 && run <= 4)) return {own};
  const YearWidth by_width = {own, own == 2};
  const auto width = [](Item number) { return size_t{kElements[number.code()].width}; };
  // Quoted text may begin with a digit, and so may the name of a month.
  const auto ends_digits = [](Item item) {
    return item.is_end() || (item.is_literal() && item.kind() != LDX_LITERAL_QUOTED);
  };

  // As the model prints it?
  size_t printed = own;
  Item item = year.next();
  for (; (kDateNumbers | kTimeNumbers).contains(item.code()); item = item.next()) {
    if (!item.has(LDX_MODIFIER_FILL)) return by_width;
    printed += width(item);
  }
  if (run == printed) return by_width;
  // Fewer digits than the model has for the date are no more than that, whatever comes after it.
  const bool may_be_shorter = own == 4;
  if (!may_be_shorter && !ends_digits(item)) return by_width;
  if (run <= 4 && printed == own) return {run > own ? 4 : own};

  // Do the digits end with the date?
  size_t others = 0;
  bool is_separated = false;
  for (item = year.next(); !item.is_end(); item = item.next()) {
    const bool is_number = kDateNumbers.contains(item.code());
    if (!is_number && !ends_digits(item)) break;
    is_separated = !is_number;
    if (is_number) others += width(item);
  }
  if (!may_be_shorter && !is_separated && !item.is_end()) return by_width;
  for (const size_t digits : {own, size_t{4}, may_be_shorter ? size_t{2} : own}) {
    if (run == digits + others) return {digits};
  }
  return by_width;
}

}  // namespace tessel::date
