// Date-time literals: "-0044-03-15 12:00:00.5 Europe/Rome LMT".
#include "date/calendar_kernel.h"
#include "datetime/text/fixed/fixed_text.h"
#include "datetime/text/local_time.h"

namespace tessel::datetime {
namespace {

// Stands for more than separators: text left over after the value and a fraction with no digits or
// too many digits give it as well.
constexpr Status kWrongSeparator = LDX_ERROR_LITERAL_MISMATCH;

// Reads one literal from left to right. The steps share the position of `reader_` and fill
// `value_` as they go, each stopping at the first nonzero status, so a failed read leaves the
// value partly filled.
class LiteralReader {
 public:
  LiteralReader(FixedReader& reader, LdiDate& value, bool refuse_ambiguous, const ltzfile* zones)
      : reader_(reader), value_(value), refuse_ambiguous_(refuse_ambiguous), zones_(zones) {}

  Status read(ub1 type) {
    // Fields that the type or the text doesn't supply stay zero. A zero region is what marks a
    // value with a plain offset, as write_zone tests.
    std::memset(&value_, 0, sizeof value_);
    value_.type = type;
    if (!is_date_time_type(type)) return LDI_ERROR_TYPE;
    if (has_date(type)) {
      if (const Status status = read_date()) return status;
      // One blank must part date and time; read_time passes any further ones.
      if (has_time(type) && !reader_.take(' ')) return kWrongSeparator;
    }
    if (has_time(type)) {
      if (const Status status = read_time()) return status;
      // A zone is optional whatever type was asked for. Text that remains after the time is taken
      // as a zone, and read_zone then changes the type: a TIMESTAMP read from "... +02:00" comes
      // back as LDI_TIMESTAMP_TZ, so the caller has to look at the type in the value.
      if (const Status status = reader_.only_blanks_remain() ? 0 : read_zone()) return status;
    }
    return reader_.only_blanks_remain() ? 0 : kWrongSeparator;
  }

 private:
  // One or two digits, in the range of the element `code`.
  template <typename Field>
  Status read_field(int code, Field& field) {
    // The element's table entry gives both the range and the error, so one function serves months,
    // hours and offsets alike.
    const LdiAttributes& element = Ldifcd[code];
    const Digits number = reader_.digits();
    if (number.is_too_long()) return LDI_ERROR_LEADING_PRECISION;
    // The digits are counted as well as valued: "007" is refused although 7 may be in range.
    if (number.count == 0 || number.count > 2) return element.error;
    if (int64_t{number.value} < element.minimum || number.value > element.maximum) {
      return element.error;
    }
    // Two digits make at most 99, which fits even a one-byte field. The field is written only when
    // the number has passed.
    field = static_cast<Field>(number.value);
    return 0;
  }
  template <typename Field>
  Status read_field_after(char separator, int code, Field& field) {
    return reader_.take_separator(separator) ? read_field(code, field) : kWrongSeparator;
  }

  Status read_year();
  Status read_date();
  Status read_time();
  Status read_zone();
  Status read_offset();
  Status read_region();

  FixedReader& reader_;
  LdiDate& value_;
  bool refuse_ambiguous_;
  const ltzfile* zones_;
};

Status LiteralReader::read_year() {
  const int64_t sign = reader_.take_sign();
  // Blanks may follow the sign, so "- 44-03-15" gives the year -44.
  reader_.skip_blanks();
  const Digits number = reader_.digits();
  if (number.is_too_long()) return LDI_ERROR_LEADING_PRECISION;
  const int64_t year = sign * number.value;
  // There is no year zero. "-0044" has four digits and becomes -1 * 44 = -44, while "002024" fails
  // on its six digits.
  if (year == 0 || number.count > 5 || !date::is_in_year_range(year)) return LDX_ERROR_YEAR;
  value_.year = static_cast<sb2>(year);
  return 0;
}

Status LiteralReader::read_date() {
  if (const Status status = read_year()) return status;
  if (const Status status = read_field_after('-', LDI_ELEMENT_MM, value_.month)) return status;
  // The day waits in a local until year and month are known, because its limit depends on both:
  // 2023-02-29 is refused, 2024-02-29 is not.
  ub1 day = 0;
  if (const Status status = read_field_after('-', LDI_ELEMENT_DD, day)) return status;
  if (day > date::days_in_month(value_.year, value_.month)) return LDX_ERROR_DAY;
  // A day inside the gap of the calendar reform is moved instead of refused. Only the day is
  // stored, so this relies on the result staying in the same month.
  value_.day = static_cast<ub1>(date::skip_reform_gap({value_.year, value_.month, day}).day);
  return 0;
}

Status LiteralReader::read_time() {
  reader_.skip_blanks();
  if (const Status status = read_field(LDI_ELEMENT_HH24, value_.hour)) return status;
  if (const Status status = read_field_after(':', LDI_ELEMENT_MI, value_.minute)) return status;
  if (const Status status = read_field_after(':', LDI_ELEMENT_SS, value_.second)) return status;
  // Seconds are required but a fraction is not: "12:00:00" ends here, and a zone may follow.
  if (!reader_.take_separator('.')) return 0;
  const Digits fraction = reader_.digits();
  if (fraction.is_too_long()) return LDI_ERROR_LEADING_PRECISION;
  // A point must be followed by digits, and digits beyond the greatest precision are refused, not
  // rounded.
  if (fraction.count == 0 || fraction.count > LDI_MAX_PRECISION) return kWrongSeparator;
  // The digits count from the point, so ".5" is 500000000 nanoseconds.
  value_.nanoseconds = fraction.nanoseconds();
  return 0;
}

Status LiteralReader::read_zone() {
  // The sign decides: here an offset needs one, and an unsigned "05:30" would be looked up as a
  // region.
  if (const Status status = reader_.at_sign() ? read_offset() : read_region()) return status;
  value_.type = has_date(value_.type) ? LDI_TIMESTAMP_TZ : LDI_TIME_TZ;
  // Until here the fields hold the wall-clock time. The conversion needs the offset, which both
  // branches have set by now.
  return to_utc(value_);
}

Status LiteralReader::read_offset() {
  const int sign = reader_.take_sign();
  reader_.skip_blanks();
  int hours = 0;
  if (const Status status = read_field(LDI_ELEMENT_TZH, hours)) return status;
  // Hours and minutes both carry the sign: "-05:30" is stored as -5 and -30. That keeps "-00:30"
  // apart from "+00:30", since an hour of zero has no sign.
  value_.zone_hour = static_cast<sb1>(sign * hours);
  int minutes = 0;
  if (const Status status = read_field_after(':', LDI_ELEMENT_TZM, minutes)) return status;
  // The range isn't symmetric: check_offset takes -15:30 but refuses +15:30.
  if (const Status status = check_offset(sign * hours, sign * minutes)) return status;
  value_.zone_minute = static_cast<sb1>(sign * minutes);
  return 0;
}

Status LiteralReader::read_region() {
  // The extra byte in each buffer is for the terminator.
  char name[kLongestRegionName + 1];
  char abbreviation[kLongestAbbreviation + 1];
  reader_.word(name, kLongestRegionName);
  reader_.skip_blanks();
  reader_.word(abbreviation, kLongestAbbreviation);
  // The region has to be set before place_in_region, which looks up the rules by it.
  if (const ub4 status = ltzID(nullptr, nullptr, zones_, name, &value_.region)) {
    return zone_error(status);
  }
  if (const Status status = place_in_region(value_, abbreviation, refuse_ambiguous_, zones_)) {
    return status;
  }
  // With zero passed for the minutes, this tests the region's offset by its hours alone, from -15
  // to 15.
  return check_offset(value_.zone_hour, 0);
}

Status write_zone(FixedWriter& writer, const LdiDate& local, const char* abbreviation,
                  const ltzfile* zones) {
  if (local.region == 0) {
    // Negative minutes make the hour negative too: 5 and -30 are passed as -5 and -30. For an hour
    // of zero the sign is left in the minutes alone.
    writer.append_offset(local.zone_minute < 0 ? -std::abs(local.zone_hour) : local.zone_hour,
                         local.zone_minute);
    return 0;
  }
  char name[256];
  if (const ub4 status = ltzName(nullptr, nullptr, zones, local.region, name, sizeof name)) {
    return zone_error(status);
  }
  // Region, then abbreviation, is the order in which read_region takes them back.
  writer.put(' ');
  writer.append(name);
  writer.put(' ');
  writer.append(abbreviation);
  return 0;
}

Status write_literal(FixedWriter& writer, const LdiDate& value, unsigned precision,
                     const LdiTZInter* session, const ltzfile* zones) {
  if (!is_date_time_type(value.type)) return LDI_ERROR_TYPE;
  LdiDate local;
  const char* abbreviation = "";
  if (const Status status = to_local_time(value, session, zones, local, abbreviation)) {
    return status;
  }
  const auto append_field = [&](char before, int field, unsigned digits) {
    writer.put(before);
    writer.append_digits(field, digits);
  };
  if (has_date(value.type)) {
    // A positive year gets a blank where a negative one gets its minus.
    append_field(local.year < 0 ? '-' : ' ', local.year, 4);
    append_field('-', local.month, 2);
    append_field('-', local.day, 2);
    if (!has_time(value.type)) return 0;
    writer.put(' ');
  }
  // Values without a time have returned already, so their precision isn't looked at.
  if (precision > LDI_MAX_PRECISION) return LDX_ERROR_UNIT;
  writer.append_digits(local.hour, 2);
  append_field(':', local.minute, 2);
  append_field(':', local.second, 2);
  writer.append_fraction(local.nanoseconds, precision);
  // A value WITH LOCAL TIME ZONE has no zone of its own to show; the text gets the one that
  // to_local_time found for the session.
  const bool shows_zone = has_zone(value.type) || value.type == LDI_TIMESTAMP_LTZ;
  return shows_zone ? write_zone(writer, local, abbreviation, zones) : 0;
}

}  // namespace
}  // namespace tessel::datetime

using namespace tessel;
using namespace tessel::datetime;

[[gnu::flatten]] ub4 LdiDateFromLiteral(const lxhnd* handle, lxglo* glo, ub4 refuse_ambiguous,
                                        const char* text, ub4 length, ub4 type, LdiDate* value,
                                        const ltzfile* zones) {
  // Only the low byte of the type counts, and likewise of `refuse_ambiguous` below: 256 reads as
  // false.
  const auto wanted = static_cast<ub1>(type);
  if (wanted == LDI_TIMESTAMP_LTZ) return LDI_ERROR_TYPE;
  return read_fixed_text(*handle, *glo, byte_span(text, length), [&](FixedReader& reader) {
    return LiteralReader(reader, *value, static_cast<ub1>(refuse_ambiguous) != 0, zones)
        .read(wanted);
  });
}

ub4 LdiDateFromLiteralU(const lxhnd* handle, ub4 refuse_ambiguous, const lxuchar* text, ub4 length,
                        ub4 type, LdiDate* value, const ltzfile* zones) {
  return with_units(handle, [&](lxhnd& twin) {
    return read_units({text, length}, [&](const char* utf8, ub4 bytes) {
      return LdiDateFromLiteral(&twin, twin.glo, refuse_ambiguous, utf8, bytes, type, value, zones);
    });
  });
}

ub4 LdiDateToLiteral(const lxhnd* handle, lxglo* glo, const LdiDate* value, ub4 precision,
                     char* text, ub4 size, ub4* length, const LdiTZInter* session,
                     const ltzfile* zones) {
  FixedWriter writer;
  // The text is gathered in the writer, so a failure here leaves the caller's buffer and length
  // untouched.
  const Status status = write_literal(writer, *value, static_cast<ub1>(precision), session, zones);
  if (status != 0) return status;
  // These callers count on a terminator within the length.
  if (locale::has_16bit_units(*handle)) writer.put(0);
  return writer.deliver(*handle, *glo, mutable_byte_span(text, size), *length);
}

ub4 LdiDateToLiteralU(const lxhnd* handle, const LdiDate* value, ub4 precision, lxuchar* text,
                      ub4 size, ub4* length, const LdiTZInter* session, const ltzfile* zones) {
  return with_units(handle, [&](lxhnd& twin) {
    return write_units({text, size}, length, [&](char* utf8, ub4 room, ub4* bytes) {
      return LdiDateToLiteral(&twin, twin.glo, value, precision, utf8, room, bytes, session, zones);
    });
  });
}
