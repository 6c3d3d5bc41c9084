// What the calls that make stream handles share.
#pragma once

#include <tesselcore/os_file.h>

#include <cstdio>

#include "base/bytes.h"

namespace tessel::platform {

// A mode and its flags, as fopen() and open() want them.
struct StreamMode {
  const char* letters;
  int open_flags;
};

StreamMode stream_mode(ub4 mode, ub4 mode_flags);

// As open(), which no signal ends while a FIFO waits for its other end.
int open_path(const char* path, int flags, ub4 permissions);

inline bool is_standard_stream(sb4 which) {
  return which >= SLF_STANDARD_INPUT && which <= SLF_STANDARD_ERROR;
}

// Gives an open stream a handle. Without memory it closes the stream and reports from `location`.
SlfStream* wrap_stream(FILE* file, SlosError* error, const char* location);

// As SlfFread(), for a stream that is read from its start and by this call alone. Where the file
// has positions, it reads at `position` and advances that, so that a forked process takes nothing
// away.
sb8 read_at(SlfStream* stream, MutableByteSpan buffer, sb8& position);

// The packed-file layer's flags for a call's packed flags.
ub4 packed_lookup_flags(ub4 packed_flags);

}  // namespace tessel::platform
