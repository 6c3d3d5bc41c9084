/*
 * Prints a date-time value by walking a format model token by token. The value is first turned
 * into local time and, for another calendar than the Gregorian, its date is converted; the results
 * are kept in the printer and read by each element, so prepare() must succeed before print(). Each
 * token is literal text or an element, and an element is written only if the value's type has the
 * part that it needs. The element functions report in the element writer's numbers, which print()
 * translates at the end, stopping at the first failure.
 */
#include "datetime/text/print/printer.h"

#include <algorithm>
#include <cstdlib>

#include "datetime/text/local_time.h"

namespace tessel::datetime {

Status Printer::prepare(const LdiDate& value, const LdiTZInter* session) {
  if (const Status status = to_local_time(value, session, zones_, local_, abbreviation_)) {
    return status;
  }
  // The parts decide later which elements are allowed, and come from the type of the local value.
  parts_ = parts_of(local_.type);
  if (value.type == LDI_TIMESTAMP) set_zone(local_, {});
  // The civil date goes in twice because only `local` is replaced below; the other copy stays
  // Gregorian. The era is filled in by the calendar conversion, if there is one.
  moment_ = {civil_date_of(local_), civil_date_of(local_), LX_NO_ERA, time_of(local_)};

  const date::Alphabet& alphabet = output_.alphabet();
  // A value without a date has nothing to convert, and a Gregorian date is already right.
  if (!has_date(value.type) || alphabet.handle().calendar == LX_CALENDAR_GREGORIAN) return 0;
  ldxdate converted = date::make_date(moment_.local);
  // `converted` is both source and result. A date outside the eras of the calendar gets a message
  // of its own; other failures are reported as a failed conversion.
  if (!lxeg2u(&alphabet.handle(), &converted, &converted, &moment_.era, &alphabet.glo())) {
    return locale::status(alphabet.glo()) == LX_STATUS_DATE_IN_NO_ERA
               ? LDX_ERROR_YEAR_NOT_IN_CALENDAR
               : LDX_ERROR_CONVERSION;
  }
  moment_.local = date::civil_date_of(converted);
  return 0;
}

[[gnu::flatten]] Status Printer::print(const LdiFmt* model) {
  for (Token token(model); !token.is_end(); token = token.next()) {
    const Status status = token.is_literal() ? writer_.literal(token.text()) : write_element(token);
    if (status == 0) continue;
    if (status == LDX_ERROR_OUTPUT_TOO_SMALL) return LDI_ERROR_TOO_SMALL;
    // A failed conversion is a reportable result only for RM; from another element it becomes an
    // internal error. Statuses other than this and the lack of room pass unchanged.
    const bool is_unexplained = status == LDX_ERROR_CONVERSION && token.code() != LDI_ELEMENT_RM;
    return is_unexplained ? Status{LDX_ERROR_INTERNAL} : status;
  }
  return 0;
}

// An element that is neither of time nor of zone is taken as one of the date. If the value lacks
// the part, control falls to the end: a time asked for a date element gives
// LDX_ERROR_UNKNOWN_ELEMENT, while a type without parts gives LDI_ERROR_INCONSISTENT.
Status Printer::write_element(Token token) {
  const int code = token.code();
  if (kTimeElements.contains(code)) {
    if (has(LDI_PART_TIME)) return write_time_element(token);
  } else if (kZoneElements.contains(code)) {
    // Offset elements need a type with a zone, but the other zone elements need only a time, since
    // a TIME may still name a region.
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

// ---- The date and the time ----------------------------------------------------------------------

// The elements that DATE has too.
Status Printer::write_common_element(Token token) {
  const int code = token.code();
  if (has_attribute(token.element(), LDI_ATTRIBUTE_TEXT)) {
    return writer_.word(code, moment_, token.modifier());
  }
  return write_number(token, moment_.number(code, output_.alphabet()));
}

Status Printer::write_date_element(Token token) {
  switch (token.code()) {
    case LDI_ELEMENT_FX: return 0;
    case LDI_ELEMENT_FM: return LDX_ERROR_UNKNOWN_ELEMENT;
    case LDI_ELEMENT_NYYYY: return write_number(token, moment_.local.year, 0);
    default: return write_common_element(token);
  }
}

Status Printer::write_time_element(Token token) {
  // Up to EE the elements are those of DATE.
  if (token.code() <= LDI_ELEMENT_EE) return write_common_element(token);
  switch (token.code()) {
    // On this clock midnight is the end of the day: hour 0 is printed as 24, and 1 to 23 stay as
    // they are.
    case LDI_ELEMENT_HH25: return write_number(token, local_.hour == 0 ? 24 : local_.hour);
    case LDI_ELEMENT_X:
      // Only the precision of the call counts here, not the digits of a fraction element that
      // follows.
      return precision_ == 0 ? 0
                             : writer_.literal({output_.alphabet().handle().numeric_characters, 1});
    case LDI_ELEMENT_FF: return write_fraction(precision_, token.modifier());
    default: return write_fraction(token.element().digits, token.modifier());
  }
}

// Leading zeros belong to a fraction, whatever FM says.
Status Printer::write_fraction(unsigned digits, uint8_t style) {
  // fraction_unit() gives 1 for every precision from the maximum on, so more digits than that
  // would print a wrong fraction and are refused.
  if (digits > LDI_MAX_PRECISION) return LDX_ERROR_UNIT;
  if (digits == 0) return 0;
  // Digits beyond those asked for are cut off, not rounded: 45,600,000 nanoseconds with 3 digits
  // are divided by 1,000,000, which gives 45, printed as 045.
  return writer_.number(static_cast<int32_t>(local_.nanoseconds / fraction_unit(digits)), {digits},
                        style | LDI_MODIFIER_PADDED);
}

// ---- The zone -----------------------------------------------------------------------------------

Status Printer::write_zone_element(Token token) {
  switch (token.code()) {
    // The sign is taken from hour and minute together and passed beside the absolute hour. An
    // offset of minus 30 minutes has hour 0, which could not carry the sign itself.
    case LDI_ELEMENT_TZH: return write_number(token, std::abs(local_.zone_hour), offset_sign());
    case LDI_ELEMENT_TZM: return write_number(token, std::abs(local_.zone_minute));
    case LDI_ELEMENT_TZR:
      return local_.region != 0 ? write_region(token.modifier()) : write_offset();
    // A value with a plain offset has no abbreviation, and the element then prints nothing.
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
  // The limit on the length matters to write_zone_word(), whose buffer holds kLongestRegionName
  // bytes.
  return write_zone_word({name, strnlen(name, kLongestRegionName)}, style);
}

Status Printer::write_abbreviation(uint8_t style) {
  // A TIME has no zone to be prepared, but may still name the region that it came from.
  if (local_.type == LDI_TIME) {
    WallClock found;
    if (const Status status = find_wall_clock(zones_, local_.region, local_, found)) return status;
    // A repeated time has two readings with different abbreviations; the value's own offset picks
    // between them.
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
  // This must follow the change to capitals, which works on ASCII codes.
  if (alphabet.is_ebcdic()) {
    std::transform(bytes, bytes + word.size(), bytes, [&](char c) { return alphabet.native(c); });
  }
  // Full capitals are already applied, so only the wish for an initial capital is passed on.
  return writer_.name({bytes, word.size()}, style & LDI_MODIFIER_INITIAL_CAPITAL);
}

}  // namespace tessel::datetime
