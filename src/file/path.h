// A path: the directories in which a file is sought, in order.
#pragma once

#include <tesselcore/hash_table.h>

#include "file/service.h"

namespace tessel::file {

struct Directory {
  OwnedText text;  // ends in "/"
  Directory* next = nullptr;
};

}  // namespace tessel::file

struct lfipath {
  ~lfipath();

  tessel::file::Link link;
  tessel::file::Directory* head = nullptr;  // a finished path has at least one
  tessel::file::Directory* tail = nullptr;
  bool no_copy = false;     // LFI_PATH_NO_COPY
  LhtStr* cache = nullptr;  // from a file's name to the first Directory that held it
  pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;
};

namespace tessel::file {

// A path of one directory, whose text ends in "/", on no list. Null when memory runs out.
Owned<lfipath> path_of(std::string_view directory);

// A path from a caller's text and an LFI_PATH_* kind, on no list.
Owned<lfipath> parse_path(const Step& step, const void* text, ub4 kind);

// Puts a path on the service's list, for the caller to free.
lfipath* hand_out(const Step& step, Owned<lfipath> path);

// Frees a path that is on that list.
sword free_path(const Step& step, lfipath* path);

// What the path's cache knows of a file's name, or null.
const Directory* cached_directory(const lfipath& path, const char* file_name);

// Ends the path's cache, if it has one.
sword destroy_cache(const Step& step, lfipath& path);

}  // namespace tessel::file
