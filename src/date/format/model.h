// A compiled format model, and what is known about each element.
//
//   for (Item item(model); !item.is_end(); item = item.next()) {
//     if (item.is_literal()) write(item.text());
//   }
#pragma once

#include <tesselcore/date_format.h>

#include "date/format/model_item.h"
#include "date/value.h"

namespace tessel::date {

inline constexpr size_t kLongestLiteral = 255 - LDX_ELEMENT_LITERAL;

enum ElementTrait : uint8_t {
  kText = 0x1,        // not a plain number: it takes no suffix
  kSigned = 0x2,      // its width has a place for the sign
  kGrouped = 0x4,     // and one for a group separator
  kOutputOnly = 0x8,  // it gives no field of a date; only ldxpv() reads it
};

struct Element {
  std::string_view name;  // the first, if it has two
  uint8_t traits;
  uint8_t width;            // characters; for a name, only where the language does not decide
  uint8_t longest_spelled;  // characters of its longest value in words
  int16_t minimum;          // these three are for parsing
  int32_t maximum;
  int16_t error;

  constexpr bool is_readable_number() const { return maximum != 0; }
  constexpr bool has(ElementTrait trait) const { return (traits & trait) != 0; }
};

// By element code.
inline constexpr Element kElements[LDX_ELEMENT_LITERAL] = {
    {""},
    {"CC", kOutputOnly, 2, 13, 0, 99, LDX_ERROR_YEAR},
    {"SCC", kOutputOnly | kSigned, 3, 14, -99, 99, LDX_ERROR_YEAR},
    {"I", kOutputOnly, 1, 5, 0, 9, LDX_ERROR_YEAR},
    {"Y", 0, 1, 5, 0, 9, LDX_ERROR_YEAR},
    {"IY", kOutputOnly, 2, 13, 0, 99, LDX_ERROR_YEAR},
    {"YY", 0, 2, 13, 0, 99, LDX_ERROR_YEAR},
    {"IYY", kOutputOnly, 3, 27, 0, 999, LDX_ERROR_YEAR},
    {"YYY", 0, 3, 27, 0, 999, LDX_ERROR_YEAR},
    {"IYYY", kOutputOnly, 4, 42, 0, kLastYear, LDX_ERROR_YEAR},
    {"YYYY", 0, 4, 42, 0, kLastYear, LDX_ERROR_YEAR},
    {"Y,YYY", kGrouped, 5, 42, 0, kLastYear, LDX_ERROR_YEAR},
    {"SYYYY", kSigned, 5, 43, kFirstYear, kLastYear, LDX_ERROR_YEAR},
    {"SY,YYY", kSigned | kGrouped, 6, 43, kFirstYear, kLastYear, LDX_ERROR_YEAR},
    {"YEAR", kText | kOutputOnly, 42, 0, 0, 0, LDX_ERROR_NOT_FOR_INPUT},
    {"SYEAR", kText | kOutputOnly | kSigned, 43, 0, 0, 0, LDX_ERROR_NOT_FOR_INPUT},
    {"Q", kOutputOnly, 1, 5, 1, 4, LDX_ERROR_QUARTER},
    {"MM", 0, 2, 6, 1, 12, LDX_ERROR_MONTH},
    {"IW", kOutputOnly, 2, 12, 1, 53, LDX_ERROR_ISO_WEEK},
    {"WW", kOutputOnly, 2, 12, 1, 52, LDX_ERROR_WEEK_OF_YEAR},
    {"W", kOutputOnly, 1, 5, 1, 4, LDX_ERROR_WEEK_OF_MONTH},
    {"D", 0, 1, 5, 1, 7, LDX_ERROR_WEEKDAY},
    {"DD", 0, 2, 12, 1, 31, LDX_ERROR_DAY},
    {"DDD", 0, 3, 27, 1, 366, LDX_ERROR_DAY_OF_YEAR},
    {"HH24", 0, 2, 12, 0, 23, LDX_ERROR_HOUR24},
    {"HH", 0, 2, 6, 1, 12, LDX_ERROR_HOUR12},
    {"MI", 0, 2, 12, 0, 59, LDX_ERROR_MINUTE},
    {"SS", 0, 2, 12, 0, 59, LDX_ERROR_SECOND},
    {"SSSSS", 0, 5, 50, 0, kSecondsPerDay - 1, LDX_ERROR_SECONDS_OF_DAY},
    {"J", 0, 7, 78, kFirstDayNumber, kLastDayNumber, LDX_ERROR_DAY_NUMBER},
    {.name = "MONTH", .traits = kText, .error = LDX_ERROR_MONTH},
    {.name = "MON", .traits = kText, .error = LDX_ERROR_MONTH},
    {.name = "DAY", .traits = kText, .error = LDX_ERROR_WEEKDAY},
    {.name = "DY", .traits = kText, .error = LDX_ERROR_WEEKDAY},
    {.name = "AM", .traits = kText, .width = 2, .error = LDX_ERROR_MERIDIAN},
    {.name = "A.M.", .traits = kText, .width = 4, .error = LDX_ERROR_MERIDIAN},
    {.name = "AD", .traits = kText, .width = 2, .error = LDX_ERROR_AD_BC},
    {.name = "A.D.", .traits = kText, .width = 4, .error = LDX_ERROR_AD_BC},
    {.name = "RM", .traits = kText, .width = 4, .error = LDX_ERROR_MONTH},
    {"FM"},
    {"RR", 0, 2, 13, 0, 99, LDX_ERROR_YEAR},
    {"RRRR", 0, 4, 42, 0, kLastYear, LDX_ERROR_YEAR},
    {"FX"},
    {.name = "E", .traits = kText, .width = 14, .error = LDX_ERROR_ERA},
    {.name = "EE", .traits = kText, .width = 14, .error = LDX_ERROR_ERA},
    {"NYYYY", kSigned, 5, 43, kFirstYear, kLastYear, LDX_ERROR_YEAR},
};
static_assert(kElements[LDX_ELEMENT_MM].name == "MM" && kElements[LDX_ELEMENT_RM].name == "RM");

constexpr size_t digits_of(const Element& element) {
  const size_t signs = (element.has(kSigned) ? 1 : 0) + (element.has(kGrouped) ? 1 : 0);
  return element.has(kText) ? 0 : element.width - signs;
}

using Item = ModelItem<kElements, LDX_ELEMENT_LITERAL, digits_of>;

}  // namespace tessel::date
