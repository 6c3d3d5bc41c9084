/*
 * Makes the sort objects for the lines of a catalogue. A line becomes a Recipe, and lines whose
 * recipes have the same text share one SortDraft, which build_draft() makes on a thread of its
 * own. finish() then gives a copy of that draft the line's id, name and header.
 * leave_out_other_versions() takes sorts out of the catalogue, so it must run before add_sorts()
 * to have an effect. UnitValues and Expansions serve the builders of weights by storing equal
 * pages and equal sequences once.
 */
#include "sorts/sorts.h"

#include <tesselcore/collation_value.h>

#include <future>

#include "sorts/draft.h"
#include "sorts/rules.h"
#include "support/sources.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

enum Column : size_t { kKind = 2, kRules, kOptions };

// What a line asks for; lines that ask for the same share their work.
struct Recipe {
  std::string kind;
  std::string rules;
  std::vector<std::string> options;

  explicit Recipe(const Row& row)
      : kind(row.text(kKind)), rules(row.text(kRules)), options(row.list(kOptions)) {}

  // The key for sharing drafts, so it must contain whatever build_draft() depends on. The same
  // options in another order make another key, which costs time but changes no result.
  std::string text() const {
    std::string all = kind + " " + rules;
    for (const std::string& option : options) all += " " + option;
    return all;
  }
  std::optional<std::string> option(std::string_view name) const {
    return find_option(options, name);
  }
  const Root& root() const { return option("ducet") ? Root::ducet() : Root::cldr(); }
};

// Runs on several threads at once, each with its own table and draft. An exception is kept in the
// future and comes out where the draft is fetched.
SortDraft build_draft(const Recipe& recipe) {
  SortDraft draft;
  // This kind has no weights, just two functions with neighbouring indexes: a key of 7 gives 7 and
  // 8. It returns before a root is read.
  if (recipe.kind == "code") {
    draft.fixed.flags = locale::kSortFunctions;
    draft.fixed.first_function =
        fit<uint16_t>(parse_number(recipe.option("key").value_or("")), "an index");
    draft.fixed.second_function = draft.fixed.first_function + 1;
    return draft;
  }
  Table table(recipe.root());
  // Must precede the rules, which take the elements they start from out of the table.
  if (recipe.kind == "multilingual") table.weigh_syllables_whole();
  if (!recipe.rules.empty()) apply_rules(recipe.rules, table);
  if (recipe.kind == "monolingual") {
    add_monolingual_weights(table, draft);
    add_base_letters(table, draft);
    if (const auto language = recipe.option("case")) add_special_case(*language, draft);
  } else if (recipe.kind == "multilingual") {
    const bool base_letters = recipe.option("base-letters").has_value();
    add_multilingual_weights(table, {base_letters, recipe.option("jamo").has_value()}, draft);
    if (base_letters) add_base_letters(table, draft);
  } else if (recipe.kind == "uca") {
    add_uca_weights(table, draft);
    if (recipe.option("hiragana")) draft.fixed.uca_parameters |= LX_COLL_HIRAGANA_QUATERNARY;
  } else {
    fail("there is no such kind of sort: " + recipe.kind);
  }
  return draft;
}

void check_name(const std::string& name, const Recipe& recipe) {
  // Fails in both directions: for the prefix without the kind, and for the kind without the
  // prefix.
  if (name.starts_with("UCA") != (recipe.kind == "uca")) fail("its name is at odds with its kind");
  if (name.ends_with("_CI") || name.ends_with("_AI")) fail("its name ends as a strength does");
}

// Also checks the names of sorts of other kinds, for which the answer is then false. The
// underscore ends the digits: with the digits 12, a name that begins with UCA123_ does not match.
bool is_of_another_version(const Entry& entry) {
  const Recipe recipe(entry.row);
  check_name(entry.name, recipe);
  return recipe.kind == "uca" &&
         !entry.name.starts_with("UCA" + recipe.root().version_digits + "_");
}

// Takes the draft by value, because several lines may share it and each needs its own id and
// header.
Object finish(const Entry& entry, const Recipe& recipe, SortDraft draft) {
  lxsortobj& fixed = draft.fixed;
  fixed.id = entry.id;
  // The items are joined end to end, so each is padded to a multiple of four bytes to keep the
  // 32-bit numbers of the next one aligned.
  for (Image& item : draft.items) item.align(sizeof(uint32_t));
  const Image variable = join_items(fixed, fixed.offsets, draft.items, entry.name);
  // Made after the joining, as it depends on the finished variable part.
  fixed.header =
      make_header(LX_OBJECT_SORT, sizeof fixed, variable,
                  recipe.kind == "code" ? "no data" : recipe.root().source + ", " + icu_version());
  Object object{.type = LX_OBJECT_SORT,
                .id = entry.id,
                .name = entry.name,
                .uca_parameters = fixed.uca_parameters};
  object.image.add_record(fixed, &lxsortobj::header, &lxsortobj::uca_parameters, &lxsortobj::kind,
                          &lxsortobj::offsets);
  object.image.mark_numbers(offsetof(lxsortobj, id),
                            offsetof(lxsortobj, padding1) - offsetof(lxsortobj, id),
                            sizeof(uint16_t));
  object.image.add_image(variable);
  return object;
}

}  // namespace

// Writes the start of each page, the size of the values in units of `unit` bytes, and the values
// with equal pages stored once. With pages of 256, A, B, A gives the starts 0, 256, 0. The hints
// are returned in the same arrangement, for the caller to store or drop.
std::vector<uint8_t> UnitValues::write_mapping(Image& item, size_t unit) const {
  using Page = std::pair<std::vector<uint32_t>, std::vector<uint8_t>>;
  std::map<Page, uint16_t> starts;
  Page all;
  for (size_t first = 0; first < values.size(); first += locale::kSortPageSize) {
    const size_t last = first + locale::kSortPageSize;
    // Values and hints are compared together, since one start serves both: pages that differ just
    // in their hints must stay apart.
    const Page page = {{values.begin() + first, values.begin() + last},
                       {hints.begin() + first, hints.begin() + last}};
    const auto [known, added] = starts.emplace(page, all.first.size());
    item.add<uint16_t>(known->second);
    if (!added) continue;
    all.first.insert(all.first.end(), page.first.begin(), page.first.end());
    all.second.insert(all.second.end(), page.second.begin(), page.second.end());
  }
  item.add<uint32_t>(all.first.size() * sizeof(uint32_t) / unit);
  item.add_all(all.first);
  return all.second;
}

uint32_t Expansions::tagged_value_of(const std::vector<uint32_t>& values) {
  if (!indexes_.contains(values)) {
    // The index counts 32-bit numbers and points to the length, which precedes the values. In an
    // empty item, sequences of two and then three values get 0 and 3.
    indexes_[values] = fit<uint16_t>(item_.size() / sizeof(uint32_t), "the index of an expansion");
    item_.add<uint32_t>(values.size());
    item_.add_all(values);
  }
  return locale::tagged(locale::kTagExpansion, indexes_[values]);
}

std::vector<std::string> leave_out_other_versions(Catalogue& catalogue) {
  std::vector<std::string> names;
  // The names are gathered first, as erasing here would invalidate the iteration.
  for (const Entry& entry : catalogue.sorts) {
    if (concerning(entry.name, [&] { return is_of_another_version(entry); })) {
      names.push_back(entry.name);
    }
  }
  for (const std::string& name : names) {
    std::erase_if(catalogue.sorts, [&](const Entry& entry) { return entry.name == name; });
    // Languages list their sorts by name, and would otherwise refer to one that is gone.
    for (LanguageEntry& language : catalogue.languages) std::erase(language.sorts, name);
  }
  return names;
}

void add_sorts(const Catalogue& catalogue, Objects& objects) {
  // The large sorts take longer than all other data together, so they are built side by side.
  std::map<std::string, std::shared_future<SortDraft>> drafts;
  for (const Entry& entry : catalogue.sorts) {
    const Recipe recipe = concerning(entry.name, [&] { return Recipe(entry.row); });
    auto& draft = drafts[recipe.text()];
    // A new key has a future that is not valid yet, so the first line with a recipe starts the
    // work and later ones find it under way.
    if (!draft.valid()) draft = std::async(std::launch::async, build_draft, recipe);
  }
  // Goes by the catalogue and waits for each draft in turn, so the order of the objects does not
  // depend on which thread ends first. get() is called within concerning(), as it throws again
  // what went wrong in the thread.
  for (const Entry& entry : catalogue.sorts) {
    const Recipe recipe(entry.row);
    objects.push_back(
        concerning(entry.name, [&] { return finish(entry, recipe, drafts[recipe.text()].get()); }));
  }
}

}  // namespace tessel::datagen
