/*
 * Answers questions about one locale: date and number symbols, currency signs, the words for yes
 * and no, its regions and its lower case. Most answers come from two ICU formatters that are
 * opened with the object and closed with it; the yes and no words are read from CLDR's XML files.
 * Symbols taken from ICU pass through `plain`, which replaces typographic spaces and quotes by
 * ASCII ones and drops marks of writing direction.
 */
#include "locales/cldr.h"

#include <unicode/ucal.h>
#include <unicode/uchar.h>
#include <unicode/ucurr.h>
#include <unicode/uloc.h>
#include <unicode/ustring.h>

#include <algorithm>
#include <optional>

#include "support/files.h"
#include "support/icu.h"
#include "support/sources.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

char16_t plain_character(char16_t unit) {
  constexpr std::u16string_view kApostrophes = u"\u2019\u02BC\u05F3";  // the last is the geresh
  constexpr char16_t kGershayim = u'\u05F4';
  // This covers the no-break space U+00A0 and the narrow U+202F, which some locales use to group
  // digits.
  if (u_charType(unit) == U_SPACE_SEPARATOR) return u' ';
  if (kApostrophes.find(unit) != kApostrophes.npos) return u'\'';
  return unit == kGershayim ? u'"' : unit;
}

std::u16string plain(std::u16string_view text) {
  std::u16string result;
  for (const char16_t unit : text) {
    if (u_hasBinaryProperty(unit, UCHAR_BIDI_CONTROL)) continue;
    result += plain_character(unit);
  }
  return result;
}

// A language has a file of its own for each script but its usual one.
std::string language_file(const std::string& locale) {
  const auto script_of = [](const std::string& name) {
    char full[ULOC_FULLNAME_CAPACITY];
    // Fills in what the name leaves out, so the script is the second part: "zh_TW" becomes
    // "zh_Hant_TW" and "zh" becomes "zh_Hans_CN". The scripts differ, so the file is "zh_Hant";
    // for "de_AT" both are "Latn" and it is "de".
    icu_call(uloc_addLikelySubtags, name.c_str(), full, ULOC_FULLNAME_CAPACITY);
    return std::string(split(full, '_').at(1));
  };
  const std::string language = locale.substr(0, locale.find('_'));
  const std::string script = script_of(locale);
  return script == script_of(language) ? language : language + '_' + script;
}

// Nothing where the file inherits the message, by leaving it out or by a mark in its place.
std::optional<std::string> own_answer(const std::string& file, std::string_view element) {
  constexpr std::string_view kInherited = "\u2191\u2191\u2191";
  const std::string xml = read_file(kCldrFolder + ("main/" + file) + ".xml");
  // The tag is sought without its closing bracket, since attributes may follow the name.
  const size_t tag = xml.find("<" + std::string(element));
  if (tag == std::string::npos) return std::nullopt;
  const size_t start = xml.find('>', tag) + 1;
  // The element may list several forms, as in "yes:y", of which only the first is taken.
  const std::string word = xml.substr(start, xml.find_first_of(":<", start) - start);
  return word == kInherited ? std::nullopt : std::optional(word);
}

}  // namespace

// The keywords fix the calendar and digits where a locale has others by default, as Thai has the
// Buddhist calendar. Members are initialised in the order of their declaration, so `full_name_`
// must be declared before the two handles that are opened with it.
CldrLocale::CldrLocale(std::string name)
    : name_(std::move(name)),
      full_name_(name_ + "@calendar=gregorian;numbers=latn"),
      dates_(
          icu_call(udat_open, UDAT_NONE, UDAT_SHORT, full_name_.c_str(), u"UTC", -1, nullptr, 0)),
      numbers_(icu_call(unum_open, UNUM_DECIMAL, nullptr, 0, full_name_.c_str(), nullptr)) {
  // ICU would quietly answer for the builder's own locale.
  const std::string_view found = icu_call(udat_getLocaleByType, dates_, ULOC_VALID_LOCALE);
  // Only the language is compared, so an answer from "de" for "de_AT" is accepted.
  if (found.substr(0, 2) != name_.substr(0, 2)) fail("CLDR has no locale " + name_);
}

CldrLocale::~CldrLocale() {
  udat_close(dates_);
  unum_close(numbers_);
}

std::u16string CldrLocale::date_symbol(UDateFormatSymbolType type, int index) const {
  return plain(icu_text(udat_getSymbols, dates_, type, index));
}

int CldrLocale::first_day_of_week() const {
  // ICU counts from Sunday as 1, so the result runs from 0 for Sunday to 6. The calendar belongs
  // to `dates_` and must not be closed here.
  return ucal_getAttribute(udat_getCalendar(dates_), UCAL_FIRST_DAY_OF_WEEK) - UCAL_SUNDAY;
}

std::u16string CldrLocale::number_symbol(UNumberFormatSymbol symbol) const {
  return plain(icu_text(unum_getSymbol, numbers_, symbol));
}

int CldrLocale::number_attribute(UNumberFormatAttribute attribute) const {
  return unum_getAttribute(numbers_, attribute);
}

std::u16string CldrLocale::currency_symbol(std::string_view iso_code) const {
  const std::u16string code = to_utf16(iso_code);
  int32_t length = 0;
  // For a code without a symbol ICU returns the pointer it was given, so `code` must live until
  // `plain` has copied the text.
  const UChar* symbol =
      icu_call(ucurr_getName, code.c_str(), name_.c_str(), UCURR_SYMBOL_NAME, nullptr, &length);
  return plain({symbol, static_cast<size_t>(length)});
}

// ICU leaves these messages out, so they are read from CLDR's own files.
std::u16string CldrLocale::answer(std::string_view element) const {
  const std::string language = language_file(name_);
  // CLDR has it without the dotless i, which makes it no Turkish word.
  if (language == "tr" && element == "nostr") return u"hay\u0131r";
  // A file such as "zh_Hant" falls back straight to the root, not to "zh", which is in another
  // script.
  for (const std::string& file : {language, std::string("root")}) {
    if (const auto word = own_answer(file, element)) return to_utf16(*word);
  }
  fail("CLDR has no " + std::string(element) + " for " + language);
}

bool CldrLocale::is_right_to_left() const { return uloc_isRightToLeft(name_.c_str()); }

std::u16string CldrLocale::lower_case(const std::u16string& text) const {
  return icu_text([&](UChar* out, int32_t room, UErrorCode* status) {
    // The locale matters: in Turkish, "I" becomes the dotless U+0131. The length -1 makes the text
    // end at its first null.
    return u_strToLower(out, room, text.c_str(), -1, name_.c_str(), status);
  });
}

std::vector<std::string> CldrLocale::regions() const {
  const std::string language = name_.substr(0, name_.find('_'));
  std::vector<std::string> regions;
  for (int32_t i = 0; i < uloc_countAvailable(); ++i) {
    const std::string locale = uloc_getAvailable(i);
    const bool has_language = locale.substr(0, locale.find('_')) == language;
    // Comparing files keeps scripts apart: for "sr_RS", which is Cyrillic, "sr_Latn_RS" is left
    // out. The bare language is listed too if its script fits.
    if (has_language && language_file(locale) == language_file(name_)) regions.push_back(locale);
  }
  return regions;
}

size_t widest_encoding(std::u16string_view text) {
  // The result is the larger of two bytes for each unit, and one for each ASCII unit plus four for
  // each other. "März" gives max(8, 3 + 4) = 8, and two umlauts alone give max(4, 8) = 8.
  const size_t ascii = std::count_if(text.begin(), text.end(), [](char16_t c) { return c < 0x80; });
  return std::max(2 * text.size(), ascii + 4 * (text.size() - ascii));
}

}  // namespace tessel::datagen
