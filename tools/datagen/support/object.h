// Putting an object together from its fixed part and its items.
//
//   locale::ProfileObject fixed{.flags = flags};
//   Items items(locale::kProfileItems);
//   items[locale::kProhibitedSection].add_all(ranges);
//   const Image variable = join_items(fixed, fixed.offsets, items, name);
//   fixed.header = make_header(LX_OBJECT_PROFILE, sizeof fixed, variable, sources);
//   Image image;
//   image.add_record(fixed, &ProfileObject::header, &ProfileObject::flags, ...);
//   image.add_image(variable);
#pragma once

#include <string>
#include <vector>

#include "locale/format/object.h"
#include "support/failure.h"
#include "support/image.h"

namespace tessel::datagen {

inline constexpr uint32_t kDataRelease = 0x13100000;  // 19.1

struct Object {
  uint16_t type;  // LX_OBJECT_*
  uint16_t id;
  std::string name;
  Image image;
  bool compiled_in = false;     // it has a boot entry but no file
  uint32_t uca_parameters = 0;  // of a sort: its defaults, which the boot entry repeats
  // Of a territory that has variants. The first, number 0, serves every other language.
  struct {
    uint8_t language_id = 0;
    uint8_t number = 0;
    uint8_t last_number = 0;
  } variant;
};

using Objects = std::vector<Object>;
using Items = std::vector<Image>;

// The variable part that follows `fixed`, whose offset table is filled in. The last item becomes
// the name, padded so that the object's size is a multiple of `size_unit`.
template <typename FixedPart, typename Offset, size_t kOffsets>
Image join_items(const FixedPart& fixed, Offset (&offsets)[kOffsets], const Items& items,
                 std::string_view name, size_t size_unit = locale::kObjectSizeUnit) {
  Image variable;
  for (size_t index = 0; index + 1 < kOffsets; ++index) {
    offsets[index] = fit<Offset>(variable.size(), "an item offset");
    variable.add_image(items.at(index));
  }
  variable.add_name(name, name.size() + 1);
  variable.add_zeros((size_unit - (sizeof fixed + variable.size()) % size_unit) % size_unit);
  offsets[kOffsets - 1] = fit<Offset>(variable.size(), "an item offset");
  return variable;
}

// `sources` names where the data comes from, with versions.
lxdoh make_header(uint16_t type, size_t fixed_size, const Image& variable,
                  std::string_view sources);

// The name of the object's file in the data folder.
std::string file_name(const Object& object);

// The boot file that lists `objects`, which are sorted by type, id and variant.
Image build_boot_file(const Objects& objects, bool builtin);

}  // namespace tessel::datagen
