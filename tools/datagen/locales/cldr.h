// What CLDR says about one locale, for the Gregorian calendar and Latin digits. Texts come with
// plain blanks and apostrophes and without direction marks, which few character sets have.
#pragma once

#include <unicode/udat.h>
#include <unicode/unum.h>

#include <string>
#include <string_view>
#include <vector>

namespace tessel::datagen {

class CldrLocale {
 public:
  explicit CldrLocale(std::string name);
  ~CldrLocale();
  CldrLocale(const CldrLocale&) = delete;
  CldrLocale& operator=(const CldrLocale&) = delete;

  std::u16string date_symbol(UDateFormatSymbolType type, int index) const;
  int first_day_of_week() const;  // 0 is Sunday

  std::u16string number_symbol(UNumberFormatSymbol symbol) const;
  int number_attribute(UNumberFormatAttribute attribute) const;
  std::u16string currency_symbol(std::string_view iso_code) const;

  // The first word of the POSIX message "yesstr" or "nostr".
  std::u16string answer(std::string_view element) const;

  bool is_right_to_left() const;
  std::u16string lower_case(const std::u16string& text) const;

  // The locales of all regions that have this language in the same script.
  std::vector<std::string> regions() const;

 private:
  std::string name_;
  std::string full_name_;
  UDateFormat* dates_;
  UNumberFormat* numbers_;
};

// The most bytes that `text` takes in any character set, leaving shift bytes aside.
size_t widest_encoding(std::u16string_view text);

}  // namespace tessel::datagen
