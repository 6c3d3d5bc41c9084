// What a text has said about a date, and the DATE that this comes to.
#pragma once

#include "date/characters/alphabet.h"
#include "date/parse/element_values.h"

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

  // Completes the fields and checks them against each other.
  Error resolve();
  // After resolve(): the LDX_DEFAULTED_ bits, and the Gregorian date.
  ub4 defaulted() const { return defaulted_; }
  Error to_date(ldxdate& date);

 private:
  Error store_partial_year(int code, int32_t value);
  void drop_calendar_date_of(CivilDate counted);
  Error resolve_date();
  Error resolve_time();
  Error convert_to_gregorian();
  void supply(ElementValues::Field& field, int32_t fallback, ub4 defaulted_bit);

  const lxhnd& handle_;
  lxglo& glo_;
  Reference& reference_;
  ElementValues values_;
  bool is_gregorian_ = false;  // year, month and day have been converted
  ub4 defaulted_ = 0;
};

inline Error Fields::store(int code, int32_t value, size_t characters) {
  using Stored = ElementValues::Stored;
  const Stored stored = values_.store(code, value, characters);
  if (stored == Stored::kPartialYear) return store_partial_year(code, value);
  if (stored == Stored::kOtherElement && code == LDX_ELEMENT_NYYYY) values_.year = value;
  return kOk;
}

}  // namespace tessel::date
