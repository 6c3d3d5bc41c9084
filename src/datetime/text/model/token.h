// A compiled format model, and the kinds of element.
//
//   for (Token token(model); !token.is_end(); token = token.next()) {
//     if (token.is_literal()) write(token.text());
//   }
#pragma once

#include <tesselcore/date_format.h>
#include <tesselcore/datetime_model.h>

#include "date/format/element_set.h"
#include "date/format/model_item.h"
#include "datetime/types.h"

namespace tessel::datetime {

// The element writer of DATE is given these modifiers as they are.
static_assert(+LDI_MODIFIER_ORDINAL == LDX_MODIFIER_ORDINAL &&
              +LDI_MODIFIER_SPELLED == LDX_MODIFIER_SPELLED &&
              +LDI_MODIFIER_INITIAL_CAPITAL == LDX_MODIFIER_INITIAL_CAPITAL &&
              +LDI_MODIFIER_CAPITALS == LDX_MODIFIER_CAPITALS &&
              +LDI_MODIFIER_PADDED == LDX_MODIFIER_FILL);

// Its readers and its values are given these codes as they are.
static_assert(+LDI_ELEMENT_YYYY == LDX_ELEMENT_YYYY && +LDI_ELEMENT_MONTH == LDX_ELEMENT_MONTH &&
              +LDI_ELEMENT_RM == LDX_ELEMENT_RM && +LDI_ELEMENT_EE == LDX_ELEMENT_EE &&
              +LDI_ELEMENT_FX == LDX_ELEMENT_FX);

constexpr bool has_attribute(const LdiAttributes& element, uint8_t attribute) {
  return (element.flags & attribute) != 0;
}

// The characters of a number without its sign.
constexpr unsigned unsigned_width(const LdiAttributes& element) {
  return element.digits - (has_attribute(element, LDI_ATTRIBUTE_SIGNED) ? 1 : 0);
}

constexpr size_t digits_of(const LdiAttributes& element) {
  const size_t separators = has_attribute(element, LDI_ATTRIBUTE_GROUPED) ? 1 : 0;
  return has_attribute(element, LDI_ATTRIBUTE_TEXT) ? 0 : unsigned_width(element) - separators;
}

using Token = date::ModelItem<Ldifcd, LDI_ELEMENT_LITERAL, digits_of>;

using date::ElementSet;

inline constexpr ElementSet kOutputOnly = {LDI_ELEMENT_CC,   LDI_ELEMENT_SCC,   LDI_ELEMENT_I,
                                           LDI_ELEMENT_IY,   LDI_ELEMENT_IYY,   LDI_ELEMENT_IYYY,
                                           LDI_ELEMENT_YEAR, LDI_ELEMENT_SYEAR, LDI_ELEMENT_Q,
                                           LDI_ELEMENT_IW,   LDI_ELEMENT_WW,    LDI_ELEMENT_W};

inline constexpr ElementSet kWholeYears = {LDI_ELEMENT_YYYY, LDI_ELEMENT_Y_YYY, LDI_ELEMENT_SYYYY,
                                           LDI_ELEMENT_SY_YYY, LDI_ELEMENT_NYYYY};
// The rest of these comes from the reference year; so it may for RRRR.
inline constexpr ElementSet kShortYears = {LDI_ELEMENT_Y, LDI_ELEMENT_YY, LDI_ELEMENT_YYY,
                                           LDI_ELEMENT_RR};
inline constexpr ElementSet kMonths = {LDI_ELEMENT_MM, LDI_ELEMENT_MONTH, LDI_ELEMENT_MON,
                                       LDI_ELEMENT_RM};
// Those that can be read.
inline constexpr ElementSet kDateElements =
    kWholeYears | kShortYears | kMonths |
    ElementSet{LDI_ELEMENT_RRRR,      LDI_ELEMENT_D,  LDI_ELEMENT_DD, LDI_ELEMENT_DDD,
               LDI_ELEMENT_DAY,       LDI_ELEMENT_DY, LDI_ELEMENT_J,  LDI_ELEMENT_AD,
               LDI_ELEMENT_AD_DOTTED, LDI_ELEMENT_E,  LDI_ELEMENT_EE};

inline constexpr ElementSet kFractions =
    ElementSet{LDI_ELEMENT_FF} | ElementSet::range(LDI_ELEMENT_FF1, LDI_ELEMENT_FF9);
inline constexpr ElementSet kRadixOrFraction = kFractions | ElementSet{LDI_ELEMENT_X};
inline constexpr ElementSet kMeridians = {LDI_ELEMENT_AM, LDI_ELEMENT_AM_DOTTED};
inline constexpr ElementSet kTimeElements =
    kRadixOrFraction | kMeridians | ElementSet{LDI_ELEMENT_HH12, LDI_ELEMENT_HH24,
                                               LDI_ELEMENT_HH25, LDI_ELEMENT_MI,
                                               LDI_ELEMENT_SS,   LDI_ELEMENT_SSSSS};

inline constexpr ElementSet kOffsetElements = {LDI_ELEMENT_TZH, LDI_ELEMENT_TZM};
inline constexpr ElementSet kRegionElements = {LDI_ELEMENT_TZR, LDI_ELEMENT_TZD};
inline constexpr ElementSet kZoneElements = kOffsetElements | kRegionElements;

// Those that a text of the type may hold.
inline ElementSet elements_of(ub4 type) {
  return (has_date(type) ? kDateElements : ElementSet{}) |
         (has_time(type) ? kTimeElements : ElementSet{}) |
         (has_zone(type) ? kZoneElements : ElementSet{});
}

}  // namespace tessel::datetime
