// A file object: one use of a file.
#pragma once

#include <cstdio>

#include "file/service.h"

namespace tessel::file {

// Bits of lfifile::open_type, access and record_format.
inline constexpr uint16_t kOpenInput = 0x1;
inline constexpr uint16_t kOpenOutput = 0x2;
inline constexpr uint16_t kAccessSequential = 0x1;
inline constexpr uint16_t kFormatStandardStream = 0x4;
inline constexpr uint16_t kFormatWriteAsIs = 0x20;

}  // namespace tessel::file

struct lfifile {
  tessel::file::Link link;
  bool open = false;
  bool standard = false;  // one of the process's three streams, which are never closed
  FILE* stream = nullptr;
  uint16_t open_type = 0;
  uint16_t access = 0;
  uint16_t record_format = 0;
  uint64_t block_size = 0;  // bytes
  uint32_t caller_value = 0;
  pthread_mutex_t mutex = PTHREAD_MUTEX_INITIALIZER;
};

namespace tessel::file {

enum class StandardStream { kInput, kOutput, kError };

// Null when memory runs out.
lfifile* make_standard_file(StandardStream which);

// Frees such an object, if it is not null, and leaves its stream open.
sword free_standard_file(const Step& step, lfifile* file);

}  // namespace tessel::file
