// The eight calendars: their names, months, eras and cycles of years.
#include <array>
#include <string_view>

#include "base/ascii.h"
#include "locale/calendar/calendar.h"

namespace tessel::calendar {
namespace {

// The sets in which the calendars' texts are written, beside EUC-JP, US7ASCII and AL32UTF8.
constexpr ub2 kArabicCharset = 36;    // ISO 8859-6
constexpr ub2 kThaiCharset = 41;      // TIS-620
constexpr ub2 kPersianCharset = 500;  // only its ASCII half is used
constexpr ub2 kChineseCharset = 860;  // EUC-TW

// One month's name in two lengths, as bytes of the calendar's character set. The views are made
// from string literals, so their data() ends in a null and lives as long as the program;
// make_months keeps just pointers and sizes.
struct MonthName {
  std::string_view full;
  // A name given alone is its own abbreviation. The initializer reads `full`, which therefore has
  // to stay declared before it.
  std::string_view abbreviated = full;
};

// A month's length in a common year, with its first and last Gregorian day as month-day texts. The
// texts stay empty for the Hijrah months, which move through the Gregorian year.
struct MonthSpan {
  int days;
  const char* gregorian_start = "";
  const char* gregorian_end = "";
};

// The shape of a year without its names, so that calendars can share it: the Gregorian lengths
// serve the Japanese, Chinese and Thai names, the Hijrah lengths both the Arabic and the English
// ones.
template <size_t kCount>
struct MonthLengths {
  // Counted from 1 like the month numbers, while `months` is indexed from 0.
  size_t leap_month;
  MonthSpan months[kCount];
};

// February stands here with 28 days; its leap day is expressed by leap_month alone.
constexpr MonthLengths<12> kGregorianLengths = {.leap_month = 2,
                                                .months = {{31, "01-01", "01-31"},
                                                           {28, "02-01", "02-28"},
                                                           {31, "03-01", "03-31"},
                                                           {30, "04-01", "04-30"},
                                                           {31, "05-01", "05-31"},
                                                           {30, "06-01", "06-30"},
                                                           {31, "07-01", "07-31"},
                                                           {31, "08-01", "08-31"},
                                                           {30, "09-01", "09-30"},
                                                           {31, "10-01", "10-31"},
                                                           {30, "11-01", "11-30"},
                                                           {31, "12-01", "12-31"}}};
// Six months of 31 days, five of 30 and one of 29 make 365. The Gregorian texts fit a common year:
// 02-20 to 03-20 is 9 + 20 = 29 days.
constexpr MonthLengths<12> kPersianLengths = {.leap_month = 12,
                                              .months = {{31, "03-21", "04-20"},
                                                         {31, "04-21", "05-21"},
                                                         {31, "05-22", "06-21"},
                                                         {31, "06-22", "07-22"},
                                                         {31, "07-23", "08-22"},
                                                         {31, "08-23", "09-22"},
                                                         {30, "09-23", "10-22"},
                                                         {30, "10-23", "11-21"},
                                                         {30, "11-22", "12-21"},
                                                         {30, "12-22", "01-20"},
                                                         {30, "01-21", "02-19"},
                                                         {29, "02-20", "03-20"}}};
// Alternating 30 and 29 days give 6 * 59 = 354, or 355 with the leap day in month 12. kHijrahYears
// uses the same two totals, so both must change together.
constexpr MonthLengths<12> kHijrahLengths = {
    .leap_month = 12,
    .months = {{30}, {29}, {30}, {29}, {30}, {29}, {30}, {29}, {30}, {29}, {30}, {29}}};
// Twelve months of 30 days and a thirteenth of 5, or of 6 in a leap year, make 365 or 366.
constexpr MonthLengths<13> kEthiopianLengths = {.leap_month = 13,
                                                .months = {{30, "09-11", "10-10"},
                                                           {30, "10-11", "11-09"},
                                                           {30, "11-10", "12-09"},
                                                           {30, "12-10", "01-08"},
                                                           {30, "01-09", "02-07"},
                                                           {30, "02-08", "03-09"},
                                                           {30, "03-10", "04-08"},
                                                           {30, "04-09", "05-08"},
                                                           {30, "05-09", "06-07"},
                                                           {30, "06-08", "07-07"},
                                                           {30, "07-08", "08-06"},
                                                           {30, "08-07", "09-05"},
                                                           {5, "09-06", "09-10"}}};

// Joins lengths and names by position and turns the lengths into day numbers that run through the
// year. From the Gregorian lengths January becomes 1 to 31, February 32 to 59 and March 60 to 90.
// Both arrays must have kCount elements, so a list with a name too few or too many does not
// compile.
template <size_t kCount>
constexpr std::array<lxecmonth, kCount> make_months(const MonthLengths<kCount>& lengths,
                                                    const MonthName (&names)[kCount]) {
  std::array<lxecmonth, kCount> months{};
  int days_before = 0;
  for (size_t i = 0; i < kCount; ++i) {
    const MonthSpan& span = lengths.months[i];
    // The range is that of a common year. The comparison makes leap_days 1 in the leap month and 0
    // elsewhere, and month_holding adds it in leap years: Persian month 12 covers days 337 to 365,
    // or to 366. The lengths of names are in bytes and must fit in one byte.
    months[i] = {.number = static_cast<ub1>(i + 1),
                 .name = names[i].full.data(),
                 .abbreviation = names[i].abbreviated.data(),
                 .name_length = static_cast<ub1>(names[i].full.size()),
                 .abbreviation_length = static_cast<ub1>(names[i].abbreviated.size()),
                 .first_day = static_cast<ub2>(days_before + 1),
                 .last_day = static_cast<ub2>(days_before + span.days),
                 .gregorian_start = span.gregorian_start,
                 .gregorian_end = span.gregorian_end,
                 .leap_days = i + 1 == lengths.leap_month};
    // The leap day is not counted in. In the Persian, Hijrah and Ethiopian tables the leap month
    // is the last, so no month there starts later in a leap year.
    days_before += span.days;
  }
  return months;
}

// The number, and the character for "month".
constexpr MonthName kJapaneseNames[] = {
    {"1\xB7\xEE", "1"}, {"2\xB7\xEE", "2"},   {"3\xB7\xEE", "3"},   {"4\xB7\xEE", "4"},
    {"5\xB7\xEE", "5"}, {"6\xB7\xEE", "6"},   {"7\xB7\xEE", "7"},   {"8\xB7\xEE", "8"},
    {"9\xB7\xEE", "9"}, {"10\xB7\xEE", "10"}, {"11\xB7\xEE", "11"}, {"12\xB7\xEE", "12"},
};
// The same numbers as in the Japanese list, but the character after them is in EUC-TW bytes, so
// one list cannot serve both calendars.
constexpr MonthName kChineseNames[] = {
    {"1\xC5\xCC", "1"}, {"2\xC5\xCC", "2"},   {"3\xC5\xCC", "3"},   {"4\xC5\xCC", "4"},
    {"5\xC5\xCC", "5"}, {"6\xC5\xCC", "6"},   {"7\xC5\xCC", "7"},   {"8\xC5\xCC", "8"},
    {"9\xC5\xCC", "9"}, {"10\xC5\xCC", "10"}, {"11\xC5\xCC", "11"}, {"12\xC5\xCC", "12"},
};
// Each Thai character takes one byte here, vowel signs and marks included. February is thus 10
// bytes long, which kThaiBuddha repeats as longest_month.
constexpr MonthName kThaiNames[] = {
    {"\xC1\xA1\xC3\xD2\xA4\xC1", "\xC1.\xA4."},                  // มกราคม
    {"\xA1\xD8\xC1\xC0\xD2\xBE\xD1\xB9\xB8\xEC", "\xA1.\xBE."},  // กุมภาพันธ์
    {"\xC1\xD5\xB9\xD2\xA4\xC1", "\xC1\xD5.\xA4."},              // มีนาคม
    {"\xE0\xC1\xC9\xD2\xC2\xB9", "\xE0\xC1.\xC2."},              // เมษายน
    {"\xBE\xC4\xC9\xC0\xD2\xA4\xC1", "\xBE.\xA4."},              // พฤษภาคม
    {"\xC1\xD4\xB6\xD8\xB9\xD2\xC2\xB9", "\xC1\xD4.\xC2."},      // มิถุนายน
    {"\xA1\xC3\xA1\xAE\xD2\xA4\xC1", "\xA1.\xA4."},              // กรกฎาคม
    {"\xCA\xD4\xA7\xCB\xD2\xA4\xC1", "\xCA.\xA4."},              // สิงหาคม
    {"\xA1\xD1\xB9\xC2\xD2\xC2\xB9", "\xA1.\xC2."},              // กันยายน
    {"\xB5\xD8\xC5\xD2\xA4\xC1", "\xB5.\xA4."},                  // ตุลาคม
    {"\xBE\xC4\xC8\xA8\xD4\xA1\xD2\xC2\xB9", "\xBE.\xC2."},      // พฤศจิกายน
    {"\xB8\xD1\xB9\xC7\xD2\xA4\xC1", "\xB8.\xA4."},              // ธันวาคม
};
// With no abbreviations given, both forms of each month are the same text.
constexpr MonthName kPersianNames[] = {
    {"Farvardin"}, {"Ordibehesht"}, {"Khordad"}, {"Tir"}, {"Mordad"}, {"Shahrivar"},
    {"Mehr"},      {"Aban"},        {"Azar"},    {"Dey"}, {"Bahman"}, {"Esfand"},
};
// The sixth name is the longest, with 5 letters, a space and 7 letters: the 13 bytes that
// kArabicHijrah states.
constexpr MonthName kArabicHijrahNames[] = {
    {"\xE5\xCD\xD1\xE5"},                                   // Muharram
    {"\xD5\xE1\xD1"},                                       // Safar
    {"\xD1\xC8\xEA\xD9 \xC7\xE4\xC3\xE8\xE4"},              // Rabi' Awwal
    {"\xD1\xC8\xEA\xD9 \xC7\xE4\xCB\xC7\xE6\xEA"},          // Rabi' Thani
    {"\xCC\xE5\xC7\xCF\xEA \xC7\xE4\xC3\xE8\xE4\xE9"},      // Jamada El Oula
    {"\xCC\xE5\xC7\xCF\xEA \xC7\xE4\xCB\xC7\xE6\xEA\xC9"},  // Jamada El Thaniah
    {"\xD1\xCC\xC8"},                                       // Rajab
    {"\xD4\xD9\xC8\xC7\xE6"},                               // Sha'ban
    {"\xD1\xE5\xD6\xC7\xE6"},                               // Ramadan
    {"\xD4\xE8\xC7\xE4"},                                   // Shawwal
    {"\xD0\xE8 \xC7\xE4\xE2\xD9\xCF\xC9"},                  // Thoul Ki'dah
    {"\xD0\xE8 \xC7\xE4\xCD\xCC\xC9"},                      // Thoul Hijjah
};
// The order must match the Arabic list, as both are joined by position with kHijrahLengths.
constexpr MonthName kEnglishHijrahNames[] = {
    {"Muharram"},          {"Safar"},        {"Rabi' Awwal"}, {"Rabi' Thani"}, {"Jamada El Oula"},
    {"Jamada El Thaniah"}, {"Rajab"},        {"Sha'ban"},     {"Ramadan"},     {"Shawwal"},
    {"Thoul Ki'dah"},      {"Thoul Hijjah"},
};
// These literals are plain text, so the compiler has to encode them in UTF-8 to agree with the
// charset_id of kEthiopian. A letter takes three bytes, which makes the first name 5 * 3 = 15
// bytes. Abbreviations are the first three letters; names of three letters or fewer have none of
// their own.
constexpr MonthName kEthiopianNames[] = {
    {"መስከረም", "መስከ"}, {"ጥቅምት", "ጥቅም"}, {"ኅዳር"},         {"ታኅሣሥ", "ታኅሣ"}, {"ጥር"},
    {"የካቲት", "የካቲ"},  {"መጋቢት", "መጋቢ"}, {"ሚያዝያ", "ሚያዝ"}, {"ግንቦት", "ግንቦ"}, {"ሰኔ"},
    {"ሐምሌ"},          {"ነሐሴ"},         {"ጳጉሜን", "ጳጉሜ"},
};

// The finished tables are named objects because the descriptors keep pointers into them, which a
// temporary could not back.
constexpr auto kJapaneseMonths = make_months(kGregorianLengths, kJapaneseNames);
constexpr auto kChineseMonths = make_months(kGregorianLengths, kChineseNames);
constexpr auto kThaiMonths = make_months(kGregorianLengths, kThaiNames);
constexpr auto kPersianMonths = make_months(kPersianLengths, kPersianNames);
constexpr auto kArabicHijrahMonths = make_months(kHijrahLengths, kArabicHijrahNames);
constexpr auto kEnglishHijrahMonths = make_months(kHijrahLengths, kEnglishHijrahNames);
constexpr auto kEthiopianMonths = make_months(kEthiopianLengths, kEthiopianNames);

// The leap years of the cycle are 2, 5, 7, 10, 13, 16, 18, 21, 24, 26 and 29.
constexpr auto kHijrahYears = [] {
  // One entry for each year of the cycle, with days counted through the whole cycle and not from
  // the start of each year.
  std::array<lxecyear, kHijrahCycleYears> years{};
  int days_before = 0;
  for (int number = 1; number <= kHijrahCycleYears; ++number) {
    // The remainder runs through all values from 0 to 29 once in the cycle, so exactly 11 years
    // pass. Year 2 gives 36 % 30 = 6 and is leap; year 3 gives 47 % 30 = 17 and is not.
    const bool is_leap = (11 * number + 14) % 30 < 11;
    const int last_day = days_before + (is_leap ? 355 : 354);
    // Year 1 covers days 1 to 354, year 2, being leap, 355 to 709, and year 3 starts at 710.
    years[number - 1] = {static_cast<ub1>(number), static_cast<ub2>(days_before + 1),
                         static_cast<ub2>(last_day), is_leap};
    days_before = last_day;
  }
  return years;
}();
// 19 years of 354 days and 11 of 355 make 6726 + 3905 = 10631. This catches a wrong number of leap
// years, but not the right number in the wrong places.
static_assert(kHijrahYears.back().last_day == kHijrahCycleDays);

// Fills the first two name forms and leaves the other two empty. The views must cover whole string
// literals: their pointers are kept, and lxegera copies one byte beyond the length to get the
// terminator. A last_day of 0 means that the era has no end.
constexpr lxecera make_era(std::string_view name, std::string_view abbreviation, sb4 first_day,
                           sb4 last_day) {
  return {{name.data(), abbreviation.data(), "", ""},
          {static_cast<ub1>(name.size()), static_cast<ub1>(abbreviation.size()), 0, 0},
          first_day,
          last_day};
}

// An index in this array is the era number that callers pass and receive, so the order must stay.
// Each era ends on the day before the next begins. The last is open here; Eras::find ends it in
// its own copy when the calendar's file supplies a successor.
constexpr lxecera kJapaneseEras[] = {
    make_era("\xCC\xC0\xBC\xA3", "M", 2403584, 2419613),  // 明治, from 1868-09-08
    make_era("\xC2\xE7\xC0\xB5", "T", 2419614, 2424874),  // 大正, from 1912-07-30
    make_era("\xBE\xBC\xCF\xC2", "S", 2424875, 2447534),  // 昭和, from 1926-12-25
    make_era("\xCA\xBF\xC0\xAE", "H", 2447535, 0),        // 平成, from 1989-01-08
};
// 中華民國, from 1912-01-01.
constexpr lxecera kChineseEra =
    make_era("\xC4\xE3\xE1\xDE\xC6\xE1\xD9\xCF", "\xC6\xE1\xD9\xCF", 2419403, 0);
// พุทธศักราช, from -542-01-01.
constexpr lxecera kThaiEra =
    make_era("\xBE\xD8\xB7\xB8\xC8\xD1\xA1\xC3\xD2\xAA", "\xBE.\xC8.", 1523093, 0);

// Has no convert function, and that null pointer is how convert() recognizes this calendar. The
// months are still filled in, so months_of and month_numbered work here as for the others.
constexpr lxecdesc kGregorian = {
    .name = "",
    .code = "",
    .description = "",
    .date_format = "",
    .month_count = 12,
    .months = kJapaneseMonths.data(),
    .longest_month = 4,
    .longest_month_abbreviation = 2,
};

// The quoted parts of date_format are in the same character set as the names. The longest month is
// two digits and a two-byte character, 4 bytes, and its abbreviation the two digits.
constexpr lxecdesc kJapaneseImperial = {
    .name = "Japanese Imperial",
    .code = "ji",
    .charset_id = LX_CHARSET_EUC_JP,
    .description = "Japanese - Imperial Calendar",
    .date_format = "EEYY\"\xC7\xAF\"MM\"\xB7\xEE\"DD\"\xC6\xFC\"",
    .era_count = std::size(kJapaneseEras),
    .month_count = 12,
    .eras = kJapaneseEras,
    .months = kJapaneseMonths.data(),
    .longest_month = 4,
    .longest_month_abbreviation = 2,
    .convert = lxecg2i,
};

// The address of the single era serves as an array of one, so era_count has to remain 1. Counting
// from 1912, the year 2024 becomes 2024 - 1912 + 1 = 113.
constexpr lxecdesc kRocOfficial = {
    .name = "ROC Official",
    .code = "co",
    .charset_id = kChineseCharset,
    .description = "Republic of China - Official/Solar calendar",
    .date_format = "EEfmyyyyfm\"\xC8\xA1\"mm\"\xC5\xCC\"dd\"\xC5\xCA\"",
    .era_count = 1,
    .month_count = 12,
    .eras = &kChineseEra,
    .months = kChineseMonths.data(),
    .longest_month = 4,
    .longest_month_abbreviation = 2,
    .convert = lxecg2i,
};

// Only the year differs from a Gregorian date. The era starts in -542, so 2000 becomes 2000 + 542
// + 1 = 2543.
constexpr lxecdesc kThaiBuddha = {
    .name = "Thai Buddha",
    .code = "tb",
    .charset_id = kThaiCharset,
    .description = "Thailand - buddha calendar",
    .date_format = "\"\xC7\xD1\xB9\xB7\xD5\xE8\" dd month EE yyyy",
    .era_count = 1,
    .month_count = 12,
    .eras = &kThaiEra,
    .months = kThaiMonths.data(),
    .longest_month = 10,
    .longest_month_abbreviation = 5,
    .convert = lxecg2i,
};

// Has a cycle of years in place of eras, and year_count must be the number of entries in `years`.
// The English calendar shares the lengths, the cycle and the converter, and differs in its texts
// and character set.
constexpr lxecdesc kArabicHijrah = {
    .name = "Arabic Hijrah",
    .code = "ah",
    .charset_id = kArabicCharset,
    .description = "Arabic Hijrah - Lunar calendar",
    .date_format = "DD Month YYYY",
    .year_count = kHijrahCycleYears,
    .month_count = 12,
    .years = kHijrahYears.data(),
    .months = kArabicHijrahMonths.data(),
    .longest_month = 13,
    .longest_month_abbreviation = 13,
    .convert = lxecg2l,
};

// Jamada El Thaniah is the longest name, with 17 bytes. The abbreviations reach the same length
// because they repeat the full names.
constexpr lxecdesc kEnglishHijrah = {
    .name = "English Hijrah",
    .code = "eh",
    .charset_id = LX_CHARSET_US7ASCII,
    .description = "English Hijrah - Lunar calendar",
    .date_format = "DD Month YYYY",
    .year_count = kHijrahCycleYears,
    .month_count = 12,
    .years = kHijrahYears.data(),
    .months = kEnglishHijrahMonths.data(),
    .longest_month = 17,
    .longest_month_abbreviation = 17,
    .convert = lxecg2l,
};

// Neither eras nor a table of years are given, so code that reads those pointers must first look
// at the counts.
constexpr lxecdesc kPersian = {
    .name = "Persian",
    .code = "pg",
    .charset_id = kPersianCharset,
    .description = "Persian - Gregorian equivalent calendar",
    .date_format = "DD Month YYYY",
    .month_count = 12,
    .months = kPersianMonths.data(),
    .longest_month = 11,
    .longest_month_abbreviation = 11,
    .convert = lxecg2e,
};

// With thirteen months, loops over a year have to go by month_count and not assume twelve. The
// cycle of four years has no table; is_ethiopian_leap_year works from the remainder instead, so
// 2011, with 2011 % 4 = 3, is a leap year.
constexpr lxecdesc kEthiopian = {
    .name = "Ethiopian",
    .code = "ep",
    .charset_id = LX_CHARSET_AL32UTF8,
    .description = "Ethiopian calendar",
    .date_format = "Month DD \"ቀን\" yyyy",
    .year_count = 4,
    .month_count = 13,
    .months = kEthiopianMonths.data(),
    .longest_month = 15,
    .longest_month_abbreviation = 15,
    .convert = lxecg2eth,
};

}  // namespace
}  // namespace tessel::calendar

using namespace tessel::calendar;

// Indexed by the calendar number in a handle, so the positions must agree with the LX_CALENDAR_
// values, and LX_CALENDAR_COUNT with the number of descriptors before the null. The addresses
// matter as well: the era code recognizes the Japanese calendar by its entry here. constinit makes
// the table ready before any dynamic initialization runs.
constinit const lxecdesc* const lxetbn[] = {&kGregorian,     &kJapaneseImperial, &kRocOfficial,
                                            &kThaiBuddha,    &kPersian,          &kArabicHijrah,
                                            &kEnglishHijrah, &kEthiopian,        nullptr};

// Looks a calendar up by name, ignoring case. An unknown name gives 0, which is also the index of
// the Gregorian entry, so only *unknown tells the two apart.
ub2 lxedget(const char* name, size_t length, ub4* unknown) {
  // A null name counts as empty whatever length says, since a view of a null pointer must have
  // length 0.
  const std::string_view wanted(name, name != nullptr ? length : 0);
  ub2 number = 0;
  for (; number < LX_CALENDAR_COUNT; ++number) {
    // The Gregorian calendar is matched by this word and not by the name in its descriptor.
    const char* candidate = number == LX_CALENDAR_GREGORIAN ? "GREGORIAN" : lxetbn[number]->name;
    if (tessel::ascii::equal_ignoring_case(wanted, candidate)) break;
  }
  if (unknown != nullptr) *unknown = number == LX_CALENDAR_COUNT;
  return number < LX_CALENDAR_COUNT ? number : 0;
}
