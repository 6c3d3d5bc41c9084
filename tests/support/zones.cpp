/*
 * Turns words into date-time values and intervals and back, field by field as they are stored.
 * datetime_of takes the first word as the type and hands the others to read_word, which tells from
 * the look of a word which fields it fills; zone_of and period build on it. Region names and ids
 * are translated with the one zone image that installed_zones loads at its first call and keeps.
 */
#include "support/zones.h"

#include <tesselcore/timezone_file.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <sstream>
#include <stdexcept>

namespace tessel::test {
namespace {

// The position of a name is the number of its type in LdiDate, for reading and printing alike, so
// the order has to match the library's constants.
const std::vector<std::string> kValueTypes = {"NONE",   "DATE", "TIME",   "TS",
                                              "TIMETZ", "TSTZ", "STORED", "LTZ"};

struct IntervalType {
  std::string name;
  int first;  // positions among the five fields
  int last;
};
// Indexed by the type of an LdiInter. YEAR and MONTH use the same two fields as DAY and HOUR, so
// years are held in `days` and months in `hours`. SECOND runs to 4 to take in the nanoseconds.
// NONE ends before it begins, which leaves the loops over it empty.
const std::vector<IntervalType> kIntervalTypes = {
    {"NONE", 0, -1},          {"YEAR", 0, 0},
    {"MONTH", 1, 1},          {"DAY", 0, 0},
    {"HOUR", 1, 1},           {"MINUTE", 2, 2},
    {"SECOND", 3, 4},         {"YEAR_TO_MONTH", 0, 1},
    {"DAY_TO_HOUR", 0, 1},    {"DAY_TO_MINUTE", 0, 2},
    {"DAY_TO_SECOND", 0, 4},  {"HOUR_TO_MINUTE", 1, 2},
    {"HOUR_TO_SECOND", 1, 4}, {"MINUTE_TO_SECOND", 2, 4}};
constexpr sb4 LdiInter::*kIntervalFields[] = {&LdiInter::days, &LdiInter::hours, &LdiInter::minutes,
                                              &LdiInter::seconds, &LdiInter::nanoseconds};

template <typename... Arguments>
std::string printed(const char* format, Arguments... arguments) {
  char text[64];
  std::snprintf(text, sizeof text, format, arguments...);
  return text;
}

void read_word(const std::string& word, LdiDate& value) {
  const bool has_colon = word.find(':') != std::string::npos;
  if (has_colon && (word[0] == '+' || word[0] == '-')) {
    // The sign goes to both parts: "-04:30" is stored as -4 and -30, and "-00:30" keeps its sign
    // in the minutes.
    const int sign = word[0] == '-' ? -1 : 1;
    value.zone_hour = static_cast<sb1>(sign * std::stoi(word.substr(1)));
    value.zone_minute = static_cast<sb1>(sign * std::stoi(word.substr(word.find(':') + 1)));
  } else if (has_colon) {
    char digits[10] = "";
    std::sscanf(word.c_str(), "%hhu:%hhu:%hhu.%9s", &value.hour, &value.minute, &value.second,
                digits);
    // The digits are filled up to nine: "5" becomes 500000000, and no fraction gives 0.
    value.nanoseconds = std::stoul((digits + std::string(9, '0')).substr(0, 9));
  } else if (std::sscanf(word.c_str(), "%hd-%hhu-%hhu", &value.year, &value.month, &value.day) <
             3) {
    value.region = word[0] == '#' ? std::stoi(word.substr(1)) : region_id(word);
  }
}

std::string zone_text(const LdiDate& value) {
  const bool negative = value.zone_hour < 0 || value.zone_minute < 0;
  const std::string offset = printed(" %c%02d:%02d", negative ? '-' : '+',
                                     std::abs(value.zone_hour), std::abs(value.zone_minute));
  if (value.region == 0) return offset;
  char name[64];
  const bool named = ltzName(nullptr, nullptr, installed_zones(), value.region, name, 64) == LTZ_OK;
  return offset + " " + (named ? name : "#" + std::to_string(value.region));
}

}  // namespace

const ltzfile* installed_zones() {
  // The first call yields the size of the buffer that the second fills. A throw leaves the static
  // unset, so the next call tries again.
  static const std::string image = [] {
    ub4 size = 0;
    std::string bytes(ldigtzd(&size) == 0 ? size : 0, '\0');
    if (ldirtzd(bytes.data(), &size) != 0) throw std::runtime_error("no time-zone file");
    return bytes;
  }();
  return reinterpret_cast<const ltzfile*>(image.data());
}

ub2 region_id(std::string_view name) {
  std::string text(name);
  ub2 id;
  if (ltzID(nullptr, nullptr, installed_zones(), text.data(), &id) != LTZ_OK) {
    throw std::runtime_error("no time zone " + text);
  }
  return id;
}

LdiDate datetime_of(std::string_view text) {
  std::istringstream words{std::string(text)};
  std::string word;
  words >> word;
  LdiDate value{};
  value.type = std::find(kValueTypes.begin(), kValueTypes.end(), word) - kValueTypes.begin();
  while (words >> word) read_word(word, value);
  return value;
}

std::string text_of(const LdiDate& value) {
  std::string text = kValueTypes.at(value.type);
  if (value.type != LDI_TIME && value.type != LDI_TIME_TZ) {
    text += printed(" %d-%02d-%02d", value.year, value.month, value.day);
  }
  if (value.type == LDI_DATE) return text;
  text += printed(" %02d:%02d:%02d", value.hour, value.minute, value.second);
  const std::string fraction = printed(".%09u", value.nanoseconds);
  // 500000000 is printed as ".500000000" and cut to ".5".
  if (value.nanoseconds != 0) text += fraction.substr(0, fraction.find_last_not_of('0') + 1);
  return value.type >= LDI_TIME_TZ ? text + zone_text(value) : text;
}

LdiTZInter zone_of(std::string_view text) {
  // LTZ just gives the reader a type word; the offset and the region are all that is taken from
  // the value.
  const LdiDate value = datetime_of("LTZ " + std::string(text));
  return {{0}, {value.zone_hour}, value.zone_minute, 0, 0, LDI_DAY_TO_SECOND, value.region};
}

LdiInter interval_of(std::string_view text) {
  std::istringstream words{std::string(text)};
  std::string name;
  words >> name;
  // The search below starts at type 0, and at() throws std::out_of_range for an unknown name.
  LdiInter value{};
  while (kIntervalTypes.at(value.type).name != name) ++value.type;
  const IntervalType& type = kIntervalTypes[value.type];
  for (int field = type.first; field <= type.last; ++field) words >> value.*kIntervalFields[field];
  return value;
}

std::string text_of(const LdiInter& value) {
  const IntervalType& type = kIntervalTypes.at(value.type);
  std::string text = type.name;
  for (int field = type.first; field <= type.last; ++field) {
    text += printed(" %d", value.*kIntervalFields[field]);
  }
  return text;
}

datagen::ZonePeriod period(std::string_view start, int offset_minutes, std::string abbreviation,
                           bool daylight) {
  const LdiDate time = datetime_of("TS " + std::string(start));
  // std::tm counts months from 0 and years from 1900, so 2007-03-11 is 107, 2 and 11.
  std::tm fields{time.second, time.minute, time.hour, time.day, time.month - 1, time.year - 1900};
  return {start.empty() ? datagen::kDawnOfTime : timegm(&fields), offset_minutes * 60, daylight,
          std::move(abbreviation)};
}

}  // namespace tessel::test
