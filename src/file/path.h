// A path: the directories in which a file is sought, in order. It lives as long as something holds
// it: the service's list, on the caller's behalf until lfifpo(), and each name that needs it.
#pragma once

#include <tesselcore/hash_table.h>

#include <atomic>
#include <memory>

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
  std::atomic<uint32_t> holders = 1;
  bool no_copy = false;     // LFI_PATH_NO_COPY
  LhtStr* cache = nullptr;  // from a file's name to the first Directory that held it
  pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;
};

namespace tessel::file {

struct LetGo {
  void operator()(lfipath* path) const {
    if (--path->holders == 0) destroy(path);
  }
};
using HeldPath = std::unique_ptr<lfipath, LetGo>;

// Null stays null.
inline HeldPath hold(lfipath* path) {
  if (path != nullptr) ++path->holders;
  return HeldPath(path);
}

// A path of one directory, whose text ends in "/", on no list. Null when memory runs out.
Owned<lfipath> path_of(std::string_view directory);

// A path from a caller's text and an LFI_PATH_* kind, on no list.
Owned<lfipath> parse_path(const Step& step, const void* text, ub4 kind);

// Puts a path on the service's list, for the caller to free.
lfipath* hand_out(const Step& step, Owned<lfipath> path);

// Takes a path off that list.
sword free_path(const Step& step, lfipath* path);

// What the path's cache knows of a file's name, or null.
const Directory* cached_directory(const lfipath& path, const char* file_name);

// Ends the path's cache, if it has one.
sword destroy_cache(const Step& step, lfipath& path);

}  // namespace tessel::file
