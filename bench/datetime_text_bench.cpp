/*
 * Times printing and parsing of timestamps that carry a region's name, against cctz. Random
 * moments are prepared in advance as our value, a cctz time point and two texts, and each step
 * takes the next one. Handles, model, zones and directives are static, so that the steps reach
 * them without captures and they outlast add_comparisons.
 */
#include <cctz/time_zone.h>

#include <random>

#include "support/compare.h"
#include "support/datetime_texts.h"

namespace tessel::bench {
namespace {

constexpr size_t kSamples = 1024;
constexpr char kRegion[] = "America/New_York";

// One moment in each form that the contenders take. cctz is given its zone, where our text names
// it.
struct Sample {
  LdiDate value;
  cctz::time_point<std::chrono::microseconds> time;
  std::string local_text;
  std::string text;
};

std::vector<Sample> make_samples(const cctz::time_zone& zone) {
  std::mt19937 random(1);
  std::vector<Sample> samples(kSamples);
  for (Sample& sample : samples) {
    // A new time point stands at the epoch. Halving a 32-bit draw keeps the seconds below 2^31, so
    // the moments end in January 2038; the remainder adds up to 999999 microseconds.
    sample.time +=
        std::chrono::seconds(random() / 2) + std::chrono::microseconds(random() % 1000000);
    // The value is built from UTC fields followed by the region, while both texts below show the
    // local time in New York, four or five hours behind. The trailing space separates the region.
    const std::string utc = cctz::format("%F %H:%M:%E6S ", sample.time, cctz::utc_time_zone());
    sample.value = test::stored(LDI_TIMESTAMP_TZ, utc + kRegion);
    sample.local_text = cctz::format("%F %H:%M:%E6S", sample.time, zone);
    sample.text = sample.local_text + " " + kRegion;
  }
  return samples;
}

}  // namespace

void add_comparisons() {
  static test::DateTimeTexts texts("AMERICAN_AMERICA.AL32UTF8");
  static const test::Model model = texts.for_printing("YYYY-MM-DD HH24:MI:SS.FF TZR");
  static const ltzfile* const zones = test::installed_zones();
  static const std::string directives = "%Y-%m-%d %H:%M:%E6S";
  static cctz::time_zone zone;
  // Must come before make_samples, which formats the local texts in this zone.
  cctz::load_time_zone(kRegion, &zone);
  // Makes a step that takes the samples in turn.
  const auto each = [samples = make_samples(zone)](auto step) {
    // Samples are copied into each step with a counter of its own, so contenders meet the same
    // moments in the same order.
    return [samples, step, next = size_t{0}]() mutable { return step(samples[next++ % kSamples]); };
  };

  // Six digits of fraction match %E6S on the other side. There the region's name is plain text in
  // the format, while ours prints it for TZR.
  compare("LdiDateToString", "cctz::format", 1, each([](const Sample& sample) {
            char text[64];
            ub4 length;
            return LdiDateToString(texts.handle(), texts.glo(), &sample.value, 6, model.data(),
                                   text, sizeof text, &length, nullptr, nullptr, zones);
          }),
          each([with_name = directives + " " + kRegion](const Sample& sample) {
            return cctz::format(with_name, sample.time, zone);
          }));
  // The peer is our own byte version. Room is 64 units here and sizeof text there.
  compare("LdiDateToStringU", "LdiDateToString", 3, each([](const Sample& sample) {
            lxuchar text[64];
            ub4 length;
            return LdiDateToStringU(texts.handle(), &sample.value, 6, model.data(), text, 64,
                                    &length, nullptr, nullptr, zones);
          }),
          each([](const Sample& sample) {
            char text[64];
            ub4 length;
            return LdiDateToString(texts.handle(), texts.glo(), &sample.value, 6, model.data(),
                                   text, sizeof text, &length, nullptr, nullptr, zones);
          }));

  // Parses the text without the region and is given the zone directly. Both comparisons below take
  // a copy, each with its own counter.
  const auto peer_parse = each([](const Sample& sample) {
    cctz::time_point<std::chrono::microseconds> time;
    return cctz::parse(directives, sample.local_text, zone, &time);
  });
  // The whole text goes in, region included, so finding the zone by its name is part of the time.
  compare("LdiDateFromString1", "cctz::parse", 1,
          each([context = texts.context()](const Sample& sample) {
            LdiDate value;
            ub1 route;
            return LdiDateFromString1(texts.handle(), texts.glo(), context, 0, sample.text.data(),
                                      sample.text.size(), model.data(), LDI_TIMESTAMP_TZ, nullptr,
                                      nullptr, &value, nullptr, zones, &route);
          }),
          peer_parse);
  // The same texts as above, but no model is passed.
  compare("LdiDateFromLiteral", "cctz::parse", 1, each([](const Sample& sample) {
            LdiDate value;
            return LdiDateFromLiteral(texts.handle(), texts.glo(), 0, sample.text.data(),
                                      sample.text.size(), LDI_TIMESTAMP_TZ, &value, zones);
          }),
          peer_parse);
}

}  // namespace tessel::bench
