// What a text has said about a date-time, and the value that this comes to. Both parsers end here.
//
//   fields.store(LDI_ELEMENT_DD, 31, 2); ...
//   if (const Status status = fields.resolve()) return status;
//   return fields.build(value);
#pragma once

#include <tesselcore/calendar.h>

#include <optional>

#include "date/calendar_kernel.h"
#include "datetime/text/local_time.h"
#include "datetime/text/model/token.h"

namespace tessel::datetime {

// What the caller of a parser gives beside handle, text and model.
struct ParseRequest {
  lxglo& glo;
  ub1 type;
  bool refuses_ambiguous;
  const LdiTZInter* session;  // these three may be null
  const LdiDate* reference;
  const ltzfile* zones;
};

// What a text has said about its zone. The words are in ASCII, and empty when it gave none; the
// general parser stops one character past their limits.
struct ZoneFields {
  ZoneFields() { region[0] = abbreviation[0] = 0; }

  bool has_offset() const { return hours || minutes; }

  std::optional<int> hours;
  std::optional<int> minutes;
  char region[kLongestRegionName + 2];
  char abbreviation[kLongestAbbreviation + 2];
};

class Fields {
 public:
  Fields(const lxhnd& handle, const ParseRequest& request) : handle_(handle), request_(request) {}

  // Takes the value of an element of the date or the time that was read from `characters`
  // characters. A fraction is given in nanoseconds.
  Status store(int code, int32_t value, size_t characters);
  ZoneFields& zone() { return zone_; }

  // Reads the reference date, once, for an element that is about to need its year.
  Status fetch_reference();

  // Completes the date and the time, and checks their fields against each other.
  Status resolve();
  // After resolve(). `value` must have been cleared.
  Status build(LdiDate& value);

 private:
  using Field = std::optional<int32_t>;

  Status store_short_year(int code, int32_t value);
  Status lack_of_reference(Status for_field);
  Status decode_day_number(std::optional<date::CivilDate>& decoded);
  Status resolve_year(const std::optional<date::CivilDate>& decoded);
  Status resolve_date();
  Status resolve_time();
  Status convert_to_gregorian();
  Status calendar_error() const;
  Status build_date(LdiDate& value);
  Status build_zone(LdiDate& value);
  LdiTZInter session_zone() const;

  const lxhnd& handle_;
  const ParseRequest& request_;

  Field year_, month_, day_, day_of_year_, day_number_, weekday_, era_;
  Field hour_, minute_, second_, seconds_of_day_, is_pm_;
  uint32_t nanoseconds_ = 0;
  bool is_bc_ = false;
  bool is_converted_ = false;  // year, month and day are Gregorian by now
  ZoneFields zone_;

  // In the handle's calendar.
  std::optional<Status> reference_status_;
  sb2 reference_year_ = 0;
  ub1 reference_month_ = 0;
  sb4 reference_era_ = LX_NO_ERA;
};

inline Status Fields::store(int code, int32_t value, size_t characters) {
  switch (code) {
    case LDI_ELEMENT_Y:
    case LDI_ELEMENT_YY:
    case LDI_ELEMENT_YYY:
    case LDI_ELEMENT_RR: return store_short_year(code, value);
    case LDI_ELEMENT_RRRR:
      if (characters != 4 && value <= 99) return store_short_year(code, value);
      [[fallthrough]];
    case LDI_ELEMENT_YYYY: year_ = value; break;
    case LDI_ELEMENT_MM: month_ = value; break;
    case LDI_ELEMENT_DD: day_ = value; break;
    case LDI_ELEMENT_DDD: day_of_year_ = value; break;
    case LDI_ELEMENT_J: day_number_ = value; break;
    case LDI_ELEMENT_D:
    case LDI_ELEMENT_DAY:
    case LDI_ELEMENT_DY: weekday_ = value; break;
    case LDI_ELEMENT_AD:
    case LDI_ELEMENT_AD_DOTTED: is_bc_ = value != 0; break;
    case LDI_ELEMENT_E:
    case LDI_ELEMENT_EE: era_ = value; break;
    case LDI_ELEMENT_HH12:
    case LDI_ELEMENT_HH24:
    case LDI_ELEMENT_HH25: hour_ = value; break;
    case LDI_ELEMENT_MI: minute_ = value; break;
    case LDI_ELEMENT_SS: second_ = value; break;
    case LDI_ELEMENT_SSSSS: seconds_of_day_ = value; break;
    default:
      if (kWholeYears.contains(code)) year_ = value;
      if (kMonths.contains(code)) month_ = value;
      if (kMeridians.contains(code)) is_pm_ = value;
      if (kFractions.contains(code)) nanoseconds_ = value;
  }
  return 0;
}

}  // namespace tessel::datetime
