/*
 * Decides whether the offsets and indexes stored in a time zone image stay inside it. is_sound
 * works outward from the header: the size and is_usable are tested before an Image is read, then
 * come the directory, the row indexes, and last the names and texts. The order matters, since a
 * table may be walked only after has_sound_tables has shown that it fits.
 */
#include "timezone/soundness.h"

#include <tesselcore/timezone_file.h>

namespace tessel::timezone {
namespace {

bool has_sound_tables(const ImageHeader& header) {
  const auto fits = [&](ub4 position, uint64_t count, size_t entry_size) {
    // The sum is made in 64 bits, so a huge count cannot wrap round and seem to fit. Three
    // two-byte entries at 100 end at 106, which a size of 106 still allows.
    return position + count * entry_size <= header.size;
  };
  return header.size >= kDirectoryEnd && header.size <= LDI_MAX_ZONE_FILE_SIZE &&
         fits(header.names, header.name_count, sizeof(NameEntry)) &&
         fits(header.times, header.transition_count, sizeof(LdiDate)) &&
         fits(header.rows, header.row_count, sizeof(OffsetRow)) &&
         fits(header.row_indexes, header.transition_count, sizeof(ub2)) &&
         fits(header.flags, header.transition_count, sizeof(ub1));
}

// A text ends within the file exactly when it starts at or before the file's last NUL.
bool has_sound_names_and_texts(ByteSpan file) {
  const Image image(file.data());
  const ImageHeader header = image.header();
  const size_t last_nul = as_text(file).rfind('\0');  // the layout version holds one
  for (ub2 id = 1; id <= LDI_MAX_REGION; ++id) {
    if (image.zone(id).name > last_nul) return false;
  }
  for (ub4 index = 0; index < header.name_count; ++index) {
    const NameEntry entry = image.name(index);
    if (entry.name > last_nul || !is_zone_id(entry.id)) return false;
  }
  for (ub4 index = 0; index < header.row_count; ++index) {
    if (image.row(index).abbreviation > last_nul) return false;
  }
  return true;
}

}  // namespace

bool has_sound_directory(Image image) {
  const ImageHeader header = image.header();
  if (!has_sound_tables(header)) return false;
  for (ub2 id = 1; id <= LDI_MAX_REGION; ++id) {
    const ZoneEntry zone = image.zone(id);
    // For an empty run, first and reference go unchecked, so a reader must test count before using
    // them.
    if (zone.count == 0) continue;
    if (uint64_t{zone.first} + zone.count > header.transition_count) return false;
    if (!is_zone_id(zone.reference)) return false;
  }
  return true;
}

bool has_sound_row_indexes(const ImageHeader& header, const void* row_indexes) {
  for (ub4 index = 0; index < header.transition_count; ++index) {
    if (table_entry<ub2>(row_indexes, index) >= header.row_count) return false;
  }
  return true;
}

bool is_sound(ByteSpan file) {
  if (file.size() < kDirectoryEnd || !is_usable(file.data())) return false;
  const Image image(file.data());
  const ImageHeader header = image.header();
  // The tables are measured against the stored size, so their limits hold for the real bytes only
  // if the two sizes are equal.
  return header.size == file.size() && has_sound_directory(image) &&
         has_sound_row_indexes(header, image.at(header.row_indexes)) &&
         has_sound_names_and_texts(file);
}

}  // namespace tessel::timezone
