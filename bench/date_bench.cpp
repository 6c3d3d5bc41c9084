#include <cctz/time_zone.h>

#include <ctime>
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

std::vector<Sample> make_samples(const char* directives) {
  std::mt19937 random(1);
  std::vector<Sample> samples(kSamples);
  for (Sample& sample : samples) {
    const std::time_t time = random();
    gmtime_r(&time, &sample.fields);
    char text[64];
    sample.date = test::date_of({text, std::strftime(text, sizeof text, "%F %T", &sample.fields)});
    sample.text.assign(text, std::strftime(text, sizeof text, directives, &sample.fields));
  }
  return samples;
}

void compare_model(const std::string& model_text, const char* directives) {
  static test::DateContext dates("AMERICAN_AMERICA.AL32UTF8");
  static ldxx_parse_context* const names = ldxx_parse_context_init(dates.context());
  const test::Model model = dates.for_parsing(model_text);
  // Makes a step that takes the samples in turn.
  const auto each = [samples = make_samples(directives)](auto step) {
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
  compare("ldxdtsu " + model_text, "ldxdts", 3, each([model](const Sample& sample) {
            lxuchar text[64];
            return ldxdtsu(dates.context(), text, 64, &sample.date, model.data());
          }),
          each([model](const Sample& sample) {
            char text[64];
            return ldxdts(dates.context(), text, sizeof text, &sample.date, model.data());
          }));
  compare("ldxstd1 " + model_text, "strptime", 2, each([model](const Sample& sample) {
            ldxdate date;
            ub1 path;
            ldxstd1(dates.context(), names, &date, &dates.reference, sample.text.data(),
                    sample.text.size(), model.data(), &path);
            return date.second;
          }),
          each([directives](const Sample& sample) {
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

}  // namespace

void add_comparisons() { compare_model("YYYY-MM-DD HH24:MI:SS", "%Y-%m-%d %H:%M:%S"); }

}  // namespace tessel::bench
