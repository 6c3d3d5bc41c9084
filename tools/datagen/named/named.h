// The named objects (see locale/format/named_object.h).
#pragma once

#include "catalogue.h"
#include "locale/format/named_object.h"
#include "support/object.h"

namespace tessel::datagen {

struct NamedContent {
  Items items = Items(locale::kNamedObjectItems);
  std::string sources;
};

struct NamedRequest {
  const Catalogue& catalogue;
  // The loader sorts two tables again when it has translated them, so these are written in the
  // dialect's own order.
  const Dialect& dialect;
};

// One for each named object.
NamedContent base_letters(const NamedRequest& request);
NamedContent case_folding(const NamedRequest& request);
NamedContent name_mapping(const NamedRequest& request);
NamedContent superset_mapping(const NamedRequest& request);
NamedContent support_levels(const NamedRequest& request);
NamedContent email_charsets(const NamedRequest& request);
NamedContent time_zone_names(const NamedRequest& request);
NamedContent currency_names(const NamedRequest& request);
NamedContent character_entities(const NamedRequest& request);

void add_table_head(Image& item, size_t count, size_t key_size, size_t value_size);

void add_named_objects(const NamedRequest& request, Objects& objects);

}  // namespace tessel::datagen
