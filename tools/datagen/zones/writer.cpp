/*
 * Lays out a time-zone image: a header and a directory by zone id, then the texts, then the tables
 * of names, transitions and offsets. Zones are added first, which writes the texts at once and
 * gathers the tables in memory; finishing appends the tables and fills in the space kept at the
 * front. References between the parts are byte positions in the image or indexes into a table.
 */
#include "writer.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "base/integers.h"
#include "date/calendar_kernel.h"
#include "timezone/format.h"

namespace tessel::datagen {
namespace {

using namespace timezone;

// Sets the fields one by one, so that the padding stays zero and the file can be reproduced.
void append_instant(std::vector<LdiDate>& times, int64_t seconds) {
  // Rounding down matters before 1970: second -1 belongs to day -1 at 23:59:59, not to day 0 with
  // a negative time.
  const auto days = static_cast<int32_t>(date::floor_div(seconds, date::kSecondsPerDay));
  const date::CivilDate day = date::civil_date(date::kUnixEpochDay + days);
  const date::TimeOfDay time = date::time_of_day(date::floor_mod(seconds, date::kSecondsPerDay));
  LdiDate& instant = times.emplace_back();
  std::memset(&instant, 0, sizeof instant);
  instant.year = day.year;
  instant.month = day.month;
  instant.day = day.day;
  instant.hour = time.hour;
  instant.minute = time.minute;
  instant.second = time.second;
  instant.type = LDI_TIMESTAMP;
}

// Collects the zones and then puts the image together. Transitions live in three parallel tables,
// for time, row and flag, and a zone refers to them by its count and first index.
class ImageWriter {
 public:
  // Index 0 means "no transition" to the readers, so it is filled and never used.
  ImageWriter() { add_transition({kDawnOfTime, 0, false, "UTC"}); }

  void add_zone(const ZoneDescription& zone) {
    ZoneEntry entry{static_cast<ub4>(zone.periods.size()), static_cast<ub4>(times_.size()), 0,
                    zone.id};
    // A link copies the entry of its target, run and id included, and changes only the name. The
    // target must have been added before, or the copy would be blank.
    if (zone.link_target != 0) entry = directory_.at(zone.link_target);
    entry.name = position_of(zone.name);
    directory_.at(zone.id) = entry;
    names_.push_back({entry.name, zone.id});
    for (const ZonePeriod& period : zone.periods) add_transition(period);
  }

  std::string finish(uint16_t version, uint16_t kind) {
    // The names are sorted by their text, not by position, and before the table is appended.
    std::sort(names_.begin(), names_.end(), [&](const NameEntry& a, const NameEntry& b) {
      return compare_names(&image_[a.name], &image_[b.name]) < 0;
    });
    // Texts may end at any byte, so zeros bring the tables to a multiple of 4: 1001 becomes 1004.
    image_.resize(round_up(image_.size(), 4));
    ImageHeader header{kMagic, 0, kLayoutVersion, version, kind};
    header.name_count = names_.size();
    header.transition_count = times_.size();
    header.row_count = rows_.size();
    header.names = append(names_);
    header.times = append(times_);
    header.rows = append(rows_);
    header.row_indexes = append(row_indexes_);
    header.flags = append(flags_);
    // The size is final only after the last table, and the header is copied once every field is
    // known.
    header.size = image_.size();
    std::memcpy(image_.data(), &header, sizeof header);
    std::memcpy(image_.data() + sizeof header, directory_.data(), kDirectoryEnd - sizeof header);
    return image_;
  }

 private:
  // The texts follow the directory, each of them once.
  ub4 position_of(const std::string& text) {
    // The size before appending is the position of a new text; for a known text it is ignored.
    const auto [entry, is_new] = texts_.try_emplace(text, image_.size());
    if (is_new) image_.append(text.c_str(), text.size() + 1);
    return entry->second;
  }

  void add_transition(const ZonePeriod& period) {
    // Equal abbreviations have equal positions, so comparing two numbers is enough to find a row
    // that can be shared.
    const OffsetRow row{period.offset, position_of(period.abbreviation)};
    const auto [entry, is_new] =
        row_numbers_.try_emplace({row.offset, row.abbreviation}, rows_.size());
    if (is_new) rows_.push_back(row);
    // One element goes into each of the three tables, which keeps their indexes in step.
    append_instant(times_, period.start);
    row_indexes_.push_back(entry->second);
    flags_.push_back(period.daylight ? 1 : 0);
  }

  template <typename Entry>
  ub4 append(const std::vector<Entry>& table) {
    const ub4 position = image_.size();
    image_.append(reinterpret_cast<const char*>(table.data()), table.size() * sizeof(Entry));
    return position;
  }

  // Room for the header and directory is there from the start, so the positions of texts are final
  // when they are handed out.
  std::string image_ = std::string(kDirectoryEnd, '\0');
  std::map<std::string, ub4> texts_;
  std::map<std::pair<sb4, ub4>, ub2> row_numbers_;
  std::vector<ZoneEntry> directory_ = std::vector<ZoneEntry>(LDI_MAX_REGION + 2);
  std::vector<NameEntry> names_;
  std::vector<LdiDate> times_;
  std::vector<OffsetRow> rows_;
  std::vector<ub2> row_indexes_;
  std::vector<ub1> flags_;
};

}  // namespace

std::string write_zone_image(std::vector<ZoneDescription> zones, uint16_t version, uint16_t kind) {
  // A streamed comparison needs the runs in the order of their ids; a link needs its target's run.
  std::sort(zones.begin(), zones.end(), [](const ZoneDescription& a, const ZoneDescription& b) {
    // False sorts before true, so zones 9 and 4 and link 2 come out as 4, 9, 2.
    return std::pair(a.link_target != 0, a.id) < std::pair(b.link_target != 0, b.id);
  });
  ImageWriter writer;
  for (const ZoneDescription& zone : zones) writer.add_zone(zone);
  return writer.finish(version, kind);
}

}  // namespace tessel::datagen
