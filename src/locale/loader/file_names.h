// The names of object files, without their extension: "lx", the type as one hexadecimal digit, the
// id as four, and for a territory's later variants one more.
#pragma once

#include <tesselcore/locale_loader.h>

#include <optional>
#include <span>
#include <string_view>

namespace tessel::locale {

struct ObjectFileName {
  unsigned type;
  unsigned id;
  unsigned variant = 0;
};

// Writes the name with a NUL and returns its length.
size_t write_object_file_name(std::span<char> out, const ObjectFileName& name);

// Nothing for any other name, such as the code of a calendar.
std::optional<ObjectFileName> parse_object_file_name(std::string_view name);

}  // namespace tessel::locale
