#pragma once

#include <set>
#include <string>
#include <string_view>

namespace tessel::datagen {

// The whole of a file, which may be compressed with gzip.
std::string read_file(const std::string& path);

// Makes the folders on the way. A file that already has this content keeps its time stamp, so that
// nothing that depends on it is built again.
void write_file(const std::string& path, std::string_view content);

// Removes what an earlier build left in the folder: the files whose names begin with `prefix`, but
// for those in `kept`.
void remove_earlier_files(const std::string& folder, std::string_view prefix,
                          const std::set<std::string>& kept);

}  // namespace tessel::datagen
