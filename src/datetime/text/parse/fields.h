// What a text has said about a date-time, and the value that this comes to. Both parsers end here.
//
//   fields.store(LDI_ELEMENT_DD, 31, 2); ...
//   if (const Status status = fields.resolve()) return status;
//   return fields.build(value);
#pragma once

#include <tesselcore/calendar.h>

#include <optional>

#include "date/parse/element_values.h"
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
  std::optional<int> minutes;  // as written: the sign of the hours is not in them
  bool is_west = false;        // the hours, which may be 0, had a minus sign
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
  Status store_short_year(int code, int32_t value);
  Status lack_of_reference(Status for_field);
  sb4 era();
  Status decode_day_number(std::optional<date::CivilDate>& decoded);
  Status resolve_year(const std::optional<date::CivilDate>& decoded);
  Status resolve_date();
  Status resolve_time();
  Status convert_to_gregorian();
  Status build_date(LdiDate& value);
  Status build_zone(LdiDate& value);
  LdiTZInter session_zone() const;

  const lxhnd& handle_;
  const ParseRequest& request_;

  date::ElementValues values_;
  uint32_t nanoseconds_ = 0;
  bool is_converted_ = false;  // year, month and day are Gregorian by now
  ZoneFields zone_;

  // In the handle's calendar.
  std::optional<Status> reference_status_;
  sb2 reference_year_ = 0;
  ub1 reference_month_ = 0;
  sb4 reference_era_ = LX_NO_ERA;
};

inline Status Fields::store(int code, int32_t value, size_t characters) {
  using Stored = date::ElementValues::Stored;
  const Stored stored = values_.store(code, value, characters);
  if (stored == Stored::kYes) return 0;
  if (stored == Stored::kPartialYear) return store_short_year(code, value);
  if (kFractions.contains(code)) nanoseconds_ = value;
  if (code == LDI_ELEMENT_HH25) values_.hour = value;
  if (code == LDI_ELEMENT_NYYYY) values_.year = value;
  return 0;
}

}  // namespace tessel::datetime
