/*
 * Turns the rows of eras.txt into one binary file for each calendar code. write_calendar_files
 * parses each row into a CalendarFileEra, groups the eras by code and closes each era when the
 * next one is read. A file is a head with the count of eras, followed by their records in the
 * order of the rows.
 */
#include "calendars.h"

#include <algorithm>
#include <chrono>
#include <map>

#include "charset/code_page.h"
#include "locale/format/calendar_file.h"
#include "support/files.h"
#include "support/image.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

using locale::CalendarFileEra;

// Counts in Julian days, in which 1970-01-01 is 2440588, so 1970-01-02 gives 2440589. A date with
// fewer than three parts throws from at.
int32_t day_number(std::string_view iso_date) {
  constexpr int32_t kUnixEpoch = 2440588;
  const auto parts = split(iso_date, '-');
  const auto date = std::chrono::year(static_cast<int>(parse_number(parts.at(0)))) /
                    std::chrono::month(parse_number(parts.at(1))) /
                    std::chrono::day(parse_number(parts.at(2)));
  // Without this check a date such as February 30 would roll over into March.
  if (!date.ok()) fail("there is no day " + std::string(iso_date));
  return kUnixEpoch + std::chrono::sys_days(date).time_since_epoch().count();
}

// The row holds the calendar code, the character set, the first day and two forms of the name. The
// names are stored in that set's bytes.
CalendarFileEra parse_era(const Catalogue& catalogue, const Row& row) {
  const CodePage& page = code_page_of(find_entry(catalogue.charsets, row.text(1)));
  CalendarFileEra era{.first_day = day_number(row.text(2))};
  for (const size_t form : {0, 1}) {
    const std::string text = page.encode(code_points(to_utf16(row.text(3 + form))));
    // The limit applies to encoded bytes, not characters, and must be checked before the copy into
    // the fixed array.
    if (text.size() > CalendarFileEra::kLongestText) fail("an era's name is too long");
    std::copy(text.begin(), text.end(), era.texts[form]);
    era.lengths[form] = text.size();
  }
  return era;
}

}  // namespace

void write_calendar_files(const Catalogue& catalogue, const std::string& folder) {
  std::map<std::string, std::vector<CalendarFileEra>> calendars;
  for (const Row& row : catalogue.rows("eras.txt")) {
    const CalendarFileEra era = concerning("eras.txt", [&] { return parse_era(catalogue, row); });
    std::vector<CalendarFileEra>& eras = calendars[row.text(0)];
    // An era ends the day before the next one of its calendar begins, so the rows of a calendar
    // must be in order of date. The latest era keeps the last_day it was created with.
    if (!eras.empty()) eras.back().last_day = era.first_day - 1;
    eras.push_back(era);
  }
  for (const auto& [code, eras] : calendars) {
    Image file;
    // The count has 16 bits in the file, and fit guards that conversion.
    file.add_record(locale::CalendarFileHead{locale::kCalendarFileMagic,
                                             fit<uint16_t>(eras.size(), "the era count")});
    for (const CalendarFileEra& era : eras) file.add_record(era);
    write_file(folder + "/lxecal" + code + ".nlb", file.render({}));
  }
}

}  // namespace tessel::datagen
