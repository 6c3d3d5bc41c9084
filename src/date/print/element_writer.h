// Writes the value of one format element: digits, words or a name, padded and capitalised. It knows
// nothing of models, and only the element codes that DATE and the date-time types share.
//
//   ElementWriter writer(output);
//   writer.number(2, {.width = 2}, LDX_MODIFIER_FILL | LDX_MODIFIER_ORDINAL);   // 02nd
//   writer.word(LDX_ELEMENT_MONTH, moment, LDX_MODIFIER_CAPITALS);              // MARCH
//
// A `style` is a set of LDX_MODIFIER_ bits. The failure for want of room, or for a number that is
// wider than its field, is LDX_ERROR_OUTPUT_TOO_SMALL.
#pragma once

#include <tesselcore/date_format.h>
#include <tesselcore/text.h>

#include "base/decimal.h"
#include "date/characters/names.h"
#include "date/characters/output.h"
#include "date/print/moment.h"
#include "date/value.h"

namespace tessel::date {

// The error for the status that a language service or a calendar has left.
Error error_of_status(ub4 status);

struct NumberField {
  unsigned
      width;  // at most 10, with the sign and the group separator; applies under LDX_MODIFIER_FILL
  bool is_signed = false;  // otherwise the magnitude is written
  char plus_sign = 0;      // what a signed value from 0 up starts with, if anything
  bool grouped = false;
};

class ElementWriter {
 public:
  explicit ElementWriter(TextOutput& output)
      : output_(output), handle_(output.alphabet().handle()), glo_(output.alphabet().glo()) {}

  Error literal(ByteSpan text) { return fitted(output_.append(text)); }
  Error number(int32_t value, NumberField field, uint8_t style) {
    const bool has_suffix = (style & (LDX_MODIFIER_SPELLED | LDX_MODIFIER_ORDINAL)) != 0;
    if (value < 0 || field.is_signed || field.grouped || has_suffix)
      return any_number(value, field, style);
    // Nearly every number is a few plain digits.
    const auto magnitude = static_cast<uint32_t>(value);
    const bool is_filled = (style & LDX_MODIFIER_FILL) != 0 && field.width != 0;
    const size_t width = is_filled ? field.width : decimal_digit_count(magnitude);
    const bool is_too_wide = width < std::size(kPowersOfTen) && magnitude >= kPowersOfTen[width];
    return fitted(!is_too_wide && output_.append_digits(magnitude, width));
  }

  // An element that is a name or a word: from YEAR to RM, E or EE.
  Error word(int code, const Moment& moment, uint8_t style);

  // A text in the handle's set that is the same in every language, and so takes its capitals from
  // no sort. Under LDX_MODIFIER_FILL, blanks fill it up to `columns`.
  Error name(ByteSpan text, uint8_t style, size_t columns = 0) {
    return cased_text(text, style, columns, LX_CASE_PLAIN);
  }

 private:
  Error cased_text(ByteSpan text, uint8_t style, size_t columns, ub4 case_options);
  static Error fitted(bool all) { return all ? kOk : Error{LDX_ERROR_OUTPUT_TOO_SMALL}; }
  Error any_number(int32_t value, NumberField field, uint8_t style);
  // A month of the handle's calendar, from 1.
  Error month(int month, NameForm form, uint8_t style);
  Error roman_month(int month, uint8_t style);
  Error weekday(int days_after_sunday, NameForm form, uint8_t style);
  // LX_ITEM_AM, LX_ITEM_PM, LX_ITEM_AD or LX_ITEM_BC. Only AMERICAN has dotted forms.
  Error indicator(ub4 item, bool dotted, uint8_t style);
  Error year_in_words(int year, bool is_signed, uint8_t style);
  // An era of the handle's calendar, as the calendar has it.
  Error era(int era, NameForm form);

  Error language_item(ub4 item, uint8_t style, size_t columns);
  Error calendar_item(ub4 item, int index, uint8_t style, size_t columns);
  size_t widest(ub4 item, uint8_t style) const;

  TextOutput& output_;
  const lxhnd& handle_;
  lxglo& glo_;
};

}  // namespace tessel::date
