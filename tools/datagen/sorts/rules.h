// CLDR's tailoring rules (Unicode Technical Standard 35, part 5).
#pragma once

#include "sorts/table.h"

namespace tessel::datagen {

// `name` is "locale" or "locale:type".
void apply_rules(const std::string& name, Table& table);

}  // namespace tessel::datagen
