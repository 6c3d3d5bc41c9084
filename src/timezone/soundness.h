// The checks after which no query can read outside an image. They say nothing of whether its rules
// make sense: times out of order give wrong answers, but safely.
#pragma once

#include "base/bytes.h"
#include "timezone/image.h"

namespace tessel::timezone {

// Reads only the header and the directory: the tables lie within the stored size, and each zone's
// run within the tables.
bool has_sound_directory(Image image);

// `row_indexes` is the table that `header` describes.
bool has_sound_row_indexes(const ImageHeader& header, const void* row_indexes);

// All of it, for the bytes of a whole file.
bool is_sound(ByteSpan file);

}  // namespace tessel::timezone
