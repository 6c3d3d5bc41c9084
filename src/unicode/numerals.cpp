// Integers as UTF-16 text: decimal and hexadecimal digits, Roman numerals and CJK numerals.
#include <tesselcore/locale_items.h>

#include <algorithm>
#include <functional>
#include <optional>
#include <string_view>
#include <utility>

#include "base/ascii.h"
#include "base/digit_groups.h"
#include "base/integers.h"
#include "base/roman.h"
#include "unicode/character_data.h"
#include "unicode/utf16_text.h"

namespace tessel::unicode {
namespace {

// Ends the range that read_term() tries as Roman digits before it falls back on a character's own
// value.
constexpr uint32_t kLastRomanNumeral = 0x2183;

// Spells into a local buffer first, so `out` is untouched if the numeral does not fit.
ub4 write_roman(std::span<lxuchar> out, sb8 value, ub4 flags) {
  if (value < 1 || value > roman::kLargest) return LXU_NUMBER_OUT_OF_RANGE;
  const bool letters = (flags & LXU_NUMBER_ROMAN) != 0;
  const bool clock = (flags & LXU_NUMBER_ROMAN_CLOCK) != 0 && (value == 11 || value == 12);
  // The longest numeral below 4000 is that of 3888, MMMDCCCLXXXVIII, with 15 signs.
  lxuchar units[16];
  size_t length = 0;
  // The part to be written as a single character: all of 11 or 12 on a clock, nothing when letters
  // are wanted, and otherwise the last digit, such as the 3 of 23.
  const sb8 as_one_numeral = clock ? value : letters ? 0 : value % 10;
  roman::spell(value, letters ? roman::kSmallLetters : roman::kSmallNumerals, as_one_numeral,
               [&](lxuchar unit) { units[length++] = unit; });
  if (length > out.size()) return LXU_NUMBER_NO_ROOM;
  std::copy_n(units, length, out.begin());
  return static_cast<ub4>(length);
}

// The separator may be set although the size is 0. write_digits() then groups nothing, but
// read_number() looks only at the separator and still accepts it.
struct Grouping {
  size_t size = 0;  // digits; 0: none
  lxuchar separator = 0;
};

// 0 if the item has no text.
lxuchar first_unit_of_item(const lxuctx* context, ub4 item) {
  lxuchar unit = 0;
  lxuchar text[8];
  if (lxuGetTxtHnd(context, text, std::size(text), item) > 0) unit = text[0];
  return unit;
}

Grouping grouping_of(const lxuctx* context, ub4 flags) {
  if ((flags & LXU_NUMBER_GROUPED) == 0) return {};
  const lxuchar digit = first_unit_of_item(context, LX_ITEM_GROUPING);
  const lxuchar separator = first_unit_of_item(context, LX_ITEM_TERRITORY_GROUP);
  // The size is the first digit of the item's text, so "3" gives groups of three, and "0" gives
  // none.
  const bool grouped = ascii::is_digit(digit) && separator != 0;
  return {grouped ? static_cast<size_t>(digit - '0') : 0, separator};
}

// A width of 0 means as many units as needed; any other is filled with zeros and must hold sign
// and separators too. With groups of 3, -1234 in a width of 8 becomes "-001,234". Nothing is
// written before the room has been checked. A negative hexadecimal number is a sign and a
// magnitude, not a two's complement.
ub4 write_digits(std::span<lxuchar> out, sb8 value, size_t width, Grouping grouping, ub4 flags) {
  const unsigned base = (flags & LXU_NUMBER_DECIMAL) != 0 ? 10 : 16;
  const std::string_view digits =
      (flags & LXU_NUMBER_UPPER_CASE) != 0 ? ascii::kUpperHexDigits : ascii::kLowerHexDigits;
  const size_t sign = value < 0 ? 1 : 0;
  // Unsigned, because the magnitude of the least sb8 does not fit in an sb8.
  uint64_t magnitude = magnitude_of(value);

  size_t needed = 1;
  for (uint64_t rest = magnitude; rest >= base; rest /= base) ++needed;
  // One separator per full group that has a digit before it: 7 digits in threes need 6 / 3 = 2,
  // but 3 digits need 2 / 3 = 0.
  if (grouping.size != 0) needed += (needed - 1) / grouping.size;
  needed += sign;
  const size_t length = width == 0 ? needed : width;
  if (needed > length || length > out.size()) return LXU_NUMBER_NO_ROOM;

  if (sign != 0) out[0] = '-';
  // Runs from the last digit to the first. With groups of 3, each fourth place from the end is a
  // separator and uses up no digit.
  for (size_t from_end = 1; from_end <= length - sign; ++from_end) {
    if (grouping.size != 0 && from_end % (grouping.size + 1) == 0) {
      out[length - from_end] = grouping.separator;
    } else {
      out[length - from_end] = digits[magnitude % base];
      magnitude /= base;
    }
  }
  return static_cast<ub4>(length);
}

// Numerals are digits of base 10 or 16; Roman, which are added up; or characters such as U+2469,
// which stand alone.
constexpr sb8 kRoman = 1;
// As a factor in Accumulator::add() it would wipe out the digits before it, so read_number() lets
// no other sign stand next to one of this kind.
constexpr sb8 kSingle = 0;

// What one sign, or one Roman digit, contributes: the number so far is multiplied by `base` and
// `value` is added.
struct Term {
  sb8 value = -1;  // negative: no numeral
  sb8 base = kSingle;
  size_t units = 1;
};

// The longest Roman digit, of any place, that the text begins with.
Term read_roman(Units text, std::u16string_view signs) {
  // Tries the shapes of all digits in all places and keeps the longest, so "VIII" is read as 8 and
  // not as 5. "XIV" takes two calls, for 10 and for 4, which the base of 1 then adds. If nothing
  // matches, the value stays negative and the units 0.
  Term longest{.units = 0};
  for (size_t place = 0; place < std::size(roman::kPlaces); ++place) {
    for (size_t digit = 1; digit < std::size(roman::kDigitShapes); ++digit) {
      const std::string_view form = roman::kDigitShapes[digit];
      const auto is_sign = [&](char role, lxuchar unit) {
        return roman::sign(signs, place, role) == unit;
      };
      // The test of the size must come first: std::equal would otherwise read past the end of the
      // text.
      if (form.size() > longest.units && form.size() <= text.size() &&
          std::equal(form.begin(), form.end(), text.begin(), is_sign)) {
        longest = {static_cast<sb8>(digit) * roman::kPlaces[place], kRoman, form.size()};
      }
    }
  }
  return longest;
}

// Each sign has to be a single UTF-16 unit, since read_number() looks up one unit and steps over
// one.
struct CjkNumeral {
  std::u16string_view signs;
  sb8 value;  // from 10 on, a multiplier
};

// The lowest sign in the table, which lets ordinary text skip the search; a lower one added to the
// table would not be found unless this changes too.
constexpr uint32_t kFirstCjkNumeral = 0x3007;
constexpr CjkNumeral kCjkNumerals[] = {
    {u"\u3007\u96F6", 0},
    {u"\u4E00\u58F9\u58F1\u5F0C", 1},
    {u"\u4E8C\u8CAE\u8D30\u5F10\u5F0D", 2},
    {u"\u4E09\u53C3\u53C2\u53C1\u5F0E", 3},
    {u"\u56DB\u8086", 4},
    {u"\u4E94\u4F0D", 5},
    {u"\u516D\u9678\u9646", 6},
    {u"\u4E03\u67D2", 7},
    {u"\u516B\u634C", 8},
    {u"\u4E5D\u7396", 9},
    {u"\u5341\u62FE", 10},
    {u"\u767E\u4F70\u964C", 100},
    {u"\u5343\u4EDF", 1000},
    {u"\u4E07\u842C", 10'000},
    {u"\u5104\u4EBF", 100'000'000},
};

// A number being read: the digits since the last CJK multiplier, and what each multiplier has made
// of the digits and the smaller multipliers before it.
class Accumulator {
 public:
  // Shifts the digits so far by the base: 1 and then 2 in base 10 give 0 * 10 + 1 = 1, then 1 * 10
  // + 2 = 12.
  ub4 add(const Term& term) {
    return keep(pending_, Wide{std::max<sb8>(pending_, 0)} * term.base + term.value);
  }

  // Takes only a value from kMultipliers, whose index is also the index into `parts_`. Each may
  // make one part of a number, and 10^8 may not come after 10^4.
  ub4 multiply(sb8 multiplier) {
    const size_t rank = std::find(std::begin(kMultipliers), std::end(kMultipliers), multiplier) -
                        std::begin(kMultipliers);
    if (parts_[rank] != 0 || (rank > kTenThousands && parts_[kTenThousands] != 0)) {
      return LXU_NUMBER_INVALID;
    }
    // From 10^4 on, a multiplier applies to everything smaller before it. For 23 * 10^4, written
    // as 2, 10, 3, 10^4, the part 20 and the digit 3 are taken out and 230000 is kept.
    // `has_digits` must be read first, because take_below() clears the digits; it tells a written
    // zero from no number at all.
    if (rank >= kTenThousands) {
      const bool has_digits = pending_ != kNoDigits;
      const Sum smaller = take_below(kTenThousands);
      if (!smaller.in_order || (smaller.value == 0 && !has_digits)) return LXU_NUMBER_INVALID;
      return keep(parts_[rank], smaller.value * multiplier);
    }
    // A zero may fill the place of a greater multiplier, as in 1010, but does not multiply.
    const sb8 digits = std::exchange(pending_, kNoDigits);
    // Below 10^4 the multipliers have to descend, so 100 after 10 is refused.
    const bool follows_a_smaller = std::any_of(parts_, parts_ + rank, std::identity());
    const bool is_first = std::none_of(parts_, std::end(parts_), std::identity());
    if (follows_a_smaller || (digits == 0 && is_first)) return LXU_NUMBER_INVALID;
    // Without digits the multiplier counts once: the sign for ten alone is 10.
    return keep(parts_[rank], Wide{std::max<sb8>(digits, 1)} * multiplier);
  }

  ub4 take_total(sb8& result) {
    const Sum sum = take_below(std::size(parts_));
    // A sum that is too large is left to keep(), which reports it as out of range even if its
    // parts are also out of order.
    if (!sum.in_order && sum.value <= INT64_MAX) return LXU_NUMBER_INVALID;
    return keep(result, sum.value);
  }

 private:
  using Wide = __int128;
  // Ascending, as the loops over smaller parts need it; kTenThousands is the index of 10'000.
  static constexpr sb8 kMultipliers[] = {10, 100, 1000, 10'000, 100'000'000};
  static constexpr size_t kTenThousands = 3;
  static constexpr sb8 kNoDigits = -1;

  struct Sum {
    Wide value;
    bool in_order = true;  // what follows a multiplier is less than that
  };

  // The sum of the digits and the parts below `rank`.
  Sum take_below(size_t rank) {
    // Taking also clears, so that digits and parts already multiplied are not counted again in the
    // total.
    Sum sum = {std::max<sb8>(std::exchange(pending_, kNoDigits), 0)};
    for (size_t i = 0; i < rank; ++i) {
      const sb8 part = std::exchange(parts_[i], 0);
      // At this point the sum holds all that is smaller than this part. Ten followed by the digits
      // 12 fails, as 12 >= 10.
      if (part != 0 && sum.value >= kMultipliers[i]) sum.in_order = false;
      sum.value += part;
    }
    return sum;
  }

  // Values are never negative here, so one bound is enough. `place` keeps its old value on
  // failure.
  static ub4 keep(sb8& place, Wide value) {
    if (value > INT64_MAX) return LXU_NUMBER_OUT_OF_RANGE;
    place = static_cast<sb8>(value);
    return LXU_NUMBER_OK;
  }

  // Kept apart from 0, because a written zero and a missing digit mean different things to
  // multiply().
  sb8 pending_ = kNoDigits;
  sb8 parts_[std::size(kMultipliers)] = {};
};

// The group separators among the digits.
class Groups {
 public:
  void add_digit() { ++digits_; }

  // Each returns whether the digits since the last separator are a group.
  bool end_with_separator() { return end(true); }
  bool end_with_digits() { return end(false); }

 private:
  // The first run of digits always passes, since it may be a number without separators. Whether
  // its length suits a first group is remembered, and is held against it only when a later group
  // ends. Ending without a separator closes the sequence, so the digits after a multiplier start a
  // new one.
  bool end(bool by_separator) {
    const size_t digits = std::exchange(digits_, 0);
    const bool is_first = !std::exchange(open_, by_separator);
    if (is_first) can_be_grouped_ = is_first_digit_group(digits);
    return is_first || (is_digit_group(digits, !by_separator) && (can_be_grouped_ || digits == 0));
  }

  size_t digits_ = 0;
  bool open_ = false;  // a separator came before them
  bool can_be_grouped_ = true;
};

// Any numeral but a CJK one.
Term read_term(const lxuctx* context, Units text, ub4 flags) {
  const bool hex = (flags & LXU_NUMBER_HEX) != 0;
  const sb8 base = hex ? 16 : 10;
  const CodePoint first = first_code_point(text);
  const sb8 value = lxu4GNumValue2(context, first.value);
  // Digits built from several characters, such as a one and a five for 4, are matched by their
  // shapes. A character that is a whole number in itself, like the single one for 4, matches none
  // and brings its own value.
  if (first.value >= roman::kCapitalOne && first.value <= kLastRomanNumeral) {
    const Term term = read_roman(
        text, first.value < roman::kSmallOne ? roman::kCapitalNumerals : roman::kSmallNumerals);
    return term.value >= 0 ? term : Term{value, kRoman};
  }
  if (value >= 0) {
    // A circled 2 has the value 2 but is in category No, so it stands alone and does not become a
    // digit of a longer number.
    const bool is_digit =
        value < 10 && CharacterData(context).category(first.value) != LXU_CATEGORY_NO;
    return {value, is_digit ? base : kSingle, first.units};
  }
  // In hexadecimal, letters are digits only: C is 12, and is 100 only with the Roman flag and
  // without the hexadecimal one.
  if (hex) return {ascii::hex_value(first.value), base};
  if ((flags & LXU_NUMBER_ROMAN) == 0) return {};
  return read_roman(text,
                    ascii::is_upper(first.value) ? roman::kCapitalLetters : roman::kSmallLetters);
}

// `result` is written only on success. Every round of the loop takes one term, which must have the
// same base as the one before, so that decimal, hexadecimal and Roman digits do not mix. CJK
// numerals count as base 10 and may stand among decimal digits.
ub4 read_number(const lxuctx* context, Units text, ub4 flags, sb8& result) {
  const bool negative = !text.empty() && text[0] == '-';
  if (negative || (!text.empty() && text[0] == '+')) take_first(text);
  if (text.empty()) return LXU_NUMBER_INVALID;
  if (text.size() == 1 && cjk_numeral(text[0]) >= 10'000) {
    result = 0;  // there is nothing to multiply
    return LXU_NUMBER_OK;
  }
  const bool decimal = (flags & (LXU_NUMBER_DECIMAL | LXU_NUMBER_HEX)) == LXU_NUMBER_DECIMAL;
  const lxuchar separator = decimal ? grouping_of(context, flags).separator : 0;

  Accumulator number;
  Groups groups;
  std::optional<sb8> base;
  while (!text.empty()) {
    const sb8 cjk = cjk_numeral(text[0]);
    const Term term = cjk >= 0 ? Term{cjk, 10} : read_term(context, text, flags);
    if (term.value < 0 || (base && (term.base != *base || term.base == kSingle))) {
      return LXU_NUMBER_INVALID;
    }
    base = term.base;
    // `cjk` is -1 for other numerals, so they are counted here as well. A multiplier is no digit,
    // but ends the group before it.
    if (cjk < 10) groups.add_digit();
    if (cjk >= 10 && !groups.end_with_digits()) return LXU_NUMBER_INVALID;
    const ub4 status = cjk >= 10 ? number.multiply(cjk) : number.add(term);
    if (status != LXU_NUMBER_OK) return status;
    text = text.subspan(term.units);
    const bool is_grouped = separator != 0 && !text.empty();
    if (is_grouped && (text[0] == separator || plain_separator(text[0]) == separator)) {
      take_first(text);
      if (!groups.end_with_separator()) return LXU_NUMBER_INVALID;
    }
  }
  if (!groups.end_with_digits()) return LXU_NUMBER_INVALID;
  const ub4 status = number.take_total(result);
  // Cannot overflow, as the magnitude is at most INT64_MAX. For the same reason the least sb8
  // cannot be read and is out of range.
  if (status == LXU_NUMBER_OK && negative) result = -result;
  return status;
}

}  // namespace

int64_t cjk_numeral(uint32_t scalar) {
  if (scalar < kFirstCjkNumeral) return -1;
  for (const CjkNumeral& numeral : kCjkNumerals) {
    for (const char16_t sign : numeral.signs) {
      if (sign == scalar) return numeral.value;
    }
  }
  return -1;
}

}  // namespace tessel::unicode

using namespace tessel::unicode;

// Without a decimal or hexadecimal flag the number is Roman, and `width` has no effect. With both
// flags, write_digits() takes decimal.
ub4 lxuCnvLongToNumStr(const lxuctx* context, lxuchar* out, ub4 capacity, sb8 value, ub4 width,
                       ub4 flags) {
  if ((flags & (LXU_NUMBER_DECIMAL | LXU_NUMBER_HEX)) == 0) {
    return write_roman({out, capacity}, value, flags);
  }
  return write_digits({out, capacity}, value, width, grouping_of(context, flags), flags);
}

ub4 lxuCnvIntToNumStr(const lxuctx* context, lxuchar* out, ub4 capacity, sb4 value, ub4 width,
                      ub4 flags) {
  return lxuCnvLongToNumStr(context, out, capacity, value, width, flags);
}

ub4 lxuCnvNumStrToLong(const lxuctx* context, sb8* value, const lxuchar* text, ub4 length,
                       ub4 flags) {
  return read_number(context, text_of(text, length), flags, *value);
}

ub4 lxuCnvNumStrToInt(const lxuctx* context, sb4* value, const lxuchar* text, ub4 length,
                      ub4 flags) {
  sb8 wide = 0;
  const ub4 status = lxuCnvNumStrToLong(context, &wide, text, length, flags);
  if (status != LXU_NUMBER_OK) return status;
  // The range is symmetrical, as it is for sb8: INT32_MIN is refused. `*value` is left alone on
  // any failure.
  if (wide < -INT32_MAX || wide > INT32_MAX) return LXU_NUMBER_OUT_OF_RANGE;
  *value = static_cast<sb4>(wide);
  return LXU_NUMBER_OK;
}
