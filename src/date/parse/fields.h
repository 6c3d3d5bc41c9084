// What a text has said about a date, and the DATE that this comes to.
#pragma once

#include <tesselcore/date_format.h>

#include <optional>

#include "date/characters/alphabet.h"
#include "date/value.h"

namespace tessel::date {

// The caller's reference date in the handle's calendar. It is converted when first needed: a text
// that says everything may be parsed against a reference that the calendar does not have.
class Reference {
 public:
  Reference(const ldxdate& gregorian, const lxhnd& handle, lxglo& glo)
      : date_(gregorian), handle_(handle), glo_(glo), is_local_(handle.calendar == 0) {}

  Error fetch() { return is_local_ ? kOk : convert(); }
  // Whether fetch() has failed; that error is raised in every mode.
  bool is_unusable() const { return is_unusable_; }

  // After fetch().
  int year() const { return date_.year; }
  int month() const { return date_.month; }
  sb4 era() const { return era_; }

 private:
  Error convert();

  ldxdate date_;
  const lxhnd& handle_;
  lxglo& glo_;
  sb4 era_ = -1;
  bool is_local_;
  bool is_unusable_ = false;
};

class Fields {
 public:
  Fields(const lxhnd& handle, lxglo& glo, Reference& reference)
      : handle_(handle), glo_(glo), reference_(reference) {}

  // Takes the value of an element that was read from `characters` characters.
  Error store(int code, int32_t value, size_t characters);

  // Whether a two-digit year was given a century, so that reading four digits may be worth a try.
  bool has_short_year() const { return has_short_year_; }

  // Completes the fields and checks them against each other.
  Error resolve();
  // After resolve(): the LDX_DEFAULTED_ bits, and the Gregorian date.
  ub4 defaulted() const { return defaulted_; }
  Error to_date(ldxdate& date);

 private:
  using Field = std::optional<int32_t>;

  Error store_partial_year(int code, int32_t value);
  Error resolve_year();
  Error resolve_month_and_day();
  Error check_weekday();
  Error resolve_time();
  Error convert_to_gregorian();
  Error settle(Field& field, Field derived, int32_t fallback, ub4 defaulted_bit, Error conflict);

  const lxhnd& handle_;
  lxglo& glo_;
  Reference& reference_;
  Field year_, month_, day_, day_of_year_, day_number_, weekday_, era_;
  Field hour_, minute_, second_, seconds_of_day_, is_pm_;
  bool is_bc_ = false;
  bool has_short_year_ = false;
  bool is_gregorian_ = false;  // year, month and day have been converted
  ub4 defaulted_ = 0;
};

inline Error Fields::store(int code, int32_t value, size_t characters) {
  switch (code) {
    case LDX_ELEMENT_Y:
    case LDX_ELEMENT_YY:
    case LDX_ELEMENT_YYY:
    case LDX_ELEMENT_RR: return store_partial_year(code, value);
    case LDX_ELEMENT_RRRR:
      if (characters != 4 && value <= 99) return store_partial_year(code, value);
      [[fallthrough]];
    case LDX_ELEMENT_YYYY:
    case LDX_ELEMENT_Y_YYY:
    case LDX_ELEMENT_SYYYY:
    case LDX_ELEMENT_SY_YYY:
    case LDX_ELEMENT_NYYYY: year_ = value; break;
    case LDX_ELEMENT_MM:
    case LDX_ELEMENT_MONTH:
    case LDX_ELEMENT_MON:
    case LDX_ELEMENT_RM: month_ = value; break;
    case LDX_ELEMENT_D:
    case LDX_ELEMENT_DAY:
    case LDX_ELEMENT_DY: weekday_ = value; break;
    case LDX_ELEMENT_DD: day_ = value; break;
    case LDX_ELEMENT_DDD: day_of_year_ = value; break;
    case LDX_ELEMENT_J: day_number_ = value; break;
    case LDX_ELEMENT_HH24:
    case LDX_ELEMENT_HH12: hour_ = value; break;
    case LDX_ELEMENT_MI: minute_ = value; break;
    case LDX_ELEMENT_SS: second_ = value; break;
    case LDX_ELEMENT_SSSSS: seconds_of_day_ = value; break;
    case LDX_ELEMENT_AM:
    case LDX_ELEMENT_AM_DOTTED: is_pm_ = value; break;
    case LDX_ELEMENT_AD:
    case LDX_ELEMENT_AD_DOTTED: is_bc_ = value != 0; break;
    case LDX_ELEMENT_E:
    case LDX_ELEMENT_EE: era_ = value; break;
    default: break;
  }
  return kOk;
}

}  // namespace tessel::date
