#include "datetime/text/print/printer.h"

#include <algorithm>
#include <cstdlib>

#include "date/context.h"
#include "datetime/text/local_time.h"

namespace tessel::datetime {

using date::NameForm;

Status Printer::prepare(const LdiDate& value, const LdiTZInter* session) {
  if (const Status status = to_local_time(value, session, zones_, local_, abbreviation_)) {
    return status;
  }
  parts_ = parts_of(local_.type);
  if (value.type == LDI_TIMESTAMP) set_zone(local_, {});
  calendar_ = {local_.year, local_.month, local_.day};

  const date::Alphabet& alphabet = output_.alphabet();
  if (!has_date(value.type) || alphabet.handle().calendar == LX_CALENDAR_GREGORIAN) return 0;
  ldxdate converted = date::make_date(calendar_);
  if (!lxeg2u(&alphabet.handle(), &converted, &converted, &era_, &alphabet.glo())) {
    return locale::status(alphabet.glo()) == LX_STATUS_DATE_IN_NO_ERA
               ? LDX_ERROR_YEAR_NOT_IN_CALENDAR
               : LDX_ERROR_CONVERSION;
  }
  calendar_ = date::civil_date_of(converted);
  return 0;
}

[[gnu::flatten]] Status Printer::print(const LdiFmt* model) {
  for (Token token(model); !token.is_end(); token = token.next()) {
    const Status status = token.is_literal() ? writer_.literal(token.text()) : write_element(token);
    if (status == 0) continue;
    if (status == LDX_ERROR_OUTPUT_TOO_SMALL) return LDI_ERROR_TOO_SMALL;
    const bool is_unexplained = status == LDX_ERROR_CONVERSION && token.code() != LDI_ELEMENT_RM;
    return is_unexplained ? Status{LDX_ERROR_INTERNAL} : status;
  }
  return 0;
}

Status Printer::write_element(Token token) {
  const int code = token.code();
  if (kTimeElements.contains(code)) {
    if (has(LDI_PART_TIME)) return write_time_element(token);
  } else if (kZoneElements.contains(code)) {
    if (has(kOffsetElements.contains(code) ? LDI_PART_ZONE : LDI_PART_TIME)) {
      return write_zone_element(token);
    }
  } else if (has(LDI_PART_DATE)) {
    return write_date_element(token);
  }
  if (parts_ == 0) return LDI_ERROR_INCONSISTENT;
  return LDX_ERROR_UNKNOWN_ELEMENT;
}

inline Status Printer::write_number(Token token, int32_t value, char plus_sign) {
  const LdiAttributes& element = token.element();
  return writer_.number(value,
                        {element.digits, has_attribute(element, LDI_ATTRIBUTE_SIGNED), plus_sign,
                         has_attribute(element, LDI_ATTRIBUTE_GROUPED)},
                        token.modifier());
}

// ---- The date -----------------------------------------------------------------------------------

Status Printer::write_date_element(Token token) {
  const auto [year, month, day] = calendar_;
  const uint8_t style = token.modifier();
  switch (token.code()) {
    case LDI_ELEMENT_Y: return write_number(token, year % 10);
    case LDI_ELEMENT_YY:
    case LDI_ELEMENT_RR: return write_number(token, year % 100);
    case LDI_ELEMENT_YYY: return write_number(token, year % 1000);
    case LDI_ELEMENT_YYYY:
    case LDI_ELEMENT_RRRR:
    case LDI_ELEMENT_Y_YYY:
    case LDI_ELEMENT_SYYYY:
    case LDI_ELEMENT_SY_YYY: return write_number(token, year);
    case LDI_ELEMENT_NYYYY: return write_number(token, year, 0);
    case LDI_ELEMENT_YEAR: return writer_.year_in_words(year, false, style);
    case LDI_ELEMENT_SYEAR: return writer_.year_in_words(year, true, style);
    case LDI_ELEMENT_I: return write_number(token, date::iso_year(calendar_) % 10);
    case LDI_ELEMENT_IY: return write_number(token, date::iso_year(calendar_) % 100);
    case LDI_ELEMENT_IYY: return write_number(token, date::iso_year(calendar_) % 1000);
    case LDI_ELEMENT_IYYY: return write_number(token, date::iso_year(calendar_));
    case LDI_ELEMENT_AD:
    case LDI_ELEMENT_AD_DOTTED:
      return writer_.indicator(year >= 0 ? LX_ITEM_AD : LX_ITEM_BC,
                               token.code() == LDI_ELEMENT_AD_DOTTED, style);
    case LDI_ELEMENT_E: return writer_.era(era_, NameForm::kAbbreviated);
    case LDI_ELEMENT_EE: return writer_.era(era_, NameForm::kFull);
    case LDI_ELEMENT_Q: return write_number(token, (month + 2) / 3);
    case LDI_ELEMENT_MM: return write_number(token, month);
    case LDI_ELEMENT_MONTH: return writer_.month(month, NameForm::kFull, style);
    case LDI_ELEMENT_MON: return writer_.month(month, NameForm::kAbbreviated, style);
    case LDI_ELEMENT_RM: return writer_.roman_month(month, style);
    case LDI_ELEMENT_W: return write_number(token, (day + 6) / 7);
    case LDI_ELEMENT_DD: return write_number(token, day);
    case LDI_ELEMENT_FX: return 0;
    default: return write_counted_element(token);
  }
}

// The elements that are the same under every calendar.
Status Printer::write_counted_element(Token token) {
  const date::CivilDate gregorian = {local_.year, local_.month, local_.day};
  const int32_t number = date::day_number(gregorian);
  const int after_sunday = date::weekday(number, date::kSunday) - 1;
  const date::Alphabet& alphabet = output_.alphabet();
  switch (token.code()) {
    case LDI_ELEMENT_CC:
    case LDI_ELEMENT_SCC: return write_number(token, date::century(gregorian.year));
    case LDI_ELEMENT_WW: return write_number(token, (date::day_of_year(gregorian) + 6) / 7);
    case LDI_ELEMENT_IW: return write_number(token, date::iso_week(gregorian));
    case LDI_ELEMENT_DDD: return write_number(token, date::day_of_year(gregorian));
    case LDI_ELEMENT_J: return write_number(token, number);
    case LDI_ELEMENT_D:
      return write_number(token, date::weekday(number, date::first_day_of_week(&alphabet.handle(),
                                                                               alphabet.glo())));
    case LDI_ELEMENT_DAY: return writer_.weekday(after_sunday, NameForm::kFull, token.modifier());
    case LDI_ELEMENT_DY:
      return writer_.weekday(after_sunday, NameForm::kAbbreviated, token.modifier());
    default: return LDX_ERROR_UNKNOWN_ELEMENT;
  }
}

// ---- The time -----------------------------------------------------------------------------------

Status Printer::write_time_element(Token token) {
  const int hour = local_.hour;
  switch (token.code()) {
    case LDI_ELEMENT_HH12: return write_number(token, (hour + 11) % 12 + 1);
    case LDI_ELEMENT_HH24: return write_number(token, hour);
    case LDI_ELEMENT_HH25: return write_number(token, hour == 0 ? 24 : hour);
    case LDI_ELEMENT_MI: return write_number(token, local_.minute);
    case LDI_ELEMENT_SS: return write_number(token, local_.second);
    case LDI_ELEMENT_SSSSS:
      return write_number(token, date::seconds_of_day({hour, local_.minute, local_.second}));
    case LDI_ELEMENT_AM:
    case LDI_ELEMENT_AM_DOTTED:
      return writer_.indicator(hour < 12 ? LX_ITEM_AM : LX_ITEM_PM,
                               token.code() == LDI_ELEMENT_AM_DOTTED, token.modifier());
    case LDI_ELEMENT_X:
      return precision_ == 0 ? 0
                             : writer_.literal({output_.alphabet().handle().numeric_characters, 1});
    case LDI_ELEMENT_FF: return write_fraction(precision_, token.modifier());
    default: return write_fraction(token.element().digits, token.modifier());
  }
}

// Leading zeros belong to a fraction, whatever FM says.
Status Printer::write_fraction(unsigned digits, uint8_t style) {
  if (digits > LDI_MAX_PRECISION) return LDX_ERROR_UNIT;
  if (digits == 0) return 0;
  return writer_.number(static_cast<int32_t>(local_.nanoseconds / fraction_unit(digits)), {digits},
                        style | LDI_MODIFIER_PADDED);
}

// ---- The zone -----------------------------------------------------------------------------------

Status Printer::write_zone_element(Token token) {
  switch (token.code()) {
    case LDI_ELEMENT_TZH: return write_number(token, std::abs(local_.zone_hour), offset_sign());
    case LDI_ELEMENT_TZM: return write_number(token, std::abs(local_.zone_minute));
    case LDI_ELEMENT_TZR:
      return local_.region != 0 ? write_region(token.modifier()) : write_offset();
    default: return local_.region != 0 ? write_abbreviation(token.modifier()) : 0;
  }
}

char Printer::offset_sign() const {
  return datetime::offset_sign(local_.zone_hour, local_.zone_minute);
}

Status Printer::write_offset() {
  const date::NumberField two_digits = {2};
  if (!output_.repeat_basic(offset_sign(), 1) ||
      writer_.number(local_.zone_hour, two_digits, LDI_MODIFIER_PADDED) != 0 ||
      !output_.repeat_basic(':', 1)) {
    return LDX_ERROR_OUTPUT_TOO_SMALL;
  }
  return writer_.number(local_.zone_minute, two_digits, LDI_MODIFIER_PADDED);
}

Status Printer::write_region(uint8_t style) {
  char name[256];
  if (const ub4 status = ltzName(nullptr, nullptr, zones_, local_.region, name, sizeof name)) {
    return zone_error(status);
  }
  return write_zone_word({name, strnlen(name, kLongestRegionName)}, style);
}

Status Printer::write_abbreviation(uint8_t style) {
  // A TIME has no zone to be prepared, but may still name the region that it came from.
  if (local_.type == LDI_TIME) {
    WallClock found;
    if (const Status status = find_wall_clock(zones_, local_.region, local_, found)) return status;
    abbreviation_ = found.preferring(offset_of(local_)).abbreviation;
  }
  return write_zone_word({abbreviation_, strnlen(abbreviation_, kLongestAbbreviation)}, style);
}

// The word is ASCII, so its capitals need no tables.
Status Printer::write_zone_word(std::string_view word, uint8_t style) {
  const date::Alphabet& alphabet = output_.alphabet();
  const bool in_capitals = (style & LDI_MODIFIER_CAPITALS) != 0;
  uint8_t bytes[kLongestRegionName];
  if (in_capitals) {
    std::transform(word.begin(), word.end(), bytes, ascii::to_upper<uint8_t>);
  } else {
    copy_bytes(bytes, byte_span(word));
  }
  if (alphabet.is_ebcdic()) {
    std::transform(bytes, bytes + word.size(), bytes, [&](char c) { return alphabet.native(c); });
  }
  return writer_.name({bytes, word.size()}, style & LDI_MODIFIER_INITIAL_CAPITAL);
}

}  // namespace tessel::datetime
