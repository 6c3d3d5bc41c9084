// Character-set objects.
#pragma once

#include "catalogue.h"
#include "support/object.h"

namespace tessel::datagen {

// The object for a line of the catalogue, padded to a multiple of `size_unit`.
Object build_charset(const Catalogue& catalogue, const CharsetEntry& entry,
                     size_t size_unit = locale::kObjectSizeUnit);

// The same for a line whose source is "escape".
Object build_escape_charset(const Catalogue& catalogue, const CharsetEntry& entry);

// The sets that exist only in the library, cut off after the last field that they use.
Image build_native_utf16();
Image build_little_endian_utf16();
Image build_common_code_charset(const Catalogue& catalogue);
Image build_utf8_without_items();

// The characters of the common code, by code.
const std::vector<uint16_t>& common_codes(const Catalogue& catalogue);

}  // namespace tessel::datagen
