// Every element, of DATE and of the date-time types, in every language, calendar and kind of set:
// it prints within the size that was promised, reads back, and is the same text in UTF-16.
#include <tesselcore/calendar.h>

#include "sets.h"

namespace tessel::test {
namespace {

// One format element to try. Printing uses the model alone; reading back uses the model with rest
// appended, for example "MONTH/DD/SSSSS".
struct Element {
  std::string model;
  // What else a text needs to give the whole value; the reference gives year, month and era. Null
  // for an element that is only printed.
  const char* rest = nullptr;
};

// Rest completes what the element leaves open. AM needs the 12-hour HH with minutes and seconds,
// as SSSSS would settle the time without it, and BC needs a year to apply to.
const std::vector<Element> kWords = {{"MONTH", "/DD/SSSSS"},
                                     {"fmMonth", "/DD/SSSSS"},
                                     {"MON", "/DD/SSSSS"},
                                     {"mon", "/DD/SSSSS"},
                                     {"DAY", "/DD/SSSSS"},
                                     {"fmday", "/DD/SSSSS"},
                                     {"Dy", "/DD/SSSSS"},
                                     {"RM", "/DD/SSSSS"},
                                     {"fmRm", "/DD/SSSSS"},
                                     {"AM", "/DD/HH/MI/SS"},
                                     {"p.m.", "/DD/HH/MI/SS"},
                                     {"BC", "/YYYY/DD/SSSSS"},
                                     {"A.D.", "/YYYY/DD/SSSSS"},
                                     {"YEAR"},
                                     {"Syear"},
                                     {"DDSPTH"},
                                     {"DdSp"}};

// These are added only for calendars that have eras.
const std::vector<Element> kEras = {{"E", "/YYYY/DD/SSSSS"}, {"EE", "/YYYY/DD/SSSSS"}};

// Each with and without fill, and in words.
std::vector<Element> numbers() {
  const Element plain[] = {{"CC"},
                           {"SCC"},
                           {"I"},
                           {"IY"},
                           {"IYY"},
                           {"IYYY"},
                           {"Q"},
                           {"IW"},
                           {"WW"},
                           {"W"},
                           {"Y", "/DD/SSSSS"},
                           {"YY", "/DD/SSSSS"},
                           {"YYY", "/DD/SSSSS"},
                           {"YYYY", "/DD/SSSSS"},
                           {"Y,YYY", "/DD/SSSSS"},
                           {"SYYYY", "/DD/SSSSS"},
                           {"SY,YYY", "/DD/SSSSS"},
                           {"NYYYY", "/DD/SSSSS"},
                           {"RR", "/DD/SSSSS"},
                           {"RRRR", "/DD/SSSSS"},
                           {"MM", "/DD/SSSSS"},
                           {"D", "/DD/SSSSS"},
                           {"DD", "/SSSSS"},
                           {"DDD", "/SSSSS"},
                           {"J", "/SSSSS"},
                           {"J", "/YYYY/MM/DD/SSSSS"},
                           {"HH24", "/DD/MI/SS"},
                           {"HH", "/AM/DD/MI/SS"},
                           {"MI", "/DD/HH24/SS"},
                           {"SS", "/DD/HH24/MI"},
                           {"SSSSS", "/DD"}};
  std::vector<Element> all;
  // Every entry gives the plain form and the fm form, both read back where rest is set, and forms
  // with TH, THSP and SP that are only printed. "DD" becomes DD, fmDD, fmDDTH, DDTHSP and DDSP.
  for (const auto& [model, rest] : plain) {
    all.insert(all.end(), {{model, rest}, {"fm" + model, rest}, {"fm" + model + "TH"}});
    all.push_back({model + "THSP"});
    if (model != "D") all.push_back({model + "SP"});  // that would begin with the element DS
  }
  return all;
}

// Every month of every calendar, every weekday and both halves of the day.
std::vector<ldxdate> days_of_a_year() {
  std::vector<ldxdate> dates = {date_of("2024-09-08 21:36:17")};  // the short Ethiopian month
  // A step of 29 days moves the weekday on by one, so seven steps meet all seven, and it is no
  // longer than a month of 29 days, so no such month is stepped over. The time grows by 6443
  // seconds a step: step 6 is 10:44:18, step 7 is 12:31:41, and step 12 is still within the day.
  for (sb4 step = 0; step < 13; ++step) {
    const ldxdays days = {2460350 + 29 * step, 6443 * step};
    ldxdfd(nullptr, &days, &dates.emplace_back());
  }
  return dates;
}

// The longest numbers. Years before 1 and beyond 9999 have elements of their own to read them, or
// none, so these are only measured.
std::vector<ldxdate> extreme_days() {
  return {date_of("9999-12-31 23:59:59"), date_of("7777-11-27 21:36:17"), date_of("-3777-03-27"),
          date_of("1900-01-01"),          date_of("1920-01-01"),          date_of("1930-01-01")};
}

// The two families behind one set of calls. Texts are in UTF-8.
struct DateFamily : DateContext {
  using DateContext::DateContext;

  size_t promise(const std::string& model) {
    return ldxmxsz(context(), for_printing(model).data());
  }
  // The default size leaves ample room, so a text printed with it serves as the measure for one
  // printed into the promised size.
  std::string text(const ldxdate& date, const std::string& model, size_t size = 1000) {
    return print(date, model, size);
  }
  std::string read_back(const ldxdate& date, const std::string& model) {
    // The reference is set before parsing, because the model leaves the month or the year open for
    // many elements and the parser takes them from there.
    reference = date;
    return parse(print(date, model), model);
  }
  std::u16string units(const ldxdate& date, const std::string& model) {
    // Each char becomes one UTF-16 unit, which is right only for ASCII models such as those in the
    // tables here.
    const std::u16string wide(model.begin(), model.end());
    ldxfmt compiled[255];
    lxuchar out[255];
    // Stays 0 if compiling or printing fails, so the text is empty and the comparison in Subject
    // fails.
    ub4 length = 0;
    error_of([&] {
      ldxstou(context(), units_of(wide), static_cast<ub1>(wide.size()), compiled, sizeof compiled);
      length = ldxdtsu(context(), out, std::size(out), &date, compiled);
    });
    return wide_text(out, length);
  }
};

struct TimestampFamily : DateTimeTexts {
  using DateTimeTexts::DateTimeTexts;

  // Goes through the text of the date, so that both families start from the same moment.
  static LdiDate value_of(const ldxdate& date) { return stored(LDI_TIMESTAMP, date_text(date)); }

  size_t promise(const std::string& model) {
    // Stays 0 if LdiMaxSize fails, and printing into no room then shows up as a difference.
    sb4 size = 0;
    LdiMaxSize(handle(), glo(), for_printing(model).data(), 0, nullptr, &size);
    return size;
  }
  std::string text(const ldxdate& date, const std::string& model, size_t size = 1000) {
    return print(value_of(date), model, size);
  }
  std::string read_back(const ldxdate& date, const std::string& model) {
    reference = value_of(date);
    const std::string printed = text(date, model);
    const std::string general = parse(printed, model, LDI_TIMESTAMP);
    // The fast parser has to agree with the general one, on errors as well as on values.
    EXPECT_EQ(parse_fast(printed, model, LDI_TIMESTAMP), general) << printed;
    // An error is passed on as it stands. A value is brought back to the text of a DATE, since
    // Subject compares both families with date_text.
    return general.starts_with("error") ? general : date_text(date_of(general));
  }
  std::u16string units(const ldxdate& date, const std::string& model) {
    const LdiDate value = value_of(date);
    lxuchar out[255];
    ub4 length = 0;
    LdiDateToStringU(handle(), &value, 0, for_printing(model).data(), out, std::size(out), &length,
                     nullptr, nullptr, nullptr);
    return wide_text(out, length);
  }
};

// Each unit is split with its high byte first, the order of AL16UTF16, whatever the byte order of
// the machine. The bytes are then decoded like any other text.
std::string utf8_of(const std::u16string& units) {
  static const Locale big_endian(".AL16UTF16");
  std::string bytes;
  for (const char16_t unit : units)
    bytes += {static_cast<char>(unit >> 8), static_cast<char>(unit)};
  return big_endian.decode(bytes);
}

std::string without_blanks(std::string text) {
  std::erase(text, ' ');
  return text;
}

// Runs the checks for one language, set and calendar. It keeps a second family in UTF-8 with the
// same language and calendar, which shows what a text would be if the set had all its letters.
template <typename Family>
class Subject {
 public:
  // With an empty set the locale is the bare language name.
  Subject(const std::string& language, const std::string& set, const std::string& calendar = {})
      : in_set_(language + set, calendar),
        in_utf8_(language + ".AL32UTF8", calendar),
        name_(language + set + " " + calendar + ": ") {}

  void expect_sizes(const std::vector<Element>& elements, const std::vector<ldxdate>& dates) {
    for (const Element& element : elements) {
      // The size is asked for once per model and must do for all the dates. If it were too small
      // for one of them, the text printed into it would differ from the text printed with ample
      // room.
      const size_t size = in_set_.promise(element.model);
      for (const ldxdate& date : dates) {
        EXPECT_EQ(in_set_.text(date, element.model, size), in_set_.text(date, element.model))
            << name_ << element.model << " in " << size;
      }
    }
  }

  void expect_round_trips(const std::vector<Element>& elements, const std::vector<ldxdate>& dates) {
    for (const auto& [model, rest] : elements) {
      for (const ldxdate& date : dates) {
        const std::string text = in_set_.text(date, model);
        // A set that lacks a name's letters has printed others for them.
        if (without_blanks(text) != without_blanks(in_utf8_.text(date, model))) continue;
        if (rest != nullptr) {
          // The text is printed anew with rest appended. The element alone, say a month name,
          // would lose the day and the time.
          EXPECT_EQ(in_set_.read_back(date, model + rest), date_text(date))
              << name_ << model << ": " << text;
        }
        // Compares addresses, so the UTF-16 form is checked for the first date of the list only,
        // once per element.
        if (&date != &dates.front()) continue;
        // Blanks fill up to columns, of which a letter may take one in this set and two in that.
        EXPECT_EQ(without_blanks(utf8_of(in_set_.units(date, model))), without_blanks(text))
            << name_ << model;
      }
    }
  }

 private:
  Family in_set_;
  Family in_utf8_;
  std::string name_;
};

// Runs the words in every language the library names, with the default calendar.
template <typename Family>
void check_languages(const std::string& set) {
  for (const std::string& language : all_names(LX_ITEM_LANGUAGE_NAME)) {
    Subject<Family> subject(language, set);
    subject.expect_sizes(kWords, days_of_a_year());
    subject.expect_round_trips(kWords, days_of_a_year());
    // The days of a year all lie after year 1, so this date makes the other era name and the minus
    // sign appear and be read.
    subject.expect_round_trips({{"BC", "/YYYY/DD/SSSSS"}, {"SY,YYY", "/DD/SSSSS"}},
                               {date_of("-1044-03-15")});
  }
}

template <typename Family>
void check_calendars(const std::string& set) {
  for (int number = 0; number < LX_CALENDAR_COUNT; ++number) {
    const lxecdesc& calendar = *lxetbn[number];
    // Turkish has capitals of its own, and the names of Japanese are measured in half columns.
    for (const std::string language : {"TURKISH", "JAPANESE"}) {
      Subject<Family> subject(language, set, calendar.name);
      // Numbers are tried in Turkish only; Japanese gets the words and, where the calendar has
      // them, the eras.
      std::vector<Element> elements = language == "TURKISH" ? numbers() : std::vector<Element>{};
      elements.insert(elements.end(), kWords.begin(), kWords.end());
      if (calendar.era_count != 0) elements.insert(elements.end(), kEras.begin(), kEras.end());
      subject.expect_sizes(elements, days_of_a_year());
      // Only the sizes are checked for these dates, so they are not passed to expect_round_trips.
      subject.expect_sizes(elements, extreme_days());
      subject.expect_round_trips(elements, days_of_a_year());
    }
  }
}

// The parameter is the suffix that selects the character set. Each of the six suffixes runs the
// four tests below, one for each family with languages and with calendars.
class EveryElement : public testing::TestWithParam<const char*> {};

TEST_P(EveryElement, OfDateInEveryLanguage) { check_languages<DateFamily>(GetParam()); }
TEST_P(EveryElement, OfDateInEveryCalendar) { check_calendars<DateFamily>(GetParam()); }
TEST_P(EveryElement, OfTimestampInEveryLanguage) { check_languages<TimestampFamily>(GetParam()); }
TEST_P(EveryElement, OfTimestampInEveryCalendar) { check_calendars<TimestampFamily>(GetParam()); }

// The first is each language's own.
INSTANTIATE_TEST_SUITE_P(Sets, EveryElement,
                         testing::Values("", ".AL32UTF8", ".UTFE", ".GB18030", ".IBM930",
                                         ".AL16UTF16"));

TEST(FixedTexts, TakeTheirCapitalsFromNoLanguage) {
  const LdiDate value = stored(LDI_TIMESTAMP_TZ, "2024-03-01 12:00:00 +03:00 Europe/Istanbul");
  for (const char* locale : {"TURKISH", "TURKISH.AL32UTF8"}) {
    // Turkish pairs i with a dotted capital, so its rules would turn iii and first into other
    // letters than III and FIRST. Roman numerals and spelled numbers must not follow them.
    EXPECT_EQ(DateTimeTexts(locale).print(value, "fmRM Rm DDSPTH Tzr"),
              "III Iii FIRST Europe/Istanbul");
    // The month is a Turkish name and keeps its dotted capital, while SIX in the same text is not
    // Turkish. The Persian month TIR below has the plain capital I.
    EXPECT_EQ(DateContext(locale).print(date_of("2024-04-06"), "fmMONTH DDSP"), "NİSAN SIX");
    EXPECT_EQ(DateContext(locale, "Persian").print(date_of("2024-07-01"), "fmMONTH"), "TIR");
  }
}

// Where other EBCDIC sets have the quote, IBM1026 has a letter of these texts.
TEST(QuotedTexts, EndAtTheQuoteOfTurkishEbcdic) {
  // MM prints as 03 only if the second quote is recognised as the end of the literal text;
  // otherwise it would remain part of that text.
  const std::string model = "DD\". gün \"MM";
  DateTimeTexts texts("TURKISH.IBM1026");
  EXPECT_EQ(texts.print(stored(LDI_DATE, "2024-03-01"), model), "01. gün 03");
  EXPECT_EQ(DateContext("TURKISH.IBM1026").print(date_of("2024-03-01"), model), "01. gün 03");
  char text[100];
  // Turns the compiled model back into text, which must have the quotes and the ü again once
  // decoded from IBM1026.
  EXPECT_EQ(LdiUnparse(texts.handle(), texts.glo(), texts.for_printing(model).data(), text, 100),
            0u);
  EXPECT_EQ(texts.decode(text), model);
}

TEST(TimeElements, PrintWithinTheirSizeAndReadBack) {
  in_every_kind_of_set([](DateTimeTexts& texts) {
    // The models with a bare FF need all nine digits, or .000000001 below would not survive the
    // round trip.
    texts.precision = 9;
    // Sevens make long number words, and the region has a long name. 02:00 UTC at -03:00 is 23:00
    // of the day before.
    const LdiDate longest = stored(
        LDI_TIMESTAMP_TZ, "2024-01-01 02:00:00.777777777 -03:00 America/Argentina/ComodRivadavia");
    for (const std::string element : {"HH25", "FF", "FF1", "FF2", "FF3", "FF4", "FF5", "FF6", "FF7",
                                      "FF8", "FF9", "TZH", "TZM", "TZR", "TZD", "X"}) {
      // TH, SP and SPTH go with numbers only, so the other elements are printed without them.
      const bool is_number = element.starts_with("FF") || element == "HH25" || element == "TZH";
      for (const char* suffix : {"", "TH", "SP", "SPTH"}) {
        const std::string model = element + (is_number ? suffix : "");
        sb4 size = 0;
        LdiMaxSize(texts.handle(), texts.glo(), texts.for_printing(model).data(), 0, nullptr,
                   &size);
        // As in Subject, a text printed into the promised size must equal the one printed with
        // ample room.
        EXPECT_EQ(texts.print(longest, model, size), texts.print(longest, model)) << model;
      }
    }
    // The fields are in UTC and the models print local time: 10:00 at -03:30 is printed as 06:30
    // and must be read back as 10:00. At -00:30 the hour is zero, so its sign must survive on its
    // own.
    for (const char* fields :
         {"10:00:00.5 -03:30", "10:00:00 -00:30", "10:00:00.000000001 +05:45"}) {
      // The last model has the minutes of the offset before the hours, so their sign is known only
      // when TZH has been read.
      for (const char* model : {"HH24:MI:SSXFF TZR", "HH25:MI:SS.FF9TZH:TZM", "TZM TZH SSSSS.FF"}) {
        const std::string text = texts.print(stored(LDI_TIME_TZ, fields), model);
        EXPECT_EQ(texts.parse(text, model, LDI_TIME_TZ), fields) << text;
        EXPECT_EQ(texts.parse_fast(text, model, LDI_TIME_TZ), fields) << text;
      }
    }
  });
}

}  // namespace
}  // namespace tessel::test
