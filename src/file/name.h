// A file's name, and the search for the file that it means.
#pragma once

#include "file/path.h"

struct lfiname {
  std::string_view directory() const { return full_name.view().substr(0, directory_size); }

  tessel::file::Link link;
  tessel::OwnedText base;       // without directory and extension
  tessel::OwnedText extension;  // none, or without its dot
  uint32_t extension_code = LFI_EXTENSION_NONE;
  bool accepts_device = false;

  // A bound name keeps only a path that it has taken over (LFI_PATH_NO_COPY).
  tessel::file::HeldPath path;

  // As the last search left it. It holds its own copy of the directory.
  tessel::OwnedText full_name;
  size_t directory_size = 0;

  bool bound = false;   // the full name is final
  bool in_use = false;  // by an open file
  pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;
};

namespace tessel::file {

// A name on the service's list, or null; and its end.
lfiname* make_name(const Step& step, lfipath* path, const void* text, ub4 extension, ub4 kind);
sword free_name(const Step& step, lfiname* name);

// Reports with the name and its extension as the first two arguments.
inline sword fail_on(const Step& step, uint32_t number, const lfiname& name,
                     const char* reason = nullptr) {
  return step.fail(number, name.base.c_str(), name.extension ? name.extension.c_str() : "", reason);
}

// The following need the name's mutex.

// Builds the full name in a directory, which may be empty. A failure changes nothing.
sword place_in(const Step& step, lfiname& name, std::string_view directory);

// Returns as lfiff(). A name that is not bound is left in the last directory that was tried.
sword find_file(const Step& step, lfiname& name);

// Places a name that is not bound where a new file goes: in its path's first directory.
sword place_new_file(const Step& step, lfiname& name);

// Makes the present full name final.
void bind(lfiname& name);

}  // namespace tessel::file
