// The time-zone files: the system's time-zone database under the ids of data/zones.txt.
#include "zone_files.h"

#include <tesselcore/timezone_file.h>

#include <cstdio>
#include <map>
#include <set>

#include "support/files.h"
#include "support/sources.h"
#include "support/strings.h"
#include "timezone/format.h"
#include "tzif.h"

namespace tessel::datagen {
namespace {

// The format has no recurring rules, so they are written out this far.
constexpr int kLastRuleYear = 2100;

struct Database {
  uint16_t version;
  std::map<std::string, std::string> targets;  // of every name; a zone that is no link is its own
};

// 2502 for "2025b".
uint16_t content_version(std::string_view release) {
  const uint32_t year = parse_number(release.substr(0, 4));
  return fit<uint16_t>((year - 2000) * 100 + (release.at(4) - 'a' + 1), "the content version");
}

Database read_database() {
  const std::string source = read_file(kZoneFolder + std::string("tzdata.zi"));
  const std::vector<std::string_view> lines = split(source, '\n');
  Database database{content_version(split(lines.at(0), ' ').at(2))};
  for (const std::string_view line : lines) {
    const std::vector<std::string_view> words = split(line, ' ');
    if (words[0] == "Z") database.targets.emplace(words.at(1), words.at(1));
    if (words[0] == "L") database.targets.emplace(words.at(2), words.at(1));
  }
  for (auto& [name, target] : database.targets) {
    while (database.targets.at(target) != target) target = database.targets.at(target);
  }
  return database;
}

bool is_reserved(uint16_t id) {
  for (const timezone::Synonym& synonym : timezone::kSynonyms) {
    if (id == synonym.id || id == synonym.upgraded_id) return true;
  }
  return false;
}

// Stored values hold the ids of names that the database has dropped since.
void keep_dropped_name(const Row& row, Database& database) {
  if (row.columns.size() < 3) {
    fail("the time-zone database lacks it: upgrade tzdata, or name the zone that it is to follow");
  }
  const auto followed = database.targets.find(row.text(2));
  if (followed == database.targets.end()) fail("there is no zone " + row.text(2) + " to follow");
  database.targets.emplace(row.text(1), followed->second);
}

// The ids of the listed names.
std::map<std::string, uint16_t> read_ids(const Catalogue& catalogue, Database& database) {
  std::map<std::string, uint16_t> ids;
  std::set<uint16_t> taken;
  for (const Row& row : catalogue.rows("zones.txt")) {
    concerning("zones.txt: " + row.text(1), [&] {
      const auto id = fit<uint16_t>(parse_number(row.text(0)), "an id");
      if (!timezone::is_zone_id(id) || is_reserved(id)) fail("no zone may have its id");
      if (!taken.insert(id).second) fail("its id is there twice");
      if (!ids.emplace(row.text(1), id).second) fail("its name is there twice");
      if (!database.targets.contains(row.text(1))) keep_dropped_name(row, database);
    });
  }
  for (const auto& [name, target] : database.targets) {
    if (ids.contains(name)) continue;
    std::fprintf(stderr, "datagen: the zone %s is left out until data/zones.txt lists it\n",
                 name.c_str());
  }
  return ids;
}

std::set<std::string> common_names() {
  std::set<std::string> names{"UTC", "GMT"};
  const std::string table = read_file(kZoneFolder + std::string("zone1970.tab"));
  for (const std::string_view line : split(table, '\n')) {
    if (!line.starts_with('#')) names.emplace(split(line, '\t').at(2));
  }
  return names;
}

// Ireland and a few others call summer standard and winter "daylight saving". Readers tell the two
// halves of a repeated hour apart by the flag being on the larger offset.
void invert_negative_saving(std::vector<ZonePeriod>& periods) {
  const std::vector<ZonePeriod> given = periods;
  for (size_t i = 1; i < given.size(); ++i) {
    const auto is_above = [&](const ZonePeriod& neighbour) {
      return !neighbour.daylight && neighbour.offset > given[i].offset;
    };
    const bool is_last = i + 1 == given.size();
    if (given[i].daylight && is_above(given[i - 1]) && (is_last || is_above(given[i + 1]))) {
      periods[i - 1].daylight = true;
      periods[i].daylight = false;
    }
  }
}

std::vector<ZonePeriod> history_of(const std::string& name) {
  std::vector<ZonePeriod> periods;
  for (ZonePeriod period : read_tzif(read_file(kZoneFolder + name), kLastRuleYear)) {
    period.offset -= period.offset % 60;
    const bool changes = periods.empty() || period.offset != periods.back().offset ||
                         period.daylight != periods.back().daylight ||
                         period.abbreviation != periods.back().abbreviation;
    if (changes) periods.push_back(period);
  }
  invert_negative_saving(periods);
  // The last rules hold for ever, and south of the equator a year ends in summer.
  if (periods.size() > 1 && periods.back().daylight) periods.pop_back();
  return periods;
}

// A link whose target is not among `ids` gets the transitions itself.
std::vector<ZoneDescription> describe(const std::map<std::string, uint16_t>& ids,
                                      const Database& database) {
  std::vector<ZoneDescription> zones;
  for (const auto& [name, id] : ids) {
    ZoneDescription& zone = zones.emplace_back(ZoneDescription{id, name});
    const std::string& target = database.targets.at(name);
    if (target != name && ids.contains(target)) {
      zone.link_target = ids.at(target);
    } else {
      zone.periods = concerning(target, [&] { return history_of(target); });
    }
  }
  return zones;
}

void write_set(const std::string& folder, const std::string& base_name, uint16_t kind,
               const std::map<std::string, uint16_t>& ids, const Database& database) {
  const std::string image = write_zone_image(describe(ids, database), database.version, kind);
  if (image.size() > LDI_MAX_ZONE_FILE_SIZE) fail(base_name + " is larger than readers accept");
  const std::string name = base_name + "_" + std::to_string(database.version) + ".dat";
  write_file(folder + name, image);
  remove_earlier_files(folder, base_name, {name});
}

}  // namespace

void write_zone_files(const Catalogue& catalogue, const std::string& root) {
  const std::string folder = root + "/zazevuv/zoneinfo/";
  Database database = read_database();
  std::map<std::string, uint16_t> ids = read_ids(catalogue, database);
  write_set(folder, "timezlrg", LTZ_KIND_LARGE, ids, database);
  const std::set<std::string> common = common_names();
  std::erase_if(ids, [&](const auto& entry) { return !common.contains(entry.first); });
  write_set(folder, "timezone", LTZ_KIND_SMALL, ids, database);
}

}  // namespace tessel::datagen
