// Lists of name and value pairs, ended by a null name, whose names a property table knows.
#pragma once

#include <tesselcore/property_table.h>

#include <cstdarg>

namespace tessel::url {

struct NamedArgument {
  ub4 id;
  ub4 number;     // of an unsigned property
  void* pointer;  // of any other

  const char* text() const { return static_cast<const char*>(pointer); }
  template <typename Function>
  Function function() const {
    return reinterpret_cast<Function>(pointer);
  }
};

// Passes each pair to `take`, which returns 0 to go on. Returns 0, the result that stopped it, or
// `unknown_name`.
template <typename Take>
ub4 read_named_arguments(const VlmProp* table, va_list list, ub4 unknown_name, Take take) {
  while (const char* name = va_arg(list, const char*)) {
    const VlmProp* property = VlmPropGet(table, name);
    if (property == nullptr) return unknown_name;
    NamedArgument argument = {.id = property->id};
    if (property->type == VLM_PROP_UNSIGNED) {
      argument.number = va_arg(list, unsigned);
    } else {
      argument.pointer = va_arg(list, void*);
    }
    if (const ub4 result = take(argument); result != 0) return result;
  }
  return 0;
}

}  // namespace tessel::url
