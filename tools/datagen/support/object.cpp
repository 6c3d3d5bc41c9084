/*
 * Makes the header that starts each object and the boot file that lists all objects. The boot file
 * is a header, a blank entry and then one entry per object in the order given, and the header's
 * start table leads from a type to its run of entries. Numbers are written in the host's form and
 * marked, so that the image can still be rendered for any dialect.
 */
#include "support/object.h"

#include "locale/format/boot.h"
#include "support/strings.h"

namespace tessel::datagen {
namespace {

using locale::BootEntry;

void add_entry(Image& image, const BootEntry& entry) {
  image.add_record(entry, &BootEntry::size, &BootEntry::type, &BootEntry::id_field,
                   &BootEntry::name_text);
}

BootEntry entry_of(const Object& object) {
  if (object.id > locale::kObjectIdMask) fail("its id does not fit in 14 bits");
  // The name's length counts its NUL.
  BootEntry entry{.size = fit<uint32_t>(object.image.size(), "the object size"),
                  .type = object.type,
                  .id_field = object.id,
                  .name_size = fit<uint8_t>(object.name.size() + 1, "the name length")};
  set_text(entry.name_text, object.name);
  if (object.type == LX_OBJECT_TERRITORY) {
    entry.variant = object.variant.language_id;
    // Both numbers share a byte, so each has to stay below 16: variant 2 with last number 5 gives
    // 0x25.
    entry.group = object.variant.number << 4 | object.variant.last_number;
  } else {
    // Only the upper half of the parameters is kept: 0x12345678 gives variant 0x12 and group 0x34.
    entry.variant = object.uca_parameters >> 24;
    entry.group = (object.uca_parameters >> 16) & 0xFF;
  }
  return entry;
}

}  // namespace

lxdoh make_header(uint16_t type, size_t fixed_size, const Image& variable,
                  std::string_view sources) {
  // The variable part must be complete by now, as its size is recorded here. Its own cast needs no
  // check once the larger sum has fitted. The platform byte stays zero until the image is
  // rendered.
  lxdoh header{.lxdohver = locale::kMinimumFormatVersion,
               .lxdohrver = kDataRelease,
               .lxdohsiz = fit<uint32_t>(fixed_size + variable.size(), "the object size"),
               .lxdohvar = static_cast<uint32_t>(variable.size()),
               .lxdohotp = type,
               .lxdohsea = locale::kObjectSeal};
  set_text(header.lxdohinf, sources);
  return header;
}

std::string file_name(const Object& object) {
  // Variant 0 adds no digit: type 2 with id 0x1f is lx2001f.nlb, and its variant 1 is
  // lx2001f1.nlb.
  const std::string variant = object.variant.number == 0 ? "" : hex(object.variant.number, 1);
  return "lx" + hex(object.type, 1) + hex(object.id, 4) + variant + ".nlb";
}

Image build_boot_file(const Objects& objects, bool builtin) {
  lxbooth header{.version = builtin ? locale::kBuiltinBootVersion : locale::kMinimumFormatVersion,
                 .release = builtin ? locale::kBuiltinBootRelease : kDataRelease,
                 .size = fit<uint32_t>(sizeof header + (objects.size() + 1) * sizeof(BootEntry),
                                       "the boot file's size"),
                 .flags = builtin ? locale::kBootBuiltinData : 0,
                 .marker = locale::kBootMarker};
  size_t earlier = 0;
  // Slots count from 1, after the blank entry. With objects of types 0, 0, 1 and 3 the starts are
  // 1, 3, 4, 4, so a type without objects starts where the next one does. As the objects are
  // sorted, the count never has to go back.
  for (unsigned type = 0; type <= locale::kBootObjectTypes; ++type) {
    while (earlier < objects.size() && objects[earlier].type < type) ++earlier;
    header.starts[type] = fit<uint16_t>(earlier + 1, "a slot");
  }
  if (header.starts[LX_OBJECT_CHARSET + 1] > locale::kDefaultListSlots) {
    fail("there are more languages, territories and character sets than the default list holds");
  }

  Image image;
  image.add_record(header, &lxbooth::version, &lxbooth::release, &lxbooth::size, &lxbooth::flags,
                   &lxbooth::starts);
  image.mark_platform(offsetof(lxbooth, platform));
  add_entry(image, {});
  for (const Object& object : objects) {
    add_entry(image, concerning(object.name, [&] { return entry_of(object); }));
  }
  return image;
}

}  // namespace tessel::datagen
