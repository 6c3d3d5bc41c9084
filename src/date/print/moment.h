// A value as the elements of a model see it, be it a DATE or of a date-time type. The elements that
// count centuries, weeks and days read the Gregorian date; the others read the handle's calendar.
#pragma once

#include <tesselcore/date_format.h>

#include "date/characters/alphabet.h"
#include "date/context.h"

namespace tessel::date {

struct Moment {
  CivilDate gregorian;
  CivilDate local;  // the same day in the handle's calendar
  sb4 era;
  TimeOfDay time;

  // What a numeric element shows.
  int32_t number(int code, const Alphabet& alphabet) const {
    switch (code) {
      case LDX_ELEMENT_CC:
      case LDX_ELEMENT_SCC: return century(gregorian.year);
      case LDX_ELEMENT_I: return iso_year(local) % 10;
      case LDX_ELEMENT_IY: return iso_year(local) % 100;
      case LDX_ELEMENT_IYY: return iso_year(local) % 1000;
      case LDX_ELEMENT_IYYY: return iso_year(local);
      case LDX_ELEMENT_Y: return local.year % 10;
      case LDX_ELEMENT_YY:
      case LDX_ELEMENT_RR: return local.year % 100;
      case LDX_ELEMENT_YYY: return local.year % 1000;
      case LDX_ELEMENT_Q: return (local.month + 2) / 3;
      case LDX_ELEMENT_MM: return local.month;
      case LDX_ELEMENT_IW: return iso_week(gregorian);
      case LDX_ELEMENT_WW: return (day_of_year(gregorian) + 6) / 7;
      case LDX_ELEMENT_W: return (local.day + 6) / 7;
      case LDX_ELEMENT_D:
        return weekday(day_number(gregorian),
                       first_day_of_week(&alphabet.handle(), alphabet.glo()));
      case LDX_ELEMENT_DD: return local.day;
      case LDX_ELEMENT_DDD: return day_of_year(gregorian);
      case LDX_ELEMENT_HH24: return time.hour;
      case LDX_ELEMENT_HH12: return (time.hour + 11) % 12 + 1;
      case LDX_ELEMENT_MI: return time.minute;
      case LDX_ELEMENT_SS: return time.second;
      case LDX_ELEMENT_SSSSS: return seconds_of_day(time);
      case LDX_ELEMENT_J: return day_number(gregorian);
      default: return local.year;  // every other number is the whole year
    }
  }
};

}  // namespace tessel::date
