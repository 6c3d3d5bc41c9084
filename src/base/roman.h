// How numbers are spelled in Roman numerals.
#pragma once

#include <cstdint>
#include <string_view>

namespace tessel::roman {

constexpr int kLargest = 3999;

// Unicode has the numerals 1 to 12, then 50, 100, 500 and 1000, as capitals and again as small
// letters; then 1000, 5000 and 10000 in an older form.
constexpr uint32_t kCapitalOne = 0x2160;
constexpr uint32_t kSmallOne = 0x2170;
constexpr uint32_t kOldThousand = 0x2180;

// The signs for 1, 5, 10, 50 ... 10000.
using Signs = std::u16string_view;
inline constexpr Signs kSmallLetters = u"ivxlcdm\u2181\u2182";
inline constexpr Signs kCapitalLetters = u"IVXLCDM\u2181\u2182";
inline constexpr Signs kSmallNumerals = u"\u2170\u2174\u2179\u217C\u217D\u217E\u217F\u2181\u2182";
inline constexpr Signs kCapitalNumerals = u"\u2160\u2164\u2169\u216C\u216D\u216E\u216F\u2181\u2182";

// Each decimal digit in terms of the signs for one (0), five (1) and ten (2) of its place.
inline constexpr std::string_view kDigitShapes[] = {"",  "0",  "00",  "000",  "01",
                                                    "1", "10", "100", "1000", "02"};
inline constexpr int kPlaces[] = {1, 10, 100, 1000};

constexpr char16_t sign(Signs signs, size_t place, char role) {
  return signs[2 * place + static_cast<size_t>(role - '0')];
}

// Passes `put` the signs of a value up to kLargest, but for its last `as_one_numeral` (0 to 12),
// which become one small numeral character.
template <typename Put>
void spell(int64_t value, Signs signs, int64_t as_one_numeral, Put put) {
  for (size_t place = std::size(kPlaces); place-- > 0;) {
    for (const char role : kDigitShapes[(value - as_one_numeral) / kPlaces[place] % 10]) {
      put(sign(signs, place, role));
    }
  }
  if (as_one_numeral != 0) put(static_cast<char16_t>(kSmallOne + as_one_numeral - 1));
}

}  // namespace tessel::roman
