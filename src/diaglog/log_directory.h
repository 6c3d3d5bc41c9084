// The directory of a repository: the names of its files, and the limit on their total size.
#pragma once

#include <tesselcore/diaglog_system.h>

namespace tessel::diaglog {

using Path = char[SLDM_PATH_SIZE];

bool find_default_directory(Path& path);

// Creates the last level of the repository's directory if it is missing. False leaves errno.
bool ensure_directory(const sldmrepository& repository);

// The first number for a file that was last changed at `time`. Numbers only grow, also where the
// clock has been set back, so they tell the order of the files.
uint64_t next_number(const sldmrepository& repository, int64_t time);

// Stores the path of the rotated file with this number in the repository. False when too long.
bool name_rotated_file(sldmrepository& repository, uint64_t number);

// Removes the oldest rotated files, until the log files leave room for another full segment.
bool prune(const sldmrepository& repository);

}  // namespace tessel::diaglog
