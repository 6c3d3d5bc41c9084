// A file object: one use of a file.
#pragma once

#include "file/buffer.h"
#include "file/service.h"

struct lfifile {
  tessel::file::Link link;
  tessel::file::Options options;
  uint32_t permissions = 0;  // of a file that the open creates; 0: the default
  uint32_t caller_value = 0;
  char caller_text[16] = {};

  bool open = false;
  lfiname* name = nullptr;  // null for a standard stream, which is always open
  tessel::file::Channel channel;
  tessel::Owned<tessel::file::Buffer> buffer;  // a standard stream gets one at its first use
  tessel::OwnedText temporary_name;            // of a protected file
  tessel::OwnedText replaced_name;             // whose place it takes
  pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;
};

namespace tessel::file {

enum class StandardStream { kInput, kOutput, kError };

// On no list. Null when memory runs out.
lfifile* make_standard_file(StandardStream which);

// A closed file on the service's list, or null.
lfifile* make_file(const Step& step, Options options, uint32_t caller_value,
                   const char* caller_text);

sword open_file(const Step& step, lfifile& file, lfiname& name);

// As lficls().
sword close_file(const Step& step, lfifile* file);

}  // namespace tessel::file
