/*
 * Builds the named objects from a table of recipes, each of which pairs an id and a name with the
 * function that makes its items, and appends them in the table's order. The items of an object are
 * joined into one variable part, which is written after a fixed part with the header, flags,
 * offsets and id. Builders that need a table with a head start it with add_table_head().
 */
#include "named/named.h"

namespace tessel::datagen {
namespace {

using locale::NamedObject;

struct Recipe {
  uint16_t id;
  std::string_view name;
  NamedContent (*build)(const NamedRequest&);
};

constexpr Recipe kRecipes[] = {
    {1, locale::kNameMappingName, name_mapping},
    {2, locale::kSupersetMappingName, superset_mapping},
    {3, locale::kSupportLevelName, support_levels},
    {4, locale::kTimeZonesName, time_zone_names},
    {5, locale::kCurrenciesName, currency_names},
    {6, locale::kCharEntitiesName, character_entities},
    {7, locale::kEmailCharsetsName, email_charsets},
    {locale::kBaseLettersId, locale::kBaseLettersName, base_letters},
    {locale::kCaseFoldingId, locale::kCaseFoldingName, case_folding},
};

Object assemble(const Recipe& recipe, const NamedContent& content) {
  NamedObject fixed{.id = recipe.id};
  const Image variable = join_items(fixed, fixed.offsets, content.items, recipe.name);
  fixed.header = make_header(LX_OBJECT_NAMED, sizeof fixed, variable, content.sources);
  for (uint32_t& offset : fixed.offsets) offset += sizeof fixed - fixed.offset_base();
  // Copied only after the loop has shifted the offsets, so that it has the same base as they do.
  // The entry at kNamedObjectItems comes after those of the items, which are numbered from 0.
  fixed.header.lxdohvar = fixed.offsets[locale::kNamedObjectItems];

  Object object{LX_OBJECT_NAMED, recipe.id, std::string(recipe.name)};
  object.image.add_record(fixed, &NamedObject::header, &NamedObject::flags, &NamedObject::offsets,
                          &NamedObject::id);
  object.image.add_image(variable);
  return object;
}

}  // namespace

void add_table_head(Image& item, size_t count, size_t key_size, size_t value_size) {
  // The sizes have 8 bits each, so a key or a value takes at most 255 bytes, and a table has at
  // most 65535 records.
  const locale::TableHead head{fit<uint16_t>(count, "a table's count"),
                               fit<uint8_t>(key_size, "a table's key size"),
                               fit<uint8_t>(value_size, "a table's value size")};
  item.add_record(head, &locale::TableHead::count);
}

void add_named_objects(const NamedRequest& request, Objects& objects) {
  for (const Recipe& recipe : kRecipes) {
    objects.push_back(concerning(std::string(recipe.name),
                                 [&] { return assemble(recipe, recipe.build(request)); }));
  }
}

}  // namespace tessel::datagen
