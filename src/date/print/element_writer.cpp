/*
 * Turns one element's value into text in the character set and language of the output's handle.
 * word picks a path by element code: month, weekday and era names come from the language or the
 * calendar, while Roman numerals and years in words are built in a work buffer first. Numbers with
 * a sign, grouping, suffix or spelling come through any_number. Whatever may need capitals or
 * padding passes through cased_text, unless language_item finds names already spelled in the
 * wanted case. The service calls share the status in glo_, so a failure must be read from it
 * before another call changes it.
 */
#include "date/print/element_writer.h"

#include <tesselcore/calendar.h>

#include "base/integers.h"
#include "date/characters/written_names.h"
#include "text/item_text.h"
#include "text/reader.h"

namespace tessel::date {
namespace {

// Holds any name or spelled number, also after its case has been changed.
constexpr size_t kWorkSize = 256;
constexpr uint8_t kAnyCapitals = LDX_MODIFIER_INITIAL_CAPITAL | LDX_MODIFIER_CAPITALS;

}  // namespace

// Call this only once something has failed: any status without a case of its own, even
// LX_STATUS_OK, becomes LDX_ERROR_CONVERSION, so the result is an error in every case.
Error error_of_status(ub4 status) {
  switch (status) {
    case LX_STATUS_OUTPUT_TOO_SMALL: return LDX_ERROR_OUTPUT_TOO_SMALL;
    case LX_NUMERAL_STATUS_NO_DIGIT: return LDX_ERROR_NUMBER_EXPECTED;
    case LX_NUMERAL_STATUS_NO_MONTH:
    case LX_STATUS_BAD_CALENDAR_MONTH: return LDX_ERROR_MONTH;
    case LX_STATUS_BAD_CALENDAR_DAY: return LDX_ERROR_DAY_NOT_IN_MONTH;
    case LX_STATUS_BAD_CALENDAR_YEAR: return LDX_ERROR_YEAR;
    case LX_STATUS_DATE_IN_NO_ERA: return LDX_ERROR_YEAR_NOT_IN_CALENDAR;
    case LX_STATUS_UNKNOWN_ERA: return LDX_ERROR_ERA;
    default: return LDX_ERROR_CONVERSION;
  }
}

// Padding counts display columns, not bytes, because a character may take several bytes. With 9
// columns, "March" gets 4 blanks. A text wider than `columns` gets none, since the min keeps the
// unsigned subtraction from wrapping.
Error ElementWriter::cased_text(ByteSpan text, uint8_t style, size_t columns, ub4 case_options) {
  size_t blanks = 0;
  if (columns != 0 && (style & LDX_MODIFIER_FILL)) {
    blanks = columns - std::min<size_t>(columns, lxsCntDisp(text.data(), text.size(), LX_TEXT_RAW,
                                                            &handle_, &glo_));
  }
  // Declared outside the branch because `text` may point into it until the append below.
  uint8_t converted[kWorkSize];
  if (style & kAnyCapitals) {
    // Initial capitals win when a style has both bits.
    const ub4 operation =
        style & LDX_MODIFIER_INITIAL_CAPITAL ? LX_CASE_INITIAL_CAPITALS : LX_CASE_UPPER;
    locale::set_status(glo_, LX_STATUS_OK);  // the plain short cuts leave it as it is
    text = {converted, lxsCnvCase(converted, sizeof converted, text.data(), text.size(),
                                  operation | case_options | LX_TEXT_RAW, &handle_, &glo_)};
    // Checked before the append, so that a failed conversion puts nothing in the output.
    if (const ub4 status = locale::status(glo_)) return error_of_status(status);
  }
  return fitted(output_.append(text) && output_.repeat_basic(' ', blanks));
}

// The sign goes out first and uses up one column of the field. With a width of 5 under
// LDX_MODIFIER_FILL, -44 becomes "-" and then "0044". The column is taken off even when plus_sign
// is 0 and no sign is written, so 2007 is then just "2007".
Error ElementWriter::any_number(int32_t value, NumberField field, uint8_t style) {
  const uint32_t magnitude = magnitude_of(value);
  size_t width = style & LDX_MODIFIER_FILL ? field.width : 0;
  if (field.is_signed) {
    const char sign = value < 0 ? '-' : field.plus_sign;
    if (sign != 0 && !output_.repeat_basic(sign, 1)) return LDX_ERROR_OUTPUT_TOO_SMALL;
    // A width of 0 means no filling and has to stay 0: one less would wrap to a huge size.
    if (width != 0) --width;
  }

  uint8_t work[kWorkSize];
  const bool is_ordinal = (style & LDX_MODIFIER_ORDINAL) != 0;
  const uint8_t* end;
  if (style & LDX_MODIFIER_SPELLED) {
    // Words take no width; only digits are filled with zeros.
    end = lxspln(&handle_, magnitude, work, sizeof work, is_ordinal ? LX_SPELL_ORDINAL : 0, &glo_);
  } else {
    const ub4 notation = LX_NUMERAL_DECIMAL | (field.grouped ? LX_NUMERAL_GROUPED : 0);
    // The digits may use half of the buffer, which leaves the other half for the ordinal suffix: 2
    // at width 2 gives "02", and lxsplth then writes its suffix right behind it.
    const size_t length =
        lxsCnvLongToNumStr(work, sizeof work / 2, magnitude, width, notation, &handle_, &glo_);
    if (length == 0) return LDX_ERROR_OUTPUT_TOO_SMALL;
    // Digits alone have no case, so they skip the conversion that words and suffixes go through in
    // name.
    if (!is_ordinal) return literal({work, length});
    end = lxsplth(&handle_, magnitude, work + length, sizeof work / 2, &glo_);
  }
  if (end == nullptr) return LDX_ERROR_OUTPUT_TOO_SMALL;
  return name({work, end}, style);
}

// A result of 0 turns padding off in the callers. That is also the answer for a width of kWorkSize
// or more, which no name in a work buffer could need.
size_t ElementWriter::widest(ub4 item, uint8_t style) const {
  const ub4 columns = style & LDX_MODIFIER_FILL ? lxhninfo(&handle_, item, &glo_) : 0;
  return columns < kWorkSize ? columns : 0;
}

// Prefers the prepared names, whose spelling is chosen by style and so needs no case conversion.
// Only when there are none for this handle is the item fetched and converted. Both ways pad to the
// same `columns`.
Error ElementWriter::language_item(ub4 item, uint8_t style, size_t columns) {
  const NameGroup group = NameGroup::of(item);
  if (const WrittenNames* names = WrittenNames::of(group, handle_, glo_)) {
    const auto index = static_cast<int>(item - group.first);
    const size_t blanks = columns - std::min(columns, names->columns(index));
    return fitted(output_.append(names->spelling(index, WrittenNames::spelling_for(style))) &&
                  output_.repeat_basic(' ', style & LDX_MODIFIER_FILL ? blanks : 0));
  }
  uint8_t work[kWorkSize];
  const ByteSpan found = text::item_text(handle_, item, work, glo_);
  if (const ub4 status = locale::status(glo_)) return error_of_status(status);
  // Without LX_CASE_PLAIN, unlike in name: these texts belong to a language, whose own rules may
  // decide their capitals.
  return cased_text(found, style, columns, 0);
}

Error ElementWriter::calendar_item(ub4 item, int index, uint8_t style, size_t columns) {
  uint8_t work[kWorkSize];
  lxereq request = {sizeof work, &glo_, {.index = index}, {.buffer = work}};
  if (!lxeifnd(&handle_, &request, item)) return error_of_status(locale::status(glo_));
  // The length is read from the request after the call, as lxeifnd reports there how much it
  // wrote.
  return name({work, request.length}, style, columns);
}

Error ElementWriter::month(int month, NameForm form, uint8_t style) {
  const bool full = form == NameForm::kFull;
  const size_t columns =
      widest(full ? LX_ITEM_LONGEST_MONTH : LX_ITEM_LONGEST_MONTH_ABBREVIATION, style);
  if (handle_.calendar != LX_CALENDAR_GREGORIAN) {
    return calendar_item(full ? LX_CALENDAR_MONTH_NAME : LX_CALENDAR_MONTH_ABBREVIATION, month,
                         style, columns);
  }
  // The item is found by adding to the first month's, so a month outside 1 to 12 would name some
  // unrelated item. March is the first item plus 2.
  if (month < 1 || month > 12) return LDX_ERROR_MONTH;
  return language_item(first_month_item(form) + month - 1, style, columns);
}

Error ElementWriter::roman_month(int month, uint8_t style) {
  // Enough for 13 months as well, since xiii is no longer than viii. Month 5 is "v" and three
  // blanks when filled.
  constexpr size_t kColumns = 4;  // viii
  uint8_t work[15];
  const size_t length =
      lxsCnvIntToNumStr(work, sizeof work, month, 0, LX_NUMERAL_ROMAN, &handle_, &glo_);
  if (length == 0) return error_of_status(locale::status(glo_));
  return name({work, length}, style, kColumns);
}

// The items run from Sunday, so 0 is Sunday and 6 is Saturday.
Error ElementWriter::weekday(int days_after_sunday, NameForm form, uint8_t style) {
  const ub4 widest_item =
      form == NameForm::kFull ? LX_ITEM_LONGEST_DAY : LX_ITEM_LONGEST_DAY_ABBREVIATION;
  return language_item(first_weekday_item(form) + days_after_sunday, style,
                       widest(widest_item, style));
}

Error ElementWriter::indicator(ub4 item, bool dotted, uint8_t style) {
  if (!dotted || !has_dotted_names(handle_)) return language_item(item, style, 0);
  // Sized by the first dotted name and passed on whole, so the dotted names must all have the same
  // length.
  uint8_t work[kDottedNames[0].size()];
  for (size_t i = 0; i < sizeof work; ++i)
    work[i] = output_.alphabet().native(dotted_name(item)[i]);
  return name(work, style);
}

Error ElementWriter::year_in_words(int year, bool is_signed, uint8_t style) {
  // The words spell only the magnitude, so the sign must come before them; a year from 0 up gets a
  // blank in its place.
  if (is_signed && !output_.repeat_basic(year < 0 ? '-' : ' ', 1))
    return LDX_ERROR_OUTPUT_TOO_SMALL;
  uint8_t work[kWorkSize];
  const uint8_t* end = lxsply(&handle_, magnitude_of(year), work, sizeof work, &glo_);
  return end != nullptr ? name({work, end}, style) : Error{LDX_ERROR_OUTPUT_TOO_SMALL};
}

Error ElementWriter::era(int era, NameForm form) {
  // A negative era means that the date lies in none.
  if (handle_.calendar == LX_CALENDAR_GREGORIAN || era < 0) return LDX_ERROR_CALENDAR_WITHOUT_ERAS;
  return calendar_item(
      form == NameForm::kFull ? LX_CALENDAR_ERA_NAME : LX_CALENDAR_ERA_ABBREVIATION, era, 0, 0);
}

Error ElementWriter::word(int code, const Moment& moment, uint8_t style) {
  const CivilDate& local = moment.local;
  const auto days_after_sunday = [&] {
    // Counted from Sunday, date::weekday gives 1 to 7, hence the 1 taken off. The qualifier is
    // needed because the member of the same name hides the function.
    return date::weekday(day_number(moment.gregorian), kSunday) - 1;
  };
  // Hour 0 is AM and hour 12 is PM.
  const ub4 meridian = moment.time.hour < 12 ? LX_ITEM_AM : LX_ITEM_PM;
  const ub4 ad_or_bc = local.year >= 0 ? LX_ITEM_AD : LX_ITEM_BC;
  switch (code) {
    case LDX_ELEMENT_YEAR: return year_in_words(local.year, false, style);
    case LDX_ELEMENT_SYEAR: return year_in_words(local.year, true, style);
    case LDX_ELEMENT_MONTH: return month(local.month, NameForm::kFull, style);
    case LDX_ELEMENT_MON: return month(local.month, NameForm::kAbbreviated, style);
    case LDX_ELEMENT_RM: return roman_month(local.month, style);
    case LDX_ELEMENT_DAY: return weekday(days_after_sunday(), NameForm::kFull, style);
    case LDX_ELEMENT_DY: return weekday(days_after_sunday(), NameForm::kAbbreviated, style);
    case LDX_ELEMENT_AM: return indicator(meridian, false, style);
    case LDX_ELEMENT_AM_DOTTED: return indicator(meridian, true, style);
    case LDX_ELEMENT_AD: return indicator(ad_or_bc, false, style);
    case LDX_ELEMENT_AD_DOTTED: return indicator(ad_or_bc, true, style);
    case LDX_ELEMENT_E: return era(moment.era, NameForm::kAbbreviated);
    case LDX_ELEMENT_EE: return era(moment.era, NameForm::kFull);
    // print_item sends only elements with kText here, so a numeric code means that the tables and
    // this switch disagree.
    default: return LDX_ERROR_INTERNAL;
  }
}

}  // namespace tessel::date
