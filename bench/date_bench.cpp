/*
 * Times printing and parsing of dates by format models against strftime, strptime and cctz::parse.
 * One group of comparisons steps through random moments, prepared in each contender's form so that
 * the preparation is not timed. The other prints and parses one fixed day in several locales,
 * character sets and calendars. Contexts are static or kept by open_dates, because the timed
 * closures refer to them after the function that made them has returned.
 */
#include <cctz/time_zone.h>

#include <ctime>
#include <memory>
#include <random>

#include "support/compare.h"
#include "support/dates.h"

namespace tessel::bench {
namespace {

constexpr size_t kSamples = 1024;

// One moment in each form that the contenders take.
struct Sample {
  ldxdate date;
  std::tm fields;
  std::string text;
};

// The fixed seed gives the same moments for each call and run. A draw has 32 bits, so they range
// from 1970 to February 2106.
std::vector<Sample> make_samples(const char* directives) {
  std::mt19937 random(1);
  std::vector<Sample> samples(kSamples);
  for (Sample& sample : samples) {
    const std::time_t time = random();
    gmtime_r(&time, &sample.fields);
    char text[64];
    // The buffer serves twice: first for a fixed form from which the date is read, then for the
    // form under test. In both statements strftime fills it before the call that reads it begins.
    sample.date = test::date_of({text, std::strftime(text, sizeof text, "%F %T", &sample.fields)});
    sample.text.assign(text, std::strftime(text, sizeof text, directives, &sample.fields));
  }
  return samples;
}

void compare_model(const std::string& model_text, const char* directives) {
  // Static, so the steps below use it without a capture and later calls share it. names is made
  // from its context and therefore comes second.
  static test::DateContext dates("AMERICAN_AMERICA.AL32UTF8");
  static ldxx_parse_context* const names = ldxx_parse_context_init(dates.context());
  const test::Model model = dates.for_parsing(model_text);
  // Makes a step that takes the samples in turn.
  const auto each = [samples = make_samples(directives)](auto step) {
    // Each step owns a copy of the samples and its own counter, so both contenders begin at sample
    // 0 and return to it after 1023.
    return [samples, step, next = size_t{0}]() mutable { return step(samples[next++ % kSamples]); };
  };

  compare("ldxdts " + model_text, "strftime", 2, each([model](const Sample& sample) {
            char text[64];
            return ldxdts(dates.context(), text, sizeof text, &sample.date, model.data());
          }),
          each([directives](const Sample& sample) {
            char text[64];
            return std::strftime(text, sizeof text, directives, &sample.fields);
          }));
  // The peer is our own byte version with the same model. Room is given here as 64 units, there as
  // bytes.
  compare("ldxdtsu " + model_text, "ldxdts", 3, each([model](const Sample& sample) {
            lxuchar text[64];
            return ldxdtsu(dates.context(), text, 64, &sample.date, model.data());
          }),
          each([model](const Sample& sample) {
            char text[64];
            return ldxdts(dates.context(), text, sizeof text, &sample.date, model.data());
          }));
  // Unlike ldxstd below, this call is also given the parse context made once above.
  compare("ldxstd1 " + model_text, "strptime", 2, each([model](const Sample& sample) {
            ldxdate date;
            ub1 path;
            ldxstd1(dates.context(), names, &date, &dates.reference, sample.text.data(),
                    sample.text.size(), model.data(), &path);
            return date.second;
          }),
          each([directives](const Sample& sample) {
            // Zeroed first, as strptime sets only the fields its directives name.
            std::tm fields{};
            return strptime(sample.text.c_str(), directives, &fields);
          }));
  compare(
      "ldxstd " + model_text, "cctz::parse", 1, each([model](const Sample& sample) {
        ldxdate date;
        ldxstd(dates.context(), &date, &dates.reference, sample.text.data(), sample.text.size(),
               model.data());
        return date.second;
      }),
      each([format = std::string(directives), utc = cctz::utc_time_zone()](const Sample& sample) {
        cctz::time_point<cctz::seconds> time;
        return cctz::parse(format, sample.text, utc, &time);
      }));
}

// Its contexts and their models live until the comparisons have run.
test::DateContext* open_dates(const std::string& locale, const char* calendar = "") {
  // Growing the vector moves the unique pointers but not the contexts, so pointers returned
  // earlier stay valid.
  static std::vector<std::unique_ptr<test::DateContext>> opened;
  return opened.emplace_back(std::make_unique<test::DateContext>(locale, calendar)).get();
}

constexpr ldxdate kDate = {2024, 7, 15};

// The model is compiled when the closure is made, so only the printing is timed. The context must
// outlive the closure, which open_dates sees to.
auto print_by(test::DateContext* dates, const char* model) {
  return [dates, model = dates->for_parsing(model)] {
    char text[200];
    return ldxdts(dates->context(), text, sizeof text, &kDate, model.data());
  };
}

// Its own names, beside a peer that has the English ones.
void compare_names(const std::string& locale) {
  static constexpr char kModel[] = "DY, DD MONTH YYYY";
  static constexpr char kDirectives[] = "%a, %d %B %Y";
  // The same day as kDate: tm_mon counts from 0, so 6 is July, tm_year counts from 1900, so 124 is
  // 2024, and weekday 1 is Monday.
  static const std::tm fields = {.tm_mday = 15, .tm_mon = 6, .tm_year = 124, .tm_wday = 1};
  test::DateContext* dates = open_dates(locale);
  compare("ldxdts " + locale, "strftime", 3, print_by(dates, kModel), [] {
    char text[200];
    return std::strftime(text, sizeof text, kDirectives, &fields);
  });
  // The text to parse is printed with the same model in the same context, so its names are in the
  // locale's own language and its bytes in the locale's charset.
  const std::string text = dates->encode(dates->print(kDate, kModel));
  compare(
      "ldxstd " + locale, "strptime", 2,
      [dates, text, model = dates->for_parsing(kModel)] {
        ldxdate date;
        ldxstd(dates->context(), &date, &dates->reference, text.data(), text.size(), model.data());
        return date.day;
      },
      [] {
        std::tm parsed{};
        return strptime("Mon, 15 July 2024", kDirectives, &parsed);
      });
}

}  // namespace

void add_comparisons() {
  compare_model("YYYY-MM-DD HH24:MI:SS", "%Y-%m-%d %H:%M:%S");
  test::DateContext* german = open_dates("GERMAN_GERMANY.AL16UTF16");
  compare(
      "ldxdtsu, default format", "ldxdts", 3,
      [german] {
        lxuchar text[64];
        // With no model given the context's default format applies; the peer names its format,
        // DD.MM.RR.
        return ldxdtsu(german->context(), text, 64, &kDate, nullptr);
      },
      print_by(open_dates("GERMAN_GERMANY.AL32UTF8"), "DD.MM.RR"));
  compare_names("FRENCH_FRANCE.ISO-8859-15");
  compare_names("RUSSIAN_RUSSIA.AL32UTF8");
  // Both sides share the locale, the model and the day, so the calendar is what differs.
  compare("ldxdts, Thai Buddha", "Gregorian", 2,
          print_by(open_dates("THAI_THAILAND.AL32UTF8", "Thai Buddha"), "YYYY-MM-DD"),
          print_by(open_dates("THAI_THAILAND.AL32UTF8"), "YYYY-MM-DD"));
}

}  // namespace tessel::bench
