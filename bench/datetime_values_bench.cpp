/*
 * Times zone lookups and arithmetic on timestamps and intervals against cctz. Samples pair each
 * moment and span in our types with the same ones in cctz's, and each step is handed a sample and
 * its neighbour, so that subtraction has two values. Zones and region ids are found before the
 * timing starts.
 */
#include <cctz/time_zone.h>
#include <tesselcore/datetime.h>
#include <tesselcore/interval.h>
#include <tesselcore/timezone.h>

#include <random>

#include "support/compare.h"
#include "support/zones.h"

namespace tessel::bench {
namespace {

constexpr size_t kSamples = 4096;

// One moment from 1970 to 2037 and one span, in each form that the contenders take.
struct Sample {
  cctz::time_point<cctz::seconds> instant;
  cctz::civil_second civil;
  LdiDate value;
  int64_t seconds;
  LdiInter interval;
};

std::vector<Sample> make_samples() {
  std::mt19937 random(1);
  std::vector<Sample> samples(kSamples);
  for (Sample& sample : samples) {
    // Half of a 32-bit draw stays below 2^31 seconds after 1970.
    sample.instant += cctz::seconds(random() / 2);
    // The UTC reading is kept for cctz and also supplies the fields of our value, so both describe
    // the same moment.
    const cctz::civil_second time = sample.civil =
        cctz::convert(sample.instant, cctz::utc_time_zone());
    LdiDateConstruct(&sample.value, time.year(), time.month(), time.day(), time.hour(),
                     time.minute(), time.second(), 0, 9, LDI_TIMESTAMP, 0, 0, nullptr, nullptr);
    // Less than 400 days, or 34560000 seconds.
    sample.seconds = random() % (400 * 86400);
    // Built from seconds alone, then converted in place to days through seconds: 100000 seconds
    // are 1 day, 3 hours, 46 minutes and 40 seconds.
    LdiInterConstruct(&sample.interval, 0, 0, 0, 0, 0, sample.seconds, 0, 9, 9, LDI_SECOND);
    LdiInterInterConvert(&sample.interval, &sample.interval, LDI_DAY_TO_SECOND);
  }
  return samples;
}

// Makes a step that takes the samples in turn, each with its neighbour.
template <typename Step>
auto each(Step step) {
  // Each type of step has its own static copy, as this is a template; the fixed seed makes the
  // copies equal. Being static, it keeps the captured pointer valid.
  static const std::vector<Sample> samples = make_samples();
  return [step, first = samples.data(), next = size_t{0}]() mutable {
    ++next;
    // Starts with samples 1 and 2. The remainder wraps the neighbour as well, so 4095 is paired
    // with 0.
    return step(first[next % kSamples], first[(next + 1) % kSamples]);
  };
}

void compare_lookups(const std::string& name) {
  const ltzfile* zones = test::installed_zones();
  const ub2 id = test::region_id(name);
  cctz::time_zone zone;
  cctz::load_time_zone(name, &zone);
  // Looks up the offset for a moment in UTC: ours from the fields, cctz from the instant.
  compare("ltzGet1 " + name, "cctz lookup", 1, each([=](const Sample& sample, const Sample&) {
            sb4 offset;
            ub1 daylight;
            ltzGet1(nullptr, nullptr, zones, id, &sample.value, &offset, nullptr, 0, &daylight);
            return offset;
          }),
          each([=](const Sample& sample, const Sample&) {
            return zone.lookup(sample.instant).offset;
          }));
  // Now the same fields are read as local time, which a change of the clocks can make ambiguous or
  // skip. For cctz, pre is the offset in force before such a change, and the sole one at other
  // times.
  compare("ltzGetLocal " + name, "cctz lookup", 1, each([=](const Sample& sample, const Sample&) {
            sb4 offset = 0;
            ub1 ambiguous;
            ltzGetLocal(nullptr, nullptr, zones, id, &sample.value, &offset, nullptr, 0, nullptr,
                        &ambiguous);
            return offset;
          }),
          each([=](const Sample& sample, const Sample&) { return zone.lookup(sample.civil).pre; }));
}

}  // namespace

void add_comparisons() {
  // New York changes its clocks twice a year, while Tokyo has had no change within the years
  // sampled.
  compare_lookups("America/New_York");
  compare_lookups("Asia/Tokyo");
  // sample.seconds is the length of sample.interval, so both sides add the same span.
  compare("timestamp + interval", "cctz civil_second", 2,
          each([](const Sample& sample, const Sample&) {
            LdiDate sum;
            LdiDateInterAddTZISO(&sample.value, &sample.interval, &sum, nullptr);
            return sum;
          }),
          each([](const Sample& sample, const Sample&) { return sample.civil + sample.seconds; }));
  // Neighbours are random moments in no order, so the difference may be negative.
  compare("timestamp - timestamp", "cctz civil_second", 2,
          each([](const Sample& a, const Sample& b) {
            LdiInter difference;
            LdiDateDateSubtract(nullptr, nullptr, &a.value, &b.value, &difference,
                                LDI_DAY_TO_SECOND, nullptr);
            return difference.seconds;
          }),
          each([](const Sample& a, const Sample& b) { return a.civil - b.civil; }));
}

}  // namespace tessel::bench
