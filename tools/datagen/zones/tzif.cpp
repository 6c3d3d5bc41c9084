/*
 * Turns a compiled zone file into a list of periods in order of time. The cursor moves strictly
 * forward: past the block with 32-bit times, through the block with 64-bit times, and then into
 * the footer, whose yearly rule is written out as further periods. Each reader leaves the cursor
 * where the next one has to begin, so the order of calls is the order of the file.
 */
#include "tzif.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/byte_order.h"
#include "date/calendar_kernel.h"
#include "support/failure.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

// A cursor over bytes that it does not own. Whatever consumes input goes through take, so the
// check for a file that ends early is in one place.
class Input {
 public:
  explicit Input(std::string_view bytes) : rest_(bytes) {}

  std::string_view take(size_t size) {
    if (size > rest_.size()) fail("the file is cut short");
    const std::string_view taken = rest_.substr(0, size);
    rest_.remove_prefix(size);
    return taken;
  }

  template <typename Predicate>
  std::string_view take_while(Predicate accepts) {
    return take(std::find_if_not(rest_.begin(), rest_.end(), accepts) - rest_.begin());
  }

  template <typename Number>
  Number big_endian() {
    return load_big<Number>(take(sizeof(Number)).data());
  }

  // At least one digit is needed, since parse_number fails on an empty text.
  int decimal() { return parse_number(take_while(ascii::is_digit)); }
  bool next_is(char c) const { return rest_.starts_with(c); }

  bool skip(char c) {
    if (!next_is(c)) return false;
    take(1);
    return true;
  }

  void expect(char c) {
    if (!skip(c)) fail("the recurring rule is not understood at " + std::string(rest_));
  }

 private:
  std::string_view rest_;
};

// The six counts in the order in which the header stores them.
struct Counts {
  uint32_t utc_indicators;
  uint32_t standard_indicators;
  uint32_t leap_seconds;
  uint32_t transitions;
  uint32_t types;
  uint32_t text_bytes;

  // What follows the texts.
  size_t trailer_size(size_t time_size) const {
    // A leap second is a time and a 4-byte correction; each indicator is one byte.
    return leap_seconds * (time_size + 4) + standard_indicators + utc_indicators;
  }
};

Counts read_header(Input& input) {
  const std::string_view head = input.take(20);
  if (!head.starts_with("TZif") || head[4] < '2') fail("it is no TZif file of version 2 or later");
  const auto count = [&] { return input.big_endian<uint32_t>(); };
  // Braces evaluate their elements from left to right, so the calls fill the fields in file order.
  return {count(), count(), count(), count(), count(), count()};
}

std::vector<ZonePeriod> read_listed_periods(Input& input) {
  constexpr size_t kTypeSize = 6;
  const Counts old = read_header(input);  // of the data with 32-bit times, which comes first
  // A transition takes 5 bytes here, a 4-byte time and a 1-byte type number. With 10 transitions,
  // 2 types, 8 bytes of text and no trailer, 50 + 12 + 8 = 70 bytes are passed over.
  input.take(old.transitions * 5 + old.types * kTypeSize + old.text_bytes + old.trailer_size(4));

  const Counts counts = read_header(input);
  // The times and their type numbers are parallel arrays, so the times get a cursor of their own.
  Input times(input.take(counts.transitions * sizeof(int64_t)));
  const std::string_view type_numbers = input.take(counts.transitions);
  const std::string_view types = input.take(counts.types * kTypeSize);
  const std::string_view texts = input.take(counts.text_bytes);
  input.take(counts.trailer_size(8));

  const auto period = [&](int64_t start, uint8_t number) {
    Input type(types.substr(number * kTypeSize));
    const auto offset = type.big_endian<int32_t>();
    const bool daylight = type.big_endian<uint8_t>() != 0;
    // The last byte of a type is an offset into the texts, which end in NULs.
    const std::string_view text = texts.substr(type.big_endian<uint8_t>());
    return ZonePeriod{start, offset, daylight, std::string(text.substr(0, text.find('\0')))};
  };
  // Type 0 holds before the first transition.
  std::vector<ZonePeriod> periods{period(kDawnOfTime, 0)};
  for (const char number : type_numbers) {
    const auto start = times.big_endian<int64_t>();
    // A transition at or before the dawn replaces all that came earlier and is moved to the dawn,
    // so the list still starts there with a single period.
    if (start <= kDawnOfTime) periods.clear();
    periods.push_back(period(std::max(start, kDawnOfTime), number));
  }
  return periods;
}

// The footer is a POSIX TZ text, such as "CET-1CEST,M3.5.0,M10.5.0/3".

std::string read_abbreviation(Input& input) {
  // Angle brackets enclose abbreviations that are not just letters, such as <+03>.
  if (!input.skip('<')) return std::string(input.take_while(ascii::is_letter));
  const std::string_view text = input.take_while([](char c) { return c != '>'; });
  input.expect('>');
  return std::string(text);
}

int32_t read_seconds(Input& input) {
  const bool negative = !input.skip('+') && input.skip('-');
  int32_t seconds = input.decimal() * 3600;
  if (input.skip(':')) seconds += input.decimal() * 60;
  if (input.skip(':')) seconds += input.decimal();
  // The sign covers the minutes and seconds too: -3:30 is -(10800 + 1800) = -12600.
  return negative ? -seconds : seconds;
}

struct YearlyChange {
  int month;
  int week;         // 5: the last of the month
  int weekday;      // 0: Sunday
  int32_t seconds;  // after that day's midnight, on the clock as it is before the change

  int64_t instant(int year, int32_t offset_before) const {
    const int32_t first = date::day_number({year, month, 1});
    // The 8 allows for date::weekday counting from 1. October 2025 starts on a Wednesday, 4, so
    // its first Sunday is 4 days on; week 5 adds 28, and the resulting 32 lies outside the month,
    // so it drops to 25, the 26th.
    int days = (weekday - date::weekday(first, date::kSunday) + 8) % 7 + 7 * (week - 1);
    if (days >= date::days_in_month(year, month)) days -= 7;
    return int64_t{first + days - date::kUnixEpochDay} * date::kSecondsPerDay + seconds -
           offset_before;
  }
};

YearlyChange read_change(Input& input) {
  const auto number_after = [&](char c) {
    input.expect(c);
    return input.decimal();
  };
  input.expect(',');
  return {number_after('M'), number_after('.'), number_after('.'),
          input.skip('/') ? read_seconds(input) : 2 * 3600};
}

void append_recurring_periods(Input& input, int last_year, std::vector<ZonePeriod>& periods) {
  input.expect('\n');
  if (input.next_is('\n')) return;
  ZonePeriod standard{.abbreviation = read_abbreviation(input)};
  // POSIX counts offsets west of UTC as positive, hence the change of sign: CET-1 is 3600 seconds
  // east.
  standard.offset = -read_seconds(input);
  if (input.next_is('\n')) return;
  ZonePeriod daylight{.daylight = true, .abbreviation = read_abbreviation(input)};
  // Without an offset of its own, daylight time is one hour ahead of standard time.
  daylight.offset = input.next_is(',') ? standard.offset + 3600 : -read_seconds(input);
  const YearlyChange to_daylight = read_change(input);
  const YearlyChange to_standard = read_change(input);

  const int64_t listed_until = periods.back().start;
  for (int year = 1970; year <= last_year; ++year) {
    // Each change is timed by the clock that it ends, so it takes the offset of the other period.
    daylight.start = to_daylight.instant(year, standard.offset);
    standard.start = to_standard.instant(year, daylight.offset);
    const bool daylight_first = daylight.start < standard.start;
    // South of the equator standard time comes first in a calendar year, and the periods must stay
    // in order of time.
    for (const bool is_daylight : {daylight_first, !daylight_first}) {
      const ZonePeriod& period = is_daylight ? daylight : standard;
      // The rule also yields years that the file has listed, which must not appear twice.
      if (period.start > listed_until) periods.push_back(period);
    }
  }
}

}  // namespace

std::vector<ZonePeriod> read_tzif(std::string_view file, int last_year) {
  Input input(file);
  std::vector<ZonePeriod> periods = read_listed_periods(input);
  append_recurring_periods(input, last_year, periods);
  return periods;
}

}  // namespace tessel::datagen
