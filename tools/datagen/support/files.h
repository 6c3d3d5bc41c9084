#pragma once

#include <string>
#include <string_view>

namespace tessel::datagen {

// The whole of a file, which may be compressed with gzip.
std::string read_file(const std::string& path);

// Makes the folders on the way. A file that already has this content keeps its time stamp, so that
// nothing that depends on it is built again.
void write_file(const std::string& path, std::string_view content);

}  // namespace tessel::datagen
