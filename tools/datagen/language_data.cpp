/*
 * Turns the catalogue into the finished set of language data files. All objects are built and
 * sorted in memory first; then each one that is not compiled in gets its own file, followed by the
 * boot file, which is built from the whole list. Files left by an earlier run are removed after
 * the new ones are written, and the calendar files come last.
 */
#include "language_data.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "calendars.h"
#include "charset/charset.h"
#include "locales/locales.h"
#include "named/named.h"
#include "profiles.h"
#include "sorts/sorts.h"
#include "support/files.h"

namespace tessel::datagen {
namespace {

template <typename Kind, typename Build>
void add_each(const std::vector<Kind>& entries, Objects& objects, Build build) {
  for (const Kind& entry : entries) {
    objects.push_back(concerning(entry.name, [&] { return build(entry); }));
  }
}

// In the order of the boot file.
Objects build_objects(const Catalogue& catalogue, const Dialect& dialect) {
  Objects objects;
  add_each(catalogue.languages, objects,
           [&](const LanguageEntry& entry) { return build_language(catalogue, entry); });
  // The list holds addresses because a braced list of the vectors themselves would copy them.
  for (const auto* territories : {&catalogue.territories, &catalogue.territory_variants}) {
    add_each(*territories, objects,
             [&](const TerritoryEntry& entry) { return build_territory(catalogue, entry); });
  }
  add_each(catalogue.charsets, objects,
           [&](const CharsetEntry& entry) { return build_charset(catalogue, entry); });
  for (const LanguageEntry& entry : catalogue.languages) {
    concerning(entry.name, [&] { check_default_charset(catalogue, entry); });
  }
  add_sorts(catalogue, objects);
  add_named_objects({catalogue, dialect}, objects);
  add_profiles(objects);
  // The sort decides the final order, whatever order the steps above add objects in. It is not
  // stable, so type, id and variant number together must tell any two objects apart.
  std::sort(objects.begin(), objects.end(), [](const Object& a, const Object& b) {
    return std::tie(a.type, a.id, a.variant.number) < std::tie(b.type, b.id, b.variant.number);
  });
  return objects;
}

}  // namespace

void write_language_data(const Catalogue& catalogue, const Dialect& dialect,
                         const std::string& root) {
  const std::string folder = root + "/nls/data/";
  const std::string boot_file = "lx1boot.nlb";
  const Objects objects = build_objects(catalogue, dialect);
  // These names are kept by `remove_earlier_files`, so the boot file has to be among them from the
  // start.
  std::set<std::string> names = {boot_file};
  for (const Object& object : objects) {
    // Such an object gets no file and its name is not kept, but it still reaches
    // `build_boot_file`.
    if (object.compiled_in) continue;
    write_file(folder + file_name(object),
               concerning(object.name, [&] { return object.image.render(dialect); }));
    names.insert(file_name(object));
  }
  write_file(folder + boot_file, build_boot_file(objects, false).render(dialect));
  remove_earlier_files(folder, "lx", names);
  write_calendar_files(catalogue, root + "/nls");
}

}  // namespace tessel::datagen
